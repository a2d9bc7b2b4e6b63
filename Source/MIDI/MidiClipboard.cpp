#include "MIDI/MidiClipboard.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Transcription/CopiedNotation.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <algorithm>
#include <tuple>

namespace vx {

namespace {

/// When an event lies as it is written; a note from the start to the end of its tie chain.
struct Span
{
    int32_t start;
    int32_t end;

    static Span Of(CMidiTrackEvent& event)
    {
        const CMidiNote* note = AsNote(&event);
        if (note == nullptr)
            return {event.GetOriginalAbsoluteTime(), event.GetOriginalAbsoluteTime()};
        const int32_t start = note->GetFirstTiedNote().GetOriginalAbsoluteTime();
        return {start, start + note->GetTiedDuration(ValueMode::Original)};
    }
};

/// Whether it stands for itself, and is not there for another event, for a chord, for a group, or for its track.
bool IsOwnEvent(const CMidiTrackEvent& event)
{
    const auto* note = dynamic_cast<const CMidiNote*>(&event);
    return !event.IsDependent() && event.GetGeneratingGroup() == nullptr && !event.IsMeta(meta::EndOfTrack) &&
           (note == nullptr || !note->IsGrace());
}

/// The grace notes of a chord go with all of it, and stay with what stays.
bool IsWholeChordSelected(const CDurationChunk& chord)
{
    for (const CNoteBaseChunk* head = chord.GetFirstNote(); head != nullptr; head = chord.GetNextNote(head)) {
        const auto* note = static_cast<const CMidiNote*>(head->GetPartner());
        if (note != nullptr && !note->GetFirstTiedNote().GetSavedSelection())
            return false;
    }
    return true;
}

/// Programs and metres hold for what comes after them, so a paste leaves them where they are.
bool GivesWayToPaste(const CMidiTrackEvent& event)
{
    return IsOwnEvent(event) && !event.IsPinned() && event.GetKind() != status::ProgramChange &&
           !event.IsMeta(meta::TimeSignature);
}

/// Edits each event of the track that passes the test. An edit may take other events with it, or make the model follow
/// its score, so all are chosen first and then found again one by one.
template <class Test, class Edit>
void EditEvents(CMidiTrack& track, Test test, Edit edit)
{
    std::vector<MidiIdPath> chosen;
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        if (test(*event))
            chosen.push_back(MidiIdPath::To(*event));
    }
    CMidi& midi = track.GetMidi();
    for (auto path = chosen.rbegin(); path != chosen.rend(); ++path) {
        if (CMidiTrackEvent* event = path->FindEvent(midi))
            edit(*event);
        midi.FlushChanges();
    }
}

void CopyNoteTo(CEditTransaction& transaction, const CMidiNote& note, int32_t time, int32_t duration)
{
    if (CMidiMeasure* measure = note.GetTrack()->FindMeasureAt(transaction, time))
        note.CopyToMeasureWithDuration(transaction, *measure, time - measure->GetSystem().GetStartTime(), duration);
}

/// Both ends belong to the range. Notes keep what they have outside of it.
void ClearTrackRange(CEditTransaction& transaction, CMidiTrack& track, Span range)
{
    const auto liesInRange = [&](CMidiTrackEvent& event) {
        return GivesWayToPaste(event) && Span::Of(event).end >= range.start && Span::Of(event).start <= range.end;
    };
    EditEvents(track, liesInRange, [&](CMidiTrackEvent& event) {
        CMidiNote* note = AsNote(&event);
        const Span span = Span::Of(event);
        if (note != nullptr && span.start < range.start) {
            if (span.end > range.end)
                CopyNoteTo(transaction, *note, range.end, span.end - range.end);
            note->SetTiedDuration(transaction, range.start - span.start);
        }
        else if (note != nullptr && span.end > range.end) {
            note->SetTimeAndTiedDurationWithUndo(transaction, range.end, span.end - range.end);
        }
        else {
            event.DeleteWithUndo(transaction);
        }
    });
}

/// A note that sounds at the start is cut there, and goes on behind the room.
void MakeRoom(CEditTransaction& transaction, CMidiTrack& track, int32_t start, int32_t room)
{
    const auto comesLater = [&](CMidiTrackEvent& event) {
        return GivesWayToPaste(event) && (Span::Of(event).start >= start || Span::Of(event).end > start);
    };
    EditEvents(track, comesLater, [&](CMidiTrackEvent& event) {
        const Span span = Span::Of(event);
        if (span.start >= start)
            return event.SetAbsoluteTime(transaction, span.start + room);
        CopyNoteTo(transaction, *AsNote(&event), start + room, span.end - start);
        AsNote(&event)->SetTiedDuration(transaction, start - span.start);
    });
}

/// No paste brings a time signature back, so a cut must not take it away.
void SpareMetres(const CMidiTrack& track)
{
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        if (event->IsMeta(meta::TimeSignature))
            event->SetSavedSelection(false);
    }
}

} // namespace

