/*
 * Names the objects of a score by ids and finds them again, so that an operation can hold a path
 * instead of a pointer. The To overloads build on one another from the part inwards, and
 * FindObject takes the same levels back down to the object. Both must agree on which field holds
 * which id, because chunk means something else with a measure, a staff, a bar or only a part
 * before it. TellChanged cuts a path down to its measure, staff, bar or barline and reports that
 * to the MIDI link.
 */
#include "Score/Operations/ScoreAtomOperation.h"

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <tuple>

namespace vx {

void CScoreAtomOperation::Bind(CScoreDocument& document) { score = &document.GetScore(); }

// Naming objects

ScoreIdPath ScoreIdPath::To(const CPart& part)
{
    ScoreIdPath path;
    path.part = part.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CSystem& bar)
{
    ScoreIdPath path = To(bar.GetPart());
    path.bar = bar.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CStaff& staff)
{
    ScoreIdPath path = To(staff.GetPart());
    path.staff = staff.GetId();
    return path;
}

// The bar and the staff are both on the path. FindObject takes the measure from the bar, while
// TellChanged falls back on the staff when the measure is gone.
ScoreIdPath ScoreIdPath::To(const CMeasure& measure)
{
    ScoreIdPath path = To(measure.GetSystem());
    path.staff = measure.GetStaff().GetId();
    path.measure = measure.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CMeasureChunk& chunk)
{
    ScoreIdPath path = To(*chunk.GetMeasure());
    path.chunk = chunk.GetId();
    return path;
}

// The stem must stand in a vertical event already, since the path begins with that event's path.
ScoreIdPath ScoreIdPath::To(const CDurationChunk& chunk)
{
    ScoreIdPath path = To(*chunk.GetVerticalEvent());
    path.subChunk = chunk.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CNoteBaseChunk& note)
{
    ScoreIdPath path = To(*note.GetStem());
    path.subSubChunk = note.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CKeySignatureChunk& signature)
{
    ScoreIdPath path = To(*signature.GetFirstMeasure());
    path.chunk = signature.GetId();
    return path;
}

// Staff and measure stay 0, so FindObject looks for the id at the bar. A key signature's path
// leads through its first measure instead.
ScoreIdPath ScoreIdPath::To(const CTimeSignatureChunk& signature)
{
    ScoreIdPath path = To(*signature.GetFirstBar());
    path.chunk = signature.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CArpeggioChunk& arpeggio)
{
    ScoreIdPath path = To(*arpeggio.GetVerticalEvent());
    path.subChunk = arpeggio.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CBarlineChunk& barline)
{
    ScoreIdPath path = To(*barline.GetPart());
    path.chunk = barline.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::To(const CJumpChunk& jump)
{
    ScoreIdPath path = To(*jump.GetBarline());
    path.subChunk = jump.GetId();
    return path;
}

// The bar stays 0: a spanner belongs to its staff, and its id stands in chunk without a measure.
ScoreIdPath ScoreIdPath::To(const CLongChunkData& spanner)
{
    ScoreIdPath path = To(*spanner.GetStaff());
    path.chunk = spanner.GetId();
    return path;
}

ScoreIdPath ScoreIdPath::ToAnchor(const CScoreObject& anchor)
{
    if (const auto* note = dynamic_cast<const CNoteBaseChunk*>(&anchor))
        return To(*note);
    if (const auto* stem = dynamic_cast<const CDurationChunk*>(&anchor))
        return To(*stem);
    const auto* marker = dynamic_cast<const CMeasureChunk*>(&anchor);
    return marker == nullptr ? ScoreIdPath() : To(*marker);
}

// Compares the same seven ids that Hash mixes. An id left out here but not there would give equal
// paths different hashes.
bool operator==(const ScoreIdPath& a, const ScoreIdPath& b)
{
    const auto ids = [](const ScoreIdPath& path) {
        return std::tie(path.part, path.bar, path.staff, path.measure, path.chunk, path.subChunk, path.subSubChunk);
    };
    return ids(a) == ids(b);
}

size_t ScoreIdPath::Hash(size_t seed) const
{
    // Multiplying before each id is mixed in makes the order count: from seed 0, the ids 1, 2 give
    // 1 * LargePrime ^ 2 after two steps, and 2, 1 give 2 * LargePrime ^ 1. The cast to unsigned
    // keeps a negative id from filling the upper half of a 64-bit seed with ones.
    constexpr size_t LargePrime = 0x100000001B3;
    for (const int32_t id : {part, bar, staff, measure, chunk, subChunk, subSubChunk})
        seed = seed * LargePrime ^ static_cast<uint32_t>(id);
    return seed;
}

// The first case that finds its object ends the search. For part 1, bar 2, staff 3, measure 4, a
// measure that is gone leads to StaffChanged for staff 3. A path that names only a part, or the
// score, tells nothing.
void ScoreIdPath::TellChanged(CScore& score) const
{
    // The path is cut off after the measure, so the measure is found even when the element named
    // behind it has been deleted.
    if (auto* changedMeasure = measure == 0 ? nullptr : ScoreIdPath{part, bar, staff, measure}.Find<CMeasure>(score)) {
        IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *changedMeasure);
    }
    else if (const auto* spanner = staff == 0 || chunk == 0 ? nullptr : Find<CLongChunkData>(score)) {
        // A spanner is told through the measures of all its pieces, as it has no measure of its
        // own on the path.
        for (const auto& piece : spanner->GetPieces())
            IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *piece->GetMeasure());
    }
    else if (auto* changedStaff = staff == 0 ? nullptr : ScoreIdPath{part, 0, staff}.Find<CStaff>(score)) {
        // The bar is left out of this path, so the staff is found even when the bar is gone.
        IScoreMidiLink::Tell(&IScoreMidiLink::StaffChanged, *changedStaff);
    }
    else if (auto* changedBar = ScoreIdPath{part, bar}.Find<CSystem>(score)) {
        IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *changedBar);
    }
    else if (const auto* barline = ScoreIdPath{part, 0, 0, 0, chunk}.Find<CBarlineChunk>(score)) {
        // The jump id is left out, so a jump counts as a change of its barline. A barline may lack
        // a bar on one side.
        for (CSystem* neighbour : {barline->GetPrecedingBar(), barline->GetFollowingBar()}) {
            if (neighbour != nullptr)
                IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *neighbour);
        }
    }
}

