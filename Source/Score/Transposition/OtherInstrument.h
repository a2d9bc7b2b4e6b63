#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;

/// A player may take another instrument for a while, but a staff transposes in one way from its start to its end.
/// Writes these measures of a staff so many semitones higher, with their keys and chord symbols, so that they sound
/// right. The score must still be laid out. Returns false when only their clef has changed, which tells the player all.
bool WriteForOwnInstrument(CEditTransaction& transaction, const std::vector<CMeasure*>& measures, int semitones);

/// "A" for an instrument that sounds three semitones lower than it is written.
const char* PitchOfInstrument(int transposition);

} // namespace vx
