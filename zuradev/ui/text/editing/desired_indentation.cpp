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
// How many conditions, branches and blocks may lie between the end of a statement and its beginning.
constexpr int statementDistance = 100;

struct Line
{
    Line(const SP<TextBufferView>& view, int64_t pos)
        : region(expandPointToHardLine(view, pos)), text(view->buffer()->substr(region)),
          scope(view->buffer()->syntaxNameStack(region.b))
    {}

    std::wstring indentation() const { return extractLeadingWhiteSpace(text).str(); }
    bool isBlank() const { return std::ranges::all_of(text, isTabOrSpace); }

    // Behind the brace that ends a block.
    bool beginsWith(std::wstring_view word) const
    {
        const size_t start = std::min(text.find_first_not_of(L"\t }"), text.size());
        const size_t end = start + word.size();
        return text.compare(start, word.size(), word) == 0 &&
               (end == text.size() || !(std::iswalnum(text[end]) || text[end] == '_'));
    }
    bool isElse() const { return beginsWith(L"else") || beginsWith(L"elseif"); }
    bool isIf() const { return beginsWith(L"if") || beginsWith(L"else if") || beginsWith(L"elseif"); }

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

std::optional<Line> codeAbove(const SP<TextBufferView>& view, int64_t lineStart)
{
    std::optional<Line> above = lineAbove(view, lineStart);
    while (above && isComment(view, *above))
        above = lineAbove(view, above->region.a);
    return above;
}

// Whether it is a condition without braces, or the like, whose only statement comes next.
bool isCondition(const SP<TextBufferView>& view, const Statement& statement, const Line& last)
{
    AutoIndent& rules = view->buffer()->indentRules();
    const std::wstring text = view->buffer()->substr({ statement.first.region.a, last.region.b });
    return statement.depth <= 0 && rules.increaseNextLineIndent(text, last.scope) &&
           !rules.increaseIndent(last.text, last.scope);
}

// From the brace above that the line closes to behind the closing one.
SelectionRegion closedBlock(const SP<TextBufferView>& view, const Line& line)
{
    TextBuffer& buffer = *view->buffer();
    const size_t start = line.indentation().size();
    int64_t closing = line.region.a + int64_t(start);
    if (line.text[start] != '}' && buffer.countBracketsInCode(line.region, Braces, &closing) >= 0)
        return {};
    return buffer.extractBrackets(closing + 1, Braces, blockDistance);
}

// Whether the line ends a block such as that of "case 1: { ... }". The label itself goes on after it.
bool closesBlockOfLabel(const SP<TextBufferView>& view, const Line& line)
{
    TextBuffer& buffer = *view->buffer();
    const SelectionRegion block = closedBlock(view, line);
    if (block.empty())
        return false;
    const Line opener(view, block.begin());
    const std::wstring label = buffer.substr({ opener.region.a, block.begin() });
    AutoIndent& rules = buffer.indentRules();
    return rules.increaseIndent(label, opener.scope) && rules.decreaseIndent(label, opener.scope);
}

// Goes up from the last line of a statement through all that ends with it. Finds the outermost condition without
// braces or, for an "else" that comes next, the "if" to which that belongs.
std::optional<Line> conditionEndingWith(const SP<TextBufferView>& view, Line line, unsigned kinds, bool forElse)
{
    std::optional<Line> outermost;
    int branches = 0; // whose "if" is still to come
    for (int i = 0; i < statementDistance; ++i)
    {
        line = Statement(view, line, kinds).first;
        if (forElse && line.isIf() && branches-- == 0)
            return line;
        branches += line.isElse();

        const SelectionRegion block = closedBlock(view, line);
        const auto above = block.empty() ? codeAbove(view, line.region.a) : Line(view, block.begin());
        if (!above)
            break;
        if (block.empty() && !line.isElse())
        {
            const Statement condition(view, *above, kinds);
            if (!isCondition(view, condition, *above))
                break;
            outermost = condition.first;
        }
        line = *above;
    }
    return forElse ? std::nullopt : outermost;
}

// From the bracket above that the line closes first of all to behind the closing one.
SelectionRegion closedBrackets(const SP<TextBufferView>& view, const Line& line)
{
    const size_t start = line.indentation().size();
    const wchar_t first = line.text.c_str()[start];
    const unsigned kind = first == '}' ? Braces : first == ')' ? Parentheses : first == ']' ? SquareBrackets : 0u;
    return kind ? view->buffer()->extractBrackets(line.region.a + int64_t(start) + 1, kind, blockDistance)
                : SelectionRegion();
}

std::wstring indentationAfter(const SP<TextBufferView>& view, const Line& previous, const Line& line, unsigned kinds)
{
    const BufferOptions& options = view->buffer()->options;
    AutoIndent& rules = view->buffer()->indentRules();
    const Statement statement(view, previous, kinds);
    const Line& base = statement.first;

    const bool opensBlock = rules.increaseIndent(previous.text, previous.scope) || closesBlockOfLabel(view, base);
    const bool closesBlock = rules.decreaseIndent(line.text, line.scope);
    const bool continues = statement.depth > 0 || isCondition(view, statement, previous);

    std::wstring indentation = base.indentation();
    if (!opensBlock && !continues && !isComment(view, previous))
        if (const auto condition = conditionEndingWith(view, previous, kinds, line.isElse() && !closesBlock))
            indentation = condition->indentation();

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
    const bool continuesMacro = line.isBlank() && line.region.a > 1 && buffer.character(line.region.a - 2) == '\\';
    if (line.region.a == 0 || continuesMacro || beginsInLiteralText(view, line))
        return line.indentation();
    if (!line.isBlank() && rules.ignoredLine(line.text, buffer.syntaxNameStack(line.region.a)))
        return line.indentation();

    const unsigned kinds = (rules.indentBracketsParen(line.scope) ? Parentheses : 0u) |
                           (rules.indentBracketsSquare(line.scope) ? SquareBrackets : 0u);
    // What follows a comment stands level with it, except for what ends or goes on with the code before it.
    const bool closes = rules.decreaseIndent(line.text, line.scope);
    const bool belongsToCode = closes || line.isElse() || rules.disableIncreaseNextLineIndent(line.text, line.scope);
    const auto above = lineAbove(view, line.region.a);
    const auto previous = belongsToCode ? codeAbove(view, line.region.a) : above;
    if (!previous)
        return L"";
    const std::wstring indentation = indentationAfter(view, *previous, line, kinds);

    // What stands above a closing bracket may have been lined up by hand, and a comment put out to this line's level.
    const SelectionRegion closed = closes ? closedBrackets(view, line) : SelectionRegion();
    std::optional<Line> outer;
    if (!closed.empty())
        outer = Statement(view, Line(view, closed.begin()), kinds).first;
    else if (belongsToCode && isComment(view, *above))
        outer = above;
    const auto width = [&](const std::wstring& blanks) { return visualWidth(blanks, buffer.options.tabSize); };
    return outer && width(outer->indentation()) < width(indentation) ? outer->indentation() : indentation;
}

int64_t prevNonIgnoredLine(const SP<TextBufferView>& view, int64_t lineStart, std::wstring& text)
{
    const std::optional<Line> line = lineAbove(view, view->buffer()->storage().clamped(lineStart));
    text = line ? line->text : L"";
    return line ? line->region.b : 0;
}
