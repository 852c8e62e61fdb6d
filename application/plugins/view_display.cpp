// View: how it shows its text.
#include "application/plugins/region_class.h"
#include "application/plugins/view_class.h"
#include "ui/window/window.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/layout/unicode_font.h"

#include <boost/python/extract.hpp>

namespace
{

// Scrolling to the text.

void showHelper(const view_handle& view, int64_t point)
{
    translateViewToShowPoint(view, point, true);
}

void showHelper2(const view_handle& view, const SelectionRegion& region)
{
    translateViewToShowRegion(view, region, true);
}

// The set may be that of another document.
void showHelper3x(const view_handle& view, const SP<RegionSet>& set, bool center)
{
    SelectionSet regions = set->regions();
    regions.clamp(0, view->buffer()->size());
    translateViewToShowSelectionSet(view, regions, center);
}

void showHelper3(const view_handle& view, const SP<RegionSet>& set)
{
    showHelper3x(view, set, true);
}

void showAtCenterHelper2(const view_handle& view, const SelectionRegion& region)
{
    translateViewToShowPointAtCenter(view, region.b);
}

SelectionRegion visibleRegionHelper(const view_handle& view)
{
    return view->visibleRegion();
}

// Named regions.

void addRegions(const view_handle& view, const utf8_text& key, const bp::list& regions, const utf8_text& scope,
                const utf8_text& icon, int flags)
{
    if (key.empty())
        return;
    const auto interned = [&](const std::string& name) {
        return name.empty() ? Interned() : view->buffer()->intern(name);
    };
    AuxSelection named{ {}, interned(scope), interned(icon), uint32_t(flags) };
    for (const SelectionRegion region : regions_of(regions))
        named.regions.add(clamped_to_text(*view, region));
    view->selection()->auxSelection(key) = std::move(named);
    view->notifySettingsChanged();
}

void addRegions2(const view_handle& view, const utf8_text& key, const bp::list& regions, const utf8_text& scope)
{
    addRegions(view, key, regions, scope, {}, 0);
}

void addRegions3(const view_handle& view, const utf8_text& key, const bp::list& regions, const utf8_text& scope,
                 int flags)
{
    addRegions(view, key, regions, scope, {}, flags);
}

void addRegions4(const view_handle& view, const utf8_text& key, const bp::list& regions, const utf8_text& scope,
                 const utf8_text& icon)
{
    addRegions(view, key, regions, scope, icon, 0);
}

bp::list getRegions(const view_handle& view, const utf8_text& key)
{
    const AuxSelection* const named = view->selection()->findAuxSelection(key);
    return named ? selectionSetToList(named->regions) : bp::list();
}

void eraseRegions(const view_handle& view, const utf8_text& key)
{
    view->selection()->eraseAuxSelection(key);
    view->notifySettingsChanged();
}

// The status bar.

std::wstring getStatus(const view_handle& view, const wide_text& key)
{
    const auto entry = view->statusEntries.find(key);
    return entry == view->statusEntries.end() ? L"" : entry->second;
}

void eraseStatus(const view_handle& view, const wide_text& key)
{
    if (view->statusEntries.erase(key))
        view->notifyStatusChanged();
}

// Taken as UTF-8, since a text that has no such form would blank the whole bar.
void setStatus(const view_handle& view, const wide_text& key, const utf8_text& utf8)
{
    if (utf8.empty())
        return eraseStatus(view, key);
    const std::wstring text = fromUtf8(utf8);
    if (std::exchange(view->statusEntries[key], text) != text)
        view->notifyStatusChanged();
}

// Folds.

bool fold_helper(const view_handle& view, const SelectionRegion& region)
{
    return view->fold(region);
}

bool fold_helper2(const view_handle& view, const bp::list& regions)
{
    return view->fold(regions_of(regions));
}

bp::list unfold_all(const view_handle& view, const std::vector<SelectionRegion>& regions)
{
    std::vector<SelectionRegion> opened;
    view->unfold(regions, &opened);
    return list_of(opened, std::identity());
}

bp::list unfold_helper(const view_handle& view, const SelectionRegion& region)
{
    return unfold_all(view, { region });
}

bp::list unfold_helper2(const view_handle& view, const bp::list& regions)
{
    return unfold_all(view, regions_of(regions));
}

bp::list folded_regions_helper(const view_handle& view)
{
    return selectionSetToList(view->foldedRegions());
}

bool is_folded_helper(const view_handle& view, const SelectionRegion& region)
{
    return view->isFolded(region);
}

// Viewport and layout.

// Beyond any layout, and small enough to reckon with.
constexpr double farthest_coordinate = 1e12;

point tuple_to_point(const bp::tuple& xy)
{
    const auto coordinate = [&](int index) {
        const double number = bp::extract<double>(xy[index]);
        return std::isnan(number) ? 0 : std::clamp(number, -farthest_coordinate, farthest_coordinate);
    };
    return { coordinate(0), coordinate(1) };
}

bp::tuple point_to_tuple(point p)
{
    return bp::make_tuple(p.x, p.y);
}

// A view that the plugin has only just opened or moved has no size before the next frame.
void update_window_layout(const TextBufferView& view)
{
    const window* const shown_in = view.control ? view.control->get_window() : nullptr;
    if (const SP<control> root = shown_in ? shown_in->get_root_control() : nullptr)
        root->update_layout();
}

bp::tuple get_viewport_position_helper(const view_handle& view)
{
    return point_to_tuple(view->translation());
}

void set_viewport_position_helper(const view_handle& view, const bp::tuple& xy, bool animate)
{
    const point wanted = tuple_to_point(xy), maximum = view->maximumTranslation();
    view->setTranslation({ std::clamp(wanted.x, 0.0, maximum.x), std::clamp(wanted.y, 0.0, maximum.y) }, animate);
}

void set_viewport_position_helper2(const view_handle& view, const bp::tuple& xy)
{
    set_viewport_position_helper(view, xy, true);
}

bp::tuple get_viewport_extents_helper(const view_handle& view)
{
    update_window_layout(*view);
    return point_to_tuple({ view->viewport.width, view->viewport.height });
}

bp::tuple get_layout_extents_helper(const view_handle& view)
{
    update_window_layout(*view);
    return point_to_tuple(view->viewExtents());
}

bp::tuple text_to_layout_helper(const view_handle& view, int64_t position)
{
    return point_to_tuple(view->pointToView(view->buffer()->storage().clamped(position)));
}

int64_t layout_to_text_helper(const view_handle& view, const bp::tuple& xy)
{
    return view->viewToPoint(tuple_to_point(xy));
}

double line_height_helper(const view_handle& view)
{
    return view->lineHeight();
}

double em_width_helper(const view_handle& view)
{
    return view->font()->emWidth();
}

} // namespace

