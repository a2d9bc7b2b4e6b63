/*
 * Writes pages to image files and reads them back, checking the results against leptonica and
 * libtiff as well as against the pictures they came from. Files from other writers, with odd
 * layouts or damage, are made on the spot in a temporary folder. Page indexes start at 0 here.
 * Losses that do not stop the reading are announced through the global hooks onRowsLost and
 * onPagesLost, which each test that sets them clears again. Failed writes must leave the old file
 * byte for byte.
 */
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/EngravedPage.h"
#include "ImageEditor/ForeignTiff.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Pictures.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <leptonica/allheaders.h>

#include <sys/resource.h>

#include <csignal>
#include <memory>

namespace vx {

using testing::ElementsAre;

namespace {

// The picture has no symmetry, so a mirrored or turned result cannot pass for the right one, and
// its 20 columns end in the middle of a byte.
const Rows Ink = {
    "#...................", "#...######..........", "#...######..........",
    "....######....######", "..............######", "........#.....######",
};

/// Lets no file of this process grow beyond a size, as on a full disk.
class SmallDisk
{
public:
    explicit SmallDisk(rlim_t size)
    {
        // By default this signal ends the process when a write passes the limit. Ignored, it lets
        // the write fail with an error that the code under test can handle.
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &old);
        // Only the soft limit is lowered. The hard one stays, because an ordinary process could
        // not raise it again afterwards.
        const rlimit small = {size, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~SmallDisk() { setrlimit(RLIMIT_FSIZE, &old); }

private:
    rlimit old;
};

struct PixDeleter
{
    // pixDestroy wants the address of the pointer and sets it to null. Here that is the
    // parameter's own copy.
    void operator()(Pix* pix) const { pixDestroy(&pix); }
};
using PixPointer = std::unique_ptr<Pix, PixDeleter>;

/// The image as the other reader would hold it.
PixPointer PixOf(const ToolkitImage& image)
{
    // leptonica pads its rows to 32-bit words, as bitmaps do, so whole rows can be copied.
    // pixGetWpl counts words and pixGetData points to words, hence no factor of 4 in the offset
    // below.
    PixPointer pix(pixCreate(ImageWidth(image), ImageHeight(image), ImageBitCount(image)));
    for (int y = 0; y < ImageHeight(image); ++y)
        std::memcpy(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()), ImageRow(image, y), image.stride);
    // leptonica keeps the leftmost pixel in the highest bits of each word. On a little-endian
    // machine the copied bytes must be swapped for that; on a big-endian one the call changes
    // nothing.
    pixEndianByteSwap(pix.get());
    return pix;
}

} // namespace

class ImageFiles : public testing::Test
{
protected:
    CString Path(const char* name) const { return CString(folder.filePath(QString::fromUtf8(name))); }
    // A file that cannot be opened yields a text of its own, so that a lost file is not mistaken
    // for an empty one.
    static QByteArray Contents(const CString& path)
    {
        QFile file(path.ToQString());
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("missing");
    }
    // Returns void because ASSERT_TRUE leaves the function by a plain return. A failure here does
    // not stop the calling test.
    static void SetContents(const CString& path, const QByteArray& contents)
    {
        QFile file(path.ToQString());
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(contents) == contents.size());
    }
    // Hidden files count too, so a temporary file left behind by a failed write is noticed.
    int CountFiles() const { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(); }

    QTemporaryDir folder;
};

