/*
 * Checks how key signatures, time signatures and clefs from several sources are brought together.
 * Most tests enter signs by hand into the lists of a shared symbol set, draw ink where remains of
 * signs should be, and then call the step that completes, merges or drops entries. The staves are
 * often entered several times with the same geometry, so that a small page can stand for many
 * lines. The tests at the end run the whole recognizer on prepared pages and look at its state
 * after one named pass, or compare it with what a single scan reads by itself.
 */
#include "PageRun.h"
#include "Recognition/PageNetworks.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/signatures/ClefDetection.h"
#include "Recognition/signatures/KeySignatureRecognizer.h"
#include "Recognition/signatures/TimeSignatureScan.h"

#include <gmock/gmock.h>

#include <cstring>

namespace vx {
namespace {

/// So many accidentals, each 20 wide, with a gap before one of them.
std::vector<CRect> Accidentals(int count, int left = 200, int gapBefore = 99)
{
    // The signs follow each other every 22 columns, and from the given index on they stand 25
    // further right. Five signs from 200 with a gap before index 3 begin at 200, 222, 244, 291 and
    // 313. The default of 99 lies beyond the counts used here, so it means no gap.
    std::vector<CRect> rects;
    for (int i = 0; i < count; ++i)
        rects.emplace_back(CPoint(left + 22 * i + (i >= gapBefore ? 25 : 0), 90), CSize(20, 60));
    return rects;
}

class SignatureSources : public testing::Test
{
protected:
    SignatureSources()
    {
        // The flags link the two staves to one system. Tests that need separate lines replace the
        // table with unlinked staves and set up the geometry again.
        table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 300)};
        table[0].flags = StaffLink::Below, table[1].flags = StaffLink::Above;
        set.SetUpStaffGeometry();
    }

    DrawnPage page{1000, 600};
    StaffTable table;
    /// What is left of worn signs behind the clefs of all staves.
    void DrawRemains()
    {
        page.Fill({120, 90, 300, 550});
        page.Runs();
    }

    // Declared last because it is built from the page and the table.
    CLocMgrSet set{page.Runs(), table};
};

TEST_F(SignatureSources, ASweptKeyReplacesAKnownOneUnlessThatGoesOnWithoutAGap)
{
    const struct
    {
        // Negative numbers are flats. Five unbroken sharps outlast three swept ones, but give way
        // to them where a gap follows the third. Four flats outlast two even with a gap. A swept
        // key of the other kind replaces the known one.
        int known, gapBefore, swept, result; // in fifths
    } cases[] = {{3, 99, 4, 4}, {-4, 99, -2, -4}, {5, 99, 3, 5}, {5, 3, 3, 3}, {-4, 2, -2, -4}, {3, 99, -2, -2}};
    for (const auto& [known, gapBefore, swept, result] : cases) {
        CLocMgrKeySign& keys = set.keySignatures;
        keys.RemoveAll();
        keys.AddOrReplace(0, known < 0, Accidentals(std::abs(known), 200, gapBefore));
        keys.AddOrReplace(0, swept < 0, Accidentals(std::abs(swept)));
        ASSERT_EQ(keys.GetCount(), 1);
        EXPECT_EQ(keys.EntryAt(0).Fifths(), result) << known << " " << swept;
    }
}

