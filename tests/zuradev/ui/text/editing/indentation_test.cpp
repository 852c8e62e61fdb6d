#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/horizontal_motion.h"
#include "zuradev/ui/text/editing/indent_lines.h"
#include "zuradev/ui/text/editing/undo_redo.h"
#include "zuradev/ui/text/editing/vertical_motion.h"

namespace
{

const Operation enter = type(L"\n");
const Operation up = with(shiftSelectionRegionsVertically, false, false, false);

const Operation extendWordLeft = with(shiftSelectionRegionsByWords, false, true);

std::string cWith(const std::string& option)
{
    return "{'syntax': 'Packages/C++/C.tmLanguage', " + option + "}";
}

class Indentation : public testing::Test
{
protected:
    engine_fixture engine{ { "C++", "Python" } };
};

TEST_F(Indentation, FollowsTheRulesWhileTyping)
{
    expectEdits(
        {
            { "\tif (a) {|", { enter }, "\tif (a) {\n\t\t|" },
            { "\tif (a) {|", { enter, type(L"}") }, "\tif (a) {\n\t}|" },
            { "{|", { enter, type(L"a;"), enter, type(L"}") }, "{\n\ta;\n}|" },
            { "\t{|}", { enter }, "\t{\n\t|}" },
            { "{|\n{|", { enter, type(L"}") }, "{\n}|\n{\n}|" },
            { "if (a)|", { enter }, "if (a)\n\t|" },
            { "if (a)|", { enter, type(L"{") }, "if (a)\n{|" },
            { "if (a)\n\tb;|", { enter }, "if (a)\n\tb;\n|" },
            { "\tf(a,|", { enter }, "\tf(a,\n\t\t|" },
            { "\tf(a,\n\t\t\tb);|", { enter }, "\tf(a,\n\t\t\tb);\n\t|" },
            { "\ta;\n#endif|", { enter }, "\ta;\n#endif\n\t|" },
            { "\t|\ta;", { enter }, "\t\n\t|\ta;" },
            // A comment does not part a condition from its statement.
            { "if (a)|", { enter, type(L"// b"), enter, type(L"c;"), enter }, "if (a)\n\t// b\n\tc;\n|" },
            { "else|",
              { enter, type(L"/* a"), enter, type(L"b */"), enter, enter, type(L"//"), enter, type(L"c;"), enter },
              "else\n\t/* a\n\tb */\n\n\t//\n\tc;\n|" },
            { "while (a)|", { enter, type(L"// b"), enter, type(L"{") }, "while (a)\n\t// b\n{|" },
            // Only the line on which a comment begins is code as well.
            { "|/* a\n     b */",
              { type(L"{"), enter, type(L"c;"), enter, type(L"}"), enter },
              "{\n\tc;\n}\n|/* a\n     b */" },
            { "  {\n      a;|", { enter, type(L"}") }, "  {\n      a;\n  }|" },
            // Whatever has been lined up by hand, a closing bracket goes back to the statement that has opened it.
            { "{\n\ta = b|",
              { enter, type(L"\t"), type(L".c();"), enter, type(L"}"), enter, type(L"d;") },
              "{\n\ta = b\n\t\t.c();\n}\nd;|" },
            { "\tif (a &&\n\t\t\tb) {\n\t\tc = d +\n\t\t\t\t\te;|",
              { enter, type(L"}"), enter },
              "\tif (a &&\n\t\t\tb) {\n\t\tc = d +\n\t\t\t\t\te;\n\t}\n\t|" },
            // Nor do the rules know how far in the lines of a macro stand.
            { "#define F(a) \\|",
              { enter, type(L"\t"), type(L"k(a); \\"), enter, type(L"l(a)"), enter },
              "#define F(a) \\\n\tk(a); \\\n\tl(a)\n|" },
            // What the user has chosen stays.
            { "{|", { enter, type(L" "), type(L"}") }, "{\n\t }|" },
            { "\t\ta;|", { enter, with(leftDeleteCharacters, true), type(L"b") }, "\t\ta;\n\tb|" },
            // The bracket that is closed lies too far back to be found.
            { "f(" + std::string(1100, 'a') + ",\n\tb);|", { enter }, "f(" + std::string(1100, 'a') + ",\n\tb);\n\t|" },
        },
        cOptions);
    expectEdits({ { "\tf(a,|", { enter }, "\tf(a,\n\t  |" } }, cWith("'indent_to_bracket': true"));
    expectEdits({ { "if (a)|", { enter }, "if (a)\n|" } }, cWith("'smart_indent': false"));
    expectEdits({ { "\t{|", { enter }, "\t{\n|" } }, cWith("'auto_indent': false"));
    expectEdits({ { "    {|", { enter }, "    {\n        |" }, { "    {|", { enter, type(L"}") }, "    {\n    }|" } },
                cWith("'translate_tabs_to_spaces': true"));
    expectEdits(
        {
            { "if a:|", { enter, type(L"b"), enter, type(L"else:"), enter }, "if a:\n\tb\nelse:\n\t|" },
            // A comment may have been put out to the level of what comes next.
            { "\tif a:\n\t\tb\n\t# c|", { enter, type(L"elif d:"), enter }, "\tif a:\n\t\tb\n\t# c\n\telif d:\n\t\t|" },
            { "\ttry:\n\t\tb\n\t\t# c|", { enter, type(L"except d:") }, "\ttry:\n\t\tb\n\t\t# c\n\texcept d:|" },
        },
        "{'syntax': 'Packages/Python/Python.tmLanguage'}");
}

TEST_F(Indentation, GoesFromLinesThatAreLeftBlank)
{
    expectEdits({
        { "    a|", { enter, enter }, "    a\n\n    |" },
        { "    ab|", { enter, up }, "    |ab\n" },
        { "abcdef\n\n    a|", { enter, up, up, up }, "abcd|ef\n\n    a\n" },
        { "    a|", { enter, type(L"b"), up }, "    a|\n    b" },
        { "a\n    |", { up }, "a|\n    " },
        { "    ab|", { enter, with(find, SelectionSet(), L"a", FIND_WRAP) }, "    «a»b\n" },
        { "    ab|", { enter, with(findAll, SelectionSet(), L"a", 0u) }, "    «a»b\n" },
        // A blank that the user has typed stays, but not the one that the next line got from it.
        { "a|", { enter, type(L" "), type(L"xx"), extendWordLeft, enter, enter }, "a\n \n\n |" },
    });
    expectEdits({ { "  a|", { enter, up }, "  |a\n  " } }, "{'trim_automatic_white_space': false}");
}

TEST_F(Indentation, StaysWhileThereIsSomethingToRedo)
{
    view_fixture f("  a|");
    run(f, { enter, type(L"b") });
    undo(f.view);
    run(f, { up });
    redo(f.view);
    EXPECT_EQ(f.text(), "  a\n  b");
}

TEST_F(Indentation, StaysInASavedTextUntilThatIsEdited)
{
    view_fixture f("  ab|");
    run(f, { enter });
    f.buffer->clearUndoStack(); // it counts as saved
    run(f, { up });
    EXPECT_FALSE(f.buffer->isDirty());
    run(f, { type(L"x") });
    EXPECT_EQ(f.marked(), "  x|ab\n");
}

TEST_F(Indentation, IsAddedAndTakenAway)
{
    const Operation in = with(indent, L"\t");
    expectEdits({
        { "a«b\n\nc\n»d", { in }, "\ta«b\n\n\tc\n»d" },
        { "|a|b\nc|", { in }, "\t|a|b\n\tc|" },
        { "«\t\ta\n  b\n      c\nd\n»\te", { unindent }, "«\ta\nb\n  c\nd\n»\te" },
        { "|\t\ta|", { unindent }, "|\ta|" },
        { "«a»;«b\nc»;«d\n»e|;|", { in }, "\t«a»;«b\n\tc»;«d\n»\te|;|" },
    });
}

TEST_F(Indentation, FollowsRulesThatAreEdited)
{
    view_fixture f("do|");
    run(f, { enter });
    EXPECT_EQ(f.marked(), "do\n|");
    engine.write("User/Do.tmPreferences", "<plist><dict><key>scope</key><string>text</string><key>settings</key><dict>"
                                          "<key>increaseIndentPattern</key><string>do</string></dict></dict></plist>");
    run(f, { type(L"do"), enter });
    EXPECT_EQ(f.marked(), "do\ndo\n\t|");
}

TEST_F(Indentation, IsRedoneByTheRules)
{
    const Operation lines = with(reindent, true, true), everything = with(reindent, false, true);
    expectEdits(
        {
            { "|{\nif (a)\nb;\n\n#x\n      c;\n  }", { everything }, "|{\n\tif (a)\n\t\tb;\n\n#x\n\tc;\n}" },
            { "{\n«  a;\n  b;»\n  c;", { lines }, "{\n«\ta;\n\tb;»\n  c;" },
            { "\t{\n|", { lines }, "\t{\n\t\t|" },
            { "a;\n|", { lines }, "a;\n\t|" },
            { "a;\n |", { with(reindent, true, false) }, "a;\n|" },
            { "{\n/*\n     a|\n*/", { lines }, "{\n/*\n     a|\n*/" },
            { "|{\n/*\n * a\n */\nb; /*\n */\n}", { everything }, "|{\n\t/*\n\t * a\n\t */\n\tb; /*\n\t */\n}" },
        },
        cOptions);

    view_fixture f("{\n  |a;", cWith("'translate_tabs_to_spaces': true"));
    run(f, { lines });
    EXPECT_EQ(f.marked(), "{\n    |a;");
    const uint32_t edits = f.buffer->editCount();
    run(f, { everything });
    EXPECT_EQ(f.buffer->editCount(), edits);
}

} // namespace
