// Staves and bars that come back after an undo.

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

bool CSystemManager::RestoreStaff(LoadedObjects& loaded, int32_t id, int index, const std::vector<int32_t>& measureIds)
{
    std::unique_ptr<CStaff> restored = loaded.Take<CStaff>(id, part);
    // Nothing in the score has changed yet when this gives up.
    if (restored == nullptr)
        return false;
    IScoreMidiLink::TellAfter(&IScoreMidiLink::StaffAdded, [&]() -> CStaff& {
        CStaff& staff = AddStaff(std::move(restored), index);
        // Measures are matched to bars by position, up to the end of the shorter list. AddStaff
        // has to come first, because each measure goes in at the index that the staff then has.
        for (size_t i = 0; i < std::min(bars.size(), measureIds.size()); ++i) {
            if (auto measure = loaded.Take<CMeasure>(measureIds[i], *bars[i]))
                bars[i]->SetMeasure(staff.GetIndex(), std::move(measure));
        }
        loaded.Bind();
        loaded.Finish();
        return staff;
    });
    return true;
}

bool CSystemManager::RestoreBar(LoadedObjects& loaded, int32_t id, int32_t barlineId, int index, bool barlineBefore)
{
    std::unique_ptr<CSystem> restored = loaded.Take<CSystem>(id, part);
    std::shared_ptr<CBarlineChunk> barline = loaded.Share<CBarlineChunk>(barlineId);
    // Both are needed, and this is checked before AddBar, so a failure adds no bar that lacks its
    // barline.
    if (restored == nullptr || barline == nullptr)
        return false;

    // What was in force in the bar and still is beside it, is not made a second time.
    for (const CSystem* neighbour : {GetSystem(index - 1), GetSystem(index)}) {
        if (neighbour == nullptr)
            continue;
        // The neighbours are looked up before AddBar, while index - 1 and index still stand for
        // the bars on both sides of the gap.
        if (neighbour->GetTimeSignature() != nullptr)
            loaded.KeepStanding(neighbour->GetTimeSignature());
        // A time signature belongs to the bar, but keys are held by the measures, so those of each
        // staff are kept one by one.
        for (const auto& measure : neighbour->GetMeasures()) {
            if (measure->GetKeySignature() != nullptr)
                loaded.KeepStanding(measure->GetKeySignature());
        }
    }

    IScoreMidiLink::TellAfter(&IScoreMidiLink::BarAdded, [&]() -> CSystem& {
        CSystem& bar = AddBar(std::move(restored), index);
        JoinNewBar(bar, std::move(barline), barlineBefore);
        loaded.Bind();
        loaded.Finish();
        FinishNewBar(bar);
        // This needs the index of the new bar and comes after its signatures are bound, so that
        // the chains can take them in.
        for (const auto& staff : staves)
            staff->ChainSignaturesFrom(bar.GetIndex());
        return bar;
    });
    return true;
}

} // namespace vx
