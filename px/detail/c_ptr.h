#pragma once

#include <memory>

template <auto Free>
struct freed_by
{
    void operator()(auto* object) const { Free(object); }
};

// Owns an object of a C library:  c_ptr<cairo_t, cairo_destroy>
template <class T, auto Free>
using c_ptr = std::unique_ptr<T, freed_by<Free>>;
