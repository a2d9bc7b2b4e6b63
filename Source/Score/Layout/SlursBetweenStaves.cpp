#include "Score/Layout/SlursBetweenStaves.h"

#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/SlurWay.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <set>
#include <vector>

namespace vx {

namespace {

/// Returns the measure of this one or a neighbour that shows notes with the flag; null when there is none.
const CMeasure* FindShownMeasure(const CMeasure& measure, int32_t staffFlag)
{
    switch (staffFlag) {
    case PositionOnStaffAbove:
        return FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure);
    case PositionOnStaffBelow:
        return FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure);
    default:
        return &measure;
    }
}

/// Brings heights on the neighbouring staves to those of the own staff.
class HeightsOfNeighbours
{
public:
    HeightsOfNeighbours(const SystemLine& line, const CMeasure& measure)
    {
        const StaffLine* own = line.FindStaffLine(measure.GetStaff());
        const auto stepsTo = [&](const CMeasure* other) {
            const StaffLine* staffLine = other == nullptr ? nullptr : line.FindStaffLine(other->GetStaff());
            if (staffLine == nullptr || own == nullptr)
                return 0;
            const int32_t distance =
                line.GetStaffLineY(*own) + own->GetHeight() - line.GetStaffLineY(*staffLine) - staffLine->GetHeight();
            return static_cast<int32_t>(int64_t{distance} * Steps(2) / own->GetStaffSpace());
        };
        above = stepsTo(FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure));
        below = stepsTo(FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure));
    }

    int32_t DifferenceOf(int32_t height) const
    {
        switch (height & HeightFlags) {
        case HeightFromStaffAbove:
            return HeightFromOwnStaff - HeightFromStaffAbove + above;
        case HeightFromStaffBelow:
            return HeightFromOwnStaff - HeightFromStaffBelow + below;
        default:
            return 0;
        }
    }
    int32_t ToOwn(int32_t height) const { return height + DifferenceOf(height); }
    /// Brings a height of the own staff to the neighbour above or below.
    int32_t ToNeighbour(int32_t height, bool isBelow) const { return height - (isBelow ? below : above); }

    Extent ExtentOf(const CDurationChunk& chunk) const
    {
        const std::array<int32_t, 4> heights = {ToOwn(chunk.GetTop()), ToOwn(chunk.GetBottom()),
                                                ToOwn((chunk.GetTopNotePosition() + 1) * HeightOfStep),
                                                ToOwn((chunk.GetBottomNotePosition() - 1) * HeightOfStep)};
        const auto [bottom, top] = std::minmax_element(heights.begin(), heights.end());
        return {*top, *bottom};
    }

private:
    int32_t above;
    int32_t below;
};

/// What the slur has to clear in one line: the chords between its ends in the voices that it leads from and to. It
/// would have to leave its own notes for those of others.
std::vector<SlurObstacle> FindObstaclesBetweenStaves(const CSlurChunkData& slur, const ArcStretch& stretch,
                                                     const HeightsOfNeighbours& heights, bool below)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    const int outwards = below ? -1 : 1;
    std::vector<SlurObstacle> obstacles;
    for (const ArcPiece& piece : stretch.pieces) {
        const int32_t head = HeadWidth(piece.measure->GetRowLineSpacing(), false);
        const auto add = [&](double x, int32_t height) {
            obstacles.push_back({piece.from + x - piece.startX, static_cast<double>(height)});
        };
        for (const CDurationChunk* stem : slur.GetCovered()) {
            if (!IsBetweenEnds(slur, *stem) || stem->GetMeasure() != piece.measure ||
                stem->GetVerticalEvent() == first.GetVerticalEvent())
                continue;
            const int32_t x = stem->GetVerticalEvent()->GetLinearX();
            // A stem on the side of the slur ends beside its head.
            const double edgeX = stem->IsStemDown() != below ? x + head / 2.0 : below ? x : x + head;
            if (stem->GetVerticalEvent() != last.GetVerticalEvent())
                add(edgeX, heights.ExtentOf(*stem).On(below) + outwards * SlurDistance);
            for (const auto& note : static_cast<const CStemChunk*>(stem)->GetNotes()) {
                const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
                if (sign.width != 0)
                    add(x + FindTipOfAccidental(*note, below, head), heights.ToOwn(note->GetPosition() * HeightOfStep) +
                                                                         Steps(below ? -sign.below : sign.above) +
                                                                         outwards * SlurSignDistance);
            }
        }
    }
    return obstacles;
}

