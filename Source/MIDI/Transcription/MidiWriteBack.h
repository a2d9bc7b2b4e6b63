#pragma once

#include <vector>

/// Notes that were edited or recorded in the MIDI model of a score become notation. Call these within the step of the
/// edit, so that one undo takes back both.
///
/// Only the chords and rests that the edit has touched are written anew, and their notes keep their marks. Afterwards
/// the measures hold events that are derived from the new notation, in place of the edited ones.
namespace vx {

class CEditTransaction;
class CMidiMeasure;
class CMidiNote;
class CMidiPart;
class CMidiTrack;

/// Measures that mirror none of the score are passed over. Those that an edited note is tied into are converted too.
void ConvertMidiMeasuresToScore(const std::vector<CMidiMeasure*>& measures, CEditTransaction& transaction);
void ConvertTrackMeasuresToScore(CMidiTrack& track, CEditTransaction& transaction);
void ConvertPartMeasuresToScore(CMidiPart& part, CEditTransaction& transaction);

/// Adds the measures through which the note is tied, and sorts them all by their times.
void CollectTieChainMeasures(const CMidiNote& note, std::vector<CMidiMeasure*>& measures);

} // namespace vx