TEST_F(ImageFiles, PagesAreTheSameInAnotherReader)
{
    const ToolkitImage grey = NewImageFromQImage(DrawEngravedPage());
    ImageList bilevel(2);
    ASSERT_EQ(ThresholdImage(bilevel[0], grey, FindAutoThreshold(grey)), ImageOk);
    SetImageResolutionX(bilevel[0], 300);
    bilevel[1] = BilevelPicture(Ink);
    ImageList greyPages(1);
    ASSERT_EQ(CopyImage(greyPages[0], grey), ImageOk);

    const CString path = Path("pages.tif");
    for (const int format : {TiffUncompressed, TiffGroup4, TiffLzw, TiffPackBits})
        for (const ImageList* pages : {&bilevel, &greyPages}) {
            // Group 4 compression exists for bilevel pages only.
            if (pages == &greyPages && format == TiffGroup4)
                continue;
            ASSERT_EQ(WriteImageList(path, *pages, format), 0) << format;
            for (size_t i = 0; i < pages->size(); ++i) {
                const PixPointer read(pixReadTiff(path, int(i)));
                ASSERT_NE(read, nullptr);
                l_int32 same = 0;
                // The temporary Pix lives until the end of this statement, long enough for the
                // comparison.
                pixEqual(read.get(), PixOf((*pages)[i]).get(), &same);
                EXPECT_TRUE(same) << "format " << format << ", page " << i;
            }
            ImageList back;
            int formatRead = 0;
            ASSERT_EQ(OpenImageFilePages(path, back, formatRead), 0);
            EXPECT_EQ(formatRead, format);
            ASSERT_EQ(back.size(), pages->size());
            // Compares the whole bitmap block and not just the pixels, so the header with its
            // resolution of 300 has to survive as well.
            EXPECT_EQ(back[0].dib, (*pages)[0].dib) << "format " << format;
        }
}

TEST_F(ImageFiles, PagesSayWhoWroteThemWhenAndHowLarge)
{
    ImageList pages(1);
    pages[0] = BilevelPicture(Ink);
    SetImageResolutionX(pages[0], 300);
    // The date in the file has whole seconds only. Without the second taken off, a file written at
    // once could seem older than this moment.
    const QDateTime before = QDateTime::currentDateTime().addSecs(-1);
    ASSERT_EQ(WriteImageList(Path("a.tif"), pages, TiffGroup4), 0);

    TIFF* tiff = TIFFOpen(Path("a.tif"), "r");
    const char *software = "", *date = "";
    float x = 0, y = 0;
    // The texts that come back belong to the open TIFF, so they have to be compared before
    // TIFFClose.
    TIFFGetField(tiff, TIFFTAG_SOFTWARE, &software);
    TIFFGetField(tiff, TIFFTAG_DATETIME, &date);
    TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &x);
    TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &y);
    EXPECT_STREQ(software, "KOBEL");
    const QDateTime written = QDateTime::fromString(QString::fromUtf8(date), QStringLiteral("yyyy:MM:dd HH:mm:ss"));
    EXPECT_TRUE(before <= written && written <= QDateTime::currentDateTime()) << date;
    EXPECT_EQ(x, 300);
    // No vertical resolution was set, so the usual 200 is expected.
    EXPECT_EQ(y, 200);
    TIFFClose(tiff);
}

TEST_F(ImageFiles, ForeignTiffsShowBlackInkOnWhite)
{
    for (const ForeignTiff& page : ReadableTiffs) {
        WriteForeignTiff(Path("foreign.tif"), page, Ink);
        ToolkitImage image;
        ASSERT_EQ(OpenImageFilePage(Path("foreign.tif"), 0, image), 0) << page.name;
        // Whatever kind the page was stored as, dark must end up as set bits after this step, even
        // where the file counts 0 as white.
        ASSERT_EQ(ConvertToBilevel(image, 128), ImageOk) << page.name;
        EXPECT_EQ(RowsOf(image), Ink) << page.name;
    }
}

TEST_F(ImageFiles, ColoursKeepTheirPlaces)
{
    // The samples lie either pixel by pixel or in a plane for each colour. All six values differ,
    // so a swapped or misplaced colour shows.
    for (const int planar : {PLANARCONFIG_CONTIG, PLANARCONFIG_SEPARATE}) {
        WriteForeignTiff(Path("rgb.tif"),
                         {"", 8, PHOTOMETRIC_RGB, {1, 2, 3}, {250, 240, 230}, COMPRESSION_NONE, planar}, {"#."});
        ToolkitImage image;
        ASSERT_EQ(OpenImageFilePage(Path("rgb.tif"), 0, image), 0);
        EXPECT_EQ(std::vector<int>(ImageRow(image, 0), ImageRow(image, 0) + 6),
                  (std::vector<int>{3, 2, 1, 230, 240, 250})); // blue first
    }
}

