#include "px/gtk/native_window.h"
#include "px/gtk/run_loop.h"
#include "tests/support/value_literal.h"
#include "tests/ui/window/window_fixture.h"
#include "ui/control/properties.h"
#include "ui/settings/settings.h"
#include "ui/theme/states.h"
#include "ui/theme/theme.h"
#include "ui/window/menu_loader.h"

using namespace std::chrono_literals;

namespace
{

using Windows = window_fixture;

// Whether the main queue comes to rest. The pixel buffer is given back a second or two after the last frame.
bool falls_asleep()
{
    static bool woken;
    const auto pre_paint = std::exchange(g_window_hooks.pre_paint, [] { woken = true; });
    int spells = 0;
    do
    {
        woken = false;
        run_for(200ms);
    } while (woken && ++spells < 20);
    g_window_hooks.pre_paint = pre_paint;
    return !woken;
}

} // namespace

TEST_F(Windows, TheRootFillsTheWindowAndIsLaidOutBeforeItIsPainted)
{
    rect laid_out;
    root->layout = [&] { laid_out = root->bounds(); };
    px_set_window_size(root->get_px_window(), 300, 150);
    EXPECT_TRUE(run_until([&] { return laid_out == rect{ 0, 0, 300, 150 }; }));
}

TEST_F(Windows, AnimationsRunByThemselvesAndLeaveNoTimerBehind)
{
    int steps = 0;
    animate(root->add("a"), "count", [&] { return ++steps < 10; });
    probe* endless = root->add("b");
    animate(endless, "spin", [] { return true; });
    ASSERT_TRUE(run_until([&] { return steps == 10; }));
    EXPECT_TRUE(shown->get()->is_animating());

    endless->remove_from_parent();
    EXPECT_TRUE(falls_asleep());
    EXPECT_EQ(steps, 10);
}

TEST_F(Windows, AnAnimationGoesWithItsControlToAnotherWindow)
{
    const SP<probe> traveller = root->add("traveller");
    bool arrived = false;
    animate(traveller.get(), "travel", [&] { return !(arrived = traveller->get_window() != shown->get()); });
    control_window other(make_sp<control>());
    traveller->remove_from_parent();
    other->get_root_control()->add_child(traveller);
    EXPECT_FALSE(shown->get()->is_animating());
    EXPECT_TRUE(other.finish_animations());
    EXPECT_TRUE(arrived);
}

TEST_F(Windows, AnAnimationMayDeleteControlsAndItsWindow)
{
    probe* last = root->add("last");
    probe* victim = root->add("victim");
    probe* first = root->add("first");
    animate(last, "close", [&] { return px_destroy_window(root->get_px_window()), true; });
    animate(victim, "never", [=] { return victim->note("ran"), true; });
    animate(first, "delete", [=] { return victim->remove_from_parent(), first->remove_from_parent(), true; });
    ASSERT_TRUE(run_until([&] { return !root->get_window(); }));
    EXPECT_EQ(probe::journal(), "");
    EXPECT_TRUE(falls_asleep());
}

TEST_F(Windows, CloseOnTheNextTurnAndOnce)
{
    window* w = shown->get();
    w->close();
    w->close();
    EXPECT_EQ(shown->get(), w);
    drain_main_queue();
    EXPECT_EQ(shown->get(), nullptr);
    EXPECT_THAT(window::get_windows(), testing::IsEmpty());

    // One that goes in another way before that turn.
    w = window::create(10, 10, "", 0, nullptr, nullptr);
    w->close();
    px_destroy_window(w->px_window());
    drain_main_queue();
}

TEST_F(Windows, TheThemeFollowsTheWindowTheTreeAndTheState)
{
    struct dial : probe
    {
        using probe::probe;
        const meta_class* get_class() const override
        {
            static const meta_class meta("dial", create_meta_class(), control::class_get_class());
            return &meta;
        }
        static property_map create_meta_class()
        {
            property_map map = create_property_map();
            add_property<dial>(&map, "level", &dial::level, [](dial& d, int level) { d.level = level; });
            return map;
        }
        int level = 0;
    };
    theme look;
    look.load_from_value(parsed("[{'class': 'dial', 'level': 1}, {'class': 'knob', 'level': 2},"
                                " {'class': 'dial', 'parents': [{'attributes': ['selected']}], 'level': 3}]"),
                         make_sp<settings>());
    probe* panel = root->add("panel");
    const dial* old = panel->add<dial>("old");
    shown->get()->set_theme(&look);
    EXPECT_EQ(old->level, 1);
    panel->add_state(state_selected, false);
    EXPECT_EQ(old->level, 3);

    dial* added = panel->add<dial>("added");
    EXPECT_EQ(added->level, 3);
    added->set_theme_class_name("knob");
    EXPECT_EQ(added->level, 2);

    theme without_dials;
    without_dials.load_from_value(parsed("[{'class': 'knob', 'level': 4}]"), make_sp<settings>());
    shown->get()->set_theme(&without_dials);
    EXPECT_EQ(added->level, 4);
    EXPECT_EQ(old->level, 0) << "as before any rule";
    shown.reset();
}

TEST_F(Windows, TheMenuBarChangesAtTheEndOfABatch)
{
    const auto count_menus = [&] {
        const c_ptr<GList, g_list_free> column(
            gtk_container_get_children(GTK_CONTAINER(root->get_px_window()->column)));
        const c_ptr<GList, g_list_free> menus(gtk_container_get_children(GTK_CONTAINER(column->data)));
        return g_list_length(menus.get());
    };
    menu_loader loader;
    loader.set_menu(parsed("[{'caption': 'File', 'children': [{'command': 'a'}]}, {'command': '$more'}]"));
    EXPECT_EQ(count_menus(), 1u);

    loader.begin_update();
    loader.begin_update();
    loader.register_dynamic_menu("more", { .children = { { .caption = "More", .children = { { "B", "b" } } } } });
    loader.end_update();
    EXPECT_EQ(count_menus(), 1u);
    loader.end_update();
    EXPECT_EQ(count_menus(), 2u);

    loader.set_menu(parsed("7"));
    EXPECT_EQ(count_menus(), 2u);
}
