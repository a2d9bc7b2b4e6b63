// Undoable edits of events other than notes. A free event is changed by a MIDI operation, a derived one in the score.

#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiEventOperations.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

/// Gives the event a value: through its chunk when the score keeps it, else by the operation.
template <class Operation>
void ChangeValue(CEditTransaction& transaction, typename Operation::Event& event,
                 const typename Operation::Value& value)
{
    // An equal value runs no operation and leaves the chunk alone, so setting what is already
    // there adds nothing to undo.
    if (Operation::Get(event) == value)
        return;
    CMidiChunk* chunk = event.GetScoreChunk();
    if (chunk == nullptr) {
        transaction.Run<Operation>(event, value);
        return;
    }
    // A derived event is not changed directly, since the score would still hold the old value. The
    // new one is set on a copy, and the copy writes it into the chunk, from which the model takes
    // it.
    const std::unique_ptr<CMidiTrackEvent> changed = event.CopyValues();
    Operation::Set(static_cast<typename Operation::Event&>(*changed), value);
    changed->StoreInChunk(transaction, *chunk);
}

/// Returns what the score's new element has become in the model.
template <class Event = CMidiTrackEvent>
Event* FollowScoreTo(CMidi& midi, const CScoreObject* made)
{
    // The model takes in score changes when it is flushed. Asked before that, the new element
    // could still be without its partner.
    midi.FlushChanges();
    return made == nullptr ? nullptr : dynamic_cast<Event*>(made->GetPartner());
}

// CopyToMeasure() is virtual, so the kind of the model decides whether a score element or a free
// event is made. The model itself is just a pattern and may be a temporary. Null comes back when
// nothing was inserted or when the result is of another type.
template <class Event>
Event* InsertLike(CEditTransaction& transaction, const Event& model, CMidiMeasure& measure, int32_t offset)
{
    return dynamic_cast<Event*>(model.CopyToMeasure(transaction, measure, offset));
}

template <class Event>
Event* InsertOn(CEditTransaction& transaction, Event& model, CMidiInstrument* instrument, CMidiMeasure& measure,
                int32_t offset)
{
    // The instrument has to be set before the copy is made, because CopyToMeasure() reads the
    // voice and the instrument from the model.
    model.SetInstrument(instrument);
    return InsertLike(transaction, model, measure, offset);
}

/// Moves an element to a time of the part, on its own staff.
void MoveInScore(CEditTransaction& transaction, CMeasureChunk& chunk, CMidiPart& part, int32_t time)
{
    // The target bar may have to be added first. When there is none to be had, the element stays
    // where it is.
    const CMidiSystem* system = part.EnsureSystemAt(transaction, time);
    if (system != nullptr) {
        // The staff index is kept and just the bar changes. Time 1000 in a bar that starts at 960
        // becomes 40 ticks from its barline, which are then converted to the score's unit.
        CMeasure& target = *system->GetScoreSystem()->GetMeasure(chunk.GetMeasure()->GetStaffIndex());
        chunk.MoveToTime(transaction, target, system->TicksToScoreLength(time - system->GetStartTime()));
    }
}

void SetFirstVerse(CEditTransaction& transaction, const CVerticalEventChunk& event, const LyricSyllable& syllable)
{
    const EditLevel level(transaction, undo::SetLyric);
    transaction.Run<COpVeLyric>(event, 0, syllable);
}

/// Gives the bars from this one up to the next time signature the metre that they would have without their own.
bool ContinueEarlierMetre(CEditTransaction& transaction, CMidiSystem& system)
{
    // The first bar has none before it to continue, so it falls back to the default metre. Callers
    // must stop on false, as the bars then still have their old metre.
    const MidiMetre earlier = system.GetPrevious() != nullptr ? system.GetPrevious()->GetMetre() : MidiMetre();
    return system.SetMetreWithUndo(transaction, earlier) != nullptr;
}

} // namespace

// All events

