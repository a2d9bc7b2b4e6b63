/*
 * Keeps the list of parts in step with their indices, the views and the playback session, and
 * turns note values, bars and times into one another. Edits of the score only set flags;
 * FlushChanges later works them off, structure first, then the contents of the parts, then the
 * instruments. Changing the parts stops playback before the list is touched. The division
 * underlies all lengths, so a new one moves the events, the cursor and the snap width together.
 */
#include "MIDI/Midi.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Resources/Commands.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int32_t TempoWithoutScore = 100; // quarter notes a minute
constexpr int32_t ShortestValue = 9;       // the duration code of a 128th

struct SnapGrid
{
    uint32_t command;
    int32_t code;
    bool triplet;
};

// A code one higher means half the length, so the eighth's code + 1 is a sixteenth. SetSnap falls
// back to a 128th for a command that is not listed here.
constexpr SnapGrid SnapGrids[] = {
    {commands::SnapWhole, duration::Whole, false},
    {commands::SnapHalf, duration::Half, false},
    {commands::SnapQuarter, duration::Quarter, false},
    {commands::SnapEighth, duration::Eighth, false},
    {commands::SnapEighthTriplet, duration::Eighth, true},
    {commands::SnapSixteenth, duration::Eighth + 1, false},
    {commands::SnapSixteenthTriplet, duration::Eighth + 1, true},
    {commands::Snap32nd, duration::Eighth + 2, false},
    {commands::Snap32ndTriplet, duration::Eighth + 2, true},
};

/// Where the bars of a part lay. It finds the same place in them once they have other lengths.
class BarGrid
{
public:
    explicit BarGrid(const CMidiPart& part)
    {
        for (const auto& system : part.GetSystems())
            barlines.push_back(system->GetStartTime());
        barlines.push_back(part.GetEndTime());
    }

    /// No rounding takes a time over a barline.
    int32_t Find(const CMidiPart& part, int32_t time, AtBarline side) const
    {
        // A time on a barline belongs to two bars, and the side picks one. With barlines at 0, 480
        // and 960, time 480 falls in bar 1 for Later and in bar 0 for Earlier. The clamp puts
        // times behind the last barline into the last bar.
        const auto next = side == AtBarline::Later ? std::upper_bound(barlines.begin(), barlines.end(), time)
                                                   : std::lower_bound(barlines.begin(), barlines.end(), time);
        const int bar = std::clamp<int>(next - barlines.begin() - 1, 0, part.GetSystemCount() - 1);
        const CMidiSystem& system = *part.GetSystem(bar);
        const int64_t formerLength = barlines[bar + 1] - barlines[bar];
        const int64_t formerOffset = time - barlines[bar];
        // Half the former length is added to round to the nearest tick. When a bar shrinks from
        // 480 to 192 ticks, offset 479 gives 192, which is already the next barline; the limit
        // below makes it 191 for Later. Offsets at or beyond the former end are not limited.
        const int64_t offset = (formerOffset * system.GetDuration() + formerLength / 2) / formerLength;
        const int64_t latest =
            formerOffset < formerLength ? system.GetDuration() - (side == AtBarline::Later ? 1 : 0) : offset;
        return system.GetStartTime() + static_cast<int32_t>(std::min(offset, latest));
    }

private:
    std::vector<int32_t> barlines; ///< With the last one.
};

} // namespace

CMidi::CMidi(CScoreDocument& document) : document(document), snapCommand(commands::SnapEighth)
{
    GetInstrumentList().SetMidi(this);
}

CMidi::~CMidi()
{
    // The session goes first, since it was given tracks of the parts. The parts are cleared by
    // hand so that they go while the instrument list still knows this model.
    session = nullptr;
    for (const auto& instrument : GetInstrumentList().GetInstruments())
        instrument->LeaveOutput();
    parts.clear();
    GetInstrumentList().SetMidi(nullptr);
}

CEditTransaction& CMidi::GetEditTransaction() const { return document.GetTransaction(); }

CMidiInstrumentList& CMidi::GetInstrumentList() const { return document.GetInstrumentList(); }

int32_t CMidi::NextObjectId() { return document.NextObjectId(); }

CScore* CMidi::GetScore() const { return static_cast<CScore*>(GetPartner()); }

// Parts and tracks

CMidiPart* CMidi::GetPart(int index) const
{
    return index >= 0 && index < GetPartCount() ? parts[index].get() : nullptr;
}

