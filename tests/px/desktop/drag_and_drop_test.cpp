#include "px/drag_and_drop.h"

#include "px/main_queue.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/process.h"
#include "tests/support/shell.h"

#include <gtk/gtk.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

const std::string move_to_peer = " mousemove 150 150 ", move_to_nowhere = " mousemove 150 900 ";
constexpr unsigned copy_or_move = px_drag_copy | px_drag_move;

class DragAndDrop : public desktop_test, protected px_drag_source
{
protected:
    void SetUp() override
    {
        desktop_test::SetUp();
        open_window();
    }

    void open_window()
    {
        window.emplace();
        window->on_drag = [this](std::string_view step, point at, px_shared_data* data, unsigned actions) {
            if (steps.empty() || steps.back() != step)
                steps.emplace_back(step);
            EXPECT_TRUE(data->can_extract_string());
            if (step == "exit")
                return 0u;
            position = at;
            offered = actions;
            if (string_buffer text("old"); step == "accept" && data->extract_string(&text))
                dropped = text.str();
            return step == "accept" ? on_accept() : answer;
        };
        window->show();
    }

    void TearDown() override
    {
        xdotool("mouseup 1");
        window.reset();
        desktop_test::TearDown();
    }

    void start_peer(const std::string& arguments)
    {
        peer.emplace(shell_word(TRANSFER_PEER) + ' ' + arguments);
        ASSERT_TRUE(peer->says("ready\n"));
    }

    // Drags from the peer's window to 40,30 in ours, and keeps the button down.
    void drag_in(const std::string& data)
    {
        start_peer("drag " + data);
        xdotool(move_to_peer + "mousedown 1 mousemove 200 200 mousemove 210 210");
        ASSERT_TRUE(peer->says("began\n"));
        hover(40, 30);
    }

    // Moves there and waits until the window's answer is on its way to the source.
    void hover(int x, int y) { hover(*window, x, y); }
    static void hover(const recording_window& over, int x, int y)
    {
        int motions = 0;
        const auto count = +[](GSignalInvocationHint*, guint, const GValue*, gpointer counter) -> gboolean {
            ++*static_cast<int*>(counter);
            return true;
        };
        const guint signal = g_signal_lookup("drag-motion", GTK_TYPE_WIDGET);
        const gulong hook = g_signal_add_emission_hook(signal, 0, count, &motions, nullptr);
        for (int step : { 1, 0 })
        {
            motions = 0;
            xdotool(over.move_to(x + step, y));
            EXPECT_TRUE(run_until([&] { return motions > 0; }));
        }
        g_signal_remove_emission_hook(signal, hook);
        settle();
    }

    // Drags "grüß dich" out of the window, as the user goes on to do, and answers what the source is told.
    std::optional<px_drag_action_t> drag_out(unsigned actions, const std::function<void()>& user)
    {
        bool begun = false;
        outcome.reset();
        window->on_event = [&](const px_event_t& event) {
            const bool dragged = event.type == px_event_type::mouse_motion &&
                                 (event.mouse_motion.modifiers & px_modifier_of(px_button_t::left));
            if (!dragged || std::exchange(begun, true))
                return false;
            const auto data = px_create_shared_data();
            data->set_string("grüß dich");
            px_set_timeout(user, 0);
            EXPECT_TRUE(px_begin_drag(*window, data.get(), this, actions, true));
            EXPECT_TRUE(outcome);
            return true;
        };
        xdotool(window->move_to(200, 200) + "mousedown 1" + window->move_to(205, 205));
        EXPECT_TRUE(run_until([&] { return begun; }));
        window->on_event = nullptr;
        return outcome;
    }

    void drag_finished(px_drag_action_t action) override
    {
        EXPECT_FALSE(outcome);
        outcome = action;
    }

    void hover_over_peer()
    {
        xdotool("mousemove 140 140" + move_to_peer);
        EXPECT_TRUE(peer->says("entered\n"));
        settle();
    }

    std::optional<recording_window> window;
    std::optional<process> peer;

    // How the window answers a drag, and what it has heard; repeated motions count as one step.
    unsigned answer = px_drag_copy;
    std::function<unsigned()> on_accept = [] { return true; };
    std::vector<std::string> steps;
    point position;
    unsigned offered = 0;
    std::string dropped;

