// The part of Boost.Python that handles objects. Even that is slow to compile, so it stays within this folder.
// All that touches an object needs the interpreter's lock, and throws bp::error_already_set for a Python error.
#pragma once

#define BOOST_BIND_GLOBAL_PLACEHOLDERS
#include <boost/python/detail/prefix.hpp>

#include <boost/python/list.hpp>
#include <boost/python/object.hpp>
#include <boost/python/tuple.hpp>

namespace bp = boost::python;

// Takes over the new reference that a function of Python's C interface has answered, or throws for its null.
inline bp::object adopt(PyObject* result)
{
    return bp::object(bp::handle<>(result));
}

// The same for a borrowed reference.
inline bp::object borrow(PyObject* result)
{
    return bp::object(bp::handle<>(bp::borrowed(result)));
}

// The type is one such as PyExc_ValueError.
[[noreturn]] inline void raise_error(PyObject* type, const char* message)
{
    PyErr_SetString(type, message);
    throw bp::error_already_set();
}
