#include "zuradev/ui/text/util/xml_file.h"

#include "base/file.h"

#include <optional>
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
    if (xml.starts_with("<!") || xml.starts_with("<?"))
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

bool opensElement(std::string_view markup)
{
    return !markup.starts_with("</") && !markup.starts_with("<!") && !markup.starts_with("<?") &&
           !markup.ends_with("/>");
}

// Makes up for two habits of TinyXML. It drops a text that is all white space, such as a pattern of one blank: that
// becomes a CDATA section. And it recurses without a limit: elements that nest too deeply give nothing.
std::optional<std::string> prepareForParser(std::string_view xml)
{
    std::string prepared;
    prepared.reserve(xml.size());
    int depth = 0;
    bool justOpened = false;
    for (size_t textLength; (textLength = xml.find('<')) != xml.npos;)
    {
        const std::string_view text = xml.substr(0, textLength);
        const std::string_view markup = leadingMarkup(xml.substr(textLength));
        xml.remove_prefix(text.size() + markup.size());

        const bool closes = markup.starts_with("</");
        if (justOpened && closes && !text.empty() && text.find_first_not_of(" \t\n") == text.npos)
            prepared.append("<![CDATA[").append(text).append("]]>");
        else
            prepared.append(text);
        prepared.append(markup);

        justOpened = opensElement(markup);
        depth = std::max(depth + justOpened - closes, 0);
        if (depth > maxXmlDepth)
            return std::nullopt;
    }
    return std::move(prepared.append(xml));
}

} // namespace

std::string loadXmlFile(const std::string& path, TiXmlDocument& document)
{
    std::string contents;
    if (!read_file(path.c_str(), &contents, maxXmlFileSize))
        return "Failed to open file";
    normaliseLineEnds(contents);

    std::optional<std::string> xml = prepareForParser(contents);
    if (!xml)
        return "Elements are nested too deeply.";
    // TinyXML steps over a whole UTF-8 sequence even when the text ends inside it.
    xml->append(4, '\0');

    document.Parse(xml->c_str());
    if (document.Error())
        return document.ErrorDesc();
    return document.RootElement() ? "" : "There is no element.";
}
