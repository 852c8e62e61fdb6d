// The ways in which files end their lines. Text in the editor has line feeds only.
#pragma once

#include "zuradev/core/usubstring.h"

#include <cstdint>
#include <optional>
#include <span>

enum class LineEnding : int32_t
{
    Windows,
    LFCR,
    Unix,
    CR,
};

// Both take any other value for Unix.
zevur::usubstring lineEndingDescription(LineEnding ending);
zevur::usubstring lineEndingCharacters(LineEnding ending);
// Ignores case. An unknown name leaves out untouched.
bool lineEndingFromDescription(zevur::usubstring description, LineEnding& out);

// The most frequent style; a tie goes to Unix, then Windows, then CR. The default is for a text without line breaks.
LineEnding detectNewlines(zevur::usubstring text, LineEnding defaultEnding);

// Finds the style of a text that comes in pieces, by the first piece with a line break.
class LineEndingDetector
{
public:
    void add(zevur::usubstring piece, bool final);
    std::optional<LineEnding> found() const { return found_; }
    // Whether the text has line breaks of several styles.
    bool isMixed() const { return (styles & (styles - 1)) != 0; }

private:
    void noteStyles(zevur::usubstring piece, bool final);

    std::wstring undecided; // that piece, if it ends with what may be half a line break
    std::optional<LineEnding> found_;
    unsigned styles = 0;   // a bit for each that has been seen
    wchar_t lastBreak = 0; // the character that ends the last piece, if it may be half a line break
};

// What the piece before ended with, if that may be the first half of a line break.
enum class NewlineState
{
    None,
    AfterCarriageReturn,
    AfterLineFeed,
};

// Turn line breaks of every style into line feeds, in place.
void normaliseNewlines(std::wstring& text);
void normaliseNewlines(std::string& utf8);
// The same for a piece of a text that comes in pieces. Answers the part of the piece that now holds its text.
zevur::usubstring normaliseNewlines(std::span<wchar_t> text, NewlineState& state);
// Also tells the style that the text had, which is Unix without a line break.
void copyWithNormalisedNewlines(zevur::usubstring text, std::wstring& out, LineEnding& found);

// Puts a carriage return before every line feed, even where there is one already.
void convertToWindowsNewlines(std::wstring& text);
