#include "zuradev/ui/text/lexer/lexer_state.h"

#include "zuradev/ui/text/lexer/lexer.h"

namespace
{
constexpr int maxAncestors = 256;

template <class T>
T& slot(std::vector<T>& slots, size_t index)
{
    if (index >= slots.size())
        slots.resize(index + 1);
    return slots[index];
}
} // namespace

LexerState* LexerState::after(const CompiledMatch& pattern, const std::vector<zevur::usubstring>& groups)
{
    if (pattern.kind == MatchKind::end && parent)
        return parent;
    if (pattern.kind != MatchKind::begin || ancestors > maxAncestors)
        return this;

    const CompiledLexerContext* target = pattern.target;
    if (target->endHasBackReferences)
        target = lexer->instanceOf(*target, groups);
    return target ? enter(*target) : this;
}

LexerState* LexerState::enter(const CompiledLexerContext& opened)
{
    std::unique_ptr<LexerState>& child = slot(children, opened.index);
    if (!child)
    {
        child = std::make_unique<LexerState>();
        child->lexer = lexer;
        child->context = &opened;
        child->parent = this;
        child->ancestors = ancestors + 1;
        child->base = inner;
        child->inner = lexer->pushStack(inner, opened.contentFragment);
    }
    return child.get();
}

NameStack LexerState::makeScope(NameStack fragment)
{
    return fragment ? slot(scopeCache, fragment->id) = lexer->pushStack(base, fragment) : base;
}
