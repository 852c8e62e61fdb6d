#pragma once

#include "base/ref_counted.h"
#include "ui/settings/error.h"
#include "ui/theme/rule.h"

class catalogue;
class px_file_system;
class settings;

// The look of all controls: the rules of the theme files of one name, and the textures that they name. It is loaded
// once; after a change of its files, or of a setting that a rule asks for, its owner makes a new one. Main thread only.
class theme
{
public:
    using loaded_callback = void (*)(void* data, theme* loaded);

    theme();
    theme(const theme&) = delete;
    theme& operator=(const theme&) = delete;
    // It may still be loading; its callback is then never called.
    ~theme();

    // Reads the file of that name from every package. The callback, which may be null, runs once, when the rules and
    // all textures are there; that may be before this returns. What is wrong in a file is logged and left out, and
    // files that could not be read or parsed are among the errors.
    void load(const_substring name, SP<catalogue> packages, px_file_system* fs, SP<settings> conditions,
              loaded_callback callback, void* data);
    // load calls this with what it has read. Without a load, which gives the packages, no texture is found.
    void load_from_value(const value& file, SP<settings> conditions);

    void apply(control* c, bool animate) const;

    const std::vector<rule>& rules() const { return rules_; }
    const std::vector<error>& errors() const { return errors_; }

private:
    class load_theme_callback;

    // The path starts in the packages folder. 0 for an empty one.
    unsigned find_texture(const char* path);
    void texture_loaded();

    px_file_system* file_system = nullptr;
    SP<catalogue> packages_;
    std::vector<error> errors_;
    std::vector<rule> rules_;
    std::unordered_map<std::string_view, std::vector<const rule*>> rules_by_class;
    std::vector<unsigned> textures; // one reference each
    int pending_loads = 0;
    loaded_callback on_loaded = nullptr;
    void* on_loaded_data = nullptr;
    const std::shared_ptr<theme*> self; // reads cannot be cancelled, so they watch this
};
