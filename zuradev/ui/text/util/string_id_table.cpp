#include "zuradev/ui/text/util/string_id_table.h"

#include "base/hash.h"
#include "base/unicode.h"

#include <sparsehash/dense_hash_set>

#include <ostream>

namespace
{
constexpr uint32_t hashSeed = 7;
constexpr size_t entryAlignment = 8;

InternedString writeEntry(void* memory, size_t id, const_substring text)
{
    auto* entry = new (memory) StringIdTable::Entry{ int32_t(id), int32_t(text.size()) };
    std::ranges::copy(text, reinterpret_cast<char*>(entry + 1));
    return entry;
}
} // namespace

struct StringIdTable::EntryHash
{
    size_t operator()(const Entry* entry) const { return murmurhash2(entry->text().data(), entry->length, hashSeed); }
    bool operator()(const Entry* a, const Entry* b) const { return a == b || (a && b && a->text() == b->text()); }
};

struct StringIdTable::EntrySet : google::dense_hash_set<const Entry*, EntryHash, EntryHash>
{
    EntrySet() { set_empty_key(nullptr); }
};

StringIdTable::StringIdTable(memory_arena& arena) : entries(std::make_unique<EntrySet>()), arena(arena) {}

StringIdTable::StringIdTable(const StringIdTable& source, memory_arena& arena)
    : entries(std::make_unique<EntrySet>(*source.entries)), arena(arena)
{}

StringIdTable::~StringIdTable() = default;

InternedString StringIdTable::lookup(const_substring text)
{
    size_t size = sizeof(Entry) + text.size();
    string_buffer probe;
    probe.resize(size);
    if (auto known = entries->find(writeEntry(probe.data(), 0, text)); known != entries->end())
        return *known;
    return *entries->insert(writeEntry(arena.alloc(entryAlignment, size), entries->size(), text)).first;
}

std::ostream& operator<<(std::ostream& out, InternedString string)
{
    return string ? out << string->text() : out << "(null)";
}

std::wostream& operator<<(std::wostream& out, InternedString string)
{
    return out << (string ? convert_utf8_to_wstring(string->text().data(), string->text().size()) : L"(null)");
}
