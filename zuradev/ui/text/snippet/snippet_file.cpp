#include "zuradev/ui/text/snippet/snippet_file.h"

#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/encoding/line_ending.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/files/wide_path.h"
#include "zuradev/ui/text/lexer/plist.h"
#include "zuradev/ui/text/util/xml_file.h"

#include <tinyxml.h>

namespace
{

constexpr zevur::usubstring Snippet::*snippetTexts[] = { &Snippet::description, &Snippet::contents, &Snippet::fileName,
                                                         &Snippet::tabTrigger, &Snippet::scope };

std::shared_ptr<Snippet> refuse(const std::string& message, const std::wstring& path)
{
    reportError(message + toUtf8(path));
    return nullptr;
}

std::shared_ptr<Snippet> makeDescribedSnippet(Snippet texts)
{
    if (texts.description.empty())
        texts.description = zevur::base_name(texts.fileName);
    return makeSnippet(texts);
}

std::shared_ptr<Snippet> loadPropertyList(const std::wstring& path)
{
    try
    {
        plist_context context;
        boost::any tree;
        parsePropertyList(path, tree, &context, false);
        const auto text = [&dict = boost::any_cast<const plist_dict&>(tree)](InternedString key) {
            return readOptionalString(dict, key);
        };
        return makeDescribedSnippet(
            { text(g_key_name), text(g_key_content), path, text(g_key_tab_trigger), text(g_key_scope) });
    }
    catch (const ParseException& failure)
    {
        return refuse(std::string("Error parsing snippet: ") + failure.what() + " In file ", path);
    }
    catch (const boost::bad_any_cast&)
    {
        return refuse("Invalid snippet in file ", path);
    }
}

// The line feeds after "<![CDATA[" and before "]]>" only lay the file out.
zevur::usubstring withoutOuterLineFeeds(std::wstring_view text)
{
    text.remove_prefix(text.starts_with('\n'));
    text.remove_suffix(text.ends_with('\n'));
    return text;
}

std::shared_ptr<Snippet> loadXml(const std::wstring& path)
{
    TiXmlDocument document;
    if (const std::string failure = loadXmlFile(toUtf8(toNativePath(path)), document); !failure.empty())
        return refuse("Error parsing snippet xml: " + failure + " In file ", path);

    const auto text = [&](const char* name) {
        const TiXmlElement* element = document.RootElement()->FirstChildElement(name);
        return fromUtf8(element && element->GetText() ? element->GetText() : "");
    };
    std::wstring content = text("content");
    normaliseNewlines(content);
    const zevur::usubstring body = withoutOuterLineFeeds(content);
    if (body.empty())
        return refuse("No content for snippet ", path);
    return makeDescribedSnippet({ text("description"), body, path, text("tabTrigger"), text("scope") });
}

} // namespace

std::shared_ptr<Snippet> makeSnippet(const Snippet& texts)
{
    size_t bytes = sizeof(Snippet);
    for (const auto member : snippetTexts)
        bytes += ((texts.*member).size() + 1) * sizeof(wchar_t);
    const auto block = std::make_shared<std::max_align_t[]>(bytes / sizeof(std::max_align_t) + 1);

    Snippet* snippet = new (block.get()) Snippet;
    wchar_t* next = reinterpret_cast<wchar_t*>(snippet + 1);
    for (const auto member : snippetTexts)
    {
        wchar_t* end = std::ranges::copy(texts.*member, next).out;
        *end = L'\0';
        snippet->*member = { next, end };
        next = end + 1;
    }
    return { block, snippet };
}

std::shared_ptr<Snippet> loadSnippetFromFile(const std::wstring& path)
{
    return zevur::usubstring(path).ends_with_ignore_case(L".tmSnippet") ? loadPropertyList(path) : loadXml(path);
}
