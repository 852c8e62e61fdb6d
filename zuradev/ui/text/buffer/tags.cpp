#include "zuradev/ui/text/buffer/tags.h"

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

// The names of the elements that a scan has entered and not left yet.
class NestedElements
{
public:
    void enter(std::wstring name) { names.push_back(std::move(name)); }

    // False when no such element was entered. Those entered after it lack a tag, and are forgotten.
    bool leave(const std::wstring& name)
    {
        while (!names.empty())
        {
            const bool found = names.back() == name;
            names.pop_back();
            if (found)
                return true;
        }
        return false;
    }

private:
    std::vector<std::wstring> names;
};

bool findOpeningTag(TokenStorage& text, int64_t position, int64_t limit, const std::optional<std::wstring>& wanted,
                    tag_data* open)
{
    NestedElements elements;
    tag_data tag;
    for (int64_t lowest = std::max<int64_t>(position - limit, 0);
         position >= lowest && scanTag(text, position, false, limit, &tag); position = tag.region.a - 1)
    {
        if (tag.selfClosing)
            continue;
        std::wstring name = text.substr(tag.name);
        if (tag.closing)
        {
            elements.enter(std::move(name));
        }
        else if (!elements.leave(name) && (!wanted || name == *wanted))
        {
            *open = tag;
            return true;
        }
    }
    return false;
}

bool findClosingTag(TokenStorage& text, int64_t position, int64_t limit, const std::wstring& wanted, tag_data* close)
{
    NestedElements elements;
    tag_data tag;
    for (int64_t highest = std::min(position + limit, text.size());
         position + 1 < highest && scanTag(text, position + 1, true, limit, &tag); position = tag.region.b)
    {
        if (tag.selfClosing)
            continue;
        std::wstring name = text.substr(tag.name);
        if (!tag.closing)
        {
            elements.enter(std::move(name));
        }
        else if (!elements.leave(name))
        {
            if (name == wanted)
                *close = tag;
            return name == wanted;
        }
    }
    return false;
}

} // namespace

bool scanTag(TokenStorage& text, int64_t position, bool forward, int64_t limit, tag_data* tag)
{
    static const auto tagBegin = parse_selector("punctuation.definition.tag.begin");
    static const auto tagEnd = parse_selector("punctuation.definition.tag.end");

    int64_t begin = text.findBySelector(position - 1, tagBegin.get(), forward, limit);
    if (begin < 0)
        begin = text.findBySelector(position, tagBegin.get(), forward, limit);
    const int64_t end = begin < 0 ? -1 : text.findBySelector(begin + 1, tagEnd.get(), true, limit);
    if (end < 0)
        return false;
    *tag = parseTag(text, { begin, end + 1 });
    return true;
}

bool extractTag(TokenStorage& text, int64_t position, int64_t limit, tag_data* open, tag_data* close,
                bool ignoreTagAtPosition)
{
    position = text.clamped(position);
    if (limit == 0)
        limit = text.size();

    std::optional<std::wstring> wanted;
    if (tag_data here; !ignoreTagAtPosition && scanTag(text, position, false, limit, &here) && here.closing &&
                       here.region.contains(position))
    {
        wanted = text.substr(here.name);
        position = here.region.a;
    }

    // An opening tag at the very start is found from before it, and must not be met again on the way forward.
    return findOpeningTag(text, position, limit, wanted, open) &&
           (!close ||
            findClosingTag(text, std::max(position, open->region.a + 1), limit, text.substr(open->name), close));
}
