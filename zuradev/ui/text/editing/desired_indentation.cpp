#include "zuradev/ui/text/editing/desired_indentation.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/scope/auto_indent.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// How far back the bracket is looked for that a line closes.
constexpr int bracketDistance = 1000;
constexpr int blockDistance = 10'000;
// How many lines of a comment or a string are passed over to find where it began.
constexpr int literalDistance = 1000;
// How many lines of comments may stand between a condition and its statement.
constexpr int commentDistance = 20;

struct Line
{
    Line(const SP<TextBufferView>& view, int64_t pos)
        : region(expandPointToHardLine(view, pos)), text(view->buffer()->substr(region)),
          scope(view->buffer()->syntaxNameStack(region.b))
    {}

    std::wstring indentation() const { return extractLeadingWhiteSpace(text).str(); }
    bool isBlank() const { return std::ranges::all_of(text, isTabOrSpace); }

    SelectionRegion region;
    std::wstring text;
    NameStack scope; // at its end
};

// Whether it begins in the middle of a text that stands as it was written, such as a string over several lines.
bool beginsInLiteralText(const SP<TextBufferView>& view, const Line& line)
{
    TextBuffer& buffer = *view->buffer();
    const int64_t start = line.region.a;
    return start > 0 && buffer.indentRules().preserveIndent(buffer.syntaxNameStack(start - 1)) &&
           buffer.indentRules().preserveIndent(buffer.syntaxNameStack(start));
}

// A line, with what its brackets say about where its statement began.
struct Statement
{
    Statement(const SP<TextBufferView>& view, const Line& last, unsigned kinds)
        : depth(view->buffer()->countBracketsInCode(last.region, kinds, &unmatched)), first(last)
    {
        if (depth < 0)
        {
            const SelectionRegion pair = view->buffer()->extractBrackets(unmatched + 1, kinds, bracketDistance);
            if (!pair.empty())
                first = Line(view, pair.begin());
        }
        for (int i = 0; i < literalDistance && depth == 0 && beginsInLiteralText(view, first); ++i)
            first = Line(view, first.region.a - 1);
    }

    int64_t unmatched = 0;
    int depth;  // the brackets that the last line opens, less those that it closes
    Line first; // where those were opened
};

std::optional<Line> lineAbove(const SP<TextBufferView>& view, int64_t lineStart)
{
    while (lineStart > 0)
    {
        Line line(view, lineStart - 1);
        if (!line.isBlank() && !view->buffer()->indentRules().ignoredLine(line.text, line.scope))
            return line;
        lineStart = line.region.a;
    }
    return std::nullopt;
}

// Whether there is nothing else in the line.
bool isComment(const SP<TextBufferView>& view, const Line& line)
{
    TokenStorage& text = view->buffer()->storage();
    NameFilter comment("comment", "");
    for (auto c = text.iteratorAt(line.region.a); c.position() < line.region.b; ++c)
        if (!isTabOrSpace(*c) && !comment.match(text.nameStack(c)))
            return false;
    return true;
}

// The last line of a condition without braces, or the like, if its only statement comes next.
std::optional<Line> conditionAbove(const SP<TextBufferView>& view, int64_t lineStart, unsigned kinds)
{
    std::optional<Line> above = lineAbove(view, lineStart);
    for (int i = 0; i < commentDistance && above && isComment(view, *above); ++i)
        above = lineAbove(view, above->region.a);
    if (!above)
        return std::nullopt;

    const Line opener = Statement(view, *above, kinds).first;
    AutoIndent& rules = view->buffer()->indentRules();
    int64_t unmatched = 0;
    const bool isCondition =
        rules.increaseNextLineIndent(opener.text, opener.scope) && !rules.increaseIndent(opener.text, opener.scope) &&
        view->buffer()->countBracketsInCode({ opener.region.a, above->region.b }, kinds, &unmatched) <= 0;
    return isCondition ? above : std::nullopt;
}

// Whether the line ends a block such as that of "case 1: { ... }". The label itself goes on after it.
bool closesBlockOfLabel(const SP<TextBufferView>& view, const Line& line)
{
    TextBuffer& buffer = *view->buffer();
    const size_t start = line.indentation().size();
    if (line.text[start] != '}')
        return false;
    const SelectionRegion block = buffer.extractBrackets(line.region.a + int64_t(start) + 1, Braces, blockDistance);
    if (block.empty())
        return false;
    const Line opener(view, block.begin());
    const std::wstring label = buffer.substr({ opener.region.a, block.begin() });
    AutoIndent& rules = buffer.indentRules();
    return rules.increaseIndent(label, opener.scope) && rules.decreaseIndent(label, opener.scope);
}

std::wstring indentationAfter(const SP<TextBufferView>& view, const Line& previous, const Line& line, unsigned kinds)
{
    const BufferOptions& options = view->buffer()->options;
    AutoIndent& rules = view->buffer()->indentRules();
    const Statement statement(view, previous, kinds);
    const Line& base = statement.first;

    const bool opensBlock = rules.increaseIndent(previous.text, previous.scope) || closesBlockOfLabel(view, previous);
    const bool closesBlock = rules.decreaseIndent(line.text, line.scope);
    const bool continues = statement.depth > 0 || rules.increaseNextLineIndent(base.text, base.scope);

    std::wstring indentation = base.indentation();
    if (!opensBlock && !continues && conditionAbove(view, base.region.a, kinds))
        removeOneIndentLevel(indentation, options.tabSize);

    if (opensBlock && !closesBlock)
        indentation += '\t';
    else if (closesBlock && !opensBlock)
        removeOneIndentLevel(indentation, options.tabSize);
    else if (!opensBlock && continues && options.smartIndent &&
             !rules.disableIncreaseNextLineIndent(line.text, line.scope))
    {
        if (statement.depth > 0 && options.indentToBracket)
            indentation.resize(size_t(statement.unmatched - base.region.a + 1), ' ');
        else
            indentation += '\t';
    }
    return indentation;
}

} // namespace

std::wstring desiredIndentation(const SP<TextBufferView>& view, int64_t pos)
{
    TextBuffer& buffer = *view->buffer();
    AutoIndent& rules = buffer.indentRules();
    const Line line(view, pos);
    if (line.region.a == 0 || beginsInLiteralText(view, line))
        return line.indentation();
    if (!line.isBlank() && rules.ignoredLine(line.text, buffer.syntaxNameStack(line.region.a)))
        return line.indentation();

    const unsigned kinds = (rules.indentBracketsParen(line.scope) ? Parentheses : 0u) |
                           (rules.indentBracketsSquare(line.scope) ? SquareBrackets : 0u);
    std::optional<Line> previous = conditionAbove(view, line.region.a, kinds);
    if (!previous)
        previous = lineAbove(view, line.region.a);
    return previous ? indentationAfter(view, *previous, line, kinds) : L"";
}

int64_t prevNonIgnoredLine(const SP<TextBufferView>& view, int64_t lineStart, std::wstring& text)
{
    const std::optional<Line> line = lineAbove(view, view->buffer()->storage().clamped(lineStart));
    text = line ? line->text : L"";
    return line ? line->region.b : 0;
}
