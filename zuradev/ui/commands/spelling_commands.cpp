#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/region_navigation.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"

namespace
{

void correct_spelling_command(const command_call& call)
{
    const SelectionRegion word(call.arg<int64_t>("begin", 0), call.arg<int64_t>("end", 0));
    replaceCharacters(call.view, word, call.arg("correction", std::wstring()));
    translateViewToShowPoint(call.view, call.buffer().storage().clamped(word.b), false);
}

void ignore_word_command(const command_call& call)
{
    if (const std::wstring word = call.arg("word", std::wstring()); !word.empty())
        DictionaryManager::instance()->ignoreWord(word);
}

constexpr command_row rows[] = {
    { "correct_spelling", correct_spelling_command },
    { "ignore_word", ignore_word_command },
    { .name = "next_misspelling", .run = on_view<nextMisspelledWord>, .is_enabled = on_view<hasMisspellings> },
    { .name = "prev_misspelling", .run = on_view<prevMisspelledWord>, .is_enabled = on_view<hasMisspellings> },
};

} // namespace

constinit const command_table spelling_commands = rows;
