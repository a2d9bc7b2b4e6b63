/*
 * Scans from SANE's virtual scanners through the device manager and checks pictures, failures,
 * cancelling and the device list. SetUp connects the scanner "test:0", Apply passes the settings
 * on, options of the scanner itself are then set directly on the device, and ScanImage returns the
 * page or an empty image, after which WasScanCancelled and GetFailureReason tell why. The manager
 * is a single instance shared by the tests, so each test that scans applies its own settings
 * first.
 */
#include "Framework/AppTest.h"
#include "Framework/ModalWindows.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Scanning/VirtualScanners.h"

#include <QSignalSpy>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <pthread.h>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Sane : public AppTest
{
protected:
    void SetUp() override { ASSERT_TRUE(manager.ConnectDevice("test:0")); }

    void Apply(ScannerColourMode mode, int bitDepth, float dpi = 50)
    {
        manager.SetScanSettings({mode, bitDepth, 0, 0, 0, dpi, dpi, -100, 100});
        manager.ApplyScanSettings();
    }

    const VirtualScanners scanners;
    CScannerDeviceManager& manager = CScannerDeviceManager::Instance();
};

TEST_F(Sane, EveryWayOfSendingAPageGivesTheSamePicture)
{
    using Mode = ScannerColourMode;
    // Each case sets one option of the test scanner that changes how the data arrive; the picture
    // must not show it.
    const struct
    {
        Mode mode;
        int bitDepth;
        const char* option;
        double value;
        PixelType type;
    } cases[] = {
        {Mode::Greyscale, 8, "ppl-loss", 0, PixelType::Grey},
        {Mode::Greyscale, 8, "ppl-loss", 13, PixelType::Grey},
        {Mode::Greyscale, 8, "hand-scanner", 1, PixelType::Grey},
        {Mode::Greyscale, 16, "ppl-loss", 5, PixelType::Grey},
        {Mode::BlackAndWhite, 1, "ppl-loss", 3, PixelType::Bilevel},
        {Mode::Colour, 24, "ppl-loss", 2, PixelType::Rgb},
        {Mode::Colour, 48, "ppl-loss", 0, PixelType::Rgb},
        {Mode::Colour, 24, "three-pass", 1, PixelType::Rgb},
        {Mode::Colour, 48, "three-pass", 1, PixelType::Rgb},
    };
    for (const auto& [mode, bitDepth, option, value, type] : cases) {
        SCOPED_TRACE(testing::Message() << bitDepth << " bits, " << option << " " << value);
        Apply(mode, bitDepth);
        SaneDevice& device = scanners.GetDevice();
        ASSERT_TRUE(device.SetText("test-picture", "Grid"));
        ASSERT_TRUE(device.SetNumber(option, value));
        ToolkitImage page = manager.ScanImage().Detach();
        // Put back for the next case, which sets only its own option.
        device.SetNumber(option, 0);

        ASSERT_EQ(ImageType(page), type);
        EXPECT_EQ(GetImageResolutionY(page), 50);
        if (option != std::string("hand-scanner")) {
            EXPECT_EQ(ImageHeight(page), 393); // the whole bed of 200 mm
        }
        // The grid has squares of 10 mm, and begins with a white one.
        ConvertToGrey(page);
        // At 50 dpi a square of 10 mm is 19.7 pixels, so steps of 20 from pixel 10 stay inside:
        // column 7 is sampled at pixel 150, or 76 mm. The page is grey by now, so one byte is one
        // pixel for all types.
        const auto square = [&](int column, int row) { return ImageRow(page, 10 + row * 20)[10 + column * 20]; };
        EXPECT_THAT((std::vector<int>{square(0, 0), square(1, 0), square(0, 9), square(7, 9)}),
                    ElementsAre(255, 0, 0, 255));
    }
}

TEST_F(Sane, AFileArrivesPixelForPixelInOnePassAndInThree)
{
    QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("page.ppm")));
    file.open(QIODevice::WriteOnly);
    // No byte of the pixels is zero, since write() takes the text only up to the first zero.
    file.write("P6\n2 1\n255\n\x10\x20\x30\x40\x50\x60");
    file.close();
    ASSERT_TRUE(manager.ConnectDevice("pnm:0"));
    ASSERT_TRUE(scanners.GetDevice().SetText("filename", file.fileName().toStdString()));
    for (const bool inThree : {false, true}) {
        Apply(ScannerColourMode::Colour, 24, 205);
        scanners.GetDevice().SetNumber("three-pass", inThree);
        const CImage page = manager.ScanImage();
        ASSERT_EQ(page.Width(), 2);
        // The file has red first, the image blue first.
        EXPECT_THAT(std::vector(page.RowPointer(0), page.RowPointer(0) + 6),
                    ElementsAre(0x30, 0x20, 0x10, 0x60, 0x50, 0x40));
        EXPECT_EQ(GetImageResolutionX(page.GetImage()), 210); // as near as 200, and larger
    }
}

TEST_F(Sane, FailuresHaveAReasonAndTheNextScanWorks)
{
    SKIP_WHERE_THREADS_ARE_WATCHED();
    Apply(ScannerColourMode::Greyscale, 8);
    // A jam and missing paper have reasons of their own; the other two statuses share one.
    const std::pair<const char*, const char*> reasons[] = {
        {"SANE_STATUS_JAMMED", "jammed"},
        {"SANE_STATUS_NO_DOCS", "no paper"},
        {"SANE_STATUS_IO_ERROR", "could not be read"},
        {"SANE_STATUS_EOF", "could not be read"},
    };
    for (const auto& [status, reason] : reasons) {
        ASSERT_TRUE(scanners.GetDevice().SetText("read-return-value", status));
        EXPECT_TRUE(manager.ScanImage().IsEmpty());
        EXPECT_FALSE(manager.WasScanCancelled());
        EXPECT_THAT(manager.GetFailureReason().ToStdString(), HasSubstr(reason));
    }
    scanners.GetDevice().SetText("read-return-value", "Default");
    EXPECT_FALSE(manager.ScanImage().IsEmpty());
    EXPECT_TRUE(manager.GetFailureReason().IsEmpty());
}

