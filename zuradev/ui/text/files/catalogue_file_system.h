#pragma once

#include "ui/settings/file_change_listener.h"
#include "zuradev/ui/text/files/file_manager.h"

// The packages as the engine sees them: listed by their catalogue, read through the start-up cache, and with every
// change passed on to the file manager's watches.
class catalogue_file_system : public zevur::FileSystem, file_change_listener
{
public:
    // The prefix under which it is to be mounted, and under which it announces changes.
    static constexpr wchar_t prefix[] = L"Packages/";

    explicit catalogue_file_system(SP<catalogue> packages);
    catalogue_file_system(const catalogue_file_system&) = delete;
    catalogue_file_system& operator=(const catalogue_file_system&) = delete;
    ~catalogue_file_system() override;

    SP<zevur::MemoryBlock> load(const std::wstring& name) override;
    // Searches all packages, whatever dir says.
    void recurseFindFiles(const std::wstring& dir, const std::wstring& wildcard,
                          std::vector<std::wstring>& out) override;
    bool fileExists(const std::wstring& name) override;
    std::wstring getRealPath(const std::wstring& name) override;

private:
    void on_file_modified(const catalogue::file* f) override;
    void on_file_created(const catalogue::file* f) override;
    void on_file_deleted(const catalogue::file* f) override;

    std::string full_path(const std::wstring& name) const;

    SP<catalogue> packages;
};
