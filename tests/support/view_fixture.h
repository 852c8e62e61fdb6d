// A document with a view, for tests that write carets and selections into its text:
//
//     "a|b"  a caret      "a«bc»d"  a selection with its caret at the end      "a»bc«d"  with its caret at the start
//
// A real bar is written "¦". A text without marks has a caret at its start. All texts are UTF-8.
#pragma once

#include "tests/support/grammar_fixture.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/render/px_canvas.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

struct marked_text
{
    static marked_text parse(const std::string& marked);
    std::string str() const;

    std::wstring text;
    SelectionSet selection;
};

// The services that documents and views need, running on temporary packages. One at a time, and it is made first.
class engine_fixture : public grammar_fixture
{
public:
    explicit engine_fixture(const std::vector<std::string>& shipped = {});
    ~engine_fixture();

    px_canvas canvas; // is g_canvas meanwhile
};

// Any number of them while there is an engine_fixture. Unless the settings say otherwise, every character is 10 by 10
// (the font "#Null"), tabs are 4 wide and nothing wraps. The viewport is 400 by 100, and follows setTranslation at
// once.
//
//     engine_fixture engine({ "C++" });
//     view_fixture f("in|t", "{'syntax': 'Packages/C++/C.tmLanguage'}");
//     moveByCharacters(f.view, ...);
//     EXPECT_EQ(f.marked(), "int|");
class view_fixture
{
public:
    // The settings are a map in which ' stands for ". The document is clean, and has nothing to undo.
    explicit view_fixture(const std::string& marked = "", const std::string& options = "{}");

    // Starts again with another text, and without folds.
    void reset(const std::string& marked);

    // Adds to the view's own settings.
    void set(const std::string& options);

    // Resizes the viewport, and with it the width at which lines wrap.
    void resize(double width, double height);

    // The text with and without the marks of the view's selection.
    std::string marked() const;
    std::string text() const;

    const SP<TextBuffer> buffer;
    const SP<TextBufferView> view;
};
