#pragma once

#include "MIDI/MidiRangeSelectionObject.h"
#include "MIDI/MidiTypes.h"

#include <array>
#include <memory>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CMidi;
class CMidiMetaKeySignature;
class CMidiNote;
class CMidiNoteGroup;
class CMidiSystem;
class CMidiTrack;
class CMidiTrackEvent;
class PlayOrder;
struct MidiLyricSyllable;

/// One track within one bar. The track owns it; it owns its events and keeps them in the order in which they are
/// played (see MidiEventOrder.h). Their offsets count from the start of the bar.
class CMidiMeasure : public CMidiRangeSelectionObject
{
public:
    CMidiMeasure(int32_t id, CMidiTrack& track, CMidiSystem& system);
    ~CMidiMeasure() override;

    // Where it stands
    CMidiTrack& GetTrack() const { return track; }
    CMidiSystem& GetSystem() const { return system; }
    CMidi& GetMidi() const;
    CMeasure* GetScoreMeasure() const; ///< null when it mirrors none
    CMidiMeasure* GetNext() const;     ///< on its track; null at the end
    CMidiMeasure* GetPrevious() const;
    int32_t GetDuration() const;

    /// It sounds like the nearest measure before it that has no such flag, whatever it holds itself.
    bool RepeatsPrevious() const { return repeatsPrevious; }
    void SetRepeatsPrevious(bool on) { repeatsPrevious = on; }
    const CMidiMeasure& GetSounding() const; ///< the measure that it sounds like, most often itself

    // Events
    const std::vector<std::unique_ptr<CMidiTrackEvent>>& GetEvents() const { return events; }
    std::vector<CMidiTrackEvent*> CollectEvents() const; ///< for a walk that changes the list
    std::vector<CMidiNote*> CollectNotes() const;
    /// Puts the event at its place and returns it. A tempo or time signature goes to the bar's first measure instead.
    template <class Event>
    Event& AddEvent(std::unique_ptr<Event> event)
    {
        Event& added = *event;
        TakeOver(std::move(event));
        return added;
    }
    /// Takes the event out and returns it; dropping the result deletes it.
    std::unique_ptr<CMidiTrackEvent> RemoveEvent(CMidiTrackEvent& event);
    void ClearAll(); ///< leaves all groups and deletes all events
    /// Events call it themselves when something changes that their place depends on.
    void ResortEvent(CMidiTrackEvent& event);
    /// Nothing may change in a measure while it is sorted by original times.
    void SortEventsInMode(ValueMode mode);

    // Finding events. Null when there is none; given null, the walks begin at their end of the measure.
    size_t IndexOfEvent(const CMidiTrackEvent& event) const; ///< the event must be here
    CMidiTrackEvent* FindEventById(int32_t eventId) const;
    CMidiNote* FindNote(int32_t offset, int key) const;
    size_t CountEventsBefore(int32_t offset, ValueMode mode = ValueMode::Current) const;
    CMidiTrackEvent* FindLastEventBefore(int32_t offset, ValueMode mode = ValueMode::Current) const;
    CMidiTrackEvent* FindFirstEventFrom(int32_t offset, ValueMode mode = ValueMode::Current) const;
    CMidiTrackEvent* FindLastEventOfKindBefore(int32_t offset, int32_t kind, int32_t subType = 0) const;
    CMidiTrackEvent* FindEventOfKindFrom(int32_t offset, int32_t kind, int32_t subType = 0) const;
    CMidiTrackEvent* GetNextEvent(const CMidiTrackEvent* event) const;
    CMidiTrackEvent* GetPreviousEvent(const CMidiTrackEvent* event) const;
    CMidiTrackEvent* FindNextEventOfKind(const CMidiTrackEvent* after, int32_t kind, int32_t subType = 0) const;
    CMidiTrackEvent* FindPreviousEventOfKind(const CMidiTrackEvent* before, int32_t kind, int32_t subType = 0) const;
    /// The key in force on its track; when there is none and it is asked to, that of the special track.
    CMidiMetaKeySignature* GetKeySignature(bool orOfSpecialTrack) const;

    // What is in it
    bool HasSavedSelection() const;
    struct NoteStatistics
    {
        int64_t keySum = 0;
        int count = 0;
        std::array<bool, KeyCount> usedKeys = {};
    };
    void AddNoteStatistics(NoteStatistics& statistics) const;
    /// What the score's measure sings when the bar at this index of the order is played. A free track has its words in
    /// TrackLyrics. (Events/SungVerses.cpp)
    std::vector<MidiLyricSyllable> CollectLyrics(const PlayOrder& order, int orderIndex) const;

    /// What the measures before it had left in force when it was last derived from the score: clef, key, dynamic.
    using Context = std::array<int32_t, 4>;
    Context derivedContext = {};

    // Rendering (Performance/MeasureRendering.cpp)
    const std::vector<CMidiNoteGroup*>& GetGroups() const { return groups; }
    const std::vector<std::unique_ptr<CMidiNoteGroup>>& GetOwnGroups() const { return ownGroups; }
    /// Takes over the groups that were made for its marks. The former ones go, with all that they have generated.
    void SetOwnGroups(std::vector<std::unique_ptr<CMidiNoteGroup>> made);
    void RegisterChange(); ///< the next CMidi::FlushChanges derives and renders it anew
    void Refresh();        ///< lets its groups act on the events as they were derived

    // Edits (Operations/MidiEventEdits.cpp)
    /// Inserts a copy of the event as a free one, which the score knows nothing of. Null when it is refused.
    CMidiTrackEvent* InsertCopyWithUndo(CEditTransaction& transaction, const CMidiTrackEvent& model, int32_t offset);
    CMidiMetaKeySignature* SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, int mode);
    void ClearRepeatLastWithUndo(CEditTransaction& transaction); ///< so that what is put into it is heard
    void TransposeNotes(CEditTransaction& transaction, int semitones, bool selectedOnly);
    /// Deletes all events but the end of the track and the program changes that a track of a score begins with.
    void ClearEvents(CEditTransaction& transaction);

    void SelectRange(int32_t start, int32_t end, uint32_t channelMask) override;
    void SelectEarlyEvents(bool on, uint32_t channelMask); ///< those that belong to the next bar

private:
    friend class CMidiNoteGroup; // keeps both sides of `groups`
    friend class CMidiPart;      // keeps `inChangeList`

    void VisitEvents(const ObjectVisitor& visit) override;
    void TakeOver(std::unique_ptr<CMidiTrackEvent> event);
    CMidiTrackEvent* FindForwards(size_t first, int32_t kind, int32_t subType) const;
    CMidiTrackEvent* FindBackwards(size_t end, int32_t kind, int32_t subType) const;
    void ReleaseGroups();
    void ResolveNoteOverlaps();
    void RemoveDuplicateTempos();

    CMidiTrack& track;
    CMidiSystem& system;
    std::vector<std::unique_ptr<CMidiTrackEvent>> events;
    std::vector<CMidiNoteGroup*> groups;
    std::vector<std::unique_ptr<CMidiNoteGroup>> ownGroups;
    bool repeatsPrevious = false;
    bool inChangeList = false;
};

} // namespace vx
