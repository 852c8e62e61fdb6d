"""The text commands that the package "Default" has as plugins."""

import sys

import corvane
from corvane import Region
from marked_views import *
from plugin_testing import *


def expect_edits(view, cases):
    """A case is the text before, a command with its arguments, and the text after. One undo must take it back, and a
    read-only view must stay as it is."""
    failures = []
    for before, *command, after in cases:
        fill(view, before).set_read_only(True)
        view.run_command(*command)
        view.set_read_only(False)
        outcome = [marked_text(view)]
        view.run_command(*command)
        outcome.append(marked_text(view))
        if after != before:
            view.run_command("undo")
        outcome.append(marked_text(view))
        if outcome != [before, after, before]:
            failures.append(f"{command} on {before!r} gave {outcome}, not {after!r}")
    assert not failures, "\n".join(failures)


def test_delete_word(window):
    back, forward = ("delete_word", {"forward": False}), ("delete_word", {"forward": True})
    expect_edits(window.new_file(), [
        ("one two |three", *back, "one |three"),
        ("one| two three", *forward, "one| three"),
        ("a.bc|d e|f", *back, "a.|d |f"),
        ("ab|c|d", *back, "|d"),
        ("one\n|two", *back, "one|two"),
        ("|one two|", *back, "|one |"),
        ("o«n»e two|", *back, "o|e two|"),
        ("one|", *forward, "one|"),
        ("one|", "delete_word", "one|"),
    ])


def test_case(window):
    expect_edits(window.new_file(), [
        ("on|e two »three«", "upper_case", "ON|E two »THREE«"),
        ("«straße» a|b", "upper_case", "«STRASSE» A|B"),
        ("«ÉA\nB»C", "lower_case", "«éa\nb»C"),
        ("a|B|c«D e»f", "swap_case", "A|b|C«d E»f"),
        ("«don't 'SAY' 2nd snake_case»", "title_case", "«Don't 'Say' 2nd Snake_Case»"),
        ("«re\u0301sume\u0301s»", "title_case", "«Re\u0301sume\u0301s»"),
        ("|", "upper_case", "|"),
    ])


def test_a_change_of_case_leaves_bookmarks_on_their_lines(window):
    view = fill(window.new_file(), "one\ntw|o\nthree")
    view.run_command("toggle_bookmark")
    view.run_command("select_all")
    view.run_command("upper_case")
    equal(view.rowcol(view.get_regions("bookmarks")[0].b)[0], 1)


def test_transpose(window):
    expect_edits(window.new_file(), [
        ("ab|cd", "transpose", "ac|bd"),
        ("f(one, |second)", "transpose", "f(second, |one)"),
        ("x = one| + b", "transpose", "x = b| + one"),
        ("a teh|\nnext", "transpose", "a the|\nnext"),
        ("one\n|two", "transpose", "one\n|two"),
        ("a|b|c de|f", "transpose", "b|a|c df|e"),
        ("«ab»", "transpose", "«ab»"),
        ("a| «two» |b", "transpose", "a| «two» |b"),
    ])


def test_tabs_in_the_text_survive(window):
    view = window.new_file()
    for before, command, after in [
        ("«a\tb»", "upper_case", "«A\tB»"),
        ("a|\tbc", "transpose", "bc|\ta"),
        ("\t|; ", "transpose", ";|\t "),
        (";|\t ", "transpose", "\t|; "),
    ]:
        view.settings().set("translate_tabs_to_spaces", False)
        fill(view, before).settings().set("translate_tabs_to_spaces", True)
        view.run_command(command)
        equal(marked_text(view), after)


def test_comment(window):
    block = "comment", {"block": True}
    expect_edits(window.new_file(), [("plain|", "comment", "plain|")])
    expect_edits(window.new_file(0, CPP), [
        ("|", "comment", "// |"),
        ("  a|;|\nb;", "comment", "  // a|;|\nb;"),
        ("\t\t«a;\n\n\tb;\n»c;", "comment", "\t// \t«a;\n\n\t// b;\n»c;"),
        ("«// a\n\n  //b»", "comment", "«a\n\n  b»"),
        ("/|/ a", "comment", "|a"),
        ("// «a\nb»", "comment", "// // «a\n// b»"),
        (" " * 2500 + "//a|;" + " " * 2500, "comment", " " * 2500 + "a|;" + " " * 2500),
        (" " * 2500 + "|", "comment", " " * 2500 + "// |"),
        ("«a»;«b;\nc»;«d;\n»\n|e|;", "comment", "// «a»;«b;\n// c»;«d;\n»\n// |e|;"),
        ("f(»a«, |);", *block, "f(/*»a«*/, /*|*/);"),
        ("f(/*«a»*/, /*|*/);", *block, "f(«a», |);"),
        ("«/*a*/ »b", *block, "«a »b"),
        ("«/* a */»b", *block, "« a »b"),
        ("« a »b", *block, "/*« a »*/b"),
        ("/*a*//* /* |b|\n*/", *block, "/*a*/ /* |b|\n"),
        ('"/*", «a», "*/"', *block, '"/*", /*«a»*/, "*/"'),
        ("«a /*b*/ c»", *block, "«a /*b*/ c»"),
    ])
    expect_edits(window.new_file(0, "Packages/Python/Python.tmLanguage"), [("a = «1»", *block, "# a = «1»")])


