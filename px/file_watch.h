#pragma once

#include <functional>
#include <memory>
#include <string>

// Tells when something may have happened to a file: to what is at its path, and not to where a link there leads.
// Neither it nor its folders need exist, and each may be replaced. Thousands of files in a folder cost no more than
// one, but for those that change. For the main thread; needs no display.
class px_file_watch
{
public:
    // The path is absolute. Changes are collected for 0.1 s.
    px_file_watch(const std::string& path, std::function<void()> on_change);
    px_file_watch(const px_file_watch&) = delete;
    ~px_file_watch();

    const std::string& path() const { return path_; }

private:
    class folder;
    using listener = std::function<void()>;
    static void tell_soon(const std::shared_ptr<const listener>& changed);

    const std::string path_;
    const std::shared_ptr<const listener> on_change;
    const std::shared_ptr<folder> home;
};
