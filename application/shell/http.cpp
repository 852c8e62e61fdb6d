#include "application/shell/http.h"

#include "base/log.h"
#include "base/unique_fd.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <sys/socket.h>

namespace
{

constexpr timeval patience = { .tv_sec = 30 };
constexpr size_t max_reply_size = 1024 * 1024;

unique_fd connect_to(const char* host, uint16_t port)
{
    unique_fd connection(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (!connection)
    {
        log_helper() << "Can't create TCP socket";
        return {};
    }
    for (int direction : { SO_SNDTIMEO, SO_RCVTIMEO })
        setsockopt(connection.get(), SOL_SOCKET, direction, &patience, sizeof patience);

    sockaddr_in remote = { .sin_family = AF_INET, .sin_port = htons(port) };
    if (inet_pton(AF_INET, get_ip(host).c_str(), &remote.sin_addr) != 1)
        return {};
    if (connect(connection.get(), reinterpret_cast<sockaddr*>(&remote), sizeof remote) != 0)
    {
        log_helper() << "Can't connect";
        return {};
    }
    return connection;
}

bool send_all(const unique_fd& connection, std::string_view rest)
{
    while (!rest.empty())
    {
        const ssize_t sent = TEMP_FAILURE_RETRY(send(connection.get(), rest.data(), rest.size(), MSG_NOSIGNAL));
        if (sent < 0)
        {
            log_helper() << "Can't send()";
            return false;
        }
        rest.remove_prefix(size_t(sent));
    }
    return true;
}

std::string receive_all(const unique_fd& connection)
{
    std::string reply;
    for (char piece[4096]; reply.size() < max_reply_size;)
    {
        const ssize_t size = TEMP_FAILURE_RETRY(recv(connection.get(), piece, sizeof piece, 0));
        if (size < 0)
            log_helper() << "error in recv";
        if (size <= 0)
            break;
        reply.append(piece, size_t(size));
    }
    return reply;
}

} // namespace

void http_request(const char* host, const char* path, const char* user_agent, std::string* body, uint16_t port)
{
    const unique_fd connection = connect_to(host, port);
    const std::string request =
        std::string("GET ") + path + " HTTP/1.0\r\nHost: " + host + "\r\nUser-Agent: " + user_agent + "\r\n\r\n";
    if (!connection || !send_all(connection, request))
        return;

    constexpr std::string_view end_of_headers = "\r\n\r\n";
    const std::string reply = receive_all(connection);
    if (const size_t end = reply.find(end_of_headers); end != std::string::npos)
        *body = reply.substr(end + end_of_headers.size());
}

std::string get_ip(const char* host)
{
    const addrinfo wanted = { .ai_family = AF_INET, .ai_socktype = SOCK_STREAM };
    addrinfo* found = nullptr;
    if (getaddrinfo(host, nullptr, &wanted, &found) != 0)
    {
        log_helper() << "gethostbyname failed";
        return "";
    }
    char dotted[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr, dotted, sizeof dotted);
    freeaddrinfo(found);
    return dotted;
}
