/*
 * Holds a part's tracks and bars as a grid, in which a track has one measure for each bar, and
 * keeps both sides numbered by position. Inserting or removing a track or a bar stops playback,
 * changes the grid, renumbers what follows and then mends ties, start times or track ends.
 * Measures whose contents change gather in the change list, and FlushChanges derives and renders
 * them together. The rest looks up instruments, spreads the special track over new ones and builds
 * the order in which bars are played.
 */
#include "MIDI/MidiPart.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiEventOrder.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/MidiNoteGroup.h"
#include "MIDI/Performance/PartDeriver.h"
#include "MIDI/Performance/TempoRenderers.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>

namespace vx {

namespace {

constexpr TextId NumberText = 24758;
constexpr TextId NumberAndNameText = 24759;
constexpr TextId PartText = 24760;
constexpr TextId PartAndNameText = 24761;
constexpr TextId DrumTrackName = 24762;

bool HasSelectedMeasure(const CSystem& bar)
{
    // A bar can have empty slots among its measures, which are skipped.
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(),
                       [](const auto& measure) { return measure != nullptr && measure->IsMeasureSelected(); });
}

} // namespace

CMidiPart::CMidiPart(int32_t id, CMidi& midi) : CMidiRangeSelectionObject(id), midi(midi)
{
    // The first track is the special one. It stays at index 0, because InsertTrack puts nothing
    // before it and RemoveTrack refuses to take it out.
    tracks.push_back(std::make_unique<CMidiTrack>(midi.NextObjectId(), *this));
    RenumberTracks(0);
}

CMidiPart::~CMidiPart()
{
    // Empties the tracks while tracks and bars all still exist, since a measure asserts on
    // destruction that it has no events or groups left.
    for (const auto& track : tracks)
        track->ClearAll();
}

CPart* CMidiPart::GetScorePart() const { return static_cast<CPart*>(GetPartner()); }

CString CMidiPart::GetDisplayName(bool shortForm) const
{
    // A part without a score part is shown like one without a name. The number counts from 1, so
    // index 0 reads as 1.
    const CString name = GetScorePart() == nullptr ? CString() : GetScorePart()->name;
    CString text;
    if (name.IsEmpty())
        text.FormatById(shortForm ? NumberText : PartText, index + 1);
    else
        text.FormatById(shortForm ? NumberAndNameText : PartAndNameText, index + 1, static_cast<const char*>(name));
    return text;
}

// Tracks

int CMidiPart::GetTrackCount(bool withoutSpecial) const
{
    return static_cast<int>(tracks.size()) - (withoutSpecial ? 1 : 0);
}

CMidiTrack* CMidiPart::GetTrack(int trackIndex) const
{
    return trackIndex >= 0 && trackIndex < GetTrackCount() ? tracks[trackIndex].get() : nullptr;
}

CMidiTrack* CMidiPart::FindTrackById(int32_t trackId) const
{
    const auto found =
        std::find_if(tracks.begin(), tracks.end(), [&](const auto& track) { return track->GetId() == trackId; });
    return found == tracks.end() ? nullptr : found->get();
}

int CMidiPart::GetFirstTrackNumber() const
{
    int number = 0;
    // Numbers run on through the parts, special tracks included: after parts with 3 and 2 tracks,
    // the third part starts at 5.
    for (int earlier = 0; earlier < index; ++earlier)
        number += midi.GetPart(earlier)->GetTrackCount();
    return number;
}

bool CMidiPart::CanDeleteTrack(const CMidiTrack& track) const
{
    if (track.IsSpecial() || track.IsDrumTrack())
        return false;
    // A part with a score has to keep at least one normal staff, so its last one cannot go.
    return GetScorePart() == nullptr || GetScorePart()->GetSystemManager().GetNormalStaffCount() > 1;
}

CMidiTrack& CMidiPart::InsertTrack(int trackIndex, int32_t trackId, const CString& name)
{
    midi.StopForEdit();
    // Keeps the special track in front and the index within the list: with 3 tracks, 0 becomes 1
    // and 9 becomes 3.
    trackIndex = std::clamp(trackIndex, 1, GetTrackCount());
    CMidiTrack& track = **tracks.insert(tracks.begin() + trackIndex, std::make_unique<CMidiTrack>(trackId, *this));
    RenumberTracks(trackIndex);
    track.SetName(name);
    // Gives the track a measure for each existing bar, which the code that indexes measures by bar
    // depends on. The session and the views learn of the track once it is complete.
    for (int system = 0; system < GetSystemCount(); ++system)
        track.InsertMeasure(system);
    if (CMidiPlaybackSession* session = midi.FindPlaybackSession())
        session->AddTrack(track);
    midi.GetDocument().UpdateMidiViews({MidiHint::TrackInserted, this, &track});
    return track;
}

