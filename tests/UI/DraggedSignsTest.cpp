// Signs that the user drags or deletes, and what hangs on them elsewhere.

#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Layout/PaintItem.h"
#include "UI/EditingTest.h"

#include <algorithm>

namespace vx {

namespace {

using namespace commands;

// Adds a drag that takes hold of a sign by one of its handles, so that a test can pick a start, an
// end or a corner without working out where it is drawn. The tests switch to NudgeTool before they
// drag, and call ShowScore after direct edits so that handles and points fit the changed score.
class DraggedSigns : public EditingTest
{
protected:
    /// Drags the first handle whose element and kind suit to the place.
    template <class Test>
    void DragHandle(int staff, int bar, Test isWanted, At target)
    {
        // The bar serves only to find its line; the handle may belong to a sign in another bar of
        // that line.
        StaffLine& line = LineOf(staff, bar);
        line.BuildHandles();
        const auto& handles = line.GetHandles();
        // The first match wins, so isWanted has to tell one end from the other where that matters.
        // Without a match, ASSERT_NE leaves just this helper: nothing is dragged, and the calling
        // test goes on to its own checks.
        const auto handle = std::find_if(handles.begin(), handles.end(), [&](auto* each) { return isWanted(*each); });
        ASSERT_NE(handle, handles.end());
        DragMouse(PointOf(**handle), PointOf(target));
    }
};

TEST_F(DraggedSigns, WhatTheHandsShareStaysTogether)
{
    // Puts a crescendo over beats 0 to 2 of bar 1 and a forte at the start of bar 2 on staff 0,
    // then shares each with the partner staff, which gives staff 1 its twins.
    const auto add = [&] {
        auto& hairpin = static_cast<CHairpinChunkData&>(*CLongChunkData::CreateWithUndo(
            Edit(), tags::Hairpin, CHairpinChunkData::Crescendo, {&Measure(0, 1), PositionOf({0, 1, 0})},
            {&Measure(0, 1), PositionOf({0, 1, 2})}));
        hairpin.ChangeBasePitch(Edit(), HeightAt(-3));
        ShareSpannerWithPartner(Edit(), hairpin);
        CDynaSymbolChunk& forte = InsertDynamic(Edit(), Measure(0, 2), CDynaSymbolChunk::F, PositionOf({0, 2, 0}));
        forte.SetPitchWithUndo(Edit(), HeightAt(-3));
        ShareDynamicWithPartner(Edit(), forte);
        ShowScore();
    };
    add();
    ASSERT_NE(FindSpanner(tags::Hairpin, 1), nullptr);
    // Bars are listed beside positions because a position counts within its bar, so the same
    // number can mean two places.
    const auto placesOf = [&](int staff) {
        const CLongChunkData& hairpin = *FindSpanner(tags::Hairpin, staff);
        const CMeasureChunk* forte = nullptr;
        // A drag may carry the dynamic into a neighbouring bar, so three bars are searched and the
        // first find is kept. One of them must hold it, as the pointer is used right after.
        for (const int bar : {1, 2, 3})
            forte = forte == nullptr ? Measure(staff, bar).FindChunkByTag(tags::Dynamic) : forte;
        return std::array{hairpin.GetStartMarker()->GetMeasure()->GetIndex(),
                          hairpin.GetStartMarker()->GetPosition(),
                          hairpin.GetEndMarker()->GetMeasure()->GetIndex(),
                          hairpin.GetEndMarker()->GetPosition(),
                          hairpin.GetBasePitch(),
                          forte->GetMeasure()->GetIndex(),
                          forte->GetPosition(),
                          forte->GetPitch()};
    };
    const auto before = placesOf(0);
    // Both halves are needed: if the drag did nothing, the staves would still agree, and only the
    // comparison with the old places shows that.
    const auto isMovedWithItsTwin = [&] {
        EXPECT_NE(placesOf(0), before);
        EXPECT_EQ(placesOf(0), placesOf(1));
    };
    Run(NudgeTool);
    // A hairpin's handles carry the tag of its pieces, whereas a dynamic's handle carries the
    // dynamic's own tag.
    const auto isHairpin = [&](const PaintItem& item) { return item.GetChunk().tag == PieceTag(tags::Hairpin); };
    // The rows fit together only if each begins with the same score: the last one looks up the
    // signs that the one before it deletes.
    CheckRows({
        {"the start goes to the bar before",
         [&] {
             DragHandle(0, 1, isHairpin, {0, 0, 3, -4});
         },
         isMovedWithItsTwin},
        {"the dynamic",
         [&] {
             DragHandle(0, 1, [](const PaintItem& item) { return item.GetChunk().tag == tags::Dynamic; },
                        {0, 2, 1, -4});
         },
         isMovedWithItsTwin},
        {"both are selected and deleted",
         [&] {
             // Only the signs on staff 0 are selected; their twins have to go with them.
             FindSpanner(tags::Hairpin)->Select();
             Measure(0, 2).FindChunkByTag(tags::Dynamic)->Select();
             Run(Delete);
         },
         [&] {
             EXPECT_TRUE(FindSpanner(tags::Hairpin) == nullptr && FindSpanner(tags::Hairpin, 1) == nullptr);
             EXPECT_TRUE(Measure(0, 2).FindChunkByTag(tags::Dynamic) == nullptr &&
                         Measure(1, 2).FindChunkByTag(tags::Dynamic) == nullptr);
         }},
        {"the hand at which they stand is removed", [&] { Bars().GetStaff(0)->DeleteWithUndo(Edit()); },
         [&] {
             // With staff 0 gone, the lower staff has index 0, so Measure(0, 2) yields the twin,
             // which has to be visible now that it is the one left.
             EXPECT_FALSE(FindSpanner(tags::Hairpin)->IsHidden());
             EXPECT_FALSE(Measure(0, 2).FindChunkByTag(tags::Dynamic)->IsHidden());
         }},
    });
}

TEST_F(DraggedSigns, ADynamicStaysAtItsNoteWhenABarlineIsDragged)
{
    const int32_t note = PositionOf({0, 1, 1});
    const CMeasure& measure = Measure(0, 1);
    // The sign stands at the note's position plus the clearance at the head of the bar. That
    // clearance is read again after the drag, so if the barline changes it, the sign's stored
    // position has to change by as much.
    const CDynaSymbolChunk& forte =
        InsertDynamic(Edit(), Measure(0, 1), CDynaSymbolChunk::F, note + measure.GetLayoutClearance());
    ShowScore();
    Run(NudgeTool);
    DragHandle(0, 0, [](const PaintItem& item) { return item.GetChunk().tag == tags::Barline; }, {0, 0, 1});
    EXPECT_NEAR(forte.GetPosition() - note, measure.GetLayoutClearance(), 2);
}

TEST_F(DraggedSigns, ATempoStaysAtItsNoteWhenAnotherBarIsSpaced)
{
    CSystem& narrow = *Bars().GetSystem(0);
    // Squeezes bar 0 to a sixtieth of the line. The numbers of bar 1 are read after ShowScore,
    // when the new width has taken effect.
    narrow.ResizeWithUndo(Edit(), LineOf(0, 0).GetWidth() / 60);
    ShowScore();
    const int32_t note = PositionOf({0, 1, 1});
    const int32_t head = Measure(0, 1).GetNominalClearance();
    std::vector<const CLongChunkEnd*> starts;
    // The starts lie 1.2 to 1.8 clearances behind the note's position: with a clearance of 1000,
    // at 1200, 1400, 1600 and 1800. The product comes before the division because 12 / 10 alone is
    // 1 in whole numbers.
    for (const int tenths : {12, 14, 16, 18})
        starts.push_back(CLongChunkData::CreateWithUndo(Edit(), tags::Accelerando, CAccelerandoChunkData::Accelerando,
                                                        {&Measure(0, 1), note + head * tenths / 10},
                                                        {&Measure(0, 2), PositionOf({0, 2, 1})})
                             ->GetStartMarker());
    ShowScore();
    const auto countFromNote = [&] {
        return std::count_if(starts.begin(), starts.end(), [&](const CLongChunkEnd* start) {
            return Measure(0, 1).FindEventOfSign(*start) != nullptr;
        });
    };
    const auto before = countFromNote();
    narrow.GetMeasure(0)->SelectMeasure();
    Run(ApplyAutoSpacing);
    // Spacing bar 0 must really have reduced the clearance of bar 1, or an unchanged count would
    // prove nothing.
    EXPECT_LT(Measure(0, 1).GetNominalClearance(), head);
    EXPECT_EQ(countFromNote(), before);
}

TEST_F(DraggedSigns, ASignOverABarlineBelongsToTheBarThatItsMiddleStandsOver)
{
    Run(NudgeTool);
    for (const RecordTag tag : {tags::Rehearsal, tags::Text}) {
        CTextChunk& sign = *CTextChunk::Insert(Edit(), Measure(0, 1), PositionOf({0, 1, 1}), tag);
        sign.SetTextDataWithUndo(Edit(), TextData("Solo", 0));
        // Each pair gives the distance of the drop before the start of bar 1, in staff spaces, and
        // the bar that is wanted. One space before the line the sign still belongs to bar 1, four
        // spaces before it to bar 0. The drags follow on one another, so the last pair repeats the
        // first one coming from bar 0.
        for (const auto& [spacesBefore, bar] : {std::pair(1, 1), {4, 0}, {-3, 1}, {30, 0}, {1, 1}}) {
            ShowScore();
            StaffLine& line = LineOf(0, 1);
            line.BuildHandles();
            const int32_t x = Measure(0, 1).GetDrawnX() - spacesBefore * line.GetStaffSpace();
            const QPoint target = PointOn(line, x, HeightAt(14));
            DragMouse(PointOf(*line.FindHandle({sign.GetId(), PaintItem::Freely, PaintItem::SymbolHandle})), target);
            const CMeasure& measure = *sign.GetMeasure();
            EXPECT_EQ(measure.GetIndex(), bar) << spacesBefore;
            // Whichever bar owns the sign, it has to be drawn where it was dropped; a new bar with
            // the old position would shift it.
            EXPECT_NEAR(measure.GetDrawnX() + measure.XOfPosition(sign.GetPosition()), x, line.GetStaffSpace() / 2);
        }
        sign.DeleteWithUndo(Edit());
    }
}

TEST_F(DraggedSigns, ATextBelongsToTheOtherStaffWhenItIsDraggedBeyondThat)
{
    CTextChunk& inserted = *CTextChunk::Insert(Edit(), Measure(1, 1), PositionOf({1, 1, 1}));
    inserted.SetTextDataWithUndo(Edit(), TextData("Answer:", 0));
    inserted.SetPitchWithUndo(Edit(), HeightAt(-6));
    ShowScore();
    Run(NudgeTool);
    const auto isText = [](const PaintItem& item) { return item.GetChunk().tag == tags::Text; };
    CheckRows({{"over both staves",
                [&] {
                    // The target is given from staff 0, so step 16 lies well above the upper
                    // staff.
                    DragHandle(1, 1, isText, {0, 1, 1, 16});
                },
                [&] {
                    const CMeasureChunk* text = Measure(0, 1).FindChunkByTag(tags::Text);
                    ASSERT_NE(text, nullptr);
                    EXPECT_NEAR(text->GetPitch(), HeightAt(16), HeightOfStep);
                }},
               {"between them",
                [&] {
                    // Step -3 is already below the upper staff, so the text keeps its own.
                    DragHandle(1, 1, isText, {0, 1, 1, -3});
                },
                [&] { EXPECT_EQ(Measure(0, 1).FindChunkByTag(tags::Text), nullptr); }}});
}

TEST_F(DraggedSigns, WordsMakeWayForTheOpenEndOfAHairpin)
{
    CLongChunkData::CreateWithUndo(Edit(), tags::Hairpin, CHairpinChunkData::Crescendo,
                                   {&Measure(0, 1), PositionOf({0, 1, 0})}, {&Measure(0, 1), PositionOf({0, 1, 2})})
        ->ChangeBasePitch(Edit(), HeightAt(-4));
    CTextChunk& inserted = *CTextChunk::Insert(Edit(), Measure(0, 1), PositionOf({0, 1, 1}));
    inserted.SetTextDataWithUndo(Edit(), TextData("dolce", 0));
    inserted.SetPitchWithUndo(Edit(), HeightAt(-8));
    ShowScore();
    Run(NudgeTool);
    // Heights grow upwards here, so the corner below the base pitch is the lower one.
    const auto isLowerCorner = [&](const PaintItem& item) {
        return item.GetChunk().tag == PieceTag(tags::Hairpin) && item.y < FindSpanner(tags::Hairpin)->GetBasePitch();
    };
    CheckRows({{"its lower corner goes down",
                [&] {
                    DragHandle(0, 1, isLowerCorner, {0, 1, 2, -12});
                },
                [&] {
                    const CLongChunkData& hairpin = *FindSpanner(tags::Hairpin);
                    const auto& words = static_cast<const CTextChunk&>(*Measure(0, 1).FindChunkByTag(tags::Text));
                    const int32_t opening = hairpin.GetProperty(CHairpinChunkData::Opening);
                    // The base is at step -4 and the words began at step -8. An opening of more
                    // than four steps therefore reaches past their old place, and the next check
                    // can hold only if they gave way.
                    EXPECT_GT(opening, 4 * HeightOfStep);
                    EXPECT_LT(words.GetPitch(), hairpin.GetBasePitch() - opening);
                }}});
}

TEST_F(DraggedSigns, ASlurBelongsToTheNoteThatItsEndIsDroppedOn)
{
    // One unit before the first note and one behind the fourth, so that the slur covers beats 0 to
    // 3.
    CreateSlur(Edit(), {&Measure(0, 1), PositionOf({0, 1, 0}) - 1}, {&Measure(0, 1), PositionOf({0, 1, 3}) + 1})
        .PlaceSlur(Edit(), false);
    ShowScore();
    Run(NudgeTool);
    // Gives the first and last beat under the slur, or -1 twice if it covers no stem.
    const auto covered = [&] {
        std::vector<int32_t> beats;
        for (const CDurationChunk* stem : FindSpanner(tags::Slur)->GetCovered())
            beats.push_back(stem->GetStartTime() / QuarterNote);
        return std::pair(beats.empty() ? -1 : beats.front(), beats.empty() ? -1 : beats.back());
    };
    // The dragged end takes the nearest note: 1.2 gives beat 1, 1.8 gives beat 2 and 1.45 still
    // gives beat 1. The other end stays at 3 or 0, as each row starts from the whole slur.
    const struct
    {
        const char* name;
        int end;
        double beat;
        std::pair<int, int> wanted;
    } rows[] = {{"right of the second head", CSlurChunkData::Start, 1.2, {1, 3}},
                {"left of the third head", CSlurChunkData::Start, 1.8, {2, 3}},
                {"the end left of the third head", CSlurChunkData::End, 1.9, {0, 2}},
                {"the end far behind the second one", CSlurChunkData::End, 1.45, {0, 1}}};
    for (const auto& row : rows) {
        CheckRows({{row.name,
                    [&] {
                        DragHandle(0, 1,
                                   [&](const PaintItem& item) {
                                       return item.GetChunk().tag == PieceTag(tags::Slur) && item.kind == row.end;
                                   },
                                   {0, 1, row.beat, 12});
                    },
                    [&] { EXPECT_EQ(covered(), row.wanted); }}});
    }
}

} // namespace

} // namespace vx
