/*
 * Draws heads, stems and ledger lines as ink on blank pages and checks what the searches for small
 * heads and small notes make of them. The drawing comes first, then a CLocMgrSet is built from the
 * page's runs and SetUpStaffGeometry is called before any search. For small notes an engine and a
 * candidate stroke are set by hand as well.
 */
#include "Recognition/notes/SmallHeads.h"

#include "Recognition/DrawnPage.h"
#include "Recognition/PageNetworks.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/SmallNotes.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

/// In tight print, the ledger line of a higher note crosses the stem before it.
TEST(SmallHeads, EndBelowTheLedgerLineOfTheNextNote)
{
    constexpr int StemX = 400, HeadTop = 162;
    DrawnPage page(1000, 500);
    StaffTable table;
    table.staves = {page.Staff(50, 950, 200)};
    for (int row = -8; row <= 8; ++row) {
        // Half the width of a slanted oval, nine columns at row 0. The divisor 72 keeps the root
        // real, as row * row is at most 64. The term row / 3 moves the upper rows to the right,
        // towards the stem.
        const int half = int(9 * std::sqrt(1 - row * row / 72.)), x = StemX - 7 - row / 3;
        page.Fill({x - half, HeadTop + 8 + row, x + half, HeadTop + 9 + row});
    }
    const CRect stem(StemX, 110, StemX + 3, 181);
    page.Fill(stem);
    page.Fill({StemX - 22, 178, StemX + 40, 181});                // its own
    page.Fill({StemX - 4, HeadTop - 3, StemX + 40, HeadTop + 1}); // that of the next note
    CLocMgrSet set(page.Runs(), table);
    set.SetUpStaffGeometry();

    const std::optional<HeadPatch> head = FindHeadPatch(stem, CLocStem::Lower, set.StaffData(0).context);
    ASSERT_TRUE(head);
    EXPECT_GE(head->rect.top, HeadTop);
}

/// It may be the farther one.
TEST(SmallNotes, BelongToTheStaffFromWhichLedgerLinesLeadToThem)
{
    constexpr int Space = 20, StemX = 400, HeadY = 270;
    for (const bool isOfLower : {false, true}) {
        DrawnPage page(1000, 700);
        StaffTable table;
        table.staves = {page.Staff(50, 950, 100, Space), page.Staff(50, 950, 400, Space)};
        for (int row = -6; row <= 6; ++row) {
            const int half = int(9 * std::sqrt(1 - row * row / 42.)), x = StemX - 7 - row / 3;
            page.Fill({x - half, HeadY + row, x + half, HeadY + row + 1});
        }
        const CRect stem(StemX, HeadY - 55, StemX + 2, HeadY);
        page.Fill(stem);
        // Rows 280 to 380 lead to the lower staff, rows 200 to 260 to the upper one. The head at
        // 270 is 90 rows from the upper staff and 130 from the lower, so distance alone would
        // choose the upper one both times.
        for (int y = isOfLower ? HeadY + Space / 2 : 180 + Space; isOfLower ? y < 400 : y < HeadY; y += Space)
            page.Fill({StemX - 24, y - 1, StemX + 10, y + 1});
        PageNetworks engine(page);
        CLocMgrSet set(page.Runs(), table);
        set.engine = &engine;
        set.SetUpStaffGeometry();
        // The stroke is listed with the upper staff in both rounds, yet the lower staff has to
        // return the note in the second.
        set.StaffData(0).candidateRects = {RectToXYWH(stem)};
        for (const int staff : {0, 1})
            EXPECT_EQ(FindSmallNotes(set.StaffData(staff), HeadSizes(set)).size(), staff == int(isOfLower));
    }
}

/// The search for upright strokes reaches over the gaps of worn print.
TEST(SmallNotes, HaveNoFingerAtTheEndOfTheirStem)
{
    constexpr int StemX = 400, HeadY = 210;
    DrawnPage page(1000, 500);
    StaffTable table;
    table.staves = {page.Staff(50, 950, 200)};
    for (int row = -6; row <= 6; ++row) {
        const int half = int(9 * std::sqrt(1 - row * row / 42.)), x = StemX - 7 - row / 3;
        page.Fill({x - half, HeadY + row, x + half, HeadY + row + 1});
    }
    const CRect stem(StemX, HeadY - 55, StemX + 2, HeadY);
    page.Fill(stem);
    page.Fill({StemX - 1, stem.top - 25, StemX + 4, stem.top - 5}); // a 4
    page.Fill({StemX - 8, stem.top - 13, StemX + 6, stem.top - 9});
    PageNetworks engine(page);
    CLocMgrSet set(page.Runs(), table);
    set.engine = &engine;
    set.SetUpStaffGeometry();
    // The candidate starts at row 130, with the figure, but the stem at 155. Five rows of paper,
    // 150 to 154, part them.
    set.StaffData(0).candidateRects = {RectToXYWH(CRect(stem.left, stem.top - 25, stem.right, stem.bottom))};
    const std::vector<SmallNote> notes = FindSmallNotes(set.StaffData(0), HeadSizes(set));
    ASSERT_EQ(notes.size(), 1u);
    EXPECT_EQ(notes[0].stem.top, stem.top);
}

} // namespace
} // namespace vx
