// Finds the sheet of a document by its path, or by another of its names.
#pragma once

#include "base/substring.h"

class sheet;
class sheet_list;

// Row and column count from 0. The row is -1 where no place is named.
struct path_with_position
{
    const_substring path;
    int row = -1;
    int column = 0;
};

// Takes ":12" or ":12:5" off the end.
path_with_position split_encoded_position(const_substring text);

// Makes a path full. The name of an untitled document stays as it is.
std::string normalise_sheet_path(const_substring path);

// The "<untitled 12>" of a document's id, which names one without a file.
std::string untitled_name(const sheet& document);

// The tab or preview that shows a full path, or the document of that untitled_name. The group is searched first.
sheet* find_view_by_file_name(const sheet_list& sheets, const_substring name, int group);