TEST_F(ImageFiles, RefusesKindsThatItCannotRead)
{
    const ForeignTiff good = ReadableTiffs[0];
    ForeignTiff tiled = {"tiled", 8, PHOTOMETRIC_MINISBLACK, {0}, {255}};
    tiled.tiled = true;
    const ForeignTiff refused[] = {
        tiled,
        {"16 bits", 16, PHOTOMETRIC_MINISBLACK, {0}, {65535}},
        {"1 bit in 4 samples", 1, PHOTOMETRIC_RGB, {0, 0, 0, 0}, {1, 1, 1, 1}},
        {"5 samples", 8, PHOTOMETRIC_RGB, {0, 0, 0, 0, 0}, {1, 1, 1, 1, 1}},
        {"printing colours", 8, PHOTOMETRIC_SEPARATED, {0, 0, 0, 255}, {0, 0, 0, 0}},
        {"coarse colours", 8, PHOTOMETRIC_YCBCR, {0, 0, 0}, {255, 128, 128}},
    };
    for (const ForeignTiff& page : refused) {
        const CString path = Path("refused.tif");
        TIFF* tiff = TIFFOpen(path, "w");
        // A readable page goes first. Reading all pages or counting them must still fail as a
        // whole and hand out no pages, while page 0 can be read alone.
        AddForeignPage(tiff, good, Ink);
        AddForeignPage(tiff, page, Ink);
        TIFFClose(tiff);

        ImageList pages;
        ToolkitImage image;
        int format = 0, count = 0;
        EXPECT_EQ(OpenImageFilePages(path, pages, format), ImageFileNotReadable) << page.name;
        EXPECT_TRUE(pages.empty()) << page.name;
        EXPECT_EQ(GetImageFilePageCount(path, count), ImageFileNotReadable) << page.name;
        EXPECT_EQ(OpenImageFilePage(path, 1, image), ImageFileNotReadable) << page.name;
        EXPECT_TRUE(image.IsEmpty()) << page.name;
        EXPECT_EQ(OpenImageFilePage(path, 0, image), 0) << page.name;
    }
}

TEST_F(ImageFiles, PagesAreTurnedAsTheirFileSays)
{
    const Rows page = {"##.", "..."};
    // What the file holds for each orientation so that the page shown is the same. For
    // ORIENTATION_RIGHTTOP the first stored row is the page's right column, read from the top:
    // "..", then "#." for the middle and "#." for the left.
    const std::pair<int, Rows> stored[] = {
        {ORIENTATION_TOPRIGHT, {".##", "..."}},     {ORIENTATION_BOTRIGHT, {"...", ".##"}},
        {ORIENTATION_LEFTTOP, {"#.", "#.", ".."}},  {ORIENTATION_RIGHTTOP, {"..", "#.", "#."}},
        {ORIENTATION_RIGHTBOT, {"..", ".#", ".#"}}, {ORIENTATION_LEFTBOT, {".#", ".#", ".."}},
    };
    // One kind has eight pixels to a byte, the other three bytes to a pixel, so both ways of
    // moving pixels are covered. The loop takes a copy because the list's elements are constant
    // and the orientation changes.
    for (ForeignTiff kind : {ForeignTiff{"", 1, PHOTOMETRIC_MINISWHITE, {1}, {0}},
                             ForeignTiff{"", 8, PHOTOMETRIC_RGB, {0, 0, 0}, {255, 255, 255}}})
        for (const auto& [orientation, rows] : stored) {
            kind.orientation = orientation;
            WriteForeignTiff(Path("turned.tif"), kind, rows);
            ToolkitImage image;
            ASSERT_EQ(OpenImageFilePage(Path("turned.tif"), 0, image), 0);
            ConvertToBilevel(image, 128);
            EXPECT_EQ(RowsOf(image), page) << "orientation " << orientation << ", " << kind.bits << " bits";
        }
}

