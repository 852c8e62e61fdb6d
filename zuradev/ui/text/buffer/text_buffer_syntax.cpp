#include "base/guarded.h"
#include "px/main_queue.h"
#include "zuradev/ui/text/buffer/reader_pool.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/text_loader.h"

namespace
{

// Characters that are lexed in a frame or two.
constexpr int64_t maxLexedAtOnce = 500'000;
constexpr int64_t pieceSize = 1'000'000; // copied in a fraction of a frame
constexpr int pauseMs = 1000;

} // namespace

// Lexes the text with another grammar on a reading thread, to which the main thread hands one piece after the other. So
// neither ever waits for the whole text to be copied, and an edit in between ends it.
struct TextBuffer::Relexing
{
    // False when another reader has the turn of the grammar.
    bool lexPiece()
    {
        const GrammarTurn turn(grammar.get());
        if (!turn.isHeld())
            return false;
        if (!loader)
            loader = std::make_unique<TextLoader>(*storage);
        loader->append(piece);
        if (isLastPiece)
            loader->finish();
        return true;
    }

    const SP<NewSyntax> grammar;
    const uint32_t editCount; // of the buffer with this text

    // These are with the piece: now the main thread's, now the reader's. In the end the main thread takes them out
    // again.
    std::unique_ptr<TokenStorage> storage;
    std::unique_ptr<TextLoader> loader = nullptr;
    SP<TextBuffer> buffer = nullptr;
    std::wstring piece = {};
    int64_t pieceEnd = 0; // in the text
    bool isLastPiece = false;
    bool isLexed = false; // the last of them, or else there was an exception
};

void TextBuffer::syntax(const std::wstring& path)
{
    if (path.empty())
        return;
    const SP<NewSyntax> grammar = NewSyntaxManager::instance()->load(path);
    if (grammar == (relexing ? relexing->grammar : storage_->syntax()))
        return;
    relexing.reset();
    if (size() <= maxLexedAtOnce)
        storage_->syntax(grammar);
    else if (grammar != storage_->syntax())
        beginRelexing(grammar);
}

void TextBuffer::beginRelexing(const SP<NewSyntax>& grammar)
{
    auto fresh = std::make_unique<TokenStorage>();
    fresh->syntax(grammar);
    link.catchUp(*fresh, *storage_);
    layOutAhead(*fresh);
    relexing.reset(new Relexing{ grammar, editCount_, std::move(fresh) });
    relexNextPiece();
}

void TextBuffer::relexNextPiece()
{
    const std::shared_ptr<Relexing> job = relexing;
    job->piece = substr({ job->pieceEnd, job->pieceEnd + pieceSize });
    job->pieceEnd += std::ssize(job->piece);
    job->isLastPiece = job->pieceEnd == size();
    job->buffer = this;
    queueRead([job]() -> const NewSyntax* {
        bool hadTurn = true;
        job->isLexed = guarded([&] { return hadTurn = job->lexPiece(); });
        if (!hadTurn)
            return job->grammar.get();
        px_set_timeout([job] { std::exchange(job->buffer, nullptr)->pieceRelexed(job); }, 0);
        return nullptr;
    });
}

void TextBuffer::pieceRelexed(const std::shared_ptr<Relexing>& job)
{
    const bool isCurrent = relexing == job && editCount_ == job->editCount;
    if (isCurrent && job->isLexed && !job->isLastPiece)
        return relexNextPiece();

    job->loader.reset();
    std::unique_ptr<TokenStorage> fresh = std::move(job->storage);
    if (relexing != job)
        return;
    if (job->isLexed && !isCurrent)
        return relexAfterPause(job);
    relexing.reset();
    if (!job->isLexed)
        return;

    link.catchUp(*fresh, *storage_);
    fresh->updateWordSpelling();
    swapStorage(std::move(fresh));
    notify(UndoHistory::Change::Selection); // has it painted again
}

// It would be in vain while the user goes on typing.
void TextBuffer::relexAfterPause(const std::shared_ptr<Relexing>& job)
{
    const auto tryAgain = [buffer = SP(this), job, edits = editCount_] {
        if (buffer->relexing != job)
            return;
        if (buffer->editCount_ == edits)
            buffer->beginRelexing(job->grammar);
        else
            buffer->relexAfterPause(job);
    };
    px_set_timeout(tryAgain, pauseMs);
}