// Finding them

CScoreObject* ScoreIdPath::FindObject(CScore& score) const
{
    if (part == 0)
        return &score;
    const CPart* foundPart = score.FindPartById(part);
    if (foundPart == nullptr)
        return nullptr;
    CSystem* foundBar = bar == 0 ? nullptr : foundPart->FindBarById(bar);
    CStaff* foundStaff = staff == 0 ? nullptr : foundPart->FindStaffById(staff);
    // Only a level that is not 0 has to exist; one missing bar or staff makes the whole path fail.
    if ((bar != 0 && foundBar == nullptr) || (staff != 0 && foundStaff == nullptr))
        return nullptr;

    if (measure != 0) {
        // A measure is looked up in its bar, so a path with a measure but no bar finds nothing.
        CMeasure* foundMeasure = foundBar == nullptr ? nullptr : foundBar->FindMeasureById(measure);
        if (foundMeasure == nullptr || chunk == 0)
            return foundMeasure;
        CChunk* found = foundMeasure->FindChunkById(chunk);
        // A level of 0 is skipped, and once a child is missing the result stays null.
        for (const int32_t child : {subChunk, subSubChunk}) {
            if (found != nullptr && child != 0)
                found = found->FindChild(child);
        }
        return found;
    }
    // The bar wins when the path names both a bar and a staff. The part is looked up once more
    // because foundPart is const.
    if (chunk == 0)
        return foundBar != nullptr     ? static_cast<CScoreObject*>(foundBar)
               : foundStaff != nullptr ? static_cast<CScoreObject*>(foundStaff)
                                       : score.FindPartById(part);
    if (foundStaff != nullptr)
        return foundStaff->FindLongChunkData(chunk);
    // The bar's current time signature must have the id asked for; another one that has taken its
    // place is not returned.
    if (foundBar != nullptr) {
        CTimeSignatureChunk* signature = foundBar->GetTimeSignature().get();
        return signature != nullptr && signature->GetId() == chunk ? signature : nullptr;
    }
    CBarlineChunk* barline = foundPart->FindBarlineById(chunk);
    if (barline == nullptr || subChunk == 0)
        return barline;
    return barline->FindJump(subChunk);
}

} // namespace vx
