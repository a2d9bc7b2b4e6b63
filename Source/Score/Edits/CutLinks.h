#pragma once

#include "Score/ScoreObject.h"

namespace vx {

class CEditTransaction;
class CLongChunkData;
class CMeasure;

/// Call it before deleting objects, with all that CollectInto gives for them. A deletion keeps only their own records,
/// so every link between them and what stays is taken apart here, by operations that an undo takes back:
/// - a spanner that loses an anchor is deleted, and so is one that goes while an anchor stays;
/// - a stem only leaves its beam, as long as that keeps two stems;
/// - a line of arpeggios is parted.
/// Markers are deleted with their spanners, also those in the list.
void CutLinksWithUndo(CEditTransaction& transaction, const ScoreObjectList& going);

/// Call it before the music of a measure goes. Slurs, hairpins, octave lines and the like that begin or end in it stay
/// over the others that they cover, and so do tuplets: the notes that stay keep their lengths.
void ShortenSpanners(CEditTransaction& transaction, const CMeasure& measure);

/// Whether nothing else is left of a hairpin or "cresc." whose start has been cut off.
bool OnlyLedToNote(const CLongChunkData& rest);

/// Whether it goes on while the last chord or rest under it lasts, and does not end with its head.
bool LastsToBarline(const CLongChunkData& spanner);

/// Counts from the markers, so it also holds during a ScoreUpdates::Pause. A slur needs two, and a tuplet
/// one of its voice.
int CountEventsUnder(const CLongChunkData& spanner);

} // namespace vx
