#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CRestChunk;
class CVerticalEventChunk;

// The user's edits of single chords and rests. All others stay in their voices and, where there is room, at their
// times. Hidden rests see to that: they stay for what goes, and make way for what comes or gets longer.

bool IsHiddenRest(const CDurationChunk& chunk);
bool HasOnlyHiddenRests(const CVerticalEventChunk& event); ///< or nothing
/// Whether a reader sees more than one voice there. Stems and slurs lead apart then.
bool ShowsSeveralVoices(const CMeasure& measure);

struct NewChord
{
    int32_t length;       ///< in duration units, without tuplets
    int32_t notePosition; ///< Where two voices suit it equally well, it goes on from the notes that are nearer.
    bool replacesHiddenRests = true;
};
/// Returns the voice in which it has room, beside the chords of its event or, in a new event, after what has ended
/// there. Returns -1 when all four voices sound at that time.
int MakeRoomFor(CEditTransaction& transaction, CVerticalEventChunk& event, const NewChord& chord);

/// In duration units from the start of the measure, with the position that the chord should have.
struct ChordTime
{
    int32_t start;
    int32_t end;
    int32_t position;
};
struct PlaceInVoice
{
    CVerticalEventChunk* event; ///< Null where no voice has room.
    int voice;
};
/// For chords that come to known times, where a voice waits with hidden rests. Nothing else moves. Put them in at once.
std::vector<PlaceInVoice> MakeRoomAtTimes(CEditTransaction& transaction, CMeasure& measure,
                                          const std::vector<ChordTime>& chords);

/// Returns the event next to a position at which a voice pauses, and has time for the chord, so that nothing else has
/// to move for it. Returns null where no voice pauses, or where one has ended and just goes on.
CVerticalEventChunk* FindGap(CMeasure& measure, int32_t position, const NewChord& chord);

/// Whether a voice has come to its end between the events on both sides of a position, so that its next note begins
/// there.
bool WaitsBetween(CMeasure& measure, int32_t position);

/// Whether a second voice is expected beside the chord or rest of an event.
enum class OtherVoice
{
    None,
    MayBegin, ///< The bars around have one.
    MayGoOn,  ///< It has come as far as this event, but the first one is not complete, as in an upbeat.
    Pauses,   ///< without a sign
    IsWritten ///< It has come as far as this event, while the first one is complete.
};
OtherVoice FindOtherVoiceAt(const CVerticalEventChunk& event);

/// Returns the visible rest that a new note at this height takes the place of, or null when it comes beside the others.
/// One of another voice only takes the place of a rest that lies at its height, and of none where there is one voice.
CRestChunk* FindRestForNote(const CVerticalEventChunk& event, int32_t notePosition, bool isOfOtherVoice = false);
/// Takes the rest out for a chord of that length, and returns its voice. A shorter chord leaves rests behind it.
int TakePlaceOf(CEditTransaction& transaction, CRestChunk& rest, int32_t length);

void ChangeValueWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, int32_t durationCode, int32_t dots);

/// Deletes chords and rests of one measure, and the events that are left empty.
void DeleteFromVoices(CEditTransaction& transaction, CMeasure& measure, const std::vector<CDurationChunk*>& chunks);

/// Takes a voice out of a measure when it has nothing but hidden rests there, unless others would lose their times.
void DropIdleVoice(CEditTransaction& transaction, CMeasure& measure, int voice);

/// Puts hidden rests wherever a voice that has chords in the measure waits for others. With them it keeps its times
/// when it is copied without those.
void FillPausesOfVoice(CEditTransaction& transaction, CMeasure& measure, int voice);
/// As that, but also when the voice has nothing there yet: it then rests throughout the measure.
void LeadVoiceThrough(CEditTransaction& transaction, CMeasure& measure, int voice);

/// Puts plain rests in the place of all that a voice has at that time: nothing but rests, with the tuplets that hold
/// only these. Those that go beyond it leave hidden ones there.
void WriteRestsAnew(CEditTransaction& transaction, CMeasure& measure, int voice, int32_t start, int32_t end,
                    bool areSeen);

/// Tuplets and octave lines that hold for all voices, but cover only one, do not reach to a voice that is added.
void BindSpannersToTheirVoice(CEditTransaction& transaction, const CMeasure& measure);

} // namespace vx
