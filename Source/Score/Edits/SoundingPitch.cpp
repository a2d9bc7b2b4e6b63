/*
 * Keeps copied music sounding as it did on the staff that it came from. For pitched staves,
 * KeepSoundingPitch compares the transposition of both staves and the effect of octave lines on
 * source and copy, then rewrites the copies that need it and leaves their accidentals to the paste
 * context. For percussion staves, BringDrumsAlong first fits the target's drum map and returns
 * which places must change, and MoveDrums applies that result to the copied notes. Copies are
 * found in the context by the ids of their sources.
 */
#include "Score/Edits/SoundingPitch.h"

#include "MIDI/MidiInstrument.h"
#include "Score/Chords/ChordDiagrams.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/Transposition/TransposedSpelling.h"

#include <algorithm>
#include <map>
#include <set>

namespace vx {

namespace {

// A measure without a key signature counts as one with key 0.
int KeyOf(const CMeasure& measure) { return measure.GetKeySignature() ? measure.GetKeySignature()->GetKeyValue() : 0; }

/// How many octaves higher than before the copy must be written, because octave lines reach it no longer.
int FindLostOctaves(const CNoteChunk& source, const CNoteChunk& copy, const PasteContext& context)
{
    const auto isOfDrums = [](const CNoteChunk& note) {
        return note.GetVerticalEvent()->GetClefForStaff(note.GetPosition()).GetKind() == CClefChunk::Percussion;
    };
    if (context.options.structureCopy || isOfDrums(source) || isOfDrums(copy))
        return 0;
    // The stored key includes the octave line, the written one does not. A source stored as 84 but
    // written as 72 was under a line for one octave; a copy without a line gets 1 and is written
    // an octave higher. A copy that has come under such a line, from a source without one, gets
    // -1.
    return (source.GetStoredKey() - WrittenKeyOf(source)) / SemitonesInOctave - copy.GetStem()->GetOctaveShift();
}

void MoveNote(CEditTransaction& transaction, const CNoteChunk& source, CNoteChunk& copy, int semitones, int octaves,
              PasteContext& context)
{
    // The pitch is always worked out from the record of the source. The copy only supplies the key
    // in which it is spelled and the place from which it moves.
    const int key = KeyOf(*copy.GetMeasure()), formerKey = KeyOf(*source.GetMeasure());
    const TransposeInterval interval =
        semitones == 0 ? TransposeInterval{} : IntervalForInstrument(semitones, formerKey, key);
    // Between a key with flats and one with sharps, step for step, a natural could become a double sharp.
    const bool changesSides =
        interval.steps != IntervalForInstrument(semitones, formerKey, KeyForInstrument(formerKey, semitones)).steps;
    const auto spelled = PitchState(key).TransposePitch(
        source.GetStoredDiatonicStep(), source.GetStoredAlteration(), interval,
        changesSides ? SpellingStrategy::LinkAccidentals : SpellingStrategy::KeepLineSpace);
    // Without a spelling the copy is left as it was pasted.
    if (!spelled)
        return;
    // An accidental of its own would belong to the old pitch. It goes before the move, and the
    // context is told below which alteration the note must have.
    if (copy.GetAccidental() != CNoteChunk::NoAccidental)
        copy.SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
    const int32_t step = spelled->step + StepsInOctave * octaves;
    // The position moves by the difference between the wanted step and the one that the copy has
    // now, so no clef has to be looked at here. A copy that reads as step 30 and should be 32 goes
    // up by two.
    copy.SetPositionWithUndo(transaction, copy.GetPosition() + step - copy.ComputeDiatonicStep(), true);
    context.pitches.Expect(copy, spelled->alteration);
}

void RenameChord(CEditTransaction& transaction, const CMeasure& source, CGuitarChordChunk& symbol, int semitones)
{
    const int key = KeyOf(*symbol.GetMeasure());
    const TransposeInterval interval = IntervalForInstrument(semitones, KeyOf(source), key);
    CGuitarChunkData chord = symbol.GetChord();
    chord.root = TransposeRoot(chord.root, interval, key);
    chord.bass = TransposeRoot(chord.bass, interval, key);
    // A symbol whose name stays the same also keeps its diagram, and no undo step is made.
    if (chord.HasSameName(symbol.GetChord()))
        return;
    // If Take has no diagram for the new name, the old fingering is shifted by the interval for a
    // chord meant for another instrument. For others it is dropped.
    if (!ChordDiagrams().Take(chord, symbol.GetChord())) {
        if (chord.IsForOtherInstrument())
            chord.MoveFingers(interval.semitones);
        else
            chord.ClearDiagram(); // The one that it has is that of its former name.
    }
    symbol.ChangeWithUndo(transaction, chord, symbol.GetAppearance());
}

/// A note that was held over the barline before the copy has lost the accidental with its tie. Those behind it would
/// follow the one that it gets.
bool LacksAccidental(const CMeasure& source)
{
    const std::vector<CVerticalEventChunk*> events = source.CollectVerticalEvents();
    // A single note whose alteration, as it reads now, differs from its record is enough.
    // KeepSoundingPitch then fixes the alteration of every copied note in that measure.
    return std::any_of(events.begin(), events.end(), [](const CVerticalEventChunk* event) {
        const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
        return std::any_of(notes.begin(), notes.end(), [](const CNoteBaseChunk* head) {
            const auto* note = dynamic_cast<const CNoteChunk*>(head);
            return note != nullptr && note->ComputeAlteration() != note->GetStoredAlteration();
        });
    });
}

std::set<int32_t> FindDrumPlaces(const CStaff& staff, int lineCount)
{
    std::set<int32_t> places;
    for (const CMeasure* measure : staff.GetMeasures()) {
        // A drum map assigns keys per number of lines, so measures with another number say nothing
        // about the places that are taken here.
        if (measure->GetVisibleLineCount() == lineCount)
            places.merge(FindDrumPlaces(*measure));
    }
    return places;
}

/// Returns the nearest one, or -1.
int32_t FindFreePlace(int32_t wanted, const std::set<int32_t>& used)
{
    for (int32_t distance = 1; distance < DrumSetMap::PositionCount; ++distance) {
        // The search widens evenly and tries the higher place first: around 4 it looks at 5, 3, 6,
        // 2 and so on, leaving out places beyond the range of the map.
        for (const int32_t place : {wanted + distance, wanted - distance}) {
            if (place >= DrumSetMap::FirstPosition && place <= DrumSetMap::LastPosition && used.count(place) == 0)
                return place;
        }
    }
    return -1;
}

} // namespace

std::set<int32_t> FindDrumPlaces(const CMeasure& measure)
{
    std::set<int32_t> places;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CNoteBaseChunk* head : event->CollectNotes()) {
            const auto* note = dynamic_cast<const CNoteChunk*>(head);
            // Notes written on another staff take up no place on this one.
            if (note != nullptr && StaffFlagOf(note->GetPosition()) == PositionOnOwnStaff)
                places.insert(note->GetPosition());
        }
    }
    return places;
}

