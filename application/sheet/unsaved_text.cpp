#include "application/sheet/unsaved_text.h"

#include "application/sheet/file_source.h"
#include "base/unicode.h"

bool has_text_of_its_own(const TextBuffer& buffer)
{
    return buffer.pendingContents() || buffer.isDirty() || buffer.scratch;
}

void append_contents(const TextBuffer& buffer, string_buffer* out)
{
    if (const std::wstring* const restored = buffer.pendingContents())
        return append_wstring_to_utf8_replacing(restored->data(), restored->size(), out);
    // All of a long text in wide characters would take four times the memory, and filling that most of the time.
    buffer.storage().appendUtf8({ 0, buffer.size() }, out);
}

value_map describe_text(const TextBuffer& buffer)
{
    const FileBufferSource* const source = file_source(buffer);
    if (!source || source->description().empty())
        return {};

    value_map keys;
    const FileRecord& record = source->record;
    if (record.file)
        keys = { { "file_size", record.file->size }, { "file_write_time", record.file->mtime } };
    if (!record.folder.empty())
        keys["file_folder"] = record.folder;
    if (record.holdsUnreadBytes)
        keys["holds_unread_bytes"] = true;
    // The file has the text, or had it before it went, and a start looks at it. A scratch text never counts as edited.
    if (!buffer.isEdited() && !buffer.scratch)
        keys["file_is_gone"] = true;
    return keys;
}
