#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

// Many small signs look like letters of a lyric. Those stand as close to their neighbours as no sign does; lines, slurs
// and stems beside a glyph do not count.
bool HasLetterBefore(const StaveParams& staff, const CRect& glyph);
bool HasLetterBehind(const StaveParams& staff, const CRect& glyph);
inline bool IsPartOfWord(const StaveParams& staff, const CRect& glyph)
{
    return HasLetterBefore(staff, glyph) || HasLetterBehind(staff, glyph);
}

} // namespace vx
