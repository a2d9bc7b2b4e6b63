/*
 * Checks how a list of staff entries joins barlines and groups staves, by comparing bare bit
 * patterns. With refills the one shared list, a test runs an operation on it, and Result reads the
 * flags back. In a hexadecimal digit 3 opens a group, 1 continues it, 5 closes it and 7 is a staff
 * alone, so {3, 1, 1, 5} joins four staves.
 */
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/StaffBracketing.h"

#include <gtest/gtest.h>

#include <random>

namespace vx {

namespace {

using namespace bracketing;
using Flags = std::vector<int32_t>;

class Bracketing : public testing::Test
{
protected:
    CStaffBracketing& With(const Flags& flags)
    {
        list.entries.clear();
        for (const int32_t ofStaff : flags)
            list.entries.push_back({nullptr, ofStaff});
        return list;
    }

    Flags Result() const
    {
        Flags flags;
        for (const CStaffBracketing::Entry& entry : list.entries)
            flags.push_back(entry.flags);
        return flags;
    }

    // Declared first because list is built from a part of its score.
    CScoreDocument document;
    CStaffBracketing list{*document.GetScore().InsertPartWithUndo(document.GetTransaction(), 0)};
};

TEST_F(Bracketing, BarlinesAreJoinedAndBroken)
{
    // Several selected staves are parted from each other but not from the rest; a single one is
    // parted from the staff above it.
    const std::pair<std::vector<int>, Flags> breaks[] = {
        {{1, 2}, {3, 5, 3, 5}}, {{1, 2, 3}, {3, 5, 7, 7}}, {{2}, {3, 5, 3, 5}}};
    for (const auto& [selected, wanted] : breaks) {
        With({3, 1, 1, 5}).BreakBarlinesBetween(selected);
        list.NormalizeBarlineGroups();
        EXPECT_EQ(Result(), wanted);
    }
    With({7, 7, 7, 7, 7}).SetGroup(Barlines, {1, 2, 3});
    list.NormalizeBarlineGroups();
    EXPECT_EQ(Result(), (Flags{7, 3, 1, 5, 7}));

    // The group in the third digit lies within that in the second and decides: staves 1 and 2
    // share barlines, staff 0 stays alone, and the last two, without brackets, are joined.
    With({0x37, 0x317, 0x557, 7, 7}).BreakBarlinesByBrackets();
    EXPECT_EQ(Result(), (Flags{0x37, 0x313, 0x555, 3, 5}));
}

TEST_F(Bracketing, WrongGroupsAreFoundAndCorrected)
{
    // A group still open at the last staff is not reported, yet it is corrected. In the last case
    // the group in the third digit outreaches the one in the second and is cut to its end.
    const std::tuple<Flags, int, Flags> cases[] = {
        {{0x700}, -1, {0x700}},
        {{0x50, 0x10}, 0, {0x70, 0x70}},
        {{0, 0x30}, -1, {0, 0x70}},
        {{0x30, 0x30, 0x50}, 1, {0x70, 0x30, 0x50}},
        {{0x330, 0x150, 0x500}, 1, {0x330, 0x550, 0x700}},
    };
    for (const auto& [flags, wrong, corrected] : cases) {
        EXPECT_EQ(With(flags).FindInvalidEntry(), wrong);
        list.CorrectGroups();
        EXPECT_EQ(Result(), corrected);
    }
}

TEST_F(Bracketing, WhateverIsSelectedTheCorrectionLeavesNoFault)
{
    // The fixed seed repeats the same clicks in every run. Each click works on what the former
    // ones left, and the selection may be empty.
    std::mt19937 random(1);
    With(Flags(7, 7));
    for (int click = 0; click < 2000; ++click) {
        std::vector<int> selected;
        for (int staff = 0; staff < 7; ++staff)
            if (random() % 2 == 0)
                selected.push_back(staff);
        const BracketGroup& group = random() % 2 == 0 ? Bracket : Brace;
        random() % 3 == 0 ? list.ClearGroup(group, selected) : list.SetGroup(group, selected);
        list.CorrectGroups();
        ASSERT_EQ(list.FindInvalidEntry(), -1) << testing::PrintToString(Result());
    }
}

} // namespace

} // namespace vx
