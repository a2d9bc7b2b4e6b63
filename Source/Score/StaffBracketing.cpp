#include "Score/StaffBracketing.h"

#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

CStaffBracketing::CStaffBracketing(const CPart& part)
{
    for (const auto& staff : part.GetSystemManager().GetStaves())
        entries.push_back({staff.get(), staff->GetBracketing()});
}

void CStaffBracketing::Normalise()
{
    for (const BracketGroup& group : bracketing::Groups) {
        for (size_t i = 0; i < entries.size(); ++i) {
            int32_t& flags = entries[i].flags;
            if ((flags & group.member) == 0)
                continue;
            const int32_t above = i == 0 ? 0 : entries[i - 1].flags;
            const int32_t below = i + 1 == entries.size() ? 0 : entries[i + 1].flags;
            if ((above & group.member) == 0 || (above & group.ends) != 0)
                flags |= group.starts;
            if ((below & group.member) == 0 || (below & group.starts) != 0)
                flags |= group.ends;
        }
    }
}

void CStaffBracketing::JoinNewStaff(size_t index, bool toStaffAbove)
{
    if (toStaffAbove ? index == 0 : index + 1 >= entries.size())
        return;
    Entry& added = entries[index];
    int32_t& neighbour = entries[toStaffAbove ? index - 1 : index + 1].flags;
    for (const BracketGroup& group : bracketing::Groups) {
        const int32_t edge = toStaffAbove ? group.ends : group.starts; // where the neighbour faces the new staff
        added.flags &= ~group.all;
        if ((neighbour & group.member) == 0)
            continue;
        if ((neighbour & edge) == 0) {
            added.flags |= group.member;
        }
        else if (!added.staff->IsOssia()) {
            neighbour &= ~edge;
            added.flags |= group.member | edge;
        }
        else if (group.member == bracketing::Barlines.member) {
            added.flags |= group.all; // An ossia beside a group stays outside it, with barlines of its own.
        }
    }
}

void CStaffBracketing::Apply(CEditTransaction& transaction) const
{
    const EditLevel level(transaction, undo::ChangeBracketing);
    for (const Entry& entry : entries) {
        if (entry.flags != entry.staff->GetBracketing())
            entry.staff->SetBracketingWithUndo(transaction, entry.flags);
    }
}

void CPart::UpdateStaffBracketing(CEditTransaction& transaction)
{
    CStaffBracketing model(*this);
    model.Normalise();
    model.Apply(transaction);
}

bool CStaff::IsInGrandStaffWith(const CStaff& other) const
{
    using vx::bracketing::Brace;
    const int first = std::min(index, other.index);
    const int last = std::max(index, other.index);
    for (int i = first; i <= last; ++i) {
        const int32_t flags = manager->GetStaff(i)->bracketing;
        if ((flags & Brace.all) == 0 || (i > first && (flags & Brace.starts)) || (i < last && (flags & Brace.ends)))
            return false;
    }
    return true;
}

} // namespace vx
