#pragma once

#include "Recognition/localisation/StaveParams.h"

#include <optional>

namespace vx {

/// Numerator 0 stands for the sign of common time, with denominator 4, or of cut time, with denominator 2.
struct TimeReading
{
    int numerator = 0;
    int denominator = 0;
};

/// Whether whole notes stand there above each other, which look like numbers.
bool HasLedgerLines(const StaveParams& staff, Span columns);

/// Reads the two numbers in a box that spans a staff of five lines by their shapes. None unless both are usual ones.
std::optional<TimeReading> ReadTimeSignatureNumbers(const StaveParams& staff, const Rect16& box);

/// The columns of a box may be those of only one digit of a 12 or a 16.
Rect16 WholeNumbers(const StaveParams& staff, const Rect16& box);

/// 1 to 6, 8 or 9 for a box that fits such a digit, and otherwise 0. A staff line runs through its middle.
int ClassifyTimeSignatureDigit(const CRunLengthImage& image, const Rect16& box, int middleLine);

} // namespace vx
