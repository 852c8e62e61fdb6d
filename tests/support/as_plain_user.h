#pragma once

#include <gtest/gtest.h>

#include <unistd.h>

constexpr uid_t nobody = 65534;

// Root may do anything, so rights are tried as somebody else.
struct as_plain_user
{
    as_plain_user() { EXPECT_TRUE(getuid() != 0 || seteuid(nobody) == 0); }
    ~as_plain_user() { EXPECT_EQ(seteuid(getuid()), 0); }
};
