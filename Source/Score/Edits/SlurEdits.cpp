// Undoable edits of slurs.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkedSpannerOperations.h"
#include "Score/Staff.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vx {

namespace {

/// Tells the function where the shorter slurs under this one pass through the measure.
void CollectInnerSlurs(const CSlurChunkData& outer, const CMeasure& measure, bool below, const AddObstacle& add)
{
    // A slur counts as an inner one when its first and last covered notes are both among these, so
    // one that sticks out at either end is no obstacle.
    const std::vector<CDurationChunk*>& stems = outer.GetCovered();
    const auto covers = [&](const CDurationChunk* stem) {
        return std::find(stems.begin(), stems.end(), stem) != stems.end();
    };
    for (const auto& spanner : measure.GetStaff().GetSpanners()) {
        const auto* slur = spanner->tag == tags::Slur ? static_cast<const CSlurChunkData*>(spanner.get()) : nullptr;
        // Fewer covered notes are required, not just no more. This leaves out the outer slur
        // itself, which is in the same list, and keeps two slurs over the same notes from pushing
        // each other away. The sign of the first control point tells the side, negative being
        // below, and only slurs on the asked side matter.
        if (slur == nullptr || slur->IsHidden() || slur->GetCovered().empty() ||
            slur->GetCovered().size() >= stems.size() ||
            (slur->GetPoints()[CSlurChunkData::FirstControl].y < 0) != below || !covers(slur->GetCovered().front()) ||
            !covers(slur->GetCovered().back()))
            continue;
        for (const auto& piece : slur->GetPieces()) {
            const CLongChunk::Extent& stretch = piece->GetExtent();
            for (const int quarter : {1, 2, 3}) {
                // Three samples stand for the whole arc: a piece from x 100 to 500 is measured at
                // 200, 300 and 400. These are places in the measure, whereas SlurHeightAt wants
                // the distance from the start of the slur, so the length of the pieces before this
                // one is added.
                const int32_t x = stretch.startX + (stretch.endX - stretch.startX) * quarter / 4;
                const double height =
                    SlurHeightAt(slur->GetPoints(), slur->GetTotalLength(), stretch.lengthBefore + x - stretch.startX);
                // Other measures are asked about on their own, so only points in this one are
                // told. The obstacle lies one step beyond the inner slur, which leaves a gap
                // between the two curves.
                if (piece->GetMeasure() == &measure)
                    add(x, int32_t(height) + (below ? -HeightOfStep : HeightOfStep));
            }
        }
    }
}

} // namespace

// The slur belongs to the staff of the start's measure, and its two markers are made along with
// it.
CSlurChunkData& CreateSlur(CEditTransaction& transaction, MeasurePosition start, MeasurePosition end)
{
    return static_cast<CSlurChunkData&>(*CLongChunkData::CreateWithUndo(transaction, tags::Slur, 0, start, end));
}

void CSlurChunkData::ChangeSlurProperties(CEditTransaction& transaction, int percent, bool on)
{
    const EditLevel level(transaction, undo::SlurProperties);
    transaction.Run<COpSlurExtendDurationValue>(*this, std::pair(percent, on));
}

/// A copy over notes that stand higher or lower, as under another clef, moves with them.
void CSlurChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CArcChunkData::CopyAttributesWithUndo(transaction, source);
    const auto& model = static_cast<const CSlurChunkData&>(source);
    ChangeSlurProperties(transaction, model.GetExtendDuration(), !model.IsExtendOff());

    // The covered notes of the copy are read from here on, so its pieces are rebuilt first, as in
    // PlaceSlur.
    RebuildPieces();
    const auto firstStep = [](const CSlurChunkData& slur) {
        return StepOf(slur.GetCovered().front()->GetBottomNotePosition());
    };
    // The lowest notes of the two first chords are compared. If the copy begins two steps higher
    // than its model, the rise is 2 * HeightOfStep. Without notes under both slurs there is
    // nothing to compare, and the heights are taken over unchanged.
    const bool bothCover = !GetCovered().empty() && !model.GetCovered().empty();
    const int32_t rise = bothCover ? (firstStep(*this) - firstStep(model)) * HeightOfStep : 0;
    // Only the ends hold heights on the staff. The control points hold a bend whose sign is the
    // side of the slur, so adding the rise to them would change the curve and might turn it over.
    for (const size_t index : {Start, FirstControl, SecondControl, End}) {
        const CPoint point = model.points[index];
        SetPointWithUndo(transaction, index, {point.x, point.y + (index == Start || index == End ? rise : 0)});
    }
    // A note that stood on the staff of the other hand may have come home.
    const auto isElsewhere = [&](size_t index, const CDurationChunk* stem) {
        return !IsOwnHeight(CompleteHeight(points[index].y)) && stem->IsAllOnOwnStaff();
    };
    // An end whose height refers to another staff is of no use once its chord stands wholly on its
    // own one. The copied shape is then given up, and the slur is placed anew on the side that the
    // model has.
    if (bothCover && (isElsewhere(Start, GetCovered().front()) || isElsewhere(End, GetCovered().back())))
        PlaceSlur(transaction, model.IsBelow());
}

