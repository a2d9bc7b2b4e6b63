/*
 * Finds the grace note events that belong to one chord, and moves, deletes, copies or writes them
 * together with it. FindGraceNotes settles which events are meant by looking at what stands beside
 * them, and its result is what MoveGraceNotes and DeleteGraceNotes work on. CopyGraceNotes turns
 * such a result into plain values, from which WriteGraceNotes builds new events, stems and beams
 * beside any other chord. Moving and writing place the events by the same rule, spread evenly
 * between the chord and its neighbour.
 */
#include "MIDI/Transcription/GraceNotesOfChord.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

using Events = std::vector<CVerticalEventChunk*>;

/// The chord of an event to which grace notes of this voice would belong.
const CDurationChunk* FindChord(const CVerticalEventChunk* event, int voice)
{
    if (event == nullptr)
        return nullptr;
    const CDurationChunk* ofVoice = event->GetVoiceChunk(voice);
    // A rest in this voice does not count, so the grace notes may then belong to a chord of
    // another voice.
    if (ofVoice != nullptr && ofVoice->HoldsNotes())
        return ofVoice;
    const std::vector<CDurationChunk*> others = event->CollectVoices();
    const auto chord = std::find_if(others.begin(), others.end(), [](const auto* one) { return one->HoldsNotes(); });
    return chord == others.end() ? nullptr : *chord;
}

std::vector<CLongChunkData*> FindSlursWithin(const Events& graceEvents, const CDurationChunk& chord)
{
    // The chord counts as inside, because a slur from a grace note to its chord is the usual case.
    std::vector<const CDurationChunk*> inside = {&chord};
    for (const CVerticalEventChunk* event : graceEvents) {
        for (const CDurationChunk* chunk : event->CollectVoices())
            inside.push_back(chunk);
    }
    std::vector<CLongChunkData*> slurs = chord.GetSpanners(tags::Slur);
    slurs.erase(std::remove_if(slurs.begin(), slurs.end(),
                               [&](const CLongChunkData* slur) {
                                   const std::vector<CDurationChunk*>& covered = slur->GetCovered();
                                   // One covered chord outside is enough to leave a slur out: a
                                   // phrase that starts on this chord and goes on to the next must
                                   // not move with the grace notes. The size is tested first, as a
                                   // slur that covers nothing would otherwise pass.
                                   return covered.size() < 2 ||
                                          std::any_of(covered.begin(), covered.end(), [&](const CDurationChunk* one) {
                                              return std::count(inside.begin(), inside.end(), one) == 0;
                                          });
                               }),
                slurs.end());
    return slurs;
}

/// Positions for so many events between this one and its neighbour.
std::vector<int32_t> FindPositionsBeside(const CVerticalEventChunk& event, bool isBehind, size_t count)
{
    const CVerticalEventChunk* neighbour =
        isBehind ? event.NextVerticalEvent(true, false) : event.PrevVerticalEvent(true, false);
    // Without a neighbour, the edge of the bar on that side takes its place.
    const int32_t end = neighbour != nullptr ? neighbour->GetPosition() : isBehind ? MeasureWidth : 0;
    // The braces matter: minmax of a list returns values, while that of two arguments would return
    // references, here to a temporary. Sorting the two also keeps the difference below from being
    // negative.
    const auto [left, right] = std::minmax({event.GetPosition(), end});
    std::vector<int32_t> positions;
    // Two events between 100 and 400 get 200 and 300. In a gap that is too narrow some positions
    // coincide: three events between 10 and 12 get 10, 11 and 11.
    for (size_t i = 1; i <= count; ++i)
        positions.push_back(left + static_cast<int32_t>(int64_t{right - left} * i / (count + 1)));
    return positions;
}

/// The event of a chord, or of what it is tied to last in its bar: grace notes behind a note come when all of it is
/// over.
const CVerticalEventChunk& EventBeside(const CDurationChunk& chord, bool isBehind)
{
    const CNoteBaseChunk* note = chord.GetFirstNote();
    // The walk stops at the barline, so a note tied into the next bar still yields an event of its
    // own bar. For grace notes before the chord it does not start at all.
    while (isBehind && note->GetNextTiedNote() != nullptr &&
           note->GetNextTiedNote()->GetMeasure() == chord.GetMeasure())
        note = note->GetNextTiedNote();
    return *note->GetVerticalEvent();
}

