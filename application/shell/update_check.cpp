#include "application/shell/update_check.h"

#include "application/shell/http.h"
#include "base/build_info.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/thread.h"
#include "px/dialogs.h"
#include "px/main_queue.h"
#include "px/system_services.h"
#include "ui/settings/parsed_file.h"
#include "ui/settings/value_conversion.h"

bool g_update_check = true;

namespace
{

constexpr int64_t day_ms = 86'400'000;
int64_t g_next_check = 0;

void show_update_prompt(const std::string& url)
{
    if (px_show_message_ok_cancel(nullptr, "A new version of Corvane Text 2 is available, download now?",
                                  "Update Available", "Download"))
        px_open_url(url.c_str());
}

void update_check_thread(bool periodic)
{
    const std::string path = std::string(update_check_path()) + (periodic ? "&p=1" : "");
    std::string reply;
    http_request(update_check_host(), path.c_str(), "corvane-version-check/2.1", &reply);
    if (const std::string url = offered_update_url(reply); !url.empty())
        px_set_timeout([url] { show_update_prompt(url); }, 0);
}

} // namespace

void check_for_update(bool periodic)
{
    if (g_update_check && *update_check_host())
        thread().run([periodic] { update_check_thread(periodic); });
}

void maybe_check_for_update()
{
    const int64_t now = time_now_milliseconds();
    if (g_next_check == 0)
        g_next_check = now + day_ms;
    if (now < g_next_check)
        return;

    check_for_update(true);
    g_next_check += ((now - g_next_check) / day_ms + 1) * day_ms;
}

std::string offered_update_url(const std::string& reply)
{
    if (reply.empty())
    {
        log_helper() << "Unable to fetch update url contents";
        return "";
    }
    parsed_file parsed = parse_file_text(reply, "<data>");
    if (parsed.failure)
    {
        parsed.failure->operation = "parse notification";
        log_helper() << parsed.failure->format();
        return "";
    }

    int64_t latest_version = 0;
    std::string url;
    bool show = false;
    get_child(parsed.contents, "latest_version", &latest_version);
    get_child(parsed.contents, "update_url", &url);
    get_child(parsed.contents, std::string("show_") + platform_id, &show);

    // Anybody on the way can change the reply, and the desktop opens much more than web pages.
    const bool is_web_page = url.starts_with("http://") || url.starts_with("https://");
    return show && std::atoi(app_build_number()) < latest_version && is_web_page ? url : "";
}
