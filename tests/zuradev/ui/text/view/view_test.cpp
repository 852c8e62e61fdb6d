#include "tests/support/main_loop.h"
#include "tests/support/value_literal.h"
#include "tests/support/view_fixture.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/render/token_renderer.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace
{

using Regions = std::vector<SelectionRegion>;

class View : public testing::Test
{
protected:
    SP<TextBufferView> addMinimap()
    {
        SP<TextBufferView> minimap = f.buffer->addView(&engine.canvas);
        minimap->useSelectionFrom(f.view);
        auto layer = make_sp<settings>();
        layer->add_parent(f.view->options());
        minimap->options(layer);
        return minimap;
    }

    SP<settings> session() const
    {
        auto written = make_sp<settings>();
        f.view->writeSessionOptions(written);
        return written;
    }

    void read(TextBuffer& buffer, const std::string& contents)
    {
        const std::wstring path = fromUtf8(engine.write("User/file.txt", contents));
        begin_reading_files();
        buffer.associate(std::make_unique<FileBufferSource>(path, FileEncoding::Undefined));
    }

    engine_fixture engine;
    view_fixture f;
};

} // namespace

TEST_F(View, SharesItsLayoutWithTheMinimapWhileBothPlaceTextAlike)
{
    f.reset("one two three");
    SP<TextBufferView> minimap = addMinimap();
    EXPECT_EQ(minimap->layout(), f.view->layout()) << "without wrapping their widths do not matter";
    f.view->gutterWidth(true);
    EXPECT_EQ(f.buffer->storage().layoutCount(), 0u);

    f.set("{'word_wrap': true}");
    EXPECT_EQ(minimap->viewExtents().y, 10) << "a width of 0 does not wrap";
    for (auto [width, height] : { std::pair(90.f, 20), { 60, 30 }, { 1, 130 } })
    {
        f.view->wrapWidth(width);
        minimap->wrapWidth(width);
        EXPECT_EQ(minimap->layout(), f.view->layout());
        EXPECT_EQ(f.view->viewExtents().y, height);
        EXPECT_EQ(f.buffer->storage().layoutCount(), 1u);
    }

    minimap->options()->values["line_padding_top"] = 10;
    minimap->options()->notify_change();
    EXPECT_EQ(minimap->viewExtents().y, 260);
    EXPECT_EQ(f.view->viewExtents().y, 130);
}

TEST_F(View, ScrollsWithinItsText)
{
    f.reset(std::string(50, 'x') + std::string(29, '\n'));
    EXPECT_EQ(f.view->maximumTranslation(), (point{ 130, 290 }));
    EXPECT_EQ(f.view->maximumContainedTranslation(), (point{ 130, 200 }));
    f.set("{'scroll_past_end': false}");
    EXPECT_EQ(f.view->maximumTranslation().y, 200);

    f.view->viewport.zoomLevel = 2;
    f.view->setTranslationY(10.7, false);
    EXPECT_EQ(f.view->visibleRegion(), SelectionRegion(52, 72));
    EXPECT_EQ(f.view->screenToPoint({ 50, 2 }), 10);

    f.resize(400, 0);
    EXPECT_EQ(f.view->maximumTranslation().y, 0);
}

TEST_F(View, AnimatesOnlyMovesOfMoreThanALine)
{
    std::vector<bool> animated;
    f.view->viewport.translationChanged = [&](point, bool animate) { animated.push_back(animate); };
    f.view->setTranslation({ 0, 0 }, true);
    f.view->setTranslation({ 0, 11 }, true);
    f.view->setRenderTranslation({ 0, 11 }, { 0, 11 });
    f.view->setTranslation({ 12, 11 }, true);
    f.view->setTranslation({ 13, 11 }, true); // while the last one is still under way
    EXPECT_THAT(animated, ElementsAre(false, true, true));

    f.set("{'word_wrap': true}");
    EXPECT_EQ(f.view->translation(), (point{ 0, 11 }));
}

