/*
 * Puts pages into a page holder, through TIFF files in a temporary folder or directly as images,
 * and compares what it then holds, saves, turns and shows. Pictures mark a set bit with '#'. In
 * the bilevel files a set bit is ink, but inside the holder it is paper, so expected rows look
 * inverted after loading and again after saving. Loading, saving and turning return 0 or ImageOk
 * on success.
 */
#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pictures.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace vx {

using testing::ElementsAre;

class Gear : public testing::Test
{
protected:
    // Must stay declared before path, whose initializer already asks this folder for a file name.
    QTemporaryDir folder;
    const CString path{folder.filePath(QStringLiteral("page.tif"))};
};

TEST_F(Gear, LoadsBilevelPagesWithPaperSet)
{
    ImageList pages(2);
    pages[0] = BilevelPicture({"#.....", "......"});
    pages[1] = GreyPicture({{250, 240, 10, 245}, {250, 130, 240, 245}});
    ASSERT_EQ(WriteImageList(path, pages, TiffLzw), 0);

    CGear gear;
    // Pages are counted from 1 here, so 0 and 3 are both outside this file of two pages.
    ASSERT_EQ(gear.LoadPage(path, 1), 0);
    EXPECT_THAT(RowsOf(gear.GetPage()), ElementsAre(".#####", "######"));
    ASSERT_EQ(gear.LoadPage(path, 2), 0);
    EXPECT_THAT(RowsOf(gear.GetPage()), ElementsAre("##.#", "#.##"));
    int offered = 0;
    // Receives the threshold found for the grey page and returns the one to use. The darkest
    // levels are 10 and 130, and 130 with a margin of 20 gives the 150 offered. Answering 100
    // instead turns the 130 into paper.
    const auto ask = [&](int threshold) {
        offered = threshold;
        return 100;
    };
    ASSERT_EQ(gear.LoadPage(path, 2, ask), 0);
    EXPECT_EQ(offered, 150);
    EXPECT_THAT(RowsOf(gear.GetPage()), ElementsAre("##.#", "####"));

    // Whatever goes wrong, no old page stays.
    EXPECT_EQ(gear.LoadPage(path, 0), ImageFilePageMissing);
    EXPECT_FALSE(gear.HasPixelData());
    EXPECT_EQ(gear.GetDib(), nullptr);
    EXPECT_EQ(gear.LoadPage(path, 3), ImageFilePageMissing);
    // Loads a good page again, so that the next failure has something to clear.
    ASSERT_EQ(gear.LoadPage(path, 1), 0);
    EXPECT_EQ(gear.LoadPage("/no/such/file.tif", 1), ImageFileNotOpened);
    EXPECT_FALSE(gear.HasPixelData());
    EXPECT_EQ(gear.LoadPage("/proc/self/maps", 1), ImageFileNotReadable);
}

TEST_F(Gear, ShowsAFaxAsHighAsItIsOnPaper)
{
    ToolkitImage page = BilevelPicture({"#...", "...."});
    SetImageResolutionX(page, 204);
    SetImageResolutionY(page, 102);
    ASSERT_EQ(WriteTiffImage(path, page, TiffGroup4, false), 0);
    CGear gear;
    ASSERT_EQ(gear.LoadPage(path, 1), 0);
    EXPECT_EQ(gear.GetImageSize().cy, 2);
    // There are half as many dots per inch down as across, so each row has to appear twice: 2 *
    // 204 / 102 = 4 rows.
    gear.MakePixelsSquare();
    EXPECT_THAT(RowsOf(gear.GetPage()), ElementsAre(".###", ".###", "####", "####"));
    EXPECT_EQ(gear.GetDestRect().Height(), 4);
}

