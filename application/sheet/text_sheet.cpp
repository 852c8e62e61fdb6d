#include "application/sheet/text_sheet.h"

#include "application/sheet/disk_check.h"
#include "application/sheet/file_source.h"
#include "application/sheet/file_types.h"
#include "application/sheet/sheet_controls.h"
#include "application/sheet/sheet_list.h"
#include "base/log.h"
#include "base/memory_arena.h"
#include "base/path.h"
#include "base/real_folder.h"
#include "px/window.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr size_t file_types_block_size = 4096;

// Gives a document that is still plain text the grammar that its first line asks for.
void choose_syntax_by_content(sheet_controls& controls, zevur::usubstring first_line, std::wstring& syntax)
{
    if (controls.get_syntax() != plain_text_syntax)
        return;
    syntax = SyntaxManager::instance()->syntaxForContent(first_line);
    if (!syntax.empty())
        controls.set_syntax(toUtf8(syntax));
}

// Documents keep their paths as wide text, in which such a one would be no path at all.
bool is_unusable_path(const_substring path)
{
    return !path.empty() && fromUtf8(path).empty();
}

std::string unusable_path_error(const char* verb, const_substring path)
{
    return std::string("Unable to ") + verb + ' ' + path.str() + ": The path is not valid UTF-8";
}

// The window may close during one dialog, and is then still named as the parent of the next.
std::shared_ptr<px_window_t> hold_window(px_window_t* window)
{
    return window ? px_window_lifetime(window).lock() : nullptr;
}

void tell_of_mixed_line_endings(const TextBuffer& buffer)
{
    if (!buffer.fileFormat().lineEndingsAreMixed)
        return;
    std::string message = "Mixed line endings: saving writes";
    for (const wchar_t c : lineEndingCharacters(buffer.lineEnding()))
        message += c == L'\r' ? " CR" : " LF";
    NotificationManager::instance()->statusMessage(message);
}

// The text by value: the buffer that it came from may save again during the dialog.
bool show_save_failure(px_window_t* window, const std::string text)
{
    log_helper() << text;
    px_show_error(window, text.c_str());
    return false;
}

// Not the folder of whatever has the focus: a command may save all documents.
std::string folder_for_first_save(const TextBufferView& view)
{
    const auto own = setting_or<std::string>(*view.options(), "default_dir");
    return own.empty() ? get_virtual_current_directory() : convert_from_native_path(own);
}

// Where a save under a chosen name may go without a question, as by real_folder. The user has seen the folder in the
// dialog, and where a file is that was there, but neither a link in the place of a new one nor one that has taken the
// place of the text's own folder.
std::string folder_for_new_name(const std::string& path, FileBufferSource* previous)
{
    if (previous && !previous->newFolder().empty())
        return previous->record.folder;
    return real_folder(file_exists(path.c_str()) ? path : branch_path(path).str() + "/.");
}

} // namespace

std::string syntax_for_file(const_substring path)
{
    const std::wstring syntax = SyntaxManager::instance()->syntaxForFile(fromUtf8(path));
    return syntax.empty() ? plain_text_syntax : toUtf8(syntax);
}

text_sheet::text_sheet(px_file_system* file_system, catalogue* packages, settings_loader* loader)
    : file_system(file_system), packages(packages), loader(loader)
{}

text_sheet::~text_sheet()
{
    if (!controls)
        return;
    const SP<TextBuffer> buffer = get_view()->buffer();
    buffer->clearCallbacksByTag(this);
    get_view()->clearCallbacksByTag(this);
    // A timer may hold the control a little longer, and plugins are not to hear of it.
    controls->text->assign_handler(nullptr);
    controls.reset();
    // Or a preview that has been passed over would be read to its end.
    if (buffer->views().empty())
        buffer->cancelRead();
}

void text_sheet::set_window_state(filter_state* auto_complete_state, SP<settings> project, SP<settings> mode)
{
    state = { auto_complete_state, std::move(project), std::move(mode) };
    if (!controls)
        return;
    controls->text->set_window_state(state);
    controls->set_syntax(controls->get_syntax());
}

void text_sheet::show_minimap(bool show)
{
    minimap_shown = show;
    if (controls)
        controls->show_minimap(show);
}

// The document.

