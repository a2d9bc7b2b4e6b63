// From the characters of a line to its words.

#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/OcrLineAssembler.h"
#include "Recognition/ocr/Umlauts.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <numeric>

namespace vx {

namespace {

using Symbol = SymbolList::iterator;

constexpr const char* TallLetters = "QWERTYUIOPASDFGHJKLZXCVBNMqtypdfghklb";
constexpr const char* Descending = "qypjgf)(";
constexpr const char* LikeTheirCapitals = "cosuvxzw";
constexpr const char* LikeComma = "'l9y5";
constexpr const char* SmallMarks = "._-',";
constexpr const char* WordSigns = "%&?!/=();:-_"; // each is a word even by itself

// By the mean size of the line's characters
constexpr double WidestNarrowGlyph = 0.55, NarrowestWideGlyph = 1.5;
constexpr double HighestComma = 0.8, LowestLetter = 0.4;

constexpr double CommaDescent = 0.3; // of its height
constexpr double WholeInk = 0.99;    // of all ink in its box; a glyph with less is worth a second look

// A gap between these shares of the mean width cuts a word when it is so many times the usual gap.
constexpr double NarrowestSpace = 0.3, WidestLetterGap = 0.8;
constexpr double SpaceBeforeCapital = 1.3, SpaceAtHyphen = 1.4, SpaceBeforeColon = 2.8, UsualSpace = 1.9;

bool IsPlacedLikeComma(const TextLineState& line, const CRect& box)
{
    return box.Height() <= HighestComma * line.meanCharHeight &&
           box.bottom > BaselineAt(line, box.Center().x) + CommaDescent * box.Height();
}

bool IsUnderscore(const TextLineState& line, const CRect& dash)
{
    return line.baseX1 != 0 ? dash.bottom > BaselineAt(line, dash.Center().x) - dash.Height()
                            : dash.bottom > line.baseY0 - 3 * dash.Height();
}

bool IsFullStop(const TextLineState& line, const CRect& dot)
{
    if (line.baseX0 != 0)
        return dot.bottom > BaselineAt(line, dot.Center().x) - dot.Height();
    const int y = dot.Center().y;
    return std::abs(y - line.rcLine.Center().y) <= std::abs(y - line.rcLine.bottom) ||
           std::abs(dot.bottom - line.rcLine.bottom) < dot.Height();
}

const char* SizeMark(const TextLineState& line, const SymbolResult& symbol)
{
    if (symbol.rect.Width() <= WidestNarrowGlyph * line.meanCharWidth)
        return "~";
    if (symbol.rect.Width() >= NarrowestWideGlyph * line.meanCharWidth)
        return "*";
    return IsBelowBaseline(line, symbol) ? "$" : IsCapitalHeight(line, symbol.rect) ? "^" : "@";
}

bool IsTooLowForTallLetter(const TextLineState& line, const CRect& box)
{
    const double capital = line.capitalCount > 1 ? double(line.capitalHeightSum) / line.capitalCount : line.highHeight;
    return box.Height() <= std::ceil(2 * capital / 3);
}

/// The larger of the mean and the median.
double UsualGap(Symbol first, Symbol end)
{
    std::vector<int> gaps;
    for (Symbol symbol = first + 1; symbol != end; ++symbol)
        gaps.push_back(std::max(0, symbol->rect.left - symbol[-1].rect.right));
    std::sort(gaps.begin(), gaps.end());
    const double median = (gaps[(gaps.size() - 1) / 2] + gaps[gaps.size() / 2]) / 2.0;
    return std::max(median, std::accumulate(gaps.begin(), gaps.end(), 0.0) / double(gaps.size()));
}

/// Bare strokes count double.
double MeanWidth(Symbol first, Symbol end)
{
    double sum = 0;
    for (Symbol symbol = first; symbol != end; ++symbol)
        sum += symbol->rect.Width() * (ContainsAnyOf(*symbol, "ji1l") ? 2 : 1);
    return sum / double(end - first);
}

/// A capital behind a small letter, which it rarely is within a word.
bool BeginsAnew(const SymbolResult& before, const SymbolResult& symbol)
{
    return std::islower(uint8_t(before.Recognized[0])) != 0 && std::isupper(uint8_t(symbol.Recognized[0])) != 0;
}

/// The first character behind a gap that is wide among these; the end when there is none.
Symbol FindSpace(Symbol first, Symbol end)
{
    if (end - first < 2)
        return end;
    const double usualGap = UsualGap(first, end), width = MeanWidth(first, end);
    Symbol before = first; // the one that reaches furthest
    for (Symbol symbol = first + 1; symbol != end; ++symbol) {
        const int gap = std::max(0, symbol->rect.left - before->rect.right);
        const double space = BeginsAnew(*before, *symbol)                                   ? SpaceBeforeCapital
                             : symbol->Recognized[0] == '-' || before->Recognized[0] == '-' ? SpaceAtHyphen
                             : ContainsAnyOf(*symbol, ":!")                                 ? SpaceBeforeColon
                                                                                            : UsualSpace;
        if (gap >= NarrowestSpace * width && (gap > WidestLetterGap * width || gap > space * usualGap))
            return symbol;
        if (symbol->rect.right > before->rect.right)
            before = symbol;
    }
    return end;
}

/// Rejected characters are left out, except the first.
SymbolResult JoinWord(const TextLineState& line, Symbol first, Symbol end)
{
    SymbolResult word = *first;
    for (Symbol symbol = first + 1; symbol != end; ++symbol) {
        if (symbol->rect.right <= word.rect.right)
            continue;
        if (symbol->IsAccepted())
            word.Merge(*symbol);
        else if (symbol->Alternative.FindAnyOf("l19y5") >= 0 && IsPlacedLikeComma(line, symbol->rect))
            word.AppendText(",", *symbol);
    }
    return word;
}

bool IsLetter(char byte) { return std::isalpha(uint8_t(byte)) != 0; }

/// Among digits "O" is a zero and a stroke a one; among letters a one is a stroke, and among capitals that is an "I".
void ReadByCompany(CString& word)
{
    if (word.GetLength() < 2)
        return;
    const bool isNumber = word.FindAnyOf("123456789") >= 0 && word.LeadingRunIn("0123456789oOlI().,-") == word;
    if (isNumber)
        word.ReplaceChar('o', '0');
    if (isNumber || word.FindAnyOf("234567890") >= 0) {
        word.ReplaceChar('O', '0');
        word.ReplaceChar('l', '1');
        word.ReplaceChar('I', '1');
    }
    for (int i = 1; i + 1 < word.GetLength(); ++i)
        if (word[i] == '1' && IsLetter(word[i - 1]) && IsLetter(word[i + 1]))
            word = word.Left(i) + "l" + word.MidFrom(i + 1);
    if (word.FindAnyOf("qwertyuiopkjhgfdsazxcvbnm") < 0 && word.Find("ll") < 0)
        word.ReplaceChar('l', 'I');
}

} // namespace

void COcrLineAssembler::BuildWords()
{
    for (SymbolResult& symbol : symbols) {
        CorrectSymbolClass(LineOf(symbol), symbol);
        GermanLetterToUtf8(symbol.Recognized);
    }
    for (Symbol first = symbols.begin(), end = first; first != symbols.end(); first = end) {
        end = EndOfLine(first);
        SplitWords(first, end);
    }
}

void COcrLineAssembler::CorrectSymbolClass(const TextLineState& line, SymbolResult& symbol)
{
    CString& text = symbol.Recognized;
    const CRect& box = symbol.rect;
    if (text == "-" && IsUnderscore(line, box))
        text = "_";
    if (text == "." && !IsFullStop(line, box))
        text = RejectMark;

    if (symbol.IsRejected()) {
        text = SizeMark(line, symbol);
    }
    else if ((text + symbol.Alternative).FindAnyOf(LikeComma) >= 0 && IsPlacedLikeComma(line, box)) {
        text = ",";
    }
    else if (box.Height() < LowestLetter * line.meanCharHeight && !ContainsAnyOf(symbol, SmallMarks)) {
        text = RejectMark;
    }
    else {
        if ((ContainsAnyOf(symbol, TallLetters) && IsTooLowForTallLetter(line, box)) ||
            (!ContainsAnyOf(symbol, Descending) && IsBelowBaseline(line, symbol)))
            ReadAgain(symbol);
        if (text == "p" && line.nChar > 1 && !IsBelowBaseline(line, symbol))
            text = "P";
        if (ContainsAnyOf(symbol, LikeTheirCapitals) && IsCapitalHeight(line, box))
            text.ToUpper();
    }
}

/// With the ink in its box that is not its own.
void COcrLineAssembler::ReadAgain(SymbolResult& symbol)
{
    if (WholeInk * recognizer.CountReferenceInk(symbol.rect) <= symbol.countBlack)
        return;
    if (const CString text = recognizer.ReadReference(symbol.rect); !text.IsEmpty())
        symbol.Recognized = text;
}

/// What counts as a wide gap is measured anew in each part.
void COcrLineAssembler::SplitWords(Symbol first, Symbol end)
{
    for (Symbol space; (space = FindSpace(first, end)) != end; first = space)
        SplitWords(first, space);
    SymbolResult word = JoinWord(LineOf(*first), first, end);
    if (word.IsRejected())
        return;
    ReadByCompany(word.Recognized);
    if (HoldsText(word) || ContainsAnyOf(word, WordSigns))
        results.words.push_back(word);
}

} // namespace vx
