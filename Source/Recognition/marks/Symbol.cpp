/*
 * Reduces a glyph to six scaled moment invariants and its ink count, then rates it by its distance
 * to the nearest reference of a mark.
 */
#include "Recognition/marks/Symbol.h"

#include "Recognition/detection/RectMoments.h"

#include <cmath>

namespace vx {

MeasuredGlyph::MeasuredGlyph(const StaveParams& staff, const CRect& box) : staff(staff), image(*staff.image), box(box)
{
    const RectMoments moments(image, box);
    const std::array<double, 6> invariants = moments.Invariants();
    // The cast cuts toward zero, so 0.0129 becomes 12.
    std::transform(invariants.begin(), invariants.end(), features.begin(),
                   [](double value) { return int(1000 * value); });
    blackCount = moments.BlackCount();
}

int CSymbol::VerifyShape(const MeasuredGlyph& glyph) const
{
    double least = HUGE_VAL;
    for (const MomentFeatures& reference : references) {
        double squares = 0;
        for (size_t i = 0; i < reference.size(); ++i)
            squares += std::pow(glyph.features[i] - reference[i], 2);
        least = std::min(least, std::sqrt(squares));
    }
    // Without references least stays HUGE_VAL, which refuses the glyph; HasShape is asked only
    // within maxDistance.
    return least <= maxDistance && HasShape(glyph) ? int(least) : Refused;
}

} // namespace vx