CMidiTrackEvent* CMidiMeasure::InsertCopyWithUndo(CEditTransaction& transaction, const CMidiTrackEvent& model,
                                                  int32_t offset)
{
    const EditLevel level(transaction, undo::InsertMidiEvent);
    std::unique_ptr<CMidiTrackEvent> values = model.CopyValues();
    CMidiPart& part = track.GetPart();
    // The sum is made in 64 bits, so a large offset cannot overflow before CanReach() has judged
    // it.
    const int64_t time = int64_t{system.GetStartTime()} + offset;
    const CMidiNote* note = AsNote(values.get());
    const int64_t end = time + (note == nullptr ? 0 : note->GetDuration());
    // The last tick that is needed decides: a note at 100 with a duration of 50 ends at 150 but
    // reaches just 149. For other events the end equals the time, and the maximum keeps the time
    // itself. The test comes before the first change, so a refusal leaves nothing behind.
    if (offset < 0 || !part.CanReach(std::max(time, end - 1)))
        return nullptr;

    // On a barline, an end of track belongs to the bar that it closes and any other event to the
    // bar that begins there.
    const AtBarline side = model.IsMeta(meta::EndOfTrack) ? AtBarline::Earlier : AtBarline::Later;
    // Bars are made as far as the end of a note, not just to its start. One that ends right on a
    // barline needs no further bar, hence the earlier side.
    part.EnsureSystemAt(transaction, static_cast<int32_t>(end), AtBarline::Earlier);
    // Conductor events go to the first track, whichever track this measure belongs to.
    CMidiTrack& target = model.IsConductorEvent() ? part.GetFirstTrack() : track;
    CMidiMeasure* place = target.FindMeasureAt(transaction, static_cast<int32_t>(time), side);
    if (place == nullptr)
        return nullptr;
    // A bar with a repeat sign cannot have content of its own, so the sign goes before the event
    // comes.
    place->ClearRepeatLastWithUndo(transaction);

    // The offset may lie beyond this bar and is counted anew from the bar that was found. With a
    // bar of 1920 ticks from 0, offset 2000 becomes 80 in the next one.
    const auto offsetThere = static_cast<int32_t>(time - place->GetSystem().GetStartTime());
    values->Renumber(transaction.NextObjectId());
    values->SetTimeOffsets(offsetThere, offsetThere);
    MidiIdPath path = MidiIdPath::To(*place);
    // The id is noted before the record takes over the values, because the pointer is empty
    // afterwards. The path then leads to the inserted event.
    path.event = values->GetId();
    transaction.Run<COpMidiEventIns>(
        MidiEventRecord{path, std::move(values), MidiInstrumentRef(model.GetInstrument())});
    // The new event may lie behind the old end of the track, so the end is brought up to date
    // after the insertion.
    target.UpdateEndOfTrack(transaction);
    return path.FindEvent(GetMidi());
}

CMidiTrackEvent* CMidiTrackEvent::CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target,
                                                int32_t offset) const
{
    // What stands in a score's special track is kept by the top staff.
    const CSystem* bar = target.GetTrack().IsSpecial() ? target.GetSystem().GetScoreSystem() : nullptr;
    CMeasure* scoreMeasure = bar != nullptr ? bar->GetNthNormalMeasure(0) : target.GetScoreMeasure();
    // Without a score measure to hold it, or with a kind of event that has no chunk tag, the copy
    // becomes a free event.
    if (scoreMeasure == nullptr || GetChunkTag() == 0)
        return target.InsertCopyWithUndo(transaction, *this, offset);

    const EditLevel level(transaction, undo::InsertMidiEvent);
    MidiChunkData data;
    data.time = target.GetSystem().TicksToScoreLength(offset);
    // An instrument may be missing or have a negative voice; both give voice 0.
    if (IsChannelEvent())
        data.voice = GetInstrument() == nullptr ? 0 : std::max(GetInstrument()->GetVoice(), 0);
    WriteChunkData(data);
    target.ClearRepeatLastWithUndo(transaction);
    // The result is looked up through the score, since the event in the model is derived from the
    // new chunk and is not the one that was copied.
    return FollowScoreTo(target.GetMidi(), CMidiChunk::Insert(transaction, *scoreMeasure, GetChunkTag(), data));
}

void CMidiTrackEvent::StoreInChunk(CEditTransaction& transaction, CMidiChunk& chunk) const
{
    // The chunk's present data is the base, so whatever WriteChunkData() does not write, such as
    // the time, stays as it was.
    MidiChunkData data = chunk.GetEventData();
    WriteChunkData(data);
    chunk.SetEventDataWithUndo(transaction, data);
}

void CMidiTrackEvent::SetInstrumentWithUndo(CEditTransaction& transaction, CMidiInstrument* instrument)
{
    // A derived event is passed over silently, so callers may ask this of mixed events without
    // sorting them first.
    if (instrument != GetInstrument() && !derived)
        transaction.Run<COpMidiEventInstrChg>(*this, instrument);
}

