#include "zuradev/ui/text/buffer/text_difference.h"

#include "tests/support/random_input.h"

#include <gmock/gmock.h>

namespace
{

TextToCompare comparable(const std::wstring& text)
{
    return { std::ssize(text), [&](SelectionRegion region) {
                EXPECT_LE(region.size(), 1'000'000) << "the main thread gives it out, and has keys to read";
                const size_t begin = size_t(std::min(region.a, std::ssize(text)));
                return text.substr(begin, size_t(region.b) - begin);
            } };
}

// Some lines of the old text, moved, changed, doubled or left out.
std::wstring revised(const std::wstring& old, random_input& random)
{
    std::wstring text;
    for (size_t at = 0; at < old.size();)
    {
        const size_t end = std::min(old.find('\n', at), old.size() - 1) + 1;
        const std::wstring line = old.substr(std::exchange(at, end), end - at);
        switch (random.below(12))
        {
        case 0: break;
        case 1: text += line + line; break;
        case 2: text += L"new\n" + line; break;
        case 3: text += line.substr(random.below(line.size())); break;
        case 4: text.insert(0, line); break;
        default: text += line;
        }
    }
    return text;
}

} // namespace

TEST(TextDifference, LeadsFromOneTextToTheOther)
{
    random_input random(1);
    do
    {
        std::wstring old;
        for (size_t lines = random.below(40); lines-- > 0;)
            old += std::to_wstring(random.below(60)) + (random.one_in(9) ? L"" : L"\n");
        const std::wstring fresh = revised(old, random);

        std::wstring text = old;
        const std::vector<TextChange> changes = compareTexts(comparable(old), comparable(fresh));
        for (auto change = changes.rbegin(); change != changes.rend(); ++change)
        {
            const auto [from, to] = std::pair(size_t(change->old.a), size_t(change->old.size()));
            ASSERT_EQ(change->erased.str(), old.substr(from, to));
            text.replace(from, to, fresh.substr(size_t(change->fresh.a), size_t(change->fresh.size())));
        }
        ASSERT_EQ(text, fresh);
    } while (random.has_time());
}

TEST(TextDifference, IsSmallWhereLittleHasChanged)
{
    std::wstring old;
    for (int line = 0; line < 200'000; ++line)
        old += L"entry " + std::to_wstring(line) + L"\n";
    std::wstring fresh = L"# today\n" + old + L"one more\n";
    fresh.replace(fresh.find(L"entry 777\n"), 5, L"ENTRY");

    const std::vector<TextChange> changes = compareTexts(comparable(old), comparable(fresh));
    ASSERT_EQ(changes.size(), 3u);
    EXPECT_EQ(changes[0].fresh, SelectionRegion(0, 8));
    EXPECT_EQ(changes[1].erased.str(), L"entry");
    EXPECT_EQ(changes[2].old, SelectionRegion(std::ssize(old), std::ssize(old)));
}

TEST(TextDifference, LeavesTheWordsWhereAFormatterHasBeen)
{
    const std::pair<std::wstring, std::wstring> cases[] = {
        { L"<ul>\n  <li>one</li>\n  <li>two</li>\n</ul>\n",
          L"(\n  <ul>\n    <li>one</li>\n    <li>two</li>\n  </ul>\n)\n" },
        { L"a\ncall(one,two);\nb\n", L"a\ncall(one,\n     two);\nb\n" },
        { L"{\nindented();\n}\n", L"{\n  indented();\n  next();\n}\n" },
        { L"if(a)return 1;\nint y=2;\n", L"if (a) return 1;\nint y = 2;\n" },
        { L"import os\nprint(1,2)", L"import os\n\nprint(1, 2)\n" },
    };
    for (const auto& [old, fresh] : cases)
        for (const TextChange& change : compareTexts(comparable(old), comparable(fresh)))
            EXPECT_EQ(change.erased.str(), L"");
}
