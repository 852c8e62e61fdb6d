#include "base/command_line.h"

#include "base/binary_stream.h"
#include "base/build_info.h"
#include "base/file.h"
#include "base/path.h"

#include <cstdio>
#include <sys/stat.h>

namespace
{

constexpr int32_t blob_version = 5;

constexpr struct
{
    char letter;
    const char* name;
    bool command_line::*flag;
} switches[] = {
    { 'a', "--add", &command_line::add_to_window },
    { 'b', "--background", &command_line::background },
    { 'd', "--debug", &command_line::debug },
    { 'h', "--help", &command_line::show_help },
    { 'n', "--new-window", &command_line::new_window_requested },
    { 's', "--stay", &command_line::stay },
    { 'v', "--version", &command_line::show_version },
    { 'w', "--wait", &command_line::wait_for_close },
};

constexpr bool command_line::*flags_in_blob[] = {
    &command_line::debug,         &command_line::single_instance, &command_line::new_window_requested,
    &command_line::add_to_window, &command_line::wait_for_close,  &command_line::show_help,
    &command_line::show_version,
};

// Whether a folder has an entry of that name, wherever that leads.
bool is_listed(const char* name)
{
    struct stat status;
    return lstat(name, &status) == 0;
}

// False when there is no directory for a relative path.
bool add_path(const_substring argument, const_substring directory, std::vector<std::string>* list)
{
    // A shell writes out "*" as the names of files, and one may begin with "~".
    std::string path = is_listed(argument.str().c_str()) ? argument.str() : convert_from_native_path(argument);
    if (path.empty())
        return true;
    if (directory.empty() && !path.starts_with('/'))
    {
        std::fprintf(stderr, "Unable to open %s: The current folder no longer exists\n", path.c_str());
        return false;
    }
    if (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    list->push_back(make_full_path(directory, path));
    return true;
}

// "--name", or "-" and any number of letters.
void set_switches(const_substring argument, command_line* out)
{
    for (const auto& option : switches)
        if (argument.begins_with("--") ? argument == option.name : argument.find(option.letter) != nullptr)
            out->*option.flag = true;
}

// A shell writes out "*" as the names of files, and whoever made those may have called them like an option and a
// command. Hardly any other folder holds both.
bool are_names_of_files(const char* option, const char* value)
{
    return is_listed(option) && is_listed(value);
}

void print_version()
{
    std::printf("%s Build %s\n", product_name, app_build_number());
}

} // namespace

bool parse_command_line(int argc, char** argv, command_line* out)
{
    bool complete = true;
    bool options_end = false;
    const std::string directory = get_current_directory();
    for (int i = 1; i < argc; ++i)
    {
        const const_substring argument = argv[i];
        const bool has_value = i + 1 < argc;
        if (options_end || !argument.begins_with("-"))
            complete &=
                add_path(argument, directory, extension(argument) == "corvane-project" ? &out->projects : &out->files);
        else if (argument == "--")
            options_end = true;
        else if (argument == "--multiinstance")
            out->single_instance = false;
        else if (argument == "--project" && has_value)
            complete &= add_path(argv[++i], directory, &out->projects);
        else if (argument == "--command" && has_value)
        {
            if (!are_names_of_files(argv[i], argv[i + 1]))
                out->commands.push_back(argv[++i]);
        }
        else if (argument == "--file" && has_value)
            complete &= add_path(argv[++i], directory, &out->files);
        else if (argument == "-")
            out->files.push_back("-");
        else if (!argument.begins_with("-psn")) // a launcher's process serial number, not a row of letters
            set_switches(argument, out);
    }
    return complete;
}

void serialise_command_line(const command_line* cl, string_buffer* out)
{
    binary_output_stream stream;
    stream << blob_version << cl->files << cl->projects << cl->commands;
    for (auto flag : flags_in_blob)
        stream << cl->*flag;
    out->clear();
    out->append(stream.bytes());
}

bool deserialise_command_line(size_t size, const char* data, command_line* out)
{
    binary_input_stream stream(data, data + size);
    int32_t version = 0;
    stream >> version;
    if (version != blob_version)
        return false;

    command_line received = *out;
    stream >> received.files >> received.projects >> received.commands;
    for (auto flag : flags_in_blob)
        stream >> received.*flag;
    if (stream.wrong())
        return false;
    *out = std::move(received);
    return true;
}

bool answer_help_or_version(const command_line& cl, const char* program_name)
{
    if (cl.show_help)
        print_usage(program_name);
    else if (cl.show_version)
        print_version();
    return cl.show_help || cl.show_version;
}

void print_usage(const char* program_name)
{
    print_version();
    std::printf(R"(
Usage: %s [arguments] [files]         edit the given files
   or: %s [arguments] [directories]   open the given directories
   or: %s [arguments] -               edit stdin

Arguments:
  --project <project>: Load the given project
  --command <command>: Run the given command
  -n or --new-window:  Open a new window
  -a or --add:         Add folders to the current window
  -w or --wait:        Wait for the files to be closed before returning
  -b or --background:  Don't activate the application
  -s or --stay:        Keep the application activated after closing the file
  -h or --help:        Show help (this message) and exit
  -v or --version:     Show version and exit

--wait is implied if reading from stdin. Use --stay to not switch back
to the terminal when a file is closed (only relevant if waiting for a file).

Filenames may be given a :line or :line:column suffix to open at a specific
location.


)",
                program_name, program_name, program_name);
}
