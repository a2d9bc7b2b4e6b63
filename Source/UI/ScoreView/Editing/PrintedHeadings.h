#pragma once

namespace vx {

class CEditTransaction;
class CPart;
class CTextChunk;
class ScoreDrawContext;
struct TextData;

/// Title and composer of music that was read from a page: texts like any other, above the first line.
struct PrintedHeadings
{
    CTextChunk* title = nullptr;    ///< The largest of those in the middle.
    CTextChunk* composer = nullptr; ///< The highest of those at the right.
};

PrintedHeadings FindPrintedHeadings(const CPart& part, const ScoreDrawContext& context);

/// Above the music of a page, a text in the middle stays there, and one at the right keeps its end.
void ChangeTextInPlace(CEditTransaction& transaction, CTextChunk& chunk, const TextData& text,
                       const ScoreDrawContext& context);

} // namespace vx
