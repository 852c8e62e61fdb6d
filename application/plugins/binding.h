// Makes the editor's functions and classes those of the module "corvane". A name may be defined several times, with
// other arguments; the last that fits a call runs.
//
//     shared_class<TextBufferView>("View").def("id", textBufferViewId);
#pragma once

#include "application/plugins/conversions.h"
#include "application/plugins/python_runtime.h"
#include "base/ref_counted.h"
#include "px/main_queue.h"

#include <boost/python/class.hpp>
#include <boost/python/to_python_converter.hpp>

// A policy for definitions: the function raises a RuntimeError when another thread calls it.
struct main_thread_only : bp::default_call_policies
{
    static bool precall(PyObject*)
    {
        check_main_thread();
        return true;
    }
};

// A Python object's share in one of the editor's. Any thread of a plugin may drop it or collect it as garbage, but the
// editor's objects must end on the main thread.
template <class T>
struct main_thread_share
{
    using element_type = T;

    explicit main_thread_share(SP<T> object) : object(std::move(object)) {}
    main_thread_share(const main_thread_share&) = default;
    main_thread_share(main_thread_share&&) = default;
    ~main_thread_share()
    {
        if (object && !is_main_thread())
            px_set_timeout([released = std::move(object)] {}, 0);
    }

    friend T* get_pointer(const main_thread_share& share) { return share.object.get(); }

    SP<T> object;
};

// A class whose objects the editor makes and holds by SP. Bound functions take and answer an SP<T>: each answer is a
// new Python object, null becomes None, and None is no argument. Only the main thread may call the methods.
template <class T>
class shared_class
{
public:
    explicit shared_class(const char* name) : definition(name, bp::no_init)
    {
        bp::to_python_converter<SP<T>, shared_class>();
        bp::converter::registry::push_back(find_object, construct_pointer, bp::type_id<SP<T>>());
    }

    // The function's first argument is the object.
    template <class Function>
    shared_class& def(const char* name, Function* function)
    {
        definition.def(name, function, main_thread_only());
        return *this;
    }

    // Boost.Python calls this.
    static PyObject* convert(const SP<T>& object) { return bp::incref(bp::object(main_thread_share<T>(object)).ptr()); }

private:
    static void* find_object(PyObject* wrapper)
    {
        return bp::converter::get_lvalue_from_python(wrapper, bp::converter::registered<T>::converters);
    }

    static void construct_pointer(PyObject*, bp::converter::rvalue_from_python_stage1_data* data)
    {
        void* const storage = reinterpret_cast<bp::converter::rvalue_from_python_storage<SP<T>>*>(data)->storage.bytes;
        data->convertible = new (storage) SP<T>(static_cast<T*>(data->convertible));
    }

    bp::class_<T, main_thread_share<T>, boost::noncopyable> definition;
};
