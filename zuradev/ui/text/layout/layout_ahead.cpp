#include "zuradev/ui/text/layout/layout_ahead.h"

#include "px/main_queue.h"

#include <future>

namespace
{

constexpr wchar_t firstPrintable = ' ', firstBeyondAscii = 128;

// The main thread measures so many within a frame.
constexpr size_t mostAtOnce = 200;

} // namespace

BorrowedFont::BorrowedFont(UnicodeFont* original) : UnicodeFont(original->lineHeight), original(original)
{
    widths[L'\n'] = original->charWidth(L'\n');
    for (wchar_t c = firstPrintable; c < firstBeyondAscii; ++c)
        widths[c] = original->charWidth(c);
}

void BorrowedFont::expect(zevur::usubstring text)
{
    for (const wchar_t c : text)
        if (c >= firstBeyondAscii && !widths.contains(c))
            expected.insert(c);
}

void BorrowedFont::fillCharWidthTable(int first, int count, float* out) const
{
    for (int i = 0; i < count; ++i)
        out[i] = widthOf(wchar_t(first + i));
}

float BorrowedFont::widthOf(wchar_t c) const
{
    if (!widths.contains(c))
        expected.insert(c);
    while (!widths.contains(c))
        measureExpected();
    return widths[c];
}

void BorrowedFont::measureExpected() const
{
    std::vector<wchar_t> asked;
    while (!expected.empty() && asked.size() < mostAtOnce)
        asked.push_back(expected.extract(expected.begin()).value());

    // Shared, or it could end while the other thread is still in set_value.
    const auto measured = std::make_shared<std::promise<void>>();
    const auto measure = [&, measured] {
        for (const wchar_t c : asked)
            widths[c] = original->charWidth(c);
        measured->set_value();
    };
    px_set_timeout(measure, 0);
    measured->get_future().wait();
}
