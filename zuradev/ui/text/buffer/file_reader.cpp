#include "zuradev/ui/text/buffer/file_reader.h"

#include "base/guarded.h"
#include "base/real_folder.h"
#include "px/main_queue.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/encoding/decoder.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/text_loader.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <csignal>
#include <fcntl.h>
#include <future>

namespace
{

constexpr size_t contentsPieceLength = 32768;

// As much as the main thread can lex and lay out within a frame.
constexpr size_t maxChangesInPlace = 256;
constexpr int64_t maxCharactersInPlace = 64 * 1024;

// Empty once the read is cancelled.
std::wstring askMainThread(const ReadData& read, const std::function<void(std::wstring& answer)>& question)
{
    const auto answer = std::make_shared<std::promise<std::wstring>>();
    const auto ask = [&read, &question, answer] {
        std::wstring text;
        if (!read.cancelled)
            guarded([&] { question(text); });
        answer->set_value(std::move(text));
    };
    std::future<std::wstring> text = answer->get_future();
    px_set_timeout(ask, 0);
    return text.get();
}

std::wstring askForSyntax(const ReadData& read, zevur::usubstring text)
{
    text = zevur::trim_front(text, "\n");
    const zevur::usubstring line(text.begin(), std::ranges::find(text, L'\n'));
    return askMainThread(read, [&](std::wstring& syntax) { read.firstLineCallback(line, syntax); });
}

// The storage is the main thread's while this one waits for it.
void layOutAhead(const ReadData& read)
{
    askMainThread(read, [&](std::wstring&) { read.buffer->layOutAhead(*read.text.storage); });
}

// Puts the decoded pieces of a file into the storage, from its first byte on.
class Ingestion
{
public:
    explicit Ingestion(ReadData& read) : read(read) {}

    // False when the read has to wait for the turn of its grammar, and then to start again.
    [[nodiscard]] bool add(std::span<wchar_t> piece, bool final)
    {
        lineEndings.add({ piece.data(), piece.data() + piece.size() }, final);
        const zevur::usubstring text = normaliseNewlines(piece, newlineState);
        if (text.empty())
            return true;

        if (read.firstLineCallback && !std::exchange(read.askedForSyntax, true))
            read.text.storage->syntax(askForSyntax(read, text));
        // A short file is not kept waiting for a long one.
        if (!turn && !final && !turn.emplace(read.text.storage->syntax().get()).isHeld())
            return false;
        if (!loader && !final)
            layOutAhead(read);
        if (!loader)
            loader.emplace(*read.text.storage);
        loader->append(text);
        return true;
    }