void text_sheet::new_file(const_substring syntax)
{
    set_document(make_sp<TextBuffer>(), syntax);
    if (zuradev_text_control::handler* plugins = get_text_control()->get_handler())
        plugins->on_new();
}

void text_sheet::open_file(const_substring path, FileEncoding encoding)
{
    set_document(make_sp<TextBuffer>(), syntax_for_file(path));
    if (is_unusable_path(path))
        return reportError(unusable_path_error("open", path));
    auto source = std::make_unique<FileBufferSource>(fromUtf8(path), encoding);
    source->firstLineCallback = [shown = std::weak_ptr(controls)](zevur::usubstring line, std::wstring& syntax) {
        if (const auto alive = shown.lock())
            choose_syntax_by_content(*alive, line, syntax);
    };
    get_buffer().associate(std::move(source));
}

SP<sheet> text_sheet::clone()
{
    const auto twin = make_sp<text_sheet>(file_system, packages, loader);
    twin->state = state;
    twin->minimap_shown = minimap_shown;
    twin->set_document(get_view()->buffer(), controls->get_syntax());

    TextBufferView& view = *twin->get_view();
    view.options()->values = get_view()->options()->values;
    view.options()->notify_change();
    view.autoSelectionSet() = get_view()->selectionSet();
    view.setTranslation(get_view()->translation(), false);
    if (zuradev_text_control::handler* plugins = twin->get_text_control()->get_handler())
        plugins->on_clone();
    return twin;
}

void text_sheet::set_document(SP<TextBuffer> buffer, const_substring syntax)
{
    assert(!controls);
    controls = std::make_shared<sheet_controls>(this, buffer, loader, state, syntax);
    controls->show_minimap(minimap_shown);
    disk_ = std::make_shared<disk_check>(*this, file_system);

    const auto on_loaded = [this] {
        const SP<sheet> held = this;
        raise_changed();
        if (list && list->get_selected_sheet(true) == this)
            tell_of_mixed_line_endings(get_buffer());
        if (controls->text->get_window())
            disk_->user_came();
        else
            disk_->follow();
    };
    const auto on_saved = [this] {
        const SP<sheet> held = this;
        raise_changed();
        on_post_save.call();
    };
    buffer->addFileLoadedCallback(this, on_loaded, false);
    buffer->addPostSaveCallback(this, on_saved);
    const auto on_modified = [this] {
        const SP<sheet> held = this;
        disk_->text_changed();
        if (list && is_dirty())
            list->promote_transient_sheet(this);
        raise_changed();
    };
    buffer->addModifiedCallback(this, on_modified);
    get_view()->addSettingsChangedCallback(this, [this] { raise_changed(); });
    get_view()->addActivatedCallback(this, [this] { disk_->user_came(); });
}

void text_sheet::set_row_col(int row, int col)
{
    TextBuffer& buffer = get_buffer();
    if (buffer.isReading())
        return buffer.addFileLoadedCallback(
            this, [this, row, col] { set_row_col(row, col); }, false);

    const SP<TextBufferView> view = get_view();
    const int64_t line_start = beginningOfHardLine(view, buffer.extractTextPoint(std::max(row, 0), 0));
    const int64_t place = std::min(line_start + std::max(col, 0), endOfHardLine(view, line_start));
    const ScopedAction action("", view->buffer());
    view->mutableSelectionSet() = SelectionSet({ place, place });
    trimAfterMotion(view);
    controls->area->scroll_when_laid_out([view, caret = view->selectionSet().front().b] {
        translateViewToShowPointAtCenter(view, std::min(caret, view->buffer()->size()));
    });
}

// Questions.

std::string text_sheet::get_name() const
{
    return toUtf8(get_buffer().description(TextBuffer::UseName));
}

std::string text_sheet::get_file_path() const
{
    const BufferSource* const source = get_buffer().source();
    return source ? toUtf8(source->description()) : std::string();
}

bool text_sheet::is_dirty() const
{
    return get_buffer().isDirty();
}

control* text_sheet::get_content() const
{
    return controls->area.get();
}

control* text_sheet::get_view_control() const
{
    return controls->text.get();
}

zuradev_text_control* text_sheet::get_text_control() const
{
    return controls->text.get();
}