int WrittenKeyOf(const CNoteChunk& note)
{
    // A negative step in the record is raised to 0 before it is looked up.
    return KeyOfDiatonicStep(std::max(note.GetStoredDiatonicStep(), 0)) + note.GetStoredAlteration();
}

int GetTransposition(CStaff& staff, int voice)
{
    // The walk goes from an ossia to the staff that it belongs to, past other ossias between them.
    // The direction depends on the staff asked about, not on those passed on the way. If no such
    // staff is found, the ossia's own instrument counts.
    CStaff* read = &staff;
    while (read != nullptr && read->IsOssia())
        read = staff.GetKind() == CStaff::OssiaAbove ? read->GetNextStaff() : read->GetPrevStaff();
    return (read == nullptr ? staff : *read).GetVoiceInstrument(voice).GetTranspose(); // A copy may have it alone.
}

int FindWrittenShift(CStaff& from, CStaff& to, int voice, const PasteContext& context)
{
    if (context.options.TakesInstrument() || from.IsPercussion() || to.IsPercussion())
        return 0;
    // From an instrument that sounds two semitones lower than written (-2) to one that sounds as
    // written (0), the shift is -2: a note written as 72 sounded as 70 and must now be written as
    // 70.
    return GetTransposition(from, voice) - GetTransposition(to, voice);
}