def test_comment_in_a_language_without_line_comments(window):
    yield write_package_file("User/Blocks.tmPreferences", """\
        <plist><dict><key>scope</key><string>source.c++</string><key>settings</key><dict>
        <key>shellVariables</key><array>
        <dict><key>name</key><string>TM_COMMENT_START</string><key>value</key><string>/* </string></dict>
        <dict><key>name</key><string>TM_COMMENT_END</string><key>value</key><string> */</string></dict>
        </array></dict></dict></plist>""")
    view = window.new_file(0, CPP)
    yield wait(lambda: {"name": "TM_COMMENT_END", "value": " */"} in view.meta_info("shellVariables", 0))
    expect_edits(view, [
        ("  a| b|\nc", "comment", "  /* a| b| */\nc"),
        ("|  /* a */", "comment", "|  a"),
        ("/*a|*/ b", "comment", "a| b"),
        ("/*|a*/ |b /*c|*/ |", "comment", "|a |b c| |"),
        ("/* |*/", "comment", "|"),
        ("  |", "comment", "  /* | */"),
        # Beside a comment, the line is meant.
        ("a; /* b */|", "comment", "a; /* b */|"),
        ("|/* b */ a;", "comment", "|/* b */ a;"),
        ("\t/* a */|", "comment", "\ta|"),
        # And so are the lines of a selection, without their ends.
        ("«\ta;\n\tb;\n»c;", "comment", "«\t/* a;\n\tb; */\n»c;"),
        ("«\t/* a;\n\tb; */\n»c;", "comment", "«\ta;\n\tb;\n»c;"),
        ("«\n»a;", "comment", "/* « */\n»a;"),
        ("/* « */\n»a;", "comment", "«\n»a;"),
        ("a;« b »c;", "comment", "a;/* « b » */c;"),
        # The other one would end the new one too early.
        ("a;| /* b\n*/ c;", "comment", "a;| /* b\n*/ c;"),
        (" " * 2500 + "a|;" + " " * 2500, "comment", " " * 2500 + "/* a|; */" + " " * 2500),
    ])


def test_what_changes_is_in_sight(window):
    """The case is also whether a fold over the whole block opens."""
    view = window.new_file(0, CPP)
    for before, fold, command, after, opens in [
        ("a {|\n\tb;\n}\nc", (3, 9), "comment", "// a {|\n\tb;\n}\nc", True),
        ("a {\n\tb;\n}|\nc", (3, 9), "comment", "a {\n\tb;\n// }|\nc", True),
        ("«a {\n\tb;\n}\n»c", (3, 9), "comment", "// «a {\n// \tb;\n// }\n»c", True),
        ("«a\n»b {\n}", (5, 7), "comment", "// «a\n»b {\n}", False),
        ("a {\n}\n|b", (3, 5), "comment", "a {\n}\n// |b", False),
        ("a {\n\tb;}|", (3, 7), "transpose", "a {\n\tb};|", True),
        ("a {\n\tb;}|x", (3, 8), "transpose", "a {\n\tx;}|b", True),
        ("ab|cd {\n}", (6, 8), "transpose", "ac|bd {\n}", False),
        ("«a {\n\tb;\n}»", (3, 9), "upper_case", "«A {\n\tB;\n}»", True),
        ("«a» {\n\tb;\n}", (3, 9), "upper_case", "«A» {\n\tb;\n}", False),
        ("a(\n\tb,\n\tc|)", (2, 8), "upper_case", "a(\n\tb,\n\tC|)", True),
        ("a|\n\tb,\n\tc", (1, 8), "upper_case", "A|\n\tb,\n\tc", False),
        ("|a\n\tb,\n\tc", (1, 8), "upper_case", "|A\n\tb,\n\tc", False),
    ]:
        fill(view, before).fold(Region(*fold))
        view.run_command(command)
        equal((before, command, marked_text(view), not view.folded_regions()), (before, command, after, opens))
        view.unfold(Region(0, view.size()))


def test_opening_a_fold_scrolls_only_after_a_caret_in_sight(window):
    view = window.new_file(0, CPP)
    for before, stays in [
        ("|a {\n" + "b;\n" * 500 + "}", True),
        ("«a {\n" + "b;\n" * 500 + "}\n" + "c;\n" * 500 + "»", True),
        ("a {\n" + "b;\n" * 500 + "}|\n" + "c;\n" * 500, False),
    ]:
        fill(view, before).fold(Region(3, 1505))
        view.set_viewport_position((0, 0), False)
        yield wait()
        view.run_command("comment")
        equal((view.folded_regions(), view.viewport_position()[1] == 0), ([], stays))
        yield wait(lambda: stays or view.visible_region().contains(view.sel()[0].b))


