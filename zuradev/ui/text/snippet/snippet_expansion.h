// Makes plain text of a snippet's body and the values of variables, and tells the places of the fields in it.
#pragma once

#include "base/substring.h"
#include "zuradev/ui/text/snippet/snippet_parser.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"
#include "zuradev/ui/text/util/regex_util.h"

// A stretch of the text, as two indices into its offsets. An empty one has two as well.
using OffsetPair = std::pair<uint32_t, uint32_t>;

// An occurrence of a field whose text is made from another by a transformation.
struct ReplacedRegion
{
    OffsetPair source;
    OffsetPair target;
    RegexData transform;
};

struct SnippetField
{
    std::vector<OffsetPair> regions;
    std::vector<ReplacedRegion> transformed;
};

struct ExpandedSnippet
{
    std::wstring text;
    std::vector<int64_t> offsets;     // in ascending order
    std::vector<SnippetField> fields; // by their numbers; the last is the final place of the caret
};

ExpandedSnippet expandSnippet(const SnippetNode& root, const SnippetVariables& variables);
// False, and no change, when the body does not parse.
[[nodiscard]] bool expandSnippet(zevur::usubstring body, const SnippetVariables& variables, ExpandedSnippet& out);
[[nodiscard]] bool expandSnippet(zevur::usubstring body, const SnippetVariables& variables, std::wstring& text,
                                 std::vector<int64_t>& offsets, std::vector<SnippetField>& fields);

// Expands a body without variables, and with the fields as they are written: by number, which is also every source.
[[nodiscard]] SnippetParseResult simpleParseContents(zevur::usubstring body, std::wstring& text,
                                                     std::vector<int64_t>& offsets,
                                                     std::map<int, SnippetField>& fields);

// The value after the placeholder's transformation. A faulty pattern is logged, and changes nothing.
std::wstring formatValue(const SnippetNode& placeholder, const std::wstring& value);
