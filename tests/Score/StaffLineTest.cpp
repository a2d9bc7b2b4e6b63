// The items of a staff line, what the mouse finds among them, and the edits of lines.

#include "Framework/GDI/DC.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Signs/BreathChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/Sheet.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/ScoreViewState.h"
#include "Score/LayoutFixture.h"
#include "Score/ShortScore.h"
#include "Score/StaffBracketing.h"
#include "StoredPicture.h"

#include <QGuiApplication>
#include <QPainter>

#include <set>

namespace vx {
namespace {

// Lays out a real score of known dimensions for each test, so that expected places can be computed
// from the bar width. Tests find staff lines through Upper() and the inherited lookups. Those that
// need hit items or handles draw first, because the items come into being with the drawing and go
// back to their pools when the part is laid out anew.
class StaffLineTest : public LayoutFixture
{
protected:
    // In layout units; the loose leaves made in SetUp are three of these wide, which puts the line
    // break after the third bar.
    static constexpr int32_t BarWidth = 20000;

    /// Two staves in two lines of three bars.
    void SetUp() override
    {
        InitResources();
        BuildPart(2, 6, BarWidth);
        for (const int bar : {1, 4})
            Bar(bar).SetWidth(BarWidth - 2); // Bars of exactly one width would make room for the clef together.
        Part().pageSetup = LooseLeaves(3 * BarWidth, 50000);
        // The two staves have their notes at different places, a quarter and a half of the bar, so
        // that a test can tell by the position alone which staff a note came from.
        for (int bar = 0; bar < 6; ++bar) {
            AddNote(Measure(0, bar), MeasureWidth / 4, duration::Half);
            AddNote(Measure(1, bar), MeasureWidth / 2, duration::Half, 6);
        }
    }

    // Besides giving a picture, this fills the staff lines with the items that the pointer tests
    // look for. Gray stays visible wherever no page is painted.
    QImage Draw(const ScoreViewState& view = {})
    {
        context.SetScale(2);
        // The layout of the context is reset and the pages are registered anew before anything is
        // painted, so a second call in the same test does not build on the places of the first.
        context.ResetPageLayout(PageFlowMode::Column);
        score.RegisterPages(context);
        QImage image(1400, 1200, QImage::Format_RGB32);
        image.fill(Qt::gray);
        CDC dc(nullptr, std::make_unique<QPainter>(&image));
        context.Attach(&dc, false, false);
        Part().DrawPages(context, &view, {0, 0, image.width(), image.height()});
        // The context lets go of the device context before that one gives up its painter; the
        // painter must be done with the image before the image is returned.
        context.Detach();
        dc.DetachPainter();
        return image;
    }

    // Looked up at each call rather than kept, since a new layout may replace the staff lines.
    StaffLine& Upper(size_t line = 0) { return *Line(line).FirstStaff(); }
    // Adds up three offsets: the staff's left edge on the page, the bar's place within the staff
    // and the element's place within the bar. The left edge is that of the first line, so pass
    // elements of that line.
    int32_t CanvasX(const CMeasureChunk& chunk)
    {
        return Upper().GetRect().left + chunk.GetMeasure()->GetDrawnX() + chunk.GetLinearX();
    }

