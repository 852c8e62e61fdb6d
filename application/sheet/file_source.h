#pragma once

#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

// The file behind a buffer, or null. While restored text is read in, even a document without a file has one.
inline FileBufferSource* file_source(const TextBuffer& buffer)
{
    return dynamic_cast<FileBufferSource*>(buffer.source());
}
