#include "zuradev/ui/text/spelling/spell_checker.h"

#include "base/file.h"
#include "base/log.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_c_string.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/encoding/charset_converter.h"
#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/files/wide_path.h"

#include <cerrno>
#include <cwctype>
#include <hunspell.hxx>

using zevur::usubstring;

namespace
{

constexpr wchar_t softHyphen = 0xAD;

bool isLetter(wchar_t c)
{
    return std::iswalpha(wint_t(c));
}

bool isAccent(wchar_t c)
{
    static const wctype_t combining = std::wctype("combining");
    return std::iswctype(wint_t(c), combining);
}

bool marksIdentifier(wchar_t c)
{
    return c == '_' || u_isupper(c);
}

// Blanks, control characters and signs, of which a word may have only some inside.
bool isPadding(wchar_t c)
{
    constexpr std::wstring_view punctuation = L".()[]{},!@#$%^*-+=/\\;:?<>`~'\"";
    return c < 0x80 ? c <= ' ' || punctuation.find(c) != punctuation.npos : !isLetter(c);
}

bool joinsWords(wchar_t c)
{
    return isPadding(c) && !isAccent(c) && c != '\'' && c != L'’' && c != softHyphen;
}

// The words in "and/or"; none in a word that is a single one.
std::vector<usubstring> partsOf(usubstring word)
{
    std::vector<usubstring> parts;
    if (std::ranges::none_of(word, joinsWords))
        return parts;
    for (const wchar_t* begin = word.begin(); begin != word.end();)
    {
        const wchar_t* const end = std::find_if(begin, word.end(), joinsWords);
        if (const usubstring part = wordIn({ begin, end }); std::ranges::any_of(part, isLetter))
            parts.push_back(part);
        begin = std::find_if_not(end, word.end(), joinsWords);
    }
    return parts;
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

usubstring wordIn(usubstring token)
{
    const usubstring word = zevur::trim_if(token, isPadding);
    // An accent may be written after its letter.
    return { word.begin(), word.empty() ? word.end() : std::find_if_not(word.end(), token.end(), isAccent) };
}

std::string trimmedWord(usubstring token)
{
    std::wstring word = wordIn(token).str();
    std::erase(word, softHyphen);
    std::ranges::replace(word, L'’', L'\''); // which every dictionary knows
    return toUtf8(word);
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

    // Behind the word Hunspell takes a dot for the end of a sentence, or of an abbreviation such as "etc.", whose dot
    // is a token of its own.
    bool spell(const std::string& word)
    {
        std::optional<std::string> declared = convert(toDeclared, word);
        return declared && hunspell.spell(*declared + '.');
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

bool SpellChecker::isIgnored(usubstring token) const
{
    const usubstring word = wordIn(token);
    const auto isKnown = [&](usubstring part) { return ignoredWords->contains(trimmedWord(part)); };
    return isKnown(word) || (std::ranges::any_of(partsOf(word), isKnown) && isCorrect(word));
}

usubstring SpellChecker::firstMistake(usubstring token) const
{
    const usubstring word = wordIn(token);
    if (std::ranges::none_of(word, isLetter) || std::ranges::any_of(word.substr(1), marksIdentifier) || accepts(word))
        return {};
    const std::vector<usubstring> parts = partsOf(word);
    if (parts.empty())
        return word;
    const auto mistake = std::ranges::find_if_not(parts, [&](usubstring part) { return accepts(part); });
    return mistake != parts.end() ? *mistake : usubstring();
}

void SpellChecker::getSuggestions(usubstring token, std::vector<std::wstring>& out) const
{
    const usubstring word = wordIn(token), mistake = firstMistake(word);
    const usubstring replaced = mistake.empty() ? word : mistake;
    std::vector<std::wstring> suggestions;
    {
        lock_guard guard(lock);
        if (dictionary)
            dictionary->suggest(trimmedWord(replaced), suggestions);
    }
    const wchar_t apostrophe = std::ranges::count(replaced, L'’') > 0 ? L'’' : L'\'';
    for (std::wstring& suggestion : suggestions)
    {
        std::ranges::replace(suggestion, L'\'', apostrophe);
        out.push_back(std::wstring(word.begin(), replaced.begin()) + suggestion +
                      std::wstring(replaced.end(), word.end()));
    }
}

bool SpellChecker::accepts(usubstring word) const
{
    const std::string text = trimmedWord(word);
    if (ignoredWords->contains(text))
        return true;
    lock_guard guard(lock);
    return !dictionary || dictionary->spell(text);
}
