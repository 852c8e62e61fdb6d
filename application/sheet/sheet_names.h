#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

class sheet;

// The names and files of a window's sheets, so that none of the thousands that there may be has to be asked for them.
class sheet_names
{
public:
    // The sheet has come, or may have another name or file.
    void note(sheet* member);
    void forget(sheet* former);

    std::vector<sheet*> get_sheets_of_file(const std::string& path) const;
    // Whether a sheet with this name has another path, or none.
    bool is_shared(const std::string& name, const std::string& path) const;

private:
    struct identity
    {
        bool operator==(const identity&) const = default;

        std::string name;
        std::string path;
    };

    std::map<sheet*, identity> identities;
    std::set<std::pair<std::string, sheet*>> by_path;
    std::multiset<std::pair<std::string, std::string>> by_name; // with the path
};
