#include "Recognition/ocr/NeuralOverlay.h"

#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/ocr/Blob.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/Umlauts.h"
#include "Recognition/page/RectGeometry.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <string_view>
#include <tuple>
#include <utility>

namespace vx {

namespace {

using trevakin::ComplexSymbolData;
using trevakin::IsAlphanumeric;

/// A probability for each of the network's characters.
struct Limit
{
    float For(int code) const
    {
        for (const auto& [character, value] : exceptions)
            if (trevakin::CodeOfCharacter(character) == code)
                return value;
        return usual;
    }

    float usual;
    std::vector<std::pair<char, float>> exceptions;
};

// clang-format off
// What the network's best candidate must exceed, and its runner-up stay below ...
// ... to stand where we have read nothing
const Limit NewSymbolMin{0.44F, {}};
// ... for what we have read there to be a character at all
const Limit KeepMin{0.01F, {{'e', 0.03F}}};
// ... to confirm the class that we have rejected
const Limit AlternativeMin{0.8F, {{'2', 0.38F}, {'8', 0.19F}, {'a', 0.31F}, {'c', 0.19F}, {'e', 0.12F}, {'n', 0.17F},
                                  {'r', 0.1F}, {'s', 0.15F}, {'t', 0.21F}, {'w', 0.63F}}};
// ... to replace any glyph that we have rejected; the two dashes are one shape, and share their probability
const Limit RejectedMin{0.87F, {{'C', 0.57F}, {'F', 0.5F}, {'P', 0.64F}, {'a', 0.14F}, {'e', 0.82F}, {'f', 0.25F},
                                {'n', 0.14F}, {'r', 0.4F}, {'s', 0.79F}, {'t', 0.25F}, {'-', 0.4F}, {'_', 0.4F}}};
const Limit RejectedRunnerMax{0.02F, {{',', 0.18F}, {'.', 0.07F}, {'a', 0.1F}, {'f', 0.07F}, {'g', 0.24F}, {'n', 0.06F},
                                      {'r', 0.19F}, {'s', 0.1F}, {'t', 0.13F}, {'-', 1}, {'_', 1}, {'+', 0.1F}}};
// ... to replace a character that we have accepted
const Limit AcceptedMin{0.9999F, {{'1', 0.9975F}, {'8', 0.7051F}, {'B', 0.3845F}, {'I', 0.9983F}, {'N', 0.5785F},
                                  {'c', 0.7588F}, {'e', 0.752F}, {'f', 0.1259F}, {'h', 0.639F}, {'i', 0.2529F},
                                  {'n', 0.6882F}, {'r', 0.8729F}, {'s', 0.3453F}, {'t', 0.1459F}}};
const Limit AcceptedRunnerMax{0.0007F, {{'1', 0.0037F}, {'8', 0.0539F}, {'B', 0.066F}, {'I', 0.0019F}, {'N', 0.0302F},
                                        {'c', 0.3105F}, {'e', 0.0206F}, {'f', 0.0444F}, {'h', 0.0209F}, {'i', 0.2792F},
                                        {'n', 0.3657F}, {'r', 0.0063F}, {'s', 0.0279F}, {'t', 0.043F}}};
// clang-format on

constexpr char UnknownToNetworks[] = {'%', '#', SharpSByte, '\0'}; // signs of chords, and the sharp s

constexpr float AbsorbingMin = 0.9F; // to swallow all the pieces that we have read within its box

constexpr float SignMin = 0.5F; // for a colon or a semicolon to take in its other part

constexpr float PieceAbsorbingMin = 0.12F;      // for the pieces that a glyph had to be cut into
constexpr float GuessMin = 0.1F, GuessLead = 3; // of a guess; its lead is over the next candidate of another shape
constexpr float SureMin = 0.9F;                 // of a letter that needs no dictionary
constexpr float OtherLetterMin = 0.994F, OtherLetterRunnerMax = 0.3F; // to read another letter than we do
constexpr double LeastCovered = 0.6;                                  // of the width of a character, by others
constexpr float LeastOfOne = 0.05F;                                   // of a bare stroke that may be a one
constexpr float SureStrokeMin = 0.5F;                                 // the bare strokes share their probability
constexpr int WidestWithLetter = 3;    // widths of a letter that the networks see in a wider glyph
constexpr double WrongCutWidth = 0.85; // of the networks' box: our piece of a glyph has been cut too narrow
constexpr double HeightOfDots = 0.27;  // of an umlaut, with the gap below them
constexpr double HighestDot = 0.6;     // above its "i", by the height of the stroke
constexpr double FootOfLetter = 0.6, FootOfDescending = 0.45; // of the height of a letter, where its lowest part begins
constexpr int WidestNeighbour = 100; // pixels; how far back a dot looks for the character that it belongs to

bool IsUsefulClass(int code) { return IsAlphanumeric(code) || NeuralClassText(code).FindAnyOf("!\"()+,-.:;?_") >= 0; }

bool HasTwoDots(const ComplexSymbolData& symbol)
{
    return (symbol.ranking.front().marks & trevakin::RankedSymbol::TwoDots) != 0;
}

/// Our own boxes leave out the dots of an umlaut, so that the height tells an "ö" from an "Ö".
CRect BoxWithoutDots(const ComplexSymbolData& symbol)
{
    CRect box = RectFromXYWH(symbol);
    if (HasTwoDots(symbol))
        box.top += int(HeightOfDots * box.Height());
    return box;
}

/// One character for all that look alike: their line tells them apart later.
char ShapeOf(char character)
{
    switch (character) {
    case '1':
    case 'I':
    case '|':
        return 'l';
    case '0':
        return 'o';
    default:
        return std::string_view("COPSUVWXZ").find(character) != std::string_view::npos ? char(std::tolower(character))
                                                                                       : character;
    }
}

char ShapeOf(int code) { return ShapeOf(NeuralClassText(code)[0]); }

/// False for a sign that the network is not trusted with.
bool ApplyNeuralSymbol(SymbolResult& result, const ComplexSymbolData& symbol)
{
    const trevakin::RankedSymbol& best = symbol.ranking.front();
    if (!IsUsefulClass(best.code))
        return false;
    // Capitals and small letters of one shape are told apart later, by their line; dots that we have seen stay.
    const CString text = NeuralClassText(best.code);
    CString withDots = text;
    AddUmlautDots(withDots);
    if (ShapeOf(best.code) != ShapeOf(result.Recognized[0]) && result.Recognized != withDots)
        result.Recognized = text == "_" ? CString("-") : text;
    if (IsAlphanumeric(best.code) && HasTwoDots(symbol)) {
        result.Recognized = withDots;
        result.Umlaut = 1;
    }
    result.rect = BoxWithoutDots(symbol);
    result.Alternative.Clear();
    result.Guess.Clear();
    result.Group = SymbolGroup::Recognized;
    return true;
}

float RunnerUp(const ComplexSymbolData& symbol)
{
    return symbol.ranking.size() > 1 ? symbol.ranking[1].probability : 0;
}

/// Of the next candidate that has another shape: "c" and "C" are no rivals.
float RivalOfOtherShape(const ComplexSymbolData& symbol)
{
    const auto rival =
        std::find_if(symbol.ranking.begin(), symbol.ranking.end(), [&](const trevakin::RankedSymbol& other) {
            return ShapeOf(other.code) != ShapeOf(symbol.ranking.front().code);
        });
    return rival != symbol.ranking.end() ? rival->probability : 0;
}

/// Whatever we read there, or could not read
bool IsSureLetter(const ComplexSymbolData& symbol)
{
    return std::isalpha(uint8_t(NeuralClassText(symbol.ranking.front().code)[0])) != 0 &&
           symbol.ranking.front().probability >= OtherLetterMin && RunnerUp(symbol) <= OtherLetterRunnerMax;
}

bool Overrules(const ComplexSymbolData& symbol, const SymbolResult& result)
{
    const int code = symbol.ranking[0].code;
    const float first = symbol.ranking[0].probability;
    if (result.IsRejected())
        return IsSureLetter(symbol) ||
               (TranslateLabel(result.Alternative.ToStdString()) == NeuralClassText(code) &&
                first > AlternativeMin.For(code)) ||
               (first > RejectedMin.For(code) && RivalOfOtherShape(symbol) < RejectedRunnerMax.For(code));
    return result.Group == SymbolGroup::Absorbing ||
           (result.Group == SymbolGroup::Recognized && first > AcceptedMin.For(code) &&
            RivalOfOtherShape(symbol) < AcceptedRunnerMax.For(code));
}

/// Whether the networks read the same, with or without the dots of an umlaut.
bool IsSure(const ComplexSymbolData& symbol, const SymbolResult& result)
{
    const trevakin::RankedSymbol& best = symbol.ranking.front();
    CString withDots = NeuralClassText(best.code);
    AddUmlautDots(withDots);
    return !result.IsRejected() && best.probability >= (ShapeOf(best.code) == 'l' ? SureStrokeMin : SureMin) &&
           (result.Recognized == withDots || ShapeOf(best.code) == ShapeOf(result.Recognized[0]));
}

/// A one has a flag, which the other bare strokes lack.
bool IsNoOne(const ComplexSymbolData& symbol)
{
    const auto one =
        std::find_if(symbol.ranking.begin(), symbol.ranking.end(), [](const trevakin::RankedSymbol& candidate) {
            return candidate.code == trevakin::CodeOfCharacter('1');
        });
    return symbol.ranking.front().probability >= SureMin &&
           (one == symbol.ranking.end() || one->probability < LeastOfOne);
}

/// Of a letter that stands by itself the networks know best. Only where letters touch do they see some that are not
/// there.
bool IsOtherLetter(const ComplexSymbolData& symbol, const SymbolResult& result)
{
    return result.Group == SymbolGroup::Recognized && result.Recognized.GetLength() == 1 &&
           std::isalpha(uint8_t(result.Recognized[0])) != 0 && IsSureLetter(symbol) &&
           ShapeOf(symbol.ranking.front().code) != ShapeOf(result.Recognized[0]) &&
           result.rect.Width() >= symbol.width - 1;
}

/// Where it touches the next letter, a wide letter has been cut in the wrong place: an "N" is a piece of an "M".
bool IsWideLetterCutApart(const ComplexSymbolData& symbol, const SymbolResult& result)
{
    return result.IsAccepted() && NeuralClassText(symbol.ranking.front().code).FindAnyOf("MWmw") == 0 &&
           symbol.ranking.front().probability >= OtherLetterMin && result.rect.Width() < WrongCutWidth * symbol.width &&
           2 * result.rect.Width() > symbol.width && std::abs(result.rect.left - symbol.x) <= 1;
}

bool IsGoodGuess(const ComplexSymbolData& symbol)
{
    const trevakin::RankedSymbol& best = symbol.ranking.front();
    return IsAlphanumeric(best.code) && best.probability > GuessMin &&
           best.probability > GuessLead * RivalOfOtherShape(symbol);
}

/// To the networks, these and letters that are joined are no characters, or look like others.
bool IsUnknownToNetworks(const SymbolResult& result)
{
    return result.Group == SymbolGroup::Recognized &&
           (result.Recognized.GetLength() > 1 || result.Recognized.FindAnyOf(UnknownToNetworks) >= 0);
}

bool IsLetterReadAsTriangle(const trevakin::RankedSymbol& best, const SymbolResult& result)
{
    return result.Recognized == "maj7" && best.probability > SureMin && IsAlphanumeric(best.code);
}

/// As those of "V." and of a slanted "H.", which lie in the box of the letter. The comma of "y," stands only partly in
/// it, and so does the full stop of "y.", which is higher than the foot of the letter.
bool IsDotBelowArm(const SymbolResult& dot, const CRect& letter)
{
    if (dot.Recognized == ",")
        return dot.rect.right >= letter.right && dot.rect.top > letter.Center().y;
    if (dot.rect.Center().x >= letter.right && dot.rect.bottom > letter.Center().y)
        return dot.Recognized == ".";
    return dot.Recognized == "." && dot.rect.Center().x > letter.Center().x &&
           dot.rect.bottom >= letter.bottom - dot.rect.Height() / 2;
}

/// What covers most of a character that nothing confirms: it was a wrong piece of letters that touch.
bool IsCoveredBySureLetters(const SymbolList& symbols, size_t index)
{
    const CRect& box = symbols[index].rect;
    const bool isLigature = symbols[index].Recognized.GetLength() > 1 && symbols[index].Recognized[0] == 'f';
    int covered = 0;
    const auto cover = [&](const SymbolResult& other) {
        if (isLigature && other.Recognized[0] == 'f')
            covered = -box.Width(); // "ff" may well look like an "f" and a "t"
        const int rows = std::min(box.bottom, other.rect.bottom) - std::max(box.top, other.rect.top);
        if (other.isSure && !IsDotBelowArm(symbols[index], other.rect) &&
            2 * rows > std::min(box.Height(), other.rect.Height()))
            covered += std::max(0, std::min(box.right, other.rect.right) - std::max(box.left, other.rect.left));
    };
    for (size_t i = index; i-- > 0 && symbols[i].rect.left >= box.left - WidestNeighbour;)
        cover(symbols[i]);
    for (size_t i = index + 1; i < symbols.size() && symbols[i].rect.left < box.right; ++i)
        cover(symbols[i]);
    return covered >= LeastCovered * box.Width();
}

/// What is left of a letter where we have read several as one glyph.
bool LiesInJoinedLetters(const SymbolList& symbols, size_t index)
{
    const auto holds = [&](const SymbolResult& joined) {
        CRect box = joined.rect;
        box.Grow(1, 1);
        return joined.IsAccepted() && joined.Umlaut <= 0 && joined.Recognized.GetLength() > 1 &&
               Encloses(box, symbols[index].rect);
    };
    for (size_t i = index; i-- > 0 && symbols[i].rect.left >= symbols[index].rect.left - WidestNeighbour;)
        if (holds(symbols[i]))
            return true;
    return index + 1 < symbols.size() && holds(symbols[index + 1]);
}

/// A colon or a semicolon has two parts, which we have read by themselves.
bool IsPartOfSign(const trevakin::RankedSymbol& sign, const SymbolResult& first, const SymbolResult& part)
{
    const auto isPoint = [](const SymbolResult& mark) {
        return (mark.IsRejected() ? mark.Alternative : mark.Recognized).FindAnyOf(".,'") >= 0;
    };
    return (sign.code == trevakin::SymbolCode::Colon || sign.code == trevakin::SymbolCode::Semicolon) &&
           sign.probability > SignMin && isPoint(first) && isPoint(part);
}

/// Behind a full stop, the lower point of a colon looks like one of two dots above a letter, and only the upper one is
/// read.
bool IsHalfOfColon(const trevakin::RankedSymbol& sign, const SymbolResult& point, const CRect& box)
{
    return sign.code == trevakin::SymbolCode::Colon && sign.probability > SignMin && point.Recognized == "." &&
           2 * point.rect.Height() < box.Height();
}

/// Of a small slanted "m" the first stroke may come off, and what is left has been taken for joined letters.
bool IsLowLetterReadAsLigature(const trevakin::RankedSymbol& best, const SymbolResult& result)
{
    return result.Recognized[0] == 'f' && result.rect.Width() >= result.rect.Height() && best.probability > SureMin &&
           NeuralClassText(best.code).FindAnyOf("mnu") == 0;
}

/// Walks along both lists at once.
class Overlay
{
public:
    explicit Overlay(SymbolList& symbols) : symbols(symbols), model(symbols.front()) {}

