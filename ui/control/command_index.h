#pragma once

#include "ui/model/command.h"

#include <memory>
#include <unordered_map>

// Owns commands and finds them by name. Of two with one name the later is found; those without one are dropped.
class command_index
{
public:
    explicit command_index(std::vector<std::unique_ptr<command>> commands) : owned(std::move(commands))
    {
        std::erase_if(owned, [](const auto& c) { return !c->name() || !*c->name(); });
        for (const auto& c : owned)
            by_name[c->name()] = c.get();
    }

    command* find(const_substring name) const
    {
        const auto found = by_name.find(name.view());
        return found == by_name.end() ? nullptr : found->second;
    }

private:
    std::vector<std::unique_ptr<command>> owned;
    std::unordered_map<std::string_view, command*> by_name;
};
