#include "ui/settings/settings.h"

#include <gtest/gtest.h>

namespace
{

SP<settings> layer(value_map values, const std::vector<SP<settings>>& parents = {})
{
    const auto made = make_sp<settings>(std::move(values));
    for (const SP<settings>& parent : parents)
        made->add_parent(parent);
    return made;
}

TEST(Settings, SearchesLaterParentsFirstAndInDepth)
{
    const auto grandparent = layer({ { "deep", "grandparent" } });
    const auto first = layer({ { "deep", "first" }, { "shared", "first" }, { "only", "first" } });
    const auto second = layer({ { "shared", "second" }, { "own", "second" } }, { grandparent });
    const auto top = layer({ { "own", "top" } }, { first, second, first });

    EXPECT_EQ(*top->find("own"), "top");
    EXPECT_EQ(*top->find("shared"), "second");
    EXPECT_EQ(*top->find("deep"), "grandparent");
    EXPECT_EQ(*top->find("only"), "first");
    EXPECT_FALSE(top->has("none"));
    EXPECT_TRUE(top->has_parent(second));
    EXPECT_FALSE(top->has_parent(grandparent));

    top->erase("own");
    top->erase("shared");
    EXPECT_EQ(*top->find("own"), "second");
    EXPECT_EQ(*top->find("shared"), "second");
}

TEST(Settings, NeverBecomesItsOwnAncestor)
{
    const auto bottom = layer({});
    const auto top = layer({}, { layer({}, { bottom }) });
    for (const auto& candidate : { bottom, top })
    {
        bottom->add_parent(candidate);
        EXPECT_FALSE(bottom->has_parent(candidate));
    }
}

TEST(Settings, AnnouncesUpwardsInOrder)
{
    const auto bottom = layer({});
    const auto middle = layer({}, { bottom, bottom });
    const auto top = layer({}, { middle });
    std::string heard;
    const auto listen = [&](const SP<settings>& to, const void* owner, char mark) {
        to->add_on_change(owner, [&heard, mark] { heard += mark; });
    };
    const auto announce = [&] {
        bottom->notify_change();
        return std::exchange(heard, "");
    };
    listen(top, nullptr, 't');
    listen(middle, nullptr, 'm');
    listen(bottom, &heard, '1');
    listen(bottom, nullptr, '2');
    listen(bottom, &heard, '3');
    listen(layer({}, { bottom }), nullptr, '!'); // gone at once

    EXPECT_EQ(announce(), "123mt");
    bottom->clear_on_change(&heard);
    EXPECT_EQ(announce(), "2mt");
    middle->clear_parents();
    EXPECT_EQ(announce(), "2");
}

TEST(Settings, LetsCallbacksDropLayersThatAreBeingNotified)
{
    const auto bottom = layer({});
    auto first = layer({}, { bottom });
    auto second = layer({}, { bottom });
    const auto third = layer({}, { bottom });
    bool reached = false;
    first->add_on_change(nullptr, [&] {
        first.reset();
        second.reset();
    });
    second->add_on_change(nullptr, [] { FAIL(); });
    third->add_on_change(nullptr, [&] { reached = true; });

    bottom->notify_change();
    EXPECT_TRUE(reached);
}

} // namespace
