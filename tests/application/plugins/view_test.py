"""View and Edit."""

import os
import re

import corvane
import plugin_testing
from corvane import Region
from marked_views import *
from plugin_testing import *


def opened(window, path):
    view = window.open_file(path)
    yield wait(lambda: not view.is_loading())
    return view


def test_text(window):
    view = fill(window.new_file(), "|")
    view.settings().set("translate_tabs_to_spaces", True)
    for before, call, result, after in [
        ("a😀c|", "view.substr(Region(99, 1)), view.substr(1), len(view)", ("😀c", "😀", 3), "a😀c|"),
        ("a|", "view.substr(1), view.substr(-1)", ("\0", "\0"), "a|"),
        ("a|", "view.insert(edit, 1, '\\t')", 3, "a   |"),
        ("a|b", "view.insert(edit, 99, 'z'), view.insert(edit, -1, 'y')", (1, 1), "ya|bz"),
        ("ab|c", "view.erase(edit, Region(2**62, 1))", None, "a|"),
        ("a«b»c", "view.replace(edit, Region(1, 2), 'xy')", None, "a«xy»c"),
        ("a|", "view.insert(edit, 0, b'x')", TypeError, "a|"),
        ("a|", "view.insert(None, 0, 'x')", TypeError, "a|"),
        ("a|", "type(on_another_thread(lambda v=view, e=edit: v.insert(e, 0, 'x')))", RuntimeError, "a|"),
        ("a|", "view.set_read_only(True), view.insert(edit, 0, 'x'), view.is_read_only()", (None, 0, True), "a|"),
    ]:
        fill(view, before)
        edit = view.begin_edit()
        check([(call, result), ("marked_text(view)", after)])
        view.end_edit(edit)


def test_edits_and_history(window):
    view = window.new_file()
    edit = view.begin_edit("twice", {"a": 1})
    view.insert(edit, 0, "one")
    view.insert(edit, 99, "two")
    view.end_edit(edit)
    view.run_command("select_all")
    check([
        ("view.command_history(0)", ("select_all", None, 1)),
        ("view.command_history(-1), view.command_history(0, True)", (("twice", {"a": 1}, 1),) * 2),
        ("view.command_history(1), view.command_history(-2**31)", ((None, None, 0),) * 2),
        ("view.run_command('undo'), view.size(), view.command_history(1, True)[0]", (None, 0, "twice")),
    ])
    view.insert(view.begin_edit("no {command"), 0, "x")  # the edit is dropped
    assert "finish not called" in printed()
    check([("view.command_history(0)", ("no {command", None, 1)), ("view.run_command('undo'), view.size()", (None, 0))])


def test_name_and_state(window):
    path = write_file("a.txt", "é\r\n")
    view = window.open_file(path)
    check([("view.is_loading(), view.is_read_only(), view.set_name('early')", (True, True, None))])
    yield wait(lambda: not view.is_loading())
    check([
        ("view.file_name(), view.name(), view.encoding(), view.line_endings()", (path, "", "UTF-8", "Windows")),
        ("view.set_encoding('utf-8'), view.set_line_endings('windows'), view.set_name('a\\nb')", (None,) * 3),
        ("view.set_encoding('Undefined'), view.set_line_endings('Mac'), view.is_dirty()", (None, None, False)),
        ("re.findall('Unknown .*', printed())", ["Unknown encoding: Undefined", "Unknown line ending: Mac"]),
    ])

    view.set_encoding("western (iso 8859-1)")
    view.set_line_endings("unix")
    view.retarget(file_path("b.txt"))
    equal((yield tabs()), "[b.txt*]")
    view.run_command("save")
    check([("open(file_path('b.txt'), 'rb').read(), open(path, 'rb').read()", (b"\xe9\n", "é\r\n".encode()))])

    view.set_name("notes")
    equal((yield tabs()), "[notes*]")
    view.set_scratch(True)
    equal((yield tabs()), "[notes]")
    check([("view.file_name(), view.name(), view.is_scratch(), view.is_dirty()", (None, "notes", True, False))])


