/*
 * Draws small scores off screen and checks the page through its pixels, through the handles left
 * by a layout, or through values stored in the score. A typical test builds a part with the
 * fixture, takes a picture or a measure of it, changes one thing, lays the part out again and
 * compares. Edits take effect on the page only after a new layout, which Picture and LayOut do
 * themselves, while tests that render with PagePrinter directly call Relayout first. Comparisons
 * of ink use uncropped pages when absolute places matter, and the cropped Picture when only the
 * drawn extent or equality counts. The two PDF tests run pdftotext and pdftoppm, so these programs
 * must be installed for them to pass.
 */
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/NoteEntryCursor.h"
#include "Score/Drawing/PageFixture.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffSign.h"
#include "Score/StaffBracketing.h"
#include "StoredPicture.h"

#include <QProcess>
#include <QTemporaryDir>

#include <algorithm>
#include <array>
#include <numeric>

using namespace vx;

namespace {

/// Two lines of two staves, with a repeat that begins the second line, endings, jumps, changes of key and clef, marks
/// of tempo, and an ossia over the second bar.
class SignsOnPageTest : public PageFixture
{
protected:
    // Staff numbers as they are once SetUp has inserted the ossia staff in front: what BuildPart
    // made as staves 0 and 1 are then 1 and 2.
    static constexpr int Ossia = 0;
    static constexpr int Upper = 1;
    static constexpr int Lower = 2;

    void SetUp() override
    {
        PageFixture::SetUp();
        BuildPart(2, 8);
        // The pointer is taken while staff 0 is still the upper staff. After this line number 0
        // means the ossia, so everything below must use the named numbers.
        Part().InsertStaffWithUndo(edit, 0, CStaff::OssiaAbove, &Staff(0));
        CreateOssia(edit, {&Measure(Ossia, 1), 0}, {&Measure(Ossia, 1), COssiaChunkData::RightEdge});
        // Each change of key goes to all three staves, and the last one falls on bar 4, where the
        // second line begins. Place 1 puts the whole notes at 3000 + 3700 = 6700.
        for (const int staff : {Ossia, Upper, Lower}) {
            Measure(staff, 0).SetKeySignatureWithUndo(edit, 3, false);
            Measure(staff, 2).SetKeySignatureWithUndo(edit, 1, false);
            Measure(staff, 4).SetKeySignatureWithUndo(edit, -2, false);
            for (int bar = 0; bar < 8; ++bar)
                Write(Measure(staff, bar), 1, duration::Whole, {69});
        }
        // It stands behind the whole note at 6700, which gives the clef a note to be dragged
        // against.
        CClefChunk::Insert(edit, Measure(Lower, 1), 24000, CClefChunk::Alto);

        // With four bars to a line, barline 4 belongs to the start of the second line. The first
        // ending runs from barline 6 to barline 7, where the second begins, and that one is closed
        // by the end barline of the last bar.
        Barline(4).SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::DoubleStartRepeat);
        Barline(6).SetEndingNumbersWithUndo(edit, 1);
        Barline(7).SetEndingClosedWithUndo(edit, true);
        Barline(7).SetEndingNumbersWithUndo(edit, 2);
        Bar(7).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
        // The temporary chunk serves only as a pattern; tests look up the copy at the barline by
        // its kind.
        for (const CJumpChunk::Kind kind : {CJumpChunk::Segno, CJumpChunk::Fine})
            CJumpChunk(0, kind).CopyToBarline(Barline(4), edit);

        CTempoMarkChunk::Insert(edit, Measure(Upper, 2), 4000)->ChangeWithUndo(edit, duration::Quarter, 1, 66);
        CSimpleMeasureChunk::InsertWithUndo(edit, Measure(Upper, 0), tags::TempoSymbol, CTempoSymbolChunk::Adagio, 0);
        CSimpleMeasureChunk::InsertWithUndo(edit, Measure(Lower, 0), tags::Pedal, CPedalChunk::Press, 5000);
        CTextChunk::Insert(edit, Measure(Upper, 5), 4000, tags::Rehearsal)->SetTextDataWithUndo(edit, TextData("B", 0));
    }

    // Barlines are numbered by the bar that they precede, so the last bar's right barline has no
    // number here and is reached with GetEndBarline.
    CBarlineChunk& Barline(int beforeBar) { return *Bar(beforeBar).GetStartBarline(); }

    // Looks the chunk up anew at each call, so a test need not keep a reference across edits that
    // delete or restore it. The measure must hold a chunk with the tag, and one of another class
    // makes the cast throw std::bad_cast.
    template <class Chunk>
    Chunk& Find(int staff, int bar, RecordTag tag)
    {
        return dynamic_cast<Chunk&>(*Measure(staff, bar).FindChunkByTag(tag));
    }
    // Relies on the ossia passage being the first spanner of its staff; SetUp creates no other one
    // there.
    CLongChunkData& Passage() { return *Staff(Ossia).GetSpanners().front(); }
};

} // namespace

TEST_F(SignsOnPageTest, LookAsStored) { EXPECT_TRUE(MatchesStoredPicture(Picture(), "signs-on-a-page")); }

