#include "application/plugins/edit.h"

#include "base/log.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

uint64_t g_next_serial = 0;
auto& g_open_edits = *new std::vector<Edit*>; // the oldest first

} // namespace

Edit::Edit(SP<TextBuffer> buffer, const_substring label) : serial(g_next_serial++), buffer(std::move(buffer))
{
    this->buffer->beginAction(label);
    g_open_edits.push_back(this);
}

Edit::~Edit()
{
    if (buffer)
        finish_with_warning();
}

void Edit::finish()
{
    if (!buffer)
    {
        log_helper() << "Warning: Double finish";
        return;
    }
    // The end of the action runs plugins, which may finish this edit again, or drop it.
    const SP<TextBuffer> changed = std::move(buffer);
    std::erase(g_open_edits, this);
    changed->endAction(true, false);
}

uint64_t Edit::next_serial()
{
    return g_next_serial;
}

void Edit::finish_all_since(uint64_t serial)
{
    while (!g_open_edits.empty() && g_open_edits.back()->serial >= serial)
        g_open_edits.back()->finish_with_warning();
}

void Edit::finish_with_warning()
{
    log_helper() << "Warning: finish not called";
    finish();
}
