#pragma once

#include "zuradev/core/object_id.h"
#include "zuradev/ui/text/buffer/buffer_callbacks.h"
#include "zuradev/ui/text/buffer/buffer_options.h"
#include "zuradev/ui/text/buffer/buffer_view.h"
#include "zuradev/ui/text/buffer/dependent_text.h"
#include "zuradev/ui/text/buffer/source_link.h"
#include "zuradev/ui/text/buffer/tags.h"
#include "zuradev/ui/text/buffer/text_buffer_selection.h"
#include "zuradev/ui/text/buffer/undo_history.h"
#include "zuradev/ui/text/encoding/file_format.h"
#include "zuradev/ui/text/spelling/spelling_listener.h"
#include "zuradev/ui/text/token/token_storage.h"

class AutoIndent;
class Canvas;
class NewSyntax;
class TextBufferView;
struct ReadText;

// Follows the name of a document with unsaved changes.
constexpr char DIRTY_MARKER[] = " •";

// One open document: its text, where that comes from, its history, and those who show it or listen to it.
// It belongs to the main thread and is always held by an SP.
class TextBuffer : public SpellingListener, public ref_counted
{
public:
    using Callback = std::function<void()>;
    using Replacements = std::vector<std::wstring>;

    enum DescriptionFlags : unsigned
    {
        FullPath = 1,
        WithDirtyMarker = 2,
        UseName = 4, // in place of "untitled"
        WithEncoding = 8,
        DisplayPath = 16, // with "~" for the home folder
    };

    explicit TextBuffer(zevur::usubstring text = {});
    ~TextBuffer() override;

    // Reading and saving: text_buffer_files.cpp

    // Empties the buffer and reads the source into it. It is read-only until that has succeeded.
    void associate(std::unique_ptr<BufferSource> source);
    // Keeps the text, which is saved to this source from now on.
    void softAssociate(std::unique_ptr<BufferSource> source) { link.replace(std::move(source)); }
    BufferSource* source() const { return link.source().get(); }
    bool isReading() const { return link.isReading(); }
    bool isReverting() const { return link.isReverting(); }
    float readProgress() const { return link.readProgress(); }
    double readElapsedSeconds() const { return link.readElapsedSeconds(); }
    // The text that is being read in place of the file's, or null.
    const std::wstring* pendingContents() const { return link.pendingContents(); }
    void cancelRead() { link.cancelRead(); }
    // For the source. Nothing stands for a file that does not exist yet.
    void readFinished(std::optional<ReadText> read);
    void readFailed(const std::string& reason);
    // Before a thread loads a large text into the storage: has it lay the text out for the view that waits.
    void layOutAhead(TokenStorage& fresh) const;

    // Reads the source again, as one undoable step. The text stays until the new one is there, and if that fails; it
    // then counts as changed. Carets and other regions keep their lines.
    bool canRevert() const { return source() && !isReading(); }
    void revert();
    void revertWithEncoding(FileEncoding encoding);

    // Undefined takes the document's encoding. A document that has none takes the default one, if it is new.
    bool save(FileEncoding encoding = FileEncoding::Undefined);
    // Why the last save failed, with the path, for the caller to show. Empty if it was the user who declined it.
    const std::string& saveError() const { return saveError_; }
    // Forgets the text, the source and the history.
    void clear(bool notify);

    // Whether the text would be lost with the buffer: it has been changed since, or its file has gone.
    bool isDirty() const { return isEdited() || (!scratch && source() && source()->isGone()); }
    bool isEdited() const { return !scratch && !history.isAtSavePoint(); }
    // Tells since when the text is unsaved: another number after each save and reload, which no other buffer has.
    uint32_t lastSave() const { return history.lastSave(); }
    // Until the next save, whatever is undone.
    void markDirty();
    std::wstring description(unsigned flags = UseName | WithDirtyMarker) const;
    const FileFormat& fileFormat() const { return format; }
    LineEnding lineEnding() const { return format.lineEnding; }
    void lineEnding(LineEnding ending);
    FileEncoding fileEncoding() const { return format.encoding; }
    // For the next save, and the reads that follow it.
    void fileEncoding(FileEncoding encoding);
    // For sessions and the undo history: puts another state in force, and answers the present one.
    FileState exchangeFileState(const FileState& other);

