#include "zuradev/ui/text/lexer/direct/direct_pattern.h"

#include <ranges>

namespace
{
using Kind = PatternNode::Kind;
using Step = DirectPattern::Step;
using Op = Step::Op;

constexpr size_t maxSteps = 4096;
constexpr size_t branchesWorthATable = 6;

Symbols only(unsigned symbol)
{
    return Symbols().set(symbol);
}

Outlook outlookAtAnchor(Anchor anchor, Outlook outlook)
{
    Symbols word = CharacterSet::word().symbols();
    Symbols notWord = ~word | only(beyondAscii);
    switch (anchor)
    {
    case Anchor::lineStart:
    case Anchor::subjectStart:
        outlook.narrow(beforeWord, {});
        outlook.narrow(beforeOther, {});
        break;
    case Anchor::lineEnd:
    case Anchor::subjectEnd: outlook &= Outlook::of(only('\n') | only(endOfSubject), Outlook::anything()); break;
    case Anchor::notWordBoundary: std::swap(word, notWord); [[fallthrough]];
    case Anchor::wordBoundary:
        outlook.narrow(beforeLineStart, word);
        outlook.narrow(beforeWord, notWord);
        outlook.narrow(beforeOther, word);
        break;
    case Anchor::searchStart: break;
    }
    return outlook;
}

// For a look behind that holds only after these ASCII characters, or at the start of the subject.
void narrowByPrevious(Outlook& outlook, const Symbols& previous)
{
    for (Before kind : { beforeWord, beforeOther })
    {
        auto isPossible = [&](unsigned symbol) { return previous[symbol] && beforeOfSymbol[symbol] == kind; };
        if (std::ranges::none_of(std::views::iota(0u, beyondAscii), isPossible))
            outlook.narrow(kind, {});
    }
}

// Builds the graph from its end: every function gets the step that follows, and answers the step to begin with.
class Builder
{
public:
    Builder(DirectPattern& pattern, std::deque<Step>& steps) : pattern(pattern), steps(steps) {}

    Step* add(Step step)
    {
        supportedIf(steps.size() < maxSteps);
        return &steps.emplace_back(std::move(step));
    }

    const Step* build(const PatternNode& node, const Step* next)
    {
        switch (node.kind)
        {
        case Kind::text: return text(node.text, next);
        case Kind::set: return span(*node.set, node, next);
        case Kind::anchor: return anchor(node.anchor, next);
        case Kind::sequence:
            for (auto child = node.children.rbegin(); child != node.children.rend(); ++child)
                next = build(*child, next);
            return next;
        case Kind::alternatives:
            return choice(node, [&](const PatternNode& alternative) { return build(alternative, next); });
        case Kind::repeat: return repeat(node, next);
        case Kind::capture: return capture(node, next);
        case Kind::atomic: return atomic(next, [&](const Step* after) { return build(node.children[0], after); });
        case Kind::lookAhead: return lookAhead(node, next);
        case Kind::lookBehind: return lookBehind(node, next);
        }
        return next;
    }

private:
    const Step* leave() { return add({ Op::leave }); }

    const Step* text(const std::wstring& text, const Step* next)
    {
        Outlook outlook = next->outlook;
        for (auto c = text.rbegin(); c != text.rend(); ++c)
            outlook = Outlook::of(only(symbolOf(*c)), outlook);
        return add({ .op = Op::text, .next = next, .text = text, .outlook = outlook });
    }

    const Step* span(const CharacterSet& set, const PatternNode& count, const Step* next)
    {
        supportedIf(!(set.ignoresCase() && lookingBehind));
        Outlook outlook = Outlook::of(set.symbols(), set.ignoresCase() ? Outlook::anything() : next->outlook);
        if (count.max > 1)
            outlook.second |= set.symbols();
        if (count.min == 0)
            outlook |= next->outlook;
        return add({ .op = count.min == 1 && count.max == 1 ? Op::character : Op::span,
                     .next = next,
                     .set = &set,
                     .min = count.min,
                     .max = count.max,
                     .greed = count.greed,
                     .outlook = outlook });
    }

    const Step* anchor(Anchor anchor, const Step* next)
    {
        // The subject has no start for a search that begins after it, which only a look behind can notice.
        bool atStart = anchor == Anchor::lineStart || anchor == Anchor::subjectStart;
        pattern.seesSearchStart |= anchor == Anchor::searchStart || (atStart && lookingBehind);
        return add(
            { .op = Op::anchor, .next = next, .anchor = anchor, .outlook = outlookAtAnchor(anchor, next->outlook) });
    }