void define_view_display(view_class& methods)
{
    methods.def("show", showHelper)
        .def("show", translateViewToShowPoint)
        .def("show", showHelper2)
        .def("show", translateViewToShowRegion)
        .def("show", showHelper3)
        .def("show", showHelper3x)
        .def("show_at_center", translateViewToShowPointAtCenter)
        .def("show_at_center", showAtCenterHelper2)
        .def("visible_region", visibleRegionHelper)
        .def("add_regions", addRegions)
        .def("add_regions", addRegions2)
        .def("add_regions", addRegions3)
        .def("add_regions", addRegions4)
        .def("get_regions", getRegions)
        .def("erase_regions", eraseRegions)
        .def("set_status", setStatus)
        .def("get_status", getStatus)
        .def("erase_status", eraseStatus)
        .def("fold", fold_helper)
        .def("fold", fold_helper2)
        .def("unfold", unfold_helper)
        .def("unfold", unfold_helper2)
        .def("folded_regions", folded_regions_helper)
        .def("is_folded", is_folded_helper)
        .def("viewport_position", get_viewport_position_helper)
        .def("set_viewport_position", set_viewport_position_helper)
        .def("set_viewport_position", set_viewport_position_helper2)
        .def("viewport_extent", get_viewport_extents_helper)
        .def("layout_extent", get_layout_extents_helper)
        .def("text_to_layout", text_to_layout_helper)
        .def("layout_to_text", layout_to_text_helper)
        .def("line_height", line_height_helper)
        .def("em_width", em_width_helper);
}
