// What a note sounds. Nothing of it is kept: each answer is found in the measure as it is now, so no edit of a clef, a
// key, a neighbour or a staff can leave it out of date.

#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>

namespace vx {

namespace {

bool HasPitches(const CClefChunk& clef)
{
    return clef.GetKind() != CClefChunk::Percussion && clef.GetKind() != CClefChunk::Tablature;
}

// Gives -1 under a clef without pitches. Callers must deal with that before they use the step as
// an index.
int32_t DiatonicStepAt(const CVerticalEventChunk& event, int32_t notePosition)
{
    const CClefChunk& clef = event.GetClefForStaff(notePosition);
    return HasPitches(clef) ? clef.PositionToStep(StepOf(notePosition)) : -1;
}

int AlterationByKey(const CMeasure& measure, int32_t diatonicStep)
{
    CKeySignatureChunk::Alterations steps = {};
    if (measure.GetKeySignature() != nullptr)
        measure.GetKeySignature()->FillAccidentals(steps);
    // The step must not be negative, as the remainder would be too. Step 38, the F above middle C,
    // reads entry 3. Without a key signature the entries are all 0.
    return steps[diatonicStep % StepsInOctave];
}

/// Finds the last accidental that one staff shows for a diatonic step, up to and in an event.
class AccidentalSearch
{
public:
    // Two measures matter here: shownIn is the one on whose staff an accidental must appear, while
    // LookAt is given the one that holds the notes. The search keeps references, so it must not
    // outlive its arguments.
    AccidentalSearch(const CVerticalEventChunk& end, const CMeasure& shownIn, int32_t diatonicStep,
                     const CNoteChunk* ignored)
        : end(end), shownIn(shownIn), diatonicStep(diatonicStep), ignored(ignored)
    {}

    /// Looks at those notes of a measure that stand on the staff.
    void LookAt(const CMeasure& measure)
    {
        const auto& chunks = measure.GetChunks();
        // Relies on the chunks being sorted by position. The result lies behind those at the
        // event's own position, so they are included.
        auto last =
            std::upper_bound(chunks.begin(), chunks.end(), end.GetPosition(),
                             [](int32_t position, const auto& chunk) { return position < chunk->GetPosition(); });
        // In the event's own measure, chunks at the same position but after the event do not
        // count. In a measure of another staff there is no such order to go by, and all at that
        // position stay in.
        while (&measure == end.GetMeasure() && last != chunks.begin() && std::prev(last)->get() != &end)
            --last;
        // From the end, as the last one holds: even in a bar of thousands of notes it is not far.
        bool found = false;
        while (!found && last != chunks.begin()) {
            // What an earlier call found limits this one. After a sharp at position 480 in another
            // measure, a natural at 480 here still replaces it, but one at 240 is not reached.
            // Among equal places the measure looked at last therefore wins.
            const CMeasureChunk& chunk = **--last;
            if (chunk.GetPosition() < foundAt)
                return;
            found = chunk.tag == tags::VerticalEvent && LookAt(static_cast<const CVerticalEventChunk&>(chunk));
        }
    }

    // Stays empty until an accidental is found, which sets it apart from a natural, whose value is
    // 0.
    std::optional<int> alteration;

private:
    bool LookAt(const CVerticalEventChunk& event)
    {
        // The loops go on after a match, so if several notes of the event qualify, the last in
        // order of voice and chord decides.
        bool found = false;
        for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
            const CDurationChunk* chunk = event.GetVoiceChunk(voice);
            const auto* stem =
                chunk != nullptr && chunk->tag == tags::Stem ? static_cast<const CStemChunk*>(chunk) : nullptr;
            if (stem == nullptr || !stem->HasAccidentals())
                continue;
            for (const auto& note : stem->GetNotes()) {
                const std::optional<int> written = CNoteChunk::AlterationOf(note->GetAccidental());
                // An accidental that AlterationOf gives nothing for, such as one in parentheses,
                // is passed over. The staff is checked for each note, since a chord can have notes
                // on two staves.
                if (written && note.get() != ignored && event.GetMeasureForStaff(note->GetPosition()) == &shownIn &&
                    DiatonicStepAt(event, note->GetPosition()) == diatonicStep) {
                    alteration = written;
                    foundAt = event.GetPosition();
                    found = true;
                }
            }
        }
        return found;
    }

