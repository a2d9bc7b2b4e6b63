#include "Recognition/rests/SilentMeasures.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/rests/RestBlocks.h"
#include "Recognition/staves/StaffZones.h"

namespace vx {

static bool IsSilent(CLocMgrSet& set, int staff, CRect measure)
{
    const auto& stems = set.StaffData(staff).stems;
    return !set.rests.HasIntersecting(measure) && std::none_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
        return stem.notes.Count() > 0 && OverlapsHorizontally(stem.boundRect, measure);
    });
}

void FindRestsOfSilentMeasures(CLocMgrSet& set, const BarlineTable& barlines)
{
    const CRunLengthImage& image = set.UnerasedImage();
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (int bar = 0; const auto zones = BarZones(image, set.Staves(), staff, barlines[staff], bar); ++bar) {
            const CRect measure = zones->staff;
            if (set.Staves()[staff].LineCount() != 5 || !IsSilent(set, staff, measure))
                continue;
            if (const std::optional<RestBlocks> rest = FindRestBlocks(image, set.Staves()[staff], measure);
                rest && rest->bars == 1)
                set.rests.AddRest(staff,
                                  {rest->box.left, rest->box.top, rest->box.right,
                                   rest->box.top + rest->box.Height() / 4}, // half a space
                                  RestKind::Whole);
        }
}

} // namespace vx
