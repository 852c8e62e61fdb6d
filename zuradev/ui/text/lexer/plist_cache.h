// The binary form of property lists, which spares later starts the XML.
//
// A value is a 32-bit tag and then: nothing (0, empty); a count and the elements (1); a count and the pairs of key
// string and value (2); a string (3); a 32-bit integer (4); one byte (5, bool). A string is its length and its bytes.
#pragma once

#include "zuradev/ui/text/files/binary_streams.h"
#include "zuradev/ui/text/lexer/plist.h"

// A cache holds a value, and then the 64-bit modification time of the file that it was made from. Paths are real ones.
// One that is missing, of another version or time, or damaged gives false and leaves out alone.
[[nodiscard]] bool readCache(const std::wstring& path, int64_t sourceTime, boost::any& out, plist_context* context);
void writeCache(const std::wstring& path, int64_t sourceTime, const boost::any& value);

// Bytes that make no such value mark the stream as damaged. The depth counts the containers around the value.
void readFromStream(BinaryInputStream& in, boost::any& out, plist_context* context, int depth = 0);
void readFromStream(BinaryInputStream& in, plist_array& out, plist_context* context, int depth = 0);
void readFromStream(BinaryInputStream& in, plist_dict& out, plist_context* context, int depth = 0);
void readFromStream(BinaryInputStream& in, const_substring& out, plist_context* context);
void readFromStream(BinaryInputStream& in, InternedString& out, plist_context* context);

// A template, because everything converts to boost::any.
template <std::same_as<boost::any> Any>
binary_output_stream& operator<<(binary_output_stream& out, const Any& value);
binary_output_stream& operator<<(binary_output_stream& out, const plist_array& array);
binary_output_stream& operator<<(binary_output_stream& out, const plist_dict& dict);
binary_output_stream& operator<<(binary_output_stream& out, InternedString key);
