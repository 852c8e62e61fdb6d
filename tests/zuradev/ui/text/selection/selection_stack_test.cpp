#include "zuradev/ui/text/selection/selection_stack.h"

#include <gtest/gtest.h>

namespace
{

using Carets = std::vector<int64_t>;

SelectionSet caretAt(int64_t position)
{
    return SelectionSet({ position, position });
}

SelectionStack stackOf(const Carets& carets)
{
    SelectionStack stack;
    stack.current() = caretAt(carets[0]);
    for (size_t i = 1; i < carets.size(); ++i)
        stack.push(caretAt(carets[i]));
    return stack;
}

// The first caret of every entry, from the oldest. Stepping back drops a newest entry that repeats the one before.
Carets history(SelectionStack stack)
{
    while (stack.canPop())
        stack.pop();
    Carets carets = { stack.current()[0].b };
    while (stack.canUnpop())
    {
        stack.unpop();
        carets.push_back(stack.current()[0].b);
    }
    return carets;
}

} // namespace

TEST(SelectionStack, StepsBackAndForth)
{
    SelectionStack stack;
    EXPECT_EQ(stack.current(), caretAt(0));
    EXPECT_FALSE(stack.canPop() || stack.canUnpop());

    stack = stackOf({ 0, 1, 2, 3 });
    stack.pop();
    stack.pop();
    EXPECT_EQ(stack.current(), caretAt(1));
    EXPECT_EQ(history(stack), (Carets{ 0, 1, 2, 3 }));
    EXPECT_NE(stack, stackOf({ 0, 1, 2, 3 }));

    stack.push(caretAt(9));
    EXPECT_EQ(stack, stackOf({ 0, 1, 9 }));
}

TEST(SelectionStack, AnUnchangedCopyIsNoStep)
{
    SelectionStack stack = stackOf({ 0, 1 });
    stack.push();
    stack.push();
    EXPECT_EQ(stack.size(), 3);
    stack.pop();
    EXPECT_EQ(stack.size(), 2);
    EXPECT_EQ(stack.current(), caretAt(0));
}

TEST(SelectionStack, KeepsTheNewestFifteen)
{
    SelectionStack stack;
    for (int i = 1; i <= 20; ++i)
        stack.push(caretAt(i));
    EXPECT_EQ(history(stack), (Carets{ 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20 }));

    stack.pop();
    stack.clear();
    EXPECT_EQ(history(stack), Carets{ 19 });
}

TEST(SelectionStack, MergesAndConflatesWithTheEntryBefore)
{
    SelectionStack merged = stackOf({ 0, 5, 9, 20 });
    merged.pop();
    SelectionStack conflated = merged;

    merged.merge();
    EXPECT_TRUE(std::ranges::equal(merged.current(), std::vector<SelectionRegion>{ { 5, 5 }, { 9, 9 } }));
    EXPECT_EQ(history(merged), (Carets{ 0, 5, 20 }));

    conflated.current().add({ 12, 11 });
    conflated.conflate();
    EXPECT_TRUE(std::ranges::equal(conflated.current(), std::vector<SelectionRegion>{ { 5, 9 }, { 12, 11 } }));
    EXPECT_EQ(conflated.size(), 4);
}

TEST(SelectionStack, EveryEntryFollowsEditsAndDuplicatesCanGo)
{
    SelectionStack stack = stackOf({ 1, 4, 5, 6, 9 });
    stack.pop();
    stack.charactersInserted(1, 10, false);
    stack.charactersErased({ 14, 16 });
    EXPECT_EQ(history(stack), (Carets{ 11, 14, 14, 14, 17 }));

    stack.removeDuplicateSelectionRegions();
    EXPECT_EQ(history(stack), (Carets{ 11, 14, 17 }));
    EXPECT_EQ(stack.current(), caretAt(14));
}

TEST(SelectionStack, TakesOverAnotherHistory)
{
    SelectionStack other = stackOf({ 5, 6, 7, 9 });
    other.charactersErased({ 6, 7 });
    SelectionStack stack = stackOf({ 1, 2 });
    stack.push(other);
    EXPECT_EQ(history(stack), (Carets{ 1, 5, 6, 8 }));
}
