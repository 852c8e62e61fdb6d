#include "ui/table/table_commands.h"

#include "ui/model/command.h"
#include "ui/settings/value_conversion.h"
#include "ui/table/table_control.h"

namespace
{

class table_move_command final : public command
{
public:
    explicit table_move_command(table_control* table) : table(table) {}

    const char* name() const override { return "move"; }

    bool is_enabled(const value& args) override
    {
        bool forward;
        const std::string by = unit(args, &forward);
        return by == "lines" || by == "pages" || by == "characters";
    }

    void run(const value& args) override
    {
        bool forward = false;
        const std::string by = unit(args, &forward);
        if (by == "lines")
            table->move_by_lines(forward);
        else if (by == "pages")
            table->move_by_pages(forward);
        else if (by == "characters")
            forward ? table->move_right() : table->move_left();
    }

private:
    // Empty unless both arguments are there.
    static std::string unit(const value& args, bool* forward)
    {
        std::string by;
        return get_child(args, "by", &by) && get_child(args, "forward", forward) ? by : "";
    }

    table_control* const table;
};

class table_move_to_command final : public command
{
public:
    explicit table_move_to_command(table_control* table) : table(table) {}

    const char* name() const override { return "move_to"; }

    void run(const value& args) override
    {
        std::string to;
        get_child(args, "to", &to);
        if (to == "bol" || to == "hardbol" || to == "bof")
            table->move_to_begin();
        else if (to == "eol" || to == "hardeol" || to == "eof")
            table->move_to_end();
    }

private:
    table_control* const table;
};

} // namespace

void add_table_commands(table_control* table, command_list* commands)
{
    commands->push_back(std::make_unique<table_move_command>(table));
    commands->push_back(std::make_unique<table_move_to_command>(table));
}
