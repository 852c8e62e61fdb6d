#pragma once

#include "application/window/window_services.h"
#include "px/timer.h"
#include "zuradev/ui/text/files/file_manager.h"

class TextBuffer;
class zuradev_text_control;
struct completion_record;

// The editor's side of the plugins: it has the module "corvane_plugin" load their files and follow changes to them,
// turns their command objects into commands, and brings them events and questions. A Python error is printed, and goes
// no further. There is one, on the main thread, from before the first text control until after the last.
class plugin_loader final : public window_plugins
{
public:
    plugin_loader();
    plugin_loader(const plugin_loader&) = delete;
    plugin_loader& operator=(const plugin_loader&) = delete;
    ~plugin_loader();

    // Loading.

    // To be called when Python runs and "Packages/" is mounted. The loader is borrowed.
    void init(settings_loader* loader);
    // The paths begin with "Packages/". A file in a folder within a package is no plugin.
    void reload_plugin(const std::wstring& path);
    void unload_plugin(const std::wstring& path);

    // Commands.

    command* find_application_command(const_substring name) const;
    // Both append to the list.
    void create_window_commands(edit_window* window, command_list* out) override;
    void create_text_commands(const SP<TextBufferView>& view, command_list* out);
    // Deletes all commands of the plugins and of the registered controls, which then make theirs anew. None may be
    // running.
    void recreate_commands();

    void run_line(const std::string& code, edit_window* window, const SP<TextBufferView>& view) override;

    void register_window_control(edit_window* window) override;
    void deregister_window_control(edit_window* window) override { std::erase(window_controls, window); }
    void register_text_control(zuradev_text_control* text);
    void deregister_text_control(zuradev_text_control* text) { std::erase(text_controls, text); }
    // The windows that are open, the oldest first.
    std::vector<edit_window*> open_windows() const;

    // Events and questions, by the name of their function in "corvane_plugin": plugin_events.cpp

    void run_view_callback(const char* name, SP<TextBufferView> view);
    // Both pass the document's first view. What the plugins change during the second is one undo step.
    void run_buffer_callback(const char* name, SP<TextBuffer> buffer);
    void run_grouped_buffer_callback(const char* name, SP<TextBuffer> buffer);

    bool run_query_context_callback(const char* name, SP<TextBufferView> view, const context_match* match);
    // Appends the completions, and replaces the flags.
    void run_query_completions_callback(const char* name, SP<TextBufferView> view, const std::string& prefix,
                                        const std::vector<int64_t>& locations, std::vector<completion_record>* out,
                                        unsigned* flags);

private:
    static void plugin_file_changed(const std::wstring& path, zevur::FileManager::WatchCallbackReason reason,
                                    void* loader);
    void schedule_recreate_commands(int delay_ms);

    SP<zevur::FileManager::FileWatch> watch;
    px_timer pending_recreation;
    std::vector<zuradev_text_control*> text_controls;
    std::vector<edit_window*> window_controls;
    command_list application_commands;
};

// Null while there is none.
extern plugin_loader* g_plugin_loader;
