#include "zuradev/ui/text/buffer/tag_reader.h"

#include "zuradev/ui/text/scope/cached_by_scope.h"
#include "zuradev/ui/text/token/token_storage.h"

namespace
{

constexpr wchar_t whiteSpace[] = L"\t\n ";
constexpr wchar_t nameEnds[] = L"\t\n /";

bool isVoidElement(TokenStorage& text, const tag_data& tag)
{
    constexpr std::wstring_view voidElements[] = { L"area",  L"base",   L"br",    L"col",    L"command", L"embed",
                                                   L"hr",    L"img",    L"input", L"keygen", L"link",    L"meta",
                                                   L"param", L"source", L"track", L"wbr" };
    return std::ranges::find(voidElements, text.substr(tag.name)) != std::end(voidElements) &&
           text.scoreSelector(tag.region.a, "text.html") != 0;
}

// From so many characters on, it is quicker to ask first whether any token in use begins a tag.
constexpr int64_t longStretch = 1'000'000;

bool isAnyTokenIn(const TokenStorage& text, const std::function<bool(NameStack)>& isWanted)
{
    const TokenTable& table = text.tokenTable();
    bool found = false;
    table.forEachId([&](TokenId id) { found = found || isWanted(table[id].scope()); });
    return found;
}

auto byScope(const selector_node* selector)
{
    return cachedByScope([selector](const_substring scope) { return selector->match(scope_segments(scope)) != 0; });
}

} // namespace

const selector_node* tagBegin()
{
    static const auto selector = parse_selector("punctuation.definition.tag.begin");
    return selector.get();
}

const selector_node* tagEnd()
{
    static const auto selector = parse_selector("punctuation.definition.tag.end");
    return selector.get();
}

tag_data parseTag(TokenStorage& text, SelectionRegion region)
{
    const SelectionRegion inside(region.a + 1, region.b - 1);
    const std::wstring contents = text.substr(inside);
    const size_t nameBegin = contents.find_first_not_of(nameEnds);
    const size_t nameEnd = std::min(contents.find_first_of(nameEnds, nameBegin), contents.size());

    tag_data tag{ region, inside, contents.find('/') < nameBegin };
    if (nameBegin == contents.npos)
        return tag;
    tag.name = { inside.a + int64_t(nameBegin), inside.a + int64_t(nameEnd) };
    tag.selfClosing =
        contents[contents.find_last_not_of(whiteSpace)] == '/' || (!tag.closing && isVoidElement(text, tag));
    return tag;
}

std::vector<tag_data> readTags(TokenStorage& text, SelectionRegion region)
{
    text.updateLexerState(region.b);
    std::vector<tag_data> tags;
    std::vector<int64_t> begun;
    const auto endAt = [&](int64_t end) {
        for (const int64_t begin : std::exchange(begun, {}))
            tags.push_back(parseTag(text, { begin, end + 1 }));
    };
    auto begins = byScope(tagBegin()), ends = byScope(tagEnd());
    if (region.size() >= longStretch && !isAnyTokenIn(text, std::ref(begins)))
        return tags;

    const auto isLone = [](const Token& token) { return token.text() == L"/" || token.text() == L" "; };
    const TokenSequence::Location first = text.find(region.a);
    int64_t position = region.a - first.offset;
    for (auto token = first.token(); !token.atEnd() && position < region.b; position += token->length(), ++token)
    {
        if (!begun.empty() && ends(token->scope()) && !isLone(*token))
            endAt(position);
        else if (begins(token->scope()) && !isLone(*token))
            begun.push_back(position);
    }
    if (!begun.empty())
        if (const int64_t end = text.findBySelector(region.b, tagEnd(), true, text.size()); end >= 0)
            endAt(end);
    return tags;
}
