/*
 * Runs the scan command from its dialogs to the saved or opened pages, with virtual scanners in
 * place of hardware. A test fills a queue of replies before Run, and the windows that open during
 * the command are answered from its front. When puts a reply back to the front until its window is
 * ready, so that slow scans do not disturb the order. An empty queue afterwards shows that the
 * awaited windows came. Tests that depend on resolution put ScalingScanner in place of the SANE
 * devices and read from it which scans were asked for.
 */
#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/Editor/ImageView.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/PreviewWnd.h"
#include "ImageEditor/Scanning/StaffMeasurement.h"
#include "ImageEditor/Scanning/StavesPage.h"
#include "ImageEditor/Scanning/VirtualScanners.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QScrollBar>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

/// Unlike SANE's virtual devices it heeds the resolution. Its sheet lies 2 degrees askew, with staff lines 2 mm apart.
class ScalingScanner : public CScannerDeviceManagerPimpl
{
public:
    bool IsReady() const override { return true; }
    std::vector<ScannerDeviceInfo> ListDevices() override { return {}; }
    // Accepts whatever id it gets and reports ready at once, before the call returns.
    bool ConnectDevice(const CString& id) override
    {
        deviceId = id;
        emit scannerSignals.ready();
        return true;
    }
    void DisconnectDevice() override { deviceId.Clear(); }
    CString GetConnectedDeviceId() const override { return deviceId; }
    bool IsConnected() const override { return !deviceId.IsEmpty(); }
    void ApplyScanSettings(const ScanSettings& settings) override { dpi = int(settings.xResolution); }
    // Notes a scan before it is made: Scan counts on its own entry being in the list already.
    void MarshalForThread() override { scans.push_back(dpi); }
    bool WasCancelled() const override { return false; }
    ToolkitImage Scan() override
    {
        QImage sheet = DrawStaves(QSize(4, 3) * dpi, dpi / 12.5, 2);
        // With one scan of empty glass the first has size 1 and comes out white, while the second
        // has size 2 and shows the staves.
        if (int(scans.size()) <= scansOfEmptyGlass)
            sheet.fill(Qt::white);
        ToolkitImage page = NewImageFromQImage(sheet);
        SetImageResolutionFromFile(page, dpi, dpi);
        return page;
    }

    std::vector<int> scans; ///< Their resolutions.
    // How many scans at the beginning find no sheet; with 0 the first one already shows the
    // staves.
    int scansOfEmptyGlass = 0;

private:
    CString deviceId;
    int dpi = 0;
};

class ScanningTest : public ProgramTest
{
protected:
    // The bits in optionsOff are cleared from the stored options and the others stay. By default
    // no preview starts by itself, so the script decides when to scan; 0 leaves the options as
    // they are.
    void StartWith(const char* scannerId, uint32_t optionsOff = app_setting::ScanPreviewsAutomatically)
    {
        Start();
        StoreSelectedScanner({scannerId, "Scanner", ""});
        app->SetBool(app_setting::SelectScannerFirst, false);
        app->SetDword(app_setting::ScanOptions, app->GetDword(app_setting::ScanOptions) & ~optionsOff);
    }

    /// The user waits for the scan dialog to be idle and to show what he is waiting for.
    Reply When(std::function<bool(QWidget&)> isReady, Reply reply)
    {
        // Captures by value, since the reply runs long after this call has returned. If the window
        // is not ready, an equal reply goes back to the front, ahead of those meant for later
        // windows.
        return [=](QWidget& window) {
            if (GetAcceleratorManager().IsEnabled() && isReady(window))
                reply(window);
            else
                replies.push_front(When(isReady, reply));
        };
    }
    Reply InDialog(const char* name, Reply reply)
    {
        return When([=](QWidget& window) { return window.objectName() == QLatin1String(name); }, reply);
    }
    Reply AfterPreview(Reply reply)
    {
        // The box for cropping is taken as the sign that a preview has arrived, as it is enabled
        // then.
        return When([](QWidget& window) { return Find<QCheckBox>(window, "croppingBox").isEnabled(); }, reply);
    }
    Reply FinalScan() { return InDialog("CScanDlg", Click("finalScanButton")); }

    Reply Answer(const char* caption)
    {
        // Waits for a window other than the scan dialog, lest a caption such as "Cancel" be looked
        // for there while the message is still to come.
        return When([](QWidget& window) { return window.objectName() != QLatin1String("CScanDlg"); },
                    [=](QWidget& window) {
                        // Captions are compared without the mark of their shortcut, so "&Next
                        // Page" matches "Next Page".
                        for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
                            if (button->text().remove(QLatin1Char('&')) == QLatin1String(caption))
                                return button->click();
                        ADD_FAILURE() << "no button " << caption;
                        // Closed after the failure, since a modal window left open would block the
                        // command and with it the test.
                        window.close();
                    });
    }

