#include "application/plugins/python_command.h"

#include "application/plugins/conversions.h"

python_command::python_command(const bp::object& command_object) : object(command_object)
{
    enter_python([&] { name_ = utf8_of(command_object.attr("name")()); });
}

const char* python_command::description(const value& args, string_buffer* out)
{
    std::optional<std::string> text;
    enter_python([&] {
        if (const bp::object answer = call("description_", args); !answer.is_none())
            text = utf8_of(answer);
    });
    if (!text)
        return command::description(args, out);
    out->clear();
    out->append(*text);
    return out->c_str();
}

void python_command::run(const value& args)
{
    enter_python([&] { call("run_", args); });
}

bp::object python_command::call(const char* method, const value& args) const
{
    return object.get().attr(method)(copy_value(args));
}

bool python_command::ask(const char* method, const value& args) const
{
    bool answer = false;
    enter_python([&] { answer = bool(call(method, args)); });
    return answer;
}
