#include "Recognition/ocr/OcrInterpreter.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/ocr/LettersByCompany.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/Phrase.h"
#include "Recognition/ocr/TypeOfWords.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int LongestNumberOfBar = 3;      // characters
constexpr double TallestNumberOfBar = 1.4; // spaces

bool HasOnlySureLetters(const SymbolResult& word)
{
    return !word.SureLetters.IsEmpty() && word.SureLetters.FindAnyOf(" ") < 0;
}

bool IsBesideHyphen(const LineResult& words, size_t i)
{
    const auto isHyphen = [&](size_t other) { return other < words.size() && words[other].Recognized == "-"; };
    return isHyphen(i + 1) || isHyphen(i - 1) || words[i].Recognized.FindAnyOf("-") >= 0;
}

/// It stands before its staves; the parts have their names from elsewhere.
bool IsInstrumentName(const CRect& system, const CRect& text)
{
    return text.right <= system.left && text.Center().y > system.top && text.Center().y < system.bottom;
}

bool IsLooseSignOfChord(const SymbolResult& word) { return word.Recognized == "maj7" || word.Recognized == "m7b5"; }

bool IsNumber(const CString& text)
{
    return !text.IsEmpty() && text.GetLength() <= LongestNumberOfBar &&
           std::string_view(text).find_first_not_of("0123456789") == std::string_view::npos;
}

int ValueOf(const CString& number) { return std::atoi(number); }

/// The letter in its ring looks like the sign of a chord. A year stands behind it.
void ReadCopyrightSigns(LineResult& words)
{
    const auto isYear = [&](size_t i) {
        const CString& text = words[i].Recognized;
        return text.GetLength() >= 4 && text.LeadingRunIn("0123456789").GetLength() == 4 &&
               (text[0] == '1' || text[0] == '2');
    };
    for (size_t i = 1; i < words.size(); ++i)
        if (IsLooseSignOfChord(words[i]) &&
            (words[i - 1].Recognized == "Copyright" || (i + 1 < words.size() && isYear(i + 1))))
            words[i].Recognized = "©", words[i].SureLetters = "!!";
}

/// The 1 of "Op.1" is a bare stroke.
void ReadNumberOfWork(CString& word)
{
    const CString number = word.Left(word.GetLength() - 1) + "1";
    if (word.Right(1).FindAnyOf("lI") == 0 && IsNumberOfWork(number))
        word = number;
}

/// What stands in brackets above a trill. The engines make letters of such heavy digits.
bool AreFingersOfTrill(const CLocMgrSet& symbols, const SymbolResult& word)
{
    const CRect& box = word.rect;
    const CRect below(box.left, box.Center().y, box.right, box.bottom + box.Height());
    return word.Recognized.Find("(") == 0 && word.Recognized.FindAnyOf("123456789") > 0 &&
           symbols.trills.Overlaps(RectToXYWH(below));
}

void TakeOffScraps(Phrase& phrase)
{
    for (CString* const text : {&phrase.text, &phrase.marked}) {
        text->ReplaceAll("~", "");
        text->TrimStart();
        text->TrimEnd();
        if (text->Left(1) == "-" && IsLetterByte((*text)[1])) // the end of a slur, or of a beam
            *text = text->MidFrom(1);
    }
}

/// False for what is neither a copyright nor a short direction.
bool PutKnownPhraseRight(Phrase& phrase)
{
    const bool isCopyright = IsCopyright(phrase.text);
    if (isCopyright)
        for (CString* const text : {&phrase.text, &phrase.marked})
            *text = "©" + text->MidFrom(std::max(text->FindAnyOf(" "), 0));
    const CString direction = FindShortDirection(phrase.text);
    if (!direction.IsEmpty())
        phrase.text = phrase.marked = direction;
    return isCopyright || !direction.IsEmpty();
}

