#include "base/process_locale.h"
#include "tests/support/fresh_process.h"

#include <clocale>
#include <cwctype>
#include <gtest/gtest.h>

TEST(ProcessLocale, KnowsLettersBeyondAsciiWhateverTheEnvironmentSays)
{
    in_fresh_process([] {
        for (const char* wish : { "C", "C.UTF-8", "xx_XX.not-installed" })
        {
            SCOPED_TRACE(wish);
            std::locale::global(std::locale::classic());
            setenv("LC_ALL", wish, 1);
            init_process_locale();

            EXPECT_EQ(std::towupper(L'é'), wint_t(L'É'));
            EXPECT_TRUE(std::isalpha(L'é', std::locale()));
            EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
        }
    });
}
