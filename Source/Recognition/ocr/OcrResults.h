#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"

#include <string>
#include <utility>
#include <vector>

namespace vx {

// What a text engine has read. All rectangles are in pixels of the page.

/// The values of SymbolResult::Group. Those below 0 are rejections.
namespace SymbolGroup {
enum : int
{
    OutOfRange = -2, ///< the glyph is unlike all that its class was trained on
    Rejected = -1,
    Recognized = 1,
    CutPiece = 2,      ///< a further piece of a box that was cut
    SecondReading = 3, ///< rejected at first, then read on the reference image
    Absorbing = 4,     ///< a symbol of the networks that has swallowed other results
};
}

/// One character, or one word.
struct SymbolResult
{
    bool IsRejected() const { return Group < 0; }
    bool IsAccepted() const { return Group > 0; }

    /// Takes in the character to its right.
    void Merge(const SymbolResult& other);
    /// Takes in only the box of the character to its right, and that text in its place.
    void AppendText(const char* text, const SymbolResult& other);

    /// Cuts a word in two behind so many bytes of its text, as if all its characters had one width.
    std::pair<SymbolResult, SymbolResult> CutBehind(int length) const;

    /// The text of a word with a SureMark behind each sure letter.
    CString WithSureMarks() const;

    CRect rect;
    CString Recognized = "*"; ///< "*" is a glyph that could not be read
    CString Alternative;      ///< the class that was rejected, or a reading that has been replaced
    int Group = SymbolGroup::Rejected;
    int Line = 0;           ///< the number under which its line was built
    int sLine = 0;          ///< SortedLineBase plus the place of its line from the top, from 1
    int iItalic = 0;        ///< how many of its characters are italic
    int countBlack = -1;    ///< pixels of ink; -1: not counted
    int Umlaut = -1;        ///< above 0: it has dots above it; 0: it is such dots, and no character; -1: not known
    bool bInserted = false; ///< a word that stands in the score already
    CString Guess{};        ///< of a rejected glyph: the networks' reading, which counts only beside other letters
    bool isSure = false;    ///< a character that the networks read as we do
    CString SureLetters{};  ///< of a word: "!" for each byte of sure characters, " " for others; empty when not known
    std::vector<CString> Rivals{}; ///< of the name of a chord: two, if it is one of them
};

constexpr int SortedLineBase = 100;

using SymbolList = std::vector<SymbolResult>;
using LineResult = SymbolList; ///< the words of one line, from left to right

struct LineInfo
{
    /// Where the line's text begins.
    CPoint Anchor() const { return AnchorPoint.x < 0 ? rcLine.TopLeft() : AnchorPoint; }

    int nLine = 0; ///< the Line of its words
    int nChar = 0;
    CRect rcLine;
    int group = SymbolGroup::Rejected; ///< of its first character that is not rejected
    CPoint AnchorPoint{-1, -1};        ///< the top left corner of its first character that is no punctuation
    int lineHeight = 0;                ///< of its capitals
};

/// What somebody has made of a word or a line, and why, for whoever looks for a fault.
struct ReadingNote
{
    CRect box;
    const char* about;
    std::string text;
};

/// The lists of one engine. Each reading adds to them.
struct OcrResults
{
    /// Cleans symbols and words that came with their line numbers, and makes the other two lists of them.
    void CompleteLines();
    /// Adds a later reading, whose lines are numbered on from the last one here.
    void AppendReading(OcrResults reading);

    void RemoveEmptySymbols();
    void RemoveOrphanWords(); ///< those of lines without symbols
    void SortSymbolsByLine();
    void SortWordsByLine();
    void BuildLineInfosFromNumberedSymbols();
    void RemoveOverlappedFragments();
    void BuildLineResultsFromWords(); ///< appends one for each run of words with the same Line
    int MaxLineNumber() const;        ///< -1 without lines
    void ShiftLineNumbers(int by);
    void Append(const OcrResults& other);

    SymbolList symbols;
    SymbolList words;
    SymbolList unreadWords; ///< what stands between the words of a line without a single letter that could be read
    std::vector<LineResult> lines;
    std::vector<LineInfo> lineInfos;
    std::vector<ReadingNote> notes;
};

CRect BoundsOfLine(const LineResult& line); ///< all 0 for one without words

} // namespace vx
