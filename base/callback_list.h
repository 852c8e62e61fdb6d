#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

// Entries in the order of their registration, each under its owner's tag, that may change while they are being visited:
// one that is removed meanwhile is skipped, one that is added waits for the next time. Even the list may be destroyed.
template <class Entry>
class tagged_list
{
    struct slot
    {
        const uint64_t number;
        Entry entry;
        bool removed = false;
    };

public:
    // The entries of one moment, for a visit that takes several rounds.
    struct snapshot
    {
        template <class Visitor>
        void for_each(Visitor visit) const
        {
            for (const auto& s : slots)
                if (!s->removed)
                    visit(s->entry);
        }

        std::vector<std::shared_ptr<slot>> slots;
    };

    tagged_list() = default;
    tagged_list(const tagged_list&) = delete;
    tagged_list& operator=(const tagged_list&) = delete;
    ~tagged_list() { clear(); }

    void add(const void* tag, Entry entry)
    {
        slots.emplace(tag, std::make_shared<slot>(slot{ next_number++, std::move(entry) }));
    }

    // Removes every entry with this tag.
    void remove(const void* tag)
    {
        const auto [first, last] = slots.equal_range(tag);
        remove(first, last, [](const Entry&) { return true; });
    }
    template <class Predicate>
    void remove_if(Predicate condemned)
    {
        remove(slots.begin(), slots.end(), condemned);
    }
    void clear()
    {
        remove_if([](const Entry&) { return true; });
    }

    bool empty() const { return slots.empty(); }
    bool contains(const void* tag) const { return slots.contains(tag); }

    snapshot take_snapshot() const
    {
        snapshot all;
        all.slots.reserve(slots.size());
        for (const auto& [tag, s] : slots)
            all.slots.push_back(s);
        std::ranges::sort(all.slots, {}, [](const auto& s) { return s->number; });
        return all;
    }
    template <class Visitor>
    void for_each(Visitor visit) const
    {
        take_snapshot().for_each(visit);
    }

private:
    using slot_map = std::multimap<const void*, std::shared_ptr<slot>>;

    template <class Predicate>
    void remove(typename slot_map::iterator first, typename slot_map::iterator last, Predicate condemned)
    {
        // They are destroyed only once the list is whole again, since what they own may come back to it.
        snapshot former;
        while (first != last)
            if (condemned(first->second->entry))
            {
                first->second->removed = true;
                former.slots.push_back(std::move(first->second));
                first = slots.erase(first);
            }
            else
                ++first;
    }

    slot_map slots; // by tag, since thousands may leave, one after the other
    uint64_t next_number = 0;
};

// Functions that are all called with the same arguments.
template <class... Args>
class callback_list : public tagged_list<std::function<void(Args...)>>
{
public:
    void call(Args... args) const
    {
        this->for_each([&](const auto& callback) { callback(args...); });
    }
};
