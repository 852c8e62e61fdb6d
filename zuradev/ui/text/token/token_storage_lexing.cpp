// Lexing after edits: only what they touch, and only once, or not before somebody reads it.
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/token_storage.h"
#include "zuradev/ui/text/token/tokeniser.h"

namespace
{

using TokenIterator = TokenStorage::TokenIterator;

// An edit frees so many tokens more than it can have made. What a long lexing leaves behind is spread over many keys.
constexpr size_t garbagePerEdit = 1024;

// An action that edits more lines leaves the others to those who read them. So many are lexed within a frame.
constexpr int linesLexedAtOnce = 1000;

// Lexing can be taken up at the start of a line, and at every token of a very long line's tail: the token there
// carries the state. These two walk to such a place, and move the position along.

// In a tail it takes in one token more, with which an edited one may have to join.
TokenIterator beginningOfLine(TokenIterator token, int64_t& position)
{
    bool inTail = token->inTail();
    while (!token.atBegin())
    {
        TokenIterator before = std::prev(token);
        if (before->isNewline() || before->inTail() != inTail)
            break;
        token = before;
        position -= token->length();
        if (inTail)
            break;
    }
    return token;
}

// It takes in the first token of a tail, which may be the rest of a word that was cut where the tail begins.
TokenIterator endOfLine(TokenIterator token, int64_t& position)
{
    while (!token.atEnd())
    {
        const Token& passed = *token;
        position += passed.length();
        ++token;
        if (passed.isNewline() || passed.inTail())
            break;
    }
    return token;
}

} // namespace

// A stretch of old tokens, and those that are being made to replace them. The text stays as it is until they are done.
struct TokenStorage::Relexing
{
    Relexing(TokenStorage& storage, TokenIterator first, int64_t begin, const TokenKind& start)
        : made(*storage.tokenTable_), tokeniser(made, storage.syntax_, start), first(first), begin(begin)
    {}

    bool reachedEnd() const { return last.atEnd(); }
    // Whether the tokens that follow were lexed from the state that has been reached.
    bool converged() const { return reachedEnd() || tokeniser.leadsTo(*last); }

    TokenCollector made;
    Tokeniser tokeniser;
    TokenIterator first;
    int64_t begin;
    TokenIterator last = first;
    int64_t end = begin;
    int64_t consumed = begin; // the old text before this offset has gone to the tokeniser, or is to be erased
};

void TokenStorage::endEdits()
{
    assert(editDepth > 0);
    if (--editDepth > 0)
        return;
    lexUnlexed();
    linesLeft = 0;
}

void TokenStorage::updateLexerState(int64_t upTo)
{
    lexUnlexed();
    while (!discontinuities.empty() && isDue(discontinuities.first(), upTo))
        resolveLexerDiscontinuity(discontinuities.first(), upTo);
}

void TokenStorage::replaceCharacters(SelectionRegion old, zevur::usubstring text)
{
    if (editDepth > 0 && size() > 0 && text.size() < maxLexedLineLength)
        return replaceWithoutLexing(old, text, unlexedAround(old));
    lexUnlexed();

    // An empty last line has no token to carry its state, so the line before it is lexed too.
    Relexing relexing = beginRelexing(std::min(old.a, size() - 1));
    relexing.tokeniser.tokenise(substr({ relexing.begin, old.a }));
    relexing.tokeniser.tokenise(text);

    Location rest = find(old.b);
    relexing.last = rest.token();
    relexing.end = old.b - rest.offset;
    relexing.consumed = old.b;
    continueRelexing(relexing);

    finishRelexing(relexing);
    collectGarbage(relexing.made.ids.size());
}

// What is left to lex when the region is replaced without lexing.
TokenStorage::Unlexed TokenStorage::unlexedAround(SelectionRegion old)
{
    int64_t first = std::min(old.a, size() - 1);
    if (unlexed && (first >= unlexed->region.b || old.b < unlexed->region.a))
        leaveUnlexed();

    Unlexed around = unlexed.value_or(Unlexed{});
    // In a tail, an edit of the first token may have it join the one before.
    const Location edited = find(first);
    if (int64_t begin = first - edited.offset; !unlexed || begin <= around.region.a)
    {
        const TokenIterator start = beginningOfLine(edited.token(), begin);
        if (!unlexed || begin < around.region.a)
        {
            around.region.a = begin;
            around.start = start->lexedAs();
        }
    }
    if (!unlexed || old.b >= around.region.b)
    {
        Location location = find(old.b);
        around.region.b = old.b - location.offset;
        endOfLine(location.token(), around.region.b);
    }
    return around;
}

