#include "ui/table/filter_state.h"

#include "ui/settings/value_conversion.h"

namespace
{

constexpr char choices_key[] = "selected_items";

} // namespace

void filter_state::record(const_substring filter_text, const_substring selected)
{
    choice newest(filter_text.str(), selected.str());
    std::erase_if(choices_, [&](const choice& c) { return c.first == newest.first; });
    choices_.push_front(std::move(newest));
    if (choices_.size() > capacity)
        choices_.pop_back();
}

value to_value(const filter_state& state)
{
    value_map map;
    set_child(map, choices_key, std::vector(state.choices_.begin(), state.choices_.end()));
    return map;
}

bool from_value(const value& v, filter_state* state)
{
    std::vector<filter_state::choice> stored;
    const bool complete = get_child(v, choices_key, &stored);
    state->choices_.assign(stored.end() - std::min(stored.size(), filter_state::capacity), stored.end());
    return complete;
}
