/*
 * Runs the image editor inside the whole program, on page files that the tests make or take from
 * the test data. A test queues its answers to coming dialogs in replies, opens a file, gives
 * commands or drags on the canvas, and then looks at the page in memory, the pixels on the screen
 * or the file read back from disk. Answers have to be queued before the dialog that needs them.
 * Page, View and Document follow the active window, so a command that switches windows changes
 * what they return.
 */
#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "ImageEditor/Editor/ImageView.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pictures.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPdfWriter>
#include <QPrintDialog>
#include <QSlider>

#include <malloc.h>
#include <tiffio.h>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ImageEditorTest : public ProgramTest
{
protected:
    void SetUp() override { Start(); }

    /// Pages of 601 x 451 pixels with a black square from (90, 90) to (150, 150), and ink in the last corner.
    CString MakeBook(int pageCount, bool isGrey = false) const
    {
        ImageList pages;
        while (int(pages.size()) < pageCount) {
            // The height comes first here. With 601 columns, 75 x 8 + 1, the last one has a byte
            // of the row to itself, and its ink shows whether an edge gets lost.
            ToolkitImage& page = pages.emplace_back(NewBilevelImage(451, 601));
            SetImageBits(page, 90, 90, 60, 60, true);
            SetImageBits(page, 600, 450, 1, 1, true);
            if (isGrey)
                ConvertToGrey(page);
        }
        EXPECT_EQ(WriteImageList(PathOf("book.tif"), pages, isGrey ? TiffPackBits : TiffGroup4), 0);
        return PathOf("book.tif");
    }

    void OpenImage(const CString& path)
    {
        app->OpenDocumentPath(path);
        Settle();
    }
    CImageView& View() const { return dynamic_cast<CImageView&>(*app->GetActiveView()); }
    CImageDoc& Document() const { return View().GetImageDocument(); }
    const ToolkitImage& Page() const { return *Document().GetCurrentPageImage(); }
    // Reads one bit per pixel, so it holds for black and white pages only.
    bool IsInk(int x, int y) const { return GetBit(ImageRow(Page(), y), x); }
    QWidget* Canvas() const { return static_cast<QAbstractScrollArea*>(View().GetWidget())->viewport(); }
    QColor ShownAt(int x, int y) const { return Canvas()->grab().toImage().pixelColor(x, y); }

    /// In the pixels of the window.
    void Drag(QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton) const
    {
        QTest::mousePress(Canvas(), button, {}, from);
        // The moves are built by hand so that they carry the held button. The first goes halfway:
        // a drag from (20, 20) to (60, 60) passes (40, 40). With both ends equal the whole amounts
        // to a click.
        for (const QPoint point : {(from + to) / 2, to}) {
            QMouseEvent move(QEvent::MouseMove, point, Qt::NoButton, button, {});
            QCoreApplication::sendEvent(Canvas(), &move);
        }
        QTest::mouseRelease(Canvas(), button, {}, to);
        Settle();
    }

    static ImageList PagesOf(const CString& path)
    {
        ImageList pages;
        int format = 0;
        OpenImageFilePages(path, pages, format);
        return pages;
    }
};

TEST_F(ImageEditorTest, ASelectionThatIsMovedKeepsItsPixelsThroughEveryZoom)
{
    OpenImage(MakeBook(1));
    const std::vector<uint8_t> before = Page().dib;
    const double ink = BlackRatio(Page());
    // At the opening zoom of 33 percent this frames the page from about 60 to 182, with the whole
    // square in it.
    Drag({20, 20}, {60, 60});
    Drag({40, 40}, {73, 106}); // 100 and 200 pixels of the page
    // The pixels are off the page while they float, so their old place is empty, and the page
    // cannot be inverted meanwhile.
    EXPECT_FALSE(IsInk(100, 100));
    EXPECT_FALSE(ActionOf(commands::InvertImage).isEnabled());

    for (const CommandId zoom : {commands::Zoom8, commands::Zoom400, commands::Zoom50})
        Run(zoom);
    // At 50 percent these points are (220, 320) and (120, 120) of the page: inside the floating
    // square, and where it came from.
    EXPECT_EQ(ShownAt(110, 160), QColor(Qt::black));
    EXPECT_EQ(ShownAt(60, 60), QColor(Qt::white));
    // A click outside the selection puts it down. The square that began at (90, 90) now fills
    // (190, 290) to (249, 349), and one Undo takes back the lifting and the move together.
    Drag({15, 15}, {15, 15});

    EXPECT_TRUE(IsInk(190, 290) && IsInk(249, 349));
    EXPECT_EQ(BlackRatio(Page()), ink);
    Run(commands::Undo);
    EXPECT_EQ(Page().dib, before);
}