def test_a_renamed_file_still_asks_before_its_unread_bytes_are_lost(window):
    with open(file_path("a.txt"), "wb") as file:
        file.write(b"\xef\xbb\xbfa\xff")
    view = yield from opened(window, file_path("a.txt"))
    os.rename(file_path("a.txt"), file_path("b.txt"))
    view.retarget(file_path("b.txt"))
    view.run_command("save")
    assert (yield dialogs())[0].startswith("question")
    check([("open(file_path('b.txt'), 'rb').read()", b"\xef\xbb\xbfa\xff")])


def test_lines_and_words(window):
    view = fill(window.new_file(), "|one two\n\tx.y\n\tz\n\nend")
    check([
        ("view.line(9), view.full_line(9), view.line(2**62)", (Region(8, 12), Region(8, 13), Region(17, 20))),
        ("view.line(Region(9, 1)), view.full_line(Region(1, 9))", (Region(0, 12), Region(0, 13))),
        ("view.lines(Region(1, 9))", [Region(0, 7), Region(8, 12)]),
        ("view.split_by_newlines(Region(1, 9))", [Region(1, 7), Region(8, 9)]),
        ("view.word(5), view.word(Region(1, 5))", (Region(4, 7), Region(0, 7))),
        ("view.classify(1), view.classify(7)", (0, corvane.CLASS_WORD_END | corvane.CLASS_LINE_END)),
        ("view.indentation_level(9), view.indented_region(9)", (1, Region(8, 16))),
        ("view.rowcol(10), view.rowcol(-5), view.rowcol(99)", ((1, 2), (0, 0), (4, 3))),
        ("view.text_point(1, 2), view.text_point(-1, 9), view.text_point(10**6, 0)", (10, 9, 20)),
        ("view.has_non_empty_selection_region()", False),
        ("view.extract_completions('t'), view.extract_completions('o', 19)", (["two"], ["one"])),
    ])


def test_searches(window):
    view = fill(window.new_file(), "a.c ABC abc")
    texts = ["kept"]
    check([
        ("view.find('a.c', 1), view.find('a.c', 1, corvane.LITERAL)", (Region(8, 11), None)),
        ("view.find('abc', -7, corvane.IGNORECASE)", Region(4, 7)),
        ("view.find('c', 99), view.find('$', 99), view.find('^c', 2)", (None, Region(11), None)),
        ("view.find_all('a.c'), view.find_all('.', corvane.LITERAL)", ([Region(0, 3), Region(8, 11)], [Region(1, 2)])),
        ("view.find_all('a(.)', 0, '<$1>', texts), texts", ([Region(0, 2), Region(8, 10)], ["kept", "<.>", "<b>"])),
        ("view.find_all('a', 0, None, texts)", TypeError),
        ("view.find('(' + 'é' * 300, 0)", RuntimeError),
        ("fill(view, 'axb').find_all('x*')", [Region(0), Region(1, 2), Region(3)]),
    ])
    view.settings().set("result_file_regex", r"^(.+):(\d+):(\d+)")
    check([("fill(view, 'made\\n/é.c:3:14\\n').find_all_results()", [("/é.c", 3, 14)])])


def test_scopes(window):
    view = fill(window.new_file(), 'void f() { g("text"); }')
    view.set_syntax_file(CPP)
    scopes = view.scope_name(15).split()
    check([
        ("view.settings().get('syntax'), scopes[0], scopes[-1][:13]", (CPP, "source.c++", "string.quoted")),
        ("view.syntax_name(15)", " ".join(reversed(scopes)) + " "),
        ("view.extract_scope(15), view.find_by_selector('string')", (Region(13, 19), [Region(13, 19)])),
        ("view.match_selector(15, 'string'), view.match_selector(0, 'string')", (True, False)),
        ("view.score_selector(15, 'source string') > view.score_selector(15, 'source') > 0", True),
        ("{'name': 'TM_COMMENT_START', 'value': '// '} in view.meta_info('shellVariables', 0)", True),
        ("type(view.meta_info('increaseIndentPattern', 0)) is str, view.meta_info('unknown', 0)", (True, None)),
        ("view.get_symbols()", [(Region(5, 6), "f")]),
    ])


