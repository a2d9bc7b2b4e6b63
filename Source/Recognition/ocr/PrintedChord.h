#pragma once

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
    CString Text() const;
    bool HasInk(const CRect& box) const;
    bool IsTooWideForSharp(const CRect& box) const;
    bool IsRaised(const SymbolResult& character) const; ///< as no bass is

    void CutSignOffRoot();
    void TakeInUnreadInk(int nextWord);
    std::vector<CRect> FindUnreadInk(int nextWord) const;
    void GiveBack(SymbolResult& character, const CRect& piece);
    void Insert(const CRect& piece);
    void ReadNewGlyphs();
    CString ReadGlyph(const CRect& box, int most) const;
    CString ReadFigure(const CRect& box) const;
    CString ReadSixOverNine(const CRect& box) const;
    void ReadBesideOne(SymbolResult& first, SymbolResult& second) const;
    void JoinCutFigures();

    void ReadBowlsOfFlats();
    bool IsBowlOfFlat(const SymbolResult& letter, const SymbolResult& character) const;
    void ReadRings();
    CRect WithoutNeighbour(const CRect& box) const;
    void ReadStrokesBeforeBass();
    bool IsStroke(const CRect& box) const;
    void DoubtRoots();
    void TellSixesFromFlats();
    void DoubtWhatIsMisplaced();
    void JoinFragments();

    const SymbolResult word;
    CCharRecognizer& recognizer;
    SymbolList characters; // from left to right; those that are new are Absorbing
    CRect root;
};

} // namespace vx
