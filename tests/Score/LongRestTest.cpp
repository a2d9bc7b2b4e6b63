/*
 * Checks how empty bars are joined into one long rest, and what has to stay as it was around them.
 * CountBarsForRest tells how many bars behind the first can be taken in, and PutLongRest removes
 * these and notes the total in the first bar. The tests then look at the counts of the bars, at
 * signs and slurs that lie over them, and at the line breaks after a new layout. Tests that need
 * breaks have to call Paginate before the edit.
 */
#include "Score/Edits/LongRest.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/LayoutFixture.h"
#include "Score/WithFonts.h"

#include <algorithm>

namespace vx {

namespace {

class LongRestTest : public WithFonts, public LayoutFixture
{};

TEST_F(LongRestTest, TakesInTheEmptyBarsUpToTheNextSign)
{
    BuildPart(2, 12);
    AddChunk<CRehearsalChunk>(Measure(0, 5), 0);
    Measure(1, 7).InsertWholeRest(building);
    AddNote(Measure(1, 9), 0, duration::Half);
    // One digit for a bar, so the length of the text also tells how many bars are left.
    const auto counts = [&] {
        std::string text;
        for (const auto& bar : Manager().GetSystems())
            text += std::to_string(bar->GetMultiRestCount());
        return text;
    };
    // The limit of 4 includes the first bar, hence 3 behind it. Bar 8 gets none, as bar 9 has a
    // note, and bar 4 gets none because of the mark at bar 5.
    EXPECT_EQ(CountBarsForRest(Bar(0), 4), 3);
    EXPECT_EQ(CountBarsForRest(Bar(8), 9), 0);
    EXPECT_EQ(PutLongRest(edit, Bar(4), 9), 0);
    EXPECT_EQ(counts(), "000000000000") << "The bars behind the mark are there already.";
    // The expected texts count from twelve bars in each case, so an edit has to be taken back
    // before the next. Bars 0 to 4 become one with a count of 5, which leaves eight digits.
    CheckEach({
        {"up to a rehearsal mark", [&] { PutLongRest(edit, Bar(0), 9); }, [&] { EXPECT_EQ(counts(), "50000000"); }},
        {"up to notes", [&] { PutLongRest(edit, Bar(5), 4); }, [&] { EXPECT_EQ(counts(), "000004000"); }},
        {"in two steps",
         [&] {
             PutLongRest(edit, Bar(1), 2);
             // The limit is the length of the whole rest and not of what is added: two bars grow
             // to four, and "04" is followed by the seven others.
             PutLongRest(edit, Bar(1), 4);
         },
         [&] { EXPECT_EQ(counts(), "040000000"); }},
    });
}

TEST_F(LongRestTest, PassesUnderACrescendoAndStopsAtAFermata)
{
    BuildPart(1, 12);
    CLongChunkData::CreateWithUndo(edit, tags::Hairpin, 1, {&Measure(0, 0), 0}, {&Measure(0, 6), 0});
    CLongChunkData::CreateWithUndo(edit, tags::Crescendo, 1, {&Measure(0, 0), 0}, {&Measure(0, 6), 0});
    Measure(0, 9).InsertWholeRest(building);
    Measure(0, 9).CollectVerticalEvents().at(0)->CollectVoices().at(0)->SetFermataWithUndo(edit, 1);
    // Bars 2 to 5 follow bar 1, while bar 6 holds the end of the signs. From bar 7 the rest
    // reaches bar 8 and stops before the fermata in bar 9.
    EXPECT_EQ(CountBarsForRest(Bar(1), 9), 4) << "up to its end";
    EXPECT_EQ(CountBarsForRest(Bar(7), 9), 1);
    CheckEach({{"within the crescendo", [&] { PutLongRest(edit, Bar(1), 9); },
                [&] {
                    EXPECT_EQ(Bar(1).GetMultiRestCount(), 5);
                    EXPECT_NE(Measure(0, 0).FindChunkByTag(StartMarkerTag(tags::Hairpin)), nullptr);
                    // The end was in bar 6. Four bars before it have gone, so it is found in bar
                    // 2.
                    EXPECT_NE(Measure(0, 2).FindChunkByTag(EndMarkerTag(tags::Hairpin)), nullptr);
                }}});
}

TEST_F(LongRestTest, LeavesOutTheUpbeatOfASection)
{
    BuildPart(1, 12);
    for (const int upbeat : {0, 6}) {
        // A bar that does not follow the metre lasts as long as its content, here a quarter of a
        // measure. The one at bar 6 also ends a rest that begins earlier: from bar 2 only 3, 4 and
        // 5 are taken in.
        Bar(upbeat).SetParam(CSystem::FollowMetre, 0);
        Measure(0, upbeat).InsertWholeRest(building);
        Measure(0, upbeat).WriteOutWholeRest(building, Measure(0, upbeat).GetMeasureLength() / 4);
    }
    EXPECT_EQ(CountBarsForRest(Bar(0), 4), 0);
    EXPECT_EQ(CountBarsForRest(Bar(2), 9), 3);
    CheckEach({{"from the upbeat", [&] { PutLongRest(edit, Bar(0), 4); },
                [&] {
                    EXPECT_EQ(Bar(0).GetMultiRestCount(), 0);
                    // The rest begins behind the upbeat and still has the four bars asked for, 1
                    // to 4, so three of twelve bars go.
                    EXPECT_EQ(Bar(1).GetMultiRestCount(), 4);
                    EXPECT_EQ(Manager().GetSystemCount(), 9);
                }}});
}

TEST_F(LongRestTest, PassesOverTheCopyrightThatHangsOnAnEmptyBar)
{
    BuildPart(1, 12);
    Part().pageSetup = LooseLeaves(40000, 100000);
    Paginate();
    AddToFirstPage(building, Part(), {{TextData("Copyright 1890", 0), FirstPageText::Foot}});
    Paginate();
    const int bar = FindFoot(*Part().FirstPage()).at(0).text->GetMeasure()->GetIndex();
    // On the first bar the text could not be in the way, and the count below would show nothing.
    ASSERT_GT(bar, 0);
    EXPECT_EQ(CountBarsForRest(Bar(0), 12), 11);
    CheckEach({{"all", [&] { PutLongRest(edit, Bar(0), 12); },
                [&] { EXPECT_EQ(FindFoot(*Part().FirstPage()).size(), 1U); }}});
}

TEST_F(LongRestTest, LeavesAnEmptyScoreItsLines)
{
    BuildPart(1, 24, 15000);
    Part().pageSetup = LooseLeaves(4 * 15000, 200000);
    ASSERT_EQ(Paginate(), "4 4 4 4 4 4");
    // Two bars become one, and the second line keeps the three that are left; no bar moves up from
    // the next line to fill it.
    CheckEach({{"two bars", [&] { PutLongRest(edit, Bar(4), 2); }, [&] { EXPECT_EQ(Breaks(), "4 3 4 4 4 4"); }}});
}

TEST_F(LongRestTest, LeavesSlursOutsideTheirNotesWhereverTheLinesEndNow)
{
    constexpr int32_t Lowest = -8; // steps
    BuildPart(1, 12, 10000);
    Part().pageSetup = LooseLeaves(6 * 10000, 100000);
    // The notes come in fours for bars 5, 6 and 7, so indexes 4 to 7 are the low ones in bar 6.
    std::vector<CVerticalEventChunk*> notes;
    for (int bar = 5; bar < 8; ++bar) {
        for (int beat = 0; beat < 4; ++beat)
            notes.push_back(&AddNote(Measure(0, bar), 3000 + beat * 7000, duration::Quarter, bar == 6 ? Lowest : 4));
    }
    CLongChunkData::CreateWithUndo(building, tags::Slur, 0, {&Measure(0, 5), notes.front()->GetPosition()},
                                   {&Measure(0, 7), notes.back()->GetPosition()});
    ASSERT_EQ(Paginate(), "6 6");
    PlaceSymbolHeights(Part(), {}, {});
    // Kept as a reference, because the bar moves from index 6 to 3 when three bars before it go.
    const CMeasure& low = Measure(0, 6);
    const auto findHighestPoint = [&] { // of the slur under the low notes, in steps
        // Starts well below the low notes and rises to the highest point of the slur between the
        // first and the last of them. Staying under Lowest means that the slur passes below these
        // notes.
        int32_t highest = 2 * Lowest;
        const auto note = [&](int32_t x, int32_t height) {
            if (x >= notes[4]->GetLinearX() && x <= notes[7]->GetLinearX())
                highest = std::max(highest, (height - HeightAt(0)) / HeightOfStep);
        };
        ForEachPointOfSlurs(low, note, 16);
        return highest;
    };
    ASSERT_LT(findHighestPoint(), Lowest);
    CheckEach({{"a line end behind the low notes", [&] { PutLongRest(edit, Bar(0), 4); },
                [&] {
                    // Nine bars are left: the rest and old bars 4, 5 and 6 form the first line.
                    // The line end, which was before the low notes, is now behind them.
                    EXPECT_EQ(Breaks(), "4 5");
                    EXPECT_LT(findHighestPoint(), Lowest);
                }}});
}

TEST_F(LongRestTest, HasItsNumberUnderTheTempoOfNewMusic)
{
    BuildPart(1, 2);
    Bar(1).SetMultiRestCount(12);
    auto& tempo = AddChunk<CTextChunk>(Measure(0, 1), MeasureWidth / 2);
    tempo.SetTextData(TextData("Allegro", 0));
    tempo.SetPitch(HeightAt(10));
    Paginate();
    PlaceSymbolHeights(Part(), {}, {});
    // Heights grow upward, so the lower edge of the tempo must be at or over the top of the
    // number.
    EXPECT_GE(StaffSign(tempo).GetExtent().bottom, NumberOfLongRest.top);
}

/// As on a scan, the first bar of each line has its clef and key besides its notes. Another one could not hold them.
TEST_F(LongRestTest, LeavesTheOtherLinesAsTheyAreAndItsOwnWithRoomForNotes)
{
    // A line is exactly as wide as nine bars and one set of signatures: 9 * 5000 + 6000 = 51000.
    constexpr int32_t BarWidth = 5000, Signatures = 6000, LineWidth = 9 * BarWidth + Signatures;
    BuildPart(1, 36, BarWidth);
    Part().pageSetup = LooseLeaves(LineWidth, 100000);
    Measure(0, 0).SetKeySignatureWithUndo(building, 7, false);
    for (int bar = 0; bar < 36; ++bar) {
        if (bar % 9 == 0)
            Bar(bar).SetWidth(BarWidth + Signatures);
        for (int beat = 0; beat < 2 && (bar < 10 || bar > 16); ++beat)
            AddNote(Measure(0, bar), beat * MeasureWidth / 2, duration::Half);
    }
    auto& tempo = AddChunk<CTextChunk>(Measure(0, 20), 100); // The line that it moves to needs room for it.
    tempo.SetTextData(TextData("Allegro", 0));
    tempo.SetPitch(HeightAt(22));
    ASSERT_EQ(Paginate(), "9 9 9 9");
    CheckEach({{"a line that loses most of its bars", [&] { PutLongRest(edit, Bar(10), 7); },
                [&] {
                    // Seven bars become one, which leaves 30: the first line keeps its nine, and
                    // the other 21 are shared by three lines.
                    EXPECT_EQ(Breaks(), "9 7 7 7");
                    for (const auto& bar : Manager().GetSystems())
                        EXPECT_GT(bar->GetMeasure(0)->GetContentWidth(), BarWidth / 2) << bar->GetIndex();
                    // The bar with the tempo was number 20 and is 14 now that six before it have
                    // gone.
                    StaffLine& staffLine = *Part().FindSystemLineOfBar(Bar(14))->FirstStaff();
                    EXPECT_GT(staffLine.GetSpaceAbove(), 7 * StaffSpace);
                }}});
}

} // namespace

} // namespace vx
