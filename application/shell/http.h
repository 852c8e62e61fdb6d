// The little of HTTP/1.0 that the update check needs. Every call blocks, and every failure is logged.
#pragma once

#include <cstdint>
#include <string>

// The body stays as it is unless the headers came to an end. The status is not looked at.
void http_request(const char* host, const char* path, const char* user_agent, std::string* body, uint16_t port = 80);

// The host's first IPv4 address as dotted text; empty when it has none.
std::string get_ip(const char* host);
