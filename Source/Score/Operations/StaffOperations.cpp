/*
 * Creates, removes and restores staves for the insert and delete operations, and reads a voice's
 * program and transposition. A StaffPlace holds ids, index and kind but no pointers, so each
 * change looks its part up again in the score. Remove writes the staff and its measures to a
 * stream before it takes them out. Restore brings them back from loaded objects, while Create
 * makes new measures under the stored ids.
 */
#include "Score/Operations/StaffOperations.h"

#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreMidiLink.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

namespace vx {

StaffPlace StaffPlace::Of(const CStaff& staff)
{
    StaffPlace place = {staff.GetPart().GetId(), staff.GetId(), staff.GetIndex(), staff.GetKind(), {}};
    for (const CMeasure* measure : staff.GetMeasures())
        place.measures.push_back(measure->GetId());
    return place;
}

bool StaffPlace::Create(CScore& score) const
{
    const CPart* owner = score.FindPartById(part);
    if (owner == nullptr)
        return false;
    CSystemManager& manager = owner->GetSystemManager();
    IScoreMidiLink::TellAfter(&IScoreMidiLink::StaffAdded, [&]() -> CStaff& {
        CStaff& staff = manager.CreateStaff(id, kind, index);
        // The bar at index i gets the id measures[i], so the list needs an entry for each bar that
        // the part has now.
        for (const auto& bar : manager.GetSystems())
            CMeasure::AttachTo(std::make_unique<CMeasure>(measures[bar->GetIndex()]), *bar, staff);
        return staff;
    });
    return true;
}

bool StaffPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    const CPart* owner = score.FindPartById(part);
    return owner != nullptr && owner->GetSystemManager().RestoreStaff(loaded, id, index, measures);
}

bool StaffPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    const CPart* owner = score.FindPartById(part);
    CStaff* staff = owner == nullptr ? nullptr : owner->FindStaffById(id);
    if (staff == nullptr)
        return false;
    // Writing comes before RemoveStaff because it still reads the staff and its measures.
    staff->Write(kept, false);
    for (const CMeasure* measure : staff->GetMeasures())
        measure->Write(kept, false);
    owner->GetSystemManager().RemoveStaff(*staff);
    return true;
}

uint8_t StaffProgramSetting::Get(const CStaff& staff) const
{
    auto& asked = const_cast<CStaff&>(staff); // the instrument is made when it is first asked for
    return asked.GetVoiceInstrument(which).GetProgramValue();
}

int32_t StaffTranspositionSetting::Get(const CStaff& staff) const
{
    const CMidiInstrument& instrument = const_cast<CStaff&>(staff).GetVoiceInstrument(which);
    // A voice without its own transposition yields the marker, so an inverse operation can put
    // that state back.
    return instrument.HasTranspose() ? instrument.GetTranspose() : CMidiInstrument::StaffTransposition;
}

} // namespace vx
