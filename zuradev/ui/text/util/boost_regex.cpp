#include "zuradev/ui/text/util/boost_regex.h"

namespace
{

// The parser asks these what each character means. Where a comment follows a possessive repeat, as in "a*+(?#x)b", it
// can ask for ever.
struct CountingTraits : boost::regex_traits<wchar_t>
{
    boost::regex_constants::syntax_type syntax_type(wchar_t c) const
    {
        if (questionsLeft-- == 0)
            throw std::runtime_error("A comment right behind a possessive repeat is not supported");
        return boost::regex_traits<wchar_t>::syntax_type(c);
    }

    static inline thread_local size_t questionsLeft = 0;
};

constexpr size_t questionsPerCharacter = 100;

void refuseEndlessPattern(const std::wstring& pattern, boost::wregex::flag_type flags)
{
    if (flags & boost::wregex::literal || pattern.find(L"(?#") == pattern.npos)
        return;
    CountingTraits::questionsLeft = questionsPerCharacter * pattern.size();
    boost::basic_regex<wchar_t, CountingTraits>(pattern, flags);
}

} // namespace

boost::wregex compileRegex(const std::wstring& pattern, boost::wregex::flag_type flags)
{
    refuseEndlessPattern(pattern, flags);
    return boost::wregex(pattern, flags);
}
