#include "tests/ui/control/probe.h"
#include "ui/control/routing.h"

namespace
{

struct Controls : testing::Test
{
    Controls() { probe::journal(); }

    // Both passes are noted, and nobody takes the event.
    static void overhear(std::initializer_list<probe*> probes)
    {
        for (probe* p : probes)
        {
            p->on_pre_event = [p](const px_event_t&) { return p->note("pre"), false; };
            p->on_event = [p](const px_event_t&) { return p->note("main"), false; };
        }
    }

    std::string path_at(point position) const
    {
        std::vector<SP<control>> path;
        find_controls_at_position(root.get(), position, &path);
        std::string names;
        for (const SP<control>& c : path)
            names += static_cast<probe&>(*c).name;
        return names;
    }

    const SP<probe> root = make_sp<probe>("r", rect{ 0, 0, 100, 100 });
    const px_event_t event;
};

} // namespace

TEST_F(Controls, TheOneInFrontIsHit)
{
    struct ring : probe
    {
        using probe::probe;
        bool hit_test(point local) override { return local.x >= 5; }
    };
    probe* a = root->add("a", { 10, 10, 50, 50 });
    probe* b = root->add<ring>("b", { 30, 30, 60, 60 }, -1);
    probe* c = root->add("c", { 10, 10, 70, 70 });
    a->add("d", { 0, 0, 5, 5 });
    EXPECT_THAT(root->children(), testing::ElementsAre(b, a, c));
    EXPECT_EQ(a->get_sibling(), c);
    EXPECT_EQ(c->get_sibling(), nullptr);

    const std::pair<point, const char*> cases[] = {
        { { 10, 10 }, "rad" }, { { 15, 10 }, "ra" }, { { 35, 35 }, "rb" },
        { { 34, 35 }, "ra" },  { { 50, 20 }, "rc" }, { { 20, 70 }, "r" },
    };
    for (const auto& [position, expected] : cases)
        EXPECT_EQ(path_at(position), expected) << position;

    c->set_z_order(-2);
    EXPECT_EQ(path_at({ 35, 35 }), "rc");
}

TEST_F(Controls, KnowTheirPlaceInTheWindow)
{
    probe* inner = root->add("a", { 10, 20, 50, 60 })->add("b", { -5, 30, 20, 90 });
    EXPECT_EQ(inner->window_space_bounds(), (rect{ 5, 50, 30, 110 }));
    EXPECT_EQ(inner->clipped_window_space_bounds(), (rect{ 10, 50, 30, 60 }));
    EXPECT_EQ(inner->to_local({ 6, 52 }), (point{ 1, 2 }));
}

TEST_F(Controls, AMessageByPositionGoesInAndComesBack)
{
    probe* front = root->add("front", { 0, 0, 50, 50 });
    probe* back = root->add("back", { 0, 0, 50, 50 });
    probe* inner = front->add("inner", { 0, 0, 20, 20 });
    overhear({ root.get(), front, back, inner, root->add("aside", { 50, 0, 90, 50 }) });

    EXPECT_FALSE(route_message_using_position(event_message{ &event }, root.get(), { 5, 5 }));
    EXPECT_EQ(probe::journal(), "r:pre back:pre front:pre inner:pre inner:main front:main back:main r:main");

    // One that deletes itself and another on the route.
    inner->on_event = [=](const px_event_t&) {
        front->remove_from_parent();
        inner->remove_from_parent();
        return false;
    };
    back->on_event = [](const px_event_t&) { return true; };
    EXPECT_EQ(route_message_using_position(event_message{ &event }, root.get(), { 5, 5 }), back);
    EXPECT_EQ(probe::journal(), "r:pre back:pre front:pre inner:pre");
}

TEST_F(Controls, AMessageByFocusGoesOutwardsTwice)
{
    probe* outer = root->add("outer");
    probe* inner = outer->add("inner");
    overhear({ root.get(), outer, inner, outer->add("aside") });
    inner->acquire_input_focus();
    probe::journal();

    EXPECT_FALSE(route_message_using_input_focus(event_message{ &event }, root.get()));
    EXPECT_EQ(probe::journal(), "inner:pre outer:pre r:pre inner:main outer:main r:main");
    outer->on_pre_event = [](const px_event_t&) { return true; };
    EXPECT_EQ(route_message_using_input_focus(event_message{ &event }, root.get()), outer);
    EXPECT_EQ(probe::journal(), "inner:pre");
    EXPECT_FALSE(route_message_using_input_focus(event_message{ &event }, nullptr));
}

