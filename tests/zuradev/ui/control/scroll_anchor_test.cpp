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
        scroll_to(0);
        story.clear();
    }

    void scroll_to(double y)
    {
        anchor.set(f.view, { 0, y });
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
            switch (random.below(3))
            {
            case 0: scroll_to(double(random.below(size_t(f.view->viewExtents().y)))); break;
            case 1: wrap_anew(); break;
            case 2: edit();
            }
            ASSERT_EQ(anchor.position(f.view).y, f.view->pointToView(top, 0).y - distance) << story;
        }
    } while (random.has_time());
}

} // namespace
