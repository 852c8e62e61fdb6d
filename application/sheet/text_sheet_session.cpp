#include "application/sheet/file_source.h"
#include "application/sheet/sheet_controls.h"
#include "application/sheet/text_sheet.h"
#include "base/path.h"
#include "base/unicode.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

bool has_text_of_its_own(const TextBuffer& buffer)
{
    return buffer.pendingContents() || buffer.isDirty() || buffer.scratch;
}

bool has_long_text_of_its_own(const TextBuffer& buffer)
{
    const std::wstring* const restored = buffer.pendingContents();
    return has_text_of_its_own(buffer) &&
           (restored ? std::ssize(*restored) : buffer.size()) > text_sheet::max_session_characters;
}

value contents_of(const TextBuffer& buffer)
{
    if (const std::wstring* const restored = buffer.pendingContents())
        return convert_wstring_to_utf8_replacing(restored->data(), restored->size());
    // All of a long text in wide characters would take four times the memory, and filling that most of the time.
    string_buffer text;
    buffer.storage().appendUtf8({ 0, buffer.size() }, &text);
    return text.view();
}

// The file's path is empty when there is none.
value_map buffer_entry(const TextBuffer& buffer, const std::string& file)
{
    const auto options = make_sp<settings>();
    buffer.writeSessionOptions(options);
    value_map entry = { { "settings", std::move(options->values) } };
    if (!file.empty())
        entry["file"] = file;
    const FileFormat& format = buffer.fileFormat();
    if (format.encodingIsChosen)
        entry["encoding_is_chosen"] = true;
    if (format.encoding != FileEncoding::Undefined)
        set_child(entry, "encoding", fileEncodingDescription(format.encoding));
    if (has_text_of_its_own(buffer))
        entry["changed_since"] = buffer.lastSave(); // with which the auto_save_writer finds what it has of the text
    return entry;
}

void add_contents(const TextBuffer& buffer, value_map* to)
{
    value_map& entry = *to;
    const std::wstring* const restored = buffer.pendingContents();
    // The other settings count only for a text of this length.
    entry["settings"].as_map()["buffer_size"] = restored ? std::ssize(*restored) : buffer.size();
    entry["contents"] = contents_of(buffer);
    if (entry.contains("file") && file_source(buffer))
    {
        entry["file_size"] = file_source(buffer)->fileInfo.size;
        entry["file_write_time"] = file_source(buffer)->fileInfo.mtime;
        if (const std::string& folder = file_source(buffer)->folder; !folder.empty())
            entry["file_folder"] = folder;
        if (buffer.source()->holdsUnreadBytes())
            entry["holds_unread_bytes"] = true;
        if (buffer.source()->isGone() && !buffer.isEdited())
            entry["file_is_gone"] = true;
    }
}

value_map view_options(const sheet_controls& controls)
{
    if (!controls.restored_options.empty())
        return controls.restored_options;
    const auto options = make_sp<settings>();
    controls.text->view->writeSessionOptions(options);
    return std::move(options->values);
}

} // namespace

bool text_sheet::fits_in_session() const
{
    return get_buffer().size() <= max_session_characters;
}

bool text_sheet::write_session(value_map* entry, const_substring base_folder, value_array* buffers, bool with_contents,
                               std::map<TextBuffer*, int>* buffer_index)
{
    const std::string path = get_file_path();
    if (path.empty() && !with_contents && !has_long_text_of_its_own(get_buffer()))
        return false;

    const std::string file = base_folder.empty() ? path : make_relative_path(base_folder, path).str();
    const auto [indexed, is_first] = buffer_index->try_emplace(&get_buffer(), int(buffer_index->size()));
    if (is_first)
    {
        buffers->push_back(buffer_entry(get_buffer(), file));
        if (with_contents && has_text_of_its_own(get_buffer()))
            add_contents(get_buffer(), &buffers->back().as_map());
    }
    // Once told that it has closed, whoever waits for it may delete its file. A look at that shows whether they have.
    if (!on_close.empty() && is_finished() && !path.empty() && get_buffer().size() > 0)
    {
        value_map& entry_of_document = (*buffers)[size_t(indexed->second)].as_map();
        add_contents(get_buffer(), &entry_of_document);
        entry_of_document["file_is_gone"] = true;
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
    get_buffer().addFileLoadedCallback(
        this, [this] { controls->restored_options.clear(); }, true);
}