// Copying

MidiClipboard::CopiedTrack MidiClipboard::CopySelected(const CMidiTrack& track)
{
    CopiedTrack copied;
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        if (!event->GetSavedSelection() || !IsOwnEvent(*event))
            continue;
        const Span span = Span::Of(*event);
        CopiedEvent& copy = copied.emplace_back(CopiedEvent{event->CopyValues(), span.start});
        if (CMidiNote* note = AsNote(copy.event.get())) {
            note->SetDurations(span.end - span.start, span.end - span.start);
            copy.writtenVelocity = AsNote(event)->GetWrittenVelocity();
            const CNoteBaseChunk* head = AsNote(event)->GetNoteChunk();
            note->SetCopiedNotation(
                CopyNotation(*AsNote(event), head != nullptr && IsWholeChordSelected(*head->GetStem())));
        }
        if (const CMidiInstrument* played = event->GetInstrument()) {
            copy.instrument = {{played->GetProgram(), played->GetPortIndex(), played->GetChannel(), played->IsDrum()},
                               played->GetVoice()};
        }
    }
    return copied;
}

bool MidiClipboard::Keep(std::vector<CopiedTrack> copied, int firstIndex, const CMidi& source)
{
    int32_t start = INT32_MAX;
    int32_t end = 0;
    for (const CopiedTrack& track : copied) {
        for (const CopiedEvent& copy : track) {
            const CMidiNote* note = AsNote(copy.event.get());
            start = std::min(start, copy.time);
            end = std::max(end, copy.time + (note == nullptr ? 0 : note->GetDuration()));
        }
    }
    if (start > end)
        return false;
    tracks = std::move(copied);
    for (CopiedTrack& track : tracks) {
        for (CopiedEvent& copy : track)
            copy.time -= start;
    }
    firstTrack = firstIndex;
    length = end - start;
    division = source.GetDivision();
    return true;
}

bool MidiClipboard::CopyPart(const CMidiPart& part)
{
    std::vector<CopiedTrack> copied;
    int firstIndex = 1;
    for (const auto& track : part.GetTracks()) {
        CopiedTrack events = CopySelected(*track);
        if (copied.size() == 1 && events.empty())
            ++firstIndex;
        else
            copied.push_back(std::move(events));
    }
    while (copied.size() > 1 && copied.back().empty())
        copied.pop_back();
    const bool hasOnlySpecialTrack = copied.size() == 1;
    return Keep(std::move(copied), hasOnlySpecialTrack ? 0 : firstIndex, part.GetMidi());
}

bool MidiClipboard::CopyTrack(const CMidiTrack& track)
{
    std::vector<CopiedTrack> copied(track.IsSpecial() ? 0 : 1);
    copied.push_back(CopySelected(track));
    return Keep(std::move(copied), track.GetIndex(), track.GetMidi());
}

// Deleting

void MidiClipboard::CutPart(CMidiPart& part)
{
    CopyPart(part);
    SpareMetres(part.GetFirstTrack());
    DeletePart(part);
}

void MidiClipboard::CutTrack(CMidiTrack& track)
{
    CopyTrack(track);
    SpareMetres(track);
    DeleteTrack(track);
}

void MidiClipboard::DeletePart(CMidiPart& part)
{
    std::vector<CMidiTrack*> all;
    for (const auto& track : part.GetTracks())
        all.push_back(track.get());
    Delete(all);
}

