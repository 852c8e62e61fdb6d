#include "zuradev/ui/text/render/theme_images.h"

#include "base/unicode.h"
#include "px/main_queue.h"
#include "px/shared_file_system.h"
#include "px/texture.h"
#include "zuradev/ui/text/files/file_manager.h"

#include <map>

namespace
{

constexpr int retryMilliseconds = 16;

struct texture_load_info
{
    unsigned texture = 0;
    std::vector<std::function<void()>> waiting;
};

// Never destroyed: a load may end, and holds its waiting views, while the program does.
auto& images = *new std::map<std::string, texture_load_info>;

void announce(unsigned texture, void* context)
{
    // An image that somebody else has begun to load is announced at once, and not again when it is there.
    if (!px_texture_loaded(texture))
        return px_set_timeout([=] { announce(texture, context); }, retryMilliseconds);

    auto* info = static_cast<texture_load_info*>(context);
    info->texture = texture;
    for (const auto& callback : std::exchange(info->waiting, {}))
        callback();
}

std::string realPath(const std::string& name)
{
    const std::string path = "Packages/Theme - Default/" + name + ".png";
    const std::wstring real =
        zevur::FileManager::instance()->getRealPath(convert_utf8_to_wstring(path.data(), path.size()));
    return convert_wstring_to_utf8(real.data(), real.size());
}

} // namespace

unsigned themeImage(const std::string& name, std::function<void()> whenLoaded)
{
    const auto [entry, isNew] = images.try_emplace(name);
    texture_load_info& info = entry->second;
    if (isNew)
        px_load_texture(realPath(name).c_str(), g_fs, announce, &info);
    if (!info.texture && whenLoaded)
        info.waiting.push_back(std::move(whenLoaded));
    return info.texture;
}