void CMidiTrackEvent::SetAbsoluteTime(CEditTransaction& transaction, int32_t time)
{
    // Events that are pinned or come from a generating group have no time of their own to change,
    // and a time below 0 is refused rather than clipped.
    if (time == GetAbsoluteTime() || time < 0 || IsPinned() || generatingGroup != nullptr)
        return;
    const EditLevel level(transaction, undo::ChangeNoteStartTime);
    CMidiTrack& track = *GetTrack();
    // An event with a partner in the score is moved by moving that partner; no MIDI operation is
    // run on it.
    if (auto* chunk = dynamic_cast<CMeasureChunk*>(GetPartner()))
        return MoveInScore(transaction, *chunk, track.GetPart(), time);
    // The same choice of side as when inserting: an end of track that is moved onto a barline
    // stays in the earlier bar.
    const AtBarline side = IsMeta(meta::EndOfTrack) ? AtBarline::Earlier : AtBarline::Later;
    if (const CMidiSystem* system = track.GetPart().EnsureSystemAt(transaction, time, side)) {
        transaction.Run<COpMidiEventTimeChg>(*this, *system, time);
        // The move can carry the event past the end of its track or leave the end too far behind,
        // so it is adjusted last.
        track.UpdateEndOfTrack(transaction);
    }
}

void CMidiTrackEvent::DeleteWithUndo(CEditTransaction& transaction)
{
    // There are three ways to go. An event of a generating group is just detached, without an
    // operation for undo. One that has a partner in the score goes with its chunk. Any other is
    // deleted by an operation, unless it is pinned, and then it stays.
    const EditLevel level(transaction, undo::DeleteMidiEvent);
    if (generatingGroup != nullptr)
        DetachFromMeasure();
    else if (auto* chunk = dynamic_cast<CMeasureChunk*>(GetPartner()))
        chunk->DeleteWithUndo(transaction);
    else if (!IsPinned())
        transaction.Run<COpMidiEventDel>(*this);
}

// Measures

void CMidiMeasure::ClearRepeatLastWithUndo(CEditTransaction& transaction)
{
    // Does nothing for a bar outside a score or without the sign, so it can be called before any
    // insertion.
    if (GetScoreMeasure() != nullptr && GetScoreMeasure()->RepeatsLast())
        DeleteRepeatSign(transaction, *GetScoreMeasure());
}

void CMidiMeasure::ClearEvents(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteMidiEvent);
    // The list changes while events are deleted, so the paths are collected first and the loop
    // does not run over the list itself.
    std::vector<MidiIdPath> going;
    for (const auto& event : events) {
        // Dependent events are left to the one that they depend on, and the end of the track has
        // to remain.
        if (!event->IsDependent() && !event->IsMeta(meta::EndOfTrack))
            going.push_back(MidiIdPath::To(*event));
    }
    for (const MidiIdPath& path : going) {
        // Deleting one event can take others along. Each is therefore looked up again, and those
        // that are already gone are skipped.
        if (CMidiTrackEvent* event = path.FindEvent(GetMidi()))
            event->DeleteWithUndo(transaction);
    }
}

CMidiMetaKeySignature* CMidiMeasure::SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, int mode)
{
    const EditLevel level(transaction, undo::ChangeKeySignature);
    // Searches anew at each call, because the edits below can replace the event and a pointer from
    // before would be stale.
    const auto findOwn = [&] {
        return static_cast<CMidiMetaKeySignature*>(FindEventOfKindFrom(0, status::Meta, meta::KeySignature));
    };
    // A temporary event turns the arguments into a key and its bytes, so the ways below all work
    // with the same values.
    const CMidiMetaKeySignature wanted(NoId, sharps, mode);
    if (GetScoreMeasure() != nullptr) {
        // The score is given just the key. The mode is set afterwards on the derived event, which
        // is there to be found once the changes are flushed.
        GetScoreMeasure()->SetKeySignatureWithUndo(transaction, wanted.GetKey(), false);
        GetMidi().FlushChanges();
        if (findOwn() != nullptr)
            findOwn()->SetModeWithUndo(transaction, mode);
        return GetKeySignature(false);
    }
    // In a model that belongs to a score, a measure without a score measure has nowhere to keep a
    // key, so nothing is done.
    if (GetMidi().GetScore() != nullptr)
        return nullptr;
    if (findOwn() == nullptr)
        return static_cast<CMidiMetaKeySignature*>(InsertCopyWithUndo(transaction, wanted, 0));
    findOwn()->SetDataWithUndo(transaction, wanted.GetData());
    return findOwn();
}

