#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

/// A line of text while its characters are collected from left to right: what they have told of its sizes and its
/// baseline so far. Its rectangle has the top and bottom of the last character of ordinary size, and nChar counts
/// those.
struct TextLineState : LineInfo
{
    // The heights of its letters fall into two clusters, of small and of tall ones; 0 is an empty cluster.
    int lowHeight = 0, highHeight = 0;
    int lowCount = 0, highCount = 0;
    int capitalHeightSum = 0, capitalCount = 0; ///< of letters that can only be capitals
    int meanCharWidth = 0, meanCharHeight = 0;
    int smallHeight = 0;            ///< of a letter nearby that is small whatever its shape; 0 when there is none
    bool isSmallHeightFlat = false; ///< that letter is not round, so a round one is a pixel higher
    SymbolResult lastSymbol;        ///< the last accepted one, or else the first

    // Two points of the baseline, under characters without a descender; an x of 0 is no point.
    int baseX0 = 0, baseY0 = 0;
    int baseX1 = 0, baseY1 = 0;
};

/// Whether the text that was read holds any character of the set.
inline bool ContainsAnyOf(const SymbolResult& symbol, const char* set) { return symbol.Recognized.FindAnyOf(set) >= 0; }

TextLineState StartLine(const SymbolResult& first); ///< the caller numbers it
/// Gives the symbol the line's number. A small upright stroke at the line's top or bottom becomes "'" or ",".
void AddSymbolToLine(TextLineState& line, SymbolResult& symbol);

int TextHeight(const TextLineState& line); ///< of its capitals
LineInfo InfoOfLine(const TextLineState& line);

double BaselineAt(const TextLineState& line, int x);
bool IsBelowBaseline(const TextLineState& line, const SymbolResult& symbol);
bool IsCapitalHeight(const TextLineState& line, const CRect& rect);
bool HasManyCapitals(const TextLineState& line); ///< as chords have
bool IsPlacedLikeComma(const TextLineState& line, const CRect& box);

constexpr double SmallLetterShare = 0.7; ///< of the height of tall ones
int SmallLetterHeight(const TextLineState& line);

} // namespace vx
