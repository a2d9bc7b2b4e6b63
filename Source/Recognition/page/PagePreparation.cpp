#include "Recognition/page/PagePreparation.h"

#include <cmath>

namespace vx {

namespace {

constexpr int UsualDpi = 300;
constexpr int ToolkitFieldPerDpi = 39;

} // namespace

int ResolutionOfPage(const DibHeader& dib)
{
    // No usual resolution in true pixels per metre divides by the toolkit's factor.
    const long long field = (static_cast<long long>(dib.xPixelsPerMeter) + dib.yPixelsPerMeter) / 2;
    const int dpi =
        int(field % ToolkitFieldPerDpi == 0 ? field / ToolkitFieldPerDpi : std::lround(field * MetersPerInch));
    return dpi > 0 ? dpi : UsualDpi;
}

double DeskewAngle(int skew) { return skew == 0 ? 0 : -std::atan(1.0 / skew) * 180 / M_PI; }

} // namespace vx
