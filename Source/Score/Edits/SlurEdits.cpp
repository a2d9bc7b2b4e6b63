// Undoable edits of slurs.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

void CSlurChunkData::PlaceSlur(CEditTransaction& transaction, bool below)
{
    constexpr int32_t Distance = 2 * HeightOfStep;
    AssociateNotes();
    if (GetCovered().empty())
        return;
    const auto heightAt = [&](const CDurationChunk* stem) {
        const CVerticalEventChunk& event = *stem->GetVerticalEvent();
        return below ? event.GetBottom() - Distance : event.GetTop() + Distance;
    };
    SetDirection(transaction, !below);
    SetEndHeight(transaction, true, heightAt(GetCovered().front()));
    SetEndHeight(transaction, false, heightAt(GetCovered().back()));
    NormaliseHeights(transaction);
}

void CArcChunkData::SetDirection(CEditTransaction& transaction, bool up)
{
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
    const int32_t rise = std::clamp(points[End].y - points[Start].y, -LargestRise, LargestRise);
    const auto signOf = [&](size_t index) { return points[index].y < 0 ? -1 : 1; };

    int32_t first = LevelBend * signOf(FirstControl);
    int32_t second = LevelBend * signOf(SecondControl);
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