    const CVerticalEventChunk& end;
    const CMeasure& shownIn;
    const int32_t diatonicStep;
    const CNoteChunk* const ignored;
    int32_t foundAt = std::numeric_limits<int32_t>::min();
};

} // namespace

// What is in force at an event

CMeasure* CVerticalEventChunk::GetMeasureForStaff(int32_t notePosition) const
{
    CMeasure* own = GetMeasure();
    if (own == nullptr || StaffFlagOf(notePosition) == PositionOnOwnStaff)
        return own;
    // The flag in the position picks the direction. Without a suitable neighbour the note falls
    // back on its own measure, so the result is null only for an event outside a measure.
    CMeasure* other =
        FindNeighbourForNotes(*own, StaffFlagOf(notePosition) == PositionOnStaffAbove ? &CMeasure::GetPrevStaffMeasure
                                                                                      : &CMeasure::GetNextStaffMeasure);
    return other == nullptr ? own : other;
}

const CClefChunk& CVerticalEventChunk::GetClefForStaff(int32_t notePosition) const
{
    // Static because a reference is returned: it has to live on after the call. It serves events
    // without a measure and places where no clef is found.
    static const CClefChunk treble(0);
    const CMeasure* shownIn = GetMeasureForStaff(notePosition);
    const CClefChunk* clef = shownIn == nullptr ? nullptr : shownIn->GetClefAt(GetPosition());
    return clef == nullptr ? treble : *clef;
}

int CVerticalEventChunk::GetAlterationAt(int32_t notePosition, const CNoteChunk* ignored) const
{
    const CMeasure* shownIn = GetMeasureForStaff(notePosition);
    const int32_t step = DiatonicStepAt(*this, notePosition);
    if (shownIn == nullptr || step < 0)
        return 0;
    AccidentalSearch search(*this, *shownIn, step, ignored);
    // Measures of other staves come first and the staff's own last, so that at equal positions its
    // own accidentals prevail. Only those with notes on a foreign staff can contribute.
    ForEachNeighbourWithNotesOn(*shownIn, [&](const CMeasure& other) {
        if (other.HasNotesElsewhere())
            search.LookAt(other);
    });
    search.LookAt(*shownIn);
    // The key signature is that of the staff where the note is shown, which need not be the staff
    // it belongs to.
    return search.alteration ? *search.alteration : AlterationByKey(*shownIn, step);
}

// Notes

uint8_t CNoteChunk::AccidentalOf(int alteration)
{
    constexpr uint8_t Accidentals[] = {DoubleFlat, Flat, Natural, Sharp, DoubleSharp};
    // There is no range check: -2 gives index 0 and 2 gives index 4, and the caller must stay
    // within that.
    return Accidentals[alteration + 2];
}

std::optional<int> CNoteChunk::AlterationOf(uint8_t code)
{
    constexpr uint8_t UnusedBit = 0x01;
    // The parentheses bit is left in on purpose, so that it matches no case. A sharp with
    // Editorial, 0x82, becomes 0x80 and gives 1, while 0x84 gives nothing, and so does
    // NoAccidental.
    switch (code & ~(UnusedBit | Editorial)) {
    case DoubleFlat:
        return -2;
    case Flat:
        return -1;
    case Natural:
        return 0;
    case Sharp:
        return 1;
    case DoubleSharp:
        return 2;
    default:
        return std::nullopt;
    }
}

int32_t CNoteChunk::ComputeDiatonicStep() const
{
    // Turns the -1 of an unpitched clef into 0, which FindSameNote takes to mean that there is no
    // step to compare.
    return GetVerticalEvent() == nullptr ? 0 : std::max(DiatonicStepAt(*GetVerticalEvent(), position), 0);
}