TEST_F(ImageEditorTest, TheRightButtonMovesACopyAndTransparentOnesAddTheirInk)
{
    OpenImage(MakeBook(1));
    Run(commands::Zoom100);
    Run(commands::ImageTransparentSelection);
    Drag({50, 80}, {160, 160});
    // Moves the copy by 60: its ink fills x = 150 to 209, and its white left part lies over 110 to
    // 149 of the original. An opaque copy would wipe those 40 pixels; a transparent one leaves 60
    // + 60 = 120 in the row.
    Drag({100, 100}, {160, 100}, Qt::RightButton);
    EXPECT_EQ(ShownAt(130, 120), QColor(Qt::black));
    Drag({15, 15}, {15, 15});
    EXPECT_EQ(CountBits(ImageRow(Page(), 120), 0, 601), 120);
}

TEST_F(ImageEditorTest, ASecondWindowSharesTheFloatingSelection)
{
    OpenImage(MakeBook(1));
    Drag({20, 20}, {60, 60});
    Drag({40, 40}, {73, 106});
    const CImageView* first = &View();
    // The new window becomes the active one, so what follows shows and drops the floating piece
    // through a view that did not lift it.
    Run(commands::NewWindow);
    ASSERT_NE(&View(), first);
    Run(commands::Zoom50);
    EXPECT_EQ(ShownAt(110, 160), QColor(Qt::black));
    Drag({15, 15}, {15, 15});
    EXPECT_TRUE(IsInk(190, 290));
}

TEST_F(ImageEditorTest, SelectAllTakesTheLastRowAndColumnToo)
{
    OpenImage(MakeBook(1));
    const Rows before = RowsOf(Page());
    Run(commands::SelectAll);
    Run(commands::Cut);
    // One pixel left in the last corner would already make this more than 0.
    EXPECT_EQ(BlackRatio(Page()), 0);
    EXPECT_FALSE(ActionOf(commands::Copy).isEnabled());

    Run(commands::Paste);
    Run(commands::CropImage);
    EXPECT_EQ(RowsOf(Page()), before);
}

TEST_F(ImageEditorTest, ToolsWorkWhereThePointerIsOnAZoomedAndScrolledPage)
{
    OpenImage(MakeBook(1));
    Run(commands::Zoom200);
    Run(commands::ZoomTool);
    Drag({240, 240}, {240, 240});
    ASSERT_EQ(View().GetZoom(), 400);
    const CPoint scrolled = View().GetDeviceScrollPosition();
    ASSERT_NE(scrolled, CPoint());
    // Gives the window point in the middle of a page pixel, which is 4 x 4 at this zoom: pixel
    // (120, 122) is at (482, 490) less the scroll position. That position is read once, so the
    // page must not scroll between the drags.
    const auto at = [&](int x, int y) { return QPoint(4 * x + 2, 4 * y + 2) - scrolled.ToQPoint(); };

    Run(commands::LineWidth5); // which also takes the brush
    Run(commands::ImageWhitePen);
    // A brush 5 wide around row 120 covers rows 118 to 122, so 117 and 123 keep their ink.
    Drag(at(100, 120), at(140, 120));
    EXPECT_THAT((std::vector{IsInk(120, 117), IsInk(120, 118), IsInk(120, 122), IsInk(120, 123)}),
                ElementsAre(true, false, false, true));
    EXPECT_EQ(ShownAt(at(120, 122).x(), at(120, 122).y()), QColor(Qt::white));
    EXPECT_EQ(ShownAt(at(120, 123).x(), at(120, 123).y()), QColor(Qt::black));

    Run(commands::ImageLineTool);
    Drag(at(100, 100), at(140, 140));
    EXPECT_FALSE(IsInk(135, 135));
    // Takes back the line alone: (120, 120) stays white from the brush stroke, which crossed the
    // line there.
    Run(commands::Undo);
    EXPECT_TRUE(IsInk(135, 135) && !IsInk(120, 120));
}

