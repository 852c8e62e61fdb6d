#include "ui/settings/virtual_directory.h"

namespace
{

std::string g_virtual_current_directory;

} // namespace

std::string get_virtual_current_directory()
{
    return g_virtual_current_directory;
}

void set_virtual_current_directory(const_substring dir)
{
    g_virtual_current_directory = dir.str();
}
