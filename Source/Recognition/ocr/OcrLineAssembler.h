#pragma once

#include "Recognition/ocr/TextLineState.h"

#include <optional>

namespace vx {

class CCharRecognizer;
class CProgressInterface;

/// Makes text of the recogniser's characters: sorts them into lines, corrects those whose size or place in the line
/// tells better than their shape, and cuts the lines into words. Serves one reading.
///
/// A character that stays rejected gets a mark of its size as its text: "~" narrow, "*" wide, "$" reaching below the
/// baseline, "^" as high as a capital, "@" as high as a small letter. "%" is a flat.
class COcrLineAssembler
{
public:
    explicit COcrLineAssembler(CCharRecognizer& recognizer);

    /// When the progress is cancelled, it leaves the broken characters as they are.
    void Run(const CProgressInterface* progress = nullptr);

private:
    struct TouchingParts;

    // OcrLineAssembler.cpp
    void BuildLines();
    void PartDynamicsFromVerses();
    void JoinLineBehind(SymbolResult& glyph);
    TextLineState* FindLineFor(const SymbolResult& symbol);
    void MarkLinesWithoutText();
    void JoinPoints();
    void JoinQuotationMarks();
    void MergeFragments(const CProgressInterface* progress);
    bool TryMergePair(SymbolResult& left, const SymbolResult& right);
    void RemoveDuplicates();
    void AcceptGuesses();
    const TextLineState& LineOf(const SymbolResult& symbol) const;
    SymbolList::iterator EndOfLine(SymbolList::iterator first) const;

    // OcrLineAssemblerChords.cpp
    void FixSignsOfChords();
    void TakeIn(size_t index);
    void CutSignsApart();
    std::optional<TouchingParts> FindTouchingParts(size_t index) const;
    size_t EndOfGlyph(size_t first) const;
    void ReadTriangle(size_t index);

    // OcrLineAssemblerLetters.cpp
    void FindTinyPoints();
    void FindThinHyphens();
    void ReadTouchingUmlauts();
    CRect FindHyphenBehind(size_t letter, SymbolResult* next) const;
    bool TouchesNext(size_t index) const;
    bool IsSmallF(size_t index) const;
    TextLineState LineAround(size_t index) const;
    void CorrectSymbolClass(const TextLineState& line, SymbolResult& symbol);
    void ReadAgain(SymbolResult& symbol);
    const SymbolResult* FindArmAbove(size_t index);
    void ReadMarkAbove(const TextLineState& line, size_t index);

    // OcrLineAssemblerWords.cpp
    void BuildWords();
    std::vector<SymbolList::iterator> FindCloseSpaces(SymbolList::iterator first, SymbolList::iterator end,
                                                      int size) const;
    std::vector<SymbolList::iterator> FindWideGaps(SymbolList::iterator first, SymbolList::iterator end, int size,
                                                   bool isMeasuredAtFoot) const;
    bool AreWords(SymbolList::iterator first, const std::vector<SymbolList::iterator>& starts, SymbolList::iterator end,
                  int size) const;
    CString LettersBeforeHyphen(SymbolList::iterator first, int size) const;
    CString LettersBehindHyphen(SymbolList::iterator end, int size) const;
    void SplitWords(SymbolList::iterator first, SymbolList::iterator end, const std::vector<int>& sizes);
    bool IsInsideWord(SymbolList::iterator first, SymbolList::iterator end) const;
    SymbolResult MakeWord(SymbolList::iterator first, SymbolList::iterator end) const;
    void NoteUnreadWord(SymbolList::iterator first, SymbolList::iterator end);

    CCharRecognizer& recognizer;
    OcrResults& results;
    SymbolList& symbols;
    std::vector<TextLineState> lines;
};

/// Whether there is a letter, a digit, an ampersand or a flat in it.
bool HoldsText(const SymbolResult& symbol);

/// Whether it is a single character of a set.
bool IsOneOf(const SymbolResult& symbol, const char* letters);

} // namespace vx
