#include "zuradev/ui/text/editing/desired_indentation.h"

#include "zuradev/ui/text/buffer/brackets.h"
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

// What the lines above say about how deep a line goes.
class LinesAbove
{
public:
    explicit LinesAbove(const SP<TextBufferView>& view)
        : view(view), buffer(*view->buffer()), rules(buffer.indentRules())
    {
        code.excludeSelector = parse_selector("comment, string");
    }

    // Whether the line begins in the middle of a text that stands as it was written, such as a comment.
    bool beginsInLiteralText(const Line& line)
    {
        const int64_t start = line.region.a;
        return start > 0 && rules.preserveIndent(buffer.syntaxNameStack(start - 1)) &&
               rules.preserveIndent(buffer.syntaxNameStack(start));
    }

    // The nearest one that counts.
    std::optional<Line> above(int64_t lineStart)
    {
        while (lineStart > 0)
        {
            Line line(view, lineStart - 1);
            const bool isLiteralText = rules.preserveIndent(line.scope) && beginsInLiteralText(line);
            if (!line.isBlank() && !isLiteralText && !rules.ignoredLine(line.text, line.scope))
                return line;
            lineStart = line.region.a;
        }
        return std::nullopt;
    }

    std::wstring indentationAfter(const Line& previous, const Line& line)
    {
        const BufferOptions& options = buffer.options;
        kinds = (rules.indentBracketsParen(line.scope) ? Parentheses : 0u) |
                (rules.indentBracketsSquare(line.scope) ? SquareBrackets : 0u);
        const Statement statement = statementEndingWith(previous);

        const bool opensBlock = rules.increaseIndent(previous.text, previous.scope) || closesBlockOfLabel(previous);
        const bool closesBlock = rules.decreaseIndent(line.text, line.scope);
        const bool continues =
            statement.depth > 0 || rules.increaseNextLineIndent(statement.text, statement.first.scope);

        std::wstring indentation = statement.first.indentation();
        if (!opensBlock && !continues)
        {
            std::optional<Line> condition = conditionOf(startOfBlocks(statement.first));
            while (condition)
            {
                indentation = condition->indentation();
                condition = isElse(line) ? std::nullopt : conditionOf(ifOf(*condition));
            }
        }

        if (opensBlock && !closesBlock)
            indentation += '\t';
        else if (closesBlock && !opensBlock)
            removeOneIndentLevel(indentation, options.tabSize);
        else if (!opensBlock && continues && options.smartIndent &&
                 !rules.disableIncreaseNextLineIndent(line.text, line.scope))
        {
            if (statement.depth > 0 && options.indentToBracket)
                indentation.resize(size_t(statement.unmatched - statement.first.region.a + 1), ' ');
            else
                indentation += '\t';
        }
        return indentation;
    }

private:
    struct Statement
    {
        int depth; // the brackets that its last line opens, less those that it closes
        int64_t unmatched;
        Line first;        // where those were opened
        std::wstring text; // from there on
    };

    Statement statementEndingWith(const Line& last)
    {
        Statement statement{ 0, 0, last, last.text };
        statement.depth = countBrackets(last.region, kinds, statement.unmatched);
        if (statement.depth < 0)
        {
            const SelectionRegion pair = buffer.extractBrackets(statement.unmatched + 1, kinds, bracketDistance);
            if (!pair.empty())
            {
                statement.first = Line(view, pair.begin());
                statement.text = buffer.substr({ statement.first.region.a, last.region.b });
            }
        }
        while (statement.depth == 0 && beginsInLiteralText(statement.first))
        {
            statement.first = Line(view, statement.first.region.a - 1);
            statement.text = statement.first.text;
        }
        return statement;
    }

