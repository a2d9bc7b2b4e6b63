// Music that leaves the pages of its scan.

#include "Score/Edits/PageTexts.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/StaffSign.h"
#include "Score/LayoutFixture.h"
#include "Score/Transposition/TransposeJob.h"
#include "Score/WithFonts.h"

#include <functional>
#include <map>
#include <stdexcept>

namespace vx {

namespace {

/// Two pages of two lines each, as they come from recognition: the staves at their ends reach to the margins, and each
/// page has its foot.
class ScannedPages : public WithFonts, public LayoutFixture
{
protected:
    // A4 measures 210 by 297 millimetres, so a millimetre comes to 360 units in both directions:
    // 75600 / 210 and 106920 / 297. These are the sizes of the whole sheet, margins included.
    static constexpr int32_t Width = 75600, Height = 106920; // A4
    // The room above and below each staff at the start. Several tests push a line down by adding
    // to the room above it and taking as much from the room below, which leaves the height of the
    // page as it was.
    static constexpr int32_t Gap = 3000;

    // The score that these tests start from has two staves and eight bars, two bars to a line and
    // two lines to a page. Bars 0 to 3 are the first page, bars 4 to 7 the second. The tests name
    // bars by these numbers, so another division here would change what nearly all of them check.
    void SetUp() override
    {
        // Each bar takes half of the width between the margins, so two of them fill a line.
        BuildPart(2, 8, (Width - 2 * Margin) / 2);
        for (int page = 0; page < 2; ++page)
            Part().pageSetup.AddRecognizedPage(Paper(Width - 2 * Margin, Height - 2 * Margin));
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        // What two lines use up: each has two staves of four staff spaces, and a gap above and
        // below each staff makes four gaps. The rest of the height between the margins is given
        // away below.
        const int32_t used = 2 * (2 * 4 * StaffSpace + 4 * Gap);
        for (int bar = 0; bar < 8; ++bar) {
            for (int staff = 0; staff < 2; ++staff)
                Measure(staff, bar).SetSpacingWithUndo(building, Gap, Gap, StaffSpace);
            // Bars 2, 3, 6 and 7 stand in the second line of their page. Their lower staff gets
            // the height that is left over, so the lines reach down to the lower margin and a line
            // that grows has no spare room to take.
            if (bar % 4 >= 2)
                Measure(1, bar).SetParam(CMeasure::SpaceBelow, Gap + Height - 2 * Margin - used);
        }
        AddText(Measure(0, 1), 30, "Title");
        AddText(Measure(0, 1), 12, "dolce");
        AddText(Measure(0, 5), 23, "Tempo I"); // as high as a running head
        // The same word stands over both pages, as a running head would repeat a title. Text()
        // finds the one over bar 1 first, so a test that wants this one must rename or delete the
        // other before.
        AddText(Measure(0, 4), 23, "Title");
        // Steps count from the lowest line of the staff, two to a staff space. A text at -310 is
        // therefore 155 staff spaces below that line, down in the free room at the end of the
        // page.
        AddText(Measure(1, 2), -310, "Copyright");
        AddText(Measure(1, 6), -310, "2");
        // The string gives the number of bars in each line, with a stroke between pages. If the
        // setup no longer makes two pages of two lines, it stops here rather than in the checks of
        // each test.
        ASSERT_EQ(Paginate(), "2 2 | 2 2");
    }

    // The height is given in steps from the lowest line, and the text begins at a third of the
    // bar. Tests that care for its place in the width set the position afterwards.
    void AddText(CMeasure& measure, int32_t steps, const char* words)
    {
        auto& text = AddChunk<CTextChunk>(measure, MeasureWidth / 3);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
    }

    // Looks for a text whose first line is exactly these words, bar by bar and from the upper
    // staff to the lower. With equal words the earliest bar wins. Further lines of the text don't
    // count, and a text that has been renamed must be asked for by its new words.
    CTextChunk& Text(const char* words)
    {
        for (const auto& bar : Manager().GetSystems())
            for (const auto& measure : bar->GetMeasures())
                for (const auto& chunk : measure->GetChunks())
                    if (auto* text = dynamic_cast<CTextChunk*>(chunk.get());
                        text != nullptr && text->GetTextData().GetLine(0) == TextData(words, 0).GetLine(0))
                        return *text;
        // A text that an edit has lost ends the test here with its name, instead of handing a null
        // on to the callers, which all use the result at once.
        throw std::runtime_error(std::string("no text ") + words);
    }

    /// From the left margin, and from the upper edge of the sheet.
    CPoint PlaceOf(const char* words)
    {
        // Tests change heights, widths and spaces directly, and the lines must be laid out anew
        // before places can be read from them. So asking for a place also renews the layout.
        Part().Relayout();
        const CTextChunk& text = Text(words);
        const SystemLine& line = *Part().FindSystemLineOfBar(text.GetMeasure()->GetSystem());
        const StaffLine& staffLine = *line.FindStaffLine(text.GetMeasure()->GetStaff());
        // This is the distance from the start of the text's own bar only. The widths of the bars
        // before it in the same line are added to get the distance from the start of the line.
        int32_t x = text.GetLinearX();
        for (const SystemColumn& column : line.GetColumns())
            x += column.bar->GetIndex() < text.GetMeasure()->GetIndex() ? column.bar->GetWidth() : 0;
        constexpr int TopLine = 8;
        // Heights on the staff grow upwards, those on the page downwards, hence the minus. A text
        // at step 30 is 22 steps over the top line, which is step 8, so it lies 22 / 2 = 11 staff
        // spaces above the y of the staff.
        return {x,
                line.GetStaffLineY(staffLine) - (text.GetPitch() - HeightAt(TopLine)) * StaffSpace / 2 / HeightOfStep};
    }

    // Moves a text up or down to about this distance from the upper edge of the sheet. It stays
    // with its bar and its staff; only its height over the staff changes.
    void MoveTo(const char* words, int32_t y)
    {
        // Half a staff space is one step. The division drops the rest, so the text may miss the
        // wanted height by just under a step. Tests that compare places afterwards therefore take
        // the place from PlaceOf, not the number they passed here.
        const int32_t steps = (PlaceOf(words).y - y) * 2 / StaffSpace;
        Text(words).SetPitch(Text(words).GetPitch() + steps * HeightOfStep);
    }

    int HeightOf(const char* words) ///< in steps
    {
        // Two steps make a staff space, hence the factor. The division rounds down, so the result
        // can be almost one step less than the letters take.
        return 2 * CTextDataDrawer(Text(words).GetTextData(), score.textStyles, 100).GetHeight() / StaffSpace;
    }

    // Puts eight notes of the same height into the bar, at 1/16, 3/16 and so on to 15/16 of its
    // width. The spots at even sixteenths stay free, which one test uses to set a text between two
    // notes.
    void FillWithNotes(CMeasure& measure, int step)
    {
        for (int position = MeasureWidth / 16; position < MeasureWidth; position += MeasureWidth / 8)
            AddNote(measure, position, duration::Whole, step);
    }

    // Goes through the transposition as the program's job does, stage by stage and in the given
    // order, for a single bar. Its changes go through the same undo record as the other edits of a
    // test.
    void Transpose(CMeasure& measure, int semitones)
    {
        TransposeOptions options;
        options.changeKind = TransposeOptions::Pitch;
        options.semitones = semitones;
        TransposeJob job(edit, {&measure}, options);
        for (const auto& stage : job.GetStages())
            stage();
    }

    /// The words with the staff and the bar at which they stand.
    std::string ListTexts()
    {
        // An entry reads like "Title 0/4, ": words, staff, bar, both counted from 0. Checks search
        // for pieces of this string, so a space or a comma in what they look for is there to keep
        // "12 " from matching a longer word.
        std::string list;
        for (const auto& bar : Manager().GetSystems())
            for (const auto& measure : bar->GetMeasures())
                for (const auto& chunk : measure->GetChunks())
                    if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                        list += QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + " " +
                                std::to_string(measure->GetStaffIndex()) + "/" + std::to_string(bar->GetIndex()) + ", ";
        return list;
    }
};

// The same words can be for all players or for one, depending on where they stand. Each case is
// asked twice, as a text above the score and as one between its staves.
TEST(WordsForAll, AreTemposAndNamesButNotHowOnePlayerPlays)
{
    struct Case
    {
        const char* words;
        bool above; ///< For all when it stands above the score.
        bool inside;
    };
    // Several cases differ in little: "un poco meno" is a tempo but "meno forte" is not, "poco
    // string." is one but "on the string" is not, and a number counts before "Menuetto" but not
    // before "Lage". The last three hold a single letter, only dots, and nothing at all.
    for (const auto& [words, above, inside] : {Case{"Poco adagio, cantabile", true, true},
                                               {"Pi\u00F9 mosso", true, true},
                                               {"L'istesso tempo", true, true},
                                               {"II. Menuetto", true, true},
                                               {"Trio", true, true},
                                               {"Sehr innig", true, false},
                                               {"poco a poco pi\u00F9 tranquillo", true, false},
                                               {"poco string.", true, false},
                                               {"on the string", false, false},
                                               {"un poco meno", true, false},
                                               {"meno forte", false, false},
                                               {"en acc\u00E9l\u00E9rant", true, true},
                                               {"Con sordino", false, false},
                                               {"Pizz.", false, false},
                                               {"III. Lage", false, false},
                                               {"dolce", false, false},
                                               {"A", false, false},
                                               {"...", false, false},
                                               {"", false, false}}) {
        // Names the words in a failure, as the two checks below would otherwise look the same for
        // each case.
        SCOPED_TRACE(words);
        EXPECT_EQ(IsTextForAll(TextData(words, 0), true), above);
        EXPECT_EQ(IsTextForAll(TextData(words, 0), false), inside);
    }
}

// Words with a name, a year, a work number or a list of instruments belong to the heading of a
// piece rather than to its music.
TEST(WordsForAll, AreNoNamesOfPeopleOrWorks)
{
    for (const char* words : {"Anna Weber", "Words by John Miller", "arr. J. Smith", "(1797-1828)", "op. 7",
                              "Arranged for piano", "Arr: by lemon", "for flute and piano", "f\u00FCr 2 Klaviere"})
        EXPECT_TRUE(NamesPeopleOrWork(TextData(words, 0))) << words;
    // These come close to the ones above without being names: "for the first time" begins like
    // "for flute and piano", and "Andante con Moto" has capitals like a name. The empty text must
    // give no as well.
    for (const char* words :
         {"Andante con Moto", "Tempo I", "dolce", "con fuoco", "a 2", "Solo", "for the first time", ""})
        EXPECT_FALSE(NamesPeopleOrWork(TextData(words, 0))) << words;
}

// Directions such as "D.C. al Fine" are full of capitals and points, like the initials of a
// person. So they are also checked against NamesPeopleOrWork, which must not take them for names.
TEST(WordsForAll, LeadBackOrEndThePiece)
{
    for (const char* words : {"Fine", "M. D. C.", "D.C. al Fine", "D.S. e poi la Coda", "Menuetto da capo"}) {
        EXPECT_TRUE(LeadsBackOrEnds(TextData(words, 0))) << words;
        EXPECT_FALSE(NamesPeopleOrWork(TextData(words, 0))) << words;
    }
    // Here "al fine" only says how long a change of tempo lasts, and "D. C." are the initials
    // before a surname. Neither sends the player anywhere.
    for (const char* words : {"poco a poco accelerando al fine", "D. C. Miller", "pizz.", ""})
        EXPECT_FALSE(LeadsBackOrEnds(TextData(words, 0))) << words;
}

// A title that stands nearly in the middle of the sheet is put exactly there, while one far from
// the middle is left alone, since it was not meant to be centred.
TEST_F(ScannedPages, KeepTitlesInTheMiddleAlthoughTheirLettersAreNarrower)
{
    CMeasure& first = Measure(0, 0);
    auto& title = AddChunk<CTextChunk>(first, 0);
    title.SetTextData(TextData("Sonata", 0));
    title.SetPitch(HeightAt(30));
    const int32_t width = CTextDataDrawer(title.GetTextData(), score.textStyles, 100).GetMaxLineWidth();
    // Half of what the title leaves free on the sheet is its distance from the edge. The line
    // begins at the left margin, so that margin is taken off again.
    const int32_t inMiddle = (Width - width) / 2 - Margin; // from the left end of the line
    constexpr int32_t Near = 4 * UnitsPerMillimetre, Far = 40 * UnitsPerMillimetre;
    // Each pair gives the distance from the middle before and after. From 4 millimetres to the
    // left or right the title goes to 0; from 40 millimetres to the left it stays at -40.
    for (const auto& [from, to] : {std::pair(-Near, 0), {Near, 0}, {-Far, -Far}}) {
        title.SetPosition(first.PositionOfX(inMiddle + from));
        CentreTitles(document);
        EXPECT_NEAR(title.GetLinearX(), inMiddle + to, 10) << from;
    }
}

// Takes the places of the head and the foot of both pages once and then compares them after many
// different edits. The music may change as it likes; what is printed around it must be found at
// the same spot of the sheet.
TEST_F(ScannedPages, KeepTheirTitlesWhateverHappensToTheMusicBelow)
{
    // Gives the first title its own name, so that "Title" now finds the one on the second page.
    Text("Title").SetTextData(TextData("Sonata", 0));
    MoveTo("Sonata", Gap / 10);               // which is lower than most titles
    MoveTo("Title", Gap / 10);                // of the second page
    AddText(Measure(0, 1), 17, "Anna Weber"); // near the staff, at the right end of the first line
    CTextChunk& composer = Text("Anna Weber");
    const int32_t width = CTextDataDrawer(composer.GetTextData(), score.textStyles, 100).GetMaxLineWidth();
    // The bar is the last one of its line. Taking the width of the text from the width of the bar
    // makes the name end where the line ends.
    composer.SetPosition(Measure(0, 1).PositionOfX(Measure(0, 1).GetSystem().GetWidth() - width));
    for (const char* foot : {"Copyright", "2"})
        MoveTo(foot, Height - 7 * UnitsPerMillimetre);
    for (const auto& bar : Manager().GetSystems())
        for (const auto& measure : bar->GetMeasures())
            for (int note = 0; note < 16; ++note)
                AddNote(*measure, (2 * note + 1) * MeasureWidth / 32, duration::Sixteenth);
    // Keeps bar 4 at the top of a page. Without the break, bars could move up from the second page
    // when the first one loses some, and its title would no longer be at the head of a page.
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    std::map<const char*, CPoint> places;
    for (const char* words : {"Sonata", "Anna Weber", "Copyright", "Title", "2"})
        places[words] = PlaceOf(words);
    // Compares each text with the place it had before the edit. The page count comes first, since
    // a title can only stay at the head of its page while there is such a page.
    const auto stayOnPages = [&](size_t pageCount) {
        ASSERT_EQ(Part().GetPages().size(), pageCount);
        for (const auto& [words, place] : places) {
            // A text is moved by whole steps and its height is rounded, so a quarter of a
            // millimetre is allowed.
            constexpr int Rounding = UnitsPerMillimetre / 4;
            // The words are compared as strings because the names in the map are plain pointers to
            // characters, for which == would compare addresses.
            const bool isOfFirstPage = words != std::string("Title") && words != std::string("2");
            // When the first page has been deleted, the page that is left shows the head and the
            // foot of the first one. The title and the number of the second are then not looked
            // for.
            if (pageCount == 1 && !isOfFirstPage)
                continue;
            EXPECT_NEAR(PlaceOf(words).x, place.x, Rounding) << words;
            EXPECT_NEAR(PlaceOf(words).y, place.y, Rounding) << words;
        }
    };
    const auto stay = [&] { stayOnPages(2); };
    // Fills the first bar with notes so close together that it needs much more room, then spaces
    // it as the program does after typing. The first line has to change, while the title above it
    // has to stay.
    const auto enterNotes = [&] {
        Part().Relayout();
        for (int position = MeasureWidth / 32; position < MeasureWidth; position += MeasureWidth / 32)
            AddNote(Measure(0, 0), position, duration::ThirtySecond, 2, edit);
        SpaceEditedBar(edit, Bar(0));
    };
    // The line is captured by value because it is an argument, which is gone when the returned
    // function runs. The rest is taken by reference and lives as long as the test.
    const auto takeStaffOut = [&](size_t line) {
        return [&, line] {
            Part().Relayout();
            // Taking out the staff on which the head stands would take the head along.
            // KeepPageTexts is given the deletion as a function, so that it can act both before
            // and after it.
            KeepPageTexts(edit, Part(), [&] { Line(line).FirstStaff()->DeleteStaffWithUndo(edit); });
        };
    };
    const auto inLongView = [&](const std::function<void()>& change) {
        // Copies the given change, since the returned function is called later than the argument
        // lives. The edit runs in the view without pages, and the places are compared after the
        // return to the view with pages.
        return [=] {
            score.SetViewMode(CScore::LongView);
            change();
            score.SetViewMode(CScore::VerticalView);
        };
    };
    // Selects whole bars from the first to the last in the upper staves, as many as are asked for,
    // and then runs the change. With a count of 1 only the upper staff is selected, so the bars
    // themselves remain.
    const auto withSelection = [&](int firstBar, int lastBar, int staffCount, const std::function<void()>& change) {
        return [=] {
            Part().Relayout(); // as before any step of the user
            Part().DeselectAll();
            for (int bar = firstBar; bar <= lastBar; ++bar)
                for (int staff = 0; staff < staffCount; ++staff)
                    Measure(staff, bar).SelectMeasure();
            change();
        };
    };
    const auto deleteSelection = [&] { Part().DeleteSelection(edit); };
    // The selected bars are those at the head of the second page. Their headings are left out of
    // the clipboard before pasting, as otherwise the first page would end up with the title of the
    // second one, too.
    const auto replaceFirstBars = [&] {
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        clipboard.LeaveHeadings();
        clipboard.PasteMeasures(Measure(0, 0), edit, true);
    };
    const auto breakPage = [&] {
        SetLayoutBreakWithUndo(edit, Part(), *Bar(2).GetStartBarline(), CBarlineChunk::BreakPage);
    };
    const auto stayAtFoot = [&] {
        EXPECT_EQ(Paginate(), "2 | 2 | 2 2");
        EXPECT_LT(Text("Copyright").GetMeasure()->GetIndex(), 2);
        EXPECT_NEAR(PlaceOf("Copyright").y, places["Copyright"].y, UnitsPerMillimetre / 4);
    };
    // Each entry has a name, an edit and a check. They touch the bars under the texts, the
    // neighbours of these bars, whole lines, a whole page and single staves, once in each way by
    // which a text could lose what it hangs on.
    CheckEach({{"begin a page with its second line", breakPage, stayAtFoot},
               {"delete the bar under it", withSelection(1, 1, 2, deleteSelection), stay},
               {"delete another", withSelection(0, 0, 2, deleteSelection), stay},
               {"delete the whole page", withSelection(0, 3, 2, deleteSelection), [&] { stayOnPages(1); }},
               {"delete a bar of the next one", withSelection(4, 4, 2, deleteSelection), stay},
               {"delete its first line", withSelection(4, 5, 2, deleteSelection), stay},
               {"delete its last line", withSelection(6, 7, 2, deleteSelection), stay},
               {"enter many notes", enterNotes, stay},
               {"delete the upper staff there", withSelection(0, 1, 1, deleteSelection), stay},
               {"paste other music over it", withSelection(4, 5, 2, replaceFirstBars), stay},
               {"repeat the bar before", [&] { Measure(0, 1).MakeRepeatLastWithUndo(edit); }, stay},
               {"take the upper staff out", takeStaffOut(0), stay},
               {"take the upper staff of the next page out", takeStaffOut(2), stay},
               {"enter many notes in the long view", inLongView(enterNotes), stay},
               {"take the upper staff out in the long view", inLongView(takeStaffOut(0)), stay}});

    // Copies bar 1, over which the title, a direction and the composer stand, and pastes it at bar
    // 6. The long view has no pages while that happens.
    withSelection(1, 1, 2, inLongView([&] {
                      ScoreClipboard clipboard;
                      clipboard.CopySelection(Part(), true, true);
                      clipboard.LeaveHeadings();
                      clipboard.PasteMeasures(Measure(0, 6), edit, false);
                  }))();
    EXPECT_EQ(ListTexts(),
              "Sonata 0/1, dolce 0/1, Anna Weber 0/1, Copyright 1/2, Title 0/4, Tempo I 0/5, dolce 0/6, 2 1/6, ");
    // With all eight bars deleted there is no music left on any page, so heads and feet must go,
    // too.
    withSelection(0, 7, 2, deleteSelection)();
    EXPECT_EQ(ListTexts(), "") << "nothing is left that they would belong to";
}

// In a scan each page can have its own size. When a page in the middle goes, its format must go
// with it, or the pages behind it would get the paper of their neighbours.
TEST_F(ScannedPages, KeepTheirFormatsAndTitlesWhenOneBeforeThemGoes)
{
    // Makes four pages of one line each, which need four formats: the two that are there, a wider
    // third one, and a copy of the first.
    for (const int bar : {2, 4, 6})
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    PageFormat wider = Part().pageSetup.pages.back();
    wider.width += 10 * UnitsPerMillimetre;
    Part().pageSetup.pages.push_back(wider);
    Part().pageSetup.pages.push_back(Part().pageSetup.pages.front());
    ASSERT_EQ(Paginate(), "2 | 2 | 2 | 2");
    const auto deleteSecondPage = [&] {
        for (int bar = 2; bar < 4; ++bar)
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
        Part().DeleteSelection(edit);
    };
    CheckEach({{"delete the second page", deleteSecondPage, [&] {
                    ASSERT_EQ(Paginate(), "2 | 2 | 2");
                    // The wider paper was the third and is the second now. The last page is as
                    // wide as the first, which shows that the format of the deleted page has left
                    // the list and not the last one.
                    EXPECT_EQ(Part().GetPage(1)->GetFormat().width, wider.width);
                    EXPECT_EQ(Part().GetPage(2)->GetFormat().width, Width);
                    EXPECT_EQ(ListTexts(), "Title 0/1, dolce 0/1, Title 0/2, Tempo I 0/3, 2 1/4, ");
                }}});
}

// Deleting the first four bars removes everything above which "Sonata" stood. Whether it stays
// depends on the next title: a movement with a number still belongs to the work, another song does
// not.
TEST_F(ScannedPages, KeepTheTitlesOfAWorkWithoutItsFirstMovement)
{
    Text("Title").SetTextData(TextData("Sonata", 0));
    for (const char* title : {"Sonata", "Title"})
        MoveTo(title, Gap / 10);
    // The final barline at the start of bar 4 ends a piece there, so the text above bar 4 is the
    // title of what follows rather than a running head.
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    const auto deleteFirst = [&] {
        Part().Relayout();
        for (int bar = 0; bar < 4; ++bar)
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
        Part().DeleteSelection(edit);
    };
    const char* former = "Title";
    for (const auto& [next, stays] : {std::pair("II. Menuetto", true), {"Another Song", false}}) {
        Text(former).SetTextData(TextData(next, 0));
        former = next;
        // The value is copied into the lambda by name, since a structured binding could not be
        // captured directly before C++20.
        CheckEach({{next, deleteFirst, [&, stays = stays] {
                        EXPECT_EQ(ListTexts().find("Sonata") != std::string::npos, stays) << ListTexts();
                        EXPECT_EQ(ListTexts().find("Copyright") != std::string::npos, stays);
                    }}});
    }
    // What stood over bar 4 is only a page number now, and the title of the next piece stands over
    // its second bar. It must still be seen there, so that the old title goes.
    Text(former).SetTextData(TextData("34", 0)); // the number of the page
    AddText(Measure(0, 5), 30, former);
    CheckEach({{"with the title over its second bar", deleteFirst,
                [&] { EXPECT_EQ(ListTexts().find("Sonata"), std::string::npos) << ListTexts(); }}});
}

// Here both pieces are on the same page. Deleting the first line brings the second one to the top,
// and its own title decides whether the one above survives.
TEST_F(ScannedPages, LoseTheTitleOfASongThatGoesWhenTheNextOneBelowItHasItsOwn)
{
    for (const int bar : {2, 3}) {
        // Gives the second line two more gaps above, as room for its title, and takes the same two
        // from below. The height of the page stays the same, which the assertion on the lines
        // confirms.
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, 3 * Gap);
        Measure(1, bar).SetParam(CMeasure::SpaceBelow, Measure(1, bar).GetParam(CMeasure::SpaceBelow) - 2 * Gap);
    }
    Bar(2).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    AddText(Measure(0, 3), 28, "Menuetto");
    Text("Title").SetTextData(TextData("Sonata", 0));
    ASSERT_EQ(Paginate(), "2 2 | 2 2");
    const auto deleteFirst = [&] {
        for (const int bar : {0, 1}) {
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
        }
        Part().DeleteSelection(edit);
    };
    const char* former = "Menuetto";
    for (const auto& [next, stays] : {std::pair("II. Menuetto", true), {"Another Song", false}}) {
        Text(former).SetTextData(TextData(next, 0));
        former = next;
        CheckEach({{next, deleteFirst, [&, next = next, stays = stays] {
                        EXPECT_EQ(ListTexts().find("Sonata") != std::string::npos, stays) << ListTexts();
                        EXPECT_NE(ListTexts().find(next), std::string::npos);
                        EXPECT_NE(ListTexts().find("Copyright"), std::string::npos);
                    }}});
    }
}

// At twice the size only one bar fits into a line. The composer's name stood over bar 5 at the end
// of the first line of the piece, and would begin a second line if it stayed with that bar.
TEST_F(ScannedPages, KeepTheComposerWithHisPieceWhenItGetsLarger)
{
    // The notes give the bars a width of their own that grows with the size of the score. Without
    // them nothing would push bar 5 out of its line.
    for (int bar = 0; bar < 8; ++bar)
        FillWithNotes(Measure(0, bar), 4);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    AddText(Measure(0, 5), 30, "Robert Lowry"); // at the end of its line
    Paginate();
    score.ScaleWithUndo(edit, 200);
    const CMeasure& measure = *Text("Robert Lowry").GetMeasure();
    // The test proves nothing unless bar 5 really begins a new line, so that comes first.
    ASSERT_EQ(Part().FindSystemLineOfBar(Bar(5))->FirstBar().GetIndex(), 5) << "it has left its line";
    // The name has gone over to bar 4, the first of the piece, and still stands in the right half
    // of the page.
    EXPECT_EQ(measure.GetIndex(), 4);
    EXPECT_GT(PlaceOf("Robert Lowry").x, Width / 2);
}

// When the first bar of a piece is deleted, its title goes over to the next bar. That bar then
// begins at the left, so the title needs a new position in it to stay at the same distance from
// the margin.
TEST_F(ScannedPages, KeepTheTitleOfALaterPieceInPlaceWithoutItsFirstBars)
{
    Text("Title").SetTextData(TextData("Sonata", 0));
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    const CPoint place = PlaceOf("Title");
    for (const auto& measure : Bar(4).GetMeasures())
        measure->SelectMeasure();
    Part().DeleteSelection(edit);
    EXPECT_NEAR(PlaceOf("Title").x, place.x, StaffSpace);
}

// The deleted page had much room above its staff, the page behind it has little. A title that kept
// its height above the staff would then lie beyond the upper edge of the sheet.
TEST_F(ScannedPages, KeepTheTitleOfALaterPieceOnThePaperWithoutItsFirstPage)
{
    for (const int bar : {4, 6})
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    // Three pages need three formats; the last one is repeated for the new page.
    Part().pageSetup.pages.push_back(Part().pageSetup.pages.back());
    for (const int bar : {4, 5})
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, 3 * Gap); // The next line has nothing above it.
    // Deletes the title of the first page, as both have the same words. The next call then finds
    // the one over bar 4 and lifts it to 11 staff spaces over the top line.
    Text("Title").DeleteWithUndo(building);
    Text("Title").SetPitch(HeightAt(30));
    ASSERT_EQ(Paginate(), "2 2 | 2 | 2");
    ASSERT_GT(PlaceOf("Title").y, Unprinted);
    // The number at the foot is on the page that moves up, and must keep its height there while
    // the title above is being fitted in.
    const int32_t foot = PlaceOf("2").y;
    const auto deleteSecondPage = [&] {
        for (const int bar : {4, 5})
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
        Part().DeleteSelection(edit);
    };
    CheckEach({{"delete the second page", deleteSecondPage, [&] {
                    ASSERT_EQ(Paginate(), "2 2 | 2");
                    // Bar 6 has become bar 4 and now carries the title. The title need not keep
                    // its height, but it has to lie within the part of the sheet that can be
                    // printed.
                    EXPECT_EQ(Text("Title").GetMeasure(), &Measure(0, 4));
                    EXPECT_GE(PlaceOf("Title").y, Unprinted);
                    EXPECT_NEAR(PlaceOf("2").y, foot, StaffSpace);
                }}});
}

