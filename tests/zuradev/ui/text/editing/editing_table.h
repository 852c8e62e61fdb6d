// Editing as tables: the text before, what is done, the text after. view_fixture.h explains the marks.
#pragma once

#include "tests/support/view_fixture.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/typing.h"

#include <gtest/gtest.h>

using View = const SP<TextBufferView>&;
using Operation = std::function<void(View)>;

// The function with the arguments that follow the view.
template <class Function, class... Arguments>
Operation with(Function function, Arguments... arguments)
{
    return [=](View view) { function(view, arguments...); };
}

inline Operation type(std::wstring text)
{
    return with(insertAndDecodeCharacters, std::move(text));
}

struct Edit
{
    std::string before;
    std::vector<Operation> steps; // each is an action, as a command would be
    std::string after;
};

inline void run(view_fixture& f, const std::vector<Operation>& steps)
{
    for (const Operation& step : steps)
    {
        const ScopedAction action("", f.buffer);
        step(f.view);
    }
}

// Also sees to it that undo brings the text back, and that nothing changes one that is read-only.
inline void expectEdits(const std::vector<Edit>& edits, const std::string& options = "{}")
{
    for (const Edit& edit : edits)
    {
        SCOPED_TRACE("row " + std::to_string(&edit - edits.data()) + ", from \"" + edit.before + '"');
        view_fixture f(edit.before, options);
        const std::string original = f.text();
        run(f, edit.steps);
        EXPECT_EQ(f.marked(), edit.after);
        while (f.buffer->canUndo())
            f.buffer->undo();
        EXPECT_EQ(f.text(), original);

        f.reset(edit.before);
        f.buffer->setReadOnly(true);
        run(f, edit.steps);
        EXPECT_EQ(f.text(), original);
        EXPECT_NO_THROW(f.marked()) << "a selection has left the text";
    }
}

// Twenty characters a row: "0123456789012345678\n".
inline std::string rowsOfDigits(int count)
{
    std::string text;
    while (count-- > 0)
        text += "0123456789012345678\n";
    return text;
}

inline Operation fold(int64_t from, int64_t to)
{
    return [=](View view) { view->fold({ from, to }); };
}

constexpr char cOptions[] = "{'syntax': 'Packages/C++/C.tmLanguage', 'match_brackets_parens': true, "
                            "'match_brackets_square': true, 'match_brackets_braces': true}";