// The marker goes just outside the nearest event that has notes of the slur's voice, so that the
// slur covers it. Rests do not count, and in a measure without such notes the marker stays where
// it is.
void CSlurChunkData::BringEndToNote(CEditTransaction& transaction, CLongChunkEnd& marker)
{
    const auto distanceOf = [&](const CVerticalEventChunk* event) {
        return std::abs(event->GetPosition() - marker.GetPosition());
    };
    const CVerticalEventChunk* nearest = nullptr;
    for (const CVerticalEventChunk* event : marker.GetMeasure()->CollectVerticalEvents()) {
        const std::vector<CDurationChunk*> voices = event->CollectVoices();
        const bool hasNotes = std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* chunk) {
            return chunk->HoldsNotes() && (voice == AllVoices || voice == chunk->GetVoice());
        });
        // Of two events at the same distance, the one collected first wins, as the comparison is
        // strict.
        if (hasNotes && (nearest == nullptr || distanceOf(event) < distanceOf(nearest)))
            nearest = event;
    }
    if (nearest == nullptr)
        return;
    // A marker is only ever moved outwards. With the nearest note at 100, a start marker at 105
    // goes to 99 and an end marker at 95 goes to 101, but a start marker at 90 already lies before
    // the note and stays.
    const int32_t place = nearest->GetPosition() + (marker.IsStartMarker() ? -1 : 1);
    if (marker.IsStartMarker() ? marker.GetPosition() > place : marker.GetPosition() < place)
        marker.MoveToMeasure(transaction, *marker.GetMeasure(), place);
}

void CSlurChunkData::PlaceSlur(CEditTransaction& transaction, bool below)
{
    constexpr int32_t Distance = 2 * HeightOfStep;
    RebuildPieces();
    if (GetCovered().empty())
        return;
    // An end stands two steps off the chord, or one step beyond the edge that FindEdgeUnderSlur
    // reports, whichever is farther out. For a chord that is partly on another staff, only the
    // first of the two is used.
    const auto heightAt = [&](const CDurationChunk* stem) {
        const CVerticalEventChunk& event = *stem->GetVerticalEvent();
        // A beam from a file may lack the flag of its staff, which a slur gets whenever it is read, as by an undo.
        const int32_t height = CompleteHeight(below ? event.GetBottom() - Distance : event.GetTop() + Distance);
        if (!stem->IsAllOnOwnStaff())
            return height;
        const int32_t beyondMarks = FindEdgeUnderSlur(*stem, below) + (below ? -HeightOfStep : HeightOfStep);
        return below ? std::min(height, beyondMarks) : std::max(height, beyondMarks);
    };
    // The order matters: NormaliseHeights reads the side from the signs of the control points and
    // the rise from the two ends, and BendOverNotes then judges the curve that results from both.
    SetDirection(transaction, !below);
    SetEndHeight(transaction, true, heightAt(GetCovered().front()));
    SetEndHeight(transaction, false, heightAt(GetCovered().back()));
    NormaliseHeights(transaction);
    BendOverNotes(transaction, below);
}

