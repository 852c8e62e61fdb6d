#pragma once

#include "base/wildcard.h"

#include <atomic>

// What the field "Where" says.
struct search_places
{
    // Terms between commas: "<open files>", "<open folders>", "-" and a pattern to leave out, a pattern to take, or a
    // path, which may start from the base. Without a place it means the first two.
    static search_places parse(const_substring text, const std::string& base);

    bool open_files = false;
    bool open_folders = false;
    std::vector<std::string> paths;
    include_exclude_filter patterns;
};

// The files of a search, as far as the main thread knows them.
struct search_scope
{
    // Full paths and the names of untitled documents, each once. It reads folders, and stops short when it is
    // cancelled.
    std::vector<std::string> list_files(const std::atomic<bool>& cancelled) const;

    search_places places;
    std::vector<std::string> open_names;   // what "<open files>" and "<open folders>" stand for
    std::vector<std::string> open_folders; // their paths

    // What the settings leave out below a folder that is given by its path.
    std::vector<parsed_pattern> excluded_folders;
    std::vector<parsed_pattern> excluded_files;
};
