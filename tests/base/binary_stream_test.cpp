#include "base/binary_stream.h"
#include "tests/support/random_input.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(BinaryStream, WritesLittleEndianWithoutPadding)
{
    binary_output_stream out;
    EXPECT_EQ(out.capacity(), 0u);
    out << 5 << "ab";
    EXPECT_EQ(out.capacity(), 16u);
    out << true << 0x0102LL << std::vector{ "c"s };
    write(out, "raw", 3);
    EXPECT_EQ(out.bytes().str(), "\5\0\0\0\2\0\0\0ab\1\2\1\0\0\0\0\0\0\1\0\0\0\1\0\0\0craw"s);
}

TEST(BinaryStream, AShortReadLeavesTheTargets)
{
    binary_input_stream in("\1\1\1");
    int number = 7;
    bool flag = false;
    in >> number >> flag;
    EXPECT_EQ(number, 7);
    EXPECT_FALSE(flag);
    EXPECT_TRUE(in.damaged());
    EXPECT_EQ(in.remaining(), 0u);
}

TEST(BinaryStream, LengthsAreNotTrusted)
{
    const std::pair<int, std::string> cases[] = { { 10, "abcd\0\0\0\0\0\0"s }, { -1, "" }, { INT32_MAX, "" } };
    for (auto& [length, expected] : cases)
    {
        binary_output_stream out;
        write(out << length, "abcd", 4);

        std::string text = "old";
        EXPECT_TRUE((binary_input_stream(out.bytes()) >> text).damaged());
        EXPECT_EQ(text, expected) << length;

        std::vector<std::string> texts = { "old" };
        EXPECT_TRUE((binary_input_stream(out.bytes()) >> texts).damaged());
        EXPECT_TRUE(texts.empty()) << length;
    }
}

TEST(BinaryStream, RandomDamageIsNoticedOrReadsAsItStands)
{
    for (random_input random; random.has_time();)
    {
        binary_output_stream out;
        out << random.bytes(20) << random.engine() << std::vector(random.below(5), random.bytes(10));
        const bool intact = random.one_in(4);
        const std::string changed = intact ? out.bytes().str() : random.damage(out.bytes().str());
        const std::vector<char> bytes(changed.begin(), changed.end());

        std::string text;
        uint64_t number = 0;
        std::vector<std::string> texts;
        binary_input_stream in(bytes.data(), bytes.data() + bytes.size());
        in >> text >> number >> texts;
        ASSERT_FALSE(intact && in.damaged());

        binary_output_stream again;
        again << text << number << texts;
        if (in.damaged())
            ASSERT_LT(again.bytes().size(), 8192u);
        else
            ASSERT_EQ(again.bytes().str(), changed.substr(0, changed.size() - in.remaining()));
    }
}
