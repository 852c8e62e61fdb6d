#include "base/editor_client.h"
#include "base/editor_socket.h"

#include "base/file.h"
#include "tests/support/temp_dir.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <optional>

using namespace std::string_literals;

TEST(EditorRequest, HasAFixedLayout)
{
    const editor_request request = { 0x01020304, true, "a\0c"s };
    const std::string bytes = "\4\3\2\1"s + "\1" + "\3\0\0\0"s + "a\0c"s;
    EXPECT_EQ(encode_request(request), bytes);

    editor_request decoded;
    for (size_t n = 0; n < bytes.size(); ++n)
        EXPECT_EQ(decode_request(bytes.substr(0, n), &decoded), request_state::incomplete) << n;
    EXPECT_EQ(decode_request(bytes + "more", &decoded), request_state::complete);
    EXPECT_EQ(decoded, request);
}

TEST(EditorRequest, ItsLengthHasLimits)
{
    const struct
    {
        std::string length;
        request_state expected;
    } cases[] = {
        { "\0\0\0\0"s, request_state::complete },
        { "\0\0\0\1"s, request_state::incomplete },
        { "\1\0\0\1"s, request_state::invalid },
        { "\xFF\xFF\xFF\xFF", request_state::invalid },
    };
    for (editor_request request; auto& c : cases)
        EXPECT_EQ(decode_request(std::string(5, '\0') + c.length, &request), c.expected);
}

TEST(EditorLock, HasOneHolder)
{
    const temp_dir dir;
    std::optional<editor_lock> first(std::in_place);
    editor_lock second;
    EXPECT_TRUE(first->try_lock(dir.path()));
    EXPECT_FALSE(second.try_lock(dir.path()));
    first.reset();
    EXPECT_TRUE(second.try_lock(dir.path()));

    EXPECT_TRUE(editor_lock().try_lock(dir / "nothing can be locked here"));
}

TEST(EditorSocket, IsPrivateAndReplacesAnOldOneAtAnyDepth)
{
    const temp_dir dir;
    for (const std::string& folder : { dir.path(), dir.make_dir(std::string(200, 'x')) })
    {
        ASSERT_TRUE(listen_as_editor(folder));
        EXPECT_FALSE(connect_to_editor(folder));

        const unique_fd listening = listen_as_editor(folder);
        struct stat status;
        ASSERT_EQ(stat((folder + "/Editor.socket").c_str(), &status), 0);
        EXPECT_EQ(status.st_mode, S_IFSOCK | 0600u);
        EXPECT_FALSE(accept_own_user(listening.get()));
        EXPECT_TRUE(connect_to_editor(folder));
        EXPECT_TRUE(accept_own_user(listening.get()));
    }
}

TEST(EditorSocket, RefusesOtherUsers)
{
    constexpr uid_t nobody = 65534;
    const temp_dir dir;
    const unique_fd listening = listen_as_editor(dir.path());
    chmod(dir.path().c_str(), 0777);
    chmod((dir / "Editor.socket").c_str(), 0777);

    const pid_t stranger = fork();
    if (stranger == 0)
        _exit(geteuid() != nobody && setuid(nobody) == 0 && connect_to_editor(dir.path()) ? 0 : 1);
    int status = 0;
    waitpid(stranger, &status, 0);
    if (status != 0)
        GTEST_SKIP() << "cannot connect as another user";
    EXPECT_FALSE(accept_own_user(listening.get()));
}

TEST(EditorClient, WaitsForAnEditorThatIsStarting)
{
    const temp_dir dir;
    editor_client client(dir.path());
    EXPECT_FALSE(client.connect_patiently([] { return true; }));

    unique_fd listening;
    int failures = 0;
    EXPECT_TRUE(client.connect_patiently([&] {
        if (++failures == 3)
            listening = listen_as_editor(dir.path());
        return false;
    }));
    EXPECT_EQ(failures, 3);
}

TEST(EditorClient, CountsItsOwnRepliesAndNoticesAnEarlyEnd)
{
    const temp_dir dir;
    const unique_fd listening = listen_as_editor(dir.path());
    editor_client client(dir.path());
    ASSERT_TRUE(client.connect());
    const int32_t replies[] = { request_taken, 7, 8, 7, request_obeyed, 7 };
    unique_fd editor = accept_own_user(listening.get());
    ASSERT_TRUE(write_fully(editor.get(), replies, sizeof replies));
    EXPECT_TRUE(client.send({ 7 }));
    char request[9];
    ASSERT_EQ(read_fully(editor.get(), request, sizeof request), 9);
    editor.close();
    EXPECT_TRUE(client.wait_for_closed_files(2));
    EXPECT_FALSE(client.wait_for_closed_files(2));
    EXPECT_FALSE(client.send({}));
}