const SP<TextBufferView>& text_sheet::get_view() const
{
    return controls->text->view;
}

// Saving and closing.

bool text_sheet::save(px_window_t* window)
{
    if (get_file_path().empty())
        return save_as(window);
    // Such as what a formatter has made of the last save. Only unsaved text is worth a question.
    if (!get_buffer().isEdited())
        disk_->catch_up();
    return write_file(window);
}

bool text_sheet::save_as(px_window_t* window)
{
    if (get_buffer().isReading())
        return false;

    const SP<sheet> held = this;
    const auto parent = hold_window(window);
    memory_arena arena(file_types_block_size);
    px_file_filters types;
    build_file_type_map(&types, &arena);
    const std::string path = get_file_path();
    const std::string folder = path.empty() ? folder_for_first_save(*get_view()) : branch_path(path).str();

    // No extension is offered, so that a name like "Makefile" stays as it is typed.
    std::string chosen;
    if (!px_show_save_dialog(window, types, folder, get_name(), "", &chosen) || get_buffer().isReading())
        return false;
    // The present source knows what a save over its file would destroy.
    return chosen == get_file_path() ? write_file(window) : save_under(chosen, window);
}

bool text_sheet::save_under(const std::string& path, px_window_t* window)
{
    if (is_unusable_path(path))
        return show_save_failure(window, unusable_path_error("save", path));
    TextBuffer& buffer = get_buffer();
    std::unique_ptr<FileBufferSource> previous = file_source(buffer) ? file_source(buffer)->duplicate() : nullptr;
    const FileEncoding encoding = previous ? previous->encoding() : FileEncoding::Undefined;
    auto source = std::make_unique<FileBufferSource>(fromUtf8(path), encoding);
    // The dialog has already asked about a file that is there.
    source->record.file = examineFile(path);
    source->record.folder = folder_for_new_name(path, previous.get());
    buffer.softAssociate(std::move(source));
    if (controls->get_syntax() == plain_text_syntax)
        controls->set_syntax(syntax_for_file(path));

    if (buffer.save())
    {
        // The user wants to keep it now, and so what becomes of it.
        buffer.scratch = false;
        buffer.source()->select();
        return true;
    }
    // Before the message, during which a session may be written.
    buffer.softAssociate(std::move(previous));
    announce_new_name(buffer);
    return !buffer.saveError().empty() && show_save_failure(window, buffer.saveError());
}

bool text_sheet::write_file(px_window_t* window)
{
    const SP<TextBuffer> buffer = get_view()->buffer();
    const auto parent = hold_window(window);
    if (buffer->isReading())
        return false;
    if (buffer->save())
        return true;
    disk_->text_changed();
    return !buffer->saveError().empty() && show_save_failure(window, buffer->saveError());
}

void announce_new_name(TextBuffer& buffer)
{
    const std::vector<TextBufferView*> views = buffer.views();
    for (const SP<TextBufferView>& view : std::vector<SP<TextBufferView>>(views.begin(), views.end()))
        view->notifySettingsChanged();
}

bool text_sheet::can_close_will_prompt() const
{
    // Restored text counts before it has been read in.
    return is_dirty() && (!get_file_path().empty() || get_buffer().size() > 0 || get_buffer().isReading());
}

bool text_sheet::can_close(px_window_t* window)
{
    if (!can_close_will_prompt())
        return true;

    const SP<sheet> held = this;
    const auto parent = hold_window(window);
    switch (px_show_unsaved_changes_dialog(window, get_file_path().empty() ? "New file" : get_name()))
    {
    case px_unsaved_changes::save: return save(window);
    case px_unsaved_changes::dont_save: return true;
    case px_unsaved_changes::cancel: break;
    }
    return false;
}

void text_sheet::run_on_close_callbacks()
{
    for (const std::function<void()>& callback : std::exchange(on_close, {}))
        callback();
}

void text_sheet::run_on_close_callbacks_if_finished()
{
    if (is_finished())
        run_on_close_callbacks();
    on_close.clear();
}

// Whoever waits for it goes on with what the file holds, and may then delete that.
bool text_sheet::is_finished() const
{
    return !is_dirty() && !get_buffer().isReading() && (get_file_path().empty() || fits_in_session());
}