// Headings and tempos hang on the uppermost staff that is shown. When a hidden staff above them
// appears, they have to move up to it, or they would stand between the two staves.
TEST_F(ScannedPages, GiveTheTitleAndTheTempoOfALaterPieceToTheStaffThatIsShownAboveThem)
{
    Text("Title").SetTextData(TextData("Sonata", 0));
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    // Builds the state with the upper staff hidden: title and tempo belong to the lower one, and a
    // symbol takes the place of the tempo in words.
    Text("Title").ChangeMeasure(building, Measure(1, 4));
    Text("Tempo I").DeleteWithUndo(building);
    AddChunk<CTempoSymbolChunk>(Measure(1, 4), 4000).SetPitch(HeightAt(14));
    for (int bar = 4; bar < 8; ++bar)
        Measure(0, bar).SetVisibleWithUndo(building, false);
    Part().Relayout();
    // Shows the upper staff for bars 4 and 5 only, which is the first line of the page. The tempo
    // must be moved and not copied, so its old bar is checked as well.
    CheckEach({{"show the first staff", [&] { Manager().GetStaff(0)->ShowMeasuresWithUndo(edit, 4, 5, true); },
                [&] {
                    EXPECT_EQ(Text("Title").GetMeasure(), &Measure(0, 4));
                    EXPECT_NE(Measure(0, 4).FindChunkByTag(tags::TempoSymbol), nullptr);
                    EXPECT_EQ(Measure(1, 4).FindChunkByTag(tags::TempoSymbol), nullptr);
                }}});
}

// At step 17 the text is only nine steps, or four and a half staff spaces, above the top line. So
// near to the music its height says little, and the style decides whether it is a title.
TEST_F(ScannedPages, HaveATitleAlsoCloseAboveTheFirstStaff)
{
    Text("Title").SetPitch(HeightAt(17));
    const int32_t before = Measure(0, 0).GetSystem().GetWidth();
    for (const auto& [style, isTitle] :
         {std::pair(CETextStyleMgr::DefaultStyle, false), {CETextStyleMgr::TitleStyle, true}}) {
        CTextChunk& text = Text("Title");
        text.SetTextData(TextData("Title", style));
        const int32_t width = CTextDataDrawer(text.GetTextData(), score.textStyles, 100).GetMaxLineWidth();
        // The width changes with the style, so the text is centred anew for each case. It stands
        // in the second bar, hence the width of the first one is taken off along with the margin.
        text.SetPosition(Measure(0, 1).PositionOfX((Width - width) / 2 - Margin - before));
        Part().Relayout();
        EXPECT_EQ(FindPrintedHeadings(Part()).title == &text, isTitle) << style;
        EXPECT_EQ(BelongsToPage(text), isTitle) << style;
    }
}

// Headings are put into the free room above a scanned page, then changed in place, and at last
// refused where there is no room. The foot of the page serves as the mark for music that has not
// moved.
TEST_F(ScannedPages, TakeTheirTitleAndTheirComposerBackWithoutMovingTheMusic)
{
    constexpr int32_t Room = 12000;
    // The first line goes down by up to 9000 units, from 3000 to 12000, and the second gives up
    // 12000 below. So the page has room for this and its two lines stay together.
    Measure(0, 0).SetParam(CMeasure::SpaceAbove, Room);
    for (int bar = 2; bar < 4; ++bar)
        Measure(1, bar).SetParam(CMeasure::SpaceBelow, Measure(1, bar).GetParam(CMeasure::SpaceBelow) - Room);
    Text("Title").DeleteWithUndo(edit);
    const CPoint foot = PlaceOf("Copyright");
    ASSERT_TRUE(AddToReadPage(edit, Part(), {"Sonata", CETextStyleMgr::TitleStyle}, PlaceInWidth::Middle));
    ASSERT_TRUE(AddToReadPage(edit, Part(), {"Clara", CETextStyleMgr::ComposerStyle}, PlaceInWidth::Right));
    Part().Relayout();
    const PrintedHeadings found = FindPrintedHeadings(Part());
    EXPECT_EQ(found.title, &Text("Sonata"));
    EXPECT_EQ(found.composer, &Text("Clara"));
    // The place must be the same to the unit, as the new texts take room that was free and push
    // nothing.
    EXPECT_EQ(PlaceOf("Copyright"), foot);

    // The boxes are copied before the change, since they are compared with those of the longer
    // texts.
    const std::vector<PlacedText> before = FindHead(*Part().FirstPage());
    ChangeTextInPlace(edit, *found.title, {"Sonata in another key", CETextStyleMgr::TitleStyle});
    ChangeTextInPlace(edit, *found.composer, {"Clara Schumann", CETextStyleMgr::ComposerStyle});
    for (const PlacedText& text : FindHead(*Part().FirstPage())) {
        // The texts are matched by their address, as their words are no longer the same. This
        // works because the change is made in the same text and puts no new one in its place.
        const auto same = [&](const PlacedText& other) { return other.text == text.text; };
        const CRect& old = std::find_if(before.begin(), before.end(), same)->box;
        // A title grows to both sides, so the sum of its edges, which is twice its middle, stays
        // the same. The composer's name grows to the left and keeps its right edge.
        if (text.text == found.title)
            EXPECT_NEAR(text.box.left + text.box.right, old.left + old.right, 20);
        else
            EXPECT_NEAR(text.box.right, old.right, 20);
    }

    // With only two staff spaces above the first staff there is no room for a title, and a scanned
    // page doesn't move its music to make some. The call reports this by returning false.
    Measure(0, 0).SetParam(CMeasure::SpaceAbove, 2 * StaffSpace);
    found.title->DeleteWithUndo(edit);
    Part().Relayout();
    EXPECT_FALSE(AddToReadPage(edit, Part(), {"Sonata", CETextStyleMgr::TitleStyle}, PlaceInWidth::Middle));
}

// On a full page the foot can stand as close under the staff as a direction does. The place is
// then the same for both, and the words must tell them apart.
TEST_F(ScannedPages, KnowTheFootRightUnderTheMusicOfAFullPage)
{
    constexpr int32_t StaffFromEdge = 14 * UnitsPerMillimetre;
    // The distance by which the second line goes down so that the edge of the sheet is 14
    // millimetres below its last staff. The same amount goes above it, so the two changes cancel
    // out in the height of the page.
    const int32_t lower = Measure(1, 2).GetParam(CMeasure::SpaceBelow) + Margin - StaffFromEdge;
    for (const int bar : {2, 3}) {
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, Gap + lower);
        Measure(1, bar).SetParam(CMeasure::SpaceBelow, StaffFromEdge - Margin);
    }
    ASSERT_EQ(Paginate(), "2 2 | 2 2");
    CTextChunk& text = Text("Copyright");
    for (const char* words : {"OpenScore (CCO)", "con sordino"}) {
        text.SetTextData(TextData(words, 0));
        const int32_t half = CTextDataDrawer(text.GetTextData(), score.textStyles, 100).GetMaxLineWidth() / 2;
        text.SetPosition(Measure(1, 2).PositionOfX(Width / 2 - Margin - half));
        const SystemLine& line = Line(1);
        const int32_t bottom = line.GetStaffLineY(*line.LastStaff()) + line.LastStaff()->GetHeight();
        ASSERT_GT(bottom, Height - 16 * UnitsPerMillimetre);
        // Puts the text two staff spaces below the staff, which is where a direction for the
        // player could stand, too.
        MoveTo(words, bottom + 2 * StaffSpace);
        Paginate();
        // Only the first of the two texts is a foot. It is told by its first letter, so the count
        // has to be 1 for it and 0 for the other.
        EXPECT_EQ(FindFoot(*Part().FirstPage()).size(), text.GetTextData().GetLine(0).front() == U'O' ? 1U : 0U)
            << words;
    }
}

