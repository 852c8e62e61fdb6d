#include "application/window/document_session.h"

#include "application/sheet/file_change.h"
#include "application/sheet/text_sheet.h"
#include "application/window/edit_window.h"
#include "base/path.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

// Paths below it are relative to it. Empty without a project.
const_substring base_folder(const edit_window& w)
{
    return branch_path(w.project_file_name());
}

bool has_contents(const value& entry)
{
    const_substring contents;
    return get_child(entry, "contents", &contents);
}

// A text without a file that was too long for the everyday auto saves.
bool is_left_out(const value& entry)
{
    const_substring file;
    return entry.is_map() && entry.as_map().contains("changed_since") && !has_contents(entry) &&
           !get_child(entry, "file", &file);
}

// The one on display, or below the preview that is. Null without tabs.
const sheet* front_tab(const edit_window& w, int group)
{
    const sheet* const shown = w.get_selected_sheet_in_group(group, false);
    const std::vector<sheet*> by_use = w.sheets().get_sheets_in_group_by_mru(group);
    return shown || by_use.empty() ? shown : by_use.front();
}

// An unsaved text is saved as it would have been. Of any other the file tells that, but for an encoding that the user
// has chosen.
FileState restored_state(const value& entry)
{
    FileState state;
    std::wstring encoding, line_ending;
    value_map options;
    get_child(entry, "encoding_is_chosen", &state.format.encodingIsChosen);
    if (get_child(entry, "encoding", &encoding) && (has_contents(entry) || state.format.encodingIsChosen))
        state.format.encoding = fileEncodingFromDescription(encoding);
    if (!has_contents(entry))
        return state;
    get_child(entry, "holds_unread_bytes", &state.holdsUnreadBytes);
    if (get_child(entry, "settings", &options) && get_child(options, "line_ending", &line_ending))
        state.format.lineEndingIsDefault = !lineEndingFromDescription(line_ending, state.format.lineEnding);
    return state;
}

// Whether the file had the text, and another program has written it since. Then a reload will replace the text.
bool is_outdated(const value& entry, const_substring base)
{
    const_substring file;
    file_info then;
    if (!get_child(entry, "file", &file) || !entry.as_map().contains("file_is_gone") ||
        !get_child(entry, "file_size", &then.size) || !get_child(entry, "file_write_time", &then.mtime))
        return false;
    const std::string path = make_full_path(base, file);
    const file_state now = examine_change(path.c_str(), then, examineFile(path));
    return now == file_state::changed || now == file_state::growing;
}

// The view then begins at the start, as in a new file. Bookmarks stay with their lines.
value_map without_caret(value_map sheet_entry)
{
    if (value_map options; get_child(sheet_entry, "settings", &options))
    {
        for (const char* place : { "selection", "translation.x", "translation.y", "first_shown" })
            options.erase(place);
        sheet_entry["settings"] = std::move(options);
    }
    return sheet_entry;
}

// Null for a document that has neither a file nor a text.
std::unique_ptr<FileBufferSource> make_source(const value& entry, const_substring base, const FileState& state)
{
    const_substring file, contents;
    const bool has_file = get_child(entry, "file", &file) && !file.empty();
    if (!has_file && !has_contents(entry))
        return nullptr;

    auto source = std::make_unique<FileBufferSource>(has_file ? fromUtf8(make_full_path(base, file)) : L"",
                                                     state.format.encoding);
    if (!get_child(entry, "contents", &contents))
        return source;
    source->setContents(contents, state);
    // The file as it was then, so that a change made in the meantime is noticed.
    if (file_info then;
        has_file && get_child(entry, "file_size", &then.size) && get_child(entry, "file_write_time", &then.mtime))
        source->record.file = then;
    get_child(entry, "file_folder", &source->record.folder);
    if (bool is_gone = false; get_child(entry, "file_is_gone", &is_gone) && is_gone)
        source->record.change = FileRecord::Change::Gone;
    return source;
}

void begin_reading(TextBuffer& buffer, const value& entry, const_substring base)
{
    value_map options;
    if (get_child(entry, "settings", &options))
        buffer.readSessionOptions(make_sp<settings>(options));
    const FileState state = restored_state(entry);
    std::unique_ptr<FileBufferSource> source = make_source(entry, base, state);
    if (!source)
        return buffer.runFileLoadedCallbacks();
    // Only a text without a file may be closed without a question.
    if (!source->description().empty())
        buffer.scratch = false;
    buffer.associate(std::move(source));
    // The next session may be written before the text is in.
    buffer.exchangeFileState(state);
    if (has_contents(entry) && !buffer.source()->isGone())
        buffer.markDirty();
}

class document_reader
{
public:
    document_reader(edit_window& target, const value_array& buffer_entries) : target(target), entries(buffer_entries)
    {
        for (int index = 0; index < int(entries.size()); index++)
            buffers[index] = make_sp<TextBuffer>();
    }

    void make_sheets(const value_array& group_entries);
    void read_buffers();
    void add_sheets();

private:
    struct restored_group
    {
        std::vector<SP<text_sheet>> tabs;
        text_sheet* selected = nullptr;
    };

    SP<text_sheet> make_sheet(const value& entry);
    void queue(const value& sheet_entry, bool first);
    void rescue_unsaved_texts(restored_group* into);

