#pragma once

#include <string>
#include <vector>

// What the registry needs to know of a grammar file.
struct SyntaxSummary
{
    std::wstring path; // empty when the file could not be read
    std::wstring name;
    std::wstring scopeName;
    std::wstring firstLineMatch;
    std::vector<std::wstring> fileTypes;
};

// One summary for each path, in their order. No grammar is opened while the files are those that the cache was made of.
std::vector<SyntaxSummary> loadSummaries(const std::vector<std::wstring>& paths);

// False unless the cache is whole, and was made of these files with these modification times.
[[nodiscard]] bool loadSummariesFromCache(const std::vector<std::wstring>& paths, const std::vector<long long>& times,
                                          std::vector<SyntaxSummary>& out);
