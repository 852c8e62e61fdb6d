#include "px/clipboard.h"

#include "base/clock.h"
#include "px/application.h"
#include "px/main_queue.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/log_capture.h"
#include "tests/support/process.h"
#include "tests/support/shell.h"

#include <gdk/gdkx.h>
#include <sanitizer/lsan_interface.h>

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{

constexpr char extra_type[] = "corvane-text-extra";
constexpr auto general = px_clipboard_t::general;

struct pasted
{
    bool result;
    std::string text, data;

    bool operator==(const pasted&) const = default;
    friend void PrintTo(const pasted& p, std::ostream* out) { *out << p.result << " '" << p.text << "' " << p.data; }
};

// Both buffers hold something before.
pasted paste_once(px_clipboard_t clipboard, const char* type = "")
{
    string_buffer text("old"), data("+");
    const bool result = px_copy_from_clipboard(clipboard, &text, type, &data);
    return { result, text.str(), data.str() };
}

// On a busy machine even a willing owner may need more than the second that it is given.
pasted paste(px_clipboard_t clipboard, const char* type = "")
{
    for (int attempts_left = 30;; attempts_left--)
    {
        const log_capture log;
        const pasted found = paste_once(clipboard, type);
        if (log.lines().empty() || attempts_left == 0)
            return found;
    }
}

class selection_owner final : public px_selection_callback
{
public:
    explicit selection_owner(std::string text) : text(std::move(text)) {}

    void selection_gained() override { heard.push_back("gained"); }
    void selection_lost() override { heard.push_back("lost"); }
    void extract_contents(string_buffer* out) override { out->append(text); }

    std::string text;
    std::vector<std::string> heard;
};

class Clipboard : public desktop_test
{
protected:
    // Has xclip take a selection over, and waits until it has.
    void copy_elsewhere(const std::string& selection, const std::string& text)
    {
        const std::string xclip = "xclip -selection " + selection, file = dir.write("copied", text);
        other.emplace(xclip + " -quiet " + file);
        ASSERT_TRUE(run_until([&] { return run_command(xclip + " -o 2>&1 | cmp -s - " + file + "; echo $?") == "0"; }));
    }

    temp_dir dir;
    std::optional<process> other;
};

} // namespace

TEST_F(Clipboard, GivesTextAndItsOwnTypeToOtherPrograms)
{
    const std::string text = "grüß\r\ndich \0 😀"s, data = "\2\0\0\0\377"s;
    px_copy_to_clipboard(general, text, extra_type, data);
    EXPECT_EQ(run_command("xclip -o -selection clipboard"), text);
    EXPECT_EQ(run_command("xclip -o -selection clipboard -t "s + extra_type), data);
    EXPECT_EQ(paste(general, extra_type), (pasted{ true, text, "+" + data }));

    px_copy_to_clipboard(general, "plain");
    EXPECT_EQ(paste(general, extra_type), (pasted{ false, "plain", "+" }));
}

TEST_F(Clipboard, TakesWhatOtherProgramsOffer)
{
    const struct
    {
        const char* offer;
        const char* type;
        pasted expected;
    } cases[] = {
        { "STRING worse UTF8_STRING grüß corvane-text-extra more", extra_type, { true, "grüß", "+more" } },
        { "UTF8_STRING text corvane-text-extra more", "", { true, "text", "+" } },
        { "corvane-text-extra more", extra_type, { false, "", "+more" } },
        { R"(STRING 'caf\351')", "", { true, "café", "+" } },
        { R"(UTF8_STRING 'a\377b\303')", "", { true, "a\uFFFDb\uFFFD", "+" } },
        { "image/png picture", "", { false, "", "+" } },
    };
    for (const auto& c : cases)
    {
        process peer(shell_word(TRANSFER_PEER) + " copy " + c.offer);
        ASSERT_TRUE(peer.says("ready\n"));
        EXPECT_EQ(paste(general, c.type), c.expected) << c.offer;
    }
    EXPECT_EQ(paste(general), (pasted{ false, "", "+" })) << "nobody owns it";
}

// xclip sends a long text in pieces, and answers a request for any type with its text.
TEST_F(Clipboard, AnotherProgramReplacesBothTextAndType)
{
    const recording_window window; // with one, the pieces have to pass while other events are held
    px_copy_to_clipboard(general, "ours", extra_type, "data");
    const std::string text(1200 * 1000, 'x');
    copy_elsewhere("clipboard", text);
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler gtk_leaks_the_last_piece; // which is empty: one byte
#endif
    const pasted found = paste(general, extra_type);
    settle();
    EXPECT_FALSE(found.result);
    EXPECT_TRUE(found.text == text) << found.text.size();
    EXPECT_EQ(found.data, "+");
}

