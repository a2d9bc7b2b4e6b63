/*
 * Saves and prints a score of several pages and judges the files with outside tools: pdfinfo tells
 * the number and size of the pages, and pdftoppm turns them into pixels to compare. Where the
 * window and the score must stay as they are, DescribeWindow and Stored are taken before the
 * output and compared after it. The replies to a dialog are queued before its command runs. The
 * last test uses the same fixture for the staff spacing dialog, with its changes on the fly and
 * its undo step.
 */
#include "App/FullDisk.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/PagePrinter.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/EMFSplitter.h"

#include <QDoubleSpinBox>
#include <QPrintDialog>
#include <QPrinter>
#include <QTableWidget>

namespace vx {

namespace {

using namespace commands;
using testing::ContainsRegex;

class PrintingTest : public EditingTest
{
protected:
    void SetUp() override
    {
        EditingTest::SetUp();
        // Bars are added until the score fills three pages. ShowScore belongs in the loop, as the
        // page count has to follow the new bars for the loop to end.
        while (Score().GetPages().size() < 3) {
            AddBars(Bars().GetSystemCount() + 3);
            ShowScore();
        }
    }

    // A disabled command is reported here and not run. The assertion leaves only this function, so
    // the calling test goes on.
    static void Do(CommandId command)
    {
        ASSERT_TRUE(ActionOf(command).isEnabled()) << command;
        Run(command);
    }

    // The path is returned even if nothing was written, which the test with the full disk relies
    // on.
    CString SavePdf(const char* name)
    {
        replies = {ChooseFile(PathOf(name))};
        Do(SaveAsPdf);
        return PathOf(name);
    }

    // Without other paper, the default QPageSize is invalid and the printer keeps its own. The
    // dialog is ended with done, so its accept isn't called.
    void PrintToFile(const char* name, const QPageSize& otherPaper = QPageSize())
    {
        replies = {[path = PathOf(name).ToQString(), otherPaper](QWidget& window) {
            Find<QLineEdit>(window, "filename").setText(path);
            QPrinter& printer = *static_cast<QPrintDialog&>(window).printer();
            printer.setOutputFileName(path);
            if (otherPaper.isValid())
                printer.setPageSize(otherPaper);
            static_cast<QDialog&>(window).done(QDialog::Accepted);
        }};
        Do(Print);
    }

    static std::string Output(const char* tool, const QStringList& arguments)
    {
        QProcess process;
        process.start(QLatin1String(tool), arguments);
        EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0) << tool;
        return process.readAllStandardOutput().toStdString();
    }
    // Without a name for its output, pdftoppm writes the pages one after another to standard
    // output, so one comparison covers them all. At 40 dots per inch, a page of 612 x 792 points
    // has 340 x 440 pixels.
    static std::string Pixels(const CString& pdf, int dotsPerInch = 40)
    {
        return Output("pdftoppm", {QStringLiteral("-r"), QString::number(dotsPerInch), pdf.ToQString()});
    }

