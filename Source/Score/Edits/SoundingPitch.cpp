#include "Score/Edits/SoundingPitch.h"

#include "MIDI/MidiInstrument.h"
#include "Score/Chords/GuchLibrary.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/Transposition/PitchSpelling.h"

namespace vx {

namespace {

int KeyOf(const CMeasure& measure) { return measure.GetKeySignature() ? measure.GetKeySignature()->GetKeyValue() : 0; }

void MoveNote(CEditTransaction& transaction, const CNoteChunk& source, CNoteChunk& copy, int semitones,
              PasteContext& context)
{
    const int key = KeyOf(*copy.GetMeasure());
    const TransposeInterval interval = IntervalForInstrument(semitones, KeyOf(*source.GetMeasure()), key);
    const auto spelled = PitchState(key).TransposePitch(source.GetStoredDiatonicStep(), source.GetStoredAlteration(),
                                                        interval, SpellingStrategy::KeepLineSpace);
    if (!spelled)
        return;
    if (copy.GetAccidental() != CNoteChunk::NoAccidental)
        copy.SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
    copy.SetPositionWithUndo(transaction, copy.GetPosition() + spelled->step - copy.ComputeDiatonicStep(), true);
    context.pitches.Expect(copy, spelled->alteration);
}

void RenameChord(CEditTransaction& transaction, const CMeasure& source, CGuitarChordChunk& symbol, int semitones)
{
    const int key = KeyOf(*symbol.GetMeasure());
    const TransposeInterval interval = IntervalForInstrument(semitones, KeyOf(source), key);
    CGuitarChunkData chord = symbol.GetChord();
    chord.root = TransposeRoot(chord.root, interval, key);
    chord.bass = TransposeRoot(chord.bass, interval, key);
    if (chord.HasSameName(symbol.GetChord()))
        return;
    CGuchLibrary library;
    library.Load();
    const int known = library.FindChord(chord);
    if (known < 0)
        chord.ClearDiagram(); // The one that it has is that of its former name.
    library.GetChord(known, chord);
    symbol.ChangeWithUndo(transaction, chord, symbol.GetAppearance());
}

} // namespace

int FindWrittenShift(CStaff& from, CStaff& to, int voice, const PasteContext& context)
{
    const bool takesInstrument = context.options.structureCopy && !context.options.continuesStaff;
    if (takesInstrument || from.IsPercussion() || to.IsPercussion())
        return 0;
    return from.GetVoiceInstrument(voice).GetTranspose() - to.GetVoiceInstrument(voice).GetTranspose();
}

void KeepSoundingPitch(CEditTransaction& transaction, CStaff& from, CStaff& to, PasteContext& context)
{
    for (const CMeasure* measure : from.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            auto* symbol = chunk->tag == tags::GuitarChord ? context.Find<CGuitarChordChunk>(chunk->GetId()) : nullptr;
            const int semitones = symbol == nullptr ? 0 : FindWrittenShift(from, to, 0, context);
            if (semitones != 0)
                RenameChord(transaction, *measure, *symbol, semitones);
        }
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems()) {
                const int semitones = FindWrittenShift(from, to, stem->GetVoice(), context);
                for (const auto& note : stem->GetNotes()) {
                    auto* copy = semitones == 0 ? nullptr : context.Find<CNoteChunk>(note->GetId());
                    if (copy != nullptr)
                        MoveNote(transaction, *note, *copy, semitones, context);
                }
            }
        }
    }
}

} // namespace vx
