#include "px/appearance.h"

#include "px/detail/c_ptr.h"
#include "px/main_queue.h"

#include <gtk/gtk.h>

#include <string>
#include <utility>

namespace
{

// GTK looks a name up in all styles, so these must be names that no theme has.
constexpr char dark_colors[] = R"(
@define-color corvane_bar #13161E;
@define-color corvane_card #212633;
@define-color corvane_edge #394055;
@define-color corvane_text #C2C9D8;
@define-color corvane_dim #9AA4B8;
@define-color corvane_strong #F3F5FA;
@define-color corvane_sheen_begin #22384D;
@define-color corvane_sheen_end #312E58;
)";

constexpr char light_colors[] = R"(
@define-color corvane_bar #F0EEE8;
@define-color corvane_card #FFFFFF;
@define-color corvane_edge #CFCBBF;
@define-color corvane_text #39404E;
@define-color corvane_dim #575E6D;
@define-color corvane_strong #141824;
@define-color corvane_sheen_begin #DDF1F3;
@define-color corvane_sheen_end #E9E4FA;
)";

constexpr char menu_style[] = R"(
menubar {
    background: @corvane_bar;
    color: @corvane_text;
    box-shadow: none;
    padding: 1px 4px;
}
menu {
    background: @corvane_card;
    color: @corvane_text;
    border: 1px solid @corvane_edge;
    border-radius: 0;
    padding: 5px;
}
menuitem {
    color: @corvane_text;
    min-height: 16px;
    padding: 4px 8px;
    border-radius: 9px 2px 9px 2px;
}
menuitem:hover {
    color: @corvane_strong;
    background: linear-gradient(to right, @corvane_sheen_begin, @corvane_sheen_end);
    box-shadow: none;
}
menuitem .dim-label {
    color: @corvane_dim;
    opacity: 1;
}
menuitem:disabled, menuitem:disabled .dim-label {
    color: alpha(@corvane_dim, 0.45);
}
menu > arrow {
    color: @corvane_text;
    background: @corvane_card;
    border-color: @corvane_edge;
}
menu > arrow:disabled {
    color: alpha(@corvane_dim, 0.45);
}
menu separator {
    background: @corvane_edge;
    min-height: 1px;
    margin: 4px 8px;
}
)";

constexpr char question_style[] = R"(
messagedialog {
    background: @corvane_card;
    color: @corvane_text;
}
messagedialog button {
    background: @corvane_card;
    color: @corvane_text;
    border-color: @corvane_edge;
    box-shadow: none;
    text-shadow: none;
}
messagedialog button:hover, messagedialog button:focus {
    color: @corvane_strong;
    background: linear-gradient(to right, @corvane_sheen_begin, @corvane_sheen_end);
}
)";

// GTK reads all of its theme again for the other variant, which only file dialogs show. The first frame goes before
// that.
constexpr int variant_delay_ms = 200;

bool g_dark = false;

bool has_high_contrast(GtkSettings* desktop)
{
    char* theme = nullptr;
    g_object_get(desktop, "gtk-theme-name", &theme, nullptr);
    const c_ptr<char, g_free> owned(theme);
    return theme && std::string_view(theme).starts_with("HighContrast");
}

void choose_variant()
{
    constexpr char variant[] = "gtk-application-prefer-dark-theme";
    GtkSettings* const desktop = gtk_settings_get_default();
    const gboolean wanted = g_dark && !has_high_contrast(desktop);
    gboolean current = false;
    g_object_get(desktop, variant, &current, nullptr);
    if (wanted != current)
        g_object_set(desktop, variant, wanted, nullptr);
}

void apply_style(GtkSettings* desktop, GtkCssProvider* style)
{
    std::string css;
    if (!has_high_contrast(desktop))
        css.append(g_dark ? dark_colors : light_colors).append(menu_style).append(question_style);
    gtk_css_provider_load_from_data(style, css.c_str(), -1, nullptr);
    px_set_timeout(choose_variant, variant_delay_ms);
}

} // namespace

void px_set_dark_appearance(bool dark)
{
    GdkScreen* const screen = gdk_screen_get_default();
    static GtkCssProvider* style = nullptr;
    if (!screen || (std::exchange(g_dark, dark) == dark && style))
        return;

    GtkSettings* const desktop = gtk_settings_get_for_screen(screen);
    if (!style)
    {
        style = gtk_css_provider_new();
        gtk_style_context_add_provider_for_screen(screen, GTK_STYLE_PROVIDER(style),
                                                  GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
        const auto on_other_theme = [](GtkSettings* changed, GParamSpec*, void* own) {
            apply_style(changed, static_cast<GtkCssProvider*>(own));
        };
        g_signal_connect(desktop, "notify::gtk-theme-name", G_CALLBACK(+on_other_theme), style);
    }
    apply_style(desktop, style);
}
