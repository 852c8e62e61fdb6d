#include "zuradev/ui/text/buffer/tags.h"

#include "zuradev/ui/text/buffer/elements.h"
#include "zuradev/ui/text/buffer/tag_reader.h"
#include "zuradev/ui/text/token/token_storage.h"

bool scanTag(TokenStorage& text, int64_t position, bool forward, int64_t limit, tag_data* tag)
{
    int64_t begin = text.findBySelector(position - 1, tagBegin(), forward, limit);
    if (begin < 0)
        begin = text.findBySelector(position, tagBegin(), forward, limit);
    const int64_t end = begin < 0 ? -1 : text.findBySelector(begin + 1, tagEnd(), true, limit);
    if (end < 0)
        return false;
    *tag = parseTag(text, { begin, end + 1 });
    return true;
}

bool extractTag(TokenStorage& text, int64_t position, int64_t limit, tag_data* open, tag_data* close,
                bool ignoreTagAtPosition)
{
    return Elements(text).around(position, limit, open, close, ignoreTagAtPosition);
}
