#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CStaff;

/// One way of joining neighbouring staves, as three bits of CStaff::GetBracketing.
struct BracketGroup
{
    int32_t member;
    int32_t starts = member << 1; ///< on the top staff of the group
    int32_t ends = member << 2;   ///< on its bottom staff
    int32_t all = member | starts | ends;
};

namespace bracketing {

constexpr BracketGroup Barlines = {0x1};
constexpr BracketGroup Bracket = {0x10};
constexpr BracketGroup Brace = {0x100};
constexpr std::array<BracketGroup, 3> Groups = {Barlines, Bracket, Brace};

} // namespace bracketing

/// Returns whether a group of that kind holds two staves of a part, and all between them.
bool AreInOneGroup(const CStaff& one, const CStaff& other, const BracketGroup& group);

/// The bracketing of all staves of a part, as a copy that is changed and then written back. It lasts for one edit.
class CStaffBracketing
{
public:
    struct Entry
    {
        CStaff* staff;
        int32_t flags;
    };

    explicit CStaffBracketing(const CPart& part);

    std::vector<Entry> entries; ///< in the order of the staves

    /// Marks the first and the last staff of each group that lacks them.
    void Normalise();
    /// Does that after groups have lost staves. Brackets and braces that have a single one left go, but not those that
    /// had only one before.
    void CloseGroups(const CStaffBracketing& before);
    /// Two staves become neighbours: what joined them before does so then, whatever their order was, and nothing else.
    /// Those before may be the staves of a copy.
    void JoinAsBefore(const CStaff& upper, const CStaff& lower, const CStaff& upperBefore, const CStaff& lowerBefore);
    /// Lets a staff that has just come into the part join the groups of the staff above it, or of the one below.
    void JoinNewStaff(size_t index, bool toStaffAbove);
    void Apply(CEditTransaction& transaction) const;

    // What the user does to the staves that he has selected. Their indices ascend.
    void SetGroup(const BracketGroup& group, const std::vector<int>& staves);
    void ClearGroup(const BracketGroup& group, const std::vector<int>& staves);
    void BreakBarlinesBetween(const std::vector<int>& staves); ///< Call NormalizeBarlineGroups afterwards.

    /// Closes the brackets and braces that such a change has cut open, and cuts braces at the ends of brackets.
    void CorrectGroups();
    void NormalizeBarlineGroups();  ///< Each staff comes to be in exactly one group of barlines.
    void BreakBarlinesByBrackets(); ///< Staves share their barlines when they are in the same bracket and brace.
    /// Returns the first staff whose bracket or brace does not fit the staves above it, or -1.
    int FindInvalidEntry() const;

private:
    void DropLeftovers(const CStaffBracketing& before);
    bool IsInGroupOfOne(size_t index, const BracketGroup& group) const;
    void RemoveEndsBetween(int upper, int lower, const BracketGroup& group);
    void MarkEnds(const BracketGroup& group);
};

} // namespace vx
