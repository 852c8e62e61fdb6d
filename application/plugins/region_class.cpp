#include "application/plugins/region_class.h"

#include "application/plugins/binding.h"
#include "application/plugins/plugin_api.h"
#include "px/main_queue.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <boost/python/extract.hpp>
#include <boost/python/make_constructor.hpp>

namespace
{

// Region. It touches nothing of the editor's, so any thread may use it.

SelectionRegion* region_at(int64_t point)
{
    return new SelectionRegion(point, point);
}

// The distance between two signed numbers need not fit into one.
uint64_t region_size(const SelectionRegion& region)
{
    return uint64_t(region.end()) - uint64_t(region.begin());
}

double region_xpos(const SelectionRegion& region)
{
    return region.xpos;
}

template <class PointOrRegion>
bool region_contains(const SelectionRegion& region, const PointOrRegion& other)
{
    return region.contains(other);
}

// Sets and dicts count on equal objects having one hash.
Py_hash_t region_hash(const SelectionRegion& region)
{
    return PyObject_Hash(bp::make_tuple(region.a, region.b).ptr());
}

void define_region()
{
    bp::class_<SelectionRegion>("Region", bp::init<int64_t, int64_t>())
        .def(bp::init<int64_t, int64_t, double>())
        .def("__init__", bp::make_constructor(region_at))
        .def_readonly("a", &SelectionRegion::a)
        .def_readonly("b", &SelectionRegion::b)
        .def("begin", &SelectionRegion::begin)
        .def("end", &SelectionRegion::end)
        .def("size", region_size)
        .def("__len__", region_size)
        .def("empty", &SelectionRegion::empty)
        .def("cover", &SelectionRegion::cover)
        .def("intersection", &SelectionRegion::intersection)
        .def("intersects", &SelectionRegion::intersects)
        .def("contains", region_contains<int64_t>)
        .def("contains", region_contains<SelectionRegion>)
        .def("xpos", region_xpos)
        .def("meta", region_xpos)
        .def("__repr__", selectionRegionToString)
        .def("__lt__", &SelectionRegion::operator<)
        .def("__eq__", &SelectionRegion::operator==) // Python derives != from it
        .def("__hash__", region_hash);
}

// RegionSet.

using set_handle = SP<RegionSet>;

// Plugins move a caret in steps, such as clear() and add(). Their listeners hear of it when all are done.
void announce_later(const SP<TextBufferView>& view)
{
    static auto& selections_before = *new std::map<TextBufferView*, SelectionSet>;
    if (!selections_before.try_emplace(view.get(), view->selectionSet()).second)
        return;
    px_set_timeout(
        [view] {
            if (selections_before.extract(view.get()).mapped() != view->selectionSet())
                view->buffer()->notifySelectionModified();
        },
        0);
}

// The end of an action tells all who show the selection or listen to it, and outside of one nobody else would.
template <class Change>
void change_selection(const set_handle& set, Change change)
{
    TextBufferView& view = *set->view;
    const bool is_outside = view.control && view.buffer()->actionDepth() == 0;
    if (is_outside)
        announce_later(set->view);
    change(view.autoSelectionSet());
    if (is_outside)
    {
        view.control->mark_changes_dirty();
        view.control->update_carets();
        view.notifyStatusChanged();
    }
}

// A negative index counts from the end.
std::optional<SelectionSet::const_iterator> find_index(const SelectionSet& regions, int64_t index)
{
    const int64_t count = std::ssize(regions);
    if (index < -count || index >= count)
        return std::nullopt;
    return (index < 0 ? regions.end() : regions.begin()) + index;
}

size_t set_size(const set_handle& set)
{
    return set->regions().size();
}

SelectionRegion get_item(const set_handle& set, int64_t index)
{
    const auto found = find_index(set->regions(), index);
    if (!found)
        raise_error(PyExc_IndexError, "Index out of range");
    return **found;
}

// Over a copy, so that the loop may change the selection.
bp::object iterate(const set_handle& set)
{
    return adopt(PyObject_GetIter(selectionSetToList(set->regions()).ptr()));
}

bool set_contains(const set_handle& set, const SelectionRegion& region)
{
    return set->regions().contains(region);
}

bool sets_equal(const set_handle& set, const set_handle& other)
{
    return set->regions() == other->regions();
}

std::wstring set_text(const set_handle& set)
{
    return selectionSetToString(set->regions());
}

void add_region(const set_handle& set, const SelectionRegion& region)
{
    change_selection(set, [&](SelectionSet& regions) { regions.add(clamped_to_text(*set->view, region)); });
}

void add_point(const set_handle& set, int64_t point)
{
    add_region(set, { point, point });
}

// The other set may be this one, or that of a longer document.
void add_all(const set_handle& set, const set_handle& other)
{
    change_selection(set, [&, added = other->regions()](SelectionSet& regions) {
        for (const SelectionRegion region : added)
            regions.add(clamped_to_text(*set->view, region));
    });
}

void subtract(const set_handle& set, const SelectionRegion& region)
{
    change_selection(set, [&](SelectionSet& regions) { regions.subtract(region); });
}

void delete_item(const set_handle& set, int64_t index)
{
    change_selection(set, [&](SelectionSet& regions) {
        if (const auto found = find_index(regions, index))
            regions.erase(*found);
    });
}

void clear_set(const set_handle& set)
{
    change_selection(set, [](SelectionSet& regions) { regions.clear(); });
}

void define_region_set()
{
    shared_class<RegionSet>("RegionSet")
        .def("__len__", set_size)
        .def("clear", clear_set)
        .def("add", add_region)
        .def("add", add_point)
        .def("add_all", add_all)
        .def("subtract", subtract)
        .def("contains", set_contains)
        .def("__getitem__", get_item)
        .def("__delitem__", delete_item)
        .def("__repr__", set_text)
        .def("__iter__", iterate)
        .def("__eq__", sets_equal);
}

} // namespace

RegionSet::RegionSet(SP<TextBufferView> view) : view(std::move(view)) {}

RegionSet::~RegionSet() = default;

const SelectionSet& RegionSet::regions() const
{
    return view->selectionSet();
}

bp::list selectionSetToList(const SelectionSet& set)
{
    // A new object may start the garbage collector, and so a plugin's code that changes the set.
    return list_of(SelectionSet(set), std::identity());
}

std::vector<SelectionRegion> regions_of(const bp::list& list)
{
    std::vector<SelectionRegion> regions;
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(list.ptr()); ++i)
        regions.push_back(bp::extract<SelectionRegion>(PyList_GET_ITEM(list.ptr(), i)));
    return regions;
}

std::wstring selectionRegionToString(SelectionRegion region)
{
    return L'(' + std::to_wstring(region.a) + L", " + std::to_wstring(region.b) + L')';
}

std::wstring selectionSetToString(const SelectionSet& set)
{
    std::wstring text;
    for (const SelectionRegion region : set)
        text.append(text.empty() ? L"" : L", ").append(selectionRegionToString(region));
    return L'[' + text + L']';
}

SelectionRegion clamped_to_text(const TextBufferView& view, SelectionRegion region)
{
    const TokenStorage& text = view.buffer()->storage();
    const double xpos = std::isfinite(region.xpos) ? region.xpos : SelectionRegion::noXpos;
    return { text.clamped(region.a), text.clamped(region.b), xpos };
}

void define_region_classes()
{
    define_region();
    define_region_set();
}
