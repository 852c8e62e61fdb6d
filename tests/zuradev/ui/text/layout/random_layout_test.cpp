#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/layout/layout_test.h"

namespace
{

// What one walk over a whole text gives, which knows nothing of earlier layouts.
struct Reference : Recorder
{
    Reference(const TokenStorage& text, const LayoutInfo& info)
    {
        const double advance = info.fontLayout.lineAdvance();
        TokenWordWrapper<Recorder> wrapper(info, nullptr, *this);
        int64_t lineStart = 0;
        int row = 0;
        double lineTop = 0;
        auto endLine = [&](double bottom) {
            visitNewLine(0, std::exchange(lineTop, bottom), bottom, row++,
                         { std::exchange(lineStart, wrapper.position), wrapper.position });
        };
        for (const TokenBuffer* node = text.tokens().first(); node; node = node->next)
        {
            wrapper.resume(wrapper.state, wrapper.y, wrapper.position, *node);
            for (uint32_t i = 0; i < node->tokenCount(); ++i)
            {
                tokenStarts.emplace_back(wrapper.position, point{ wrapper.state.x, wrapper.y });
                wrapper.processToken(&(*node)[i]);
                if ((*node)[i].isNewline())
                    endLine(wrapper.y +
                            (info.folds->regions.contains({ wrapper.position - 1, wrapper.position }) ? advance : 0));
            }
        }
        tokenStarts.emplace_back(wrapper.position, point{ wrapper.state.x, wrapper.y });
        endLine(wrapper.y + advance);
        extents.y = wrapper.y + advance;
        for (const Piece& piece : pieces)
            extents.x = std::max(extents.x, piece.xEnd);
    }

    point extents;
    std::vector<std::pair<int64_t, point>> tokenStarts;
};

// Which characters each region shows, and where.
struct RegionCharacters : NullTextRenderer
{
    static constexpr wchar_t marker = 2; // of a fold

    struct Character
    {
        bool operator==(const Character&) const = default;

        wchar_t c = 0; // none for what is folded away
        point at;
        double xEnd = 0;
    };

    explicit RegionCharacters(const UnicodeFont* font) : font(*font) {}

    void emit(point p, double xEnd, zevur::usubstring text)
    {
        std::vector<Character>& shown = regions.back();
        if (text.empty())
            shown.push_back({ marker, p });
        for (const wchar_t c : text)
        {
            const double end = p.x + font.charWidth(c);
            shown.push_back({ c, p, end });
            p.x = end;
        }
        shown.back().xEnd = xEnd;
    }

    void renderSelection()
    {
        if (!regions.back().empty())
            regions.emplace_back();
    }

    const UnicodeFont& font;
    std::vector<std::vector<Character>> regions{ {} };
};

class RandomLayout : public LayoutTest
{
protected:
    std::wstring someText(size_t most)
    {
        static const std::wstring parts[] = {
            L"a ",     L"word ", L"WW ",    L"x.y",    L"(",    L" ",
            L"\t",     L"\n",    L"\n    ", L"\n\t\t", L"\n\n", L"\x01",
            L"\xd800", L"日本",  L"😀",      L"/*",     L"*/",   L"a_word_that_is_too_long_for_most_rows ",
        };
        std::wstring text;
        const bool oneLine = random.one_in(8);
        for (size_t count = random.below(most) + 1; count > 0; --count)
            if (const std::wstring& part = random.pick(parts); !oneLine || part[0] != '\n')
                text += part;
        return text;
    }

    int64_t someOffset() { return int64_t(random.below(size_t(storage->size()) + 1)); }

    // Often from or to the seam between two nodes.
    SelectionRegion someRegion()
    {
        int64_t from = someOffset();
        if (random.one_in(3))
            from = storage->find(from).buffer->calculateCharacterOffset();
        const auto length = int64_t(random.below(random.one_in(5) ? 4000 : 30));
        return SelectionRegion(from, random.one_in(2) ? from + length : from - length)
            .intersection({ 0, storage->size() });
    }

