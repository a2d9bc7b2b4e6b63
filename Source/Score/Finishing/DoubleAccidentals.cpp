/*
 * Questions double accidentals that nothing around them supports. For each one,
 * DoubtDoubleAccidentals asks whether the key already alters that step, whether a double sharp
 * leads to a raised step, and whether the single accidental stood on the step shortly before. One
 * such reason is enough to leave the note alone. Otherwise a double flat becomes a flat through
 * the transaction, and for either sign the measure is marked as doubtful.
 */
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

// The bar itself is distance 0, so up to five bars are searched.
constexpr int LongestMemory = 4; // bars

std::vector<CNoteChunk*> NotesOf(const CMeasure& measure)
{
    std::vector<CNoteChunk*> notes;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
        for (CNoteBaseChunk* each : event->CollectNotes())
            if (auto* note = dynamic_cast<CNoteChunk*>(each))
                notes.push_back(note);
    return notes;
}

// Looks through the measures of all staves, in any octave: steps 9 and 16 both come down to 2. The
// caller must pass a step that is already reduced in this way. In the bar itself, notes after the
// doubted one count too.
bool IsLoweredOrRaisedBefore(const CSystem& place, int step, uint8_t accidental)
{
    const CSystem* bar = &place;
    for (int distance = 0; bar != nullptr && distance <= LongestMemory; ++distance, bar = bar->GetPrevSystem())
        for (const auto& measure : bar->GetMeasures())
            for (const CNoteChunk* note : NotesOf(*measure))
                if (note->GetAccidental() == accidental && note->ComputeDiatonicStep() % StepsInOctave == step)
                    return true;
    return false;
}

} // namespace

// F double sharp beside G sharp is the pattern: keys 67 and 68, one step and one key apart, the
// upper note raised by one. The other note may stand anywhere in the measure, before or after, or
// be the first of the next measure.
bool LeadsToRaisedStep(const CNoteChunk& note)
{
    std::vector<CNoteChunk*> notes = NotesOf(*note.GetMeasure());
    if (const CMeasure* next = note.GetMeasure()->GetNextSystemMeasure())
        if (const std::vector<CNoteChunk*> later = NotesOf(*next); !later.empty())
            notes.push_back(later.front());
    return std::any_of(notes.begin(), notes.end(), [&](const CNoteChunk* other) {
        return other->ComputeDiatonicStep() == note.ComputeDiatonicStep() + 1 && other->ComputeAlteration() == 1 &&
               other->GetMidiKey() == note.GetMidiKey() + 1;
    });
}

void DoubtDoubleAccidentals(CEditTransaction& transaction, const CSystemManager& manager)
{
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures()) {
            // Without a key signature all steps stay at zero, so the key supports no double
            // accidental.
            CKeySignatureChunk::Alterations inKey = {};
            if (measure->GetKeySignature() != nullptr)
                measure->GetKeySignature()->FillAccidentals(inKey);
            for (CNoteChunk* note : NotesOf(*measure)) {
                const bool isFlat = note->GetAccidental() == CNoteChunk::DoubleFlat;
                if (!isFlat && note->GetAccidental() != CNoteChunk::DoubleSharp)
                    continue;
                const int step = note->ComputeDiatonicStep() % StepsInOctave;
                const bool isInKey = isFlat ? inKey[step] < 0 : inKey[step] > 0;
                if (isInKey || (!isFlat && LeadsToRaisedStep(*note)) ||
                    IsLoweredOrRaisedBefore(*bar, step, isFlat ? CNoteChunk::Flat : CNoteChunk::Sharp))
                    continue;
                // A double sharp keeps its sign; only the mark on the measure tells of the doubt.
                if (isFlat)
                    note->SetAccidentalWithUndo(transaction, CNoteChunk::Flat);
                measure->SetDoubtful();
            }
        }
}

} // namespace vx
