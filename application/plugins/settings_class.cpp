#include "application/plugins/binding.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/python_call.h"
#include "ui/settings/settings.h"
#include "zuradev/ui/text/util/string_id_table.h"

namespace
{

auto& g_key_table_memory = *new memory_arena(4096);
auto& g_key_table = *new StringIdTable(g_key_table_memory);

// The editor's own callbacks have addresses for tags, and none of them is that of an entry here.
const void* owner_for(const std::string& tag)
{
    return g_key_table.lookup(tag);
}

void set(const SP<settings>& layer, const utf8_text& key, const bp::object& object)
{
    if (key.empty())
        raise_error(PyExc_ValueError, "Keys may not be blank");
    layer->values.insert_or_assign(key, make_value(object));
    layer->notify_change();
}

bool has(const SP<settings>& layer, const utf8_text& key)
{
    return layer->has(key);
}

bp::object get_or(const SP<settings>& layer, const utf8_text& key, const bp::object& fallback)
{
    const value* const found = layer->find(key);
    return found ? copy_value(*found) : fallback;
}

bp::object get(const SP<settings>& layer, const utf8_text& key)
{
    return get_or(layer, key, {});
}

void erase(const SP<settings>& layer, const utf8_text& key)
{
    layer->erase(key);
    layer->notify_change();
}

void add_on_change(const SP<settings>& layer, const utf8_text& tag, const bp::object& callback)
{
    layer->add_on_change(owner_for(tag), std::bind_front(callpy0, make_sp<PythonRef>(callback)));
}

void clear_on_change(const SP<settings>& layer, const utf8_text& tag)
{
    layer->clear_on_change(owner_for(tag));
}

} // namespace

void define_settings_class()
{
    shared_class<settings>("Settings")
        .def("set", set)
        .def("has", has)
        .def("get", get)
        .def("get", get_or)
        .def("erase", erase)
        .def("add_on_change", add_on_change)
        .def("clear_on_change", clear_on_change);
}
