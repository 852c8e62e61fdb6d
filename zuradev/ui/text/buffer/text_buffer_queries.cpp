#include "zuradev/ui/text/buffer/brackets.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/scope/auto_indent.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

// What remembers answers by the ids of scopes, which hold for one grammar alone, and until the metadata change.
struct TextBuffer::ScopeRules
{
    explicit ScopeRules(SP<NewSyntax> grammar) : grammar(std::move(grammar)) {}

    SP<NewSyntax> grammar;
    unsigned metadata = MetaInfoManager::generation;
    NameFilter bracketFilter = codeFilter();
    AutoIndent indentRules;
};

void TextBuffer::appendJoined(const SelectionSet& regions, string_buffer* out) const
{
    for (size_t i = 0; i < regions.size(); ++i)
    {
        if (i > 0)
            out->push_back('\n');
        storage_->appendUtf8(regions[i], out);
    }
}

uint64_t TextBuffer::scoreSelector(int64_t at, const std::string& selector) const
{
    return storage_->scoreSelector(at, selector);
}

void TextBuffer::findByScopes(const selector_set& include, const selector_set& exclude,
                              std::vector<std::pair<SelectionRegion, int>>& out) const
{
    storage_->findByScopes(include, exclude, out);
}

AutoIndent& TextBuffer::indentRules()
{
    return scopeRules().indentRules;
}

SelectionRegion TextBuffer::findFrom(const std::wstring& pattern, unsigned flags, int64_t position,
                                     const std::wstring* format, Replacements* replacements) const
{
    return storage_->findFrom(pattern, flags, position, format, replacements);
}

SelectionRegion TextBuffer::findBefore(const std::wstring& pattern, unsigned flags, int64_t position,
                                       const std::wstring* format, Replacements* replacements) const
{
    return storage_->findBefore(pattern, flags, position, format, replacements);
}

void TextBuffer::findAll(const std::wstring& pattern, unsigned flags, SelectionSet& out, const std::wstring* format,
                         Replacements* replacements) const
{
    storage_->findAll(pattern, flags, out, format, replacements);
}

void TextBuffer::findAllWithin(const std::wstring& pattern, unsigned flags, const SelectionSet& within,
                               SelectionSet& out, const std::wstring* format, Replacements* replacements) const
{
    storage_->findAllWithin(pattern, flags, within, out, format, replacements);
}

SelectionRegion TextBuffer::extractBrackets(int64_t position, unsigned mask, int distance)
{
    return BracketPairs(*storage_, mask).around(position, distance);
}

int TextBuffer::countBrackets(SelectionRegion region, unsigned mask, int64_t* where) const
{
    return ::countBrackets(*storage_, region, mask, where);
}

int TextBuffer::countBracketsInCode(SelectionRegion region, unsigned mask, int64_t* where)
{
    return ::countBrackets(*storage_, region, mask, where, &scopeRules().bracketFilter);
}

bool TextBuffer::findTag(int64_t position, bool forward, tag_data* tag) const
{
    return scanTag(*storage_, position, forward, size(), tag);
}

bool TextBuffer::extractTag(int64_t position, int64_t limit, tag_data* open, tag_data* close,
                            bool ignoreTagAtPosition) const
{
    return ::extractTag(*storage_, position, limit, open, close, ignoreTagAtPosition);
}

bool TextBuffer::extractWords(int64_t position, int minLength, const std::wstring& typed,
                              std::vector<zevur::usubstring>& out, memory_arena* arena) const
{
    std::wstring separators = options.wordSeparators;
    std::erase(separators, L'-');
    return storage_->extractWords(separators, minLength, position, typed, out, arena);
}

void TextBuffer::extractCompletions(int64_t position, const std::wstring& prefix, std::vector<std::wstring>& out) const
{
    storage_->extractCompletions(position, prefix, options.wordSeparators, out);
}

bool TextBuffer::suggestSpelling(int64_t position, std::vector<std::wstring>& out, SelectionRegion& region) const
{
    return storage_->suggestSpelling(position, out, region);
}

TextBuffer::ScopeRules& TextBuffer::scopeRules()
{
    if (!scopeRules_ || scopeRules_->grammar != storage_->syntax() ||
        scopeRules_->metadata != MetaInfoManager::generation)
        scopeRules_ = std::make_shared<ScopeRules>(storage_->syntax());
    return *scopeRules_;
}
