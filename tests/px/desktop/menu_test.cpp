#include "px/menu.h"

#include "base/string_buffer.h"
#include "px/appearance.h"
#include "px/gtk/menu_bar.h"
#include "px/main_queue.h"
#include "tests/px/desktop/recording_window.h"

#include <X11/extensions/XInput2.h>
#include <gdk/gdkx.h>

#include <map>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

using lines = std::vector<std::string>;
using widget_list = c_ptr<GList, g_list_free>;

constexpr uint32_t control = px_modifier_control;
const menu_item_t separator{ "-" };

menu_item_t submenu(const char* caption, const char* mnemonic, std::vector<menu_item_t> items)
{
    return { .caption = caption, .mnemonic = mnemonic, .children = std::move(items) };
}

menu_item_t root(std::vector<menu_item_t> items)
{
    return { .children = std::move(items) };
}

std::vector<GtkWidget*> children(GtkWidget* container)
{
    std::vector<GtkWidget*> found;
    const widget_list list(gtk_container_get_children(GTK_CONTAINER(container)));
    for (GList* entry = list.get(); entry; entry = entry->next)
        found.push_back(GTK_WIDGET(entry->data));
    return found;
}

// The innermost menu on the screen, or null.
GtkWidget* open_menu()
{
    GtkWidget* found = nullptr;
    const widget_list windows(gtk_window_list_toplevels());
    for (GList* entry = windows.get(); entry; entry = entry->next)
    {
        GtkWidget* menu = gtk_bin_get_child(GTK_BIN(entry->data));
        if (GTK_IS_MENU(menu) && gtk_widget_get_mapped(menu) &&
            (!found || gtk_menu_shell_get_parent_shell(GTK_MENU_SHELL(menu)) == found))
            found = menu;
    }
    return found;
}

// The texts of all labels, with " | " before the keys.
std::string text_of(GtkWidget* widget)
{
    std::string text = GTK_IS_LABEL(widget) ? gtk_label_get_text(GTK_LABEL(widget)) : "";
    if (GTK_IS_CONTAINER(widget))
        for (GtkWidget* child : children(widget))
            text += (text.empty() ? "" : " | ") + text_of(child);
    return text;
}

// Such as "-", "[x] Wrap", "Recent >" and "(Save | Ctrl+S)", which is disabled.
std::string line_of(GtkWidget* item)
{
    std::string line = GTK_IS_SEPARATOR_MENU_ITEM(item) ? "-" : text_of(item);
    if (GTK_IS_CHECK_MENU_ITEM(item))
        line = (gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(item)) ? "[x] " : "[ ] ") + line;
    if (gtk_menu_item_get_submenu(GTK_MENU_ITEM(item)))
        line += " >";
    return gtk_widget_get_sensitive(item) || line == "-" ? line : '(' + line + ')';
}

lines lines_of(GtkWidget* menu)
{
    lines found;
    for (GtkWidget* item : children(menu))
        found.push_back(line_of(item));
    return found;
}

testing::AssertionResult menu_shows(const lines& expected)
{
    if (run_until([&] { return open_menu() && lines_of(open_menu()) == expected; }))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << (open_menu() ? testing::PrintToString(lines_of(open_menu())) : "no menu");
}

point screen_corner(GtkWidget* widget)
{
    int x = 0, y = 0, left = 0, top = 0;
    GtkWidget* toplevel = gtk_widget_get_toplevel(widget);
    gtk_widget_translate_coordinates(widget, toplevel, 0, 0, &x, &y);
    gdk_window_get_origin(gtk_widget_get_window(toplevel), &left, &top);
    return { double(left + x), double(top + y) };
}

double bottom_of(GtkWidget* widget)
{
    return screen_corner(widget).y + gtk_widget_get_allocated_height(widget);
}

// The number of windows below that of the widget, which the window manager does not look after.
ptrdiff_t height_on_desktop(GtkWidget* widget)
{
    Window root = 0, parent = 0, *list = nullptr;
    unsigned count = 0;
    XQueryTree(gdk_x11_get_default_xdisplay(), gdk_x11_get_default_root_xwindow(), &root, &parent, &list, &count);
    const c_ptr<Window, XFree> windows(list);
    return std::find(list, list + count,
                     gdk_x11_window_get_xid(gtk_widget_get_window(gtk_widget_get_toplevel(widget)))) -
           list;
}

