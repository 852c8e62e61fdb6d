#include "application/project/shell_script.h"

#include "base/path.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"

#include <algorithm>
#include <span>

namespace
{

constexpr std::string_view shells[] = { "sh", "ash", "bash", "dash", "ksh", "zsh" };

// Also those that have no value now, such as "project_path" while no project is open.
constexpr std::string_view build_variables[] = {
    "packages",          "platform",       "folder",  "file",         "file_path",    "file_name",
    "file_base_name",    "file_extension", "project", "project_path", "project_name", "project_base_name",
    "project_extension",
};

constexpr std::string_view name_characters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";
constexpr std::string_view plain_characters = "./-+@%:=,";
constexpr std::string_view word_ends = " \t\n;&|()";

bool is_in(std::string_view set, char c)
{
    return set.find(c) != set.npos;
}

// Whether a shell takes it as it is, wherever it stands. No letter beyond ASCII means anything to one.
bool is_plain(std::string_view text)
{
    return std::ranges::all_of(
        text, [](char c) { return is_in(name_characters, c) || is_in(plain_characters, c) || (c & 0x80); });
}

std::string quote_word(std::string_view text)
{
    std::string word = "'";
    for (const char c : text)
        word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + '\'';
}

bool is_shell(const value& word)
{
    return word.is_string() && std::ranges::count(shells, leaf_name(word.as_string()).view()) != 0;
}

// What a shell with these arguments reads in place of a file. Null for none.
value* find_script(std::span<value> arguments)
{
    bool takes_script = false;
    for (size_t i = 0; i < arguments.size() && arguments[i].is_string(); i++)
    {
        const std::string& word = arguments[i].as_string();
        if (!word.starts_with('-') && !word.starts_with('+'))
            return takes_script ? &arguments[i] : nullptr;
        if (word.starts_with("--"))
            continue;
        takes_script |= is_in(word, 'c'); // also among other letters, as in "-ec"
        if (word.ends_with('o'))
            i++; // the name of an option, such as "pipefail"
    }
    return nullptr;
}

// Copies a script, with the values of the editor's variables in their places.
class script_writer
{
public:
    script_writer(std::string_view script, const std::map<std::string, std::string>& variables)
        : rest(script), variables(variables)
    {}

    std::string write()
    {
        while (!rest.empty())
            if (!write_variable())
                copy_next();
        return head + script;
    }

private:
    // Answers false when none comes next.
    bool write_variable()
    {
        const size_t begin = rest.starts_with("${") ? 2 : 1;
        const size_t end = std::min(rest.find_first_not_of(name_characters, begin), rest.size());
        const std::string name(rest.substr(begin, end - begin));
        if (rest.front() != '$' || std::ranges::count(build_variables, name) == 0)
            return false;

        const bool is_for_shell = begin == 2 && rest.find_first_of("}:/", end) != end; // as "${file%.c}" is
        const std::string form = take(begin == 1 || is_for_shell ? end : length_of_braces());
        if (is_for_shell)
            script += "${" + defined(name, find_value(name, '$' + name));
        else
            write_value(name, form);
        return true;
    }

    void write_value(const std::string& name, const std::string& form)
    {
        const std::optional<std::string> value = find_value(name, form);
        if (value && is_plain(*value))
        {
            script += *value;
            return;
        }
        // "$0" is always set, and within it the reference is one word, inside of double quotes as well as outside.
        const std::string reference = "${0+\"${" + defined(name, value) + "?}\"}";
        script += is_in_quoted_word() ? '\'' + reference + '\'' : reference;
    }

    // The form may have a default or a transformation, as in a snippet.
    std::optional<std::string> find_value(const std::string& name, const std::string& form) const
    {
        std::string value = expandVariablesOrKeep(form, variables);
        return value.empty() && !variables.contains(name) ? std::nullopt : std::optional(std::move(value));
    }

    // The name of a variable that the head of the script exports. A shell that finds no value stops there.
    std::string defined(const std::string& name, const std::optional<std::string>& value)
    {
        const std::string alias = "CORVANE_" + std::to_string(++definitions) + '_' + name;
        head += "export " + alias + '=' + (value ? quote_word(*value) : "\"${" + name + "?}\"") + "; ";
        return alias;
    }

    void copy_next()
    {
        const char c = rest.front();
        const bool is_escape = c == '\\' && quote != '\'';
        const bool is_comment = c == '#' && !quote && (script.empty() || is_in(word_ends, script.back()));
        if (c == quote)
            quote = 0;
        else if (!quote && (c == '\'' || c == '"'))
        {
            quote = c;
            quoted_text = rest.substr(1, rest.find(c, 1) - 1);
        }
        script += take(is_comment ? rest.find('\n') : is_escape || rest.starts_with("$$") ? 2 : 1);
    }

    // As in '$file', which means the name itself. Several words in single quotes are for another shell to read, and it
    // finds the reference in them.
    bool is_in_quoted_word() const { return quote == '\'' && quoted_text.find_first_of(word_ends) == rest.npos; }

    size_t length_of_braces() const
    {
        int depth = 0;
        for (size_t i = 0; i < rest.size(); i++)
            if (rest[i] == '{')
                depth++;
            else if (rest[i] == '}' && --depth == 0)
                return i + 1;
        return rest.size();
    }

    std::string take(size_t count)
    {
        const std::string taken(rest.substr(0, count));
        rest.remove_prefix(taken.size());
        return taken;
    }

    std::string_view rest;
    const std::map<std::string, std::string>& variables;
    std::string head, script;
    int definitions = 0;
    char quote = 0;
    std::string_view quoted_text;
};

} // namespace

value* find_shell_script(value* command)
{
    if (!command->is_array())
        return command->is_string() ? command : nullptr;

    // The shell need not come first: "sudo" or a terminal may start it.
    const std::span<value> words = command->as_vector();
    for (size_t i = 0; i < words.size(); i++)
        if (value* const script = is_shell(words[i]) ? find_script(words.subspan(i + 1)) : nullptr)
            return script;
    return nullptr;
}

std::string expand_shell_script(const_substring script, const std::map<std::string, std::string>& variables)
{
    return script_writer(script.view(), variables).write();
}
