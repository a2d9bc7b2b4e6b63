#pragma once

#include "Recognition/builder/RecogSummary.h"
#include "Recognition/page/RectGeometry.h"
#include "Recognition/staves/BarlineTable.h"

namespace vx {

class CLocMgrSet;
class CRunLengthImage;

/// What stands in a rectangular frame; empty for one without white between its lines and its text, as a "D" may seem to
/// be.
CRect TextInFrame(const CRunLengthImage& image, const CRect& frame);

/// Takes the letter or number in a frame above a staff as a rehearsal mark. Any other text there is none, and neither
/// is a frame that does not stand above a whole system.
void ReadRehearsalMark(CLocMgrSet& set, int staff, const CRect& frame, FrameShape shape);

/// Whether a letter is the upper one of two chords at one note: the other stands close below it, begins where it does
/// and is of the same type.
bool StandsOnChord(const CLocMgrSet& set, const CRect& letter);

/// Takes the letters without frames that stand over the barlines of systems, or before their first notes, and follow
/// each other as in the alphabet. The only one of a page has to be bold. Needs the signatures.
void FindRehearsalLetters(CLocMgrSet& set, const BarlineTable& barlines);

} // namespace vx
