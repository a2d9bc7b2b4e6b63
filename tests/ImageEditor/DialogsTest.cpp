/*
 * Works the dialogs and the preview window of the image editor through their widgets, as a user
 * would. A modal dialog holds up its caller, so the user's actions are handed to WhenModal before
 * RunModal starts, and they must end the dialog themselves. What was chosen is read from the
 * dialog object afterwards. The preview is drawn in a frame of fixed size, whose pixels are then
 * looked at.
 */
#include "Framework/AppTest.h"
#include "Framework/FormCheck.h"
#include "Framework/ModalWindows.h"
#include "Framework/Windows/VXQtPaintFrame.h"
#include "ImageEditor/Dialogs/RotateDlg.h"
#include "ImageEditor/Dialogs/ThresholdDlg.h"
#include "ImageEditor/Editor/ImageInfoDlg.h"
#include "ImageEditor/Pdf/PdfDialogs.h"
#include "ImageEditor/PreviewWnd.h"
#include "ImageEditor/Scanning/PostScanDlg.h"
#include "ImageEditor/Scanning/ScanDlg.h"
#include "ImageEditor/Scanning/ScanSelectSourceDlg.h"
#include "ImageEditor/Scanning/VirtualScanners.h"
#include "ImageEditor/ZoomWnd.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>