TEST_F(SignsOnPageTest, ABreathMarkIsShownDraggedAndDeleted)
{
    // Taken before the insertion, to be the reference for the page after the mark has been
    // deleted.
    const QImage without = Picture();
    CSimpleMeasureChunk::InsertWithUndo(edit, Measure(Lower, 3), tags::Breath, 0, 20000);
    const auto breath = [&]() -> CSimpleMeasureChunk& { return Find<CSimpleMeasureChunk>(Lower, 3, tags::Breath); };
    EXPECT_EQ(breath().GetPitch(), HeightAt(12));
    const QImage with = Picture();
    EXPECT_NE(with, without);
    CheckEach({
        {"drag it", [&] { Drag(HandleOf(LayOut(0, Lower), tags::Breath), 900, -2); },
         [&] {
             // Two steps down take the pitch from 12 to exactly 10, whereas the position is only
             // required to have moved to the right.
             EXPECT_GT(breath().GetPosition(), 20000);
             EXPECT_EQ(breath().GetPitch(), HeightAt(10));
             EXPECT_NE(Picture(), with);
         }},
        {"delete it", [&] { breath().DeleteWithUndo(edit); }, [&] { EXPECT_EQ(Picture(), without); }},
    });
    // A page without the mark would differ from this picture, so equality requires that the steps,
    // the deletion among them, have been taken back.
    EXPECT_EQ(Picture(), with);
}

TEST_F(SignsOnPageTest, ASignStandsBehindTheWordsAtItsBarlineUntilItIsMoved)
{
    for (const CJumpChunk::Kind kind : {CJumpChunk::DalSegnoAlCoda, CJumpChunk::Coda})
        CJumpChunk(0, kind).CopyToBarline(Barline(2), edit);
    // Lays out first, because the handle item that tells the place comes from the layout and would
    // otherwise show the state before the last edit.
    const auto placeOf = [&](CJumpChunk::Kind kind) {
        LayOut(0, Upper);
        return Barline(2).FindJumpByKind(kind)->GetFirstHandleItem()->anchor;
    };
    const int32_t place = placeOf(CJumpChunk::Coda);
    // The sign needs room for the words to its left: at least 3 * 609 = 1827 units between the two
    // anchors.
    EXPECT_GE(place, placeOf(CJumpChunk::DalSegnoAlCoda) + 3 * Space);
    // Jump handles are sorted from the left, so number 1 is the sign behind the words. The Fine at
    // the end of the line comes after it.
    Drag(HandleOf(LayOut(0, Upper), tags::Jump, 1), 500, 1);
    // The result is the old place plus the drag, without a second shift for the words on top of
    // it.
    EXPECT_EQ(placeOf(CJumpChunk::Coda), place + 500);

    const CJumpChunk& moved = *Barline(2).FindJumpByKind(CJumpChunk::Coda);
    // A copy must take over the place given by hand, both sideways and in height, and not fall
    // back to the automatic one.
    moved.CopyToBarline(Barline(3), edit);
    const CJumpChunk& copy = *Barline(3).FindJumpByKind(CJumpChunk::Coda);
    EXPECT_EQ(std::pair(copy.GetXOffset(), copy.GetPitch()), std::pair(moved.GetXOffset(), moved.GetPitch()));
}

TEST_F(SignsOnPageTest, AnInvisibleBarlineShowsItsJumps)
{
    // A jump counts as shown when it has a handle item after drawing, so a picture must be made
    // before this is asked.
    const auto isShown = [&](CJumpChunk::Kind kind) {
        return Barline(4).FindJumpByKind(kind)->GetFirstHandleItem() != nullptr;
    };
    Barline(4).SetParam(CBarlineChunk::HiddenParam, true);
    Picture();
    EXPECT_TRUE(isShown(CJumpChunk::Segno) && isShown(CJumpChunk::Fine));
    // The counterpart: the jump's own hidden flag does remove it, which proves that the check
    // above can fail.
    Barline(4).FindJumpByKind(CJumpChunk::Fine)->SetHidden(true);
    Part().Relayout();
    Picture();
    EXPECT_FALSE(isShown(CJumpChunk::Fine));
}

