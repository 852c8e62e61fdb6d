#include "zuradev/ui/text/util/xml_file.h"

#include "base/ascii.h"
#include "base/file.h"

#include <tinyxml.h>

namespace
{

constexpr uint64_t maxXmlFileSize = 64 * 1024 * 1024;

// The switch is one for the whole process, so it is thrown before there are threads and never again.
[[maybe_unused]] const bool whiteSpaceKept = (TiXmlBase::SetCondenseWhiteSpace(false), true);

void normaliseLineEnds(std::string& xml)
{
    size_t length = 0;
    for (size_t i = 0; i < xml.size(); ++i)
        if (xml[i] != '\r' || xml[i + 1] != '\n')
            xml[length++] = xml[i] == '\r' ? '\n' : xml[i];
    xml.resize(length);
}

// By TinyXML's rule. Whatever else follows a "<" it skips up to the first ">", quotes or not.
bool beginsElement(std::string_view xml)
{
    const unsigned char first = xml.size() > 1 ? xml[1] : 0;
    return first >= 127 || first == '_' || ascii_lower(first) != ascii_upper(first);
}

bool isDeclaration(std::string_view markup)
{
    return std::ranges::equal(markup.substr(0, 5), std::string_view("<?xml"), {},
                              [](char c) { return ascii_lower(c); });
}

// The tag, comment or section with which the text begins; all of the text when that never ends.
std::string_view leadingMarkup(std::string_view xml)
{
    const auto through = [xml](std::string_view closer, size_t from) {
        const size_t found = xml.find(closer, from);
        return found == xml.npos ? xml : xml.substr(0, found + closer.size());
    };
    if (xml.starts_with("<!--"))
        return through("-->", 4);
    if (xml.starts_with("<![CDATA["))
        return through("]]>", 0);
    if (!beginsElement(xml))
        return through(">", 0);

    char quote = '\0';
    for (size_t i = 0; i < xml.size(); ++i)
    {
        if (quote)
            quote = xml[i] == quote ? '\0' : quote;
        else if (xml[i] == '"' || xml[i] == '\'')
            quote = xml[i];
        else if (xml[i] == '>')
            return xml.substr(0, i + 1);
    }
    return xml;
}

// TinyXML steps over all bytes that a character should have, and over a numeric reference up to the next ";". Where
// these are cut short, it would miss the quote or the tag that follows, and lose count with us.
bool hasUnfinishedCharacter(std::string_view text)
{
    for (size_t i = 0; i < text.size(); ++i)
    {
        const unsigned char lead = text[i];
        const size_t following = lead < 0xC2 || lead > 0xF4 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        if (i + following >= text.size() || text.substr(i + 1, following).find_first_of("\"'") != text.npos)
            return true;
        if (text.substr(i).starts_with("&#"))
            if (size_t end = text.find_first_not_of("x0123456789abcdefABCDEF", i + 2);
                end == text.npos || text[end] != ';')
                return true;
    }
    return false;
}

// Makes up for two habits of TinyXML. It drops a text that is all white space, such as a pattern of one blank: that
// becomes a CDATA section. And it recurses without a limit, so the depth is counted here, in a text that it cannot cut
// into tags in another way. Answers what is wrong, or null.
const char* prepareForParser(std::string_view xml, std::string& prepared)
{
    prepared.reserve(xml.size());
    int depth = 0;
    bool justOpened = false;
    for (size_t textLength; (textLength = xml.find('<')) != xml.npos;)
    {
        const std::string_view text = xml.substr(0, textLength);
        const std::string_view markup = leadingMarkup(xml.substr(textLength));
        xml.remove_prefix(text.size() + markup.size());
        if (hasUnfinishedCharacter(text) || (beginsElement(markup) && hasUnfinishedCharacter(markup)))
            return "A character is incomplete.";

        const bool closes = markup.starts_with("</");
        if (justOpened && closes && !text.empty() && text.find_first_not_of(" \t\n") == text.npos)
            prepared.append("<![CDATA[").append(text).append("]]>");
        else
            prepared.append(text);
        // Quotes in a declaration follow rules of their own, and the text is taken for UTF-8 whatever it says.
        prepared.append(isDeclaration(markup) ? "<?xml?>" : markup);

        justOpened = beginsElement(markup) && !markup.ends_with("/>");
        depth = std::max(depth + justOpened - closes, 0);
        if (depth > maxXmlDepth)
            return "Elements are nested too deeply.";
    }
    prepared.append(xml);
    return nullptr;
}

} // namespace

std::string loadXmlFile(const std::string& path, TiXmlDocument& document)
{
    std::string contents;
    if (!read_file(path.c_str(), &contents, maxXmlFileSize))
        return "Failed to open file";
    normaliseLineEnds(contents);

    std::string xml;
    if (const char* fault = prepareForParser(contents, xml))
        return fault;
    // TinyXML steps over a whole UTF-8 sequence even when the text ends inside it.
    xml.append(4, '\0');

    document.Parse(xml.c_str());
    if (document.Error())
        return document.ErrorDesc();
    return document.RootElement() ? "" : "There is no element.";
}
