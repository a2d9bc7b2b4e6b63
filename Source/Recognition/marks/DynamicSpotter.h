#pragma once

#include "Recognition/page/RectGeometry.h"

#include <string>
#include <vector>

namespace vx {

class CLocMgrSet;

/// A dynamic mark as its letters tell it, and the glyph that has led to it.
struct SpottedDynamic
{
    CRect glyph;
    std::string letters = {}; ///< none when the glyph is something else
    CRect rect = {};
    bool isOnBarline = false; ///< which passes through its first letter
};

/// Reads dynamic marks letter by letter. The shapes of whole marks are those of today's fonts; in old print, and in
/// rows such as ppp, only the letters are the same.
std::vector<SpottedDynamic> SpotDynamics(const CLocMgrSet& set);
std::vector<SpottedDynamic> SpotDynamics(const CLocMgrSet& set, std::vector<Rect16> glyphs); ///< only at those
/// Whether a letter is shaped like those of dynamic marks, as the p of one is unlike any other P.
bool IsLetterOfDynamic(const CLocMgrSet& set, const CRect& letter);
bool HoldsLetterOfDynamic(const CLocMgrSet& set, const CRect& mark);
/// Adds them, when the shapes have been tried. A mark that was read by its letters replaces what its shape was taken
/// for.
void TakeDynamics(CLocMgrSet& set, std::vector<SpottedDynamic> spotted);

} // namespace vx