// Channel events

void CMidiEvent::SetVoice(CEditTransaction& transaction, int voice)
{
    // The voice of a chunk is changed in the score. Otherwise the event gets the instrument of
    // that voice from its staff, and on a track without a staff nothing happens.
    if (auto* chunk = dynamic_cast<CChunk*>(GetPartner()))
        chunk->ChangeVoice(transaction, voice);
    else if (GetTrack()->GetStaff() != nullptr)
        SetInstrumentWithUndo(transaction, &GetTrack()->GetStaff()->GetVoiceInstrument(voice));
}

// A program change takes its program along. Any other event joins the program that is in force on the new channel.
void CMidiEvent::SetChannelWithUndo(CEditTransaction& transaction, int channel)
{
    // Just the channel is compared, as the port is kept in any case.
    if (instrument != nullptr && instrument->GetChannel() == channel)
        return;
    const EditLevel level(transaction, undo::ChangeMidiChannel);
    CMidi& midi = *GetMidi();
    MidiInstrumentSettings settings;
    // An event without an instrument has no port yet and starts with the first one.
    settings.port = instrument != nullptr ? instrument->GetPortIndex() : GetMidiOutputManager().GetFirstPortIndex();
    settings.channel = channel;
    settings.drum = GetMidiOutputManager().IsDrumChannel(settings.port, channel);

    const bool isProgram = GetKind() == status::ProgramChange;
    settings.program = isProgram ? static_cast<CMidiProgramChange&>(*this).GetProgram() : 0;
    // A program change is not asked which program is in force, because it sets one itself. It goes
    // straight to the search by channel and program.
    CMidiInstrument* target =
        isProgram ? nullptr : GetTrack()->GetPart().FindProgramChangeInstrument(*this, channel, settings.port);
    if (target == nullptr)
        target = midi.GetInstrumentList().FindByChannel(channel, settings.program);
    // The instrument that was found may have another program, which suits other events but not a
    // program change. One that sets 40 must not end up on an instrument with 0, so a new one is
    // made for it.
    if (target == nullptr || (isProgram && target->GetProgram() != settings.program))
        target = &InsertMidiInstrumentOp(transaction, settings);
    SetInstrumentWithUndo(transaction, target);
}

void CMidiEvent::RefreshInstrument(CEditTransaction& transaction)
{
    // An event that is on no track, or has no instrument, has no channel whose program could be
    // looked up.
    if (instrument == nullptr || GetTrack() == nullptr)
        return;
    const CMidiPart& part = GetTrack()->GetPart();
    // When no program change is in force for the channel and port, the event keeps its instrument.
    if (CMidiInstrument* inForce =
            part.FindProgramChangeInstrument(*this, instrument->GetChannel(), instrument->GetPortIndex()))
        SetInstrumentWithUndo(transaction, inForce);
}

void CMidiChannelPressure::SetPressureWithUndo(CEditTransaction& transaction, int32_t value)
{
    ChangeValue<COpMidiChannelPressureChg>(transaction, *this, value);
}

void CMidiKeyPressure::SetKeyWithUndo(CEditTransaction& transaction, int32_t value)
{
    ChangeValue<COpMidiKeyPressureChg>(transaction, *this, value);
}

void CMidiPitchBend::SetValueWithUndo(CEditTransaction& transaction, int32_t value)
{
    ChangeValue<COpMidiPitchBendChg>(transaction, *this, value);
}

void CMidiControlEvent::SetControlWithUndo(CEditTransaction& transaction, int32_t number, int32_t value)
{
    // The low byte belongs to the old controller. Setting a new value for controller 7 keeps the
    // flag, while turning 7 into 10 drops it.
    ChangeWithUndo(transaction, {number, value, control.hasLowByte && number == control.controller});
}

// The values that a pedal sign sends are not the user's to choose.
void CMidiControlEvent::ChangeWithUndo(CEditTransaction& transaction, const ControllerValue& newControl)
{
    if (link.chunkId == 0)
        ChangeValue<COpMidiControlChg>(transaction, *this, newControl);
}

