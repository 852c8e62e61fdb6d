#pragma once

#include <map>
#include <string>

// The files that a job in many files had to pass over, and why.
class left_out_files
{
public:
    // The kind follows the number of its files, as in "2 files above 64 MB". The console names each file.
    void add(const std::string& name, const char* kind, const char* details = "");
    size_t count() const;

    // To be put behind what the job has done. Empty when there are none.
    std::string summary() const;

private:
    std::map<std::string, size_t> kinds;
};
