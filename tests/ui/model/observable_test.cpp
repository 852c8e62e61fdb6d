#include "ui/model/observable.h"

#include <gtest/gtest.h>

namespace
{

struct Observable : testing::Test
{
    std::unique_ptr<observer> watching(base_observable* subject, char name)
    {
        auto watcher = std::make_unique<observer>([=, this] { calls += name; });
        watcher->watch(subject);
        return watcher;
    }

    observable<int> x, y;
    std::string calls;
};

} // namespace

TEST_F(Observable, AChangeNotifiesOnceForEachWatch)
{
    auto a = watching(&x, 'a'), b = watching(&x, 'b');
    a->watch(&x);
    x.set(0);
    x.set(1);
    EXPECT_EQ(calls, "aba");

    a.reset();
    x.set(2);
    b->clear_on_change();
    x.set(3);
    EXPECT_EQ(calls, "abab");
}

TEST_F(Observable, EitherSideMayGoDuringANotification)
{
    auto subject = std::make_unique<observable<int>>();
    auto first = watching(subject.get(), 'a'), second = watching(subject.get(), 'b');
    auto third = watching(subject.get(), 'c'), fourth = watching(subject.get(), 'd');
    first->set_on_change([&] {
        first.reset();
        second.reset();
    });
    third->set_on_change([&] {
        calls += std::to_string(subject->get());
        subject.reset();
    });
    subject->set(7);
    EXPECT_EQ(calls, "7");
}

TEST_F(Observable, ATransactionNotifiesEachLivingObserverOnce)
{
    auto a = watching(&x, 'a'), b = watching(&y, 'b'), gone = watching(&y, 'c');
    a->watch(&y);
    {
        transaction changes;
        x.set(1, changes);
        y.set(1, changes);
        gone.reset();
        EXPECT_EQ(calls, "");
        changes.commit();
        EXPECT_EQ(calls, "ab");

        x.set(2, changes);
        y.set(1, changes);
    }
    EXPECT_EQ(calls, "aba");
}