def test_marks(window):
    view = fill(window.new_file(), "a|\nb|")
    for step, after in [
        ("select_to_mark", "a|\nb|"),
        ("yank", "a|\nb|"),
        ("set_mark", "a|\nb|"),
        (("insert", {"characters": "x"}), "ax|\nbx|"),
        ("swap_with_mark", "a|x\nb|x"),
        ("select_to_mark", "a»x«\nb»x«"),
        ("delete_to_mark", "a|\nb|"),
        ("delete_to_mark", "a|\nb|"),
        ("yank", "ax|\nbx|"),
        ("single_selection", "ax|\nbx"),
        ("select_to_mark", "a«x»\nbx"),
        ("yank", "ax\nx|\nbx"),
    ]:
        view.run_command(*((step,) if isinstance(step, str) else step))
        equal((step, marked_text(view)), (step, after))


def test_detect_indentation(window):
    view = window.new_file()
    settings = view.settings()
    for text, expected in [
        ("a\n  b\n    c\n\n    d(1,\n          2)\n", (2, True)),
        ("/*\n * a\n */\nb\n    c\n    /*\n     * d\n     */\n", (4, True)),
        ("a = {\n    { 1,\n      2 },\n    { 3,\n      4 },\n}\n", (4, True)),
        ("/*\n   a\n   b */\nc\n", (5, None)),
        ("a\n  b\n    c\n      d\n\te\n\tf\n\tg\n      h\n", (5, None)),
        ("a\n\tb\n\t\tc\n   d\n", (5, False)),
        ("a\nb\n", (5, None)),
    ]:
        settings.set("translate_tabs_to_spaces", False)
        fill(view, text)
        settings.set("tab_size", 5)
        settings.set("translate_tabs_to_spaces", None)
        view.run_command("detect_indentation")
        equal((text, (settings.get("tab_size"), settings.get("translate_tabs_to_spaces"))), (text, expected))


def test_a_file_brings_its_indentation(window):
    """Also over what is set for its language, unless only a line or two say so."""
    language = corvane.load_settings("Plain text.corvane-settings")
    for name, text, for_language, expected in [
        ("two", "a\n  b\n  c\n  d\n", {"tab_size": 3}, (2, True)),
        ("few", "a\n  b\n  c\n", {"tab_size": 3}, (3, True)),
        ("one", "a\n  b\n", {}, (2, True)),
        ("tabs", "a\n\tb\n", {"translate_tabs_to_spaces": True}, (4, True)),
        ("flat", "a\nb\n", {}, (4, False)),
        ("off", "a\n  b\n  c\n  d\n", {"detect_indentation": False}, (4, False)),
    ]:
        for key in "tab_size", "translate_tabs_to_spaces", "detect_indentation":
            language.erase(key)
        for key, value in for_language.items():
            language.set(key, value)
        view = window.open_file(write_file(name, text))
        yield wait(lambda: not view.is_loading())
        settings = view.settings()
        equal((name, (settings.get("tab_size"), settings.get("translate_tabs_to_spaces"))), (name, expected))


def test_a_chosen_indentation_stays(window):
    """Also when the tab comes back with the session, and is loaded with the settings that it had."""
    view = window.open_file(write_file("chosen", "a\n  b\n  c\n  d\n"))
    yield wait(lambda: view.settings().get("tab_size") == 2)
    view.settings().set("tab_size", 8)
    sys.modules["corvane_packages.Default.detect_indentation"].FollowFiles().on_load(view)
    equal(view.settings().get("tab_size"), 8)


def test_code_that_is_pasted_into_an_empty_file_brings_its_indentation(window):
    view = window.open_file(write_file("empty"))
    yield wait(lambda: not view.is_loading())
    corvane.set_clipboard("a\n  b\n  c\n")
    view.run_command("paste")
    equal(view.settings().get("tab_size"), 2)
    view.settings().set("tab_size", 8)
    sys.modules["corvane_packages.Default.detect_indentation"].FollowFiles().on_load(view)
    equal(view.settings().get("tab_size"), 8)


def test_scrolling_leaves_the_caret(window):
    view = fill(window.new_file(), "line\n" * 200 + "|" + "line\n" * 200)
    yield wait()
    for command, point in ("scroll_to_eof", 2000), ("show_at_center", 1000), ("scroll_to_bof", 0):
        assert not view.visible_region().contains(point)
        view.run_command(command)
        yield wait(lambda: view.visible_region().contains(point))
    equal(list(view.sel()), [Region(1000)])


def test_cancel(window):
    view = fill(window.new_file(), "|\n|")
    view.run_command("insert_snippet", {"contents": "${1:a} ${2:b}"})
    view.run_command("cancel")
    view.run_command("next_field")
    equal(marked_text(view), "«a» b\na b")


def test_by_key_and_repeated(window):
    view = fill(window.new_file(), "one two three|")
    yield wait()
    yield press("ctrl+backspace")
    view.run_command("repeat")
    equal(marked_text(view), "one |")
