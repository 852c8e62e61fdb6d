#include "ui/theme/theme.h"

#include "base/log.h"
#include "px/texture.h"
#include "ui/control/control.h"
#include "ui/settings/load_value.h"
#include "ui/settings/settings.h"
#include "ui/theme/theme_file.h"

class theme::load_theme_callback : public load_value_callback
{
public:
    load_theme_callback(std::shared_ptr<theme*> loading, SP<settings> conditions)
        : loading(std::move(loading)), conditions(std::move(conditions))
    {}

    void value_loaded(const_substring, value& file, const std::vector<error>& errors) override
    {
        if (!*loading)
            return;
        (*loading)->errors_ = errors;
        (*loading)->load_from_value(file, conditions);
    }

private:
    const std::shared_ptr<theme*> loading;
    const SP<settings> conditions;
};

theme::theme() : self(std::make_shared<theme*>(this)) {}

theme::~theme()
{
    *self = nullptr;
    for (unsigned id : textures)
        px_release_texture(id);
}

void theme::load(const_substring name, SP<catalogue> packages, px_file_system* fs, SP<settings> conditions,
                 loaded_callback callback, void* data)
{
    file_system = fs;
    packages_ = std::move(packages);
    on_loaded = callback;
    on_loaded_data = data;
    load_and_merge_value(name, false, packages_.get(), fs,
                         std::make_unique<load_theme_callback>(self, std::move(conditions)));
}

void theme::load_from_value(const value& file, SP<settings> conditions)
{
    // The rules count as a load too, since a texture that is there already reports at once.
    ++pending_loads;
    rules_ = read_theme_file(file, conditions.get(), [this](const char* path) { return find_texture(path); });
    rules_by_class.clear();
    for (const rule& r : rules_)
        rules_by_class[r.selector.class_name].push_back(&r);
    texture_loaded();
}

void theme::apply(control* c, bool animate) const
{
    if (const auto found = rules_by_class.find(c->get_theme_class_name()); found != rules_by_class.end())
        apply_rules(found->second, c, animate);
}

unsigned theme::find_texture(const char* path)
{
    if (!*path || !packages_)
        return 0;
    const auto done = [](unsigned, void* context) {
        const std::unique_ptr<std::shared_ptr<theme*>> watch(static_cast<std::shared_ptr<theme*>*>(context));
        if (theme* loading = **watch)
            loading->texture_loaded();
    };
    string_buffer full_path;
    packages_->full_path(path, &full_path);
    ++pending_loads;
    return textures.emplace_back(px_load_texture(full_path.c_str(), file_system, done, new std::shared_ptr(self)));
}

void theme::texture_loaded()
{
    if (--pending_loads != 0)
        return;
    log_helper() << "theme loaded";
    if (on_loaded)
        on_loaded(on_loaded_data, this);
}