    // Editing and undo: text_buffer.cpp

    bool isReadOnly() const { return readOnly || isReading() || link.isUnread(); }
    void setReadOnly(bool value) { readOnly = value; }

    // Actions nest, and the outermost is one undo group, named by the command string. With leaveOpen, typing and
    // repetitions of the command merge into it for two seconds. Listeners are told when it ends.
    void beginAction(const_substring command);
    void endAction(bool leaveOpen, bool keepIfEmpty);
    unsigned actionDepth() const { return history.actionDepth(); }
    void sealUndoGroup() { history.seal(); }

    // Answers how many characters it inserted: none outside the text, or when the buffer is read-only.
    // Unless the text is raw, its tabs follow the options.
    int insertCharacters(int64_t position, zevur::usubstring text, bool raw = false);
    // The same for valid UTF-8, however long.
    int64_t insertUtf8(int64_t position, const_substring text);
    // The region may be backwards, and is clamped.
    void eraseCharacters(SelectionRegion region);
    // For the undo history: inserts what a long erasure took out.
    void returnLines(int64_t position, DetachedLines lines);
    // Rises with every change of the text.
    uint32_t editCount() const { return editCount_; }

    // These go on to the next change of text; the soft ones stop at a change of selection too. None works inside an
    // action.
    void undo();
    void redo();
    void softUndo();
    void softRedo();
    bool canUndo() const { return actionDepth() == 0 && history.canUndo(); }
    bool canRedo() const { return actionDepth() == 0 && history.canRedo(); }
    bool canSoftUndo() const { return actionDepth() == 0 && history.canStepBack(); }
    bool canSoftRedo() const { return actionDepth() == 0 && history.canStepForward(); }
    bool lastChangeByUndo() const { return history.lastChangeByUndo(); }
    // The buffer then counts as saved.
    void clearUndoStack() { history.clear(); }

    // The groups made since the mark become one "sequence".
    void markUndoGroupsForGluing() { history.markForGluing(); }
    // Leaves an earlier mark standing.
    void maybeMarkUndoGroupsForGluing();
    void unmarkUndoGroupsForGluing() { history.unmarkForGluing(); }
    void glueMarkedUndoGroups() { history.glueMarked(); }

    // Typing ahead of its confirmation. A rollback leaves no trace of it in the history.
    void beginPredicting();
    bool isPredicting() const { return history.isPredicting(); }
    void commitPrediction() { history.commitPrediction(); }
    void rollbackPrediction();

    // Index 0 is the last command, -1 the one before it, and 1 the next to be redone.
    CommandHistoryEntry commandHistory(int index, bool modifyingOnly) const
    {
        return history.commandHistory(index, modifyingOnly);
    }
    CommandHistoryEntry lastCommand() const { return commandHistory(0, false); }
    CommandHistoryEntry nextCommand() const { return commandHistory(1, false); }
    CommandHistoryEntry lastModifingCommand() const { return commandHistory(0, true); }
    CommandHistoryEntry nextModifingCommand() const { return commandHistory(1, true); }
    // Undoing to before its start abandons a recording.
    void beginRecordMacro() { history.beginRecordMacro(); }
    bool isRecordingMacro() const { return history.isRecordingMacro(); }
    std::vector<std::string> endRecordMacro() { return history.endRecordMacro(); }

    // Mirrors, which are rewritten when the outermost action ends.
    void addDependentText(SelectionRegion source, SelectionRegion target, SharedTransform transform);
    void addDependentText(SelectionRegion source, SelectionRegion target, SharedTransform transform, bool targetBefore);
    int countDependentText() const { return int(dependents.all().size()); }
    void clearDependentText() { dependents.clear(); }

    // Views and listeners