    void edit()
    {
        storage->beginEdits();
        for (size_t count = random.below(3) + 1; count > 0; --count)
        {
            SelectionRegion erased;
            std::wstring text;
            const int64_t at = someOffset();
            if (storage->size() > 12'000 || random.one_in(2))
                storage->eraseCharacters(erased = someRegion());
            else
                storage->insertCharacters(at, text = someText(random.one_in(4) ? 1500 : 4));
            for (const SP<TextLayout>& layout : layouts)
            {
                SelectionSet& folds = layout->info().folds->regions;
                folds.charactersErased(erased, true);
                folds.removeEmptySelectionRegions();
                folds.charactersInserted(at, std::ssize(text), false, true);
            }
        }
        storage->endEdits();
    }

    // As an undo has them do.
    void haveLinesLeaveAndReturn()
    {
        const SelectionRegion region = someRegion();
        const SelectionRegion lines = storage->linesWithin({ region.begin(), region.end() });
        if (lines.empty())
            return;
        for (const SP<TextLayout>& layout : layouts)
        {
            layout->info().folds->regions.charactersErased(lines, true);
            layout->info().folds->regions.removeEmptySelectionRegions();
        }
        DetachedLines taken = storage->takeLines(lines);
        storage->check();
        if (random.one_in(2))
        {
            ASSERT_NO_FATAL_FAILURE(compare(*random.pick(layouts)));
        }
        if (random.one_in(3))
            changeLayout(layouts[random.below(2)]);
        for (const SP<TextLayout>& layout : layouts)
            layout->info().folds->regions.charactersInserted(lines.a, lines.size(), false, true);
        storage->returnLines(lines.a, std::move(taken));
    }

    void changeLayout(SP<TextLayout>& layout)
    {
        SP<TextLayout> next = layOut(changed(layout->info()));
        if (!random.one_in(10))
            next->succeed(layout);
        layout = next;
    }

    LayoutInfo changed(LayoutInfo how)
    {
        static constexpr float widths[] = { 1, 95, 300, 301, 700, 5000, unwrapped, unwrapped };
        if (random.one_in(2))
            how.wrapWidth = random.pick(widths);
        else if (random.one_in(8))
            how.fontLayout.font = random.one_in(2) ? &font : &narrowFont;
        else
        {
            how.folds = make_sp<FoldData>(*how.folds);
            random.one_in(3) ? how.folds->regions.subtract(someRegion()) : how.folds->regions.add(someRegion());
            if (random.one_in(6))
                how.folds->regions.clear();
            how.folds->regions.removeEmptySelectionRegions();
        }
        return how;
    }

    void comparePositions(TextLayout& layout, const Reference& reference)
    {
        const SelectionSet& folds = layout.info().folds->regions;
        auto isHidden = [&](int64_t offset) { return folds.contains({ offset - 1, offset + 1 }); };
        for (int i = 0; i < 20; ++i)
        {
            const auto [start, expected] = random.pick(reference.tokenStarts);
            ASSERT_EQ(layout.pointToView(start), expected) << start;

            const int64_t offset = someOffset();
            const point at = layout.pointToView(offset, double(random.below(100)));
            const int64_t back = layout.viewToPoint(at + point{ 1, 0 });
            if (!isHidden(offset))
            {
                ASSERT_EQ(back, offset) << at;
            }
            ASSERT_FALSE(isHidden(back)) << at;
        }
    }

    void compareArea(TextLayout& layout, const Reference& reference)
    {
        const point corner = { double(random.below(size_t(reference.extents.x) + 1)),
                               double(random.below(size_t(reference.extents.y))) };
        const interval2d area = { corner.x, corner.y, corner.x + 200, corner.y + 100 };
        auto shownPieces = [&](std::vector<Recorder::Piece> pieces, double shift) {
            std::erase_if(pieces, [&](Recorder::Piece& piece) {
                piece.at.y += shift;
                return piece.at.y + 10 <= area.y0 || piece.at.y >= area.y1 || piece.xEnd < area.x0 ||
                       piece.at.x > area.x1;
            });
            return pieces;
        };
        ASSERT_TRUE(shownPieces(rendered(layout, area).pieces, area.y0) == shownPieces(reference.pieces, 0));

        // Of a line that goes on below the area, only the start is known.
        auto shownLines = [&](const std::vector<Recorder::Line>& lines, double shift) {
            std::vector<Recorder::Line> shown;
            for (auto [top, bottom, row, text] : lines)
                if (bottom + shift > area.y0 && top + shift < area.y1)
                    shown.push_back({ top + shift, std::min(bottom + shift, area.y1), row, text });
            return shown;
        };
        Recorder gutter;
        visitNewLines(layout, gutter, gutter, area);
        ASSERT_EQ(shownLines(gutter.lines, area.y0), shownLines(reference.lines, 0));
    }

    // Every character by itself, such as each one of a match: short regions that touch, and a few long ones.
    SelectionSet someRegions()
    {
        SelectionSet regions;
        int64_t end = 0;
        const size_t widest = random.one_in(3) ? 300 : 4;
        while (end <= storage->size() && regions.size() < 3000)
        {
            const int64_t begin = end + int64_t(random.below(widest));
            end = begin + int64_t(random.below(random.one_in(50) ? 3000 : widest));
            regions.unsafeAdd(random.one_in(2) ? SelectionRegion(begin, end) : SelectionRegion(end, begin));
        }
        regions.clamp(0, storage->size());
        return regions;
    }

    void compareRegions(TextLayout& layout, const std::vector<RegionCharacters::Character>& all)
    {
        const SelectionSet regions = someRegions();
        RegionCharacters shown(layout.info().fontLayout.font), expected(shown);
        renderSelectionRegions(layout, shown, everywhere, regions, storage->size());

        for (const SelectionRegion region : regions)
        {
            if (region.empty())
                continue;
            for (int64_t offset = region.begin(); offset < region.end(); ++offset)
                if (all[size_t(offset)].c)
                    expected.regions.back().push_back(all[size_t(offset)]);
            expected.renderSelection();
        }
        ASSERT_TRUE(shown.regions == expected.regions);
    }

    // Each character where the walk over the whole text has put it, and a marker at the first of a fold.
    static std::vector<RegionCharacters::Character> charactersByOffset(const Reference& reference,
                                                                       const LayoutInfo& info)
    {
        RegionCharacters visible(info.fontLayout.font);
        for (const Recorder::Piece& piece : reference.pieces)
            visible.emit(piece.at, piece.xEnd, piece.text);
        std::vector<RegionCharacters::Character> all;
        auto fold = info.folds->regions.begin();
        for (const RegionCharacters::Character& character : visible.regions.back())
        {
            all.push_back(character);
            if (character.c == RegionCharacters::marker)
                all.resize(all.size() + size_t((fold++)->size()) - 1);
        }
        return all;
    }

    // Each caret stands behind what shows before it or, where a row begins, there when that is nearer to its xpos.
    void compareCarets(TextLayout& layout, const std::vector<RegionCharacters::Character>& all)
    {
        std::vector<point> ends(1);
        for (const auto& [c, at, xEnd] : all)
            ends.push_back(c == '\n' ? point{ 0, at.y + 10 } : c ? point{ xEnd, at.y } : ends.back());

        std::vector<SelectionRegion> carets;
        for (const SelectionRegion region : someRegions())
            carets.emplace_back(region.a, region.b, random.one_in(2) ? double(random.below(400)) : -1);
        std::swap(carets[random.below(carets.size())], carets[random.below(carets.size())]); // any order will do
        const std::vector<point> places = layout.caretsToView(carets);
        ASSERT_EQ(places.size(), carets.size());
        for (size_t i = 0; i < carets.size(); ++i)
        {
            const auto [a, offset, xpos] = carets[i];
            const point end = ends[size_t(offset)];
            const point start = offset < std::ssize(all) && all[size_t(offset)].c ? all[size_t(offset)].at : end;
            const bool startsRow = xpos >= 0 && start.y != end.y && std::abs(start.x - xpos) < std::abs(end.x - xpos);
            ASSERT_EQ(places[i], startsRow ? start : end) << carets[i];
            if (random.one_in(20))
            {
                ASSERT_EQ(layout.pointToView(offset, xpos), places[i]) << carets[i];
            }
        }
    }

    // Each point as if it were asked for alone.
    void comparePoints(TextLayout& layout, point extents)
    {
        std::vector<point> points;
        for (int i = 0; i < 50; ++i)
            points.push_back({ double(random.below(size_t(extents.x) + 20)) - 5,
                               double(random.below(size_t(extents.y) + 40)) - 20 });
        if (random.one_in(2))
            std::ranges::sort(points, {}, &point::y);
        const std::vector<int64_t> offsets = layout.viewToPoints(points);
        for (size_t i = 0; i < points.size(); ++i)
            ASSERT_EQ(offsets[i], layout.viewToPoint(points[i])) << points[i];
    }

    void compare(TextLayout& layout)
    {
        // Some of the layout is made from tokens that are still to be lexed again.
        layout.pointToView(someOffset());
        storage->updateLexerState(storage->size());
        const Reference reference(*storage, layout.info());
        ASSERT_EQ(layout.viewExtents(), reference.extents);
        ASSERT_NO_FATAL_FAILURE(comparePositions(layout, reference));
        ASSERT_NO_FATAL_FAILURE(comparePoints(layout, reference.extents));
        ASSERT_NO_FATAL_FAILURE(compareArea(layout, reference));
        const std::vector<RegionCharacters::Character> all = charactersByOffset(reference, layout.info());
        ASSERT_NO_FATAL_FAILURE(compareRegions(layout, all));
        ASSERT_NO_FATAL_FAILURE(compareCarets(layout, all));
    }

    random_input random{ 5 };
    TestFont narrowFont{ 6 };
    std::vector<SP<TextLayout>> layouts;
};

} // namespace

TEST_F(RandomLayout, AgreesWithAFreshWalkAfterEveryChange)
{
    storage->syntax(cSyntax);
    setText(someText(1) + repeated(someText(300), 20));
    layouts = { layOut(info(300)), layOut(info()) };
    do
    {
        for (size_t count = random.below(3) + 1; count > 0; --count)
        {
            random.one_in(2) ? edit() : changeLayout(layouts[random.below(2)]);
            if (random.one_in(4))
            {
                ASSERT_NO_FATAL_FAILURE(haveLinesLeaveAndReturn());
            }
        }
        storage->check();
        ASSERT_NO_FATAL_FAILURE(compare(*random.pick(layouts)));
    } while (random.has_time());
}

// Whatever has happened to the view meanwhile.
TEST_F(RandomLayout, AgreesWithAFreshWalkAfterARead)
{
    do
    {
        const LayoutInfo ahead = changed(info(300));
        layouts.clear();
        readText(repeated(someText(300), 1 + random.below(500)), ahead); // often enough for several threads
        layouts = { layOut(random.one_in(3) ? ahead : changed(ahead)), layOut(changed(ahead)) };
        if (random.one_in(3))
            edit();
        for (const SP<TextLayout>& layout : layouts)
        {
            ASSERT_NO_FATAL_FAILURE(compare(*layout));
        }
        storage->check();
    } while (random.has_time());
}
