#pragma once

#include "tests/support/grammar_fixture.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

#include <gmock/gmock.h>

// A buffer with one selection state, the services that it needs, and the steps that commands are made of.
class BufferTest : public testing::Test
{
protected:
    struct Services : grammar_fixture
    {
        Services();
        ~Services();
    };

    BufferTest() { start(L""); }

    // With a new buffer, which has this text and no history.
    void start(zevur::usubstring text);
    // One command for each character, at every caret.
    void type(std::string_view characters);
    // A command "move" that leaves one caret.
    void moveTo(int64_t position);
    int64_t caret() const { return selection->selectionSet().front().b; }
    // The commands that are done, the oldest first, with "xN" after those that ran several times.
    std::vector<std::string> history() const;

    Services services;
    SP<TextBuffer> buffer;
    SP<TextBufferSelection> selection;
    std::string heard; // "m" for every call of a modified callback, and "s" for the selection's
};

// The command string that types these characters.
std::string typing(const std::string& characters);
