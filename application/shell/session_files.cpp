#include "application/shell/session_files.h"

#include "application/project/damaged_file.h"
#include "base/app_paths.h"
#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "base/private_file.h"
#include "px/application.h"
#include "px/file_system.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <algorithm>

namespace
{

class read_session_callback final : public read_file_callback
{
public:
    explicit read_session_callback(std::function<void(saved_session)> on_read) : on_read(std::move(on_read)) {}

    void async_file_read(const_substring path, const unsigned char* data, uint64_t size) override
    {
        const std::string file = path.str();
        if (!data && file_write_time(file.c_str()) == -1)
            return;

        const std::string fault =
            data ? parse(std::string_view(reinterpret_cast<const char*>(data), size)) : "The file cannot be read";
        if (fault.empty())
            return;
        std::string outcome;
        set_file_aside(file, "damaged", &outcome);
        found.complaint = "Unable to restore " + display_path(file) + ": " + fault + "\n\n" + outcome;
    }

    void main_file_read(const_substring, const unsigned char*, uint64_t) override { on_read(std::move(found)); }

private:
    // Answers what is wrong with the text.
    std::string parse(const_substring text)
    {
        value session;
        int line = 0, column = 0;
        const char* message = "";
        if (!parse_value(text, &session, &line, &column, &message))
        {
            log_helper() << "error parsing session: " << message << " at: " << line << ":" << column;
            return message;
        }

        const value no_windows = value_array();
        const value* windows = session.is_map() ? &no_windows : &session;
        get_child(session, "windows", &windows);
        if (!windows->is_array())
            return "The file holds no session";
        const bool is_known = std::ranges::all_of(windows->as_vector(), has_known_documents);
        found.contents = std::move(session);
        return is_known ? "" : "Some of it has an unknown form";
    }

    const std::function<void(saved_session)> on_read;
    saved_session found;
};

bool log_failure(const std::string& path, const std::string& reason)
{
    log_helper() << "Unable to write session file: " << path << ": " << reason;
    return false;
}

} // namespace

std::string get_session_path()
{
    return get_settings_path() + "/Session.corvane_session";
}

std::string get_auto_save_path()
{
    return get_settings_path() + "/Auto Save Session.corvane_session";
}

std::string get_auto_save_tmp_path()
{
    return get_settings_path() + "/Auto Save Temp Session.corvane_session";
}

bool may_use_session_files()
{
    return !get_settings_path().empty() && px_owns_data_directory();
}

void read_session_file(px_file_system* fs, const std::string& path, std::function<void(saved_session)> on_read)
{
    fs->read_file(path, std::make_unique<read_session_callback>(std::move(on_read)), INT64_MAX, 0);
}

bool write_session_file(const std::string& path, const value& session, std::string* reason)
{
    string_buffer text;
    write_pretty_value(session, &text);
    return write_private_file(path.c_str(), text.data(), text.size(), reason) || log_failure(path, *reason);
}

bool move_session_file(const std::string& from, const std::string& to, std::string* reason)
{
    if (rename_file(from.c_str(), to.c_str()))
        return true;
    *reason = system_error_text(errno);
    return log_failure(to, *reason);
}

bool write_auto_save(const value& session, std::string* reason)
{
    const std::string prepared = get_auto_save_tmp_path();
    return write_session_file(prepared, session, reason) && move_session_file(prepared, get_auto_save_path(), reason);
}
