// The few threads on which documents are read.
#pragma once

#include <functional>

class NewSyntax;

// Reads wait for this call, so that the documents of a session do not compete with the start of the program.
void begin_reading_files();

// Reads begin in the order in which they were queued.
void queueRead(std::function<void()> read);

// Waits until no other reader has the turn of that grammar, and holds it. Two that lex with one grammar at the same
// time spend so long handing its mutex back and forth that they take longer than one after the other.
class GrammarTurn
{
public:
    explicit GrammarTurn(const NewSyntax* grammar);
    GrammarTurn(GrammarTurn&&) = delete;
    ~GrammarTurn();

private:
    const NewSyntax* grammar;
};