TEST_F(SignsOnPageTest, AreEditedAndDragged)
{
    Part().Relayout();
    // Measured before any step, since the expected values below are derived from the original
    // widths.
    const std::array<int32_t, 4> widths = {Bar(0).GetWidth(), Bar(1).GetWidth(), Bar(2).GetWidth(), Bar(3).GetWidth()};
    // Kept as a double so that the ratio in the expected width is not cut off by integer division.
    const double lineWidth = std::accumulate(widths.begin(), widths.end(), 0);
    // Number 0 is the left end of the ossia and number 1 its right end. The line is laid out for
    // each call, so the handle fits the current state.
    const auto ossiaHandle = [&](size_t number) -> const PaintItem& {
        return HandleOf(LayOut(0, Ossia), PieceTag(tags::Ossia), number);
    };
    const auto mark = [&]() -> CTempoMarkChunk& { return Find<CTempoMarkChunk>(Upper, 2, tags::TempoMark); };
    // Barline handles count from the left, and the first one ends bar 0. So number 1 lies between
    // bars 1 and 2, and number 3 is the end of the line. Moving an inner one shifts width between
    // its neighbours and stops at a width of 1, while moving the last one scales the bars of the
    // line in proportion.
    CheckEach({
        {"drag a barline", [&] { Drag(HandleOf(LayOut(0, Upper), tags::Barline, 1), 900, 0); },
         [&] {
             EXPECT_EQ(std::pair(Bar(1).GetWidth(), Bar(2).GetWidth()), std::pair(widths[1] + 900, widths[2] - 900));
         }},
        {"drag it too far", [&] { Drag(HandleOf(LayOut(0, Upper), tags::Barline, 1), -99999, 0); },
         [&] { EXPECT_EQ(Bar(1).GetNominalWidth(), 1); }},
        {"drag the end of a line", [&] { Drag(HandleOf(LayOut(0, Upper), tags::Barline, 3), 4000, 0); },
         [&] { EXPECT_NEAR(Bar(0).GetNominalWidth(), widths[0] * (lineWidth + 4000) / lineWidth, 2); }},
        {"drag a jump that ends with its line", [&] { Drag(HandleOf(LayOut(0, Upper), tags::Jump), -700, 2); },
         [&] {
             // Two steps up end at 16. The stored offset is -700 - 609 = -1309, since it holds one
             // staff space to the left besides the drag itself.
             const CJumpChunk& fine = *Barline(4).FindJumpByKind(CJumpChunk::Fine);
             EXPECT_EQ(std::pair(fine.GetXOffset(), fine.GetPitch()), std::pair(-700 - Space, HeightAt(16)));
         }},
        {"drag a clef against a note", [&] { Drag(HandleOf(LayOut(0, Lower), tags::Clef), -99999, 0); },
         [&] { EXPECT_EQ(Measure(Lower, 1).GetChunks().front()->tag, tags::VerticalEvent); }},
        {"extend the ossia", [&] { Drag(ossiaHandle(1), widths[2] * 96 / 100, 3); },
         [&] {
             // The drag stops at 96 percent of bar 2, yet the end marker is expected at the right
             // edge: the end snaps to the barline. The passage then covers bars 1 and 2, which the
             // line reports as two ranges.
             EXPECT_TRUE(Measure(Ossia, 2).IsVisible());
             EXPECT_EQ(Passage().GetEndMarker()->GetPosition(), COssiaChunkData::RightEdge);
             EXPECT_EQ(LayOut(0, Ossia).GetOssiaRanges().size(), 2u);
         }},
        {"shrink it to nothing", [&] { Drag(ossiaHandle(1), 400 - widths[1], 0); },
         [&] { EXPECT_LT(Passage().GetStartMarker()->GetPosition(), Passage().GetEndMarker()->GetPosition()); }},
        {"change a metronome mark", [&] { mark().ChangeWithUndo(edit, duration::Half, 0, 0); },
         [&] { EXPECT_EQ(mark().GetBeatsPerMinute(), 1); }},
        {"keep it for playback only", [&] { mark().SetShownWithUndo(edit, false); },
         [&] {
             // The new layout is needed before the question, as an item from the earlier one would
             // still be found.
             LayOut(0, Upper);
             EXPECT_EQ(mark().GetFirstHandleItem(), nullptr);
         }},
        {"delete it", [&] { mark().DeleteWithUndo(edit); }},
        {"insert a tempo word",
         [&] {
             // The word is inserted without a tempo of its own, so the value checked afterwards is
             // the one that belongs to its kind.
             CSimpleMeasureChunk::InsertWithUndo(edit, Measure(Lower, 3), tags::TempoSymbol, CTempoSymbolChunk::Presto,
                                                 9);
         },
         [&] { EXPECT_EQ(Find<CTempoSymbolChunk>(Lower, 3, tags::TempoSymbol).GetTempoValue(), 180); }},
        {"write a text",
         [&] { CTextChunk::Insert(edit, Measure(Lower, 3), 9)->SetTextDataWithUndo(edit, TextData("wide enough", 2)); },
         [&] {
             // The text has its measured rectangle only after this layout.
             LayOut(0, Lower);
             const HitItem& item = *Find<CTextChunk>(Lower, 3, tags::Text).GetFirstHandleItem();
             EXPECT_NEAR(item.right - item.left, 15500, 1000);
             // Turns page units into units of height: two steps make one space of 609, so 3048
             // units are about ten steps.
             EXPECT_EQ(item.bottom - item.top, 3048 * 2 * HeightOfStep / Space);
         }},
        {"delete a rehearsal mark", [&] { Find<CTextChunk>(Upper, 5, tags::Rehearsal).DeleteWithUndo(edit); }},
    });
}