void CMidiControlEvent::SetAbsoluteTime(CEditTransaction& transaction, int32_t time)
{
    // An event that a sign sends is moved by moving the sign. The usual way would look at the
    // event's partner and not at this link.
    CMeasureChunk* sign = GetLinkedChunk();
    if (sign == nullptr)
        return CMidiEvent::SetAbsoluteTime(transaction, time);
    const EditLevel level(transaction, undo::ChangeNoteStartTime);
    if (time != GetAbsoluteTime() && time >= 0 && !IsPinned())
        MoveInScore(transaction, *sign, GetTrack()->GetPart(), time);
}

// The steps of a pedal line must stay in their order, which only the score's own tools see to.
bool CMidiControlEvent::IsPinned() const { return GetLinkedChunk() != nullptr && GetLinkedChunk()->IsLongChunkEnd(); }

void CMidiControlEvent::DeleteWithUndo(CEditTransaction& transaction)
{
    // A link id of 0 means that no pedal sign sends the event. With a sign, that sign is deleted
    // in its place, and if it cannot be found, nothing happens.
    if (link.chunkId == 0)
        CMidiEvent::DeleteWithUndo(transaction);
    else if (CMeasureChunk* sign = GetLinkedChunk())
        sign->DeleteWithUndo(transaction);
}

void CMidiProgramChange::SetProgramWithUndo(CEditTransaction& transaction, int32_t value)
{
    // An event that follows its instrument has no program of its own to change, so the instrument
    // is changed, and with it whatever else refers to it.
    if (followsInstrument && GetInstrument() != nullptr)
        GetInstrument()->SetProgramWithUndo(transaction, value);
    else
        ChangeValue<COpMidiPChChg>(transaction, *this, value);
}

void CMidiProgramChange::RefreshInstrument(CEditTransaction& transaction)
{
    // A program change also decides which instrument later events of its channel belong to.
    // Refreshing it alone would leave those behind, so the whole part is reassigned.
    if (GetTrack() != nullptr)
        GetTrack()->GetPart().ReassignInstruments(transaction);
}

CMidiTrackEvent* CMidiProgramChange::CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target,
                                                   int32_t offset) const
{
    CMidiProgramChange copy(NoId);
    copy.program = GetProgram();
    // The copy follows the instrument just where both have the same program. Without an
    // instrument, or with a different program, it carries the program itself.
    copy.followsInstrument = GetInstrument() != nullptr && GetInstrument()->GetProgram() == copy.program;
    copy.SetInstrument(GetInstrument());
    // The base class is named because a virtual call would lead back into this function without
    // end.
    return copy.CMidiEvent::CopyToMeasure(transaction, target, offset);
}

// As in the insertions below, the time counts from the start of the measure, since it is passed on
// as the offset.
CMidiChannelPressure* InsertMidiChannelPressureWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                        CMidiInstrument* instrument, int32_t time, int32_t pressure)
{
    CMidiChannelPressure model(CMidiObject::NoId);
    model.SetPressure(pressure);
    return InsertOn(transaction, model, instrument, measure, time);
}

CMidiKeyPressure* InsertMidiKeyPressureWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                CMidiInstrument* instrument, int32_t time, int32_t pressure,
                                                int32_t key)
{
    CMidiKeyPressure model(CMidiObject::NoId);
    // The data bytes come in MIDI order, key before pressure, which is the reverse of this
    // function's parameters.
    model.ReadData(key, pressure);
    return InsertOn(transaction, model, instrument, measure, time);
}

CMidiControlEvent* InsertMidiControlEventWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                  CMidiInstrument* instrument, int32_t time, int32_t number,
                                                  int32_t value)
{
    CMidiControlEvent model(CMidiObject::NoId);
    model.SetControl({number, value});
    return InsertOn(transaction, model, instrument, measure, time);
}

CMidiPitchBend* InsertMidiPitchBendWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                            CMidiInstrument* instrument, int32_t time, int32_t value)
{
    CMidiPitchBend model(CMidiObject::NoId);
    model.SetValue(value);
    return InsertOn(transaction, model, instrument, measure, time);
}

CMidiProgramChange* InsertMidiProgramChangeWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                    CMidiInstrument* instrument, int32_t time, bool follows,
                                                    int32_t program)
{
    CMidiProgramChange model(CMidiObject::NoId);
    model.SetProgram(program);
    model.SetFollowsInstrument(follows);
    return InsertOn(transaction, model, instrument, measure, time);
}

// System messages and meta events

void CMidiDataEvent::SetDataWithUndo(CEditTransaction& transaction, const MidiBytes& body)
{
    // Goes through ChangeValue(), so the bytes of a derived event end up in its chunk and equal
    // bytes change nothing.
    ChangeValue<COpMidiDataChg>(transaction, *this, body);
}

