#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CStaff;
class InstrumentTable;

/// Returns what the mixer and dialogs call a staff. One with a blank name, which shows none on the page, has that of
/// its sound here.
CString GetNameForLists(CStaff& staff);

/// What a name says about a staff that the user gives it to.
struct ChosenStaffName
{
    static constexpr int LongestAbbreviation = 15;

    CString name;
    CString abbreviation;
    int instrument = -1; ///< An index in the table, or -1 when it has none of that name.
};
ChosenStaffName ChooseStaffName(const CString& typed, const InstrumentTable& instruments);

/// For what stands before the staff in one line after the other of a printed page: first its name, later perhaps an
/// abbreviation.
void LearnPrintedName(CStaff& staff, const CString& printed);

} // namespace vx