TEST_F(Sane, OneHandOverServesOneScanWhichCanBeCancelledInMidPage)
{
    SKIP_WHERE_THREADS_ARE_WATCHED();
    Apply(ScannerColourMode::Greyscale, 8, 150);
    CScannerDeviceManagerPimpl& service = scanners.GetService();
    float cancelAt = 40, reached = 0;
    QObject::connect(&service.GetSignals(), &CScannerSignals::progress, [&](bool done, float percent, bool& cancelled) {
        reached = done ? reached : percent;
        cancelled = percent >= cancelAt;
    });
    service.MarshalForThread();
    EXPECT_TRUE(service.Scan().IsEmpty());
    EXPECT_TRUE(service.WasCancelled());
    // The scan stops at the first report from 40 percent on, which must come before 50.
    EXPECT_NEAR(reached, 45, 5);

    cancelAt = 101;
    // Gives nothing without a new MarshalForThread, as the cancelled scan has used up the first
    // one. 101 percent is never reached, so the scan after this runs through.
    EXPECT_TRUE(service.Scan().IsEmpty());
    service.MarshalForThread();
    // 200 mm at 150 dpi make 1181 rows, the whole page.
    EXPECT_EQ(ImageHeight(service.Scan()), 1181);
    EXPECT_FALSE(service.WasCancelled());
}

TEST_F(Sane, OthersThanItsDriversMayStillHaveTheirThreadsCancelledAtOnce)
{
    int type = 0;
    EXPECT_EQ(pthread_setcanceltype(PTHREAD_CANCEL_ASYNCHRONOUS, &type), 0);
    // Puts the old type back and reads the one that was in force, which shows that the first call
    // took effect.
    EXPECT_EQ(pthread_setcanceltype(type, &type), 0);
    EXPECT_EQ(type, PTHREAD_CANCEL_ASYNCHRONOUS);
}

TEST_F(Sane, TheProgressDialogCancelsASlowScan)
{
    SKIP_WHERE_THREADS_ARE_WATCHED();
    Apply(ScannerColourMode::Greyscale, 8, 1200);
    ASSERT_TRUE(scanners.GetDevice().SetNumber("read-limit", 1)); // 89 million reads of one byte
    const WhenModal user([](QWidget& window) { window.close(); });
    EXPECT_TRUE(manager.ScanImage().IsEmpty());
    EXPECT_TRUE(manager.WasScanCancelled());
    // Closing the dialog counts as cancelling, and a cancelled scan is no failure with a reason.
    EXPECT_TRUE(manager.GetFailureReason().IsEmpty());
}

TEST_F(Sane, ADeviceThatIsNotThereLeavesTheConnectedOne)
{
    const QSignalSpy changes(manager.GetSignals(), &CScannerSignals::deviceChanged);
    for (const char* id : {"", "TEST:0", "test:7"})
        EXPECT_FALSE(manager.ConnectDevice(id)) << id;
    EXPECT_EQ(manager.GetConnectedDeviceId(), "test:0");
    EXPECT_TRUE(manager.ConnectDevice("test:0"));
    // Only the connection that succeeded sends the signal, even though it is to the same device.
    EXPECT_EQ(changes.count(), 1);
}

TEST_F(Sane, TwoRequestsForTheListMakeOneRefresh)
{
    QSignalSpy refreshes(manager.GetSignals(), &CScannerSignals::deviceListRefreshed);
    manager.RefreshDeviceList();
    manager.RefreshDeviceList();
    EXPECT_TRUE(manager.IsDeviceListStale());
    // The refresh ends in the event loop, which runs while this waits; until then the list counts
    // as stale.
    ASSERT_TRUE(refreshes.wait(60'000));

    EXPECT_EQ(refreshes.count(), 1);
    EXPECT_FALSE(manager.IsDeviceListStale());
    EXPECT_THAT(manager.GetDeviceList(), testing::Contains(testing::Field(&ScannerDeviceInfo::id, "pnm:0")));
}

TEST(AllowedValues, RequestsAreFittedAndScaled)
{
    const AllowedValues list = {{600, 75, 300, 150}, {}}, range = {{}, {{50, 1200}}};
    // The list need not be sorted. 225 lies midway between 150 and 300 and goes up, while values
    // beyond the ends go to the nearest end.
    for (const auto& [requested, fitted] : {std::pair(50, 75), {200, 150}, {225, 300}, {1200, 600}})
        EXPECT_EQ(FitToAllowedValues(list, requested), fitted);
    EXPECT_EQ(FitToAllowedValues(range, 333), 333);
    EXPECT_EQ(FitToAllowedValues(range, 2000), 1200);
    EXPECT_EQ(FitToAllowedValues({}, 300), std::nullopt);

    // In straight proportion -25 falls on -1.375 and 0 on -0.5. The wanted -1 and 0 show that zero
    // stays zero in a range that is not symmetric.
    EXPECT_EQ(ScaleToRange(-25, {-100, 100}, {-4, 3}), -1);
    EXPECT_EQ(ScaleToRange(0, {-100, 100}, {-4, 3}), 0);
    EXPECT_EQ(ScaleToRange(50, {-100, 100}, {0, 2000}), 1500);
}

} // namespace
} // namespace vx