/// Returns the clefs and rests of the staves that the slur leads from and to.
std::vector<SlurSign> FindSignsBetweenStaves(const CSlurChunkData& slur, const ArcStretch& stretch,
                                             const HeightsOfNeighbours& heights)
{
    const int32_t startFlag = StaffFlagOf(slur.GetStemAt(CSlurChunkData::Start).GetTopNotePosition());
    const int32_t endFlag = StaffFlagOf(slur.GetStemAt(CSlurChunkData::End).GetTopNotePosition());
    std::vector<SlurSign> signs;
    for (const ArcPiece& piece : stretch.pieces) {
        for (const int32_t flag : std::set<int32_t>{startFlag, endFlag}) {
            const CMeasure* measure = FindShownMeasure(*piece.measure, flag);
            if (measure == nullptr)
                continue;
            const auto toOwn = [&](int32_t height) {
                return heights.ToOwn(height - HeightFromOwnStaff + flag * HeightOfStep);
            };
            CollectSlurSigns(slur, *measure, [&](int32_t left, int32_t right, Extent extent) {
                signs.push_back(piece.PlaceSign(left, right, {toOwn(extent.top), toOwn(extent.bottom)}));
            });
        }
    }
    return signs;
}

/// Tells what the slur takes over the upper one of its staves, or under the lower one. The points count from its own.
void AddPassingSlur(const ArcStretch& stretch, const ArcPoints& points, const HeightsOfNeighbours& heights, bool below,
                    std::vector<PassingSlur>& passing)
{
    constexpr int PointsInBar = 12;
    for (const ArcPiece& piece : stretch.pieces) {
        const CMeasure* neighbour =
            FindShownMeasure(*piece.measure, below ? PositionOnStaffBelow : PositionOnStaffAbove);
        const CMeasure& outer = neighbour == nullptr ? *piece.measure : *neighbour;
        const Extent lines = ExtentOfLines(outer);
        const auto step = static_cast<int32_t>(piece.length / PointsInBar) + 1;
        for (int i = 0; i <= PointsInBar; ++i) {
            const double x = piece.length * i / PointsInBar;
            const auto own = static_cast<int32_t>(SlurHeightAt(points, stretch.length, piece.from + x));
            const int32_t height = neighbour == nullptr ? own : heights.ToNeighbour(own, below);
            const int32_t inMeasure = piece.startX + static_cast<int32_t>(x);
            if (below ? height < lines.bottom : height > lines.top)
                passing.push_back({&outer,
                                   outer.PositionOfX(inMeasure - step / 2),
                                   outer.PositionOfX(inMeasure + step / 2),
                                   {height, height}});
        }
    }
}

