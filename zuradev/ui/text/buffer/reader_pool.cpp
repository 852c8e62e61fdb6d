#include "zuradev/ui/text/buffer/reader_pool.h"

#include "base/guarded.h"
#include "base/mutex.h"
#include "base/thread.h"
#include "px/main_queue.h"

#include <deque>
#include <map>
#include <set>
#include <utility>

namespace
{

constexpr int maxReaders = 4;
constexpr int readersAtStart = 2;
constexpr int threadRetryMs = 100;

using Read = std::function<const NewSyntax*()>;

struct ReaderPool
{
    mutex readerLock;
    std::deque<Read> pendingReads;
    int runningReaders = 0;
    bool readingStarted = false;

    std::set<const NewSyntax*> grammarsInUse;
    std::multimap<const NewSyntax*, Read> waitingReads; // by the grammar whose turn they want
};

// Never destroyed: readers may run while the process ends.
ReaderPool& pool = *new ReaderPool;

// Empty when there is none, upon which the reader has to end.
Read takeNextRead()
{
    lock_guard guard(pool.readerLock);
    if (pool.pendingReads.empty())
    {
        --pool.runningReaders;
        return {};
    }
    Read read = std::move(pool.pendingReads.front());
    pool.pendingReads.pop_front();
    return read;
}

void waitForTurn(Read read, const NewSyntax* grammar)
{
    lock_guard guard(pool.readerLock);
    if (pool.grammarsInUse.contains(grammar))
        pool.waitingReads.emplace(grammar, std::move(read));
    else
        pool.pendingReads.push_front(std::move(read));
}

void read_thread_func()
{
    while (const Read read = takeNextRead())
        if (const NewSyntax* grammar = guarded(read))
            waitForTurn(read, grammar);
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

bool take(const NewSyntax* grammar)
{
    lock_guard guard(pool.readerLock);
    return pool.grammarsInUse.insert(grammar).second;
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

void queueRead(Read read)
{
    {
        lock_guard guard(pool.readerLock);
        pool.pendingReads.push_back(std::move(read));
    }
    startReader();
}

GrammarTurn::GrammarTurn(const NewSyntax* grammar) : grammar(grammar), held(!grammar || take(grammar)) {}

GrammarTurn::~GrammarTurn()
{
    if (!held || !grammar)
        return;
    {
        lock_guard guard(pool.readerLock);
        pool.grammarsInUse.erase(grammar);
        if (auto next = pool.waitingReads.extract(grammar))
            pool.pendingReads.push_front(std::move(next.mapped()));
    }
    startReader();
}
