#include "zuradev/ui/text/selection/selection_set.h"

#include "tests/support/random_input.h"

#include <gtest/gtest.h>

namespace
{

using Region = SelectionRegion;
using Regions = std::vector<Region>;

static_assert(std::ranges::random_access_range<SelectionSet>);

SelectionSet setOf(const Regions& regions)
{
    SelectionSet set;
    for (Region region : regions)
        set.add(region);
    return set;
}

Regions regionsOf(const SelectionSet& set)
{
    return { set.begin(), set.end() };
}

// A set that looks at every region for every change.
struct NaiveSet
{
    static bool before(Region x, Region y)
    {
        return x != y && (x.empty() || y.empty() ? x.end() < y.begin() : x.end() <= y.begin());
    }

    void add(Region added)
    {
        Region merged = added;
        for (Region r : regions)
            if (!before(r, added) && !before(added, r))
                merged = merged.cover(r);
        std::erase_if(regions, [&](Region r) { return !before(r, added) && !before(added, r); });
        regions.insert(std::ranges::find_if(regions, [&](Region r) { return before(added, r); }), merged);
    }

    void subtract(Region cut)
    {
        for (size_t i = 0; i < regions.size(); ++i)
        {
            Region x = regions[i];
            if (cut.contains(x))
                regions.erase(regions.begin() + i--);
            else if (x.begin() < cut.begin() && x.end() > cut.end())
            {
                regions[i] = { x.begin(), cut.begin() };
                return add({ cut.end(), x.end() });
            }
            else if (x.begin() < cut.begin() && x.contains(cut.begin()))
                regions[i] = x.withRange(x.begin(), cut.begin());
            else if (x.contains(cut.end()))
                regions[i] = x.withRange(cut.end(), x.end());
        }
    }

    void dropDuplicates() { regions.erase(std::unique(regions.begin(), regions.end()), regions.end()); }

    // Only then is it settled what add does.
    bool ordered() const
    {
        return std::ranges::adjacent_find(regions, [](Region x, Region y) { return x.end() > y.begin(); }) ==
               regions.end();
    }

    Regions regions;
};

} // namespace

TEST(SelectionSet, AddMergesWhatOverlaps)
{
    std::pair<Regions, Regions> cases[] = {
        { { { 0, 5 }, { 5, 9 } }, { { 0, 5 }, { 5, 9 } } },
        { { { 0, 5 }, { 5, 5 } }, { { 0, 5 } } },
        { { { 0, 5 }, { 5, 9 }, { 5, 5 } }, { { 0, 9 } } },
        { { { 2, 6 }, { 3, 1 } }, { { 6, 1 } } },
        { { { 5, 5 }, { 4, 4 }, { 4, 4 } }, { { 4, 4 }, { 5, 5 } } },
        { { { 12, 13 }, { 1, 2 }, { 3, 4 }, { 0, 10 } }, { { 0, 10 }, { 12, 13 } } },
    };
    for (auto& [added, expected] : cases)
        EXPECT_EQ(regionsOf(setOf(added)), expected);
}

TEST(SelectionSet, Subtracts)
{
    struct
    {
        Region from, cut;
        Regions expected;
    } cases[] = {
        { { 15, 5 }, { 5, 10 }, { { 15, 10 } } },
        { { 15, 3 }, { 5, 10 }, { { 3, 5 }, { 10, 15 } } },
        { { 0, 5 }, { 5, 10 }, { { 0, 5 } } },
        { { 6, 8 }, { 10, 5 }, {} },
        { { 3, 15 }, { 5, 5 }, { { 3, 5 }, { 5, 15 } } },
    };
    for (auto& c : cases)
    {
        SelectionSet set(c.from);
        set.subtract(c.cut);
        EXPECT_EQ(regionsOf(set), c.expected) << c.from << c.cut;
    }
}

TEST(SelectionSet, CountsChangesButNotEdits)
{
    SelectionSet set = setOf({ { 0, 9 }, { 20, 20 } });
    auto raises = [&](auto change) {
        uint32_t before = set.changeCount();
        change();
        return set.changeCount() - before;
    };
    EXPECT_EQ(raises([&] { set.addAll(set); }), 2u);
    EXPECT_EQ(raises([&] { set.subtract({ 3, 4 }); }), 2u);
    EXPECT_EQ(raises([&] { set.subtract({ 50, 60 }); }), 1u);
    EXPECT_EQ(raises([&] { set.clamp(0, 100); }), 2u);
    EXPECT_EQ(raises([&] { set.charactersInserted(1, 1, false, true); }), 0u);
    EXPECT_EQ(raises([&] { set.charactersErased({ 0, 30 }, true); }), 0u);
}

TEST(SelectionSet, AgreesWithANaiveSet)
{
    random_input random(1);
    SelectionSet set, copy;
    Regions copied;
    NaiveSet model;
    auto offset = [&] { return int64_t(random.below(60)); };
    for (int step = 0; step < 20'000 || random.has_time(); ++step)
    {
        int64_t a = offset();
        Region r(a, random.one_in(3) ? a : a + int64_t(random.below(9)) - 4, random.one_in(2) ? 7 : Region::noXpos);
        bool stay = random.one_in(2);
        bool reset = random.one_in(4);
        size_t index = random.below(set.size() + 1);

        size_t operation = random.below(40);
        if (operation < 16 && model.ordered())
        {
            set.add(r);
            model.add(r);
        }
        else if (operation < 20 && model.ordered())
        {
            set.subtract(r);
            model.subtract(r);
        }
        else if (operation < 27)
        {
            set.charactersInserted(a, r.size(), stay, reset);
            for (Region& x : model.regions)
                x.charactersInserted(a, r.size(), stay, reset);
        }
        else if (operation < 35)
        {
            set.charactersErased(r, reset);
            for (Region& x : model.regions)
                x.charactersErased(r, reset);
            model.dropDuplicates();
        }
        else if (operation == 35 && index < set.size())
        {
            Region moved(set[index].a, set[index].b + r.b - r.a, r.xpos);
            set.unsafeAssign(index, moved);
            model.regions[index] = moved;
        }
        else if (operation == 36 && !set.empty())
        {
            Region appended(set.back().end(), set.back().end() + r.size(), r.xpos);
            set.unsafeAdd(appended);
            model.regions.push_back(appended);
        }
        else if (operation == 37 && index < set.size())
        {
            set.erase(set.begin() + ptrdiff_t(index));
            model.regions.erase(model.regions.begin() + ptrdiff_t(index));
        }
        else if (operation == 38)
        {
            set.clamp(2, 55);
            for (Region& x : model.regions)
                x = { std::clamp<int64_t>(x.a, 2, 55), std::clamp<int64_t>(x.b, 2, 55), x.xpos };
            model.dropDuplicates();
        }
        else if (random.one_in(3))
        {
            set.clear();
            model.regions.clear();
        }
        else
        {
            set.removeEmptySelectionRegions();
            std::erase_if(model.regions, [](Region x) { return x.empty(); });
        }

        ASSERT_EQ(regionsOf(set), model.regions) << "operation " << operation << " with " << r;
        ASSERT_EQ(regionsOf(copy), copied) << "operation " << operation << " on another set";
        if (random.one_in(20))
        {
            copy = set;
            copied = model.regions;
        }
        ASSERT_TRUE(std::ranges::equal(set, model.regions, {}, &Region::xpos, &Region::xpos)) << operation;
        ASSERT_EQ(set.contains(r), std::ranges::any_of(model.regions, [&](Region x) { return x.contains(r); }));
    }
}
