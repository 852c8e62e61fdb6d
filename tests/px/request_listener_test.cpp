#include "px/gtk/request_listener.h"

#include "base/editor_client.h"
#include "base/editor_socket.h"
#include "base/file.h"
#include "px/application.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <future>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace
{
struct RequestListener : testing::Test
{
    RequestListener() { listener.start(); }

    unique_fd send_bytes(const std::string& bytes)
    {
        unique_fd fd = connect_to_editor(dir.path());
        EXPECT_TRUE(write_fully(fd.get(), bytes.data(), bytes.size()));
        return fd;
    }

    bool receive(size_t count)
    {
        return run_until([&] { return requests.size() >= count; });
    }

    // The sender blocks, so it gets a thread.
    static bool outcome_of(std::future<bool> sender)
    {
        return run_until([&] { return sender.wait_for(0s) == std::future_status::ready; }) && sender.get();
    }

    temp_dir dir;
    std::vector<editor_request> requests;
    std::vector<void*> connections;
    request_listener listener{ dir.path(), [this](const editor_request& request, void* connection) {
                                  requests.push_back(request);
                                  connections.push_back(connection);
                              } };
};
} // namespace

TEST_F(RequestListener, HearsASenderThatHasAlreadyGone)
{
    const editor_request request = { 0, true, "blob" };
    send_bytes(encode_request(request));
    ASSERT_TRUE(receive(1));
    EXPECT_THAT(requests, ElementsAre(request));
}

TEST_F(RequestListener, TakesALargeRequestAndRepliesForEveryFile)
{
    constexpr int files = 5000;
    const editor_request request = { 7, false, std::string(3'000'000, 'x') };
    editor_client client(dir.path());
    ASSERT_TRUE(outcome_of(std::async(std::launch::async, [&] { return client.connect() && client.send(request); })));
    ASSERT_TRUE(receive(1));
    EXPECT_TRUE(requests[0] == request);

    // More than the socket holds while nobody reads.
    for (int i = 0; i < files; ++i)
        post_file_closed(connections[0]);
    post_obeyed(connections[0]);
    EXPECT_TRUE(outcome_of(std::async(std::launch::async, [&] { return client.wait_for_closed_files(files); })));
}

TEST_F(RequestListener, ALateReplyReachesNobodyElse)
{
    unique_fd first = send_bytes(encode_request({ 1 }));
    ASSERT_TRUE(receive(1));
    first.close();
    post_file_closed(connections[0]);
    drain_main_queue();

    const unique_fd second = send_bytes(encode_request({ 2 }));
    ASSERT_TRUE(receive(2));
    post_file_closed(connections[0]);
    post_file_closed(connections[1]);

    int32_t replies[3] = {};
    EXPECT_EQ(recv(second.get(), replies, sizeof replies, MSG_DONTWAIT), 8);
    EXPECT_THAT(replies, ElementsAre(request_taken, 2, 0));
}

TEST_F(RequestListener, WhoeverIsHungUpOnFailsAndWaitsNoLonger)
{
    editor_client client(dir.path());
    ASSERT_TRUE(outcome_of(std::async(std::launch::async, [&] { return client.connect() && client.send({ 7 }); })));
    ASSERT_TRUE(receive(1));
    post_file_closed(connections[0]);
    post_obeyed(connections[0]);
    px_hang_up(connections[0]);
    EXPECT_FALSE(client.wait_for_closed_files(2));
}

TEST_F(RequestListener, BadSendersDisturbNobody)
{
    const std::string slow = encode_request({ 0, false, "slow" });
    const unique_fd stalled = send_bytes(slow.substr(0, 6));
    send_bytes(slow.substr(0, 11));
    const unique_fd rubbish = send_bytes("GET / HTTP/1.1\r\n\r\n");
    const unique_fd talkative = send_bytes(encode_request({ 0, false, "first" }));
    ASSERT_TRUE(receive(1));
    ASSERT_TRUE(write_fully(talkative.get(), slow.data(), slow.size()));

    char byte;
    EXPECT_TRUE(run_until([&] { return recv(rubbish.get(), &byte, 1, MSG_DONTWAIT) == 0; }));
    ASSERT_TRUE(write_fully(stalled.get(), slow.data() + 6, slow.size() - 6));
    ASSERT_TRUE(receive(2));
    drain_main_queue();
    EXPECT_THAT(requests, ElementsAre(editor_request{ 0, false, "first" }, editor_request{ 0, false, "slow" }));
}

TEST_F(RequestListener, RestsWhileThereAreNoDescriptors)
{
    drain_main_queue();
    const unique_fd sender = send_bytes(encode_request({ 1 }));
    rlimit usual{};
    getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit exhausted = { rlim_t(unique_fd(dup(0)).get()), usual.rlim_max };

    setrlimit(RLIMIT_NOFILE, &exhausted);
    int turns = 0;
    while (turns < 1000 && g_main_context_iteration(nullptr, false))
        ++turns;
    setrlimit(RLIMIT_NOFILE, &usual);

    EXPECT_LT(turns, 1000);
    EXPECT_TRUE(receive(1));
}

TEST_F(RequestListener, SaysWhenItCannotListen)
{
    const log_capture log;
    const request_listener deaf(dir / "missing", nullptr);
    EXPECT_THAT(log.lines(), ElementsAre("Unable to listen in " + dir / "missing" + ": No such file or directory"));
}