    void finish()
    {
        if (loader)
            loader->finish();
        if (const std::optional<LineEnding> ending = lineEndings.found())
            read.text.file.format.lineEnding = *ending;
        read.text.file.format.lineEndingIsDefault = read.bytesRead == 0;
        read.text.file.format.lineEndingsAreMixed = lineEndings.isMixed();
    }

private:
    ReadData& read;
    LineEndingDetector lineEndings;
    NewlineState newlineState = NewlineState::None;
    std::optional<GrammarTurn> turn;
    std::optional<TextLoader> loader; // once the grammar is known
};

// Answers 0, or the number of the error.
int readOpenFile(ReadData& read, int file)
{
    DecodeBuffer decoder(read.encoding, read.fallbackEncoding);
    std::optional<Ingestion> ingestion(std::in_place, read);
    for (bool final = false; !final;)
    {
        if (read.cancelled)
            return ECANCELED;
        const std::span<unsigned char> space = decoder.space();
        const int64_t count = read_fully(file, space.data(), space.size());
        if (count < 0)
            return errno;
        read.bytesRead += uint64_t(count);

        final = size_t(count) < space.size();
        if (decoder.decode(size_t(count), final) == DecodeBuffer::Result::Decoded)
        {
            if (!ingestion->add(decoder.output(), final))
            {
                read.awaitedGrammar = read.text.storage->syntax().get();
                return 0;
            }
            continue;
        }

        if (lseek(file, 0, SEEK_SET) < 0)
            return errno;
        final = false;
        read.bytesRead = 0;
        ingestion.emplace(read);
        read.text.storage->clear();
    }

    ingestion->finish();
    read.text.file.format.encoding = decoder.encoding();
    read.text.file.format.encodingIsChosen = read.encoding != FileEncoding::Undefined;
    read.text.file.format.isNew = false;
    read.text.file.holdsUnreadBytes = decoder.lostBytes();
    return 0;
}

bool hasChangedSinceTheStart(const ReadData& read)
{
    const std::optional<file_info> now = examineFile(read.pathUtf8);
    return !read.fileInfo || !isSameState(read.fileInfo, now);
}

int readFile(ReadData& read)
{
    // Before the opening, so that no change of a file that does not open can fall between the two unnoticed.
    read.fileInfo = examineFile(read.pathUtf8);
    uint64_t size = 0;
    const unique_fd file = open_regular_file(read.pathUtf8.c_str(), &size);
    if (!file)
        return errno;
    read.totalBytes = size;
    // The path may lead to another file by now. What is noted belongs to the one that is read.
    file_info opened;
    if (!stat_file_at(file.get(), "", &opened))
        return errno;
    read.fileInfo = opened;

    const int error = readOpenFile(read, file.get());
    read.changedMeanwhile = hasChangedSinceTheStart(read);
    return error;
}

void readContents(ReadData& read)
{
    const std::wstring_view text = *read.contents;
    if (text.size() > contentsPieceLength)
        layOutAhead(read);
    TextLoader loader(*read.text.storage);
    for (size_t position = 0; position < text.size() && !read.cancelled; position += contentsPieceLength)
        loader.append(text.substr(position, contentsPieceLength));
    loader.finish();
    read.text.file.format.isNew = !examineFile(read.pathUtf8);
}

// The text on the screen belongs to the main thread, which hands it out piece by piece.
void compareWithShownText(ReadData& read)
{
    const auto shown = [&read](SelectionRegion region) {
        return askMainThread(read, [&](std::wstring& text) { text = read.buffer->substr(region); });
    };
    const TokenStorage& storage = *read.text.storage;
    ReadText& text = read.text;
    text.changes = compareTexts({ *read.shownSize, shown },
                                { storage.size(), [&](SelectionRegion region) { return storage.substr(region); } });

    int64_t characters = 0;
    for (const TextChange& change : text.changes)
        characters += change.fresh.size();
    text.inPlace = text.changes.size() <= maxChangesInPlace && characters <= maxCharactersInPlace;
    if (!text.inPlace)
        return;
    for (const TextChange& change : text.changes)
        text.replacements.push_back(storage.substr(change.fresh));
    text.storage->clear();
}

// Once the texts have been compared. What has only been added to needs no care.
void lookForWriters(ReadData& read)
{
    const auto isAtTheEnd = [&](const TextChange& change) { return change.old.a == *read.shownSize; };
    // In this order: a writer that has just ended has left another state of the file.
    const bool isOpenToWriters = isBeingWritten(read.pathUtf8);
    read.changedMeanwhile = hasChangedSinceTheStart(read);
    read.isHalfWritten =
        !std::ranges::all_of(read.text.changes, isAtTheEnd) && (isOpenToWriters || read.changedMeanwhile);
}

} // namespace

bool isBeingWritten(const std::string& path)
{
    uint64_t size = 0;
    const unique_fd file = open_regular_file(path.c_str(), &size);
    // The system leases a file to a reader only while nobody writes to it. Whoever wants to write meanwhile waits for
    // the end of the lease, which is that of this function. The signal that asks for it is one that is ignored.
    return file && fcntl(file.get(), F_SETSIG, SIGURG) == 0 && fcntl(file.get(), F_SETLEASE, F_RDLCK) != 0 &&
           errno == EAGAIN;
}

const NewSyntax* readDocument(ReadData& read)
try
{
    read.bytesRead = 0;
    read.awaitedGrammar = nullptr;
    if (read.cancelled)
        return nullptr;
    if (!read.pathUtf8.empty())
        read.folder = real_folder(read.pathUtf8);
    if (read.contents)
        readContents(read);
    else if (!read.pathUtf8.empty())
        read.error = readFile(read);
    if (read.awaitedGrammar)
        return read.awaitedGrammar;
    if (!read.shownSize || read.error != 0 || read.cancelled)
        return nullptr;
    compareWithShownText(read);
    if (!read.contents)
        lookForWriters(read);
    return nullptr;
}
catch (const std::exception&)
{
    // Lexing throws nothing, so the text has outgrown the memory.
    read.error = ENOMEM;
    return nullptr;
}
