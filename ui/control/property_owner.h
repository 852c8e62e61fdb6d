#pragma once

class meta_class;

// The public base of every class that has properties: the controls, and parts of them such as a font or a layer. Each
// of these classes has a  static const meta_class* class_get_class().
struct property_owner
{
    bool operator==(const property_owner&) const = default;
};
