/*
 * Converts lengths between device units, inches and metres, and looks up paper sizes in inches.
 * Equal units give the value back before anything else is checked.
 */
#include "Framework/GDI/LengthUnits.h"

#include <iterator>

namespace vx {

namespace {

struct PaperSize
{
    double width;
    double height;
};
constexpr PaperSize Papers[] = {{8.5, 11}, {8.284, 11.716}, {8.5, 14}};

PaperSize GetPaperSize(int paper)
{
    // The range is checked before the table is indexed; other numbers, negative ones too, get 0 by
    // 0.
    return paper >= 0 && paper < static_cast<int>(std::size(Papers)) ? Papers[paper] : PaperSize{};
}

} // namespace

double ConvertLength(double value, int from, int to, int resolution)
{
    if (from == to)
        return value;
    const auto isLength = [](int unit) { return unit == Inches || unit == Metres; };
    // 600 dots at 300 per inch make 2 inches. A resolution of 0 gives 0 and not a division by
    // zero.
    if (from == DeviceUnits && isLength(to))
        return resolution == 0 ? 0 : value / resolution;
    if (to == DeviceUnits && isLength(from))
        return value * resolution;
    if (from == Inches && to == Metres)
        return value * MetresPerInch;
    if (from == Metres && to == Inches)
        return value / MetresPerInch;
    return 0;
}

double GetPaperWidthInches(int paper) { return GetPaperSize(paper).width; }

double GetPaperHeightInches(int paper) { return GetPaperSize(paper).height; }

} // namespace vx
