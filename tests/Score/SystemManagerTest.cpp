/*
 * Checks that bars, barlines, staves and measures still fit together after a part has been edited.
 * A test builds a PartFixture from a number of staves and a number of bars, changes it through its
 * manager and, where the structure changes, lets ExpectWhole walk the grid of bars and staves from
 * both sides. To this the tests add what belongs to their own operation, such as ids, bar numbers
 * or staff order. The last ones join whole parts, whose objects pass to a new owner.
 */
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Measure.h"
#include "ScoreFixture.h"

#include <gtest/gtest.h>

#include <future>
#include <set>

namespace vx {

namespace {

/// What holds after every operation: see CSystemManager.
void ExpectWhole(const CSystemManager& manager)
{
    for (int i = 0; i < manager.GetSystemCount(); ++i) {
        const CSystem& bar = *manager.GetSystem(i);
        EXPECT_EQ(bar.GetIndex(), i);
        EXPECT_EQ(bar.GetStartBarline()->GetFollowingBar(), &bar);
        EXPECT_EQ(bar.GetEndBarline()->GetPrecedingBar(), &bar);
        // For the last bar this asks for an index one past the end, and the result has to equal
        // what the last barline gives as its following bar.
        const CSystem* next = manager.GetSystem(i + 1);
        EXPECT_EQ(bar.GetEndBarline()->GetFollowingBar(), next);
        // Fatal, unlike the checks above, since the loop below indexes the measures by staff and
        // must not run past a short list.
        ASSERT_EQ(bar.GetMeasures().size(), manager.GetStaves().size());
        for (int j = 0; j < manager.GetStaffCount(); ++j) {
            const CStaff& staff = *manager.GetStaff(j);
            EXPECT_EQ(staff.GetIndex(), j);
            ASSERT_EQ(staff.GetMeasures().size(), manager.GetSystems().size());
            EXPECT_EQ(staff.GetMeasure(i), bar.GetMeasure(j));
            // A place in the grid may be empty: the comparison above then needs null on both
            // sides, and no owners can be checked.
            if (const CMeasure* measure = bar.GetMeasure(j)) {
                EXPECT_EQ(&measure->GetSystem(), &bar);
                EXPECT_EQ(&measure->GetStaff(), &staff);
            }
        }
    }
}

} // namespace

TEST(SystemManager, ANewBarTakesTheBarlineOfTheSideThatIsAskedFor)
{
    struct Case
    {
        int index;
        bool barlineBefore;
        bool newOneIsBefore;
    };
    // Only the first row gives something other than the flag asks for: before bar 0 the new
    // barline stands in front of the new bar even with barlineBefore false. Between the bars and
    // behind them the flag decides.
    for (const Case& c : {Case{0, false, true},
                          {0, true, true},
                          {1, false, false},
                          {1, true, true},
                          {2, false, false},
                          {2, true, true}}) {
        SCOPED_TRACE(testing::Message() << c.index << ' ' << c.barlineBefore);
        PartFixture fixture(2, 2);
        constexpr int32_t NewBarline = 1001;
        CSystem& bar = fixture.GetManager().CreateBarWithoutMeasures(1000, NewBarline, c.index, c.barlineBefore);
        bar.CreateMissingMeasures();
        EXPECT_EQ(bar.GetStartBarline()->GetId() == NewBarline, c.newOneIsBefore);
        EXPECT_EQ(bar.GetEndBarline()->GetId() == NewBarline, !c.newOneIsBefore);
        ExpectWhole(fixture.GetManager());
    }
}

TEST(SystemManager, ARemovedBarLeavesTheBarlineThatIsKept)
{
    for (const bool dropStart : {true, false}) {
        for (const int index : {0, 1, 2}) {
            SCOPED_TRACE(testing::Message() << dropStart << ' ' << index);
            PartFixture fixture(2, 3);
            const CSystem& bar = fixture.GetBar(index);
            // Taken before the removal, because afterwards the bar is gone and one of its barlines
            // is no longer in the part.
            const int32_t dropped = (dropStart ? bar.GetStartBarline() : bar.GetEndBarline())->GetId();
            const int32_t kept = (dropStart ? bar.GetEndBarline() : bar.GetStartBarline())->GetId();
            fixture.GetManager().RemoveBar(fixture.GetBar(index), dropStart);
            ExpectWhole(fixture.GetManager());
            EXPECT_EQ(fixture.part->FindBarlineById(dropped), nullptr);
            EXPECT_NE(fixture.part->FindBarlineById(kept), nullptr);
        }
    }
}

TEST(SystemManager, StavesComeAndGoInEveryBar)
{
    PartFixture fixture(2, 3);
    const int32_t last = fixture.GetStaff(1).GetId();
    // The ossia takes index 1 and pushes the second staff to index 2. The normal index of that
    // staff stays 1, since ossias are not counted in it.
    CStaff& between = fixture.GetManager().CreateStaff(1000, CStaff::OssiaAbove, 1);
    ExpectWhole(fixture.GetManager());
    EXPECT_EQ(fixture.GetStaff(2).GetNormalIndex(), 1);
    EXPECT_EQ(fixture.GetStaff(2).CountOssiasAbove(), 1);
    fixture.GetManager().RemoveStaff(between);
    ExpectWhole(fixture.GetManager());
    EXPECT_EQ(fixture.GetStaff(1).GetId(), last);
}

TEST(SystemManager, BarsThatComeTogetherAreAllNumbered)
{
    PartFixture fixture(1, 3);
    {
        const CSystemManager::UpdatePause pause(fixture.GetManager());
        // Each index refers to the bars as they are at that moment: three bars have become six
        // when the last one comes, so 6 appends. The numbers are read after the pause has ended
        // with its scope.
        for (const int index : {2, 0, 0, 6})
            fixture.GetManager().CreateBar(index, CSystem::DefaultWidth, CBarlineChunk::Single);
    }
    ASSERT_EQ(fixture.GetManager().GetSystemCount(), 7);
    for (int bar = 0; bar < 7; ++bar)
        EXPECT_EQ(fixture.GetBar(bar).GetBarNumber(), bar + 1);
    EXPECT_EQ(fixture.GetBar(6).GetEndBarline()->GetBarNumber(), 8);
}

TEST(SystemManager, MultiRestsCountAsTheirBars)
{
    PartFixture fixture(1, 3);
    // The bar now stands for numbers 2 to 5, so the next one is 2 + 4 = 6 and the closing barline
    // has 7. A search for 5 ends at the rest, while 0 and 7 lie outside the bars.
    fixture.GetBar(1).SetMultiRestCount(4);
    EXPECT_EQ(fixture.GetBar(0).GetBarNumber(), 1);
    EXPECT_EQ(fixture.GetBar(1).GetBarNumber(), 2);
    EXPECT_EQ(fixture.GetBar(2).GetBarNumber(), 6);
    EXPECT_EQ(fixture.GetBar(2).GetEndBarline()->GetBarNumber(), 7);
    const CSystemManager& manager = fixture.GetManager();
    EXPECT_EQ(manager.FindBarByNumber(0), nullptr);
    EXPECT_EQ(manager.FindBarByNumber(5), &fixture.GetBar(1));
    EXPECT_EQ(manager.FindBarByNumber(6), &fixture.GetBar(2));
    EXPECT_EQ(manager.FindBarByNumber(7), nullptr);
}

TEST(SystemManager, MeasuresOfTwoStavesChangePlaces)
{
    PartFixture fixture(2, 2);
    const int32_t first = fixture.GetMeasure(0, 0).GetId();
    const int32_t second = fixture.GetMeasure(1, 1).GetId();
    fixture.GetManager().SwapMeasures(fixture.GetStaff(0), 0, fixture.GetStaff(1), 1);
    EXPECT_EQ(fixture.GetMeasure(0, 0).GetId(), second);
    EXPECT_EQ(fixture.GetMeasure(1, 1).GetId(), first);
    ExpectWhole(fixture.GetManager());
}

TEST(SystemManager, PagesBuiltOnThreadsOfTheirOwnAreJoinedWithIdsThatAreUnique)
{
    std::vector<std::future<std::unique_ptr<PartFixture>>> pages;
    for (int staves : {2, 1, 3})
        pages.push_back(std::async(std::launch::async, [staves] { return std::make_unique<PartFixture>(staves, 4); }));
    // Four documents have given out ids by now, which must not collide once joined. Each page dies
    // at the end of the statement that appends it, so the whole part may not depend on it.
    PartFixture whole(2, 1);
    for (auto& page : pages)
        whole.part->AppendPart(*page.get()->part, false);

    ScoreObjectList objects;
    whole.part->CollectInto(objects);
    // The measures are added by hand. If one were in the list twice, the sizes below would differ
    // just as for two objects with one id.
    for (const auto& staff : whole.GetManager().GetStaves())
        objects.insert(objects.end(), staff->GetMeasures().begin(), staff->GetMeasures().end());
    std::set<int32_t> ids;
    for (const CScoreObject* object : objects)
        ids.insert(object->GetId());
    EXPECT_EQ(whole.GetManager().GetSystemCount(), 13);
    EXPECT_EQ(ids.size(), objects.size());
    EXPECT_GT(whole.document.NextObjectId(), *ids.rbegin());
}

TEST(SystemManager, BarsOfAnotherPartAreAppendedToTheStavesThatMatch)
{
    const auto addClef = [](PartFixture& fixture, int staff, CClefChunk::Kind kind) {
        auto clef = std::make_unique<CClefChunk>(fixture.document.NextObjectId());
        clef->SetKind(kind);
        fixture.GetMeasure(staff, 0).AddChunk(std::move(clef));
        fixture.GetStaff(staff).ChainClefs();
    };
    for (const bool fromBottom : {false, true}) {
        SCOPED_TRACE(fromBottom);
        PartFixture fixture(2, 2);
        PartFixture other(2, 1);
        addClef(other, 1, CClefChunk::Percussion);
        other.GetBar(0).GetStartBarline()->AddJump(std::make_unique<CJumpChunk>(900, CJumpChunk::Segno));
        // Kept as an address, because the measure itself has to move into the other part, not a
        // copy of it.
        const CMeasure* drums = &other.GetMeasure(1, 0);

        // Neither part has the other's second staff: from the top it comes behind the own one, from the bottom before
        // it, and then the first staves match in the same way.
        fixture.part->AppendPart(*other.part, fromBottom);
        ExpectWhole(fixture.GetManager());
        ASSERT_EQ(fixture.GetManager().GetStaffCount(), 3);
        ASSERT_EQ(fixture.GetManager().GetSystemCount(), 3);
        EXPECT_EQ(&fixture.GetMeasure(fromBottom ? 1 : 2, 2), drums);
        // The segno stood on the first barline of the other part, so the barline where the parts
        // meet has to carry it now.
        EXPECT_TRUE(fixture.GetBar(2).GetStartBarline()->HasJump(CJumpChunk::Segno));
        EXPECT_EQ(other.GetManager().GetSystemCount(), 0);
    }
}

} // namespace vx