void CMidiDataEvent::SetEditedBytesWithUndo(CEditTransaction& transaction, const MidiBytes& bytes)
{
    SetDataWithUndo(transaction, bytes);
}

void CMidiSysCommon::SetEditedBytesWithUndo(CEditTransaction& transaction, const MidiBytes& bytes)
{
    // The edited bytes pass through WithType() before they are stored, unlike those of other data
    // events.
    SetDataWithUndo(transaction, WithType(bytes));
}

CMidiMetaData* CMidiMetaData::InsertWithUndo(CEditTransaction& transaction, int32_t metaType, CMidiMeasure& measure,
                                             int32_t offset, const MidiBytes& body)
{
    CMidiMetaData model(NoId, metaType);
    model.SetData(body);
    return InsertLike(transaction, model, measure, offset);
}

CMidiMetaNumber* CMidiMetaNumber::InsertWithUndo(CEditTransaction& transaction, int32_t metaType, CMidiMeasure& measure,
                                                 int32_t offset, int32_t value)
{
    return InsertLike(transaction, CMidiMetaNumber(NoId, metaType, value), measure, offset);
}

void CMidiMetaNumber::SetValueWithUndo(CEditTransaction& transaction, int32_t value)
{
    // A temporary event encodes the number, so that an edited value gets the same bytes as a newly
    // inserted one.
    SetDataWithUndo(transaction, CMidiMetaNumber(NoId, GetSubType(), value).GetData());
}

CMidiMetaSMPTE* CMidiMetaSMPTE::InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                               const Offset& value)
{
    return InsertLike(transaction, CMidiMetaSMPTE(NoId, value), measure, offset);
}

void CMidiMetaSMPTE::SetOffsetWithUndo(CEditTransaction& transaction, const Offset& value)
{
    SetDataWithUndo(transaction, {value.begin(), value.end()});
}

// Keys

CMidiMetaKeySignature* CMidiMetaKeySignature::InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                             int32_t offset, int sharps, int newMode)
{
    return InsertLike(transaction, CMidiMetaKeySignature(NoId, sharps, newMode), measure, offset);
}

CMidiTrackEvent* CMidiMetaKeySignature::CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target,
                                                      int32_t offset) const
{
    // In a score a key holds from the start of a bar, so the offset is dropped and the measure is
    // asked to set it.
    if (target.GetMidi().GetScore() != nullptr)
        return target.SetKeySignatureWithUndo(transaction, key, mode);
    return target.InsertCopyWithUndo(transaction, *this, offset);
}

void CMidiMetaKeySignature::SetKeyWithUndo(CEditTransaction& transaction, int sharps, int newMode)
{
    // A changed key of a derived event must go through the score. If just the mode differs, the
    // bytes are set directly, which also ends the circle: the measure sets the key first and then
    // calls SetModeWithUndo(), which arrives here with the same key.
    if (IsDerived() && sharps != key)
        GetMeasure()->SetKeySignatureWithUndo(transaction, sharps, newMode);
    else
        SetDataWithUndo(transaction, CMidiMetaKeySignature(NoId, sharps, newMode).GetData());
}

void CMidiMetaKeySignature::SetModeWithUndo(CEditTransaction& transaction, int newMode)
{
    SetKeyWithUndo(transaction, key, newMode);
}

void CMidiMetaKeySignature::DeleteWithUndo(CEditTransaction& transaction)
{
    const CMeasure* scoreMeasure = GetMeasure()->GetScoreMeasure();
    // In a score the sign is deleted instead of the event. A bar where no key signature begins has
    // no sign to delete, so the event stays.
    if (scoreMeasure == nullptr)
        CMidiMetaEvent::DeleteWithUndo(transaction);
    else if (scoreMeasure->BeginsKeySignature())
        scoreMeasure->GetKeySignature()->DeleteWithUndo(transaction);
}

// Tempos

CMidiTempo* CMidiTempo::InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                       int32_t value)
{
    return InsertLike(transaction, CMidiTempo(NoId, value), measure, offset);
}

