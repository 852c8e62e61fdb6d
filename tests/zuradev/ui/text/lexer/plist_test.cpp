#include "zuradev/ui/text/lexer/plist.h"

#include "tests/support/log_capture.h"
#include "tests/support/package_fixture.h"
#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/ui/text/files/wide_path.h"
#include "zuradev/ui/text/lexer/plist_cache.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <set>
#include <thread>

using namespace std::string_literals;
using testing::HasSubstr;
using testing::StartsWith;
namespace fs = std::filesystem;

namespace
{

constexpr uint32_t cacheVersion = 0xA7FC43BF;

const std::string everyKind = xml::plist(xml::dict({
    { "name", "é &amp; x" },
    { "list", xml::array({ "<integer>-7</integer>", "<true/>", "<false/>", "", "<dict/>" }) },
}));
const std::string everyKindRead = "{list=[-7,true,false,'',{},],name='é & x',}";

std::string describe(const boost::any& value)
{
    if (auto* text = boost::any_cast<const_substring>(&value))
        return "'" + text->str() + "'";
    if (auto* number = boost::any_cast<int>(&value))
        return std::to_string(*number);
    if (auto* flag = boost::any_cast<bool>(&value))
        return *flag ? "true" : "false";

    std::string items;
    if (auto* array = boost::any_cast<plist_array>(&value))
    {
        for (const boost::any& element : *array)
            items += describe(element) + ',';
        return '[' + items + ']';
    }
    std::set<std::string> sorted;
    for (const auto& [key, entry] : boost::any_cast<const plist_dict&>(value))
        sorted.insert(key->text().str() + '=' + describe(entry) + ',');
    for (const std::string& entry : sorted)
        items += entry;
    return '{' + items + '}';
}

std::string nested(int depth)
{
    std::string opening, closing;
    while (depth-- > 0)
    {
        opening += "<array a='/>'><!-- </array> -->";
        closing += "</array>";
    }
    return xml::plist(opening + closing);
}

struct PropertyList : testing::Test
{
    // The tree, or the error.
    std::string read(bool useCache) const
    {
        try
        {
            plist_context context;
            boost::any tree;
            parsePropertyList(fromUtf8(path), tree, &context, useCache);
            return describe(tree);
        }
        catch (const ParseException& error)
        {
            return error.what();
        }
    }
    std::string parse(const std::string& text) const
    {
        folder.write("a.plist", text);
        return read(false);
    }

    int64_t fileTime() const
    {
        long long time = 0;
        EXPECT_TRUE(zevur::fileWriteTime(fromUtf8(path), time));
        return time;
    }
    // The bytes of the cached value, which the file's time must follow.
    std::string cachedValue() const
    {
        const std::string body = cacheBody(cachePath, cacheVersion);
        const int64_t time = fileTime();
        EXPECT_TRUE(body.ends_with(std::string(reinterpret_cast<const char*>(&time), sizeof time)));
        return body.substr(0, body.size() - sizeof time);
    }

    const package_fixture packages;
    const temp_dir& folder = packages.folder;
    const std::string path = folder / "a.plist";
    const std::string cachePath = path + ".cache";
};

} // namespace

TEST_F(PropertyList, ReadsEveryKindOfValue)
{
    EXPECT_EQ(parse(everyKind), everyKindRead);
    EXPECT_FALSE(fs::exists(cachePath));

    struct
    {
        const char* top;
        const char* expected;
    } cases[] = {
        { "<integer> 12abc</integer>", "12" },
        { "<integer/>", "0" },
        { "<string>  a \n\t b </string>", "'  a \n\t b '" },
        { "<string> </string>", "' '" },
        { "<string>a\r\nb\rc</string>", "'a\nb\nc'" },
        { "<string><![CDATA[<a> </a>]]></string>", "'<a> </a>'" },
        { "<string>&#x3B1;&lt;</string>", "'α<'" },
        { "<dict> <!-- <a> --> <key>k</key> <!-- --> <array>\n</array> </dict>", "{k=[],}" },
        { "<true/><real/>", "true" }, // only the first counts
    };
    for (auto& c : cases)
        EXPECT_EQ(parse(xml::plist(c.top)), c.expected);
    EXPECT_EQ(parse("\xEF\xBB\xBF<!DOCTYPE plist PUBLIC \"-//x\" \"y\">\n<plist><true/></plist>"), "true");
}

