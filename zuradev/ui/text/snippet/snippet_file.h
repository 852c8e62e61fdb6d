// One snippet, and the two formats of its file.
#pragma once

#include "zuradev/core/usubstring.h"

#include <memory>

// Its texts lie behind it in the same allocation, each with a terminator.
struct Snippet
{
    zevur::usubstring description;
    zevur::usubstring contents;
    zevur::usubstring fileName;   // "Packages/...", by which it is known
    zevur::usubstring tabTrigger; // may be empty
    zevur::usubstring scope;      // a selector; empty for everywhere
};

// Copies the texts.
std::shared_ptr<Snippet> makeSnippet(const Snippet& texts);

// Reads a ".tmSnippet" as a property list, and any other file as XML; any thread may. A faulty one is reported to the
// user, and gives null.
std::shared_ptr<Snippet> loadSnippetFromFile(const std::wstring& path);
