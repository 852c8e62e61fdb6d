#pragma once

#include "zuradev/ui/text/layout/token_word_wrapper.h"

class LayoutTracker;
class TokenBuffer;

// Finds the place of an offset in a layout that is up to date. TokenSequence::summarise leads it to the offset's
// token, and foundToken gives the answer.
class LayoutSummary
{
public:
    LayoutSummary(const LayoutTracker& tracker, unsigned layout);

    void passSubtree(const TokenBuffer& node);
    void passBuffer(const TokenBuffer& node);
    void foundBuffer(const TokenBuffer& node);
    void passToken(const Token& token)
    {
        offset += token.length();
        ++index;
        if (mayPassLines && token.isNewline())
        {
            top += fontLayout.lineAdvance();
            line = { index, offset };
        }
    }
    void foundToken(const Token& token, uint32_t offsetInToken);

    // All with the top of their row.
    point viewPoint; // behind what is visible before the offset
    point wrapPoint; // where the offset would stand if the row broke there, or a tab further in code
    point lastPiece; // where the last word or character before the offset begins

private:
    // Keeps the upper corners of the last piece.
    struct RecordingTextRenderer : NullTextRenderer
    {
        void emit(point p, double xEnd, zevur::usubstring)
        {
            left = p;
            right = { xEnd, p.y };
        }

        point left, right;
    };

    struct Place
    {
        uint32_t index; // of the token in the buffer
        int64_t offset;
    };

    const FontLayoutInfo& fontLayout;
    const unsigned layout;
    double top = 0;
    int64_t offset = 0;
    const TokenBuffer* buffer = nullptr;
    uint32_t index = 0;
    Place line{}; // from where on the tokens are laid out: those of other lines make no difference to its last one
    bool mayPassLines = false;
    RecordingTextRenderer recorder;
    TokenWordWrapper<RecordingTextRenderer> wrapper;
};
