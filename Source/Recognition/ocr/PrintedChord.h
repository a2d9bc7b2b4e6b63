#pragma once

#include "Recognition/ocr/ChordSearch.h"
#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CCharRecognizer;

/// The name of a chord on a page: its characters as they have been read, and the ink beside them that nobody has read
/// yet. On worn paper that may be a raised 7 or a sign, without which it would be another chord.
class PrintedChord
{
public:
    /// The characters are those of the recogniser's results that lie in the word.
    PrintedChord(const SymbolResult& word, CCharRecognizer& recognizer);

    bool HasRoot() const;
    /// Whether something stands close before the root; the end is that of the word before.
    bool LacksStart(int endBefore) const;
    bool EndsInStroke() const;

    /// Reads the ink up to the next word. A character that stays unread, or cannot be what it looks like, gets a mark.
    SymbolResult ReadWhole(int nextWord);

private:
    void CutSignOffRoot();
    void TakeInUnreadInk(int nextWord);
    std::vector<CRect> FindUnreadInk(int nextWord) const;
    void Insert(const CRect& piece);

    std::vector<ChordPart> PartsAt(size_t index) const;
    void ReadAgain(const CRect& box, size_t end, std::vector<ChordPart>& parts) const;
    void AddMajor(size_t index, std::vector<ChordPart>& parts) const;
    void AddPart(const ChordPart& part, std::vector<ChordPart>& parts) const;
    bool CanBe(const CString& text, const ChordPart& part) const;
    bool IsRaised(const CRect& box) const;    ///< as no bass is
    bool HasLongFoot(const CRect& box) const; ///< as an E has, and an F has not
    bool IsBowlOfFlat(const CRect& box) const;
    bool IsMajor(const CRect& box) const; ///< the letters of "maj", where they touch
    bool HasBarOfSeven(const CRect& box) const;
    bool IsSeven(const CRect& box) const;
    bool IsStroke(const CRect& box) const;
    int ThinnestColumn(const CRect& box) const;
    bool HasInk(const CRect& box) const;

    const SymbolResult word;
    CCharRecognizer& recognizer;
    SymbolList characters; // from left to right; those that are new are Absorbing
    CRect root;
};

} // namespace vx
