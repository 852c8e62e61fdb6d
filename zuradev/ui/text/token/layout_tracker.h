#pragma once

#include "zuradev/ui/text/style/styler.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/token_table.h"

// What all token buffers of a document share, and need in order to be laid out: its grammar, tokens and colour scheme.
class LayoutTracker
{
public:
    LayoutTracker(const LayoutTracker&) = delete;
    virtual ~LayoutTracker() = default;

    const SP<NewSyntax>& syntax() const { return syntax_; }
    const SP<Styler>& styler() const { return styler_; }
    const TokenTable& tokenTable() const { return tokenTable_; }

protected:
    // Plain text in the built-in colours.
    LayoutTracker();

    SP<NewSyntax> syntax_; // owns the scopes and states that the tokens point to
    SP<Styler> styler_;
    TokenTable tokenTable_;
};
