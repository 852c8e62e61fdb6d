#pragma once

#include "tests/support/grammar_fixture.h"
#include "tests/support/main_loop.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/render/token_visitors.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/token/text_loader.h"

#include <gmock/gmock.h>

#include <thread>

// Rows are 10 high. "W" is two and a half times as wide as every other character. Like a real one, it serves only the
// main thread.
class TestFont : public UnicodeFont
{
public:
    explicit TestFont(float width) : UnicodeFont(10), width(width) {}

    void fillCharWidthTable(int first, int count, float* out) const override
    {
        EXPECT_EQ(std::this_thread::get_id(), owner);
        for (int i = 0; i < count; ++i)
            out[i] = first + i == 'W' ? 2.5f * width : width;
    }

    void draw(point, zevur::usubstring, color, bool) override {}

private:
    const float width;
    const std::thread::id owner = std::this_thread::get_id();
};

// Keeps all that a walk tells it.
struct Recorder : NullTextRenderer
{
    struct Piece
    {
        bool operator==(const Piece&) const = default;

        point at;
        double xEnd;
        std::wstring text;
    };

    struct Line
    {
        bool operator==(const Line&) const = default;
        friend std::ostream& operator<<(std::ostream& out, const Line& line)
        {
            return out << "row " << line.row << ' ' << line.text << " from " << line.top << " to " << line.bottom;
        }

        double top, bottom;
        int row;
        SelectionRegion text;
    };

    void emit(point p, double xEnd, zevur::usubstring text)
    {
        pieces.push_back({ p, xEnd, text.str() });
        styles.push_back(style);
    }

    void setStyle(const Style* next) { style = next; }

    // Such as "2" for a row of that level, and "2b" for a blank one.
    void recordIndent(double, float, float, bool blank, uint16_t level, const LevelCounters& now)
    {
        indents += std::to_string(level) + (blank ? "b " : " ");
        counters = now;
    }

    void visitNewLine(double, double top, double bottom, int row, SelectionRegion text)
    {
        if (top < bottom)
            lines.push_back({ top, bottom, row, text });
    }

    // The pieces on a grid of 10 by 10, with "/" between its rows. A fold marker is "[]", a tab ">", a line feed "$".
    std::string picture() const
    {
        std::vector<std::wstring> rows;
        for (const Piece& piece : pieces)
        {
            rows.resize(size_t(piece.at.y / 10) + 1);
            rows.back().resize(size_t(piece.at.x / 10), L' ');
            rows.back() += piece.text.empty()    ? L"[]"
                           : piece.text == L"\t" ? L">"
                           : piece.text == L"\n" ? L"$"
                                                 : piece.text;
        }
        std::string joined;
        for (const std::wstring& row : rows)
            joined += toUtf8(row) + (&row == &rows.back() ? "" : "/");
        return joined;
    }

    std::vector<Piece> pieces;
    std::vector<const Style*> styles; // of the pieces
    const Style* style = nullptr;
    std::vector<Line> lines;
    std::string indents;
    LevelCounters counters = {};
};

class LayoutTest : public testing::Test
{
protected:
    static constexpr float unwrapped = LayoutInfo::noWrapping;
    static constexpr interval2d everywhere = { 0, 0, 1e12, 1e12 };
    static constexpr wchar_t cSyntax[] = L"Packages/C++/C.tmLanguage";

    LayoutTest()
    {
        StylerManager::startup();
        storage.emplace();
    }

    ~LayoutTest() override { StylerManager::shutdown(); }

    void setText(zevur::usubstring text)
    {
        storage->clear();
        storage->insertCharacters(0, text);
    }

    static std::wstring repeated(const std::wstring& text, size_t times)
    {
        std::wstring all;
        while (times--)
            all += text;
        return all;
    }

    // With a tab stop every four characters.
    LayoutInfo info(float wrapWidth = unwrapped, const std::vector<SelectionRegion>& folds = {})
    {
        LayoutInfo made = { { &font, {}, 40 }, wrapWidth, true, make_sp<FoldData>() };
        for (SelectionRegion fold : folds)
            made.folds->regions.add(fold);
        return made;
    }

    SP<TextLayout> layOut(const LayoutInfo& how) { return make_sp<TextLayout>(*storage, how); }

    // Fills a new storage as a read does, on another thread, while that lays the text out.
    void readText(const std::wstring& text, const LayoutInfo& ahead)
    {
        storage.emplace();
        storage->syntax(cSyntax);
        storage->layOutAhead(ahead);
        std::atomic<bool> done = false;
        std::thread reader([&] {
            TextLoader loader(*storage);
            loader.append(text);
            loader.finish();
            done = true;
        });
        EXPECT_TRUE(run_until([&] { return done.load(); }));
        reader.join();
    }

    size_t countStaleNodes(unsigned id) const
    {
        size_t count = 0;
        for (const TokenBuffer* node = storage->tokens().first(); node; node = node->next)
            count += node->layouts[id].stale;
        return count;
    }

    Recorder rendered(TextLayout& layout, const interval2d& area = everywhere)
    {
        Recorder recorder;
        render(layout, recorder, area, misspellings, storage->size());
        return recorder;
    }

    grammar_fixture grammars{ { "C++" } };
    TestFont font{ 10 };
    MisspellingStyles misspellings{ Style(), false };
    std::optional<TokenStorage> storage;
};
