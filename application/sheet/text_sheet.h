#pragma once

#include "application/sheet/sheet.h"
#include "application/sheet/window_state.h"
#include "base/callback_list.h"
#include "zuradev/ui/text/encoding/file_encoding.h"

class catalogue;
class disk_check;
class px_file_system;
class settings_loader;
class sheet_controls;
class zuradev_text_control;

constexpr char plain_text_syntax[] = "Packages/Text/Plain text.tmLanguage";

// The grammar for a file of that name; plain text when there is no other.
std::string syntax_for_file(const_substring path);

// Has all sheets of a document show its name anew. Whoever changes the name, path or scratch flag calls it.
void announce_new_name(TextBuffer& buffer);

// A document with its text view and minimap. An SP must hold it before it is given its document, which happens once:
// by new_file, open_file or read_session.
class text_sheet final : public sheet
{
public:
    // Writing a longer text takes too much time for an everyday session.
    static constexpr int64_t max_session_characters = 0x400000;

    // All are borrowed.
    text_sheet(px_file_system* file_system, catalogue* packages, settings_loader* loader);
    ~text_sheet() override;

    // These two may come before the document.
    void set_window_state(filter_state* auto_complete_state, SP<settings> project, SP<settings> mode);
    void show_minimap(bool show);

    void new_file(const_substring syntax);
    // The file is read in the background.
    void open_file(const_substring path, FileEncoding encoding);

    // Places the caret, counting from 0, and shows it in the middle; while the file is being read, that waits.
    void set_row_col(int row, int col);
    bool save_as(px_window_t* window);
    // What keeps the document in step with its file.
    disk_check& disk() const { return *disk_; }

    zuradev_text_control* get_text_control() const;
    catalogue* get_catalogue() const { return packages; }

    // The function runs once, when the sheet closes.
    void add_on_close(std::function<void()> function) { on_close.push_back(std::move(function)); }
    void run_on_close_callbacks();
    // Called in place of that for a sheet that comes back with the next session or workspace. The functions run only if
    // its text is saved and fits into a session, and are dropped otherwise.
    void run_on_close_callbacks_if_finished();
    // The function runs after every save, a failed one too.
    void add_on_post_save(std::function<void()> function) { on_post_save.add(this, std::move(function)); }

    std::string get_name() const override;
    std::string get_file_path() const override;
    bool is_dirty() const override;
    control* get_content() const override;
    control* get_view_control() const override;
    const SP<TextBufferView>& get_view() const override;
    SP<sheet> clone() override;
    bool save(px_window_t* window) override;
    bool can_close(px_window_t* window) override;
    bool can_close_will_prompt() const override;
    bool write_session(value_map* entry, const_substring base_folder, value_array* buffers, unsaved_texts kept,
                       std::map<TextBuffer*, int>* buffer_index) override;
    bool has_text_for_session() const override;
    bool fits_in_session() const override;
    void read_session(const value_map& entry, std::map<int, SP<TextBuffer>>* buffers) override;
    void post_read_session() override { raise_changed(); }

private:
    void set_document(SP<TextBuffer> buffer, const_substring syntax);
    bool is_finished() const;
    bool is_awaited() const;
    bool save_under(const std::string& path, px_window_t* window);
    bool write_file(px_window_t* window);

    px_file_system* const file_system;
    catalogue* const packages;
    settings_loader* const loader;

    window_state state;
    bool minimap_shown = true;
    // Shared only so that work under way can tell whether they are still there.
    std::shared_ptr<sheet_controls> controls;
    std::shared_ptr<disk_check> disk_;

    std::vector<std::function<void()>> on_close;
    callback_list<> on_post_save;
};

// Every sheet is a text_sheet. Null stays null.
inline text_sheet* as_text_sheet(sheet* s)
{
    return static_cast<text_sheet*>(s);
}
