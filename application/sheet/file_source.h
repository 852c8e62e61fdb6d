#pragma once

#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

// Null without one. While restored text is read in, there is one even for a document that has no file.
inline FileBufferSource* file_source(const TextBuffer& buffer)
{
    return dynamic_cast<FileBufferSource*>(buffer.source());
}