void TokenStorage::replaceWithoutLexing(SelectionRegion old, zevur::usubstring text, Unlexed around)
{
    Location from = find(old.a), to = find(old.b);
    // With what stays of the tokens at both ends.
    std::wstring words;
    words.reserve(from.offset + text.size() + (to.offset > 0 ? to.token()->length() : 0));
    if (from.offset > 0)
        words += from.token()->text().substr(0, from.offset).view();
    words += text.view();
    if (to.offset > 0)
        words += to.token()->text().substr(to.offset).view();
    TokenCollector made(*tokenTable_);
    made.addWords(words, (from.atEnd() ? std::prev(from.token()) : from.token())->lexedAs());
    replaceTokens(old.a - from.offset, from.token(), std::next(to.token(), to.offset > 0), made.ids);

    discontinuities.updateForTextErased(around.region.a, around.region.b);
    around.region.b += std::ssize(text) - old.size();
    discontinuities.updateForTextInserted(around.region.a, around.region.size());
    unlexed = around;
    collectGarbage(made.ids.size());
}

void TokenStorage::lexUnlexed()
{
    if (!unlexed)
        return;
    auto [region, start] = *std::exchange(unlexed, std::nullopt);
    Relexing relexing(*this, find(region.a).token(), region.a, start);
    relexing.tokeniser.tokenise(substr(region));
    relexing.last = find(region.b).token();
    relexing.end = relexing.consumed = region.b;
    if (!relexing.tokeniser.canStop())
        continueRelexing(relexing);
    finishRelexing(relexing);
}

// For another line. A discontinuity behind the first character of a line has the whole line lexed again.
void TokenStorage::leaveUnlexed()
{
    if (++linesLeft <= linesLexedAtOnce || !canPostpone(*unlexed))
        return lexUnlexed();
    const SelectionRegion region = std::exchange(unlexed, std::nullopt)->region;
    int64_t position = region.a;
    for (TokenIterator token = find(position).token(); position < region.b; ++token)
    {
        if (position == region.a || std::prev(token)->isNewline())
            addLexerDiscontinuity(position + 1);
        position += token->length();
    }
}

// Only if its first token still tells how to begin, if it has no tail, and if the place for the mark of each line does
// not belong to the next one.
bool TokenStorage::canPostpone(const Unlexed& edited) const
{
    const auto [region, start] = edited;
    const TokenIterator first = find(region.a).token(), last = find(region.b).token();
    if (region.empty() || region.size() >= int64_t(maxLexedLineLength) || first->state() != start.state ||
        start.inTail || std::prev(last)->inTail() || (!last.atEnd() && last->inTail()))
        return false;
    bool beginsLine = true;
    for (TokenIterator token = first; token != last; ++token)
        if (std::exchange(beginsLine, token->isNewline()) && token->isNewline())
            return false;
    return true;
}

// Whether a discontinuity concerns the token at that position. That of an edited line does so from its first character.
bool TokenStorage::isDue(int64_t discontinuity, int64_t upTo) const
{
    return discontinuity <= upTo ||
           (discontinuity == upTo + 1 && character(upTo) != '\n' && (upTo == 0 || character(upTo - 1) == '\n'));
}

// Only edits do this: readers hold on to tokens while they have more of the text lexed.
void TokenStorage::collectGarbage(size_t tokensMade)
{
    if (!spellingPass)
        tokenTable_->collectGarbage(tokensMade + garbagePerEdit);
}

// Lexes on until the state converges or the limit is passed.
void TokenStorage::resolveLexerDiscontinuity(int64_t position, int64_t limit)
{
    // The state that is stored at the position is the stale one. The right one comes from the line before.
    assert(position > 0);
    Relexing relexing = beginRelexing(position - 1);
    do
        continueRelexing(relexing);
    while (relexing.end < position || (!relexing.converged() && relexing.end <= limit));
    finishRelexing(relexing);
}

// Begins as near before the character as is possible.
TokenStorage::Relexing TokenStorage::beginRelexing(int64_t position)
{
    if (size() == 0)
        return { *this, buffers.end(), 0, { nullptr, realisedLexer(syntax_).initialState() } };

    Location location = find(position);
    position -= location.offset;
    TokenIterator first = beginningOfLine(location.token(), position);
    return { *this, first, position, first->lexedAs() };
}

// Takes in old text up to the next place where both the old lexing and the new can be taken up.
void TokenStorage::continueRelexing(Relexing& relexing)
{
    do
    {
        relexing.last = endOfLine(relexing.last, relexing.end);
        relexing.tokeniser.tokenise(substr({ std::exchange(relexing.consumed, relexing.end), relexing.end }));
    } while (!relexing.reachedEnd() && !relexing.tokeniser.canStop());
}

void TokenStorage::finishRelexing(Relexing& relexing)
{
    bool converged = relexing.converged();
    int64_t charactersAfter = size() - relexing.end;
    relexing.tokeniser.finish();
    replaceTokens(relexing.begin, relexing.first, relexing.last, relexing.made.ids);

    int64_t newEnd = size() - charactersAfter;
    discontinuities.updateForTextErased(relexing.begin, relexing.end);
    discontinuities.updateForTextInserted(relexing.begin, newEnd - relexing.begin);
    if (!converged)
        addLexerDiscontinuity(newEnd);
}
