#pragma once

#include "application/overlay/palette_entries.h"
#include "application/project/build_system.h"

class edit_window;
struct error;

// The window's side of building: which build system is in force, and running it.
class window_builds final : public command_palette_command_source
{
public:
    explicit window_builds(edit_window& owner) : owner(owner) {}

    // The user's choice: a reference as in build_system.h, or empty for whatever fits the scope at the caret.
    const std::string& chosen_build_system() const { return build_system; }
    void set_build_system(const_substring reference) { build_system = reference.str(); }

    // The same choice by its index among all of the project's entries, named or not. The name may be null.
    int get_build_system_by_index() const; // -1 for none
    bool has_build_system_by_index(int index, const_substring* name) const;
    void set_build_system_by_index(int index);

    // The reference in force, which is empty when none applies; and what it refers to. The failure may be null, and is
    // set only when there is a reference.
    std::string applied_build_system() const;
    [[nodiscard]] bool extract_build_system_contents(value* out, error* failure) const;
    bool has_build_variant(const_substring name) const;

    // Saves the files, if that is wanted, and builds. The empty variant is none. Saving may run dialogs.
    void build(const_substring variant);

    void extract_command_palette_entries(std::vector<command_t>* out) override;

    void write_session(value_map* out) const;
    void read_session(const value_map& in);

    bool save_all_on_build = true;

private:
    edit_window& owner;
    std::string build_system;
};
