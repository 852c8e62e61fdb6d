#include "zuradev/ui/text/spelling/spell_checker.h"

#include "base/ascii.h"
#include "base/file.h"
#include "base/log.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_c_string.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/encoding/charset_converter.h"
#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/files/wide_path.h"

#include <cerrno>
#include <hunspell.hxx>

namespace
{

bool mayBeLetter(wchar_t c)
{
    return c >= 0x80 || (ascii_lower(c) >= 'a' && ascii_lower(c) <= 'z');
}

bool marksIdentifier(wchar_t c)
{
    return c == '_' || u_isupper(c);
}

// Affix files spell a few character sets in a way that iconv does not know.
const char* iconvCharset(const std::string& declared)
{
    if (declared == "microsoft-cp1251")
        return "CP1251";
    return declared == "TIS620-2533" ? "TIS-620" : declared.c_str();
}

// The file's path on the disk; nothing, and an error for the user, when it cannot be read.
std::optional<std::string> readableFile(const std::wstring& path)
{
    std::string realPath = toUtf8(zevur::FileManager::instance()->getRealPath(path));
    uint64_t size;
    if (open_regular_file(realPath.c_str(), &size))
        return realPath;

    std::string reason = system_error_text(errno);
    reportError("Unable to load dictionary " + toUtf8(path) + ": " + reason);
    return std::nullopt;
}

} // namespace

bool isWordPadding(wchar_t c)
{
    constexpr std::wstring_view punctuation = L".()[]{},!@#$%^*-+=/\\;:?<>`~'\"";
    return c <= ' ' || punctuation.find(c) != punctuation.npos;
}

std::string trimmedWord(zevur::usubstring word)
{
    return toUtf8(zevur::trim_if(word, isWordPadding));
}

// Hunspell, spoken to in UTF-8 whatever character set its files declare.
struct SpellChecker::Dictionary
{
    Dictionary(const std::string& affixPath, const std::string& wordsPath)
        : hunspell(affixPath.c_str(), wordsPath.c_str()), toDeclared("UTF-8", charset()),
          fromDeclared(charset(), "UTF-8")
    {}

    const char* charset() const { return iconvCharset(hunspell.get_dict_encoding()); }

    // In a character set that iconv does not know, the ASCII words can still be checked.
    static std::optional<std::string> convert(CharsetConverter& converter, const std::string& word)
    {
        return converter.available() ? converter.convert(word) : word;
    }

    bool spell(const std::string& word)
    {
        std::optional<std::string> declared = convert(toDeclared, word);
        return declared && hunspell.spell(*declared);
    }

    void suggest(const std::string& word, std::vector<std::wstring>& out)
    {
        if (std::optional<std::string> declared = convert(toDeclared, word))
            for (const std::string& suggestion : hunspell.suggest(*declared))
                if (std::optional<std::string> utf8 = convert(fromDeclared, suggestion))
                    out.push_back(fromUtf8(*utf8));
    }

    Hunspell hunspell;
    CharsetConverter toDeclared;
    CharsetConverter fromDeclared;
};

SpellChecker::SpellChecker(const std::wstring& dictionaryPath, SP<IgnoredWords> ignoredWords)
    : ignoredWords(std::move(ignoredWords))
{
    load(dictionaryPath);
}

SpellChecker::~SpellChecker() = default;

void SpellChecker::load(const std::wstring& dictionaryPath)
{
    log_helper() << "Loading dictionary " << toUtf8(dictionaryPath);
    std::unique_ptr<Dictionary> loaded;
    if (auto wordsPath = readableFile(dictionaryPath))
        if (auto affixPath = readableFile(zevur::with_extension(dictionaryPath, L"aff")))
            loaded = std::make_unique<Dictionary>(*affixPath, *wordsPath);

    lock_guard guard(lock);
    dictionary = std::move(loaded);
}

bool SpellChecker::isCorrect(zevur::usubstring word) const
{
    if (std::ranges::none_of(word, mayBeLetter) || std::ranges::any_of(word.substr(1), marksIdentifier))
        return true;

    std::string trimmed = trimmedWord(word);
    if (ignoredWords->contains(trimmed))
        return true;

    lock_guard guard(lock);
    return !dictionary || dictionary->spell(trimmed);
}

void SpellChecker::getSuggestions(zevur::usubstring word, std::vector<std::wstring>& out) const
{
    lock_guard guard(lock);
    if (dictionary)
        dictionary->suggest(trimmedWord(word), out);
}
