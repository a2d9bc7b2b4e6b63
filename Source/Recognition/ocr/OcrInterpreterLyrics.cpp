// Lyrics

#include "Recognition/ocr/OcrInterpreter.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LettersByCompany.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/LyricPlacement.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/Phrase.h"
#include "Recognition/ocr/VerseContinuation.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include <algorithm>
#include <map>
#include <vector>

namespace vx {

namespace {

constexpr int ShortestVerse = 6; // characters, unless it has a hyphen or an extender
constexpr int FewestSyllables = 5, FewestSyllablesWhereSung = 2;
constexpr int FewestSyllablesOfSong = 4; // below their notes; fewer may stand there by chance
constexpr int MostNotesOnSyllable = 2;   // on the average
constexpr int MostRecognizedVerses = 8;
constexpr int FarthestFirstVerse = 3, FarthestNextVerse = 2; // heights of the staff
constexpr int MostLyricShift = 2;                            // staff spaces, from one system to the next
constexpr const char* NeverSung = "#%@^+/\\<>|";

bool IsItalicLine(const LineResult& words)
{
    const auto isItalic = [](const SymbolResult& word) { return word.iItalic > CountCharacters(word.Recognized) / 2; };
    return std::count_if(words.begin(), words.end(), isItalic) > int(words.size()) / 2;
}

bool IsTooShortForVerse(const LineResult& words)
{
    CString text;
    for (const SymbolResult& word : words)
        text += word.Recognized + " ";
    return text.GetLength() < ShortestVerse && text.FindAnyOf("-_") < 0;
}

/// Alone in its row, it may be an upbeat: "A | day or two ago".
bool IsLoneVowel(const LineResult& words)
{
    return words.size() == 1 && words[0].Recognized.GetLength() == 1 && words[0].Recognized.FindAnyOf("AEIOaeoy") == 0;
}

/// Each syllable has an extender behind it.
bool AreAllHeld(const SymbolList& pieces)
{
    for (size_t i = 0; i < pieces.size(); ++i)
        if (CountLetters(pieces[i].Recognized) > 0 && (i + 1 == pieces.size() || pieces[i + 1].Recognized != "_"))
            return false;
    return true;
}

/// With the rest of a word, as the "den." of "scheiden." overleaf.
bool EndsSentence(const LineResult& words)
{
    const CString &first = words.front().Recognized, &last = words.back().Recognized;
    return IsSmallLetter(first[0]) && last.GetLength() > 1 && last.Right(1).FindAnyOf(".!?") == 0;
}

/// Among lyrics, "fine" is a word like others, but not "Fine".
bool IsDirection(const CString& text)
{
    return (LookupExpression(text) != nullptr && text != "fine") || IsMusicTerm(text) || IsShortDirection(text);
}

} // namespace

/// All that reads like lyrics, wherever it stands, with "|" between the syllables of a word.
CString COcrInterpreter::CollectSungText(const std::vector<LineResult>& lines)
{
    CString text;
    for (const LineResult& words : lines) {
        if (!ReadsLikeVerse(words))
            continue;
        const SymbolList pieces = SyllablesOf(words);
        for (size_t i = 0; i < pieces.size(); ++i)
            if (pieces[i].Recognized != "-")
                text += pieces[i].Recognized + (i + 1 < pieces.size() && pieces[i + 1].Recognized == "-" ? "|" : " ");
    }
    return text;
}

/// Where print is tight, the letters reach up to the staff, and beyond its lower end when that slopes.
bool COcrInterpreter::SetCursorToStaffAbove(int cursor, const Line& line)
{
    return line.anchorY >= 0 && builder.SetCursorToStaffAbove(cursor, BoundsOfLine(line.words).Center());
}

void COcrInterpreter::FindVerseRows(const std::vector<Line>& lines)
{
    std::map<int, int> lowest; // where the verses of a staff end, by its number
    for (const Line& line : lines) {
        if (!SetCursorToStaffAbove(OnLinesStaff, line))
            continue;
        if (ReadsLikeDirections(line.words))
            continue;
        const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
        const CRect box = BoundsOfLine(line.words);
        int& above = lowest.emplace(staff.staffNumber, staff.rect.bottom).first->second;
        if (box.top - above > FarthestNextVerse * staff.rect.Height() ||
            (IsNearerToStaffBelow(line, box.top - above) && !IsVerseBelowItsNotes(line, SyllablesOf(line.words))))
            continue;
        if (!ReadsLikeChords(line.words) && StandBelowNotes(builder, OnLinesStaff, SyllablesOf(line.words)))
            ReadFlatsAsLetters(line.words);
        const SymbolList pieces = PiecesOf(line);
        const bool isSurelySung = HasHyphenBetweenSyllables(pieces) || HoldsSyllables(pieces);
        if (!(CountSingable(pieces) >= FewestSyllablesOfSong && StandBelowNotes(builder, OnLinesStaff, pieces)) &&
            !HoldsSyllables(pieces) && !(ReadsLikeVerse(line.words) && (isSurelySung || CoversItsNotes(pieces))))
            continue;
        if (IsItalicLine(line.words) && !isSurelySung && !CoversItsNotes(pieces))
            continue; // directions, which stand below notes by chance
        above = box.bottom;
        hasItalicVerse |= IsItalicLine(line.words);
        verseRows.Learn(VerseLineOf(line));
    }
    if (!verseRows.IsEmpty())
        return;
    lowest.clear();
    for (const Line& line : lines) {
        if (!SetCursorToStaffAbove(OnLinesStaff, line))
            continue;
        const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
        int& above = lowest.emplace(staff.staffNumber, staff.rect.bottom).first->second;
        if (!IsLastOfSong(line, BoundsOfLine(line.words).top - above))
            continue;
        above = BoundsOfLine(line.words).bottom;
        verseRows.Learn(VerseLineOf(line));
    }
}

/// A song may end overleaf with a single syllable. Below who sings above a piano, a word that stands in the middle
/// below its note is no direction, unless it reads like one.
bool COcrInterpreter::IsLastOfSong(const Line& line, int gapAbove)
{
    if (gapAbove > FarthestNextVerse * builder.CursorStaff(OnLinesStaff).rect.Height() ||
        (IsNearerToStaffBelow(line, gapAbove) && !EndsSentence(line.words)) || IsItalicLine(line.words) ||
        ReadsLikeDirections(line.words))
        return false;
    const SymbolList pieces = PiecesOf(line);
    const auto isExpression = [](const SymbolResult& word) { return LookupExpression(word.Recognized) != nullptr; };
    const int staff = symbols.NearestStaff(builder.CursorStaff(OnLinesStaff).rect)->staffIndex;
    const auto isOfPiano = [&](int index) { return symbols.Staves()[index].marginShapeLinks != 0; };
    return !isOfPiano(staff) && symbols.SystemOfStaff(staff).Contains(staff + 1) && isOfPiano(staff + 1) &&
           CountSingable(pieces) > 0 && std::none_of(line.words.begin(), line.words.end(), isExpression) &&
           StandBelowNotes(builder, OnLinesStaff, pieces) && CoversItsNotes(pieces);
}

/// Its syllables, with their extenders, without the directions that have gone into the score. The cursor stands at the
/// staff above it.
SymbolList COcrInterpreter::PiecesOf(const Line& line) const
{
    LineResult words;
    std::copy_if(line.words.begin(), line.words.end(), std::back_inserter(words),
                 [](const SymbolResult& word) { return !word.bInserted; });
    SymbolList pieces = SyllablesOf(words);
    FindExtenders(symbols.UnerasedImage(), BaselineOf(line.words), builder.CursorStaff(OnLinesStaff).Space(), pieces);
    return pieces;
}

/// Below the cursor's staff.
VerseLine COcrInterpreter::VerseLineOf(const Line& line) const
{
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    return {builder.CursorStaffIndex(OnLinesStaff), staff.staffNumber, BaselineOf(line.words) - staff.rect.bottom,
            &line.words};
}

/// By which a verse may stand higher or lower than in other systems, in pixels.
int COcrInterpreter::RowTolerance() const { return MostLyricShift * builder.CursorStaff(OnLinesStaff).Space(); }

/// Slanted, on a page whose verses are not.
bool COcrInterpreter::HasTypeOfDirection(const Line& line) const { return !hasItalicVerse && IsItalicLine(line.words); }

bool COcrInterpreter::IsSung(const Line& line)
{
    return (ReadsLikeVerse(line.words) && StandsBelowStaffLikeVerse(line) &&
            (!StandsAboveNextStaff(line) ||
             (StandsWhereLyricsDo(line) && IsVerseBelowItsNotes(line, PiecesOf(line))))) ||
           IsShortVerse(line);
}

bool COcrInterpreter::StandsWhereLyricsDo(const Line& line)
{
    if (!StandsBelowStaffLikeVerse(line))
        return false;
    const int staff = builder.CursorStaffIndex(OnLinesStaff);
    const bool isLastInSystem = staff + 1 == builder.CursorSystemStaffCount(OnLinesStaff);
    // Below the last staff may stand anything; but in a choir the basses sing when the tenors above them do.
    return !isLastInSystem || symbols.options.lyricsOutsideSystems || (staff >= 2 && verseRows.IsSung(staff - 1)) ||
           HasWordsOfOthers(line);
}

bool COcrInterpreter::StandsBelowStaffLikeVerse(const Line& line)
{
    if (!SetCursorToStaffAbove(OnLinesStaff, line))
        return false;
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    if (staff.lyricLineCount == 0)
        return line.anchorY - staff.rect.bottom <= FarthestFirstVerse * staff.rect.Height();
    return line.anchorY - staff.lastLyricY <= FarthestNextVerse * staff.rect.Height() &&
           staff.lyricLineCount < MostRecognizedVerses;
}

bool COcrInterpreter::InterpretLyrics(const Line& line)
{
    if (!StandsWhereLyricsDo(line) || (!IsShortVerse(line) && IsTooShortForVerse(line.words)) ||
        ReadsLikeDirections(line.words) || StandsBelowAllVerses(line))
        return false;
    const std::vector<CVerticalEventChunk*> events = builder.CollectVerticalEvents(OnLinesStaff);
    const auto isDirection = [&](const SymbolResult& word) {
        return CountLetters(word.Recognized) > 0 && StandsAtRests(events, word.rect);
    };
    const SymbolList pieces = TakeSyllables(line, isDirection);
    if (!IsSung(line, pieces))
        return false;
    placedVerses.push_back(VerseLineOf(line));
    const int verse = ChooseVerse(line, pieces); // the next ones are found by it, too
    if (!symbols.options.suppressLyrics) {
        PlaceVerse(builder, OnLinesStaff, symbols.UnerasedImage(), pieces, verse);
        if (line.fontHeight > 0)
            builder.NoteLyricSize(line.fontHeight);
    }
    for (SymbolResult& word : line.words)
        word.bInserted |= !isDirection(word);
    InterpretTexts(line, false, false);
    return true;
}

/// A chord that stands below its note, in the row of the verse, goes into the score at once. What is neither sung nor a
/// chord stays in the line, for the texts.
SymbolList COcrInterpreter::TakeSyllables(const Line& line,
                                          const std::function<bool(const SymbolResult& word)>& isDirection)
{
    const bool hasChords = chordCount >= FewestChordsOnPage;
    SymbolList pieces;
    for (SymbolResult& word : line.words) {
        const CString& text = word.Recognized;
        if (!word.bInserted && hasChords && text.GetLength() > 2 && IsChordName(text))
            word.bInserted = AddChordSymbol(word);
        if (!word.bInserted && !isDirection(word) && !symbols.IsDynamicOrPedalText(word.rect, CountCharacters(text)) &&
            text.FindAnyOf(NeverSung) < 0)
            CutIntoSyllables(word, pieces);
    }
    FindExtenders(symbols.UnerasedImage(), BaselineOf(line.words), builder.CursorStaff(OnLinesStaff).Space(), pieces);
    return pieces;
}

/// A few words are directions, such as "poco a poco", unless there is a sign that somebody sings here.
bool COcrInterpreter::IsSung(const Line& line, const SymbolList& pieces)
{
    if (IsShortVerse(line))
        return true;
    const bool isAboveStaff = StandsAboveNextStaff(line);
    const bool isInRow =
        verseRows.HasRowNear(VerseLineOf(line), RowTolerance()) || StandBelowNotes(builder, OnLinesStaff, pieces);
    const bool isSurelySung = HasHyphenBetweenSyllables(pieces) || HoldsSyllables(pieces) ||
                              (isInRow && verseRows.IsSung(builder.CursorStaffIndex(OnLinesStaff)) &&
                               (!isAboveStaff || IsVerseBelowItsNotes(line, pieces)) && !HasTypeOfDirection(line));
    return CountSingable(pieces) >= (isSurelySung ? FewestSyllablesWhereSung : FewestSyllables) &&
           (isSurelySung || (!isAboveStaff && CoversItsNotes(pieces)));
}

/// Nobody sings there, neither above the word nor elsewhere in its measure or while that rest lasts.
bool COcrInterpreter::StandsAtRests(const std::vector<CVerticalEventChunk*>& events, const CRect& word) const
{
    const int space = builder.CursorStaff(OnLinesStaff).Space();
    const CMeasure* const measure = builder.MeasureAt(OnLinesStaff, word.Center().x).measure;
    bool isAtRest = false, hasRest = false, hasChord = false;
    for (const CVerticalEventChunk* event : events) {
        const RecogRect printed = event->GetRecogRect();
        if (!printed.IsRecognized())
            continue;
        const bool isChord = !event->CollectStems().empty();
        if (isChord && printed.rect.left < word.right + space && word.left - space < printed.rect.right)
            return false;
        isAtRest |= !isChord && OverlapsHorizontally(printed.rect, word);
        (isChord ? hasChord : hasRest) |= event->GetMeasure() == measure;
    }
    return isAtRest || (hasRest && !hasChord);
}

/// Where notes push it down, a verse may stand nearer to the next staff. A direction is no verse below its notes.
bool COcrInterpreter::IsVerseBelowItsNotes(const Line& line, const SymbolList& pieces) const
{
    return ReadsLikeVerse(line.words) && StandBelowNotes(builder, OnLinesStaff, pieces);
}

int COcrInterpreter::ChooseVerse(const Line& line, const SymbolList& pieces)
{
    const VerseLine place = VerseLineOf(line);
    if (verseRows.IsPieceOfLast(place))
        return builder.CursorStaff(OnLinesStaff).lyricLineCount - 1;
    int silent = verseRows.CountSilentAbove(place, RoomAbove(line));
    for (int above = silent; above > 0; --above)
        builder.AddLyricLine(OnLinesStaff, line.anchorY - above * verseRows.Pitch());
    // Some engravers leave no room for the silent ones.
    if (builder.CursorStaff(OnLinesStaff).lyricLineCount == 0 && verseRows.IsOnlyOneOfSeveral(place))
        for (silent = FindVerseByWords(place, pieces); silent > 0; --silent)
            builder.AddLyricLine(OnLinesStaff, line.anchorY);
    const int verse = builder.AddLyricLine(OnLinesStaff, line.anchorY);
    verseRows.Place(place, verse);
    return verse;
}

int COcrInterpreter::FindVerseByWords(const VerseLine& line, const SymbolList& pieces)
{
    std::vector<SymbolList> next;
    for (const LineResult* words : verseRows.LinesOfNextSystem(line))
        next.push_back(SyllablesOf(*words));
    return FindContinuedVerse(CollectEventsBefore(), pieces, next);
}

/// Of the same staff in the system before.
std::vector<CVerticalEventChunk*> COcrInterpreter::CollectEventsBefore()
{
    builder.CopyCursor(OnLinesStaff, OnMarksStaff);
    if (!builder.StepSystemCursor(OnMarksStaff, CScoreBuilder::Previous) ||
        !builder.StepCursor(OnMarksStaff, builder.CursorStaffIndex(OnLinesStaff)))
        return {};
    return builder.CollectVerticalEvents(OnMarksStaff);
}

/// Up to the lowest note or slur of the system, or to the staff.
int COcrInterpreter::RoomAbove(const Line& line) const
{
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    const int widestSpeck = staff.Space() / 2, top = BoundsOfLine(line.words).top;
    const auto isFree = [&](int y) {
        bool free = true;
        symbols.UnerasedImage().ForEachBlackRunOfRow(y, staff.rect.left, staff.rect.right,
                                                     [&](const Run& run) { free &= run.Length() <= widestSpeck; });
        return free;
    };
    int room = 0;
    while (room < top - staff.rect.bottom && isFree(top - room - 1))
        ++room;
    return room;
}

/// Several directions below one staff are words as well, but stand far apart.
bool COcrInterpreter::CoversItsNotes(const SymbolList& syllables)
{
    int notes = 0;
    for (const CVerticalEventChunk* event : builder.CollectVerticalEvents(OnLinesStaff)) {
        const RecogRect printed = event->GetRecogRect();
        notes += printed.IsRecognized() && printed.rect.right > syllables.front().rect.left &&
                 printed.rect.left < syllables.back().rect.right;
    }
    return MostNotesOnSyllable * int(syllables.size()) >= notes;
}

/// Nearer to the staff below than to what is above, as directions are.
bool COcrInterpreter::StandsAboveNextStaff(const Line& line)
{
    const RecogStaff& above = builder.CursorStaff(OnLinesStaff);
    const CRect box = BoundsOfLine(line.words);
    return IsNearerToStaffBelow(
        line, box.top - (above.lyricLineCount > 0 ? above.lastLyricY + box.Height() : above.rect.bottom));
}

bool COcrInterpreter::IsNearerToStaffBelow(const Line& line, int gapAbove)
{
    return builder.SetCursorToStaffBelow(OnMarksStaff, {BoundsOfLine(line.words).left, line.anchorY}) &&
           builder.CursorStaff(OnMarksStaff).rect.top - BoundsOfLine(line.words).bottom < gapAbove;
}

/// A few words below as many verses as other systems have are a direction of the next staff.
bool COcrInterpreter::StandsBelowAllVerses(const Line& line) const
{
    return !ReadsLikeVerse(line.words) && !verseRows.HasRoomFor(VerseLineOf(line)) && !HasWordsOfOthers(line);
}

/// In a choir, the staves above often have the same words at the same time.
bool COcrInterpreter::HasWordsOfOthers(const Line& line) const
{
    const VerseLine own = VerseLineOf(line);
    const auto isSungTogether = [&](const SymbolResult& word) {
        const auto isSame = [&](const SymbolResult& other) {
            return std::abs(other.rect.left - word.rect.left) <= word.rect.Height() &&
                   WithoutPunctuation(std::string_view(other.Recognized)) ==
                       WithoutPunctuation(std::string_view(word.Recognized));
        };
        return std::any_of(placedVerses.begin(), placedVerses.end(), [&](const VerseLine& verse) {
            return verse.number - verse.staff == own.number - own.staff && verse.staff < own.staff &&
                   std::any_of(verse.words->begin(), verse.words->end(), isSame);
        });
    };
    const auto hasLetters = [](const SymbolResult& word) { return CountLetters(word.Recognized) > 0; };
    return std::any_of(line.words.begin(), line.words.end(), hasLetters) &&
           std::all_of(line.words.begin(), line.words.end(),
                       [&](const SymbolResult& word) { return !hasLetters(word) || isSungTogether(word); });
}

bool COcrInterpreter::IsUpbeatOfLowerVerse(const Line& line) const
{
    return IsLoneVowel(line.words) && builder.CursorStaff(OnLinesStaff).lyricLineCount > 0;
}

bool COcrInterpreter::IsShortVerse(const Line& line)
{
    if (!SetCursorToStaffAbove(OnLinesStaff, line))
        return false;
    const SymbolList pieces = PiecesOf(line);
    Phrase phrase;
    for (const SymbolResult& word : line.words)
        phrase.Add(word);
    const bool isHeldWhileOthersSing = !verseRows.IsEmpty() && AreAllHeld(pieces), isOfChoir = HasWordsOfOthers(line);
    return (isHeldWhileOthersSing || isOfChoir || verseRows.HasRowNear(VerseLineOf(line), RowTolerance())) &&
           (isOfChoir || !StandsAboveNextStaff(line) || EndsSentence(line.words) ||
            CountSingable(pieces) >= FewestSyllablesOfSong) &&
           !StandsBelowAllVerses(line) && !IsDirection(phrase.text) && !ReadsLikeDirections(line.words) &&
           !HasTypeOfDirection(line) && (CountSingable(pieces) > 0 || IsUpbeatOfLowerVerse(line)) &&
           StandBelowNotes(builder, OnLinesStaff, pieces);
}

} // namespace vx
