/*
 * Moves signs away from the staff until they clear what belongs nearer to it. FindWayOut measures
 * the missing room, and KeepOffNotes adds it to the sign's pitch through the transaction.
 * ShowAmongOthers reveals a dynamic or a line, settles it in this way and then lets the signs
 * farther out that touch it do the same.
 */
#include "Score/Edits/SignsOffNotes.h"

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vx {

/// Returns by how much its height has to change.
static int32_t FindWayOut(const StaffSign& sign)
{
    // Starting from 0 means a sign with room to spare stays where it is and is never drawn closer
    // to the staff.
    int32_t lack = 0;
    for (const StaffSign::Stretch& place : sign.GetStretches()) {
        ForEachAtStaff(*place.measure, KindsInside(sign.GetTag()), [&](const AtStaff& inside) {
            if (inside.from > place.to || inside.to < place.from)
                return;
            const int32_t room = sign.IsBelow() ? inside.extent.bottom - sign.GetExtent().top
                                                : sign.GetExtent().bottom - inside.extent.top;
            // Room is negative where the two overlap. If half the gap were 4, a room of 1 would
            // lack 3, and an overlap of 2 would lack 6. The largest lack over all stretches
            // counts.
            lack = std::max(lack, GapBetweenSigns / 2 - room);
        });
    }
    return sign.IsBelow() ? -lack : lack;
}

// Signs touch if they are on the same side, their heights meet and they share a place in one
// measure. Equal edges count as meeting. Positions are compared only within the same measure.
static bool Touch(const StaffSign& a, const StaffSign& b)
{
    if (a.IsBelow() != b.IsBelow() || a.GetExtent().bottom > b.GetExtent().top ||
        b.GetExtent().bottom > a.GetExtent().top)
        return false;
    return std::any_of(a.GetStretches().begin(), a.GetStretches().end(), [&](const StaffSign::Stretch& one) {
        return std::any_of(b.GetStretches().begin(), b.GetStretches().end(), [&](const StaffSign::Stretch& other) {
            return one.measure == other.measure && one.from <= other.to && other.from <= one.to;
        });
    });
}

/// What belongs farther out than a dynamic makes way for it.
static void PushOthersOut(CEditTransaction& transaction, const StaffSign& sign)
{
    const std::vector<RecordTag> kinds = KindsOutside(tags::Dynamic); // It stands in a row with hairpins.
    const auto makesWay = [&](const std::optional<StaffSign>& other) {
        // Find may yield no sign for a chunk, so the optional is tested before its tag is read.
        return other && std::find(kinds.begin(), kinds.end(), other->GetTag()) != kinds.end() && Touch(*other, sign);
    };
    for (const StaffSign::Stretch& stretch : sign.GetStretches()) {
        for (const auto& chunk : stretch.measure->GetChunks()) {
            if (makesWay(StaffSign::Find(*chunk)))
                KeepOffNotes(transaction, static_cast<CMeasureSimplePosChunk&>(*chunk));
        }
        // Lines are reached through their pieces in the measure, but the height belongs to the
        // data behind them, so that is what gets moved.
        for (const CLongChunk* piece : stretch.measure->GetPieces()) {
            if (makesWay(StaffSign::Find(piece->GetData())))
                KeepOffNotes(transaction, piece->GetData());
        }
    }
}

void ShowAmongOthers(CEditTransaction& transaction, CDynaSymbolChunk& mark)
{
    mark.SetHiddenWithUndo(transaction, false);
    KeepOffNotes(transaction, mark);
    // The StaffSign is built only now, so that it has the height which KeepOffNotes has just given
    // the mark.
    PushOthersOut(transaction, StaffSign(mark));
}

void ShowAmongOthers(CEditTransaction& transaction, CLongChunkData& line)
{
    line.HideWithUndo(transaction, false);
    KeepOffNotes(transaction, line);
    PushOthersOut(transaction, StaffSign(line));
}

void KeepOffNotes(CEditTransaction& transaction, CMeasureSimplePosChunk& sign)
{
    // Way is positive above the staff and negative below, so adding it leads outwards on both
    // sides. With 0, no operation is run.
    if (const int32_t way = FindWayOut(StaffSign(sign)); way != 0)
        sign.SetPitchWithUndo(transaction, sign.GetPitch() + way);
}

void KeepOffNotes(CEditTransaction& transaction, CLongChunkData& line)
{
    // The base pitch is changed for the line as a whole, by the largest lack found along its
    // stretches.
    if (const int32_t way = FindWayOut(StaffSign(line)); way != 0)
        line.ChangeBasePitch(transaction, line.GetBasePitch() + way);
}

} // namespace vx
