#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"
#include "zuradev/ui/text/encoding/line_ending.h"

// How a text stands in its file.
struct FileFormat
{
    FileEncoding encoding = FileEncoding::Undefined; // as long as nothing but ASCII was read
    bool encodingIsChosen = false;                   // not detected, so that the next read must not detect it either
    LineEnding lineEnding = LineEnding::Unix;        // in the file; the text has line feeds alone
    bool lineEndingIsDefault = true;                 // neither found in the file nor chosen by the user
    bool lineEndingsAreMixed = false;                // in the file, until a save makes them all the same
    bool isNew = true;                               // no file has held the text yet
};

// What a buffer knows of its file, which a reload changes together with the text.
struct FileState
{
    FileFormat format;
    bool holdsUnreadBytes = false;
};