    auto DescribeWindow() const
    {
        return std::tuple(View().GetZoomFactor(), Score().GetViewMode(), Palette().GetModeWord(),
                          View().GetDeviceScrollPosition().y, Context().GetPageIndex(),
                          static_cast<CEMFSplitter*>(View().GetParentWnd())->GetVisiblePanes());
    }
};

/// A score that was read from a scan has its name at first.
TEST_F(PrintingTest, OnlyOwnPdfFilesAreOfferedToBeWrittenOver)
{
    QString proposed;
    const auto propose = [&] {
        replies = {[&](QWidget& window) {
            const auto& dialog = static_cast<QFileDialog&>(window);
            proposed = dialog.directory().filePath(Find<QLineEdit>(window, "fileNameEdit").text());
            window.close();
        }};
        Do(SaveAsPdf);
        return proposed;
    };
    const QString own = propose();
    const QString other = QString(own).replace(QLatin1String(".pdf"), QLatin1String(" 2.pdf"));
    ASSERT_TRUE(PagePrinter(Score(), 100).WritePdf(own));
    EXPECT_EQ(propose(), own);

    // As if it had been read from that one, while the pages of a former file lay in its way
    const CString pages = QString(other).replace(QLatin1String(".pdf"), QLatin1String(".tif"));
    CProgressInterface progress;
    ASSERT_TRUE(RunPdfConverter(own, pages, progress));
    // The score now counts as read from these images, and its own name must no longer be proposed,
    // though the PDF there is the program's. They are cleared afterwards, so that the next case
    // depends on the content of the file alone.
    Bars().GetPart().pageImages = {{pages}};
    EXPECT_EQ(propose(), other);
    Bars().GetPart().pageImages.clear();
    QFile::remove(pages.ToQString());

    QFile scan(own);
    ASSERT_TRUE(scan.open(QIODevice::WriteOnly));
    scan.write("%PDF-1.4 by a scanner");
    scan.close();
    EXPECT_EQ(propose(), other);
    QFile::remove(own);
}

TEST_F(PrintingTest, APdfHasThePagesWhateverTheScreenShows)
{
    // The hidden stem gives the palette's Hidden mode something to act on. Zoom, view, selection
    // and that mode may change the screen, but the second PDF must have the same pixels as this
    // one.
    Stem(0, 1, 1).HideWithUndo(Edit(), true);
    const CString plain = SavePdf("plain.pdf");
    EXPECT_THAT(Output("pdfinfo", {plain.ToQString()}), ContainsRegex("Pages: +3\n(.|\n)*612 x 792"));
    EXPECT_FALSE(Contents(plain).contains("/Subtype /Image"));

    Do(Zoom50);
    Do(ViewLong);
    Do(SelectAll);
    Palette().SetModeBits(0, editmode::Hidden);
    const auto window = DescribeWindow();
    const std::vector<uint8_t> stored = Stored();
    EXPECT_TRUE(Pixels(SavePdf("other.pdf")) == Pixels(plain));
    EXPECT_TRUE(DescribeWindow() == window && Stored() == stored);

    const FullDisk full;
    EXPECT_FALSE(QFile::exists(SavePdf("full.pdf").ToQString()));
    EXPECT_EQ(messages.size(), 1);
}

TEST_F(PrintingTest, AScannedPageIsCentredOnlyOnPaperThatHoldsItsMusicAndTitle)
{
    // Lays the score out as if recognized from an A4 page with these margins. A result of 612 x
    // 792 means that it was centred on the other paper, 595 x 842 that it stayed on A4, which is
    // 50 points taller.
    const auto savesOnPaper = [this](const char* name, int32_t topMargin, int32_t bottomMargin,
                                     int32_t leftMargin = 0) {
        PageFormat scanned;
        scanned.SetPaper(PageFormat::A4, PageFormat::Portrait);
        scanned.topMargin = topMargin;
        scanned.bottomMargin = bottomMargin;
        scanned.leftMargin += leftMargin;
        DocumentPageSetup& setup = Bars().GetPart().pageSetup;
        setup.mode = DocumentPageSetup::FromRecognition;
        setup.pages = {scanned};
        ShowScore();
        return Output("pdfinfo", {SavePdf(name).ToQString()});
    };
    EXPECT_THAT(savesOnPaper("wide.pdf", 9144, 9144), ContainsRegex("612 x 792"));
    EXPECT_THAT(savesOnPaper("narrow.pdf", 3000, 3000), ContainsRegex("595 x 842"));
    EXPECT_THAT(savesOnPaper("low.pdf", 27000, 9144), ContainsRegex("612 x 792"));
    CTextChunk& title = *CTextChunk::Insert(Edit(), Measure(0, 1), PositionOf({0, 1, 1.2}));
    title.SetTextDataWithUndo(Edit(), {"Minuet", CETextStyleMgr::PartNameStyle});
    // Two steps of height make a staff space, so the distance of 20000 is doubled before it is
    // divided: a staff space of 500 would give 80 steps, and height 88. That puts the title into
    // the top margin, and the same margins now need A4.
    title.SetPitchWithUndo(Edit(), HeightAt(8 + 2 * 20000 / LineOf(0, 0).GetStaffSpace()));
    EXPECT_THAT(savesOnPaper("titled.pdf", 27000, 9144), ContainsRegex("595 x 842"));
    // Otherwise the title would still count in the cases with the indent.
    title.DeleteWithUndo(Edit());

    constexpr int32_t Indent = 12000;
    EXPECT_THAT(savesOnPaper("indented.pdf", 9144, 9144, Indent), ContainsRegex("612 x 792"));
    CTextChunk& poet = *CTextChunk::Insert(Edit(), Measure(0, 0), Measure(0, 0).PositionOfX(-Indent));
    poet.SetTextDataWithUndo(Edit(), {"Heinrich Heine", CETextStyleMgr::PartNameStyle});
    poet.SetPitchWithUndo(Edit(), HeightAt(22));
    EXPECT_THAT(savesOnPaper("poet.pdf", 9144, 9144, Indent), ContainsRegex("595 x 842"));
}

TEST_F(PrintingTest, ThePrinterGetsTheSamePages)
{
    const std::string wanted = Pixels(SavePdf("saved.pdf"));
    View().GoToPage(1);
    PrintToFile("printed.pdf");
    EXPECT_TRUE(Pixels(PathOf("printed.pdf")) == wanted);
}

TEST_F(PrintingTest, PagesShrinkToFitSmallerPaper)
{
    const std::string wanted = Pixels(SavePdf("saved.pdf"));
    // Half of 612 x 792 in both directions. At 80 dots per inch it gives the same 340 x 440 pixels
    // as the full page at 40, so the bytes can be compared one by one.
    PrintToFile("small.pdf", QPageSize(QSizeF(306, 396), QPageSize::Point));
    const std::string small = Pixels(PathOf("small.pdf"), 80);
    ASSERT_EQ(small.size(), wanted.size());
    size_t differing = 0;
    // The casts keep bytes above 127 from turning negative where char is signed. Scaling may shift
    // the edges of the drawing a little, so fewer than one byte in a thousand may be off by more
    // than 64.
    for (size_t i = 0; i < wanted.size(); ++i)
        differing += std::abs(uint8_t(small[i]) - uint8_t(wanted[i])) > 64;
    EXPECT_LT(differing, wanted.size() / 1000);
}

TEST_F(PrintingTest, AFailedPrintSaysSoAndLeavesTheWindowAsItWas)
{
    static_cast<CEMFSplitter*>(View().GetParentWnd())->ShowPanes(CEMFSplitter::Panes::Both);
    Choose({PaletteNoteHalf});
    Do(Zoom50);
    View().GoToPage(1);
    Settle();
    const auto window = DescribeWindow();
    const std::vector<uint8_t> stored = Stored();

    PrintToFile("no such folder/printed.pdf");
    PrintToFile("full.pdf");
    const auto read = [&] {
        QFile file(PathOf("full.pdf").ToQString());
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const QByteArray before = read();
    // Without this, two failed reads would count as equal below.
    EXPECT_FALSE(before.isEmpty());
    {
        const FullDisk full;
        PrintToFile("full.pdf");
    }
    // One for the missing folder and one for the full disk; the good print between them gives
    // none.
    EXPECT_EQ(messages.size(), 2);
    EXPECT_TRUE(read() == before) << "what was there is still whole";
    EXPECT_TRUE(DescribeWindow() == window && Stored() == stored);
}

TEST_F(PrintingTest, AfterThePreviewAllIsAsBefore)
{
    static_cast<CEMFSplitter*>(View().GetParentWnd())->ShowPanes(CEMFSplitter::Panes::Both);
    Choose({PaletteNoteHalf});
    View().GoToPage(1);
    Settle();
    const auto window = DescribeWindow();
    const std::vector<uint8_t> stored = Stored();

    Do(PrintPreview);
    EXPECT_TRUE(Score().GetViewMode() == CScore::HorizontalView && !ActionOf(PaletteNoteWhole).isEnabled());
    ClickAt(Canvas().rect().center());
    PressKey(Qt::Key_Escape);
    EXPECT_TRUE(DescribeWindow() == window && Stored() == stored);

    replies = {Press(QDialogButtonBox::Cancel)};
    Do(PageSetup);
    EXPECT_TRUE(DescribeWindow() == window);

    Do(PrintPreview);
    // The document is closed while the preview is still on, and the palette must get its mode back
    // this way too. Unmodified, it has no changes to ask about.
    ActiveDocument()->SetModified(false);
    ActiveDocument()->OnCloseDocument();
    EXPECT_TRUE(Palette().HasMode(editmode::Insert));
}

// Spacing

using SpacingDialog = PrintingTest;

TEST_F(SpacingDialog, ShowsEachChangeAtOnceAndKeepsItAsOneStep)
{
    app->SetPageInt(app_setting::PageUnits, app_setting::Centimetres);
    const int before = PointOf({1, 0, 0}).y() - PointOf({0, 0, 0}).y();
    const Reply type = [&](QWidget& window) {
        auto& above = *static_cast<QDoubleSpinBox*>(Find<QTableWidget>(window, "listWidget").cellWidget(1, 2));
        above.setValue(2);
        above.setValue(32.5);
        Find<QDoubleSpinBox>(window, "spinBoxSpacing").setValue(3);
        EXPECT_GT(PointOf({1, 0, 0}).y() - PointOf({0, 0, 0}).y(), before);
    };
    const auto run = [&](std::deque<Reply> userDoes) {
        // Back to the first line, as an earlier run may have stepped on.
        View().GoToPage(0);
        Context().GoToLine(LineOf(0, 0).GetSystemLine());
        replies = std::move(userDoes);
        Do(StaffSpacing);
    };
    const auto above = [&](int bar) { return Measure(1, bar).GetParam(CMeasure::SpaceAbove); };

    const std::vector<uint8_t> stored = Stored();
    const size_t steps = History().UndoCount();
    // Cancel, closing the window and OK without a change must leave neither a difference nor an
    // undo step.
    run({type, Press(QDialogButtonBox::Cancel)});
    run({type, [](QWidget& window) { window.close(); }});
    run({Press(QDialogButtonBox::Ok)});
    EXPECT_TRUE(Stored() == stored && History().UndoCount() == steps && !Edit().IsStepOpen());

    CheckRows({
        {"this line",
         [&] {
             run({type, Press(QDialogButtonBox::Ok)});
         },
         [&] {
             // The typed values are stored times 360: 32.5 becomes 11700 and 3 becomes 1080. Bar 3
             // keeps its 4000, as only the line up to bar 2 was changed.
             EXPECT_TRUE(above(2) == 11700 && above(3) == 4000 &&
                         Bars().GetSystem(0)->GetParam(CSystem::LineSpacing) == 1080);
         }},
        {"stepping on keeps it",
         [&] {
             // Cancel comes after the step to the next line, so it must not take back what was set
             // for the first.
             run({type, Click("btnNextSystem"), Press(QDialogButtonBox::Cancel)});
         },
         [&] { EXPECT_EQ(above(2), 11700); }},
        {"all lines",
         [&] {
             run({type, Click("btnCopySettings"), Press(QDialogButtonBox::Cancel)});
         },
         [&] { EXPECT_EQ(above(Bars().GetSystemCount() - 1), 11700); }},
    });
}

} // namespace

} // namespace vx