/// It stands right at the margin then, and heights are rounded.
TEST_F(ScannedPages, KeepAFootThatStoodHighAtTheFootOfOtherPaper)
{
    for (const int32_t height : {8000, 8300, 8600, 8900}) {
        MoveTo("Copyright", Height - height);
        Text("Copyright").SetTextData(TextData("Songs of our club", 0));
        Paginate();
        ASSERT_EQ(FindFoot(*Part().FirstPage()).size(), 1U);
        const EditLevel step(edit, undo::PageSettings);
        Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true);
        EXPECT_EQ(FindFoot(*Part().FirstPage()).size(), 1U) << height;
        // Takes back the change of paper, so that the next height starts from the scan again. The
        // words were set before this step began and are put back by hand.
        edit.CancelOperation();
        Text("Songs of our club").SetTextData(TextData("Copyright", 0));
    }
}

// A repeat sign doesn't end a piece as clearly as a final barline. A text over the bar behind it
// is a title only if there is more to show for it: a new metre, and words other than those of the
// first title.
TEST_F(ScannedPages, KeepTheTitleOfAPieceBehindARepeatOnOtherPaperButNoRunningHead)
{
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    Text("Title").SetTextData(TextData("Minuet", 0)); // that of the first page
    // With a new metre the new name stays; without it the same name is taken for a running head
    // and goes. The title of the first page goes even with the metre, since it merely repeats what
    // is known.
    for (const auto& [head, hasMetre, stays] :
         {std::tuple("Greensleeves", true, true), {"Greensleeves", false, false}, {"Minuet", true, false}}) {
        // Looks for the text by its kind and place, because each case gives it other words.
        auto& text = static_cast<CTextChunk&>(*Measure(0, 4).FindChunkByTag(tags::Text));
        text.SetTextData(TextData(head, 0));
        text.SetPitch(HeightAt(26));
        const EditLevel step(edit, undo::PageSettings);
        if (hasMetre)
            Bar(4).SetTimeSignatureWithUndo(edit, 3, 4);
        // Without the scan the pages are filled anew, and running heads have no page of their own
        // any more. This is the moment at which titles and heads must be told apart.
        Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true);
        const std::string texts = ListTexts();
        EXPECT_EQ(texts.find(std::string(head) + " 0/4") != std::string::npos, stays) << texts;
        edit.CancelOperation();
    }
}

// A question for pupils stands far below the last staff. It must stay below the last line both
// when its bar is emptied and when the score grows and bars go to other lines.
TEST_F(ScannedPages, KeepAQuestionBelowTheLastLineWhenItsBarsAreEmptiedOrGetLarger)
{
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), MeasureWidth / 4, duration::Whole);
    AddText(Measure(1, 6), -60, "Which key is this?");
    // The argument is the name of the step for a failure message. It hides the undo record of the
    // same name within this lambda.
    const auto checkPlace = [&](const char* edit) {
        const int32_t top = PlaceOf("Which key is this?").y;
        const SystemLine& last = *Part().CollectLines().back();
        EXPECT_GT(top, last.GetStaffLineY(*last.LastStaff()) + last.LastStaff()->GetHeight()) << edit;
        EXPECT_EQ(Part().FindSystemLineOfBar(Text("Which key is this?").GetMeasure()->GetSystem()), &last) << edit;
    };
    Measure(1, 6).SelectMeasure();
    Part().DeleteSelection(edit);
    checkPlace("emptied");
    // Has to be made before the score is scaled, as it keeps what stands below the songs. PutBack
    // then gives the question to whatever line is the last one at the new size.
    const VersesBelowSongs below(edit, Part());
    score.ScaleWithUndo(edit, 130);
    below.PutBack(edit);
    checkPlace("larger");
}

// The second line asks for far more room above it. The page was full, but much of its height is
// free paper below the last staff, and the room has to come from there rather than from between
// the staves.
TEST_F(ScannedPages, TakeTheRoomForALowerLineFromThePaperBelowIt)
{
    const StaffLine& staff = *Line(1).FirstStaff();
    const int32_t between = staff.GetSpaceBelow();
    staff.FirstMeasure().SetParam(CMeasure::SpaceAbove, Line(0).GetHeight() + 3 * Gap);
    ASSERT_EQ(Paginate(), "2 2 | 2 2");
    EXPECT_EQ(Line(1).FirstStaff()->GetSpaceBelow(), between) << "its staves have moved together";
}

// In a scan a name can stand to the left of an indented line, within the margin. New paper has no
// such wide margin, so the name must come in to where the line begins.
TEST_F(ScannedPages, KeepTheNameBeforeAnIndentedLineOnOtherPaper)
{
    constexpr int32_t Indent = 15000;
    Part().pageSetup.pages.front().leftMargin += Indent;
    AddText(Measure(0, 0), 23, "Heinrich Heine");
    // A negative x lies before the bar. By exactly the indent, the name begins where the margin
    // was before it was widened.
    Text("Heinrich Heine").SetPosition(Measure(0, 0).PositionOfX(-Indent));
    Paginate();
    Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true);
    EXPECT_GE(PlaceOf("Heinrich Heine").x, 0);
}

// The name ends at the very edge of the scanned sheet. On other paper it must end within the
// margins, up to a tolerance of one staff space.
TEST_F(ScannedPages, KeepTheWholeOfALongNameAtTheRightOnOtherPaper)
{
    constexpr const char* Name = "Music by Felix Mendelssohn Bartholdy";
    Part().pageSetup.pages.front().rightMargin += 8000;
    Paginate();
    AddText(Measure(0, 0), 23, Name);
    const int32_t width = FindBoxOfText(*Line(0).FirstStaff(), 0, Text(Name)).Width();
    // The line begins at the left margin, so the right end of the text lies at margin + (Width -
    // margin - width) + width, which is the width of the sheet.
    Text(Name).SetPosition(Measure(0, 0).PositionOfX(Width - Margin - width)); // ends with the sheet
    Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true);
    const PageFormat format = Line(0).GetPage().GetFormat();
    EXPECT_LE(PlaceOf(Name).x + width, format.width - format.leftMargin - format.rightMargin + StaffSpace);
}

// Words under the notes must shrink with them. If they kept their size, notes that come closer
// together would make the words run into each other.
TEST_F(ScannedPages, MakeTheirWordsSmallerWithTheNotes)
{
    for (int note = 0; note < 12; ++note)
        AddNote(Measure(0, 0), 2000 + note * 2500, duration::Quarter).SetLyricTextWithUndo(building, 0, "hear", ' ');
    Part().Relayout();
    // The words have room at first, so any crowding found later comes from the scaling.
    ASSERT_TRUE(FindBarsWithCrowdedWords(Part()).empty());
    for (const int percent : {75, 60}) {
        score.ScaleWithUndo(edit, percent);
        Part().Relayout();
        EXPECT_TRUE(FindBarsWithCrowdedWords(Part()).empty()) << percent;
    }
}

// When the last line of a page is deleted, the verses under it go, but the foot below them stays.
// The lowest texts stand close together, so height alone doesn't separate them.
TEST_F(ScannedPages, KnowTheFootFromTheVersesOverIt)
{
    AddText(Measure(1, 0), -9, "silent");
    AddText(Measure(1, 3), -9, "sea");
    AddText(Measure(1, 3), -13, "Edition Miller, Vienna");
    AddText(Measure(1, 3), -16, "12");
    for (const auto& bar : Manager().GetSystems())
        for (const auto& measure : bar->GetMeasures())
            AddNote(*measure, MeasureWidth / 4, duration::Whole);
    // The free paper below the second line, without its usual gap. It is shared out between the
    // two lines below, and the sum stays the same for each case.
    const int32_t free = Measure(1, 2).GetParam(CMeasure::SpaceBelow) - Gap;
    const auto deleteLineAbove = [&](int32_t roomBelow) {
        for (int bar = 0; bar < 4; ++bar)
            Measure(1, bar).SetParamWithUndo(edit, CMeasure::SpaceBelow,
                                             Gap + (bar < 2 ? free - roomBelow : roomBelow));
        Part().Relayout();
        for (int bar = 2; bar < 4; ++bar)
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
        Part().DeleteSelection(edit);
    };
    const auto onlyFootIsLeft = [&] {
        const std::string texts = ListTexts();
        // The word of the song must be gone, while the publisher's line and the page number still
        // hang on the lower staff. The space after "sea" keeps the search from meeting a longer
        // word.
        EXPECT_EQ(texts.find("sea "), std::string::npos) << texts;
        for (const char* foot : {"Edition Miller, Vienna 1/", "12 1/"})
            EXPECT_NE(texts.find(foot), std::string::npos) << texts;
    };
    CheckEach({{"at the edge of the paper", [&] { deleteLineAbove(20 * UnitsPerMillimetre); }, onlyFootIsLeft},
               {"far above it", [&] { deleteLineAbove(40 * UnitsPerMillimetre); }, onlyFootIsLeft}});
}

// Verses, remarks and the page number stand below one another down to the edge. On other paper all
// the words must be kept, and only the number has to go, as it no longer fits the new pages.
TEST_F(ScannedPages, KeepTheVersesAndRemarksBelowTheLastLineOnOtherPaper)
{
    // Each text comes with the distance of its upper edge from the lower edge of the sheet, in
    // millimetres. The last one is at 11, only a millimetre above the page number at 10.
    constexpr std::pair<const char*, double> Verses[] = {{"3. The cook has burnt the pie,", 30.5},
                                                         {"and we are bound for home.", 26},
                                                         {"4. And when we reach the quay,", 19.5},
                                                         {"we'll sing it all the day.", 15},
                                                         {"Source: Codex IX, No. 28", 11}};
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    Part().pageSetup.pages.push_back(Part().pageSetup.pages.front());
    Paginate();
    for (const auto& [words, fromEdge] : Verses) {
        // The height given here is only a start, so that the text exists; MoveTo then sets the
        // real one.
        AddText(Measure(1, 6), -9, words);
        MoveTo(words, static_cast<int32_t>(Height - fromEdge * UnitsPerMillimetre));
    }
    AddText(Measure(1, 7), -16, "12");
    MoveTo("12", Height - 10 * UnitsPerMillimetre);
    Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true);
    for (const auto& verse : Verses)
        EXPECT_NE(ListTexts().find(verse.first), std::string::npos) << verse.first;
    EXPECT_EQ(ListTexts().find("12 "), std::string::npos) << ListTexts();
}

// Notes that get accidentals reach closer to a text above them. A direction would be lifted, but a
// composer's name is part of the page and has to keep its height.
TEST_F(ScannedPages, KeepTheComposerInPlaceWhenTheNotesBelowComeNearer)
{
    constexpr int Top = 17;
    AddText(Measure(0, 1), Top, "Anna Weber");
    const int32_t height = Text("Anna Weber").GetPitch();
    // The notes lie seven steps below the lower edge of the name, since the height of a text is
    // that of its upper edge and the letters hang down from it.
    FillWithNotes(Measure(0, 1), Top - HeightOf("Anna Weber") - 7); // They get accidentals, too.
    Transpose(Measure(0, 1), 2);
    EXPECT_EQ(Text("Anna Weber").GetPitch(), height);
}

// After the notes rise by an octave they run into both texts over them. The lower text has to
// clear the notes, and the upper one has to clear the lower, or lifting would push one into the
// other.
TEST_F(ScannedPages, LiftADirectionOfTwoLinesOverNotesThatRise)
{
    constexpr int Note = 16, Octave = 7;
    FillWithNotes(Measure(0, 0), Note);
    for (const auto& [steps, words] : {std::pair(30, "Not fast."), {25, "INTRO:"}}) {
        AddText(Measure(0, 0), steps, words);
        // Both begin at the first note, so they stand right over each other and can't avoid a
        // clash sideways.
        Text(words).SetPosition(Measure(0, 0).CollectVerticalEvents().front()->GetPosition());
    }
    // Twelve semitones are an octave, which is seven steps on the staff: the notes go from step 16
    // to step 23.
    Transpose(Measure(0, 0), 12);
    const int32_t intro = Text("INTRO:").GetPitch() - HeightAt(0);
    // The height of a text is that of its upper edge. It must therefore be more than the new step
    // of the notes plus the whole height of the letters.
    EXPECT_GT(intro, (Note + Octave + HeightOf("INTRO:")) * HeightOfStep);
    const int32_t letters = HeightOf("Not fast.") * HeightOfStep * 4 / 5; // Their box has some room around them.
    EXPECT_GE(Text("Not fast.").GetPitch() - HeightAt(0), intro + letters);
}

// The second line gets too high for the first page and moves on. The foot must then stay on the
// first page and the head on the second, so both have to change to other bars.
TEST_F(ScannedPages, KeepTheirHeadAndFootWhenTheirLinesGoToOtherPages)
{
    Text("2").SetTextData(TextData("Page Two", 0));
    MoveTo("Copyright", Height - 10 * UnitsPerMillimetre);
    MoveTo("Page Two", Height - 10 * UnitsPerMillimetre);
    Text("Title").SetTextData(TextData("Sonata", 0));
    const std::map<std::string, CPoint> places = {{"Copyright", PlaceOf("Copyright")}, {"Title", PlaceOf("Title")}};
    const auto growSecondLine = [&] {
        // Keeps the places before the line grows. PutBack needs the new layout, so it comes after
        // Relayout.
        const PlacesOfTitles titles(Part());
        // Three quarters of the height of the sheet, 80190 units, can't fit below the first line.
        for (int bar = 2; bar < 4; ++bar)
            Measure(0, bar).SetParamWithUndo(edit, CMeasure::SpaceAbove, Height * 3 / 4);
        Part().Relayout();
        titles.PutBack(edit, Part());
    };
    CheckEach({{"the second line needs more room", growSecondLine, [&] {
                    ASSERT_EQ(Paginate().substr(0, 3), "2 |");
                    for (const auto& [words, place] : places) {
                        const SystemLine& line =
                            *Part().FindSystemLineOfBar(Text(words.c_str()).GetMeasure()->GetSystem());
                        EXPECT_EQ(line.GetPage().GetIndex(), words == "Title") << words;
                        EXPECT_NEAR(PlaceOf(words.c_str()).y, place.y, UnitsPerMillimetre / 4) << words;
                    }
                }}});
}

// Moves the head to the lower staff, as is needed before the upper one goes. Only the title moves;
// "dolce" belongs to the music and stays on staff 0.
TEST_F(ScannedPages, LendTheirHeadToAnyStaffThatWillBeTheFirstOne)
{
    const int32_t height = Text("Title").GetPitch();
    PageTexts(edit, Part()).PutHead(edit, *Line(0).LastStaff());
    EXPECT_EQ(ListTexts().find("dolce 0/1, Title 1/1, "), 0) << ListTexts();
    // The height is counted from the new staff, on which the title keeps the same number of steps.
    // So it will stand right once that staff is the first of the page.
    EXPECT_NEAR(Text("Title").GetPitch(), height, HeightOfStep / 4);
}

// Without the scan the lines of both pages run on. What each scanned page had at its head and foot
// must be left once for the whole, not once for every former page.
TEST_F(ScannedPages, BecomeFullPagesWithOneHeadAndOneFoot)
{
    CheckEach({{"other paper", [&] { Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true); },
                [&] {
                    EXPECT_EQ(Paginate(), "2 2 2 2");
                    EXPECT_EQ(Part().FirstPage()->GetFormat().width, Width);
                    EXPECT_EQ(ListTexts(), "Title 0/1, dolce 0/1, Tempo I 0/5, Copyright 1/6, ");
                    // The wide room below the second lines only filled up the scan. Left in place
                    // it would tear open gaps wherever these bars come to stand.
                    for (int bar = 0; bar < 8; ++bar) // Any of them may begin a line after the next edit.
                        EXPECT_EQ(Measure(1, bar).GetParam(CMeasure::SpaceBelow), Gap);
                }},
               {"pages that only move",
                [&] {
                    // Centring moves the pages as they are onto the paper, so the division into
                    // lines and pages must stay.
                    DocumentPageSetup centred = Part().pageSetup;
                    centred.mode = DocumentPageSetup::CenterOnPage;
                    Part().SetPageSetupWithUndo(edit, centred, true);
                },
                [&] {
                    EXPECT_EQ(Part().pageSetup.centerPaper, PageFormat::A4);
                    EXPECT_EQ(Paginate(), "2 2 | 2 2");
                }}});
}

// Fingerings are numbers as well, and with very high or low notes they stand as near to the edge
// as a page number does. Leaving the scan must remove the page numbers and nothing that belongs to
// notes.
TEST_F(ScannedPages, KeepFingeringsAndWordsOfHighAndLowNotesWhenTheyAreLeft)
{
    constexpr int High = 17, Low = -9;
    // Brings the last line down: what is free below it beyond two gaps goes above it. The height
    // of the page doesn't change.
    const int32_t free = Measure(1, 6).GetParam(CMeasure::SpaceBelow) - 2 * Gap;
    for (int bar : {6, 7}) { // The last line comes near to the edge of the sheet.
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, Gap + free);
        Measure(1, bar).SetParam(CMeasure::SpaceBelow, 2 * Gap);
    }
    Text("2").SetPitch(HeightAt(-15)); // the number of the page
    FillWithNotes(Measure(0, 5), High);
    FillWithNotes(Measure(1, 7), Low);
    // Sets a text exactly at a note of the bar, counted from 0. Being at a note is what ties it to
    // the music.
    const auto addAtNote = [&](CMeasure& measure, size_t note, int steps, const char* words) {
        AddText(measure, steps, words);
        Text(words).SetPosition(measure.CollectVerticalEvents().at(note)->GetPosition());
    };
    addAtNote(Measure(0, 5), 1, High + 8, "4");
    addAtNote(Measure(0, 5), 3, High + 8, "leggiero");
    AddText(Measure(0, 5), High + 8, "12"); // the number of the page again
    // The notes stand at odd sixteenths of the bar, so 14/16 lies between the last two of them.
    Text("12").SetPosition(MeasureWidth * 14 / 16);
    addAtNote(Measure(0, 5), 5, High + 7, "57"); // the tempo there: only the highest number is that of the page
    addAtNote(Measure(1, 7), 1, Low - 2, "3");
    addAtNote(Measure(1, 7), 3, Low - 2, "ten.");
    Part().Relayout();
    EXPECT_TRUE(BelongsToPage(Text("12")));
    EXPECT_FALSE(BelongsToPage(Text("leggiero")));
    Part().SetPageSetupWithUndo(edit, Part().pageSetup.WithoutScan(), true);
    const std::string texts = ListTexts();
    // The leading space and the staff and bar make each search exact: " 4 0/5," can't be met
    // within another number, and a text that has changed its bar is not found.
    for (const char* kept : {" 4 0/5,", " 57 0/5,", " leggiero 0/5,", " 3 1/7,", " ten. 1/7,"})
        EXPECT_NE(texts.find(kept), std::string::npos) << texts;
    for (const char* gone : {" 12 ", " 2 "})
        EXPECT_EQ(texts.find(gone), std::string::npos) << texts;
}

