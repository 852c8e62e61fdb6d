#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "zuradev/ui/text/util/regex_util.h"

using testing::ElementsAre;
using testing::IsEmpty;
using R = SelectionRegion;

namespace
{

SharedTransform transform(const wchar_t* pattern, const wchar_t* format)
{
    return { std::make_shared<RegexData>(RegexData{ boost::wregex(pattern), format }) };
}

struct SelectionState : BufferTest
{
    // A snippet over the whole text, with one field and its mirror in capitals.
    void beginSnippet(const wchar_t* text, const std::vector<int64_t>& points, bool mirrorFirst)
    {
        start(text);
        const PointPair field = mirrorFirst ? PointPair(2, 3) : PointPair(0, 1);
        const PointPair mirror = mirrorFirst ? PointPair(0, 1) : PointPair(2, 3);
        buffer->beginAction("snippet");
        selection->mutableTrackedPoints().insertPoints(points);
        TrackedRegionStack& fields = selection->mutableTrackedRegionStack();
        fields.add(0, field);
        fields.add(0, DependentRegion{ field, mirror, transform(L".+", L"\\U$0") });
        fields.recalculateGreedyPoints(selection->mutableTrackedPoints());
        selection->addProtectedRegions(SelectionSet({ 0, buffer->size() }));
        selection->applyCurrentTrackedRegions();
        buffer->endAction(false, false);
    }
};

} // namespace

TEST(TrackedPoints, FollowEditsAndKeepTheirOrder)
{
    struct
    {
        int64_t offset, delta;
        bool mirrorUpdate;
        std::vector<int64_t> expected;
    } cases[] = {
        { 5, 2, false, { 2, 5, 7, 7, 11 } }, // the greedy one takes along what is listed behind it
        { 5, 2, true, { 2, 5, 5, 5, 11 } },  { 2, 1, false, { 2, 6, 6, 6, 10 } },
        { 3, -4, false, { 2, 3, 3, 3, 5 } }, { 5, -1, false, { 2, 5, 5, 5, 8 } },
    };
    for (auto& c : cases)
    {
        TrackedPoints points;
        EXPECT_EQ(points.insertPoints({ 2, 9 }), 0);
        EXPECT_EQ(points.insertPoints({ 5, 5, 5 }), 2);
        points.setGreedy({ 3 });
        points.adjust(c.offset, c.delta, c.mirrorUpdate);

        std::vector<int64_t> positions;
        for (int id : { 0, 2, 3, 4, 1 })
            positions.push_back(points.getPoint(id)->position);
        EXPECT_EQ(positions, c.expected) << c.offset << ' ' << c.delta;
    }
}

TEST(TrackedRegionStack, ANestedSnippetTakesThePlaceOfTheCurrentField)
{
    TrackedRegionStack outer, inner;
    outer.add(2, PointPair(0, 1));
    outer.add(0, DependentRegion{ { 0, 1 }, { 2, 3 }, transform(L"a", L"b") });
    inner.add(1, PointPair(4, 5));
    outer.next();
    outer.insertAtCurrentIndex(inner);

    ASSERT_EQ(outer.size(), 4u);
    EXPECT_EQ(outer.currentIndex(), 1u);
    EXPECT_THAT(outer[0].mirrors, IsEmpty());
    EXPECT_THAT(outer[2].regions, ElementsAre(PointPair(4, 5)));
    EXPECT_THAT(outer[3].regions, ElementsAre(PointPair(0, 1)));
}

TEST_F(SelectionState, AMirrorFollowsItsFieldWithinOneUndoStep)
{
    struct
    {
        const wchar_t* text;
        std::vector<int64_t> points;
        bool mirrorFirst;
        const wchar_t* expected;
    } cases[] = {
        { L"<->", { 1, 1, 2, 2 }, false, L"<abc-ABC>" },
        { L"<->", { 1, 1, 2, 2 }, true, L"<ABC-abc>" },
        { L"<>", { 1, 1, 1, 1 }, false, L"<abcABC>" },
        { L"<>", { 1, 1, 1, 1 }, true, L"<ABCabc>" },
    };
    for (auto& c : cases)
    {
        beginSnippet(c.text, c.points, c.mirrorFirst);
        EXPECT_FALSE(buffer->isDirty());
        type("abc");
        EXPECT_EQ(buffer->str(), c.expected);
        const DependentRegion& mirror = selection->trackedRegionStack().current().mirrors[0];
        EXPECT_EQ(buffer->substr(selection->trackedPoints().region(mirror.source)), L"abc");
        EXPECT_EQ(buffer->substr(selection->trackedPoints().region(mirror.target)), L"ABC");
        EXPECT_THAT(selection->protectedRegions(), ElementsAre(R(0, buffer->size())));
        buffer->undo();
        EXPECT_EQ(buffer->str(), c.text);
        EXPECT_EQ(buffer->countDependentText(), 1);
    }
}

