#include "Recognition/ocr/OcrInterpreter.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/LyricPlacement.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/DocumentSettings.h"

namespace vx {

namespace {

// Cursors of the builder
constexpr int OnLinesStaff = 0, OnMarksStaff = 1;

constexpr int FewestChordsOnPage = 2; // a single one is a scrap that was read as a letter
constexpr int LongestPhrase = 5;      // words of an expression
constexpr int WidestGapInText = 2;    // heights of the line's tallest word
constexpr int ShortestVerse = 6;      // characters, unless it has a hyphen or an extender
constexpr int FewestSyllables = 5, FewestSyllablesWhereSung = 2;
constexpr int MostRecognizedVerses = 8;
constexpr int FarthestFirstVerse = 3, FarthestNextVerse = 2; // heights of the staff
constexpr int LeastPartOfOtherSign = 500;                    // per mille of a word
constexpr const char* NeverSung = "#&%@^+/\\<>|";

// Appearances of a chord symbol
constexpr int AsInDocument = 0, NameOnly = 1 + setting::ChordNameOnly;

int CountChordNames(const std::vector<LineResult>& lines)
{
    int count = 0;
    for (const LineResult& words : lines)
        if (ReadsLikeChords(words))
            for (const SymbolResult& word : words)
                count += IsChordName(word.Recognized);
    return count;
}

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

/// All that reads like lyrics, wherever it stands, with "|" between the syllables of a word.
CString CollectSungText(const std::vector<LineResult>& lines)
{
    CString text;
    for (const LineResult& words : lines) {
        if (!ReadsLikeVerse(words))
            continue;
        SymbolList pieces;
        for (const SymbolResult& word : words)
            CutIntoSyllables(word, pieces);
        for (size_t i = 0; i < pieces.size(); ++i)
            if (pieces[i].Recognized != "-")
                text += pieces[i].Recognized + (i + 1 < pieces.size() && pieces[i + 1].Recognized == "-" ? "|" : " ");
    }
    return text;
}

/// Neighbouring words of a line.
struct Phrase
{
    void Add(const SymbolResult& word)
    {
        text += text.IsEmpty() ? word.Recognized : " " + word.Recognized;
        box.UnionWith(word.rect);
    }