// A question far below the last line must grow apart from the music without leaving the sheet:
// below the staff, above the strip that can't be printed, and at the same distance from the left
// margin.
TEST_F(ScannedPages, KeepQuestionsForPupilsBelowTheLastLineWhenTheyAreLeft)
{
    constexpr int StepsBelow = 40;
    AddText(Measure(1, 6), -StepsBelow, "1. In which key is it?");
    Paginate();
    const int32_t left = PlaceOf("1. In which key is it?").x;
    score.ScaleWithUndo(edit, 130);
    Paginate();
    const SystemLine& last = *Part().CollectLines().back();
    const std::vector<PlacedText> texts = FindPlacedTexts(last.LastStaff(), IsAnyText);
    // At the larger size the question must be the one text at the lowest staff of the last line,
    // so the box read below is surely its own.
    ASSERT_EQ(texts.size(), 1U);
    EXPECT_GT(texts.front().box.top, last.GetStaffLineY(*last.LastStaff()) + last.LastStaff()->GetHeight());
    EXPECT_LT(texts.front().box.bottom, last.GetPage().GetFormat().height - Unprinted);
    EXPECT_NEAR(texts.front().box.left - last.GetPage().GetFormat().leftMargin, left, 2 * StaffSpace);
}

// At half the size the music takes less height. A question that kept its distance in staff spaces
// or in units would end up elsewhere, so its place is compared as a share of the page.
TEST_F(ScannedPages, KeepQuestionsForPupilsOnThePaperWhenTheyShrink)
{
    constexpr int StepsBelow = 40, Percent = 50;
    AddText(Measure(1, 6), -StepsBelow, "1. In which key is it?");
    Paginate();
    const auto findShare = [&] { // of the height of the page
        const SystemLine& last = *Part().CollectLines().back();
        const std::vector<PlacedText> texts = FindPlacedTexts(last.LastStaff(), IsAnyText);
        const auto question = std::find_if(texts.begin(), texts.end(), [](const PlacedText& placed) {
            // The page number hangs on the same staff. It is a single character, while the
            // question has more, and that is enough to pick the right text.
            return placed.text->GetTextData().GetLine(0).size() > 1;
        });
        EXPECT_NE(question, texts.end());
        // Gives 0 when there is no question, so that a failed search is reported and the test
        // doesn't read beyond the end of the list.
        return question == texts.end() ? 0 : double(question->box.top) / last.GetPage().GetFormat().height;
    };
    const double share = findShare();
    score.ScaleWithUndo(edit, Percent);
    Paginate();
    EXPECT_NEAR(findShare(), share, 0.02);
}

// The size of a chord symbol has to follow the staff. At 50 percent its width is halved, with one
// unit allowed for rounding.
TEST_F(ScannedPages, ShrinkWithTheirChordSymbols)
{
    auto& symbol = AddChunk<CGuitarChordChunk>(Measure(0, 0), 1000);
    const int32_t width = ChordSymbolSize(symbol).width;
    score.ScaleWithUndo(edit, 50);
    EXPECT_NEAR(ChordSymbolSize(symbol).width, width / 2, 1);
}

// Scaling changes the staves, not the paper. The page stays at its scanned size, the lines of the
// staff lie 1.3 times as far apart, and the head still holds just one text.
TEST_F(ScannedPages, StayAsLargeWhenTheirMusicGrows)
{
    score.ScaleWithUndo(building, 130);
    Paginate();
    EXPECT_EQ(Part().FirstPage()->GetSize(), CSize(Width, Height));
    EXPECT_EQ(Measure(0, 0).GetParam(CMeasure::LineSpacing), StaffSpace * 130 / 100);
    EXPECT_EQ(FindHead(*Part().FirstPage()).size(), 1U);
}

class PagesOfPaper : public WithFonts, public LayoutFixture
{
protected:
    /// With its title and its composer. Returns a text style of its own, which grows with the score.
    int32_t BuildSong(const char* title)
    {
        BuildPart(1, 8, 12000);
        score.title = title;
        score.composer = "Anna Weber";
        Part().showTitle = Part().showComposer = true;
        const int32_t style = CETextStyleMgr::FirstOwnStyle;
        // Copies the first style until the list reaches the first index that is free for the
        // score's own styles. Texts with that style are the ones whose letters change when the
        // score is scaled.
        score.textStyles.styles.resize(style + 1, score.textStyles.GetStyle(0));
        Paginate();
        return style;
    }
};

// Both names use a style that grows with the score. If only their letters grew, the title would
// come down upon the composer, so the distance between their boxes is compared.
TEST_F(PagesOfPaper, KeepTitleAndComposerApartWhenTheScoreGetsLarger)
{
    BuildPart(1, 8, 12000);
    tagETextStyle large = score.textStyles.GetStyle(0);
    large.font.height = -24;
    score.textStyles.styles.push_back(large); // Only styles of the score's own grow with it.
    const auto style = static_cast<int32_t>(score.textStyles.styles.size()) - 1;
    Paginate();
    const auto add = [&](const char* words, int steps) {
        auto& text = AddChunk<CTextChunk>(Measure(0, 0), MeasureWidth / 2);
        text.SetTextData(TextData(words, style));
        text.SetPitch(HeightAt(steps));
    };
    add("Sonata", 60);
    add("Anna Weber", 45);
    const auto findGap = [&] {
        Part().Paginate(false);
        const std::vector<PlacedText> head = FindHead(*Part().FirstPage());
        // The order of the two texts in the list is left open. One of the differences is negative
        // as long as they don't overlap, so the larger one is the gap. If a text has dropped out
        // of the head, the least number makes the check fail.
        return head.size() != 2 ? INT32_MIN
                                : std::max(head[0].box.top - head[1].box.bottom, head[1].box.top - head[0].box.bottom);
    };
    const int32_t gap = findGap();
    ASSERT_GT(gap, 0);
    score.ScaleWithUndo(building, 150);
    EXPECT_GE(findGap(), gap);
}

// The notes come up to step 30, while the name hangs down from step 32, so they meet its letters.
// Either has to give way, and in the end the name must lie above the edge of the music.
TEST_F(PagesOfPaper, KeepTheComposerOffHighNotesThatComeUnderHisName)
{
    constexpr int High = 30;
    BuildPart(1, 2, 12000);
    for (int bar = 0; bar < 2; ++bar)
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, 15000);
    auto& text = AddChunk<CTextChunk>(Measure(0, 1), MeasureWidth / 2);
    text.SetTextData(TextData("Anna Weber", 0));
    text.SetPitch(HeightAt(High + 2));
    Paginate();
    // Made before the notes are typed, so it knows the page as it was. PutBack compares with that
    // after the change.
    const PageTexts texts(building, Part());
    for (int beat = 0; beat < 4; ++beat)
        AddNote(Measure(0, 1), beat * MeasureWidth / 4, duration::Quarter, High);
    texts.PutBack(building, Part());
    Paginate();
    const std::vector<PlacedText> head = FindHead(*Part().FirstPage());
    ASSERT_EQ(head.size(), 1U);
    EXPECT_LT(head.front().box.bottom, FindEdgeOfMusic(head.front(), *Line(0).FirstStaff(), false));
}

// On narrow paper the title, the subtitle and the composer's name come closer together. The texts
// below the title must then stay above the line on which the composer stands.
TEST_F(PagesOfPaper, KeepTheTextsOfTheHeadOffTheComposerWhenTheyGetNarrow)
{
    BuildPart(1, 8, 8000);
    score.title = "Song";
    Part().showTitle = Part().showComposer = true;
    PageFormat paper;
    // Built in a lambda so that the setup can be constant. It takes the paper by reference but
    // copies it into the template, so the later change of the width reaches only the narrow one.
    const DocumentPageSetup wide = [&] {
        DocumentPageSetup setup;
        setup.mode = DocumentPageSetup::LooseLeaf;
        setup.SetTemplate(DocumentPageSetup::SingleTemplate, paper);
        return setup;
    }();
    DocumentPageSetup narrow = wide;
    paper.width = paper.width * 6 / 10;
    narrow.SetTemplate(DocumentPageSetup::SingleTemplate, paper);
    // One case has a long dedication, the other a long name of the composer, so that either side
    // can be the one that takes too much of the width.
    for (const auto& [name, words, place] :
         {std::tuple("Anna Weber, London", "Dedicated to James Brown, Kansas", FirstPageText::UnderTitle),
          {"Anna Weber, who is widely known as J. Miller", "Emanuel Geibel", FirstPageText::BesideComposer}}) {
        score.composer = name;
        Part().pageSetup = wide;
        Paginate();
        const TextData subtitle("A Rag Time Two Step", 0);
        AddToFirstPage(building, Part(), {{subtitle, FirstPageText::UnderTitle}, {TextData(words, 0), place}});
        Part().SetPageSetupWithUndo(building, narrow, true);
        const TextData composer(score.composer, CETextStyleMgr::ComposerStyle);
        const CTextDataDrawer drawer(composer, score.textStyles, CTextDataDrawer::InLayoutUnits);
        // The composer stands at the lower end of the header. Taking the height of the drawn name
        // from there gives its upper edge, which the other texts may not go below.
        const int32_t top = paper.topMargin + Part().FirstPage()->GetHeaderHeight() - drawer.GetHeight();
        const std::vector<PlacedText> texts = FindPlacedTexts(Line(0).FirstStaff(), IsAnyText);
        ASSERT_EQ(texts.size(), 2U);
        for (const PlacedText& placed : texts) {
            EXPECT_LE(placed.box.bottom, top + StaffSpace / 10) << words;
            // The texts are deleted before the next case, which adds its own to the same page.
            placed.text->DeleteWithUndo(building);
        }
    }
}

// A dedication stands over the title, a bit to the left of the right margin. On narrower paper the
// title may have to rise, and both texts must keep their distance from it.
TEST_F(PagesOfPaper, KeepADedicationBesideTheirMiddleRightAboveTheTitle)
{
    constexpr int32_t Aside = -12 * UnitsPerMillimetre;
    const int32_t style = BuildSong("When the Swallows Homeward Fly");
    const auto paperOf = [](int32_t width) {
        DocumentPageSetup setup = LooseLeaves(width, 90000);
        for (PageFormat& format : setup.templates)
            format.topMargin = 20 * UnitsPerMillimetre;
        return setup;
    };
    // A short name leaves the title where it is. With the long one the title no longer fits beside
    // it on the narrow paper and has to go up, so its offset gets smaller.
    for (const auto& [composer, rises] :
         {std::pair("Franz Abt", false), {"Franz Abt, who wrote many more songs", true}}) {
        score.composer = composer;
        Part().pageSetup = paperOf(60000);
        Part().titleOffset = 0;
        Paginate();
        AddToFirstPage(
            building, Part(),
            {{TextData("for soprano and piano, or for a violin", style), FirstPageText::UnderTitle},
             {TextData("For Grandma Kathy", style), FirstPageText::AboveTitle, {PlaceInWidth::Right, Aside}}});
        Paginate();
        const auto findTops = [&] {
            std::map<std::string, int32_t> tops;
            // Counts the heights from the title, whose offset may change between the two calls.
            // Otherwise a text that rightly moved with the title would look displaced.
            for (const PlacedText& placed : FindHead(*Part().FirstPage()))
                tops[placed.text->GetTextData().OnOneLine().ToStdString()] = placed.box.top - Part().titleOffset;
            EXPECT_EQ(tops.size(), 2U);
            return tops;
        };
        const auto before = findTops();
        const int32_t offset = Part().titleOffset;
        Part().SetPageSetupWithUndo(building, paperOf(50000), true);
        Paginate();
        EXPECT_EQ(Part().titleOffset < offset, rises) << composer;
        for (const auto& [words, top] : findTops())
            EXPECT_NEAR(top, before.at(words), UnitsPerMillimetre / 4) << composer << ": " << words;
        for (const PlacedText& placed : FindHead(*Part().FirstPage()))
            placed.text->DeleteWithUndo(building);
    }
}

// The text under the title hangs on the first staff. If the room above that staff is halved, the
// staff comes up and takes the text with it into the title, unless it is put back.
TEST_F(PagesOfPaper, KeepTheNameOfAMovementUnderTheTitleWhenTheStaffComesUp)
{
    BuildPart(1, 4, 12000);
    score.title = "Sonata";
    Part().showTitle = Part().showComposer = true;
    Part().pageSetup = LooseLeaves(4 * 12000, 200 * StaffSpace);
    Measure(0, 0).SetParam(CMeasure::SpaceAbove, 12 * StaffSpace);
    Paginate();
    AddToFirstPage(building, Part(), {{TextData("1. Grave", 0), FirstPageText::UnderTitle}});
    Paginate();
    const auto findTop = [&] { return FindPlacedTexts(Line(0).FirstStaff(), IsAnyText).front().box.top; };
    const int32_t before = findTop();
    const PlacesOfTitles titles(Part());
    Measure(0, 0).SetParam(CMeasure::SpaceAbove, 6 * StaffSpace);
    Paginate();
    // First shows that the text has really moved up by more than five of the six staff spaces.
    // Without this the last check would also pass if nothing had happened.
    ASSERT_LT(findTop(), before - 5 * StaffSpace);
    titles.PutBack(building, Part());
    EXPECT_NEAR(findTop(), before, StaffSpace / 2);
}

// A tempo is added where the author's name stands. The name is part of the page and stays, so the
// music has to make room by moving the first staff down.
TEST_F(PagesOfPaper, MoveTheFirstLineDownWhenATempoComesUnderTheNameOfTheAuthor)
{
    BuildPart(1, 8, 12000);
    score.title = "Song";
    score.composer = "Anna Weber";
    Part().showTitle = Part().showComposer = true;
    Paginate();
    AddToFirstPage(building, Part(), {{TextData("anonymous", 0), FirstPageText::BesideComposer}});
    Paginate();
    const int32_t top = FindHead(*Part().FirstPage()).front().box.top;
    const PageTexts texts(building, Part());
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 0);
    tempo.SetPitch(HeightAt(25));
    texts.PutBack(building, Part());
    Paginate();
    const std::vector<PlacedText> head = FindHead(*Part().FirstPage());
    ASSERT_EQ(head.size(), 1U);
    EXPECT_NEAR(head.front().box.top, top, StaffSpace / 10);
    const StaffLine& staff = *Line(0).FirstStaff();
    // How far the tempo reaches above the top line, turned from heights on the staff into units of
    // the page. The name has to end above that.
    const int32_t reach = (StaffSign(tempo).GetExtent().top - HeightAt(8)) * StaffSpace / Steps(2);
    EXPECT_LE(head.front().box.bottom, Line(0).GetStaffLineY(staff) - reach);
}

// The second scaling follows the first without going back, so an error in the place would add up.
// The author must still stand beside the headings each time.
TEST_F(PagesOfPaper, KeepTheAuthorBesideTheComposerWhenTheScoreGetsLargerAgain)
{
    const int32_t style = BuildSong("Song");
    AddToFirstPage(building, Part(), {{TextData("anonymous", style), FirstPageText::BesideComposer}});
    for (const int percent : {150, 130}) {
        score.ScaleWithUndo(building, percent);
        Paginate();
        const std::vector<PlacedText> head = FindHead(*Part().FirstPage());
        ASSERT_EQ(head.size(), 1U) << percent;
        EXPECT_TRUE(StandsBesideHeadings(head.front(), *Part().FirstPage())) << percent;
    }
}

// Three texts in one own style stand left, right and below the title. Each keeps the edge that
// matters for it: those in line with other words their lower edge, the subtitle its upper one
// below the title.
TEST_F(PagesOfPaper, KeepNamesAndSubtitleWhereTheyStandAroundTheTitleWhenTheScoreGetsSmaller)
{
    const int32_t style = BuildSong("Song");
    AddToFirstPage(building, Part(),
                   {{TextData("anonymous", style), FirstPageText::BesideComposer},
                    {TextData("for soprano", style), FirstPageText::UnderTitle}});
    Paginate();
    const int32_t aboveStaff = Line(0).GetStaffLineY(*Line(0).FirstStaff()) - Part().FirstPage()->GetFormat().topMargin;
    CTextChunk& pupil = AddChunk<CTextChunk>(Measure(0, 0), 0);
    pupil.SetTextData(TextData("Name: ____", style));
    // Twice the distance in staff spaces gives steps. Step 8 plus those would be level with the
    // upper margin, and four steps more put the text two staff spaces above it, in the left
    // corner.
    pupil.SetPitch(HeightAt(12 + 2 * aboveStaff / StaffSpace));
    Paginate();
    const auto findBoxes = [&] {
        std::map<std::string, CRect> boxes;
        for (const PlacedText& placed : FindHead(*Part().FirstPage()))
            boxes[placed.text->GetTextData().OnOneLine().ToStdString()] = placed.box;
        EXPECT_EQ(boxes.size(), 3U);
        return boxes;
    };
    const auto before = findBoxes();
    score.ScaleWithUndo(building, 60);
    Paginate();
    const auto after = findBoxes();
    EXPECT_NEAR(after.at("anonymous").bottom, before.at("anonymous").bottom, UnitsPerMillimetre / 2);
    EXPECT_NEAR(after.at("for soprano").top, before.at("for soprano").top, UnitsPerMillimetre / 2);
    EXPECT_NEAR(after.at("Name: ____").bottom, before.at("Name: ____").bottom, UnitsPerMillimetre / 2);
}

