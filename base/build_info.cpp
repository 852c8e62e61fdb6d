#include "base/build_info.h"

#include <string>

const char* app_build_number()
{
    return "2221";
}

const char* app_version()
{
    return app_build_number();
}

const char* app_public_version()
{
    return "2.0.2";
}

int app_build_year()
{
    return 2013;
}

int app_build_month()
{
    return 7;
}

int app_build_day()
{
    return 8;
}

const char* update_check_channel()
{
    return "stable";
}

const char* update_check_host()
{
    return CORVANE_UPDATE_HOST;
}

const char* update_check_path()
{
    static const std::string path = [] {
        std::string joined;
        for (const char* part : { "/updates/2/", update_check_channel(), "/updatecheck?version=", app_build_number(),
                                  "&platform=", platform_id, "&arch=", architecture_name })
            joined += part;
        return joined;
    }();
    return path.c_str();
}
