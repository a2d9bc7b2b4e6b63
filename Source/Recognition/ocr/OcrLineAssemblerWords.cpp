// From the characters of a line to its words.

#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/LettersBelowDots.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrLineAssembler.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/StemsOfLetters.h"
#include "Recognition/ocr/TinyMarks.h"
#include "Recognition/ocr/Umlauts.h"

#include <algorithm>
#include <cctype>
#include <cmath>

namespace vx {

namespace {

using Symbol = SymbolList::iterator;

constexpr const char* TallLetters = "QWERTYUIOPASDFGHJKLZXCVBNMqtypdfghklb";
constexpr const char* Descending = "qypjgf)(_";
constexpr const char* LikeTheirCapitals = "cosuvxzw";
constexpr const char* OnBaseline = "abcdehiklmnorstuvwxzABCDEFGHIKLMNOPRSTUVWXYZ";
constexpr const char *RoundAndSmall = "ae", *FlatAndSmall = "mnr"; // the flat ones are a pixel lower
constexpr const char* AlwaysTall = "bdhklABDEFGHIKLMNRTY";
constexpr double SmallLetterShare = 0.7;   // of the height of tall ones
constexpr double HighestSmallLetter = 1.2; // by the height of others; capitals may be lower than an "l"
constexpr int WidestNeighbourhood = 6;     // mean heights of the line's characters
constexpr const char* LikeComma = "'l9y5";
constexpr const char* SmallMarks = "._-',\"";
constexpr const char* WordSigns = "%&?!/=();:-_"; // each is a word even by itself

// By the mean size of the line's characters
constexpr double WidestNarrowGlyph = 0.55, NarrowestWideGlyph = 1.5;
constexpr double HighestComma = 0.8, LowestLetter = 0.4;
constexpr double LowestUnreadLetter = 0.6, HighestUnreadLetter = 1.8;
constexpr double LeftmostDotOfMi = 0.6; // by the width of the "u" that its last two strokes look like
constexpr double WidestArm = 0.3;       // of a capital, by the width of the letter that it reaches over
constexpr double WidestFlat = 0.55;     // of its height
constexpr double LowestStrokeInWord = 0.8, HighestSignInWord = 1.5, LowestRaisedSign = 0.3; // of its height

constexpr double HighestExtender = 0.2;                    // of the height of small letters, above the baseline
constexpr double CommaDescent = 0.3;                       // of its height
constexpr int TallestCoarsePrint = 16;                     // pixels
constexpr double NarrowestTouchingUmlaut = 0.8;            // by the height of small letters
constexpr double LowestHyphen = 0.15, HighestHyphen = 0.7; // above the baseline, by the height of small letters
constexpr double NarrowestRoomOfHyphen = 0.3, FarthestLastHyphen = 3; // by the same
constexpr double WholeInk = 0.99; // of all ink in its box; a glyph with less is worth a second look

// How wide a gap must be to end a word, by the height of the small letters. Letters stand up to 0.25 apart, and a
// little further where the print is spaced out: then a space is so many times as wide as their usual gap.
constexpr double NarrowestSpace = 0.29, NarrowestSpaceBeforeCapital = 0.24;
constexpr double NarrowestSpaceBeforeSign = 0.6, NarrowestSpaceAtNumber = 0.45, UsualSpace = 1.8;
constexpr double NarrowestCloseSpace = 0.17; // between two words that the lists tell apart
constexpr double NarrowestLoneSpace = 0.22;  // likewise, where no other gap is as wide
constexpr int ShortestWordBesideParts = 4;   // letters
constexpr double WidestLetterGap = 0.5, WidestGapInNumber = 0.65;
constexpr double LeastOfSpaceInNumber = 0.8; // of the usual one; beside a one there is as much room as between words
constexpr double TallestUnreadWord = 2.2;
constexpr int FewestLettersBehindOne = 3; // at the start of a word: "1st" and "1er" are numbers
constexpr double LeastOfUsualSpace = 0.4; // between syllables, which stand close where there is no room for a hyphen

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

bool IsOneOf(const SymbolResult& symbol, const char* letters)
{
    return symbol.IsAccepted() && symbol.Recognized.GetLength() == 1 && ContainsAnyOf(symbol, letters);
}

bool IsPlacedLikeComma(const TextLineState& line, const CRect& box)
{
    return box.Height() <= HighestComma * line.meanCharHeight &&
           box.bottom > BaselineAt(line, box.Center().x) + CommaDescent * box.Height();
}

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

int SmallLetterHeight(const TextLineState& line)
{
    return std::max({line.lowHeight, int(SmallLetterShare * line.highHeight), line.meanCharHeight / 2, 1});
}

const char* SizeMark(const TextLineState& line, const SymbolResult& symbol)
{
    if (symbol.rect.Width() <= WidestNarrowGlyph * line.meanCharWidth)
        return "~";
    if (symbol.rect.Width() >= NarrowestWideGlyph * line.meanCharWidth)
        return "*";
    return IsBelowBaseline(line, symbol) ? "$" : IsCapitalHeight(line, symbol.rect) ? "^" : "@";
}

/// A line may begin with a small number, so the word counts as well.
bool HasSizeOfLetter(const TextLineState& line, const SymbolResult& word, const SymbolResult& glyph)
{
    const int height = glyph.rect.Height(), middle = glyph.rect.Center().y;
    const bool fitsWord =
        height <= HighestSignInWord * word.rect.Height() && middle > word.rect.top && middle < word.rect.bottom;
    if (fitsWord && height >= LowestStrokeInWord * word.rect.Height())
        return true; // the stroke before a chord's bass, too
    // The raised sign of a chord
    if (ContainsAnyOf(word, "ABCDEFG") && word.Recognized.LeadingRunIn("ABCDEFG%#m") == word.Recognized &&
        height >= LowestRaisedSign * word.rect.Height() && glyph.rect.Width() >= height / 2 &&
        middle < word.rect.Center().y)
        return true;
    return IsMarkOfLetter(glyph.Recognized[0]) && height >= LowestUnreadLetter * line.meanCharHeight &&
           (height <= HighestUnreadLetter * line.meanCharHeight || fitsWord);
}

/// Where their feet touch, they look like an "n", but the first one reaches above it, and a dot stands behind that.
bool IsTi(const CCharRecognizer& recognizer, CRect letter)
{
    const CRect top(letter.left, letter.top - std::max(2, letter.Height() / 8), letter.Center().x, letter.top);
    letter.left = letter.Center().x;
    return recognizer.CountReferenceInk(top) >= top.Height() &&
           recognizer.MarkAboveLetter(letter).kind == MarkAbove::Dot;
}

/// The arm of an "f" reaches into the space behind it, or even over the next letter.
int RightOfFoot(const CCharRecognizer& recognizer, const SymbolResult& letter, const SymbolResult& next)
{
    const CRect& box = letter.rect;
    if (letter.Recognized.Right(1) != "f")
        return box.right;
    int right = std::min(box.right, next.rect.left);
    while (right > box.left && recognizer.CountReferenceInk({right - 1, box.Center().y, right, box.bottom}) == 0)
        --right;
    return right > box.left ? right : box.right;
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
}

bool IsTooLowForTallLetter(const TextLineState& line, const CRect& box)
{
    const double capital = line.capitalCount > 1 ? double(line.capitalHeightSum) / line.capitalCount : line.highHeight;
    return box.Height() <= std::ceil(2 * capital / 3);
}

/// The medians of the gaps in a line, by the height of its small letters.
struct UsualGaps
{
    UsualGaps(Symbol first, Symbol end, double size)
    {
        std::vector<double> gapsOfLetters, spaces;
        for (Symbol symbol = first + 1; symbol < end; ++symbol) {
            const double gap = std::max(0.0, (symbol->rect.left - symbol[-1].rect.right) / size);
            if (gap < WidestLetterGap)
                gapsOfLetters.push_back(gap);
            if (gap >= NarrowestSpace)
                spaces.push_back(gap);
        }
        betweenLetters = MedianOf(gapsOfLetters);
        betweenWords = MedianOf(spaces);
    }

