#include "zuradev/ui/text/lexer/lexer_state.h"

#include "zuradev/ui/text/lexer/lexer.h"

namespace
{
constexpr int maxAncestors = 256;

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
    auto place = std::ranges::lower_bound(children, opened.index, {}, &Child::contextIndex);
    if (place != children.end() && place->contextIndex == opened.index)
        return place->state.get();

    auto child = std::make_unique<LexerState>();
    child->lexer = lexer;
    child->context = &opened;
    child->parent = this;
    child->ancestors = ancestors + 1;
    child->base = inner;
    child->inner = lexer->pushStack(inner, opened.contentFragment);
    return children.insert(place, { opened.index, std::move(child) })->state.get();
}

NameStack LexerState::makeScope(NameStack fragment)
{
    if (!fragment)
        return base;
    scopeCache.resize(std::max(scopeCache.size(), size_t(fragment->id) + 1));
    return scopeCache[fragment->id] = lexer->pushStack(base, fragment);
}
