/*
 * Runs the page recogniser over stored pages, over damaged variants of them and over pages drawn
 * here, and compares what it finds with expected texts or minimum percentages. Read and Links go
 * through RunPage and collect their result in its callback, where the recogniser can be looked
 * into. The tests of cancelling, time limits and failures call ProcessPage themselves, because
 * they need the request, the progress object or the hooks of the recogniser. Random damage comes
 * from fixed seeds, so a failure can be repeated.
 */
#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/ImageReduction.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/staves/StaffMetrics.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <QDir>

#include <gmock/gmock.h>

#include <random>

namespace vx {
namespace {

// Each call of the callback replaces the reading, so the one from the last call is returned. The
// page is consumed.
PageReading Read(ToolkitImage page)
{
    PageReading reading;
    RunPage(std::move(page), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        reading = PageReading::Of(recognizer);
    });
    return reading;
}

// What the page should contain, from the test data of that name. Variants of a page share the data
// of the plain one, so callers strip the suffix first.
PageReading Expected(const QString& name) { return PageReading::Expected(TEST_DATA "/pages/" + name.toStdString()); }

/// A word for each staff: what joins it to the next one.
std::string Links(const std::string& page, int staffCount)
{
    std::string links;
    RunPage(TestPage(page), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        // Starts afresh at each call, or the words of several calls would be strung together.
        links.clear();
        // The staves are indexed without a test, so staffCount must not exceed the number found. A
        // comma ends each word: ",{|,,," means that of four staves just the second is joined to
        // the next, by a margin shape and by the link flag.
        for (int i = 0; i < staffCount; ++i) {
            const StaffRecord& staff = recognizer.Staves()[i];
            links += std::string(staff.marginShapeLinks & StaffLink::Below ? "{" : "") +
                     (staff.gapLineLinks & StaffLink::Below ? "[" : "") +
                     (staff.linkFlags & StaffLink::Below ? "|" : "") + ",";
        }
    });
    return links;
}

// The parameter is the name of a page, which gives both the picture and its expected text.
class CleanPage : public testing::TestWithParam<const char*>
{};

TEST_P(CleanPage, HasAllItsStavesAndBarlines)
{
    const std::string expected = Expected(QLatin1String(GetParam())).BarsText();
    // Without this a missing or empty expectation would match a page in which nothing was found.
    ASSERT_NE(expected, "");
    EXPECT_EQ(Read(TestPage(GetParam())).BarsText(), expected);
}

INSTANTIATE_TEST_SUITE_P(Pages, CleanPage,
                         testing::Values("melody", "melody-small", "melody-large", "piano", "piano-large", "song",
                                         "hymn", "choir", "quartet", "orchestra", "changing", "percussion", "tablature",
                                         "coda", "frets", "winged", "clefs-at-ends"));

TEST(PageScore, CountsEachSignForItsKind)
{
    // The page is scored against itself, so the expected counts show how signs are sorted. 8G, G8,
    // C3 and drum are clefs; 3#, 2b and 0 are keys; C and 6/8 are times. C alone is a time
    // although C3 is a clef.
    const PageReading page = PageReading::FromText("", "8G 3# G8 C3 2b drum 0 C 6/8\n", "");
    const PageScore score = PageScore::Of(page, page);
    EXPECT_EQ(score.clefs.expected, 4);
    EXPECT_EQ(score.keys.expected, 3);
    EXPECT_EQ(score.times.expected, 2);
}

TEST(PageRecognizer, ReadsNearlyAllOfDegradedPages)
{
    PageScore total;
    // The pattern picks names with a second dot. For "lettered.coarse.tif" baseName gives
    // "lettered", whose data is expected, and completeBaseName gives "lettered.coarse", the
    // picture that is read.
    for (const QFileInfo& file : QDir(QStringLiteral(TEST_DATA "/pages")).entryInfoList({QStringLiteral("*.*.tif")}))
        total += PageScore::Of(Expected(file.baseName()), Read(TestPage(file.completeBaseName().toStdString())));
    // Guards the percentages against a folder that is missing or nearly empty. They are taken over
    // the sum of the pages, so one poor page can be made up for by others.
    ASSERT_GT(total.staves.expected, 100);
    EXPECT_GE(total.staves.Percent(), 99.5);
    EXPECT_GE(total.systems.Percent(), 99.5);
    EXPECT_GE(total.barlines.Percent(), 99.5);
    EXPECT_GE(total.kinds.Percent(), 95);
    EXPECT_GE(total.clefs.Percent(), 98);
    EXPECT_GE(total.keys.Percent(), 97);
    EXPECT_GE(total.notes.Percent(), 98);
    EXPECT_GE(total.values.Percent(), 97.5);
}

