#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The folders that make and ninja enter and leave, as their output tells. The files that a compiler names in between
// are relative to them.
class make_folders
{
public:
    // Ninja gives its folder as it was told, which may be relative to the base.
    make_folders(std::wstring_view output, const std::string& base);

    // The folder in which the file lies that is named at the offset, or empty when it is in none of them. Parallel
    // builds enter several at once.
    std::string folder_of(const std::string& file, int64_t offset) const;

private:
    struct step
    {
        int64_t offset;
        bool enters;
        std::string folder;
    };
    std::vector<step> steps;
};