CMidiTrack& CMidiPart::AppendTrack(const CString& name)
{
    return InsertTrack(GetTrackCount(), midi.NextObjectId(), name);
}

void CMidiPart::RemoveTrack(CMidiTrack& track)
{
    const int trackIndex = track.GetIndex();
    // The second test refuses a track that is not at its own index here, such as one of another
    // part.
    if (track.IsSpecial() || GetTrack(trackIndex) != &track)
        return;
    midi.StopForEdit();
    midi.GetDocument().UpdateMidiViews({MidiHint::TrackRemoving, this, &track});
    if (CMidiPlaybackSession* session = midi.FindPlaybackSession())
        session->OnTrackRemoved(track);
    // Forgotten here, so that UpdateDrumTrack makes a new one instead of returning a deleted
    // track.
    if (drumTrack == &track)
        drumTrack = nullptr;
    // Cleared before its measures leave the change list, so that an entry made by the clearing
    // goes too. The list holds plain pointers, which must not outlive the measures.
    track.ClearAll();
    for (const auto& measure : track.GetMeasures())
        RemoveFromChangeList(*measure);
    // Keeps the track alive until the method returns, so the last hint still points to an existing
    // object.
    const std::unique_ptr<CMidiTrack> removed = std::move(tracks[trackIndex]);
    tracks.erase(tracks.begin() + trackIndex);
    RenumberTracks(trackIndex);
    midi.GetDocument().UpdateMidiViews({MidiHint::TrackRemoved, this, &track});
}

void CMidiPart::RenumberTracks(int first)
{
    for (int trackIndex = first; trackIndex < GetTrackCount(); ++trackIndex)
        tracks[trackIndex]->index = trackIndex;
}

void CMidiPart::SplitSpecialTrack(bool byChannel)
{
    if (systems.empty())
        return;
    CMidiTrack& special = GetFirstTrack();
    // Read before events move, so that the new tracks end where the special one does, or where the
    // contents end if it has no end event.
    const int32_t end =
        special.GetEndOfTrack() != nullptr ? special.GetEndOfTrack()->GetAbsoluteTime() : GetContentsEnd();

    std::array<bool, ChannelCount> used = {};
    for (const CMidiTrack::InstrumentUse& use : special.GetInstrumentUses())
        used[use.instrument->GetChannel() % ChannelCount] = true;
    std::array<CMidiTrack*, ChannelCount> targets = {};
    std::vector<CMidiTrack*> newTracks;
    for (int channel = 0; channel < ChannelCount; ++channel) {
        // By channel, each used channel gets a track; otherwise the first pass makes the single
        // one. With channels 0 and 9 in use, the targets are tracks 1 and 2 in the first case and
        // track 1 for both in the second.
        if (byChannel ? used[channel] : newTracks.empty()) {
            newTracks.push_back(&InsertTrack(static_cast<int>(newTracks.size()) + 1, midi.NextObjectId()));
            newTracks.back()->SetEndOfTrackAt(end);
        }
        if (used[channel])
            targets[channel] = newTracks.back();
    }
    // Happens when splitting by channel finds no instrument in use.
    if (newTracks.empty())
        return;

    // A copy of the list, because taking events out changes the measures. Dependent events are
    // dropped from it and not moved by themselves.
    std::vector<CMidiTrackEvent*> events = special.CollectEvents();
    events.erase(std::remove_if(events.begin(), events.end(), std::mem_fn(&CMidiTrackEvent::IsDependent)),
                 events.end());
    for (CMidiTrackEvent* event : events) {
        // Read while the event is still in its measure, as the time is needed after it has been
        // taken out.
        const int32_t time = event->GetAbsoluteTime();
        if (event->IsMeta(meta::KeySignature)) {
            for (CMidiTrack* track : newTracks) {
                // A key signature stays in the special track and is copied to each new one, with
                // an id of its own for each copy.
                std::unique_ptr<CMidiTrackEvent> copy = event->CopyValues();
                copy->Renumber(midi.NextObjectId());
                track->AddEventAt(std::move(copy), time);
            }
        }
        else if (event->IsMeta(meta::TrackName) && newTracks.size() > 1) {
            // With a single new track the name does move, through the branch below.
            continue; // It is the title of the music, not the name of one of its players.
        }
        else if (!event->IsConductorEvent() && !event->IsMeta(meta::EndOfTrack)) {
            // Tempo, metre and the end of the track stay behind. An event without an instrument,
            // or on a channel without a target, goes to the first new track.
            const CMidiInstrument* instrument = event->GetInstrument();
            CMidiTrack* target = instrument == nullptr ? nullptr : targets[instrument->GetChannel() % ChannelCount];
            (target != nullptr ? target : newTracks.front())->AddEventAt(special.TakeEvent(*event), time);
        }
    }
}