TEST_F(SignsOnPageTest, TheGhostOfANoteStaysInTheAreaThatItNames)
{
    const StaffLine& line = LayOut(0, Lower);
    Sheet sheet(ScaleOfZoom(150), 40, 4);
    ScoreDrawContext& context = sheet.context;
    context.ResetPageLayout(PageFlowMode::Stacked);
    score.RegisterPages(context);
    line.MakeCurrent(context);
    NoteEntryCursor cursor(context);
    const int x = context.DeviceX(4000);

    // Where the ghost was drawn in the previous round; empty at first, as nothing has been drawn
    // yet.
    CRect before;
    // The outer two steps lie just beyond the visible range of -11 to 19, so the ghost appears,
    // moves up to the limit and disappears again within one loop.
    for (const int step : {-12, -11, 3, 19, 20}) {
        // Wiped in each round so that the ink found is the new ghost alone; the old one is
        // remembered as a rectangle.
        sheet.image.fill(Qt::white);
        const CRect changed = cursor.MoveTo(line, {x, context.DeviceYOfPosition(NotePositionAt(step))},
                                            NoteEntryCursor::Stems::Usual, duration::SixtyFourth);
        cursor.Draw();
        // The low threshold lets even faint, smoothed edges count, because a pixel outside the
        // named area would remain on the screen.
        const QRect ink = InkBox(sheet.image, {}, 0.01);
        ASSERT_EQ(cursor.IsVisible(), step >= -11 && step <= 19);
        EXPECT_EQ(ink.isNull(), !cursor.IsVisible());
        // Uniting the area with the new and the old ink must not enlarge it, which means that it
        // contains both. Empty rectangles leave a union as it is, so rounds without a ghost need
        // no special case.
        EXPECT_EQ(changed.ToQRect() | ink | before.ToQRect(), changed.ToQRect()) << step;
        before = CRect::FromQRect(ink);
    }
    // The height would be allowed here; it is the place left of the line's beginning that hides
    // the ghost.
    cursor.MoveTo(line, {context.DeviceX(-300), context.DeviceYOfPosition(NotePositionAt(4))});
    EXPECT_FALSE(cursor.IsVisible());
}

TEST_F(PageFixture, ABarlineIsInterruptedByWordsBetweenItsStaves)
{
    BuildPart(2, 4);
    // The flags join the barlines of both staves into one stroke, which also crosses the gap
    // between them. Without that there would be nothing for words to interrupt.
    Staff(0).SetBracketing(bracketing::Barlines.starts | bracketing::Barlines.member);
    Staff(1).SetBracketing(bracketing::Barlines.ends | bracketing::Barlines.member);
    const auto paint = [&] {
        Part().Relayout();
        return PagePrinter(score, 150).Render(0);
    };
    const QImage without = paint();
    // Counts pixels that were ink on the bare page and are paper now. Letters add ink but do not
    // count, so only a gap in something drawn before raises the number.
    const auto countGone = [&] {
        const QImage with = paint();
        int gone = 0;
        for (int y = 0; y < with.height(); ++y) {
            for (int x = 0; x < with.width(); ++x)
                gone += InkAt(with, x, y) < 0.5 && InkAt(without, x, y) > 0.5;
        }
        return gone;
    };
    constexpr int32_t NearEnd = MeasureWidth * 7 / 8, Between = HeightAt(-3);
    // At 15/16 of the bar the short mark still ends before the barline. The longer name given
    // below starts at the same place and reaches across it.
    CDynaSymbolChunk& mark = InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::Mf, MeasureWidth * 15 / 16);
    mark.SetPitch(Between);
    EXPECT_EQ(countGone(), 0) << "Its letters end before the barline.";
    mark.SetName("mf ma dolce");
    EXPECT_GT(countGone(), 5);
    // The marks are removed one after the other, so that each count belongs to a single one.
    mark.DeleteWithUndo(edit);

    CTextChunk& text = *CTextChunk::Insert(edit, Measure(0, 0), NearEnd);
    text.SetTextData(TextData("espressivo", 0));
    text.SetPitch(Between);
    EXPECT_GT(countGone(), 5);
    text.SetPitch(HeightAt(14));
    EXPECT_EQ(countGone(), 0) << "Over the staff there is no barline.";
    text.DeleteWithUndo(edit);

    for (const auto& [tag, kind, longWord] :
         {std::tuple(tags::Crescendo, int32_t{CRelativeDynamicChunkData::Crescendo}, ""),
          std::tuple(tags::Accelerando, int32_t{CAccelerandoChunkData::Ritenuto}, "poco ritardando")}) {
        // The passage runs from late in bar 0 to late in bar 1, so a word at its start has the
        // barline close to its right.
        CLongChunkData& word =
            *CLongChunkData::CreateWithUndo(edit, tag, kind, {&Measure(0, 0), NearEnd}, {&Measure(0, 1), NearEnd});
        word.SetBasePitch(Between);
        word.SetName(longWord);
        EXPECT_GT(countGone(), 5);
        // The passage itself still goes on into bar 1. Only the letters now end earlier, so it is
        // their extent and not that of the passage that must interrupt the barline.
        word.GetStartMarker()->SetPositionWithUndo(edit, MeasureWidth * 3 / 4);
        word.SetName("dim.");
        EXPECT_EQ(countGone(), 0) << "It ends before the barline.";
        word.DeleteWithUndo(edit);
    }
}

/// What changes with its style is the line.
TEST_F(PageFixture, ALoneHandHasNoBrace)
{
    BuildPart(2, 4);
    const auto drawJoined = [&](bool joined) {
        Staff(0).SetBracketing(joined ? bracketing::Brace.member | bracketing::Brace.starts : 0);
        Staff(1).SetBracketing(joined ? bracketing::Brace.member | bracketing::Brace.ends : 0);
        return Picture();
    };
    // The picture is cropped to its ink, so a brace that sticks out beside the staves makes it
    // wider.
    EXPECT_GT(drawJoined(true).width(), drawJoined(false).width());
    // Hides the upper staff in every bar, which leaves only one staff for the brace to join.
    for (const auto& bar : Manager().GetSystems())
        bar->GetMeasure(0)->SetVisible(false);
    EXPECT_TRUE(drawJoined(true) == drawJoined(false));
}