    std::optional<px_drag_action_t> outcome;
};

} // namespace

TEST_F(DragAndDrop, TextFromAnotherProgramIsErasedThereOnlyByAMoveThatWasAccepted)
{
    const struct
    {
        unsigned answer;
        bool accepted;
        const char* peer_says;
    } cases[] = {
        { px_drag_copy, true, "ended\n" },
        { px_drag_move, true, "deleted\nended\n" },
        { px_drag_move, false, "ended\n" },
    };
    for (const auto& c : cases)
    {
        steps.clear();
        dropped.clear();
        answer = c.answer;
        on_accept = [&] { return c.accepted; };
        drag_in(R"(STRING worse UTF8_STRING 'grüß\ndich')");
        xdotool("mouseup 1");
        EXPECT_TRUE(peer->says(c.peer_says));
        EXPECT_THAT(steps, ElementsAre("enter", "motion", "accept"));
        EXPECT_EQ(dropped, "grüß\ndich");
        EXPECT_EQ(position, (point{ 40, 30 }));
        EXPECT_EQ(offered, copy_or_move);
    }
}

TEST_F(DragAndDrop, TextThatIsNotDroppedExits)
{
    const std::pair<unsigned, std::string> cases[] = {
        { px_drag_copy, move_to_nowhere + "mouseup 1" },
        { px_drag_copy, "key Escape mouseup 1" },
        { px_drag_none, "mouseup 1" },
    };
    for (const auto& [action, ending] : cases)
    {
        steps.clear();
        answer = action;
        drag_in("UTF8_STRING text");
        xdotool(ending);
        EXPECT_TRUE(peer->says("ended\n"));
        settle();
        EXPECT_THAT(steps, ElementsAre("enter", "motion", "exit")) << ending;
    }
}

TEST_F(DragAndDrop, LocalFilesBecomeEventsAndAreNeverMoved)
{
    answer = px_drag_move;
    drag_in(R"(UTF8_STRING text text/uri-list 'file:///tmp/a%20b%C3%A9\r\nhttp://example.org/c\r\n)"
            R"(file://elsewhere.invalid/d\r\nfile://localhost/e\r\n')");
    xdotool("mouseup 1");
    EXPECT_TRUE(peer->says("ended\n"));
    EXPECT_THAT(window->log, ElementsAre("file /tmp/a bé at 40,30", "file /e at 40,30"));
    EXPECT_THAT(steps, IsEmpty());
}

TEST_F(DragAndDrop, AWindowMayCloseOnADrop)
{
    drag_in(R"(text/uri-list 'file:///a\r\nfile:///b\r\n')");
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::file_dropped)
            px_destroy_window(*window);
        return true;
    };
    xdotool("mouseup 1");
    EXPECT_TRUE(peer->says("ended\n"));
    EXPECT_THAT(window->log, ElementsAre("file /a at 40,30"));

    open_window();
    on_accept = [&] {
        px_destroy_window(*window);
        return true;
    };
    drag_in("UTF8_STRING text");
    xdotool("mouseup 1");
    EXPECT_TRUE(peer->says("ended\n"));
    EXPECT_EQ(window->get(), nullptr);
}

TEST_F(DragAndDrop, AWindowBehindADialogTakesNothing)
{
    recording_window dialog({ 100, 50 }, px_window_modal, *window);
    px_set_timeout(
        [&] {
            drag_in(R"(text/uri-list 'file:///a\r\n')");
            xdotool("mouseup 1");
            EXPECT_TRUE(peer->says("ended\n"));
            px_stop_modal_window(dialog, 0);
        },
        0);
    px_run_modal_window(dialog);
    EXPECT_THAT(window->log, IsEmpty());
}

TEST_F(DragAndDrop, TheSourceHearsWhatAnotherProgramDidWithItsText)
{
    const struct
    {
        const char* peer;
        unsigned allowed;
        px_drag_action_t expected;
    } cases[] = {
        { "accept", copy_or_move, px_drag_copy },
        { "accept", px_drag_move, px_drag_move },
        { "refuse", px_drag_move, px_drag_none },
    };
    for (const auto& c : cases)
    {
        start_peer(c.peer);
        const auto user = [&] {
            hover_over_peer();
            xdotool("mouseup 1");
        };
        EXPECT_EQ(drag_out(c.allowed, user), c.expected) << c.peer;
        EXPECT_TRUE(peer->says("received grüß dich\n"));
    }
}