    void Merge(const ComplexSymbolData& symbol)
    {
        const trevakin::RankedSymbol& best = symbol.ranking.front();
        if (HoldsPartsOfTwoVerses(symbol))
            return;
        if (!FindCoveredResult(symbol)) {
            if (SymbolResult* const letter = FindDottedLetter(symbol)) {
                letter->isSure = true;
                return;
            }
            if (IsPieceOfChordSign(RectFromXYWH(symbol)) || IsPartOfDoubleN(symbol))
                return;
            SymbolResult added = model;
            if (best.probability > NewSymbolMin.For(best.code) && ApplyNeuralSymbol(added, symbol)) {
                added.isSure = IsSure(symbol, added);
                symbols.insert(symbols.begin() + current, added);
            }
            return;
        }
        SymbolResult& result = symbols[current];
        const bool isSurelyDigit = trevakin::IsDigitCode(best.code) && best.probability > SureMin;
        if (IsUnknownToNetworks(result) && !isSurelyDigit && !IsLetterReadAsTriangle(best, result) &&
            !IsLowLetterReadAsLigature(best, result)) {
            result.isSure = true;
            model = result;
            return;
        }
        if (best.probability < KeepMin.For(best.code)) {
            // Letters that touch are no character to the networks, but several to us, and so is one with the line that
            // holds the syllable before it.
            if (isInPieces || symbol.width > WidestWithLetter * result.rect.Width())
                return;
            if (result.Group == SymbolGroup::Recognized)
                result.Alternative = std::exchange(result.Recognized, "*");
            result.Group = SymbolGroup::Rejected;
        }
        else if (IsUnknownToNetworks(result)) { // a "3" looks like a sharp s, and "fi" like a "6"
            const CString joined = result.Recognized;
            ApplyNeuralSymbol(result, symbol);
            result.Alternative = joined;
        }
        else if (Overrules(symbol, result) || (!isInPieces && IsOtherLetter(symbol, result)) ||
                 IsWideLetterCutApart(symbol, result) || IsHalfOfColon(best, result, RectFromXYWH(symbol))) {
            ApplyNeuralSymbol(result, symbol);
        }
        else if (IsGoodGuess(symbol)) {
            result.Guess = CString(ShapeOf(best.code), 1);
        }
        result.isSure = IsSure(symbol, result);
        if (result.isSure && result.Recognized == "1" && IsNoOne(symbol))
            result.Recognized = "l";
        // We may have cut a glyph in the wrong place, or taken the dots of an umlaut for a part of the letter.
        const bool hasDotsInBox = HasTwoDots(symbol) && result.rect.Height() >= symbol.height - 1;
        if (result.isSure && (hasDotsInBox || result.rect.Width() < WrongCutWidth * symbol.width))
            result.rect = BoxWithoutDots(symbol);
        if (result.isSure && hasDotsInBox)
            AddUmlautDots(result.Recognized);
        // A thin stem below the line and the foot of a "V" are no more than a few nearly empty rows to us.
        if (result.isSure && NeuralClassText(best.code).FindAnyOf("gjpqyvV") >= 0)
            result.rect.bottom = std::max(result.rect.bottom, symbol.Bottom());
        model = result;
    }

private:
    static bool IsLetter(const SymbolResult& symbol)
    {
        return symbol.IsAccepted() && std::isalpha(uint8_t(symbol.Recognized[0])) != 0;
    }

