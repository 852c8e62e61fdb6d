#include "zuradev/ui/text/snippet/snippet_expansion.h"

#include "base/log.h"

#include <climits>

namespace
{

constexpr int finalField = INT_MAX;

int fieldNumber(const std::wstring& digits)
{
    int64_t number = 0;
    for (const wchar_t digit : digits)
        number = std::min<int64_t>(number * 10 + (digit - '0'), finalField - 1);
    return number == 0 ? finalField : int(number);
}

// Throws when the pattern does not compile.
const RegexData& transformOf(const SnippetNode& node)
{
    if (!node.transform)
        node.transform = std::make_shared<const RegexData>(RegexData{
            buildRegex(node.regex, node.options), rewriteFormatString(node.format), matchFlags(node.options) });
    return *node.transform;
}

void buildReplacedRegion(std::vector<ReplacedRegion>& out, const SnippetNode& node, int number, OffsetPair target)
{
    try
    {
        out.push_back({ { number, number }, target, transformOf(node) });
    }
    catch (const std::runtime_error& failure)
    {
        log_helper() << "regex error: " << failure.what();
    }
}

// The text so far, with the fields in it.
struct Expansion
{
    void expandNodes(const SnippetNode::Chain& chain)
    {
        for (const SnippetNode& node : chain)
        {
            if (node.type == SnippetNodeType::Text)
                text += node.text;
            else if (const auto variable = variables.find(node.text); variable != variables.end())
                text += formatValue(node, variable->second);
            else if (node.isField())
                expandField(node);
            else if (node.child)
                expandNodes(*node.child);
            else
                text += formatValue(node, L"");
        }
    }

    void expandField(const SnippetNode& node)
    {
        const uint32_t start = markOffset();
        if (node.child && node.regex.empty())
            expandNodes(*node.child);
        else if (node.child)
            text += formatValue(node, plainText(*node.child));
        const OffsetPair region(start, markOffset());

        const int number = fieldNumber(node.text);
        if (node.regex.empty())
            fields[number].regions.push_back(region);
        else
            buildReplacedRegion(fields[number].transformed, node, number, region);
    }

    std::wstring plainText(const SnippetNode::Chain& chain) const
    {
        Expansion apart{ variables };
        apart.expandNodes(chain);
        return std::move(apart.text);
    }

    uint32_t markOffset()
    {
        offsets.push_back(int64_t(text.size()));
        return uint32_t(offsets.size() - 1);
    }

    const SnippetVariables& variables;
    std::wstring text = {};
    std::vector<int64_t> offsets = {};
    std::map<int, SnippetField> fields = {};
};

} // namespace

ExpandedSnippet expandSnippet(const SnippetNode& root, const SnippetVariables& variables)
{
    Expansion expansion{ variables };
    expansion.expandNodes(*root.child);

    if (auto& final = expansion.fields[finalField].regions; final.empty())
    {
        const uint32_t start = expansion.markOffset();
        final.emplace_back(start, expansion.markOffset());
        expansion.fields[finalField].transformed.clear();
    }

    ExpandedSnippet snippet{ std::move(expansion.text), std::move(expansion.offsets), {} };
    for (auto& [number, field] : expansion.fields)
    {
        // With nothing to type into, stepping to this field would leave the view without a caret.
        if (field.regions.empty())
            continue;
        for (ReplacedRegion& occurrence : field.transformed)
            occurrence.source = field.regions.front();
        snippet.fields.push_back(std::move(field));
    }
    return snippet;
}

bool expandSnippet(zevur::usubstring body, const SnippetVariables& variables, ExpandedSnippet& out)
{
    SnippetNode root;
    if (parseContents(body, root) != SnippetParsed)
        return false;
    out = expandSnippet(root, variables);
    return true;
}

bool expandSnippet(zevur::usubstring body, const SnippetVariables& variables, std::wstring& text,
                   std::vector<int64_t>& offsets, std::vector<SnippetField>& fields)
{
    ExpandedSnippet snippet;
    if (!expandSnippet(body, variables, snippet))
        return false;
    text = std::move(snippet.text);
    offsets = std::move(snippet.offsets);
    fields = std::move(snippet.fields);
    return true;
}

SnippetParseResult simpleParseContents(zevur::usubstring body, std::wstring& text, std::vector<int64_t>& offsets,
                                       std::map<int, SnippetField>& fields)
{
    SnippetNode root;
    if (const auto failure = parseContents(body, root))
        return failure;

    const SnippetVariables none;
    Expansion expansion{ none };
    expansion.expandNodes(*root.child);
    text = std::move(expansion.text);
    offsets = std::move(expansion.offsets);
    fields = std::move(expansion.fields);
    return SnippetParsed;
}

std::wstring formatValue(const SnippetNode& placeholder, const std::wstring& value)
{
    if (placeholder.regex.empty())
        return value;
    try
    {
        const RegexData& transform = transformOf(placeholder);
        return boost::regex_replace(value, transform.regex, transform.format, transform.flags);
    }
    catch (const std::runtime_error& failure)
    {
        log_helper() << "regex error: " << failure.what();
        return value;
    }
}
