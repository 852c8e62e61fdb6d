#include "base/path.h"
#include "base/unicode.h"
#include "px/gtk/application_state.h"
#include "px/gtk/native_window.h"

namespace
{

std::string or_app_name(std::string text)
{
    return text.empty() ? g_app_name : text;
}

void show_title(px_window_t* window, const std::string& text)
{
    // The name of a file may be any bytes, and GTK takes only UTF-8.
    if (window)
        gtk_window_set_title(window->toplevel, replace_invalid_utf8(text).c_str());
}

} // namespace

void px_set_window_title(px_window_t* window, const char* title)
{
    show_title(window, or_app_name(title));
}

void px_set_window_title(px_window_t* window, const char* title, const char* path, uint32_t flags, const char* suffix)
{
    std::string text = or_app_name((flags & px_title_full_path) && *path ? display_path(path) : title);
    if (flags & px_title_edited)
        text += " •";
    if (suffix && *suffix)
        text += std::string(" — ") + suffix;
    show_title(window, text);
}
