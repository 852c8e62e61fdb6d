#include "zuradev/ui/text/layout/place_finder.h"

void PlaceFinder::TokenPieces::startToken(zevur::usubstring text, point pen)
{
    pieces.assign(1, { pen, pen.x, text.substr(0, 0) });
    current = measured = 0;
    width = 0;
}

point PlaceFinder::TokenPieces::endBefore(const wchar_t* character)
{
    for (; current + 1 < pieces.size() && pieces[current + 1].text.begin() < character; ++current)
    {
        measured = 0;
        width = 0;
    }
    const auto& [start, xEnd, text] = pieces[current];
    if (character >= text.end())
        return { xEnd, start.y };
    for (; text.begin() + measured < character; ++measured)
        width += font->charWidth(text.begin()[measured]);
    return { start.x + width, start.y };
}

std::optional<point> PlaceFinder::TokenPieces::startAt(const wchar_t* character) const
{
    const size_t next = current + 1;
    return next < pieces.size() && pieces[next].text.begin() == character ? std::optional(pieces[next].start)
                                                                          : std::nullopt;
}

PlaceFinder::PlaceFinder(const TokenSequence& text, unsigned layout)
    : text(text), layout(layout), fontLayout(text.layoutInfo(layout).fontLayout), pieces(fontLayout.font),
      wrapper(text.layoutInfo(layout), text.widthFont(), pieces)
{}

point PlaceFinder::find(int64_t offset, double xpos)
{
    return findRowTop(offset, xpos) + point{ 0, std::max(0.0f, fontLayout.linePaddingTop) };
}

point PlaceFinder::findRowTop(int64_t offset, double xpos)
{
    if (offset >= text.size())
        return { text.tokens().last()->layouts[layout].end.x, text.tokens().root()->layouts[layout].total().height };

    goToToken(offset);
    const wchar_t* character = (*buffer)[index].text().begin() + (offset - tokenStart);
    const point rowTop = { 0, fontLayout.linePaddingTop };
    const point end = pieces.endBefore(character) - rowTop;
    if (xpos == SelectionRegion::noXpos)
        return end;
    const point start = pieces.startAt(character).value_or(end + rowTop) - rowTop;
    return start.y != end.y && std::abs(start.x - xpos) < std::abs(end.x - xpos) ? start : end;
}

void PlaceFinder::goToToken(int64_t offset)
{
    if (offset < std::exchange(reached, offset) || offset >= bufferEnd)
    {
        tokenStart = 0;
        line = {};
        text.summarise(offset, *this);
    }
    while (offset >= tokenStart + (*buffer)[index].length())
        passToken((*buffer)[index]);
    layOutToken();
}

void PlaceFinder::passSubtree(const TokenBuffer& node)
{
    line.top += node.layouts[layout].total().height;
    tokenStart += node.totalCharacters();
}

void PlaceFinder::passBuffer(const TokenBuffer& node)
{
    line.top += node.layouts[layout].own.height;
    tokenStart += node.characters;
}

void PlaceFinder::foundBuffer(const TokenBuffer& node)
{
    const BufferLayout& extents = node.layouts[layout];
    mayPassLines = !extents.own.wrapped && !extents.own.folded;
    buffer = &node;
    bufferEnd = tokenStart + node.characters;
    index = laidOut = 0;
    wrapper.resume(extents.start, line.top, tokenStart, node);
}

void PlaceFinder::passToken(const Token& token)
{
    tokenStart += token.length();
    ++index;
    if (mayPassLines && token.isNewline())
        line = { index, tokenStart, line.top + fontLayout.lineAdvance() };
}

void PlaceFinder::layOutToken()
{
    if (laidOut < line.index)
    {
        wrapper.resume(WrapState(), line.top, line.offset, *buffer, line.index);
        laidOut = line.index;
    }
    for (; laidOut <= index; ++laidOut)
    {
        const Token& token = (*buffer)[laidOut];
        pieces.startToken(token.text(), { wrapper.state.x, wrapper.textTop() });
        wrapper.processToken(&token);
    }
}
