#include "zuradev/ui/text/lexer/plist_cache.h"

#include "base/log.h"
#include "zuradev/ui/text/files/cache_file.h"
#include "zuradev/ui/text/util/xml_file.h"

namespace
{

constexpr uint32_t cacheVersion = 0xA7FC43BF;

enum Tag : uint32_t
{
    emptyTag,
    arrayTag,
    dictTag,
    stringTag,
    integerTag,
    boolTag,
};

template <class T>
bool writeIfHeld(binary_output_stream& out, const boost::any& value, uint32_t tag)
{
    const T* held = boost::any_cast<T>(&value);
    if (held)
        out << tag << *held;
    return held != nullptr;
}

const_substring readBytes(BinaryInputStream& in)
{
    return in.take(in.read_count(1));
}

} // namespace

bool readCache(const std::wstring& path, int64_t sourceTime, boost::any& out, plist_context* context)
{
    BinaryInputStream in;
    if (!readFromFileCompressed(path, cacheVersion, in))
        return false;
    boost::any value;
    readFromStream(in, value, context);
    int64_t storedTime = 0;
    in >> storedTime;
    if (in.damaged() || in.remaining() != 0 || storedTime != sourceTime)
        return false;
    out = std::move(value);
    return true;
}

void writeCache(const std::wstring& path, int64_t sourceTime, const boost::any& value)
{
    BinaryOutputStream out;
    out << value << sourceTime;
    writeToFileCompressed(path, cacheVersion, out, true);
}

void readFromStream(BinaryInputStream& in, boost::any& out, plist_context* context, int depth)
{
    if (depth > maxXmlDepth)
        return in.mark_damaged();

    uint32_t tag = emptyTag;
    in >> tag;
    switch (tag)
    {
    case emptyTag: break;
    case arrayTag: readFromStream(in, emplaceValue<plist_array>(out), context, depth); break;
    case dictTag: readFromStream(in, emplaceValue<plist_dict>(out), context, depth); break;
    case stringTag: readFromStream(in, emplaceValue<const_substring>(out), context); break;
    case integerTag: in >> emplaceValue<int>(out); break;
    case boolTag: in >> emplaceValue<bool>(out); break;
    default: log_helper() << "Unknown plist type!"; in.mark_damaged();
    }
}

// Containers grow with what has really been read: in a damaged cache every level may claim all the bytes that are left.
void readFromStream(BinaryInputStream& in, plist_array& out, plist_context* context, int depth)
{
    out.clear();
    for (size_t count = in.read_count(sizeof(Tag)); count > 0 && !in.damaged(); --count)
        readFromStream(in, out.emplace_back(), context, depth + 1);
}

void readFromStream(BinaryInputStream& in, plist_dict& out, plist_context* context, int depth)
{
    out.clear();
    for (size_t count = in.read_count(sizeof(Tag)); count > 0 && !in.damaged(); --count)
    {
        InternedString key = nullptr;
        readFromStream(in, key, context);
        readFromStream(in, out[key], context, depth + 1);
    }
}

void readFromStream(BinaryInputStream& in, const_substring& out, plist_context* context)
{
    out = context->store(readBytes(in));
}

void readFromStream(BinaryInputStream& in, InternedString& out, plist_context* context)
{
    out = context->intern(readBytes(in));
}

template <std::same_as<boost::any> Any>
binary_output_stream& operator<<(binary_output_stream& out, const Any& value)
{
    if (writeIfHeld<const_substring>(out, value, stringTag) || writeIfHeld<plist_dict>(out, value, dictTag) ||
        writeIfHeld<plist_array>(out, value, arrayTag) || writeIfHeld<int>(out, value, integerTag) ||
        writeIfHeld<bool>(out, value, boolTag))
        return out;
    if (!value.empty())
        log_helper() << "Unknown plist value!";
    return out << uint32_t(emptyTag);
}
template binary_output_stream& operator<<(binary_output_stream&, const boost::any&);

binary_output_stream& operator<<(binary_output_stream& out, const plist_array& array)
{
    out << uint32_t(array.size());
    for (const boost::any& element : array)
        out << element;
    return out;
}

binary_output_stream& operator<<(binary_output_stream& out, const plist_dict& dict)
{
    out << uint32_t(dict.size());
    for (const auto& [key, value] : dict)
        out << key << value;
    return out;
}

binary_output_stream& operator<<(binary_output_stream& out, InternedString key)
{
    return out << key->text();
}