void KeepSoundingPitch(CEditTransaction& transaction, CStaff& from, CStaff& to, PasteContext& context)
{
    for (const CMeasure* measure : from.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            // Chunks that were not pasted have no copy in the context and are passed over. A chord
            // symbol belongs to no voice, so the instrument of voice 0 decides.
            auto* symbol = chunk->tag == tags::GuitarChord ? context.Find<CGuitarChordChunk>(chunk->GetId()) : nullptr;
            const int semitones = symbol == nullptr ? 0 : FindWrittenShift(from, to, 0, context);
            if (semitones != 0)
                RenameChord(transaction, *measure, *symbol, semitones);
        }
        const bool lacksAccidental = !context.options.structureCopy && LacksAccidental(*measure);
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems()) {
                const int semitones = FindWrittenShift(from, to, stem->GetVoice(), context);
                if (const auto* heir = context.Find<CStemChunk>(stem->GetId()); heir != nullptr && heir->IsNonEmpty()) {
                    // One octave shift has to serve for the whole chord, and it is taken from the
                    // last note of each stem. The check before it ensures that the copy has a last
                    // note.
                    const int octaves = FindLostOctaves(*stem->GetNotes().back(), *heir->GetNotes().back(), context);
                    // Also where nothing else changes: the key there may have another note above.
                    context.ornaments.Remember(*stem, semitones + SemitonesInOctave * octaves, *heir);
                }
                for (const auto& note : stem->GetNotes()) {
                    auto* copy = context.Find<CNoteChunk>(note->GetId());
                    const int octaves = copy == nullptr ? 0 : FindLostOctaves(*note, *copy, context);
                    // MoveNote itself tells the context which alteration to expect. The other
                    // branch does so for notes that keep their place, but only in a measure where
                    // at least one has lost its accidental.
                    if (copy != nullptr && (semitones != 0 || octaves != 0))
                        MoveNote(transaction, *note, *copy, semitones, octaves, context);
                    else if (copy != nullptr && lacksAccidental)
                        context.pitches.Expect(*copy, note->GetStoredAlteration());
                }
            }
        }
    }
}

// The result maps positions on the source staff to those on the target. It is empty when nothing
// has to move, also when only the drum map has changed.
std::map<int32_t, int32_t> BringDrumsAlong(CEditTransaction& transaction, const CMeasure& from, const CMeasure& to,
                                           const PasteContext& context)
{
    CStaff& staff = to.GetStaff();
    if (context.options.TakesInstrument() || !from.GetStaff().IsPercussion() || !staff.IsPercussion())
        return {};
    const int lines = to.GetVisibleLineCount();
    DrumSetMap map = staff.GetDrumSetMap();
    std::map<int32_t, int> missing;
    // Only places that mean another drum on the target need any work. Those to which the source
    // assigns no key are skipped.
    for (const int32_t place : FindDrumPlaces(from)) {
        const int key = from.GetStaff().GetDrumSetMap().KeyForPosition(from.GetVisibleLineCount(), place);
        if (key != 0 && key != map.KeyForPosition(lines, place))
            missing[place] = key;
    }
    if (missing.empty())
        return {};

    const std::set<int32_t> taken = FindDrumPlaces(staff, lines);
    // Places used on the source staff are avoided as well. Otherwise a drum that has to move could
    // land where other copied notes stay.
    std::set<int32_t> used = FindDrumPlaces(from.GetStaff(), from.GetVisibleLineCount());
    used.insert(taken.begin(), taken.end());
    std::map<int32_t, int32_t> moved;
    for (const auto& [place, key] : missing) {
        // No note of the target stands here, so the place can take the copied drum without
        // changing how existing notes sound.
        if (taken.count(place) == 0) {
            map.SetKey(lines, place, key);
            continue;
        }
        if (lines == 1 && from.GetVisibleLineCount() == 1)
            continue; // Players read a place beside the line as another stroke.
        // A place that already has this drum in the target's map is preferred to a free one. If
        // there is neither, the notes stay where they are and sound like the target's drum.
        int32_t other = map.PositionForKey(lines, key);
        if (other < 0)
            other = FindFreePlace(place, used);
        if (other < 0)
            continue;
        map.SetKey(lines, other, key);
        // The next missing drum must not be given the same place.
        used.insert(other);
        moved[place] = other;
    }
    // If all moved drums already had a place in the map, it is unchanged and needs no undo step.
    if (map != staff.GetDrumSetMap())
        staff.SetDrumSetWithUndo(transaction, map);
    return moved;
}

void MoveDrums(CEditTransaction& transaction, const CMeasure& from, const std::map<int32_t, int32_t>& places,
               const PasteContext& context)
{
    for (const CVerticalEventChunk* event :
         places.empty() ? std::vector<CVerticalEventChunk*>() : from.CollectVerticalEvents()) {
        for (const CNoteBaseChunk* head : event->CollectNotes()) {
            const auto* note = dynamic_cast<const CNoteChunk*>(head);
            // The source's position is looked up, not the copy's, so each copy moves once at most.
            // With 5 going to 6 and 6 going to 7, a note from 5 ends at 6.
            const auto place = note == nullptr ? places.end() : places.find(note->GetPosition());
            auto* copy = place == places.end() ? nullptr : context.Find<CNoteChunk>(note->GetId());
            if (copy != nullptr)
                copy->SetPositionWithUndo(transaction, place->second);
        }
    }
}

} // namespace vx