TEST_F(PageFixture, ALineFollowsAVoiceToTheOtherStaffWhereNotesStandApart)
{
    BuildPart(2, 4);
    const auto looksWith = [&](int32_t style) {
        document.SetPageInt(setting::CrossStaffLine, style);
        return Picture();
    };
    // The two styles can differ on the page only where such a line is drawn. Each call sets its
    // style anew, so the order in which the two pictures are made does not matter.
    const auto showsLine = [&] { return looksWith(setting::SolidLine) != looksWith(setting::DottedLine); };
    const CStemChunk& guest = Write(Measure(1, 0), 2, duration::Quarter, {60});
    // The note stays in its measure on the lower staff, and the difference of the two bases moves
    // its position to the staff above.
    guest.GetNotes().front()->SetPositionWithUndo(edit, NotePositionAt(-4) + PositionOnStaffAbove - PositionOnOwnStaff);
    // A rest of the same voice is not enough to draw a line to; that takes a second chord.
    InsertRest(edit, InsertVerticalEvent(edit, Measure(1, 0), 20000), 0, duration::Quarter);
    EXPECT_FALSE(showsLine());
    const CStemChunk& host = Write(Measure(1, 0), 0, duration::Quarter, {64});
    EXPECT_TRUE(showsLine());
    // From the start of the bar to its last position, so that both chords lie under the slur.
    CLongChunkData& slur =
        *CLongChunkData::CreateWithUndo(edit, tags::Slur, 0, {&Measure(1, 0), 0}, {&Measure(1, 0), MeasureWidth - 1});
    EXPECT_FALSE(showsLine()) << "A slur joins them.";
    slur.DeleteWithUndo(edit);
    EXPECT_TRUE(showsLine());
    // Step 24 of its own staff brings the first chord up to the height of the other, and a line
    // has no distance left to bridge.
    host.GetNotes().front()->SetPositionWithUndo(edit, NotePositionAt(24));
    EXPECT_FALSE(showsLine()) << "The chords stand at one height.";
}

/// Two lines with an ending over bars 3 to 6, whose barlines may be invisible.
class EndingOnPage : public PageFixture, public testing::WithParamInterface<bool>
{};

TEST_P(EndingOnPage, HasOneLineOverAllItsBars)
{
    constexpr int Resolution = 150;
    BuildPart(1, 8);
    // Sets the flag in both cases, so that the two runs differ only in its value. Barline 4 is the
    // one at the change of line.
    for (const int bar : {2, 4, 6})
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::HiddenParam, GetParam());
    Part().Relayout();
    const QImage without = PagePrinter(score, Resolution).Render(0);
    // Bars count from 0: the ending covers bars 2 and 3 in the first line and 4 and 5 in the
    // second.
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(5).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Part().Relayout();
    const QImage with = PagePrinter(score, Resolution).Render(0);

    std::vector<int> lengths; // of the level lines that it has added
    for (int y = 0; y < with.height(); ++y) {
        int length = 0;
        for (int x = 0; x < with.width(); ++x)
            length += InkAt(with, x, y) > 0.5 && InkAt(without, x, y) < 0.5;
        // At 150 pixels to the inch only rows with more than an inch of new ink are kept. This
        // leaves out the digits and the upright strokes of the bracket.
        if (length > Resolution)
            lengths.push_back(length);
    }
    const auto pixels = [](int32_t units) { return units * Resolution / UnitsPerInch; };
    ASSERT_EQ(lengths.size(), 2u) << "it goes on in the next line of music";
    EXPECT_NEAR(lengths[0], pixels(Bar(2).GetWidth() + Bar(3).GetWidth()), 8);
    // The second piece begins behind what stands at the head of the line, so that width is taken
    // off bar 4. The first piece has no such loss.
    EXPECT_NEAR(lengths[1], pixels(Bar(4).GetWidth() + Bar(5).GetWidth() - Bar(4).GetContentLeft()), 8);
}

INSTANTIATE_TEST_SUITE_P(VisibleAndInvisibleBarlines, EndingOnPage, testing::Bool());

TEST_F(PageFixture, AnEndingStandsOverTheHairpinAboveItsStaff)
{
    BuildPart(1, 4);
    CLongChunkData::CreateWithUndo(edit, tags::Hairpin, CRelativeDynamicChunkData::Crescendo,
                                   {&Measure(0, 2), MeasureWidth / 4}, {&Measure(0, 2), MeasureWidth * 3 / 4})
        ->SetBasePitch(HeightAt(18));
    Part().Relayout();
    // Rows count downwards from the top of the page, so a smaller top lies higher. The whole page
    // is needed for this, since Picture crops to the ink and would put its top at the same row
    // each time.
    const int topOfHairpin = InkBox(PagePrinter(score, 150).Render(0)).top();
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Part().Relayout();
    EXPECT_LT(InkBox(PagePrinter(score, 150).Render(0)).top(), topOfHairpin);
}

