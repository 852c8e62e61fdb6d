// Where the text of a buffer comes from, and where it is saved.
#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <memory>
#include <string>

class TextBuffer;
struct ReadData;

// Takes the bytes of one save. Without a successful finish, what was saved before stays as it is.
class OutStream
{
public:
    virtual ~OutStream() = default;

    virtual void write(const unsigned char* bytes, size_t n) = 0;
    // False when anything has failed since the stream was opened, or when the user has to be asked first.
    [[nodiscard]] virtual bool finish() = 0;
    // The reason, for the user. Empty in the second case.
    virtual std::string failure() const = 0;
};

class BufferSource
{
public:
    virtual ~BufferSource() = default;

    // For a file, these are its path and its name. A source without a description is dropped once it is read.
    virtual const std::wstring& description() const = 0;
    virtual const std::wstring& shortDescription() const = 0;
    // The encoding with which to read. Undefined stands for the one that is detected.
    virtual FileEncoding encoding() const = 0;
    virtual void setEncoding(FileEncoding encoding) = 0;

    // Fills the record's storage. Unless that is cancelled, it ends on a later turn with the buffer's readFinished or
    // readFailed.
    virtual void beginRead(TextBuffer* buffer, std::shared_ptr<ReadData> read) = 0;

    // Whether the source holds bytes that the text lacks, since a read had to drop or replace them, and that a save
    // would destroy. The note goes with the text where that is restored.
    virtual bool holdsUnreadBytes() const = 0;
    virtual void noteUnreadBytes(bool held) = 0;
    // What somebody else has done to it since the buffer last read or saved it. The caller asks the user about that, so
    // it counts as noted from now on.
    enum class ForeignChange
    {
        None,
        Noted,
        New,
    };
    virtual ForeignChange noteChange() = 0;
    // Where a save would go when that is another folder than at the last read or save, since a link has changed. Empty
    // otherwise.
    virtual std::string newFolder() const = 0;
    // Whether what the buffer read or saved is known to be there no longer, so that only the buffer holds it.
    virtual bool isGone() const = 0;
    // The buffer has lost what it last read. From now on the source counts as changed.
    virtual void forgetRead() = 0;
    // Never null: a stream that could not be opened fails to finish. So does one that would destroy what somebody else
    // has written and the user has not been asked about.
    virtual std::unique_ptr<OutStream> write() = 0;

    // Makes its folder the one in which prompts start.
    virtual void select() = 0;
};