// Like CleanPage, but for clefs, keys and times, and with some damaged variants among the pages.
class SignaturePage : public testing::TestWithParam<const char*>
{};

TEST_P(SignaturePage, HasAllItsClefsKeysAndTimes)
{
    // "clefs-small.coarse" is compared with the data of "clefs-small", as baseName ends at the
    // first dot.
    const std::string expected = Expected(QFileInfo(QLatin1String(GetParam())).baseName()).SignsText();
    ASSERT_NE(expected, "");
    EXPECT_EQ(Read(TestPage(GetParam())).SignsText(), expected);
}

INSTANTIATE_TEST_SUITE_P(Pages, SignaturePage,
                         testing::Values("keys-treble", "keys-bass", "keys-alto", "keys-tenor", "key-changes", "tunes",
                                         "times", "sixteenths", "percussion", "octaves-of-clefs", "keys-of-one-sign",
                                         "keys-cancelled", "keys-before-clefs", "clefs-small", "clefs-small.coarse",
                                         "clefs-smallest.fat", "lettered", "lettered.coarse", "lettered.fine"));

TEST(PageRecognizer, KnowsAnEightBelowAClefByTheThickStrokeThatThinPrintLeavesOfIt)
{
    for (const int height : {12, 8}) { // the second could also be dirt, but it hangs there on two lines
        ToolkitImage page = TestPage("octaves-of-clefs");
        for (const int top : {214, 438}) { // of the 8 on the first two lines
            // Wipes out the printed figure (true is white) and draws a slanting stroke in its
            // place, five pixels wide and one pixel further right every second row. With 12 rows
            // it begins at x 147 and ends at 152.
            SetImageBits(page, 142, top, 20, 22, true);
            for (int row = 0; row < height; ++row)
                SetImageBits(page, 147 + row / 2, top + 4 + row, 5, 1, false);
        }
        EXPECT_EQ(Read(std::move(page)).SignsText(), Expected(QStringLiteral("octaves-of-clefs")).SignsText())
            << height;
    }
}

TEST(PageRecognizer, ReadsChordsAboveATablatureWithoutWhatItsNumbersLookLike)
{
    // The fine variant has to give the same text as the plain page. Notes are compared as well as
    // signs, since fret numbers could be taken for either.
    const PageReading expected = Expected(QStringLiteral("frets-chords"));
    for (const char* page : {"frets-chords", "frets-chords.fine"}) {
        const PageReading found = Read(TestPage(page));
        EXPECT_EQ(found.SignsText(), expected.SignsText()) << page;
        EXPECT_EQ(found.NotesText(), expected.NotesText()) << page;
    }
}

TEST(PageRecognizer, ReadsATurnedPageLikeTheStraightOne)
{
    for (const auto& [name, degrees] : {std::pair("melody", 1),
                                        {"song", -1},
                                        {"piano", 3},
                                        {"quartet", -3},
                                        {"keys-tenor", 1},
                                        {"times", -1},
                                        {"times", 3},
                                        {"melody-small", 1},
                                        {"melody-small", 3},
                                        {"melody-small", -3}}) {
        // The page is turned in both directions and by up to three degrees. Just the bars are
        // compared, with the same data as for the straight page.
        CGear gear;
        gear.SetPageImage(TestPage(name));
        gear.RotatePage(degrees, true);
        EXPECT_EQ(Read(std::move(gear.GetPage())).BarsText(), Expected(QLatin1String(name)).BarsText()) << name;
    }
}

