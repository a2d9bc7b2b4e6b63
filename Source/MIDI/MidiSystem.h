#pragma once

#include "MIDI/MidiObject.h"
#include "MIDI/MidiTypes.h"

#include <optional>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidiMeasure;
class CMidiMetaKeySignature;
class CMidiPart;
class CMidiTempo;
class CMidiTimeSignature;
class CMidiTrack;
class CSystem;

/// One bar of a MIDI part, across all its tracks: a piece of the part's time line. The part owns it; its measures
/// belong to their tracks.
class CMidiSystem : public CMidiObject
{
public:
    CMidiSystem(int32_t id, CMidiPart& part) : CMidiObject(id), part(part) {}

    // Where it stands
    CMidiPart& GetPart() const { return part; }
    CSystem* GetScoreSystem() const; ///< null in a free part
    int GetIndex() const { return index; }
    CMidiSystem* GetNext() const;
    CMidiSystem* GetPrevious() const;

    // Measures
    CMidiMeasure* GetMeasure(int trackIndex) const;               ///< null outside the range
    CMidiMeasure& GetFirstMeasure() const;                        ///< of the special track
    CMidiMeasure* GetTrackMeasure(const CMidiTrack& track) const; ///< null for a track of another part

    // Times and lengths
    int32_t GetStartTime() const { return startTime; }
    int32_t GetEndTime() const { return startTime + GetDuration(); }
    int32_t GetLength() const;   ///< of one pass
    int32_t GetDuration() const; ///< of all passes
    int32_t GetBeatTicks() const;
    int32_t GetRepeatCount() const { return repeatCount; } ///< above 1 when it stands for a rest of several bars
    int32_t ScoreLengthToTicks(int32_t length) const;
    int32_t TicksToScoreLength(int32_t ticks) const;
    /// A length that begins in this bar, in whole bars, beats and ticks by the metres that it passes, and back.
    BarBeatTick SplitDuration(int32_t duration) const;
    int32_t JoinDuration(const BarBeatTick& duration) const;

    // What the length follows from. These only store: call CMidiPart::UpdateStartTimes afterwards.
    const MidiMetre& GetMetre() const { return metre; }
    void StoreMetre(const MidiMetre& newMetre) { metre = newMetre; }
    void SetRepeatCount(int32_t count) { repeatCount = count < 1 ? 1 : count; }
    /// With a length, in duration units, the bar lasts as long as that, whatever its metre says.
    void SetScoreLength(std::optional<int32_t> length) { scoreLength = length; }

    // Metre
    CMidiTimeSignature* GetTimeSignatureEvent() const; ///< null when the metre is not stated in this bar
    int CountBarsOfMetre() const;                      ///< this one and those up to the next time signature
    /// Sets the metre up to the next time signature, and states it in this bar unless the bar before has the same.
    void SetMetre(const MidiMetre& newMetre);

    /// The tempos with which the bar begins. Sequencers write them up to a few ticks behind the barline, where nobody
    /// hears the one before.
    std::vector<CMidiTempo*> FindOpeningTempos() const;

    // The key signature in force at the end of the bar; null when there is none
    CMidiMetaKeySignature* GetKeySignature(int trackIndex) const;
    CMidiMetaKeySignature* FindKeySignature() const; ///< of the first track that has one

    // Edits (Operations/MidiStructureEdits.cpp). In a part of a score they change the score.
    CMidiTimeSignature* SetMetreWithUndo(CEditTransaction& transaction, const MidiMetre& newMetre);
    /// Also takes away the empty bars at the end that longer bars leave there.
    void EditMetreWithUndo(CEditTransaction& transaction, const MidiMetre& newMetre);
    void SetTimeSignatureWithUndo(CEditTransaction& transaction, int32_t numerator, int32_t denominator);
    void SetTempoWithUndo(CEditTransaction& transaction, int32_t microseconds);        ///< from its start on
    void SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, int mode); ///< in all tracks

private:
    friend class CMidiPart;

    CMidiPart& part;
    int index = -1;
    int32_t startTime = 0;
    int firstBar = 0; ///< see CMidiPart::GetMeasureNumber
    MidiMetre metre;
    int32_t repeatCount = 1;
    std::optional<int32_t> scoreLength;
};

} // namespace vx
