#include "Recognition/ocr/LettersBelowDots.h"

#include "Recognition/ocr/CharRecognizer.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// By the height of small letters
constexpr double NarrowestUmlaut = 0.7, WidestUmlaut = 1.3;
constexpr double NarrowestRest = 0.2;
constexpr int MarginOfDots = 8;             // widths of the letter
constexpr double FarthestFromMiddle = 0.12; // the dots, by the width of their letter

/// The part of a glyph that stands in the middle below two dots, at its left or right end; empty without dots.
CRect FindLetterBelowDots(const CCharRecognizer& recognizer, const CRect& glyph, int smallHeight)
{
    CRect best;
    double least = FarthestFromMiddle;
    const int widest = std::min(glyph.Width(), int(WidestUmlaut * smallHeight));
    for (int width = int(NarrowestUmlaut * smallHeight); width <= widest; ++width)
        for (const int left : {glyph.left, glyph.right - width}) {
            const CRect letter(left, glyph.bottom - smallHeight, left + width, glyph.bottom);
            MarkAbove mark = recognizer.MarkAboveLetter(letter);
            if (mark.kind != MarkAbove::TwoDots) { // the arm of an "f" may reach over the edge of the letter
                CRect middle = letter;
                middle.Grow(-width / MarginOfDots, 0);
                mark = recognizer.MarkAboveLetter(middle);
            }
            if (mark.kind == MarkAbove::TwoDots && std::abs(mark.place - 0.5) < least) {
                least = std::abs(mark.place - 0.5);
                best = letter;
            }
        }
    return best;
}

CString ReadPart(CCharRecognizer& recognizer, const CRect& part)
{
    const CString text = recognizer.ReadReference(part);
    return text.IsEmpty() ? recognizer.LikeliestAt(part) : text;
}

const char* UmlautOf(const CString& letter)
{
    return letter == "a" ? "ä" : letter == "o" ? "ö" : letter == "u" ? "ü" : nullptr;
}

} // namespace

bool CutBelowDots(CCharRecognizer& recognizer, SymbolList& symbols, size_t index, int smallHeight)
{
    const CRect glyph = symbols[index].rect;
    const CRect letter = FindLetterBelowDots(recognizer, glyph, smallHeight);
    const char* const umlaut = letter.IsEmpty() ? nullptr : UmlautOf(ReadPart(recognizer, letter));
    if (umlaut == nullptr)
        return false;
    SymbolResult& symbol = symbols[index];
    symbol.Recognized = umlaut;
    symbol.Group = SymbolGroup::Recognized;
    symbol.Alternative.Clear();
    symbol.Guess.Clear();
    symbol.rect = letter;
    symbol.isSure = false;
    const bool isFirst = letter.left == glyph.left;
    const CRect rest(isFirst ? letter.right : glyph.left, glyph.top, isFirst ? glyph.right : letter.left, glyph.bottom);
    if (rest.Width() < NarrowestRest * smallHeight)
        return true;
    SymbolResult neighbour = symbol;
    neighbour.rect = recognizer.InkIn(rest);
    neighbour.Recognized = ReadPart(recognizer, neighbour.rect);
    symbols.insert(symbols.begin() + long(index) + isFirst, neighbour);
    return true;
}

} // namespace vx
