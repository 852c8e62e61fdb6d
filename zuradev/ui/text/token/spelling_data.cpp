#include "zuradev/ui/text/token/spelling_data.h"

#include "zuradev/ui/text/token/token_storage.h"

SelectionRegion misspelledRegion(zevur::usubstring token, int64_t position)
{
    const zevur::usubstring word = wordIn(token);
    return { position + (word.begin() - token.begin()), position + (word.end() - token.begin()) };
}

SpellingData::SpellingData()
    : filter("markup.underline.link, markup.raw, source string.quoted - punctuation, source comment",
             "source, constant, keyword, storage, support, variable, meta.preprocessor.c.include string.quoted")
{}

void SpellingData::spellChecker(const TokenStorage* storage, SP<SpellChecker> checker)
{
    if (checker == spellChecker_)
        return;
    spellChecker_ = std::move(checker);
    updateWordSpelling(storage);
}

void SpellingData::updateWordSpelling(const TokenStorage* storage)
{
    misspelled.clear();
    recalculate(*storage, { 0, storage->size() });
}

void SpellingData::charactersInserted(const TokenStorage* storage, int64_t position, int64_t count)
{
    for (SelectionRegion& word : misspelled)
    {
        word.a += word.a >= position ? count : 0;
        word.b += word.b >= position ? count : 0;
    }
    recalculate(*storage, { position, position + count });
}

void SpellingData::charactersErased(const TokenStorage* storage, SelectionRegion erased)
{
    for (SelectionRegion& word : misspelled)
        word.charactersErased(erased, false);
    std::erase_if(misspelled, [](SelectionRegion word) { return word.empty(); });
    recalculate(*storage, erased);
}

void SpellingData::clear()
{
    misspelled.clear();
    reported.clear();
    version = reportedVersion = 0;
}

const std::vector<SelectionRegion>& SpellingData::findMisspelledWords(const TokenStorage* storage)
{
    updateReportedRegions(storage);
    return reported;
}

void SpellingData::findMisspelledWords(const TokenStorage* storage, SelectionSet& out)
{
    out.reserve(out.size() + countMisspelledWords(storage));
    for (SelectionRegion word : reported)
        out.unsafeAdd(word);
}

uint32_t SpellingData::countMisspelledWords(const TokenStorage* storage)
{
    return uint32_t(findMisspelledWords(storage).size());
}

bool SpellingData::suggestSpelling(const TokenStorage* storage, int64_t position,
                                   std::vector<std::wstring>& suggestions, SelectionRegion& region)
{
    updateReportedRegions(storage);
    auto after = std::ranges::upper_bound(reported, position, {}, &SelectionRegion::begin);
    if (after == reported.begin() || !after[-1].contains(position))
        return false;
    region = after[-1];
    spellChecker_->getSuggestions(storage->substr(region), suggestions);
    return true;
}

void SpellingData::updateReportedRegions(const TokenStorage*)
{
    if (std::exchange(reportedVersion, version) != version)
        reported.assign(misspelled.begin(), misspelled.end());
}

void SpellingData::recalculate(const TokenStorage& storage, SelectionRegion changed)
{
    invalidateReportedRegions();
    if (!spellChecker_)
        return;

    // The words on both sides of the change may have been cut or joined.
    SelectionRegion range(storage.clamped(changed.begin() - 1), storage.clamped(changed.end() + 1));
    if (TokenStorage::Location last = storage.find(range.b); !last.atEnd())
        range.b = last.tokenRegion(range.b).b;
    TokenStorage::Location first = storage.find(range.a);
    range.a -= first.offset;

    std::erase_if(misspelled, [&](SelectionRegion word) { return word.intersectsOrAdjacentIfEmpty(range); });
    int64_t position = range.a;
    for (auto token = first.token(); position < range.b; position += token->length(), ++token)
        if (!token->spellingOk && filter.match(token->scope()))
            addRegion(token->text(), position);
}

void SpellingData::addRegion(zevur::usubstring token, int64_t position)
{
    const SelectionRegion word = misspelledRegion(token, position);
    if (!word.empty())
        misspelled.insert(std::upper_bound(misspelled.begin(), misspelled.end(), word), word);
}
