// Build systems: where they come from, which one fits a scope, and what a build hands to its target command.
//
// A reference to one is the "name" of an entry in the project's "build_systems", or the path of a "*.corvane-build"
// file, which may begin with "Packages/". Nothing is cached, so a file that has just been saved counts at once.
#pragma once

#include "ui/settings/value.h"

#include <span>

class catalogue;
struct error;

// All entries of the project's list, also those without a name.
std::span<const value> project_build_systems(const value& project_data);

// The entries that have a name, by name. Of two with the same, the later.
std::map<const_substring, const value*> extract_project_build_systems(const value& project_data);

// The name of a project's entry or of a variant; null when it has none.
const std::string* build_name(const value& entry);

// The reference of the build system whose "selector" fits best, or the empty text. On a tie the project's wins, then
// the file that comes last in the packages. Files that do not parse are passed over.
std::string match_build_system(const_substring scope, const value& project_data, const catalogue& packages);

// A file that cannot be read fails like an empty one. The failure may be null.
[[nodiscard]] bool read_build_system(const std::string& reference, const value& project_data, const catalogue& packages,
                                     value* contents, error* failure);

bool has_variant(const value& contents, const_substring name);

struct build_request
{
    std::string target;
    value args;
};

// Applies the variant, if there is one of that name, and then this platform's keys; fills the variables into "cmd" and
// "working_dir"; and drops the keys that are not for the target. Contents that are no map go to "exec" as they are.
build_request resolve_build(value contents, const_substring variant,
                            const std::map<std::string, std::string>& variables);