TEST_F(Gear, SavesInkAsInk)
{
    CGear gear;
    EXPECT_NE(gear.SaveToFile(path, TiffGroup4, false), 0); // nothing to save
    ASSERT_EQ(gear.SetPageImage(BilevelPicture({"###.", "####"})), ImageOk);
    // Each round appends, the first one to a file that does not exist yet, which makes three pages
    // in the end.
    for (const int type : {0x28, 0x40028, 0}) // the saving dialogs' numbers
        ASSERT_EQ(gear.SaveToFile(path, type, true), 0) << type;
    EXPECT_THAT(RowsOf(gear.GetPage()), ElementsAre("###.", "####"));
    ImageList pages;
    int format = 0;
    ASSERT_EQ(OpenImageFilePages(path, pages, format), 0);
    EXPECT_EQ(format, TiffUncompressed);
    ASSERT_EQ(pages.size(), 3u);
    EXPECT_THAT(RowsOf(pages[2]), ElementsAre("...#", "...."));
}

TEST_F(Gear, MakesBilevelAndTurns)
{
    ToolkitImage grey = GreyPicture(Levels(40, std::vector<int>(40, 240)));
    std::fill_n(ImageRow(grey, 20) + 1, 38, 10);
    ASSERT_EQ(CGear::MakeBilevel(grey, 128), ImageOk);
    CGear gear;
    ASSERT_EQ(gear.SetPageImage(grey), ImageOk);
    ASSERT_EQ(gear.RotatePage(10), ImageOk);
    const Rows rows = RowsOf(gear.GetPage());
    EXPECT_EQ(rows[20][20], '.');
    EXPECT_EQ(rows[0], std::string(40, '#')); // paper in the corners
    // The line ran along row 20. At 17 columns left of the middle it rises by 17 * tan(10°), about
    // 3 rows, to row 17.
    EXPECT_EQ(rows[17][3], '.');              // clockwise: left is up

    ASSERT_EQ(gear.SetPageImage(BilevelPicture({"#.##", "####"})), ImageOk);
    // With true the page takes on the turned size, 2 by 4 here, while the turn by 10 degrees above
    // kept 40 by 40.
    ASSERT_EQ(gear.RotatePage(90, true), ImageOk);
    EXPECT_THAT(RowsOf(gear.GetPage()), ElementsAre("##", "#.", "##", "##"));
    ASSERT_EQ(gear.RotatePage(45, true), ImageOk);
    EXPECT_EQ(RowsOf(gear.GetPage())[0][0], '#');
}

TEST_F(Gear, FitsIntoAnArea)
{
    CGear gear;
    EXPECT_FALSE(gear.FitToWindow({500, 500}));
    // Height comes first, so this page is 1000 wide and 2000 high.
    ToolkitImage page = NewBilevelImage(2000, 1000);
    page.Header().xPixelsPerMeter = 11700;
    InvertImage(page);
    SetImageBits(page, 0, 1000, 1000, 2, false); // a thin line
    ASSERT_EQ(gear.SetPageImage(page), ImageOk);
    EXPECT_EQ(gear.GetResolution(), 297);
    ASSERT_TRUE(gear.FitToWindow({500, 500}));
    // The height decides: 500 / 2000 is a quarter, the width becomes 250, and half of the 250 left
    // over is the margin of 125.
    EXPECT_EQ(gear.GetDestRect(), CRect(125, 0, 375, 500));
    EXPECT_EQ(gear.GetZoom(), 25);

    const ToolkitImage shown = gear.GetDisplayImage();
    ASSERT_EQ(ImageWidth(shown), 250);
    ASSERT_EQ(ImageHeight(shown), 500);
    // The line's two rows shrink to half a row, yet row 1000 / 4 = 250 must be wholly black. Ink
    // is set in the display image.
    EXPECT_EQ(CountBits(ImageRow(shown, 250), 0, 250), 250);
    EXPECT_DOUBLE_EQ(BlackRatio(shown), 1 / 500.0);

    CGear copy;
    ASSERT_EQ(copy.CopyFrom(gear), ImageOk);
    EXPECT_EQ(copy.GetDestRect(), gear.GetDestRect());
    ASSERT_EQ(copy.SetPageImage(CopySubImage(page, 0, 0, 400, 400)), ImageOk);
    // The new page keeps the copied zoom and corner: 400 pixels at a quarter are 100, starting
    // from 125, 0.
    copy.UpdateRects();
    EXPECT_EQ(copy.GetDestRect(), CRect(125, 0, 225, 100));
}

} // namespace vx
