#include "application/project/shell_script.h"

#include "base/path.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/snippet/snippet_expansion.h"

#include <algorithm>

namespace
{

constexpr const char* shells[] = { "sh", "ash", "bash", "dash", "ksh", "zsh" };

bool is_shell(const value& word)
{
    return word.is_string() && std::ranges::count(shells, leaf_name(word.as_string()).str()) != 0;
}

bool is_option(const value& word)
{
    return word.is_string() && word.as_string().starts_with('-');
}

// Also among other letters, as in "-ec".
bool is_script_option(const value& word)
{
    return is_option(word) && !word.as_string().starts_with("--") && word.as_string().find('c') != std::string::npos;
}

class script_writer
{
public:
    explicit script_writer(const std::map<std::string, std::string>& variables) : variables(variables) {}

    void write(const SnippetNode::Chain& chain)
    {
        for (const SnippetNode& node : chain)
        {
            if (node.type == SnippetNodeType::Text)
                write_text(toUtf8(node.text));
            else if (const auto variable = variables.find(toUtf8(node.text)); variable != variables.end())
                write_reference(variable->first, toUtf8(formatValue(node, fromUtf8(variable->second))));
            else if (node.child)
                write(*node.child);
            else
                write_text(toUtf8(formatValue(node, L"")));
        }
    }

    shell_script script;

private:
    void write_text(const std::string& text)
    {
        script.text += text;
        for (const char c : text)
        {
            if (std::exchange(escaped, false))
                continue;
            if (c == '\\')
                escaped = open_quote != '\'';
            else if (c == open_quote)
                open_quote = 0;
            else if (!open_quote && (c == '\'' || c == '"'))
                open_quote = c;
        }
    }

    // Unlike "$NAME", the form ${NAME+"$NAME"} means the same inside double quotes as outside.
    void write_reference(const std::string& variable, const std::string& text)
    {
        const std::string name = export_as(variable, text);
        const std::string reference = "${" + name + "+\"$" + name + "\"}";
        script.text += open_quote == '\'' ? '\'' + reference + '\'' : reference;
        escaped = false;
    }

    // Transformations give one variable several values.
    std::string export_as(const std::string& variable, const std::string& text)
    {
        std::string name = "CORVANE_";
        for (const unsigned char c : variable)
            name += char(std::toupper(c));
        while (script.environment.try_emplace(name, text).first->second != text)
            name += '_';
        return name;
    }

    const std::map<std::string, std::string>& variables;
    char open_quote = 0;
    bool escaped = false;
};

} // namespace

value* find_shell_script(value* command)
{
    if (!command->is_array())
        return command->is_string() ? command : nullptr;

    // The shell need not come first: "env" or a terminal may start it.
    value_array& words = command->as_vector();
    const auto option = std::find_if(std::ranges::find_if(words, is_shell), words.end(), is_script_option);
    const auto script = std::find_if_not(option, words.end(), is_option);
    return script != words.end() && script->is_string() ? &*script : nullptr;
}

shell_script expand_shell_script(const_substring text, const std::map<std::string, std::string>& variables)
{
    SnippetNode root;
    if (parseContents(fromUtf8(text), root) != SnippetParsed)
        return { text.str(), {} };
    script_writer writer(variables);
    writer.write(*root.child);
    return std::move(writer.script);
}
