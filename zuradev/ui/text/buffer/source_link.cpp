#include "zuradev/ui/text/buffer/source_link.h"

#include "base/clock.h"
#include "zuradev/ui/text/buffer/file_reader.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/spelling/spell_checker.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

namespace
{

void copyOptions(const TokenStorage& from, TokenStorage& to)
{
    to.styler(from.styler());
    to.spellChecker(from.spellChecker());
}

} // namespace

void SourceLink::replace(std::unique_ptr<BufferSource> newSource)
{
    cancelRead();
    // Under a new name it may be the same file, whose text the buffer still lacks.
    unread = unread && newSource;
    source_ = std::move(newSource);
}

void SourceLink::beginRead(TextBuffer& buffer, Purpose purpose)
{
    cancelRead();
    const TokenStorage& current = buffer.storage();
    currentRead = std::make_shared<ReadData>();
    currentRead->readStartTime = time_now_seconds();
    currentRead->syntax = current.syntax();
    if (purpose == Purpose::Revert)
        currentRead->shownSize = buffer.size();
    else
        unread = true;

    TokenStorage& fresh = *(currentRead->text.storage = std::make_unique<TokenStorage>());
    fresh.syntax(&current);
    copyOptions(current, fresh);
    source_->beginRead(&buffer, currentRead);
}

bool SourceLink::isReverting() const
{
    return currentRead && currentRead->shownSize;
}

float SourceLink::readProgress() const
{
    if (!currentRead)
        return 1;
    const uint64_t total = currentRead->totalBytes;
    return total == 0 ? 0.0f : std::min(float(currentRead->bytesRead) / float(total), 1.0f);
}

double SourceLink::readElapsedSeconds() const
{
    return currentRead ? time_now_seconds() - currentRead->readStartTime : 0;
}

const std::wstring* SourceLink::pendingContents() const
{
    return currentRead && currentRead->contents ? &*currentRead->contents : nullptr;
}

void SourceLink::noteSpellingChanged()
{
    currentRead->spellingChanged = true;
}

void SourceLink::catchUp(TokenStorage& fresh, const TokenStorage& current) const
{
    copyOptions(current, fresh);
    if (currentRead && current.syntax() != currentRead->syntax)
        fresh.syntax(&current);
    if (currentRead && currentRead->spellingChanged)
        fresh.updateWordSpelling();
}

void SourceLink::readSucceeded()
{
    currentRead.reset();
    unread = false;
    if (!hasDescription())
        source_.reset();
}

void SourceLink::cancelRead()
{
    if (const auto read = std::exchange(currentRead, nullptr))
        read->cancelled = true;
}
