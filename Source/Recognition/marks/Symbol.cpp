#include "Recognition/marks/Symbol.h"

#include "Recognition/detection/RectMoments.h"

#include <cmath>

namespace vx {

MeasuredGlyph::MeasuredGlyph(const StaveParams& staff, const CRect& box) : staff(staff), image(*staff.image), box(box)
{
    const RectMoments moments(image, box);
    const std::array<double, 6> invariants = moments.Invariants();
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
    if (getenv("DBG") && glyph.Height()>1.3 && glyph.Width()>1) { if (letters==2 && references[0][0]==290) printf("\nG %d,%d w%.2f h%.2f [%d %d %d %d %d %d]", glyph.box.left,glyph.box.top,glyph.Width(),glyph.Height(),glyph.features[0],glyph.features[1],glyph.features[2],glyph.features[3],glyph.features[4],glyph.features[5]); auto d=dynamic_cast<const CDynamicSymbol*>(this); if (d && least<maxDistance+25) printf(" %s=%d%s", d->Name(), int(least), HasShape(glyph)?"!":"");} //TMP
    return least <= maxDistance && HasShape(glyph) ? int(least) : Refused;
}

} // namespace vx