TEST_F(ImageEditorTest, AGreyPageIsOfferedForConversionOnceAndAPreviewChangesNothing)
{
    const auto preview = [&](QWidget& window) {
        window.findChild<QSlider*>()->setValue(200);
        Press(QDialogButtonBox::Apply)(window);
    };
    // While the preview stands the page counts as black and white; Cancel has to bring the grey
    // levels back without marking the document as modified.
    replies = {preview, preview, [&](QWidget& window) {
                   EXPECT_TRUE(Document().IsCurrentPageBilevel());
                   Press(QDialogButtonBox::Cancel)(window);
               }};
    OpenImage(MakeBook(2, true));
    EXPECT_TRUE(replies.empty());
    EXPECT_FALSE(Document().IsCurrentPageBilevel() || Document().IsModified());

    Run(commands::NextPage);
    const std::vector<uint8_t> before = Page().dib;
    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::ConvertToBlackAndWhite);
    EXPECT_TRUE(Document().AllPagesBilevel());
    Run(commands::Undo);
    EXPECT_EQ(Page().dib, before);

    // Deleting drops the undone conversion from Redo, and the only page left cannot be deleted.
    // Undo puts the page back at index 1 and shows it. Nothing is left to undo then, so the
    // preview made no step of its own.
    Run(commands::DeleteImagePage);
    EXPECT_EQ(Document().GetCurrentPageIndex(), 0);
    EXPECT_FALSE(ActionOf(commands::Redo).isEnabled() || ActionOf(commands::DeleteImagePage).isEnabled());
    Run(commands::Undo);
    EXPECT_EQ(Document().GetCurrentPageIndex(), 1);
    EXPECT_EQ(Page().dib, before);
    EXPECT_FALSE(ActionOf(commands::Undo).isEnabled());
}

TEST_F(ImageEditorTest, APageThatWasOnlyOpenedIsNotToBeSaved)
{
    // OK at the threshold the dialog proposes leaves the document unmodified, though the page is
    // now black and white. A threshold set by the user, as below, counts as a change.
    replies = {Press(QDialogButtonBox::Ok)};
    OpenImage(MakeBook(1, true));
    EXPECT_TRUE(Document().IsCurrentPageBilevel() && !Document().IsModified());
    Run(commands::Close);

    replies = {[](QWidget& window) {
        window.findChild<QSlider*>()->setValue(200);
        Press(QDialogButtonBox::Ok)(window);
    }};
    OpenImage(PathOf("book.tif"));
    EXPECT_TRUE(Document().IsModified());
}

TEST_F(ImageEditorTest, ThePagesOfAPdfFileGoWithTheProgramUnlessTheyAreNeeded)
{
    const auto exists = [&](const char* name) { return QFileInfo::exists(PathOf(name).ToQString()); };
    const auto openPdf = [&](const char* name) {
        if (!exists(name)) {
            QPdfWriter writer(PathOf(name).ToQString());
            // The painter is a temporary and ends with this line, before the writer it paints on
            // goes away.
            QPainter(&writer).fillRect(100, 100, 500, 500, Qt::black);
        }
        replies = {Press(QDialogButtonBox::Ok)}; // to the threshold
        app->OpenDocumentPath(PathOf(name));
        EXPECT_TRUE(QTest::qWaitFor([&] { return replies.empty(); }, 60000));
        Settle();
    };

    openPdf("read.pdf");
    EXPECT_FALSE(Document().IsModified());
    EXPECT_TRUE(exists("read.tif"));
    Run(commands::Close);
    openPdf("read.pdf"); // without asking about pages that the program itself has made
    openPdf("drawn-on.pdf");
    Run(commands::RotateImageLeft);
    Run(commands::Save);
    openPdf("shown.pdf");
    CVexmora4Doc* score = Open(MakeScore("score.enf"));
    score->GetScore().GetParts().front()->pageImages = {{PathOf("shown.tif"), 0}};
    Run(commands::Save);
    EXPECT_THAT(app->ReadProfileString("Recent File List", "File2").ToStdString(), HasSubstr("shown.pdf"));

    // Ending the program clears away the pages it made from a PDF file. Saved changes keep
    // drawn-on.tif, and the saved score keeps shown.tif, to which it refers; nothing needs
    // read.tif. No helper that goes through app works after this line.
    app.reset();
    EXPECT_FALSE(exists("read.tif"));
    EXPECT_TRUE(exists("drawn-on.tif") && exists("shown.tif"));
}

