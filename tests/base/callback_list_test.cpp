#include "base/callback_list.h"

#include <gtest/gtest.h>

TEST(CallbackList, MayChangeWhileItRuns)
{
    int first, second, third;
    std::string calls;
    callback_list<char> list;
    list.add(&first, [&](char c) {
        list.remove(&first);
        list.remove(&second);
        list.add(&second, [&](char) { calls += "new "; });
        calls += std::string{ '1', c, ' ' };
    });
    list.add(&second, [&](char) { calls += "removed "; });
    list.add(&third, [&](char c) { calls += std::string{ '3', c, ' ' }; });

    list.call('a');
    list.call('b');
    EXPECT_EQ(calls, "1a 3a 3b new ");
}

TEST(CallbackList, CallsInTheOrderOfRegistration)
{
    char owners[3];
    std::string calls;
    callback_list<> list;
    for (const int owner : { 1, 2, 0, 1, 2 })
        list.add(&owners[owner], [&calls, owner] { calls += char('0' + owner); });
    list.call();
    list.remove(&owners[1]);
    list.call();
    EXPECT_EQ(calls, "12012202");
}

TEST(CallbackList, MayBeDestroyedWhileItRuns)
{
    auto list = std::make_unique<callback_list<>>();
    list->add(nullptr, [&] { list.reset(); });
    list->add(nullptr, [] { ADD_FAILURE() << "called after the end of its list"; });
    list->call();
}

TEST(CallbackList, AnEntryMayChangeTheListWhenItIsDestroyed)
{
    int first, second, third;
    std::string calls;
    callback_list<> list;
    std::shared_ptr<void> owner(nullptr, [&](void*) { list.remove(&second); });
    list.add(&first, [owner = std::move(owner)] {});
    list.add(&second, [&] { calls += '2'; });
    list.add(&third, [&] { calls += '3'; });

    list.remove(&first);
    list.call();
    EXPECT_EQ(calls, "3");
}
