// Undoable edits of notes.

#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiEventOperations.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

/// Returns the first note of the chain, which is a free one from then on.
CMidiNote& TakeFromScore(CEditTransaction& transaction, const CMidiNote& note)
{
    // The operations for free notes work on the chain as one event, so it is the first piece that
    // leaves the score, whichever piece was given. If that one is free already, nothing is
    // recorded.
    CMidiNote& first = note.GetFirstTiedNote();
    if (first.IsDerived())
        transaction.Run<COpMidiNoteRelease>(first);
    return first;
}

/// How loud a note must be without its hairpin, to be as loud as wanted with it. A hairpin goes by its first note, and
/// leaves the others no velocity of their own: nothing for those.
std::optional<int32_t> VelocityBeforeHairpin(const CNoteBaseChunk& head, int32_t wanted, int32_t present)
{
    // The first sloping hairpin that shapes this stem decides. Level ones, and those that do not
    // shape it, are passed over.
    for (const CLongChunkData* spanner : head.GetStem()->GetSpanners()) {
        const auto* line = dynamic_cast<const CRelativeDynamicChunkData*>(spanner);
        if (line == nullptr || line->GetBeginVelocity() == line->GetEndVelocity() || !line->Shapes(*head.GetStem()))
            continue;
        if (line->GetFirstNote() != &head)
            return std::nullopt;
        // Scales by what the hairpin does now and rounds to the nearest. If a note written as 80
        // sounds as 100 and 90 is wanted, (90 * 80 + 50) / 100 gives 72. A present velocity of 0
        // divides by 1 instead.
        return (wanted * head.GetVelocity() + present / 2) / std::max(present, 1);
    }
    return wanted;
}

} // namespace

void CMidiNote::SetPitchAndVelocityWithUndo(CEditTransaction& transaction, int32_t newKey, int32_t newVelocity)
{
    const bool keyChanges = newKey != key;
    const bool velocityChanges = newVelocity != originalVelocity;
    // Generated notes are left alone, and an edit that changes nothing ends before it opens an
    // undo level.
    if ((!keyChanges && !velocityChanges) || GetGeneratingGroup() != nullptr)
        return;
    const EditLevel level(transaction, undo::ChangeMidiEvent);
    CNoteBaseChunk* head = GetFirstTiedNote().GetNoteChunk();
    // A free note takes both values in one operation. A score note goes on below, where key and
    // velocity are separate edits of its chunks.
    if (head == nullptr) {
        transaction.Run<COpMidiNoteChg>(*this, NoteSound{newKey, newVelocity});
        return;
    }
    if (keyChanges)
        head->SetMidiKeyWithUndo(transaction, ClampMidiData(newKey));
    // Stays empty when only the key changes, or when the hairpin gives this note its velocity. The
    // loop below then writes nothing.
    const std::optional<int32_t> written =
        velocityChanges ? VelocityBeforeHairpin(*head, ClampMidiData(newVelocity), originalVelocity) : std::nullopt;
    // All pieces of the chain get the same number. It is clamped again because the scaling can
    // leave the range: 120 wanted, with 100 written and 80 sounding, gives 150.
    for (; head != nullptr && written; head = head->GetNextTiedNote())
        head->SetRelativeVelocityWithUndo(transaction, ClampMidiData(*written));
}

void CMidiNote::SetPitchWithUndo(CEditTransaction& transaction, int32_t newKey)
{
    // Passing the present original velocity makes the velocity count as unchanged, so just the key
    // is written.
    SetPitchAndVelocityWithUndo(transaction, newKey, originalVelocity);
}

void CMidiNote::SetVelocityWithUndo(CEditTransaction& transaction, int32_t newVelocity)
{
    SetPitchAndVelocityWithUndo(transaction, key, newVelocity);
}

void CMidiNote::SetVoice(CEditTransaction& transaction, int newVoice)
{
    const EditLevel level(transaction, undo::ChangeVoice);
    // A free event changes its voice by itself. In a score the chunk moves, but only a CNoteChunk
    // can: for another kind of chunk nothing happens.
    CNoteBaseChunk* chunk = GetNoteChunk();
    if (chunk == nullptr)
        CMidiEvent::SetVoice(transaction, newVoice);
    else if (auto* head = dynamic_cast<CNoteChunk*>(chunk))
        MoveToVoiceWithUndo(transaction, *head, newVoice);
}