TEST_F(ImageEditorTest, AGreyPageIsOfferedForConversionWhenAnotherQuestionHasBeenAnswered)
{
    QDialog question(app->GetFrame());
    question.setObjectName(QStringLiteral("CProgressDlg")); // which the user leaves open
    question.setModal(true);
    question.show();
    OpenImage(MakeBook(1, true));
    // Queued only now, because the offer may not come while the other dialog is still open.
    replies = {Press(QDialogButtonBox::Cancel)};
    question.close();
    EXPECT_TRUE(QTest::qWaitFor([this] { return replies.empty(); }, 60000));
}

TEST_F(ImageEditorTest, AGreyPageThatIsClosedBeforeTheQuestionIsAnsweredIsNotOffered)
{
    QDialog question(app->GetFrame());
    question.setObjectName(QStringLiteral("CProgressDlg")); // which the user leaves open
    question.setModal(true);
    question.show();
    OpenImage(MakeBook(1, true));
    // Proves at the end that the widget has outlived its closed document, the state in which a
    // late offer could still reach it.
    const QPointer<QWidget> widget = app->GetActiveView()->GetWidget();
    mallopt(M_PERTURB, 0xA5); // Whoever still asks the window finds no pointers in it.
    Document().OnCloseDocument();
    mallopt(M_PERTURB, 0);
    question.close();
    QElapsedTimer timer;
    timer.start();
    while (!timer.hasExpired(500))
        QCoreApplication::processEvents(); // deletes no widgets
    EXPECT_FALSE(widget.isNull());
}

