#include "zuradev/ui/completion/automatic_popup.h"

#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/fields.h"
#include "zuradev/ui/text/scope/scope_selector.h"
#include "zuradev/ui/text/token/typing_scope.h"

namespace
{

constexpr int64_t default_size_limit = 1 << 20;
constexpr int64_t default_delay = 50, shortest_delay = 10, longest_delay = 1000;

// The zero character stands for the end of the text.
bool is_between_words(const TextBuffer& buffer, wchar_t c)
{
    return c == 0 || c == L' ' || c == L'\t' || c == L'\n' ||
           buffer.options.wordSeparators.find(c) != std::wstring::npos;
}

// The word has the scope of what has been typed of it. Behind the caret another may begin.
bool is_typing_a_word(const SP<TextBufferView>& view, wchar_t typed, int64_t caret)
{
    const TextBuffer& buffer = *view->buffer();
    return !is_between_words(buffer, typed) && !(typed >= L'0' && typed <= L'9') &&
           is_between_words(buffer, buffer.character(caret)) &&
           buffer.matchSelector(caret - 1, view_setting<std::string>(view, "auto_complete_selector"));
}

// With a popup, Tab would take a completion and not go on to the next field.
bool tab_must_stay_free(const SP<TextBufferView>& view)
{
    return view_setting(view, "auto_complete_commit_on_tab", false) &&
           !view_setting(view, "auto_complete_with_fields", false) && hasNextField(view);
}

bool is_trigger(const SP<TextBufferView>& view, wchar_t typed, int64_t caret)
{
    const auto types_in = [&](const std::string& selector) {
        return match_selector(selector, scopeText(typingScope(view->buffer()->storage(), caret)));
    };
    return std::ranges::any_of(view_setting<value_array>(view, "auto_complete_triggers"), [&](const value& trigger) {
        std::wstring characters;
        std::string selector;
        return trigger.is_map() && get_child(trigger.as_map(), "characters", &characters) &&
               characters.find(typed) != std::wstring::npos &&
               (!get_child(trigger.as_map(), "selector", &selector) || types_in(selector));
    });
}

} // namespace

bool ends_completion(const SP<TextBufferView>& view, wchar_t typed)
{
    return typed != L'-' && is_between_words(*view->buffer(), typed);
}

std::optional<int> automatic_popup_delay(const SP<TextBufferView>& view, wchar_t typed)
{
    if (!view_setting(view, "auto_complete", true) || view->selectionSet().empty() ||
        view->buffer()->size() >= view_setting(view, "auto_complete_size_limit", default_size_limit))
        return std::nullopt;

    const int64_t caret = view->selectionSet().back().b;
    if ((is_typing_a_word(view, typed, caret) && !tab_must_stay_free(view)) || is_trigger(view, typed, caret))
        return int(std::clamp(view_setting(view, "auto_complete_delay", default_delay), shortest_delay, longest_delay));
    return std::nullopt;
}
