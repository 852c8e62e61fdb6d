// Inputs for benchmarks, the same in every run: UTF-8, whole lines, at least as many bytes as were asked for.
#pragma once

#include <string>
#include <vector>

// Prose with a natural spread of words, and the same with Cyrillic, Greek, Japanese and emoji among them.
std::string sample_english(size_t bytes);
std::string sample_mixed_scripts(size_t bytes);

// Source code in which no two stretches are alike.
std::string sample_cpp(size_t bytes);
std::string sample_python(size_t bytes);
std::string sample_javascript(size_t bytes);
std::string sample_json(size_t bytes);
std::string sample_css(size_t bytes);
std::string sample_html(size_t bytes);
std::string sample_php(size_t bytes);
std::string sample_xml(size_t bytes);
std::string sample_markdown(size_t bytes);
std::string sample_shell(size_t bytes);
std::string sample_makefile(size_t bytes);

// Relative paths as in a large source tree.
std::vector<std::string> sample_paths(size_t count);