TEST_F(View, TellsOfNewSettingsOnALaterTurn)
{
    drain_main_queue();
    int calls = 0;
    f.view->addSettingsChangedCallback(this, [&] { ++calls; });
    f.set("{'tab_size': 2}");
    EXPECT_EQ(f.buffer->options.tabSize, 2);
    EXPECT_EQ(calls, 0);
    drain_main_queue();
    EXPECT_EQ(calls, 1);

    f.set("{}");
    f.view->clearCallbacksByTag(this);
    drain_main_queue();
    EXPECT_EQ(calls, 1);
}

TEST_F(View, ChoosesTheFolderForPrompts)
{
    f.set("{'default_dir': '/somewhere'}");
    f.view->notifyActivated();
    EXPECT_EQ(get_virtual_current_directory(), "/somewhere");

    read(*f.buffer, "text");
    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    f.view->notifyActivated();
    EXPECT_THAT(get_virtual_current_directory(), testing::EndsWith("/User"));
}

TEST_F(View, DescribesItsSelection)
{
    const struct
    {
        const char* text;
        std::optional<Regions> found;
        const wchar_t* expected;
    } cases[] = {
        { "|", {}, L"Line 1, Column 1" },
        { "\t\ta|b", {}, L"Line 1, Column 10" },
        { "x\nab\t|\tc", {}, L"Line 2, Column 5" },
        { "«a»", {}, L"1 character selected" },
        { "»a\nb«", {}, L"2 lines, 3 characters selected" },
        { "|a|b|", {}, L"3 selection regions" },
        { "a«b»c", Regions{}, L"0 matches" },
        { "a«b»c", Regions{ { 1, 2 } }, L"1 match" },
        { "a«b»c", Regions{ { 0, 1 }, { 1, 2 }, { 2, 3 } }, L"2 of 3 matches" },
        { "a»b«c", Regions{ { 0, 1 }, { 1, 2 } }, L"2 matches" },
    };
    for (const auto& c : cases)
    {
        f.reset(c.text);
        if (c.found)
            for (AuxSelection& find = f.view->selection()->auxSelection("find"); SelectionRegion match : *c.found)
                find.regions.add(match);
        EXPECT_EQ(f.view->selectionDescription(), c.expected);
    }

    f.reset("|");
    f.view->selection()->mutableTrackedRegionStack().add(2, PointPair{});
    f.view->selection()->mutableTrackedRegionStack().next();
    EXPECT_EQ(f.view->selectionDescription(), L"Line 1, Column 1 - Field 2 of 3");
}

TEST_F(View, FoldsAndUnfolds)
{
    const struct
    {
        Regions folded, unfolded, expected, removed;
    } cases[] = {
        { { { 5, 2 } }, {}, { { 2, 5 } }, {} },
        { { { 3, 3 }, { 20, 30 } }, {}, {}, {} },
        { { { -4, 18 } }, {}, { { 0, 12 } }, {} },
        { { { 2, 5 }, { 4, 9 } }, {}, { { 2, 9 } }, {} },
        { { { 2, 5 }, { 5, 9 } }, { { 5, 5 }, { 9, 12 }, { 2, 2 } }, { { 2, 5 }, { 5, 9 } }, {} },
        { { { 0, 1 }, { 2, 5 }, { 6, 8 }, { 9, 11 } },
          { { 10, 10 }, { 7, 4 } },
          { { 0, 1 } },
          { { 9, 11 }, { 2, 5 }, { 6, 8 } } },
    };
    for (const auto& c : cases)
    {
        f.reset("0123456789ab");
        Regions removed;
        EXPECT_EQ(f.view->fold(c.folded), !c.expected.empty());
        EXPECT_FALSE(f.view->fold(c.folded));
        EXPECT_EQ(f.view->unfold(c.unfolded, &removed), !c.removed.empty());
        EXPECT_THAT(f.view->foldedRegions(), ElementsAreArray(c.expected));
        EXPECT_EQ(removed, c.removed);
    }
}

