#include "tests/support/full_disk.h"
#include "tests/support/package_fixture.h"
#include "ui/settings/startup_cache.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/cache_file.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{

constexpr uint32_t version = 0xA7FC43BF;

std::string rest(BinaryInputStream& in)
{
    return in.take(in.remaining()).str();
}

BinaryOutputStream streamOf(const std::string& bytes)
{
    BinaryOutputStream out;
    write(out, bytes.data(), int(bytes.size()));
    return out;
}

TEST(BinaryStreams, CarryWideTextAndTimes)
{
    BinaryOutputStream out;
    EXPECT_EQ(out.buffer(), nullptr);
    out << 1 << L"é"s << true << std::vector{ -2LL };
    const std::string bytes(out.buffer(), out.buffer() + out.size());
    EXPECT_EQ(bytes, "\1\0\0\0\2\0\0\0\xC3\xA9\1\1\0\0\0\xFE\xFF\xFF\xFF\xFF\xFF\xFF\xFF"s);

    BinaryInputStream in;
    std::ranges::copy(bytes, in.malloc(bytes.size()));
    int number = 0;
    std::wstring text;
    bool flag = false;
    std::vector<long long> times;
    EXPECT_FALSE((in >> number >> text >> flag >> times).damaged());
    EXPECT_EQ(std::tuple(number, text, flag, times), std::tuple(1, L"é"s, true, std::vector{ -2LL }));
}

TEST(BinaryStreams, ReadNoMoreThanIsThere)
{
    const struct
    {
        std::string bytes;
        std::wstring text;
        bool damaged;
    } cases[] = {
        { "\12\0\0\0text"s, L"text", true },
        { "\xFF\xFF\xFF\xFFtext"s, L"text", true },
        { "\1\0\0"s, L"", true },
        { "\1\0\0\0\xC3"s, L"", false },
    };
    for (const auto& c : cases)
    {
        BinaryInputStream in(c.bytes);
        std::wstring text = L"before";
        EXPECT_EQ((in >> text).damaged(), c.damaged);
        EXPECT_EQ(text, c.text);

        in.assign(c.bytes);
        std::vector<long long> times;
        EXPECT_TRUE((in >> times).damaged());
        EXPECT_TRUE(times.empty());
    }
}

TEST(CacheFile, ReadsBackWhatWasWritten)
{
    const package_fixture packages;
    const temp_dir& folder = packages.folder;
    const std::wstring path = fromUtf8(folder / "é.cache");
    // The last comes near the most that zlib can shrink anything.
    for (const std::string& body : { ""s, "abc"s, std::string(10'000'000, '\0') })
    {
        ASSERT_TRUE(writeToFileCompressed(path, version, streamOf(body), true));
        BinaryInputStream in("before");
        ASSERT_TRUE(readFromFileCompressed(path, version, in));
        EXPECT_TRUE(rest(in) == body);

        uint32_t header[2] = {};
        ASSERT_TRUE(readFromFile(path, in));
        in >> header[0] >> header[1];
        EXPECT_EQ(header[0], version);
        EXPECT_EQ(header[1], body.size());
    }
}

TEST(CacheFile, RefusesWhatIsNotAWholeCacheOfThatVersion)
{
    const package_fixture packages;
    const temp_dir& folder = packages.folder;
    const std::wstring path = fromUtf8(folder / "a.cache");
    BinaryInputStream in("before");
    EXPECT_FALSE(readFromFile(path, in));
    EXPECT_FALSE(readFromFileCompressed(path, version, in));

    ASSERT_TRUE(writeToFileCompressed(path, version, streamOf("some contents"), true));
    EXPECT_FALSE(readFromFileCompressed(path, version + 1, in));

    const std::string good = folder.read("a.cache");
    std::vector<std::string> bad = { std::string(good).replace(4, 4, "\xFF\xFF\xFF\x7F"),
                                     std::string(good).replace(4, 1, "\1"), std::string(good).replace(14, 1, "?") };
    for (size_t length = 0; length < good.size(); ++length)
        bad.push_back(good.substr(0, length));
    for (const std::string& bytes : bad)
    {
        folder.write("a.cache", bytes);
        EXPECT_FALSE(readFromFileCompressed(path, version, in)) << bytes.size();
    }
    EXPECT_EQ(rest(in), "before");
}

TEST(CacheFile, StaysInThePackagesFolder)
{
    const package_fixture packages;
    const temp_dir elsewhere;
    const std::string victim = elsewhere.write("victim", "precious");
    std::filesystem::create_symlink(victim, packages.folder / "User/link.cache");
    std::filesystem::create_directory_symlink(elsewhere.path(), packages.folder / "Linked");
    const auto write = [](const std::string& path) {
        return writeToFileCompressed(fromUtf8(path), version, streamOf("contents"), true);
    };
    for (const std::string& outside : { victim, packages.folder / "Linked/victim", packages.folder.path() + "/../x" })
        EXPECT_FALSE(write(outside)) << outside;
    const std::string cache = packages.folder / "User/link.cache";
    EXPECT_TRUE(write(cache));
    EXPECT_EQ(elsewhere.read("victim"), "precious");

    std::filesystem::copy(cache, elsewhere / "stray.cache");
    BinaryInputStream in;
    EXPECT_TRUE(readFromFileCompressed(fromUtf8(cache), version, in));
    EXPECT_FALSE(readFromFileCompressed(fromUtf8(elsewhere / "stray.cache"), version, in));
}

TEST(CacheFile, GoesIntoTheStartupCacheOnlyWhenItWasWritten)
{
    const package_fixture packages;
    const temp_dir& folder = packages.folder;
    const std::string path = folder / "a.cache";
    init_startup_cache((folder / "Startup.cache").c_str(), {});
    SP<file_data> entry;

    EXPECT_TRUE(writeToFileCompressed(fromUtf8(path), version, streamOf("not offered"), false));
    EXPECT_FALSE(read_from_startup_cache(path, &entry));
    EXPECT_TRUE(writeToFileCompressed(fromUtf8(path), version, streamOf("first"), true));
    const std::string first = folder.read("a.cache");
    {
        const full_disk full(4);
        EXPECT_FALSE(writeToFileCompressed(fromUtf8(path), version, streamOf("other"), true));
    }
    EXPECT_EQ(folder.read("a.cache"), first);
    EXPECT_TRUE(read_from_startup_cache(path, &entry) && entry->data == first);
    write_startup_cache();
}

} // namespace