CMidiTrack& CMidiPart::UpdateDrumTrack()
{
    // Made on first demand, behind the other tracks, and reused from then on until RemoveTrack
    // takes it out.
    if (drumTrack == nullptr)
        drumTrack = &AppendTrack(StringTableText(DrumTrackName));
    return *drumTrack;
}

// Bars

CMidiSystem* CMidiPart::GetSystem(int systemIndex) const
{
    return systemIndex >= 0 && systemIndex < GetSystemCount() ? systems[systemIndex].get() : nullptr;
}

CMidiSystem* CMidiPart::FindSystemById(int32_t systemId) const
{
    const auto found =
        std::find_if(systems.rbegin(), systems.rend(), [&](const auto& system) { return system->GetId() == systemId; });
    return found == systems.rend() ? nullptr : found->get();
}

CMidiSystem& CMidiPart::CreateSystem(int32_t systemId, int systemIndex)
{
    midi.StopForEdit();
    // An index out of range appends: with 4 bars, both -1 and 9 become 4.
    if (systemIndex < 0 || systemIndex > GetSystemCount())
        systemIndex = GetSystemCount();
    CMidiSystem& system =
        **systems.insert(systems.begin() + systemIndex, std::make_unique<CMidiSystem>(systemId, *this));
    // Has to come before GetPrevious, which goes by the index. The metre is stored before the
    // start times are updated, because the length of the bar depends on it.
    RenumberSystems(systemIndex);
    if (systemIndex > 0)
        system.StoreMetre(system.GetPrevious()->GetMetre());
    UpdateStartTimes(systemIndex);
    for (const auto& track : tracks)
        track->InsertMeasure(systemIndex);
    // A second loop, so that all tracks have their measure in the new bar before the first tie is
    // drawn through it.
    for (const auto& track : tracks)
        track->TieThrough(systemIndex);
    return system;
}

CMidiSystem& CMidiPart::AppendSystem() { return CreateSystem(midi.NextObjectId(), GetSystemCount()); }

void CMidiPart::RemoveSystem(CMidiSystem& system)
{
    midi.StopForEdit();
    const int systemIndex = system.GetIndex();
    // Noted before the bar goes, as the place for track ends that lie in it.
    const int32_t start = system.GetStartTime();
    std::vector<std::pair<CMidiTrack*, std::unique_ptr<CMidiTrackEvent>>> trackEnds;
    for (const auto& track : tracks) {
        CMidiMeasure& measure = *track->GetMeasure(systemIndex);
        // Saves the end of the track from ClearAll, which would delete it with the other events.
        if (track->GetEndOfTrack() != nullptr && track->GetEndOfTrack()->GetMeasure() == &measure)
            trackEnds.emplace_back(track.get(), track->GetEndOfTrack()->DetachFromMeasure());
        track->TiePast(systemIndex);
        measure.ClearAll();
    }
    // Measures go before their bar, to which they hold a reference, and leave the change list
    // before they are deleted.
    for (const auto& track : tracks) {
        RemoveFromChangeList(*track->GetMeasure(systemIndex));
        track->measures.erase(track->measures.begin() + systemIndex);
    }
    systems.erase(systems.begin() + systemIndex);
    RenumberSystems(systemIndex);
    UpdateStartTimes(systemIndex);
    if (!systems.empty()) {
        // Waits until the bars are renumbered and timed anew. When the bar from 1920 to 3840 goes,
        // an end in it returns at 1920. Without any bar left there is no place for it, and it is
        // deleted with the local list.
        for (auto& [track, end] : trackEnds)
            track->AddEventAt(std::move(end), start);
    }
}

void CMidiPart::RenumberSystems(int first)
{
    for (int systemIndex = first; systemIndex < GetSystemCount(); ++systemIndex)
        systems[systemIndex]->index = systemIndex;
}

bool CMidiPart::HasSelectedMeasures() const
{
    const CPart* part = GetScorePart();
    if (part == nullptr)
        return false;
    const auto& bars = part->GetSystemManager().GetSystems();
    return std::any_of(bars.begin(), bars.end(), [](const auto& bar) { return HasSelectedMeasure(*bar); });
}