    /// Whether there is such a character of ours in or beside the box of a symbol.
    template <typename Test>
    bool HasNear(const CRect& box, Test test) const
    {
        for (size_t i = current; i-- > 0 && symbols[i].rect.left >= box.left - WidestNeighbour;)
            if (test(symbols[i]))
                return true;
        for (size_t i = current; i < symbols.size() && symbols[i].rect.left <= box.right; ++i)
            if (test(symbols[i]))
                return true;
        return false;
    }

    /// Where verses stand close, the networks join what is one above the other.
    bool HoldsPartsOfTwoVerses(const ComplexSymbolData& symbol) const
    {
        const CRect box = RectFromXYWH(symbol);
        return HoldsMarkOfVerseAbove(symbol) || HoldsLetterOfVerseBelow(box) || HoldsLettersAboveEachOther(box);
    }

    /// The lower one may be the number of a tuplet. Letters of a chord above it that touch are unread as yet.
    bool HoldsLettersAboveEachOther(const CRect& box) const
    {
        const int highest = 3 * box.Height() / 4;
        const auto isWithin = [&](const SymbolResult& letter) {
            return letter.rect.left >= box.left - 1 && letter.rect.right <= box.right + 1 &&
                   3 * letter.rect.Height() > box.Height() && letter.rect.Height() <= highest;
        };
        const auto isNumber = [](const SymbolResult& symbol) {
            return symbol.IsAccepted() && std::isdigit(uint8_t(symbol.Recognized[0])) != 0;
        };
        return HasNear(box, [&](const SymbolResult& lower) {
            return (IsLetter(lower) || isNumber(lower)) && isWithin(lower) &&
                   std::abs(lower.rect.bottom - box.bottom) <= 1 && HasNear(box, [&](const SymbolResult& upper) {
                       return (IsLetter(upper) || (isNumber(lower) && upper.IsRejected())) && isWithin(upper) &&
                              std::abs(upper.rect.top - box.top) <= 1;
                   });
        });
    }