void MoveBeside(CEditTransaction& transaction, const Events& graceEvents, const CVerticalEventChunk& main,
                bool isBehind)
{
    // Found for all events at once, before the first of them moves.
    const std::vector<int32_t> positions = FindPositionsBeside(main, isBehind, graceEvents.size());
    // The keys are read before the move, as afterwards the notes may already sound differently.
    std::vector<std::pair<CNoteBaseChunk*, int>> keys;
    for (size_t i = 0; i < graceEvents.size(); ++i) {
        for (CNoteBaseChunk* note : graceEvents[i]->CollectNotes())
            keys.emplace_back(note, note->GetMidiKey());
        graceEvents[i]->MoveToMeasure(transaction, *main.GetMeasure(), positions[i]);
    }
    // Another clef or key may be in force there.
    for (const auto& [note, key] : keys) {
        if (note->GetMidiKey() != key)
            note->SetMidiKeyWithUndo(transaction, key);
    }
}

} // namespace

// Goes through the chord's own bar and asks of each grace event which chord it leads to. The first
// voice of the event decides for all of its voices.
GraceNotes FindGraceNotes(const CDurationChunk& chord)
{
    GraceNotes found;
    for (CVerticalEventChunk* event : chord.GetMeasure()->CollectVerticalEvents()) {
        const CDurationChunk* first = event->IsGrace() ? event->NextVoiceChunk(nullptr) : nullptr;
        if (first == nullptr)
            continue;
        const CVerticalEventChunk* next = event->NextVerticalEvent(true, true);
        // The chord that follows has precedence. An event that leads to some other chord is
        // therefore not claimed as standing behind this one, and the chord before is asked only
        // where none follows.
        if (const CDurationChunk* leadsTo = FindChord(next, first->GetVoice())) {
            if (leadsTo == &chord)
                found.before.push_back(event);
        }
        else if (FindChord(event->PrevVerticalEvent(true, true), first->GetVoice()) == &chord) {
            found.behind.push_back(event);
        }
    }
    if (!found.IsEmpty()) {
        Events all = found.before;
        all.insert(all.end(), found.behind.begin(), found.behind.end());
        found.slurs = FindSlursWithin(all, chord);
    }
    return found;
}

// The chord must already stand in its new place, because the bar and the positions are taken from
// its event. The slurs come last, since their ends depend on where the grace notes have gone.
void MoveGraceNotes(CEditTransaction& transaction, const GraceNotes& graceNotes, const CDurationChunk& chord)
{
    const CVerticalEventChunk& main = *chord.GetVerticalEvent();
    MoveBeside(transaction, graceNotes.before, main, false);
    MoveBeside(transaction, graceNotes.behind, EventBeside(chord, true), true);
    // A side without grace notes lets the slur begin or end at the chord itself. Each end stands
    // one position outside: with the first event at 300 and the last at 420, the markers go to 299
    // and 421.
    const int32_t first = (graceNotes.before.empty() ? main : *graceNotes.before.front()).GetPosition();
    const int32_t last = (graceNotes.behind.empty() ? main : *graceNotes.behind.back()).GetPosition();
    for (CLongChunkData* slur : graceNotes.slurs) {
        slur->GetStartMarker()->MoveToMeasure(transaction, *main.GetMeasure(), first - 1);
        slur->GetEndMarker()->MoveToMeasure(transaction, *main.GetMeasure(), last + 1);
    }
}

void DeleteGraceNotes(CEditTransaction& transaction, const GraceNotes& graceNotes)
{
    // These slurs cover nothing but the chord and its grace notes, so none of them has anything
    // left to join.
    for (CLongChunkData* slur : graceNotes.slurs)
        slur->DeleteWithUndo(transaction);
    for (const Events& events : {graceNotes.before, graceNotes.behind}) {
        for (CVerticalEventChunk* event : events)
            event->DeleteWithUndo(transaction);
    }
}

