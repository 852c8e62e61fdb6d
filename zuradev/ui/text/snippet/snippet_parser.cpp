#include "zuradev/ui/text/snippet/snippet_parser.h"

#include "base/ascii.h"

#include <map>

namespace
{

using Chain = SnippetNode::Chain;

// Everything that walks the tree recurses, and a default that holds two other fields doubles with every copy.
constexpr int maxDepth = 256;
constexpr size_t maxCopiedSize = 1'000'000; // nodes and characters

bool isNameCharacter(wchar_t c)
{
    return is_ascii_digit(c) || c == '_' || (ascii_lower(c) >= 'a' && ascii_lower(c) <= 'z');
}

class Parser
{
public:
    explicit Parser(zevur::usubstring body) : rest(body.view()) {}

    // The whole body at depth 0, else a default with its closing brace.
    SnippetParseResult parseChain(Chain& chain, int depth)
    {
        if (depth > maxDepth)
            return SnippetTooComplex;
        while (!rest.empty())
        {
            if (depth > 0 && skip('}'))
                return SnippetParsed;
            if (!skip('$'))
                appendText(chain, takeCharacter());
            else if (const auto failure = parsePlaceholder(chain.emplace_back(), depth))
                return failure;
        }
        return depth > 0 ? SnippetMissingBrace : SnippetParsed;
    }

private:
    static void appendText(Chain& chain, wchar_t c)
    {
        if (chain.empty() || chain.back().type != SnippetNodeType::Text)
            chain.emplace_back();
        chain.back().text += c;
    }

    SnippetParseResult parsePlaceholder(SnippetNode& node, int depth)
    {
        node.type = SnippetNodeType::Placeholder;
        if (!skip('{'))
        {
            node.text = takeWhile(is_ascii_digit);
            if (node.text.empty())
                node.text = takeWhile(isNameCharacter);
            return node.text.empty() ? SnippetEmptyKey : SnippetParsed;
        }

        node.text = takeWhile([](wchar_t c) { return c != '}' && c != ':' && c != '/'; });
        if (rest.empty())
            return SnippetParsed; // the end of the body will do for this brace
        if (node.text.empty())
            return SnippetEmptyKey;
        if (skip('/') && !parseTransformation(node))
            return SnippetMalformedRegex;
        if (take(1) == L"}")
            return SnippetParsed;
        node.child = std::make_shared<Chain>();
        return parseChain(*node.child, depth + 1);
    }

    bool parseTransformation(SnippetNode& node)
    {
        node.regex = takeThroughSlash();
        node.format = takeThroughSlash();
        node.options = takeWhile([](wchar_t c) { return c != '}' && c != ':'; });
        return !rest.empty();
    }

    std::wstring takeThroughSlash()
    {
        std::wstring text;
        while (!rest.empty() && !skip('/'))
            text += take(rest[0] == '\\' ? 2 : 1);
        return text;
    }

    wchar_t takeCharacter()
    {
        const bool isEscape =
            rest.size() > 1 && rest[0] == '\\' && std::wstring_view(L"${}\\").find(rest[1]) != rest.npos;
        return take(isEscape ? 2 : 1).back();
    }

    template <class Predicate>
    std::wstring_view takeWhile(Predicate holds)
    {
        return take(size_t(std::ranges::find_if_not(rest, holds) - rest.begin()));
    }

    std::wstring_view take(size_t count)
    {
        const std::wstring_view taken = rest.substr(0, count);
        rest.remove_prefix(taken.size());
        return taken;
    }

    bool skip(wchar_t c) { return rest.starts_with(c) && !take(1).empty(); }

    std::wstring_view rest;
};

// Gives every occurrence of a field the default of the first. Inner placeholders come before the one around them.
class FieldDefaults
{
public:
    void collectFieldDefaults(const Chain& chain)
    {
        for (const SnippetNode& node : chain)
        {
            if (!node.child)
                continue;
            collectFieldDefaults(*node.child);
            if (node.isField() && node.regex.empty())
                defaults.try_emplace(node.text, node.child);
        }
    }

    void copyFieldDefaults(Chain& chain, int depth)
    {
        for (SnippetNode& node : chain)
        {
            if (node.child)
                copyFieldDefaults(*node.child, depth + 1);
            const auto first = node.isField() ? defaults.find(node.text) : defaults.end();
            if (first != defaults.end() && first->second != node.child)
                node.child = cloneChain(*first->second, depth + 1);
        }
    }

    bool tooComplex = false;

private:
    std::shared_ptr<Chain> cloneChain(const Chain& chain, int depth)
    {
        tooComplex |= depth > maxDepth || copiedSize > maxCopiedSize;
        if (tooComplex)
            return nullptr;
        auto copy = std::make_shared<Chain>();
        for (const SnippetNode& node : chain)
            copy->push_back(cloneSnippetNode(node, depth));
        return copy;
    }

    SnippetNode cloneSnippetNode(SnippetNode node, int depth)
    {
        copiedSize += 1 + node.text.size() + node.regex.size() + node.format.size() + node.options.size();
        if (node.child)
            node.child = cloneChain(*node.child, depth + 1);
        return node;
    }

    // Shared, since a default may lie inside one that is replaced.
    std::map<std::wstring, std::shared_ptr<Chain>> defaults;
    size_t copiedSize = 0;
};

} // namespace

bool SnippetNode::isField() const
{
    return type == SnippetNodeType::Placeholder && !text.empty() && std::ranges::all_of(text, is_ascii_digit);
}

SnippetParseResult parseContents(zevur::usubstring body, SnippetNode& root)
{
    root.child = std::make_shared<Chain>();
    if (const auto failure = Parser(body).parseChain(*root.child, 0))
        return failure;

    FieldDefaults defaults;
    defaults.collectFieldDefaults(*root.child);
    defaults.copyFieldDefaults(*root.child, 0);
    return defaults.tooComplex ? SnippetTooComplex : SnippetParsed;
}
