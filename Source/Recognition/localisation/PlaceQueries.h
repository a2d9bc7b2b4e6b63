#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CLocMgrSet;

// What a glyph can't be at its place on the page

/// Where no note can stand, but the number of a bar.
bool StandsAtStartOfStaff(const CLocMgrSet& page, int staff, const CRect& glyph);

/// Before the end of the clef and the key in its line.
bool StandsBeforeMusic(const CLocMgrSet& page, int staff, const CRect& glyph);

/// Where a line announces the signatures of the next one.
bool StandsBehindMusic(const CLocMgrSet& page, int staff, const CRect& glyph);

/// In the gap of the thin line over a tuplet: the network, which knows no 6, takes it for another digit.
bool StandsInBracket(const CLocMgrSet& page, const CRect& digit);

/// Whether a number is that of a tuplet of a single chord, as a tremolo may be: the line over it has no room beside the
/// digit, and the hooks, which reach nearer to the chord, look like digits, too.
bool IsNarrowBracket(const CLocMgrSet& page, const CRect& word);

/// Whether a tall word is the heads of chords that stand out of their staff.
bool ConsistsOfHeads(const CLocMgrSet& page, const CRect& word);

/// Whether a hairpin is only a second reading of an accent.
bool LiesOnAccent(const CLocMgrSet& page, const CRect& hairpin);

} // namespace vx
