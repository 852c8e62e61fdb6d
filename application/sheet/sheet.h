#pragma once

#include "base/ref_counted.h"
#include "ui/model/observable.h"
#include "ui/settings/value.h"

class control;
class sheet_list;
class TextBuffer;
class TextBufferView;
struct px_window_t;

// The document of one tab. It is made with new, and held by an SP.
class sheet : public ref_counted
{
public:
    virtual std::string get_name() const = 0;
    // The name of the file's folder, when another sheet of the window has the same name and another path.
    std::string get_name_disambiguator() const;
    // Empty without a file.
    virtual std::string get_file_path() const = 0;
    virtual bool is_dirty() const = 0;

    // What a group shows, and the control in it that takes the keys.
    virtual control* get_content() const = 0;
    virtual control* get_view_control() const = 0;
    virtual const SP<TextBufferView>& get_view() const = 0;
    TextBuffer& get_buffer() const;
    void focus();

    // A new sheet on the same document.
    virtual SP<sheet> clone() = 0;

    // Both may run dialogs.
    virtual bool save(px_window_t* window) = 0;      // false when it was not saved
    virtual bool can_close(px_window_t* window) = 0; // false when the user keeps it open
    virtual bool can_close_will_prompt() const = 0;

    // What becomes of a text that no file holds when its document is written to a session.
    enum class unsaved_texts
    {
        left_out,
        kept_apart, // by the auto_save_writer, which adds it
        included,
    };
    // Fills in the sheet's entry, and appends that of its buffer unless the index has it already. Paths below the base
    // folder are relative to it. False, with nothing written, for a document without a file whose text is left out.
    virtual bool write_session(value_map* entry, const_substring base_folder, value_array* buffers, unsaved_texts kept,
                               std::map<TextBuffer*, int>* buffer_index) = 0;
    // Whether the next start might find the text only in the session.
    virtual bool has_text_for_session() const = 0;
    // False when the text is too long for a session, so that the user must be asked about it.
    virtual bool fits_in_session() const = 0;
    // Restores the sheet. To be called before the buffer is given its source.
    virtual void read_session(const value_map& entry, std::map<int, SP<TextBuffer>>* buffers) = 0;
    // To be called once the buffer has its source.
    virtual void post_read_session() = 0;

    // Rises at every change of the text, the name, the path, the saved state or the colours.
    observable<int> changed;
    void raise_changed() { changed.set(int(unsigned(changed.get()) + 1)); }

    // The list that the sheet is in, or null. Only the list sets it.
    sheet_list* list = nullptr;
};
