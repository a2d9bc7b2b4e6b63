#pragma once

namespace vx {

/// The numbers that callers use for them
enum LengthUnit : int
{
    DeviceUnits, ///< pixels or dots
    Inches,
    Metres
};

constexpr double MetresPerInch = 0.0254;

/// The resolution counts device units in one of the other unit. 0 for an unknown unit.
double ConvertLength(double value, int from, int to, int resolution);

// The paper sizes that scanning dialogs offer: 0 letter, 1 A4 and a little more, 2 legal; 0 for any other
double GetPaperWidthInches(int paper);
double GetPaperHeightInches(int paper);

} // namespace vx
