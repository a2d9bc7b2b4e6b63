#pragma once

#include <cstdint>
#include <map>
#include <set>

namespace vx {

class CEditTransaction;
class CMeasure;
class CNoteChunk;
class CStaff;
class PasteContext;

/// The key of a copied note without octave lines, from what its record says: the copy lacks the notes around it.
int WrittenKeyOf(const CNoteChunk& note);

/// In semitones from the written to the sounding note. An ossia is read by the player of its staff, who has one
/// instrument.
int GetTransposition(CStaff& staff, int voice);

/// Returns how many semitones higher than on its own staff a voice must be written on another one to sound the same.
/// Staves without a key know no transposition.
int FindWrittenShift(CStaff& from, CStaff& to, int voice, const PasteContext& context);

/// After a paste, when no ScoreUpdates::Pause is left: the notes and chord symbols that came from the copied staff
/// sound as they did there, also where the instrument transposes differently, or where an octave line has been lost or
/// now covers them. The context writes their accidentals.
void KeepSoundingPitch(CEditTransaction& transaction, CStaff& from, CStaff& to, PasteContext& context);

/// Returns the positions at which the notes of a measure stand.
std::set<int32_t> FindDrumPlaces(const CMeasure& measure);

/// Before notes of a percussion staff are copied to another one: places on which that one has no notes yet take the
/// drums that the copied notes have there. Where others stand already, the copied ones have to move: returns to where.
/// On a single line they stay, and sound like those that stand there.
std::map<int32_t, int32_t> BringDrumsAlong(CEditTransaction& transaction, const CMeasure& from, const CMeasure& to,
                                           const PasteContext& context);
/// When the notes are copied
void MoveDrums(CEditTransaction& transaction, const CMeasure& from, const std::map<int32_t, int32_t>& places,
               const PasteContext& context);

} // namespace vx