TEST_F(PropertyList, SaysWhatIsWrong)
{
    struct
    {
        const char* top;
        const char* expected;
    } cases[] = {
        { "", "Bad XML" },
        { "<dict><string>a</string></dict>", "Expected element key" },
        { "<dict><key/></dict>", "Expected value" },
        { "<dict><key/><true/></dict>", "Empty key" },
        { "<dict><key>a</key><true/><key>a</key><false/></dict>", "Duplicate key" },
        { "<array><real>1</real></array>", "Unrecognised plist element real" },
        { "<Dict/>", "Unrecognised plist element Dict" },
    };
    for (auto& c : cases)
        EXPECT_EQ(parse(xml::plist(c.top)), c.expected);

    const auto namesTheFile = AllOf(StartsWith("Error parsing plist xml: "), HasSubstr(" In file \"" + path + '"'));
    for (const std::string& text : { ""s, "text"s, "<!-- -->"s, "<plist><dict></plist>"s, everyKind.substr(0, 120),
                                     xml::plist("").substr(0, 39) + "<plist><string>\xF0", nested(100'000) })
        EXPECT_THAT(parse(text), namesTheFile) << text.substr(0, 80);
    fs::remove(path);
    EXPECT_THAT(read(true), namesTheFile);
}

TEST_F(PropertyList, NothingHidesItsDepthFromTheCheck)
{
    struct
    {
        std::string start, level;
    } cases[] = {
        { "<1'>", "<a>" },                    // no element, so the quote opens nothing
        { "<?xml version='><!--'?>", "<a>" }, // a comment that only seems to begin
        { "<?xml?>", "<a>\xF0</a>" },         // end tags that a broken character swallows,
        { "<?xml?>", "<a>&#x</a>x1;" },       // and a broken reference
        { "<?xml?>", "<a b='\xC3'/>'>" },     // an element that only seems to be empty
        { "<?xml?><a>\xC3<!--", "<a>" },
    };
    for (auto& c : cases)
    {
        std::string text = c.start;
        for (int depth = 0; depth < 200'000; ++depth)
            text += c.level;
        EXPECT_THAT(parse(text), StartsWith("Error parsing plist xml: ")) << c.start << c.level;
    }
}

TEST(ParseException, CutsItsMessageBetweenCharacters)
{
    EXPECT_EQ(ParseException(std::string(300, 'a')).what(), std::string(255, 'a'));
    EXPECT_EQ(ParseException(std::string(254, 'a') + "é").what(), std::string(254, 'a'));
}

TEST_F(PropertyList, TypedAccessFindsGlobalKeysInXmlAndCache)
{
    folder.write("a.plist", xml::plist(xml::dict({ { "name", "é" }, { "match", "<true/>" } })));
    plist_context context;
    for (int pass = 0; pass < 2; ++pass, context.clear())
    {
        boost::any tree;
        parsePropertyList(fromUtf8(path), tree, &context, true);
        const auto& dict = boost::any_cast<const plist_dict&>(tree);
        EXPECT_EQ(readString(dict, g_key_name), L"é");
        EXPECT_EQ(readOptionalString(dict, g_key_end), L"");
        EXPECT_THAT([&] { readString(dict, g_key_end); }, testing::ThrowsMessage<ParseException>("Expected key end"s));
        EXPECT_THROW(readOptionalString(dict, g_key_match), boost::bad_any_cast);
    }
}

TEST_F(PropertyList, TheCacheServesOnlyTheTimeThatItWasMadeFrom)
{
    for (int microseconds : { 1, -1, -1'000'000'000 })
    {
        fs::remove(cachePath);
        folder.write("a.plist", everyKind);
        ASSERT_EQ(read(true), everyKindRead);
        const auto time = fs::last_write_time(path);
        folder.write("a.plist", xml::plist("<true/>"));

        fs::last_write_time(path, time);
        EXPECT_EQ(read(true), everyKindRead);
        EXPECT_EQ(read(false), "true");

        fs::last_write_time(path, time + std::chrono::microseconds(microseconds));
        EXPECT_EQ(read(true), "true") << microseconds;
        EXPECT_EQ(cachedValue(), "\5\0\0\0\1"s);
    }
}

TEST_F(PropertyList, TheCacheKeepsItsFormat)
{
    folder.write("a.plist", xml::plist(xml::dict({ { "k", xml::array({ "ab", "<integer>258</integer>" }) } })));
    read(true);
    EXPECT_EQ(cachedValue(), "\2\0\0\0\1\0\0\0"
                             "\1\0\0\0k"
                             "\1\0\0\0\2\0\0\0"
                             "\3\0\0\0\2\0\0\0ab"
                             "\4\0\0\0\2\1\0\0"s);

    const log_capture log;
    writeCache(fromUtf8(cachePath), fileTime(), 1.5);
    EXPECT_EQ(cachedValue(), "\0\0\0\0"s);
    EXPECT_THAT(log.text(), HasSubstr("Unknown plist value!"));
}

TEST_F(PropertyList, ADamagedCacheIsReplaced)
{
    folder.write("a.plist", everyKind);
    read(true);
    const std::string file = folder.read("a.plist.cache");
    const std::string body = cacheBody(cachePath, cacheVersion);

    std::vector<std::string> bodies = { "\7\0\0\0"s, "\1\0\0\0\xFF\xFF\xFF\x7F"s, "\3\0\0\0\xFF\xFF\xFF\xFF"s,
                                        body + 'x' };
    for (size_t length = 0; length < body.size(); ++length)
        bodies.push_back(body.substr(0, length));
    bodies.emplace_back();
    for (int depth = 0; depth < 200'000; ++depth)
        bodies.back() += "\1\0\0\0\1\0\0\0"s;
    for (const std::string& damaged : bodies)
    {
        writeCacheBody(cachePath, cacheVersion, damaged);
        ASSERT_EQ(read(true), everyKindRead) << damaged.size();
        ASSERT_EQ(cacheBody(cachePath, cacheVersion), body);
    }

    folder.write("a.plist.cache", file.substr(0, file.size() / 2));
    EXPECT_EQ(read(true), everyKindRead);
}

TEST_F(PropertyList, TheDeepestTreeThatParsesAlsoComesBackFromItsCache)
{
    folder.write("a.plist", nested(1023));
    ASSERT_THAT(read(true), StartsWith("[[["));
    plist_context context;
    boost::any tree;
    EXPECT_TRUE(readCache(fromUtf8(cachePath), fileTime(), tree, &context));
}

TEST_F(PropertyList, SurvivesRandomDamage)
{
    folder.write("a.plist", everyKind);
    read(true);
    const std::string body = cacheBody(cachePath, cacheVersion);
    for (random_input random(1); random.has_time();)
    {
        ASSERT_NO_THROW(parse(random.damage(everyKind)));

        plist_context context;
        boost::any tree;
        BinaryInputStream in(random.damage(body));
        ASSERT_NO_THROW(readFromStream(in, tree, &context));
    }
}

TEST_F(PropertyList, ThreadsReadAtTheSameTime)
{
    folder.write("a.plist", xml::plist("<string> a  b </string>"));
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([this, i] {
            for (int round = 0; round < 50; ++round)
                ASSERT_EQ(read(i % 2 == 0), "' a  b '");
        });
}
