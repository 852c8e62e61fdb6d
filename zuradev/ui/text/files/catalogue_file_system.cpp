#include "zuradev/ui/text/files/catalogue_file_system.h"

#include "base/file.h"
#include "zuradev/core/wide_string.h"

using zevur::FileManager;

namespace
{

// Empty for a path that is not UTF-8: the engine has no name for such a file.
std::wstring relative_name(const catalogue::file* f)
{
    string_buffer path;
    return fromUtf8(f->relative_path(&path));
}

void announce(const catalogue::file* f, FileManager::WatchCallbackReason reason)
{
    if (const std::wstring name = relative_name(f); !name.empty() && FileManager::alive())
        FileManager::instance()->notifyChangedFile(catalogue_file_system::prefix + name, reason);
}

} // namespace

catalogue_file_system::catalogue_file_system(SP<catalogue> packages) : packages(std::move(packages))
{
    this->packages->add_change_listener(this);
}

catalogue_file_system::~catalogue_file_system()
{
    packages->remove_change_listener(this);
}

std::string catalogue_file_system::full_path(const std::wstring& name) const
{
    string_buffer path;
    packages->full_path(toUtf8(name), &path);
    return path.str();
}

SP<zevur::MemoryBlock> catalogue_file_system::load(const std::wstring& name)
{
    return loadFileThroughStartupCache(full_path(name));
}

void catalogue_file_system::recurseFindFiles(const std::wstring&, const std::wstring& wildcard,
                                             std::vector<std::wstring>& out)
{
    std::vector<const catalogue::file*> files;
    packages->scan(toUtf8(wildcard), &files);
    for (const catalogue::file* f : files)
        if (std::wstring name = relative_name(f); !name.empty())
            out.push_back(std::move(name));
}

bool catalogue_file_system::fileExists(const std::wstring& name)
{
    return file_exists(full_path(name).c_str());
}

std::wstring catalogue_file_system::getRealPath(const std::wstring& name)
{
    return fromUtf8(full_path(name));
}

void catalogue_file_system::on_file_modified(const catalogue::file* f)
{
    announce(f, FileManager::Modified);
}

void catalogue_file_system::on_file_created(const catalogue::file* f)
{
    announce(f, FileManager::Created);
}

void catalogue_file_system::on_file_deleted(const catalogue::file* f)
{
    announce(f, FileManager::Deleted);
}