    edit_window& target;
    const value_array& entries;
    std::map<int, SP<TextBuffer>> buffers;
    std::vector<int> load_order;
    std::vector<restored_group> groups;
};

void document_reader::make_sheets(const value_array& group_entries)
{
    groups.resize(size_t(target.num_groups()));
    for (size_t g = 0; group_entries.size() == groups.size() && g < groups.size(); g++)
    {
        const value_array* sheet_entries = nullptr;
        if (!get_child(group_entries[g], "sheets", &sheet_entries) &&
            !get_child(group_entries[g], "views", &sheet_entries))
            continue;
        size_t selected = sheet_entries->size();
        get_child(group_entries[g], "selected", &selected);

        for (size_t i = 0; i < sheet_entries->size(); i++)
        {
            const SP<text_sheet> made = make_sheet((*sheet_entries)[i]);
            if (!made)
                continue;
            groups[g].tabs.push_back(made);
            queue((*sheet_entries)[i], i == selected);
            if (i == selected)
                groups[g].selected = made.get();
        }
    }
    rescue_unsaved_texts(&groups.back());
}

SP<text_sheet> document_reader::make_sheet(const value& entry)
{
    const_substring type;
    int index = 0;
    if (!get_child(entry, "type", &type) || type != "text" ||
        (get_child(entry, "buffer", &index) && (!buffers.contains(index) || is_left_out(entries[size_t(index)]))))
        return nullptr;
    SP<text_sheet> made = target.create_text_sheet();
    const bool has_old_text = buffers.contains(index) && is_outdated(entries[size_t(index)], base_folder(target));
    made->read_session(has_old_text ? without_caret(entry.as_map()) : entry.as_map(), &buffers);
    return made;
}

void document_reader::queue(const value& sheet_entry, bool first)
{
    int index = 0;
    if (!get_child(sheet_entry, "buffer", &index))
        return;
    if (first)
        std::erase(load_order, index);
    if (std::ranges::find(load_order, index) == load_order.end())
        load_order.insert(first ? load_order.begin() : load_order.end(), index);
}

// In a damaged session there may be texts that no sheet shows. The next session would be written without them.
void document_reader::rescue_unsaved_texts(restored_group* into)
{
    for (int index = 0; index < int(entries.size()); index++)
    {
        if (!has_contents(entries[size_t(index)]) || std::ranges::find(load_order, index) != load_order.end())
            continue;
        value_map entry = { { "type", "text" }, { "buffer", index } };
        if (std::string file; get_child(entries[size_t(index)], "file", &file))
            entry["file"] = file;
        into->tabs.push_back(make_sheet(entry));
        load_order.push_back(index);
    }
}

void document_reader::read_buffers()
{
    for (const int index : load_order)
        begin_reading(*buffers[index], entries[size_t(index)], base_folder(target));
}

void document_reader::add_sheets()
{
    for (int g = 0; g < int(groups.size()); g++)
    {
        const restored_group& group = groups[size_t(g)];
        int index = int(target.get_sheets_in_group(g).size());
        for (const SP<text_sheet>& tab : group.tabs)
        {
            tab->post_read_session();
            target.sheets().add_sheet_to_group(tab, g, false, index++);
        }
        // Always one of them, since an empty page may be on display, as in every new window.
        if (!group.tabs.empty())
            target.select_sheet(group.selected ? group.selected : group.tabs.front().get());
    }
}

} // namespace

void write_documents(const edit_window& source, edit_window::session_data what, value_map* out)
{
    using enum sheet::unsaved_texts;
    const auto kept_texts = [what](const sheet& tab) {
        if (what == edit_window::open_files_for_auto_save)
            return kept_apart;
        const bool is_kept = what == edit_window::open_files_and_all_contents ||
                             (what == edit_window::open_files_and_contents && tab.fits_in_session());
        return is_kept ? included : left_out;
    };

    value_array groups, buffers;
    std::map<TextBuffer*, int> buffer_index;
    for (int g = 0; g < source.num_groups(); g++)
    {
        const sheet* const front = front_tab(source, g);
        value_map group;
        value_array tabs;
        for (sheet* tab : source.get_sheets_in_group(g))
        {
            value_map entry;
            if (!tab->write_session(&entry, base_folder(source), &buffers, kept_texts(*tab), &buffer_index))
                continue;
            if (tab == front)
                group["selected"] = tabs.size();
            tabs.emplace_back(std::move(entry));
        }
        group["sheets"] = std::move(tabs);
        groups.emplace_back(std::move(group));
    }
    out->insert_or_assign("selected_group", source.selected_group());
    out->insert_or_assign("groups", std::move(groups));
    out->insert_or_assign("buffers", std::move(buffers));
}

void read_documents(edit_window& target, const value_map& in)
{
    const value_array no_groups;
    const value_array* buffers = nullptr;
    const value_array* groups = &no_groups;
    if (!get_child(in, "buffers", &buffers))
        return;
    get_child(in, "groups", &groups);

    document_reader reader(target, *buffers);
    reader.make_sheets(*groups);
    reader.read_buffers();
    reader.add_sheets();
    // What is typed into a group without tabs would be lost.
    if (int group = 0; get_child(in, "selected_group", &group) && !target.get_sheets_in_group(group).empty())
        target.focus_group(group);
}