CMidiPart* CMidi::FindPartById(int32_t partId) const
{
    const auto found =
        std::find_if(parts.begin(), parts.end(), [&](const auto& part) { return part->GetId() == partId; });
    return found == parts.end() ? nullptr : found->get();
}

CMidiPart* CMidi::GetNextPart(const CMidiPart* part) const
{
    // Null counts as the place before the first part. Behind the last one, GetPart gets an index
    // out of range and returns null, which ends the walk.
    return GetPart(part == nullptr ? 0 : part->GetIndex() + 1);
}

CMidiPart* CMidi::GetPreviousPart(const CMidiPart* part) const
{
    return GetPart((part == nullptr ? GetPartCount() : part->GetIndex()) - 1);
}

std::vector<CMidiTrack*> CMidi::CollectTracks() const
{
    std::vector<CMidiTrack*> all;
    for (const auto& part : parts) {
        for (const auto& track : part->GetTracks())
            all.push_back(track.get());
    }
    return all;
}

CMidiTrack* CMidi::GetNextTrack(const CMidiTrack* track) const
{
    const CMidiPart* part = track == nullptr ? nullptr : &track->GetPart();
    if (part != nullptr && track->GetIndex() + 1 < part->GetTrackCount())
        return part->GetTrack(track->GetIndex() + 1);
    // Reached from the last track of a part, or with null, which leads on to the first part. A
    // part is expected to have at least one track.
    part = GetNextPart(part);
    return part == nullptr ? nullptr : &part->GetFirstTrack();
}

CMidiTrack* CMidi::GetPreviousTrack(const CMidiTrack* track) const
{
    const CMidiPart* part = track == nullptr ? nullptr : &track->GetPart();
    if (part != nullptr && track->GetIndex() > 0)
        return part->GetTrack(track->GetIndex() - 1);
    part = GetPreviousPart(part);
    return part == nullptr ? nullptr : part->GetTracks().back().get();
}

CMidiPart& CMidi::CreatePart(int index, int32_t partId)
{
    StopForEdit();
    auto made = std::make_unique<CMidiPart>(partId == NoId ? NextObjectId() : partId, *this);
    // The index may be at most the number of parts, which appends. Indices are put right before
    // the views hear of the part, so they can rely on them.
    CMidiPart& part = **parts.insert(parts.begin() + index, std::move(made));
    RenumberParts();
    document.UpdateMidiViews({MidiHint::PartInserted, &part});
    if (session != nullptr)
        session->AddTrack(part.GetFirstTrack());
    return part;
}

void CMidi::RemovePart(CMidiPart& part)
{
    // A part that does not stand at its own index in this model is ignored.
    if (GetPart(part.GetIndex()) != &part)
        return;
    StopForEdit();
    document.UpdateMidiViews({MidiHint::PartRemoving, &part});
    if (session != nullptr) {
        for (const auto& track : part.GetTracks())
            session->OnTrackRemoved(*track);
    }
    // The views hear of the removal twice: while the part is still in the model, and when it is
    // gone. This pointer keeps it alive until the second call has returned.
    const std::unique_ptr<CMidiPart> removed = std::move(parts[part.GetIndex()]);
    parts.erase(parts.begin() + part.GetIndex());
    RenumberParts();
    document.UpdateMidiViews({MidiHint::PartRemoved, &part});
}

void CMidi::RemoveAllParts()
{
    while (!parts.empty())
        RemovePart(*parts.back());
}

// Only the parts behind the one that came or went have moved.
void CMidi::RenumberParts()
{
    // Goes from the back and stops at the first part whose index is right. After part 1 of 4 is
    // removed, the last two still say 3 and 2; they become 2 and 1, and part 0 ends the loop.
    for (int index = GetPartCount() - 1; index >= 0 && parts[index]->GetIndex() != index; --index)
        parts[index]->SetIndex(index);
}

void CMidi::SplitTracks(bool byChannel)
{
    if (fileFormat != 0)
        return;
    for (const auto& part : parts)
        part->SplitSpecialTrack(byChannel);
    fileFormat = 1;
}

CMidiTrack* CMidi::SetDrumTrackPart(CMidiPart* part)
{
    // The other parts lose their drum tracks first, so that no two parts have one at the same
    // time. With null, all of them lose it.
    for (const auto& other : parts) {
        if (other.get() != part && other->GetDrumTrack() != nullptr)
            other->RemoveTrack(*other->GetDrumTrack());
    }
    return part == nullptr ? nullptr : &part->UpdateDrumTrack();
}

// Changes