TEST_F(PageFixture, AnEndingStandsOverTheRitardandoThatItWouldCross)
{
    BuildPart(1, 4);
    // The octave line lies at 16 and the word above it at 21. The ending has to clear the upper
    // one and may not settle between the two.
    for (const auto& [tag, height] : {std::pair(tags::OctaveLine, 16), std::pair(tags::Accelerando, 21)}) {
        CLongChunkData::CreateWithUndo(edit, tag, 0, {&Measure(0, 2), MeasureWidth / 4},
                                       {&Measure(0, 2), MeasureWidth * 3 / 4})
            ->SetBasePitch(HeightAt(height));
    }
    Part().Relayout();
    // Belongs to the higher of the two spanners, the word.
    const int topOfWord = InkBox(PagePrinter(score, 150).Render(0)).top();
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Part().Relayout();
    EXPECT_LT(InkBox(PagePrinter(score, 150).Render(0)).top(), topOfWord);
}

TEST_F(PageFixture, AnOctaveLineRunsUnderTheBracketOfAnEnding)
{
    BuildPart(1, 4);
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Part().Relayout();
    // Here the ending comes first and the octave line second, so an unchanged top shows that the
    // low line has not pushed the bracket up.
    const int usual = InkBox(PagePrinter(score, 150).Render(0)).top();
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, 0, {&Measure(0, 2), MeasureWidth / 2},
                                   {&Measure(0, 2), MeasureWidth * 3 / 4})
        ->SetBasePitch(HeightAt(11));
    Part().Relayout();
    EXPECT_EQ(InkBox(PagePrinter(score, 150).Render(0)).top(), usual);
}

/// The tempo goes up with the notes, and the words over it with the tempo: the notes alone would not reach them.
TEST_F(PageFixture, WordsOverATempoMakeWayWhenNotesLiftIt)
{
    BuildPart(2, 4);
    // Place 4 is 3000 + 4 * 3700 = 17800. The tempo and the words take the same position, so that
    // the three stand over each other.
    CDurationChunk& note = Write(Measure(1, 1), 4, duration::Quarter, {71});
    const int32_t position = note.GetVerticalEvent()->GetPosition();
    CMeasureChunk& tempo = *CSimpleMeasureChunk::InsertWithUndo(edit, Measure(1, 1), tags::TempoSymbol,
                                                                CTempoSymbolChunk::Allegro, position);
    CTextChunk& words = *CTextChunk::Insert(edit, Measure(1, 1), position);
    words.SetTextDataWithUndo(edit, TextData("dolce", 0));
    words.SetPitch(tempo.GetPitch() + 12 * HeightOfStep);
    Part().Relayout();
    // The free space between the lower edge of the words and the upper edge of the tempo; zero or
    // less would mean that they touch.
    const auto gap = [&] { return StaffSign::Find(words)->GetInnerEdge() - StaffSign::Find(tempo)->GetOuterEdge(); };
    ASSERT_GT(gap(), 0);

    // Made before the note changes and run after it. No Relayout follows, so the gap checked at
    // the end is the work of RunNearby.
    LayoutRenewal layout(Part());
    note.TransposeWithUndo(edit, 12);
    layout.RunNearby(edit);
    EXPECT_GT(gap(), 0);
}

TEST_F(PageFixture, AnEndingStandsOverTheSlurThatLeadsIntoIt)
{
    BuildPart(1, 4);
    constexpr int B5 = 83;
    const CVerticalEventChunk& first = *Write(Measure(0, 1), 6, duration::Quarter, {B5}).GetVerticalEvent();
    const CVerticalEventChunk& last = *Write(Measure(0, 2), 2, duration::Quarter, {B5}).GetVerticalEvent();
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    const auto topOfPage = [&] {
        Part().Relayout();
        return InkBox(PagePrinter(score, 150).Render(0)).top();
    };
    // Taken with the notes and the ending in place, so that the slur alone can account for a
    // higher top.
    const int usual = topOfPage();
    // One unit before the first note and one after the last, so that the range takes in both.
    CreateSlur(edit, {&Measure(0, 1), first.GetPosition() - 1}, {&Measure(0, 2), last.GetPosition() + 1})
        .PlaceSlur(edit, false);
    EXPECT_LT(topOfPage(), usual);
}

TEST_F(PageFixture, AHairpinOpensBeforeTheEndOfItsFirstLine)
{
    BuildPart(1, 8);
    Part().Relayout();
    const QImage without = PagePrinter(score, 150).Render(0);
    // Starts halfway through bar 3, the last of the first line, and ends with bar 6. The first
    // piece therefore takes only the last eighth of the width and the second about three quarters
    // from the left, and no column holds ink of both.
    CLongChunkData::CreateWithUndo(edit, tags::Hairpin, CRelativeDynamicChunkData::Crescendo,
                                   {&Measure(0, 3), MeasureWidth / 2}, {&Measure(0, 6), MeasureWidth});
    Part().Relayout();
    const QImage with = PagePrinter(score, 150).Render(0);

    std::vector<int> openings; // from column to column: first in the second line, which ends before the other begins
    for (int x = 0; x < with.width(); ++x) {
        int top = 0;
        int bottom = 0;
        for (int y = 0; y < with.height(); ++y) {
            if (InkAt(with, x, y) > 0.5 && InkAt(without, x, y) < 0.5) {
                // Zero marks a column without new ink so far; the first such row becomes the top
                // and the last one the bottom.
                top = top == 0 ? y : top;
                bottom = y;
            }
        }
        if (top != 0)
            openings.push_back(bottom - top);
    }
    ASSERT_FALSE(openings.empty());
    // The last column is the end of the piece in the first line. It must already be open by more
    // than half of the widest opening, although most of the passage is still to come.
    EXPECT_GT(openings.back(), *std::max_element(openings.begin(), openings.end()) / 2);
    EXPECT_LT(openings.front(), openings.back());
}