TEST(PageRecognizer, ReadsAPageThatIsBentAtItsSpineLikeTheFlatOne)
{
    constexpr int HighestBend = 40; // pixels, at the very edge
    for (const char* name : {"piano", "quartet", "hymn"}) {
        const ToolkitImage flat = TestPage(name);
        // The flat page as the recogniser reads it is the measure here, not the stored data, so an
        // error that it makes on both does not count.
        const PageReading expected = Read(TestPage(name));
        CRunLengthImage printed;
        printed.Rebuild(PageBitmapInfo::OfDib(flat.Header()));
        // The bend covers the left quarter of the page; the rest is copied unchanged.
        const int width = printed.Width(), height = printed.Height(), bentPart = width / 4;
        // With 1 the whole edge is raised alike. With -0.5 the shift falls from 40 pixels up at
        // the top to nearly 20 down at the bottom, and is zero at two thirds of the height.
        for (const double atBottom : {1., -0.5}) { // of the bend at the top
            DrawnPage bent(width, height);
            for (int x = 0; x < width; ++x) {
                // 1 at the left edge and 0 from the end of the bent part on. It is squared below,
                // so halfway a shift of 40 has shrunk to 10 and the bend runs smoothly into the
                // flat part.
                const double part = std::max(0., 1 - double(x) / bentPart);
                printed.ForEachBlackRunOfColumn(x, 0, height, [&](const auto& run) {
                    const double bend = HighestBend * (1 + (atBottom - 1) * run.start / height);
                    const int rise = int(std::lround(bend * part * part));
                    // Runs are moved as a whole, so strokes keep their thickness, and are clipped
                    // where they would leave the page.
                    bent.Fill({x, std::max(0, run.start - rise), x + 1, std::min(height, run.end - rise)});
                });
            }
            const PageReading found = Read(std::move(bent.bitmap));
            EXPECT_EQ(found.BarsText(), expected.BarsText()) << name << atBottom;
            EXPECT_EQ(found.NotesText(), expected.NotesText()) << name << atBottom;
        }
    }
}

TEST(PageRecognizer, FindsStavesWhoseLinesTheScannerHasLeftDotted)
{
    ToolkitImage page = TestPage("quartet");
    // The runs are taken from the page beforehand, so erasing in the page does not disturb the
    // loop over them.
    CRunLengthImage printed;
    printed.Rebuild(PageBitmapInfo::OfDib(page.Header()));
    const StaffMetrics metrics = StaffMetrics::Of(printed);
    std::mt19937 random(1);
    // Goes in steps of three columns and erases three at a time, so the gaps are pieces and not
    // single pixels. About 60% of the thin runs go, which hits staff lines above all; thicker ones
    // such as heads stay.
    for (int x = 0; x < printed.Width(); x += 3)
        printed.ForEachBlackRunOfColumn(x, 0, printed.Height(), [&](const auto& run) {
            if (metrics.IsThin(run) && random() % 100 < 60)
                SetImageBits(page, x, run.start, 3, run.Length(), true);
        });
    // Just staves and systems must be complete. Other thin strokes have suffered too, so nothing
    // is asked of the notes.
    const PageScore score = PageScore::Of(Expected(QStringLiteral("quartet")), Read(std::move(page)));
    EXPECT_EQ(score.staves.Percent(), 100);
    EXPECT_EQ(score.systems.Percent(), 100);
}

TEST(PageRecognizer, NotesWhatJoinsTheStaves)
{
    // Each comma ends one staff. In the quartet the first three staves are joined to the next by a
    // line in the gap and by the link flag, and the fourth by nothing.
    EXPECT_EQ(Links("song", 4), ",{|,,,");
    EXPECT_EQ(Links("choir", 5), "[,[,[,,[,");
    EXPECT_EQ(Links("quartet", 4), "[|,[|,[|,,");
}

