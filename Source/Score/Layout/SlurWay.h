#pragma once

#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"

#include <vector>

/// The way of a slur or a tie through its bars, and what it meets there. For the files that place them.
namespace vx {

class CLongChunkData;
class CNoteChunk;

using ArcPoints = std::array<CPoint, 4>;

constexpr int32_t SlurDistance = Steps(1.25);    // between a slur and the notes under it
constexpr int32_t ArcDistance = Steps(1);        // between two arcs
constexpr int32_t SlurSignDistance = Steps(0.5); // between a slur and an accidental, whose box is a little higher

/// The part of an arc in one bar.
struct ArcPiece
{
    const CMeasure* measure;
    int32_t startX; ///< in the bar
    double from;    ///< in the stretch
    double length;

    SlurSign PlaceSign(int32_t left, int32_t right, Extent extent) const
    {
        return {from + left - startX, from + right - startX, static_cast<double>(extent.top + SlurSignDistance),
                static_cast<double>(extent.bottom - SlurSignDistance)};
    }
};

/// The part of an arc in one line of music.
struct ArcStretch
{
    std::vector<ArcPiece> pieces;
    double length = 0;
};

/// What a slur meets in one line of music.
struct WayOfSlur
{
    double length;
    std::vector<SlurObstacle> obstacles;
    std::vector<SlurSign> signs;
};

/// Returns the number of the line that the measure stands in.
int LineOfMeasure(const std::vector<int>& lineOfBar, const CMeasure& measure);

std::vector<int> NumberLines(const std::vector<SystemLine*>& lines, size_t barCount);

std::vector<ArcStretch> FindStretches(const CLongChunkData& arc, const std::vector<int>& lineOfBar);

/// For an arc in lines that stay as they are.
std::vector<ArcStretch> FindStretches(const CLongChunkData& arc);

WayOfSlur FindWayOfSlur(const CSlurChunkData& slur, const ArcStretch& stretch, const CollectObstacles& collect);

/// Over the end of a line each half has its own shape.
ArcPoints ShapeOverLineEnd(const WayOfSlur& first, const WayOfSlur& last, int32_t space, bool below, int32_t start,
                           int32_t end);

bool ShowsNotes(const CDurationChunk& chunk);

/// Returns how far from its event an accidental is highest, or lowest. Flats and naturals have their high stroke at the
/// left, where a slur that rises steeply would cut it.
int32_t FindTipOfAccidental(const CNoteChunk& note, bool below, int32_t head);

/// Returns whether the chord is in one of the voices that the slur leads from and to. It covers all others as well.
bool IsBetweenEnds(const CSlurChunkData& slur, const CDurationChunk& chunk);

bool EndsOnOtherStaff(const CSlurChunkData& slur);

/// Returns whether some of its notes between the two ends stand on the next staff above, or on the one below.
bool VisitsStaff(const CSlurChunkData& slur, bool below);

/// Returns whether it passes over notes on another staff. Then its shape depends on where the staves stand.
bool LeadsToOtherStaff(const CSlurChunkData& slur, bool below);

} // namespace vx
