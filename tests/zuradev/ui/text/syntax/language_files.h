// For tests of language files: property lists without their clutter, scopes, and damage to caches.
#pragma once

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/cache_file.h"
#include "zuradev/ui/text/scope/name_stack.h"

#include <gtest/gtest.h>

namespace xml
{

// Keys with their values. A value that is no element yet becomes a string.
using Entries = std::vector<std::pair<std::string, std::string>>;

inline std::string element(const std::string& value)
{
    return value.starts_with('<') ? value : "<string>" + value + "</string>";
}

inline std::string dict(const Entries& entries)
{
    std::string text = "<dict>";
    for (const auto& [key, value] : entries)
        text += "<key>" + key + "</key>" + element(value);
    return text + "</dict>";
}

inline std::string array(const std::vector<std::string>& values)
{
    std::string text = "<array>";
    for (const std::string& value : values)
        text += element(value);
    return text + "</array>";
}

inline std::string plist(const std::string& top)
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">" + top + "</plist>\n";
}

} // namespace xml

// Interns scopes as a lexer would.
class ScopeTable
{
public:
    NameStack operator()(const std::string& names) { return table.lookup(names + ' '); }

private:
    memory_arena arena{ 1024 };
    StringIdTable table{ arena };
};

// Runs one of the engine's services until the end of the scope.
template <class Service>
struct Running
{
    Running() { Service::startup(); }
    ~Running() { Service::shutdown(); }
    Service* operator->() const { return Service::instance(); }
};

// What a cache file holds inside its container.
inline std::string cacheBody(const std::string& path, uint32_t version)
{
    BinaryInputStream in;
    EXPECT_TRUE(readFromFileCompressed(fromUtf8(path), version, in)) << path;
    return in.take(in.remaining()).str();
}

inline void writeCacheBody(const std::string& path, uint32_t version, const std::string& body)
{
    BinaryOutputStream out;
    out.append(body.data(), body.size());
    EXPECT_TRUE(writeToFileCompressed(fromUtf8(path), version, out, false)) << path;
}