void point_at_item(GtkWidget* menu, int index)
{
    const point at = screen_corner(children(menu).at(index));
    const auto move = [&](int dx) {
        return " mousemove " + std::to_string(int(at.x) + dx) + ' ' + std::to_string(int(at.y) + 10);
    };
    xdotool(move(12) + move(15));
}

void click_item(GtkWidget* menu, int index)
{
    point_at_item(menu, index);
    xdotool("click 1");
}

// A menu closes when the button that opened it comes up after half a second. So however long a busy machine takes over
// a click, its release is given the time of its press.
GdkFilterReturn make_clicks_brief(GdkXEvent* native, GdkEvent*, void* press_time)
{
    const XGenericEventCookie& cookie = static_cast<XEvent*>(native)->xcookie;
    if (cookie.type == GenericEvent && cookie.evtype == XI_ButtonPress)
        *static_cast<Time*>(press_time) = static_cast<XIDeviceEvent*>(cookie.data)->time;
    if (cookie.type == GenericEvent && cookie.evtype == XI_ButtonRelease)
        static_cast<XIDeviceEvent*>(cookie.data)->time = *static_cast<Time*>(press_time);
    return GDK_FILTER_CONTINUE;
}

class Menu : public desktop_test, protected px_menu_delegate
{
protected:
    void SetUp() override
    {
        desktop_test::SetUp();
        gdk_window_add_filter(nullptr, make_clicks_brief, &press_time);
        px_set_menu_delegate(this);
        px_set_menu(
            root({ submenu("File", "f", file_items), submenu("Help", "H", { { "About", "show_about_window" } }) }));
        window.emplace(point{ 560, 400 });
        window->show();
    }

    void TearDown() override
    {
        window.reset();
        gdk_window_remove_filter(nullptr, make_clicks_brief, &press_time);
        desktop_test::TearDown();
    }

    void update(const char* command, px_window_t* asking, menu_state_t* state, string_buffer* caption) override
    {
        EXPECT_EQ(asking, window->get());
        updated.push_back(command);
        const char* given = state->caption;
        if (states.contains(command))
            *state = states[command];
        if (*given == '\0')
            caption->append(std::string("Do ") + command);
        state->caption = *given ? given : caption->c_str();
    }

    void run(const char* command, px_window_t* asking) override
    {
        EXPECT_EQ(asking, window->get());
        EXPECT_EQ(open_menu(), nullptr);
        ran.push_back(command);
        if (command == std::string_view("exit"))
            px_destroy_window(asking);
    }

    GtkWidget* bar() const { return children(GTK_WIDGET(window->get()->column)).front(); }
    bool bar_comes_to(bool shown) const
    {
        return run_until([&] { return gtk_widget_get_mapped(bar()) == shown; });
    }

    // Returns when the menu has closed.
    void pop_up(std::vector<menu_item_t> items, std::function<void()> user)
    {
        px_set_timeout(std::move(user), 0);
        px_show_popup_menu(*window, { 100, 80 }, root(std::move(items)));
    }

    void take_picture(const std::string& name) const
    {
        if (!getenv("CORVANE_SCREENSHOTS"))
            return;
        run_for(500ms);
        const rect r = window->frame();
        screen_picture({ int(r.x1) - 10, int(r.y1) - 60, int(r.x2) + 10, int(r.y2) + 10 }).save(name);
    }

    const std::vector<menu_item_t> file_items = {
        { "New", "new_file", "n" },
        submenu("Recent", "r", { { "a_b.txt", R"(open {"index": 0})", "b" } }),
        { "Exit", "exit", "x" },
    };
    const lines file_lines = { "New", "Recent >", "Exit" };

    std::optional<recording_window> window;
    std::map<std::string, menu_state_t> states;
    lines updated, ran;
    Time press_time = 0;
};

} // namespace