    Reply SetOption(const char* name, const std::string& text)
    {
        return InDialog("CScanDlg", [=](QWidget&) { EXPECT_TRUE(scanners.GetDevice().SetText(name, text)); });
    }

    // The sheet is drawn while the script is being put together; the reply later merely points the
    // device to the file. It lies 1.5 degrees askew, with 23 pixels between its staff lines.
    Reply LayOnScanner()
    {
        const QString path = PathOf("sheet.pgm").ToQString();
        EXPECT_TRUE(DrawStaves({1200, 900}, 23, -1.5).save(path));
        return SetOption("filename", path.toStdString());
    }

    /// The user declines to convert its pages.
    CImageDoc& ScanIntoEditor(std::deque<Reply> script)
    {
        replies = std::move(script);
        // These come last in each script: the first opens the pages, the second declines the
        // conversion.
        replies.insert(replies.end(), {Answer("Open Pages in Image Editor"), Answer("Cancel")});
        Run(commands::Scan);
        EXPECT_TRUE(replies.empty());
        // The cast throws if the active view does not show an image, so a scan that opened nothing
        // ends the test here. The document belongs to the program, and the reference is good while
        // its window is open.
        return dynamic_cast<CImageView&>(*app->GetActiveView()).GetImageDocument();
    }

    static double SkewOf(const ToolkitImage& page)
    {
        // Thresholding and inverting change the image, so they are done to a copy.
        ToolkitImage copy;
        CopyImage(copy, page);
        ConvertToBilevel(copy, FindAutoThreshold(copy));
        InvertImage(copy);
        int spacing = 0;
        const double skew = MeasureStaffLines(copy, spacing);
        // A plausible spacing shows that staff lines were really measured; otherwise a skew near 0
        // could come from a page without any. The 22.4 pixels of ScalingScanner at 280 dpi lie
        // within the tolerance as well.
        EXPECT_NEAR(spacing, 23, 4);
        return skew;
    }

    const VirtualScanners scanners;
};

TEST_F(ScanningTest, ThreePagesAreSavedInGroup4AndOfferedForRecognition)
{
    StartWith("pnm:0");
    // Exists just from the choice of the file to the answer to the failure message, so that
    // exactly one attempt to save fails.
    std::optional<FullDisk> fullDisk;
    replies = {LayOnScanner(), Click("previewButton"), AfterPreview(FinalScan()), Answer("Next Page"), FinalScan(),
               Answer("Next Page"), FinalScan(), Answer("Finish"),
               // Neither Cancel nor a failure costs the pages.
               Answer("Save As and Begin Recognition"), Answer("Cancel"), Answer("Save As and Begin Recognition"),
               [&](QWidget& window) {
                   // The disk has to be full before the name is chosen, because saving follows
                   // from that.
                   fullDisk.emplace();
                   ChooseFile(PathOf("song"))(window);
               },
               [&](QWidget& window) {
                   // Room is made before the message is closed, so that the next attempt can
                   // succeed.
                   fullDisk.reset();
                   Answer("OK")(window);
               },
               Answer("Save As and Begin Recognition"), ChooseFile(PathOf("song.tiff")),
               [](QWidget& window) {
                   EXPECT_EQ(Find<QListWidget>(window, "listWidget").count(), 3);
                   Click("cancelButton")(window);
               }};
    Run(commands::Scan);

    EXPECT_TRUE(replies.empty());
    // One failure must be told once, with the extension that was added to the chosen name "song".
    EXPECT_EQ(messages.filter(("File save failed\n" + PathOf("song.tif") + "\n").ToQString()).size(), 1);
    ImageList pages;
    int format = 0;
    ASSERT_EQ(OpenImageFilePages(PathOf("song.tif"), pages, format), 0);
    EXPECT_EQ(format, TiffGroup4);
    ASSERT_EQ(pages.size(), 3u);
    // Accepts 2 to 10 percent of black, which excludes a blank page as well as an inverted one.
    EXPECT_NEAR(BlackRatio(pages[2]), 0.06, 0.04);
    EXPECT_EQ(GetImageResolutionX(pages[2]), 300);
    // The sheet was laid in at 1.5 degrees, so a skew this small means that the page was
    // straightened.
    EXPECT_NEAR(SkewOf(pages[2]), 0, 0.2);
    EXPECT_FALSE(CScannerDeviceManager::Instance().IsConnected());
}

