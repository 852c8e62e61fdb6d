// The few threads on which documents are read.
#pragma once

#include <functional>

class NewSyntax;

// Reads wait for this call, so that the documents of a session do not compete with the start of the program.
void begin_reading_files();

// Reads begin in the order in which they were queued. A read that answers a grammar waits for its GrammarTurn, and is
// called again when that is free. Meanwhile its thread serves others, or some long files would hold up all short ones.
void queueRead(std::function<const NewSyntax*()> read);

// The right to lex a long file with a grammar, which one reader has at a time: two would spend so long handing its
// mutex back and forth that they take longer than one after the other.
class GrammarTurn
{
public:
    explicit GrammarTurn(const NewSyntax* grammar);
    GrammarTurn(GrammarTurn&&) = delete;
    ~GrammarTurn();

    // False when another reader has the right. Without a grammar there is nothing to wait for.
    bool isHeld() const { return held; }

private:
    const NewSyntax* const grammar;
    const bool held;
};