TEST(PageRecognizer, TakesTheResolutionFromTheStavesWhenTheStatedOneIsAbsurd)
{
    // 240 is plausible and is kept, while 72 and 620 are not and give way to the 300 that the
    // staves suggest. The tablature shows that its own line spacing does not upset a correct
    // value.
    const struct
    {
        const char* page;
        int stated, taken;
    } cases[] = {
        {"piano", 300, 300}, {"piano", 240, 240}, {"piano", 72, 300}, {"piano", 620, 300}, {"tablature", 300, 300}};
    for (const auto& [name, stated, taken] : cases) {
        ToolkitImage page = TestPage(name);
        SetImageResolutionFromFile(page, stated, stated);
        int dpi = 0;
        RunPage(std::move(page), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
            dpi = recognizer.Image().Scale().dpi;
        });
        // A resolution worked out from the staves is not exact, hence the tolerance.
        EXPECT_NEAR(dpi, taken, 6) << name << " at " << stated;
    }
}

TEST(PageRecognizer, LeavesAPageOfTinyStavesItsSize)
{
    constexpr int Width = 2250, Height = 3000, Dpi = 300;
    DrawnPage page(Width, Height);
    // 26 staves with half the usual space between their lines. The stroke at the left joins them
    // and ends with the lowest line, at 2700 + 4 * 10.
    for (int top = 200; top < 2800; top += 100)
        page.Staff(200, 2050, top, 10);
    page.Fill({200, 200, 203, 2741});
    CScoreDocument document;
    // The builder writes into the score of the document, so the document has to outlive it, and a
    // part is begun before the page is processed.
    CScoreBuilder builder(document.GetScore());
    builder.BeginPart();
    RecogPageRequest request;
    request.bitmap = &page.bitmap.Header();
    request.builder = &builder;
    CProgressInterface progress;
    ASSERT_EQ(CPageRecognizer().ProcessPage(request, progress), PageOutcome::Recognized);
    // 2250 pixels at 300 dpi are 7.5 inches. Had the small staves been taken for a sign of another
    // resolution, the page would come out in a different width.
    EXPECT_NEAR(document.GetScore().GetParts()[0]->pageSetup.GetPageFormat(0).width, Width * UnitsPerInch / Dpi, 100);
}

TEST(PageRecognizer, KeepsTheResolutionAboveTheWiderLinesOfABassTablature)
{
    DrawnPage page(2480, 1600);
    // Two pairs, at 200 and 800, each with a staff of five lines and below it one of four lines
    // that lie half as far apart again (36 against 24). This makes the four staves expected below.
    for (int top = 200; top < 1400; top += 600) {
        page.Staff(200, 2280, top, 24);
        page.Staff(200, 2280, top + 250, 36, 4);
    }
    int dpi = 0, staves = 0;
    RunPage(std::move(page.bitmap), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        dpi = recognizer.Image().Scale().dpi;
        staves = recognizer.Staves().Count();
    });
    EXPECT_EQ(staves, 4);
    EXPECT_EQ(dpi, 300);
}

TEST(PageRecognizer, KeepsTheFirstStavesOfAnOverfullPage)
{
    DrawnPage page(1200, 4200);
    for (int i = 0; i < 40; ++i)
        page.Staff(100, 1100, 100 + i * 100, 12);
    CPageRecognizer recognizer;
    CProgressInterface progress;
    RecogPageRequest request;
    request.bitmap = &page.bitmap.Header();
    int lastTop = 0;
    // The staves are looked at after each pass, and the last look counts. back() needs at least
    // one staff.
    recognizer.onPassDone = [&](const char*) { lastTop = recognizer.Staves().staves.back().First().Top(); };
    EXPECT_EQ(recognizer.ProcessPage(request, progress), PageOutcome::Recognized);
    EXPECT_TRUE(request.tooManyStaves);
    // Staff number i, from 0, has its top at 100 + 100 * i. If the first ones are kept, the last
    // has the index MostStavesOnPage - 1 and so its top at 100 * MostStavesOnPage.
    EXPECT_EQ(lastTop, 100 * MostStavesOnPage);
}

