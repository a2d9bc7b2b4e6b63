#pragma once

namespace vx {

class CEditTransaction;
class CStaff;
class PasteContext;

/// Returns how many semitones higher than on its own staff a voice must be written on another one to sound the same.
/// Staves without a key know no transposition.
int FindWrittenShift(CStaff& from, CStaff& to, int voice, const PasteContext& context);

/// After a paste between instruments that transpose differently, when no ScoreUpdates::Pause is left: the notes and
/// chord symbols that came from the copied staff sound as they did there. The context writes their accidentals.
void KeepSoundingPitch(CEditTransaction& transaction, CStaff& from, CStaff& to, PasteContext& context);

} // namespace vx