    // Both are defined with TextBufferView, so that the buffer links without it. Views are in the order of their
    // making.
    SP<TextBufferView> addView(Canvas* canvas);
    std::vector<TextBufferView*> views() const;
    void attachView(BufferView* view) { views_.push_back(view); }
    void removeView(BufferView* view) { std::erase(views_, view); }

    SP<TextBufferSelection> addSelection();
    const std::vector<TextBufferSelection*>& selections() const { return selections_; }
    void removeSelection(TextBufferSelection* selection) { std::erase(selections_, selection); }
    // For the names, scopes and icons of aux selections.
    Interned intern(const_substring text) { return internedNames.intern(text); }

    // A file-loaded callback runs once, also after a read that failed. So does post-save run after a save that failed.
    void addFileLoadedCallback(const void* tag, Callback f, bool first) { callbacks.fileLoaded.add(tag, f, first); }
    void addPreSaveCallback(const void* tag, Callback f) { callbacks.preSave.add(tag, std::move(f)); }
    void addPostSaveCallback(const void* tag, Callback f) { callbacks.postSave.add(tag, std::move(f)); }
    void addModifiedCallback(const void* tag, Callback f) { callbacks.modified.add(tag, std::move(f)); }
    void addSelectionModifiedCallback(const void* tag, Callback f) { callbacks.selectionModified.add(tag, f); }
    void clearCallbacksByTag(const void* tag) { callbacks.remove(tag); }
    void runFileLoadedCallbacks();
    void notifySelectionModified() { notify(UndoHistory::Change::Selection); }

    // Settings and sessions: text_buffer_settings.cpp

    void apply(SP<settings> layer);
    void writeSessionOptions(SP<settings> session) const;
    // What depends on the text is restored when that has been read, and only if it is as long as it was.
    void readSessionOptions(SP<settings> session);
    bool spellCheckingEnabled() const { return bool(storage_->spellChecker()); }
    void updateWordSpelling() override;

    // The grammar: text_buffer_syntax.cpp

    // A large text is lexed on a thread, and keeps its old scopes until that is done. An empty path changes nothing.
    void syntax(const std::wstring& path);

    // Questions about the text: text_buffer_queries.cpp. TokenStorage, brackets.h and tags.h describe them.

    // Another one after every read. Its text is changed through the buffer alone.
    TokenStorage& storage() const { return *storage_; }
    int64_t size() const { return storage_->size(); }
    wchar_t character(int64_t position) const { return storage_->character(position); }
    std::wstring substr(SelectionRegion region) const { return storage_->substr(region); }
    std::wstring str() const { return storage_->characters(); }
    // Appends the regions as UTF-8 for other programs, with line feeds between them.
    void appendJoined(const SelectionSet& regions, string_buffer* out) const;
    uint32_t countNewlines() const { return storage_->countNewlines(); }
    uint32_t countNewlines(SelectionRegion region) const { return storage_->countNewlines(region); }
    void extractRowColumn(int64_t at, int& row, int& column) const { storage_->extractRowColumn(at, row, column); }
    int64_t extractTextPoint(int row, int column) const { return storage_->extractTextPoint(row, column); }

    const std::wstring& syntaxDescription() const { return storage_->syntaxDescription(); }
    NameStack syntaxNameStack(int64_t position) const { return storage_->nameStack(position); }
    const_substring syntaxName(int64_t position) const { return storage_->name(position); }
    SelectionRegion extractScope(int64_t position, bool atPos) const { return storage_->extractScope(position, atPos); }
    uint64_t scoreSelector(int64_t at, const std::string& selector) const;
    bool matchSelector(int64_t at, const std::string& selector) const { return scoreSelector(at, selector) != 0; }
    void findByScopes(const selector_set& include, const selector_set& exclude,
                      std::vector<std::pair<SelectionRegion, int>>& out) const;
    // For the scopes of the present grammar.
    AutoIndent& indentRules();