namespace vx {

using ImageDialogs = AppTest;

TEST_F(ImageDialogs, EveryFormIsWhole)
{
    const VirtualScanners scanners;
    StoreSelectedScanner({"test:0", "Scanner", ""});
    // The dialogs come as functions, so that each is built only once the scanner above has been
    // stored.
    CheckForms("ImageEditor",
               {{"CImageInfoDlg", [] { return std::make_unique<CImageInfoDlg>(NewBilevelImage(9, 9), "/a/b.tif", 1); }},
                {"CPostScanDlg", [] { return std::make_unique<CPostScanDlg>(); }},
                {"CScanDlg", [] { return std::make_unique<CScanDlg>(); }},
                {"CScanSelectSourceDlg", [] { return std::make_unique<CScanSelectSourceDlg>(); }},
                {"CPDFtoTIFFDlg", [] { return std::make_unique<CPDFtoTIFFDlg>("a.pdf", "a.tif"); }},
                {"CPdfToTiffFileExistDlg", [] { return std::make_unique<CPdfToTiffFileExistDlg>("a.tif", true); }},
                {"CRotateDlg", [] { return std::make_unique<CRotateDlg>(); }},
                {"CThresholdDlg", [] { return std::make_unique<CThresholdDlg>(); }},
                {"CZoomWnd", [] { return std::make_unique<CZoomWnd>(); }}});
}

TEST_F(ImageDialogs, TheInfoTellsTheSizeInEachUnit)
{
    // 300 * 39 = 11700 dots per metre are really 297.2 dpi. The resolution is rounded to 300
    // before the size is worked out, or 2400 pixels would show as 8.1 inches. Millimetres do not
    // use the rounded 12 dpmm, which would give 200: 2400 / 11.811 is 203. Without a resolution
    // the size stays in pixels, whichever unit is chosen.
    const struct
    {
        int resolutionField;
        const char* unitButton;
        const char* expected;
    } cases[] = {
        {300 * 39, "radioButtonPixel", "Chorale TIF /scans 2400 pixels 3300 300 dpi"},
        {300 * 39, "radioButtonInch", "Chorale TIF /scans 8.0 inches 11.0 300 dpi"},
        {11811, "radioButtonMilimeter", "Chorale TIF /scans 203 mm 279 12 dpmm"},
        {0, "radioButtonInch", "Chorale TIF /scans 2400 pixels 3300 0 dpi"},
    };
    for (const auto& [resolutionField, unitButton, expected] : cases) {
        // The height comes before the width.
        ToolkitImage page = NewBilevelImage(3300, 2400);
        page.Header().xPixelsPerMeter = page.Header().yPixelsPerMeter = resolutionField;
        CImageInfoDlg dialog(page, "/scans/Chorale.tif", 1);
        ASSERT_TRUE(dialog.CreateForm());
        dialog.GetWidget()->findChild<QRadioButton*>(QLatin1String(unitButton))->click();
        QStringList shown;
        for (const char* name : {"labelTitle", "labelType", "labelFolder", "labelWidth", "labelWidthUnit",
                                 "labelHeight", "labelVerticalResolution", "labelVerticalResolutionUnit"})
            shown << dialog.GetWidget()->findChild<QLabel*>(QLatin1String(name))->text();
        EXPECT_EQ(shown.join(QLatin1Char(' ')).toStdString(), expected);
    }
}

TEST_F(ImageDialogs, RotatingExpandsThePageUnlessToldToClip)
{
    for (const bool clip : {false, true}) {
        CRotateDlg dialog;
        const WhenModal user([&](QWidget& window) {
            if (clip)
                window.findChild<QRadioButton*>(QStringLiteral("radioButtonClip"))->click();
            dialog.OnOK();
        });
        EXPECT_EQ(dialog.RunModal(), answer::Ok);
        EXPECT_EQ(dialog.expand, !clip);
    }
}

TEST_F(ImageDialogs, PreviewTakesTheThresholdAndCancelDoesNot)
{
    for (const auto button : {QDialogButtonBox::Apply, QDialogButtonBox::Cancel}) {
        CThresholdDlg dialog;
        dialog.threshold = 128;
        const WhenModal user([&](QWidget& window) {
            const auto* percent = window.findChild<QLabel*>(QStringLiteral("percentLabel"));
            // 128 of 255 is 50.2 per cent.
            EXPECT_EQ(percent->text().toStdString(), "50%");
            window.findChild<QSlider*>()->triggerAction(QAbstractSlider::SliderToMaximum);
            EXPECT_EQ(percent->text().toStdString(), "100%");
            window.findChild<QDialogButtonBox*>()->button(button)->click();
        });
        // Apply ends the dialog with a result of its own and hands over the new level, while
        // Cancel must leave the 128 from before.
        const bool previews = button == QDialogButtonBox::Apply;
        EXPECT_EQ(dialog.RunModal(), previews ? CThresholdDlg::Preview : answer::Cancel);
        EXPECT_EQ(dialog.threshold, previews ? 255 : 128);
    }
}

TEST_F(ImageDialogs, ThePreviewShowsAPageSmallAndFindsWhatIsPrinted)
{
    VXQtPaintFrame frame;
    frame.resize(300, 300);
    CPreviewWnd preview;
    preview.AttachWidget(&frame);
    preview.OnWidgetAttached();

    ToolkitImage page = NewBilevelImage(1400, 2000);
    SetImageBits(page, 0, 0, 2000, 1400, true);
    SetImageBits(page, 0, 100, 2000, 6, false); // too low to be print
    SetImageBits(page, 704, 420, 560, 280, false);
    ASSERT_TRUE(preview.ShowToolkitImage(&page, true));
    // 2000 pixels fit into 300 only at a seventh, which makes the page 285 by 200. Centred, that
    // leaves 15 / 2 = 7 at the left and 100 / 2 = 50 at the top.
    EXPECT_EQ(preview.GetScale(), 7);
    EXPECT_EQ(preview.GetOffset(), CPoint(7, 50));
    const QImage shown = frame.grab().toImage();
    // These points are (980, 560) on the page, inside the black block, and (980, 840), below it.
    EXPECT_EQ(shown.pixelColor(7 + 140, 50 + 80), QColor(Qt::black));
    EXPECT_EQ(shown.pixelColor(7 + 140, 50 + 120), QColor(Qt::white));

    CRect content;
    ASSERT_TRUE(preview.DetectContentRect(content));
    // The margin is 43 page pixels, and the rectangle counts in preview pixels without the offset:
    // the left edge is expected at (704 - 43) / 7 = 94. If the thin stripe counted as print, it
    // would be near 0.
    constexpr int Margin = 1400 / 32;
    EXPECT_NEAR(content.left, (704 - Margin) / 7, 2);
    EXPECT_NEAR(content.top, (420 - Margin) / 7, 2);
    EXPECT_NEAR(content.right, (1264 + Margin) / 7, 2);
    EXPECT_NEAR(content.bottom, (700 + Margin) / 7, 2);

    // A file that cannot be opened also takes the earlier page off the preview.
    EXPECT_FALSE(preview.ShowImageFile("/nowhere.tif", 1));
    EXPECT_NE(frame.grab().toImage().pixelColor(7 + 140, 50 + 80), QColor(Qt::black));
}

} // namespace vx
