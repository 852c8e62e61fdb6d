// Property lists, the XML format of grammars, colour schemes, language metadata and snippets.
//
// A value is a boost::any that holds a plist_dict, a plist_array, a const_substring (UTF-8), an int or a bool. Taking
// it for another type than it holds throws boost::bad_any_cast.
#pragma once

#include "base/memory_arena.h"
#include "zuradev/ui/text/lexer/parse_exception.h"
#include "zuradev/ui/text/util/string_id_table.h"

#include <boost/any.hpp>
#include <boost/unordered_map.hpp>
#include <optional>
#include <vector>

struct plist_hash
{
    size_t operator()(InternedString key) const { return size_t(key->id); }
};

using plist_dict = boost::unordered_map<InternedString, boost::any, plist_hash, std::equal_to<InternedString>>;
using plist_array = std::vector<boost::any>;

// Owns the strings and keys of the trees that are read into it, until it ends or is cleared. Not locked.
class plist_context
{
public:
    plist_context();

    InternedString intern(const_substring key) { return keys->lookup(key); }
    const_substring store(const_substring text) { return text.empty() ? const_substring() : dupstr(text, &arena); }

    void clear();

private:
    memory_arena arena;
    std::optional<StringIdTable> keys; // begins as a copy of the global table
};

// Reads the file at an engine path ("Packages/...") or a real one; any thread may. With useCache a binary copy is kept
// beside a file of the packages, and read in its place while that keeps its modification time. Throws ParseException.
void parsePropertyList(const std::wstring& path, boost::any& out, plist_context* context, bool useCache);

// Makes the value a new T, for the caller to fill.
template <class T>
T& emplaceValue(boost::any& value)
{
    return boost::any_cast<T&>(value = T());
}

// The value under a key, or null.
const boost::any* findValue(const plist_dict& dict, InternedString key);

// The string under a key. These two throw ParseException when there is no such key,
std::wstring readString(const plist_dict& dict, InternedString key);
const_substring readUtf8String(const plist_dict& dict, InternedString key);
// and these answer with the empty text.
std::wstring readOptionalString(const plist_dict& dict, InternedString key);
const_substring readOptionalUtf8String(const plist_dict& dict, InternedString key);

// A key that is interned here is the same pointer in every tree. Only static initialisers may add to it.
StringIdTable& global_key_table();

inline const InternedString g_key_name = global_key_table().lookup("name");
inline const InternedString g_key_value = global_key_table().lookup("value");
inline const InternedString g_key_scope = global_key_table().lookup("scope");
inline const InternedString g_key_content = global_key_table().lookup("content");
inline const InternedString g_key_tab_trigger = global_key_table().lookup("tabTrigger");
inline const InternedString g_key_match = global_key_table().lookup("match");
inline const InternedString g_key_include = global_key_table().lookup("include");
inline const InternedString g_key_begin = global_key_table().lookup("begin");
inline const InternedString g_key_end = global_key_table().lookup("end");
inline const InternedString g_key_patterns = global_key_table().lookup("patterns");
inline const InternedString g_key_apply_end_pattern_last = global_key_table().lookup("applyEndPatternLast");
inline const InternedString g_key_captures = global_key_table().lookup("captures");
inline const InternedString g_key_begin_captures = global_key_table().lookup("beginCaptures");
inline const InternedString g_key_end_captures = global_key_table().lookup("endCaptures");
inline const InternedString g_key_content_name = global_key_table().lookup("contentName");
inline const InternedString g_key_file_types = global_key_table().lookup("fileTypes");
inline const InternedString g_key_repository = global_key_table().lookup("repository");
inline const InternedString g_key_scope_name = global_key_table().lookup("scopeName");
inline const InternedString g_key_first_line_match = global_key_table().lookup("firstLineMatch");
inline const InternedString g_key_folding_start_marker = global_key_table().lookup("foldingStartMarker");
inline const InternedString g_key_folding_stop_marker = global_key_table().lookup("foldingStopMarker");
inline const InternedString g_key_settings = global_key_table().lookup("settings");
