// Undoable edits of beams.

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/SpannerOperations.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

namespace {

// Counted in note positions, from the note nearest to the beam.
constexpr int32_t LeastStepsFromNotes = 5;

// A height carries its staff in the bits of HeightFlags. Heights can be compared or subtracted
// only when these bits agree or have been cleared with OnStaff(height, 0).
int32_t StaffOf(int32_t height) { return height & HeightFlags; }

int32_t OnStaff(int32_t height, int32_t staffFlag) { return (height & ~HeightFlags) | staffFlag; }

// Goes by the stored length, which may disagree with IsStemDown() while a beam holds the stem.
bool IsStoredDown(const CDurationChunk& stem) { return stem.GetSignedLength() <= 0; }

/// Where the stem would end without its beam.
int32_t FreeEndOf(const CDurationChunk& stem)
{
    return stem.GetSignedLength() < 0 ? stem.GetBottom(true) : stem.GetTop(true);
}

/// A beam is measured from a neighbouring staff only when all its stems end there.
int32_t FindStaffOfBeam(const std::vector<CDurationChunk*>& stems, bool down)
{
    int32_t staves = 0;
    for (const CDurationChunk* stem : stems)
        staves |= StaffOf((down ? stem->GetBottomNotePosition() : stem->GetTopNotePosition()) * HeightOfStep);
    return staves == HeightFromStaffBelow || staves == HeightFromStaffAbove ? staves : HeightFromOwnStaff;
}

// Moves the height only away from the notes. With stems up and top notes at 3 and 6, the limits
// are 8 and 11 steps, so a height of 9 steps becomes 11. Notes on another staff are passed over,
// as their heights count from elsewhere.
int32_t KeepClearOfNotes(int32_t height, const std::vector<CDurationChunk*>& stems, bool down)
{
    for (const CDurationChunk* stem : stems) {
        const int32_t nearest = HeightOfStep * (down ? stem->GetBottomNotePosition() - LeastStepsFromNotes
                                                     : stem->GetTopNotePosition() + LeastStepsFromNotes);
        if (StaffOf(nearest) == StaffOf(height))
            height = down ? std::min(height, nearest) : std::max(height, nearest);
    }
    return height;
}

/// Over notes on ledger lines, or under them, it lies within the staff: there nobody could count the lines beneath it.
int32_t ReachIntoStaff(int32_t height, const std::vector<CDurationChunk*>& stems, bool down)
{
    const bool isOnOneStaff = std::all_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        return StaffOf(stem->GetTopNotePosition() * HeightOfStep) == StaffOf(height) &&
               StaffOf(stem->GetBottomNotePosition() * HeightOfStep) == StaffOf(height);
    });
    // Grace notes keep their short stems, and notes on several staves have no common middle to
    // reach for.
    if (!isOnOneStaff || stems.front()->GetGraceKind() != 0)
        return height;
    const int32_t middle = OnStaff(HeightAt(4), StaffOf(height));
    return down ? std::min(height, middle) : std::max(height, middle);
}

/// As far on the other side of the chord as the height is on this one.
int32_t MirrorAtChord(int32_t height, const CDurationChunk& stem)
{
    // In steps, a chord from 4 to 6 with a beam at 12 gives 4 + 6 - 12 = -2: six below the bottom
    // note instead of six above the top one. The staff bits are cleared first, as they would spoil
    // the sum, and put back at the end.
    const int32_t top = OnStaff(stem.GetTopNotePosition() * HeightOfStep, 0);
    const int32_t bottom = OnStaff(stem.GetBottomNotePosition() * HeightOfStep, 0);
    return OnStaff(top + bottom - OnStaff(height, 0), StaffOf(height));
}

/// The length that a stem had on its former side, as far as a printed beam, says nothing about the other side.
void TurnUnderBeam(CEditTransaction& transaction, CDurationChunk& stem)
{
    // Only this tag allows the cast below; other chunks turn by themselves.
    if (stem.tag != tags::Stem)
        return stem.FlipStem(transaction, true);
    auto& chord = static_cast<CStemChunk&>(stem);
    const int32_t length = chord.GetUsualLength();
    chord.ChangeStemHeight(transaction, IsStoredDown(chord) ? length : -length);
}

/// Returns the beam over a chord that does not belong to it, or null.
CBeamChunkData* FindBeamAcross(const CDurationChunk& stem)
{
    // The place has to lie strictly between the outer stems, so a chord at the place of the first
    // or last one is not under the beam.
    const auto placeOf = [](const CDurationChunk& chunk) { return chunk.GetVerticalEvent()->GetBarPositionKey(); };
    for (const CLongChunk* piece : stem.GetMeasure()->GetPieces()) {
        auto* beam = dynamic_cast<CBeamChunkData*>(&piece->GetData());
        if (beam != nullptr && beam->IsValid() && !beam->IsGrace() && beam->GetVoice() == stem.GetVoice() &&
            placeOf(*beam->GetFirstStem()) < placeOf(stem) && placeOf(stem) < placeOf(*beam->GetLastStem()))
            return beam;
    }
    return nullptr;
}