def test_named_regions_status_and_folds(window):
    view = fill(window.new_file(), "|0123456789")
    view.add_regions("k", [Region(8, 99), Region(0, 2), Region(1, 3)], "comment", "bookmark", corvane.DRAW_OUTLINED)
    view.add_regions("", [Region(1)], "comment")
    yield type_text("x")
    check([
        ("view.add_regions('k', [Region(1), 2], 'comment')", TypeError),
        ("view.get_regions('k'), view.get_regions('')", ([Region(1, 4), Region(9, 11)], [])),
        ("view.add_regions('k', [Region(2)], '', corvane.HIDDEN), view.get_regions('k')", (None, [Region(2)])),
        ("view.erase_regions('k'), view.get_regions('k')", (None, [])),
        ("view.set_status('k', 'é'), view.get_status('k')", (None, "é")),
        ("view.set_status('k', ''), view.get_status('k')", (None, "")),
        ("view.fold([Region(0, 2), None])", TypeError),
        ("view.fold(Region(3)), view.fold([Region(4, 2), Region(6, 99)])", (False, True)),
        ("view.fold(Region(2, 4))", False),
        ("view.folded_regions(), view.is_folded(Region(7, 8))", ([Region(2, 4), Region(6, 11)], True)),
        ("view.unfold(Region(5)), view.unfold([Region(7)])", ([], [Region(6, 11)])),
        ("view.show(3), view.folded_regions()", (None, [])),
    ])


def test_viewport(window):
    view = fill(window.new_file(), "|" + "line\n" * 500)
    height = view.viewport_extent()[1]  # before any frame
    row = view.line_height()
    middle = view.text_point(250, 0)

    def rows_above_centre():
        return round((view.viewport_position()[1] + height / 2 - view.text_to_layout(middle)[1]) / row)

    check([
        ("height > 100, view.layout_extent()[1] >= 500 * row", (True, True)),
        ("round(view.text_to_layout(middle + 2)[0] / view.em_width())", 2),
        ("view.layout_to_text(view.text_to_layout(middle + 2))", middle + 2),
        ("view.layout_to_text((float('nan'), float('inf')))", view.size()),
        ("view.set_viewport_position((0, 300, 1), False), view.viewport_position()", (None, (0.0, 300.0))),
        ("view.set_viewport_position((1,))", IndexError),
        ("view.set_viewport_position((1, '2'))", TypeError),
        ("view.show(middle, False), rows_above_centre() < -3", (None, True)),
        ("view.show_at_center(Region(0, middle)), rows_above_centre() in (0, 1)", (None, True)),
    ])
    yield wait(lambda: view.visible_region().contains(middle))
    check([("view.show(view.sel()), view.viewport_position()", (None, (0.0, 0.0)))])


def documentation():
    path = os.path.join(os.path.dirname(plugin_testing.__file__), "../../docs/plugins.md")
    with open(path, encoding="utf-8") as page:
        return page.read()


def test_the_documentation_names_every_function_and_its_plugin_works(window):
    page = documentation()
    owners = corvane, corvane.View, corvane.Window, corvane.Region, corvane.RegionSet, corvane.Settings
    functions = [name for owner in owners for name in vars(owner) if name.islower() and name[0] != "_"]
    equal([name for name in functions if not re.search(f"`{name}[(`]", page)], [])

    yield write_package_file("User/reverse_lines.py", page.split("```")[1].removeprefix("python"))
    yield wait(lambda: "reverse_lines.py" in printed())
    view = fill((yield from opened(window, write_file("a.txt"))), "«a\nb» «c\nd\ne»")
    view.run_command("reverse_lines")
    view.run_command("save")
    equal(marked_text(view), "«b\na» «e\nd\nc»")
