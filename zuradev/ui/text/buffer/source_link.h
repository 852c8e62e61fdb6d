#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/buffer/buffer_source.h"

class NewSyntax;
class TokenStorage;

// A buffer's source, and how far the buffer has read it.
class SourceLink
{
public:
    enum class Purpose
    {
        Open,
        Revert,
    };

    // A read that is under way is cancelled. The source may be null.
    void replace(std::unique_ptr<BufferSource> newSource);
    // Shared with whoever runs a dialog while using it.
    const std::shared_ptr<BufferSource>& source() const { return source_; }
    bool hasDescription() const { return source_ && !source_->description().empty(); }

    // Reads into a fresh storage with the grammar and options of the buffer's.
    void beginRead(TextBuffer& buffer, Purpose purpose);
    bool isReading() const { return currentRead != nullptr; }
    bool isReverting() const;
    float readProgress() const;
    double readElapsedSeconds() const;
    const std::wstring* pendingContents() const;
    void noteSpellingChanged();
    // Gives the storage that was read what has changed in the buffer's meanwhile.
    void catchUp(TokenStorage& fresh, const TokenStorage& current) const;
    // To be called when the buffer has taken over what was read.
    void readSucceeded();
    void cancelRead();

    // The source was never read whole, so saving the buffer would destroy it.
    bool isUnread() const { return unread; }

private:
    std::shared_ptr<BufferSource> source_;
    std::shared_ptr<ReadData> currentRead; // null when there is none
    bool unread = false;
};