bool CNoteChunk::KeepsNameOfTie() const
{
    const CNoteChunk& first = GetFirstOfChain();
    // Octaves are allowed: steps 36 and 43 differ by 7 and keep the name. From D to E the
    // difference is 1, so the second note has a name of its own. The first note of a chain gives
    // false.
    return &first != this && (ComputeDiatonicStep() - first.ComputeDiatonicStep()) % StepsInOctave == 0;
}

int CNoteChunk::ComputeAlteration() const
{
    const CNoteChunk& first = KeepsNameOfTie() ? GetFirstOfChain() : *this;
    if (const std::optional<int> written = AlterationOf(first.accidental))
        return *written;
    // The search starts at the event of the first note, not of this one. Accidentals written in
    // between thus cannot change a note that is being held.
    return first.GetVerticalEvent() == nullptr ? 0 : first.GetVerticalEvent()->GetAlterationAt(first.position);
}

bool CNoteChunk::KeepsPitchInto(const CNoteChunk& next) const
{
    const std::optional<int> written = AlterationOf(next.accidental);
    return !written || *written == ComputeAlteration();
}

int CNoteChunk::GetMidiKey() const
{
    const CNoteChunk& first = GetFirstOfChain();
    // Position and accidental both come from the first note, so all notes of a chain give the same
    // key.
    return first.ComputeMidiKey(first.position, first.accidental);
}

int CNoteChunk::GetMidiKeyWith(int alteration) const
{
    const CNoteChunk& first = GetFirstOfChain();
    // The alteration fits the first note only if both share a name. For a D sharp tied to an E
    // flat, -1 applied to the D would give 61 instead of 63, so there the key is worked out from
    // scratch.
    return &first == this || KeepsNameOfTie() ? first.FindMidiKey(first.position, alteration) : GetMidiKey();
}

// To be called while the note is still in its measure: without an event the step would be stored
// as 0.
void CNoteChunk::StorePitch()
{
    CNoteBaseChunk::StorePitch();
    storedStep = static_cast<int8_t>(ComputeDiatonicStep());
    storedAlteration = static_cast<int8_t>(ComputeAlteration());
}

int CNoteChunk::ComputeMidiKey(int32_t otherPosition, uint8_t otherAccidental) const
{
    return FindMidiKey(otherPosition, AlterationOf(otherAccidental));
}

int CNoteChunk::FindMidiKey(int32_t otherPosition, std::optional<int> alteration) const
{
    constexpr int HighestKey = 127;
    // Without a measure there is no clef or key to ask, so the stored key answers.
    if (GetMeasure() == nullptr)
        return storedKey;
    const CVerticalEventChunk& event = *GetVerticalEvent();
    // A position without a staff flag is meant on the staff where the note stands now. One with a
    // flag keeps it.
    if ((otherPosition & PositionFlags) == 0)
        otherPosition |= StaffFlagOf(position);

    // The drum map decides alone here, and an alteration has no effect. It is asked with the flag
    // of the own staff, whichever staff the note is shown on.
    if (event.GetClefForStaff(otherPosition).GetKind() == CClefChunk::Percussion) {
        const CMeasure& measure = *event.GetMeasureForStaff(otherPosition);
        return measure.GetStaff().GetDrumSetMap().KeyForPosition(measure.GetVisibleLineCount(),
                                                                 PositionOnOwnStaff + StepOf(otherPosition));
    }
    const int32_t step = DiatonicStepAt(event, otherPosition);
    if (step < 0)
        return 0;
    // The octave shift changes only what sounds; accidentals are looked up at the written
    // position. Step 38 gives 65, and 66 with a sharp; shifted up one octave it is step 45, which
    // gives 77 and 78.
    const int key = KeyOfDiatonicStep(step + StepsInOctave * GetStem()->GetOctaveShift()) +
                    (alteration ? *alteration : event.GetAlterationAt(otherPosition));
    // Extreme clefs, shifts and accidentals can lead beyond the range of keys, so the result is
    // held at its ends.
    return std::clamp(key, 0, HighestKey);
}

} // namespace vx
