#include "zuradev/ui/text/buffer/dependent_text.h"

#include "base/log.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/util/regex_util.h"

namespace
{

// Nothing when the library gives the match up.
std::optional<std::wstring> transformed(const std::wstring& text, const RegexData& transform)
try
{
    return boost::regex_replace(text, transform.regex, transform.format, transform.flags);
}
catch (const std::exception& error)
{
    log_helper() << "regex error: " << error.what();
    return std::nullopt;
}

} // namespace

bool DependentText::operator==(const DependentText& other) const
{
    return source == other.source && target == other.target && transform == other.transform && dirty == other.dirty;
}

void DependentTexts::notifyDependentErase(SelectionRegion region)
{
    if (recalculatingDependents)
        return;

    // Its own intersection with the target is empty for an insertion, which changes the target all the same.
    auto changes = [&](SelectionRegion target) {
        return !target.empty() && region.begin() < target.end() && target.begin() < region.end();
    };
    std::erase_if(texts, [&](const DependentText& text) { return changes(text.target); });
    for (DependentText& text : texts)
        text.dirty |= region.begin() <= text.source.end() && text.source.begin() <= region.end();
}

void DependentTexts::dependentTextAdjust(int64_t position, int64_t delta)
{
    for (DependentText& text : texts)
    {
        if (delta <= 0)
        {
            text.source.charactersErased({ position, position - delta }, true);
            text.target.charactersErased({ position, position - delta }, true);
        }
        else if (recalculatingDependents)
        {
            text.source.charactersInserted(position, delta, false, true);
            text.target.charactersInserted(position, delta, false, true);
        }
        else
        {
            eagerCharactersInserted(position, delta, text.source);
            text.target.charactersInserted(position, delta, text.targetBefore, true);
        }
    }
}

void DependentTexts::dependentTextRecalculateDirty(TextBuffer& buffer)
{
    if (buffer.isReadOnly())
        return;

    recalculatingDependents = true;
    for (DependentText& text : texts)
    {
        if (!std::exchange(text.dirty, false))
            continue;
        const SelectionRegion old = text.target;
        std::optional<std::wstring> wanted = transformed(buffer.substr(text.source), *text.transform.data);
        if (!wanted || *wanted == buffer.substr(old))
            continue;

        // The new text goes in first, so that what stands behind the mirror never comes to touch its start.
        const SelectionRegion source = text.source;
        const int count = buffer.insertCharacters(old.a, *wanted);
        buffer.eraseCharacters({ old.a + count, old.b + count });
        text.target = { old.a, old.a + count };
        // An empty source was pushed by its own mirror, which has to stay behind it.
        if (!text.targetBefore && source.end() <= old.a)
            text.source = source;
    }
    recalculatingDependents = false;
}

void eagerCharactersInserted(int64_t position, int64_t count, SelectionRegion& region)
{
    if (region.a > position)
        region.a += count;
    if (region.a > position || region.b >= position)
        region.b += count;
}
