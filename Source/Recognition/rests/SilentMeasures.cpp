/*
 * Goes through the bars of each five-line staff until BarZones has no more, and adds a whole or
 * breve rest where a bar holds neither rests nor notes and FindRestBlocks finds a single block in
 * it. IsSilent asks the same set that receives the new rests.
 */
#include "Recognition/rests/SilentMeasures.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/rests/RestBlocks.h"
#include "Recognition/staves/StaffZones.h"

namespace vx {

static bool IsSilent(CLocMgrSet& set, int staff, CRect measure)
{
    const auto& stems = set.StaffData(staff).stems;
    return !set.rests.HasIntersecting(measure) && !set.multiMeasureRests.HasIntersecting(measure) &&
           std::none_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
               // A stem without heads does not make a measure sound.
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
            const std::optional<RestBlocks> rest = FindRestBlocks(image, set.Staves()[staff], measure);
            if (!rest || rest->blocks != 1 || rest->bars > 2)
                continue;
            const CRect& box = rest->box; // of two spaces
            const bool isWhole = rest->bars == 1;
            // A whole rest takes the upper quarter of the box, a breve its upper half: of 40 rows,
            // 10 or 20.
            const int height = box.Height() / (isWhole ? 4 : 2);
            set.rests.AddRest(staff, {box.left, box.top, box.right, box.top + height},
                              isWhole ? RestKind::Whole : RestKind::Breve);
        }
}

} // namespace vx
