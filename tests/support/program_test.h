// For walks through the built programs as a user makes them: with real keys, in a fresh home folder. Their program is
// add_tests(... DESKTOP ... LIBRARIES program_test).
#pragma once

#include "tests/support/desktop.h"
#include "tests/support/process.h"

#include <memory>

class program_test : public desktop_test
{
protected:
    // Starts "corvane_text" or "corv". The arguments are words for a shell, whose current directory is the home folder.
    std::unique_ptr<process> launch(const std::string& program, const std::string& arguments) const;

    // Launches the editor, with its log as its output, and waits until its start-up is complete.
    void start_editor(const std::string& arguments = "");

    // Each of these waits. The title is that of the window with the focus, and needs only to contain the text.
    [[nodiscard]] testing::AssertionResult title_becomes(const std::string& text) const;
    [[nodiscard]] testing::AssertionResult file_becomes(const std::string& name, const std::string& contents) const;
    [[nodiscard]] testing::AssertionResult editor_ends_well() const;

    // Types over the whole of the document with the focus, or what another key selects there. It has no unsaved changes
    // and may still be being read.
    void type_over(const std::string& text, const std::string& selecting_key = "ctrl+a") const;

    // The name in the home folder of a file in the data directory.
    static std::string data_file(const std::string& name);

    const temp_dir home;
    std::unique_ptr<process> editor;
};