void CMidi::FlushChanges()
{
    // Work done below may ask for a flush again; such a call returns at once.
    if (flushing)
        return;
    flushing = true;
    // The flag is cleared before the work, so a change registered meanwhile is kept for the next
    // flush. Parts and bars have to exist before the parts can work off their own changes.
    if (GetScore() != nullptr && std::exchange(structureChanged, false))
        FollowStructure();
    for (const auto& part : parts)
        part->FlushChanges();
    if (GetScore() != nullptr)
        FinishFollowing();
    UpdateInstrumentAssignment();
    // Lowered before the views are told, so that a flush they ask for is carried out.
    flushing = false;
    if (std::exchange(instrumentsChanged, false))
        document.UpdateMidiViews({MidiHint::InstrumentsChanged});
}

void CMidi::FlushChangesAfterLayout()
{
    if (GetScore() != nullptr)
        GetScore()->UpdateLayout();
    FlushChanges();
}

void CMidi::RerenderAll()
{
    for (CMidiTrack* track : CollectTracks())
        track->RegisterChanges();
    FlushChanges();
}

// Time

void CMidi::ApplyDivision(int32_t newDivision, const MidiEventPlaces* given)
{
    const int32_t former = division;
    // The barlines of all parts are noted before the first part takes the new division, as their
    // former places could not be read afterwards.
    std::vector<BarGrid> grids;
    for (const auto& part : parts)
        grids.emplace_back(*part);
    for (const auto& part : parts) {
        const BarGrid& grid = grids[part->GetIndex()];
        // Gives the new time of an event and, for a note, sets its new durations on the way.
        // Places that were handed in win over the grid.
        const auto place = [&](CMidiTrackEvent& event, int32_t time) {
            CMidiNote* note = AsNote(&event);
            const auto found = given == nullptr ? MidiEventPlaces::const_iterator() : given->find(event.GetId());
            if (given != nullptr && found != given->end()) {
                if (note != nullptr)
                    note->SetDurations(found->second.second, found->second.second);
                return found->second.first;
            }
            const int32_t start =
                grid.Find(*part, time, event.IsMeta(meta::EndOfTrack) ? AtBarline::Earlier : AtBarline::Later);
            if (note != nullptr && note->GetDuration() > 0) {
                // The end of a note is looked up as Earlier, so a note that fills its bar still
                // ends at the barline. When a bar goes from 480 to 192 ticks, a note at 240
                // lasting 240 moves to 96 and lasts 96. No note gets shorter than 1 tick.
                const int32_t end = grid.Find(*part, time + note->GetDuration(), AtBarline::Earlier);
                note->SetDurations(std::max(end - start, 1), std::max(end - start, 1));
            }
            return start;
        };
        part->MoveBarlines(
            0, [&] { division = newDivision; }, place);
    }
    // Also needed when there are no parts, as nothing has set it then.
    division = newDivision;
    if (cursorTime > 0)
        cursorTime = static_cast<int32_t>(std::min<int64_t>(int64_t{cursorTime} * newDivision / former, MostTicks));
    SetSnap(snapCommand);
}

int32_t CMidi::NoteValueTicks(int32_t code, int32_t dots, int32_t numerator, int32_t denominator) const
{
    // Code 1 is eight quarters, and each further code halves that: with 120 ticks to a quarter,
    // code 4 gives 960 >> 3 = 120, and code 9 gives 3, rounded down. A dot adds half of what was
    // added before, so a quarter with two dots has 120 + 60 + 30 = 210.
    const int32_t written = division * 8 >> std::clamp(code - 1, 0, 30);
    int32_t length = written;
    for (int32_t dot = 0, added = written / 2; dot < dots; ++dot, added /= 2)
        length += added;
    return numerator * length / denominator;
}

int32_t CMidi::GetEndTime() const
{
    int32_t end = 0;
    for (const auto& part : parts)
        end = std::max(end, part->GetEndTime());
    return end;
}

int CMidi::GetMeasureCount() const
{
    const BarBeatTick end = TimeToMeasureBeatTick(GetEndTime());
    // Bars count from 0, so an end right on a barline already gives the number of full bars. A bar
    // that has only begun counts as one more.
    return end.bar + (end.beat > 0 || end.tick > 0 ? 1 : 0);
}

BarBeatTick CMidi::TimeToMeasureBeatTick(int32_t time) const
{
    return parts.empty() ? BarBeatTick() : parts.front()->TimeToMeasureBeatTick(time);
}

int32_t CMidi::MeasureBeatTickToTime(const BarBeatTick& place) const
{
    return parts.empty() ? 0 : parts.front()->MeasureBeatTickToTime(place);
}

