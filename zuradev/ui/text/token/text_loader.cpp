#include "zuradev/ui/text/token/text_loader.h"

#include "base/mutex.h"
#include "base/thread.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/coming_nodes.h"
#include "zuradev/ui/text/token/recent_tokens.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <cstdlib>

namespace
{

// Characters: enough to be worth waking a thread for.
constexpr size_t batchSize = 128 * 1024;

// More than the heap is asked for in one batch.
constexpr size_t heapPerBatch = 64 * 1024;

// The heap of a thread grows by single pages, with a system call for each, unless it has had to hold something larger.
void growHeap()
{
    void* volatile room = std::malloc(heapPerBatch);
    std::free(room);
}

} // namespace

// Looks up one batch while the next are being lexed. Without a thread, it does so on the caller's.
class TextLoader::Builder
{
public:
    Builder(TokenTable& table, const Receiver& receive) : receive(receive), collector(table)
    {
        hasThread = worker.run([this] { work(); }) == 0;
    }
    ~Builder() { close(); }

    // A copy in one sweep is quicker than lexing straight into memory that the other processor has just read.
    void add(const TokenBatch& batch)
    {
        while (isFull() && prepareNodeMemory())
            ;
        waitWhile(Full);
        inbox = batch;
        hasThread ? announce(Full) : build(inbox);
    }

    // Throws what the thread has met.
    void finish()
    {
        close();
        if (failure)
            std::rethrow_exception(failure);
    }

private:
    enum InboxState
    {
        Empty,
        Full,
        Closed
    };

    void work()
    {
        for (TokenBatch batch; waitWhile(Empty) == Full; build(batch))
        {
            std::swap(batch, inbox);
            announce(Empty);
        }
    }

    void build(TokenBatch& batch)
    try
    {
        if (failure)
            return;
        growHeap();
        batch.passTo(recent);
        receive(collector.ids);
        collector.ids.clear();
    }
    catch (...)
    {
        failure = std::current_exception();
    }

    void close()
    {
        waitWhile(Full);
        announce(Closed);
        worker.join();
        dropPreparedNodeMemory();
    }

    bool isFull()
    {
        lock_guard guard(lock);
        return state == Full;
    }

    InboxState waitWhile(InboxState current)
    {
        lock_guard guard(lock);
        while (state == current)
            stateChanged.wait(guard);
        return state;
    }
    void announce(InboxState next)
    {
        lock_guard guard(lock);
        state = next;
        stateChanged.notify_one();
    }

    // The thread's, until it has ended.
    const Receiver& receive;
    TokenCollector collector;
    RecentTokens recent{ collector };
    std::exception_ptr failure;

    TokenBatch inbox; // the thread's while it is full
    InboxState state = Empty;
    mutex lock;
    condition_variable stateChanged;
    thread worker;
    bool hasThread;
};

TextLoader::TextLoader(TokenTable& table, const SP<NewSyntax>& grammar, Receiver receive)
    : table(table), receive(std::move(receive)), tokeniser(batch, grammar)
{}

TextLoader::TextLoader(TokenStorage& storage)
    : TextLoader(*storage.tokenTable_, storage.syntax(),
                 [&storage](std::span<const TokenId> ids) { storage.appendTokens(ids); })
{
    assert(storage.size() == 0);
    filled = &storage;
}

TextLoader::~TextLoader() = default;

void TextLoader::append(zevur::usubstring piece)
{
    for (size_t at = 0; at < piece.size(); at += batchSize / 4)
    {
        tokeniser.tokenise(piece.view().substr(at, batchSize / 4));
        if (batch.size() < batchSize)
            continue;
        if (!builder)
            builder = std::make_unique<Builder>(table, receive);
        batch.narrow();
        builder->add(batch);
        batch.clear();
    }
}

void TextLoader::finish()
{
    tokeniser.finish();
    if (builder)
        std::exchange(builder, nullptr)->finish();
    TokenCollector rest(table);
    batch.passTo(rest);
    receive(rest.ids);
    if (filled)
        filled->makeLayoutAhead();
}
