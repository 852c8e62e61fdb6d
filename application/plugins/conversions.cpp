#include "application/plugins/conversions.h"

#include "base/log.h"
#include "zuradev/ui/text/lexer/plist.h"

namespace
{

// Ends the descent into a list that holds itself, and keeps a saved value within what the parser reads back.
constexpr int max_value_depth = 100;

void require_str(const bp::object& text)
{
    if (PyUnicode_Check(text.ptr()))
        return;
    PyErr_Format(PyExc_TypeError, "expected a str, not %s", Py_TYPE(text.ptr())->tp_name);
    throw bp::error_already_set();
}

value make_value_at(const bp::object& object, int depth);

int64_t make_integer(PyObject* number)
{
    const int64_t result = PyLong_AsLongLong(number);
    if (PyErr_Occurred())
        throw bp::error_already_set();
    return result;
}

value_map make_map(PyObject* dict, int depth)
{
    value_map members;
    PyObject *key = nullptr, *member = nullptr;
    for (Py_ssize_t position = 0; PyDict_Next(dict, &position, &key, &member);)
    {
        std::string name = utf8_of(borrow(key));
        members[std::move(name)] = make_value_at(borrow(member), depth);
    }
    return members;
}

value_array make_array(PyObject* list, int depth)
{
    value_array elements;
    elements.reserve(size_t(PyList_Size(list)));
    for (Py_ssize_t i = 0; i < PyList_Size(list); ++i)
        elements.push_back(make_value_at(borrow(PyList_GetItem(list, i)), depth));
    return elements;
}

value make_value_at(const bp::object& object, int depth)
{
    if (depth > max_value_depth)
        raise_error(PyExc_ValueError, "The value is nested too deeply, or contains itself");

    PyObject* const raw = object.ptr();
    if (PyUnicode_Check(raw))
        return utf8_of(object);
    if (PyBool_Check(raw))
        return raw == Py_True;
    if (PyLong_Check(raw))
        return make_integer(raw);
    if (PyFloat_Check(raw))
        return PyFloat_AsDouble(raw);
    if (PyDict_Check(raw))
        return make_map(raw, depth + 1);
    if (PyList_Check(raw))
        return make_array(raw, depth + 1);
    return {};
}

bp::object copy_map(const value_map& members)
{
    bp::object dict = adopt(PyDict_New());
    for (const auto& [key, member] : members)
        dict[convert_string(key)] = copy_value(member);
    return dict;
}

bp::object copy_dictionary(const plist_dict& members)
{
    bp::object dict = adopt(PyDict_New());
    for (const auto& [key, member] : members)
        dict[convert_string(key->text())] = copyPropertyList(member);
    return dict;
}

template <class Text, auto convert>
void register_text_argument()
{
    using namespace bp::converter;
    const auto accept = [](PyObject* object) -> void* { return PyUnicode_Check(object) ? object : nullptr; };
    const auto construct = [](PyObject* object, rvalue_from_python_stage1_data* data) {
        void* const storage = reinterpret_cast<rvalue_from_python_storage<Text>*>(data)->storage.bytes;
        data->convertible = new (storage) Text{ convert(borrow(object)) };
    };
    registry::push_back(accept, construct, bp::type_id<Text>());
}

} // namespace

std::string utf8_of(const bp::object& text)
{
    require_str(text);
    Py_ssize_t size = 0;
    const char* const bytes = bp::expect_non_null(PyUnicode_AsUTF8AndSize(text.ptr(), &size));
    return { bytes, size_t(size) };
}

std::wstring wide_of(const bp::object& text)
{
    require_str(text);
    const Py_ssize_t length = PyUnicode_GetLength(text.ptr());
    std::wstring result(size_t(length), L'\0');
    PyUnicode_AsWideChar(text.ptr(), result.data(), length);
    return result;
}

bp::object convert_string(const_substring text)
{
    return adopt(PyUnicode_DecodeUTF8(text.data(), Py_ssize_t(text.size()), "strict"));
}

value make_value(const bp::object& object)
{
    return make_value_at(object, 0);
}

bp::object copy_value(const value& tree)
{
    switch (tree.kind())
    {
    case value::kind_null: return {};
    case value::kind_integer: return bp::object(tree.as_integer());
    case value::kind_bool: return bp::object(tree.as_bool());
    case value::kind_double: return bp::object(tree.as_double());
    case value::kind_string: return convert_string(tree.as_string());
    case value::kind_array: return list_of(tree.as_vector(), copy_value);
    case value::kind_map: return copy_map(tree.as_map());
    }
    log_helper() << "Unknown value type!";
    return {};
}

bp::object copyPropertyList(const boost::any& property)
{
    if (const auto* elements = boost::any_cast<plist_array>(&property))
        return list_of(*elements, copyPropertyList);
    if (const auto* members = boost::any_cast<plist_dict>(&property))
        return copy_dictionary(*members);
    if (const auto* text = boost::any_cast<const_substring>(&property))
        return convert_string(*text);
    if (const auto* number = boost::any_cast<int>(&property))
        return bp::object(*number);
    if (const auto* flag = boost::any_cast<bool>(&property))
        return bp::object(*flag);
    if (!property.empty())
        log_helper() << "Unknown plist value!";
    return {};
}

void register_text_arguments()
{
    register_text_argument<utf8_text, utf8_of>();
    register_text_argument<wide_text, wide_of>();
}