/// It shows how far a direction or an octave reaches, and what stands behind it is another text.
bool IsDashedLine(const CString& text)
{
    constexpr int FewestDashes = 4;
    const CString end = text.Right(FewestDashes);
    return end.GetLength() == FewestDashes && end.LeadingRunIn("-_") == end && CountLetters(text) == 0;
}

/// Among chords, a letter and a digit are one that has no form here, or one that has lost its start.
bool IsChordWithoutForm(const CString& text)
{
    const bool hasRoot = text.FindAnyOf("ABCDEFGH") == 0;
    const bool lacksStart = text[0] == '?' && text.FindAnyOf(ChordRoots) == 1;
    return lacksStart || (hasRoot && (CountLettersAndDigits(text) > 1 || text.FindAnyOf("#%?") > 0));
}

} // namespace

void COcrInterpreter::Interpret(std::vector<LineResult>& lines, const std::vector<LineInfo>& infos)
{
    for (LineResult& words : lines) {
        NoteNumberOfBar(words);
        ReadCopyrightSigns(words);
        DropOtherSigns(words);
        CutOffFine(words);
        CutOffDynamics(words);
        CutOffChords(words);
        for (size_t i = 0; i < words.size(); ++i) {
            SimplifyTypography(words[i].Recognized);
            ReadNumberOfWork(words[i].Recognized);
            ReadLoneStroke(words, i);
        }
    }
    LearnChords(lines);
    builder.TellLanguageBy(CollectSungText(lines));
    std::vector<Line> printed;
    for (LineResult& words : lines) {
        if (words.empty())
            continue;
        const auto info =
            std::find_if(infos.begin(), infos.end(), [&](const LineInfo& each) { return each.nLine == words[0].Line; });
        Phrase all;
        for (const SymbolResult& word : words)
            all.Add(word);
        const bool isMeasured = info != infos.end();
        const int capitals = isMeasured && info->lineHeight > 0 ? info->lineHeight : all.box.Height();
        printed.push_back({words, isMeasured ? info->Anchor().y : -1, all.FontHeightOr(2 * capitals)});
        printed.back().areRehearsalLetters = AreRehearsalLetters(words, lines);
    }
    FindVerseRows(printed);
    for (const Line& line : printed)
        InterpretLine(line);
}

void COcrInterpreter::NoteNumberOfBar(const LineResult& words)
{
    if (!words.empty() && IsNumberOfBar(words, words[0]) && IsNumber(words[0].Recognized))
        numberedFrom.insert(ValueOf(words[0].Recognized) - IndexOfBar(words[0].rect));
}

/// What has been found at their place says what they are.
void COcrInterpreter::DropOtherSigns(LineResult& words) const
{
    const bool areChords = ReadsLikeChords(words);
    const auto isSureChord = [&](const SymbolResult& word) { // no other sign reads like "Eb" or "Em"
        return areChords && IsChordName(word.Recognized) &&
               (word.Recognized.FindAnyOf("%#m") > 0 ||
                (words.size() >= FewestChordsBesideWords && HasOnlySureLetters(word)));
    };
    const auto isNumberOfEnding = [&](const SymbolResult& word) {
        const std::vector<CEnding>& endings = symbols.longSymbols.Endings();
        return std::any_of(endings.begin(), endings.end(), [&](const CEnding& ending) {
            return 1000 * RectIntersectionArea(word.rect, ending.numbersRect) >=
                   LeastPartOfOtherSign * word.rect.Width() * word.rect.Height();
        });
    };
    const auto isAtNoteOrRest = [&](const SymbolResult& word) {
        return symbols.IsClaimedByNoteOrRest(word.rect.TopLeft(), {word.rect.right, word.rect.bottom}) ||
               ConsistsOfHeads(symbols, word.rect) || AreFingersOfTrill(symbols, word);
    };
    const auto isOtherSign = [&](const SymbolResult& word) {
        const XYWHRect box = RectToXYWH(word.rect);
        const bool isScrap = IsLooseSignOfChord(word); // like a triangle
        return isScrap || isAtNoteOrRest(word) || isNumberOfEnding(word) || IsNumberOfBar(words, word) ||
               (CountCharacters(word.Recognized) <= 3 && word.Recognized.FindAnyOf("23456789") >= 0 &&
                IsNarrowBracket(symbols, word.rect)) ||
               symbols.rehearsalMarks.IsCovered(box, LeastPartOfOtherSign) ||
               (!isSureChord(word) && symbols.trash.IsCovered(box, LeastPartOfOtherSign));
    };
    words.erase(std::remove_if(words.begin(), words.end(), isOtherSign), words.end());
}

