#include "application/window/window_variables.h"

#include "application/window/edit_window.h"
#include "application/window/window_folders.h"
#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/path.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"

namespace
{

void add_path(std::map<std::string, std::string>* variables, const std::string& name, const std::string& path)
{
    if (path.empty())
        return;
    const decomposed_path parts = decompose(path);
    variables->insert({
        { name, path },
        { name + "_path", parts.branch.empty() && path.front() == '/' ? "/" : parts.branch.str() },
        { name + "_name", parts.leaf.str() },
        { name + "_base_name", parts.base.str() },
        { name + "_extension", parts.extension.str() },
    });
}

} // namespace

std::map<std::string, std::string> extract_variables(const edit_window& source)
{
    std::map<std::string, std::string> variables = { { "packages", get_packages_path() },
                                                     { "platform", platform_name } };
    if (const sheet* shown = source.get_selected_sheet(true))
        add_path(&variables, "file", shown->get_file_path());
    if (!source.folders().empty())
        variables["folder"] = source.folders().list()->get_primary_directory().str();
    add_path(&variables, "project", source.project_file_name());
    return variables;
}

std::string expand_variables(const edit_window& source, const_substring text)
{
    return expandVariablesOrKeep(text, extract_variables(source));
}