// Copies

std::shared_ptr<const CopiedGraceNotes> CopyGraceNotes(const CDurationChunk& chord)
{
    const GraceNotes found = FindGraceNotes(chord);
    CopiedGraceNotes copied;
    const CBeamChunkData* beam = nullptr;
    // The chords before and those behind go into one list, in their order, and are told apart by
    // isBehind.
    for (const bool isBehind : {false, true}) {
        for (const CVerticalEventChunk* event : isBehind ? found.behind : found.before) {
            // Each stem becomes a chord of its own, even where two voices share one event.
            for (const CStemChunk* stem : event->CollectStems()) {
                // Without the test for a beam, two stems in a row that both lack one would count
                // as joined.
                const bool isBeamed = stem->HasBeam() && stem->GetBeam() == beam;
                beam = stem->GetBeam();
                copied.chords.push_back(
                    {event->GetGraceKind(), isBehind, isBeamed, stem->GetDurationCode(), stem->GetStoredLength(), {}});
                for (const auto& note : stem->GetNotes())
                    copied.chords.back().notes.push_back({note->GetMidiKey(), note->GetStoredVelocity()});
            }
        }
    }
    return copied.chords.empty() ? nullptr : std::make_shared<const CopiedGraceNotes>(std::move(copied));
}

// Builds each side by itself, so that no beam runs from the grace notes before the chord to those
// behind it. The new stems take the voice of the chord, whatever voice they were copied from.
void WriteGraceNotes(CEditTransaction& transaction, const CopiedGraceNotes& copied, const CDurationChunk& chord)
{
    for (const bool isBehind : {false, true}) {
        const CVerticalEventChunk& main = EventBeside(chord, isBehind);
        // The number of events must be known before their positions can be found.
        std::vector<const CopiedGraceNotes::Chord*> wanted;
        for (const CopiedGraceNotes::Chord& one : copied.chords) {
            if (one.isBehind == isBehind)
                wanted.push_back(&one);
        }
        const std::vector<int32_t> positions = FindPositionsBeside(main, isBehind, wanted.size());
        CStemChunk* previous = nullptr;
        CBeamChunkData* beam = nullptr;
        std::vector<std::pair<CNoteChunk*, int>> keys;
        for (size_t i = 0; i < wanted.size(); ++i) {
            CVerticalEventChunk& event = InsertVerticalEvent(transaction, *main.GetMeasure(), positions[i]);
            event.SetGraceWithUndo(transaction, static_cast<CVerticalEventChunk::Grace>(wanted[i]->kind));
            CStemChunk& stem = *GetOrInsertStem(transaction, event, chord.GetVoice(), wanted[i]->durationCode);
            for (const NoteSound& sound : wanted[i]->notes) {
                // The head starts on a provisional position, and setting its key puts it right.
                CNoteChunk& note = InsertNote(transaction, stem, NotePositionAt(4));
                note.SetMidiKeyWithUndo(transaction, sound.key);
                note.SetVelocityWithUndo(transaction, sound.velocity);
                keys.emplace_back(&note, sound.key);
            }
            stem.ChangeStemHeight(transaction, wanted[i]->stemLength);
            beam = wanted[i]->isBeamed ? beam : nullptr;
            // A beam is made only when a second stem asks for it, and then takes in the first one
            // afterwards. With the flags false, true, true, false, the second stem creates the
            // beam for itself and the first, the third joins it, and the fourth stands alone.
            if (wanted[i]->isBeamed && previous != nullptr) {
                if (beam == nullptr) {
                    beam = &CreateBeam(transaction, main.GetMeasure()->GetStaff());
                    beam->AssociateWithUndo(transaction, *previous);
                }
                beam->AssociateWithUndo(transaction, stem);
                beam->FitToStems(transaction);
            }
            previous = &stem;
        }
        // Only the last one before its first note may count as being under an octave line.
        for (const auto& [note, key] : keys)
            note->SetMidiKeyWithUndo(transaction, key);
    }
}

} // namespace vx
