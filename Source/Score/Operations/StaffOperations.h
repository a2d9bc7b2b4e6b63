#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"
#include "Score/Staff.h"

#include <utility>
#include <vector>

namespace vx {

/// A staff with its measures.
struct StaffPlace
{
    using Object = CStaff;

    int32_t part;
    int32_t id;
    int index;
    CStaff::Kind kind;
    std::vector<int32_t> measures; ///< Their ids, in the order of the bars.

    static StaffPlace Of(const CStaff& staff);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpStaffIns = InsertOperation<StaffPlace>;
using COpStaffDel = DeleteOperation<StaffPlace>;

struct StaffBracketingSetting : ScoreSetting<CStaff, int32_t>
{
    int32_t Get(const CStaff& staff) const { return staff.GetBracketing(); }
    void Set(CStaff& staff, int32_t flags) const
    {
        staff.SetBracketing(flags);
        for (const auto& spanner : staff.GetSpanners()) {
            if (spanner->tag == tags::Hairpin || spanner->tag == tags::Crescendo)
                spanner->Refresh(); // Under a brace both hands share it.
        }
    }
};
using COpStaffBracketing = ValueOperation<StaffBracketingSetting>;

/// The value is the staff's own name and short name.
struct StaffNamesSetting : ScoreSetting<CStaff, std::pair<CString, CString>>
{
    Value Get(const CStaff& staff) const { return {staff.GetOwnName(), staff.GetOwnShortName()}; }
    void Set(CStaff& staff, const Value& names) const
    {
        staff.SetName(names.first);
        staff.SetShortName(names.second);
    }
};
using COpStaffNameAbbr = ValueOperation<StaffNamesSetting>;

struct StaffInstrumentSetting : ScoreSetting<CStaff, int32_t>
{
    int32_t Get(const CStaff& staff) const { return staff.GetInstrumentIndex(); }
    void Set(CStaff& staff, int32_t index) const { staff.SetInstrumentIndex(index); }
};
using COpStaffTemplate = ValueOperation<StaffInstrumentSetting>;

/// The program of a voice. Staff and voice name the instrument, whose own id does not survive an undo.
struct StaffProgramSetting : ScoreSetting<CStaff, uint8_t>
{
    uint8_t Get(const CStaff& staff) const;
    void Set(CStaff& staff, uint8_t program) const { staff.SetVoiceProgram(which, program); }
};
using COpStaffVoiceInstr = ValueOperation<StaffProgramSetting>;

/// The voice's own transposition, or CMidiInstrument::StaffTransposition.
struct StaffTranspositionSetting : ScoreSetting<CStaff, int32_t>
{
    int32_t Get(const CStaff& staff) const;
    void Set(CStaff& staff, int32_t semitones) const { staff.GetVoiceInstrument(which).SetOwnTranspose(semitones); }
};
using COpStaffVoiceTransposition = ValueOperation<StaffTranspositionSetting>;

struct StaffDrumSetSetting : ScoreSetting<CStaff, DrumSetMap>
{
    DrumSetMap Get(const CStaff& staff) const { return staff.GetDrumSetMap(); }
    void Set(CStaff& staff, const DrumSetMap& map) const { staff.SetDrumSetMap(map); }
};
using COpStaffDrumSet = ValueOperation<StaffDrumSetSetting>;

} // namespace vx