TEST_F(Clipboard, WaitsAsLongAsPiecesKeepArriving)
{
    const std::string text(4500 * 1000, 'x');
    copy_elsewhere("clipboard", text);
    const GdkFilterFunc slow_down = [](GdkXEvent* native, GdkEvent*, void*) {
        if (static_cast<XEvent*>(native)->type == PropertyNotify)
            g_usleep(120'000);
        return GDK_FILTER_CONTINUE;
    };
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler gtk_leaks_the_last_piece;
#endif

    gdk_window_add_filter(nullptr, slow_down, nullptr);
    const pasted found = paste(general);
    gdk_window_remove_filter(nullptr, slow_down, nullptr);
    settle();
    EXPECT_TRUE(found.text == text) << found.text.size();
}

TEST_F(Clipboard, TheThreeAreApart)
{
    for (int number = 0; number < 4; number++)
        px_copy_to_clipboard(px_clipboard_t(number), std::to_string(number), extra_type, "data");
    for (int number = 0; number < 3; number++)
        EXPECT_EQ(paste(px_clipboard_t(number), extra_type), (pasted{ true, std::to_string(number), "+data" }));
    EXPECT_EQ(paste(px_clipboard_t(3)), (pasted{ false, "old", "+" }));
    EXPECT_EQ(paste(px_clipboard_t::find, "another type"), (pasted{ false, "2", "+" }));
    EXPECT_EQ(run_command("xclip -o -selection primary"), "1");

    string_buffer data;
    EXPECT_TRUE(px_copy_from_clipboard(general, nullptr, extra_type, &data));
    EXPECT_EQ(data.str(), "data");
}

TEST_F(Clipboard, TheSelectionIsFetchedFromItsOwnerUntilAnotherTakesIt)
{
    recording_window window;
    selection_owner first("one"), second("two");
    px_advertise_selection(window, &first);
    px_advertise_selection(window, &first);
    first.text = "one more";
    EXPECT_EQ(run_command("xclip -o -selection primary"), "one more");
    EXPECT_THAT(first.heard, ElementsAre("gained"));

    px_advertise_selection(window, &second);
    px_destroy_window(window);
    settle();
    EXPECT_EQ(paste(px_clipboard_t::selection).text, "two");
    EXPECT_THAT(first.heard, ElementsAre("gained", "lost"));
    EXPECT_THAT(second.heard, ElementsAre("gained"));

    copy_elsewhere("primary", "three");
    settle();
    EXPECT_THAT(second.heard, ElementsAre("gained", "lost"));
    EXPECT_EQ(paste(px_clipboard_t::selection).text, "three");
}

TEST_F(Clipboard, GivesUpOnASilentOwnerAndDeliversNothingMeanwhile)
{
    recording_window window;
    window.show();
    copy_elsewhere("clipboard", "late");
    other->send(SIGSTOP);

    // Without the loop running, so that all of this is due during the wait.
    ASSERT_EQ(run_shell("xdotool key a b").exit_status, 0);
    bool item_ran = false;
    px_set_timeout([&] { item_ran = true; }, 0);

    const log_capture log;
    const int64_t start = time_now_milliseconds();
    EXPECT_EQ(paste_once(general, extra_type), (pasted{ false, "", "+" }));
    const int64_t waited = time_now_milliseconds() - start;
    EXPECT_GE(waited, 990);
    EXPECT_LT(waited, 15000) << "GTK by itself waits for half a minute";
    EXPECT_THAT(log.text(), HasSubstr("does not answer"));
    EXPECT_FALSE(item_ran);
    EXPECT_THAT(window.events, IsEmpty());

    settle();
    EXPECT_TRUE(item_ran);
    EXPECT_THAT(window.log, ElementsAre("down a", "character a", "up a", "down b", "character b", "up b"));

    // The answer to the first request comes now, and must disturb nothing.
    other->send(SIGCONT);
    EXPECT_EQ(paste(general).text, "late");
}

TEST_F(Clipboard, IsLeftWithTheManagerWhenTheLoopEnds)
{
    process manager(shell_word(TRANSFER_PEER) + " keep");
    ASSERT_TRUE(manager.says("ready\n"));
    px_copy_to_clipboard(general, "last words");
    px_set_timeout(px_exit_event_loop, 0);
    px_run_event_loop();
    EXPECT_TRUE(manager.says("kept last words\n"));
}