TEST_F(PageFixture, AHairpinEndsBeforeTheWordThatFollowsIt)
{
    BuildPart(1, 4);
    // What it creates stays in the score, so the second picture shows the hairpin together with
    // the word.
    const auto paintWith = [&](RecordTag tag, int32_t from, int32_t to) {
        CLongChunkData::CreateWithUndo(edit, tag, CRelativeDynamicChunkData::Crescendo, {&Measure(0, 1), from},
                                       {&Measure(0, 1), to})
            ->SetBasePitch(HeightAt(-6));
        Part().Relayout();
        return PagePrinter(score, 150).Render(0);
    };
    const QImage alone = paintWith(tags::Hairpin, 0, MeasureWidth / 2);
    const QImage withWord = paintWith(tags::Crescendo, MeasureWidth / 2, MeasureWidth);
    int gone = 0;
    for (int y = 0; y < alone.height(); ++y) {
        // The word can only add ink, so pixels that vanish belong to the hairpin, which has been
        // cut back to make room.
        for (int x = 0; x < alone.width(); ++x)
            gone += InkAt(alone, x, y) > 0.5 && InkAt(withWord, x, y) < 0.5;
    }
    EXPECT_GT(gone, 5);
}

TEST_F(PageFixture, ACrescendoAtTheLastNoteOfALineStaysOutOfTheMargin)
{
    BuildPart(1, 8);
    for (int place = 0; place < 8; ++place)
        Write(Measure(0, 3), place, duration::Eighth, {72});
    const QImage without = Picture();
    // The eighth place, at 3000 + 7 * 3700 = 28900, leaves little room for the word before the
    // line ends.
    const int32_t last = Measure(0, 3).CollectVerticalEvents().back()->GetPosition();
    CLongChunkData& word = *CLongChunkData::CreateWithUndo(edit, tags::Crescendo, CRelativeDynamicChunkData::Crescendo,
                                                           {&Measure(0, 3), last}, {&Measure(0, 5), 4000});
    word.SetBasePitch(HeightAt(-8));
    const QImage with = Picture();
    EXPECT_NE(with, without);
    // Both pictures are cropped to their ink, so a word that ran into the margin would make this
    // one wider.
    EXPECT_EQ(with.width(), without.width());
}

TEST_F(PageFixture, AHairpinBeginsBehindTheMarkOfTheStaffAbove)
{
    BuildPart(2, 4);
    CLongChunkData& hairpin =
        *CLongChunkData::CreateWithUndo(edit, tags::Hairpin, CRelativeDynamicChunkData::Crescendo,
                                        {&Measure(1, 1), MeasureWidth / 4}, {&Measure(1, 1), MeasureWidth});
    hairpin.SetBasePitch(HeightAt(-6));
    auto& mark = static_cast<CSimpleMeasureChunk&>(*CSimpleMeasureChunk::InsertWithUndo(
        edit, Measure(0, 1), tags::Dynamic, CDynaSymbolChunk::F, MeasureWidth / 4));
    // The mark keeps its shape and only changes its height, so a difference in ink comes from the
    // hairpin.
    const auto countInk = [&](int32_t heightOfMark) {
        mark.SetPitch(heightOfMark);
        Part().Relayout();
        const QImage page = PagePrinter(score, 150).Render(0);
        int count = 0;
        for (int y = 0; y < page.height(); ++y) {
            for (int x = 0; x < page.width(); ++x)
                count += InkAt(page, x, y) > 0.5 ? 1 : 0;
        }
        return count;
    };
    const int apart = countInk(HeightAt(-6));
    // The same height, but counted from the staff below instead of the mark's own. This puts the
    // mark level with the hairpin, where both want the same place.
    const int beside = countInk(HeightAt(-6) - HeightFromOwnStaff + HeightFromStaffBelow);
    EXPECT_LT(beside, apart - 10) << "The hairpin is shorter.";
}

