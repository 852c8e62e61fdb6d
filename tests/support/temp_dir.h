#pragma once

#include <string>
#include <string_view>

// A fresh folder that is removed, with all that is in it, at the end of the scope.
class temp_dir
{
public:
    temp_dir();
    temp_dir(const temp_dir&) = delete;
    temp_dir& operator=(const temp_dir&) = delete;
    ~temp_dir();

    const std::string& path() const { return root; }
    std::string operator/(std::string_view name) const;

    // Both make the folders on the way and answer the full path.
    std::string write(std::string_view name, std::string_view contents) const;
    std::string make_dir(std::string_view name) const;

    // Throws when the file is not there.
    std::string read(std::string_view name) const;

private:
    std::string root;
};
