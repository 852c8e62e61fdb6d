#include "ui/model/notifications.h"

#include "base/thread.h"
#include "tests/support/main_loop.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

struct Notifications : testing::Test
{
    ~Notifications() override
    {
        for (const char* owner : { a, b, c })
            unsubscribe_from_notifications(owner);
    }

    void subscribe(const char* owner, const char* name)
    {
        subscribe_to_notifications(owner, name, [=, this](const value& v) { heard.push_back(owner + v.as_string()); });
    }

    const char *a = "a", *b = "b", *c = "c";
    std::vector<std::string> heard;
};

} // namespace

TEST_F(Notifications, ReachTheSubscribersOfTheirNameInOrder)
{
    subscribe(b, "saved");
    subscribe(a, "saved");
    subscribe(b, "closed");
    post_notification("saved", "1");
    post_notification("unheard of", "2");
    unsubscribe_from_notifications(b);
    post_notification("saved", "3");
    post_notification("closed", "4");
    EXPECT_THAT(heard, ElementsAre("b1", "a1", "a3"));
}

TEST_F(Notifications, ADeliverySkipsWhoLeftAndWhoCameMeanwhile)
{
    subscribe_to_notifications(a, "saved", [this](const value&) {
        unsubscribe_from_notifications(a);
        unsubscribe_from_notifications(b);
        subscribe(c, "saved");
    });
    subscribe(b, "saved");
    post_notification("saved", "1");
    post_notification("saved", "2");
    EXPECT_THAT(heard, ElementsAre("c2"));
}

TEST_F(Notifications, AnAsynchronousOneFindsItsSubscribersWhenItIsDelivered)
{
    start_main_loop();
    subscribe(a, "saved");
    thread worker;
    worker.run([] { post_async_notification(std::string("saved").c_str(), "1"); });
    worker.join();

    unsubscribe_from_notifications(a);
    subscribe(b, "saved");
    drain_main_queue();
    EXPECT_THAT(heard, ElementsAre("b1"));
}
