#include "zuradev/ui/text/token/name_filter.h"

NameFilter::NameFilter(const char* include, const char* exclude)
    : includeSelector(parse_selector(include)), excludeSelector(parse_selector(exclude))
{}

bool NameFilter::match(NameStack name)
{
    if (!name)
        return passes({});
    if (size_t(name->id) >= nameCache.size())
        nameCache.resize(name->id + 1);

    Answer& answer = nameCache[name->id];
    if (answer == Answer::Unknown)
        answer = passes(name->text()) ? Answer::Passes : Answer::Refused;
    return answer == Answer::Passes;
}

bool NameFilter::passes(const_substring scope) const
{
    scope_segments segments(scope);
    auto matches = [&](auto& selector) { return selector && selector->match(segments); };
    return matches(includeSelector) || !matches(excludeSelector);
}