/// The first word of a line, whatever letters have been read into it.
bool COcrInterpreter::IsNumberOfBar(const LineResult& line, const SymbolResult& word) const
{
    const StaffLocData* const staff = symbols.NearestStaff(word.rect);
    const bool standsAlone =
        &word == &line.front() && (line.size() == 1 || line[1].rect.left - word.rect.right > word.rect.Height());
    return staff != nullptr && standsAlone && CountCharacters(word.Recognized) <= LongestNumberOfBar &&
           word.rect.Height() <= TallestNumberOfBar * staff->context.Space() &&
           word.rect.bottom <= staff->context.LinesAt(word.rect.Center().x).OuterTop() &&
           word.rect.left > staff->context.record->xStart - LongestNumberOfBar * staff->context.Space() &&
           StandsAtStartOfStaff(symbols, staff->staffIndex, word.rect);
}

/// Each stands at its own note, as do the buttons of an accordion, and no score has an element for them.
/// @param widestGap in one of them, in heights of its letters
void COcrInterpreter::AddFigures(const Line& line, int widestGap)
{
    const auto add = [&](const Phrase& figures) {
        if (!SetCursorToStaffAbove(OnMarksStaff, line))
            builder.SetCursorToStaff(OnMarksStaff, StaffOfWord(symbols, figures.box)->staffIndex);
        builder.AddText(OnMarksStaff, figures.box, figures.marked, line.fontHeight, figures.IsItalic());
    };
    Phrase figures;
    for (const SymbolResult& word : line.words) {
        if (CountLettersAndDigits(word.Recognized) == 0 || symbols.longSymbols.FindUsableTupletAt(word.rect) != nullptr)
            continue;
        if (!figures.text.IsEmpty() && word.rect.left - figures.box.right > widestGap * word.rect.Height())
            add(std::exchange(figures, {}));
        figures.Add(word);
    }
    if (!figures.text.IsEmpty())
        add(figures);
}

void COcrInterpreter::InterpretLine(const Line& line)
{
    if (symbols.fingerings.GetCount() == 0 && ReadsLikeFigures(line.words))
        return AddFigures(line, 1);
    if (NamesBassButtons(symbols, line.words))
        return AddFigures(line, 0);
    const bool hasChords = chordCount >= FewestChordsOnPage && InterpretChordSymbols(line);
    const bool isSung = IsSung(line);
    if (!hasChords)
        ReadByCompany(line.words, isSung);
    if (!isSung) {
        for (SymbolResult& word : line.words) {
            if (!hasChords)
                ReadInnerCapitals(word.Recognized);
            if (word.SureLetters.IsEmpty() || word.SureLetters.Find(" ") >= 0)
                CorrectMusicTerm(word.Recognized, &word == &line.words.front());
        }
        ReadDirections(line.words);
        if (InterpretExpressionPhrases(line))
            return;
    }
    if (hasChords || !InterpretLyrics(line))
        InterpretTexts(line, hasChords && !symbols.options.suppressChordSymbols, isSung);
}