TEST_F(View, FoldsConcernTheViewsOfOneSelectionAndFollowEdits)
{
    f.reset("a\nb\nc\nd");
    const SP<TextBufferView> minimap = addMinimap(), other = f.buffer->addView(&engine.canvas);
    std::vector<double> heightsTold;
    for (const SP<TextBufferView>& view : { f.view, minimap, other })
        view->addFoldsChangedCallback(this, [&, view = view.get()] { heightsTold.push_back(view->viewExtents().y); });

    f.view->fold({ 1, 5 });
    EXPECT_EQ(other->viewExtents().y, 40);
    f.buffer->beginAction("edit");
    f.buffer->insertCharacters(3, L"\n\n");
    EXPECT_EQ(f.view->viewExtents().y, 20);
    f.buffer->eraseCharacters({ 1, 7 });
    f.buffer->endAction(false, false);
    EXPECT_EQ(f.view->viewExtents(), (point{ 20, 20 }));
    EXPECT_THAT(heightsTold, ElementsAre(20, 20));
}

TEST_F(View, ComesBackFromItsSession)
{
    f.reset("o»ne «tw|o");
    f.set("{'tab_size': 2, 'command_mode': true}");
    f.view->setTranslation({ 3, 4 }, false);
    f.view->selection()->auxSelection("marks") = { SelectionSet({ 1, 2 }), f.buffer->intern("mark"), {}, 48 };
    f.view->selection()->auxSelection("passing") = { SelectionSet({ 1, 2 }), {}, {}, 32 };
    const SP<settings> saved = session();
    EXPECT_EQ(value(saved->values),
              parsed("{'settings': {'tab_size': 2}, 'translation.x': 3.0, 'translation.y': 4.0, 'zoom_level': 1.0,"
                     " 'buffer_size': 7, 'selection': [[4, 1], [6, 6]],"
                     " 'regions': {'marks': {'regions': [[1, 2]], 'scope': 'mark', 'flags': 48}}}"));

    f.view->setTranslation({}, false);
    f.set("{'tab_size': 8, 'gutter': false}");
    read(*f.buffer, "one two");
    f.view->readSessionOptions(saved);
    EXPECT_EQ(f.buffer->options.tabSize, 2);
    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    EXPECT_EQ(session()->values, saved->values);
}

TEST_F(View, ComesBackWithoutItsFoldsToThePlaceOfItsCaretOrElseOfItsFirstRow)
{
    f.reset("0\n1\n2\n3\n|4\n5\n6\n7\n8");
    f.view->fold({ { 1, 5 }, { 11, 15 } });
    f.view->viewport.height = 20;
    f.view->setTranslation({ 0, 10 }, false);
    EXPECT_EQ(session()->values["translation.y"], value(30.0));
    f.view->mutableSelectionSet() = SelectionSet({ 17, 17 });
    f.view->setTranslation({ 0, 0 }, false);
    EXPECT_EQ(session()->values["translation.y"], value(0.0));
}

TEST_F(View, TakesFromASessionOnlyWhatFitsTheText)
{
    const struct
    {
        const char *session, *text, *regions;
    } cases[] = {
        { "{'buffer_size': 7, 'selection': [[1, 4]]}", "0\n|2345", "{}" },
        { "{'force_read_selection': true, 'selection': [[4, 99]]}", "0\n23«45»", "{}" },
        { "{'buffer_size': 6.5, 'selection': [[5, 2], [1], 'x', [3.9, 4]]}", "0\n«234»5", "{}" },
        { "{'buffer_size': 6, 'selection': [], 'zoom_level': 0, 'translation.y': 1e999, 'settings': 1, 'regions': "
          "{'a': {'regions': [[1, 2]]},"
          " 'b': 3, 'c': {'regions': [[-1, 9]], 'flags': 16, 'icon': 'dot'}}}",
          "|0\n2345", "{'c': {'regions': [[0, 6]], 'flags': 16, 'icon': 'dot'}}" },
    };
    for (const auto& c : cases)
    {
        f.reset("0\n2345");
        f.view->readSessionOptions(make_sp<settings>(parsed(c.session).as_map()));
        f.buffer->runFileLoadedCallbacks();
        EXPECT_EQ(f.marked(), c.text);
        EXPECT_EQ(session()->values["regions"], parsed(c.regions));
        EXPECT_EQ(f.view->zoomLevel(), 1);
        EXPECT_EQ(f.view->translation(), point());
    }
}

