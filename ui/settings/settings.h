#pragma once

#include "base/callback_list.h"
#include "base/ref_counted.h"
#include "ui/settings/value.h"

// One layer of named values, stacked on parent layers that answer for the keys it lacks. It belongs to the main thread
// and is always held by an SP.
class settings : public ref_counted
{
public:
    settings();
    explicit settings(value_map values);

    // Looks in this layer, then in the parents from the last added to the first, each with all its ancestors.
    // The pointer is valid until that entry changes.
    const value* find(const std::string& key) const;
    bool has(const std::string& key) const { return find(key) != nullptr; }
    // Removes the key from this layer only.
    void erase(const std::string& key);

    // Ignores a layer that is a direct parent already, and one that would make this layer its own ancestor.
    void add_parent(SP<settings> parent);
    void clear_parents();
    bool has_parent(const SP<settings>& layer) const; // looks at the direct parents only

    void add_on_change(const void* owner, std::function<void()> callback);
    void clear_on_change(const void* owner);
    // Runs this layer's callbacks, then those of every layer stacked on it. Nothing announces a change by itself:
    // whoever changes the values or the parents calls this afterwards.
    void notify_change();

    value_map values;

private:
    ~settings() override;

    bool stands_on(const settings* layer) const;

    callback_list<> on_change;
    std::vector<SP<settings>> parents;
    tagged_list<settings*> children;
};
