// From the characters of a line to its words: where spaces are

#include "Recognition/ocr/OcrLineAssembler.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/LettersByCompany.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/StemsOfLetters.h"
#include "Recognition/ocr/TinyMarks.h"
#include "Recognition/ocr/Umlauts.h"
#include "Recognition/ocr/WordList.h"

#include <algorithm>
#include <cctype>
#include <vector>

namespace vx {

namespace {

using Symbol = SymbolList::iterator;

constexpr const char* WordSigns = "%&?!/=();:-_"; // each is a word even by itself
constexpr double LowestUnreadLetter = 0.6, HighestUnreadLetter = 1.8;
constexpr double LowestStrokeInWord = 0.8, HighestSignInWord = 1.5, LowestRaisedSign = 0.3; // of its height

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
constexpr double LeastOfUsualSpace = 0.4; // between syllables, which stand close where there is no room for a hyphen

/// A line may begin with a small number, so the word counts as well.
bool HasSizeOfLetter(const TextLineState& line, const SymbolResult& word, const SymbolResult& glyph)
{
    const int height = glyph.rect.Height(), middle = glyph.rect.Center().y;
    const bool fitsWord =
        height <= HighestSignInWord * word.rect.Height() && middle > word.rect.top && middle < word.rect.bottom;
    if (fitsWord && height >= LowestStrokeInWord * word.rect.Height())
        return true; // the stroke before a chord's bass, too
    // The raised sign of a chord
    if (ContainsAnyOf(word, ChordRoots) && word.Recognized.LeadingRunIn("ABCDEFG%#m") == word.Recognized &&
        height >= LowestRaisedSign * word.rect.Height() && glyph.rect.Width() >= height / 2 &&
        middle < word.rect.Center().y)
        return true;
    return IsMarkOfLetter(glyph.Recognized[0]) && height >= LowestUnreadLetter * line.meanCharHeight &&
           (height <= HighestUnreadLetter * line.meanCharHeight || fitsWord);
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
        return IsChordName(text) || IsKnownWord(text);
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

/// Such as that of an octave, which may reach up to the next direction.
bool IsBehindDashedLine(Symbol start, Symbol symbol)
{
    constexpr int FewestDashes = 4;
    return symbol - start > FewestDashes && IsLetterByte(symbol->Recognized[0]) &&
           std::all_of(symbol - FewestDashes, symbol, [](const SymbolResult& dash) { return IsOneOf(dash, "-_"); });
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

/// Letters that are printed as one look like others, which no word has at that place: "cœur" and "flow".
void ReadLigatures(CString& word, bool isInsideWord)
{
    constexpr std::string_view SharpS("ß"), Vowels("aeiouy");
    if (!isInsideWord && std::string_view(word).find(SharpS) == 0) {
        const CString rest = word.MidFrom(int(SharpS.size()));
        // The hyphen before such a syllable may be lost.
        const bool maySoundGerman = rest.FindAnyOf("e") == 0 && Vowels.find(rest.MidFrom(1)[0]) == Vowels.npos;
        if (CountLetters(rest) > 1 && rest.FindAnyOf("t") != 0 && !maySoundGerman)
            word = "fl" + rest;
    }
    if (word.Find("Qeu") == 0)
        word = "Œ" + word.MidFrom(2);
    word.ReplaceAll("Qeu", "œu");
}

} // namespace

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
                               IsTripletBelowEnd(*before, *symbol) || IsLowQuotationMark(symbol, end) ||
                               IsBehindDashedLine(start, symbol) || (IsOneOf(*before, ")") && IsOneOf(*symbol, "("));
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
        const bool isInsideWord = IsInsideWord(first, end);
        ReadByCompany(word.Recognized, isInsideWord);
        ReadLigatures(word.Recognized, isInsideWord);
        if (HoldsJoinedOe(first, end))
            JoinOe(word.Recognized);
    }
    return word;
}

} // namespace vx
