#include "ui/settings/settings.h"

#include "base/guarded.h"

settings::settings() = default;

settings::settings(value_map values) : values(std::move(values)) {}

settings::~settings()
{
    clear_parents();
}

const value* settings::find(const std::string& key) const
{
    if (const auto own = values.find(key); own != values.end())
        return &own->second;
    for (auto parent = parents.rbegin(); parent != parents.rend(); ++parent)
        if (const value* inherited = (*parent)->find(key))
            return inherited;
    return nullptr;
}

void settings::erase(const std::string& key)
{
    values.erase(key);
}

void settings::add_parent(SP<settings> parent)
{
    if (has_parent(parent) || parent->stands_on(this))
        return;
    parent->children.add(this, this);
    parents.push_back(std::move(parent));
}

void settings::clear_parents()
{
    for (const SP<settings>& parent : std::exchange(parents, {}))
        parent->children.remove(this);
}

bool settings::has_parent(const SP<settings>& layer) const
{
    return std::ranges::find(parents, layer) != parents.end();
}

// Whether the layer is this one or among its ancestors.
bool settings::stands_on(const settings* layer) const
{
    return layer == this || std::ranges::any_of(parents, [layer](const auto& p) { return p->stands_on(layer); });
}

void settings::add_on_change(const void* owner, std::function<void()> callback)
{
    on_change.add(owner, std::move(callback));
}

void settings::clear_on_change(const void* owner)
{
    on_change.remove(owner);
}

void settings::notify_change()
{
    const SP<settings> self(this); // a callback may let go of the layer
    on_change.for_each([](const auto& callback) { guarded(callback); });
    children.for_each([](settings* child) { child->notify_change(); });
}
