#include "zuradev/ui/completion/automatic_popup.h"

#include "tests/support/text_control_fixture.h"
#include "zuradev/ui/completion/custom_scroll_area_control.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"

namespace
{

class AutomaticPopup : public desktop_test
{};

TEST_F(AutomaticPopup, OpensAtTheEndOfAWordOrAfterATrigger)
{
    constexpr int never = -1;
    struct
    {
        const char* text; // the character before the last caret has just been typed
        const char* options;
        int delay;
    } cases[] = {
        { "a|", "{}", 50 },
        { "a|)", "{}", 50 },
        { "a|b", "{}", never },
        { "a|b a|", "{}", 50 },
        { "a1|", "{}", never },
        { "a.|", "{}", never },
        { "a |", "{}", never },
        { "a|", "{'auto_complete': false}", never },
        { "a|", "{'auto_complete_delay': 0}", 10 },
        { "a|", "{'auto_complete_delay': 5000}", 1000 },
        { "ab|", "{'auto_complete_size_limit': 2}", never },
        { "ab|", "{'auto_complete_size_limit': 3}", 50 },
        { "a|", "{'auto_complete_selector': 'source'}", never },
        { "a.|b", "{'auto_complete_triggers': [5, {}, {'characters': '<.'}]}", 50 },
        { "1|", "{'auto_complete_triggers': [{'characters': '1', 'selector': 'text'}]}", 50 },
        { "1|", "{'auto_complete_triggers': [{'characters': '1', 'selector': 'source'}]}", never },
        { "é|b", "{'auto_complete_triggers': [{'characters': 'è'}]}", never }, // their first bytes are equal
    };
    editing_services services;
    for (const auto& c : cases)
    {
        view_fixture f(c.text, "{'syntax': 'Packages/Text/Plain text.tmLanguage'}");
        f.set(c.options);
        const wchar_t typed = f.buffer->character(f.view->selectionSet().back().b - 1);
        EXPECT_EQ(automatic_popup_delay(f.view, typed).value_or(never), c.delay) << c.text << ' ' << c.options;
    }
}

TEST_F(AutomaticPopup, LeavesTabToTheNextField)
{
    editing_services services;
    view_fixture f("|", "{'auto_complete_commit_on_tab': true}");
    insertSnippet(f.view, 0, L"(${1:a}) $2", SnippetVariables{});
    EXPECT_FALSE(automatic_popup_delay(f.view, L'a'));
    f.set("{'auto_complete_with_fields': true}");
    EXPECT_TRUE(automatic_popup_delay(f.view, L'a'));
}

TEST_F(AutomaticPopup, EndsWithASeparatorButNotWithAHyphen)
{
    editing_services services;
    view_fixture f("", "{'word_separators': '.-'}");
    for (const wchar_t c : { L'.', L' ', L'\t' })
        EXPECT_TRUE(ends_completion(f.view, c)) << int(c);
    for (const wchar_t c : { L'-', L'a', L',' })
        EXPECT_FALSE(ends_completion(f.view, c)) << int(c);
}

TEST_F(AutomaticPopup, IsAsHighAsItsRowsUpToEight)
{
    editing_services services;
    for (const auto& [lines, rows] : { std::pair(3, 3), std::pair(20, 8) })
    {
        const auto text = make_sp<zuradev_text_control>(make_sp<TextBuffer>(std::wstring(lines - 1, L'\n')),
                                                        text_control_init_data{ services.loader() });
        text->view->options(make_sp<settings>(value_map{ { "font_face", "#Null" }, { "scroll_past_end", false } }));
        text->view->viewport.height = 1;
        const auto area = make_sp<custom_scroll_area_control>(text, text.get());
        EXPECT_EQ(area->calculate_size().preferred, (point{ 300, rows * 10.0 }));
    }
}

} // namespace
