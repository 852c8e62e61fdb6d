// What a document knows of its file.
#pragma once

#include "base/file.h"

#include <optional>

struct FileRecord
{
    // What has happened to the file since.
    enum class Change
    {
        None,
        Gone,        // or closed to the user
        HalfWritten, // a reload was put off for that; the next one takes what is there, since some programs never end
    };

    // The file's state when the text was last read or saved. None if there was no file.
    std::optional<file_info> file = {};
    // The folder where that was, as by real_folder; for a new document, where it was begun. Empty when it is not known,
    // and then any will do.
    std::string folder = {};
    bool holdsUnreadBytes = false;
    Change change = Change::None;
    // A state of the file that is no news: it could not be read, the user has been asked about it, or an undo has taken
    // back what was read.
    std::optional<file_info> passedOver = {};

    bool isPassedOver(const std::optional<file_info>& present) const;
    // Whether a save would destroy what somebody else has written.
    bool isOutdatedBy(const std::optional<file_info>& present) const;
};

// The state of a file, without its name. None for a folder.
std::optional<file_info> examineFile(const std::string& path);
// Whether nobody has written to the file in between.
bool isSameState(const std::optional<file_info>& before, const std::optional<file_info>& after);