CMidiTrackEvent* CMidiTempo::CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const
{
    const CSystem* bar = target.GetSystem().GetScoreSystem();
    // A bar outside a score cannot hold a tempo mark, so the tempo becomes a free event.
    if (bar == nullptr)
        return target.InsertCopyWithUndo(transaction, *this, offset);
    const EditLevel level(transaction, undo::InsertMidiEvent);
    // The mark is attached to the first normal measure of the bar, whichever track the target
    // belongs to.
    CMeasure& top = *bar->GetNthNormalMeasure(0);
    CTempoMarkChunk* mark = CTempoMarkChunk::Insert(
        transaction, top, top.TimeToSymbolPosition(target.GetSystem().TicksToScoreLength(offset)));
    mark->SetTempoWithUndo(transaction, GetBpm());
    // The tempo is to be heard but not to appear as a sign in the music, so the mark is hidden.
    mark->SetHiddenWithUndo(transaction, true);
    return FollowScoreTo(target.GetMidi(), mark);
}

void CMidiTempo::SetTempoWithUndo(CEditTransaction& transaction, int32_t value)
{
    if (value == microseconds)
        return;
    if (ITempoChange* change = GetTempoChange()) {
        // The value is in microseconds per quarter and the mark wants beats per minute. Dividing
        // 60,000,000 by either gives the other, so one conversion serves both ways: 500,000
        // becomes 120.
        change->SetTempoWithUndo(transaction, BpmToMicroseconds(value));
    }
    else if (IsPinned()) {
        // A pinned tempo without a tempo change behind it stands for the default of the score, so
        // that is what has to change.
        CScore& score = *GetMidi()->GetScore();
        DefaultTempo tempo = score.GetDefaultTempo();
        // The default tempo counts in its own beat unit, which is kept. 120 quarters per minute
        // become 60 for a half note and 80 for a dotted quarter.
        tempo.beatsPerMinute = QuarterBpmToUnit(BpmToMicroseconds(value), tempo.beatUnit, tempo.dots);
        score.SetDefaultTempoWithUndo(transaction, tempo);
    }
    else {
        SetDataWithUndo(transaction, CMidiTempo(NoId, value).GetData());
    }
}

// Metres

CMidiTimeSignature* CMidiTimeSignature::InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                       const MidiMetre& metre)
{
    // A metre holds for the bar as a whole, so it is set on the system and not on this one
    // measure.
    return measure.GetSystem().SetMetreWithUndo(transaction, metre);
}

// The offset has no name because it is not used: a time signature stands at the start of its bar.
CMidiTrackEvent* CMidiTimeSignature::CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t) const
{
    return InsertWithUndo(transaction, target, GetSignature());
}

void CMidiTimeSignature::SetSignatureWithUndo(CEditTransaction& transaction, const MidiMetre& metre)
{
    // Without a measure there is no bar whose metre could be edited, so the call does nothing.
    if (GetMeasure() != nullptr)
        GetMeasure()->GetSystem().EditMetreWithUndo(transaction, metre);
}

void CMidiTimeSignature::SetAbsoluteTime(CEditTransaction& transaction, int32_t time)
{
    if (time < 0 || IsPinned())
        return;
    const EditLevel level(transaction, undo::ChangeTimeSignature);
    CMidiSystem& own = GetMeasure()->GetSystem();
    // Any time within a bar stands for that bar. A signature from bar 5 that is dropped in the
    // middle of bar 8 lands at the start of bar 8, and bars 5 to 7 take the metre of bar 4.
    CMidiSystem* target = own.GetPart().EnsureSystemAt(transaction, time);
    // Read before the bars are changed, because it is set again at the target in the end.
    const MidiMetre metre = GetSignature();
    // The own bars go back to the earlier metre before the event leaves them. If that fails, or
    // the target is the same bar, the event stays in place.
    if (target == nullptr || target == &own || !ContinueEarlierMetre(transaction, own))
        return;
    // The base class deletes just the event. The override of this class would first give the
    // target bars the metre before them, which is pointless as they get a new one at once.
    if (CMidiTimeSignature* replaced = target->GetTimeSignatureEvent())
        replaced->CMidiMetaEvent::DeleteWithUndo(transaction);
    // The start of the target is read after the metre has changed and used in place of the given
    // time, so the signature stands exactly on the barline.
    CMidiMetaEvent::SetAbsoluteTime(transaction, target->GetStartTime());
    target->SetMetreWithUndo(transaction, metre);
}

void CMidiTimeSignature::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteMidiEvent);
    CMidiSystem& own = GetMeasure()->GetSystem();
    if (const CSystem* bar = own.GetScoreSystem()) {
        // A score bar that does not begin a time signature has no sign to delete, and nothing
        // happens.
        if (bar->BeginsTimeSignature())
            bar->GetTimeSignature()->DeleteWithUndo(transaction);
    }
    else if (ContinueEarlierMetre(transaction, own)) {
        // The event goes last, and just when the bars have taken the earlier metre; otherwise they
        // would keep a metre that no signature explains.
        CMidiMetaEvent::DeleteWithUndo(transaction);
    }
}