    /// A full stop or a small letter above a stroke looks like the dot of an "i" or a "j", but that is nearer.
    bool HoldsMarkOfVerseAbove(const ComplexSymbolData& symbol) const
    {
        if (NeuralClassText(symbol.ranking.front().code).FindAnyOf("ij!") < 0)
            return false;
        const CRect box = RectFromXYWH(symbol);
        const auto isWithin = [&](const SymbolResult& part) {
            return part.IsAccepted() && part.rect.Center().x > box.left && part.rect.Center().x < box.right;
        };
        const auto isOfVerseAbove = [&](const SymbolResult& mark, const SymbolResult& letter) {
            const int gap = letter.rect.top - box.top;
            const bool isLetter = std::isalpha(uint8_t(mark.Recognized[0])) != 0 && mark.rect.bottom < letter.rect.top;
            return isWithin(mark) && std::abs(mark.rect.top - box.top) <= 1 && 3 * gap > letter.rect.Height() &&
                   (isLetter || (mark.Recognized == "." && gap > 3 * mark.rect.Height()));
        };
        return HasNear(box, [&](const SymbolResult& letter) {
            return isWithin(letter) && std::abs(letter.rect.bottom - box.bottom) <= 1 &&
                   (letter.rect.top - box.top > HighestDot * letter.rect.Height() ||
                    HasNear(box, [&](const SymbolResult& mark) { return isOfVerseAbove(mark, letter); }));
        });
    }

