#include "zuradev/ui/text/buffer/text_writer.h"

#include "base/log.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/encoding/encoder.h"
#include "zuradev/ui/text/token/token_storage.h"

namespace
{

using enum FileEncoding;

constexpr int64_t pieceLength = 16 * 1024; // stays in the processor's cache

template <class Visitor>
void forEachPiece(const TokenStorage& text, Visitor visit)
{
    for (int64_t position = 0; position < text.size(); position += pieceLength)
        visit(text.substr({ position, position + pieceLength }));
}

bool isAllRepresentable(const TokenStorage& text, FileEncoding encoding)
{
    bool all = true;
    if (!allCharactersRepresentable(encoding))
        forEachPiece(text, [&](const std::wstring& piece) {
            all = all && std::ranges::all_of(piece, std::bind_front(isRepresentable, encoding));
        });
    return all;
}

void writeLines(EncodeBuffer& encoder, std::wstring_view piece, LineEnding ending)
{
    for (size_t end; ending != LineEnding::Unix && (end = piece.find('\n')) != piece.npos; piece.remove_prefix(end + 1))
    {
        encoder.write(piece.substr(0, end));
        encoder.write(lineEndingCharacters(ending));
    }
    encoder.write(piece);
}

} // namespace

std::optional<std::string> writeText(const TokenStorage& text, FileFormat& format, BufferSource& source)
{
    if (!isAllRepresentable(text, format.encoding))
    {
        // Its dump must never take the place of a binary file.
        if (format.encoding == Hexadecimal)
            return "The text holds characters that are not hexadecimal digits";
        reportError("Not all characters are representable in " + toUtf8(fileEncodingDescription(format.encoding)) +
                    ", falling back to UTF-8");
        format.encoding = Utf8;
    }
    log_helper() << "Writing file " << zevur::usubstring(source.description()) << " with encoding "
                 << fileEncodingDescription(format.encoding);

    const std::unique_ptr<OutStream> out = source.write();
    EncodeBuffer encoder(format.encoding,
                         [&](std::span<const unsigned char> bytes) { out->write(bytes.data(), bytes.size()); });
    forEachPiece(text, [&](const std::wstring& piece) { writeLines(encoder, piece, format.lineEnding); });
    if (!encoder.finish())
        return "The text holds an odd number of hexadecimal digits";
    if (!out->finish())
        return out->failure();
    return std::nullopt;
}
