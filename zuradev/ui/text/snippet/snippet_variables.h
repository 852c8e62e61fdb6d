// Filling variables into a text that is written like a snippet, such as the command line of a build.
#pragma once

#include "base/substring.h"
#include "zuradev/core/usubstring.h"

#include <map>

// A variable that is listed counts as set, even when it is empty.
using SnippetVariables = std::map<std::wstring, std::wstring>;

// Empty when the body does not parse.
std::wstring simpleExpandSnippet(zevur::usubstring body, const SnippetVariables& variables);
std::string simpleExpandSnippet(const_substring body, const std::map<std::string, std::string>& variables);
// For arguments and paths, where a lone "$" is just that: a text that does not parse stays as it is.
std::string expandVariablesOrKeep(const_substring text, const std::map<std::string, std::string>& variables);