TEST_F(SignatureSources, AWornKeyIsCompletedOnlyWhereItsNeighboursVouchForIt)
{
    DrawRemains();
    using Keys = std::vector<int>; // in fifths, of lines with one staff each
    const std::pair<Keys, Keys> cases[] = {
        {{3, 2, 3, 0, 3}, {3, 3, 3, 3, 3}},
        {{-1, -4, -4, -4, -4}, {-4, -4, -4, -4, -4}},
        {{-2, -2, -2, 0, 0}, {-2, -2, -2, 0, 0}}, // another piece begins
        {{2, -1, 2, 2, 2}, {2, -1, 2, 2, 2}},
        {{1, 2, 3, 4, 5}, {1, 2, 3, 4, 5}},
        {{3, 0, 2, 2, 2, 3, 2, 2, 2, 3}, Keys(10, 3)}, // Nobody sees a third sharp three times where there is none.
        {{2, 2, 2, 2, 2, 2, 2, 3, 3, 3}, {2, 2, 2, 2, 2, 2, 2, 3, 3, 3}},
    };
    for (const auto& [read, completed] : cases) {
        // Each line gets the same staff, so all of them meet the same ink behind the clef and
        // differ just in the keys read there.
        table.staves.assign(read.size(), page.Staff(50, 950, 100));
        set.SetUpStaffGeometry();
        CLocMgrKeySign& keys = set.keySignatures;
        keys.RemoveAll();
        for (int staff = 0; staff < table.Count(); ++staff)
            if (read[staff] != 0)
                keys.AddOrReplace(staff, read[staff] < 0, Accidentals(std::abs(read[staff]), 120));
        keys.CompleteWornKeys();
        // Starts with zeros, so a staff that still has no key shows up as 0 in the comparison.
        Keys result(read.size());
        for (int i = 0; i < keys.GetCount(); ++i)
            result[keys.EntryAt(i).staff] = keys.EntryAt(i).Fifths();
        EXPECT_EQ(result, completed);
    }
}

TEST_F(SignatureSources, AKeyWithNothingBehindItIsWhole)
{
    table.staves.assign(5, page.Staff(50, 950, 100));
    set.SetUpStaffGeometry();
    // Four lines show three flats against two in the first, but no ink was drawn behind the signs.
    // Without a trace of a third flat the neighbours are not enough.
    for (int staff = 0; staff < 5; ++staff)
        set.keySignatures.AddOrReplace(staff, true, Accidentals(staff == 0 ? 2 : 3, 120));
    set.keySignatures.CompleteWornKeys();
    EXPECT_EQ(set.keySignatures.EntryAt(0).Fifths(), -2);
}

/// An engraver may set the first note so close that it touches the key.
TEST_F(SignatureSources, AccidentalsBeforeANoteAreAKeyWhereMostLinesBeginWithThem)
{
    page.Fill({160, 90, 190, 150});
    page.Runs();
    const trevakin::Trevakin networks;
    // The note is on the first staff alone. Two signs there survive if the other lines begin with
    // them too, and are dropped if no other line does. A single sign is dropped even though the
    // others agree.
    const std::pair<std::vector<int>, int> cases[] = {{{2, 2, 2, 2}, 4}, {{2, 0, 0, 0}, 0}, {{1, 1, 1, 1}, 3}};
    for (const auto& [read, left] : cases) {
        table.staves.assign(read.size(), page.Staff(50, 950, 100));
        set.SetUpStaffGeometry();
        set.engine = &networks;
        CLocMgrKeySign& keys = set.keySignatures;
        keys.RemoveAll();
        for (int staff = 0; staff < table.Count(); ++staff)
            if (read[staff] != 0)
                keys.AddOrReplace(staff, false, Accidentals(read[staff], 142 - 22 * (read[staff] - 1)));
        set.StaffData(0).stems.emplace_back().notesRect = {163, 120, 189, 140};
        keys.DropKeySignaturesOnNotes();
        EXPECT_EQ(keys.GetCount(), left) << read[0] << " " << read[1];
    }
}

TEST_F(SignatureSources, WithinALineAKeyChangesOnAllStaves)
{
    table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 250), page.Staff(50, 950, 400)};
    table[0].flags = StaffLink::Below, table[1].flags = StaffLink::Both, table[2].flags = StaffLink::Above;
    page.Fill({568, 90, 600, 490}); // the heads right behind the accidentals
    page.Runs();
    set.SetUpStaffGeometry();
    const trevakin::Trevakin networks;
    set.engine = &networks;
    // The three flats end at 564, four columns before the heads. On one staff of the system they
    // are dropped as accidentals of the note; on all three staves they are a key.
    for (const int changing : {1, 3}) {
        set.keySignatures.RemoveAll();
        for (int staff = 0; staff < changing; ++staff)
            set.keySignatures.AddOrReplace(staff, true, Accidentals(3, 500));
        set.keySignatures.DropKeySignaturesOnNotes();
        EXPECT_EQ(set.keySignatures.GetCount(), changing == 3 ? 3 : 0);
    }
}

