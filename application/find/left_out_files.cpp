#include "application/find/left_out_files.h"

#include "base/log.h"
#include "zuradev/core/string_util.h"

void left_out_files::add(const std::string& name, const char* kind, const char* details)
{
    log_helper() << "Left out, as a file " << kind << ": " << name << (*details ? ": " : "") << details;
    ++kinds[kind];
}

size_t left_out_files::count() const
{
    size_t all = 0;
    for (const auto& [kind, files] : kinds)
        all += files;
    return all;
}

std::string left_out_files::summary() const
{
    std::string text;
    for (const auto& [kind, files] : kinds)
        text += (text.empty() ? " (left out: " : ", ") + zevur::counted(files, "file ", "files ") + kind;
    return text.empty() ? text : text + "; the console names them)";
}
