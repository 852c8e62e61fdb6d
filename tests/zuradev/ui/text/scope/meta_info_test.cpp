#include "zuradev/ui/text/scope/meta_info.h"

#include "tests/support/log_capture.h"
#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

namespace
{

using Variables = std::map<std::string, std::string>;

xml::Entries shellVariables(const Variables& variables)
{
    std::vector<std::string> elements = { "<dict/>" };
    for (const auto& [name, value] : variables)
        elements.push_back(xml::dict({ { "name", name }, { "value", value } }));
    return { { "shellVariables", xml::array(elements) } };
}

struct MetaInfo : testing::Test
{
    void write(const std::string& name, const std::string& scope, const xml::Entries& settings)
    {
        packages.write("User/" + name + ".tmPreferences",
                       xml::plist(xml::dict({ { "scope", scope }, { "settings", xml::dict(settings) } })));
    }
    std::string text(const wchar_t* name, const char* names)
    {
        const boost::any* value = MetaInfoManager::instance()->metaInfo(name, scope(names));
        return value ? boost::any_cast<const_substring>(*value).str() : "none";
    }
    // Whether a start has to read the files; either way it must know the setting "x".
    bool startRegenerates()
    {
        const log_capture log;
        const Running<MetaInfoManager> manager;
        EXPECT_EQ(text(L"x", "source"), "1");
        return log.text().find("Generating meta info summary") != std::string::npos;
    }

    package_fixture packages;
    ScopeTable scope;
};

} // namespace

TEST_F(MetaInfo, TheBestSelectorGivesEachValue)
{
    write("b", "source", { { "x", "b" }, { "y", "b" } });
    write("a", "source", { { "x", "a" } });
    write("c", "string", { { "y", "c" } });
    const Running<MetaInfoManager> manager;

    EXPECT_EQ(text(L"x", "source string"), "a");
    EXPECT_EQ(text(L"y", "source string"), "c");
    EXPECT_EQ(text(L"y", "source"), "b");
    EXPECT_EQ(text(L"x", "text"), "none");
    EXPECT_EQ(text(L"z", "source"), "none");
    EXPECT_EQ(manager->metaInfo(L"x", nullptr), nullptr);
    ASSERT_EQ(manager->preferences().size(), 3u);
    EXPECT_EQ(manager->preferences().back().first, L"string");
}

TEST_F(MetaInfo, VariablesAddUpAndACommentStartDropsTheWeakerEnd)
{
    write("a", "source.x",
          shellVariables({ { "TM_COMMENT_START", "#" }, { "TM_COMMENT_START_2", "(" }, { "TM_COMMENT_END_2", ")" } }));
    write("b", "source",
          shellVariables({ { "TM_COMMENT_START", "/*" }, { "TM_COMMENT_END", "*/" }, { "A", "b" }, { "B", "b" } }));
    write("c", "source", shellVariables({ { "A", "c" } }));
    write("d", "source.x",
          { { "shellVariables", xml::array({ xml::dict({ { "name", "B" }, { "value", "d" } }), "malformed" }) } });
    const Running<MetaInfoManager> manager;

    EXPECT_EQ(manager->dictMetaInfo(L"shellVariables", scope("source.x")), (Variables{ { "A", "c" },
                                                                                       { "B", "b" },
                                                                                       { "TM_COMMENT_START", "#" },
                                                                                       { "TM_COMMENT_START_2", "(" },
                                                                                       { "TM_COMMENT_END_2", ")" } }));
    EXPECT_EQ(manager->dictMetaInfo(L"shellVariables", scope("source.y"))["TM_COMMENT_END"], "*/");
    EXPECT_EQ(manager->dictMetaInfo(L"shellVariables", scope("text")), Variables());
    EXPECT_EQ(manager->dictMetaInfo(L"unknown", scope("source")), Variables());
}

TEST_F(MetaInfo, FollowsTheFiles)
{
    const Running<MetaInfoManager> manager;
    write("a", "source", { { "x", "new" } });
    EXPECT_EQ(text(L"x", "source"), "new");
    write("a", "source", { { "x", "changed" } });
    EXPECT_EQ(text(L"x", "source"), "changed");
    packages.remove("User/a.tmPreferences");
    EXPECT_EQ(text(L"x", "source"), "none");
    EXPECT_TRUE(manager->preferences().empty());
}

TEST_F(MetaInfo, APackageGoesWithoutErrorsAndInOneReload)
{
    for (const char* name : { "a", "b", "c" })
        write(name, "source", { { "x", name } });
    const Running<MetaInfoManager> manager;

    // The catalogue has yet to notice.
    std::filesystem::remove(packages.folder / "User/a.tmPreferences");
    manager->reload();
    EXPECT_EQ(text(L"x", "source"), "b");

    const unsigned before = MetaInfoManager::generation;
    packages.remove("User");
    EXPECT_EQ(text(L"x", "source"), "none");
    EXPECT_EQ(MetaInfoManager::generation, before + 1);
    EXPECT_THAT(packages.shown_errors(), testing::IsEmpty());
}

TEST_F(MetaInfo, TheSummaryServesWhileItIsCurrentAndWhole)
{
    write("a", "source", { { "x", "1" } });
    EXPECT_TRUE(startRegenerates());
    EXPECT_FALSE(startRegenerates());
    write("a", "source", { { "x", "1" } });
    EXPECT_TRUE(startRegenerates());
    std::filesystem::rename(packages.folder / "User/a.tmPreferences", packages.folder / "User/b.tmPreferences");
    packages.rescan();
    EXPECT_TRUE(startRegenerates()) << "another file of the same time";

    const std::string summary = packages.folder / "Default/Meta Info Summary.cache";
    const std::string body = cacheBody(summary, 0x49EFCA73);
    for (size_t length : { size_t(0), size_t(12), body.size() - 1 })
    {
        writeCacheBody(summary, 0x49EFCA73, body.substr(0, length));
        EXPECT_TRUE(startRegenerates()) << length;
    }
    EXPECT_FALSE(startRegenerates());
}

TEST_F(MetaInfo, FaultyFilesAreReportedAndLeftOut)
{
    packages.write("User/a.tmPreferences", "<plist>");
    packages.write("User/b.tmPreferences", xml::plist(xml::dict({ { "scope", "source" } })));
    packages.write("User/c.tmPreferences", xml::plist(xml::dict({ { "settings", xml::dict({ { "x", "c" } }) } })));
    packages.write("User/d.tmPreferences", xml::plist("<array/>"));
    write("e", "source", { { "x", "1" } });

    EXPECT_TRUE(startRegenerates());
    const auto unreadable = StartsWith("Error loading meta info from Packages/User/a.tmPreferences: Error parsing");
    const auto b = "Error loading meta info: No settings key in Packages/User/b.tmPreferences";
    const auto c = "Error loading meta info: Expected key scope in Packages/User/c.tmPreferences";
    const auto d = AllOf(StartsWith("Error loading meta info: "), EndsWith(" in Packages/User/d.tmPreferences"));
    // They come together, so one message has them all.
    const auto lines = [&] {
        std::vector<std::string> found;
        std::istringstream last(packages.shown_errors().back());
        for (std::string line; std::getline(last, line);)
            if (!line.empty())
                found.push_back(line);
        return found;
    };
    EXPECT_THAT(lines(), ElementsAre(unreadable, b, c, d));

    // The summary knows that the first is faulty.
    EXPECT_FALSE(startRegenerates());
    EXPECT_THAT(lines(), ElementsAre(b, c, d));
}