    // The condition without braces, or the like, whose body begins with the line.
    std::optional<Line> conditionOf(const Line& body)
    {
        const std::optional<Line> last = above(body.region.a);
        if (!last)
            return std::nullopt;
        const Statement statement = statementEndingWith(*last);
        const bool found = statement.depth <= 0 &&
                           rules.increaseNextLineIndent(statement.text, statement.first.scope) &&
                           !rules.increaseIndent(last->text, last->scope);
        return found ? std::optional(statement.first) : std::nullopt;
    }

    // Its first word opens a body without a condition, so it goes with the innermost one above.
    bool isElse(const Line& line)
    {
        const auto start = std::ranges::find_if_not(line.text, isTabOrSpace);
        const std::wstring word(start, std::find_if_not(start, line.text.end(), iswalpha));
        return !word.empty() && rules.increaseNextLineIndent(word, line.scope);
    }

    // For an "else" the line with its "if", else the line itself.
    Line ifOf(Line line)
    {
        const size_t depth = line.indentation().size();
        while (isElse(line) || line.indentation().size() > depth)
        {
            std::optional<Line> next = above(line.region.a);
            if (!next)
                break;
            line = std::move(*next);
        }
        return line;
    }

    // The block in braces that ends with the line, if nothing else does.
    SelectionRegion blockClosedBy(const Line& line)
    {
        int64_t closing = 0;
        if (line.text[line.indentation().size()] != '}' || line.text.ends_with(',') ||
            countBrackets(line.region, allKinds, closing) != -1)
            return {};
        const SelectionRegion block = buffer.extractBrackets(closing + 1, Braces, blockDistance);
        return block.begin() < line.region.a ? block : SelectionRegion();
    }

    // Where a statement began that ends with a block, also over an "else".
    Line startOfBlocks(Line last)
    {
        for (SelectionRegion block; !(block = blockClosedBy(last)).empty();)
        {
            last = Line(view, block.begin());
            if (rules.disableIncreaseNextLineIndent(last.text, last.scope))
                last = above(last.region.a).value_or(last);
        }
        return last;
    }

    // As in "case 1: { ... }". The label itself goes on after that.
    bool closesBlockOfLabel(const Line& line)
    {
        const SelectionRegion block = blockClosedBy(line);
        if (block.empty())
            return false;
        const Line opener(view, block.begin());
        const SelectionRegion beforeBlock(opener.region.a, block.begin());
        const std::wstring label = buffer.substr(beforeBlock);
        int64_t unmatched = 0;
        return countBrackets(beforeBlock, allKinds, unmatched) == 0 && rules.decreaseIndent(label, opener.scope) &&
               rules.increaseIndent(label, opener.scope);
    }

    int countBrackets(SelectionRegion region, unsigned mask, int64_t& where)
    {
        return ::countBrackets(buffer.storage(), region, mask, &where, &code);
    }

    static constexpr unsigned allKinds = Parentheses | SquareBrackets | Braces;

    const SP<TextBufferView>& view;
    TextBuffer& buffer;
    AutoIndent& rules;
    NameFilter code;
    unsigned kinds = 0; // that indent, beside braces
};

} // namespace

std::wstring desiredIndentation(const SP<TextBufferView>& view, int64_t pos)
{
    TextBuffer& buffer = *view->buffer();
    const Line line(view, pos);
    LinesAbove lines(view);
    if (line.region.a == 0 || buffer.indentRules().preserveIndent(line.scope) || lines.beginsInLiteralText(line))
        return line.indentation();
    if (!line.isBlank() && buffer.indentRules().ignoredLine(line.text, buffer.syntaxNameStack(line.region.a)))
        return line.indentation();

    const std::optional<Line> previous = lines.above(line.region.a);
    return previous ? lines.indentationAfter(*previous, line) : L"";
}

int64_t prevNonIgnoredLine(const SP<TextBufferView>& view, int64_t lineStart, std::wstring& text)
{
    const std::optional<Line> line = LinesAbove(view).above(view->buffer()->storage().clamped(lineStart));
    text = line ? line->text : L"";
    return line ? line->region.b : 0;
}