TEST_F(ScanningTest, AFailedOrCancelledScanKeepsThePagesBeforeIt)
{
    SKIP_WHERE_THREADS_ARE_WATCHED();
    StartWith("test:0");
    app->SetInt(app_setting::ScanResolution, 150);
    // The first scan gives a page, and the jammed one gives another after the retry. The empty
    // feeder and the cancelled scan add none, hence two pages in the end.
    const CImageDoc& document = ScanIntoEditor({
        FinalScan(),
        Answer("Next Page"), //
        SetOption("read-return-value", "SANE_STATUS_JAMMED"),
        FinalScan(),
        When([](QWidget& window) { return window.inherits("QMessageBox"); },
             [&](QWidget& window) {
                 // The device is mended before Retry is clicked, as the new attempt would jam
                 // again otherwise.
                 scanners.GetDevice().SetText("read-return-value", "Default");
                 Answer("Retry")(window);
             }),
        Answer("Next Page"), //
        SetOption("read-return-value", "SANE_STATUS_NO_DOCS"),
        FinalScan(),
        Answer("Cancel"),
        Answer("Next Page"),
        SetOption("read-return-value", "SANE_STATUS_CANCELLED"),
        FinalScan(),
        Answer("Finish"),
    });
    EXPECT_EQ(document.GetPageCount(), 2);
    EXPECT_TRUE(document.IsModified());
    const std::string told = messages.join(QLatin1Char('|')).toStdString();
    EXPECT_THAT(told, HasSubstr("Scanner not ready.\nThe paper is jammed."));
    EXPECT_THAT(told, testing::EndsWith("Number of pages scanned: 2"));
}

TEST_F(ScanningTest, PagesAreOnlyDiscardedWhenTheUserAgrees)
{
    StartWith("test:0");
    app->SetInt(app_setting::ScanResolution, 150);
    const auto escape = [](QWidget& window) {
        // Posted instead of sent: the reply returns first, and the question that Esc brings up
        // opens from the event loop, where the next reply can answer it.
        QCoreApplication::postEvent(&window, new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, {}));
    };
    // The single page survives three attempts to leave: Cancel answered with No, Esc in the next
    // scan dialog, which leads back to the choice, and Esc in the last dialog, again with No.
    const CImageDoc& document =
        ScanIntoEditor({FinalScan(), Answer("Cancel"), Answer("No"), Answer("Next Page"), InDialog("CScanDlg", escape),
                        Answer("Finish"), InDialog("CPostScanDlg", escape), Answer("No")});
    EXPECT_EQ(document.GetPageCount(), 1);

    // Discards once after Finish and once from the choice that Esc in the second scan dialog leads
    // back to.
    for (const bool isFinished : {false, true}) {
        replies = {FinalScan(), Answer(isFinished ? "Finish" : "Next Page")};
        if (!isFinished)
            replies.push_back(InDialog("CScanDlg", escape));
        replies.insert(replies.end(), {Answer("Cancel"), Answer("Yes")});
        Run(commands::Scan);
        EXPECT_TRUE(replies.empty());
        // The editor opened above is still the one window; agreeing to discard opened none.
        EXPECT_EQ(CountWindows(), 1);
    }
}

TEST_F(ScanningTest, ThePreviewChoosesTheResolutionAndStraightensThePage)
{
    auto service = std::make_unique<ScalingScanner>();
    // The manager takes the ownership below, so this reference serves to look at the scanner
    // afterwards.
    const ScalingScanner& scanner = *service;
    service->scansOfEmptyGlass = 1;
    CScannerDeviceManager::Instance().SetImplementation(std::move(service));
    StartWith("any", 0);
    // The second click comes while the first scan is under way and must not start another.
    const auto clickTwice = [](QWidget& window) {
        Click("finalScanButton")(window);
        Click("finalScanButton")(window);
    };
    const CImageDoc& document =
        ScanIntoEditor({AfterPreview(Click("previewButton")), AfterPreview(clickTwice), Answer("Finish")});

    // The automatic preview finds empty glass, the one asked for finds the sheet, and the final
    // scan uses the resolution derived from it. A fourth entry would mean that the double click
    // had scanned twice.
    EXPECT_THAT(scanner.scans, ElementsAre(100, 100, 280));
    ASSERT_EQ(document.GetPageCount(), 1);
    EXPECT_NEAR(SkewOf(*document.GetPage(0)), 0, 0.2);
    // The resolution found by the preview, 280, served this scan and did not replace the setting.
    EXPECT_EQ(app->GetInt(app_setting::ScanResolution), 300);
}