TEST_F(SelectionState, AMirrorEndsWhenItIsEditedOrTheCaretLeavesTheSnippet)
{
    beginSnippet(L"ab-AB", { 0, 2, 3, 5 }, false);
    buffer->eraseCharacters({ 1, 2 });
    EXPECT_EQ(buffer->str(), L"a-A");
    buffer->insertCharacters(1, L"x");
    buffer->insertCharacters(4, L"!");
    buffer->insertCharacters(0, L"y");
    EXPECT_EQ(buffer->str(), L"yax-A!X");

    start(L"snippet, and the rest");
    selection->addProtectedRegions(SelectionSet({ 0, 7 }));
    buffer->addDependentText({ 0, 1 }, { 1, 2 }, transform(L".", L"n"));
    selection->addProtectedRegions(SelectionSet({ 7, 9 }));
    moveTo(7);
    buffer->insertCharacters(7, L"s");
    EXPECT_THAT(selection->protectedRegions(), ElementsAre(R(0, 10)));
    buffer->eraseCharacters({ 7, 10 });
    EXPECT_EQ(buffer->countDependentText(), 1);
    moveTo(8);
    EXPECT_EQ(buffer->countDependentText(), 0);
    EXPECT_THAT(selection->protectedRegions(), IsEmpty());
}

TEST_F(SelectionState, AMirrorWhosePatternIsTooComplexStaysAsItIs)
{
    const std::wstring text = std::wstring(200, 'a') + L"-old";
    start(text);
    buffer->addDependentText({ 0, 200 }, { 201, 204 }, transform(L"(a*)*(a*)*b", L"new"));
    moveTo(1);
    EXPECT_EQ(buffer->str(), text);
    EXPECT_EQ(buffer->actionDepth(), 0u);
}

TEST_F(SelectionState, FoldsAndNamedRegionsFollowEdits)
{
    start(L"0123456789");
    selection->folds->regions.add({ 1, 3 });
    selection->folds->regions.add({ 3, 6 });
    selection->auxSelection("moves").regions.add({ 8, 8 });
    selection->auxSelection("stays") = { SelectionSet({ 8, 8 }), {}, {}, AuxSelection::StayAtInsertPoint };

    buffer->insertCharacters(8, L"ab");
    buffer->eraseCharacters({ 1, 4 });
    EXPECT_THAT(selection->folds->regions, ElementsAre(R(1, 3)));
    EXPECT_THAT(selection->auxSelection("moves").regions, ElementsAre(R(7, 7)));
    EXPECT_THAT(selection->auxSelection("stays").regions, ElementsAre(R(5, 5)));
}

TEST_F(SelectionState, UndoRestoresBookmarksButNoSearchAndNoOtherView)
{
    start(L"abcdef");
    SP<TextBufferSelection> other = buffer->addSelection();
    other->autoSelectionSet() = SelectionSet({ 5, 6 });
    selection->auxSelection("bookmarks").regions.add({ 2, 3 });

    buffer->beginAction("find");
    selection->auxSelection("find") = { .regions = SelectionSet({ 5, 6 }), .beyondUndo = true };
    buffer->endAction(false, false);
    EXPECT_THAT(history(), IsEmpty());

    buffer->eraseCharacters({ 1, 4 });
    other.reset();
    other = buffer->addSelection();
    buffer->undo();
    EXPECT_THAT(selection->auxSelection("bookmarks").regions, ElementsAre(R(2, 3)));
    EXPECT_THAT(selection->auxSelection("find").regions, ElementsAre(R(5, 6)));
    EXPECT_THAT(other->selectionSet(), ElementsAre(R(0, 0)));
}

TEST_F(SelectionState, VisibleMatchesAreWholeWordsWhereverTheViewBegins)
{
    start(L"ab xab ab abx ab      ab abab ab");
    selection->set_match_text(L"\\bab\\b");
    for (int64_t begin = 0; begin < buffer->size(); ++begin)
        for (SelectionRegion match : selection->visible_matches({ begin, begin + 1 }))
            EXPECT_THAT(match.a, testing::AnyOf(0, 7, 14, 22, 30)) << begin;

    EXPECT_THAT(selection->visible_matches({ 0, 4 }), ElementsAre(R(0, 2), R(7, 9)));
    EXPECT_THAT(selection->visible_matches({ 3, 12 }), ElementsAre(R(0, 2), R(7, 9), R(14, 16)));
    buffer->eraseCharacters({ 0, 4 });
    EXPECT_THAT(selection->visible_matches({ 0, 1 }), ElementsAre(R(0, 2), R(3, 5)));
    selection->set_match_text(L"(");
    EXPECT_THAT(selection->visible_matches({ 0, 9 }), IsEmpty());
}
