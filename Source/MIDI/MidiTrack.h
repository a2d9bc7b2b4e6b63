#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiRangeSelectionObject.h"
#include "MIDI/MidiTypes.h"

#include <memory>
#include <set>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiInstrument;
class CMidiMeasure;
class CMidiMetaEOT;
class CMidiMetaText;
class CMidiNote;
class CMidiPart;
class CMidiProgramChange;
class CMidiSystem;
class CMidiTrackEvent;
class CStaff;

/// One track through the whole of its part. The part owns it; it owns its measures, one for each bar.
class CMidiTrack : public CMidiRangeSelectionObject
{
public:
    CMidiTrack(int32_t id, CMidiPart& part);
    ~CMidiTrack() override;

    // Where it stands
    CMidiPart& GetPart() const { return part; }
    CMidi& GetMidi() const;
    CStaff* GetStaff() const; ///< null for a track that plays no staff
    int GetIndex() const { return index; }
    int GetNumber() const; ///< counted through all parts
    bool IsSpecial() const { return index == 0; }
    bool IsDrumTrack() const;
    bool IsEditable() const { return !IsDrumTrack(); }

    // Names
    CString GetName() const; ///< that of its staff, else that of its first name event, else its own
    CString GetDisplayName(bool shortForm) const;
    const CString& GetOwnName() const { return ownName; }
    void SetName(const CString& name); ///< also renames its staff
    CMidiMetaText* GetNameEvent() const { return nameEvent; }
    void UpdateNameFromEvent(const CMidiMeasure& changed); ///< for name events, when they come and go

    // Measures, by the index of their bar. Null outside the range.
    const std::vector<std::unique_ptr<CMidiMeasure>>& GetMeasures() const { return measures; }
    int GetMeasureCount() const { return static_cast<int>(measures.size()); }
    CMidiMeasure* GetMeasure(int systemIndex) const;
    CMidiMeasure* GetFirstMeasure() const { return GetMeasure(0); }
    CMidiMeasure* GetMeasureInSystem(int32_t time, AtBarline side = AtBarline::Later) const;
    /// Appends bars with undo when the time lies behind the last one.
    CMidiMeasure* FindMeasureAt(CEditTransaction& transaction, int32_t time, AtBarline side = AtBarline::Later);

    // Events. Null when there is none; given null, the walks begin at their end of the track.
    std::vector<CMidiTrackEvent*> CollectEvents() const;
    CMidiTrackEvent* GetNextEvent(const CMidiTrackEvent* event) const;
    CMidiTrackEvent* GetPreviousEvent(const CMidiTrackEvent* event) const;
    CMidiTrackEvent* FindNextEvent(const CMidiTrackEvent* event, int32_t kind, int32_t subType = 0) const;
    CMidiTrackEvent* FindPreviousEvent(const CMidiTrackEvent* event, int32_t kind, int32_t subType = 0) const;
    CMidiTrackEvent* FindLastEventBefore(int32_t time, int32_t kind, int32_t subType = 0) const;
    CMidiTrackEvent* FindEventAt(int32_t time, int32_t kind, int32_t subType = 0) const;

    struct NoteRange
    {
        int lowest = -1; ///< both are -1 without notes
        int highest = -1;
    };
    NoteRange GetNoteRange() const;

    // Placing events, without undo (MidiTrackPlacing.cpp). Bars are appended as needed. All of them set current and
    // original values alike, and fail when the time line cannot reach that far.
    /// Puts a new event at a time and returns it; null, and it is deleted, on failure. A note is spread over its bars.
    CMidiTrackEvent* AddEventAt(std::unique_ptr<CMidiTrackEvent> event, int32_t time);
    /// Moves an event of this track, and a note with its whole tie chain.
    bool MoveEvent(CMidiTrackEvent& event, int32_t time);
    bool PlaceEvent(CMidiNote& note, int32_t time, int32_t duration);
    /// Cuts the note at the barlines into tied notes that last so long together.
    bool SetNoteDuration(CMidiNote& note, int32_t duration);
    /// Takes an event out of the track. A note takes the length of its whole tie chain along; the other pieces go.
    std::unique_ptr<CMidiTrackEvent> TakeEvent(CMidiTrackEvent& event);

    // The end of the track
    CMidiMetaEOT* GetEndOfTrack() const { return endOfTrack; }
    void SetEndOfTrack(CMidiMetaEOT* event) { endOfTrack = event; } ///< only for the event
    void SetEndOfTrackAt(int32_t time);
    /// Moves it behind the last event with undo, when that lies later. In a part of a score it follows the bars.
    void UpdateEndOfTrack(CEditTransaction& transaction, bool atSystemEnd = false);

    // Instruments. Null when there is none.
    struct InstrumentUse
    {
        CMidiInstrument* instrument;
        int events; ///< notes included
        int notes;
    };
    const std::vector<InstrumentUse>& GetInstrumentUses() const { return instrumentUses; }
    int GetInstrumentUseCount(const CMidiInstrument& instrument) const;
    void CountInstrumentUse(CMidiInstrument& instrument, bool isNote, int change); ///< only for channel events
    CMidiInstrument* GetInstrument() const;
    CMidiInstrument* GetInstrumentAt(int32_t time) const;
    CMidiProgramChange* FindProgramChange(int32_t time, int channel, int port) const;
    CMidiInstrument* FindInstrument(int32_t time, int channel, int port) const;
    /// Who goes back from the end of one bar to an earlier one has the sounds that were set before that. Returns the
    /// changes that set them, as far as others came later.
    std::vector<CMidiProgramChange*> FindProgramsBehindJump(const CMidiSystem& left, const CMidiSystem& entered) const;
    /// Lets a track of a score begin with one program change for each instrument that it uses, and with no other.
    void UpdateAutomaticPrograms();
    void ForgetAutomaticProgram(const CMidiProgramChange& change); ///< only for the event

    /// The ids of the notes of its staff that the track does not derive, because they were edited as MIDI notes and
    /// have not been written back as notation.
    std::set<int32_t> releasedNotes;

    void RegisterChanges(); ///< of all its measures

    // Edits (Operations/MidiStructureEdits.cpp). On a track of a score they change the staff.
    void SetNameWithUndo(CEditTransaction& transaction, const CString& name);
    void TransposeNotesWithUndo(CEditTransaction& transaction, int semitones, bool selectedOnly);
    void ReassignInstruments(CEditTransaction& transaction); ///< see CMidiPart::ReassignInstruments
    void DeleteWithUndo(CEditTransaction& transaction);

    void SelectRange(int32_t start, int32_t end, uint32_t channelMask) override;

private:
    friend class CMidiPart;

    void VisitContainers(const ContainerVisitor& visit) override;
    void ClearAll();
    void InsertMeasure(int systemIndex);
    void TieThrough(int newSystem); ///< free notes that sound across the new bar get a piece in it
    void TiePast(int goingSystem);  ///< free notes that sound through the bar lose their piece in it

    CMidiPart& part;
    int index = -1;
    CString ownName;
    std::vector<std::unique_ptr<CMidiMeasure>> measures;
    CMidiMetaEOT* endOfTrack = nullptr;
    CMidiMetaText* nameEvent = nullptr;
    std::vector<InstrumentUse> instrumentUses;
    std::vector<CMidiProgramChange*> automaticPrograms;
};

} // namespace vx
