// View: the name and the state of its document, and reading and changing the text.
#include "application/plugins/edit.h"
#include "application/plugins/view_class.h"
#include "application/sheet/file_source.h"
#include "application/sheet/text_sheet.h"
#include "base/log.h"
#include "base/path.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/typing.h"

namespace
{

// Name and file.

bool has_file(const TextBuffer& buffer)
{
    return buffer.source() && !buffer.source()->description().empty();
}

bp::object textBufferFileName(const view_handle& view)
{
    const TextBuffer& buffer = *view->buffer();
    if (!has_file(buffer))
        return {};
    return convert_string(convert_to_native_path(toUtf8(buffer.source()->description())));
}

std::wstring textBufferName(const view_handle& view)
{
    return has_file(*view->buffer()) ? L"" : view->buffer()->name;
}

void textBufferName2(const view_handle& view, const utf8_text& text)
{
    TextBuffer& buffer = *view->buffer();
    const std::wstring name = fromUtf8(text);
    if (buffer.isReading() || name.find_first_of(L"\n\r") != name.npos || name == buffer.name)
        return;
    buffer.name = name;
    buffer.softAssociate(nullptr);
    buffer.markDirty();
    announce_new_name(buffer);
}

// This is how a plugin tells that it has renamed the file, so all that is known about the old one holds for the new.
void retarget_helper(const view_handle& view, const utf8_text& native_path)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReading())
        return;
    const std::wstring path = fromUtf8(convert_from_native_path(native_path));
    const FileBufferSource* const file = file_source(buffer);
    buffer.softAssociate(file ? file->duplicateAt(path)
                              : std::make_unique<FileBufferSource>(path, FileEncoding::Undefined));
    announce_new_name(buffer);
}

// State.

bool textBufferIsLoading(const view_handle& view)
{
    return view->buffer()->isReading();
}

bool textBufferIsDirty(const view_handle& view)
{
    return view->buffer()->isDirty();
}

bool textBufferIsReadOnly(const view_handle& view)
{
    return view->buffer()->isReadOnly();
}

void textBufferSetReadOnly(const view_handle& view, bool read_only)
{
    view->buffer()->setReadOnly(read_only);
}

bool textBufferIsScratch(const view_handle& view)
{
    return view->buffer()->scratch;
}

void textBufferSetScratch(const view_handle& view, bool scratch)
{
    if (std::exchange(view->buffer()->scratch, scratch) != scratch)
        announce_new_name(*view->buffer());
}

std::wstring encoding_helper(const view_handle& view)
{
    return std::wstring(fileEncodingDescription(view->buffer()->fileEncoding()).view());
}

void set_encoding_helper(const view_handle& view, const utf8_text& name)
{
    TextBuffer& buffer = *view->buffer();
    const FileEncoding encoding = fileEncodingFromDescription(fromUtf8(name));
    if (encoding == FileEncoding::Undefined)
    {
        log_helper() << "Unknown encoding: " << name.c_str();
    }
    else if (encoding != buffer.fileEncoding())
    {
        buffer.fileEncoding(encoding);
        buffer.markDirty();
    }
}

std::wstring line_endings_helper(const view_handle& view)
{
    return std::wstring(lineEndingDescription(view->buffer()->lineEnding()).view());
}

void set_line_endings_helper(const view_handle& view, const utf8_text& name)
{
    TextBuffer& buffer = *view->buffer();
    LineEnding ending = buffer.lineEnding();
    if (!lineEndingFromDescription(fromUtf8(name), ending))
    {
        log_helper() << "Unknown line ending: " << name.c_str();
    }
    else if (ending != buffer.lineEnding())
    {
        buffer.lineEnding(ending);
        buffer.markDirty();
    }
}

void set_syntax_helper(const view_handle& view, const utf8_text& path)
{
    const SP<zuradev_text_control> text = view->control;
    const SP<settings> layer = view->options();
    if (!text || !layer)
        return;
    text->assign_syntax(layer, path);
    layer->notify_change();
}

// Text. The Edit only makes plugins open an undo step: a change without an open one is a step of its own.

int64_t textBufferSize(const view_handle& view)
{
    return view->buffer()->size();
}

std::wstring textBufferSubstr(const view_handle& view, const SelectionRegion& region)
{
    return view->buffer()->substr(region);
}

std::wstring textBufferCharacter(const view_handle& view, int64_t point)
{
    return { view->buffer()->character(point) };
}

int64_t textBufferInsert(const view_handle& view, const SP<Edit>&, int64_t point, const wide_text& text)
{
    TextBuffer& buffer = *view->buffer();
    return text.empty() ? 0 : buffer.insertCharacters(buffer.storage().clamped(point), text);
}

void textBufferErase(const view_handle& view, const SP<Edit>&, const SelectionRegion& region)
{
    view->buffer()->eraseCharacters(region);
}

void viewReplaceCharacters(const view_handle& view, const SP<Edit>&, const SelectionRegion& region,
                           const wide_text& text)
{
    replaceCharacters(view, region, text);
}

} // namespace

void define_view_document(view_class& methods)
{
    methods.def("file_name", textBufferFileName)
        .def("name", textBufferName)
        .def("set_name", textBufferName2)
        .def("retarget", retarget_helper)
        .def("is_loading", textBufferIsLoading)
        .def("is_dirty", textBufferIsDirty)
        .def("is_read_only", textBufferIsReadOnly)
        .def("set_read_only", textBufferSetReadOnly)
        .def("is_scratch", textBufferIsScratch)
        .def("set_scratch", textBufferSetScratch)
        .def("encoding", encoding_helper)
        .def("set_encoding", set_encoding_helper)
        .def("line_endings", line_endings_helper)
        .def("set_line_endings", set_line_endings_helper)
        .def("set_syntax_file", set_syntax_helper)
        .def("size", textBufferSize)
        .def("__len__", textBufferSize)
        .def("substr", textBufferSubstr)
        .def("substr", textBufferCharacter)
        .def("insert", textBufferInsert)
        .def("erase", textBufferErase)
        .def("replace", viewReplaceCharacters);
}
