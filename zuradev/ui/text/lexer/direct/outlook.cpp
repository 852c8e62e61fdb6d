#include "zuradev/ui/text/lexer/direct/outlook.h"

Outlook Outlook::anything()
{
    Symbols all = ~Symbols();
    return { { all, all, all, all }, all, all };
}

Outlook Outlook::of(const Symbols& some, const Outlook& then)
{
    bool blank = some[' '] || some['\t'];
    return { { some, some, some, some }, then.anyFirst(), blank ? some | then.afterBlanks : some };
}

Outlook& Outlook::operator|=(const Outlook& other)
{
    for (size_t before = 0; before < first.size(); ++before)
        first[before] |= other.first[before];
    second |= other.second;
    afterBlanks |= other.afterBlanks;
    return *this;
}

Outlook& Outlook::operator&=(const Outlook& other)
{
    for (size_t before = 0; before < first.size(); ++before)
        first[before] &= other.first[before];
    second &= other.second;
    afterBlanks &= other.afterBlanks;
    return *this;
}

void CandidateTable::add(const Outlook& outlook)
{
    size_t bit = count++ % blockSize;
    Block& block = bit == 0 ? blocks.emplace_back() : blocks.back();
    for (size_t before = 0; before < outlook.first.size(); ++before)
        for (unsigned symbol = 0; symbol < symbolCount; ++symbol)
            block.first[before][symbol] |= uint64_t(outlook.first[before][symbol]) << bit;
    for (unsigned code = 0; code < std::size(block.second); ++code)
        block.second[code] |= uint64_t(outlook.allowsSecond(code)) << bit;
}
