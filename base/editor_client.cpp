#include "base/editor_client.h"

#include "base/editor_socket.h"
#include "base/file.h"
#include "base/thread.h"

#include <sys/socket.h>

namespace
{
constexpr int patience_ms = 10'000;
constexpr int first_pause_ms = 5;
constexpr int longest_pause_ms = 80;
} // namespace

bool editor_client::connect()
{
    connection = connect_to_editor(data_path);
    return bool(connection);
}

bool editor_client::connect_patiently(const std::function<bool()>& give_up)
{
    int pause = first_pause_ms;
    for (int budget = patience_ms; budget > 0;)
    {
        if (connect())
            return true;
        if (give_up && give_up())
            return false;
        sleep_in_ms(pause);
        budget -= pause;
        pause = std::min(pause * 2, longest_pause_ms);
    }
    return false;
}

bool editor_client::send(const editor_request& request)
{
    request_id = request.id;
    const std::string message = encode_request(request);
    for (const_substring rest = message; !rest.empty();)
    {
        const ssize_t sent = TEMP_FAILURE_RETRY(::send(connection.get(), rest.data(), rest.size(), MSG_NOSIGNAL));
        if (sent < 0)
            return false;
        rest = rest.substr(size_t(sent));
    }
    int32_t reply = 0;
    return read_fully(connection.get(), &reply, sizeof reply) == sizeof reply && reply == request_taken;
}

bool editor_client::wait_for_closed_files(int count)
{
    for (bool obeyed = false; count > 0 || !obeyed;)
    {
        int32_t reply = 0;
        if (read_fully(connection.get(), &reply, sizeof reply) != sizeof reply)
            return count == 0;
        obeyed |= reply == request_obeyed;
        if (reply == request_id)
            --count;
    }
    return true;
}