/// Whether they may be one text. An upright "Fine" at the end of a bar is none with the slanted word of the next bar,
/// nor is a bold tempo with the thin direction behind it. In a title, the words may be of several weights.
bool COcrInterpreter::BelongTogether(const SymbolResult& left, const SymbolResult& right, int widestGap) const
{
    return right.rect.left - left.rect.right <= widestGap && HaveOneSlant(left, right) &&
           (HaveOneWeight(symbols.UnerasedImage(), left, right) || !IsCloseToStaff(left));
}

/// A title stands farther away.
bool COcrInterpreter::IsCloseToStaff(const SymbolResult& word) const
{
    const StaffLocData& staff = *StaffOfWord(symbols, word.rect);
    const StaffSegment lines = staff.context.LinesAt(word.rect.Center().x);
    return std::max(lines.Top() - word.rect.bottom, word.rect.top - lines.Bottom()) <=
           FarthestWordOfBar * staff.context.Space();
}

/// Counted from the page's first one.
int COcrInterpreter::IndexOfBar(const CRect& word)
{
    builder.SetCursorToStaff(OnMarksStaff, symbols.NearestStaff(word)->staffIndex);
    return builder.MeasureAt(OnMarksStaff, word.Center().x).bar->GetIndex();
}

/// Above a staff, where it isn't the number of that bar. On pages whose lines have no numbers nothing tells.
bool COcrInterpreter::IsOtherNumber(const Phrase& phrase)
{
    const std::string digits = phrase.text.ToStdString();
    const StaffLocData* const staff = symbols.NearestStaff(phrase.box);
    const bool areFingers = symbols.fingerings.GetCount() > 0 && digits.find_first_of("06789") == digits.npos;
    if (digits.size() < 2 || !IsNumber(phrase.text) || areFingers || numberedFrom.empty() ||
        StandsInBracket(symbols, phrase.box) ||
        phrase.box.bottom > staff->context.LinesAt(phrase.box.Center().x).OuterTop())
        return false;
    const int from = ValueOf(phrase.text) - IndexOfBar(phrase.box); // or it stands before its barline
    return numberedFrom.count(from) == 0 && numberedFrom.count(from - 1) == 0;
}

/// Far larger than any scrap, and there is paper all around it.
bool COcrInterpreter::IsLargeLetter(const Phrase& phrase) const
{
    constexpr int LeastHeight = 2; // spaces
    if (phrase.text.GetLength() != 1 || CountLetters(phrase.text) != 1 || phrase.marked.GetLength() != 2 ||
        phrase.box.Height() < LeastHeight * symbols.NearestStaff(phrase.box)->context.Space())
        return false;
    const int margin = phrase.box.Height() / 4;
    CRect around = phrase.box, letter = phrase.box;
    around.Grow(margin, margin);
    letter.Grow(1, 1);
    return symbols.UnerasedImage().BlackCount(around) == symbols.UnerasedImage().BlackCount(letter);
}

/// A Roman numeral with a point above the beginning of a system.
bool COcrInterpreter::IsNumberOfMovement(const Phrase& phrase) const
{
    if (!IsRomanNumberWithPoint(phrase.text))
        return false;
    const StaffLocData& staff = *StaffOfWord(symbols, phrase.box);
    const StaffRecord& record = symbols.Staves()[staff.staffIndex];
    const int space = record.space, x = phrase.box.Center().x;
    const auto overlaps = [&](const CEnding& ending) { return RectsOverlap(ending.rect, phrase.box); };
    const std::vector<CEnding>& endings = symbols.longSymbols.Endings();
    return (record.flags & StaffLink::Above) == 0 && x < record.xStart + (record.xEnd - record.xStart) / 5 &&
           phrase.box.bottom < staff.context.LinesAt(x).Top() && phrase.box.Height() >= space &&
           std::none_of(endings.begin(), endings.end(), overlaps);
}

