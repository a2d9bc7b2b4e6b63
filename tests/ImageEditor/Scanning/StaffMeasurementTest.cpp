/*
 * Draws staves at known angles and spacings and checks that measuring finds them again, on bilevel
 * pages and on small grey previews. MeasureStaffLines gives the correcting angle and the spacing,
 * from which SuggestScanResolution derives a resolution; MeasureFaintStaves works on grey pixels
 * and gives nothing for a blank page. In the bilevel pages set bits are paper.
 */
#include "ImageEditor/Scanning/StaffMeasurement.h"

#include "ImageEditor/BitRow.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/Scanning/FaintStaves.h"
#include "ImageEditor/Scanning/StavesPage.h"

#include <gtest/gtest.h>

#include <tuple>

namespace vx {
namespace {

ToolkitImage AsScanned(const QImage& picture)
{
    ToolkitImage page = NewImageFromQImage(picture);
    CGear::MakeBilevel(page, 128);
    SetImageResolutionFromFile(page, 300, 300);
    return page;
}

/// The share of ink in the darkest row of the middle half of the page: nearly 1 where a staff line is level.
double InkOfDarkestRow(const ToolkitImage& page)
{
    // The staves reach from 1/12 to 11/12 of the width, so a level line fills this middle half.
    const int left = ImageWidth(page) / 4, width = ImageWidth(page) / 2;
    int leastPaper = width;
    for (int y = 0; y < ImageHeight(page); ++y)
        leastPaper = std::min(leastPaper, CountBits(ImageRow(page, y), left, left + width));
    return 1 - double(leastPaper) / width;
}

TEST(StaffMeasurement, FindsAngleAndResolutionOfPagesThatLieAskew)
{
    // The suggestion would make the spacing about 23 pixels: 300 * 23 / 12 is 575, given as 570.
    const std::pair<int, int> resolutionsOfSpacings[] = {{12, 570}, {23, 300}, {40, 170}};
    for (const auto& [spacing, resolution] : resolutionsOfSpacings)
        for (const double degrees : {-3., -1.7, -0.4, 0., 0.8, 2.2, 3.}) {
            SCOPED_TRACE(testing::Message() << spacing << " pixels, " << degrees << " degrees");
            ToolkitImage page = AsScanned(DrawStaves({1600, 1400}, spacing, degrees));
            int measured = 0;
            const double correction = MeasureStaffLines(page, measured);
            EXPECT_NEAR(correction, -degrees, 0.2);
            EXPECT_EQ(measured, spacing);
            EXPECT_EQ(SuggestScanResolution(page, measured), resolution);

            ShearRotate(page, correction);
            EXPECT_GT(InkOfDarkestRow(page), 0.75);
        }
}

TEST(StaffMeasurement, FindsLinesThatAreThinnerThanAPixelOfThePreview)
{
    for (const auto& [spacing, degrees, isNegative] : {std::tuple(5, -3., false), {7, 0.6, false}, {8, 2., true}}) {
        SCOPED_TRACE(testing::Message() << spacing << " pixels");
        // Drawn four times as large and then shrunk: at a spacing of 5 the line is 2.5 pixels
        // thick here and 0.6 in the preview.
        const QImage sheet = DrawStaves({3200, 2400}, 4 * spacing, degrees);
        ToolkitImage preview = NewImageFromQImage(sheet.scaledToWidth(800, Qt::SmoothTransformation));
        ConvertToGrey(preview);
        if (isNegative)
            InvertImage(preview);
        const StaffGeometry staves = MeasureFaintStaves(preview).value_or(StaffGeometry());
        EXPECT_NEAR(staves.deskewAngle, -degrees, 0.2);
        EXPECT_EQ(staves.spacing, spacing);
    }
    // Too small for DrawStaves to put a staff on, so both pages are blank.
    for (const QSize size : {QSize(1, 1), QSize(800, 60)}) {
        ToolkitImage blank = NewImageFromQImage(DrawStaves(size, 8, 0));
        ConvertToGrey(blank);
        EXPECT_FALSE(MeasureFaintStaves(blank));
    }
}

TEST(StaffMeasurement, KeepsSuggestionsWithinWhatCanBeChosen)
{
    const ToolkitImage page = AsScanned(DrawStaves({40, 40}, 8, 0));
    // Spacings from 19 to 27 keep the page's 300, though 23 pixels would ask for about 360 and 250
    // at the ends. 5 and 50 stop at the limits 600 and 150, and 0 leaves 300.
    const std::pair<int, int> resolutionsOfSpacings[] = {{0, 300},  {5, 600},  {15, 460}, {18, 380},
                                                         {19, 300}, {27, 300}, {28, 240}, {50, 150}};
    for (const auto& [spacing, resolution] : resolutionsOfSpacings)
        EXPECT_EQ(SuggestScanResolution(page, spacing), resolution) << spacing;
}

TEST(StaffMeasurement, PagesWithoutStavesHaveNoAngle)
{
    for (const QSize size : {QSize(1, 1), QSize(900, 3), QSize(30, 900), QSize(900, 5000)})
        for (const int rowsPerLine : {0, 2, 400}) {
            ToolkitImage page = NewBilevelImage(size.height(), size.width());
            // All paper to begin with; the rows cleared below are ink.
            SetImageBits(page, 0, 0, size.width(), size.height(), true);
            for (int y = 0; rowsPerLine > 0 && y < size.height(); y += rowsPerLine)
                SetImageBits(page, 0, y, size.width(), 1, false);
            // Starts as a value that no spacing has, so the function must write its result even
            // without staves.
            int spacing = -1;
            EXPECT_NEAR(MeasureStaffLines(page, spacing), 0, 1e-9);
            EXPECT_TRUE(spacing == 0 || spacing == rowsPerLine) << spacing;
        }
}

} // namespace
} // namespace vx
