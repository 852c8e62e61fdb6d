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
constexpr size_t pieceSize = 1'000'000;
constexpr int pauseMs = 1000;

} // namespace

// A copy of the text, which a reading thread lexes with another grammar.
struct TextBuffer::Relexing
{
    // False when another reader has the turn of the grammar.
    bool run()
    {
        const GrammarTurn turn(grammar.get());
        if (!turn.isHeld())
            return false;
        TextLoader loader(*storage);
        for (size_t at = 0; at < text.size() && !cancelled; at += pieceSize)
            loader.append(std::wstring_view(text).substr(at, pieceSize));
        loader.finish();
        done = !cancelled;
        return true;
    }

    const SP<NewSyntax> grammar;
    const uint32_t editCount; // of the buffer with this text
    std::atomic<bool> cancelled = false;
    bool done = false;

    // The main thread takes these out again.
    std::wstring text;
    SP<TextBuffer> buffer;
    std::unique_ptr<TokenStorage> storage;
};

void TextBuffer::syntax(const std::wstring& path)
{
    if (path.empty())
        return;
    const SP<NewSyntax> grammar = NewSyntaxManager::instance()->load(path);
    if (grammar == (relexing ? relexing->grammar : storage_->syntax()))
        return;
    if (relexing)
        std::exchange(relexing, nullptr)->cancelled = true;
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
    relexing.reset(new Relexing{ grammar, editCount_, false, false, str(), this, std::move(fresh) });
    queueRead([job = relexing]() -> const NewSyntax* {
        bool hadTurn = true;
        guarded([&] { hadTurn = job->run(); });
        if (!hadTurn)
            return job->grammar.get();
        px_set_timeout([job] { std::exchange(job->buffer, nullptr)->finishRelexing(job); }, 0);
        return nullptr;
    });
}

void TextBuffer::finishRelexing(const std::shared_ptr<Relexing>& job)
{
    std::unique_ptr<TokenStorage> fresh = std::move(job->storage);
    std::exchange(job->text, {});
    if (relexing != job)
        return;
    if (job->done && editCount_ != job->editCount)
        return relexAfterPause(job);
    relexing.reset();
    if (!job->done)
        return;

    link.catchUp(*fresh, *storage_);
    fresh->updateWordSpelling();
    swapStorage(std::move(fresh));
    notify(UndoHistory::Change::Selection); // has it painted again
}

// A copy of the text takes a moment, in which the user had better not be typing.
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
