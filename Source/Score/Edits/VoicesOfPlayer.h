#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CStaff;

// What a player needs who had some voices of a staff that others play, too, and now gets them alone.

/// Whether the staff has others besides these.
bool HasOtherVoices(const CStaff& staff, const std::vector<int>& voices);

/// Takes the others out of the measures. Beside them a pause needed no rest, a fermata or an accidental may have been
/// printed once for all, and some words were sung by others.
void LeaveOnlyVoices(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                     const std::vector<int>& voices);

/// A fermata that is printed once holds all who play. Puts it over the last of the own notes and rests that sound with
/// the held one, unless one of them has its own, and has it take as much time.
void HoldWithOther(CEditTransaction& transaction, const std::vector<CDurationChunk*>& own, const CDurationChunk& held);

/// An upbeat lasts as long as its notes. A player who rests there has none, and waits no longer: his bar gets the
/// length, in duration units, that it had beside the others.
void KeepLengthOfShortBar(CEditTransaction& transaction, CMeasure& measure, int32_t length);

// The only voice that is left of a staff becomes its first one. What the mixer and the MIDI views have set for it goes
// along. The mixer's settings are no part of the undo history.
void LetFirstVoiceSoundLike(CStaff& staff, int voice);
void MoveMidiEventsToFirstVoice(CEditTransaction& transaction, const CStaff& staff, int voice, int firstBar,
                                int barCount);

} // namespace vx
