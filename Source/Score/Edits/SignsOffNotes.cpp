#include "Score/Edits/SignsOffNotes.h"

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"

#include <algorithm>

namespace vx {

/// Returns by how much its height has to change.
static int32_t FindWayOut(const StaffSign& sign)
{
    int32_t lack = 0;
    for (const StaffSign::Stretch& place : sign.GetStretches()) {
        ForEachAtStaff(*place.measure, KindsInside(sign.GetTag()), [&](const AtStaff& inside) {
            if (inside.from > place.to || inside.to < place.from)
                return;
            const int32_t room = sign.IsBelow() ? inside.extent.bottom - sign.GetExtent().top
                                                : sign.GetExtent().bottom - inside.extent.top;
            lack = std::max(lack, GapBetweenSigns / 2 - room);
        });
    }
    return sign.IsBelow() ? -lack : lack;
}

void KeepOffNotes(CEditTransaction& transaction, CMeasureSimplePosChunk& sign)
{
    if (const int32_t way = FindWayOut(StaffSign(sign)); way != 0)
        sign.SetPitchWithUndo(transaction, sign.GetPitch() + way);
}

void KeepOffNotes(CEditTransaction& transaction, CLongChunkData& line)
{
    if (const int32_t way = FindWayOut(StaffSign(line)); way != 0)
        line.ChangeBasePitch(transaction, line.GetBasePitch() + way);
}

} // namespace vx