TEST_F(DragAndDrop, TextMovesWithinAWindowUnlessItIsRefused)
{
    answer = px_drag_move;
    for (bool accepted : { true, false })
    {
        steps.clear();
        dropped.clear();
        on_accept = [&] { return accepted; };
        const auto user = [&] {
            hover(40, 30);
            xdotool("mouseup 1");
        };
        EXPECT_EQ(drag_out(copy_or_move, user), accepted ? px_drag_move : px_drag_none);
        EXPECT_THAT(steps, ElementsAre("enter", "motion", "accept"));
        EXPECT_EQ(dropped, "grüß dich");
    }
    EXPECT_THAT(window->events_of(px_event_type::focus_lost), IsEmpty());
}

TEST_F(DragAndDrop, AWindowThatOpensMeanwhileTakesTheText)
{
    std::optional<recording_window> next;
    const auto user = [&] {
        next.emplace();
        next->on_drag = window->on_drag;
        px_show_window_without_focus(*next);
        EXPECT_TRUE(run_until([&] { return !next->frames.empty(); }));
        hover(*next, 40, 30);
        xdotool("mouseup 1");
    };
    EXPECT_EQ(drag_out(copy_or_move, user), px_drag_copy);
    EXPECT_EQ(dropped, "grüß dich");
}

TEST_F(DragAndDrop, ACancelledDragMovesNothingAndFreesThePointer)
{
    const std::function<void()> endings[] = {
        [] { xdotool("key Escape mouseup 1"); },
        [] { xdotool(move_to_nowhere + "mouseup 1"); },
        [&] { px_destroy_window(*window); },
        [&] {
            hover(40, 30);
            px_destroy_window(*window);
        },
    };
    for (const auto& ending : endings)
    {
        start_peer("accept");
        const auto user = [&] {
            hover_over_peer();
            ending();
        };
        EXPECT_EQ(drag_out(px_drag_move, user), px_drag_none);

        open_window();
        xdotool("mouseup 1" + window->move_to(10, 10) + "click 1 key a");
        EXPECT_TRUE(window->wait_for(px_event_type::mouse_button, 2));
        EXPECT_TRUE(window->wait_for(px_event_type::character));
    }
}

TEST_F(DragAndDrop, NothingThatCouldBeSeenOrClickedFollowsThePointer)
{
    const std::string under_pointer = xdotool(window->move_to(40, 30) + "getmouselocation");
    const auto user = [&] {
        hover(40, 30);
        EXPECT_EQ(window->picture().ink_bounds(recording_window::paper), recti{});
        EXPECT_EQ(xdotool("getmouselocation"), under_pointer);
        xdotool("key Escape");
    };
    EXPECT_EQ(drag_out(px_drag_move, user), px_drag_none);
}

TEST_F(DragAndDrop, EndsAlsoWhenTheButtonWasUpBeforeItBegan)
{
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::mouse_button && event.mouse_button.action == px_button_action_t::single_click)
            px_begin_drag(*window, px_create_shared_data().get(), this, px_drag_move, true);
        return true;
    };
    ASSERT_EQ(run_shell("xdotool" + window->move_to(10, 10) + "click 1").exit_status, 0);
    EXPECT_TRUE(run_until([&] { return outcome == px_drag_none; }));
}

TEST_F(DragAndDrop, NoDragBeginsWithoutTheMouse)
{
    const auto begin = [&] { return px_begin_drag(*window, px_create_shared_data().get(), this, px_drag_copy, true); };
    EXPECT_FALSE(begin());
    window->on_event = [&](const px_event_t&) {
        EXPECT_FALSE(begin());
        return true;
    };
    xdotool(window->move_to(10, 10) + "key a");
    EXPECT_TRUE(window->wait_for(px_event_type::key));
    EXPECT_FALSE(outcome);
}