void BendBetweenStaves(CSlurChunkData& slur, const std::vector<SystemLine*>& lines, const std::vector<int>& lineOfBar,
                       bool below, std::vector<PassingSlur>& passing)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    const auto heightsAt = [&](const CDurationChunk& stem) {
        return HeightsOfNeighbours(*lines[LineOfMeasure(lineOfBar, *stem.GetMeasure())], *stem.GetMeasure());
    };
    const HeightsOfNeighbours atStart = heightsAt(first), atEnd = heightsAt(last);
    const int32_t distance = below ? -SlurDistance : SlurDistance;
    // Beside another voice an end stays at its head: the curve leads away from the stem.
    const auto outlineOf = [&](const CDurationChunk& stem, const HeightsOfNeighbours& heights) {
        const bool passesStem = stem.IsStemDown() == below && !stem.HasBeam() && stem.IsAllOnOwnStaff() &&
                                stem.GetVerticalEvent()->CountVoices(true) > 1;
        const int32_t outerHead = below ? stem.GetBottomNotePosition() - 1 : stem.GetTopNotePosition() + 1;
        return passesStem ? heights.ToOwn(outerHead * HeightOfStep) : heights.ExtentOf(stem).On(below);
    };
    // Where such a voice stands between the note and the slur, this passes over both.
    const auto heightOf = [&](const CDurationChunk& stem, const HeightsOfNeighbours& heights) {
        int32_t outermost = outlineOf(stem, heights);
        for (const CDurationChunk* other : stem.GetVerticalEvent()->CollectVoices()) {
            if (ShowsNotes(*other))
                outermost = below ? std::min(outermost, outlineOf(*other, heights))
                                  : std::max(outermost, outlineOf(*other, heights));
        }
        return outermost + distance;
    };
    const int32_t start = heightOf(first, atStart);
    const int32_t end = heightOf(last, atEnd);
    const int32_t space = first.GetMeasure()->GetRowLineSpacing();

    const std::vector<ArcStretch> stretches = FindStretches(slur, lineOfBar);
    const auto wayIn = [&](const ArcStretch& stretch, const HeightsOfNeighbours& heights) {
        return WayOfSlur{stretch.length, FindObstaclesBetweenStaves(slur, stretch, heights, below),
                         FindSignsBetweenStaves(slur, stretch, heights)};
    };
    const WayOfSlur way = wayIn(stretches.front(), atStart);
    ArcPoints points = stretches.size() == 1
                           ? ShapeSlur(way.length, space, below, start, end, way.obstacles, way.signs)
                           : ShapeOverLineEnd(way, wayIn(stretches.back(), atEnd), space, below, start, end);
    if (stretches.size() == 1) {
        AddPassingSlur(stretches.front(), points, atStart, below, passing);
    }
    else {
        AddPassingSlur(stretches.front(), HalfOfSlur(points, true, stretches.front().length), atStart, below, passing);
        AddPassingSlur(stretches.back(), HalfOfSlur(points, false, stretches.back().length), atEnd, below, passing);
    }
    // Each end moves with the staff that its note stands on.
    points[CSlurChunkData::Start].y -= atStart.DifferenceOf(first.GetTopNotePosition() * HeightOfStep);
    points[CSlurChunkData::End].y -= atEnd.DifferenceOf(last.GetTopNotePosition() * HeightOfStep);
    for (size_t i = 0; i < points.size(); ++i)
        slur.SetPoint(i, points[i]);
}

} // namespace

Extent WithSlursBetweenStaves(const CDurationChunk& chunk, Extent extent, const SymbolSides& sides)
{
    constexpr int32_t Room = Steps(3);
    for (const CLongChunkData* spanner : chunk.GetSpanners(tags::Slur)) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        const bool mayLeadThere = EndsOnOtherStaff(slur) || VisitsStaff(slur, true) || VisitsStaff(slur, false);
        if (!mayLeadThere || slur.IsHidden() || !IsBetweenEnds(slur, chunk))
            continue;
        const bool below = SlurLiesBelow(slur, sides);
        if (!LeadsToOtherStaff(slur, below))
            continue;
        if (below)
            extent.bottom -= Room;
        else
            extent.top += Room;
    }
    return extent;
}

std::vector<PassingSlur> BendSlursBetweenStaves(CPart& part, const SymbolSides& sides)
{
    std::vector<PassingSlur> passing;
    const std::vector<SystemLine*> lines = part.CollectLines();
    const std::vector<int> lineOfBar = NumberLines(lines, part.GetSystemManager().GetSystems().size());
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            auto* slur = dynamic_cast<CSlurChunkData*>(spanner.get());
            if (slur == nullptr || slur->IsHidden() || slur->GetCovered().empty())
                continue;
            const bool below = SlurLiesBelow(*slur, sides);
            if (LeadsToOtherStaff(*slur, below))
                BendBetweenStaves(*slur, lines, lineOfBar, below, passing);
        }
    }
    return passing;
}

} // namespace vx
