#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/selection/selection_set.h"
#include "zuradev/ui/text/token/detached_lines.h"
#include "zuradev/ui/text/token/lexer_discontinuities.h"
#include "zuradev/ui/text/token/name_filter.h"
#include "zuradev/ui/text/token/token_sequence.h"

#include <map>

class SpellChecker;
class SpellingPass;
struct LayoutAhead;
struct Style;

// The text of one document, held as the tokens that its grammar cuts it into. One thread uses it at a time.
//
// An edit lexes only the lines that it touches. If they now end in another state, such as an opened comment, the lines
// below keep their old tokens until somebody reads them: updateLexerState, which the questions about scopes call.
class TokenStorage final : public TokenSequence
{
public:
    TokenStorage();
    explicit TokenStorage(zevur::usubstring text);
    ~TokenStorage() override;

    // Editing and lexing: token_storage.cpp and token_storage_lexing.cpp

    // A position outside the text inserts nothing; a region may be backwards, and is clamped.
    void insertCharacters(int64_t position, zevur::usubstring text);
    void eraseCharacters(SelectionRegion region);
    // Keeps the grammar, the colour scheme and all other options.
    void clear();

    // Long stretches of lines can leave and return in far less time than they take to be erased and inserted.

    // The part of a region that can leave; (0, 0) for none.
    SelectionRegion linesWithin(SelectionRegion region) const;
    // Takes out exactly such a part.
    DetachedLines takeLines(SelectionRegion lines);
    // Puts the lines back to the place where they were.
    void returnLines(int64_t position, DetachedLines lines);
    // Makes such lines from new text: whole lines in valid UTF-8, for a place behind the first line of the document.
    DetachedLines makeLines(const_substring text);

    // Between these, which may nest, edits in one line have it lexed only once: at the end, when another line is
    // edited, or when somebody calls updateLexerState. Until then its new characters take the scope of a neighbour.
    // When many lines are edited, the later ones stay like that until they are read.
    void beginEdits() { ++editDepth; }
    void endEdits();

    // Another grammar lexes the whole text again. An empty path changes nothing.
    using LayoutTracker::syntax;
    void syntax(SP<NewSyntax> grammar);
    void syntax(const std::wstring& path);
    void syntax(const TokenStorage* other);
    const std::wstring& syntaxName() const;
    const std::wstring& syntaxDescription() const;

    // Makes the tokens current up to and including the one at that position.
    void updateLexerState(int64_t upTo);
    // Where the lexing is waiting to be taken up, in ascending order.
    std::vector<int64_t> lexerDiscontinuities() const { return discontinuities.all(); }
    void retokenise();
    uint32_t countTokens();

    // Scopes: token_storage_scopes.cpp

    // At the end of the text that is the scope of the last character; in an empty text, the grammar's own.
    NameStack nameStack(int64_t position);
    // The caller has brought the lexing up to there.
    NameStack nameStack(iterator position) { return scopeAt(position.location()); }
    const_substring name(int64_t position) { return scopeText(nameStack(position)); }
    // The extent of the scope of the character at the position or, without atPos, of the one before it.
    SelectionRegion extractScope(int64_t position, bool atPos);
    // 0 for no match. The end of the text has the grammar's own scope.
    uint64_t scoreSelector(int64_t position, const std::string& selector);
    // The start of the nearest token within the limit whose scope matches, or -1. A lone "/" never counts, nor does a
    // lone blank when going forward.
    int64_t findBySelector(int64_t position, const selector_node* selector, bool forward, int64_t limit);
    // Appends the runs of text that have the same best selector of include, with its index, and none of exclude.
    void findByScopes(const selector_set& include, const selector_set& exclude,
                      std::vector<std::pair<SelectionRegion, int>>& out);

    // Words to complete: token_storage_words.cpp

    // Both append the best first: those that occur often and near the position. White space always separates.

    // The words, which are copied into the arena, leave out the one that touches the position. Far from there, a long
    // text gives only those that hold all characters of a typed text, in their order and in either case. Answers
    // whether there may be others.
    bool extractWords(const std::wstring& separators, int minLength, int64_t position, const std::wstring& typed,
                      std::vector<zevur::usubstring>& out, memory_arena* arena) const;
    // The tokens that extend the prefix.
    void extractCompletions(int64_t position, const std::wstring& prefix, const std::wstring& separators,
                            std::vector<std::wstring>& out) const;
    // The token with the character before the position, up to the position.
    std::wstring extractPrefix(int64_t position);

    // Search: token_storage_search.cpp

    // With both a format and a list, the replacement of each match is appended to the list. All throw RegexError.

    // The first match at or after the position, or (-1, -1).
    SelectionRegion findFrom(const std::wstring& pattern, unsigned flags, int64_t position,
                             const std::wstring* format = nullptr,
                             std::vector<std::wstring>* replacements = nullptr) const;
    // The last of all matches that begins before the position, or (-1, -1).
    SelectionRegion findBefore(const std::wstring& pattern, unsigned flags, int64_t position,
                               const std::wstring* format = nullptr,
                               std::vector<std::wstring>* replacements = nullptr) const;
    // Both append every match, except an empty one where the last region of out ends.
    void findAll(const std::wstring& pattern, unsigned flags, SelectionSet& out, const std::wstring* format = nullptr,
                 std::vector<std::wstring>* replacements = nullptr) const;
    // Each region is searched as if it were the whole text, but does not hold the line behind a line feed at its end.
    void findAllWithin(const std::wstring& pattern, unsigned flags, const SelectionSet& within, SelectionSet& out,
                       const std::wstring* format = nullptr, std::vector<std::wstring>* replacements = nullptr) const;