/// A beam that is left with a single stem goes, and gives it its flag back.
void FitOrDelete(CEditTransaction& transaction, CBeamChunkData& beam)
{
    if (beam.IsValid())
        beam.FitToStems(transaction);
    else
        beam.DeleteWithUndo(transaction);
}

} // namespace

// The new beam has no stems yet. They have to be associated before FitToStems() can give it
// heights.
CBeamChunkData& CreateBeam(CEditTransaction& transaction, CStaff& staff)
{
    return static_cast<CBeamChunkData&>(*CLongChunkData::CreateWithUndo(transaction, staff, tags::Beam));
}

// Brings beams in line with what the chord is now. One that suits joins the beam around it; one
// that does not leaves its beam, which is split at that place. If C in A B C D becomes a quarter,
// A and B get a new beam, and D, left alone, loses the old one.
void FitIntoBeams(CEditTransaction& transaction, CDurationChunk& stem)
{
    const bool isGrace = stem.GetGraceKind() != 0;
    const bool hasFlag = stem.GetDurationCode() >= duration::Eighth;
    CBeamChunkData* beam = stem.HasBeam() ? stem.GetBeam() : isGrace ? nullptr : FindBeamAcross(stem);
    if (beam == nullptr)
        return;
    // A copy from before the changes: the search for the next chord and the check of directions
    // below still need all former stems.
    const std::vector<CDurationChunk*> stems = beam->GetStems();
    const bool suits = hasFlag && std::all_of(stems.begin(), stems.end(), [&](const CDurationChunk* other) {
                           return (other->GetGraceKind() != 0) == isGrace;
                       });
    if (suits && stem.HasBeam())
        return;
    if (suits) {
        beam->AssociateWithUndo(transaction, stem);
        return beam->FitToStems(transaction);
    }

    // Noted before any beam changes, because afterwards the stems left without one show their
    // stored direction.
    std::vector<std::pair<CDurationChunk*, bool>> shownDown;
    for (CDurationChunk* other : stems)
        shownDown.emplace_back(other, other->IsStemDown());
    if (stem.HasBeam())
        beam->DeassociateWithUndo(transaction, stem);
    const auto behind = std::find_if(stems.begin(), stems.end(), [&](const CDurationChunk* other) {
        return other->GetVerticalEvent()->GetBarPositionKey() > stem.GetVerticalEvent()->GetBarPositionKey();
    });
    // Asked after the chord has left, since it may have been the first itself. If the next chord
    // is now the first, or there is none, nothing lies on one of the sides and no split is needed.
    CDurationChunk* first = beam->GetFirstStem();
    if (!isGrace && behind != stems.end() && *behind != first) {
        beam->SplitBeforeWithUndo(transaction, **behind);
        // SplitBeforeWithUndo() moves the front part to the new beam, so this is that one, while
        // `beam` keeps the chords behind.
        FitOrDelete(transaction, *first->GetBeam());
    }
    FitOrDelete(transaction, *beam);
    // Under a beam between two staves they point towards it, whatever is stored.
    for (const auto& [other, isDown] : shownDown) {
        // Chords still under a beam are left to it, and those longer than a half have no stem to
        // turn.
        if (!other->HasBeam() && other->GetDurationCode() >= duration::Half && other->IsStemDown() != isDown)
            other->FlipStem(transaction);
    }
}

// Heights

void CBeamChunkData::SetPitchesWithUndo(CEditTransaction& transaction, int32_t start, int32_t end)
{
    // Equal heights run no operation, so fitting a beam that already fits adds nothing to undo.
    if (start != startHeight || end != endHeight)
        transaction.Run<COpBeamPitchEx>(*this, std::pair(start, end));
}

void CBeamChunkData::SetStartPitchWithUndo(CEditTransaction& transaction, int32_t height)
{
    // Both ends have to count from the same staff, so the other end takes over the staff bits and
    // keeps its number.
    SetPitchesWithUndo(transaction, height, OnStaff(endHeight, StaffOf(height)));
}

void CBeamChunkData::SetEndPitchWithUndo(CEditTransaction& transaction, int32_t height)
{
    SetPitchesWithUndo(transaction, OnStaff(startHeight, StaffOf(height)), height);
}

// The first stem decides the side. The outer stems give the two heights; those between them only
// push the beam away from their notes.
void CBeamChunkData::FitToStems(CEditTransaction& transaction)
{
    if (stems.empty() || stems.front()->tag != tags::Stem || stems.back()->tag != tags::Stem)
        return;
    const bool down = IsStoredDown(*stems.front());
    // The last stem has to turn before it is measured, or its free end would lie on the wrong side
    // of the notes.
    if (IsStoredDown(*stems.back()) != down)
        TurnUnderBeam(transaction, *stems.back());

    const int32_t staffFlag = FindStaffOfBeam(stems, down);
    const auto heightAt = [&](const CDurationChunk* stem) {
        // The order matters: the staff is set first, because both later steps compare with heights
        // on that staff.
        return ReachIntoStaff(KeepClearOfNotes(OnStaff(FreeEndOf(*stem), staffFlag), stems, down), stems, down);
    };
    SetPitchesWithUndo(transaction, heightAt(stems.front()), heightAt(stems.back()));
}

