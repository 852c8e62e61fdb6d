#include "zuradev/ui/text/token/detached_lines.h"

#include <numeric>

DetachedLines::DetachedLines(std::shared_ptr<TokenTable> table, std::vector<std::unique_ptr<TokenBuffer>> nodes)
    : table(std::move(table)), nodes(std::move(nodes))
{}

DetachedLines::~DetachedLines()
{
    // Nobody needs the counts of a table that goes too.
    if (table.use_count() < 2)
        return;
    for (const auto& node : nodes)
        for (TokenId id : node->items())
            table->release(id);
}

int64_t DetachedLines::size() const
{
    return std::accumulate(nodes.begin(), nodes.end(), int64_t(0),
                           [](int64_t sum, const auto& node) { return sum + node->characters; });
}

std::wstring DetachedLines::str() const
{
    std::wstring text;
    text.reserve(size_t(size()));
    for (const auto& node : nodes)
        for (TokenId id : node->items())
            text += (*table)[id].text().view();
    return text;
}
