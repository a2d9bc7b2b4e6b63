/*
 * Works the recognition dialog as a user does, from picking and grouping the pages to the score
 * that comes out, and checks what a cancelled or failed run leaves behind. A test queues its
 * replies first and then runs the command, and the windows that open take them from the queue in
 * order. The pages come from a TIFF that the fixture writes by repeating one sample page. The last
 * test does without the dialog and works directly on a list of rows.
 */
#include "App/ProgramTest.h"

#include "ImageEditor/ImageFiles.h"
#include "Recognition/ocr/TextOcr.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/Dialogs/Recognition/RecognitionRows.h"
#include "UI/Palettes/PaletteManager.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QTest>

namespace vx {
namespace {

using testing::ElementsAre;

constexpr char SoloPage[] = TEST_DATA "/pages/melody-large.tif";

class RecognitionTest : public ProgramTest
{
protected:
    // Without saving after recognition the new score has no file yet, which the first test needs
    // for its question about the name.
    void SetUp() override
    {
        Start();
        app->SetPageBool(app_setting::UnifyAfterRecognition, false);
        app->SetPageBool(app_setting::SaveAfterRecognition, false);
    }

    // The file is called book.tif whatever the count, so a second call in the same test would
    // replace the first book.
    CString MakePages(int count) const
    {
        RecognitionRows rows;
        while (rows.Count() < count)
            rows.AddPages(SoloPage, 1);
        EXPECT_TRUE(rows.SaveAs(PathOf("book.tif"), TiffGroup4));
        return PathOf("book.tif");
    }

    // The numbers count the rows as they stand at that moment. A group shrinks to a single row:
    // after 0, 1 and 2 of five pages are grouped, the last two pages are rows 1 and 2.
    static Reply Group(std::vector<int> rows)
    {
        return [=](QWidget& window) {
            auto& list = Find<QListWidget>(window, "listWidget");
            list.clearSelection();
            for (const int row : rows)
                list.item(row)->setSelected(true);
            Click("groupToScorePartButton")(window);
        };
    }

