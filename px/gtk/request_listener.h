// The editor's end of the connections over which other processes hand it their command lines.
#pragma once

#include "base/editor_request.h"
#include "base/unique_fd.h"
#include "px/gtk/fd_watch.h"

#include <optional>

// Accepts connections while it lives. Those that it has accepted stay until their senders close them.
class request_listener
{
public:
    // Runs as a work item. The second argument is a number that stands for the connection, for post_file_closed.
    using request_handler = std::function<void(const editor_request& request, void* connection)>;

    // A failure is logged, and then nobody is heard.
    request_listener(const std::string& data_path, request_handler handler);
    ~request_listener();

    // Begins to accept connections. Whoever connects earlier waits until then.
    void start();

private:
    void accept_connection();

    std::string data_path;
    request_handler handler;
    unique_fd socket;
    std::optional<fd_watch> acceptor;
    unsigned pause = 0; // the timer that brings the acceptor back
};

// Tell the sender that the editor has obeyed, and that one of its files has closed. Nothing happens when it has gone.
void post_obeyed(void* connection);
void post_file_closed(void* connection);