// The subtitle hangs so low that it is no longer within the header by its place alone. It still
// belongs there, because it follows directly below the title.
TEST_F(PagesOfPaper, KeepASubtitleUnderItsTitleThoughItComesNearToTheStaff)
{
    BuildPart(1, 8, 12000);
    Paginate();
    // The middle of the sheet, counted from the start of the line. Divided by the width of 12000
    // it gives the bar, and the rest gives the place in that bar.
    const int32_t middle = Line(0).GetPage().GetSize().cx / 2 - Line(0).GetPage().GetFormat().leftMargin;
    const auto add = [&](const char* words, int style, int32_t height) -> CTextChunk& {
        auto& text = AddChunk<CTextChunk>(Measure(0, middle / 12000), 0);
        text.SetTextData(TextData(words, style));
        text.SetPitch(height);
        const CTextDataDrawer drawer(text.GetTextData(), score.textStyles, CTextDataDrawer::InLayoutUnits);
        text.SetPosition(Measure(0, middle / 12000)
                             .PositionOfX(middle % 12000 - static_cast<int32_t>(drawer.GetMaxLineWidth() / 2)));
        return text;
    };
    const CTextChunk& title = add("Irrlicht", CETextStyleMgr::TitleStyle, HeightAt(30));
    const CTextDataDrawer letters(title.GetTextData(), score.textStyles, CTextDataDrawer::InLayoutUnits);
    // The height of the title's letters, turned into heights on the staff. Taking it from the
    // height of the title puts the subtitle right below, without a gap.
    const int32_t below = letters.GetHeight() * Steps(2) / StaffSpace;
    const CTextChunk& subtitle = add("Winterreise, D.911", 0, title.GetPitch() - below);
    // If the header already covered it, the case would be too easy and the last check would show
    // nothing.
    ASSERT_FALSE(subtitle.StandsInHeader());
    Paginate();
    EXPECT_EQ(FindHead(*Part().FirstPage()).size(), 2U);
}

// Name, class and date stand in one row over three different bars. On narrower paper the bars go
// to other lines, but the three must stay in one order, side by side and on the sheet.
TEST_F(PagesOfPaper, LetNameAndDateOfAWorksheetShareTheirLineOnNarrowPaper)
{
    BuildPart(1, 4, 12000);
    score.title = "Song";
    Part().showTitle = true;
    Part().pageSetup = DocumentPageSetup();
    Part().pageSetup.mode = DocumentPageSetup::LooseLeaf;
    Paginate();
    const ScorePage& page = *Part().FirstPage();
    const StaffLine& staff = *Line(0).FirstStaff();
    const int32_t aboveStaff = Line(0).GetStaffLineY(staff) - page.GetFormat().topMargin + 5 * UnitsPerMillimetre;
    for (const auto& [words, bar] : {std::pair("Name: ________", 0), {"Class: ____", 1}, {"Date: ________", 2}}) {
        CTextChunk& text = AddChunk<CTextChunk>(Measure(0, bar), 0);
        text.SetTextData(TextData(words, 0));
        // The distance to the upper margin plus 5 millimetres, in steps above the top line. So the
        // row stands just above the margin.
        text.SetPitch(HeightAt(8 + 2 * aboveStaff / staff.GetStaffSpace()));
    }
    Paginate();
    for (const int width : {148, 110}) {
        DocumentPageSetup paper = Part().pageSetup;
        for (PageFormat& format : paper.templates)
            format.width = width * UnitsPerMillimetre;
        Part().SetPageSetupWithUndo(building, paper, true);
        Paginate();
        std::map<std::string, CRect> boxes;
        // The first four letters serve as names for the boxes, which gives "Name", "Clas" and
        // "Date". They are enough to tell the three apart.
        for (const PlacedText& placed : FindHead(*Part().FirstPage()))
            boxes[placed.text->GetTextData().OnOneLine().ToStdString().substr(0, 4)] = placed.box;
        ASSERT_EQ(boxes.size(), 3U) << width;
        EXPECT_LT(boxes["Name"].right, boxes["Clas"].left) << width;
        EXPECT_LT(boxes["Clas"].right, boxes["Date"].left) << width;
        EXPECT_LT(boxes["Date"].right, width * UnitsPerMillimetre) << width;
    }
}

// Both texts grow to twice their size. A text that grew from its left end would drift to the
// right, so the sum of both edges must still equal the width of the page.
TEST_F(PagesOfPaper, KeepSubtitleAndCopyrightInTheMiddleWhenTheScoreGetsLarger)
{
    const int32_t style = BuildSong("Symphony");
    AddToFirstPage(building, Part(),
                   {{TextData("Third movement, slow and with much feeling", style), FirstPageText::UnderTitle},
                    {TextData("Copyright 1890", style), FirstPageText::Foot}});
    Paginate();
    score.ScaleWithUndo(building, 200);
    Paginate();
    const ScorePage& page = *Part().FirstPage();
    for (const auto& texts : {FindHead(page), FindFoot(page)}) {
        ASSERT_EQ(texts.size(), 1U);
        const CRect& box = texts.front().box;
        EXPECT_NEAR(box.left + box.right, page.GetSize().cx, StaffSpace);
    }
    const int32_t composerTop = page.GetFormat().topMargin + page.GetHeaderHeight() - ScorePage::ComposerHeight / 2;
    EXPECT_LE(FindHead(page).front().box.bottom, composerTop); // The name stands beside its end.
}

// The last line of new music is usually cut short when it has few bars. Here the text asks for
// notes to be written, so the line has to run to the right margin and leave room for them.
TEST_F(PagesOfPaper, HaveAFullLastLineForTheAnswerThatATextAsksFor)
{
    BuildPart(1, 9);
    for (int bar = 0; bar < 8; ++bar) {
        for (int beat = 0; beat < 4; ++beat)
            AddNote(Measure(0, bar), 4000 + beat * 7000, duration::Quarter, 4);
    }
    auto& text = AddChunk<CTextChunk>(Measure(0, 8), 0);
    text.SetTextData(TextData("Put the correct notes here:", 0));
    text.SetPitch(HeightAt(14));
    // The last list says at which bars lines begin. With 4 and 8 the ninth bar stands alone, which
    // is the case in question.
    LayOutNewMusic(building, Part(), {}, 0, [] { return false; }, {}, {4, 8});
    ASSERT_EQ(Paginate(), "4 4 1");
    EXPECT_EQ(Bar(8).GetParam(CSystem::RightIndent), 0);
}

// Each bar from the second on begins behind a repeat, where a new piece could start. A subtitle
// put under the title must not be taken for the title of such a piece and so break the lines.
TEST_F(PagesOfPaper, TakeNoSubtitleForThatOfANewPieceBehindARepeat)
{
    const int32_t style = BuildSong("Greensleeves");
    for (int bar = 1; bar < 8; ++bar)
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    const std::string lines = Paginate();
    AddToFirstPage(building, Part(), {{TextData("English Folk Song", style), FirstPageText::UnderTitle}});
    EXPECT_EQ(Paginate(), lines);
    const std::vector<PlacedText> head = FindHead(*Part().FirstPage());
    ASSERT_EQ(head.size(), 1U);
    EXPECT_NEAR(head.front().box.left + head.front().box.right, Part().FirstPage()->GetSize().cx, StaffSpace);
}

// The widths of the bars change in four ways, and the headings of a piece in the middle of the
// part hang on its first bar. Title and composer must still be in the middle and at the right end.
TEST_F(PagesOfPaper, KeepTheTitlesOfLaterPiecesInPlaceWhenTheirBarsGetOtherWidths)
{
    constexpr int FirstBar = 8;
    BuildPart(1, 16);
    for (int bar = 0; bar < 16; ++bar) {
        for (int beat = 0; beat < 4; ++beat)
            AddNote(Measure(0, bar), 4000 + beat * 7000, duration::Quarter, 4);
    }
    Bar(FirstBar).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    const int32_t style = CETextStyleMgr::FirstOwnStyle; // as titles that were read from a page have
    score.textStyles.styles.resize(style + 1, score.textStyles.GetStyle(0));
    const auto add = [&](const char* words, int steps) -> CTextChunk& {
        auto& text = AddChunk<CTextChunk>(Measure(0, FirstBar), 0);
        text.SetTextData(TextData(words, style));
        text.SetPitch(HeightAt(steps));
        return text;
    };
    CTextChunk& title = add("Peg o' My Heart", 45);
    CTextChunk& composer = add("Fred Fisher", 30);
    LayOutNewMusic(building, Part());
    Paginate();
    // How far the ends of a text lie from the margins.
    const auto findRoom = [&](const CTextChunk& text) {
        Part().Relayout();
        const SystemLine& line = *Part().FindSystemLineOfBar(Bar(FirstBar));
        // The headings are measured from the start of the line, which only holds as long as the
        // piece begins a line.
        EXPECT_EQ(&line.FirstBar(), &Bar(FirstBar));
        const int32_t left = line.GetLeftIndent() + text.GetLinearX();
        const int32_t width = CTextDataDrawer(text.GetTextData(), score.textStyles, 100).GetMaxLineWidth();
        // The two rooms always have the same sum for a given text and page. Half of the sum is
        // therefore the left room of a centred text, and the whole sum that of one at the right
        // end.
        return std::pair(left, line.GetPage().GetFormat().GetContentWidth() - left - width);
    };
    // If the title has 2000 on its left and 18000 on its right, its new place is 10000, with the
    // same room on both sides. The composer's name would go to 20000, with nothing left on its
    // right.
    title.SetPosition(Measure(0, FirstBar).PositionOfX((findRoom(title).first + findRoom(title).second) / 2));
    composer.SetPosition(Measure(0, FirstBar).PositionOfX(findRoom(composer).first + findRoom(composer).second));

    const std::pair<const char*, std::function<void()>> edits[] = {
        {"scaled", [&] { score.ScaleWithUndo(edit, 140); }},
        {"new paper",
         [&] {
             DocumentPageSetup setup = Part().pageSetup;
             for (PageFormat& format : setup.templates)
                 format.Scale(80);
             Part().SetPageSetupWithUndo(edit, setup, true);
         }},
        {"a full bar",
         [&] {
             // Puts eight eighths from 2000 to 26500 in the bar among the quarters that are there,
             // so that it needs more width.
             for (int position = 2000; position < 28000; position += 3500)
                 AddNote(Measure(0, FirstBar), position, duration::Eighth, 4, edit);
             SpaceEditedBar(edit, Bar(FirstBar));
         }},
        {"spaced", [&] { KeepPageTexts(edit, Part(), [&] { Part().RespaceAllBars(edit); }); }},
    };
    // The changes build on each other; nothing is taken back between them. The name in a failure
    // tells after which one the place was lost first.
    for (const auto& [name, change] : edits) {
        change();
        const auto [left, right] = findRoom(title);
        EXPECT_NEAR(left, right, StaffSpace) << name;
        EXPECT_NEAR(findRoom(composer).second, 0, StaffSpace) << name;
    }
}

// At 150 percent the title gets so wide that it reaches the composer's name, which stands only two
// steps lower. It must be lifted until its whole height fits above the name.
TEST_F(PagesOfPaper, LiftTheTitleOfALaterPieceOverTheComposerWhenItGetsAsWide)
{
    BuildPart(1, 8, 12000);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    const int32_t style = CETextStyleMgr::FirstOwnStyle;
    score.textStyles.styles.resize(style + 1, score.textStyles.GetStyle(0));
    std::vector<CTextChunk*> texts;
    for (const auto& [words, steps] : {std::pair("Composer", 40), {"How Can I Keep from Singing?", 42}}) {
        texts.push_back(&AddChunk<CTextChunk>(Measure(0, 4), 0));
        texts.back()->SetTextData(TextData(words, style));
        texts.back()->SetPitch(HeightAt(steps));
    }
    Paginate();
    score.ScaleWithUndo(building, 150);
    const int32_t height = CTextDataDrawer(texts[1]->GetTextData(), score.textStyles, 100).GetHeight();
    const int32_t space = Measure(0, 4).GetParam(CMeasure::LineSpacing);
    // The difference of the heights, taken in steps, times half a staff space gives units of the
    // page. The staff space is read from the bar, as it has grown with the score. Half a space of
    // overlap is allowed for the empty rim of the letters.
    EXPECT_GE((texts[1]->GetPitch() - texts[0]->GetPitch()) / HeightOfStep * space / 2, height - space / 2);
}

// A second line makes the title reach down into the composer's name. ChangeTextInPlace only swaps
// the words; KeepHeadingApart has to lift the title afterwards.
TEST_F(PagesOfPaper, LiftTheTitleOfALaterPieceThatGetsASecondLineOverItsComposer)
{
    BuildPart(1, 8, 12000);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    std::vector<CTextChunk*> texts;
    for (const auto& [words, style, steps] : {std::tuple("Row, Row, Row", CETextStyleMgr::TitleStyle, 45),
                                              {"traditional", CETextStyleMgr::ComposerStyle, 35}}) {
        texts.push_back(&AddChunk<CTextChunk>(Measure(0, 4), 0));
        texts.back()->SetTextData(TextData(words, style));
        texts.back()->SetPitch(HeightAt(steps));
    }
    Measure(0, 4).SetParam(CMeasure::SpaceAbove, 25 * StaffSpace);
    Paginate();
    TextData longer = texts[0]->GetTextData();
    longer.lines.push_back(U"on the River Lahn");
    ChangeTextInPlace(building, *texts[0], longer);
    const auto boxOf = [&](const CTextChunk& text) {
        return FindBoxOfText(*Part().FindSystemLineOfBar(Bar(4))->FirstStaff(), 0, text);
    };
    // The two have to overlap at this point, otherwise there would be nothing for the next call to
    // mend.
    ASSERT_GT(boxOf(*texts[0]).bottom, boxOf(*texts[1]).top);
    KeepHeadingApart(building, *texts[0]);
    EXPECT_LE(boxOf(*texts[0]).bottom, boxOf(*texts[1]).top + StaffSpace / 4);
}

// The letters of the title style are made twice as large and then as before. The title has to grow
// around its middle and upwards, so that neither its centre nor its distance to the composer
// changes.
TEST_F(PagesOfPaper, KeepTheTitleOfALaterPieceInTheMiddleAndOverItsComposerWhateverItsLettersAre)
{
    BuildPart(1, 8, 12000);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    std::vector<CTextChunk*> texts;
    for (const auto& [words, style, steps] : {std::tuple("Sonata in D", CETextStyleMgr::TitleStyle, 45),
                                              {"Anna Weber", CETextStyleMgr::ComposerStyle, 33}}) {
        texts.push_back(&AddChunk<CTextChunk>(Measure(0, 4), 0));
        texts.back()->SetTextData(TextData(words, style));
        texts.back()->SetPitch(HeightAt(steps));
    }
    Measure(0, 4).SetParam(CMeasure::SpaceAbove, 25 * StaffSpace);
    Paginate();
    const auto boxOf = [&](const CTextChunk& text) {
        const SystemLine& line = *Part().FindSystemLineOfBar(Bar(4));
        return FindBoxOfText(*line.FirstStaff(), 0, text);
    };
    const PageFormat& paper = Part().FirstPage()->GetFormat();
    // Half of the sum of the left margin and the right end of the printed width is the middle
    // between the margins. It is counted from the edge of the sheet, like the boxes.
    const int32_t middle = (paper.leftMargin + paper.width - paper.rightMargin) / 2;
    texts[0]->SetPosition(Measure(0, 4).PositionOfX(middle - paper.leftMargin - boxOf(*texts[0]).Width() / 2));
    const int32_t gap = boxOf(*texts[1]).top - boxOf(*texts[0]).bottom;
    ASSERT_GT(gap, 0);
    tagETextStyle& title = score.textStyles.styles[CETextStyleMgr::TitleStyle];
    const int32_t usual = title.font.height;
    for (const int32_t height : {usual * 2, usual}) {
        // The style is changed inside the call, because the sides of the texts must be known
        // before the new letters are there and can be restored only after.
        KeepSidesOfPageTexts(building, score, [&] { title.font.height = height; });
        Paginate();
        const CRect box = boxOf(*texts[0]);
        EXPECT_NEAR((box.left + box.right) / 2, middle, 50) << height;
        EXPECT_NEAR(boxOf(*texts[1]).top - box.bottom, gap, StaffSpace / 2) << height;
    }
}

/// They keep their letters, while the staff takes less room.
TEST_F(PagesOfPaper, KeepTheHeadingsOfALaterPieceOffEachOtherAndOffItsMusicWhenThatGetsSmaller)
{
    // The boxes include a little empty room around the letters, so they may overlap by this much
    // while nothing touches in print.
    constexpr int32_t RoomAroundLetters = 100;
    BuildPart(1, 8, 12000);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    AddNote(Measure(0, 4), 3000, duration::Whole);
    auto& chord = AddChunk<CGuitarChordChunk>(Measure(0, 4), 3000);
    chord.SetPitch(HeightAt(22));
    std::vector<CTextChunk*> texts;
    for (const auto& [words, style, steps] : {std::tuple("Breezin' Along", CETextStyleMgr::TitleStyle, 51),
                                              {"Haven Gillespie", CETextStyleMgr::ComposerStyle, 32}}) {
        texts.push_back(&AddChunk<CTextChunk>(Measure(0, 4), 0));
        texts.back()->SetTextData(TextData(words, style));
        texts.back()->SetPitch(HeightAt(steps));
    }
    Measure(0, 4).SetParam(CMeasure::SpaceAbove, 28 * StaffSpace);
    Paginate();
    // At 100 percent nothing should change, which shows that saving and putting back does no harm
    // by itself. At 60 percent the heights on the staff shrink while these two styles keep their
    // letters.
    for (const int percent : {100, 60}) {
        const PlacesOfAllTitles places(score);
        score.ScaleWithUndo(building, percent);
        places.PutBack(building);
        Paginate();
        const StaffLine& staffLine = *Part().FindSystemLineOfBar(Bar(4))->FirstStaff();
        const CRect title = FindBoxOfText(staffLine, 0, *texts[0]);
        const CRect composer = FindBoxOfText(staffLine, 0, *texts[1]);
        EXPECT_LE(title.bottom, composer.top + RoomAroundLetters) << percent;
        // How many steps the chord symbol reaches above the top line of the staff. Half a staff
        // space for each of them gives its upper edge on the page, above which the composer's name
        // must end.
        const int32_t top = (StaffSign(chord).GetExtent().top - HeightOfTopLine(staffLine)) / HeightOfStep;
        EXPECT_LE(composer.bottom, staffLine.GetSystemLine().GetStaffLineY(staffLine) -
                                       top * staffLine.GetStaffSpace() / 2 + RoomAroundLetters)
            << percent;
    }
}

