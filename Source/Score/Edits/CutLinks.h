#pragma once

#include "Score/ScoreObject.h"

namespace vx {

class CEditTransaction;
class CMeasure;

/// Call it before deleting objects, with all that CollectInto gives for them. A deletion keeps only their own records,
/// so every link between them and what stays is taken apart here, by operations that an undo takes back:
/// - a spanner that loses an anchor is deleted, and so is one that goes while an anchor stays;
/// - a stem only leaves its beam, as long as that keeps two stems;
/// - a line of arpeggios is parted.
/// Markers are deleted with their spanners, also those in the list.
void CutLinksWithUndo(CEditTransaction& transaction, const ScoreObjectList& going);

/// An octave line that begins or ends in a measure stays over the others that it covers, as their notes sound by it.
void ShortenOctaveLines(CEditTransaction& transaction, const CMeasure& measure);

} // namespace vx
