#include "zuradev/ui/text/syntax/syntax_summary.h"

#include "base/log.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/cache_file.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/lexer/grammar.h"

namespace
{

// The cache holds the modification times of all grammar files, then a count and their summaries.
constexpr wchar_t cachePath[] = L"Packages/Default/Syntax Summary.cache";
constexpr uint32_t cacheVersion = 0x38ED4333;

void writeSummary(BinaryOutputStream& out, const SyntaxSummary& summary)
{
    out << summary.path << summary.name << summary.scopeName << summary.firstLineMatch;
    out << int32_t(summary.fileTypes.size());
    for (const std::wstring& fileType : summary.fileTypes)
        out << fileType;
}

SyntaxSummary readSummary(BinaryInputStream& in)
{
    SyntaxSummary summary;
    in >> summary.path >> summary.name >> summary.scopeName >> summary.firstLineMatch;
    summary.fileTypes.resize(in.read_count(sizeof(int32_t)));
    for (std::wstring& fileType : summary.fileTypes)
        in >> fileType;
    return summary;
}

SyntaxSummary summarise(const std::wstring& path)
{
    try
    {
        plist_context context;
        boost::any plist;
        parsePropertyList(path, plist, &context, true);
        TextMateGrammar grammar;
        parseTextMateGrammar(plist, grammar, true);
        return { path, grammar.name, grammar.scopeName, grammar.firstLineMatch, grammar.fileTypes };
    }
    catch (const std::exception& error) // a ParseException, or a value of the wrong type
    {
        log_helper() << "Error parsing lexer: " << toUtf8(path) << ": " << error.what();
        return {};
    }
}

} // namespace

std::vector<SyntaxSummary> loadSummaries(const std::vector<std::wstring>& paths)
{
    const std::vector<long long> times = modificationTimes(paths, -1);
    std::vector<SyntaxSummary> summaries;
    if (loadSummariesFromCache(paths, times, summaries))
        return summaries;

    BinaryOutputStream out;
    out << times << int32_t(paths.size());
    for (const std::wstring& path : paths)
        writeSummary(out, summaries.emplace_back(summarise(path)));
    log_helper() << "Generating syntax summary";
    writeToFileCompressed(toNativePath(cachePath), cacheVersion, out, true);
    return summaries;
}

bool loadSummariesFromCache(const std::vector<std::wstring>& paths, const std::vector<long long>& times,
                            std::vector<SyntaxSummary>& out)
{
    BinaryInputStream in;
    if (!readFromFileCompressed(toNativePath(cachePath), cacheVersion, in))
        return false;
    std::vector<long long> storedTimes;
    int32_t count = -1;
    in >> storedTimes >> count;
    if (storedTimes != times || count != std::ssize(paths))
        return false;

    // Installed files often share one time, so the times alone do not tell one set of grammars from another.
    std::vector<SyntaxSummary> summaries;
    for (const std::wstring& path : paths)
    {
        const SyntaxSummary& summary = summaries.emplace_back(readSummary(in));
        if (in.damaged() || (!summary.path.empty() && summary.path != path))
            return false;
    }
    out = std::move(summaries);
    return true;
}
