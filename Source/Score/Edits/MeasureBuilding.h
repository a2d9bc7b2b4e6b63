#pragma once

#include <cstdint>

/// Notes and rests that are put into a measure by their times, as when played music is written down.
///
/// The fraction is of the measure's length. The length counts 512ths of a whole note: its highest bit is the written
/// value, and the bits that follow without a gap are dots. A note joins a chord of the same value. These return null
/// when the voice has something else there. Insert in the order of time, or within a ScoreUpdates::Pause.
namespace vx {

class CEditTransaction;
class CMeasure;
class CNoteChunk;
class CRestChunk;
class CTabulatureNoteChunk;

CNoteChunk* InsertNoteAt(CEditTransaction& transaction, CMeasure& measure, int key, double fraction, int32_t length,
                         int voice);
/// Also returns null when no string is left that can play the key.
CTabulatureNoteChunk* InsertTabNoteAt(CEditTransaction& transaction, CMeasure& measure, int key, double fraction,
                                      int32_t length, int voice);
CRestChunk* InsertRestAt(CEditTransaction& transaction, CMeasure& measure, double fraction, int32_t length, int voice);

/// Moves its events to the positions that their times have in the other measure.
void AlignEventsTo(CEditTransaction& transaction, CMeasure& measure, const CMeasure& other);

} // namespace vx
