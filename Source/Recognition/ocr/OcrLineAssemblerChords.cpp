// The signs of chord symbols: what is left of worn ones, and those that touch their neighbours.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/OcrLineAssembler.h"
#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int FewestColumnsOfSign = 3; // pixels
constexpr int MostTouchingParts = 3;
constexpr double NarrowestSign = 0.3; // by the height of the glyph that holds it
constexpr double NarrowestPair = 1.2; // of its height: a stroke and the bass behind it
constexpr double NarrowestPart = 0.5; // likewise, of a glyph that cannot be read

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
    return root.Line == bar.Line && bar.Line == other.Line && areAlike && ContainsAnyOf(root, ChordRootsAsRead) &&
           bar.rect.left - root.rect.right <= root.rect.Width() / 2;
}

bool IsOneOf(const CString& text, const char* set) { return text.GetLength() == 1 && text.FindAnyOf(set) == 0; }

/// Of the parts that are printed so close that they touch
bool MayFollowInName(const CString& before, const CString& part)
{
    if (before.IsEmpty())
        return IsOneOf(part, ChordRootsAsRead);
    return before.GetLength() == 1 && MayFollowInChord(before[0], part[0]); // which may be a "maj7"
}

/// Nothing but parts of names looks so beside others.
bool MayBeSeveralParts(const SymbolResult& glyph, const CString& before, const CString& after, bool isTall)
{
    const CString& text = glyph.Recognized;
    const CRect& box = glyph.rect;
    const bool isBehindPart = before.FindAnyOf("ABCDEFGc%#bm679") >= 0;
    const bool isWide = !glyph.isSure && box.Width() > NarrowestPair * box.Height() && isBehindPart;
    const bool isLikeBass = (text == "m" || text == "rn" || text == "ffi") && isTall && isBehindPart;
    const bool isUnread =
        (glyph.IsRejected() || (!glyph.isSure && IsOneOf(text, "qWwh"))) && box.Width() > NarrowestPart * box.Height();
    const bool isRootWithSharp =
        text.GetLength() == 2 && IsOneOf(text.Left(1), ChordRootsAsRead) && text.Right(1) == "#";
    const bool isBehindRoot = IsOneOf(before, ChordRootsAsRead),
               isSignBeforeBass = IsOneOf(text, "%#") && IsOneOf(after, ChordRootsAsRead);
    return isWide || isLikeBass || isUnread || isRootWithSharp || (isBehindRoot && (text == "ff" || isSignBeforeBass));
}