TEST_F(Controls, TheInnermostEnabledCommandRuns)
{
    struct commander : probe
    {
        using probe::probe;
        void create_commands(command_list* commands) override
        {
            note("created");
            add_command(commands, "", [](const value&) {});
            add_command(commands, "go", [this](const value&) { note("earlier"); });
            add_command(
                commands, "go", [this](const value&) { note("later"); }, &value::is_null);
        }
    };
    root->command_names = { "go" };
    probe* inner = root->add<commander>("inner");
    inner->acquire_input_focus();
    probe::journal();
    const auto run = [&](const char* name, const value& args) {
        return route_message_using_input_focus(run_command_message{ name, args }, root.get());
    };

    EXPECT_EQ(run("go", {}), inner);
    EXPECT_EQ(run("go", 1), root);
    EXPECT_FALSE(run("", {}));
    inner->clear_cached_commands();
    EXPECT_FALSE(run("stop", {}));
    EXPECT_EQ(probe::journal(), "inner:created inner:later r:go 1 inner:created");
}

TEST_F(Controls, AnswerWhatClassTheyAre)
{
    root->set_theme_class_name("panel");
    using enum context_operator;
    const std::pair<context_match, bool> cases[] = {
        { { "control", equal, "panel" }, true },        { { "control", equal, "control" }, false },
        { { "control", not_equal, "control" }, true },  { { "control", not_equal, 1 }, false },
        { { "control", regex_match, "panel" }, false }, { { "other", equal, "panel" }, false },
    };
    for (const auto& [condition, expected] : cases)
        EXPECT_EQ(root->query_context(&condition), expected) << condition.key << ' ' << condition.operand;
}

TEST_F(Controls, AreLaidOutFromTheTopAndOnlyWhenTheirSizeChanges)
{
    probe* a = root->add("a");
    probe* b = a->add("b");
    root->layout = [&] { root->note("layout"), a->set_bounds(root->local_bounds()); };
    a->layout = [&] { a->note("layout"), b->set_bounds(a->local_bounds()); };
    b->layout = [&] { b->note("layout"); };
    root->update_layout();
    EXPECT_EQ(probe::journal(), "r:layout a:layout b:layout");

    a->set_bounds({ 5, 5, 105, 105 });
    b->set_position({ 1, 1 });
    root->update_layout();
    EXPECT_EQ(probe::journal(), "");

    b->mark_layout_dirty();
    root->update_layout();
    EXPECT_EQ(probe::journal(), "b:layout");
}

TEST_F(Controls, ALayoutMayAskForAnotherAndMayDeleteControls)
{
    probe* holder = root->add("holder");
    probe* first = holder->add("first");
    probe* second = holder->add("second");
    probe* third = holder->add("third");
    for (probe* p : { holder, first, third })
        p->layout = [p] { p->note("layout"); };
    second->layout = [=] {
        first->mark_layout_dirty();
        holder->mark_layout_dirty();
        third->remove_from_parent();
        second->remove_from_parent();
    };
    second->mark_layout_dirty();
    third->mark_layout_dirty();
    root->update_layout();
    EXPECT_EQ(probe::journal(), "holder:layout first:layout");

    // Two that ask for each other without end.
    holder->layout = [=] { first->mark_layout_dirty(); };
    first->layout = [=] { holder->mark_layout_dirty(); };
    holder->mark_layout_dirty();
    root->update_layout();
}

TEST_F(Controls, ChildrenGoBeforeTheirParentUnlessSomebodyHoldsThem)
{
    struct mortal : probe
    {
        using probe::probe;
        ~mortal() override { note("gone"), update_layout(); }
    };
    probe* parent = root->add<mortal>("parent");
    parent->add<mortal>("child");
    const SP<probe> survivor = parent->add<mortal>("survivor");
    parent->remove_from_parent();
    EXPECT_EQ(probe::journal(), "child:gone parent:gone");
    EXPECT_EQ(survivor->parent(), nullptr);
}

TEST_F(Controls, AnimationsMayClearAndReplaceEachOtherWhileTheyRun)
{
    const auto noting = [&](const char* what, bool goes_on) { return [=, this] { return root->note(what), goes_on; }; };
    animate(root.get(), "victim", noting("victim", true));
    animate(root.get(), "short", noting("replaced", true));
    animate(root.get(), "short", noting("short", false));
    animate(root.get(), "self", [&] {
        root->clear_animation("victim");
        animate(root.get(), "self", noting("successor", false));
        root->note("self");
        return false;
    });

    EXPECT_TRUE(root->tick_animations(1));
    EXPECT_EQ(probe::journal(), "r:self r:short");
    EXPECT_EQ(root->find_animation("short"), nullptr);
    EXPECT_FALSE(root->tick_animations(2));
    EXPECT_EQ(probe::journal(), "r:successor");
}
