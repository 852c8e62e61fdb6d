#include "application/shell/update_check.h"

#include "application/shell/http.h"
#include "base/file.h"
#include "tests/support/log_capture.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>
#include <thread>

using namespace std::string_literals;

TEST(UpdateCheck, OffersOnlyAWebPageWithANewerVersionForThisPlatform)
{
    const struct
    {
        std::string reply, url, logged;
    } cases[] = {
        { R"({"latest_version": 2222, "update_url": "https://a/b", "show_linux": true})", "https://a/b" },
        { R"({"latest_version": 2221, "update_url": "https://a/b", "show_linux": true})", "" },
        { R"({"latest_version": 2222, "update_url": "https://a/b", "show_osx": true})", "" },
        { R"({"latest_version": 2222, "update_url": "file:///bin/sh", "show_linux": true})", "" },
        { "[]", "" },
        { "<html>", "", "Error trying to parse notification" },
        { "", "", "Unable to fetch update url contents" },
    };
    for (const auto& c : cases)
    {
        const log_capture log;
        EXPECT_EQ(offered_update_url(c.reply), c.url) << c.reply;
        EXPECT_THAT(log.text(), testing::StartsWith(c.logged));
    }
}

TEST(Http, FindsTheBodyHoweverTheReplyIsCut)
{
    const unique_fd listener(socket(AF_INET, SOCK_STREAM, 0));
    sockaddr_in address = { .sin_family = AF_INET, .sin_addr = { htonl(INADDR_LOOPBACK) } };
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    socklen_t size = sizeof address;
    ASSERT_TRUE(bind(listener.get(), generic, size) == 0 && listen(listener.get(), 1) == 0 &&
                getsockname(listener.get(), generic, &size) == 0);

    const std::string expected_request = "GET /p HTTP/1.0\r\nHost: 127.0.0.1\r\nUser-Agent: me\r\n\r\n";
    std::string request(expected_request.size(), ' '), body;
    std::thread server([&] {
        const unique_fd client(accept(listener.get(), nullptr, nullptr));
        read_fully(client.get(), request.data(), request.size());
        // The blank line straddles the end of the client's first piece.
        const std::string reply = std::string(4094, 'h') + "\r\n\r\na\0b"s;
        EXPECT_TRUE(write_fully(client.get(), reply.data(), reply.size()));
    });
    http_request("127.0.0.1", "/p", "me", &body, ntohs(address.sin_port));
    server.join();

    EXPECT_EQ(request, expected_request);
    EXPECT_EQ(body, "a\0b"s);
}
