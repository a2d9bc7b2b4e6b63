#include "Score/Chunks/Notes/RestChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>

namespace vx {

namespace {

/// The room that the sign of a rest takes.
struct RestShape
{
    int32_t stepsAbove;
    int32_t stepsBelow;
    int32_t width; ///< In quarters of a note head's width.
    /// In quarters of a staff space, from there to its first dot: below 0 for signs that are narrower than their room.
    int32_t dotGap;
};

const RestShape& ShapeOf(int32_t durationCode)
{
    static constexpr RestShape shapes[] = {
        {2, 2, 6, 3},  // breve
        {2, 0, 8, -2}, // whole
        {2, 0, 8, -2}, // half
        {3, 2, 4, 2},  // quarter
        {2, 2, 4, 2},  // eighth
        {2, 3, 4, 2},  // 16th
        {4, 3, 6, 1},  // 32nd
        {4, 3, 6, 2},  // 64th
        {4, 5, 6, 3},  // 128th
    };
    return shapes[std::clamp(durationCode, duration::Breve, duration::HundredTwentyEighth) - duration::Breve];
}

} // namespace

void CRestChunk::SetPitch(int32_t position)
{
    notePosition = LimitNotePosition(position);
    Relayout();
}

int32_t CRestChunk::GetWidthClass() const { return ShapeOf(GetDurationCode()).width; }

int32_t CRestChunk::GetDotGap(int32_t unit) const { return unit * ShapeOf(GetDurationCode()).dotGap / 4; }

int32_t CRestChunk::GetTop(bool) const { return (notePosition + ShapeOf(GetDurationCode()).stepsAbove) * HeightOfStep; }

int32_t CRestChunk::GetBottom(bool) const
{
    return (notePosition - ShapeOf(GetDurationCode()).stepsBelow) * HeightOfStep;
}

void CRestChunk::ReadBody(CEnfInStream& stream)
{
    CDurationChunk::ReadBody(stream);
    notePosition = LimitNotePosition(stream.Read<int32_t>());
}

void CRestChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CDurationChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(notePosition);
}

} // namespace vx