TEST_F(ImageFiles, TransparentBitmapsLieOnWhite)
{
    // With an opaque first pixel, the transparent second one turns white, 255. If the alpha is 0
    // everywhere it is disregarded, and the levels 0 and 100 stay as stored.
    for (const auto& [inkAlpha, levels] : {std::pair(255, Levels{{0, 255}}), {0, {{0, 100}}}}) {
        ToolkitImage stored;
        CreateImage(stored, 1, 2, PixelType::Rgba);
        const uint8_t pixels[] = {0, 0, 0, uint8_t(inkAlpha), 100, 100, 100, 0};
        std::copy_n(pixels, sizeof pixels, ImageRow(stored, 0));
        ToolkitImage image = ImageFromDibBlock(stored.dib.data(), stored.dib.size());
        ConvertToGrey(image);
        EXPECT_EQ(LevelsOf(image), levels);
    }
}

TEST_F(ImageFiles, DamagedRowsAreWhite)
{
    const CString path = Path("damaged.tif");
    // A strip for each row; each strip holds its 20 bytes as they are.
    const ForeignTiff grey = {"", 8, PHOTOMETRIC_MINISBLACK, {10}, {250}, COMPRESSION_NONE, PLANARCONFIG_CONTIG, 1};
    WriteForeignTiff(path, grey, Ink);
    uint64_t* offsets = nullptr;
    TIFF* tiff = TIFFOpen(path, "r");
    ASSERT_EQ(TIFFGetField(tiff, TIFFTAG_STRIPOFFSETS, &offsets), 1);
    // The array belongs to the open TIFF, so it is copied before the file is closed.
    const std::vector<uint64_t> strips(offsets, offsets + Ink.size());
    TIFFClose(tiff);

    // Makes the file point to a place behind its end for one strip. The two low bytes of the
    // strip's offset are sought from the back, because libtiff writes its directory after the
    // pixels. They become 0xFFFF, 65535, far beyond this small file. Offsets must therefore fit
    // into 16 bits.
    const auto misplace = [&](size_t strip) {
        QByteArray contents = Contents(path);
        const auto old = uint16_t(strips[strip]);
        const int place = contents.lastIndexOf(QByteArray(reinterpret_cast<const char*>(&old), 2));
        ASSERT_GT(place, 0);
        contents.replace(place, 2, "\xFF\xFF");
        SetContents(path, contents);
    };
    misplace(1);
    // Static, so that the lambda can count without capturing anything.
    static int reports = 0;
    onRowsLost = [](const CString&, int) { ++reports; };
    ToolkitImage image;
    ASSERT_EQ(OpenImageFilePage(path, 0, image), 0);
    onRowsLost = nullptr;
    EXPECT_EQ(reports, 1);
    // Only the row of the lost strip is white. The next row still has its ink, 10 in column 4.
    EXPECT_EQ(LevelsOf(image)[1], std::vector<int>(20, 255));
    EXPECT_EQ(LevelsOf(image)[2][4], 10);

    // Together with strip 1, four of the six rows are now gone, which is too much for the page to
    // be accepted.
    for (const size_t strip : {0, 2, 3})
        misplace(strip);
    EXPECT_EQ(OpenImageFilePage(path, 0, image), ImageFileNotReadable);
}

TEST_F(ImageFiles, DamageInsideAFaxPageIsReported)
{
    Rows rows;
    // The four runs add up to 100 pixels in each row, since the last one takes back what y % 7 and
    // y % 11 added. The edges move from row to row, which gives the compression something to
    // store.
    for (size_t y = 0; y < 400; ++y)
        rows.push_back(std::string(10 + y % 7, '#') + std::string(20 + y % 11, '.') + std::string(30, '#') +
                       std::string(40 - y % 7 - y % 11, '.'));
    const CString path = Path("fax.tif");
    ASSERT_EQ(WriteTiffImage(path, BilevelPicture(rows), TiffGroup4, false), 0);
    static int reports = 0;
    onRowsLost = [](const CString&, int) { ++reports; };
    ToolkitImage image;
    EXPECT_EQ(OpenImageFilePage(path, 0, image), 0);
    EXPECT_EQ(reports, 0);
    QByteArray contents = Contents(path);
    // Forty zero bytes a third of the way into the file spoil the compressed data but leave its
    // size, so the page still opens and one report is due.
    SetContents(path, contents.replace(contents.size() / 3, 40, QByteArray(40, '\0')));
    EXPECT_EQ(OpenImageFilePage(path, 0, image), 0);
    EXPECT_EQ(reports, 1);
    onRowsLost = nullptr;
}

