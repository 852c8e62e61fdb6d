#include "zuradev/ui/text/token/token.h"

#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/spelling/spell_checker.h"
#include "zuradev/ui/text/token/name_filter.h"

Token::Token(zevur::usubstring text, const TokenKind* kind)
    : allBlank(std::ranges::all_of(text, [](wchar_t c) { return c == ' ' || c == '\t'; })),
      length_(uint32_t(text.size())), kind(kind)
{
    std::ranges::copy(text, reinterpret_cast<wchar_t*>(this + 1));
}

bool Token::isSourceCode() const
{
    static const selector_node* const sourceCode = parse_selector("source - comment").release();

    if (!kind->sourceCodeCache)
        kind->sourceCodeCache = sourceCode->match(scope_segments(scopeText(scope()))) != 0;
    return *kind->sourceCodeCache;
}

void Token::checkSpelling(SpellChecker* checker, NameFilter& filter)
{
    spellingOk = !checker || !filter.match(scope()) || checker->isCorrect(text());
}

void Token::calculateWidth(const UnicodeFont* font) const
{
    width = text().front() == '\t' ? 0 : font->stringWidth(text());
}
