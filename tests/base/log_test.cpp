#include "base/stack_trace.h"
#include "tests/support/log_capture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

struct one_line_listener : log_listener
{
    void on_message_logged(log_header header, const char*) override
    {
        headers.push_back(header);
        deregister_log_listener(this);
        log_partial_message("from inside");
    }

    std::vector<log_header> headers;
};

} // namespace

TEST(Log, PrintsOnlyWithDebugOutput)
{
    log_capture capture;
    testing::internal::CaptureStdout();
    log_message("quiet", "a.cpp", 1, "unseen");
    g_print_debug_output = true;
    log_message("run", "px/detail/io.cpp", 38, "100%s");
    log_message(std::string(200, 'f').c_str(), "a.cpp", 1000, "long");
    log_message("run", "a.cpp", 1, nullptr);
    log_partial_message("part");
    dprintf("%d", 7);
    g_print_debug_output = false;

    EXPECT_EQ(testing::internal::GetCapturedStdout(), "io.cpp:38  run" + std::string(52, ' ') + "100%s\n" +
                                                          "a.cpp:1000 " + std::string(116, 'f') + " long\npart7");
    EXPECT_THAT(capture.lines(), ElementsAre("unseen", "100%s", "long", "part", "7"));
}

TEST(Log, AListenerHearsThePlaceOnceAndMayLogItself)
{
    one_line_listener listener;
    register_log_listener(&listener);
    register_log_listener(&listener);
    log_capture capture;

    const int line = __LINE__ + 1;
    log_helper() << "answer " << 42;

    ASSERT_EQ(listener.headers.size(), 1u);
    EXPECT_STREQ(listener.headers[0].file, "tests/base/log_test.cpp");
    EXPECT_STREQ(listener.headers[0].function, "TestBody");
    EXPECT_EQ(listener.headers[0].line, line);
    EXPECT_THAT(capture.lines(), ElementsAre("from inside", "answer 42"));
}

TEST(StackTrace, AnAssertionReportEndsAtMain)
{
    testing::internal::CaptureStderr();
    display_assert("a < b", "file.cpp", 12);
    const std::string report = testing::internal::GetCapturedStderr();

    EXPECT_THAT(report, testing::StartsWith("Assertion failed in file.cpp:12: a < b\n\t"));
    EXPECT_THAT(report, HasSubstr("AnAssertionReportEndsAtMain"));
    EXPECT_THAT(report.substr(report.rfind('\t')), HasSubstr("(main+"));
}
