#pragma once

#include "MIDI/Events/MidiEvent.h"

#include <memory>
#include <utility>
#include <vector>

namespace vx {

class CMidiDurationEndEvent;
class CNoteBaseChunk;
struct CopiedNotation;

/// An event that lasts. While it is in a measure, an end event stands there at the time when it stops, so that whoever
/// walks the events meets both in their order.
class CMidiDurationEvent : public CMidiEvent
{
public:
    bool HasDuration() const override { return true; }
    int32_t GetDuration(ValueMode mode = ValueMode::Current) const
    {
        return mode == ValueMode::Current ? duration : originalDuration;
    }
    void SetDuration(int32_t ticks) { SetDurations(ticks, originalDuration); }
    void SetOriginalDuration(int32_t ticks) { SetDurations(duration, ticks); }
    void SetDurations(int32_t current, int32_t original);

    CMidiDurationEndEvent* GetEndEvent() const { return endEvent; }
    virtual void WriteEndEvent(CMidiFileBuffer& file, ValueMode mode) const = 0;

protected:
    using CMidiEvent::CMidiEvent;
    CMidiDurationEvent(const CMidiDurationEvent& other);

    /// The one place where end events are made, moved and deleted. Call it after anything that they depend on.
    void UpdateEndEvent();
    virtual bool NeedsEndEvent() const = 0;
    virtual void OnDurationChanged() { UpdateEndEvent(); }

    void OnAttached() override;
    void OnDetached(CMidiMeasure& former) override;
    void Resort() override;

private:
    int32_t duration = 0;
    int32_t originalDuration = 0;
    CMidiDurationEndEvent* endEvent = nullptr;
};

/// Where a CMidiDurationEvent stops. That one makes and deletes it; nobody else takes it out of its measure.
class CMidiDurationEndEvent : public CMidiTrackEvent
{
public:
    explicit CMidiDurationEndEvent(CMidiDurationEvent& start) : CMidiTrackEvent(NoId, status::NoteOff), start(start) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override { return nullptr; }

    CMidiDurationEvent& GetStartEvent() const { return start; }
    bool IsDependent() const override { return true; }

    int GetMessageCount() const override { return start.GetMessageCount(); }
    uint32_t GetStatus(int message = 1) const override { return start.GetStatus(-message); }
    uint32_t GetMessage(int message) const override { return start.GetMessage(-message); }
    void WriteEvent(CMidiFileBuffer& file, ValueMode mode) const override { start.WriteEndEvent(file, mode); }
    bool CanEdit(ValueMode mode) const override { return start.CanEdit(mode); }

    // What is done to the end is done to the note.
    MidiParamInfo DescribeParam(int number) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;
    void SetAbsoluteTime(CEditTransaction& transaction, int32_t time) override;
    void DeleteWithUndo(CEditTransaction& transaction) override { start.DeleteWithUndo(transaction); }
    CMidiTrackEvent* CopyToMeasure(CEditTransaction&, CMidiMeasure&, int32_t) const override { return nullptr; }

private:
    void Resort() override {} ///< the start sorts them both

    CMidiDurationEvent& start;
};

struct NoteSound
{
    int32_t key;
    int32_t velocity;
};

/// What a copy of a note takes over, besides its times and its instrument.
struct MidiNoteValues
{
    uint8_t key = 0;
    uint8_t velocity = 0;
    uint8_t originalVelocity = 0;
    uint8_t offVelocity = 0;
    uint8_t originalOffVelocity = 0;
    int8_t voice = -1;
    std::shared_ptr<const CopiedNotation> copiedNotation;
};

/// A note within one measure. What sounds across a barline or a tie is a chain of tied notes: the first one is played,
/// and only the last one has an end event.
class CMidiNote : public CMidiDurationEvent, private MidiNoteValues
{
public:
    explicit CMidiNote(int32_t id, int32_t key = 0, int32_t velocity = 0, int32_t offset = 0, int32_t ticks = 0);
    CMidiNote(const CMidiNote& other);
    ~CMidiNote() override;
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    /// Takes the other's values and instrument, and leaves its ornament chain. Its ties stay.
    void AssignFrom(const CMidiNote& other);

    // Sound. All values are brought into 0 to 127. With allTied they go to the whole tie chain.
    int32_t GetPitch() const { return key; }
    void SetPitch(int32_t newKey) { key = static_cast<uint8_t>(ClampMidiData(newKey)); }
    CString GetNoteName() const;
    int32_t GetVelocity(ValueMode mode = ValueMode::Current) const;
    int32_t GetOffVelocity(ValueMode mode = ValueMode::Current) const;
    void SetVelocities(int32_t current, int32_t original, bool allTied);
    void SetCurrentVelocity(int32_t value, bool allTied) { SetVelocities(value, originalVelocity, allTied); }
    void SetOriginalVelocity(int32_t value, bool allTied) { SetVelocities(velocity, value, allTied); }
    void SetOffVelocities(int32_t current, int32_t original, bool allTied);
    NoteSound GetSound() const { return {key, velocity}; }
    void SetSound(NoteSound sound); ///< of the whole tie chain

    // Ties. Setting one side of a link sets the other, and frees the former neighbours.
    CMidiNote* GetPrevTiedNote() const { return prevTied; }
    CMidiNote* GetNextTiedNote() const { return nextTied; }
    /// Whether it is only what a slur or another mark has added to the note before it, over the barline. Nobody strikes
    /// that when the music comes from somewhere else.
    bool IsAddedByMark() const { return prevTied != nullptr && GetGeneratingGroup() != nullptr; }
    void SetNextTiedNote(CMidiNote* next);
    void SetPrevTiedNote(CMidiNote* previous);
    /// Whether it is held where the music jumps from it to the other note: ties lead on from the one and to the other,
    /// as at the end of a first ending and at the start of what is repeated.
    bool IsTiedOverJumpTo(const CMidiNote& other) const;
    CMidiNote& GetFirstTiedNote() const;
    CMidiNote& GetLastTiedNote() const;
    int32_t GetTiedDuration(ValueMode mode = ValueMode::Current) const;
    CMidiDurationEndEvent* GetChainEndEvent() const { return GetLastTiedNote().GetEndEvent(); }