/// Low notes need room that the page doesn't have, so its lines move together.
TEST_F(PagesOfPaper, KeepTheRoomOfTitlesAndFurtherVersesWhenTheyGetFull)
{
    constexpr int32_t RoomOfTitle = 20 * StaffSpace, RoomOfVerses = 16 * StaffSpace;
    BuildPart(1, 12, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 9000, duration::Quarter, 4);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    for (int bar = 0; bar < 4; ++bar) {
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, RoomOfVerses);
        Measure(0, 4 + bar).SetParam(CMeasure::SpaceAbove, RoomOfTitle);
    }
    auto& title = AddChunk<CTextChunk>(Measure(0, 4), 9000);
    title.SetTextData(TextData("Hey Ho", CETextStyleMgr::TitleStyle));
    title.SetPitch(HeightAt(45));
    auto& verses = AddChunk<CTextChunk>(Measure(0, 0), 9000);
    TextData words("Jordan's river is deep", 0);
    words.lines.resize(4, U"and wide");
    verses.SetTextData(words);
    verses.SetPitch(HeightAt(-10));
    // A very high page is used first, only to learn how much height the three lines take. The
    // second paper then has just one staff space more than that, so a low note finds no free room.
    Part().pageSetup = LooseLeaves(4 * 12000, 200 * StaffSpace);
    Paginate();
    Part().pageSetup = LooseLeaves(4 * 12000, Part().FirstPage()->GetUsedHeight() + StaffSpace);
    ASSERT_EQ(Paginate(), "4 4 4");
    // Has to be made before the note is added, as it compares the layout with the one it saw. The
    // note in the third line lies at step -16, far below the staff.
    LayoutRenewal renewal(Part());
    AddNote(Measure(0, 8), 20000, duration::Quarter, -16);
    renewal.RunNearby(building);
    Paginate();
    EXPECT_EQ(Measure(0, 4).GetParam(CMeasure::SpaceAbove), RoomOfTitle);
    EXPECT_EQ(Measure(0, 0).GetParam(CMeasure::SpaceBelow), RoomOfVerses);
}

// Names of players are printed in the margin at a fixed distance from the staff. While the margin
// allows, they keep it; when it gets too narrow, they go only as far as the part that can be
// printed.
TEST_F(PagesOfPaper, KeepTheNamesOfPlayersWhereTheyArePrintedWhenTheirMarginGetsNarrow)
{
    constexpr int32_t NamesX = -9 * UnitsPerMillimetre;
    BuildPart(1, 8, 12000);
    document.SetPageInt(setting::PartNames, setting::NamesOnly);
    Staff(0).SetName("Clarinet 2");
    for (const auto& bar : Manager().GetSystems())
        bar->SetParam(CSystem::LabelPosition, NamesX);
    const auto paperWith = [](int32_t leftMargin) {
        DocumentPageSetup setup = LooseLeaves(4 * 12000, 200 * StaffSpace);
        for (PageFormat& format : setup.templates)
            format.leftMargin = leftMargin;
        return setup;
    };
    Part().pageSetup = paperWith(18 * UnitsPerMillimetre);
    Paginate();
    for (const int margin : {16, 8}) {
        Part().SetPageSetupWithUndo(edit, paperWith(margin * UnitsPerMillimetre), true);
        const int32_t fromEdge = margin * UnitsPerMillimetre + Bar(0).GetParam(CSystem::LabelPosition);
        // With 16 millimetres the names begin 16 - 9 = 7 from the edge. With 8 they would begin at
        // -1, off the sheet, so they are set to the first place that can be printed.
        EXPECT_EQ(fromEdge, margin == 16 ? 7 * UnitsPerMillimetre : Unprinted);
    }
    EXPECT_GT(Line(0).GetLeftIndent(), 0) << "The name needs more room than the margin has.";
    EXPECT_EQ(Line(1).GetLeftIndent(), 0);
}

// The new paper has room for 30000 units instead of 48000. The title doesn't fit on one line there
// and is broken into two, still centred and still ending above its staff.
TEST_F(PagesOfPaper, BreakTheTitleOfALaterPieceThatIsWiderThanNewPaper)
{
    BuildPart(1, 8, 12000);
    Part().pageSetup = LooseLeaves(4 * 12000, 200 * StaffSpace);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    auto& title = AddChunk<CTextChunk>(Measure(0, 4), 0);
    title.SetTextData(TextData("Nevertheless (I'm in Love with You)", CETextStyleMgr::TitleStyle));
    title.SetPitch(HeightAt(40));
    Measure(0, 4).SetParam(CMeasure::SpaceAbove, 22 * StaffSpace);
    Paginate();
    Part().SetPageSetupWithUndo(edit, LooseLeaves(30000, 200 * StaffSpace), true);
    const SystemLine& line = *Part().FindSystemLineOfBar(Bar(4));
    const CRect box = FindBoxOfText(*line.FirstStaff(), 0, title);
    EXPECT_EQ(title.GetTextData().lines.size(), 2U);
    EXPECT_NEAR(box.left + box.right, line.GetPage().GetSize().cx, StaffSpace);
    EXPECT_LE(box.bottom, line.GetStaffLineY(*line.FirstStaff()));
}

// A text to the left of the first bar has a negative place, which is easily changed when the width
// of the bar changes. It must stay where it was, and so must the text beside it.
TEST_F(PagesOfPaper, KeepANameBeforeTheMusicOfALaterPieceAndTheSubtitleBesideItWhenBarsGetWider)
{
    constexpr int32_t Indent = 20 * StaffSpace;
    BuildPart(1, 12, 8000);
    Part().pageSetup = LooseLeaves(6 * 8000, 200 * StaffSpace);
    for (PageFormat& format : Part().pageSetup.templates) {
        // The margin and the sheet get wider by the same amount, so the room for music stays the
        // same and the text before the bar still lies on paper.
        format.leftMargin += Indent;
        format.width += Indent;
    }
    Bar(6).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    Measure(0, 6).SetParam(CMeasure::SpaceAbove, 22 * StaffSpace);
    AddNote(Measure(0, 6), 2000, duration::Whole);
    const auto add = [&](const char* words, int32_t x) -> CTextChunk& {
        auto& text = AddChunk<CTextChunk>(Measure(0, 6), 0);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(20));
        Paginate();
        text.SetPosition(Measure(0, 6).PositionOfX(x));
        return text;
    };
    const CTextChunk* texts[] = {&add("Worksheet 8b", -4 * StaffSpace), &add("Gold Diggers Song", 24 * StaffSpace)};
    const auto findLeft = [&](const CTextChunk& text) {
        return FindBoxOfText(*Part().FindSystemLineOfBar(Bar(6))->FirstStaff(), 0, text).left;
    };
    const int32_t before[] = {findLeft(*texts[0]), findLeft(*texts[1])};
    const PageTexts ofPage(building, Part());
    for (int bar = 6; bar < 12; ++bar)
        Bar(bar).SetWidth(3 * 8000);
    Paginate();
    // Shows that the three times wider bars have pulled the text further to the left. Only then is
    // there something to put back.
    ASSERT_LT(findLeft(*texts[0]), before[0] - 4 * StaffSpace);
    ofPage.PutBack(building, Part());
    EXPECT_NEAR(findLeft(*texts[0]), before[0], StaffSpace);
    EXPECT_NEAR(findLeft(*texts[1]), before[1], StaffSpace);
}