TEST(PageRecognizer, HoldsNothingAfterACancelOrAnException)
{
    const ToolkitImage page = TestPage("coda");
    CPageRecognizer recognizer;
    CProgressInterface progress;
    RecogPageRequest request;
    request.bitmap = &page.Header();
    recognizer.onPassDone = [&](const char*) {
        // Throws only once barlines have been found, so that there is something to let go of.
        // Otherwise the zeros below would prove nothing.
        if (recognizer.Symbols().barlines.GetCount() > 0)
            throw std::bad_alloc();
    };
    EXPECT_THROW(recognizer.ProcessPage(request, progress), std::bad_alloc);
    EXPECT_EQ(recognizer.Symbols().barlines.GetCount(), 0);
    EXPECT_EQ(recognizer.Staves().Count(), 0);

    // The same recogniser goes on after the exception, so this also shows that it can still be
    // used.
    recognizer.onPassDone = [&](const char*) { progress.CancelProgress(); };
    EXPECT_EQ(recognizer.ProcessPage(request, progress), PageOutcome::Cancelled);
    EXPECT_EQ(recognizer.Image().Width(), 0);
}

TEST(PageRecognizer, StopsInTheMiddleOfAPassAndReadsTheNextPageAsIfItWereTheFirst)
{
    const ToolkitImage page = TestPage("small-notes");
    CPageRecognizer recognizer;
    std::unique_ptr<CProgressInterface> progress;
    int questions = 0, cancelAt = 0;
    std::string reading;
    recognizer.onQuestion = [&](trevakin::NetId, const XYWHRect&) {
        // Counts before it compares, so the first question is number 1 and a cancelAt of 0 never
        // cancels.
        if (++questions == cancelAt)
            progress->CancelProgress();
    };
    recognizer.onPassDone = [&](const char*) {
        const PageReading found = PageReading::Of(recognizer);
        reading = found.BarsText() + found.SignsText() + found.NotesText() + found.SymbolsText();
    };
    const auto readAndCancelAt = [&](int question) {
        // A fresh progress object for each run, so that no earlier cancel carries over. The hook
        // reaches it through the captured pointer and needs no change.
        progress = std::make_unique<CProgressInterface>();
        questions = 0, cancelAt = question;
        RecogPageRequest request;
        request.bitmap = &page.Header();
        return recognizer.ProcessPage(request, *progress);
    };

    // The full run comes first: it gives the reading to compare with and the number of questions
    // from which the places to cancel are taken.
    ASSERT_EQ(readAndCancelAt(0), PageOutcome::Recognized);
    const std::string first = reading;
    const int all = questions;
    // Cancels at the first question, after one and two thirds, and at the last but one. With 300
    // questions that is 1, 100, 200 and 299.
    for (const int question : {1, all / 3, 2 * all / 3, all - 1}) {
        EXPECT_EQ(readAndCancelAt(question), PageOutcome::Cancelled);
        EXPECT_EQ(questions, question) << "the networks were asked after the user had given up";
    }
    // After four cancelled runs the same recogniser must give the first reading again, which shows
    // that nothing of them was left behind.
    EXPECT_EQ(readAndCancelAt(0), PageOutcome::Recognized);
    EXPECT_EQ(reading, first);
}

// For tests that ask just how it ended; the callback has nothing to collect.
PageOutcome OutcomeOf(ToolkitImage page)
{
    return RunPage(std::move(page), [](const char*, const CPageRecognizer&, const ToolkitImage&) {});
}

TEST(PageRecognizer, RefusesPagesWithoutMusic)
{
    DrawnPage blank(800, 1000), black(800, 1000), noise(2400, 1500), pixel(1, 1), strip(40000, 20);
    black.Fill({0, 0, 800, 1000});
    std::mt19937 random(1);
    // A row of 2400 pixels at one bit each takes 300 bytes, and each gets a random value.
    for (int y = 0; y < 1500; ++y)
        std::generate_n(ImageRow(noise.bitmap, y), 300, random);
    // The pictures are moved out, so the drawn pages must not be used afterwards.
    for (DrawnPage* page : {&blank, &black, &noise, &pixel})
        EXPECT_EQ(OutcomeOf(std::move(page->bitmap)), PageOutcome::NoStaves);
    EXPECT_EQ(OutcomeOf(std::move(strip.bitmap)), PageOutcome::TooLarge);
}

TEST(PageRecognizer, GivesUpAPageThatTakesTooLong)
{
    const ToolkitImage page = TestPage("melody");
    CPageRecognizer recognizer;
    // With no time allowed the page has to be given up. This arrives as an exception, not as one
    // of the outcomes.
    recognizer.Options().mostSeconds = 0;
    CProgressInterface progress;
    RecogPageRequest request;
    request.bitmap = &page.Header();
    EXPECT_THROW(recognizer.ProcessPage(request, progress), CLocMgrSet::TookTooLong);
}