    // The notes that a performance group has put behind this one, as those of a trill
    CMidiNote* GetPrevOrnamentNote() const { return prevOrnament; }
    CMidiNote* GetNextOrnamentNote() const { return nextOrnament; }
    void SetNextOrnamentNote(CMidiNote* next);
    void SetPrevOrnamentNote(CMidiNote* previous);

    // The performance groups that act on it, in the order in which they came; see CMidiNoteGroup::AddNote
    const std::vector<CMidiNoteGroup*>& GetGroups() const { return groups; }
    bool HasGroups() const { return !groups.empty(); }
    void InvalidateGroups();

    // The score
    CNoteBaseChunk* GetNoteChunk() const; ///< null when it mirrors none
    void SetNoteChunk(CNoteBaseChunk* chunk);
    void ReleaseFromScore(); ///< Makes it a free note that no group acts on.
    /// What notation needs to know: without the share that a hairpin has in how loud the note is.
    int32_t GetWrittenVelocity() const;
    bool IsGrace() const; ///< In a score. The MIDI views leave it to its chord.
    /// What a copy has brought from the score; see Transcription/CopiedNotation.h. Null for most notes.
    const std::shared_ptr<const CopiedNotation>& GetCopiedNotation() const { return copiedNotation; }
    void SetCopiedNotation(std::shared_ptr<const CopiedNotation> copied) { copiedNotation = std::move(copied); }
    /// Remembers how a trill goes on over its ties, 0 for none. Returns whether that is new.
    bool SetTrillOverTies(int32_t manner) { return std::exchange(trillOverTies, manner) != manner; }
    int GetVoice() const { return voice; } ///< -1 for none
    void SetFallbackChunkValue(int newVoice) { voice = static_cast<int8_t>(newVoice); }

    // The notes of its tie and ornament chains are marked and selected together. A chain may have a piece in each bar
    // of a long file, so each of them knows that it is selected.
    bool GetMark() const override;
    void Select() override { SetSelected(true); }
    void Deselect() override { SetSelected(false); }

    bool IsDependent() const override { return prevTied != nullptr; }
    CString GetText() const override { return GetNoteName(); }
    CMidiTrackEvent* GetOriginEvent() override;
    void SetInstrument(CMidiInstrument* newInstrument) override; ///< of its tie and ornament chains

    void ReadData(int32_t first, int32_t second) override;
    uint32_t GetStatus(int message = 1) const override;
    uint32_t GetMessage(int message) const override;
    void WriteEndEvent(CMidiFileBuffer& file, ValueMode mode) const override;
    bool CanEdit(ValueMode mode) const override;

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

    // Edits (Operations/MidiNoteEdits.cpp). Each changes the whole tie chain, and may delete all but its first note.
    void SetPitchAndVelocityWithUndo(CEditTransaction& transaction, int32_t newKey, int32_t newVelocity);
    void SetPitchWithUndo(CEditTransaction& transaction, int32_t newKey);
    void SetVelocityWithUndo(CEditTransaction& transaction, int32_t newVelocity);
    void SetVoice(CEditTransaction& transaction, int newVoice) override;
    // Notation cannot follow these by itself. They release a derived note from the score: it is a free note until its
    // measure is written back as notation, or the step is undone.
    void SetTiedDuration(CEditTransaction& transaction, int32_t total);
    void SetTimeAndTiedDurationWithUndo(CEditTransaction& transaction, int32_t time, int32_t total);
    void SetAbsoluteTime(CEditTransaction& transaction, int32_t time) override;
    void DeleteWithUndo(CEditTransaction& transaction) override;
    // The copy is a free note, in a measure of a score too.
    CMidiNote* CopyToMeasureWithDuration(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset,
                                         int32_t total) const;
    CMidiTrackEvent* CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const override;

private:
    friend class CMidiNoteGroup; // keeps both sides of `groups`

    bool NeedsEndEvent() const override;
    void OnDurationChanged() override;
    void OnAttached() override;
    uint32_t GetFileMessage(int message, ValueMode mode) const override;

    CMidiNote* GetPreviousInChains() const { return prevTied != nullptr ? prevTied : prevOrnament; }
    CMidiNote* GetNextInChains() const { return nextTied != nullptr ? nextTied : nextOrnament; }
    template <class Test>
    bool AnyInChains(Test test) const;
    template <class Change>
    void ChangeTied(bool allTied, Change change);
    void SetSelected(bool on);
    void JoinSelection(CMidiNote& next);

    CMidiNote* prevTied = nullptr;
    CMidiNote* nextTied = nullptr;
    CMidiNote* prevOrnament = nullptr;
    CMidiNote* nextOrnament = nullptr;
    std::vector<CMidiNoteGroup*> groups;
    int32_t trillOverTies = 0;
};

/// Inserts a free note at an offset of the measure. Null when it is refused.
CMidiNote* InsertMidiNoteWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, CMidiInstrument* instrument,
                                  int32_t offset, int32_t duration, int32_t key, int32_t velocity);

/// The event as a note; null when it is something else.
inline CMidiNote* AsNote(CMidiTrackEvent* event)
{
    return event != nullptr && event->GetKind() == status::NoteOn ? static_cast<CMidiNote*>(event) : nullptr;
}

} // namespace vx