// Twelve lines of verse below the first line of the song need much height. The next line, where
// another piece begins, has to move down until the verses end above its staff.
TEST_F(PagesOfPaper, MakeRoomForAnotherVerseBelowASong)
{
    BuildPart(1, 8, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    Part().pageSetup = LooseLeaves(4 * 12000, 200 * StaffSpace);
    ASSERT_EQ(Paginate(), "4 4");
    auto& verses = AddChunk<CTextChunk>(Measure(0, 0), 0);
    TextData words("And the wild mountain thyme", 0);
    words.lines.resize(12, U"Grows around the purple heather");
    verses.SetTextData(words);
    verses.SetPitch(HeightAt(-20));
    MakeRoomForVerses(building, verses);
    ASSERT_EQ(Paginate(), "4 4");
    const std::vector<PlacedText> placed = FindPlacedTexts(Line(0).FirstStaff(), IsAnyText);
    ASSERT_EQ(placed.size(), 1U);
    EXPECT_LE(placed.front().box.bottom, Line(1).GetStaffLineY(*Line(1).FirstStaff()));
}

// A verse makes the fourth line too high for its page, so it goes to the next one and stands there
// above the line with the title. That title had its place in the margin and now needs room between
// the lines.
TEST_F(PagesOfPaper, ATitleGetsRoomUnderTheLineThatANewVerseSendsToItsPage)
{
    constexpr int32_t Head = 16000; // a wide margin, in which the title stands
    BuildPart(1, 20, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    Bar(16).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    Paginate();
    // The page holds four lines and one staff space. The margin at the top is added to the sheet
    // as well, so it takes nothing from the music.
    PageFormat paper = Paper(4 * 12000, 4 * Line(0).GetHeight() + StaffSpace);
    paper.topMargin += Head;
    paper.height += Head;
    Part().pageSetup.mode = DocumentPageSetup::LooseLeaf;
    Part().pageSetup.SetTemplate(DocumentPageSetup::SingleTemplate, paper);
    ASSERT_EQ(Paginate(), "4 4 4 4 | 4");
    AddHeadingOfPiece(building, Measure(0, 16), TextData("Heather", CETextStyleMgr::TitleStyle));
    auto& verse = AddChunk<CTextChunk>(Measure(0, 12), 0);
    TextData words("And the wild mountain thyme", 0);
    words.lines.push_back(U"Grows around the purple heather");
    verse.SetTextData(words);
    verse.SetPitch(HeightAt(-20));
    MakeRoomForVerses(building, verse);
    ASSERT_EQ(Paginate(), "4 4 4 | 4 4");
    // The line with the verse is now directly above the title's line, on the same page, so the
    // title has to begin below the end of the verse.
    EXPECT_GT(FindPlacedTexts(Line(4).FirstStaff(), IsAnyText).front().box.top,
              FindPlacedTexts(Line(3).FirstStaff(), IsAnyText).front().box.bottom);
}

// Just below the words of a song, a direction and a remark can stand at the same height. The same
// text gets different words, so that nothing but these can decide.
TEST_F(PagesOfPaper, TellQuestionsRightBelowTheWordsOfASongFromThoseForItsSingers)
{
    BuildPart(1, 4, 12000);
    for (int bar = 0; bar < 4; ++bar)
        AddNote(Measure(0, bar), 4000, duration::Whole, 4).SetLyricTextWithUndo(building, 0, "la", ' ');
    CTextChunk& text = AddChunk<CTextChunk>(Measure(0, 1), 0);
    text.SetPitch(HeightAt(-12));
    const std::pair<const char*, bool> texts[] = {{"1. In which key is it?", true},
                                                  {"Words by a monk of the abbey", true},
                                                  {"poco a poco cresc.", false},
                                                  {"D.C. al Fine", false},
                                                  {"Solo", false}};
    for (const auto& [words, isRemark] : texts) {
        text.SetTextData(TextData(words, 0));
        Paginate();
        EXPECT_EQ(HasVersesBelow(*Part().CollectLines().back()), isRemark) << words;
    }
}

// The verse goes beyond the lower margin but ends before the strip that can't be printed. That is
// good enough, and the line must not be sent to another page for it.
TEST_F(PagesOfPaper, AVerseThatReachesIntoTheMarginLeavesTheLastLineOnItsPage)
{
    BuildPart(1, 8, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    Paginate();
    PageFormat paper = Paper(4 * 12000, 2 * Line(0).GetHeight() + 5 * StaffSpace);
    paper.bottomMargin = 20 * UnitsPerMillimetre;
    // The bottom margin is made wider and the sheet higher by the same amount, so both lines still
    // fit as before.
    paper.height += paper.bottomMargin - Margin;
    Part().pageSetup.mode = DocumentPageSetup::LooseLeaf;
    Part().pageSetup.SetTemplate(DocumentPageSetup::SingleTemplate, paper);
    ASSERT_EQ(Paginate(), "4 4");
    auto& verse = AddChunk<CTextChunk>(Measure(0, 4), 0);
    TextData words("And the wild mountain thyme", 0);
    words.lines.push_back(U"Grows around the purple heather");
    verse.SetTextData(words);
    verse.SetPitch(HeightAt(-18));
    const int32_t bottom = FindPlacedTexts(Line(1).FirstStaff(), IsAnyText).front().box.bottom;
    // The two limits between which the verse must end for this case: below the margin, yet still
    // on the part of the sheet that is printed.
    ASSERT_GT(bottom, paper.height - paper.bottomMargin);
    ASSERT_LT(bottom, paper.height - Unprinted);
    MakeRoomForVerses(building, verse);
    EXPECT_EQ(Paginate(), "4 4");
}

TEST_F(PagesOfPaper, KeepTheLastLineOffACopyrightThatStandsAmongTheMusic)
{
    constexpr int32_t Growth = 9 * StaffSpace;
    for (const auto& [gap, breaks] : {std::pair(3 * StaffSpace, "4 4 4"), {StaffSpace / 2, "4 4 | 4"}}) {
        BuildPart(1, 12, 12000);
        for (const int bar : {4, 8})
            Bar(bar).SetParam(CSystem::TopOffset, gap);
        Paginate();
        // Beyond its lines the page has 7 + 2 * 3 = 13 staff spaces in the first case, more than
        // the growth of 9. In the second it has 7 + 2 * 0.5 = 8, so the third line no longer fits.
        Part().pageSetup = LooseLeaves(4 * 12000, 3 * Line(0).GetHeight() + 2 * gap + 7 * StaffSpace);
        ASSERT_EQ(Paginate(), "4 4 4");
        AddToFirstPage(building, Part(), {{TextData("Copyright 1900", 0), FirstPageText::Foot}});
        const int32_t top = FindFoot(*Part().FirstPage()).front().box.top;
        const PlacesOfTitles titles(Part());
        Measure(0, 4).SetParam(CMeasure::SpaceAbove, Measure(0, 4).GetParam(CMeasure::SpaceAbove) + Growth);
        Measure(0, 8).SetParam(CMeasure::SpaceBelow, 0);
        KeepOffFeet(building, Part(), titles);
        EXPECT_EQ(Paginate(), breaks);
        const StaffLine& last = *FindStaffOfFoot(*Part().FirstPage());
        EXPECT_LE(last.GetSystemLine().GetStaffLineY(last) + last.GetHeight(), top) << breaks;
        // Each round builds its own part, so this one has to go before the next.
        score.RemovePartAt(0);
    }
}

// Verses belong below the end of the song, not below a certain bar. On narrower paper the last
// line begins with another bar, and they must be found under that line.
TEST_F(PagesOfPaper, HaveFurtherVersesBelowTheLastLineWhateverBarsThatHas)
{
    BuildPart(1, 8, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    Paginate();
    auto& verses = AddChunk<CTextChunk>(Line(1).FirstStaff()->FirstMeasure(), 0);
    TextData words("And the wild mountain thyme", 0);
    words.lines.push_back(U"Grows around the purple heather");
    verses.SetTextData(words);
    verses.SetPitch(HeightAt(-20));
    ASSERT_EQ(Paginate().find('|'), std::string::npos);
    const auto findDistance = [&] { // from the last staff, or nothing where they stand elsewhere
        const SystemLine& last = *Part().CollectLines().back();
        for (const PlacedText& placed : FindPlacedTexts(last.FirstStaff(), IsAnyText))
            return placed.box.top - last.GetStaffLineY(*last.FirstStaff());
        return 0;
    };
    const int32_t distance = findDistance();
    ASSERT_GT(distance, 0);
    const VersesBelowSongs below(building, score);
    // While the object exists, the verses are out of the score. So they can't make a line higher
    // while the bars are being spread anew.
    EXPECT_EQ(findDistance(), 0) << "they take no room";
    DocumentPageSetup narrow = Part().pageSetup;
    for (PageFormat& format : narrow.templates)
        format.width = format.width * 2 / 3;
    Part().SetPageSetupWithUndo(building, narrow, true);
    below.PutBack(building);
    EXPECT_NEAR(findDistance(), distance, 2 * StaffSpace);
}

// Only the upper staff has words, while the sentence stands below the lower one. To see that this
// is the end of a song, the staves above must be looked at, too.
TEST_F(PagesOfPaper, KeepASentenceBelowASongWhoseLowestStaffIsNotSung)
{
    BuildPart(2, 4, 12000);
    for (const auto& bar : Manager().GetSystems()) {
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
        AddNote(*bar->GetMeasure(1), 0, duration::Whole);
    }
    auto& sentence = AddChunk<CTextChunk>(Measure(1, 2), 0);
    sentence.SetTextData(TextData("A round for four voices", 0));
    sentence.SetPitch(HeightAt(-8));
    Paginate();
    EXPECT_TRUE(HasVersesBelow(*Part().CollectLines().back()));
}

// The question hangs on a bar that is overwritten or emptied. It stands 20 staff spaces below the
// lowest line of its staff, so it is no part of what the bar says and has to survive both.
TEST_F(PagesOfPaper, KeepAQuestionFarBelowTheMusicWhateverHappensToTheBarsAboveIt)
{
    BuildPart(2, 8, 12000);
    for (const auto& bar : Manager().GetSystems())
        for (const auto& measure : bar->GetMeasures())
            AddNote(*measure, 0, duration::Whole);
    Part().pageSetup = LooseLeaves(4 * 12000, 200 * StaffSpace);
    ASSERT_EQ(Paginate(), "4 4");
    auto& question = AddChunk<CTextChunk>(Measure(1, 6), 0);
    question.SetTextData(TextData("Which notes are missing?", 0));
    question.SetPitch(HeightAt(-40));
    ScoreClipboard clipboard;
    Measure(1, 1).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"replace", [&] { clipboard.PasteMeasures(Measure(1, 6), edit, true); }}, {"delete", [&] {
                                                                                       Measure(1, 6).SelectMeasure();
                                                                                       Part().DeleteSelection(edit);
                                                                                   }}};
    for (const auto& [name, change] : edits) {
        // Opens a step for the edit, which is cancelled at the end of the round. Both edits thus
        // start from the same bar with the question in it.
        const EditLevel step(edit, undo::Paste);
        change();
        Paginate();
        const SystemLine& last = *Part().CollectLines().back();
        const std::vector<PlacedText> texts = FindPlacedTexts(last.LastStaff(), IsAnyText);
        ASSERT_EQ(texts.size(), 1U) << name;
        EXPECT_GT(texts.front().box.top, last.GetStaffLineY(*last.LastStaff()) + 6 * StaffSpace) << name;
        edit.CancelOperation();
    }
}

// Runs through forty lengths, as the way bars fall into lines differs with each. Music that gets
// one percent smaller should never need more lines than before, apart from one for the end.
TEST_F(PagesOfPaper, HaveNoMoreLinesWhenASongGetsSmaller)
{
    for (int barCount = 20; barCount < 60; ++barCount) {
        BuildPart(1, barCount); // The part goes before those that are there.
        std::vector<CSystem*> bars;
        for (int bar = 0; bar < barCount; ++bar) {
            for (int beat = 0; beat < 4; ++beat)
                AddNote(Measure(0, bar), 4000 + beat * 7000, duration::Quarter)
                    .SetLyricTextWithUndo(building, 0, "through", ' ');
            bars.push_back(&Bar(bar));
        }
        LayOutNewMusic(building, Part());
        // The usual layout leaves lines some air. Filling them as tightly as they can be is the
        // hard case, since then the least growth of a bar would push one into the next line.
        RefillLines(building, bars, Part().pageSetup.GetPageFormat(0), 1); // As full as they may be, like some scans
        Paginate();
        const size_t lineCount = Part().CollectLines().size();
        Part().GetScore()->ScaleWithUndo(building, 99);
        Paginate();
        EXPECT_LE(Part().CollectLines().size(), lineCount + 1) << barCount << " bars; the last line may get company";
        Part().DeleteWithUndo(building);
    }
}

// The lower staff has chord names, the upper one two verses of words. Where both meet, the staves
// must move apart; elsewhere the chord takes no room.
TEST_F(PagesOfPaper, KeepChordNamesOffTheWordsOfTheStaffAboveThem)
{
    BuildPart(2, 2, 12000);
    CVerticalEventChunk& sung = AddNote(Measure(0, 0), 8000, duration::Whole);
    sung.SetLyricTextWithUndo(building, 0, "never", ' ');
    sung.SetLyricTextWithUndo(building, 1, "single", ' ');
    AddNote(Measure(1, 0), 8000, duration::Whole);
    for (const int bar : {0, 1}) {
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, 7 * StaffSpace);
        Measure(1, bar).SetParam(CMeasure::SpaceAbove, 2 * StaffSpace);
    }
    const auto findDistance = [&] {
        Paginate();
        return Line(0).GetStaffLineY(*Line(0).LastStaff()) - Line(0).GetStaffLineY(*Line(0).FirstStaff());
    };
    const int32_t withoutChord = findDistance();
    auto& chord = AddChunk<CGuitarChordChunk>(Measure(1, 0), 8000);
    chord.SetPitch(HeightAt(13));
    // The chord stands at the same position as the sung note, right below its second verse, so the
    // staves have to be more than a staff space further apart.
    EXPECT_GT(findDistance(), withoutChord + StaffSpace);
    chord.SetPosition(28000);
    EXPECT_EQ(findDistance(), withoutChord) << "Nobody sings there.";
}

// The verses hang on the lowest staff. When this staff is deleted, they must go over to the one
// that is left, though that happened to have none.
TEST_F(PagesOfPaper, HaveTheVersesOfASongAlsoWhenTheStaffAboveThemGoes)
{
    BuildPart(2, 4, 12000);
    AddNote(Measure(0, 0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    TextData words("And the wild mountain thyme", 0);
    words.lines.push_back(U"Grows around the purple heather");
    auto& verse = AddChunk<CTextChunk>(Measure(1, 3), 0);
    verse.SetTextData(words);
    verse.SetPitch(HeightAt(-20));
    Paginate();
    // Takes the verses into its care before the staff is deleted, since they would go with it.
    // PutBack finds the new lowest staff of the song.
    VersesBelowSongs verses(building, score);
    Staff(1).DeleteWithUndo(building);
    verses.PutBack(building);
    EXPECT_EQ(FindPlacedTexts(Part().CollectLines().back()->FirstStaff(), IsAnyText).size(), 1U);
}

// Two verses hang on the first and the last bar of the song at the same height. On narrow paper
// they no longer fit side by side, and must go below one another without reaching the next song.
TEST_F(PagesOfPaper, HaveTwoVersesApartAndBetweenTheirSongAndTheNextOne)
{
    BuildPart(1, 8, 12000);
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    auto& title = AddChunk<CTextChunk>(Measure(0, 4), 0);
    title.SetTextData(TextData("Heather", CETextStyleMgr::TitleStyle));
    title.SetPitch(HeightAt(40));
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    const int32_t room = 20 * StaffSpace;
    for (int bar = 0; bar < 4; ++bar)
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, room);
    for (const int bar : {0, 3}) {
        TextData words("And the wild mountain thyme", 0);
        words.lines.push_back(U"Grows around the purple heather");
        auto& verse = AddChunk<CTextChunk>(Measure(0, bar), 0);
        verse.SetTextData(words);
        verse.SetPitch(HeightAt(-20));
    }
    const auto check = [&](const char* edit) {
        Paginate();
        const SystemLine &last = *Part().FindSystemLineOfBar(Bar(3)), &next = *Part().FindSystemLineOfBar(Bar(4));
        const std::vector<PlacedText> verses = FindPlacedTexts(last.FirstStaff(), IsAnyText);
        ASSERT_EQ(verses.size(), 2U) << edit;
        const CRect &first = verses[0].box, &second = verses[1].box;
        // Either the first ends to the left of the second, or it ends above it. Both ways are
        // right, as it depends on the width which one is used.
        EXPECT_TRUE(first.right < second.left || first.bottom < second.top) << edit;
        for (const CRect& box : {first, second}) {
            EXPECT_GT(box.top, last.GetStaffLineY(*last.FirstStaff()) + 6 * StaffSpace) << edit;
            EXPECT_LT(box.right, last.GetPage().GetSize().cx) << edit;
            // When the next song begins on another page, heights on the two pages can't be
            // compared, so the check is left out.
            EXPECT_TRUE(&next.GetPage() != &last.GetPage() || box.bottom < next.GetStaffLineY(*next.FirstStaff()))
                << edit;
        }
    };
    check("as they were typed");
    for (const int percent : {75, 60}) {
        const VersesBelowSongs verses(building, score);
        DocumentPageSetup narrow = Part().pageSetup;
        // The width is taken from the paper of the round before, so the second time it comes to
        // 0.75 * 0.6 = 0.45 of the first width.
        for (PageFormat& format : narrow.templates)
            format.width = format.width * percent / 100;
        Part().SetPageSetupWithUndo(building, narrow, true);
        verses.PutBack(building);
        check(percent == 75 ? "narrow" : "narrower");
    }
    SetLayoutBreakWithUndo(building, Part(), *Bar(6).GetStartBarline(), CBarlineChunk::BreakPage);
    check("a page that ends within the next song");
}

// A song, its verse and the title of the next song share a page once bars are deleted. Then bars
// are added again, and all three must stay apart in either direction.
TEST_F(PagesOfPaper, HaveASongItsVersesAndTheNextTitleApartWhenBarsComeAndGo)
{
    constexpr int32_t Head = 16000; // a wide margin, in which the title of the second page stands
    BuildPart(1, 20, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole).SetLyricTextWithUndo(building, 0, "oh", ' ');
    Bar(12).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    // Sets a sheet that has this much height for music, with the wide margin on top of it, and
    // returns the lines that result.
    const auto choosePaper = [&](int32_t height) {
        PageFormat paper = Paper(4 * 12000, height);
        paper.topMargin += Head;
        paper.height += Head;
        Part().pageSetup.SetTemplate(DocumentPageSetup::SingleTemplate, paper);
        return Paginate();
    };
    Part().pageSetup.mode = DocumentPageSetup::LooseLeaf;
    choosePaper(200 * StaffSpace);
    auto& title = AddChunk<CTextChunk>(Measure(0, 12), 0);
    title.SetTextData(TextData("Heather", CETextStyleMgr::TitleStyle));
    title.SetPitch(HeightAt(40));
    TextData words("And the wild mountain thyme", 0);
    words.lines.push_back(U"Grows around the purple heather");
    auto& verse = AddChunk<CTextChunk>(Measure(0, 8), 0);
    verse.SetTextData(words);
    verse.SetPitch(HeightAt(-20));
    MakeRoomForVerses(building, verse);
    Paginate();
    // The page gets room for the first three lines and three quarters of the fourth. So the fourth
    // must go to the next page, and its title stands in the margin there.
    ASSERT_EQ(choosePaper(2 * Line(0).GetHeight() + Line(2).GetHeight() + Line(3).GetHeight() * 3 / 4), "4 4 4 | 4 4");
    // Takes the last bar of the song, as its number changes with each edit. Its line has to hold
    // one verse and the next line one title, on the same page and in this order.
    const auto check = [&](int lastBar) {
        Paginate();
        const SystemLine& last = *Part().FindSystemLineOfBar(Bar(lastBar));
        const SystemLine& next = *Part().FindSystemLineOfBar(Bar(lastBar + 1));
        ASSERT_EQ(&last.GetPage(), &next.GetPage()) << lastBar;
        const std::vector<PlacedText> below = FindPlacedTexts(last.FirstStaff(), IsAnyText);
        const std::vector<PlacedText> above = FindPlacedTexts(next.FirstStaff(), IsAnyText);
        ASSERT_EQ(below.size(), 1U) << lastBar;
        ASSERT_EQ(above.size(), 1U) << lastBar;
        EXPECT_GT(below.front().box.top, last.GetStaffLineY(*last.FirstStaff()) + 6 * StaffSpace) << lastBar;
        EXPECT_GT(above.front().box.top, below.front().box.bottom) << lastBar;
    };
    for (int bar = 2; bar < 11; ++bar)
        Measure(0, bar).SelectMeasure();
    Part().DeleteSelection(edit);
    // Bars 2 to 10 are gone, so the song has bars 0, 1 and the former 11, which is 2 now.
    check(2);

    for (const int bar : {1, 2})
        Measure(0, bar).SelectMeasure();
    ScoreClipboard clipboard;
    ScoreClipboard::CountSelectedParts(score);
    clipboard.CopySelection(Part(), true, true);
    Part().DeselectAll();
    // The verse hangs on the last line of the song, which is among the copied bars. Without this
    // it might be pasted a second time, and the check wants exactly one.
    clipboard.LeaveHeadings();
    clipboard.SetShowPasteDialog(false);
    clipboard.SetRespacing(true);
    clipboard.options.insertBars = true;
    clipboard.PasteBars(Part(), 1, edit, false, {});
    // Two bars were inserted at bar 1, so the last bar of the song has moved from 2 to 4.
    check(4);
}

// A text stands at a certain note, and both are moved when the bars of a line change. The second
// text begins a line at first and is in the middle of things afterwards.
TEST_F(PagesOfPaper, KeepTextsOverTheirNotesWhateverBarsTheirLineHas)
{
    BuildPart(1, 12);
    for (int bar = 0; bar < 12; ++bar) {
        for (int beat = 0; beat < 4; ++beat)
            AddNote(Measure(0, bar), 4000 + beat * 7000, duration::Quarter);
    }
    LayOutNewMusic(building, Part());
    const int lastOfLine = Line(0).LastBar().GetIndex();
    std::vector<std::pair<const CTextChunk*, const CVerticalEventChunk*>> texts;
    for (const int bar : {0, lastOfLine + 1}) {
        const CVerticalEventChunk& note = *Measure(0, bar).CollectVerticalEvents().front();
        auto& text = AddChunk<CTextChunk>(Measure(0, bar), note.GetPosition());
        text.SetTextData(TextData("Verse", 0));
        text.SetPitch(HeightAt(20));
        texts.emplace_back(&text, &note);
    }
    Paginate();
    // The first line ended with this bar, so it had one bar more than the number given here. The
    // last bar has to go over to the second line, where all the spacing changes.
    PageRefill(building, Part()).SetBarsPerLine(0, 11, lastOfLine);
    ASSERT_EQ(Line(0).LastBar().GetIndex(), lastOfLine - 1);
    for (const auto& [text, note] : texts)
        EXPECT_NEAR(text->GetLinearX(), note->GetLinearX(), StaffSpace / 4) << text->GetMeasure()->GetIndex();
}

// The style is the score's own, so its letters double with the score. One line is enough at first;
// at 200 percent the text would be wider than the sheet and has to be broken.
TEST_F(PagesOfPaper, BreakASubtitleThatGetsWiderThanTheSheet)
{
    BuildPart(1, 8, 12000);
    const int32_t style = CETextStyleMgr::FirstOwnStyle;
    score.textStyles.styles.resize(style + 1, score.textStyles.GetStyle(0));
    Paginate();
    auto& subtitle = AddChunk<CTextChunk>(Measure(0, 0), 0);
    subtitle.SetTextData(
        TextData("A subtitle that tells who has written these notes out, and from which old edition they come", style));
    subtitle.SetPitch(HeightAt(45));
    const auto check = [&](size_t lines) {
        Paginate();
        const ScorePage& page = *Part().FirstPage();
        const std::vector<PlacedText> head = FindHead(page);
        ASSERT_EQ(head.size(), 1U);
        EXPECT_EQ(head.front().text->GetTextData().lines.size(), lines);
        EXPECT_GE(head.front().box.left, 0);
        EXPECT_LE(head.front().box.right, page.GetSize().cx);
        EXPECT_LT(head.front().box.bottom, Line(0).GetStaffLineY(*Line(0).FirstStaff()));
    };
    check(1);
    score.ScaleWithUndo(building, 200);
    check(2);
}

// The height for a title is set on single bars. If the other bars of its line had it as well, they
// would take the empty room along when they go to another line.
TEST_F(PagesOfPaper, GiveTheRoomOfATitleToTheFirstBarOfItsSongOnly)
{
    BuildPart(1, 16, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole);
    Bar(8).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    for (const auto& [words, style, steps] :
         {std::tuple("Heather", CETextStyleMgr::TitleStyle, 40), {"Anna Weber", CETextStyleMgr::ComposerStyle, 30}}) {
        auto& text = AddChunk<CTextChunk>(Measure(0, 8), 0);
        text.SetTextData(TextData(words, style));
        text.SetPitch(HeightAt(steps));
    }
    Part().pageSetup = LooseLeaves(4 * 12000, 400 * StaffSpace);
    Paginate();
    for (const int percent : {150, 70}) {
        score.ScaleWithUndo(building, percent);
        // A bar of the song before serves as the measure, since no heading stands above it. It is
        // read anew after each scaling, as the usual room changes with the size.
        const int32_t usual = Measure(0, 4).GetParam(CMeasure::SpaceAbove);
        for (int bar = 9; bar < 16; ++bar)
            EXPECT_EQ(Measure(0, bar).GetParam(CMeasure::SpaceAbove), usual) << percent << ", " << bar;
    }
}

// A page break between two songs must not spread their bars over the lines anew. The lines before
// and after it have to be the same, and only the page changes.
TEST_F(PagesOfPaper, KeepTheirLinesWhereAPageBreakStandsBetweenTwoSongs)
{
    constexpr int SecondSong = 30;
    BuildPart(1, 48);
    const auto sing = [&](const char* word) { // in the first line, which holds fewer bars then
        for (int bar = 0; bar < 4; ++bar) {
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->SetLyricTextWithUndo(building, 0, word, ' ');
        }
    };
    for (const auto& bar : Manager().GetSystems()) {
        for (int beat = 0; beat < 4; ++beat)
            AddNote(*bar->GetMeasure(0), 4000 + beat * 7000, duration::Quarter);
    }
    Bar(SecondSong).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    auto& title = AddChunk<CTextChunk>(Measure(0, SecondSong), 0);
    title.SetTextData(TextData("Heather", CETextStyleMgr::TitleStyle));
    title.SetPitch(HeightAt(40));
    // Long words make the first bars wide while the lines are chosen, so few of them fit. The
    // words are then taken out, and the first line keeps its bars with room for more. If the lines
    // were filled again, this would show.
    sing("thoughtfully");
    LayOutNewMusic(building, Part());
    sing("");
    const std::string lines = Paginate();
    ASSERT_EQ(lines.find('|'), std::string::npos);
    SetLayoutBreakWithUndo(edit, Part(), *Bar(SecondSong).GetStartBarline(), CBarlineChunk::BreakPage);
    std::string pages = Paginate();
    // Takes the mark of the new page out of the string; what is left must be the former lines,
    // number by number.
    EXPECT_EQ(pages.erase(pages.find("| "), 2), lines);
}

TEST_F(PagesOfPaper, KeepTheCopyrightAtTheFootWhenAllNotesOfALineAreDeleted)
{
    BuildPart(1, 12, 12000);
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), 0, duration::Whole);
    Part().pageSetup = LooseLeaves(4 * 12000, 100 * StaffSpace);
    ASSERT_EQ(Paginate(), "4 4 4");
    AddToFirstPage(building, Part(), {{TextData("Copyright 1890", 0), FirstPageText::Foot}});
    Paginate();
    ASSERT_EQ(FindFoot(*Part().FirstPage()).size(), 1U);
    const int32_t top = FindFoot(*Part().FirstPage()).front().box.top;
    for (int bar = 4; bar < 12; ++bar)
        Measure(0, bar).CollectVerticalEvents().front()->GetVoiceChunk(0)->Select();
    Part().DeleteSelection(edit);
    ASSERT_EQ(Manager().GetSystemCount(), 4);
    Paginate();
    const std::vector<PlacedText> foot = FindFoot(*Part().FirstPage());
    ASSERT_EQ(foot.size(), 1U);
    EXPECT_NEAR(foot.front().box.top, top, UnitsPerMillimetre);
}

// The text at the foot is wider than the space between the new margins. At first it is just 2
// millimetres too wide, then a quarter, and each time it must be broken so that it ends within
// them.
TEST_F(PagesOfPaper, BreakACopyrightThatIsWiderThanTheNewMusic)
{
    // Hides the margin of the fixture, since this test needs a wider one.
    constexpr int32_t Margin = 20 * UnitsPerMillimetre;
    BuildPart(1, 8, 12000);
    const int32_t style = CETextStyleMgr::FirstOwnStyle;
    score.textStyles.styles.resize(style + 1, score.textStyles.GetStyle(0));
    Part().pageSetup = LooseLeaves(60000, 80000);
    Paginate();
    AddToFirstPage(building, Part(),
                   {{TextData("Copyright 1890 by those who have written these notes out of an old edition", style),
                     FirstPageText::Foot}});
    Paginate();
    const int32_t width = FindFoot(*Part().FirstPage()).front().box.Width();
    for (const int32_t room : {width - 2 * UnitsPerMillimetre, width * 3 / 4}) {
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates) {
            format.width = room + 2 * Margin;
            format.leftMargin = format.rightMargin = Margin;
        }
        Part().SetPageSetupWithUndo(building, setup, true);
        Paginate();
        const std::vector<PlacedText> foot = FindFoot(*Part().FirstPage());
        ASSERT_EQ(foot.size(), 1U);
        EXPECT_GE(foot.front().box.left, Margin);
        EXPECT_LE(foot.front().box.right, Margin + room);
    }
}

