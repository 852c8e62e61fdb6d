#include "ui/settings/error.h"

#include <cstdlib>
#include <gtest/gtest.h>

// Before any test runs, because the home folder is looked up only once.
static const int home_is_set = setenv("HOME", "/home/someone", 1);

TEST(Error, Formats)
{
    const std::string file = "/home/someone/a.txt";
    struct
    {
        error e;
        std::string text;
    } cases[] = {
        { {}, "Unknown error" },
        { { {}, "parse file", "" }, "Error trying to parse file" },
        { { {}, "", "No data" }, "No data" },
        { { { { file, 2, 5 } }, "parse file", "No data" }, "Error trying to parse file: No data in ~/a.txt:3:6" },
        { { { { "b", -1, 7 } } }, " in b:8" },
        { { { { file, 0, -1 }, { "b", -1, -1 } } }, "  " + file + ":1\n  b" },
        { { { { "a", 0, 0 }, { "b", 1, 1 } }, "", "No data" }, "No data\n  a:1:1\n  b:2:2" },
    };
    for (auto& c : cases)
        EXPECT_EQ(c.e.format(), c.text);
}
