#include "zuradev/ui/text/view/view_session.h"

#include "ui/settings/setting_or.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// They describe what the user was in the middle of, which a new start does not take up.
constexpr const char* transientSettings[] = { "command_mode", "inverse_caret_state" };

value_map persistentRegions(const AuxSelections& all)
{
    value_map entries;
    for (const auto& [name, aux] : all)
    {
        if (!(aux.flags & AuxSelection::Persistent))
            continue;
        value_map entry = { { "flags", aux.flags } };
        entry["regions"] = to_value(aux.regions); // may be many, and an initialiser would copy them
        if (aux.scope)
            entry["scope"] = aux.scope.str();
        if (aux.icon)
            entry["icon"] = aux.icon.str();
        entries[name.str()] = std::move(entry);
    }
    return entries;
}

// Folds do not come back. The caret is to stay where it is in the view, or the first row when the caret is out of
// sight.
double heightFoldedAbove(const TextBufferView& view)
{
    const SelectionSet folds = view.foldedRegions();
    if (folds.empty())
        return 0;
    const SelectionRegion shown = view.visibleRegion();
    const int64_t caret = view.selectionSet().empty() ? 0 : view.selectionSet().back().b;
    const int64_t kept = std::clamp(caret, shown.begin(), shown.end()) == caret ? caret : shown.begin();
    double height = 0;
    for (const SelectionRegion fold : folds)
        if (fold.end() <= kept)
            height += view.buffer()->storage().countNewlines(fold) * view.lineHeight();
    return height;
}

void restoreRegions(TextBufferSelection& selection, const value_map& entries)
{
    TextBuffer& buffer = selection.buffer();
    for (const auto& [name, entry] : entries)
    {
        AuxSelection aux;
        if (!get_child(entry, "regions", &aux.regions) || !get_child(entry, "flags", &aux.flags))
            continue;
        aux.regions.clamp(0, buffer.size());
        if (std::string scope; get_child(entry, "scope", &scope))
            aux.scope = buffer.intern(scope);
        if (std::string icon; get_child(entry, "icon", &icon))
            aux.icon = buffer.intern(icon);
        selection.auxSelection(name) = std::move(aux);
    }
}

void restoreSelectionAndRegions(TextBufferSelection& selection, const settings& session)
{
    const int64_t size = selection.buffer().size();
    auto selected = setting_or<SelectionSet>(session, "selection");
    selected.clamp(0, size);
    if (selected.empty())
        selected.add({ 0, 0 });
    // Offsets mean little in a file that has changed since, but the line may be about the old one.
    const bool hasChanged = setting_or<int64_t>(session, "buffer_size", -1) != size;
    if (hasChanged && !setting_or(session, "force_read_selection", false))
    {
        const int64_t caret = selected.back().b;
        const int64_t lineStart = caret - selection.buffer().storage().extractRowColumn(caret).second;
        selection.mutableSelectionSet() = SelectionSet({ lineStart, lineStart });
        return;
    }
    selection.mutableSelectionSet() = std::move(selected);
    restoreRegions(selection, setting_or<value_map>(session, "regions"));
}

} // namespace

value to_value(const SelectionSet& set)
{
    value_array pairs;
    pairs.reserve(set.size());
    for (SelectionRegion region : set)
    {
        value_array pair;
        pair.reserve(2);
        pair.emplace_back(region.a);
        pair.emplace_back(region.b);
        pairs.emplace_back(std::move(pair));
    }
    return pairs;
}

bool from_value(const value& v, SelectionSet* out)
{
    if (!v.is_array())
        return false;
    out->clear();
    for (const value& element : v.as_vector())
        if (std::pair<int64_t, int64_t> ends; from_value(element, &ends))
            out->add({ ends.first, ends.second });
    return true;
}

void TextBufferView::writeSessionOptions(SP<settings> out)
{
    value_map own = options_ ? options_->values : value_map();
    for (const char* key : transientSettings)
        own.erase(key);

    value_map& session = out->values;
    session["settings"] = std::move(own);
    session["translation.x"] = translation().x;
    session["translation.y"] = translation().y + heightFoldedAbove(*this);
    session["zoom_level"] = zoomLevel();
    session["buffer_size"] = buffer_->size();
    session["selection"] = to_value(selectionSet());
    session["regions"] = persistentRegions(selection_->auxSelections);
}

void TextBufferView::readSessionOptions(SP<settings> in)
{
    if (const float zoom = setting_or(*in, "zoom_level", 0.0f); zoom > 0 && std::isfinite(zoom))
        viewport.zoomLevel = zoom;

    point scrolledTo = { setting_or(*in, "translation.x", 0.0), setting_or(*in, "translation.y", 0.0) };
    if (!std::isfinite(scrolledTo.x + scrolledTo.y))
        scrolledTo = {};
    auto restore = [this, in, scrolledTo] {
        restoreSelectionAndRegions(*selection_, *in);
        setTranslation(scrolledTo, false);
    };
    buffer_->addFileLoadedCallback(this, restore, true);

    if (!options_)
        return;
    if (const value* own = in->find("settings"))
        own->copy_to(&options_->values);
    options_->notify_change();
}
