#pragma once

#include "zuradev/ui/text/lexer/direct/outlook.h"
#include "zuradev/ui/text/lexer/wregex.h"

// The characters that one item of a pattern matches, such as "\w", "." or "[^a-z]". The library is asked which they
// are, so its rules for classes are not repeated here.
class CharacterSet
{
public:
    enum class Case
    {
        exact,
        ignored,
    };

    // There is one for each item, for all threads and for ever. Throws oniguruma::regex_error.
    static const CharacterSet& of(const std::wstring& item, Case letterCase = Case::exact);
    static const CharacterSet& word(); // "\w"

    // False for every symbol that is not ASCII.
    bool containsAscii(unsigned symbol) const { return ascii[symbol]; }
    bool contains(wchar_t c) const { return symbolOf(c) < beyondAscii ? ascii[c] : containsBeyondAscii(c); }

    // The members as symbols. beyondAscii is among them when any such character may be a member.
    const Symbols& symbols() const { return symbols_; }
    // If so, one character beyond ASCII can stand for several of the pattern, as "ß" does for "ss".
    bool ignoresCase() const { return letterCase == Case::ignored; }

private:
    CharacterSet(const std::wstring& item, Case letterCase);

    bool containsBeyondAscii(wchar_t c) const;
    bool ask(wchar_t c) const;

    std::array<bool, symbolCount> ascii = {};
    Symbols symbols_;
    Case letterCase;
    bool uniformBeyondAscii;
    oniguruma::wregex run; // matches members, as many as follow each other
};
