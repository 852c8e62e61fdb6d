#include "px/gtk/request_listener.h"

#include "base/binary_stream.h"
#include "base/editor_socket.h"
#include "base/file.h"
#include "base/log.h"
#include "px/application.h"
#include "px/main_queue.h"

#include <sys/socket.h>

#include <map>

namespace
{
// One sender: its request on the way in, and the replies on the way out. It never blocks.
class connection
{
public:
    connection(uintptr_t number, unique_fd fd, request_listener::request_handler handler)
        : number(number), socket(std::move(fd)), handler(std::move(handler))
    {}

    void announce_closed_file() { reply(request_id.value_or(0)); }

    void reply(int32_t number)
    {
        binary_output_stream message;
        message << number;
        unsent += message.bytes().view();
        send_replies();
    }

private:
    void receive();
    void close();
    // A static one, since the sender may have gone by then.
    static void obey(const request_listener::request_handler& handler, const editor_request& request, uintptr_t sender);

    void look_for_request()
    {
        editor_request request;
        const request_state state = decode_request(received, &request);
        if (state == request_state::invalid)
            return close();
        if (state == request_state::incomplete)
            return;

        request_id = request.id;
        received = std::string();
        px_set_timeout(std::bind_front(obey, handler, request, number), 0);
    }

    // The socket takes only a few hundred small messages that have not been read.
    void send_replies()
    {
        const ssize_t sent = send(socket.get(), unsent.data(), unsent.size(), MSG_NOSIGNAL);
        if (sent >= 0)
            unsent.erase(0, size_t(sent));
        else if (errno != EAGAIN)
            unsent.clear();

        if (unsent.empty())
            writer.reset();
        else if (!writer)
            writer.emplace(socket.get(), G_IO_OUT, [this] { send_replies(); });
    }

    const uintptr_t number;
    const unique_fd socket;
    const request_listener::request_handler handler;
    std::string received;
    std::optional<int32_t> request_id; // once the request is complete
    std::string unsent;
    fd_watch reader{ socket.get(), G_IO_IN, [this] { receive(); } };
    std::optional<fd_watch> writer;
};

// No number is given out twice, so that a late reply cannot reach a later sender.
auto& g_connections = *new std::map<uintptr_t, connection>;
uintptr_t g_last_number = 0;

void connection::receive()
{
    char buffer[64 * 1024];
    const ssize_t size = recv(socket.get(), buffer, sizeof buffer, 0);
    if (size == 0 || (size < 0 && errno != EAGAIN))
        return close();
    if (size < 0 || request_id)
        return;

    received.append(buffer, size_t(size));
    look_for_request();
}

void connection::close()
{
    g_connections.erase(uintptr_t(number));
}

void connection::obey(const request_listener::request_handler& handler, const editor_request& request, uintptr_t sender)
{
    if (const auto found = g_connections.find(sender); found != g_connections.end())
        found->second.reply(request_taken);
    handler(request, reinterpret_cast<void*>(sender));
}
} // namespace

request_listener::request_listener(const std::string& data_path, request_handler handler)
    : data_path(data_path), handler(std::move(handler)), socket(listen_as_editor(data_path))
{
    if (!socket)
    {
        const std::string reason = system_error_text(errno);
        log_helper() << "Unable to listen in " << data_path << ": " << reason;
    }
}

// A socket that stayed behind would trip up whoever copies the data directory.
request_listener::~request_listener()
{
    g_clear_handle_id(&pause, g_source_remove);
    if (socket)
        remove_editor_socket(data_path);
}

void request_listener::start()
{
    pause = 0;
    if (socket)
        acceptor.emplace(socket.get(), G_IO_IN, [this] { accept_connection(); });
}

void request_listener::accept_connection()
{
    errno = 0;
    if (unique_fd fd = accept_own_user(socket.get()))
    {
        ++g_last_number;
        g_connections.try_emplace(g_last_number, g_last_number, std::move(fd), handler);
    }
    else if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM)
    {
        // The sender stays in line, so the socket would be ready again at once.
        constexpr unsigned pause_ms = 100;
        pause = g_timeout_add_once(
            pause_ms, [](void* self) { static_cast<request_listener*>(self)->start(); }, this);
        acceptor.reset();
    }
}

void post_obeyed(void* connection)
{
    if (const auto found = g_connections.find(reinterpret_cast<uintptr_t>(connection)); found != g_connections.end())
        found->second.reply(request_obeyed);
}

void post_file_closed(void* connection)
{
    if (const auto found = g_connections.find(reinterpret_cast<uintptr_t>(connection)); found != g_connections.end())
        found->second.announce_closed_file();
}

void px_hang_up(void* argument)
{
    g_connections.erase(reinterpret_cast<uintptr_t>(argument));
}
