#pragma once

#include <map>
#include <string>

// The files that a job in many files had to pass over, and why.
class left_out_files
{
public:
    // Counts the file, and logs its name. The kind is the reason, worded to follow a count: "above 64 MB".
    void add(const std::string& name, const char* kind, const char* details = "");
    size_t count() const;

    // For the end of the job's report, such as " (left out: 2 files above 64 MB; ...)". Empty when there are none.
    std::string summary() const;

private:
    std::map<std::string, size_t> kinds;
};
