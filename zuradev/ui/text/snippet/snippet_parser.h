// The syntax of a snippet's body.
//
//   $1  ${1}  ${1:default}       a field; all with the same number are typed together, and $0 comes last
//   $NAME  ${NAME:default}       a variable
//   ${1/pattern/format/options}  either, transformed; a default may follow
//   \$  \{  \}  \\               the character itself
#pragma once

#include "zuradev/core/usubstring.h"

#include <array>
#include <memory>
#include <vector>

struct RegexData;

enum class SnippetNodeType
{
    Text,
    Placeholder,
};

struct SnippetNode
{
    using Chain = std::vector<SnippetNode>;

    // A placeholder whose name is all digits. Any other is a variable.
    bool isField() const;

    SnippetNodeType type = SnippetNodeType::Text;
    std::wstring text = {}; // of a placeholder, its name
    // The parts of a transformation, with their escapes as they are written.
    std::wstring regex = {};
    std::wstring format = {};
    std::wstring options = {};
    std::shared_ptr<Chain> child = {}; // a placeholder's default, or null; of the root, the whole body
    // The transformation, compiled by the first expansion.
    mutable std::shared_ptr<const RegexData> transform = {};
};

enum SnippetParseResult
{
    SnippetParsed,
    SnippetEmptyKey,
    SnippetMissingBrace,
    SnippetBadEscape,
    SnippetMalformedRegex,
    SnippetTooComplex, // its defaults nest or multiply beyond all reason
};
inline constexpr std::array parseErrorMessages = { "",           "Empty key",       "Missing brace",
                                                   "Bad escape", "Malformed regex", "Too complex" };

// Afterwards every occurrence of a field has the default of the first that gave one.
[[nodiscard]] SnippetParseResult parseContents(zevur::usubstring body, SnippetNode& root);
