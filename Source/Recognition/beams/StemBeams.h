#pragma once

#include "Recognition/notes/LocStem.h"

#include <optional>

namespace vx {

// The beam lines at the ends of a stem, which give its notes their value.

/// Notes the outermost line of a beam at an end that has none, and lengthens the stem to it. False when the beam does
/// not reach out to either side. The row is that of the line's upper edge at the stem.
bool AttachBeam(CLocStem& stem, CLocStem::End end, int y, Interval columns, int thickness, double slope,
                int pageHeight);

// Both go on from the line that has been attached.
void CountInnerBeamLines(CLocStem& stem, CLocStem::End end, const StaveParams& staff);
void CountOuterBeamLines(CLocStem& stem, CLocStem::End end, const StaveParams& staff);

/// Gives a stem as many lines as its neighbour on the beam has towards it, if the innermost one reaches it.
void CarryLines(const CLocStem& from, CLocStem& to, CLocStem::End end, const CRunLengthImage& image);

/// The rows from the outermost to the innermost line that leaves an end to one side.
std::optional<Interval> BeamSpan(const CLocStem& stem, CLocStem::End end, StemEnd::Side side);
/// The part of the stem that the lines at an end cover; empty when there are none.
CRect BeamedStemPart(const CLocStem& stem, CLocStem::End end);

} // namespace vx