TEST_F(Menu, HasTheColoursOfTheWindowUnlessTheDesktopHasHighContrast)
{
    const struct
    {
        const char* theme;
        bool dark;
        color bar;
        bool dark_dialogs;
    } cases[] = {
        { "Adwaita", true, { 19, 22, 30, 255 }, true },
        { "HighContrast", true, { 253, 253, 252, 255 }, false },
        { "Adwaita", true, { 19, 22, 30, 255 }, true },
        { "Adwaita", false, { 240, 238, 232, 255 }, false }, // as the other tests expect it
    };
    const auto has_dark_dialogs = [] {
        gboolean dark = false;
        g_object_get(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", &dark, nullptr);
        return bool(dark);
    };
    for (const auto& c : cases)
    {
        px_set_dark_appearance(c.dark);
        g_object_set(gtk_settings_get_default(), "gtk-theme-name", c.theme, nullptr);
        EXPECT_TRUE(window->shows({ 500, -5 }, c.bar)) << c.theme << c.dark;
        EXPECT_TRUE(run_until([&] { return has_dark_dialogs() == c.dark_dialogs; })) << c.theme << c.dark;
    }
}

TEST_F(Menu, RunsWhatIsChosenWithTheMouse)
{
    EXPECT_THAT(lines_of(bar()), ElementsAre("File >", "Help >"));
    EXPECT_THAT(updated, IsEmpty());
    click_item(bar(), 0);
    ASSERT_TRUE(menu_shows(file_lines));
    EXPECT_THAT(updated, ElementsAre("new_file", "exit"));
    point_at_item(open_menu(), 1); // a click that came late would close the submenu again
    ASSERT_TRUE(menu_shows({ "a_b.txt" }));
    take_picture("menu-nested");
    click_item(open_menu(), 0);
    EXPECT_THAT(ran, ElementsAre(R"(open {"index": 0})"));
    EXPECT_THAT(window->events_of(px_event_type::mouse_button), IsEmpty());
    EXPECT_THAT(window->events_of(px_event_type::focus_lost), IsEmpty());
}

TEST_F(Menu, TakesOnlyTheKeysThatTheWindowLeaves)
{
    states["new_file"].keys = { { 'n', control } };
    xdotool("key alt+f");
    ASSERT_TRUE(menu_shows({ "New | Ctrl+N", "Recent >", "Exit" }));
    window->forget();
    xdotool("key r b");
    EXPECT_THAT(window->events_of(px_event_type::character), IsEmpty());
    xdotool("key F10");
    xdotool("key Right");
    ASSERT_TRUE(menu_shows({ "About" }));
    xdotool("key Down Return ctrl+n");
    EXPECT_THAT(ran, ElementsAre(R"(open {"index": 0})", "show_about_window"));

    window->on_event = [](const px_event_t&) { return true; };
    xdotool("key alt+f F10");
    EXPECT_EQ(open_menu(), nullptr);
}

TEST_F(Menu, AsksForTheStateOfItsItemsEveryTimeItOpens)
{
    px_set_menu(root({ submenu("Edit", "e",
                               {
                                   separator,
                                   { "Undo", "undo" },
                                   { "Copy", "copy", "C" },
                                   separator,
                                   { "Secret", "secret" },
                                   { "Nothing" },
                                   separator,
                                   { "", "save" },
                                   { "Upper Case", "upper" },
                                   { "Go", "go" },
                                   { .caption = "Word Wrap", .command = "wrap", .checkbox = true },
                                   { "Not \377 UTF-8 <b>", "odd" },
                                   separator,
                                   { "Secret", "secret" },
                               }) }));
    states = {
        { "undo", { .enabled = false, .visible = false } },
        { "copy", { .keys = { { px_key_insert, control } } } },
        { "secret", { .visible = false } },
        { "save", { .enabled = false, .keys = { { px_key_f1 + 4, control | px_modifier_shift } } } },
        { "upper", { .keys = { { 'k', control }, { 'u', control } } } },
        { "go", { .checked = true, .keys = { { .character = 'g' } } } },
        { "wrap", { .checked = true } },
    };
    xdotool("key alt+e");
    EXPECT_TRUE(menu_shows({ "Undo | Ctrl+Z", "Copy | Ctrl+Insert", "-", "(Do save | Ctrl+Shift+F5)",
                             "Upper Case | Ctrl+K, Ctrl+U", "[x] Go | g", "[x] Word Wrap", "Not \uFFFD UTF-8 <b>" }));
    take_picture("menu-states");

    states.clear();
    xdotool("key Escape alt+e");
    EXPECT_TRUE(menu_shows({ "Undo | Ctrl+Z", "Copy | Ctrl+C", "-", "Secret", "-", "Do save", "Upper Case", "Go",
                             "[ ] Word Wrap", "Not \uFFFD UTF-8 <b>", "-", "Secret" }));
    EXPECT_THAT(ran, IsEmpty());
}

TEST_F(Menu, WithoutADelegateIsShownAsGiven)
{
    px_set_menu_delegate(nullptr);
    pop_up({ { "Nothing" }, { "Undo", "undo" } }, [] {
        EXPECT_TRUE(menu_shows({ "Nothing", "Undo" }));
        xdotool("key Up Return");
    });
    EXPECT_THAT(ran, IsEmpty());
}

TEST_F(Menu, ANewTreeWaitsForAnOpenMenuAndReachesOnlyEditorWindows)
{
    xdotool("key alt+f");
    ASSERT_TRUE(menu_shows(file_lines));
    px_set_menu(root({ submenu("Tools", "t", { { "Build", "build" } }) }));
    xdotool("key n");
    EXPECT_THAT(ran, ElementsAre("new_file"));
    EXPECT_THAT(lines_of(bar()), ElementsAre("Tools >"));

    for (uint32_t flags : { 0u, px_window_secondary, px_window_modal, px_window_popup })
        EXPECT_EQ(recording_window({ 200, 100 }, flags).get()->menu_bar->height() > 0, flags == 0) << flags;
}

TEST_F(Menu, AHiddenBarComesOutForATapOnAlt)
{
    px_set_auto_hide_menu(*window, true);
    EXPECT_TRUE(px_get_auto_hide_menu(*window));
    ASSERT_TRUE(bar_comes_to(false));

    for (const std::string& no_tap : lines{ "key alt+Left", "key alt+q", "key ctrl+Alt_L",
                                            window->move_to(50, 50) + "keydown alt click 1 keyup alt" })
    {
        xdotool(no_tap);
        EXPECT_FALSE(gtk_widget_get_visible(bar())) << no_tap;
    }
    for (const char* dismissal : { "key alt", "key a", "click 1" })
    {
        xdotool("key alt");
        EXPECT_TRUE(bar_comes_to(true));
        xdotool(dismissal);
        EXPECT_TRUE(bar_comes_to(false)) << dismissal;
    }
    px_set_auto_hide_menu(*window, false);
    EXPECT_TRUE(bar_comes_to(true));
}

TEST_F(Menu, AHiddenBarOpensItsMenusAndHidesAgain)
{
    px_set_auto_hide_menu(*window, true);
    for (const char* keys : { "key alt+f", "key F10", "key alt alt+f" })
    {
        ASSERT_TRUE(bar_comes_to(false)) << keys;
        xdotool(keys);
        ASSERT_TRUE(menu_shows(file_lines)) << keys;
        EXPECT_TRUE(run_until([&] { return screen_corner(open_menu()).y == bottom_of(children(bar()).front()); }))
            << keys;
        take_picture("menu-revealed");
        click_item(open_menu(), 0);
    }
    EXPECT_TRUE(bar_comes_to(false));
    EXPECT_EQ(ran.size(), 3u);
}

TEST_F(Menu, APopUpReturnsAfterItsCommandHasRun)
{
    window->on_event = [&](const px_event_t& event) {
        if (event.type != px_event_type::mouse_button || event.mouse_button.button != px_button_t::right)
            return false;
        pop_up(file_items, [&] {
            xdotool("mouseup 3");
            ASSERT_TRUE(menu_shows(file_lines));
            const point offset = screen_corner(open_menu()) - point{ window->frame().x1, window->frame().y1 };
            EXPECT_NEAR(offset.x, 100, 2);
            EXPECT_NEAR(offset.y, 80, 2);
            take_picture("menu-pop-up");
            click_item(open_menu(), 0);
        });
        EXPECT_THAT(ran, ElementsAre("new_file"));
        return true;
    };
    xdotool(window->move_to(100, 80) + "mousedown 3");
    EXPECT_EQ(ran.size(), 1u);

    pop_up(file_items, [] { xdotool("key Escape"); });
    pop_up(file_items, [&] { xdotool(window->move_to(20, 20) + "click 1"); });
    pop_up(file_items, [] { xdotool("key r b"); });
    EXPECT_THAT(ran, ElementsAre("new_file", R"(open {"index": 0})"));
    EXPECT_THAT(window->events_of(px_event_type::focus_lost), IsEmpty());
}

TEST_F(Menu, TheClickThatClosesAPopUpBeginsNoDoubleClickUnlessItHitsAnItem)
{
    g_object_set(gtk_settings_get_default(), "gtk-double-click-time", 600'000, nullptr);
    pop_up(file_items, [&] {
        EXPECT_TRUE(menu_shows(file_lines));
        xdotool(window->move_to(20, 20) + "click 1");
    });
    window->forget();
    xdotool("click 1");
    ASSERT_TRUE(window->wait_for(px_event_type::mouse_button));
    EXPECT_EQ(window->events_of(px_event_type::mouse_button)[0].mouse_button.action, px_button_action_t::single_click);

    // But one on an item does, and the second is not for what lies behind the menu.
    pop_up(file_items, [&] {
        EXPECT_TRUE(menu_shows(file_lines));
        click_item(open_menu(), 0);
    });
    window->forget();
    xdotool("click 1 " + window->move_to(20, 20) + "click 1");
    ASSERT_TRUE(window->wait_for(px_event_type::mouse_button, 3));
    EXPECT_EQ(std::ranges::count_if(window->events_of(px_event_type::mouse_button),
                                    [](auto& e) { return e.mouse_button.action != px_button_action_t::released; }),
              1);
    gtk_settings_reset_property(gtk_settings_get_default(), "gtk-double-click-time");
}

TEST_F(Menu, APopUpShowsAnItemWithoutACommandAsARemark)
{
    pop_up({ { "(No Suggestions)" }, { "" }, { "Go", "go" } }, [] {
        EXPECT_TRUE(menu_shows({ "((No Suggestions))", "Go" }));
        xdotool("key Escape");
    });
}

TEST_F(Menu, TheWindowHearsOfAFocusThatLeftWhileAMenuWasOpen)
{
    recording_window other;
    pop_up(file_items, [&] {
        settle();
        px_show_window(other);
        EXPECT_TRUE(run_until([&] { return run_command("xdotool getwindowfocus") == other.id(); }));
        xdotool("key Escape");
    });
    EXPECT_TRUE(window->wait_for(px_event_type::focus_lost));
}

TEST_F(Menu, IsCoveredByNoPopUpWindow)
{
    const auto expect_in_front = [](GtkWidget* menu) {
        recording_window popup({ 50, 50 }, px_window_popup);
        popup.show();
        EXPECT_GT(height_on_desktop(menu), height_on_desktop(popup.get()->view));
    };
    xdotool("key alt+f r");
    ASSERT_TRUE(menu_shows({ "a_b.txt" }));
    expect_in_front(gtk_menu_shell_get_parent_shell(GTK_MENU_SHELL(open_menu())));
    xdotool("key Escape Escape");

    pop_up(file_items, [&] {
        ASSERT_TRUE(menu_shows(file_lines));
        expect_in_front(open_menu());
        xdotool("key Escape");
    });
}

TEST_F(Menu, ItsWindowMayCloseAtAnyMoment)
{
    const auto close_under_menu = [&] {
        EXPECT_TRUE(menu_shows(file_lines));
        px_destroy_window(*window);
    };
    const std::function<void()> ways[] = {
        [] { xdotool("key alt+f x"); },
        [&] { pop_up(file_items, [] { xdotool("key x"); }); },
        [&] { pop_up(file_items, close_under_menu); },
        [&] {
            xdotool("key alt+f");
            close_under_menu();
        },
    };
    for (const auto& close : ways)
    {
        close();
        EXPECT_EQ(window->get(), nullptr);
        EXPECT_EQ(open_menu(), nullptr);

        window.emplace();
        window->show();
        xdotool(window->move_to(10, 10) + "click 1 key a");
        EXPECT_TRUE(window->wait_for(px_event_type::mouse_button));
        EXPECT_TRUE(window->wait_for(px_event_type::character));
    }
    EXPECT_THAT(ran, ElementsAre("exit", "exit"));
}
