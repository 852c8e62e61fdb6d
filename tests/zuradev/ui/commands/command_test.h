// For the tests of text commands. In command strings ' stands for ".
#pragma once

#include "tests/support/desktop.h"
#include "tests/support/text_control_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/model/command.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control_handler.h"

// A marked text, commands, and the marked text that they leave.
struct edit_case
{
    const char* before;
    std::vector<std::string> commands;
    const char* after;
};

// A command of the control, with its arguments.
class invocation
{
public:
    invocation(zuradev_text_control* control, std::string text)
    {
        std::ranges::replace(text, '\'', '"');
        const_substring name;
        if (!parse_command(text, &name, &args) || !(found = control->find_command(name)))
            throw std::invalid_argument("not a command: " + text);
    }

    // Also when it is disabled.
    void run() const { found->run(args); }
    bool enabled() const { return found->is_enabled(args); }
    bool visible() const { return found->is_visible(args); }
    bool checked() const { return found->is_checked(args); }

    std::string caption() const
    {
        string_buffer scratch;
        return found->description(args, &scratch);
    }

private:
    command* found = nullptr;
    value args;
};

class command_fixture : public text_control_fixture
{
public:
    using text_control_fixture::text_control_fixture;

    invocation operator[](const std::string& command_string) const { return { text.get(), command_string }; }

    void run(const std::vector<std::string>& commands) const
    {
        for (const std::string& command_string : commands)
            (*this)[command_string].run();
    }

    void expect(const std::vector<edit_case>& cases)
    {
        for (const edit_case& c : cases)
        {
            reset(c.before);
            run(c.commands);
            EXPECT_EQ(marked(), c.after) << c.before << ' ' << testing::PrintToString(c.commands);
        }
    }

    std::string status() const { return toUtf8(NotificationManager::instance()->statusMessage()); }
};

// Stands where the plugins do.
struct scripted_handler : zuradev_text_control::handler
{
    static scripted_handler& install(zuradev_text_control* control)
    {
        auto* made = new scripted_handler;
        control->assign_handler(std::unique_ptr<handler>(made));
        control->clear_cached_commands();
        return *made;
    }

    void create_commands(command_list* commands) override { add_commands(commands); }
    void on_modified() override {}
    void on_selection_modified() override {}
    void on_load() override {}
    void on_pre_save() override {}
    void on_post_save() override {}
    void on_activated() override {}
    void on_deactivated() override {}
    bool on_query_context(const context_match*) override { return false; }

    void on_query_completions(const std::string&, const std::vector<int64_t>&, std::vector<completion_record>* out,
                              unsigned* flags) override
    {
        when_asked();
        *out = completions;
        *flags = inhibit;
    }

    std::function<void(command_list*)> add_commands = [](command_list*) {};
    std::function<void()> when_asked = [] {};
    std::vector<completion_record> completions;
    unsigned inhibit = 0;
};
