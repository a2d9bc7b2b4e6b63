#pragma once

#include <algorithm>
#include <cstdint>

/// The units in which lengths, times, positions and heights in a score are counted.
namespace vx {

// Lengths on paper
constexpr int32_t UnitsPerMillimetre = 360;
constexpr int32_t UnitsPerInch = 9144;

/// A position runs across a measure: from 0 at the left edge of its content to this value at the right edge.
constexpr int32_t MeasureWidth = 0x8000;

// Time is counted in duration units. A measure of 3/4 lasts WholeNote * 3 / 4.
constexpr int32_t WholeNote = 0x2A000;
constexpr int32_t QuarterNote = WholeNote / 4;
constexpr int32_t TupletRounding = 64; ///< So much may the lengths of notes in tuplets be wrong.

/// The duration codes, which name written values. Each next code is half as long.
namespace duration {

constexpr int32_t Breve = 1;
constexpr int32_t Whole = 2;
constexpr int32_t Half = 3;
constexpr int32_t Quarter = 4;
constexpr int32_t Eighth = 5;
constexpr int32_t Sixteenth = 6;
constexpr int32_t ThirtySecond = 7;
constexpr int32_t SixtyFourth = 8;
constexpr int32_t HundredTwentyEighth = 9;

} // namespace duration

/// Returns the length of a written value in duration units. Each dot adds half of what was added before.
constexpr int32_t DurationLength(int32_t code, int32_t dots)
{
    constexpr int32_t LastCodeWithLength = 20;
    if (code > LastCodeWithLength)
        return 0;
    const int32_t written = code < duration::Breve ? 2 * WholeNote : 2 * WholeNote >> (code - duration::Breve);
    int32_t length = written;
    for (int32_t dot = 1, added = written / 2; dot <= dots && added > 0; ++dot, added /= 2)
        length += added;
    return length;
}

/// The steps of a staff are its lines and spaces, counted upwards. This one is the bottom line of a staff of five
/// lines. Other staves have theirs at CMeasure::GetBottomLinePosition; line i lies 2 * i steps above it.
constexpr int32_t ReferenceStep = 0x8000;

constexpr int StepsInOctave = 7;
constexpr int SemitonesInOctave = 12;
constexpr int VoicesOfStaff = 4;

// A note position is a step plus a flag for the staff that the note stands on.
constexpr int32_t PositionOnOwnStaff = 0x80000;
constexpr int32_t PositionOnStaffBelow = 0x10000;
constexpr int32_t PositionOnStaffAbove = 0x200000;

/// Returns the note position so many steps above the bottom line of the own staff: 4 is the middle line.
constexpr int32_t NotePositionAt(int32_t steps) { return PositionOnOwnStaff + ReferenceStep + steps; }

constexpr int32_t PositionFlags = 0x2F0000;
constexpr int32_t StaffFlagOf(int32_t notePosition) { return notePosition & PositionFlags; }
constexpr int32_t StepOf(int32_t notePosition) { return notePosition & 0xFFFF; }

/// Returns the nearest position at which a note can stand: on one of the three staves, and not absurdly far from it.
constexpr int32_t LimitNotePosition(int32_t notePosition)
{
    constexpr int32_t FarthestSteps = 100;
    const int32_t flag = StaffFlagOf(notePosition);
    return (flag == PositionOnStaffAbove || flag == PositionOnStaffBelow ? flag : PositionOnOwnStaff) +
           std::clamp(StepOf(notePosition), ReferenceStep - FarthestSteps, ReferenceStep + FarthestSteps);
}

// Within a vertical event, widths count quarters of a note head.
constexpr int32_t HeadQuarters = 4;
/// Returns the width of a note head on a staff whose lines are so far apart.
constexpr int32_t HeadWidth(int32_t staffSpace, bool grace) { return staffSpace * 9 / (grace ? 16 : 8); }

// The height of a symbol counts 256ths of a step, and has a flag for the staff that it is measured from. A note
// position times HeightOfStep is a height.
constexpr int32_t HeightOfStep = 0x100;
constexpr int32_t HeightFromOwnStaff = PositionOnOwnStaff * HeightOfStep;
constexpr int32_t HeightFromStaffBelow = PositionOnStaffBelow * HeightOfStep;
constexpr int32_t HeightFromStaffAbove = PositionOnStaffAbove * HeightOfStep;
constexpr int32_t HeightFlags = 0x2F000000;

/// Returns the height so many steps above the bottom line of the own staff: 8 is the top line.
constexpr int32_t HeightAt(int32_t steps) { return NotePositionAt(steps) * HeightOfStep; }

/// Returns a height, or a difference of two, that can be added to another one without an overflow.
constexpr int32_t LimitHeight(int32_t height) { return std::clamp(height, -HeightFlags, HeightFlags); }

/// Whether it is measured from the own staff, and says so.
constexpr bool IsOwnHeight(int32_t height) { return (height & HeightFlags) == HeightFromOwnStaff; }

/// Adds the flag of the own staff to a height that has none, as in some files.
constexpr int32_t CompleteHeight(int32_t height)
{
    return (height & HeightFlags) == 0 ? height | HeightFromOwnStaff : height;
}

} // namespace vx
