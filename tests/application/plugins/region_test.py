"""Region and RegionSet."""

import corvane
from corvane import Region
from marked_views import *
from plugin_testing import *


def test_region(window):
    backwards = Region(10, 3, 42.0)
    check([
        ("Region(5), Region(5).empty(), Region(5).xpos()", (Region(5, 5), True, -1.0)),
        ("repr(backwards), backwards.a, backwards.b, backwards.meta()", ("(10, 3)", 10, 3, 42.0)),
        ("backwards.begin(), backwards.end(), backwards.size(), len(backwards)", (3, 10, 7, 7)),
        ("Region(-2**63, 2**63 - 1).size()", 2**64 - 1),
        ("backwards == Region(10, 3), backwards != Region(10, 3), backwards == Region(3, 10)", (True, False, False)),
        ("backwards == None, backwards != 3", (False, True)),
        ("len({backwards, Region(10, 3)})", 1),
        ("sorted([Region(4), backwards, Region(3, 5)])", [Region(3, 5), backwards, Region(4)]),
        ("[backwards.contains(x) for x in (10, 11, Region(3), Region(2, 4))]", [True, False, True, False]),
        ("backwards.intersects(Region(10, 12)), backwards.intersects(Region(4))", (False, True)),
        ("backwards.cover(Region(12, 15)), backwards.intersection(Region(0, 5))", (Region(15, 3), Region(3, 5))),
        ("on_another_thread(lambda: Region(1, 3).size())", 2),
        ("setattr(backwards, 'a', 1)", AttributeError),
        ("Region(1.5)", TypeError),
        ("Region(2**63)", OverflowError),
        ("backwards.cover(None)", TypeError),
    ])


def test_a_set_is_the_live_selection(window):
    view, longer = fill(window.new_file(), ""), fill(window.new_file(), "0«1»23456789 and |more")
    selection = view.sel()
    for before, statement, after in [
        ("«012»3456", "selection.add(Region(3, 5))", "«012»«34»56"),
        ("«012»3456", "selection.add(3)", "«012»3456"),
        ("«012»3456", "selection.add(Region(5, 2))", "»01234«56"),
        ("0123", "selection.add(Region(-9, 2)), selection.add(2**62)", "«01»23|"),
        ("0|123", "selection.add_all(longer.sel())", "0«1»23|"),
        ("0|1«2»3", "selection.add_all(view.sel())", "0|1«2»3"),
        ("«01234»", "selection.subtract(Region(1, 3))", "«0»12«34»"),
        ("01|", "selection.subtract(Region(5, 9))", "01|"),
        ("|0|1|2", "del selection[-1]", "|0|12"),
        ("|0|1|2", "del selection[3], selection[-4]", "|0|1|2"),
        ("|0|1|2", "for region in selection: selection.clear(), selection.add(region.b + 1)", "012|"),
    ]:
        fill(view, before)
        exec(statement)
        equal((statement, marked_text(view)), (statement, after))

    fill(view, "|01«234»")
    check([
        ("repr(selection), len(selection), selection[-1]", ("[(0, 0), (2, 5)]", 2, Region(2, 5))),
        ("selection[2]", IndexError),
        ("selection[-3]", IndexError),
        ("selection.contains(Region(3, 5)), selection.contains(Region(0, 3))", (True, False)),
        ("selection == view.sel(), selection != view.sel(), selection == longer.sel()", (True, False, False)),
        ("type(on_another_thread(selection.clear)), len(selection)", (RuntimeError, 2)),
        ("corvane.RegionSet()", RuntimeError),
    ])


def test_a_set_outlives_its_view(window):
    window.new_file()
    view = fill(window.new_file(), "a|bc")
    view.set_scratch(True)
    selection = view.sel()
    del view
    window.run_command("close_file")
    yield wait()
    selection.add(3)
    equal((len(window.views()), list(selection)), (1, [Region(1), Region(3)]))