void CBeamChunkData::FlipWithUndo(CEditTransaction& transaction)
{
    if (stems.empty())
        return;
    // The stored lengths turn too, so that the next fitting leaves the beam on its new side.
    std::vector<CDurationChunk*> turning;
    // Where the outer stems point different ways, the beam lies between its notes. Then only the
    // heights are mirrored and no stem turns.
    if (stems.front()->IsStemDown() == stems.back()->IsStemDown()) {
        std::copy_if(stems.begin(), stems.end(), std::back_inserter(turning),
                     [&](const CDurationChunk* stem) { return stem->IsStemDown() == IsStemDown(); });
    }
    const int32_t formerRise = std::abs(endHeight - startHeight);
    SetPitchesWithUndo(transaction, MirrorAtChord(startHeight, *stems.front()),
                       MirrorAtChord(endHeight, *stems.back()));
    // Follows the mirroring, and works on a list made before it, as the new heights may change
    // what IsStemDown() says.
    for (CDurationChunk* stem : turning)
        TurnUnderBeam(transaction, *stem);
    // Mirrored at notes that rise, a beam rises far more than they do.
    if (!turning.empty() && std::abs(endHeight - startHeight) > formerRise)
        FitToStems(transaction);
}

// The source has to be a beam, as the cast does not check it. Heights are taken over only if both
// beams have equally many stems and their first ones match in type and stored direction.
void CBeamChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    const auto& model = static_cast<const CBeamChunkData&>(source);
    // The copied notes may have become a voice whose stems point the other way.
    if (stems.empty() || stems.size() != model.stems.size() || stems.front()->tag != model.stems.front()->tag ||
        IsStoredDown(*stems.front()) != IsStoredDown(*model.stems.front())) {
        FitToStems(transaction);
        return;
    }
    // Under another clef the notes stand on other steps.
    const auto stepOf = [](const CBeamChunkData& beam) {
        return OnStaff(beam.stems.front()->GetBottomNotePosition() * HeightOfStep, 0);
    };
    // Measured at the first chord alone: if its bottom note stands at 4 instead of 2, both ends
    // move up by two steps. The staff bits are cleared in the difference, so those of the model
    // stay valid.
    const int32_t shift = stepOf(*this) - stepOf(model);
    SetPitchesWithUndo(transaction, model.startHeight + shift, model.endHeight + shift);
}

// Stems

void CBeamChunkData::MoveStemsToNewBeam(CEditTransaction& transaction, const std::vector<CDurationChunk*>& moved)
{
    // Without this, a split at the edge of the beam would create one with no stems.
    if (moved.empty())
        return;
    CBeamChunkData& other = CreateBeam(transaction, moved.front()->GetMeasure()->GetStaff());
    for (CDurationChunk* stem : moved)
        other.AssociateWithUndo(transaction, *stem);
    other.FitToStems(transaction);
    FitToStems(transaction);
}

void CBeamChunkData::SplitAfterWithUndo(CEditTransaction& transaction, CDurationChunk& stem)
{
    // A stem of this beam is sure to be found, so the step past it stays within the list. It
    // remains here, and those behind it move.
    if (stem.GetBeam() == this)
        MoveStemsToNewBeam(transaction, {std::find(stems.begin(), stems.end(), &stem) + 1, stems.end()});
}

void CBeamChunkData::SplitBeforeWithUndo(CEditTransaction& transaction, CDurationChunk& stem)
{
    // The stem stays in this beam with all behind it; FitIntoBeams() relies on the front part
    // being the one that moves.
    if (stem.GetBeam() == this)
        MoveStemsToNewBeam(transaction, {stems.begin(), std::find(stems.begin(), stems.end(), &stem)});
}

void CBeamChunkData::MergeWithUndo(CEditTransaction& transaction, CBeamChunkData& other)
{
    // Merged with itself, the beam would be deleted at the end.
    if (&other == this)
        return;
    // Loops over a copy, because a stem that joins this beam leaves the list of the other.
    for (CDurationChunk* stem : std::vector(other.stems))
        AssociateWithUndo(transaction, *stem);
    other.DeleteWithUndo(transaction);
}

void CBeamChunkData::ChangeVoiceOfStems(CEditTransaction& transaction, int voice)
{
    // A copy again, as a change of voice may alter the beam's own list during the loop.
    for (CDurationChunk* stem : std::vector(stems))
        stem->ChangeVoice(transaction, voice);
}

void CBeamChunkData::ChangeFixedVoiceOfStems(CEditTransaction& transaction, int voice)
{
    for (CDurationChunk* stem : std::vector(stems)) {
        // Stems that have this voice already are skipped and add no operation.
        if (stem->GetPermanentVoice() != voice)
            transaction.Run<COpDurationChunkPermanentVoice>(*stem, voice);
    }
}

} // namespace vx