    /// Beside the foot of a letter nothing begins but a full stop or a comma, which end there.
    bool HoldsLetterOfVerseBelow(const CRect& box) const
    {
        const auto isBeside = [&](const SymbolResult& letter) {
            const CRect& left = letter.rect;
            const bool isDescending = letter.Recognized.FindAnyOf("gjpqy") == 0;
            const double foot = left.top + (isDescending ? FootOfDescending : FootOfLetter) * left.Height();
            return IsLetter(letter) && left.Center().x < box.left && box.left - left.right <= left.Height() / 2 &&
                   box.top > foot && box.top <= left.bottom && box.bottom > left.bottom + left.Height() / 2;
        };
        const auto isMark = [&](const SymbolResult& mark) {
            return std::abs(mark.rect.top - box.top) <= 1 && mark.rect.left >= box.left - 1 &&
                   mark.rect.right <= box.right + 1 && 2 * mark.rect.Height() < box.Height();
        };
        return HasNear(box, isMark) && HasNear(box, isBeside);
    }

    /// Without the dot that we have found above it, an "i" is a bare stroke to the networks.
    SymbolResult* FindDottedLetter(const ComplexSymbolData& symbol)
    {
        const CRect stroke = RectFromXYWH(symbol);
        if (ShapeOf(symbol.ranking.front().code) != 'l')
            return nullptr;
        const auto isLetter = [&](const SymbolResult& letter) {
            const CRect& box = letter.rect;
            return letter.IsAccepted() && letter.Recognized == "i" && std::abs(box.left - stroke.left) <= 1 &&
                   std::abs(box.bottom - stroke.bottom) <= 1 && box.right + 1 >= stroke.right && box.top < stroke.top;
        };
        for (size_t i = current + 1; i-- > 0 && symbols[i].rect.left >= stroke.left - WidestNeighbour;)
            if (isLetter(symbols[i]))
                return &symbols[i];
        for (size_t i = current + 1; i < symbols.size() && symbols[i].rect.left <= stroke.left + 1; ++i)
            if (isLetter(symbols[i]))
                return &symbols[i];
        return nullptr;
    }

