#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

// Entries in the order of their registration, each under its owner's tag, that may change while they are being visited:
// one that is removed meanwhile is skipped, one that is added waits for the next time. Even the list may be destroyed.
template <class Entry>
class tagged_list
{
    struct slot
    {
        const void* tag;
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

    void add(const void* tag, Entry entry) { slots.push_back(std::make_shared<slot>(slot{ tag, std::move(entry) })); }

    // Removes every entry with this tag.
    void remove(const void* tag)
    {
        remove_if([tag](const void* owner, const Entry&) { return owner == tag; });
    }
    template <class Predicate>
    void remove_if(Predicate condemned)
    {
        // The entries are destroyed only once the list is whole again, since what they own may come back to it.
        const snapshot before = take_snapshot();
        std::erase_if(slots, [&](const auto& s) { return s->removed = condemned(s->tag, s->entry); });
    }
    void clear()
    {
        remove_if([](const void*, const Entry&) { return true; });
    }

    bool empty() const { return slots.empty(); }
    bool contains(const void* tag) const
    {
        return std::ranges::any_of(slots, [tag](const auto& s) { return s->tag == tag; });
    }

    snapshot take_snapshot() const { return { slots }; }
    template <class Visitor>
    void for_each(Visitor visit) const
    {
        take_snapshot().for_each(visit);
    }

private:
    std::vector<std::shared_ptr<slot>> slots;
};

// Such a list of functions.
template <class... Args>
class callback_list : public tagged_list<std::function<void(Args...)>>
{
public:
    void call(Args... args) const
    {
        this->for_each([&](const auto& callback) { callback(args...); });
    }
};
