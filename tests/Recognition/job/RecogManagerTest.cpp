/*
 * Runs whole recognition jobs, from a list of groups and page files to the finished score, the
 * messages to the user and the summary. Most tests go through RecognizedScore, which takes the
 * list, optionally a number of workers, and the answer that the user is to give. The last one
 * drives CRecogManager itself, because it has to cancel from a second thread. Blank pages and
 * paths that do not exist stand for pages that fail.
 */
#include "Recognition/RecognizedScore.h"

#include "Framework/GuiTest.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageRotation.h"
#include "Recognition/DrawnPage.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <QTemporaryDir>

#include <thread>

namespace vx {
namespace {

using testing::ElementsAre;

class RecognitionJob : public GuiTest
{
protected:
    // A page without staves, which a job can open but not read. The file is written anew at each
    // call, always under the same name.
    CRecogItem BlankPage() const
    {
        const CString path = folder.filePath(QStringLiteral("blank.tif"));
        EXPECT_EQ(WriteTiffImage(path, NewBilevelImage(600, 400), TiffGroup4, false), 0);
        return {path};
    }

    // Belongs to the fixture, so each test has a folder of its own that is deleted with it.
    const QTemporaryDir folder;
};

/// For each page, how many staves each of its lines shows.
std::vector<std::string> StavesOfPages(const CPart& part)
{
    // One string per page with one digit per line: "12435" is a page of five lines that show 1, 2,
    // 4, 3 and 5 staves.
    std::vector<std::string> pages;
    for (const auto& page : part.GetPages()) {
        std::string& staves = pages.emplace_back();
        for (const auto& line : page->GetLines())
            staves += std::to_string(line->NormalStaffCount());
    }
    return pages;
}

TEST_F(RecognitionJob, MakesAPartOfEachGroupWithTheLinesAndPagesOfThePrint)
{
    const RecognizedScore result(
        {{{"Duo", {TestPageFile("piano"), TestPageFile("changing")}}, {"Coda", {TestPageFile("coda")}}}});

    ASSERT_TRUE(result.succeeded);
    ASSERT_EQ(result.score.GetParts().size(), 2u);
    const CPart &duo = *result.score.GetParts()[0], &coda = *result.score.GetParts()[1];
    EXPECT_EQ(duo.name, "Duo");
    EXPECT_THAT(StavesOfPages(duo), ElementsAre("222222", "12435"));
    EXPECT_THAT(StavesOfPages(coda), ElementsAre("222222"));
    ASSERT_EQ(duo.pageImages.size(), 2u);
    EXPECT_EQ(duo.pageImages[1].path, TestPageFile("changing").path);
    // Pages count from 0 within the part here, so the last bar lies on the second picture.
    EXPECT_EQ(result.Part().GetLastSystem()->GetMeasure(0)->GetRecogRect().page, 1);

    const RecogSummary& summary = result.summary;
    // The lines of the three pages, 6 + 5 + 6, and the pages of both groups together.
    EXPECT_EQ(std::pair(summary.systems, summary.pages), std::pair(17, 3));
    // The line of five staves and, below, that of one staff occur once each, both on "changing".
    // The summary counts pages from 1, which makes it page 2.
    EXPECT_EQ(std::tuple(summary.largest.staves, summary.largest.systems, summary.largest.firstPage),
              std::tuple(5, 1, 2));
    EXPECT_EQ(std::tuple(summary.smallest.staves, summary.smallest.systems, summary.smallest.firstPage),
              std::tuple(1, 1, 2));
}

TEST_F(RecognitionJob, EightWorkersGiveTheSameScoreAsOne)
{
    RecogPart part;
    for (const char* name : {"melody", "song", "piano-large", "changing", "melody.fat-specks", "tablature", "hymn",
                             "melody-small.turn-blur"})
        part.pages.push_back(TestPageFile(name));

    // The scores are compared byte by byte, so the order in which eight workers finish must leave
    // no trace in the result.
    EXPECT_TRUE(BytesOf(RecognizedScore({{part}}, 1).score) == BytesOf(RecognizedScore({{part}}, 8).score));
}

TEST_F(RecognitionJob, LyricsAreAsLargeAsInPrint)
{
    constexpr int Printed = 16, Tolerance = 1; // 96ths of an inch
    const RecognizedScore result({{{"", {TestPageFile("song")}}}});
    const CETextStyleMgr& styles = result.score.textStyles;
    // The font height is negative, the usual sign for a size measured by the letters and not by
    // the line.
    EXPECT_NEAR(-styles.GetStyle(CETextStyleMgr::LyricStyle).font.height, Printed, Tolerance);
}

TEST_F(RecognitionJob, APageThatLiesUpsideDownIsTurned)
{
    for (const char* name : {"song", "melody-small.turn-blur"}) {
        const CRecogItem upright = TestPageFile(name);
        // Both rounds of the loop use this file name, and the second page replaces the first one.
        const CRecogItem turned{folder.filePath(QStringLiteral("turned.tif"))};
        ToolkitImage page;
        ASSERT_EQ(OpenImageFilePage(upright.path, 0, page), 0);
        ASSERT_EQ(RotateImageInPlace(page, 180), ImageOk);
        ASSERT_EQ(WriteTiffImage(turned.path, page, TiffGroup4, false), 0);

        const RecognizedScore expected({{{"", {upright}}}}), result({{{"", {turned}}}});
        EXPECT_EQ(result.Part().GetSystemCount(), expected.Part().GetSystemCount()) << name;
        EXPECT_EQ(StavesOfPages(*result.score.GetParts().at(0)), StavesOfPages(*expected.score.GetParts().at(0)));
    }
}

TEST_F(RecognitionJob, APageThatFailsIsToldOfAndCostsTheOthersNothing)
{
    const CRecogItem missing{"/nowhere/gone.tif", 2}, page = TestPageFile("melody-large");
    // With one worker the pages are done one after the other, which keeps the order of the
    // messages fixed.
    const RecognizedScore result({{{"First", {page, missing}}, {"Lost", {BlankPage()}}, {"Last", {missing, page}}}}, 1);

    ASSERT_TRUE(result.succeeded);
    // The missing file is in two groups but is named in one message. The blank page gets its own,
    // with its reason.
    EXPECT_THAT(result.messages,
                ElementsAre(testing::HasSubstr(" gone.tif\n"), testing::HasSubstr("page blank.tif, p. 1\nNo staves")));
    ASSERT_EQ(result.score.GetParts().size(), 2u);
    // A group of which no page could be read makes no part, so "Last" moves up to the second
    // place.
    EXPECT_EQ(result.score.GetParts()[1]->name, "Last");
    EXPECT_EQ(result.Part(0).GetSystemCount(), result.Part(1).GetSystemCount());
    EXPECT_EQ(result.summary.pages, 2);
}

TEST_F(RecognitionJob, ADiskThatIsPulledOutIsToldOfOnceAndThePagesReadBeforeStay)
{
    const CRecogItem page = TestPageFile("melody-large");
    // The user answers Cancel, yet the page that was read before still makes a score. Each lost
    // file is named once, though two of its pages are in the list.
    const RecognizedScore result(
        {{{"", {page, {"/stick/a.tif", 1}, {"/stick/a.tif", 2}, {"/stick/b.tif", 1}, {"/stick/b.tif", 2}}}}}, 1,
        answer::Cancel);
    ASSERT_TRUE(result.succeeded);
    EXPECT_THAT(result.messages, ElementsAre(testing::HasSubstr(" a.tif, b.tif\n")));
    EXPECT_EQ(result.summary.pages, 1);
}

TEST_F(RecognitionJob, EndsWithoutAScoreWhenTheUserGivesUpOrNothingWasRead)
{
    // Here the user cancels at the first message, which must also be the last one, and the score
    // stays without parts.
    const RecognizedScore givenUp({{{"", {BlankPage(), BlankPage(), TestPageFile("melody-large")}}}}, 3,
                                  answer::Cancel);
    EXPECT_FALSE(givenUp.succeeded);
    EXPECT_EQ(givenUp.messages.size(), 1u);
    EXPECT_TRUE(givenUp.score.GetParts().empty());

    EXPECT_FALSE(RecognizedScore({{{"", {BlankPage()}}}}).succeeded);
}

TEST_F(RecognitionJob, CancelInTheMiddleOfAPageAsksNothing)
{
    CScoreDocument document;
    // So many pages that the job cannot be through before the other thread cancels it.
    const CRecogList list{{{"", std::vector(500, TestPageFile("piano"))}}};
    CRecogManager job(document.GetScore(), list);
    // A question would fail the test. The comma expression is there because the callback must
    // still return an answer.
    job.tellUser = [](const CString&, uint32_t) { return ADD_FAILURE(), answer::Ok; };
    CMultithreadProgressDlg progress(2, list.CountItems(), nullptr);
    std::thread user([&] {
        // Waits for the first progress, so that the cancel comes while pages are being worked on
        // and not before the start.
        while (progress.OverallPosition() == 0)
            std::this_thread::yield();
        progress.CancelAll();
    });

    EXPECT_FALSE(job.Run(progress));
    // The thread uses progress by reference and has to end before progress is destroyed.
    user.join();
    EXPECT_TRUE(document.GetScore().GetParts().empty());
    EXPECT_LT(job.Summarize().pages, list.CountItems());
}

} // namespace
} // namespace vx