    CString text;
    CRect box;
};

} // namespace

void COcrInterpreter::Interpret(std::vector<LineResult>& lines, const std::vector<LineInfo>& infos)
{
    hasChordSymbols = !symbols.options.suppressChordSymbols &&
                      CountChordNames(lines) + symbols.guitarChords.GetCount() >= FewestChordsOnPage;
    for (LineResult& words : lines) {
        const auto isNoWord = [&](const SymbolResult& word) {
            return symbols.trash.IsCovered(RectToXYWH(word.rect), LeastPartOfOtherSign);
        };
        words.erase(std::remove_if(words.begin(), words.end(), isNoWord), words.end());
        for (SymbolResult& word : words)
            SimplifyTypography(word.Recognized);
    }
    builder.TellLanguageBy(CollectSungText(lines));
    for (LineResult& words : lines) {
        if (words.empty())
            continue;
        const auto info =
            std::find_if(infos.begin(), infos.end(), [&](const LineInfo& each) { return each.nLine == words[0].Line; });
        InterpretLine(info != infos.end() ? Line{words, info->Anchor().y, 2 * info->lineHeight} : Line{words, -1, 0});
    }
}

void COcrInterpreter::InterpretLine(const Line& line)
{
    const bool hasChords = hasChordSymbols && InterpretChordSymbols(line);
    const bool isSung = StandsWhereLyricsDo(line) && ReadsLikeVerse(line.words);
    if (!isSung) {
        for (SymbolResult& word : line.words)
            CorrectMusicTerm(word.Recognized, &word == &line.words.front());
        if (InterpretExpressionPhrases(line))
            return;
    }
    if (hasChords || symbols.options.suppressLyrics || !InterpretLyrics(line))
        InterpretTexts(line, hasChords);
}

// Chord symbols

bool COcrInterpreter::InterpretChordSymbols(const Line& line)
{
    if (!ReadsLikeChords(line.words) || !builder.SetCursorToStaffBelow(OnLinesStaff, line.anchorY))
        return false;
    for (SymbolResult& word : line.words) {
        CGuitarChunkData chord;
        if (BelongsToDiagram(word)) {
            word.bInserted = true;
        }
        else if (InterpretChordSuffix(word.Recognized, chord)) {
            builder.AddGuitarChord(OnLinesStaff, word.rect, chord, true,
                                   symbols.options.chordNamesOnly ? NameOnly : AsInDocument);
            word.bInserted = true;
        }
    }
    return true;
}

/// A word above a diagram becomes its name; one that lies on it was none.
bool COcrInterpreter::BelongsToDiagram(SymbolResult& word)
{
    return symbols.FindGuitarChordAt(word.rect, word.Recognized, builder) || symbols.GuitarSymbolAt(word.rect);
}

// Expressions

bool COcrInterpreter::InterpretExpressionPhrases(const Line& line)
{
    const int count = int(line.words.size());
    int used = 0;
    for (int length = LongestPhrase; length > 0; --length)
        for (int start = 0; start + length <= count; ++start) {
            const auto first = line.words.begin() + start, end = first + length;
            if (CountLettersAndDigits(first->Recognized) == 0 ||
                std::any_of(first, end, [](const SymbolResult& word) { return word.bInserted; }))
                continue;
            Phrase phrase;
            std::for_each(first, end, [&](const SymbolResult& word) { phrase.Add(word); });
            if (InterpretExpression(phrase.text, phrase.box)) {
                std::for_each(first, end, [](SymbolResult& word) { word.bInserted = true; });
                used += length;
            }
        }
    return used == count;
}

bool COcrInterpreter::InterpretExpression(const CString& text, CRect box)
{
    const ExpressionRow* const expression = LookupExpression(text);
    if (expression != nullptr)
        AddExpression(*expression, box);
    return expression != nullptr;
}

void COcrInterpreter::AddExpression(const ExpressionRow& expression, CRect box)
{
    const bool isDynamic = expression.kind == ExpressionRow::Dynamic || expression.kind == ExpressionRow::Crescendo;
    builder.SetCursorToStaff(OnMarksStaff,
                             (isDynamic ? symbols.StaffOfDynamic(box) : symbols.StaffOfWord(box))->staffIndex);
    switch (expression.kind) {
    case ExpressionRow::Dynamic:
        if (!symbols.HasDynamicOrPedalAt(box) && !symbols.dynamics.fp.HasIntersecting(box))
            builder.AddDynamic(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Crescendo:
        if (CCrescendoChunkData* const added = builder.AddCrescendo(OnMarksStaff, box, expression.value))
            added->SetName(expression.shown);
        break;
    case ExpressionRow::TempoChange:
        if (CAccelerandoChunkData* const added = builder.AddAccelerando(OnMarksStaff, box, expression.value))
            added->SetName(expression.shown);
        break;
    case ExpressionRow::Tempo:
        builder.AddTempoSymbol(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Jump:
        builder.AddJump(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Trill:
        if (!symbols.trills.Overlaps(RectToXYWH(box)))
            builder.AddTrill(OnMarksStaff, box);
        break;
    case ExpressionRow::OctaveLine:
        if (!symbols.octaveLines.Overlaps(RectToXYWH(box)))
            if (CAll8ChunkData* const added = builder.AddOctaveLine(OnMarksStaff, box))
                added->SetKind(CAll8ChunkData::Kind(expression.value));
        break;
    }
}

// Lyrics

bool COcrInterpreter::StandsWhereLyricsDo(const Line& line)
{
    if (!builder.SetCursorToStaffAbove(OnLinesStaff, line.anchorY))
        return false;
    const bool isLastInSystem =
        builder.CursorStaffIndex(OnLinesStaff) + 1 == builder.CursorSystemStaffCount(OnLinesStaff);
    if (isLastInSystem && !symbols.options.lyricsOutsideSystems)
        return false;
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    if (staff.lyricLineCount == 0)
        return line.anchorY - staff.rect.bottom <= FarthestFirstVerse * staff.rect.Height();
    return line.anchorY - staff.lastLyricY <= FarthestNextVerse * staff.rect.Height() &&
           staff.lyricLineCount < MostRecognizedVerses;
}

bool COcrInterpreter::InterpretLyrics(const Line& line)
{
    if (!StandsWhereLyricsDo(line) || IsTooShortForVerse(line.words))
        return false;
    SymbolList pieces;
    for (SymbolResult& word : line.words) {
        const CString& text = word.Recognized;
        if (!word.bInserted && !symbols.IsDynamicOrPedalText(word.rect, CountCharacters(text)) &&
            text.FindAnyOf(NeverSung) < 0 && !(text.GetLength() > 2 && IsChordName(text)))
            CutIntoSyllables(word, pieces);
    }

    // A few words are directions, such as "poco a poco", unless there is a sign that somebody sings here.
    const int staff = builder.CursorStaffIndex(OnLinesStaff);
    const bool isSung = sungStaves.count(staff) > 0 || HasHyphenBetweenSyllables(pieces);
    if (CountSingable(pieces) < (isSung ? FewestSyllablesWhereSung : FewestSyllables))
        return false;
    PlaceVerse(builder, OnLinesStaff, pieces, line.anchorY);
    sungStaves.insert(staff);
    return true;
}

// What is left

void COcrInterpreter::InterpretTexts(const Line& line, bool amongChords)
{
    const auto add = [&](Phrase phrase) {
        phrase.text.ReplaceAll("~", "");
        phrase.text.TrimStart();
        phrase.text.TrimEnd();
        // Among chords, a letter and a digit are a chord that has no form here.
        const bool isText = HasWord(phrase.text) || (amongChords && phrase.text.FindAnyOf("ABCDEFGH") == 0 &&
                                                     CountLettersAndDigits(phrase.text) > 1);
        if (InterpretExpression(phrase.text, phrase.box) || !isText)
            return;
        builder.SetCursorToStaff(OnMarksStaff, symbols.StaffOfWord(phrase.box)->staffIndex);
        builder.AddText(OnMarksStaff, phrase.box, phrase.text, line.fontHeight, IsItalicLine(line.words));
    };

    int tallest = 0;
    for (const SymbolResult& word : line.words)
        tallest = std::max(tallest, word.rect.Height());
    Phrase phrase;
    for (SymbolResult& word : line.words) {
        if (word.bInserted || symbols.fingerings.HasRecordCoveredBy(RectToXYWH(word.rect)) ||
            (!symbols.options.suppressChordSymbols && BelongsToDiagram(word)))
            continue;
        if (!phrase.text.IsEmpty() && word.rect.left - phrase.box.right > WidestGapInText * tallest)
            add(std::exchange(phrase, {}));
        phrase.Add(word);
    }
    add(phrase);
}

} // namespace vx