    /// Where the two letters of "nn" touch, they look like "rm". That is decided later, by their strokes.
    bool IsPartOfDoubleN(const ComplexSymbolData& symbol) const
    {
        const CRect box = RectFromXYWH(symbol);
        const auto isN = [](const SymbolResult& letter) { return letter.IsAccepted() && letter.Recognized == "n"; };
        return NeuralClassText(symbol.ranking.front().code) == "r" && HasNear(box, [&](const SymbolResult& first) {
                   return isN(first) && std::abs(first.rect.left - box.left) <= 1 && first.rect.right > box.right &&
                          std::abs(first.rect.bottom - box.bottom) <= 1 &&
                          HasNear(first.rect, [&](const SymbolResult& second) {
                              return isN(second) && std::abs(second.rect.left - first.rect.right) <= 1 &&
                                     std::abs(second.rect.bottom - box.bottom) <= 1;
                          });
               });
    }

    /// The networks cut the flat of "Bbsus4" into a stroke and an "n" with half of the "s", where the print is narrow.
    bool IsPieceOfChordSign(const CRect& box) const
    {
        const auto isSign = [&](size_t index) {
            const SymbolResult& sign = symbols[index];
            const int shared = std::min(sign.rect.right, box.right) - std::max(sign.rect.left, box.left);
            return sign.Group == SymbolGroup::Recognized && sign.Recognized.FindAnyOf("%#") == 0 &&
                   2 * shared > std::min(sign.rect.Width(), box.Width()) && box.top < sign.rect.bottom &&
                   box.bottom > sign.rect.top && IsBehindRoot(sign.rect, index);
        };
        for (size_t i = current; i-- > 0 && symbols[i].rect.left >= box.left - WidestNeighbour;)
            if (isSign(i))
                return true;
        for (size_t i = current; i < symbols.size() && symbols[i].rect.left < box.right; ++i)
            if (isSign(i))
                return true;
        return false;
    }

