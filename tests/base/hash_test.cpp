#include "base/hash.h"

#include <gtest/gtest.h>
#include <numeric>

// The customary check of a hash function: keys of every length from 0 to 255, then the hash of their hashes.
TEST(Hash, Murmur2GivesItsPublishedVerificationValue)
{
    unsigned char key[256];
    std::iota(std::begin(key), std::end(key), 0);
    uint32_t hashes[256];
    for (int length = 0; length < 256; ++length)
        hashes[length] = murmurhash2(key, length, 256 - length);
    EXPECT_EQ(murmurhash2(hashes, sizeof hashes, 0), 0x27864C1Eu);
}

TEST(Hash, Md5)
{
    const std::pair<std::string, const char*> cases[] = {
        { "", "d41d8cd98f00b204e9800998ecf8427e" },
        { "abc", "900150983cd24fb0d6963f7d28e17f72" },
        { std::string(55, 'a'), "ef1772b6dff9a122358552954ad0df65" }, // the longest that needs one block
        { std::string(56, 'a'), "3b0c8ac703f828b04c6c197006d17218" },
        { std::string(64, 'a'), "014842d480b571495a4a0363793f7367" },
    };
    for (auto& [text, expected] : cases)
    {
        char digits[33];
        md5hex(text.data(), text.size(), digits);
        EXPECT_STREQ(digits, expected) << text.size();
    }
}
