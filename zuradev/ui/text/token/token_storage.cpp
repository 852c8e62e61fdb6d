#include "zuradev/ui/text/token/token_storage.h"

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/layout/layout_ahead.h"
#include "zuradev/ui/text/spelling/spell_checker.h"
#include "zuradev/ui/text/style/styler.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/spelling_pass.h"
#include "zuradev/ui/text/token/text_loader.h"
#include "zuradev/ui/text/token/tokeniser.h"

namespace
{

constexpr char spellCheckedScopes[] = "markup.raw, source string.quoted - punctuation - meta.preprocessor.c.include, "
                                      "source comment - source comment.block.preprocessor";
constexpr char otherwiseUncheckedScopes[] =
    "source, constant, keyword, storage, support, variable, markup.underline.link, meta.tag";

// Of a long text that is decoded as it is lexed.
constexpr size_t pieceBytes = 16 * 1024;

// Whole characters, as far as so many bytes hold them.
const_substring beginningOfUtf8(const_substring text, size_t bytes)
{
    const auto isInsideCharacter = [](char c) { return (c & 0xC0) == 0x80; };
    while (bytes < text.size() && isInsideCharacter(text[bytes]))
        --bytes;
    return text.substr(0, std::min(bytes, text.size()));
}

// Appends tokens to nodes that are in no tree.
void appendToRun(std::vector<std::unique_ptr<TokenBuffer>>& run, std::span<const TokenId> ids,
                 const LayoutTracker* tracker)
{
    while (!ids.empty())
    {
        if (run.empty() || run.back()->tokenCount() == TokenBuffer::capacity)
        {
            auto fresh = std::make_unique<TokenBuffer>(tracker);
            TokenBuffer::token_list_ops::join(run.empty() ? nullptr : run.back().get(), fresh.get());
            run.push_back(std::move(fresh));
        }
        TokenBuffer& last = *run.back();
        const size_t count = std::min<size_t>(ids.size(), TokenBuffer::capacity - last.tokenCount());
        last.insert(last.tokenCount(), ids.first(count));
        ids = ids.subspan(count);
    }
}

} // namespace

TokenStorage::TokenStorage() : spellingFilter(spellCheckedScopes, otherwiseUncheckedScopes)
{
    tokenTable_ = makeTokenTable();
}

TokenStorage::TokenStorage(zevur::usubstring text) : TokenStorage()
{
    insertCharacters(0, text);
}

TokenStorage::~TokenStorage() = default;

void TokenStorage::insertCharacters(int64_t position, zevur::usubstring text)
{
    if (!text.empty() && position >= 0 && position <= size())
        replaceCharacters({ position, position }, text);
}

void TokenStorage::eraseCharacters(SelectionRegion region)
{
    region = region.intersection({ 0, size() });
    if (region.empty())
        return;
    if (region.size() < size())
        return replaceCharacters(region, {});
    if (tokenTable_.use_count() == 1)
        return clear();
    // Lines that have left can only return to their own table.
    replaceTokens(0, buffers.begin(), buffers.end(), {});
    discontinuities.clear();
    unlexed.reset();
}

void TokenStorage::clear()
{
    replaceAllTokens(makeTokenTable(), {});
}

// The first line of the text stays, since it shows in which state a text begins.
SelectionRegion TokenStorage::linesWithin(SelectionRegion region) const
{
    const bool beginsLine = region.a > 0 && character(region.a - 1) == '\n';
    const int64_t begin = beginsLine ? region.a : extractTextPoint(int(countNewlinesUntil(region.a)) + 1, 0);
    const int64_t end = extractTextPoint(int(countNewlinesUntil(region.b)), 0);
    return begin < end ? SelectionRegion(begin, end) : SelectionRegion();
}

DetachedLines TokenStorage::takeLines(SelectionRegion lines)
{
    lexUnlexed();
    DetachedLines taken(tokenTable_, extractNodes(lines));
    taken.nodeRevision = nodeRevision_;
    for (int64_t offset : discontinuities.all())
        if (lines.a <= offset && offset < lines.b)
            taken.discontinuities.push_back(offset - lines.a);

    discontinuities.updateForTextErased(lines.a, lines.b);
    if (lines.a < size())
        addLexerDiscontinuity(lines.a);
    return taken;
}