TEST_F(ImageFiles, PagesThatHalfACopyLacksAreReported)
{
    const CString path = Path("half.tif");
    ASSERT_EQ(WriteTiffImage(path, BilevelPicture({"#"}), TiffUncompressed, false), 0);
    const int sizeOfFirst = Contents(path).size();
    ASSERT_EQ(WriteTiffImage(path, BilevelPicture({"##"}), TiffUncompressed, true), 0);
    static std::vector<int> lastPages;
    onPagesLost = [](const CString&, int page) { lastPages.push_back(page); };
    int count = 0;
    EXPECT_TRUE(GetImageFilePageCount(path, count) == 0 && count == 2 && lastPages.empty());
    // Cuts the file back to its first page, while that page's directory still names the place of a
    // second one.
    SetContents(path, Contents(path).left(sizeOfFirst));
    EXPECT_TRUE(GetImageFilePageCount(path, count) == 0 && count == 1);
    // The hook gets the index of the last page that can be read, 0 here.
    EXPECT_EQ(lastPages, std::vector<int>{0});
    onPagesLost = nullptr;
}

TEST_F(ImageFiles, ResolutionsAreSane)
{
    // 118.11 dots per centimetre times 2.54 are 300 per inch. Without a unit the two numbers give
    // only a proportion, so 1 to 2 becomes 300 to 600. If one value is absurd, both are replaced
    // by 200.
    const struct
    {
        const char* name;
        int unit;
        float x, y;
        int dpiX, dpiY;
    } cases[] = {
        {"inch", RESUNIT_INCH, 300, 150, 300, 150},
        {"centimetre", RESUNIT_CENTIMETER, 118.11f, 118.11f, 300, 300},
        {"proportion only", RESUNIT_NONE, 1, 2, 300, 600},
        {"none", 0, 0, 0, 200, 200},
        {"proportion missing", RESUNIT_NONE, 0, 0, 200, 200},
        {"absurd", RESUNIT_INCH, 1, 4e9f, 200, 200},
    };
    for (const auto& [name, unit, x, y, dpiX, dpiY] : cases) {
        TIFF* tiff = TIFFOpen(Path("resolution.tif"), "w");
        // RESUNIT_NONE is 1, so 0 can mean that the tag is not written at all. The same holds for
        // the resolutions below.
        if (unit != 0)
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, unit);
        if (x > 0) {
            // These values pass through a variable argument list, where a floating-point number
            // travels as a double.
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, double(x));
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, double(y));
        }
        AddForeignPage(tiff, ReadableTiffs[0], {std::string(2400, '#')});
        TIFFClose(tiff);
        ToolkitImage image;
        ASSERT_EQ(OpenImageFilePage(Path("resolution.tif"), 0, image), 0) << name;
        EXPECT_EQ(GetImageResolutionX(image), dpiX) << name;
        EXPECT_EQ(GetImageResolutionY(image), dpiY) << name;
    }
}