/// In some print the first sign stands well behind the clef.
TEST_F(SignatureSources, AStaffHasAKeyWhereTheOthersOfItsSystemShowIt)
{
    const StaffRecord upper = table[0], lower = table[1];
    // Two systems of two staves, the second with the same geometry as the first. The first staff
    // alone lacks the key.
    table.staves = {upper, lower, upper, lower};
    set.SetUpStaffGeometry();
    set.clefs.Add(0, {60, 90, 110, 190}, ClefCode::Treble);
    for (const int staff : {1, 2, 3})
        set.keySignatures.AddOrReplace(staff, true, Accidentals(3, 150));
    // The first call shows that agreement of the others does not suffice while the paper is blank.
    // The second has the same entries and differs by a stroke near column 150, where the other
    // keys begin.
    set.keySignatures.CompleteWornKeys();
    EXPECT_EQ(set.keySignatures.GetCount(), 3);
    page.Fill({152, 90, 155, 150}); // the stroke of a flat that was not read
    page.Runs();
    set.keySignatures.CompleteWornKeys();
    EXPECT_EQ(set.keySignatures.GetCount(), 4);
}

TEST_F(SignatureSources, AKeyEndsBeforeALineThatHasNothingBehindItsClef)
{
    table.staves.clear();
    for (const int top : {50, 200, 350, 500})
        table.staves.push_back(page.Staff(50, 950, top));
    set.SetUpStaffGeometry();
    for (int staff = 0; staff < 4; ++staff)
        set.clefs.Add(staff, {60, 40 + 150 * staff, 110, 140 + 150 * staff}, ClefCode::Treble);
    // The order of the two rounds matters: the stroke drawn at 152 in the first is still there in
    // the second. It then stands behind the place of a flat at 120 to 140 and must not count as
    // its remains.
    for (const int left : {150, 120}) { // Some engravers leave much room behind the clef.
        set.keySignatures.RemoveAll();
        for (const int staff : {0, 1, 3})
            set.keySignatures.AddOrReplace(staff, true, Accidentals(1, left));
        const auto endsAtThird = [&] { return set.keySignatures.EndsKeyAt(table.Systems(), 2); };
        EXPECT_TRUE(endsAtThird());
        page.Fill({left + 2, 350, left + 5, 400}); // the stroke of a worn flat
        page.Runs();
        EXPECT_FALSE(endsAtThird());
    }
}

TEST_F(SignatureSources, AKeyIsOverWhereNoStaffShowsItAnyLonger)
{
    const StaffRecord upper = table[0], lower = table[1];
    table.staves = {upper, lower, upper, lower, upper, lower, upper, lower};
    set.SetUpStaffGeometry();
    for (const int staff : {0, 1, 2, 3})
        set.keySignatures.AddOrReplace(staff, true, Accidentals(1, 120));
    const auto endsAt = [&](size_t line) { return set.keySignatures.EndsKeyAt(table.Systems(), line); };
    EXPECT_TRUE(endsAt(2));
    // The key is shown by the first two systems. It does not end at the second, which still has
    // it, nor at the fourth, since it was over before that.
    EXPECT_FALSE(endsAt(1) || endsAt(3));
    set.keySignatures.AddOrReplace(7, true, Accidentals(1, 120)); // it was only lost in between
    EXPECT_FALSE(endsAt(2));
    set.keySignatures.RemoveAll();
    for (const int staff : {0, 1})
        set.keySignatures.AddOrReplace(staff, true, Accidentals(1, 120));
    EXPECT_TRUE(endsAt(1));
}

