#pragma once

#include "Framework/Core/Geometry.h"
#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CLocMgrSet;

void ReadText(CLocMgrSet& set); ///< the first pass: the others ask about the text of the page

bool LiesInWord(const CLocMgrSet& page, const CRect& glyph);            ///< as one letter of several
bool LiesInChordName(const CLocMgrSet& page, const CRect& glyph);       ///< as a part of it
bool LiesInTextBesideStaff(const CLocMgrSet& page, const CRect& glyph); ///< as one letter or digit of several
bool LiesInSungWord(const CLocMgrSet& page, CPoint point);
bool LiesInRowOfVerse(const CLocMgrSet& page, CPoint point); ///< in a word, or as high as the one beside it

/// Several words high above the first staff, or "Op. 1".
/// @param countsSmallWords so that "Minuet in G" is one, too
bool IsLineOfTitle(const CLocMgrSet& page, const LineResult& line, bool countsSmallWords = false);
/// Those of an accordion, under a staff.
bool NamesBassButtons(const CLocMgrSet& page, const LineResult& line);

/// Not a row of strong accents that have been read as A. Fewer chords are sure when their names are longer or altered.
bool AreSurelyChords(const LineResult& line);
bool IsAltered(const SymbolResult& chord); ///< Its name has a sharp or a flat.

constexpr int LeastPartOfOtherSign = 500; ///< Per mille of a word that another sign covers: then it is no word.
bool MostlyLiesIn(const CRect& sign, const CRect& text);

} // namespace vx
