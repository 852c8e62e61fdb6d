#pragma once

#include "zuradev/ui/text/files/file_manager.h"

// Serves the folder "res" beside the current directory straight from the disk, without a catalogue and without watches.
class test_file_system : public zevur::FileSystem
{
public:
    test_file_system();

    SP<zevur::MemoryBlock> load(const std::wstring& name) override;
    // Searches the whole folder, whatever dir says.
    void recurseFindFiles(const std::wstring& dir, const std::wstring& wildcard,
                          std::vector<std::wstring>& out) override;
    bool fileExists(const std::wstring& name) override;
    std::wstring getRealPath(const std::wstring& name) override;

private:
    std::string full_path(const std::wstring& name) const;

    std::string root;
};
