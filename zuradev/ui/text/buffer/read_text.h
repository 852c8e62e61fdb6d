#pragma once

#include "zuradev/ui/text/buffer/text_difference.h"
#include "zuradev/ui/text/encoding/file_format.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <memory>

// What a read brings to its buffer.
struct ReadText
{
    std::unique_ptr<TokenStorage> storage;
    FileState file = {};

    // Of a reload: where the text differs from that of the buffer.
    std::vector<TextChange> changes = {};
    // Few changes are quicker made to the text that is there. The storage is then empty, and these are the new texts.
    bool inPlace = false;
    std::vector<std::wstring> replacements = {};
};
