#pragma once

#include <iosfwd>
#include <string>
#include <vector>

// What a loader tried, what went wrong and where, for whoever asked for the load to log or to show.
struct error
{
    struct context
    {
        std::string file;
        int line;   // from 0; -1 when unknown
        int column; // from 0, in bytes; -1 when unknown
    };

    void add_context(const std::string& file, int line, int column);

    // "Error trying to parse file: Expected value in ~/a.corvane-settings:3:6". Several places get a line each.
    std::string format() const;

    std::vector<context> contexts;
    std::string operation; // words that follow "Error trying to "
    std::string message;
};

std::ostream& operator<<(std::ostream& out, const error& e);
