#include "ui/settings/virtual_directory.h"

#include <gtest/gtest.h>

TEST(VirtualDirectory, KeepsACopyOfTheLastFolderAsItWasGiven)
{
    EXPECT_EQ(get_virtual_current_directory(), "");
    set_virtual_current_directory("/first");
    set_virtual_current_directory(const_substring(std::string("/does/not/../exist/file")).substr(0, 19));
    EXPECT_EQ(get_virtual_current_directory(), "/does/not/../exist/");
}
