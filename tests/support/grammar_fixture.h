#pragma once

#include "base/ref_counted.h"
#include "tests/support/package_fixture.h"

class NewSyntax;

// A stretch of text, and its scope names from the outermost on, with blanks between them.
using scoped_text = std::pair<std::string, std::string>;

// Packages with the syntax registry and the grammar loader running on them. One at a time.
//
//     grammar_fixture grammars({ "C++" });
//     grammars.runs("Packages/C++/C.tmLanguage", "if (a)")  ->  { "if", "source.c keyword.control.c" }, ...
class grammar_fixture : public package_fixture
{
public:
    explicit grammar_fixture(const std::vector<std::string>& shipped = {});
    ~grammar_fixture();

    // Writes a grammar file into "User", and answers its engine path.
    std::string add_grammar(const std::string& name, std::string_view xml);

    // The syntax, realised.
    SP<NewSyntax> syntax(const std::string& path);

    // Lexes the lines of a text in turn, from the initial state.
    std::vector<scoped_text> tokens(const std::string& path, const std::string& text);
    // The same, with neighbours of equal scope joined.
    std::vector<scoped_text> runs(const std::string& path, const std::string& text);
};