/// Where the least ink joins them, and so that they make a part of a name between what stands beside them; else empty.
SymbolList CutIntoParts(CCharRecognizer& recognizer, const SymbolResult& whole, const CString& before,
                        const CString& after, int most)
{
    const auto partAt = [&](int left, int right) {
        SymbolResult part = whole;
        const SymbolResult piece = recognizer.ReadPiece({left, whole.rect.top, right, whole.rect.bottom});
        part.rect = piece.rect;
        // A stroke may hold the foot of its neighbour.
        const bool isWornStroke = piece.Recognized.IsEmpty() && piece.Alternative == "/";
        part.Recognized = isWornStroke ? piece.Alternative : piece.Recognized;
        if (!IsOneOf(part.Recognized, "/i") && part.rect.Width() < NarrowestSign * whole.rect.Height())
            part.Recognized = "";
        part.Group = SymbolGroup::SecondReading;
        part.Guess = part.Alternative = "";
        part.isSure = false;
        return part;
    };
    const CRect& box = whole.rect;
    std::vector<std::pair<int, int>> columns; // with their ink
    for (int column = box.left + FewestColumnsOfSign; column < box.right - FewestColumnsOfSign; ++column)
        columns.emplace_back(recognizer.CountReferenceInk({column, box.top, column + 1, box.bottom}), column);
    std::sort(columns.begin(), columns.end());
    for (const auto& [ink, column] : columns) {
        const bool isNarrow = column - box.left < NarrowestSign * box.Height();
        if (isNarrow && !MayFollowInName(before, "/") && !MayFollowInName(before, "i"))
            continue;
        const SymbolResult first = partAt(box.left, column);
        if (!MayFollowInName(before, first.Recognized))
            continue;
        const SymbolResult last = partAt(column, box.right);
        if (MayFollowInName(first.Recognized, last.Recognized) &&
            (last.Recognized != "/" || MayFollowInName(last.Recognized, after)))
            return {first, last};
        if (most <= 2)
            continue;
        SymbolResult rest = whole;
        rest.rect.left = column;
        SymbolList parts = CutIntoParts(recognizer, rest, first.Recognized, after, most - 1);
        if (!parts.empty()) {
            parts.insert(parts.begin(), first);
            return parts;
        }
    }
    return {};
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
    CutSignsApart();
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

/// A glyph that may be several parts of a name, and the characters between which it stands.
struct COcrLineAssembler::TouchingParts
{
    SymbolResult whole;
    CString before, after;
    size_t end; ///< of its pieces, when it has been cut in the wrong places

    auto Key() const
    {
        const CRect& box = whole.rect;
        return std::tuple(box.left, box.top, box.right, box.bottom, before, after);
    }
};

/// In "F#maj7" the sharp may touch the triangle, in "A#" its letter, and in "Bb/D" the stroke both of its neighbours.
/// Read as one glyph, they would make another chord.
void COcrLineAssembler::CutSignsApart()
{
    // That takes many readings, so it is tried side by side first. Only few glyphs get other neighbours by a cut.
    std::vector<TouchingParts> glyphs;
    for (size_t i = 0; i < symbols.size(); ++i)
        if (const std::optional<TouchingParts> glyph = FindTouchingParts(i))
            glyphs.push_back(*glyph);
    const auto cut = [&](const TouchingParts& glyph) {
        CCharRecognizer reader;
        reader.ShareReferenceImageOf(recognizer);
        return CutIntoParts(reader, glyph.whole, glyph.before, glyph.after, MostTouchingParts);
    };
    const std::vector<SymbolList> cuts = ShareResults(int(glyphs.size()), [&](int i) { return cut(glyphs[i]); });
    std::map<decltype(glyphs[0].Key()), const SymbolList*> known;
    for (size_t i = 0; i < glyphs.size(); ++i)
        known[glyphs[i].Key()] = &cuts[i];

    for (size_t i = 0; i < symbols.size(); ++i) {
        const std::optional<TouchingParts> glyph = FindTouchingParts(i);
        if (!glyph)
            continue;
        const auto found = known.find(glyph->Key());
        const SymbolList parts = found != known.end() ? *found->second : cut(*glyph);
        if (parts.size() < 2)
            continue;
        symbols.erase(symbols.begin() + long(i), symbols.begin() + long(glyph->end));
        symbols.insert(symbols.begin() + long(i), parts.begin(), parts.end());
    }
}

std::optional<COcrLineAssembler::TouchingParts> COcrLineAssembler::FindTouchingParts(size_t index) const
{
    const size_t end = EndOfGlyph(index);
    SymbolResult none;
    none.Recognized = "";
    const auto neighbour = [&](size_t other) {
        if (other >= symbols.size() || symbols[other].Line != symbols[index].Line)
            return none;
        const CRect& box = symbols[other].rect;
        const int gap = std::max(box.left - symbols[end - 1].rect.right, symbols[index].rect.left - box.right),
                  room = box.Height() / (IsOneOf(symbols[other].Recognized, "79") ? 2 : 4); // these may be small
        return gap <= room ? symbols[other] : none;
    };
    const SymbolResult before = neighbour(index - 1), after = neighbour(end);
    SymbolResult whole = symbols[index];
    for (size_t piece = index + 1; piece < end; ++piece)
        whole.rect.UnionWith(symbols[piece].rect);
    if (end == index + 1 && !MayBeSeveralParts(whole, before.Recognized, after.Recognized.Left(1),
                                               IsCapitalHeight(LineOf(whole), whole.rect)))
        return std::nullopt;
    if (end > index + 1) // pieces have lost the rows that they hardly fill
        for (const SymbolResult& other : {before, after})
            if (!other.Recognized.IsEmpty()) {
                whole.rect.top = std::min(whole.rect.top, other.rect.top);
                whole.rect.bottom = std::max(whole.rect.bottom, other.rect.bottom);
            }
    return TouchingParts{whole, before.Recognized.Right(1), after.Recognized.Left(1), end};
}

/// The characters up to there are pieces of a glyph that could not be read as a whole. Only among chords they may have
/// been cut in the wrong places.
size_t COcrLineAssembler::EndOfGlyph(size_t first) const
{
    const bool mayBeChord = HasManyCapitals(LineOf(symbols[first]));
    const auto isPiece = [&](const SymbolResult& left, const SymbolResult& right) {
        const int gap = right.rect.left - left.rect.right;
        const bool areOfOneCut = left.countBlack == right.countBlack && left.countBlack > 0 && gap <= 1;
        const CRect between(left.rect.right, right.rect.top, right.rect.left, right.rect.bottom);
        const bool hasInkBetween = gap > 0 && 2 * gap <= right.rect.Height() && // the last stem of an "m"
                                   recognizer.CountReferenceInk(between) > gap;
        return left.Line == right.Line && !right.isSure && (areOfOneCut || hasInkBetween);
    };
    size_t end = first + 1;
    while (mayBeChord && end < symbols.size() && isPiece(symbols[end - 1], symbols[end]))
        ++end;
    return end;
}

} // namespace vx
