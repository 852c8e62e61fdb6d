#include "tests/zuradev/ui/commands/command_test.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

namespace
{

class DocumentCommands : public desktop_test
{
protected:
    static void wait_for_text(const command_fixture& f)
    {
        ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    }

    static void open(command_fixture& f, const std::string& name, const std::string& contents)
    {
        begin_reading_files();
        f.buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(f.services.write("User/" + name, contents)),
                                                               FileEncoding::Undefined));
    }
};

TEST_F(DocumentCommands, AreCheckedOnceTheyHaveRun)
{
    command_fixture f("in|t", "{}", { "C++" });
    for (const char* text : {
             "set_setting {'setting': 'tab_size', 'value': 3}",
             "set_setting {'setting': 'new', 'value': null}",
             "toggle_setting {'setting': 'absent'}",
             "set_file_type {'syntax': 'Packages/C++/C.tmLanguage'}",
             "set_line_ending {'type': 'wINDOWS'}",
         })
    {
        EXPECT_FALSE(f[text].checked()) << text;
        f[text].run();
        EXPECT_TRUE(f[text].checked()) << text;
    }
    EXPECT_EQ(f.buffer->options.tabSize, 3);
    EXPECT_TRUE(f.buffer->isDirty());
    EXPECT_FALSE(f["soft_undo"].enabled());
    f["show_scope_name"].run();
    EXPECT_THAT(f.status(), testing::StartsWith("source.c storage.type"));

    f.run({ "set_setting {'setting': 'tab_size'}", "set_line_ending {'type': 'other'}", "set_file_type" });
    EXPECT_EQ(f.buffer->options.tabSize, 3);
    EXPECT_EQ(f.buffer->lineEnding(), LineEnding::Windows);
}

TEST_F(DocumentCommands, ToggleTheWrappingThatIsInEffect)
{
    command_fixture f("", "{'word_wrap': 'auto'}");
    EXPECT_TRUE(f["toggle_setting {'setting': 'word_wrap'}"].checked());
    f["toggle_setting {'setting': 'word_wrap'}"].run();
    EXPECT_EQ(*f.view->options()->find("word_wrap"), value(false));
}

TEST_F(DocumentCommands, ThatNeedAFile)
{
    command_fixture f("", "{}", { "C++" });
    const invocation assign = f["assign_file_type {'syntax': 'Packages/C++/C.tmLanguage'}"];
    const invocation reopen = f["reopen {'encoding': 'Western (Windows 1252)'}"];
    EXPECT_FALSE(assign.enabled() || assign.checked() || reopen.enabled() || f["revert"].enabled());

    open(f, "Rules", "é");
    f.run({ "insert {'characters': 'x'}", "cut", "paste", "insert_snippet {'contents': 'x'}", "revert" });
    wait_for_text(f);
    EXPECT_EQ(f.buffer->str(), L"é");

    assign.run();
    EXPECT_TRUE(assign.checked());
    EXPECT_EQ(SyntaxManager::instance()->syntaxForFile(L"/elsewhere/Rules"), L"Packages/C++/C.tmLanguage");
    EXPECT_TRUE(f.buffer->matchSelector(0, "source.c"));

    f.run({ "insert {'characters': 'x'}", "revert" });
    wait_for_text(f);
    EXPECT_EQ(f.buffer->str(), L"é");

    EXPECT_FALSE(f["reopen {'encoding': 'unknown'}"].enabled());
    reopen.run();
    wait_for_text(f);
    EXPECT_EQ(f.buffer->str(), L"Ã©");
}

} // namespace
