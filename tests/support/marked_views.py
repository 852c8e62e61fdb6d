"""A view's text with its selection written into it, as in view_fixture.h: "a|b", "«forwards»" and "»backwards«"."""

from corvane import Region

CPP = "Packages/C++/C++.tmLanguage"


def fill(view, marked):
    """Replaces the text and the selection, as one undo step. Answers the view."""
    text, regions, opened = "", [], None
    for character in marked:
        if character == "|":
            regions.append(Region(len(text)))
        elif character not in "«»":
            text += character
        elif opened is None:
            opened = len(text)
        else:
            regions.append(Region(opened, len(text)) if character == "»" else Region(len(text), opened))
            opened = None

    edit = view.begin_edit()
    view.replace(edit, Region(0, view.size()), text)
    view.sel().clear()
    for region in regions:
        view.sel().add(region)
    view.end_edit(edit)
    return view


def text_of(view):
    return view.substr(Region(0, view.size()))


def marked_text(view):
    text = text_of(view)
    for region in reversed(view.sel()):
        first, last = ("|", "") if region.empty() else "«»" if region.a < region.b else "»«"
        text = text[: region.begin()] + first + text[region.begin() : region.end()] + last + text[region.end() :]
    return text
