#include "ui/settings/platform_variants.h"

#include "base/build_info.h"
#include "base/path.h"

namespace
{

constexpr char user_package[] = "User/";

} // namespace

void scan_with_platform_variants(const catalogue* cat, const_substring name, bool include_user_subfolders,
                                 std::vector<const catalogue::file*>* out)
{
    const const_substring ext = extension(name);
    if (ext.empty())
        return;
    const const_substring stem(name.begin(), ext.begin() - 1);
    const std::string variant = stem.str() + " (" + platform_name + ")." + ext.str();
    const std::string user_path = user_package_path(name);

    const auto is_left_out = [&](const catalogue::file* f) {
        string_buffer buffer;
        const const_substring path = f->relative_path(&buffer);
        return !include_user_subfolders && path.begins_with(user_package) && path != user_path;
    };
    const size_t first = out->size();
    cat->root()->for_each_file([&](const catalogue::file* f) {
        if ((f->name != name && f->name != variant) || is_left_out(f))
            return;
        const bool follows_its_variant = f->name == name && out->size() > first && out->back()->parent == f->parent;
        out->insert(follows_its_variant ? out->end() - 1 : out->end(), f);
    });
}

std::string user_package_path(const_substring name)
{
    return user_package + name.str();
}