void MidiClipboard::DeleteTrack(CMidiTrack& track) { Delete({&track}); }

void MidiClipboard::Delete(const std::vector<CMidiTrack*>& from)
{
    CEditTransaction& transaction = from.front()->GetMidi().GetEditTransaction();
    const EditLevel level(transaction, undo::Cut);
    touched.clear();
    const auto isChosen = [](CMidiTrackEvent& event) {
        const bool namesInstrument =
            event.GetKind() == status::ProgramChange && static_cast<CMidiProgramChange&>(event).FollowsInstrument();
        return event.GetSavedSelection() && IsOwnEvent(event) && !namesInstrument;
    };
    for (CMidiTrack* track : from) {
        if (!track->IsEditable())
            continue;
        EditEvents(*track, isChosen, [&](CMidiTrackEvent& event) {
            Touch(*track, Span::Of(event).start, Span::Of(event).end);
            event.DeleteWithUndo(transaction);
        });
    }
}

// Pasting

/// Documents divide a quarter note differently, and it is the note values that a paste keeps.
int32_t MidiClipboard::ToTicksOf(const CMidi& target, int32_t copiedTicks) const
{
    const int64_t ticks = (int64_t{copiedTicks} * target.GetDivision() + division / 2) / division;
    return static_cast<int32_t>(std::min<int64_t>(ticks, INT32_MAX));
}

bool MidiClipboard::Paste(CMidiPart& part, const PasteOptions& options)
{
    const int32_t step = ToTicksOf(part.GetMidi(), length);
    const int repetitions = step == 0 ? std::min(options.repetitions, 1) : options.repetitions;
    const int64_t wantedRoom = int64_t{repetitions} * step;
    const bool makesRoom = options.mode == PasteMode::MakeRoom;
    const int64_t wantedEnd = (makesRoom ? std::max(part.GetEndTime(), options.time) : options.time) + wantedRoom;
    if (IsEmpty() || repetitions < 1 || options.time < 0 || !part.CanReach(wantedEnd))
        return false;
    const auto room = static_cast<int32_t>(wantedRoom);

    CEditTransaction& transaction = part.GetMidi().GetEditTransaction();
    const EditLevel level(transaction, undo::Paste);
    const std::vector<CMidiTrack*> targets = MapTracks(part, options);
    if (part.EnsureSystemAt(transaction, static_cast<int32_t>(wantedEnd), AtBarline::Earlier) == nullptr ||
        part.SplitRepeatedSystems(transaction, options.time, room) == nullptr) {
        transaction.CancelOperation();
        return false;
    }

    touched.clear();
    for (const auto& track : part.GetTracks()) {
        const bool isTarget = std::find(targets.begin(), targets.end(), track.get()) != targets.end();
        if (!track->IsEditable() || !(isTarget || makesRoom))
            continue;
        if (makesRoom)
            MakeRoom(transaction, *track, options.time, room);
        else if (options.mode == PasteMode::Replace)
            ClearTrackRange(transaction, *track, {options.time, options.time + room});
        Touch(*track, options.time, makesRoom ? part.GetEndTime() : options.time + room);
    }
    for (int repetition = 0; repetition < repetitions; ++repetition) {
        for (size_t index = 0; index < targets.size(); ++index) {
            if (targets[index] != nullptr && targets[index]->IsEditable())
                PasteTrack(tracks[index], *targets[index], options.time + repetition * step);
        }
    }
    return true;
}

/// Returns the target of each copied track; null for one that has none. The special track is a target only when the
/// clipboard has something for it, so that pasting notes replaces no tempos.
std::vector<CMidiTrack*> MidiClipboard::MapTracks(CMidiPart& part, const PasteOptions& options) const
{
    std::vector<CMidiTrack*> targets = {tracks.front().empty() ? nullptr : &part.GetFirstTrack()};
    while (targets.size() < tracks.size()) {
        if (options.allToOneTrack && targets.size() > 1)
            targets.push_back(targets.back());
        else if (options.createTracks)
            targets.push_back(InsertMidiTrackOp(part.GetMidi().GetEditTransaction(), part, part.GetTrackCount(), {}));
        else
            targets.push_back(part.GetTrack(options.trackIndex + static_cast<int>(targets.size()) - 1));
    }
    return targets;
}