TEST_F(SignatureSources, WhatIsLeftOfAWornKeyIsNoRest)
{
    table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 300), page.Staff(50, 950, 500)};
    DrawRemains();
    set.SetUpStaffGeometry();
    // The middle staff is completed from one sharp to three, which then reach from 120 to 184. The
    // rest at 145 lies within them and goes, the one at 200 stays. On the first staff the key was
    // whole already, so its rests are not touched.
    for (const auto& [staff, fifths] : {std::pair(0, 3), std::pair(1, 1), std::pair(2, 3)})
        set.keySignatures.AddOrReplace(staff, false, Accidentals(fifths, 120));
    for (const int left : {145, 200})
        for (const int staff : {0, 1})
            set.rests.AddRest(staff, {left, 110 + 200 * staff, left + 15, 140 + 200 * staff}, RestKind::Eighth);
    set.keySignatures.CompleteWornKeys();
    std::vector<std::pair<int, int>> rests;
    for (int i = 0; i < set.rests.GetCount(); ++i)
        rests.emplace_back(set.rests.GetAt(i).staff, set.rests.GetAt(i).rect.left);
    EXPECT_THAT(rests, testing::UnorderedElementsAre(std::pair(0, 145), std::pair(0, 200), std::pair(1, 200)));
}

TEST_F(SignatureSources, NaturalsJoinTheKeyBehindThemOrStandAlone)
{
    CLocMgrKeySign& keys = set.keySignatures;
    keys.AddOrReplace(0, true, Accidentals(2, 300));
    // These naturals would lie on the flats themselves, which begin at 300, and are refused. The
    // next three end at 274, before the key, and make it five signs; the two at 600 have no key
    // behind them and become an entry of their own with no fifths.
    EXPECT_FALSE(keys.MergeNaturals(0, Accidentals(2, 305)));
    keys.MergeNaturals(0, Accidentals(3, 210));
    keys.MergeNaturals(0, Accidentals(2, 600));
    ASSERT_EQ(keys.GetCount(), 2);
    EXPECT_EQ(keys.EntryAt(0).SignCount(), 5);
    EXPECT_EQ(keys.EntryAt(1).Fifths(), 0);
}

TEST_F(SignatureSources, ATimeThatTheNetworksHaveReadBeatsAScannedOne)
{
    CLocMgrTimeSign& times = set.timeSignatures;
    for (const int x : {200, 500}) {
        times.AddStaffSignature(true, 0, {x, 100, x + 30, 180}, 3, 4);
        times.AddStaffSignature(false, 1, {x, 300, x + 30, 380}, 3, 4);
    }
    // It lies two columns beside the 3/4 at 200 on the same staff and takes its place. At 500
    // nothing competes, so the signs of both staves remain as two elements of one entry.
    times.AddCandidate(1, {202, 300, 232, 380}, 6, 8);
    times.RemoveDuplicates();
    ASSERT_EQ(times.GetCount(), 2);
    EXPECT_EQ(times.EntryAt(0).numerator, 6);
    EXPECT_EQ(times.EntryAt(1).elements.size(), 2u);
}

TEST_F(SignatureSources, ACInAKeySignatureIsNoTime)
{
    const BarlineTable barlines(2);
    CLocMgrTimeSign& times = set.timeSignatures;
    set.keySignatures.AddOrReplace(0, true, Accidentals(3, 100));
    const struct
    {
        int left, numerator, denominator;
        bool isTime;
    } cases[] = {{110, 0, 4, false}, {110, 0, 2, false}, {180, 0, 4, true}, {160, 3, 4, true}};
    // The key covers columns 100 to 164. A numerator of 0 stands for the C or its cut form, which
    // is dropped inside the key and kept at 180. Digits are kept even though they overlap the key
    // by 4 columns.
    for (const auto& [left, numerator, denominator, isTime] : cases) {
        times.RemoveAll();
        times.AddCandidate(0, {left, 100, left + 30, 140}, numerator, denominator);
        times.DropMisplaced(barlines);
        EXPECT_EQ(times.GetCount(), isTime) << left << " " << numerator;
    }
}

/// Where both sources read a signature, a fault in one of them would never show.
TEST(SignatureSource, TheSweepAloneReadsKeysOfTwoAccidentalsAndMore)
{
    // The 15 staves run from seven flats to seven sharps. Without the three that have one
    // accidental or none, 12 are left, so two of these pages allow no miss.
    for (const auto& [name, least] : {std::pair("keys-treble", 12), {"keys-bass", 12}, {"keys-alto", 10}}) {
        int right = 0;
        RunPage(TestPage(name), [&](const char* pass, const CPageRecognizer& recognizer, const ToolkitImage&) {
            for (int staff = 0; std::strcmp(pass, "keys") == 0 && staff < 15; ++staff)
                for (const KeySignatureCandidate& key : SweepKeySignatures(recognizer.Symbols().StaffData(staff)))
                    right += key.Count() * (key.kind == KeyAccidental::Flat ? -1 : 1) == staff - 7;
        });
        EXPECT_GE(right, least) << name;
    }
}

