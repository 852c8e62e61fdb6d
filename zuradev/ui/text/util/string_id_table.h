#pragma once

#include "base/memory_arena.h"

#include <cstdint>
#include <iosfwd>
#include <memory>

// Stores each distinct text once, so that texts of one table are equal exactly when their pointers are. Not locked.
class StringIdTable
{
public:
    // The bytes of the text follow the record.
    struct Entry
    {
        const_substring text() const
        {
            auto* bytes = reinterpret_cast<const char*>(this + 1);
            return { bytes, bytes + length };
        }

        int32_t id; // 0, 1, 2, ... in the order of arrival: fit to index an array
        int32_t length;
    };

    // Entries are made in the arena, and live as long as it does.
    explicit StringIdTable(memory_arena& arena);
    // Starts with the very entries of the source, and numbers its own after them.
    StringIdTable(const StringIdTable& source, memory_arena& arena);
    StringIdTable(const StringIdTable&) = delete;
    StringIdTable& operator=(const StringIdTable&) = delete;
    ~StringIdTable();

    // Adds the text when it is new. Never null.
    const Entry* lookup(const_substring text);

private:
    struct EntryHash;
    struct EntrySet;

    const std::unique_ptr<EntrySet> entries;
    memory_arena& arena;
};

// Null is no string, which is not the same as the empty one.
using InternedString = const StringIdTable::Entry*;

std::ostream& operator<<(std::ostream& out, InternedString string);
std::wostream& operator<<(std::wostream& out, InternedString string);
