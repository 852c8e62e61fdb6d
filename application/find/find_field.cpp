#include "application/find/find_field.h"

#include "base/unicode.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/selection_operations.h"

find_field::find_field(observable<std::wstring>* text, std::shared_ptr<history_list> history, settings_loader* loader)
    : history_share{ std::move(history) }, history_text_control(shared_history.get(), { loader }, true), text(text),
      text_observer([this] { show_text(); })
{
    show_text();
    buffer()->clearUndoStack();
    text_observer.watch(text);
    buffer()->addModifiedCallback(&text_observer, [this] {
        if (!showing_text && get_window())
            this->text->set(str());
    });
}

find_field::~find_field()
{
    buffer()->clearCallbacksByTag(&text_observer);
}

void find_field::start_editing()
{
    acquire_input_focus();
    const ScopedAction action("", buffer());
    selectAll(view);
}

void find_field::show_text()
{
    if (str() == text->get())
        return;
    showing_text = true;
    set_text(convert_wstring_to_utf8_replacing(text->get().data(), text->get().size()));
    showing_text = false;
}