TEST(SignatureSource, AHeadAboveTheEndOfASlurIsNoBassClef)
{
    DrawnPage page(1003, 400);
    StaffTable table;
    table.staves = {page.Staff(50, 950, 100)};
    for (const CPoint& head : {CPoint(457, 120), CPoint(500, 100)}) {
        page.Head(head);
        page.Fill({head.x + 10, 30, head.x + 14, head.y});
    }
    for (int x = 0; x < 100; ++x) {
        // The curve starts at 495, 118 under the second head and sinks to the left, flatter and
        // flatter, down to row 197. Together with the heads it resembles the curl of a bass clef.
        const int y = 118 + 80 * x * (200 - x) / 10000;
        page.Fill({495 - x, y - 1, 499 - x, y + 3});
    }
    CLocMgrSet set(page.Runs(), table);
    set.SetUpStaffGeometry();
    PageNetworks networks(page);
    set.engine = &networks;
    FindClefs(set, {{{46, 0, 50}, {946, 0, 950}}});
    EXPECT_EQ(set.clefs.GetCount(), 0);
}

TEST(SignatureSource, AWornClefIsKnownByThoseOfTheOtherSystems)
{
    // Gives the boxes of the bass clefs as they stand after the pass of that name; later passes do
    // not enter into it.
    const auto clefsOf = [](ToolkitImage page) {
        std::vector<CRect> boxes;
        RunPage(std::move(page), [&](const char* pass, const CPageRecognizer& recognizer, const ToolkitImage&) {
            const CLocMgrClef& clefs = recognizer.Symbols().clefs;
            for (int i = 0; std::strcmp(pass, "clefs") == 0 && i < clefs.GetCount(); ++i)
                if (clefs.GetAt(i).value == ClefCode::Bass)
                    boxes.push_back(clefs.GetAt(i).rect);
        });
        return boxes;
    };
    const std::vector<CRect> clefs = clefsOf(TestPage("keys-bass"));
    ASSERT_EQ(clefs.size(), 15u);
    // The first page was handed over to the recognizer, so a fresh one is made and worn at the
    // boxes found on the first. The check of the size above makes the index 7 valid.
    ToolkitImage page = TestPage("keys-bass");
    for (const int worn : {0, 7}) { // their dots and the ends of their tails are gone
        const CRect& clef = clefs[worn];
        SetImageBits(page, clef.right - clef.Width() / 3, clef.top, clef.Width() / 3, clef.Height(), true);
        SetImageBits(page, clef.left, clef.bottom - clef.Height() / 3, clef.Width(), clef.Height() / 3, true);
    }
    EXPECT_EQ(clefsOf(std::move(page)).size(), 15u);
}

TEST(SignatureSource, TheScanAloneReadsTimesByTheirShape)
{
    int right = 0, wrong = 0;
    RunPage(TestPage("times"), [&](const char* pass, const CPageRecognizer& recognizer, const ToolkitImage&) {
        const CLocMgrSet& set = recognizer.Symbols();
        for (int i = 0; std::strcmp(pass, "times") == 0 && i < set.timeSignatures.GetCount(); ++i) {
            const auto& swept = set.timeSignatures.EntryAt(i);
            // The scan starts 14 columns before the sign that the recognizer has found. A place
            // where it reads nothing counts neither as right nor as wrong, so both limits below
            // are needed.
            if (const auto time = TimeSignatureAt(set.StaffData(swept.staff).context, swept.rect.left - 14))
                ++(time->numerator == swept.numerator && time->denominator == swept.denominator ? right : wrong);
        }
    });
    EXPECT_GE(right, 38);
    EXPECT_LE(wrong, 5); // it knows no 7, and few 1s
}

} // namespace
} // namespace vx
