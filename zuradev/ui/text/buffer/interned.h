#pragma once

#include "base/substring.h"

#include <set>
#include <string>

// A name in a NamePool, or none. It is as cheap to copy and to compare as a pointer.
class Interned
{
public:
    Interned() = default;

    explicit operator bool() const { return pooled != nullptr; }
    // Empty for none.
    const std::string& str() const
    {
        static const std::string none;
        return pooled ? *pooled : none;
    }

    bool operator==(const Interned&) const = default;
    // By the text, so that what is ordered by names is in the same order in every run.
    bool operator<(const Interned& other) const { return str() < other.str(); }

private:
    friend class NamePool;
    explicit Interned(const std::string* pooled) : pooled(pooled) {}

    const std::string* pooled = nullptr;
};

// Holds one copy of every name that it is given, for as long as it lives.
class NamePool
{
public:
    Interned intern(const_substring name)
    {
        auto known = names.find(name.view());
        return Interned(&*(known != names.end() ? known : names.insert(name.str()).first));
    }

private:
    std::set<std::string, std::less<>> names;
};