    // Colours and spelling: token_storage_styling.cpp

    // Takes the colour scheme, in a styler of its own.
    using LayoutTracker::styler;
    void styler(const SP<Styler>& model);
    void styler(const std::wstring& path);
    const Style* styleForName(const std::string& scope);

    // Null turns spell checking off. A text with many different words is judged over the next turns of the main loop,
    // and keeps its old marks until spellingChecked is called.
    void spellChecker(SP<SpellChecker> newChecker);
    const SP<SpellChecker>& spellChecker() const { return checker; }
    std::function<void()> spellingChecked;
    // To be called after a word has been ignored. Calls spellingChecked too if that has taken marks away.
    void updateWordSpelling();
    uint32_t countMisspelledWords() const { return buffers.root()->totalMisspellings(); }
    // The words in text order, without the punctuation at their ends, which may leave nothing of a word.
    void findMisspelledWords(SelectionSet& out) const;
    std::vector<SelectionRegion> findMisspelledWords() const;
    // The nearest that begins behind the position, or that ends before it. Beyond the last comes the first.
    std::optional<SelectionRegion> nextMisspelledWord(int64_t position) const;
    std::optional<SelectionRegion> prevMisspelledWord(int64_t position) const;
    // False when the token at the position is spelled correctly; else it appends to out, and sets the region.
    bool suggestSpelling(int64_t position, std::vector<std::wstring>& out, SelectionRegion& region);

    // Layouts: layout/token_storage_layout.cpp
    // Edits and these two only note what is to be laid out. The work waits for a question, or for updateLayout.
    LayoutHandle addLayout(const LayoutInfo& info) override;
    // Keeps the nodes that another wrap width or other folds make no difference to.
    void changeLayout(unsigned id, const LayoutInfo& info);
    // Brings all layouts up to date. Much work is shared out among threads.
    void updateLayout();
    // The main thread calls this before another one loads a text. That one then lays the text out too, and the first
    // layout to be added takes over what still holds of it.
    void layOutAhead(LayoutInfo info);

    // The width of the widest row and the height of all rows.
    point layoutExtents(unsigned id);
    // The top left of the character, below the padding of its row. An offset at which a row wraps stands at the end of
    // that row, or at the start of the next when that is nearer to xpos. One inside a fold stands behind the marker.
    point pointToView(unsigned id, int64_t offset, double xpos = SelectionRegion::noXpos);
    // The nearest offset on the nearest row; above or below all rows, that end of the text.
    int64_t viewToPoint(unsigned id, const point& p);

    // Asserts all that holds between edits. It reads the whole text.
    void check() const;

private:
    friend class TextLoader;
    struct Relexing;

    void removeLayout(unsigned id) override;

    // Edited, and still to be lexed. It begins and ends where lexing can be taken up.
    struct Unlexed
    {
        SelectionRegion region;
        TokenKind start;
    };

    std::shared_ptr<TokenTable> makeTokenTable();
    void retokeniseWith(SP<NewSyntax> grammar);
    void replaceAllTokens(std::shared_ptr<TokenTable> table, std::span<const TokenId> ids);
    void replaceCharacters(SelectionRegion old, zevur::usubstring text);
    Unlexed unlexedAround(SelectionRegion old);
    void replaceWithoutLexing(SelectionRegion old, zevur::usubstring text, Unlexed around);
    void lexUnlexed();
    void leaveUnlexed();
    bool canPostpone(const Unlexed& edited) const;
    bool isDue(int64_t discontinuity, int64_t upTo) const;
    void appendTokens(std::span<const TokenId> ids) { replaceTokens(size(), buffers.end(), buffers.end(), ids); }
    void makeLayoutAhead();
    LayoutHandle takeLayoutAhead(const LayoutInfo& info);
    void measureTokens();
    void layOutStretches();
    void collectGarbage(size_t tokensMade);
    void resolveLexerDiscontinuity(int64_t position, int64_t limit);
    void addLexerDiscontinuity(int64_t position) { discontinuities.add(position); }
    Relexing beginRelexing(int64_t position);
    void continueRelexing(Relexing& relexing);
    void finishRelexing(Relexing& relexing);

    NameStack scopeAt(Location location);
    void finishSpellingPass();
    bool acceptWords(const std::function<bool(zevur::usubstring)>& isAccepted);

    LexerDiscontinuities discontinuities;
    int editDepth = 0;
    std::optional<Unlexed> unlexed;
    int linesLeft = 0; // that have been edited, and left for others, since the outermost beginEdits
    SP<SpellChecker> checker;
    NameFilter spellingFilter;
    std::unique_ptr<SpellingPass> spellingPass; // while one is under way
    std::map<std::string, std::unique_ptr<selector_node>> selectorCache;
    std::unique_ptr<LayoutAhead> layoutAhead; // until a layout is added
};
