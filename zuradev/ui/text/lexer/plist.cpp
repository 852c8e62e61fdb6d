#include "zuradev/ui/text/lexer/plist.h"

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/files/wide_path.h"
#include "zuradev/ui/text/lexer/plist_cache.h"
#include "zuradev/ui/text/util/xml_file.h"

#include <tinyxml.h>

namespace
{

void parsePlistNode(const TiXmlElement& element, boost::any& out, plist_context* context);

void parseDict(const TiXmlElement& element, plist_dict& dict, plist_context* context)
{
    for (const TiXmlElement* key = element.FirstChildElement(); key;)
    {
        const TiXmlElement* value = key->NextSiblingElement();
        if (key->ValueStr() != "key")
            throw ParseException("Expected element key");
        if (!value)
            throw ParseException("Expected value");
        if (!key->GetText())
            throw ParseException("Empty key");

        const auto [entry, isNew] = dict.try_emplace(context->intern(key->GetText()));
        if (!isNew)
            throw ParseException("Duplicate key");
        parsePlistNode(*value, entry->second, context);
        key = value->NextSiblingElement();
    }
}

void parseArray(const TiXmlElement& element, plist_array& array, plist_context* context)
{
    for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
        parsePlistNode(*child, array.emplace_back(), context);
}

void parsePlistNode(const TiXmlElement& element, boost::any& out, plist_context* context)
{
    const std::string& name = element.ValueStr();
    const char* text = element.GetText() ? element.GetText() : "";
    if (name == "dict")
        parseDict(element, emplaceValue<plist_dict>(out), context);
    else if (name == "array")
        parseArray(element, emplaceValue<plist_array>(out), context);
    else if (name == "string")
        out = context->store(text);
    else if (name == "integer")
        out = std::atoi(text);
    else if (name == "true" || name == "false")
        out = name == "true";
    else
        throw ParseException("Unrecognised plist element " + name);
}

} // namespace

plist_context::plist_context() : arena(4096)
{
    arena.set_block_size(16 * 1024, 64 * 1024);
    keys.emplace(global_key_table(), arena);
}

void plist_context::clear()
{
    keys.emplace(global_key_table(), arena);
    arena.clear();
}

void parsePropertyList(const std::wstring& path, boost::any& out, plist_context* context, bool useCache)
{
    const std::wstring realPath = toNativePath(path);
    const std::wstring cachePath = realPath + L".cache";
    // Taken before the file is read, so that a change in between makes the cache stale.
    long long fileTime = 0;
    useCache = useCache && zevur::fileWriteTime(realPath, fileTime);
    if (useCache && readCache(cachePath, fileTime, out, context))
        return;

    TiXmlDocument document;
    if (const std::string fault = loadXmlFile(toUtf8(realPath), document); !fault.empty())
        throw ParseException("Error parsing plist xml: " + fault + " In file \"" + toUtf8(path) + '"');
    const TiXmlElement* top = document.RootElement()->FirstChildElement();
    if (!top)
        throw ParseException("Bad XML");
    parsePlistNode(*top, out, context);

    if (useCache)
        writeCache(cachePath, fileTime, out);
}

const boost::any* findValue(const plist_dict& dict, InternedString key)
{
    const auto entry = dict.find(key);
    return entry == dict.end() ? nullptr : &entry->second;
}

std::wstring readString(const plist_dict& dict, InternedString key)
{
    return fromUtf8(readUtf8String(dict, key));
}

const_substring readUtf8String(const plist_dict& dict, InternedString key)
{
    if (!findValue(dict, key))
        throw ParseException("Expected key " + key->text().str());
    return readOptionalUtf8String(dict, key);
}

std::wstring readOptionalString(const plist_dict& dict, InternedString key)
{
    return fromUtf8(readOptionalUtf8String(dict, key));
}

const_substring readOptionalUtf8String(const plist_dict& dict, InternedString key)
{
    const boost::any* value = findValue(dict, key);
    return value ? boost::any_cast<const_substring>(*value) : const_substring();
}

StringIdTable& global_key_table()
{
    // Never destroyed: a reading thread may still copy it while the program ends.
    static auto* const arena = new memory_arena(1024);
    static auto* const table = new StringIdTable(*arena);
    return *table;
}