TEST_F(ImageEditorTest, ThreeColourPagesAreSavedAsThreeGreyOnes)
{
    TIFF* file = TIFFOpen(PathOf("colour.tif"), "w");
    for (int page = 0; page < 3; ++page) {
        for (const auto& [tag, value] : {std::pair(TIFFTAG_IMAGEWIDTH, 2),
                                         {TIFFTAG_IMAGELENGTH, 1},
                                         {TIFFTAG_BITSPERSAMPLE, 8},
                                         {TIFFTAG_SAMPLESPERPIXEL, 3},
                                         {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
                                         {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}})
            TIFFSetField(file, tag, value);
        // The first pixel becomes grey level 60, the mean of 30, 60 and 90; weighted for
        // brightness it would be about 54.
        uint8_t row[] = {30, 60, 90, 255, 255, 255};
        TIFFWriteScanline(file, row, 0, 0);
        TIFFWriteDirectory(file);
    }
    TIFFClose(file);

    replies = {Press(QDialogButtonBox::Cancel)};
    OpenImage(PathOf("colour.tif"));
    Run(commands::NextPage);
    Run(commands::RotateImageLeft);
    Run(commands::Save);

    const ImageList saved = PagesOf(PathOf("colour.tif"));
    ASSERT_EQ(saved.size(), 3u);
    // Turned left, the row {60, 255} becomes a column with its right end on top. The third page
    // was not turned and keeps its row.
    EXPECT_EQ(LevelsOf(saved[1]), Levels({{255}, {60}}));
    EXPECT_EQ(LevelsOf(saved[2]), Levels({{60, 255}}));
    EXPECT_FALSE(Document().IsModified());

    // Neither of these two formats can hold them.
    const Reply agree = Press(QDialogButtonBox::Ok);
    // Each refusal leads back to the file dialog, so one SaveAs uses up all five replies. The last
    // names no format and gets b.tif.
    replies = {ChooseFile(PathOf("b"), "Tiff CCITT"), agree, ChooseFile(PathOf("b"), "Bitmap"), agree,
               ChooseFile(PathOf("b"))};
    Run(commands::SaveAs);
    EXPECT_EQ(messages.size(), 2);
    EXPECT_EQ(PagesOf(PathOf("b.tif")).size(), 3u);
}

TEST_F(ImageEditorTest, AFileOfTooManyPagesCannotBeSavedOverItself)
{
    const CString book = MakeBook(130);
    OpenImage(book);
    ASSERT_EQ(Document().GetPageCount(), 128);
    EXPECT_THAT(messages.join(QString()).toStdString(), HasSubstr("more than 128 pages"));

    const Reply agree = Press(QDialogButtonBox::Ok);
    // Only 128 of the 130 pages were read, so writing over the file would lose two. Choosing it is
    // refused even after Yes, and a new name gets the 128 pages.
    replies = {agree, [&](QWidget& window) { ChooseFile(book)(window); }, Press(QDialogButtonBox::Yes), agree,
               ChooseFile(PathOf("start.tif"))};
    Run(commands::Save);
    EXPECT_EQ(PagesOf(book).size(), 130u);
    EXPECT_EQ(PagesOf(PathOf("start.tif")).size(), 128u);
}

TEST_F(ImageEditorTest, WhatFloatsIsSavedWhereItIsShownUnderTheNameThatWasTyped)
{
    OpenImage(MakeBook(1));
    Drag({20, 20}, {60, 60});
    Drag({40, 40}, {73, 106});
    // The dots inside the name must not be taken for the start of an extension.
    replies = {ChooseFile(PathOf("Op. 10 No. 3.tif"))};
    Run(commands::SaveAs);
    const ImageList saved = PagesOf(PathOf("Op. 10 No. 3.tif"));
    ASSERT_EQ(saved.size(), 1u);
    EXPECT_TRUE(GetBit(ImageRow(saved[0], 290), 190));
    EXPECT_FALSE(Document().IsModified());

    Run(commands::SelectAll);
    Run(commands::Copy);
    Run(commands::Paste);
    // A pasted piece counts as a change while it still floats.
    EXPECT_TRUE(Document().IsModified());
}

TEST_F(ImageEditorTest, AFullDiskLeavesTheOldFileWhole)
{
    const CString book = MakeBook(2);
    const QByteArray before = Contents(book);
    OpenImage(book);
    Run(commands::InvertImage);
    {
        // The limit holds for the whole process, so its scope covers the save and nothing more. A
        // save that began by emptying the old file would fail the comparison below.
        const FullDisk disk;
        Run(commands::Save);
    }
    EXPECT_EQ(messages.filter((book + "\n").ToQString()).size(), 1);
    EXPECT_EQ(Contents(book), before);
    EXPECT_TRUE(Document().IsModified());
}

TEST_F(ImageEditorTest, ABitmapKeepsItsResolutionAndADamagedFileOpensNoWindow)
{
    ImageList pages;
    // 11811 pixels per metre are 300 per inch, 11811 x 0.0254. The value has to outlast the turn
    // as well as the file.
    SetImagePelsPerMeter(pages.emplace_back(NewBilevelImage(8, 8)), 11811, 11811);
    WriteImageList(PathOf("page.bmp"), pages, BmpFormat);
    OpenImage(PathOf("page.bmp"));
    Run(commands::RotateImageRight);
    Run(commands::Save);
    EXPECT_EQ(PagesOf(PathOf("page.bmp")).at(0).Header().xPixelsPerMeter, 11811);

    OpenImage(MakeFile("bad.tif", "II*\1 no picture"));
    EXPECT_THAT(messages.join(QString()).toStdString(), HasSubstr("image cannot be opened"));
    EXPECT_EQ(CountWindows(), 1);
}

TEST_F(ImageEditorTest, PrintedPagesAreCentredAndOpenAgainFromThePdf)
{
    OpenImage(MakeBook(3));
    // Makes the page black but for its old ink, so that its edges stand out against the white
    // sheet.
    Run(commands::InvertImage);
    replies = {[&](QWidget& window) {
        Find<QLineEdit>(window, "filename").setText(PathOf("printed.pdf").ToQString());
        static_cast<QPrintDialog&>(window).accept();
    }};
    Run(commands::Print);

    replies = {Press(QDialogButtonBox::Cancel)}; // the threshold of the grey pages
    OpenImage(PathOf("printed.pdf"));
    ASSERT_EQ(Document().GetPageCount(), 3);
    EXPECT_EQ(Document().GetPathName(), PathOf("printed.tif"));
    const int width = ImageWidth(Page()), height = ImageHeight(Page());
    // Counts light pixels from an edge inwards, to half the width at most. It reads a byte per
    // pixel, hence the Cancel above that keeps the pages grey. The probes run through the middle,
    // where they miss the square that is now white.
    const auto whiteFrom = [&](int x, int y, int dx, int dy) {
        int count = 0;
        while (count < width / 2 && ImageRow(Page(), y + count * dy)[x + count * dx] > 128)
            ++count;
        return count;
    };
    EXPECT_NEAR(whiteFrom(0, height / 2, 1, 0), whiteFrom(width - 1, height / 2, -1, 0), 8);
    EXPECT_NEAR(whiteFrom(width / 2, 0, 0, 1), whiteFrom(width / 2, height - 1, 0, -1), 8);
    EXPECT_LT(whiteFrom(0, height / 2, 1, 0), width / 10);
}

TEST_F(ImageEditorTest, RecognitionTakesThePlaceOfTheImageUnlessItIsCancelled)
{
    // With these steps off, one reply is enough for each run of the recognition.
    for (const uint32_t step :
         {app_setting::ShowRecognitionSummary, app_setting::UnifyAfterRecognition, app_setting::SaveAfterRecognition})
        app->SetPageBool(step, false);
    OpenImage(TEST_DATA "/pages/melody-large.tif");
    replies = {Click("cancelButton")};
    Run(commands::Recognition);
    EXPECT_TRUE(app->IsActiveViewOfKind(window_kind::Image));

    replies = {Click("beginButton")};
    Run(commands::Recognition);
    EXPECT_EQ(app->CountDocuments(window_kind::Image), 0);
    ASSERT_TRUE(app->IsActiveViewOfKind(window_kind::Score));

    replies = {[](QWidget& window) {
        EXPECT_EQ(Find<QLabel>(window, "labelTitle").text(), QLatin1String("melody-large"));
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::ImageInformation);
    EXPECT_TRUE(replies.empty());
}

TEST_F(ImageEditorTest, RecognitionNeverClosesPagesThatAreNotSaved)
{
    for (const uint32_t step :
         {app_setting::ShowRecognitionSummary, app_setting::UnifyAfterRecognition, app_setting::SaveAfterRecognition})
        app->SetPageBool(step, false);
    OpenImage(TEST_DATA "/pages/melody-large.tif");
    // Inverting twice gives the old pixels back, so the page can still be recognised, but the
    // document counts as changed.
    Run(commands::InvertImage);
    Run(commands::InvertImage);
    const Reply no = Press(QDialogButtonBox::No), yes = Press(QDialogButtonBox::Yes);
    replies = {no, no};
    Run(commands::Recognition);
    EXPECT_TRUE(app->IsActiveViewOfKind(window_kind::Image));

    // No and No again gave up; No and then Yes goes on, with the changed image left open beside
    // the score.
    replies = {no, yes, Click("beginButton")};
    Run(commands::Recognition);
    EXPECT_EQ(app->CountDocuments(window_kind::Score), 1);
    EXPECT_EQ(app->CountDocuments(window_kind::Image), 1);
    EXPECT_TRUE(app->IsActiveViewOfKind(window_kind::Score)) << "what follows the recognition is about the score";
}

} // namespace
} // namespace vx
