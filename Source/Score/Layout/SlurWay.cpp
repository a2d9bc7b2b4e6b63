/*
 * Lays the bars that an arc crosses end to end, so that it can be shaped along one continuous x in
 * each line. FindStretches cuts the arc into stretches where lines end, FindWayOfSlur carries
 * obstacles and signs from their bars into a stretch, and ShapeOverLineEnd shapes the two outer
 * halves from such ways. The other functions tell which chords matter to a slur and whether it
 * leads to another staff.
 */
#include "Score/Layout/SlurWay.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <functional>
#include <vector>

namespace vx {

namespace {

// For the half of an arc that is shaped from its end, x counts from there.
std::vector<SlurObstacle> FromEnd(std::vector<SlurObstacle> obstacles, double length)
{
    for (SlurObstacle& obstacle : obstacles)
        obstacle.x = length - obstacle.x;
    return obstacles;
}
std::vector<SlurSign> FromEnd(std::vector<SlurSign> signs, double length)
{
    // The sides change places, so that left stays the smaller: in a length of 100, a sign from 20
    // to 30 comes to lie from 70 to 80.
    for (SlurSign& sign : signs)
        sign = {length - sign.right, length - sign.left, sign.top, sign.bottom};
    return signs;
}

} // namespace

int LineOfMeasure(const std::vector<int>& lineOfBar, const CMeasure& measure) { return lineOfBar[measure.GetIndex()]; }

std::vector<int> NumberLines(const std::vector<SystemLine*>& lines, size_t barCount)
{
    std::vector<int> lineOfBar(barCount);
    for (size_t line = 0; line < lines.size(); ++line) {
        for (const CSystem* bar : lines[line]->GetBars())
            lineOfBar[bar->GetIndex()] = static_cast<int>(line);
    }
    return lineOfBar;
}

std::vector<ArcStretch> FindStretches(const CLongChunkData& arc, const std::vector<int>& lineOfBar)
{
    std::vector<ArcStretch> stretches;
    // No line has this number, so the first piece always opens a stretch.
    int line = -1;
    for (const auto& piece : arc.GetPieces()) {
        const CMeasure& measure = *piece->GetMeasure();
        const int32_t unit = measure.GetRowLineSpacing();
        const bool opensLine = LineOfMeasure(lineOfBar, measure) != line;
        line = LineOfMeasure(lineOfBar, measure);
        if (opensLine)
            stretches.emplace_back();
        const bool comesFromLineBefore = opensLine && stretches.size() > 1;
        // On a later line the arc has no note to start from, so it begins just before the contents
        // of the bar.
        const int32_t start = comesFromLineBefore ? measure.GetContentLeft() - unit / 8
                                                  : piece->GetExtent().startX + piece->GetStartExtension(unit);
        const int32_t end = piece->GetExtent().endX + piece->GetEndExtension(unit);
        ArcStretch& stretch = stretches.back();
        // Each piece notes how much of the stretch lies before it: pieces of 300 and 200 start at
        // 0 and 300. The minimum of 1 keeps lengths positive, as the shaping divides by them.
        stretch.pieces.push_back({&measure, start, stretch.length, std::max<double>(end - start, 1)});
        stretch.length += stretch.pieces.back().length;
    }
    return stretches;
}

std::vector<ArcStretch> FindStretches(const CLongChunkData& arc)
{
    // Needs at least one piece, and the last one in the bar with the highest index. Numbers count
    // from the arc's own start, which suffices because just their changes matter: bars that open
    // no line, no line, then a line get 0, 0, 1.
    std::vector<int> lineOfBar(arc.GetPieces().back()->GetMeasure()->GetIndex() + 1);
    int line = 0;
    for (const auto& piece : arc.GetPieces())
        lineOfBar[piece->GetMeasure()->GetIndex()] = line += piece->GetMeasure()->GetSystem().OpensLine();
    return FindStretches(arc, lineOfBar);
}

WayOfSlur FindWayOfSlur(const CSlurChunkData& slur, const ArcStretch& stretch, const CollectObstacles& collect)
{
    WayOfSlur way = {stretch.length, {}, {}};
    for (const ArcPiece& piece : stretch.pieces) {
        collect(*piece.measure, [&](int32_t x, int32_t height) {
            // In a piece that starts at x 40 of its bar and at 300 of the stretch, an obstacle at
            // 100 comes to lie at 360. Those at or beyond the piece's sides are left out.
            const double inPiece = x - piece.startX;
            if (inPiece > 0 && inPiece < piece.length)
                way.obstacles.push_back({piece.from + inPiece, static_cast<double>(height)});
        });
        CollectSlurSigns(slur, *piece.measure, [&](int32_t left, int32_t right, Extent extent) {
            way.signs.push_back(piece.PlaceSign(left, right, extent));
        });
    }
    return way;
}

ArcPoints ShapeOverLineEnd(const WayOfSlur& first, const WayOfSlur& last, int32_t space, bool below, int32_t start,
                           int32_t end)
{
    // The halves are shaped independently, each from its own note. The last one is mirrored for
    // this, but its result needs no turning back, since the x of a control point counts inwards
    // from its end.
    const SlurEnd left = ShapeHalfSlur(first.length, space, below, start, first.obstacles, first.signs);
    const SlurEnd right = ShapeHalfSlur(last.length, space, below, end, FromEnd(last.obstacles, last.length),
                                        FromEnd(last.signs, last.length));
    return {left.end, left.control, right.control, right.end};
}

bool ShowsNotes(const CDurationChunk& chunk) { return chunk.HoldsNotes() && !chunk.IsHidden(); }

int32_t FindTipOfAccidental(const CNoteChunk& note, bool below, int32_t head)
{
    const int accidental = CNoteChunk::SignOf(note.GetAccidental());
    const bool isAtLeft = !below && (accidental == CNoteChunk::Flat || accidental == CNoteChunk::Natural);
    const int32_t width = note.GetAccidentalExtents().width;
    // Flats and naturals have their upward stroke at the left, so from above the whole width is
    // taken off, otherwise half of it. Doubling both terms keeps that half whole: x 10 and width 4
    // give 12 or 16, for 6 or 8.
    return head * (2 * note.GetAccidentalX() - (isAtLeft ? 2 * width : width)) / (2 * HeadQuarters);
}

bool IsBetweenEnds(const CSlurChunkData& slur, const CDurationChunk& chunk)
{
    return chunk.GetVoice() == slur.GetStemAt(CSlurChunkData::Start).GetVoice() ||
           chunk.GetVoice() == slur.GetStemAt(CSlurChunkData::End).GetVoice();
}

bool EndsOnOtherStaff(const CSlurChunkData& slur)
{
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    // Nearly all slurs cover no such chord, and need not tell at which ones they end.
    if (std::all_of(stems.begin(), stems.end(), std::mem_fn(&CDurationChunk::IsAllOnOwnStaff)))
        return false;
    // The shortcut above agrees with this as long as both end chords are among the covered ones.
    return !slur.GetStemAt(CSlurChunkData::Start).IsAllOnOwnStaff() ||
           !slur.GetStemAt(CSlurChunkData::End).IsAllOnOwnStaff();
}

bool VisitsStaff(const CSlurChunkData& slur, bool below)
{
    const int32_t flag = below ? PositionOnStaffBelow : PositionOnStaffAbove;
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    return std::any_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        // The outermost note on that side is enough: if it does not reach the other staff, no note
        // of the chord does.
        const int32_t outermost = below ? stem->GetBottomNotePosition() : stem->GetTopNotePosition();
        return StaffFlagOf(outermost) == flag && ShowsNotes(*stem) && IsBetweenEnds(slur, *stem);
    });
}

bool LeadsToOtherStaff(const CSlurChunkData& slur, bool below)
{
    // The side matters just for chords on the way; an end on another staff counts whichever way
    // the slur lies.
    return EndsOnOtherStaff(slur) || VisitsStaff(slur, below);
}

} // namespace vx
