#pragma once

#include "ui/settings/parsed_file.h"
#include "ui/settings/settings.h"

// A settings layer and the file that it mirrors. A file that does not parse is shown to the user as an error; then,
// and when it holds anything but a map, the layer keeps its values. What the program has changed in the layer and not
// written yet outlasts a reload.
class settings_file : public ref_counted
{
public:
    explicit settings_file(std::string path) : path(std::move(path)) {}

    void read();
    // Announces the result through the layer, then calls done. A read that something newer has overtaken is dropped.
    void async_read(px_file_system* fs, std::function<void()> done = nullptr);
    // Reads at once what the first async_read has not brought yet, and announces it.
    void finish_first_read();
    // Empties the layer and announces that.
    void file_deleted();

    // Writes the layer's own values, together with those edits of the file that the layer has not seen yet.
    // The file keeps its comments, order and layout. One that holds anything but a map is never overwritten.
    void write();

    const std::string path;
    const SP<settings> layer = make_sp<settings>();

private:
    void apply(parsed_file parsed);
    void take_values(value_map values);
    void drop_reads_under_way() { newest_read = reads_begun; }

    value_map stored; // what the file held when the layer was last in step with it
    uint64_t reads_begun = 0;
    uint64_t newest_read = 0; // reads up to this number are out of date
};