std::unique_ptr<PlayOrder> CMidiPart::CreatePlayOrder(bool onlySelection) const
{
    const CPart* part = GetScorePart();
    if (part == nullptr)
        return nullptr;
    auto order = std::make_unique<PlayOrder>();
    for (const auto& bar : part->GetSystemManager().GetSystems()) {
        // Takes the first unbroken run of selected bars: with 2, 3 and 6 selected, the order is 2,
        // 3. Without a selection, or when none is asked for, the order stays empty and the part's
        // full order is built below.
        if (onlySelection && HasSelectedMeasure(*bar))
            order->Append({bar->GetIndex(), bar.get(), 0});
        else if (!order->IsEmpty())
            break;
    }
    if (order->IsEmpty())
        part->BuildPlayOrder(*order);
    return order;
}

// Instruments

CMidiProgramChange* CMidiPart::FindProgramChange(int32_t time, int channel, int port) const
{
    CMidiProgramChange* latest = nullptr;
    for (const auto& track : tracks) {
        CMidiProgramChange* found = track->FindProgramChange(time, channel, port);
        // The latest change on any track wins; at equal times the track with the lower index keeps
        // it.
        if (found != nullptr && (latest == nullptr || found->GetAbsoluteTime() > latest->GetAbsoluteTime()))
            latest = found;
    }
    return latest;
}

CMidiInstrument* CMidiPart::FindProgramChangeInstrument(const CMidiTrackEvent& event, int channel, int port) const
{
    const int32_t time = event.GetAbsoluteTime();
    // The event's own track comes first, even if another track has a later change.
    if (CMidiInstrument* own = event.GetTrack()->FindInstrument(time, channel, port))
        return own;
    const CMidiProgramChange* found = FindProgramChange(time, channel, port);
    return found == nullptr ? nullptr : found->GetInstrument();
}

// The change list

void CMidiPart::AddToChangeList(CMidiMeasure& measure)
{
    // The flag mirrors membership in the list, so a measure is entered once and the test needs no
    // search.
    if (!std::exchange(measure.inChangeList, true))
        changeList.push_back(&measure);
}

void CMidiPart::RemoveFromChangeList(CMidiMeasure& measure)
{
    // The flag guarantees that the search finds the measure; erasing at the end of the list would
    // be undefined.
    if (std::exchange(measure.inChangeList, false))
        changeList.erase(std::find(changeList.begin(), changeList.end(), &measure));
}

void CMidiPart::FlushChanges()
{
    if (changeList.empty())
        return;
    // The list grows while it is walked: a tie, a clef or a group may reach into further measures.
    PartDeriver deriver(*this);
    // Walks by index, because an append may move the list's storage and would invalidate
    // iterators.
    for (size_t next = 0; next < changeList.size(); ++next) {
        CMidiMeasure& measure = *changeList[next];
        // The first measure of the bar is derived along with any other, since the bar's tempo and
        // time signatures live there.
        AddToChangeList(measure.GetSystem().GetFirstMeasure());
        deriver.Derive(measure);
        // Lets a group draw its other measures into this same pass.
        for (CMidiNoteGroup* group : measure.GetGroups())
            group->RegisterChange(measure);
    }
    // Entries stand in the order in which they were registered, so they are sorted once the list
    // has stopped growing.
    std::sort(changeList.begin(), changeList.end(), MeasureOrderLess);
    deriver.Finish(changeList);

    // Refreshing may register more measures, which would disturb a walk over the list itself. Such
    // late ones are not refreshed in this pass.
    const std::vector<CMidiMeasure*> changed = changeList;
    for (CMidiMeasure* measure : changed)
        measure->Refresh();
    RenderTempoGroups(*this);
    // Goes over the list and not the copy, to reset late entries too. A flag left on would keep
    // its measure out of the list from then on.
    for (CMidiMeasure* measure : changeList)
        measure->inChangeList = false;
    changeList.clear();
}

// Selection

void CMidiPart::SelectRange(int32_t start, int32_t end, uint32_t channelMask)
{
    // The tracks receive the range as it was stored, not as it was passed in.
    StoreRange(start, end, GetEndTime());
    for (const auto& track : tracks)
        track->SelectRange(GetRangeStart(), GetRangeEnd(), channelMask);
}

void CMidiPart::VisitContainers(const ContainerVisitor& visit)
{
    for (const auto& track : tracks)
        visit(*track);
}

} // namespace vx
