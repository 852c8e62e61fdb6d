#include "zuradev/ui/text/buffer/reader_pool.h"

#include "base/guarded.h"
#include "base/mutex.h"
#include "base/thread.h"
#include "px/main_queue.h"

#include <deque>
#include <set>
#include <utility>

namespace
{

constexpr int maxReaders = 4;
constexpr int readersAtStart = 2;
constexpr int threadRetryMs = 100;

struct ReaderPool
{
    mutex readerLock;
    std::deque<std::function<void()>> pendingReads;
    int runningReaders = 0;
    bool readingStarted = false;

    std::set<const NewSyntax*> grammarsInUse;
    condition_variable turnEnded;
};

// Never destroyed: readers may run while the process ends.
ReaderPool& pool = *new ReaderPool;

// Empty when there is none, upon which the reader has to end.
std::function<void()> takeNextRead()
{
    lock_guard guard(pool.readerLock);
    if (pool.pendingReads.empty())
    {
        --pool.runningReaders;
        return {};
    }
    std::function<void()> read = std::move(pool.pendingReads.front());
    pool.pendingReads.pop_front();
    return read;
}

void read_thread_func()
{
    while (const std::function<void()> read = takeNextRead())
        guarded(read);
}

void startReader()
{
    lock_guard guard(pool.readerLock);
    if (!pool.readingStarted || pool.pendingReads.empty() || pool.runningReaders == maxReaders)
        return;
    if (thread().run(read_thread_func) == 0)
        ++pool.runningReaders;
    else
        px_set_timeout(startReader, threadRetryMs);
}

} // namespace

void begin_reading_files()
{
    {
        lock_guard guard(pool.readerLock);
        if (std::exchange(pool.readingStarted, true))
            return;
    }
    for (int i = 0; i < readersAtStart; ++i)
        startReader();
}

void queueRead(std::function<void()> read)
{
    {
        lock_guard guard(pool.readerLock);
        pool.pendingReads.push_back(std::move(read));
    }
    startReader();
}

GrammarTurn::GrammarTurn(const NewSyntax* grammar) : grammar(grammar)
{
    lock_guard guard(pool.readerLock);
    while (!pool.grammarsInUse.insert(grammar).second)
        pool.turnEnded.wait(guard);
}

GrammarTurn::~GrammarTurn()
{
    lock_guard guard(pool.readerLock);
    pool.grammarsInUse.erase(grammar);
    pool.turnEnded.notify_all();
}