TEST_F(ImageFiles, PagesAreReadAndAddedOneByOne)
{
    const CString path = Path("growing.tif");
    const ToolkitImage grey = GreyPicture({{1, 2, 3}});
    ASSERT_EQ(WriteTiffImage(path, grey, TiffLzw, true), 0); // there is no file yet
    // The page with index i + 1 is i + 1 pixels wide, so further down a width tells which page was
    // read.
    for (int i = 0; i < 3; ++i)
        ASSERT_EQ(WriteTiffImage(path, BilevelPicture({std::string(i + 1, '#')}), 0x40028, true), 0);

    int count = 0;
    ASSERT_EQ(GetImageFilePageCount(path, count), 0);
    EXPECT_EQ(count, 4);
    ToolkitImage page;
    ASSERT_EQ(OpenImageFilePage(path, 2, page), 0);
    EXPECT_THAT(RowsOf(page), ElementsAre("##"));
    ASSERT_EQ(OpenImageFilePage(path, 0, page), 0);
    EXPECT_THAT(LevelsOf(page), ElementsAre(ElementsAre(1, 2, 3)));
    // 70000 does not fit into 16 bits, so it also covers an index that is too large for a narrow
    // type.
    for (const int index : {-1, 4, 70000})
        EXPECT_EQ(OpenImageFilePage(path, index, page), ImageFilePageMissing) << index;
    EXPECT_EQ(OpenImageFilePage(Path("missing.tif"), 0, page), ImageFileNotOpened);

    ImageFile file(path);
    // One open file gives its pages in any order. A missing page leaves the image empty, with
    // width 0, and does not hinder the read after it.
    for (const int index : {3, 1, 4, 2}) {
        ASSERT_EQ(file.ReadPage(index, page), index == 4 ? ImageFilePageMissing : 0);
        EXPECT_EQ(ImageWidth(page), index == 4 ? 0 : index);
    }
    EXPECT_TRUE(file.IsCurrent());
    // Replaces the file under the object that still has it open, which must then notice that it is
    // out of date.
    ASSERT_EQ(WriteTiffImage(path, grey, TiffUncompressed, false), 0);
    EXPECT_FALSE(file.IsCurrent());
    ASSERT_EQ(GetImageFilePageCount(path, count), 0);
    EXPECT_EQ(count, 1);
}

TEST_F(ImageFiles, FailedWritesLeaveTheOldFile)
{
    ImageList bilevelAndGrey(2), colour(1), noise(1);
    bilevelAndGrey[0] = BilevelPicture(Ink);
    bilevelAndGrey[1] = GreyPicture({{1, 2, 3}});
    ASSERT_EQ(CreateImage(colour[0], 3, 3, PixelType::Rgb), ImageOk);
    noise[0] = NewBilevelImage(800, 800);
    // The pattern is irregular so that compression cannot bring its 80000 bytes below the limit of
    // 50000. The square overflows for large i, which for unsigned numbers just wraps around.
    for (unsigned i = 0; i < 100 * 800; ++i)
        ImageBits(noise[0])[i] = uint8_t(i * i >> 3);

    const CString path = Path("old.tif");
    ASSERT_EQ(WriteImageList(path, bilevelAndGrey, TiffLzw), 0);
    const QByteArray old = Contents(path);
    {
        // The limit holds for the whole process, so it lasts for this block only.
        const SmallDisk disk(50000);
        for (const int format : {int(TiffUncompressed), int(TiffGroup4), int(BmpFormat)}) {
            EXPECT_EQ(WriteImageList(path, noise, format), ImageWriteFailed) << format;
            EXPECT_EQ(Contents(path), old) << format;
        }
        EXPECT_EQ(WriteTiffImage(path, noise[0], TiffUncompressed, true), ImageWriteFailed);
    }
    EXPECT_EQ(WriteImageList(path, bilevelAndGrey, TiffGroup4), ImageNotSupported); // its second page is grey
    EXPECT_EQ(WriteImageList(path, colour, TiffLzw), ImageNotSupported);
    EXPECT_EQ(WriteImageList(path, bilevelAndGrey, 2), ImageNotSupported);
    EXPECT_EQ(Contents(path), old);
    EXPECT_EQ(CountFiles(), 1) << "something was left beside it";
    EXPECT_EQ(WriteImageList(Path("no/such/folder.tif"), bilevelAndGrey, TiffLzw), ImageFileNotCreated);

    // What is no TIFF file is not overwritten by adding a page.
    SetContents(path, "my diary");
    // Adding needs a TIFF to add to, and other contents are refused before anything is written
    // over them.
    EXPECT_EQ(WriteTiffImage(path, bilevelAndGrey[0], TiffGroup4, true), ImageWriteFailed);
    EXPECT_EQ(Contents(path), QByteArray("my diary"));
}

} // namespace vx