// The parameter is the resolution in dpi to which the 300 dpi pages are reduced.
class CoarsePages : public testing::TestWithParam<int>
{};

/// The space between two lines is only a few pixels here, and a fifth of it none.
TEST_P(CoarsePages, AreReadToTheEnd)
{
    const QDir folder(QStringLiteral(TEST_DATA "/pages"));
    // 72 dpi gives 0.24, so a page 2480 pixels wide shrinks to 595.
    const double scale = GetParam() / 300.0;
    int all = 0, recognized = 0;
    for (const QFileInfo& file : folder.entryInfoList({QStringLiteral("*.tif")})) {
        // Leaves out the damaged variants, whose names have a second dot.
        if (file.baseName() != file.completeBaseName())
            continue;
        ToolkitImage page = TestPage(file.baseName().toStdString());
        // Inverted for the reduction and back again afterwards, so the recogniser gets ink and
        // paper the usual way round.
        InvertImage(page);
        page = ReduceToBilevel(page, int(ImageWidth(page) * scale), int(ImageHeight(page) * scale), 160);
        InvertImage(page);
        SetImageResolutionFromFile(page, GetParam(), GetParam());
        ++all, recognized += OutcomeOf(std::move(page)) == PageOutcome::Recognized;
    }
    // What was read is not compared. It is enough that each page comes to an end and more than
    // half are recognized.
    EXPECT_GT(recognized, all / 2);
}

INSTANTIATE_TEST_SUITE_P(Resolutions, CoarsePages, testing::Values(72, 100, 150));

/// Staves of any size and place, also over each other and the edge, with blots and holes. For the sanitisers to look
/// at: HOSTILE_PAGES asks for more than a few.
TEST(PageRecognizer, GetsThroughHostilePages)
{
    // An unset or unreadable variable counts as 0, so at least 40 pages are tried.
    const int count = std::max(qEnvironmentVariableIntValue("HOSTILE_PAGES"), 40);
    int recognized = 0;
    for (int seed = 0; seed < count; ++seed) {
        // Each page has its own generator, so one that fails can be drawn again from its seed
        // alone.
        std::mt19937 random(seed);
        // Includes the upper limit: upTo(1) is 0 or 1 and serves as the toss of a coin.
        const auto upTo = [&](int most) { return int(random() % (most + 1)); };
        const int width = 100 + upTo(900), height = 100 + upTo(700), space = 2 + upTo(28);
        DrawnPage page(width, height);
        // States resolutions from 50 to 600 in steps of 50 and begins again after twelve pages,
        // whatever the staves look like.
        SetImageResolutionFromFile(page.bitmap, 50 + seed % 12 * 50, 50 + seed % 12 * 50);
        // One to seven staves, as the loop includes 0. Multiplying by upTo(1) puts about half of
        // the ends right at the edge of the page. Half have five lines, the others from one to
        // twelve.
        for (int i = upTo(6); i >= 0; --i)
            page.Staff(upTo(1) * upTo(width / 2), width - upTo(1) * upTo(width / 2), upTo(height) - space, space,
                       upTo(1) ? 5 : 1 + upTo(11));
        // Half of the blots are upright strokes up to 9 pixels wide and 300 high, the others
        // patches of up to 40 by 20, either of which may be empty.
        for (int i = upTo(150); i > 0; --i) {
            const CRect blot(CPoint(upTo(width), upTo(height) - 50),
                             upTo(1) ? CSize(1 + upTo(8), upTo(300)) : CSize(upTo(40), upTo(20)));
            // upTo(9) is 0 in one of ten cases, which makes a hole instead of a blot.
            upTo(9) ? page.Fill(blot) : page.Erase(blot);
        }
        recognized += OutcomeOf(std::move(page.bitmap)) == PageOutcome::Recognized;
    }
    EXPECT_GT(recognized, count / 4) << "too few of these pages get as far as the later passes";
}

} // namespace
} // namespace vx
