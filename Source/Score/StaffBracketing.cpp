/*
 * Keeps the marks that say which staves share a bracket, a brace or their barlines.
 * CStaffBracketing copies the flags of a part's staves, its other methods work on that copy, and
 * Apply writes the differences back. Several methods leave groups cut open, and a later pass such
 * as MarkEnds, CloseGroups or CorrectGroups has to make the marks match again. Entries are found
 * by staff index, so the staves must keep their number and order from construction to Apply.
 * AreInOneGroup reads the staves themselves and does not see changes that still wait in a copy.
 */
#include "Score/StaffBracketing.h"

#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

/// The ends that a brace lacks on a staff where a bracket begins or ends: it may not run across those.
int32_t MissingBraceEnds(int32_t flags)
{
    using bracketing::Brace, bracketing::Bracket;
    if ((flags & Brace.member) == 0)
        return 0;
    // A braced staff where a bracket starts may have 0x130; it lacks 0x200, the start of the
    // brace. The last mask drops ends that are already there, so 0 means that nothing is missing.
    return (((flags & Bracket.starts) != 0 ? Brace.starts : 0) | ((flags & Bracket.ends) != 0 ? Brace.ends : 0)) &
           ~flags;
}

/// Follows one kind of group down the staves.
struct GroupWalk
{
    BracketGroup group;
    bool isInside = false;

    // All three bits are compared, so a staff with both ends, a group of its own, neither opens,
    // goes on nor closes. The walk passes it as if it were outside.
    bool Opens(int32_t flags) const { return (flags & group.all) == (group.member | group.starts); }
    bool GoesOn(int32_t flags) const { return (flags & group.all) == group.member; }
    bool Closes(int32_t flags) const { return (flags & group.all) == (group.member | group.ends); }

    /// Steps to the next staff. Returns whether its flags fit those above.
    bool Accept(int32_t flags)
    {
        // Inside a group the next staff must go on or close it; outside it may do neither.
        const bool fits = isInside == (GoesOn(flags) || Closes(flags));
        isInside = Opens(flags) || GoesOn(flags);
        return fits;
    }

    /// Steps to the next staff, and makes it fit.
    void Correct(int32_t& flags, int32_t& above)
    {
        // Accept overwrites isInside, but the repair depends on the state before it: a group left
        // open ends on the staff above, while a staff that continues nothing becomes a start. The
        // new isInside holds for the repaired flags, too.
        const bool wasInside = isInside;
        if (Accept(flags))
            return;
        if (wasInside)
            above |= group.ends;
        else
            flags |= group.starts;
    }
};

} // namespace

CStaffBracketing::CStaffBracketing(const CPart& part)
{
    for (const auto& staff : part.GetSystemManager().GetStaves())
        entries.push_back({staff.get(), staff->GetBracketing()});
}

void CStaffBracketing::Normalise()
{
    for (const BracketGroup& group : bracketing::Groups)
        MarkEnds(group);
}

void CStaffBracketing::CloseGroups(const CStaffBracketing& before)
{
    Normalise();
    DropLeftovers(before);
}

void CStaffBracketing::MarkEnds(const BracketGroup& group)
{
    for (size_t i = 0; i < entries.size(); ++i) {
        int32_t& flags = entries[i].flags;
        if ((flags & group.member) == 0)
            continue;
        const int32_t above = i == 0 ? 0 : entries[i - 1].flags;
        const int32_t below = i + 1 == entries.size() ? 0 : entries[i + 1].flags;
        // A mark on one side of a border calls for its counterpart on the other, so one pass
        // suffices. Marks are only added: 0x10 between two staves without brackets becomes 0x70.
        if ((above & group.member) == 0 || (above & group.ends) != 0)
            flags |= group.starts;
        if ((below & group.member) == 0 || (below & group.starts) != 0)
            flags |= group.ends;
    }
}