/// What is sung but belongs to no notes is a text, too: no word of it is too short, and none is a sign.
void COcrInterpreter::InterpretTexts(const Line& line, bool amongChords, bool isSung)
{
    const bool areGermanChords = !isSung && ReadsLikeGermanChords(line.words);
    const bool mayBeSigns = !isSung && !IsLineOfTitle(symbols, line.words);
    for (Phrase& phrase : CollectPhrases(line)) {
        TakeOffScraps(phrase);
        const bool isText = PutKnownPhraseRight(phrase) || areGermanChords || IsText(phrase, line) ||
                            (isSung && CountLetters(phrase.text) > 0) ||
                            (amongChords && IsChordWithoutForm(phrase.text));
        if ((!mayBeSigns || !InterpretExpression(phrase.text, phrase.box)) && isText)
            AddText(phrase, line, isSung);
    }
}

std::vector<Phrase> COcrInterpreter::CollectPhrases(const Line& line)
{
    int tallest = 0;
    for (const SymbolResult& word : line.words)
        tallest = std::max(tallest, word.rect.Height());
    std::vector<Phrase> phrases(1);
    const SymbolResult* last = nullptr; // of the phrase
    for (size_t i = 0; i < line.words.size(); ++i) {
        SymbolResult word = line.words[i];
        if (IsBesideHyphen(line.words, i)) // only the whole word would be in a dictionary
            word.SureLetters = CString('!', word.Recognized.GetLength());
        if (word.bInserted || symbols.fingerings.HasRecordCoveredBy(RectToXYWH(word.rect)) ||
            (!symbols.options.suppressChordSymbols && BelongsToDiagram(word)))
            continue;
        if (IsDashedLine(word.Recognized)) {
            phrases.emplace_back();
            last = nullptr;
            continue;
        }
        const std::string_view marks("*_");
        if (last == nullptr && std::string_view(word.Recognized).find_first_not_of(marks) == std::string_view::npos)
            continue; // no text begins with a dash that could not be read
        const Phrase& phrase = phrases.back();
        const int gap = last != nullptr ? word.rect.left - last->rect.right : 0;
        const bool isWiderGap = phrase.lastGap > 0 && gap > std::max(tallest, 3 * phrase.lastGap);
        const bool areNumbers = IsNumber(phrase.text) && IsNumber(word.Recognized) && gap > word.rect.Height();
        if (last != nullptr && (isWiderGap || areNumbers || !BelongTogether(*last, word, WidestGapInText * tallest)))
            phrases.emplace_back();
        else
            phrases.back().lastGap = gap;
        phrases.back().Add(word);
        last = &line.words[i];
    }
    return phrases;
}

/// Whether nothing but a text reads like that, whatever stands beside it.
bool COcrInterpreter::IsText(const Phrase& phrase, const Line& line)
{
    return HasWord(phrase.text) || IsNumberOfMovement(phrase) || IsOtherNumber(phrase) ||
           (IsNumberOfWork(phrase.text) && IsLineOfTitle(symbols, line.words)) || IsLargeLetter(phrase);
}

void COcrInterpreter::AddText(const Phrase& phrase, const Line& line, bool isSung)
{
    const bool isTempo = !phrase.IsItalic() && NamesTempo(phrase.text);
    const StaffLocData* const staff = isTempo                       ? StaffOfTempo(symbols, phrase.box)
                                      : NamesTechnique(phrase.text) ? StaffOfTechnique(symbols, phrase.box)
                                      : phrase.IsItalic()           ? StaffOfDirection(symbols, phrase.box)
                                                                    : StaffOfText(symbols, phrase.box);
    // All words of a verse hang on the staff that it is sung to, also those that a high note of the next one nears.
    if (!isSung || !SetCursorToStaffAbove(OnMarksStaff, line))
        builder.SetCursorToStaff(OnMarksStaff, staff->staffIndex);
    if (!IsInstrumentName(builder.CursorSystem(OnMarksStaff).rect, phrase.box))
        builder.AddText(OnMarksStaff, phrase.box, phrase.marked, phrase.FontHeightOr(line.fontHeight),
                        phrase.IsItalic());
}

} // namespace vx
