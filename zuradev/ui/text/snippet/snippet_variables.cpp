#include "zuradev/ui/text/snippet/snippet_variables.h"

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/snippet/snippet_expansion.h"

#include <optional>

namespace
{

std::optional<std::string> expandUtf8(const_substring body, const std::map<std::string, std::string>& variables)
{
    SnippetVariables wide;
    for (const auto& [name, value] : variables)
        wide[fromUtf8(name)] = fromUtf8(value);

    ExpandedSnippet snippet;
    if (!expandSnippet(fromUtf8(body), wide, snippet))
        return std::nullopt;
    return toUtf8(snippet.text);
}

} // namespace

std::wstring simpleExpandSnippet(zevur::usubstring body, const SnippetVariables& variables)
{
    ExpandedSnippet snippet;
    return expandSnippet(body, variables, snippet) ? snippet.text : L"";
}

std::string simpleExpandSnippet(const_substring body, const std::map<std::string, std::string>& variables)
{
    return expandUtf8(body, variables).value_or("");
}

std::string expandVariablesOrKeep(const_substring text, const std::map<std::string, std::string>& variables)
{
    return expandUtf8(text, variables).value_or(text.str());
}