// Moves and resizes the whole chain, whichever piece it is called on. Both values are original
// ticks, and the time is absolute.
void CMidiNote::SetTimeAndTiedDurationWithUndo(CEditTransaction& transaction, int32_t time, int32_t total)
{
    if (GetMeasure() == nullptr || GetGeneratingGroup() != nullptr || time < 0 || total < 0)
        return;
    CMidiTrack& track = *GetTrack();
    CMidiPart& part = track.GetPart();
    const bool isSame =
        time == GetFirstTiedNote().GetOriginalAbsoluteTime() && total == GetTiedDuration(ValueMode::Original);
    // What must be within reach is the last tick of the note, not its end: 480 ticks from 960 need
    // tick 1439. A note without length needs its start. The sum has 64 bits, so large values
    // cannot wrap before the test.
    if (isSame || !part.CanReach(int64_t{time} + std::max(total - 1, 0)))
        return;
    const EditLevel level(transaction, undo::ChangeNoteStartTime);
    // This comes after all the tests above, so that a refused move leaves the note in the score.
    const CMidiNote& first = TakeFromScore(transaction, *this);
    // Makes room for the end first. An end right on a barline belongs to the bar before it and
    // asks for no further bar. The start is looked up afterwards, so that the operation gets a bar
    // found after the last change.
    part.EnsureSystemAt(transaction, time + total, AtBarline::Earlier);
    if (const CMidiSystem* system = part.EnsureSystemAt(transaction, time)) {
        transaction.Run<COpMidiEventTimeChg>(first, *system, time, total);
        track.UpdateEndOfTrack(transaction);
    }
}

void CMidiNote::SetTiedDuration(CEditTransaction& transaction, int32_t total)
{
    const EditLevel level(transaction, undo::ChangeNoteDuration);
    // The chain keeps its start, even when a later piece is asked. A negative total is refused
    // there.
    SetTimeAndTiedDurationWithUndo(transaction, GetFirstTiedNote().GetOriginalAbsoluteTime(), total);
}

// A later piece takes its chain along.
void CMidiNote::SetAbsoluteTime(CEditTransaction& transaction, int32_t time)
{
    // If the chain starts at 480 and this piece at 960, the piece is 480 into it. Moving the piece
    // to 1200 therefore starts the chain at 720. The chain stops at 0 when the piece is taken
    // further to the left.
    const int32_t intoChain = GetOriginalAbsoluteTime() - GetFirstTiedNote().GetOriginalAbsoluteTime();
    SetTimeAndTiedDurationWithUndo(transaction, std::max(time - intoChain, 0), GetTiedDuration(ValueMode::Original));
}

void CMidiDurationEndEvent::SetAbsoluteTime(CEditTransaction& transaction, int32_t time)
{
    SetParamWithUndo(transaction, param::Time, time, ValueMode::Original);
}

void CMidiNote::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteMidiEvent);
    // A generated note just leaves its measure, with no operation recorded. Another one is first
    // freed from the score, and its chain is then deleted as one event.
    if (GetGeneratingGroup() != nullptr)
        DetachFromMeasure();
    else
        transaction.Run<COpMidiEventDel>(TakeFromScore(transaction, *this));
}

CMidiNote* CMidiNote::CopyToMeasureWithDuration(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset,
                                                int32_t total) const
{
    // The changes go to a local copy, which serves as the pattern for the insertion; this note
    // stays as it is. Negative lengths become 0.
    CMidiNote model(*this);
    model.SetDurations(std::max(total, 0), std::max(total, 0));
    // Both velocities of the copy start from the same number, and so do both off velocities.
    model.SetVelocities(GetWrittenVelocity(), GetWrittenVelocity(), false);
    model.SetOffVelocities(originalOffVelocity, originalOffVelocity, false);
    model.SetInstrument(GetInstrument());
    return AsNote(target.InsertCopyWithUndo(transaction, model, offset));
}

CMidiTrackEvent* CMidiNote::CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const
{
    // The length is that of the chain, so a copy of any piece is one note as long as all of them.
    return CopyToMeasureWithDuration(transaction, target, offset, GetTiedDuration(ValueMode::Original));
}

CMidiNote* InsertMidiNoteWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, CMidiInstrument* instrument,
                                  int32_t offset, int32_t duration, int32_t key, int32_t velocity)
{
    // The pattern has no id. It takes the same way as a copied note, so both kinds of insertion
    // treat lengths and velocities alike.
    CMidiNote model(CMidiObject::NoId, key, velocity);
    model.SetInstrument(instrument);
    return model.CopyToMeasureWithDuration(transaction, measure, offset, duration);
}

void CMidiMeasure::TransposeNotes(CEditTransaction& transaction, int semitones, bool selectedOnly)
{
    const EditLevel level(transaction, undo::ChangeMidiEvent);
    // All keys are read first: in a score, an accidental of one note changes those behind it.
    std::vector<std::pair<MidiIdPath, int32_t>> newKeys;
    for (const CMidiNote* note : CollectNotes()) {
        // Dependent notes are left out. The clamp flattens intervals at the edge of the range: 120
        // raised by 12 becomes 127, and going down by 12 then gives 115.
        if (!note->IsDependent() && (!selectedOnly || note->IsSelected()))
            newKeys.emplace_back(MidiIdPath::To(*note), ClampMidiData(note->GetPitch() + semitones));
    }
    // Each note is looked up again by its path, since a change to one may replace others. A note
    // that is no longer found is passed over.
    for (const auto& [path, key] : newKeys) {
        if (CMidiNote* note = AsNote(path.FindEvent(GetMidi())))
            note->SetPitchWithUndo(transaction, key);
    }
}

} // namespace vx
