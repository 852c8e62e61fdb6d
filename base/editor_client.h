#pragma once

#include "base/editor_request.h"
#include "base/unique_fd.h"

#include <functional>

// How often to connect and send: an editor that is quitting may still let a sender in, but not hear it.
constexpr int hand_over_attempts = 5;

// Hands one request to the editor of a data directory. Every call blocks.
class editor_client
{
public:
    explicit editor_client(std::string data_path) : data_path(std::move(data_path)) {}

    // Tries once.
    [[nodiscard]] bool connect();
    // Tries for ten seconds, for an editor that is just starting, or until give_up says so after a failed attempt.
    [[nodiscard]] bool connect_patiently(const std::function<bool()>& give_up = nullptr);

    // Returns when the editor begins to obey. False when it has ended the connection before that, and so done nothing.
    [[nodiscard]] bool send(const editor_request& request);
    // Waits until the editor has obeyed a request with an id, so that the focus can be taken back from it, and has
    // closed so many files. False when it has ended the connection before they were closed.
    [[nodiscard]] bool wait_for_closed_files(int count);

private:
    std::string data_path;
    unique_fd connection;
    int32_t request_id = 0;
};
