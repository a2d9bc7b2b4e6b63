#pragma once

#include <cstdint>

/// The numbers that places, times and lengths in a score are counted in.
namespace vx {

// Lengths on paper
constexpr int32_t UnitsPerMillimetre = 360;
constexpr int32_t UnitsPerInch = 9144;

/// The place of an element in its measure, from the left edge of the measure's content to the right one.
constexpr int32_t MeasureWidth = 0x8000;

// Time
constexpr int32_t WholeNote = 0x2A000; ///< in duration units; a measure of 3/4 lasts WholeNote * 3 / 4
constexpr int32_t QuarterNote = WholeNote / 4;

/// The length of a written value. Its code is 1 for two whole notes, 2 for one, 3 for a half and so on; each dot adds
/// half of what was added before.
constexpr int32_t DurationLength(int32_t code, int32_t dots)
{
    const int32_t written = code < 1 ? 2 * WholeNote : code > 20 ? 0 : 2 * WholeNote >> (code - 1);
    int32_t length = written;
    for (int32_t dot = 1, added = written / 2; dot <= dots && added > 0; ++dot, added /= 2)
        length += added;
    return length;
}

// Steps of a staff: lines and spaces, counted upwards. The staff's bottom line lies at its "top line position", a name
// that files and dialogs have kept; line i, counted from the bottom, lies 2 * i steps higher.
constexpr int32_t ReferenceStep = 0x8000;

// The height of a symbol: 256 for each staff step, with the reference step at 0x800000, and a flag for the staff that
// it is measured from.
constexpr int32_t HeightOfStep = 0x100;
constexpr int32_t HeightFromOwnStaff = 0x08000000;
constexpr int32_t HeightFromStaffBelow = 0x01000000;
constexpr int32_t HeightFromStaffAbove = 0x20000000;
constexpr int32_t HeightFlags = 0x2F000000;

/// Some files leave the flag out where the own staff is meant.
constexpr int32_t CompleteHeight(int32_t height)
{
    return (height & HeightFlags) == 0 ? height | HeightFromOwnStaff : height;
}

// The position of a note: the reference step plus the steps above it, and a flag for the staff. It is a height without
// its fraction: position * HeightOfStep.
constexpr int32_t PositionOnOwnStaff = 0x80000;
constexpr int32_t PositionOnStaffBelow = 0x10000;
constexpr int32_t PositionOnStaffAbove = 0x200000;

} // namespace vx