CMidiInstrument* MidiClipboard::MapInstrument(const CopiedEvent& copied, CMidiTrack& target)
{
    if (!copied.instrument)
        return nullptr;
    CMidi& midi = target.GetMidi();
    if (midi.GetScore() != nullptr) {
        CStaff* staff = target.GetStaff();
        return staff == nullptr ? nullptr : &staff->GetVoiceInstrument(std::max(copied.instrument->voice, 0));
    }
    const MidiInstrumentSettings& settings = copied.instrument->settings;
    CMidiInstrument* found = midi.GetInstrumentList().FindByChannel(settings.channel, settings.program);
    return found != nullptr ? found : &InsertMidiInstrumentOp(midi.GetEditTransaction(), settings);
}

void MidiClipboard::PasteTrack(const CopiedTrack& copied, CMidiTrack& target, int32_t time)
{
    CEditTransaction& transaction = target.GetMidi().GetEditTransaction();
    const bool isScore = target.GetMidi().GetScore() != nullptr;
    for (const CopiedEvent& copy : copied) {
        // A staff has its own name and instruments, and only a staff has notes and words.
        const bool staysOutOfScore =
            copy.event->GetKind() == status::ProgramChange || copy.event->IsMeta(meta::TrackName) ||
            copy.event->IsMeta(meta::InstrumentName) ||
            ((copy.event->IsChannelEvent() || copy.event->IsMeta(meta::Lyric)) && target.GetStaff() == nullptr);
        if (copy.event->IsMeta(meta::TimeSignature) || (isScore && staysOutOfScore))
            continue;
        const int32_t offset = ToTicksOf(target.GetMidi(), copy.time);
        CMidiMeasure* measure = target.FindMeasureAt(transaction, time + offset);
        if (measure == nullptr)
            return;
        const std::unique_ptr<CMidiTrackEvent> model = copy.event->CopyValues();
        if (model->GetKind() == status::ProgramChange)
            static_cast<CMidiProgramChange&>(*model).SetFollowsInstrument(false); // it brings its own program
        if (CMidiNote* note = AsNote(model.get()); note != nullptr && note->GetDuration() > 0) {
            const int32_t ticks = std::max(ToTicksOf(target.GetMidi(), copy.time + note->GetDuration()) - offset, 1);
            note->SetDurations(ticks, ticks);
        }
        if (CMidiNote* note = AsNote(model.get()); note != nullptr && isScore)
            note->SetVelocities(copy.writtenVelocity, copy.writtenVelocity, false);
        model->SetInstrument(MapInstrument(copy, target));
        model->CopyToMeasure(transaction, *measure, time + offset - measure->GetSystem().GetStartTime());
        touched.push_back(MidiIdPath::To(*measure)); // an event without length may lie behind the last barline
    }
}

// Touched measures

void MidiClipboard::Touch(const CMidiTrack& track, int32_t start, int32_t end)
{
    const CMidiMeasure* measure = track.GetMeasureInSystem(start);
    do {
        touched.push_back(MidiIdPath::To(*measure));
        measure = measure->GetNext();
    } while (measure != nullptr && measure->GetSystem().GetStartTime() < end);
}

std::vector<CMidiMeasure*> MidiClipboard::GetTouchedMeasures(const CMidi& midi) const
{
    std::vector<CMidiMeasure*> measures;
    for (const MidiIdPath& path : touched) {
        if (CMidiMeasure* measure = path.FindMeasure(midi))
            measures.push_back(measure);
    }
    const auto placeOf = [](const CMidiMeasure* measure) {
        return std::pair(measure->GetSystem().GetIndex(), measure->GetTrack().GetIndex());
    };
    std::sort(measures.begin(), measures.end(), [&](const auto* a, const auto* b) { return placeOf(a) < placeOf(b); });
    measures.erase(std::unique(measures.begin(), measures.end()), measures.end());
    return measures;
}

} // namespace vx
