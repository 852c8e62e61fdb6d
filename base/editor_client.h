#pragma once

#include "base/editor_request.h"
#include "base/unique_fd.h"

#include <functional>

// How often to begin anew when the editor has ended before it heard anything.
constexpr int hand_over_attempts = 5;

// Hands one request to the editor of a data directory. Every call blocks.
class editor_client
{
public:
    explicit editor_client(std::string data_path) : data_path(std::move(data_path)) {}

    // One attempt.
    [[nodiscard]] bool connect();
    // Tries for ten seconds, for an editor that is just starting, or until give_up says so after a failed attempt.
    [[nodiscard]] bool connect_patiently(const std::function<bool()>& give_up = nullptr);

    // Both answer false when the editor has ended the connection too early. After the first it has done nothing yet: an
    // editor that is quitting may still let somebody in, whom it will not hear.
    [[nodiscard]] bool send(const editor_request& request);
    // For a sender with an id. Also waits until the editor has obeyed, so that the focus can be taken back from it.
    [[nodiscard]] bool wait_for_closed_files(int count);

private:
    std::string data_path;
    unique_fd connection;
    int32_t request_id = 0;
};
