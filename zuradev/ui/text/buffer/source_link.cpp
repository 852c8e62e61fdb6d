#include "zuradev/ui/text/buffer/source_link.h"

#include "base/clock.h"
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
    const TokenStorage& current = buffer.storage();
    read = Read{ purpose, time_now_seconds(), current.syntax() };
    unread |= purpose == Purpose::Open;

    auto fresh = std::make_unique<TokenStorage>();
    fresh->syntax(&current);
    copyOptions(current, *fresh);
    source_->beginRead(&buffer, std::move(fresh));
}

double SourceLink::readElapsedSeconds() const
{
    return read ? time_now_seconds() - read->readStartTime : 0;
}

void SourceLink::noteSpellingChanged()
{
    read->spellingChanged = true;
}

void SourceLink::catchUp(TokenStorage& fresh, const TokenStorage& current) const
{
    copyOptions(current, fresh);
    if (read && current.syntax() != read->syntax)
        fresh.syntax(&current);
    if (read && read->spellingChanged)
        fresh.updateWordSpelling();
}

void SourceLink::readSucceeded()
{
    read.reset();
    unread = false;
    if (!hasDescription())
        source_.reset();
}

void SourceLink::cancelRead()
{
    if (std::exchange(read, std::nullopt))
        source_->cancelRead();
}
