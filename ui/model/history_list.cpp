#include "ui/model/history_list.h"

void history_list::commit_entry(std::string entry)
{
    // A field would fall back from it to the newest entry that there is.
    if (entry.size() > longest_entry && (flags & keep_text))
        return;
    if ((flags & drop_duplicates) && !entries.empty())
        if (auto older = std::find(entries.begin() + 1, entries.end(), entry); older != entries.end())
            entries.erase(older);

    bool is_newest = !entries.empty() && entries.front() == entry;
    if (!is_newest && entry.size() <= longest_entry && (!entry.empty() || (flags & allow_empty)))
        entries.push_front(std::move(entry));
    if (entries.size() > capacity)
        entries.pop_back();
    notify(!(flags & keep_text));
}

void history_list::remove_entry(std::string entry)
{
    entries.erase(std::remove(entries.begin(), entries.end(), entry), entries.end());
}

void history_list::clear()
{
    entries.clear();
    notify(true);
}

void history_list::notify(bool clear_text) const
{
    listeners.for_each([clear_text](listener* l) { l->entry_committed(clear_text); });
}

value to_value(const history_list& list)
{
    return value_array(list.begin(), list.end());
}

bool from_value(const value& v, history_list* out)
{
    out->entries.clear();
    if (!v.is_array())
        return false;
    for (const value& element : v.as_vector())
        if (element.is_string() && element.as_string().size() <= history_list::longest_entry)
            out->entries.push_back(element.as_string());
    while (out->size() > history_list::capacity)
        out->entries.pop_front();
    out->notify(!(out->flags & history_list::keep_text));
    return true;
}
