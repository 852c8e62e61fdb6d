#include "zuradev/ui/text/buffer/file_record.h"

bool FileRecord::isPassedOver(const std::optional<file_info>& present) const
{
    return passedOver && isSameState(passedOver, present);
}

bool FileRecord::isOutdatedBy(const std::optional<file_info>& present) const
{
    return present && !isSameState(file, present);
}

std::optional<file_info> examineFile(const std::string& path)
{
    file_info info;
    if (!stat_file(path.c_str(), &info) || info.is_directory())
        return std::nullopt;
    info.name = {};
    return info;
}

bool isSameState(const std::optional<file_info>& before, const std::optional<file_info>& after)
{
    return before && after ? before->size == after->size && before->mtime == after->mtime : !before && !after;
}