    SelectionRegion findFrom(const std::wstring& pattern, unsigned flags, int64_t position,
                             const std::wstring* format = nullptr, Replacements* replacements = nullptr) const;
    SelectionRegion findBefore(const std::wstring& pattern, unsigned flags, int64_t position,
                               const std::wstring* format = nullptr, Replacements* replacements = nullptr) const;
    void findAll(const std::wstring& pattern, unsigned flags, SelectionSet& out, const std::wstring* format = nullptr,
                 Replacements* replacements = nullptr) const;
    void findAllWithin(const std::wstring& pattern, unsigned flags, const SelectionSet& within, SelectionSet& out,
                       const std::wstring* format = nullptr, Replacements* replacements = nullptr) const;

    // Brackets in comments and strings are not matched.
    SelectionRegion extractBrackets(int64_t position, unsigned mask, int distance);
    int countBrackets(SelectionRegion region, unsigned mask, int64_t* where) const;
    int countBracketsInCode(SelectionRegion region, unsigned mask, int64_t* where);
    bool findTag(int64_t position, bool forward, tag_data* tag) const;
    bool extractTag(int64_t position, int64_t limit, tag_data* open, tag_data* close, bool ignoreTagAtPosition) const;

    // A hyphen counts as part of these words.
    bool extractWords(int64_t position, int minLength, const std::wstring& typed, std::vector<zevur::usubstring>& out,
                      memory_arena* arena) const;
    void extractCompletions(int64_t position, const std::wstring& prefix, std::vector<std::wstring>& out) const;
    std::wstring extractPrefix(int64_t position) const { return storage_->extractPrefix(position); }

    uint32_t countMisspelledWords() const { return storage_->countMisspelledWords(); }
    void findMisspelledWords(SelectionSet& out) const { storage_->findMisspelledWords(out); }
    bool suggestSpelling(int64_t position, std::vector<std::wstring>& out, SelectionRegion& region) const;

    const uint32_t objectId = zevur::issueObjectId();
    std::wstring name;    // shown while it has no file
    bool scratch = false; // never dirty
    BufferOptions options;

private:
    friend struct TransientState;
    struct ScopeRules;
    struct Relexing;

    template <class Insertion>
    void insertInAction(int64_t position, int64_t count, Insertion insert);
    UndoHistory::Change closeAction(bool leaveOpen, bool keepIfEmpty);
    void adjustSelectionRegions(int64_t position, int64_t delta, bool caretsStay = false);
    void notify(UndoHistory::Change change);
    void openFoldsAroundSelections();
    bool stepOnce(UndoHistory::Change (UndoHistory::*step)());
    void stepToAnyChange(UndoHistory::Change (UndoHistory::*step)());
    void stepToTextChange(UndoHistory::Change (UndoHistory::*step)(), bool (UndoHistory::*isThereAny)() const);
    bool canStep() const { return actionDepth() == 0 && !isReadOnly(); }

    void swapStorage(std::unique_ptr<TokenStorage> fresh);
    void takeReloadedText(ReadText read);
    bool mayOverwriteSource();
    bool writeToSource(BufferSource& target, FileEncoding encoding);
    void takeDefaultEncoding();
    void postLoadReadSessionOptions(const settings& session);
    ScopeRules& scopeRules();
    void beginRelexing(const SP<NewSyntax>& grammar);
    void relexNextPiece();
    void pieceRelexed(const std::shared_ptr<Relexing>& job);
    void relexAfterPause(const std::shared_ptr<Relexing>& job);

    std::unique_ptr<TokenStorage> storage_;
    FileFormat format;
    SourceLink link;
    bool readOnly = false;
    uint32_t editCount_ = 0;
    std::string saveError_;
    NamePool internedNames;
    DependentTexts dependents;
    UndoHistory history{ *this };
    std::vector<BufferView*> views_;
    std::vector<TextBufferSelection*> selections_;
    BufferCallbacks callbacks;
    std::shared_ptr<ScopeRules> scopeRules_;
    std::shared_ptr<Relexing> relexing; // while the text waits for another grammar
};