    static Reply Name(const char* name)
    {
        return [=](QWidget& window) {
            Find<QLineEdit>(window, "lineEdit").setText(QLatin1String(name));
            Press(QDialogButtonBox::Ok)(window);
        };
    }
};

TEST_F(RecognitionTest, FivePagesInTwoGroupsBecomeAScoreWhoseFirstSaveAsksForTheName)
{
    QString report;
    replies = {Click("addFilesButton"),
               ChooseFile(MakePages(5)),
               Group({0, 1, 2}),
               Name("Flute"),
               [](QWidget& window) {
                   EXPECT_FALSE(Find<QPushButton>(window, "beginButton").isEnabled());
                   EXPECT_TRUE(Find<QWidget>(window, "cannotBeginLabel").isVisible());
               },
               Group({1, 2}),
               Name("Oboe"),
               Click("beginButton"),
               [&](QWidget& window) {
                   report = Find<QLabel>(window, "summaryLabel").text();
                   Click("superSystemButton")(window);
               },
               [](QWidget& window) {
                   EXPECT_EQ(Find<QComboBox>(window, "comboBoxControllingSystem").currentIndex(), 1);
                   Press(QDialogButtonBox::Cancel)(window);
               }};
    app->SetPageBool(app_setting::ExplainSuperSystem, false);
    Run(commands::Recognition);

    // A reply left over would mean that an expected window did not open.
    EXPECT_TRUE(replies.empty());
    ASSERT_EQ(CountWindows(), 1);
    CVexmora4Doc& document = *ActiveDocument();
    ASSERT_EQ(document.GetScore().GetParts().size(), 2u);
    EXPECT_EQ(document.GetScore().GetParts()[0]->GetPageCount(), 3);
    // Pages are counted from 0 within the file, so the fifth is 4.
    EXPECT_EQ(document.GetScore().GetParts()[1]->pageImages.back().page, 4);
    EXPECT_THAT(report.toStdString(), testing::HasSubstr("found on 5 pages"));
    EXPECT_EQ(document.GetTitle(), "Flute");
    EXPECT_TRUE(Palette().HasMode(editmode::AutoSpacing));

    EXPECT_TRUE(document.IsModified()) << "or it could be closed without a question";
    replies = {ChooseFile(PathOf("duo.enf"))};
    Run(commands::Save);
    EXPECT_FALSE(Contents(PathOf("duo.enf")).isEmpty());
    EXPECT_THAT(messages, testing::IsEmpty());
}

TEST_F(RecognitionTest, TheOptionsKeepAnEngineThatTheyDoNotOffer)
{
    app->SetInt(app_setting::TextEngine, int(TextEngineKind::Tesseract));
    replies = {[](QWidget& window) {
        // The dialog stores its options even when it is cancelled. The changed dictionary proves
        // that it did so here, and the engine must survive the same storing.
        Find<QComboBox>(window, "dictionaryComboBox").setCurrentIndex(1);
        Click("cancelButton")(window);
    }};
    Run(commands::Recognition);

    EXPECT_EQ(app->GetInt(app_setting::Dictionary), 1);
    EXPECT_EQ(app->GetInt(app_setting::TextEngine), int(TextEngineKind::Tesseract));
}

TEST_F(RecognitionTest, CancelKeepsTheOptionsAndLeavesNothingElse)
{
    replies = {[](QWidget& window) {
        Find<QCheckBox>(window, "tupletsCheckBox").click();
        EXPECT_FALSE(Find<QCheckBox>(window, "tripletsCheckBox").isEnabled());
        Find<QComboBox>(window, "fretboardComboBox").setCurrentIndex(0);
        Click("cancelButton")(window);
    }};
    Run(commands::Recognition);
    EXPECT_FALSE(app->GetBool(app_setting::RecognizeTuplets));
    // What is stored is the number that entry 0 stands for, not its index.
    EXPECT_EQ(app->GetInt(app_setting::FretboardStrings), 10);

    // This time in the question about a page that shows no music
    WriteTiffImage(PathOf("blank.tif"), NewBilevelImage(300, 300), TiffGroup4, false);
    // The dialog starts with this page in its list, so no file has to be added first.
    app->recognitionStartImage = PathOf("blank.tif");
    replies = {Click("beginButton"), Press(QDialogButtonBox::Cancel)};
    Run(commands::Recognition);

    EXPECT_THAT(messages, ElementsAre(QStringLiteral(
                              "Recognition failed for page blank.tif, p. 1\nNo staves were found on it, as on a "
                              "cover or an empty page.")));
    EXPECT_EQ(CountWindows(), 0);
    EXPECT_EQ(app->CountDocuments(window_kind::Score), 0);
}

TEST_F(RecognitionTest, AQuickClickRemovesNoPagesWhileTheyAreGrouped)
{
    app->recognitionStartImage = MakePages(2);
    QWidget* dialog = nullptr;
    replies = {[&](QWidget& window) {
                   dialog = &window;
                   Group({0, 1})(window);
               },
               [&](QWidget& window) {
                   // Accepting ends the event loop of the name window only after this reply
                   // returns, so the click on the remove button arrives before the first dialog
                   // has carried on with the grouping.
                   Press(QDialogButtonBox::Ok)(window);
                   QTest::mouseClick(&Find<QPushButton>(*dialog, "removeFilesButton"), Qt::LeftButton);
               },
               [](QWidget& window) {
                   EXPECT_EQ(Find<QListWidget>(window, "listWidget").count(), 1) << "the part that they have become";
                   Click("cancelButton")(window);
               }};
    Run(commands::Recognition);
    EXPECT_TRUE(replies.empty());
}

TEST_F(RecognitionTest, RowsMoveTogetherAndAFailedSaveChangesNothing)
{
    const CString book = MakePages(3);
    const QByteArray before = Contents(book);
    RecognitionRows rows;
    rows.AddPages(book, 3);
    rows.AddPages(PathOf("gone.tif"), 1);
    RecognitionRows::Indices moved = {1, 2};
    // The rows are page 1, page 2, page 3 and gone.tif. Moving 1 and 2 down by one puts gone.tif
    // between page 1 and page 2 and updates `moved` to 2 and 3; the second call changes nothing.
    rows.Move(moved, 1);
    rows.Move(moved, 1); // they are at the end

    // Saving fails because gone.tif does not exist. The target is itself the source of three rows,
    // so its bytes must stay as they were.
    EXPECT_FALSE(rows.SaveAs(book, TiffGroup4));

    std::vector<std::string> texts;
    for (const RecognitionRows::Row& row : rows.GetRows())
        texts.push_back(row.text.ToStdString());
    EXPECT_THAT(texts, ElementsAre("book.tif p  1", "gone.tif", "book.tif p  2", "book.tif p  3"));
    EXPECT_THAT(moved, ElementsAre(2, 3));
    EXPECT_EQ(Contents(book), before);
}

} // namespace
} // namespace vx
