// Writes the XML of small grammars.
#pragma once

#include "zuradev/core/string_util.h"

#include <string>
#include <vector>

namespace grammar_xml
{
// Each function answers XML, and these are joined with "+": rules in a list, and keys in a dictionary.
using xml = std::string;

inline xml key(const std::string& name, const xml& value)
{
    return "<key>" + name + "</key>" + value;
}

inline xml text(const std::string& name, std::string value)
{
    zevur::replace(value, "&", "&amp;");
    zevur::replace(value, "<", "&lt;");
    return key(name, "<string>" + value + "</string>");
}

inline xml dict(const xml& keys)
{
    return "<dict>" + keys + "</dict>";
}

inline xml patterns(const xml& rules)
{
    return key("patterns", "<array>" + rules + "</array>");
}

inline xml captures(const std::vector<std::pair<int, std::string>>& names, const std::string& which = "captures")
{
    xml keys;
    for (const auto& [group, name] : names)
        keys += key(std::to_string(group), dict(text("name", name)));
    return key(which, dict(keys));
}

inline xml repository(const xml& entries)
{
    return key("repository", dict(entries));
}

inline xml match(const std::string& pattern, const std::string& name, const xml& more = {})
{
    return dict(text("match", pattern) + text("name", name) + more);
}

inline xml range(const std::string& begin, const std::string& end, const std::string& name, const xml& more = {})
{
    return dict(text("begin", begin) + text("end", end) + text("name", name) + more);
}

inline xml include(const std::string& target)
{
    return dict(text("include", target));
}

inline xml grammar(const std::string& scope, const xml& rules, const xml& more = {})
{
    return R"(<?xml version="1.0" encoding="UTF-8"?><plist>)" +
           dict(text("name", "Named " + scope) + text("scopeName", scope) + patterns(rules) + more) + "</plist>";
}
} // namespace grammar_xml
