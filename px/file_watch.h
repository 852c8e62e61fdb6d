#pragma once

#include <functional>
#include <memory>
#include <string>

// Tells when something may have happened to a file, which need not exist and may be replaced, or to its folder. It
// follows no link, and only hears of its folder, not of those above. For the main thread; needs no display.
class px_file_watch
{
public:
    // Changes are collected for 0.1 s.
    px_file_watch(const std::string& path, std::function<void()> on_change);
    ~px_file_watch();

private:
    struct watched;
    const std::shared_ptr<watched> file;
};
