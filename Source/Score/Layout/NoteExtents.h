#pragma once

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <functional>

/// How far notes, rests and their marks reach up and down, for whatever has to keep clear of them.
namespace vx {

class CDurationChunk;
class CMeasure;

constexpr int32_t Steps(double count) { return static_cast<int32_t>(count * HeightOfStep); }

/// The heights between which something lies.
struct Extent
{
    int32_t top;
    int32_t bottom;

    int32_t On(bool below) const { return below ? bottom : top; }
    void Unite(Extent other) { *this = {std::max(top, other.top), std::min(bottom, other.bottom)}; }
};

Extent ExtentOfLines(const CMeasure& measure);

/// With its stem and its marks. What lies on another staff counts as reaching to the middle line.
Extent ExtentOf(const CDurationChunk& chunk);

/// Calls the function with each chord that this staff shows for a neighbour, and with how far it reaches here. Its stem
/// may lead to the neighbour, where it belongs to nobody's extent.
void ForEachGuest(const CMeasure& measure, const std::function<void(const CDurationChunk&, Extent)>& function);

bool HasGuests(const CMeasure& measure);

/// Returns whether another voice shows something on the staff in the measure of the chunk.
bool SharesMeasure(const CDurationChunk& chunk);

} // namespace vx
