// Finding the staves of the page.

#include "Recognition/builder/ScoreBuilder.h"

namespace vx {

namespace {

/// Leaves -1 when the step leads outside.
bool Step(int& index, int step, int count)
{
    // Any step other than Next or Previous is itself the new index. From -1, Next leads to 0,
    // while Previous gives -2, which becomes -1 again.
    index = step == CScoreBuilder::Next ? index + 1 : step == CScoreBuilder::Previous ? index - 1 : step;
    if (index < 0 || index >= count)
        index = -1;
    return index >= 0;
}

} // namespace

int CScoreBuilder::TotalStaffCount() const
{
    int count = 0;
    for (const RecogSystem& system : staffLayout)
        count += int(system.staves.size());
    return count;
}

const RecogStaff* CScoreBuilder::StaffByFlatIndex(int number) const
{
    const RecogStaff* found = nullptr;
    // The walk has no early exit, so a match is kept while number counts on below zero. With
    // number 2 the third staff is taken; a negative number finds none.
    ForEachStaff([&](const RecogStaff& staff) { found = number-- == 0 ? &staff : found; });
    return found;
}

bool CScoreBuilder::StepSystemCursor(int cursor, int step)
{
    // A staff index counts within one system, so it must not be carried over into the next.
    ResetStaffCursor(cursor);
    return Step(cursors[cursor].system, step, SystemCount());
}

bool CScoreBuilder::StepCursor(int cursor, int step)
{
    return Step(cursors[cursor].staff, step, cursors[cursor].system < 0 ? 0 : CursorSystemStaffCount(cursor));
}

// Takes a number counted over all systems. With systems of 3 and 2 staves, 4 becomes staff 1 of
// system 1. A negative or too large number leaves the cursor as it was.
bool CScoreBuilder::SetCursorToStaff(int cursor, int number)
{
    for (int system = 0; number >= 0 && system < SystemCount(); ++system) {
        const int count = int(staffLayout[system].staves.size());
        if (number < count) {
            cursors[cursor] = {system, number};
            return true;
        }
        number -= count;
    }
    return false;
}

int CScoreBuilder::StaffBelow(CPoint place) const
{
    int found = -1;
    ForEachStaff([&](const RecogStaff& staff) {
        if (found < 0 && !staff.isOssia && IsOnPageOf(staff, place) && staff.rect.top > place.y)
            found = staff.staffNumber;
    });
    return found;
}

int CScoreBuilder::StaffAbove(CPoint place) const
{
    int found = -1;
    ForEachStaff([&](const RecogStaff& staff) {
        // Later matches replace earlier ones, so the last staff that ends above the place wins,
        // where StaffBelow keeps the first.
        if (!staff.isOssia && IsOnPageOf(staff, place) && staff.rect.bottom < place.y)
            found = staff.staffNumber;
    });
    return found;
}

/// Two pages of an open book may lie side by side.
bool CScoreBuilder::IsOnPageOf(const RecogStaff& staff, CPoint place) const
{
    return spine == 0 || (staff.rect.left > spine) == (place.x > spine);
}

} // namespace vx
