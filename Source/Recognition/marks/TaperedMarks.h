#pragma once

#include "Recognition/localisation/StaveParams.h"

#include <optional>

namespace vx {

class CLocMgrSet;

// Two signs are a solid stroke that tapers to a point: the wedge of a very short note, whose point shows to the note,
// and the comma at which a singer breathes. To the networks both look like the digit 1.

/// The wedge that has ink at that point. Its point is its upper end for +1, and its lower end for -1.
std::optional<Rect16> FindWedgeAt(const StaveParams& staff, CPoint point, int direction);
/// Of a staccato mark: a dot is as high as wide.
inline bool IsWedge(const CRect& mark) { return 2 * mark.Height() >= 3 * mark.Width(); }
bool LiesOnWedge(const CLocMgrSet& set, const CRect& glyph);

/// Gives the commas at the top of each staff to the set's manager of breath marks. Needs the notes, and takes from them
/// the dots that were such a comma.
void FindBreathMarks(CLocMgrSet& set);

} // namespace vx
