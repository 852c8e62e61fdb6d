#include "tests/support/temp_dir.h"

#include <sys/stat.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

temp_dir::temp_dir()
{
    // Without random letters: what is typed into a list also finds files by their folders.
    const std::string name = fs::canonical(fs::temp_directory_path()) / "corvane-test-";
    std::random_device random;
    do
        root = name + std::to_string(random());
    while (mkdir(root.c_str(), S_IRWXU) != 0 && errno == EEXIST);
    if (!fs::exists(root))
        throw std::runtime_error("cannot create " + root);
}

temp_dir::~temp_dir()
{
    std::error_code ignored;
    fs::remove_all(root, ignored);
}

std::string temp_dir::operator/(std::string_view name) const
{
    return root + "/" + std::string(name);
}

std::string temp_dir::write(std::string_view name, std::string_view contents) const
{
    const std::string file = *this / name;
    fs::create_directories(fs::path(file).parent_path());
    std::ofstream out(file, std::ios::binary);
    if (!(out << contents << std::flush))
        throw std::runtime_error("cannot write " + file);
    return file;
}

std::string temp_dir::make_dir(std::string_view name) const
{
    fs::create_directories(*this / name);
    return *this / name;
}

std::string temp_dir::read(std::string_view name) const
{
    std::ifstream in(*this / name, std::ios::binary);
    if (!in)
        throw std::runtime_error("cannot read " + *this / name);
    std::ostringstream contents;
    contents << in.rdbuf();
    return contents.str();
}
