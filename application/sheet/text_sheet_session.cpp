#include "application/sheet/file_source.h"
#include "application/sheet/sheet_controls.h"
#include "application/sheet/text_sheet.h"
#include "application/sheet/unsaved_text.h"
#include "base/path.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// The file's path is empty when there is none.
value_map buffer_entry(const TextBuffer& buffer, const std::string& file)
{
    const auto options = make_sp<settings>();
    buffer.writeSessionOptions(options);
    // The other settings count only for a text of this length.
    if (const std::wstring* const restored = buffer.pendingContents())
        options->values["buffer_size"] = std::ssize(*restored);
    value_map entry = { { "settings", std::move(options->values) } };
    if (!file.empty())
        entry["file"] = file;
    const FileFormat& format = buffer.fileFormat();
    if (format.encodingIsChosen)
        entry["encoding_is_chosen"] = true;
    if (format.encoding != FileEncoding::Undefined)
        set_child(entry, "encoding", fileEncodingDescription(format.encoding));
    return entry;
}

void add_text(const TextBuffer& buffer, value_map* entry)
{
    string_buffer contents;
    append_contents(buffer, &contents);
    entry->insert_or_assign("contents", contents.view());
    entry->merge(describe_text(buffer));
}

value_map view_options(const sheet_controls& controls)
{
    if (!controls.restored_options.empty())
        return controls.restored_options;
    const auto options = make_sp<settings>();
    const SP<TextBufferView>& view = controls.text->view;
    view->writeSessionOptions(options);
    // In wrapped text the height of what lies above depends on the width, which is another one until the window is
    // back.
    if (view->viewport.height > 0 && view->style().geometry.wordWrap && view->foldedRegions().empty())
        options->values["first_shown"] = view->viewToPoint({ 0, view->translation().y + calc_room_above_text(view) });
    return std::move(options->values);
}

// The height that the view has taken back shows another place where text is wrapped anew, and may have lost the caret
// in a file that has changed since.
void bring_back_place(sheet_controls& controls, const value_map& restored)
{
    sheet_scroll_area& area = *controls.area;
    const SP<TextBufferView>& view = controls.text->view;
    int64_t size = -1, first = -1;
    get_child(restored, "buffer_size", &size);
    get_child(restored, "first_shown", &first);
    const bool has_changed = size != view->buffer()->size();
    if (!has_changed && first < 0)
        return;
    // Counted in rows, since the font may change before the sheet is on display.
    const double rows = view->translation().y / view->lineHeight();
    area.scroll_when_laid_out([=, &area] {
        const double height = view->lineHeight();
        double row = rows;
        if (first >= 0)
            row +=
                std::floor(view->pointToView(std::min(first, view->buffer()->size()), 0).y / height) - std::floor(rows);
        area.scroll_to({ 0, row * height }, false, true);
        if (has_changed && !isAnyCaretInSight(view))
            translateViewToShowPointAtCenter(view, view->selectionSet().back().b);
    });
}

} // namespace

bool text_sheet::fits_in_session() const
{
    return get_buffer().size() <= max_session_characters;
}

bool text_sheet::has_text_for_session() const
{
    return has_text_of_its_own(get_buffer()) || is_awaited();
}

// Whoever waits for a file may delete it once they hear that it has closed, or that the editor has ended. A start then
// finds out whether they have.
bool text_sheet::is_awaited() const
{
    return !on_close.empty() && !get_file_path().empty() && !is_dirty() && get_buffer().size() > 0 && fits_in_session();
}

bool text_sheet::write_session(value_map* entry, const_substring base_folder, value_array* buffers, unsaved_texts kept,
                               std::map<TextBuffer*, int>* buffer_index)
{
    const std::string path = get_file_path();
    if (path.empty() && kept == unsaved_texts::left_out)
        return false;

    const std::string file = base_folder.empty() ? path : make_relative_path(base_folder, path).str();
    const auto [indexed, is_first] = buffer_index->try_emplace(&get_buffer(), int(buffer_index->size()));
    if (is_first)
        buffers->push_back(buffer_entry(get_buffer(), file));
    value_map& document = (*buffers)[size_t(indexed->second)].as_map();
    const bool has_text = kept == unsaved_texts::left_out ? is_awaited() : has_text_for_session();
    if (has_text && !document.contains("changed_since"))
    {
        document["changed_since"] = get_buffer().lastSave(); // with which the auto_save_writer finds what it has of it
        if (kept != unsaved_texts::kept_apart)
            add_text(get_buffer(), &document);
    }

    (*entry)["type"] = "text";
    (*entry)["settings"] = view_options(*controls);
    (*entry)["buffer"] = indexed->second;
    if (!file.empty())
        (*entry)["file"] = file;
    return true;
}

void text_sheet::read_session(const value_map& entry, std::map<int, SP<TextBuffer>>* buffers)
{
    int index = -1;
    std::string file, syntax;
    value_map options, own_settings;
    get_child(entry, "buffer", &index);
    get_child(entry, "file", &file);
    get_child(entry, "settings", &options);
    get_child(options, "settings", &own_settings);
    if (!get_child(own_settings, "syntax", &syntax) || syntax.empty())
        syntax = syntax_for_file(file);

    const auto found = buffers->find(index);
    set_document(found != buffers->end() ? found->second : make_sp<TextBuffer>(), syntax);
    // The restored values replace all of the view's own.
    own_settings["syntax"] = syntax;
    options["settings"] = std::move(own_settings);
    get_view()->readSessionOptions(make_sp<settings>(options));
    if (found == buffers->end())
        return;
    controls->restored_options = std::move(options);
    const auto on_loaded = [this] { bring_back_place(*controls, std::exchange(controls->restored_options, {})); };
    get_buffer().addFileLoadedCallback(this, on_loaded, false);
}