TEST_F(ScanningTest, APageThatIsScannedAgainAtABetterResolutionCountsOnce)
{
    auto service = std::make_unique<ScalingScanner>();
    const ScalingScanner& scanner = *service;
    CScannerDeviceManager::Instance().SetImplementation(std::move(service));
    StartWith("any", app_setting::ScanPreviewsAutomatically | app_setting::ScanFindsResolution);
    app->SetInt(app_setting::ScanResolution, 160);
    const auto pageDown = [](QWidget& window) {
        // One page down on the bar takes the 160 from the settings to the 150 of the first scan.
        Find<QScrollBar>(window, "resolutionBar").triggerAction(QAbstractSlider::SliderPageStepSub);
        Find<QCheckBox>(window, "invertBox").click();
    };
    const CImageDoc& document = ScanIntoEditor({pageDown, FinalScan(), Answer("Reset"), FinalScan(), Answer("Finish")});

    // "Reset" gives up the page made at 150 dpi and returns to the dialog, where the next scan
    // runs at 280. Only this one may count.
    EXPECT_THAT(scanner.scans, ElementsAre(150, 280));
    ASSERT_EQ(document.GetPageCount(), 1);
    EXPECT_EQ(ImageRow(*document.GetPage(0), 0)[0], 0);
    // Unlike a resolution found by the preview, this one is kept in the settings, and so is the
    // choice to invert.
    EXPECT_EQ(app->GetInt(app_setting::ScanResolution), 280);
    EXPECT_NE(app->GetDword(app_setting::ScanOptions) & app_setting::ScanInverts, 0u);
}

TEST_F(ScanningTest, TheFrameOnThePreviewIsFoundDraggedAndDrawnAnew)
{
    StartWith("pnm:0");
    const auto work = [](QWidget& window) {
        auto& frame = Find<QWidget>(window, "previewFrame");
        const auto& preview = dynamic_cast<CPreviewWnd&>(*CWnd::FromWidget(&frame));
        // Points are given relative to the picture, as selectionFrame is; the offset turns them
        // into positions in the widget.
        const auto drag = [&](QPoint from, QPoint to) {
            QTest::mousePress(&frame, Qt::LeftButton, {}, from + preview.GetOffset().ToQPoint());
            QTest::mouseRelease(&frame, Qt::LeftButton, {}, to + preview.GetOffset().ToQPoint());
        };
        EXPECT_FALSE(preview.selectionFrame.IsEmpty());
        // Drawn from the lower right to the upper left, yet the frame comes out with its left and
        // top edges first.
        drag({150, 120}, {60, 50});
        EXPECT_EQ(preview.selectionFrame, CRect(60, 50, 150, 120));
        // Starts 5 pixels right of and 3 above the corner at (150, 50), near enough to take hold
        // of it. The corner goes to the point of release, (170, 40), not by the distance dragged,
        // which would give (165, 43).
        drag({155, 47}, {170, 40});
        EXPECT_EQ(preview.selectionFrame, CRect(60, 40, 170, 120));
        Find<QCheckBox>(window, "croppingBox").click();
        EXPECT_TRUE(preview.selectionFrame.IsNull());
        Click("cancelButton")(window);
    };
    replies = {LayOnScanner(), Click("previewButton"), AfterPreview(work)};
    Run(commands::Scan);
    EXPECT_EQ(CountWindows(), 0);
}

TEST_F(ScanningTest, AScannerThatIsGoneLeadsToTheListAndThenToAMessage)
{
    StartWith("test:7", 0);
    replies = {InDialog("CScanSelectSourceDlg", Press(QDialogButtonBox::Cancel)), Answer("OK"), FinalScan(),
               Answer("Cancel")};
    Run(commands::Scan);
    // One message follows when the list is cancelled, the other after the final scan that is tried
    // nevertheless.
    EXPECT_THAT(messages, ElementsAre(QLatin1String("Scanner not ready."), QLatin1String("Scanner not ready.")));
    EXPECT_EQ(CountWindows(), 0);
}

TEST_F(ScanningTest, TheFirstScanAsksForTheScannerAndAnEmptyListSaysSo)
{
    const auto statusIs = [](const char* text) {
        return [=](QWidget& window) { return Find<QLabel>(window, "status").text() == QLatin1String(text); };
    };
    StartWith("");
    // StartWith turns this off for the other tests, so it has to be set after that call.
    app->SetBool(app_setting::SelectScannerFirst, true);
    const Reply chooseOneOfTwins = [](QWidget& window) {
        const auto& list = *window.findChild<QListWidget*>();
        // The two devices must be told apart by their texts in the list, or the user could not
        // choose between them.
        EXPECT_NE(list.item(0)->text(), list.item(1)->text());
        Press(QDialogButtonBox::Ok)(window);
    };
    replies = {When(statusIs("Device list refreshed"), chooseOneOfTwins), InDialog("CScanDlg", Click("cancelButton"))};
    Run(commands::Scan);
    EXPECT_EQ(LoadSelectedScanner().id, "pnm:0");

    // From here on the search finds no scanner. Confirming the empty list must leave the earlier
    // choice in place.
    const VirtualScanners none("");
    replies = {When(statusIs("No scanner was found"), Press(QDialogButtonBox::Ok))};
    Run(commands::SelectScanner);
    EXPECT_EQ(LoadSelectedScanner().id, "pnm:0");
}

} // namespace
} // namespace vx