TEST_F(PageFixture, ALongPdfFileHasAllPagesInTheirOrder)
{
    constexpr int Pages = 35;
    BuildPart(1, Pages);
    for (int bar = 0; bar < Pages; ++bar) {
        // Every bar gets a page of its own, which makes as many pages as bars.
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
        CTextChunk::Insert(edit, Measure(0, bar), 4000, tags::Rehearsal)
            ->SetTextDataWithUndo(edit, TextData("Page" + std::to_string(bar), 0));
    }
    Part().Relayout();
    const QTemporaryDir folder;
    const QString pdf = folder.filePath(QStringLiteral("score.pdf"));
    ASSERT_TRUE(PagePrinter(score, 600).WritePdf(pdf));
    QProcess reader;
    reader.start(QStringLiteral("pdftotext"), {pdf, QStringLiteral("-")});
    // Waits without a time limit, and fails also when the program could not be started.
    ASSERT_TRUE(reader.waitForFinished(-1));
    // The reader reports damage in a file here, even if it still manages to extract the text.
    EXPECT_EQ(reader.readAllStandardError(), QByteArray());
    const QList<QByteArray> texts = reader.readAllStandardOutput().split('\f');
    // The program ends each page with a form feed, so 35 pages split into 36 pieces, the last of
    // them empty.
    ASSERT_EQ(texts.size(), Pages + 1);
    for (int page = 0; page < Pages; ++page)
        EXPECT_TRUE(texts[page].contains("Page" + QByteArray::number(page) + '\n')) << page << texts[page].data();
}

TEST_F(SignsOnPageTest, APdfFileShowsWhatAPictureShowsAtAnyResolution)
{
    // The break before bar 6 gives two pages, so the file names and the loop below can count on
    // exactly two.
    Barline(6).SetParamWithUndo(edit, CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    Part().Relayout();
    const QTemporaryDir folder;
    // Shrinking averages many pixels into one. The two renderers smooth edges differently, and
    // only differences in larger areas should remain.
    const auto blurred = [](const QImage& page) {
        return page.scaled(200, 280, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    for (const int resolution : {300, 1200}) {
        const QString pdf = folder.filePath(QStringLiteral("score.pdf"));
        ASSERT_TRUE(PagePrinter(score, resolution).WritePdf(pdf));
        // The file is rasterised at 300 dpi whichever resolution it was written with, so the
        // result can be compared with the same drawing both times.
        ASSERT_EQ(QProcess::execute(QStringLiteral("pdftoppm"),
                                    {QStringLiteral("-r"), QStringLiteral("300"), QStringLiteral("-gray"), pdf,
                                     folder.filePath(QStringLiteral("page"))}),
                  0);
        PagePrinter printer(score, 300);
        ASSERT_EQ(printer.GetPageCount(), 2);
        for (int page = 0; page < 2; ++page) {
            // The program numbers pages from 1 and needs no leading zeros for two of them.
            const QImage printed = blurred(QImage(folder.filePath(QStringLiteral("page-%1.pgm").arg(page + 1))));
            const QImage drawn = blurred(printer.Render(page));
            // A file that could not be loaded gives a null image, and its pixels must not be read.
            ASSERT_FALSE(printed.isNull());
            double worst = 0;
            for (int y = 0; y < drawn.height(); ++y)
                for (int x = 0; x < drawn.width(); ++x)
                    worst = std::max(worst, std::abs(InkAt(printed, x, y) - InkAt(drawn, x, y)));
            EXPECT_LT(worst, 0.25) << resolution << " dpi, page " << page;
        }
    }
    // The folder does not exist, so writing has to report failure by its result.
    EXPECT_FALSE(PagePrinter(score, 300).WritePdf(folder.filePath(QStringLiteral("missing/score.pdf"))));
}

using LyricsOnPageTest = PageFixture;

/// Its line goes on to the end of the first staff line, as the picture "marks-on-notes" shows.
TEST_F(LyricsOnPageTest, AWordIsHeldOverTheEndOfItsLineWhenAnExtenderFollows)
{
    BuildPart(1, 8);
    Write(Measure(0, 3), 0, duration::Whole, {72}).GetVerticalEvent()->SetLyricTextWithUndo(edit, 0, "a", ' ');
    // The first bar of the second line, so the two syllables are separated by the change of line.
    CVerticalEventChunk& next = *Write(Measure(0, 4), 0, duration::Whole, {72}).GetVerticalEvent();
    for (const auto& [syllable, isHeld] : {std::pair("_", true), {"b", false}}) {
        next.SetLyricTextWithUndo(edit, 0, syllable, ' ');
        // Whether the word is held is decided by the next syllable alone: an extender prolongs it,
        // a new word does not.
        EXPECT_EQ(IsHeldBehind(Measure(0, 3), 0), isHeld) << syllable;
    }
}

TEST_F(LyricsOnPageTest, AnExtenderThatGoesOnInTheNextLineIsUnbroken)
{
    BuildPart(1, 4);
    const char* syllables[] = {"a", "_", "_"};
    for (int place = 0; place < 3; ++place)
        Write(Measure(0, 3), 2 * place, duration::Quarter, {72})
            .GetVerticalEvent()
            ->SetLyricTextWithUndo(edit, 0, syllables[place], LyricSyllable::Extender);
    const QImage picture = Picture();
    const int y = InkBox(picture).bottom(); // the extender lies lowest
    // Limited to the one row in which the extender lies, so that the box gives its two ends.
    const QRect line = InkBox(picture, QRect(0, y, picture.width(), 1));
    // Guards the loop below: without a minimum length, the bottom of a single letter would pass as
    // an unbroken line.
    EXPECT_GT(line.width(), picture.width() / 10);
    // Allows for paler pixels where pieces meet, while a real gap between two syllables would
    // fail.
    for (int x = line.left(); x <= line.right(); ++x)
        ASSERT_GT(InkAt(picture, x, y), 0.25) << x;
}
