#include "ui/settings/error.h"

#include "base/path.h"

#include <ostream>

namespace
{

std::string line_and_column(const error::context& place)
{
    std::string text;
    for (int number : { place.line, place.column })
        if (number != -1)
            text += ':' + std::to_string(number + 1L);
    return text;
}

} // namespace

void error::add_context(const std::string& file, int line, int column)
{
    contexts.push_back({ file, line, column });
}

std::string error::format() const
{
    std::string text;
    if (!operation.empty())
        text = "Error trying to " + operation + (message.empty() ? "" : ": ");
    text += message;

    if (contexts.size() == 1)
        return text + " in " + display_path(contexts[0].file) + line_and_column(contexts[0]);
    for (const context& place : contexts)
        text += (text.empty() ? "  " : "\n  ") + place.file + line_and_column(place);
    return text.empty() ? "Unknown error" : text;
}

std::ostream& operator<<(std::ostream& out, const error& e)
{
    return out << e.format();
}