    bool IsBehindRoot(const CRect& sign, size_t index) const
    {
        while (index-- > 0 && symbols[index].rect.left >= sign.left - WidestNeighbour) {
            const SymbolResult& letter = symbols[index];
            if (letter.IsAccepted() && letter.Recognized.FindAnyOf(ChordRootsAsRead) == 0 &&
                std::abs(sign.left - letter.rect.right) <= letter.rect.Width() / 4 &&
                letter.rect.Center().y > sign.top && letter.rect.Center().y < sign.bottom)
                return true;
        }
        return false;
    }

    /// Goes to the first of our characters that lies within the symbol.
    bool FindCoveredResult(const ComplexSymbolData& symbol)
    {
        CRect window = RectFromXYWH(symbol);
        window.Grow(1, 1);
        size_t index = current;
        while (index > 0 && symbols[index].rect.left >= window.left)
            --index;

        const trevakin::RankedSymbol& best = symbol.ranking.front();
        const float pieceMin = IsGoodGuess(symbol) ? PieceAbsorbingMin : AbsorbingMin;
        int end = 0; // the column behind the pieces so far: those of a glyph that was cut leave no gap
        bool found = false;
        isInPieces = false;
        for (; index < symbols.size() && symbols[index].rect.left <= window.right; ++index) {
            if (!Encloses(window, symbols[index].rect))
                continue;
            const bool isCutOff = symbols[index].rect.left <= end;
            end = std::max(end, symbols[index].rect.right);
            if (!std::exchange(found, true)) {
                current = index;
            }
            else if (IsPartOfSign(best, symbols[current], symbols[index]) ||
                     (best.probability > (isCutOff ? pieceMin : AbsorbingMin) && !IsUnknownToNetworks(symbols[index]) &&
                      !IsUnknownToNetworks(symbols[current]) && !IsDotBelowArm(symbols[index], window) &&
                      (IsAlphanumeric(best.code) || best.code == trevakin::CodeOfCharacter('+')))) {
                symbols.erase(symbols.begin() + index--);
                symbols[current].Group = SymbolGroup::Absorbing;
            }
            else {
                isInPieces = true;
            }
        }
        return found;
    }

