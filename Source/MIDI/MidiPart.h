#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiRangeSelectionObject.h"
#include "MIDI/MidiTypes.h"

#include <functional>
#include <memory>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiInstrument;
class CMidiMeasure;
class CMidiProgramChange;
class CMidiSystem;
class CMidiTrack;
class CMidiTrackEvent;
class CPart;
class PlayOrder;

/// One part of a MIDI model: a grid of bars (CMidiSystem) and tracks. The model owns it; it owns its bars and tracks.
///
/// The grid is always full: every track has one measure for every bar, and they come and go with the bars and tracks.
/// Track 0 is the special track, which holds the tempos and metres.
class CMidiPart : public CMidiRangeSelectionObject
{
public:
    CMidiPart(int32_t id, CMidi& midi);
    ~CMidiPart() override;

    CMidi& GetMidi() const { return midi; }
    CPart* GetScorePart() const; ///< null for a free part
    int GetIndex() const { return index; }
    void SetIndex(int newIndex) { index = newIndex; } ///< only for the model
    CString GetDisplayName(bool shortForm) const;

    // Tracks. Null outside the range.
    const std::vector<std::unique_ptr<CMidiTrack>>& GetTracks() const { return tracks; }
    int GetTrackCount(bool withoutSpecial = false) const;
    CMidiTrack* GetTrack(int trackIndex) const;
    CMidiTrack& GetFirstTrack() const { return *tracks.front(); }
    CMidiTrack* FindTrackById(int32_t trackId) const;
    int GetFirstTrackNumber() const; ///< how many tracks the parts before it have
    bool CanDeleteTrack(const CMidiTrack& track) const;

    CMidiTrack& InsertTrack(int trackIndex, int32_t trackId, const CString& name = {});
    CMidiTrack& AppendTrack(const CString& name = {});
    void RemoveTrack(CMidiTrack& track);
    void SplitSpecialTrack(bool byChannel); ///< see CMidi::SplitTracks

    CMidiTrack* GetDrumTrack() const { return drumTrack; }
    CMidiTrack& UpdateDrumTrack(); ///< makes it when there is none

    // Bars. Null outside the range.
    const std::vector<std::unique_ptr<CMidiSystem>>& GetSystems() const { return systems; }
    int GetSystemCount() const { return static_cast<int>(systems.size()); }
    CMidiSystem* GetSystem(int systemIndex) const;
    CMidiSystem* GetFirstSystem() const { return GetSystem(0); }
    CMidiSystem* GetLastSystem() const { return GetSystem(GetSystemCount() - 1); }
    CMidiSystem* FindSystemById(int32_t systemId) const;

    /// The new bar has the metre of the one before it. In a free part, notes that sound across its place sound on
    /// through it.
    CMidiSystem& CreateSystem(int32_t systemId, int systemIndex);
    CMidiSystem& AppendSystem();
    void RemoveSystem(CMidiSystem& system); ///< with all events in it

    // The time line (MidiPartTime.cpp)
    int32_t GetEndTime() const;
    int32_t GetContentsEnd() const; ///< how far the bars must reach to hold all events
    /// The first bar for earlier times, the last one for later times; null only without bars.
    CMidiSystem* FindSystemAt(int32_t time, AtBarline side = AtBarline::Later) const;
    /// Appends bars until one holds the time, and returns it. Null, and nothing changes, when that would pass MostBars.
    CMidiSystem* EnsureSystemAtNoUndo(int32_t time, AtBarline side = AtBarline::Later);
    CMidiSystem* EnsureSystemAt(CEditTransaction& transaction, int32_t time, AtBarline side = AtBarline::Later);
    bool CanReach(int64_t time) const;
    void UpdateStartTimes(int firstSystem = 0);
    /// Runs a change of the lengths of bars from this one on. Free events keep their ticks through it, and so may come
    /// to stand in other bars; time signatures stay with their bars.
    /// With a placer they get the times that it returns, and notes the lengths that it sets.
    using Placer = std::function<int32_t(CMidiTrackEvent& event, int32_t time)>;
    void MoveBarlines(int firstSystem, const std::function<void()>& change, const Placer& place = {});

    // Bars as the user counts them: one that stands for a rest of several bars counts several times.
    int GetMeasureNumber(const CMidiSystem& system) const; ///< of its first bar, counted from 0
    BarBeatTick TimeToMeasureBeatTick(int32_t time) const;
    /// Beyond the last bar its metre goes on. Returns -1 for a place that the time line can never reach.
    int32_t MeasureBeatTickToTime(const BarBeatTick& place) const;
    CString FormatTime(int32_t time) const; ///< "3:1:0060", or plain ticks, as the user has chosen
    CString FormatPosition(const BarBeatTick& place) const;
    int32_t ParseTime(const CString& text) const;      ///< -1 when it is no time
    int32_t ParseTypedTime(const CString& text) const; ///< the same, but beat and tick may be left out

    /// The bars of the score in the order in which they are played; null for a free part. With onlySelection, selected
    /// measures, if there are any, are played alone.
    std::unique_ptr<PlayOrder> CreatePlayOrder(bool onlySelection = true) const;
    bool HasSelectedMeasures() const; ///< in the score

    // Instruments: the program change in force on a channel. Null when there is none.
    CMidiProgramChange* FindProgramChange(int32_t time, int channel, int port) const;
    CMidiInstrument* FindProgramChangeInstrument(const CMidiTrackEvent& event, int channel, int port) const;

    // Edits (Operations/MidiStructureEdits.cpp)
    /// Binds each channel event to the instrument of the program change in force on its channel.
    void ReassignInstruments(CEditTransaction& transaction);
    /// Turns rests of several bars into single bars where the span lies. Returns the bar in which it begins.
    CMidiSystem* SplitRepeatedSystems(CEditTransaction& transaction, int32_t time, int32_t length);

    // Measures whose events must be derived and rendered anew; see CMidi::FlushChanges
    void AddToChangeList(CMidiMeasure& measure);
    void RemoveFromChangeList(CMidiMeasure& measure);
    void FlushChanges();

    void SelectRange(int32_t start, int32_t end, uint32_t channelMask) override;

private:
    void VisitContainers(const ContainerVisitor& visit) override;
    void RenumberTracks(int first);
    void RenumberSystems(int first);

    CMidi& midi;
    int index = 0;
    std::vector<std::unique_ptr<CMidiSystem>> systems;
    std::vector<std::unique_ptr<CMidiTrack>> tracks;
    CMidiTrack* drumTrack = nullptr;
    std::vector<CMidiMeasure*> changeList;
};

/// Reads up to three numbers with colons between them. Those that are not there keep the given values.
BarBeatTick ParseBarBeatTick(const char* text, BarBeatTick missing);

/// Insert bars or a track with undo. In a part of a score the score gets a bar or a staff. Null when
/// it is refused.
CMidiSystem* InsertMidiSystemOp(CEditTransaction& transaction, CMidiPart& part, int index);
void InsertMidiSystemsOp(CEditTransaction& transaction, CMidiPart& part, int index, int count);
CMidiTrack* InsertMidiTrackOp(CEditTransaction& transaction, CMidiPart& part, int index, const CString& name);

} // namespace vx
