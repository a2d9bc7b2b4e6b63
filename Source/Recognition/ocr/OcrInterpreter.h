#pragma once

#include "Recognition/ocr/VerseRows.h"

#include <functional>
#include <set>

namespace vx {

class CLocMgrSet;
class CScoreBuilder;
class CVerticalEventChunk;
struct ExpressionRow;
struct Phrase;

/// Puts the lines of text that an engine has read into the page's score, which has its notes by then. A line is tried
/// as chord symbols, as expressions, as a verse of lyrics and as plain text, in this order; each takes the words that
/// it understands. Words that are misreadings of a located symbol are left out.
class COcrInterpreter
{
public:
    COcrInterpreter(CScoreBuilder& builder, CLocMgrSet& symbols) : builder(builder), symbols(symbols) {}

    void Interpret(std::vector<LineResult>& lines, const std::vector<LineInfo>& infos);

private:
    struct Line
    {
        LineResult& words;
        int anchorY;    ///< the top of its first letter
        int fontHeight; ///< in pixels
        bool areRehearsalLetters = false;
    };

    // Cursors of the builder
    static constexpr int OnLinesStaff = 0, OnMarksStaff = 1;

    static constexpr int FewestChordsOnPage = 2;      ///< a single one is a scrap that was read as a letter
    static constexpr int FewestChordsBesideWords = 5; ///< on the page, before a letter among words is one more
    static constexpr int WidestGapInText = 2;         ///< heights of the line's tallest word
    static constexpr int FarthestWordOfBar = 5;       ///< spaces from its staff

    // OcrInterpreter.cpp
    void NoteNumberOfBar(const LineResult& words);
    void DropOtherSigns(LineResult& words) const;
    bool IsNumberOfBar(const LineResult& line, const SymbolResult& word) const;
    void InterpretLine(const Line& line);
    void AddFigures(const Line& line, int widestGap);
    bool BelongTogether(const SymbolResult& left, const SymbolResult& right, int widestGap) const;
    bool IsCloseToStaff(const SymbolResult& word) const;
    bool IsNumberOfMovement(const Phrase& phrase) const;
    bool IsLargeLetter(const Phrase& phrase) const;
    int IndexOfBar(const CRect& word);
    bool IsOtherNumber(const Phrase& phrase);
    void InterpretTexts(const Line& line, bool amongChords, bool isSung);
    std::vector<Phrase> CollectPhrases(const Line& line);
    bool IsText(const Phrase& phrase, const Line& line);
    void AddText(const Phrase& phrase, const Line& line, bool isSung);

    // OcrInterpreterChords.cpp
    void LearnChords(const std::vector<LineResult>& lines); ///< of the page
    bool AreRehearsalLetters(const LineResult& words, const std::vector<LineResult>& lines) const;
    bool InterpretChordSymbols(const Line& line); ///< false for a line of other words
    bool AddChordSymbol(SymbolResult& word);      ///< false for any other word
    bool IsRehearsalLetter(const SymbolResult& word) const;
    void FindChordsAmongWords(const Line& line);
    bool BelongsToDiagram(SymbolResult& word);

    // OcrInterpreterExpressions.cpp
    static void CutOffDynamics(LineResult& words);
    void CutOffFine(LineResult& words);
    static void CutOffChords(LineResult& words);
    bool InterpretExpressionPhrases(const Line& line); ///< true when they are the whole line
    bool EndsBar(const SymbolResult& word, const SymbolResult& next);
    bool IsPartOfTitle(const LineResult& words, int index) const;
    bool StandsLikeTitle(const CRect& text) const;
    int InterpretTempo(const Line& line, int first, int end, const ExpressionRow& expression);
    bool InterpretExpression(const CString& text, CRect box); ///< false when the text is none
    int InterpretChange(const Line& line, int first, int end, const ExpressionRow& expression);
    CRect WithSignBeside(CRect words) const;
    void AddExpression(const ExpressionRow& expression, CRect box, const CString& name);

    // OcrInterpreterLyrics.cpp
    static CString CollectSungText(const std::vector<LineResult>& lines);
    bool SetCursorToStaffAbove(int cursor, const Line& line);
    void FindVerseRows(const std::vector<Line>& lines);
    bool IsLastOfSong(const Line& line, int gapAbove); ///< the cursor stands at the staff above it
    bool IsSung(const Line& line);                     ///< even where the user wants no lyrics
    bool InterpretLyrics(const Line& line);
    SymbolList TakeSyllables(const Line& line, const std::function<bool(const SymbolResult& word)>& isDirection);
    bool IsSung(const Line& line, const SymbolList& pieces);
    SymbolList PiecesOf(const Line& line) const;
    VerseLine VerseLineOf(const Line& line) const;
    bool HasTypeOfDirection(const Line& line) const;
    bool StandsWhereLyricsDo(const Line& line); ///< leaves the cursor on their staff
    bool StandsBelowStaffLikeVerse(const Line& line);
    bool CoversItsNotes(const SymbolList& syllables);
    bool StandsAtRests(const std::vector<CVerticalEventChunk*>& events, const CRect& word) const;
    bool IsVerseBelowItsNotes(const Line& line, const SymbolList& pieces) const;
    int ChooseVerse(const Line& line, const SymbolList& pieces); ///< and notes its row
    int FindVerseByWords(const VerseLine& line, const SymbolList& pieces);
    std::vector<CVerticalEventChunk*> CollectEventsBefore();
    int RowTolerance() const;
    int RoomAbove(const Line& line) const;
    bool StandsAboveNextStaff(const Line& line);
    bool IsNearerToStaffBelow(const Line& line, int gapAbove);
    bool StandsBelowAllVerses(const Line& line) const;
    bool IsShortVerse(const Line& line); ///< a few words below their notes, in a row where others are sung
    bool HasWordsOfOthers(const Line& line) const;
    bool IsUpbeatOfLowerVerse(const Line& line) const;

    CScoreBuilder& builder;
    CLocMgrSet& symbols;
    int chordCount = 0;      ///< on this page
    double chordStrokes = 0; ///< how wide those of their letters are, in pixels
    VerseRows verseRows;
    std::vector<VerseLine> placedVerses;
    bool hasItalicVerse = false;
    std::set<int> numberedFrom; ///< what the number of a bar on this page exceeds its index by
};

} // namespace vx
