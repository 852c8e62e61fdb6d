#include "base/thread.h"
#include "px/main_queue.h"
#include "tests/support/main_loop.h"
#include "zuradev/core/async_work_queue.h"
#include "zuradev/core/object_id.h"
#include "zuradev/core/singleton.h"

#include <gmock/gmock.h>
#include <thread>

namespace
{

struct Service : Singleton<Service>
{
    Service() { ++living; }
    ~Service() { --living; }

    static inline int living = 0;
};

} // namespace

TEST(Singleton, OnlyShutdownDestroys)
{
    EXPECT_FALSE(Service::alive());
    Service::startup();
    Service* first = Service::instance();
    ASSERT_TRUE(first);

    Service second;
    Service::switchInstance(&second);
    EXPECT_EQ(Service::instance(), &second);
    EXPECT_EQ(Service::living, 2);

    Service::switchInstance(first);
    Service::shutdown();
    Service::shutdown();
    EXPECT_FALSE(Service::alive());
    EXPECT_EQ(Service::living, 1);
}

TEST(ObjectId, CountsFromOne)
{
    EXPECT_EQ(zevur::issueObjectId(), 1u);
    EXPECT_EQ(zevur::issueObjectId(), 2u);
}

TEST(AsyncWorkQueue, AWorkersCallbackRunsOnTheMainThreadAfterWhatIsDue)
{
    start_main_loop();
    const auto main_thread = std::this_thread::get_id();
    std::vector<std::string> calls;
    px_set_timeout([&] { calls.push_back("due"); }, 0);

    thread worker;
    worker.run([&] {
        AsyncWorkQueue::pushCallback(
            [&] { calls.push_back(std::this_thread::get_id() == main_thread ? "main" : "other"); });
    });
    worker.join();
    EXPECT_TRUE(calls.empty());
    drain_main_queue();
    EXPECT_THAT(calls, testing::ElementsAre("due", "main"));
}