    // QGuiApplication keeps a reference to the count and uses the argument array as long as it
    // lives. These members therefore stand before it, which makes them be constructed earlier and
    // destroyed later.
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    QGuiApplication application{argumentCount, arguments}; // for the fonts
    // Declared after the application, so that it is constructed when fonts are available and
    // destroyed before the application ends.
    ScoreDrawContext context{score.textStyles};
};

TEST_F(StaffLineTest, FindsWhatLiesUnderThePointer)
{
    Draw();
    // Passing nullptr starts the search at the beginning of the bar, which gives its first event.
    const CVerticalEventChunk& event = *Measure(0, 1).GetNextVerticalEvent(nullptr);
    const ToolQuery select = {editmode::Select};
    const CRect rect = Upper().GetRect();
    ScorePage& page = *Part().FirstPage();

    // The height under the pointer is given three times: within this staff, and as seen from the
    // staves above and below.
    const HeightOnPage height = {HeightAt(2), HeightFromStaffAbove, HeightFromStaffBelow};
    const HitItem* item = Upper().ItemAt(CanvasX(event) + StaffSpace / 2, height, select);
    ASSERT_NE(item, nullptr);
    EXPECT_EQ(item->GetChunk().tag, tags::Stem);
    EXPECT_EQ(Upper().ItemAt(CanvasX(event) + 5 * StaffSpace, height, select), nullptr);

    // A bar includes its left edge but not its right one: the point exactly one bar width in
    // belongs to the second bar, and the right end of the staff to none.
    EXPECT_EQ(Upper().MeasureAt(rect.left + BarWidth, false).measure, &Measure(0, 1));
    EXPECT_EQ(Upper().MeasureAt(rect.right, false).measure, nullptr);
    // With true, a point beyond the end still counts for the last bar, and x goes on from the
    // start of that bar: 20000 + 7.
    EXPECT_EQ(Upper().MeasureAt(rect.right + 7, true).x, BarWidth + 7);

    // One space below the lowest line is outside the staff for the exact search, while the search
    // for the nearest staff still finds it.
    const CPoint belowStaff(rect.Center().x, rect.bottom + StaffSpace);
    EXPECT_EQ(page.StaffLineAt(rect.Center(), context), &Upper());
    EXPECT_EQ(page.StaffLineAt(belowStaff, context), nullptr);
    EXPECT_EQ(page.NearestStaffLine(belowStaff, context), &Upper());

    // From the second bar's note up and to the right, into the third bar but short of its note
    const CRect band(CanvasX(event) - 100, rect.bottom + 300, CanvasX(event) + BarWidth - 2000, rect.top - 300);
    // The band's top is greater than its bottom, as when the mouse is dragged upwards, so both
    // selections must cope with corners in that order.
    std::vector<CMeasure*> measures;
    page.SelectMeasuresInRect(context, band, measures);
    // A bar is taken as soon as the band touches it, even if none of its notes lie inside.
    EXPECT_EQ(measures, (std::vector<CMeasure*>{&Measure(0, 1), &Measure(0, 2)}));
    std::vector<HitItem*> items;
    page.SelectItemsInRect(context, band, select, items);
    // The note counts once, as its voice, although the pointer can hit its stem separately.
    ASSERT_EQ(items.size(), 1U);
    EXPECT_EQ(&items[0]->GetChunk(), event.GetVoiceChunk(0));
}

TEST_F(StaffLineTest, ADrumStaffIsAsHighAsItsLines)
{
    Draw();
    const ScorePage& page = *Part().FirstPage();
    StaffLine& drums = *Line(0).LastStaff();
    // Half a space below the middle of the gap, which makes the drum staff nearer by one whole
    // space while it has five lines. When it shrinks to one line, its upper edge moves away by
    // more than that and the upper staff wins.
    const CPoint nearDrums(Upper().GetRect().Center().x,
                           (Upper().GetRect().bottom + drums.GetRect().top + StaffSpace) / 2);
    EXPECT_EQ(page.NearestStaffLine(nearDrums, context), &drums);
    for (int bar = 0; bar < 6; ++bar)
        Measure(1, bar).SetStaffLineCount(1);
    // The nearest staff is judged by the drawn extent, so the new line count needs another
    // drawing.
    Draw();
    EXPECT_EQ(page.NearestStaffLine(nearDrums, context), &Upper());
}

/// Its barlines are as long as those of five lines.
TEST_F(StaffLineTest, AnEndingStandsOnTheBarlinesOfAOneLineStaff)
{
    for (const int lines : {1, 5}) {
        BuildPart(1, 2);
        // The step goes up by one for each line fewer than the default; with the default count it
        // is ReferenceStep itself.
        Staff(0).SetLineLayoutRange(building, 0, 1, lines, ReferenceStep + CMeasure::DefaultLineCount - lines, 0);
        Bar(1).GetStartBarline()->SetEndingNumbersWithUndo(building, 1);
        Paginate();
        // One expected height serves both line counts, so the ending may not follow the single
        // line down.
        EXPECT_EQ(FindFootOfEndings(*Line(0).FirstStaff()), HeightAt(8) + LowestEnding) << lines;
    }
}

TEST_F(StaffLineTest, BarlinesStandAtTheSamePlacesAtEveryResolution)
{
    // In inches, of the barlines that cross the highest space of the upper staff in the second line
    const auto findBarlines = [&](double dotsPerInch) {
        PagePrinter printer(score, dotsPerInch);
        const QImage page = printer.Render(0);
        const StaffLineRecord& staff = *printer.GetContext().FindStaffRecord(&Upper(1));
        // Halfway between the two highest lines, where a horizontal scan meets no staff line.
        const int y = staff.y + staff.lineSpacing / 2;
        std::vector<double> places;
        // Starts three quarters into the first bar, past the clef and before the first barline.
        // This also keeps x - 1 inside the image.
        for (int x = printer.GetContext().ToDevice(staff.x + BarWidth * 3 / 4); x < page.width(); ++x) {
            // Counts the change from light to dark, so a barline counts once however many pixels
            // wide it is.
            if (qGray(page.pixel(x, y)) < 128 && qGray(page.pixel(x - 1, y)) >= 128)
                places.push_back(x / dotsPerInch);
        }
        return places;
    };
    // Stems and note heads would otherwise be taken for barlines.
    for (int bar = 3; bar < 6; ++bar)
        Measure(0, bar).DeleteChunksByTag(building, tags::VerticalEvent);
    for (const double dotsPerInch : {96, 300, 1200}) {
        const std::vector<double> places = findBarlines(dotsPerInch);
        ASSERT_EQ(places.size(), 3U) << dotsPerInch;
        // The tolerance is in inches: about 2 pixels at 96 dots per inch, but 24 at 1200. The bar
        // that is 2 units narrower disappears in it.
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(places[i], (Margin + (i + 1.0) * BarWidth) / UnitsPerInch, 0.02) << dotsPerInch;
    }
}

TEST_F(StaffLineTest, APageShowsItsHeadersNamesAndTheMarksOfTheView)
{
    using namespace bracketing;
    score.title = "Two Lines";
    score.composer = "Anonymous";
    Part().showTitle = Part().showComposer = true;
    Part().pageSetup = LooseLeaves(3 * BarWidth, 40000);
    document.SetPageInt(setting::PartNames, setting::NamesAndAbbreviations);
    document.SetPageInt(setting::PageNumbers, setting::NumberAllPages);
    document.SetPageInt(setting::PageNumberSide, setting::PageNumberOutside);
    Staff(0).SetBracketing(Bracket.member | Bracket.starts | Brace.member | Brace.starts);
    Staff(1).SetBracketing(Bracket.member | Brace.member); // The line closes both groups.
    Staff(1).SetInstrumentIndex(1);
    // The indent is set on every bar, so it holds for whichever bar begins a line.
    for (const auto& bar : Manager().GetSystems())
        bar->SetParam(CSystem::LeftIndent, 9000);
    // With the indent, three bars of 20000 no longer fit the width of 60000 by themselves, so the
    // count per line is fixed for bars 0 to 5.
    Part().SetBarsPerLine(building, 0, 5, 3);
    CTempoMarkChunk::Insert(building, Measure(0, 1), 100);
    CTempoRubatoChunk::Insert(building, Measure(1, 2), 20000, 120);
    // Runs from the start of the second line to its very end, on the lower staff.
    CLongChunkData::CreateWithUndo(building, tags::Hairpin, 1, {&Measure(1, 3), 0}, {&Measure(1, 5), MeasureWidth});

    // The view points at a page, a line and a staff line, so it is filled in after the edits that
    // change the layout.
    ScoreViewState view;
    view.currentPage = Part().FirstPage();
    view.currentLine = &Line(1);
    view.currentStaffLine = Line(1).LastStaff();
    // Makes just the upper staff of the second line inactive, so that both looks appear in one
    // picture.
    view.isStaffLineActive = [&](const StaffLine& staffLine) { return &staffLine != &Upper(1); };
    view.showsMargins = view.showsHandles = view.showsVelocities = view.showsTempo = true;
    view.showsSystemBackground = view.showsStaffRange = view.showsSystemMarkers = true;
    EXPECT_TRUE(MatchesStoredPicture(Draw(view).copy(60, 60, 1280, 880), "page-marks"));

    // Handles know their device points from the drawing above. A click 3 pixels off in both
    // directions must still find the handle.
    const PaintItem& handle = **Line(1).LastStaff()->GetHandles().begin();
    EXPECT_EQ(Line(1).LastStaff()->HandleNear(handle.devicePoint + CSize(3, -3)), &handle);
    const SystemStaffItem& marker = *Line(1).FindStaffPosition(Staff(1));
    EXPECT_EQ(Line(1).StaffPositionAt(marker.marker.Center()), &marker);
}

TEST_F(StaffLineTest, ANameHasAsManyLinesOnTheScreenAsOnPaper)
{
    document.SetPageInt(setting::PartNames, setting::NamesAndAbbreviations);
    Bar(0).SetParam(CSystem::LeftIndent, 9000);
    Part().Relayout();
    const auto hasTwoLines = [&](double dotsPerInch) {
        // A taller block of ink counts as two lines. The limit is 36 pixels at 300 dots per inch
        // and 8.4 at 70.
        constexpr double MostOfOneLine = 0.12; // in inches
        PagePrinter printer(score, dotsPerInch);
        const QImage page = printer.Render(0);
        const StaffLineRecord& staff = *printer.GetContext().FindStaffRecord(&Upper(0));
        // The strip ends 1000 units left of the staff to leave out the staff itself, and reaches
        // equally far above and below it so that a two-line name fits in.
        const QRect beside(0, staff.y - staff.spaceAbove, printer.GetContext().ToDevice(staff.x - 1000),
                           staff.BottomY() - staff.y + 2 * staff.spaceAbove);
        return InkBox(page, beside).height() > MostOfOneLine * dotsPerInch;
    };
    std::set<bool> found;
    for (int length = 0; length < 20; ++length) {
        // The narrow letter i widens the name in small steps, which brings it close to the width
        // where the break sets in; there a rounding difference between resolutions would show.
        Staff(0).SetName(CString(QStringLiteral("nnnn nnnn%1").arg(QString(length, u'i'))));
        const bool onPaper = hasTwoLines(300);
        EXPECT_EQ(hasTwoLines(70), onPaper) << length;
        found.insert(onPaper);
    }
    // Without both outcomes, the comparisons above would never have met the point where a name
    // breaks.
    EXPECT_EQ(found.size(), 2U) << "only the longer ones are broken";
}

TEST_F(StaffLineTest, NamesStandBesideTheStavesAlsoWithoutAnIndent)
{
    Staff(0).SetName("Piano");
    for (PageFormat& format : Part().pageSetup.templates)
        format.leftMargin = 4572;
    Part().Relayout();
    const auto findInk = [&](int names) {
        // Set before the printer is made, so that the page is prepared with this setting.
        document.SetPageInt(setting::PartNames, names);
        PagePrinter printer(score, 100);
        const QImage page = printer.Render(0);
        const int left = printer.GetContext().ToDevice(printer.GetContext().FindStaffRecord(&Upper(0))->x);
        // Splits the page just left of the staff: the extent of the ink beside it, and the picture
        // of everything from the staff on. If names shifted the music, the second part would
        // differ.
        return std::pair(InkBox(page, {0, 0, left - 2, page.height()}),
                         page.copy(left, 0, page.width(), page.height()));
    };
    const auto [without, music] = findInk(setting::NoPartNames);
    const auto [beside, musicWithNames] = findInk(setting::NamesOnly);
    EXPECT_GT(beside.width(), without.width() + 10);
    EXPECT_EQ(musicWithNames, music);
}

TEST_F(StaffLineTest, NamesWithoutRoomAreShortAndKeepOffTheEdgeOfThePaper)
{
    constexpr int32_t Unprinted = 5 * UnitsPerMillimetre;
    Staff(0).SetName("Soprano");
    Staff(0).SetShortName("S.");
    const auto draw = [&](int names) {
        document.SetPageInt(setting::PartNames, names);
        return PagePrinter(score, 200).Render(0);
    };
    // With a margin of 10 mm the name must be shortened; with 20 mm it fits in full.
    for (const auto& [margin, isShort] : {std::pair(2 * Unprinted, true), {4 * Unprinted, false}}) {
        for (PageFormat& format : Part().pageSetup.templates)
            format.leftMargin = margin;
        for (const auto& bar : Manager().GetSystems())
            bar->SetParam(CSystem::LabelPosition, Unprinted - margin);
        Part().Relayout();
        const QImage page = draw(setting::NamesOnly);
        // 5 mm are about 39 pixels at 200 dots per inch; one pixel is allowed for rounding.
        EXPECT_GE(InkBox(page, page.rect()).left(), 200 * Unprinted / UnitsPerInch - 1) << margin;
        // Asking for full names gives the same page as asking for short ones exactly when the full
        // name had no room. The next check makes sure that a name is drawn at all.
        EXPECT_EQ(page == draw(setting::AbbreviateOnlyFirstLine), isShort) << margin;
        EXPECT_NE(page, draw(setting::NoPartNames)) << margin;
    }
    Part().pageSetup.templates.fill(Paper(20000, 30000));
    for (PageFormat& format : Part().pageSetup.templates)
        format.leftMargin = 2 * Unprinted;
    // The short name is now as long as the full one, so shortening gains nothing and the name is
    // left out.
    Staff(0).SetShortName("Soprano");
    Part().Relayout();
    EXPECT_EQ(draw(setting::AbbreviateOnlyFirstLine), draw(setting::NoPartNames)) << "nobody could read it";
}

TEST_F(StaffLineTest, ALongTitleGoesOnInFurtherLinesAndStaysLegible)
{
    Part().showTitle = true;
    Part().Relayout();
    // The heights of the lines of ink above the music, in pixels
    const auto findLines = [&](const CString& title) {
        score.title = title;
        const QImage page = PagePrinter(score, 200).Render(0);
        // The scan ends below the title area, in pixels, so that no staff line is counted as text.
        const int end = (Margin + ScorePage::TitleHeight) * 200 / UnitsPerInch;
        std::vector<int> heights;
        bool wasInk = false;
        for (int y = 0; y < end; ++y) {
            bool isInk = false;
            for (int x = 0; x < page.width(); ++x)
                isInk = isInk || qGray(page.pixel(x, y)) < 128;
            // A new entry begins at the first inked row after a blank one, so there is an entry to
            // count up whenever a row has ink.
            if (isInk && !wasInk)
                heights.push_back(0);
            if (isInk)
                ++heights.back();
            wasInk = isInk;
        }
        return heights;
    };
    // The letter m has no dot or other detached part, so each line of text gives one unbroken band
    // of ink.
    const std::vector<int> usual = findLines("mmmm");
    ASSERT_EQ(usual.size(), 1U);
    EXPECT_EQ(findLines(QStringLiteral("mmmm ").repeated(20)).size(), 2U);
    // Both have 1000 characters, but the second has no space at which a line could be broken.
    for (const QString& endless : {QStringLiteral("mmmm ").repeated(200), QString(1000, u'm')}) {
        // Text may shrink to two fifths of its usual height: from 20 pixels to 8, for example.
        for (const int height : findLines(endless))
            EXPECT_GE(height, usual[0] * 2 / 5);
    }
}

TEST_F(StaffLineTest, ItemsGoWithTheirElementsAndBackToTheirPools)
{
    const QImage before = Draw();
    Upper().BuildHandles();
    const ItemPools& pools = Part().GetItemPools();
    const size_t inUse = pools.hitItems.CountInUse();

    // Begin and end make the deletion one step, which a single Undo takes back.
    edit.BeginOperation(undo::DeleteVerticalEvent);
    Measure(0, 1).GetNextVerticalEvent(nullptr)->DeleteWithUndo(edit);
    edit.EndOperation();
    // The items are given back at the deletion itself, without waiting for a new layout or
    // drawing.
    EXPECT_LT(pools.hitItems.CountInUse(), inUse);
    EXPECT_NE(Draw(), before); // The line was not laid out anew.

    history.Undo();
    // Brings the lines up to date with the restored event before they are drawn again.
    score.RefreshPageLines();
    EXPECT_EQ(Draw(), before);
    EXPECT_EQ(pools.hitItems.CountInUse(), inUse);

    // A new layout returns all items and handles, and the elements must not keep pointers to them.
    Part().Relayout();
    EXPECT_EQ(pools.hitItems.CountInUse() + pools.handles.CountInUse(), 0U);
    EXPECT_EQ(Measure(0, 0).GetStartClef()->GetFirstHandleItem(), nullptr);
}

TEST_F(StaffLineTest, HiddenElementsHaveItemsOnlyOnDemand)
{
    CBreathChunk& breath = AddChunk<CBreathChunk>(Measure(0, 0), 100);
    breath.SetHidden(true);
    Draw();
    EXPECT_EQ(breath.GetFirstHandleItem(), nullptr);
    // The switch alone creates nothing; the next drawing makes the item.
    score.ShowHiddenElements(true);
    Draw();
    EXPECT_NE(breath.GetFirstHandleItem(), nullptr);
}

TEST_F(StaffLineTest, ASymbolIsDraggedFromBarToBarAndBeyondTheLine)
{
    CBreathChunk& breath = AddChunk<CBreathChunk>(Measure(0, 1), 100);
    // Each drop may change the bar, and a new layout gives back the old handles. The handle is
    // therefore built and looked up by the element's id every time; x counts from the left edge of
    // the staff.
    const auto dragTo = [&](int32_t x) {
        Part().Relayout();
        Draw();
        Upper().BuildHandles();
        Upper()
            .FindHandle({breath.GetId(), PaintItem::Freely, PaintItem::SymbolHandle})
            ->Drop(Upper().GetRect().left + x, HeightAt(3), building);
    };
    dragTo(2 * BarWidth + BarWidth / 2);
    EXPECT_EQ(breath.GetMeasure(), &Measure(0, 2));
    EXPECT_NEAR(breath.GetPosition(), MeasureWidth / 2, 1000);
    EXPECT_EQ(breath.GetPitch(), HeightAt(3));

    // Past the end of the line the symbol stays in the line's last bar with a position beyond its
    // width, instead of going to the bar that begins the next line.
    dragTo(3 * BarWidth + 500);
    EXPECT_EQ(breath.GetMeasure(), &Measure(0, 2));
    EXPECT_GT(breath.GetPosition(), MeasureWidth);

    dragTo(2 * BarWidth - 500);
    EXPECT_EQ(breath.GetMeasure(), &Measure(0, 1));
}

TEST_F(StaffLineTest, AStrokeSetsTheVelocitiesThatItCrosses)
{
    ScoreViewState view;
    view.showsVelocities = true;
    const QImage before = Draw(view);
    const auto velocity = [&](int bar) {
        return Measure(0, bar).GetNextVerticalEvent(nullptr)->AveragePlayedVelocity();
    };

    // A stroke that starts and ends at the same x crosses no note, so it reports that nothing was
    // changed.
    EXPECT_FALSE(Upper().SetVelocitiesAlongLine(building, 50, HeightAt(0), 50, HeightAt(9)));
    // Drawn from right to left over the second and third bars; the first bar keeps its velocity.
    EXPECT_TRUE(Upper().SetVelocitiesAlongLine(building, 3 * BarWidth, HeightAt(60), BarWidth, HeightAt(-7)));
    EXPECT_EQ(velocity(0), 85);
    // The note stands a quarter into its bar, 5000 of the stroke's 40000 units. The stroke rises
    // 67 steps, and velocity counts from its low end at step -7.
    EXPECT_NEAR(velocity(1), 67 * HeightOfStep / 44 / 8, 4); // an eighth of the way
    // The note in the third bar is five eighths along the stroke, where the value has reached the
    // upper limit.
    EXPECT_EQ(velocity(2), 127);
    EXPECT_NE(Draw(view), before);
}

TEST_F(StaffLineTest, EditsOfALineAreUndone)
{
    AddChunk<CTextChunk>(Measure(0, 4), 100);
    CClefChunk::Insert(building, Measure(0, 1), 500, CClefChunk::Bass);
    // Lays out the part before each access, so that edits and checks work on current lines and not
    // on those from before an edit.
    const auto line = [&](size_t index) -> SystemLine& {
        Part().Relayout();
        return Line(index);
    };
    // Each entry has a name, an edit recorded through edit, and a check of the result.
    CheckEach({
        {"indent", [&] { line(1).SetLeftIndentWithUndo(edit, 900); },
         [&] { EXPECT_EQ(line(1).GetBarAreaWidth(), 3 * BarWidth - 900); }},
        {"spaces to the end", [&] { line(0).SetMeasureSpacingWithUndo(edit, 1, 100, 200, 300, true); },
         [&] { EXPECT_EQ(line(1).LastStaff()->GetHeightWithSpaces(), 100 + 4 * 300 + 200); }},
        {"cut in two", [&] { line(0).SplitWidthWithUndo(edit, Bar(0), BarWidth); },
         [&] {
             // The numbers are the bars in each line: the first line of three becomes one of one
             // bar and one of two.
             EXPECT_EQ(Paginate(), "1 2 3");
             // The two halves stand side by side at the same height, with a gap of 3600 between
             // them.
             EXPECT_EQ(Line(1).GetStaffLineY(Upper(1)), Line(0).GetStaffLineY(Upper(0)));
             EXPECT_EQ(Line(1).GetLeftIndent() - Upper(0).GetWidth(), 3600);
         }},
        {"a deleted staff leaves its text", [&] { line(1).FirstStaff()->DeleteStaffWithUndo(edit); },
         [&] {
             EXPECT_EQ(line(1).GetStaffLines().size(), 1U);
             // The text was on the upper staff in bar 4; it moves to the staff that remains.
             EXPECT_NE(Measure(1, 4).FindChunkByTag(tags::Text), nullptr);
         }},
        {"and its clef", [&] { line(0).FirstStaff()->DeleteStaffWithUndo(edit); },
         [&] { EXPECT_EQ(Measure(0, 3).GetStartClef()->GetKind(), CClefChunk::Bass); }},
        {"and how loud it is",
         [&] {
             WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60");
             // The sign stands in the first line but applies further on. When its staff is deleted
             // there, the staff in the next line needs a sign of its own at its first bar.
             InsertDynamic(edit, Measure(0, 1), CDynaSymbolChunk::Ff, 0);
             line(0).FirstStaff()->DeleteStaffWithUndo(edit);
         },
         [&] {
             const auto* sign = static_cast<CDynaSymbolChunk*>(Measure(0, 3).FindChunkByTag(tags::Dynamic));
             ASSERT_NE(sign, nullptr);
             EXPECT_EQ(sign->GetKind(), CDynaSymbolChunk::Ff);
         }},
        {"a hidden staff is used again",
         [&] {
             // The lower staff is emptied in the second line, then a staff is inserted there. The
             // part still has two staves afterwards, so no third one was made.
             line(1).ClearStaffWithUndo(edit, 1, false);
             SystemLine& second = line(1);
             second.InsertStaffWithUndo(edit, *second.FirstStaff(), true, CStaff::Normal, 0);
         },
         [&] { EXPECT_TRUE(Manager().GetStaffCount() == 2 && line(1).NormalStaffCount() == 2); }},
        {"a new staff goes beyond the ossia",
         [&] {
             // Both are inserted after the first staff. The ossia becomes staff 1, the new empty
             // staff goes below it as staff 2, and the old lower staff with its notes moves to 3.
             for (const CStaff::Kind kind : {CStaff::OssiaBelow, CStaff::Normal}) {
                 SystemLine& first = line(0);
                 first.InsertStaffWithUndo(edit, *first.FirstStaff(), true, kind, 0);
             }
         },
         [&] { EXPECT_TRUE(Staff(1).IsOssia() && Measure(2, 0).IsEmpty() && !Measure(3, 0).IsEmpty()); }},
    });
}

TEST_F(StaffLineTest, TwoLinesBecomeOneWithTheStavesOfBoth)
{
    Paginate();
    EXPECT_FALSE(Line(0).MergeWithNextWithUndo(building)); // It would take four staves.
    // With one staff cleared in the second line, three remain for the merged line.
    Line(1).ClearStaffWithUndo(building, 0, false);
    CheckEach({{"merge",
                [&] {
                    Paginate();
                    EXPECT_TRUE(Line(1).MergeWithPreviousWithUndo(edit));
                },
                [&] {
                    // Merging puts the staves of the second line under those of the first, over
                    // the same three bars.
                    EXPECT_EQ(Paginate(), "3");
                    ASSERT_EQ(Line(0).NormalStaffCount(), 3);
                    // Half a bar is where the lower staff has its notes, so the third staff
                    // carries the music of the second line's lower staff.
                    EXPECT_EQ(Measure(2, 2).GetNextVerticalEvent(nullptr)->GetPosition(), MeasureWidth / 2);
                }}});
}

} // namespace
} // namespace vx
