#include "ui/model/color_names.h"

#include <gtest/gtest.h>

TEST(ColorNames, Finds)
{
    struct
    {
        const char* text;
        color expected;
    } cases[] = {
        { "#1aF", { 0x11, 0xAA, 0xFF, 255 } },    { "#f018", { 0xFF, 0x00, 0x11, 0x88 } },
        { "#12aBcd", { 0x12, 0xAB, 0xCD, 255 } }, { "#f2345680", { 0xF2, 0x34, 0x56, 0x80 } },
        { "#123zzz", { 0x00, 0x01, 0x23, 255 } }, // the digits end early
        { "AliceBlue", { 240, 248, 255, 255 } },  { " alice\tblue", { 240, 248, 255, 255 } },
        { "yellowgreen", { 154, 205, 50, 255 } }, { "grey50", { 127, 127, 127, 255 } },
        { "sgigray36", { 91, 91, 91, 255 } },     { "crimson", { 0xDC, 0x14, 0x3C, 255 } },
    };
    for (auto& c : cases)
    {
        color found;
        EXPECT_TRUE(find_color_by_name(c.text, &found)) << c.text;
        EXPECT_EQ(found, c.expected) << c.text;
    }
}

TEST(ColorNames, LeavesTheColourAloneOtherwise)
{
    for (const char* text : { "", "#", "#12345", "alice", "alice\tblue", "zzz" })
    {
        color found = opaque_white;
        EXPECT_FALSE(find_color_by_name(text, &found)) << text;
        EXPECT_EQ(found, opaque_white) << text;
    }
}