    static double MedianOf(std::vector<double>& gaps)
    {
        std::sort(gaps.begin(), gaps.end());
        return gaps.empty() ? 0 : gaps[gaps.size() / 2];
    }

    double betweenLetters, betweenWords;
};

/// Whether what stands a little apart goes on with the word before it. Syllables stand as close where there is no room
/// for a hyphen, and much closer than the words of their line.
bool AreOneWord(const SymbolResult& before, const SymbolResult& word, bool isNarrow)
{
    const auto isKnown = [](CString text) {
        text.ReplaceAll("-", "");
        return IsChordName(text) || IsInAnyWordList(std::string(WithoutPunctuation(std::string_view(text))));
    };
    const int known = isKnown(before.Recognized) + isKnown(word.Recognized);
    return !word.IsRejected() &&
           ((isNarrow && known == 0) || ((isNarrow || known < 2) && isKnown(before.Recognized + word.Recognized)));
}

/// A capital behind a small letter, which it rarely is within a word.
bool BeginsAnew(const SymbolResult& before, const SymbolResult& symbol)
{
    return std::islower(uint8_t(before.Recognized[0])) != 0 && std::isupper(uint8_t(symbol.Recognized[0])) != 0;
}

/// Figures, the signs of chords and the full stops of abbreviations have more room around them than letters.
bool IsPartOfNumber(const SymbolResult& symbol) { return ContainsAnyOf(symbol, "0123456789%#()./"); }

bool IsFigure(const SymbolResult& symbol) { return IsOneOf(symbol, "0123456789"); }

/// However narrow the space is, no word goes on there. A full stop is the end of one only between a small letter and a
/// capital.
bool IsBehindPunctuation(Symbol start, const SymbolResult& before, Symbol symbol)
{
    const char letter = symbol->Recognized[0];
    if (before.Recognized == "." && symbol - start > 2)
        return std::isupper(uint8_t(letter)) != 0 && std::islower(uint8_t(symbol[-2].Recognized[0])) != 0 &&
               std::islower(uint8_t(symbol[-3].Recognized[0])) != 0;
    return ContainsAnyOf(before, ",;:!?") && std::isalpha(uint8_t(letter)) != 0;
}

/// Behind a full stop or a comma it stands a little apart, but nearer than to the next word.
bool IsClosingMark(Symbol mark, Symbol end)
{
    if (!ContainsAnyOf(*mark, "'\"") || !ContainsAnyOf(mark[-1], ":!?;,."))
        return false;
    return mark + 1 == end || mark->rect.left - mark[-1].rect.right < mark[1].rect.left - mark->rect.right;
}

/// Whether all of the word so far stands higher than the next letter, as the number of an ending, or its full stop,
/// does close before a chord. An apostrophe is smaller than a number, and larger than a full stop.
bool IsRaisedNumberBefore(Symbol start, Symbol symbol)
{
    const CRect& letter = symbol->rect;
    const auto isRaised = [&](const SymbolResult& figure) { return figure.rect.bottom <= letter.Center().y; };
    const auto isNumberOrPoint = [&](const SymbolResult& figure) {
        return 2 * figure.rect.Height() >= letter.Height() || 4 * figure.rect.Height() <= letter.Height();
    };
    return std::isupper(uint8_t(symbol->Recognized[0])) != 0 && std::all_of(start, symbol, isRaised) &&
           std::any_of(start, symbol, isNumberOrPoint);
}

/// The one that opens a German phrase stands on the line, as close to the word before it as a comma.
bool IsLowQuotationMark(Symbol mark, Symbol end)
{
    return ContainsAnyOf(*mark, "\"") && mark + 1 != end && mark->rect.top > mark[1].rect.Center().y;
}

double NarrowestSpaceBetween(const SymbolResult& before, const SymbolResult& symbol)
{
    if (ContainsAnyOf(symbol, ":!?;,."))
        return NarrowestSpaceBeforeSign;
    if (BeginsAnew(before, symbol))
        return NarrowestSpaceBeforeCapital;
    return IsPartOfNumber(before) || IsPartOfNumber(symbol) ? NarrowestSpaceAtNumber : NarrowestSpace;
}

/// A rejected glyph of the size of letters leaves its mark, others are left out, except the first.
SymbolResult JoinWord(const TextLineState& line, Symbol first, Symbol end)
{
    SymbolResult word = *first;
    const auto noteSureness = [&word](bool isSure) {
        word.SureLetters += CString(isSure ? '!' : ' ', word.Recognized.GetLength() - word.SureLetters.GetLength());
    };
    noteSureness(first->isSure);
    for (Symbol symbol = first + 1; symbol != end; ++symbol) {
        const bool isDotBelowArm = IsOneOf(*symbol, ".,") && symbol->rect.left > symbol[-1].rect.Center().x;
        if (symbol->rect.right <= word.rect.right && !isDotBelowArm)
            continue;
        if (symbol->IsAccepted())
            word.Merge(*symbol);
        else if (symbol->Alternative.FindAnyOf("l19y5") >= 0 && IsPlacedLikeComma(line, symbol->rect))
            word.AppendText(",", *symbol);
        else if (CountLetters(word.Recognized) > 0 && HasSizeOfLetter(line, word, *symbol))
            word.AppendText(IsMarkOfLetter(symbol->Recognized[0]) ? symbol->Recognized : CString("^"), *symbol);
        noteSureness(symbol->isSure);
    }
    return word;
}

/// The French "œ" is cut into two letters, which touch.
bool HoldsJoinedOe(Symbol first, Symbol end)
{
    return std::adjacent_find(first, end, [](const SymbolResult& left, const SymbolResult& right) {
               return IsOneOf(left, "oO") && IsOneOf(right, "e") && right.rect.left <= left.rect.right;
           }) != end;
}

/// Single letters are in the lists, too, but only these are words.
bool IsKnownAsWritten(const CString& word)
{
    const std::string letters(WithoutPunctuation(std::string_view(word)));
    return letters == "I" || letters == "A" || IsChordName(word) ||
           (letters.size() > 1 && IsWrittenSoInAnyWordList(letters));
}

bool IsLetter(char byte) { return std::isalpha(uint8_t(byte)) != 0; }

/// A stroke between two letters is one, too, and so is one behind the last small letter of a syllable.
void ReadOnesAmongLetters(CString& word)
{
    for (int i = 0; i < word.GetLength(); ++i) {
        const int end = i + word.MidFrom(i).LeadingRunIn("1!").GetLength();
        const bool isBehindLetter = i > 0 && IsLetterByte(word[i - 1]);
        const int lettersBehind = int(std::find_if_not(&word[end], &word[word.GetLength()], IsLetterByte) - &word[end]);
        const bool isBehindSmallLetter = isBehindLetter && IsSmallLetter(word[i - 1]) && // "c1" may be "C1"
                                         (i > 1 || CString(word[0], 1).FindAnyOf(LikeTheirCapitals) < 0);
        const bool endsSyllable = isBehindSmallLetter && word[i] == '1' && end == i + 1 &&
                                  std::isdigit(uint8_t(word[end])) == 0 && !IsChordName(word);
        if (end > i && (endsSyllable || lettersBehind >= (isBehindLetter ? 1 : FewestLettersBehindOne)))
            word = word.Left(i) + CString('l', end - i) + word.MidFrom(end);
    }
}

/// No capital "I" stands behind a small letter, as in "aIl", unless that is a part of a name, as in "McIntyre".
void ReadStrokesInside(CString& word)
{
    if (IsChordName(word) || word.Find("Mc") >= 0 || word.Find("Mac") >= 0)
        return;
    for (int i = 1; i < word.GetLength(); ++i)
        if (word[i] == 'I' && IsSmallLetter(word[i - 1]))
            word = word.Left(i) + "l" + word.MidFrom(i + 1);
}

/// Among digits "O" is a zero and a stroke a one; among letters a one is a stroke, and among capitals that is an "I".
void ReadByCompany(CString& word, bool isInsideWord)
{
    if (word.GetLength() < 2)
        return;
    if (IsLetter(word[1]) && word.FindAnyOf(".,") == 0) // a speck or a part of the letter
        word = word.MidFrom(1);
    const bool isNumber = word.FindAnyOf("123456789") >= 0 && word.LeadingRunIn("0123456789oOlI().,-") == word;
    if (isNumber)
        word.ReplaceChar('o', '0');
    if (isNumber || word.FindAnyOf("234567890") >= 0) {
        if (word.FindAnyOf("p") != 1) // "Op.9"
            word.ReplaceChar('O', '0');
        word.ReplaceChar('l', '1');
        word.ReplaceChar('I', '1');
    }
    ReadOnesAmongLetters(word);
    ReadStrokesInside(word);
    const QString letters = word.ToQString();
    const bool hasSmallLetter = std::any_of(
        letters.begin(), letters.end(), [](QChar letter) { return letter.isLower() && letter != QLatin1Char('l'); });
    const bool isSyllable = CountCharacters(std::string(WithoutPunctuation(std::string_view(word))).c_str()) == 2 &&
                            QStringLiteral("AEOUÄÖÜ").contains(letters[0]); // as in "Al-len"
    if (isInsideWord) {
        if (word[0] == 'I')
            word = "l" + word.MidFrom(1);
        return;
    }
    if (!hasSmallLetter && word.Find("ll") < 0 && !isSyllable)
        word.ReplaceChar('l', 'I');
    // No word begins with a small "l" before a consonant: "Ich", "I'll", but "l'amour".
    const char second = word[1] == '\'' ? word[2] : word[1];
    if (word[0] == 'l' && std::string_view("bcdfgkmnpqrstvwx").find(second) != std::string_view::npos)
        word = "I" + word.MidFrom(1);
    if (word == "l'll")
        word = "I'll";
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

void COcrLineAssembler::BuildWords()
{
    FindTinyPoints();
    FindThinHyphens();
    ReadTouchingUmlauts();
    for (SymbolResult& symbol : symbols)
        GermanLetterToUtf8(symbol.Recognized);
    std::vector<int> sizes;
    for (size_t i = 0; i < symbols.size(); ++i) {
        const TextLineState line = LineAround(i);
        sizes.push_back(SmallLetterHeight(line));
        if (IsSmallF(i))
            symbols[i].Recognized = "f";
        CorrectSymbolClass(line, symbols[i]);
        if (symbols[i].Recognized == "m" && symbols[i].IsAccepted())
            symbols[i].Recognized = ReadThreeStems(recognizer, symbols[i].rect);
        if (TouchesNext(i) && IsOneOf(symbols[i], "n") && IsOneOf(symbols[i + 1], "n") &&
            !(symbols[i].isSure && symbols[i + 1].isSure)) {
            CRect pair;
            pair.Union(symbols[i].rect, symbols[i + 1].rect);
            if (AreRAndM(recognizer, pair)) {
                symbols[i].Recognized = "r";
                symbols[i + 1].Recognized = "m";
            }
        }
        ReadMarkAbove(line, i);
    }
    for (Symbol first = symbols.begin(), end = first; first != symbols.end(); first = end) {
        end = EndOfLine(first);
        SplitWords(first, end, sizes);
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
    const MarkAbove mark = recognizer.MarkAboveLetter(letter);
    if (IsOneOf(symbol, "u") && mark.kind == MarkAbove::Dot && mark.place >= LeftmostDotOfMi && index > 0 &&
        IsOneOf(symbols[index - 1], "n") && TouchesNext(index - 1)) {
        symbols[index - 1].Recognized = "m";
        symbol.Recognized = "i";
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

/// Where words begin that stand closer to the one before them than others; nowhere when it is one word.
std::vector<SymbolList::iterator> COcrLineAssembler::FindCloseSpaces(Symbol first, Symbol end, int size) const
{
    for (const bool isMeasuredAtFoot : {false, true}) {
        const std::vector<Symbol> starts = FindWideGaps(first, end, size, isMeasuredAtFoot);
        if (!starts.empty() && AreWords(first, starts, end, size))
            return starts;
    }
    return {};
}

/// The symbols behind the widest gaps. The arm of an "f" hides what is seen at its foot.
std::vector<SymbolList::iterator> COcrLineAssembler::FindWideGaps(Symbol first, Symbol end, int size,
                                                                  bool isMeasuredAtFoot) const
{
    const auto gap = [&](Symbol right) {
        const SymbolResult& left = right[-1];
        return right->rect.left - (isMeasuredAtFoot ? RightOfFoot(recognizer, left, *right) : left.rect.right);
    };
    // Signs stand apart, too, but no word begins at those that close one.
    const auto closes = [&](Symbol sign) {
        return !HoldsText(*sign) && (sign + 1 == end || !HoldsText(sign[1]) || gap(sign + 1) >= gap(sign));
    };
    std::vector<double> gaps;
    for (Symbol symbol = first + 1; symbol < end; ++symbol)
        gaps.push_back(closes(symbol) ? 0 : gap(symbol));
    std::vector<double> sorted = gaps;
    double narrowest = std::max(NarrowestCloseSpace * size, UsualSpace * UsualGaps::MedianOf(sorted));
    std::sort(sorted.begin(), sorted.end());
    // In coarse print the widest one may differ from the others by a single pixel.
    if (const size_t count = sorted.size(); count > 1 && sorted[count - 1] > sorted[count - 2])
        narrowest = std::min(narrowest, std::max(NarrowestLoneSpace * size, sorted[count - 1]));
    std::vector<Symbol> starts;
    for (size_t i = 0; i < gaps.size(); ++i)
        if (gaps[i] >= narrowest)
            starts.push_back(first + long(i) + 1);
    return starts;
}

/// Whether all pieces are in the lists, with what hyphens join to them, but not what they make together. Beside a
/// hyphen, one may also be a part of an unknown word.
bool COcrLineAssembler::AreWords(Symbol first, const std::vector<Symbol>& starts, Symbol end, int size) const
{
    const CString before = LettersBeforeHyphen(first, size), behind = LettersBehindHyphen(end, size);
    const auto lettersOf = [&](Symbol start, Symbol next) {
        CString text = MakeWord(start, next).Recognized;
        text.ReplaceAll("-", "");
        return (start == first ? before : CString()) + text + (next == end ? behind : CString());
    };
    if (IsKnownAsWritten(MakeWord(first, end).Recognized) || IsKnownAsWritten(lettersOf(first, end)))
        return false;
    const auto isHyphen = [&](Symbol symbol) {
        return symbol != symbols.end() && symbol->Line == first->Line && symbol->Recognized == "-";
    };
    const bool isRest = first != symbols.begin() && isHyphen(first - 1), goesOn = isHyphen(end - 1) || isHyphen(end);
    const bool beginsLine = first == symbols.begin() || first[-1].Line != first->Line;
    bool hasUnknownPart = false;
    int longest = 0; // of the known words
    Symbol start = first;
    for (size_t i = 0; i <= starts.size(); ++i) {
        const Symbol next = i < starts.size() ? starts[i] : end;
        const bool isFirst = start == first, isLast = next == end;
        const bool isPart = (isFirst && (isRest || beginsLine)) || (isLast && goesOn);
        // Of a word that goes on in another line nobody knows the rest.
        const bool isCutOff = (isFirst && isRest && before.IsEmpty()) || (isLast && goesOn && behind.IsEmpty());
        const CString word = lettersOf(start, next);
        const bool isKnown = !isCutOff && IsKnownAsWritten(word);
        if (!isKnown && !isPart)
            return false;
        hasUnknownPart |= !isKnown;
        longest = std::max(longest, isKnown ? CountLetters(word) : 0);
        start = next;
    }
    return !hasUnknownPart || longest >= ShortestWordBesideParts;
}

/// Those of the syllables that hyphens join to the one that begins there.
CString COcrLineAssembler::LettersBeforeHyphen(Symbol first, int size) const
{
    CString letters;
    Symbol symbol = first;
    const auto hasBefore = [&] { return symbol != symbols.begin() && symbol[-1].Line == first->Line; };
    while (hasBefore() && symbol[-1].Recognized == "-")
        for (--symbol; hasBefore() && HoldsText(symbol[-1]); --symbol) {
            const bool isWholeSyllable =
                symbol->Recognized != "-" && symbol->rect.left - symbol[-1].rect.right >= NarrowestSpace * size;
            if (isWholeSyllable)
                return letters;
            letters = symbol[-1].Recognized + letters;
        }
    return letters;
}

/// Likewise of those behind the one that ends there.
CString COcrLineAssembler::LettersBehindHyphen(Symbol end, int size) const
{
    CString letters;
    Symbol symbol = end[-1].Recognized == "-" ? end - 1 : end;
    const auto isInLine = [&] { return symbol != symbols.end() && symbol->Line == end[-1].Line; };
    while (isInLine() && symbol->Recognized == "-")
        for (++symbol; isInLine() && HoldsText(*symbol); ++symbol) {
            const bool isWholeSyllable =
                symbol[-1].Recognized != "-" && symbol->rect.left - symbol[-1].rect.right >= NarrowestSpace * size;
            if (isWholeSyllable)
                return letters;
            letters += symbol->Recognized;
        }
    return letters;
}

/// The sizes are those of the small letters around each character.
void COcrLineAssembler::SplitWords(Symbol first, Symbol end, const std::vector<int>& sizes)
{
    const UsualGaps usual(first, end, sizes[size_t(first - symbols.begin())]);
    Symbol before = first, start = first; // the one that reaches furthest, and where its word begins
    Symbol startBefore = end;             // of the word before it, if there is one
    double gapBefore = 0;
    const bool hasText =
        std::any_of(first, end, [](const SymbolResult& symbol) { return symbol.IsAccepted() && HoldsText(symbol); });
    const auto endWord = [&](Symbol behind) {
        for (const Symbol space : FindCloseSpaces(start, behind, sizes[size_t(start - symbols.begin())])) {
            results.words.push_back(MakeWord(start, space));
            startBefore = end;
            start = space;
        }
        const SymbolResult word = MakeWord(start, behind);
        if (startBefore != end && gapBefore < WidestLetterGap &&
            AreOneWord(results.words.back(), word, gapBefore < LeastOfUsualSpace * usual.betweenWords)) {
            results.words.back() = MakeWord(startBefore, behind);
        }
        else {
            const bool isText = !word.IsRejected() && (HoldsText(word) || ContainsAnyOf(word, WordSigns));
            if (isText)
                results.words.push_back(word);
            else if (hasText)
                NoteUnreadWord(start, behind);
            startBefore = isText ? start : end;
        }
        start = behind;
    };
    for (Symbol symbol = first + 1; symbol != end; ++symbol) {
        const double gap = double(symbol->rect.left - before->rect.right) / sizes[size_t(symbol - symbols.begin())];
        const bool isNewWord = IsBehindPunctuation(start, *before, symbol) || IsRaisedNumberBefore(start, symbol) ||
                               IsLowQuotationMark(symbol, end);
        double narrowest =
            IsClosingMark(symbol, end) ? NarrowestSpaceBeforeSign : NarrowestSpaceBetween(*before, *symbol);
        if (IsOneOf(*before, "1lI") && IsOneOf(*symbol, "1lI") && std::any_of(start, symbol, IsFigure)) // far apart
            narrowest = WidestGapInNumber;
        else if (IsFigure(*before) && IsFigure(*symbol))
            narrowest = std::max(narrowest, std::min(LeastOfSpaceInNumber * usual.betweenWords, WidestGapInNumber));
        if (isNewWord || gap >= std::max(narrowest, UsualSpace * usual.betweenLetters)) {
            endWord(symbol);
            gapBefore = isNewWord ? WidestLetterGap : gap;
        }
        if (symbol->rect.right > before->rect.right || start == symbol)
            before = symbol;
    }
    endWord(end);
}

/// Where all letters of a short word touch, as in "ah,", nothing of it is read.
void COcrLineAssembler::NoteUnreadWord(Symbol first, Symbol end)
{
    const int size = SmallLetterHeight(LineOf(*first));
    const auto isUnreadLetter = [&](const SymbolResult& symbol) {
        return symbol.IsRejected() && symbol.rect.Height() >= size - 1 && symbol.rect.Width() >= size;
    };
    SymbolResult word;
    word.Line = first->Line;
    word.sLine = first->sLine;
    for (Symbol symbol = first; symbol != end; ++symbol)
        word.rect.UnionWith(symbol->rect);
    if (word.rect.Height() <= TallestUnreadWord * size && std::any_of(first, end, isUnreadLetter))
        results.unreadWords.push_back(word);
}

/// Behind a small letter and a hyphen, unless that is the dash before a single letter, as in "and - I".
bool COcrLineAssembler::IsInsideWord(Symbol first, Symbol end) const
{
    const auto isHyphen = [&](Symbol symbol) {
        return symbol != symbols.end() && symbol->Line == first->Line && symbol->Recognized == "-";
    };
    return first - symbols.begin() > 1 && isHyphen(first - 1) && IsSmallLetter(first[-2].Recognized[0]) &&
           (end - first > 1 || isHyphen(end));
}

SymbolResult COcrLineAssembler::MakeWord(Symbol first, Symbol end) const
{
    SymbolResult word = JoinWord(LineOf(*first), first, end);
    if (!word.IsRejected()) {
        ReadByCompany(word.Recognized, IsInsideWord(first, end));
        if (HoldsJoinedOe(first, end))
            JoinOe(word.Recognized);
    }
    return word;
}

} // namespace vx