TEST_F(View, MayCloseWhileItsDocumentIsRead)
{
    const SP<settings> saved = session();
    SP<TextBufferView> closing = f.buffer->addView(&engine.canvas);
    read(*f.buffer, "one\ntwo");
    EXPECT_EQ(f.view->viewExtents().y, closing->viewExtents().y);
    closing->readSessionOptions(saved);
    closing.reset();

    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    EXPECT_EQ(f.view->viewExtents(), (point{ 40, 20 }));
}

TEST_F(View, FindsALongTextLaidOutWhenItHasBeenRead)
{
    f.set("{'word_wrap': true}");
    std::string text;
    for (int i = 0; i < 40'000; ++i)
        text += "four words in é row that is too long for it\n";
    read(*f.buffer, text);
    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    const TokenStorage& storage = f.buffer->storage();
    EXPECT_EQ(storage.layoutCount(), 1u);
    EXPECT_EQ(storage.tokens().root()->countDirtyNodes(), 0);
    EXPECT_EQ(f.view->viewExtents(), (point{ 370, 800'010 }));

    f.resize(200, 100);
    EXPECT_EQ(f.view->viewExtents(), (point{ 160, 1'200'010 }));
    EXPECT_EQ(storage.layoutCount(), 1u);
}

TEST_F(View, MapsPositionsUnderOddSettings)
{
    const char* const oddSettings[] = {
        "{'font_face': 'No Such Font', 'font_size': 2, 'tab_size': 1024}",
        "{'font_face': 'Monospace', 'font_size': 128, 'wrap_width': 1e300}",
        "{'font_face': 'Sans', 'line_padding_top': 1e300, 'line_padding_bottom': -1e300}",
    };
    for (const char* options : oddSettings)
    {
        view_fixture odd("", options);
        odd.set("{'word_wrap': true}");
        odd.buffer->storage().insertCharacters(0, std::wstring(L"\ta\x01\0\xd800 日本\n\t\tb", 12));
        for (double width : { 0, 1, 300 })
        {
            odd.resize(width, 100);
            const point extents = odd.view->viewExtents();
            ASSERT_TRUE(std::isfinite(extents.x) && std::isfinite(extents.y)) << options;
            for (int64_t offset = 0; offset <= odd.buffer->size(); ++offset)
                EXPECT_LE(odd.view->pointToView(offset).x, extents.x + 0.5) << options;
            EXPECT_EQ(odd.view->viewToPoint({ 0, extents.y + 1 }), odd.buffer->size()) << options;
        }
    }
}

TEST_F(View, KnowsWhatLiesUnderThePointer)
{
    f.reset("a|bcd");
    EXPECT_FALSE(f.view->viewInSelection({ 10, 5 }));
    f.reset("a«bc»d");
    EXPECT_TRUE(f.view->viewInSelection({ 20, 5 }));
    EXPECT_FALSE(f.view->viewInSelection({ 40, 5 }));

    f.reset("\n\n\n\na\n\tb\n\tc\nd\n");
    f.view->setTranslationY(25, false);
    std::vector<FoldCandidate> candidates;
    f.view->extractFoldCandidateLocations(&candidates);
    ASSERT_EQ(candidates.size(), 1u);
    EXPECT_EQ(candidates[0].y, 40);
}
