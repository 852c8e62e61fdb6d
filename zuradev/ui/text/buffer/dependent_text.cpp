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

void DependentText::shift(int64_t by)
{
    for (SelectionRegion* region : { &source, &target })
        *region = { region->a + by, region->b + by };
}

void DependentTexts::replaceAll(List list)
{
    texts = std::move(list);
    mayBeUnsorted = true;
}

void DependentTexts::add(DependentText text)
{
    texts.all().push_back(std::move(text));
    mayBeUnsorted = true;
}

void DependentTexts::notifyDependentErase(SelectionRegion region)
{
    if (recalculatingDependents || texts.empty())
        return;

    // Its own intersection with the target is empty for an insertion, which changes the target all the same.
    auto isChanged = [&](const DependentText& text) {
        return !text.target.empty() && region.begin() < text.target.end() && text.target.begin() < region.end();
    };
    const size_t first = gatherNear(region);
    std::vector<DependentText>& head = texts.head();
    head.erase(std::remove_if(head.begin() + ptrdiff_t(first), head.end(), isChanged), head.end());
    for (DependentText& text : std::span(head).subspan(first))
        text.dirty |= region.begin() <= text.source.end() && text.source.begin() <= region.end();
}

void DependentTexts::dependentTextAdjust(int64_t position, int64_t delta)
{
    if (texts.empty())
        return;
    const SelectionRegion erased(position, position + std::max<int64_t>(-delta, 0));
    const size_t first = gatherNear(erased);
    for (DependentText& text : std::span(texts.head()).subspan(first))
    {
        if (delta <= 0)
        {
            text.source.charactersErased(erased, true);
            text.target.charactersErased(erased, true);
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
    texts.shiftTail(delta);
    mayBeUnsorted |= !isSorted(first, texts.head().size());
}

void DependentTexts::dependentTextRecalculateDirty(TextBuffer& buffer)
{
    if (buffer.isReadOnly())
        return;

    recalculatingDependents = true;
    for (size_t i = 0; i < texts.size(); ++i)
        if (std::exchange(texts.headUpTo(i + 1)[i].dirty, false))
            rewrite(buffer, i);
    recalculatingDependents = false;
}

// Moves the gap behind the last text that touches the region, and answers the index of the first.
size_t DependentTexts::gatherNear(SelectionRegion region)
{
    mayBeUnsorted = mayBeUnsorted && !isSorted(0, texts.size());
    const size_t first = mayBeUnsorted ? 0 : texts.countBefore(region.begin(), &DependentText::end);
    const size_t last = mayBeUnsorted ? texts.size() : texts.countBefore(region.end() + 1, &DependentText::begin);
    texts.headUpTo(std::max(first, last));
    return first;
}

bool DependentTexts::isSorted(size_t first, size_t last) const
{
    for (size_t i = first + 1; i < last; ++i)
        for (int64_t (DependentText::*end)() const : { &DependentText::begin, &DependentText::end })
            if (texts.place(i - 1, end) > texts.place(i, end))
                return false;
    return true;
}

void DependentTexts::rewrite(TextBuffer& buffer, size_t index)
{
    const DependentText before = texts[index];
    const SelectionRegion old = before.target;
    std::optional<std::wstring> wanted = transformed(buffer.substr(before.source), *before.transform.data);
    if (!wanted || *wanted == buffer.substr(old))
        return;

    // The new text goes in first, so that what stands behind the mirror never comes to touch its start.
    const int count = buffer.insertCharacters(old.a, *wanted);
    buffer.eraseCharacters({ old.a + count, old.b + count });
    DependentText& text = texts.headUpTo(index + 1)[index];
    text.target = { old.a, old.a + count };
    // An empty source was pushed by its own mirror, which has to stay behind it.
    if (!before.targetBefore && before.source.end() <= old.a)
        text.source = before.source;
    mayBeUnsorted |= !isSorted(index - std::min<size_t>(index, 1), std::min(index + 2, texts.size()));
}

void eagerCharactersInserted(int64_t position, int64_t count, SelectionRegion& region)
{
    if (region.a > position)
        region.a += count;
    if (region.a > position || region.b >= position)
        region.b += count;
}
