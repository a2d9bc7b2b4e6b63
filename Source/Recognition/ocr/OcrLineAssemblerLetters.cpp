// What each character is, by its size, its place in the line and the marks above it

#include "Recognition/ocr/OcrLineAssembler.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/LettersBelowDots.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TinyMarks.h"

#include <algorithm>
#include <cctype>
#include <cmath>

namespace vx {

namespace {

constexpr double LowestLetter = 0.4; // by the mean height of characters
constexpr const char* TallLetters = "QWERTYUIOPASDFGHJKLZXCVBNMqtypdfghklb";
constexpr const char* Descending = "qypjgf)(_";
constexpr const char* LikeTheirCapitals = "cosuvxzw";
constexpr const char* OnBaseline = "abcdehiklmnorstuvwxzABCDEFGHIKLMNOPRSTUVWXYZ";
constexpr const char *RoundAndSmall = "ae", *FlatAndSmall = "mnr"; // the flat ones are a pixel lower
constexpr const char* AlwaysTall = "bdhklABDEFGHIKLMNRTY";
constexpr double HighestSmallLetter = 1.2; // by the height of others; capitals may be lower than an "l"
constexpr int WidestNeighbourhood = 6;     // mean heights of the line's characters
constexpr const char* LikeComma = "'l9y5";
constexpr const char* SmallMarks = "._-',\"";

// By the mean size of the line's characters
constexpr double WidestNarrowGlyph = 0.55, NarrowestWideGlyph = 1.5;

constexpr double LeftmostDotOfMi = 0.6;         // by the width of the "u" that its last two strokes look like
constexpr double RightmostDotOfIm = 0.4;        // by that of its first two
constexpr double WidestArm = 0.3;               // of a capital, by the width of the letter that it reaches over
constexpr double WidestFlat = 0.55;             // of its height
constexpr double HighestExtender = 0.2;         // of the height of small letters, above the baseline
constexpr int TallestCoarsePrint = 16;          // pixels
constexpr double NarrowestTouchingUmlaut = 0.8; // by the height of small letters
constexpr double LowestHyphen = 0.15, HighestHyphen = 0.7; // above the baseline, by the height of small letters
constexpr double NarrowestRoomOfHyphen = 0.3, FarthestLastHyphen = 3; // by the same
constexpr double WholeInk = 0.99; // of all ink in its box; a glyph with less is worth a second look

/// What a letter is when a mark stands above it, between two places of its width. Where an "i" touches its neighbour,
/// the two look like one letter, but the dot tells.
struct MarkedLetter
{
    char letter;
    MarkAbove::Kind mark;
    const char* text;
    double from = 0, to = 1;
};

constexpr MarkedLetter MarkedLetters[] = {
    {'a', MarkAbove::TwoDots, "ä"},
    {'o', MarkAbove::TwoDots, "ö"},
    {'u', MarkAbove::TwoDots, "ü"},
    {'A', MarkAbove::TwoDots, "Ä"},
    {'O', MarkAbove::TwoDots, "Ö"},
    {'U', MarkAbove::TwoDots, "Ü"},
    {'a', MarkAbove::Grave, "à"},
    {'e', MarkAbove::Grave, "è"},
    {'o', MarkAbove::Grave, "ò"},
    {'u', MarkAbove::Grave, "ù"},
    {'a', MarkAbove::Acute, "á"},
    {'e', MarkAbove::Acute, "é"},
    {'o', MarkAbove::Acute, "ó"},
    {'u', MarkAbove::Acute, "ú"},
    {'A', MarkAbove::Grave, "À"},
    {'E', MarkAbove::Grave, "È"},
    {'E', MarkAbove::Acute, "É"},
    {'a', MarkAbove::Circumflex, "â"},
    {'e', MarkAbove::Circumflex, "ê"},
    {'o', MarkAbove::Circumflex, "ô"},
    {'u', MarkAbove::Circumflex, "û"},
    {'A', MarkAbove::Circumflex, "Â"},
    {'E', MarkAbove::Circumflex, "Ê"},
    {'O', MarkAbove::Circumflex, "Ô"},
    {'i', MarkAbove::Circumflex, "î"},
    {'i', MarkAbove::TwoDots, "ï"},
    {'n', MarkAbove::Dot, "ri", 0.6, 0.95},
    {'n', MarkAbove::Dot, "ir", 0.05, 0.35},
    {'h', MarkAbove::Dot, "li", 0.6, 0.95},
    {'n', MarkAbove::Circumflex, "rî", 0.5, 1},
    {'m', MarkAbove::Dot, "ni", 0.7, 0.95},
    {'m', MarkAbove::Circumflex, "nî", 0.6, 1},
    {'m', MarkAbove::Dot, "in", 0.03, 0.25},
};

/// What is left of a thin one when its lowest rows do not count
bool IsShapedLikeComma(const TextLineState& line, const CRect& box)
{
    return line.baseX0 != 0 && IsPlacedLikeComma(line, box) && 2 * box.Height() <= line.lowHeight &&
           box.Width() <= box.Height() && box.top > BaselineAt(line, box.Center().x) - box.Height();
}

/// No apostrophe stands so low, however short the tail of the comma is.
bool IsInLowerHalf(const TextLineState& line, const CRect& box)
{
    return line.baseX0 != 0 && box.Center().y > BaselineAt(line, box.Center().x) - line.lowHeight / 2;
}

/// Before the first letter of a line it looks like a "t" to the networks.
bool IsApostrophe(const TextLineState& line, const SymbolResult& symbol)
{
    const CRect& box = symbol.rect;
    return IsOneOf(symbol, "tlI1fi") && line.lowHeight > 0 && line.baseX0 != 0 && box.Height() > box.Width() &&
           2 * box.Height() <= line.highHeight && box.bottom < BaselineAt(line, box.Center().x) - line.lowHeight / 2;
}

bool IsUnderscore(const TextLineState& line, const CRect& dash)
{
    if (line.baseX0 == 0)
        return dash.bottom > line.baseY0 - 3 * dash.Height();
    // A hyphen may be as heavy as it stands high.
    const double highest = std::min(double(dash.Height()), HighestExtender * line.lowHeight);
    return dash.bottom > BaselineAt(line, dash.Center().x) - highest;
}

bool IsFullStop(const TextLineState& line, const CRect& dot)
{
    if (line.baseX0 != 0)
        return dot.bottom > BaselineAt(line, dot.Center().x) - dot.Height();
    const int y = dot.Center().y;
    return std::abs(y - line.rcLine.Center().y) <= std::abs(y - line.rcLine.bottom) ||
           std::abs(dot.bottom - line.rcLine.bottom) < dot.Height();
}

/// In "Eb/G" the stroke may touch the flat.
bool IsFlatWithNeighbour(const TextLineState& line, const CRect& box)
{
    return box.Height() > line.highHeight && box.Width() > WidestFlat * box.Height();
}

/// Where their feet touch, they look like an "n", but the first one reaches above it, and a dot stands behind that.
bool IsTi(const CCharRecognizer& recognizer, CRect letter)
{
    const int reach = std::max(2, letter.Height() / 5); // The foot of an "r" may begin a little above its line, too.
    const CRect top(letter.left, letter.top - reach, letter.Center().x, letter.top - reach / 2);
    letter.left = letter.Center().x;
    return recognizer.CountReferenceInk(top) >= top.Height() &&
           recognizer.MarkAboveLetter(letter).kind == MarkAbove::Dot;
}

/// Whether there is a mark above the letter behind the end of the "f" whose arm reaches over it.
bool HasMarkBeside(const CCharRecognizer& recognizer, const CRect& f, const CRect& letter)
{
    const CRect room(f.right + 1, letter.top - letter.Height() / 2, letter.right, letter.top - 1);
    const auto hasInk = [&](int x) { return recognizer.CountReferenceInk({x, room.top, x + 1, room.bottom}) > 0; };
    const auto isEmpty = [&](int y) { return recognizer.CountReferenceInk({room.left, y, room.right, y + 1}) == 0; };
    const bool belongsToNext = hasInk(room.right - 1) && hasInk(room.right); // the dot of an "i"
    return recognizer.CountReferenceInk(room) >= SmallestPoint * SmallestPoint && !belongsToNext &&
           (isEmpty(letter.top - 2) || isEmpty(letter.top - 1));
}

/// An arm that touches the mark leaves open what it is, but few others stand there.
void ReadMarkBehindF(CString& letter)
{
    letter.ReplaceAll("a", "ä");
    letter.ReplaceAll("o", "ö");
    letter.ReplaceAll("u", "ü");
    letter.ReplaceAll("e", "é");
    letter.ReplaceAll("n", "ri"); // which touch
}

bool IsTooLowForTallLetter(const TextLineState& line, const CRect& box)
{
    const double capital = line.capitalCount > 1 ? double(line.capitalHeightSum) / line.capitalCount : line.highHeight;
    return box.Height() <= std::ceil(2 * capital / 3);
}

const char* SizeMark(const TextLineState& line, const SymbolResult& symbol)
{
    if (symbol.rect.Width() <= WidestNarrowGlyph * line.meanCharWidth)
        return "~";
    if (symbol.rect.Width() >= NarrowestWideGlyph * line.meanCharWidth)
        return "*";
    return IsBelowBaseline(line, symbol) ? "$" : IsCapitalHeight(line, symbol.rect) ? "^" : "@";
}

} // namespace

/// In small and coarse print they are no more than specks to the engine.
void COcrLineAssembler::FindTinyPoints()
{
    for (size_t i = 0; i < symbols.size(); ++i) {
        const SymbolResult& letter = symbols[i];
        const bool hasNext = i + 1 < symbols.size() && symbols[i + 1].Line == letter.Line;
        const int room = hasNext ? symbols[i + 1].rect.left - letter.rect.right : letter.rect.Height();
        if (!IsOneOf(letter, OnBaseline) || room <= SmallestPoint + 1 ||
            SmallLetterHeight(LineOf(letter)) > TallestCoarsePrint)
            continue;
        const CRect box = FindTinyPoint(recognizer, letter.rect);
        if (box.IsEmpty() || (hasNext && box.right >= symbols[i + 1].rect.left))
            continue;
        SymbolResult point = letter;
        point.rect = box;
        point.Recognized = ".";
        point.isSure = false;
        symbols.insert(symbols.begin() + long(i) + 1, point);
    }
}

/// In fine print, a hyphen of a single row is no more than a speck to the engine.
void COcrLineAssembler::FindThinHyphens()
{
    const auto isThinRest = [](const SymbolResult& symbol) { // no point
        return symbol.IsRejected() && symbol.rect.Height() <= ThinHyphen &&
               symbol.rect.Width() > 2 * symbol.rect.Height();
    };
    for (size_t i = 0; i < symbols.size(); ++i) {
        if (!symbols[i].IsAccepted() || !IsLetterByte(symbols[i].Recognized[0]))
            continue;
        const auto hasNext = [&] { return i + 1 < symbols.size() && symbols[i + 1].Line == symbols[i].Line; };
        while (hasNext() && isThinRest(symbols[i + 1]))
            symbols.erase(symbols.begin() + long(i) + 1);
        const CRect box = FindHyphenBehind(i, hasNext() ? &symbols[i + 1] : nullptr);
        if (box.IsEmpty())
            continue;
        SymbolResult hyphen = symbols[i];
        hyphen.rect = box;
        hyphen.Recognized = "-";
        hyphen.isSure = false;
        hyphen.iItalic = 0;
        symbols.insert(symbols.begin() + long(i) + 1, hyphen);
    }
}

/// Where it touches the next letter, it is cut off that one.
CRect COcrLineAssembler::FindHyphenBehind(size_t letter, SymbolResult* next) const
{
    const TextLineState line = LineAround(letter);
    const int size = SmallLetterHeight(line), left = symbols[letter].rect.right;
    const int gap = next != nullptr ? next->rect.left - left : int(FarthestLastHyphen * size);
    if (gap <= 0)
        return {};
    const double baseline = BaselineAt(line, left);
    const CRect room(left, int(baseline - HighestHyphen * size), left + gap, int(baseline - LowestHyphen * size));
    CRect box;
    if (gap >= NarrowestRoomOfHyphen * size)
        box = FindThinHyphen(recognizer, room);
    if (box.IsEmpty() && next != nullptr && IsLetterByte(next->Recognized[0])) {
        box = FindStuckHyphen(recognizer, next->rect, room.top, room.bottom);
        next->rect.left += box.Width();
        if (!box.IsEmpty())
            box = recognizer.InkIn(box);
    }
    return box;
}

/// The networks see an "i" below each of the two dots, and we a wide letter, or a tall one that holds the dots.
void COcrLineAssembler::ReadTouchingUmlauts()
{
    for (size_t i = 0; i < symbols.size(); ++i) {
        const int size = SmallLetterHeight(LineAround(i));
        const bool hasSecond = i + 1 < symbols.size() && symbols[i + 1].Line == symbols[i].Line &&
                               symbols[i].Recognized == "i" && symbols[i + 1].Recognized == "i" &&
                               symbols[i + 1].rect.left <= symbols[i].rect.right;
        if (!hasSecond &&
            (!HoldsText(symbols[i]) || symbols[i].isSure || symbols[i].rect.Width() < NarrowestTouchingUmlaut * size))
            continue;
        const SymbolResult first = symbols[i], second = hasSecond ? symbols[i + 1] : SymbolResult();
        if (hasSecond) {
            symbols[i].rect.UnionWith(second.rect);
            symbols.erase(symbols.begin() + long(i) + 1);
        }
        if (CutBelowDots(recognizer, symbols, i, size))
            continue;
        symbols[i] = first;
        if (hasSecond)
            symbols.insert(symbols.begin() + long(i) + 1, second);
    }
}

bool COcrLineAssembler::TouchesNext(size_t index) const
{
    return index + 1 < symbols.size() && symbols[index + 1].Line == symbols[index].Line &&
           symbols[index + 1].rect.left <= symbols[index].rect.right + 1;
}

/// Where an "f" touches the accent of the next letter, as in "Lefèvre", it looks like a capital.
bool COcrLineAssembler::IsSmallF(size_t index) const
{
    const auto isSmall = [&](size_t other) {
        return other < symbols.size() && symbols[other].Line == symbols[index].Line &&
               std::islower(uint8_t(symbols[other].Recognized[0])) != 0;
    };
    return symbols[index].Recognized == "F" && !symbols[index].isSure && isSmall(index - 1) && isSmall(index + 1) &&
           symbols[index + 1].rect.left < symbols[index].rect.right;
}

/// The line of a character, as its nearest neighbours see it: what stands in one line may be of several sizes, and a
/// little higher or lower.
TextLineState COcrLineAssembler::LineAround(size_t index) const
{
    TextLineState line = LineOf(symbols[index]);
    const int reach = WidestNeighbourhood * line.meanCharHeight;
    const auto isNear = [&](size_t other) {
        return other < symbols.size() && symbols[other].Line == line.nLine &&
               std::abs(symbols[other].rect.Center().x - symbols[index].rect.Center().x) <= reach;
    };
    const auto find = [&](int step, const char* letters) {
        size_t other = index + size_t(step);
        while (isNear(other) && !IsOneOf(symbols[other], letters))
            other += size_t(step);
        return isNear(other) ? &symbols[other].rect : nullptr;
    };
    const CRect *const before = find(-1, OnBaseline), *const behind = find(1, OnBaseline);
    if (const CRect* const first = before != nullptr ? before : behind) {
        line.baseX0 = first->Center().x;
        line.baseY0 = first->bottom;
        line.baseX1 = 0;
    }
    if (before != nullptr && behind != nullptr) {
        line.baseX1 = behind->Center().x;
        line.baseY1 = behind->bottom;
    }

    // How high small and tall letters are, as far as a neighbour tells
    const auto heightOf = [&](const char* letters) {
        // An "a" that nobody is sure of may still hold the dots above it, or be a quotation mark.
        for (const bool mustBeSure : {true, false})
            for (const int step : {-1, 1})
                for (size_t other = index + size_t(step); isNear(other); other += size_t(step))
                    if (IsOneOf(symbols[other], letters) && (symbols[other].isSure || !mustBeSure))
                        return symbols[other].rect.Height();
        return 0;
    };
    const int round = heightOf(RoundAndSmall), flat = heightOf(FlatAndSmall);
    const int small = round > 0 ? round : flat;
    if (const int tall = heightOf(AlwaysTall); small > 0 || tall > 0) {
        line.smallHeight = small;
        line.isSmallHeightFlat = round == 0;
        line.lowHeight = small > 0 ? small : int(SmallLetterShare * tall);
        line.highHeight = tall > 0 ? tall : int(small / SmallLetterShare);
        line.capitalCount = 0;
    }
    return line;
}

void COcrLineAssembler::CorrectSymbolClass(const TextLineState& line, SymbolResult& symbol)
{
    CString& text = symbol.Recognized;
    const CRect& box = symbol.rect;
    if (text == "-" && IsUnderscore(line, box))
        text = "_";
    const bool isUnreadable =
        (text == "." && !IsFullStop(line, box)) || (text == "%" && IsFlatWithNeighbour(line, box));
    if (isUnreadable)
        symbol.Group = SymbolGroup::Rejected;

    if (symbol.IsRejected() && IsShapedLikeComma(line, box)) {
        text = ",";
        symbol.Group = SymbolGroup::SecondReading;
    }
    else if (symbol.IsRejected()) {
        text = SizeMark(line, symbol);
    }
    else if (((text + symbol.Alternative).FindAnyOf(LikeComma) >= 0 && IsPlacedLikeComma(line, box)) ||
             (text == "'" && IsInLowerHalf(line, box))) {
        text = ",";
    }
    else if (IsApostrophe(line, symbol)) {
        text = "'";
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
        const int smallHeight = line.smallHeight + (line.isSmallHeightFlat && ContainsAnyOf(symbol, "cos"));
        if (line.smallHeight > 0 ? box.Height() > HighestSmallLetter * smallHeight : IsCapitalHeight(line, box)) {
            if (ContainsAnyOf(symbol, LikeTheirCapitals))
                text.ToUpper();
            text.ReplaceAll("ö", "Ö");
            text.ReplaceAll("ü", "Ü");
        }
        else if (text == "D" && line.smallHeight > 0) { // an upright "o" of a bold face
            text = "o";
        }
    }
}

/// With the ink in its box that is not its own.
void COcrLineAssembler::ReadAgain(SymbolResult& symbol)
{
    if (WholeInk * recognizer.CountReferenceInk(symbol.rect) <= symbol.countBlack)
        return;
    const CString text = recognizer.ReadReference(symbol.rect);
    if (text.IsEmpty() || text == symbol.Recognized)
        return;
    symbol.Recognized = text;
    symbol.isSure = false;
}

/// The "f" before a letter whose arm reaches over it. With a dot of that letter it looks like "fi", but those never
/// reach over the next one.
const SymbolResult* COcrLineAssembler::FindArmAbove(size_t index)
{
    if (index == 0 || symbols[index - 1].Line != symbols[index].Line)
        return nullptr;
    SymbolResult& before = symbols[index - 1];
    const int overlap = before.rect.right - symbols[index].rect.left;
    if (before.Recognized == "fi" && 4 * overlap > symbols[index].rect.Width())
        before.Recognized = "f";
    return IsOneOf(before, "f") && overlap > 0 ? &before : nullptr;
}

void COcrLineAssembler::ReadMarkAbove(const TextLineState& line, size_t index)
{
    SymbolResult& symbol = symbols[index];
    if (symbol.Recognized == "." && HasStrokeAbove(recognizer, symbol.rect)) {
        symbol.Recognized = "!";
        return;
    }
    const int baseline = int(BaselineAt(line, symbol.rect.Center().x));
    const bool isRaisedStroke =
        3 * symbol.rect.Width() <= symbol.rect.Height() && symbol.rect.bottom + SmallestPoint < baseline;
    if ((IsOneOf(symbol, "lI1'") || isRaisedStroke) && HasDotBelow(recognizer, symbol.rect, baseline)) {
        symbol.Recognized = 2 * symbol.rect.Height() < SmallLetterHeight(line) ? ":" : "!";
        return;
    }
    if (!IsOneOf(symbol, "aeiouAEOUnhm"))
        return;
    CRect letter = symbol.rect;
    const SymbolResult* const f = FindArmAbove(index);
    if (f != nullptr)
        symbol.Recognized.ToLower();
    if (f != nullptr || IsOneOf(symbol, "aeinm")) // the box may hold what stands above it
        letter.top = std::max(letter.top, letter.bottom - SmallLetterHeight(line));
    if (f != nullptr && HasMarkBeside(recognizer, f->rect, letter)) {
        ReadMarkBehindF(symbol.Recognized);
        return;
    }
    if (IsOneOf(symbol, "n") && IsTi(recognizer, letter)) {
        symbol.Recognized = "ti";
        return;
    }
    MarkAbove mark = recognizer.MarkAboveLetter(letter);
    if (IsOneOf(symbol, "h") && mark.kind == MarkAbove::None) { // its arch may be an "i", whose dot is no higher
        letter.top = std::max(letter.top, letter.bottom - SmallLetterHeight(line));
        letter.left = letter.Center().x;
        mark = recognizer.MarkAboveLetter(letter);
        mark.place = (1 + mark.place) / 2;
    }
    if (IsOneOf(symbol, "u") && mark.kind == MarkAbove::Dot && mark.place >= LeftmostDotOfMi && index > 0 &&
        IsOneOf(symbols[index - 1], "n") && TouchesNext(index - 1)) {
        symbols[index - 1].Recognized = "m";
        symbol.Recognized = "i";
        return;
    }
    if (IsOneOf(symbol, "u") && mark.kind == MarkAbove::Dot && mark.place <= RightmostDotOfIm && TouchesNext(index) &&
        IsOneOf(symbols[index + 1], "n")) {
        symbol.Recognized = "i";
        symbols[index + 1].Recognized = "m";
        return;
    }
    const bool isArmOfF = f != nullptr && mark.kind == MarkAbove::Circumflex;
    const bool isArmOfCapital = index > 0 && IsOneOf(symbols[index - 1], "FTVWY") && mark.place < WidestArm &&
                                symbols[index - 1].rect.right > letter.left;
    if (isArmOfF || isArmOfCapital) // which look like accents
        return;
    const auto row = std::find_if(std::begin(MarkedLetters), std::end(MarkedLetters), [&](const MarkedLetter& each) {
        return each.letter == symbol.Recognized[0] && each.mark == mark.kind && mark.place >= each.from &&
               mark.place <= each.to;
    });
    if (row != std::end(MarkedLetters))
        symbol.Recognized = row->text;
}

} // namespace vx
