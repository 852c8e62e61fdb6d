#include "application/project/build_system.h"

#include "application/project/shell_script.h"
#include "base/build_info.h"
#include "base/file.h"
#include "ui/settings/catalogue.h"
#include "ui/settings/parsed_file.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/scope/scope_selector.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"

#include <algorithm>
#include <ranges>

namespace
{

using variable_map = std::map<std::string, std::string>;

constexpr char default_target[] = "exec";
constexpr std::string_view packages_prefix = "Packages/";
constexpr const char* editor_keys[] = { "selector", "target",  "save_untitled_files", "osx", "linux",
                                        "windows",  "variants" };

std::span<const value> elements_of(const value& parent, const char* key)
{
    const value_array* elements = nullptr;
    return get_child(parent, key, &elements) ? std::span(*elements) : std::span<const value>();
}

bool is_named(const value& entry, const_substring name)
{
    const std::string* const own = build_name(entry);
    return own && const_substring(*own) == name;
}

std::string path_of(const std::string& reference, const catalogue& packages)
{
    if (!reference.starts_with(packages_prefix))
        return reference;
    string_buffer path;
    packages.full_path(reference.substr(packages_prefix.size()), &path);
    return path.str();
}

parsed_file parse_build_file(const std::string& path)
{
    std::string text;
    return parse_file_text(read_file(path.c_str(), &text, max_settings_file_size) ? text : "", path);
}

void apply_variant(value* contents, const_substring name)
{
    value_map replacements;
    for (const value& variant : elements_of(*contents, "variants"))
        if (is_named(variant, name))
            for (const auto& [key, replacement] : variant.as_map())
                if (key != "variants" && key != "name")
                    replacements[key] = replacement;
    replacements.merge(contents->as_map());
    *contents = std::move(replacements);
}

void apply_platform(value_map* contents)
{
    const value_map* own = nullptr;
    if (!get_child(*contents, platform_id, &own))
        return;
    value_map replacements = *own;
    replacements.merge(*contents);
    *contents = std::move(replacements);
}

void expand_variables_in_value(value* tree, const variable_map& variables)
{
    if (tree->is_string())
        *tree = expandVariablesOrKeep(tree->as_string(), variables);
    else if (tree->is_array())
        for (value& element : tree->as_vector())
            expand_variables_in_value(&element, variables);
    else if (tree->is_map())
        for (auto& [key, member] : tree->as_map())
            expand_variables_in_value(&member, variables);
}

// "exec" hands a part of it to a shell, which would read a file's name as a script.
void expand_command_for_exec(value* command, const variable_map& variables)
{
    value* const script = find_shell_script(command);
    const std::string expanded = script ? expand_shell_script(script->as_string(), variables) : "";
    expand_variables_in_value(command, variables);
    if (script)
        *script = expanded;
}

} // namespace

std::span<const value> project_build_systems(const value& project_data)
{
    return elements_of(project_data, "build_systems");
}

std::map<const_substring, const value*> extract_project_build_systems(const value& project_data)
{
    std::map<const_substring, const value*> named;
    for (const value& entry : project_build_systems(project_data))
        if (const std::string* name = build_name(entry))
            named[*name] = &entry;
    return named;
}

const std::string* build_name(const value& entry)
{
    if (!entry.is_map())
        return nullptr;
    const auto name = entry.as_map().find("name");
    return name != entry.as_map().end() && name->second.is_string() ? &name->second.as_string() : nullptr;
}

std::string match_build_system(const_substring scope, const value& project_data, const catalogue& packages)
{
    selector_set selectors;
    std::vector<std::string> references;
    const auto add_candidate = [&](const std::string& reference, const value& contents) {
        if (std::string selector; get_child(contents, "selector", &selector) && !selector.empty())
        {
            selectors.add_selector(selector.c_str());
            references.push_back(reference);
        }
    };

    for (const auto& [name, entry] : extract_project_build_systems(project_data))
        add_candidate(name.str(), *entry);

    std::vector<const catalogue::file*> files;
    packages.scan("*.corvane-build", &files);
    string_buffer buffer;
    for (const catalogue::file* file : files | std::views::reverse)
    {
        const std::string path = file->full_path(&buffer).str();
        add_candidate(path, parse_build_file(path).contents);
    }

    const int best = selectors.best_match(scope);
    return best < 0 ? "" : references[size_t(best)];
}

bool read_build_system(const std::string& reference, const value& project_data, const catalogue& packages,
                       value* contents, error* failure)
{
    const auto named = extract_project_build_systems(project_data);
    if (const auto entry = named.find(reference); entry != named.end())
    {
        *contents = *entry->second;
        contents->as_map().erase("name");
        return true;
    }

    parsed_file parsed = parse_build_file(path_of(reference, packages));
    *contents = std::move(parsed.contents);
    if (parsed.failure && failure)
    {
        *failure = *parsed.failure;
        failure->operation = "parse build system";
    }
    return !parsed.failure;
}

bool has_variant(const value& contents, const_substring name)
{
    return std::ranges::any_of(elements_of(contents, "variants"), [&](const value& v) { return is_named(v, name); });
}

build_request resolve_build(value contents, const_substring variant, const variable_map& variables)
{
    build_request request{ default_target, std::move(contents) };
    if (!request.args.is_map())
        return request;
    if (!variant.empty())
        apply_variant(&request.args, variant);

    value_map& args = request.args.as_map();
    apply_platform(&args);
    get_child(args, "target", &request.target);

    if (args.contains("cmd") && request.target == default_target)
        expand_command_for_exec(&args["cmd"], variables);
    else if (args.contains("cmd"))
        expand_variables_in_value(&args["cmd"], variables);
    if (args.contains("working_dir"))
        expand_variables_in_value(&args["working_dir"], variables);

    for (const char* key : editor_keys)
        args.erase(key);
    return request;
}
