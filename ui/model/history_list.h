#pragma once

#include "base/callback_list.h"
#include "ui/settings/value.h"

#include <deque>

// The last texts that were entered in a field, newest first.
class history_list
{
public:
    static constexpr size_t capacity = 128;
    // In bytes. What is longer is not kept, since every start and every save of the session goes through all of it.
    static constexpr size_t longest_entry = 16 * 1024;

    enum flag : unsigned
    {
        keep_text = 1,       // a field goes on showing what was committed
        drop_duplicates = 2, // an entry that is committed again moves to the front
        allow_empty = 4,
    };

    class listener
    {
    public:
        virtual ~listener() = default;
        // The field is to be emptied, or else to show the newest entry.
        virtual void entry_committed(bool clear_text) = 0;
    };

    explicit history_list(unsigned flags) : flags(flags) {}

    void add_listener(listener* l) { listeners.add(l, l); }
    void remove_listener(listener* l) { listeners.remove(l); }

    // The listeners are told even when the entry is not added: when it is the newest already, or empty.
    void commit_entry(std::string entry);
    // Removes every equal entry, and tells nobody.
    void remove_entry(std::string entry);
    void clear();

    bool empty() const { return entries.empty(); }
    size_t size() const { return entries.size(); }
    const std::string& operator[](size_t age) const { return entries[age]; }
    auto begin() const { return entries.begin(); }
    auto end() const { return entries.end(); }

    friend bool from_value(const value& v, history_list* out);

private:
    void notify(bool clear_text) const;

    std::deque<std::string> entries; // never more than the capacity
    unsigned flags;
    tagged_list<listener*> listeners;
};

// An array of strings. Reading replaces the entries, skips what is no string or too long, and empties the list for a
// non-array.
value to_value(const history_list& list);
bool from_value(const value& v, history_list* out);