void CStaffBracketing::DropLeftovers(const CStaffBracketing& before)
{
    for (const BracketGroup& group : {bracketing::Bracket, bracketing::Brace}) {
        // They are collected first, because clearing a staff at once would cut the group open for
        // its ossias, which would then no longer count as left over.
        std::vector<Entry*> leftovers;
        for (size_t i = 0; i < entries.size(); ++i) {
            if (IsInGroupOfOne(i, group) && !before.IsInGroupOfOne(i, group))
                leftovers.push_back(&entries[i]);
        }
        for (Entry* entry : leftovers)
            entry->flags &= ~group.all;
    }
}

/// Its ossias don't make a group of a staff: the same player reads them.
bool CStaffBracketing::IsInGroupOfOne(size_t index, const BracketGroup& group) const
{
    const auto goesOnBeyond = [&](size_t i, int32_t edge) {
        return (entries[i].flags & (group.member | edge)) == group.member;
    };
    // Walks outwards from the staff to the marks that close its group on both sides. A staff that
    // is no member stays alone here.
    size_t first = index, last = index;
    while (first > 0 && goesOnBeyond(first, group.starts))
        --first;
    while (last + 1 < entries.size() && goesOnBeyond(last, group.ends))
        ++last;
    if ((entries[first].flags & group.starts) == 0 || (entries[last].flags & group.ends) == 0)
        return false; // It is in none, or in one that has been cut open.
    return std::count_if(entries.begin() + first, entries.begin() + last + 1,
                         [](const Entry& entry) { return !entry.staff->IsOssia(); }) < 2;
}

void CStaffBracketing::JoinAsBefore(const CStaff& upper, const CStaff& lower, const CStaff& upperBefore,
                                    const CStaff& lowerBefore)
{
    for (const BracketGroup& group : bracketing::Groups) {
        // Indices can only be compared within one manager, so that is tested first.
        if (&upperBefore.GetManager() == &lowerBefore.GetManager() && AreInOneGroup(upperBefore, lowerBefore, group)) {
            RemoveEndsBetween(upper.GetIndex(), lower.GetIndex(), group);
            continue;
        }
        int32_t& above = entries[upper.GetIndex()].flags;
        int32_t& below = entries[lower.GetIndex()].flags;
        above |= (above & group.member) != 0 ? group.ends : 0;
        below |= (below & group.member) != 0 ? group.starts : 0;
    }
}