    const Step* capture(const PatternNode& node, const Step* next)
    {
        supportedIf(!lookingBehind);
        auto mark = [&](int slot, const Step* after) {
            return add({ .op = Op::mark, .next = after, .slot = slot, .outlook = after->outlook });
        };
        int slot = 2 * (node.group - 1);
        return mark(slot, build(node.children[0], mark(slot + 1, next)));
    }

    template <class BuildBranch>
    const Step* choice(const PatternNode& node, BuildBranch buildBranch)
    {
        std::vector<const Step*> branches;
        for (const PatternNode& alternative : node.children)
            branches.push_back(buildBranch(alternative));
        return setBranches(add({ Op::choice }), std::move(branches));
    }

    static const Step* setBranches(Step* choice, std::vector<const Step*> branches)
    {
        Outlook outlook;
        for (const Step* branch : branches)
        {
            outlook |= branch->outlook;
            if (branches.size() >= branchesWorthATable)
                choice->candidates.add(branch->outlook);
        }
        choice->outlook = outlook;
        choice->branches = std::move(branches);
        return choice;
    }

    const Step* repeat(const PatternNode& node, const Step* next)
    {
        const PatternNode& item = node.children[0];
        if (item.kind == Kind::set)
            return span(*item.set, node, next);
        if (node.greed == Greed::possessive)
            return atomic(next, [&](const Step* after) { return loop(node, after); });
        return loop(node, next);
    }

    const Step* loop(const PatternNode& node, const Step* exit)
    {
        const PatternNode& item = node.children[0];
        auto onceMoreOrExit = [&](Step* choice, const Step* afterItem) {
            const Step* more = build(item, afterItem);
            return setBranches(choice,
                               node.greed == Greed::lazy ? std::vector{ exit, more } : std::vector{ more, exit });
        };

        const Step* step = exit;
        if (node.max == PatternNode::unbounded)
        {
            Step* choice = add({ Op::choice }); // whose outlook is anything while the item is built
            step = onceMoreOrExit(choice, choice);
        }
        else
        {
            for (int i = node.min; i < node.max; ++i)
                step = onceMoreOrExit(add({ Op::choice }), step);
        }
        for (int i = 0; i < node.min; ++i)
            step = build(item, step);
        return step;
    }

    // The body must choose its way blind to what follows, but the whole matches no more than if it were not atomic.
    template <class BuildBody>
    const Step* atomic(const Step* next, BuildBody buildBody)
    {
        return add({ .op = Op::atomic, .next = next, .body = buildBody(leave()), .outlook = buildBody(next)->outlook });
    }

    Step* look(const Step* body, bool negated, const Step* next)
    {
        return add({ .op = Op::look, .next = next, .negated = negated, .body = body, .outlook = next->outlook });
    }

    const Step* lookAhead(const PatternNode& node, const Step* next)
    {
        Step* step = look(build(node.children[0], leave()), node.negated, next);
        if (!node.negated)
            step->outlook &= step->body->outlook;
        return step;
    }

    const Step* lookBehind(const PatternNode& node, const Step* next)
    {
        auto fromItsStart = [&](const PatternNode& alternative) {
            auto [least, most] = alternative.lengths();
            supportedIf(least == most);
            return add({ .op = Op::stepBack, .next = build(alternative, leave()), .min = least });
        };

        const PatternNode& inside = node.children[0];
        supportedIf(!lookingBehind);
        lookingBehind = true;
        const Step* body = inside.kind == Kind::alternatives ? choice(inside, fromItsStart) : fromItsStart(inside);
        lookingBehind = false;

        Step* step = look(body, node.negated, next);
        if (inside.kind == Kind::set)
            narrowByPrevious(step->outlook, node.negated ? ~inside.set->symbols() : inside.set->symbols());
        else if (inside.kind == Kind::text && !node.negated)
            narrowByPrevious(step->outlook, only(symbolOf(inside.text.back())));
        return step;
    }

    DirectPattern& pattern;
    std::deque<Step>& steps;
    bool lookingBehind = false;
};
} // namespace

std::unique_ptr<DirectPattern> DirectPattern::compile(zevur::usubstring text, unsigned int flags,
                                                      const oniguruma::wregex& regex)
{
    try
    {
        auto pattern = std::make_unique<DirectPattern>();
        PatternNode tree = parsePattern(oniguruma::rewrite_byte_escapes(text), &pattern->groupCount);
        if (pattern->groupCount + 1 != regex.mark_count())
            return nullptr;
        Builder builder(*pattern, pattern->steps);
        int leastLength = flags & oniguruma::ignore_empty_matches ? 1 : 0;
        pattern->start = builder.build(tree, builder.add({ .op = Op::accept, .min = leastLength }));
        return pattern;
    }
    catch (const UnsupportedPattern&)
    {
        return nullptr;
    }
}
