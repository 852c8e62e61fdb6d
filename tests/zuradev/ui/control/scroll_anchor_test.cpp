#include "tests/support/random_input.h"
#include "tests/support/view_fixture.h"
#include "zuradev/ui/control/scroll_anchor.h"
#include "zuradev/ui/text/editing/hard_lines.h"

#include <gtest/gtest.h>

namespace
{

// Paragraphs of random words, with a note of which text the scroll position lies at.
class ScrollAnchor : public testing::Test
{
protected:
    std::wstring random_words(size_t count)
    {
        std::wstring words;
        while (count-- > 0)
            words.append(1 + random.below(9), L'a').push_back(L' ');
        return words;
    }

    void start()
    {
        f.reset("");
        for (int line = 0; line < 5; ++line)
            f.buffer->insertCharacters(0, L'\t' + random_words(1 + random.below(200)) + L'\n');
        story.clear();
        scroll_before_there_is_a_size();
    }

    double random_place() { return double(random.below(size_t(f.view->viewExtents().y))); }

    void scroll_before_there_is_a_size()
    {
        f.resize(400, 100);
        const double y = random_place();
        f.resize(0, 0);
        anchor.set(f.view, { 0, y });
        f.resize(400, 100);
        EXPECT_EQ(anchor.position(f.view).y, y);
        note_text_at(y);
    }

    void scroll_to(double y)
    {
        anchor.set(f.view, { 0, y });
        note_text_at(y);
    }

    void note_text_at(double y)
    {
        top = f.view->viewToPoint({ 0, y + f.view->style().geometry.linePaddingTop });
        distance = f.view->pointToView(top, 0).y - y;
        story += " scroll to " + std::to_string(y);
    }

    void wrap_anew()
    {
        f.resize(double(80 + random.below(400)), 100);
        static const char* const changes[] = { "{'word_wrap': true}",     "{'word_wrap': false}",
                                               "{'tab_size': 2}",         "{'tab_size': 8}",
                                               "{'line_padding_top': 3}", "{'line_padding_top': 0}" };
        f.set(random.pick(changes));
    }

    void edit()
    {
        const double before = anchor.position(f.view).y;
        const int64_t start = beginningOfHardLine(f.view, top), end = endOfHardLine(f.view, top);
        const int64_t place = int64_t(random.below(size_t(f.buffer->size())));
        story += " edit " + std::to_string(place);
        const bool is_in_line = start <= place && place <= end;
        if (is_in_line)
            f.buffer->eraseCharacters({ place, std::min(place + 50, end) });
        const int64_t inserted = f.buffer->insertCharacters(place, random_words(random.below(20)));
        if (place < start)
            top += inserted;
        if (!is_in_line)
            return;
        EXPECT_EQ(anchor.position(f.view).y, before) << story;
        scroll_to(before);
    }

    // In the paragraph at the top or at its ends, without another change of the text.
    void split_or_join()
    {
        const int64_t from = std::max<int64_t>(beginningOfHardLine(f.view, top) - 1, 0);
        int64_t place = from + int64_t(random.below(size_t(endOfHardLine(f.view, top) - from + 1)));
        while (place > from && !std::iswspace(f.buffer->character(place)))
            --place;
        const wchar_t present = f.buffer->character(place);
        if (present != ' ' && present != '\n')
            return;
        story += (present == ' ' ? " split " : " join ") + std::to_string(place);
        f.buffer->insertCharacters(place, present == ' ' ? L"\n" : L" ");
        f.buffer->eraseCharacters({ place + 1, place + 2 });

        const LayoutInfo before = f.view->layoutInfo();
        while (f.view->layoutInfo() == before)
            wrap_anew();
        const double y = anchor.position(f.view).y;
        EXPECT_EQ(y, f.view->pointToView(top, 0).y - distance) << story;
        scroll_to(y);
    }

    engine_fixture engine;
    random_input random;
    view_fixture f{ "", "{'word_wrap': true}" };
    scroll_anchor anchor;
    int64_t top = 0;     // where the row at the position starts
    double distance = 0; // from the position down to that row
    std::string story;
};

// An edit of the line itself leaves the position instead.
TEST_F(ScrollAnchor, KeepsTheTextAtTheTop)
{
    do
    {
        start();
        for (int step = 0; step < 30 && !HasFailure(); ++step)
        {
            switch (random.below(4))
            {
            case 0: scroll_to(random_place()); break;
            case 1: wrap_anew(); break;
            case 2: split_or_join(); break;
            case 3: edit();
            }
            ASSERT_EQ(anchor.position(f.view), (point{ 0, f.view->pointToView(top, 0).y - distance })) << story;
        }
    } while (random.has_time());
}

TEST_F(ScrollAnchor, MovesNothingSidewaysWhenTheLineIsJoinedToTheOneAbove)
{
    f.reset("call(a,\nb);\n");
    anchor.set(f.view, { 0, f.view->pointToView(8, 0).y });
    f.buffer->eraseCharacters({ 7, 8 });
    EXPECT_EQ(anchor.position(f.view).x, 0);
}

} // namespace