void TokenStorage::returnLines(int64_t position, DetachedLines lines)
{
    if (lines.table != tokenTable_)
        return insertCharacters(position, lines.str());

    lexUnlexed();
    const int64_t length = lines.size();
    const bool isFolded = std::ranges::any_of(layouts, [&](const LayoutInfo& info) {
        return info.folds->regions.contains({ position, position });
    });
    for (const std::unique_ptr<TokenBuffer>& node : lines.nodes)
    {
        node->prepareToReturn(!isFolded && lines.nodeRevision == nodeRevision_);
        if (lines.nodeRevision != nodeRevision_)
            node->recalculateMisspellings();
    }
    insertNodes(position, std::move(lines.nodes));

    discontinuities.updateForTextInserted(position, length);
    addLexerDiscontinuity(position);
    for (int64_t offset : lines.discontinuities)
        addLexerDiscontinuity(position + offset);
    if (position + length < size())
        addLexerDiscontinuity(position + length);
}

DetachedLines TokenStorage::makeLines(const_substring text)
{
    DetachedLines made(tokenTable_, {});
    made.nodeRevision = nodeRevision_;
    TextLoader loader(*tokenTable_, syntax_, [&](std::span<const TokenId> ids) { appendToRun(made.nodes, ids, this); });
    while (!text.empty())
    {
        const const_substring piece = beginningOfUtf8(text, pieceBytes);
        loader.append(fromUtf8(piece));
        text = text.substr(piece.size());
    }
    loader.finish();
    return made;
}

void TokenStorage::syntax(SP<NewSyntax> grammar)
{
    if (grammar == syntax_)
        return;
    spellingFilter.resetNameCache();
    styler_->resetNameCache();
    retokeniseWith(std::move(grammar));
}

void TokenStorage::syntax(const std::wstring& path)
{
    if (!path.empty())
        syntax(NewSyntaxManager::instance()->load(path));
}

void TokenStorage::syntax(const TokenStorage* other)
{
    syntax(other->syntax());
}

const std::wstring& TokenStorage::syntaxName() const
{
    return syntax_->path;
}

const std::wstring& TokenStorage::syntaxDescription() const
{
    return syntax_->name;
}

void TokenStorage::retokenise()
{
    retokeniseWith(syntax_);
}

uint32_t TokenStorage::countTokens()
{
    updateLexerState(size());
    uint32_t count = 0;
    for (const TokenBuffer* node = buffers.first(); node; node = node->next)
        count += node->tokenCount();
    return count;
}

void TokenStorage::check() const
{
    TokenSequence::check();
    if (unlexed)
        return;

    std::vector<int64_t> pending = discontinuities.all();
    auto nextPending = pending.begin();
    int64_t position = 0;
    size_t column = 0;
    bool isEdited = false; // and the line is still to be lexed
    [[maybe_unused]] const LexerState* state = nullptr;
    for (const Token& token : buffers)
    {
        assert(token.length() == 1 || !token.text().find(L'\n'));
        assert(token.inTail() ? column >= maxLexedLineLength : column + token.length() <= maxLexedLineLength);

        bool isPending = nextPending != pending.end() && *nextPending == position;
        nextPending += isPending;
        if (column == 0)
        {
            isEdited = !token.isNewline() && nextPending != pending.end() && *nextPending == position + 1;
            nextPending += isEdited;
        }
        if (column > 0 && !token.inTail() && !isEdited)
            assert(token.state() == state && !isPending);

        state = token.state();
        position += token.length();
        column = token.isNewline() ? 0 : column + token.length();
    }
    assert(nextPending == pending.end() || *nextPending == position);
}

std::shared_ptr<TokenTable> TokenStorage::makeTokenTable()
{
    return std::make_shared<TokenTable>([this](Token& token) { token.checkSpelling(checker.get(), spellingFilter); });
}

void TokenStorage::retokeniseWith(SP<NewSyntax> grammar)
{
    std::shared_ptr<TokenTable> table = makeTokenTable();
    TokenCollector made(*table);
    if (size() > 0)
    {
        Tokeniser tokeniser(made, grammar);
        for (const TokenBuffer* node = buffers.first(); node; node = node->next)
            tokeniser.tokenise(node->toString());
        tokeniser.finish();
    }
    replaceAllTokens(std::move(table), made.ids);
    // Only now may the old grammar go, into which the old tokens pointed.
    syntax_ = std::move(grammar);
}

// The new tokens are lexed, and their spelling is checked.
void TokenStorage::replaceAllTokens(std::shared_ptr<TokenTable> table, std::span<const TokenId> ids)
{
    spellingPass.reset();
    resetTokens(std::move(table), ids);
    discontinuities.clear();
    unlexed.reset();
}