/// The usual shape suits a few notes. Over a phrase, marks or another slur it bends as far as these ask for.
void CSlurChunkData::BendOverNotes(CEditTransaction& transaction, bool below)
{
    constexpr int32_t LongSlur = 20; // staff spaces
    if (!std::all_of(GetCovered().begin(), GetCovered().end(), [](auto* stem) { return stem->IsAllOnOwnStaff(); }))
        return; // The distance between two staves is unknown here.
    // The extents of the pieces and the total length are used below to place obstacles along the
    // slur, so the layout has to be up to date.
    LayoutPieces();
    const auto collect = [&](const CMeasure& measure, const AddObstacle& add) {
        CollectSlurObstacles(*this, measure, below, add);
        CollectInnerSlurs(*this, measure, below, add);
    };
    const auto bend = [&](const std::array<CPoint, 4>& shape) {
        for (const size_t index : {Start, FirstControl, SecondControl, End})
            SetPointWithUndo(transaction, index, shape[index]);
    };
    // If this yields a shape, it is final: the checks below, including those for signs, are for
    // the other slurs.
    if (const auto halves = ShapeSlurOverLineEnd(*this, below, collect))
        return bend(*halves);
    std::vector<SlurObstacle> obstacles;
    std::vector<SlurSign> signs;
    for (const auto& piece : GetPieces()) {
        const CLongChunk::Extent& stretch = piece->GetExtent();
        collect(*piece->GetMeasure(), [&](int32_t x, int32_t height) {
            // Obstacles are measured from the start of the slur. In a piece that begins at x 50
            // with a length of 300 before it, an obstacle at x 80 lies at 330.
            obstacles.push_back({double(stretch.lengthBefore + x - stretch.startX), double(height)});
        });
        CollectSlurSigns(*this, *piece->GetMeasure(), [&](int32_t left, int32_t right, Extent extent) {
            const int32_t before = stretch.lengthBefore - stretch.startX;
            signs.push_back({double(before + left), double(before + right), double(extent.top), double(extent.bottom)});
        });
    }
    const int32_t space = GetCovered().front()->GetMeasure()->GetRowLineSpacing();
    const bool crossesSign = std::any_of(
        signs.begin(), signs.end(), [&](const SlurSign& sign) { return CrossesSign(points, GetTotalLength(), sign); });
    // The shape from NormaliseHeights is kept only if all three hold: the slur is shorter than 20
    // staff spaces, it clears the obstacles and it crosses no sign.
    if (GetTotalLength() < LongSlur * space && ClearsObstacles(points, GetTotalLength(), below, obstacles) &&
        !crossesSign)
        return;
    bend(ShapeSlur(GetTotalLength(), space, below, points[Start].y, points[End].y, obstacles, signs));
}

void CArcChunkData::SetDirection(CEditTransaction& transaction, bool up)
{
    // The size of the bend stays, and only its sign follows the side.
    for (const size_t index : {FirstControl, SecondControl})
        SetPointWithUndo(transaction, index, {points[index].x, std::abs(points[index].y) * (up ? 1 : -1)});
}

void CArcChunkData::SetEndHeight(CEditTransaction& transaction, bool start, int32_t height)
{
    const size_t index = start ? Start : End;
    SetPointWithUndo(transaction, index, {points[index].x, height});
}

void CArcChunkData::NormaliseHeights(CEditTransaction& transaction)
{
    constexpr int32_t LevelBend = 2 * HeightOfStep;
    constexpr int32_t SlightBend = 375;
    constexpr int32_t LargestRise =
        40 * HeightOfStep; // The heights of two staves differ by far more than they lie apart.
    // The limit also bounds the bend below, which is three quarters of the rise and so at most 30
    // * HeightOfStep.
    const int32_t rise = std::clamp(points[End].y - points[Start].y, -LargestRise, LargestRise);
    const auto signOf = [&](size_t index) { return points[index].y < 0 ? -1 : 1; };

    // With nearly level ends both control points bend alike, each on the side that it already has.
    int32_t first = LevelBend * signOf(FirstControl);
    int32_t second = LevelBend * signOf(SecondControl);
    // For a slur above that rises by 4 * HeightOfStep, the start is the inner end: its control
    // point gets 3 * HeightOfStep and the other one 375. If the same slur falls, the two values
    // change places. Both take the sign of the first control point here.
    if (std::abs(rise) >= LevelBend) {
        // The end that lies further inside the curve bends more.
        const int sign = signOf(FirstControl);
        const int32_t strongBend = 3 * std::abs(rise) / 4;
        const bool startIsInside = rise * sign > 0;
        first = sign * (startIsInside ? strongBend : SlightBend);
        second = sign * (startIsInside ? SlightBend : strongBend);
    }
    SetPointWithUndo(transaction, FirstControl, {points[FirstControl].x, first});
    SetPointWithUndo(transaction, SecondControl, {points[SecondControl].x, second});
}

} // namespace vx
