// The signs of chord symbols: what is left of worn ones, and those that touch their neighbours.

#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/OcrLineAssembler.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

constexpr const char* Roots = "ABCDEFGc"; // "C" and "c" are told apart later
constexpr int FewestColumnsOfSign = 3;    // pixels
constexpr double NarrowestPair = 1.2;     // of its height: a stroke and the bass behind it

void MakeSign(SymbolResult& symbol, const char* sign)
{
    symbol.Recognized = sign;
    symbol.Group = SymbolGroup::SecondReading;
}

/// What stands close between the root and the "maj" of a chord
void ReadFlatsBeforeMaj(SymbolList::iterator first, SymbolList::iterator end)
{
    std::string text;
    std::for_each(first, end, [&](const SymbolResult& symbol) { text += symbol.Recognized[0]; });
    size_t place = text.find("A*maj");
    if (place == text.npos && (place = text.find("E*maj")) == text.npos)
        return;
    SymbolResult &root = first[long(place)], &sign = first[long(place) + 1];
    if (sign.IsRejected() && sign.rect.left < root.rect.right + sign.rect.Width() / 2)
        MakeSign(sign, "%");
}

/// A flat whose stem has come off its bowl
bool IsBrokenFlat(const SymbolResult& stem, const SymbolResult& bowl)
{
    return stem.Line == bowl.Line && stem.Recognized == "'" && bowl.Recognized == "*" &&
           stem.rect.left >= bowl.rect.left && stem.rect.right <= bowl.rect.right;
}

/// A sharp whose thin strokes have faded: its bars are left behind the root
bool IsFadedSharp(const SymbolResult& root, const SymbolResult& bar, const SymbolResult& other)
{
    const int distance = std::abs(bar.rect.Center().y - other.rect.Center().y);
    const bool areAlike = std::abs(bar.rect.left - other.rect.left) <= 2 &&
                          std::abs(bar.rect.right - other.rect.right) <= 2 && distance > bar.rect.Height() &&
                          2 * distance <= root.rect.Height() && 2 * bar.rect.Height() < root.rect.Height();
    return root.Line == bar.Line && bar.Line == other.Line && areAlike && ContainsAnyOf(root, Roots) &&
           bar.rect.left - root.rect.right <= root.rect.Width() / 2;
}

} // namespace

void COcrLineAssembler::FixSignsOfChords()
{
    for (auto first = symbols.begin(), end = first; first != symbols.end(); first = end) {
        end = EndOfLine(first);
        ReadFlatsBeforeMaj(first, end);
    }
    for (size_t i = 0; i + 1 < symbols.size(); ++i)
        if (IsBrokenFlat(symbols[i], symbols[i + 1])) {
            MakeSign(symbols[i], "%");
            symbols[i].countBlack += symbols[i + 1].countBlack;
            TakeIn(i);
        }
    for (size_t i = 1; i + 1 < symbols.size(); ++i)
        if (IsFadedSharp(symbols[i - 1], symbols[i], symbols[i + 1])) {
            MakeSign(symbols[i], "#");
            TakeIn(i);
        }
    for (size_t i = 1; i < symbols.size(); ++i)
        CutSignsApart(i);
    for (size_t i = 0; i < symbols.size(); ++i)
        if (symbols[i].Recognized == "A" || symbols[i].IsRejected())
            ReadTriangle(i);
}

/// That of "B%△7" looks like the root of a chord of its own. It may have lost its base, too, so a worn "A" is in doubt
/// where it stands in a name.
void COcrLineAssembler::ReadTriangle(size_t index)
{
    SymbolResult& symbol = symbols[index];
    const int room = symbol.rect.Height() / 3;
    const auto isBeside = [&](const SymbolResult& left, const SymbolResult& right) {
        return left.Line == right.Line && right.rect.left - left.rect.right <= room;
    };
    const Triangle triangle = recognizer.TriangleAt(symbol.rect);
    const bool isBehindRoot =
        index > 0 && isBeside(symbols[index - 1], symbol) && ContainsAnyOf(symbols[index - 1], "ABCDEFGc%#m");
    if (triangle == Triangle::Whole && (symbol.IsAccepted() || isBehindRoot))
        MakeSign(symbol, "maj7");
    else if (triangle == Triangle::Doubtful && symbol.IsAccepted() && isBehindRoot && index + 1 < symbols.size() &&
             isBeside(symbol, symbols[index + 1]) && ContainsAnyOf(symbols[index + 1], "79"))
        MakeSign(symbol, "*");
}

/// The character swallows the one behind it.
void COcrLineAssembler::TakeIn(size_t index)
{
    symbols[index].rect.UnionWith(symbols[index + 1].rect);
    symbols.erase(symbols.begin() + long(index) + 1);
}

/// In "F#maj7" the sharp may touch the triangle, which looks like "ff", and in "Bb/D" the stroke its bass. Read as one
/// glyph, they would make another chord.
void COcrLineAssembler::CutSignsApart(size_t index)
{
    const SymbolResult &before = symbols[index - 1], both = symbols[index];
    if (before.Line != both.Line || both.rect.left - before.rect.right > before.rect.Height() / 4)
        return;
    const bool isSharpWithSign = both.Recognized == "ff" && ContainsAnyOf(before, Roots);
    const bool isStrokeWithBass = !both.isSure && both.rect.Width() > NarrowestPair * both.rect.Height() &&
                                  ContainsAnyOf(before, "ABCDEFGc%#m67");
    if (!isSharpWithSign && !isStrokeWithBass)
        return;
    for (int column = both.rect.left + FewestColumnsOfSign; column < both.rect.right - FewestColumnsOfSign; ++column) {
        SymbolResult left = both, right = both;
        left.rect.right = right.rect.left = column;
        left.Recognized = recognizer.ReadReference(left.rect);
        if (left.Recognized != (isSharpWithSign ? "#" : "/"))
            continue;
        right.Recognized = recognizer.ReadReference(right.rect);
        if (right.Recognized.IsEmpty() || right.Recognized.FindAnyOf(isSharpWithSign ? "mos+679" : Roots) != 0)
            continue;
        left.Group = right.Group = SymbolGroup::SecondReading;
        left.Guess = right.Guess = "";
        symbols[index] = left;
        symbols.insert(symbols.begin() + long(index) + 1, right);
        return;
    }
}

} // namespace vx