/// Ossias stand between staves, too. Those with a group of their own keep it.
void CStaffBracketing::RemoveEndsBetween(int upper, int lower, const BracketGroup& group)
{
    for (int i = upper; i <= lower; ++i) {
        int32_t& flags = entries[i].flags;
        // With brackets, 0x50 above 0x30 becomes 0x10 above 0x10. The upper staff keeps its start
        // and the lower one its end, as these face away from the gap.
        if ((flags & group.all) != group.all)
            flags &= ~((i > upper ? group.starts : 0) | (i < lower ? group.ends : 0));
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
        // The group runs on past the neighbour, so the new staff is in its midst and needs no end.
        if ((neighbour & edge) == 0) {
            added.flags |= group.member;
        }
        else if (!added.staff->IsOssia()) {
            // The end moves outwards: beside a staff above with barlines 0x5, that becomes 0x1 and
            // the new staff gets 0x5.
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

void CStaffBracketing::SetGroup(const BracketGroup& group, const std::vector<int>& staves)
{
    // Old ends within the selection would split the new group. Groups that reach beyond the
    // selection are cut open by this, which CorrectGroups mends for brackets and braces.
    ClearGroup(group, staves);
    for (const int staff : staves)
        entries[staff].flags |=
            group.member | (staff == staves.front() ? group.starts : 0) | (staff == staves.back() ? group.ends : 0);
}

void CStaffBracketing::ClearGroup(const BracketGroup& group, const std::vector<int>& staves)
{
    for (const int staff : staves)
        entries[staff].flags &= ~group.all;
}

/// The first of them stays joined to the staves above it, and the last to those below.
void CStaffBracketing::BreakBarlinesBetween(const std::vector<int>& staves)
{
    using bracketing::Barlines;
    for (const int staff : staves) {
        const bool isLast = staff == staves.back();
        // Staves 2, 3 and 4 get 0x5, 0x7 and 0x3. A single staff is first and last at once and
        // gets 0x3, which parts it from the staff above.
        entries[staff].flags |=
            Barlines.member | (staff != staves.front() || isLast ? Barlines.starts : 0) | (isLast ? 0 : Barlines.ends);
    }
}

void CStaffBracketing::CorrectGroups()
{
    // Brackets must be finished, including one still open at the last staff, before braces are cut
    // at their ends.
    GroupWalk brackets = {bracketing::Bracket}, braces = {bracketing::Brace};
    for (size_t i = 0; i < entries.size(); ++i)
        brackets.Correct(entries[i].flags, entries[i > 0 ? i - 1 : 0].flags);
    if (brackets.isInside)
        entries.back().flags |= brackets.group.ends;
    for (size_t i = 0; i < entries.size(); ++i) {
        entries[i].flags |= MissingBraceEnds(entries[i].flags);
        braces.Correct(entries[i].flags, entries[i > 0 ? i - 1 : 0].flags);
    }
    if (braces.isInside)
        entries.back().flags |= braces.group.ends;
}

void CStaffBracketing::NormalizeBarlineGroups()
{
    for (Entry& entry : entries) {
        if ((entry.flags & bracketing::Barlines.member) == 0)
            entry.flags |= bracketing::Barlines.all;
    }
    MarkEnds(bracketing::Barlines);
}

void CStaffBracketing::BreakBarlinesByBrackets()
{
    using namespace bracketing;
    for (size_t i = 0; i < entries.size(); ++i) {
        int32_t& flags = entries[i].flags;
        // A new group of barlines begins where membership changes or where one bracket or brace
        // directly follows another. Neighbours that have neither share their barlines, too.
        const bool starts = i == 0 || ((flags ^ entries[i - 1].flags) & (Bracket.member | Brace.member)) != 0 ||
                            (flags & (Bracket.starts | Brace.starts)) != 0;
        // Old ends are dropped, so that MarkEnds derives them from the new starts alone.
        flags = (flags & ~Barlines.all) | Barlines.member | (starts ? Barlines.starts : 0);
    }
    MarkEnds(Barlines);
}

int CStaffBracketing::FindInvalidEntry() const
{
    GroupWalk brackets = {bracketing::Bracket}, braces = {bracketing::Brace};
    for (size_t i = 0; i < entries.size(); ++i) {
        const int32_t flags = entries[i].flags;
        // A group left open shows only at the next staff: if staff 2 lacks its end, 3 is returned.
        if (!brackets.Accept(flags) || MissingBraceEnds(flags) != 0 || !braces.Accept(flags))
            return int(i);
    }
    return -1;
}

void CPart::UpdateStaffBracketing(CEditTransaction& transaction)
{
    CStaffBracketing model(*this);
    // Taken before the ends are marked: when 0x30 has lost its partner, it is no group of one here
    // but becomes 0x70 in the model, and so goes. A staff that had 0x70 already keeps it.
    const CStaffBracketing before = model;
    model.CloseGroups(before);
    model.Apply(transaction);
}

bool AreInOneGroup(const CStaff& one, const CStaff& other, const BracketGroup& group)
{
    const int first = std::min(one.GetIndex(), other.GetIndex());
    const int last = std::max(one.GetIndex(), other.GetIndex());
    for (int i = first; i <= last; ++i) {
        const int32_t flags = one.GetManager().GetStaff(i)->GetBracketing();
        // A start is allowed only on the first staff and an end only on the last; elsewhere they
        // would part the two. The order of the arguments does not matter, but both must have the
        // same manager.
        if ((flags & group.all) == 0 || (i > first && (flags & group.starts)) || (i < last && (flags & group.ends)))
            return false;
    }
    return true;
}

bool CStaff::IsInGrandStaffWith(const CStaff& other) const
{
    return AreInOneGroup(*this, other, vx::bracketing::Brace);
}

} // namespace vx