    SymbolList& symbols;
    size_t current = 0;
    bool isInPieces = false; // the current one is the first of several within the symbol
    SymbolResult model;      // gives a new character its slant
};

} // namespace

void MergeNeuralSymbols(SymbolList& symbols, const NeuralSymbols& textSymbols)
{
    if (symbols.empty())
        return;
    Overlay overlay(symbols);
    for (const auto& symbol : textSymbols)
        if (symbol->Area() >= LeastBlobArea &&
            std::any_of(symbol->ranking.begin(), symbol->ranking.end(),
                        [](const trevakin::RankedSymbol& candidate) { return IsUsefulClass(candidate.code); }))
            overlay.Merge(*symbol);
    std::stable_sort(symbols.begin(), symbols.end(), [](const SymbolResult& one, const SymbolResult& other) {
        const CRect &a = one.rect, &b = other.rect;
        return std::tie(a.left, a.top, a.right, a.bottom) < std::tie(b.left, b.top, b.right, b.bottom);
    });
    const auto removeIf = [&](auto isWrong) {
        for (size_t i = 0; i < symbols.size();)
            if (isWrong(i))
                symbols.erase(symbols.begin() + long(i));
            else
                ++i;
    };
    removeIf([&](size_t i) { return !symbols[i].isSure && IsCoveredBySureLetters(symbols, i); });
    removeIf([&](size_t i) { return LiesInJoinedLetters(symbols, i); });
}

void RemoveStrayPunctuation(SymbolList& symbols)
{
    // The dot of an "i", with a part of the letter before it
    const auto isRestOfI = [&](const SymbolResult& glyph) {
        return glyph.IsRejected() && std::any_of(symbols.begin(), symbols.end(), [&](const SymbolResult& letter) {
                   return letter.isSure && letter.Recognized == "i" && letter.rect.Contains(glyph.rect.Center()) &&
                          glyph.rect.bottom < letter.rect.bottom;
               });
    };
    const auto isStray = [&](size_t index) {
        const SymbolResult& mark = symbols[index];
        if (isRestOfI(mark))
            return true;
        const bool isDash = mark.Recognized == "-"; // as the wide dot of an "i" is; a hyphen only touches its letters
        if (mark.Group != SymbolGroup::Recognized || (mark.Recognized != "." && mark.Recognized != "," && !isDash))
            return false;
        size_t other = index;
        while (other > 0 && symbols[other - 1].rect.right + WidestNeighbour >= mark.rect.left)
            --other;
        for (; other < symbols.size() && symbols[other].rect.left < mark.rect.right; ++other) {
            const CRect& box = symbols[other].rect;
            const bool isInside = box.Contains(mark.rect.Center()) && symbols[other].isSure;
            if (other != index && !IsDotBelowArm(mark, box) && (!isDash || isInside) && box.right > mark.rect.left &&
                box.top < mark.rect.bottom && box.bottom > mark.rect.top)
                return true;
        }
        return false;
    };
    for (size_t index = 0; index < symbols.size();)
        if (isStray(index))
            symbols.erase(symbols.begin() + index);
        else
            ++index;
}

CString NeuralClassText(int code)
{
    const bool isCharacter =
        code >= trevakin::SymbolCode::FirstCharacter && code <= trevakin::SymbolCode::LastCharacter;
    return isCharacter ? CString(char(code - trevakin::CodeOfCharacter(0)), 1) : CString();
}

} // namespace vx