// Texts

CMidiMetaText* CMidiMetaText::InsertWithUndo(CEditTransaction& transaction, int32_t metaType, CMidiMeasure& measure,
                                             int32_t offset, const CString& newText)
{
    // The factory picks the class that belongs to the meta type, so the copy behaves like an event
    // of that type that was read in.
    const std::unique_ptr<CMidiTrackEvent> made = CreateMidiTrackEvent(NoId, status::Meta, metaType);
    auto* model = dynamic_cast<CMidiMetaText*>(made.get());
    // A type that is not a text gives no model, and nothing is inserted.
    if (model == nullptr)
        return nullptr;
    model->SetString(newText);
    return InsertLike(transaction, *model, measure, offset);
}

void CMidiMetaText::SetStringWithUndo(CEditTransaction& transaction, const CString& newText)
{
    SetDataWithUndo(transaction, TextToBytes(newText));
}

void CMidiMetaText::SetEditedBytesWithUndo(CEditTransaction& transaction, const MidiBytes& bytes)
{
    SetStringWithUndo(transaction, BytesToText(bytes));
}

void CMidiTrackNameText::SetStringWithUndo(CEditTransaction& transaction, const CString& newText)
{
    // On a track of a staff, the name belongs to the staff, and the text is used for both of its
    // names. Otherwise the event keeps the text in its own bytes. The event has to be on a track.
    if (CStaff* staff = GetTrack()->GetStaff())
        staff->SetNamesWithUndo(transaction, newText, newText);
    else
        CMidiMetaText::SetStringWithUndo(transaction, newText);
}

CMidiInstrumentNameText* CMidiInstrumentNameText::InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                                 int32_t offset, CMidiInstrument* named)
{
    CMidiInstrumentNameText model(NoId);
    // No text is passed: the model just refers to the instrument that it names.
    return InsertOn(transaction, model, named, measure, offset);
}

CMidiLyricText* CMidiLyricText::InsertLyricWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                    int32_t offset, const CString& newText)
{
    CMeasure* scoreMeasure = measure.GetScoreMeasure();
    if (scoreMeasure == nullptr)
        return static_cast<CMidiLyricText*>(InsertWithUndo(transaction, meta::Lyric, measure, offset, newText));

    const EditLevel level(transaction, undo::InsertMidiEvent);
    const int32_t position = scoreMeasure->TimeToPosition(measure.GetSystem().TicksToScoreLength(offset));
    // In a score a syllable hangs on a vertical event, so the nearest one to the position takes
    // it, even if the offset does not match exactly.
    CVerticalEventChunk* event = scoreMeasure->FindNearestVerticalEvent(position, 0);
    if (event == nullptr) {
        // A bar without such an event gets one with a whole rest, so that the syllable has
        // something to stand on.
        event = &InsertVerticalEvent(transaction, *scoreMeasure, position);
        InsertRest(transaction, *event, 0, duration::Whole);
    }
    // An empty text does not wipe out a syllable that is already there: inserting an empty lyric
    // at a note that has "la" leaves "la" alone.
    if (!newText.IsEmpty() || event->GetLyric(0).IsEmpty())
        SetFirstVerse(transaction, *event, TextToSyllable(newText));
    return FollowScoreTo<CMidiLyricText>(measure.GetMidi(), event);
}

void CMidiLyricText::SetStringWithUndo(CEditTransaction& transaction, const CString& newText)
{
    // A lyric that comes from a vertical event is changed in the score's first verse, one without
    // it in its own bytes.
    if (CVerticalEventChunk* event = GetVerticalEvent())
        SetFirstVerse(transaction, *event, TextToSyllable(newText));
    else
        CMidiMetaText::SetStringWithUndo(transaction, newText);
}

void CMidiLyricText::DeleteWithUndo(CEditTransaction& transaction)
{
    // The vertical event also carries the notes or rests, so it is not deleted; just its first
    // verse is emptied.
    if (CVerticalEventChunk* event = GetVerticalEvent())
        SetFirstVerse(transaction, *event, {});
    else
        CMidiMetaText::DeleteWithUndo(transaction);
}

} // namespace vx