CString CMidi::FormatTime(int32_t time) const { return parts.empty() ? CString() : parts.front()->FormatTime(time); }

int32_t CMidi::ParseTime(const CString& text) const { return parts.empty() ? 0 : parts.front()->ParseTime(text); }

// Tempo

CMidiTempo& CMidi::GetTempoEvent()
{
    if (tempoEvent == nullptr) {
        // Until a measure takes the event, this pointer owns it, while tempoEvent only points to
        // it in either case.
        unplacedTempoEvent = std::make_unique<CMidiTempo>(NextObjectId(), BpmToMicroseconds(TempoWithoutScore));
        tempoEvent = unplacedTempoEvent.get();
    }
    return *tempoEvent;
}

bool CMidi::IsTempoEvent(const CMidiTrackEvent& event) const { return &event == tempoEvent; }

void CMidi::UpdateTempoEvent()
{
    if (GetScore() == nullptr || parts.empty() || parts.front()->GetSystemCount() == 0)
        return;
    CMidiMeasure& first = parts.front()->GetFirstSystem()->GetFirstMeasure();
    // An event left in another measure, as when a bar came before it, has to go first. Once
    // ForgetTempoEvent has cleared the pointer, GetTempoEvent makes a new one for the first bar.
    if (tempoEvent != nullptr && tempoEvent->GetMeasure() != nullptr && tempoEvent->GetMeasure() != &first)
        tempoEvent->DetachFromMeasure();
    GetTempoEvent().SetBpm(GetScore()->GetDefaultQuarterTempo());
    if (unplacedTempoEvent != nullptr) {
        tempoEvent->SetOrder(0); // a mark at the very start overrules it
        first.AddEvent(std::move(unplacedTempoEvent));
    }
}

CMidiTempo* CMidi::FindTempoAt(int32_t time) const
{
    if (parts.empty())
        return nullptr;
    // Only the first track is searched for tempos. The cast relies on the search being limited to
    // tempo events.
    return static_cast<CMidiTempo*>(GetFirstTrack()->FindLastEventBefore(time, status::Meta, meta::Tempo));
}

CMidiTempo* CMidi::FindTempoBehindJump(const CMidiSystem& left, const CMidiSystem& entered) const
{
    if (entered.GetIndex() > left.GetIndex() || entered.GetPart().GetIndex() != 0)
        return nullptr;
    // The search takes only events strictly before a time, so the added tick includes a tempo
    // right at the start of the entered bar. At the end of the bar that is left, one on the
    // closing barline does not count.
    CMidiTempo* former = FindTempoAt(entered.GetStartTime() + 1);
    return former != FindTempoAt(left.GetEndTime()) ? former : nullptr;
}

int64_t CMidi::TicksToMilliseconds(int32_t ticks)
{
    return TicksToMillisecondsAt(division, ticks, GetTempoEvent().GetMicroseconds());
}

// Instruments

bool CMidi::UpdateInstrumentAssignment() { return GetInstrumentList().UpdatePortAssignment(); }

void CMidi::SetNativeDeviceFlag(bool on)
{
    nativeDeviceFlag = on;
    // Instruments without notes keep the state they have, whichever way the flag goes.
    for (const auto& instrument : GetInstrumentList().GetInstruments()) {
        if (instrument->GetNoteCount() > 0)
            instrument->SetStateFlag(on);
    }
}

// What the views share

void CMidi::SetSnap(uint32_t command)
{
    snapCommand = command;
    snapTicks = command == commands::SnapNothing ? 1 : NoteValueTicks(ShortestValue);
    for (const SnapGrid& grid : SnapGrids) {
        if (grid.command == command)
            snapTicks = grid.triplet ? NoteValueTicks(grid.code, 0, 2, 3) : NoteValueTicks(grid.code);
    }
    // With a small division a short value can round down to nothing: 24 ticks to a quarter give
    // 192 >> 8 = 0 for a 128th. The snap width stays at least 1.
    snapTicks = std::max(snapTicks, 1);
}

void CMidi::SelectRange(int32_t start, int32_t end, uint32_t channelMask)
{
    StoreRange(start, end, GetEndTime());
    // The parts get the range as it was stored, not as it was passed in.
    for (const auto& part : parts)
        part->SelectRange(GetRangeStart(), GetRangeEnd(), channelMask);
}

void CMidi::VisitContainers(const ContainerVisitor& visit)
{
    for (const auto& part : parts)
        visit(*part);
}

} // namespace vx