// The name ends 2 millimetres before the title. Margins that are 4 millimetres wider on each side
// would push it into the title, so the name has to be broken, and the title keeps its single line.
TEST_F(PagesOfPaper, BreakANameThatWouldReachTheTitleBetweenWiderMargins)
{
    constexpr int32_t Room = 60000, Gap = 2 * UnitsPerMillimetre;
    BuildPart(1, 4, Room);
    Part().pageSetup = LooseLeaves(Room, 80000);
    Paginate();
    const auto add = [&](const char* words) -> CTextChunk& {
        auto& text = AddChunk<CTextChunk>(Measure(0, 0), 0);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(45));
        return text;
    };
    const auto widthOf = [&](const CTextChunk& text) {
        return CTextDataDrawer(text.GetTextData(), score.textStyles, 100).GetMaxLineWidth();
    };
    CTextChunk& title = add("Under the Moon");
    CTextChunk& name = add("Words by Heinrich Heine");
    const int32_t left = (Room - widthOf(title)) / 2;
    title.SetPosition(Measure(0, 0).PositionOfX(left));
    // The title begins at this place, so the name is set back by its own width and the gap.
    name.SetPosition(Measure(0, 0).PositionOfX(left - Gap - widthOf(name)));
    Paginate();
    DocumentPageSetup setup = Part().pageSetup;
    for (PageFormat& format : setup.templates) {
        format.leftMargin += 2 * Gap;
        format.rightMargin += 2 * Gap;
    }
    Part().SetPageSetupWithUndo(building, setup, true);
    Paginate();
    std::vector<PlacedText> head = FindHead(*Part().FirstPage());
    ASSERT_EQ(head.size(), 2U);
    // The list has no fixed order, so it is sorted from left to right. The name is then first and
    // the title second.
    std::sort(head.begin(), head.end(), [](const auto& a, const auto& b) { return a.box.left < b.box.left; });
    EXPECT_LT(head[0].box.right, head[1].box.left);
    EXPECT_EQ(head[0].text->GetTextData().lines.size(), 2U);
    EXPECT_EQ(head[1].text->GetTextData().lines.size(), 1U);
}

// The height for a title belongs to the first line, whatever bars it has. When bars go from there
// to the second line, they must leave it behind, or a hole would open above that line.
TEST_F(PagesOfPaper, KeepTheRoomOfATitleAboveTheFirstLineWhenItsBarsGoToTheNext)
{
    constexpr int BarCount = 24;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar) {
        for (int beat = 0; beat < 4; ++beat)
            AddNote(Measure(0, bar), 4000 + beat * 7000, duration::Quarter, 4);
    }
    LayOutNewMusic(building, Part());
    PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, 3); // Now they are no longer the program's.
    Paginate();
    const int32_t usualRoom = Measure(0, 0).GetParam(CMeasure::SpaceAbove);
    Line(0).FirstStaff()->SetSpaceAboveWithUndo(building, 30 * StaffSpace);
    Paginate();
    auto& title = AddChunk<CTextChunk>(Measure(0, 0), MeasureWidth);
    title.SetTextData(TextData("Title", 0));
    title.SetPitch(HeightAt(50));
    // Looks at the texts of the page before the change and puts them back after it, as an edit of
    // the program would. The layout has to be up to date before they are looked at.
    const auto move = [&](const auto& lines) {
        Part().Paginate(false);
        const PageTexts texts(building, Part());
        lines();
        texts.PutBack(building, Part());
    };
    move([&] { Line(0).FirstStaff()->SetSpaceAboveWithUndo(building, usualRoom); });
    // The room was set back to the usual, but the title needs it, so PutBack must have given it
    // again.
    ASSERT_GT(Measure(0, 0).GetParam(CMeasure::SpaceAbove), 20 * StaffSpace);
    move([&] { PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, 2); });
    Paginate();
    // Bar 2 now begins the second line. If it had kept the height for the title, that line would
    // have more room above it than the third.
    EXPECT_EQ(Line(1).FirstStaff()->GetSpaceAbove(), Line(2).FirstStaff()->GetSpaceAbove());
}

// Directions in the first and last lines of a page are near its head and foot. They must not be
// taken for a part of it, and have to stay at their note through all edits.
TEST_F(PagesOfPaper, LeaveWordsNearTheirEdgesAtTheNotes)
{
    BuildPart(1, 120, 12000);
    for (const auto& bar : Manager().GetSystems()) {
        CMeasure& measure = *bar->GetMeasure(0);
        measure.SetParam(CMeasure::SpaceAbove, 15 * StaffSpace);
        for (const int32_t position : {MeasureWidth / 4, MeasureWidth / 2})
            AddNote(measure, position, duration::Half);
    }
    Paginate();
    ASSERT_GT(Part().GetPageCount(), 2);
    std::map<const CTextChunk*, const CVerticalEventChunk*> notes;
    const auto addTo = [&](const SystemLine& line, int steps, const char* words) {
        // Takes the third bar of the line, so that deleting a bar near the start leaves the text
        // and its note together.
        CMeasure& measure = *line.GetBars()[2]->GetMeasure(0);
        const CVerticalEventChunk* note = measure.CollectVerticalEvents()[1];
        auto& text = AddChunk<CTextChunk>(measure, note->GetPosition());
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
        notes[&text] = note;
    };
    for (const int page : {0, 1}) {
        addTo(*Part().GetPage(page)->GetLines().front(), 22, "tranquillo");
        addTo(*Part().GetPage(page)->GetLines().back(), -8, "dolce");
    }
    const auto check = [&](const char* edit) {
        Paginate();
        // Texts and notes are compared by their addresses, which stay the same while both are
        // moved. The nearest note to the text has to be the one it was written for.
        for (const auto& [text, note] : notes) {
            EXPECT_FALSE(BelongsToPage(*text)) << edit;
            EXPECT_EQ(text->GetMeasure()->FindNearestVerticalEvent(text->GetPosition(), 0), note) << edit;
        }
    };
    check("new");
    Measure(0, 1).SelectMeasure();
    Part().DeleteSelection(building);
    check("without a bar");
    score.ScaleWithUndo(building, 120);
    check("larger");
}

// The text stands at the first note and is high enough to touch the headings. The place is the
// same in all three cases, and only the one with a person's name is part of the page.
TEST_F(PagesOfPaper, KeepATempoWithTheMusicWhereItReachesTheHeadings)
{
    BuildPart(1, 8, 12000);
    score.title = "Air";
    score.composer = "Anna Weber";
    Part().showTitle = Part().showComposer = true;
    Measure(0, 0).SetParam(CMeasure::SpaceAbove, 4 * StaffSpace);
    AddNote(Measure(0, 0), MeasureWidth / 4, duration::Half);
    auto& text = AddChunk<CTextChunk>(Measure(0, 0), MeasureWidth / 4);
    text.SetPitch(HeightAt(23));
    for (const auto& [words, isHeading] :
         {std::pair("slowly, with feeling", false), {"IV.", false}, {"Words by John Miller", true}}) {
        text.SetTextData(TextData(words, 0));
        Paginate();
        EXPECT_EQ(BelongsToPage(text), isHeading) << words;
    }
}

// A direction over very high notes is far above its staff. That does no harm in the second line,
// but when its bar moves up to the first one, it could be mistaken for a heading there.
TEST_F(PagesOfPaper, KeepHighWordsWithTheMusicWhenTheirBarComesToTheFirstLine)
{
    BuildSong("Air");
    for (const auto& bar : Manager().GetSystems())
        AddNote(*bar->GetMeasure(0), MeasureWidth / 4, duration::Half);
    CMeasure& measure = Measure(0, 5);
    AddNote(measure, MeasureWidth / 4, duration::Half, 17);
    auto& words = AddChunk<CTextChunk>(measure, MeasureWidth / 4);
    words.SetTextData(TextData("Simply and sadly", 0));
    words.SetPitch(HeightAt(28));
    ASSERT_EQ(Paginate(), "5 3");
    ASSERT_FALSE(BelongsToPage(words));
    LayoutRenewal renewal(Part());
    // Five bars of 12000 units and six of 10000 both come to 60000, so bar 5 now fits into the
    // first line.
    for (const auto& bar : Manager().GetSystems())
        bar->ResizeWithUndo(edit, 10000);
    renewal.RunForOtherLines(edit);
    ASSERT_EQ(Breaks(), "6 2");
    EXPECT_FALSE(BelongsToPage(words));
    const ScorePage& page = *Part().FirstPage();
    // The words must begin below the header. The room has to come from the staff, which goes down
    // with its notes and the text.
    EXPECT_GE(FindBoxOfText(*Line(0).FirstStaff(), 5, words).top, page.GetFormat().topMargin + page.GetHeaderHeight());
}

// The paper gets so low that a line of three staves doesn't fit. The staves are made smaller and
// the two texts at the foot move up. With the old paper both must be exactly as before.
TEST_F(PagesOfPaper, ThatAreTooLowForALineGetSmallerStavesAndGiveTheFootBack)
{
    BuildPart(3, 4);
    for (const auto& bar : Manager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (int beat = 0; beat < 4; ++beat)
                AddNote(*measure, 4000 + beat * 7000, duration::Quarter, beat % 2 == 0 ? -4 : 12);
        }
    }
    LayOutNewMusic(building, Part());
    Paginate();
    AddToFirstPage(building, Part(),
                   {{TextData("Transcribed by a friend", 0), FirstPageText::Foot},
                    {TextData("Copyright 1890", 0), FirstPageText::Foot}});
    struct Page
    {
        int32_t staffSpace;
        std::vector<int32_t> feet;
    };
    const auto look = [&] {
        Paginate();
        const SystemLine& line = Line(0);
        Page page = {line.FirstStaff()->GetStaffSpace(), {}};
        int32_t bottom = 0;
        for (const auto& staff : line.GetStaffLines()) {
            EXPECT_GE(staff->GetSpaceAbove(), staff->FirstMeasure().GetParam(CMeasure::SpaceAbove));
            // After the loop this is the lower end of the last staff with its room. The foot may
            // begin there at the earliest.
            bottom = line.GetStaffLineY(*staff) + staff->GetHeight() + staff->GetSpaceBelow();
        }
        for (const PlacedText& foot : FindFoot(*Part().FirstPage())) {
            EXPECT_GE(foot.box.top, bottom);
            // Whole millimetres are enough to compare the places, and the list is sorted because
            // the order in which the texts are found doesn't matter.
            page.feet.push_back(foot.box.top / UnitsPerMillimetre);
        }
        std::sort(page.feet.begin(), page.feet.end());
        return page;
    };
    const Page before = look();
    ASSERT_EQ(before.feet.size(), 2U);
    DocumentPageSetup low = Part().pageSetup;
    for (PageFormat& format : low.templates) {
        // The sheet is as high as the line itself, and two margins of 5 millimetres come off that.
        // So the line is too high by 10 millimetres.
        format.height = Line(0).GetHeight();
        format.topMargin = format.bottomMargin = 5 * UnitsPerMillimetre;
    }
    const DocumentPageSetup usual = Part().pageSetup;
    Part().SetPageSetupWithUndo(edit, low, true);
    const Page onLowPage = look();
    EXPECT_EQ(onLowPage.feet.size(), 2U);
    EXPECT_LT(onLowPage.staffSpace, before.staffSpace);
    Part().SetPageSetupWithUndo(edit, usual, true);
    const Page after = look();
    EXPECT_EQ(after.feet, before.feet);
    EXPECT_EQ(after.staffSpace, before.staffSpace);
}

// The size of a tempo word goes by the score and not by the staff below it. A single small staff
// must not shrink the word; when both are small, it shrinks with them.
TEST_F(PagesOfPaper, ShowATempoOverASmallStaffAsLargeAsOverTheOthers)
{
    BuildPart(2, 2);
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 0);
    tempo.SetPitch(HeightAt(12));
    Paginate();
    const int32_t width = WidthOfWord(tempo, Line(0).FirstStaff()->GetStaffSpace());
    ASSERT_GT(width, 0);
    for (const int staff : {0, 1}) { // In the end both are small, and so is the word.
        for (int bar = 0; bar < 2; ++bar)
            Measure(staff, bar).SetParam(CMeasure::LineSpacing, StaffSpace * 3 / 4);
        Paginate();
        // In the first round one staff is still of full size, so the width stays. In the second
        // both are at three quarters, and so is the word. Two percent are allowed for rounding.
        EXPECT_NEAR(WidthOfWord(tempo, Line(0).FirstStaff()->GetStaffSpace()), staff == 0 ? width : width * 3 / 4,
                    width / 50);
    }
}

// One staff of half the size among three must not make the tempo above it smaller, which would
// otherwise show as half the width.
TEST_F(PagesOfPaper, LeaveRoomForATempoOverAStaffOfHalfTheSize)
{
    BuildPart(3, 2); // The other two say how large words are.
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 0);
    Paginate();
    const int32_t width = WidthOfWord(tempo, Line(0).FirstStaff()->GetStaffSpace());
    for (int bar = 0; bar < 2; ++bar)
        Measure(0, bar).SetParam(CMeasure::LineSpacing, StaffSpace / 2);
    Paginate();
    EXPECT_NEAR(WidthOfWord(tempo, Line(0).FirstStaff()->GetStaffSpace()), width, width / 50);
}

TEST_F(PagesOfPaper, KeepTitleAndCopyrightWhereTheyAreWhenLinesMove)
{
    BuildPart(1, 120, 12000);
    Paginate();
    const auto add = [&](CMeasure& measure, int steps, const char* words) {
        auto& text = AddChunk<CTextChunk>(measure, 1000);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
    };
    Measure(0, 0).SetParam(CMeasure::SpaceAbove, 30 * StaffSpace);
    Paginate();
    add(Measure(0, 0), 50, "Title");
    const SystemLine& last = *Part().FirstPage()->GetLines().back();
    const int32_t toFoot = Part().FirstPage()->GetFormat().height - 2000 - last.GetStaffLineY(*last.FirstStaff());
    add(last.FirstStaff()->FirstMeasure(), 8 - 2 * toFoot / StaffSpace, "Copyright");
    const auto listTexts = [&] {
        Paginate();
        std::vector<std::pair<std::string, int32_t>> places;
        for (const auto& texts : {FindHead(*Part().FirstPage()), FindFoot(*Part().FirstPage())}) {
            // The places are kept in whole thousands of units, so that small roundings don't count
            // and the lists can be compared directly.
            for (const PlacedText& placed : texts)
                places.emplace_back(placed.text->GetTextData().OnOneLine().ToStdString(), placed.box.top / 1000);
        }
        return places;
    };
    const auto before = listTexts();
    ASSERT_EQ(before.size(), 2U);
    const PlacesOfAllTitles titles(score);
    Part().SetSpacing(building, 3 * StaffSpace, 8 * StaffSpace, 8 * StaffSpace);
    Paginate();
    titles.PutBack(building);
    EXPECT_EQ(listTexts(), before);

    // More room at the head sends the last line of the page to the next one.
    const int firstOfNext = Part().GetPage(1)->GetLines().front()->FirstBar().GetIndex();
    KeepFeet(building, Part(), [&] {
        Part().showTitle = true;
        Measure(0, 0).SetParam(CMeasure::SpaceAbove, 60 * StaffSpace);
    });
    ASSERT_LT(Part().GetPage(1)->GetLines().front()->FirstBar().GetIndex(), firstOfNext);
    EXPECT_EQ(listTexts().back(), before.back());
}

// The title hangs on the upper staff, whose music is deleted while the lower one goes on. It may
// change to another staff, but it has to stay over the first bar of its piece.
TEST_F(PagesOfPaper, KeepTheTitleOfALaterPieceOverABarThatLosesTheMusicOfOneStaff)
{
    constexpr int FirstBar = 8;
    BuildPart(2, 16);
    for (int bar = 0; bar < 16; ++bar)
        AddNote(Measure(1, bar), 4000, duration::Quarter);
    Bar(FirstBar).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    CTextChunk& title =
        AddHeadingOfPiece(building, Measure(0, FirstBar), TextData("Heather", CETextStyleMgr::TitleStyle));
    MakeRoomForHeads(building, Part());
    Paginate();
    // Both the last bar of the piece before and the first of this one are selected, so the
    // deletion runs across the border between the two.
    for (const int bar : {FirstBar - 1, FirstBar})
        Measure(0, bar).SelectMeasure();
    Part().DeleteSelection(edit);
    Paginate();
    EXPECT_EQ(&title.GetMeasure()->GetSystem(), &Bar(FirstBar));
}

TEST_F(PagesOfPaper, KeepTheCopyrightInPlaceWhenTheFirstLineLosesAStaff)
{
    BuildPart(2, 16);
    for (int bar = 0; bar < 16; ++bar)
        AddNote(Measure(1, bar), 4000, duration::Quarter, 16);
    AddChunk<CTempoMarkChunk>(Measure(0, 0), 4000).SetPitch(HeightAt(14));
    Paginate();
    const SystemLine& last = *Part().FirstPage()->GetLines().back();
    const int32_t toFoot = Part().FirstPage()->GetFormat().height - 4000 - last.GetStaffLineY(*last.LastStaff());
    auto& copyright = AddChunk<CTextChunk>(last.LastStaff()->FirstMeasure(), 1000);
    copyright.SetTextData(TextData("Copyright", 0));
    copyright.SetPitch(HeightAt(8 - 2 * toFoot / StaffSpace));
    const auto findFoot = [&] {
        Paginate();
        const std::vector<PlacedText> foot = FindFoot(*Part().FirstPage());
        return foot.size() == 1 ? foot.front().box.top : 0;
    };
    const int32_t before = findFoot();
    ASSERT_GT(before, 0);
    for (const CSystem* bar : Part().CollectLines().front()->GetBars())
        bar->GetMeasure(0)->SelectMeasure();
    Part().DeleteSelection(edit);
    EXPECT_NEAR(findFoot(), before, UnitsPerMillimetre);
}

} // namespace

} // namespace vx
