// Converts between Python's objects and the editor's texts and values. What cannot be converted raises a Python error.
#pragma once

#include "application/plugins/python_object.h"
#include "ui/settings/value.h"

namespace boost
{
class any;
}

// Both take a str and nothing else. The first also refuses a lone surrogate.
std::string utf8_of(const bp::object& text);
std::wstring wide_of(const bp::object& text);

// A str, from strict UTF-8.
bp::object convert_string(const_substring text);

// Whatever is no str, bool, int, float, dict or list becomes null.
value make_value(const bp::object& object);
bp::object copy_value(const value& tree);

bp::object copyPropertyList(const boost::any& property);

template <class Range, class Convert>
bp::list list_of(const Range& elements, Convert convert)
{
    bp::list result;
    for (const auto& element : elements)
        result.append(convert(element));
    return result;
}

// The types for the str arguments of bound functions. With the plain strings the library would take bytes too.
struct utf8_text : std::string
{};
struct wide_text : std::wstring
{};

// To be called once, before any bound function is.
void register_text_arguments();
