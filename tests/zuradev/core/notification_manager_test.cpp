#include "zuradev/core/notification_manager.h"

#include "base/clock.h"
#include "base/thread.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

struct Notifying : testing::Test
{
    Notifying()
    {
        start_main_loop();
        NotificationManager::startup(
            std::make_unique<NotificationManager>([this](const std::string& text) { shown.push_back(text); }));
    }
    ~Notifying() override { NotificationManager::shutdown(); }

    static NotificationManager& manager() { return *NotificationManager::instance(); }

    const std::vector<std::string>& dialogs()
    {
        drain_main_queue();
        return shown;
    }

    std::vector<std::string> shown;
    log_capture log;
};

} // namespace

TEST_F(Notifying, ARepeatedErrorIsLoggedEveryTimeAndShownEveryTwoSeconds)
{
    const int64_t start = time_now_milliseconds();
    size_t raised = 0;
    while (dialogs().size() < 2 && time_now_milliseconds() < start + 60'000)
    {
        manager().displayError(L"é");
        ++raised;
        sleep_in_ms(50);
    }
    EXPECT_GE(time_now_milliseconds() - start, 2000);
    EXPECT_THAT(dialogs(), ElementsAre("é", "é"));
    EXPECT_EQ(log.lines(), std::vector<std::string>(raised, "error: é"));
}

TEST_F(Notifying, ErrorsFromAWorkerAreShownTogetherByTheMainLoop)
{
    thread worker;
    worker.run([] {
        for (const wchar_t* text : { L"A", L"B", L"A" })
            manager().displayError(text);
    });
    worker.join();
    EXPECT_TRUE(shown.empty());
    EXPECT_THAT(dialogs(), ElementsAre("A\n\nB\n\nA"));
}

TEST_F(Notifying, AnErrorIsNeverLost)
{
    reportError("in caf\xE9.txt");
    NotificationManager::shutdown();
    reportError("without a manager");
    EXPECT_THAT(dialogs(), ElementsAre("in caf\uFFFD.txt"));
    EXPECT_THAT(log.lines(), ElementsAre("error: in caf\uFFFD.txt", "without a manager"));
}

TEST_F(Notifying, TheLatestListenerHearsOfLaterStatusMessages)
{
    manager().statusMessage(L"early");
    std::vector<std::string> heard;
    manager().setOnStatusMessage([](const std::string&) { ADD_FAILURE(); });
    manager().setOnStatusMessage([&](const std::string& text) { heard.push_back(text); });
    EXPECT_EQ(manager().statusMessage(), L"early");

    manager().statusMessage("é");
    EXPECT_EQ(manager().statusMessage(), L"é");
    manager().clearStatusMessage();
    EXPECT_EQ(manager().statusMessage(), L"");
    EXPECT_THAT(heard, ElementsAre("é", ""));
}
