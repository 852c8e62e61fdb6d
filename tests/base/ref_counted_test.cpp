#include "base/ref_counted.h"
#include "base/thread.h"

#include <gtest/gtest.h>

namespace
{

struct chain_link : ref_counted
{
    explicit chain_link(int* deaths) : deaths(deaths) {}
    ~chain_link() override { ++*deaths; }

    int* deaths;
    SP<chain_link> next;
};

struct plain : non_virtual_ref_counted<plain>
{
    std::string owned = std::string(100, 'x'); // leaks unless it is deleted as a plain
};

} // namespace

TEST(RefCounted, TheLastOwnerDeletes)
{
    int deaths = 0;
    SP<chain_link> head = new chain_link(&deaths);
    head->next = new chain_link(&deaths);

    const SP<chain_link>& same = head;
    head = same;
    EXPECT_EQ(head->ref_count(), 1u);

    head = head->next; // the only owner of the new value dies in the assignment
    EXPECT_EQ(deaths, 1);

    SP<ref_counted> as_base = head;
    head.reset();
    EXPECT_EQ(deaths, 1);
    as_base = nullptr;
    EXPECT_EQ(deaths, 2);
}

TEST(RefCounted, CountsFromManyThreads)
{
    const SP<plain> shared = make_sp<plain>();
    thread threads[2];
    for (thread& t : threads)
        t.run([&] {
            for (int i = 0; i < 1'000'000; ++i)
                SP<plain> copy = shared;
        });
    for (thread& t : threads)
        EXPECT_TRUE(t.join());
    EXPECT_EQ(shared->ref_count(), 1u);
    EXPECT_EQ(plain(*shared).ref_count(), 0u);
}
