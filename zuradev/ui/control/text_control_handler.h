// How the plugins hear of a text control, and are asked by it.
#pragma once

#include "zuradev/ui/control/text_control.h"

// A completion that a plugin offers, in UTF-8.
struct completion_record
{
    bool operator==(const completion_record&) const = default;

    std::string trigger;      // what stands before its first tab is matched, and the rest is a hint
    std::string display_text; // is shown in place of the trigger, unless it is empty
    std::string contents;     // a snippet
};

// With these a plugin leaves out the words of the document, and the entries of completion files.
constexpr unsigned INHIBIT_WORD_COMPLETIONS = 8;
constexpr unsigned INHIBIT_EXPLICIT_COMPLETIONS = 16;

// Belongs to one control, and hears of each event after it.
class zuradev_text_control::handler
{
public:
    virtual ~handler() = default;

    // A built-in command hides one of these that has its name.
    virtual void create_commands(command_list* commands) = 0;

    // Only a document's sheet calls these.
    virtual void on_new() {}
    virtual void on_clone() {}
    virtual void on_close() {}

    virtual void on_modified() = 0;
    virtual void on_selection_modified() = 0;
    virtual void on_load() = 0;
    virtual void on_pre_save() = 0;
    virtual void on_post_save() = 0;
    virtual void on_activated() = 0;
    virtual void on_deactivated() = 0;

    // Called for the keys that the control does not know. The answer is final.
    virtual bool on_query_context(const context_match* condition) = 0;
    virtual void on_query_completions(const std::string& prefix, const std::vector<int64_t>& locations,
                                      std::vector<completion_record>* completions, unsigned* flags) = 0;
};

// Makes the handler of every new control, at the end of zuradev_text_control's constructor. The application fills it
// in; until then controls have none.
extern std::unique_ptr<zuradev_text_control::handler> (*g_make_text_control_handler)(zuradev_text_control* owner);
