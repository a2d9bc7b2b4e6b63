/*
 * Checks reading and writing BMP files and turning clipboard bitmaps and Qt images into a
 * ToolkitImage. Files are put together byte by byte from a short description, written to a
 * temporary folder and opened through the same functions as a user's files. Results are mostly
 * compared as rows of text after a conversion to bilevel, where # is ink and a dot is paper. The
 * damaged files start from one readable file in which a single value is overwritten, so that a
 * refusal can be put down to that value.
 */
#include "ImageEditor/BmpFile.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pictures.h"

#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace vx {

using testing::ElementsAre;

namespace {

struct ForeignBmp
{
    const char* name;
    int bitCount;
    std::vector<uint8_t> palette; // blue, green, red, 0
    std::vector<uint8_t> row;     // of two pixels, ink and paper
    uint32_t headerSize = 40;
};

template <class T>
void Put(QByteArray& bytes, T value)
{
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// The bitmap is built before the file header, because the file size and the pixel offset written
// there depend on how long the info header and the palette came out.
QByteArray BmpBytes(const ForeignBmp& bmp)
{
    DibHeader header;
    header.headerSize = bmp.headerSize;
    header.width = 2;
    header.height = 1;
    header.bitCount = uint16_t(bmp.bitCount);
    header.colorsUsed = uint32_t(bmp.palette.size() / 4);
    QByteArray bitmap;
    Put(bitmap, header);
    // A newer header is longer than DibHeader. The extra bytes are sevens, so a reader that takes
    // them for palette or pixels gets a wrong picture.
    bitmap.append(int(bmp.headerSize - sizeof header), '\7');
    bitmap.append(reinterpret_cast<const char*>(bmp.palette.data()), int(bmp.palette.size()));
    const uint32_t bitsOffset = 14 + uint32_t(bitmap.size());
    bitmap.append(reinterpret_cast<const char*>(bmp.row.data()), int(bmp.row.size()));
    // A BMP row takes a multiple of 4 bytes: the 6 bytes of two 24-bit pixels get 2 more. The
    // outer remainder keeps a row of 4 or 8 bytes from getting 4 needless ones.
    bitmap.append((4 - int(bmp.row.size()) % 4) % 4, '\0');
    QByteArray file = "BM";
    Put(file, uint32_t(14 + bitmap.size()));
    Put(file, uint32_t(0));
    Put(file, bitsOffset);
    return file + bitmap;
}

} // namespace

class BmpFile : public testing::Test
{
protected:
    // Each call writes over the same file, so a path from an earlier call leads to the new
    // contents. The QFile closes as the function returns, which puts the data on disk before the
    // caller opens the path.
    CString PathTo(const QByteArray& contents) const
    {
        QFile file(folder.filePath(QStringLiteral("picture.bmp")));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(contents) == contents.size());
        return file.fileName();
    }

    QTemporaryDir folder;
};

TEST_F(BmpFile, ForeignPicturesShowBlackInkOnWhite)
{
    const std::vector<uint8_t> blackWhite = {0, 0, 0, 0, 255, 255, 255, 0}, whiteBlack = {255, 255, 255, 0, 0, 0, 0, 0};
    std::vector<uint8_t> sixteen(64, 90), ramp, reversedRamp;
    // The upper half of a byte is the left pixel: 0x65 gives colour 6, black, and then colour 5,
    // white.
    std::copy_n(whiteBlack.begin(), 8, sixteen.begin() + 4 * 5); // colours 5 and 6
    for (int i = 0; i < 256; ++i) {
        ramp.insert(ramp.end(), 4, uint8_t(i));
        reversedRamp.insert(reversedRamp.end(), 4, uint8_t(255 - i));
    }
    // Pixels of 16 bits are stored low byte first: 0x0842 has 2 of 31 in each colour, nearly
    // black, and 0x7FFF has 31 in each, white.
    const ForeignBmp pictures[] = {
        {"black is zero", 1, blackWhite, {0x40}},
        {"white is zero", 1, whiteBlack, {0x80}},
        {"16 colours", 4, sixteen, {0x65}},
        {"grey", 8, ramp, {5, 250}},
        {"negative grey", 8, reversedRamp, {250, 5}},
        {"three colours", 8, {90, 90, 90, 0, 255, 255, 255, 0, 0, 0, 0, 0}, {2, 1}},
        {"grey without palette", 8, {}, {5, 250}},
        {"5 bits for each colour", 16, {}, {0x42, 0x08, 0xFF, 0x7F}},
        {"24 bits", 24, {}, {10, 20, 30, 250, 240, 230}},
        {"32 bits", 32, {}, {10, 20, 30, 0, 250, 240, 230, 0}},
        {"newer header", 24, {}, {10, 20, 30, 250, 240, 230}, 124},
    };
    for (const ForeignBmp& picture : pictures) {
        ToolkitImage image;
        ASSERT_EQ(OpenImageFilePage(PathTo(BmpBytes(picture)), 0, image), 0) << picture.name;
        EXPECT_EQ(GetImageResolutionX(image), 200) << picture.name; // the header says 0
        ASSERT_EQ(ConvertToBilevel(image, 128), ImageOk);
        EXPECT_THAT(RowsOf(image), ElementsAre("#.")) << picture.name;
    }
}

TEST_F(BmpFile, RefusesDamagedHeaders)
{
    // This makes 14 + 40 + 1024 + 4 = 1082 bytes, with the pixels at 1078.
    const QByteArray good = BmpBytes({"", 8, std::vector<uint8_t>(1024, 9), {1, 2}});
    const struct
    {
        const char* name;
        // Offset in the file: 2 is the file size, 10 the start of the pixels, 14 the header size,
        // 18 the width, 22 the height, 28 the bit count and 30 the compression.
        int place;
        int32_t value;
        int error;
    } cases[] = {
        {"as it should be", 2, 14, 0},
        {"longer than the file", 2, 100000, ImageFileNotReadable},
        {"pixels within the header", 10, 20, ImageFileNotReadable},
        {"pixels before the file", 10, -40, ImageFileNotReadable},
        {"pixels at the end of the file", 10, good.size(), ImageFileNotReadable},
        {"tiny header", 14, 12, ImageFileNotReadable},
        {"endless header", 14, -1, ImageFileNotReadable},
        {"wider than its pixels", 18, 1000, ImageFileNotReadable},
        {"width and height too large together", 18, 0x7FFFFFFF, ImageFileNotReadable},
        {"top row first", 22, -1, ImageFileNotReadable},
        {"2 bits per pixel", 28, 2, ImageFileNotReadable},
        {"compressed", 30, 1, ImageFileCompressedBmp},
    };
    for (const auto& [name, place, value, error] : cases) {
        QByteArray contents = good;
        // Four bytes are replaced even for the bit count, which has only two. The others are the
        // low half of the compression, which the value 2 leaves at 0.
        std::memcpy(contents.data() + place, &value, sizeof value);
        const CString path = PathTo(contents);
        ToolkitImage image;
        int count = 7;
        EXPECT_EQ(OpenImageFilePage(path, 0, image), error) << name;
        EXPECT_EQ(image.IsEmpty(), error != 0) << name;
        EXPECT_EQ(GetImageFilePageCount(path, count), error) << name;
        EXPECT_EQ(count, error == 0) << name;
    }
}

TEST_F(BmpFile, WrittenPicturesComeBackAndOpenElsewhere)
{
    ImageList pages(2);
    pages[0] = BilevelPicture({"#..#.....#", ".#........"});
    pages[0].Header().xPixelsPerMeter = 11811;
    const CString path = PathTo({});
    ASSERT_EQ(WriteImageList(path, pages, BmpFormat), 0); // its first page
    ImageList back;
    int format = 0;
    ASSERT_EQ(OpenImageFilePages(path, back, format), 0);
    EXPECT_EQ(format, BmpFormat);
    ASSERT_EQ(back.size(), 1u);
    EXPECT_EQ(back[0].dib, pages[0].dib);
    const QImage elsewhere(path.ToQString());
    EXPECT_EQ(elsewhere.pixelColor(9, 0), QColor(Qt::black));
    EXPECT_EQ(elsewhere.pixelColor(9, 1), QColor(Qt::white));

    // Two samples of 8 bits are no 16-bit colours.
    ASSERT_EQ(CreateImage(pages[0], 1, 1, PixelType::GreyAndOne), ImageOk);
    ImageRow(pages[0], 0)[0] = 100;
    ASSERT_EQ(WriteImageList(path, pages, BmpFormat), 0);
    EXPECT_EQ(QImage(path.ToQString()).pixelColor(0, 0), QColor(100, 100, 100));
}

TEST(DibConversion, TakesClipboardBitmaps)
{
    const QByteArray file = BmpBytes({"", 1, {0, 0, 0, 0, 255, 255, 255, 0}, {0x40}});
    // A bitmap on the clipboard has no file header, so the 14 bytes before the info header go.
    QByteArray block = file.mid(14);
    reinterpret_cast<DibHeader*>(block.data())->xPixelsPerMeter = 11811;
    const auto convert = [&](int size) {
        return ImageFromDibBlock(reinterpret_cast<const uint8_t*>(block.constData()), size_t(size));
    };
    const ToolkitImage image = convert(block.size());
    EXPECT_THAT(RowsOf(image), ElementsAre("#."));
    EXPECT_EQ(GetImageResolutionX(image), 300);
    // The block has 40 + 8 + 4 = 52 bytes. Even 51 are refused, though only padding is lost.
    for (int size = 0; size < block.size(); ++size)
        EXPECT_TRUE(convert(size).IsEmpty()) << size;

    // Only the header is passed, so the palette and the pixels must lie right behind it in memory.
    const ToolkitImage copy = DibToImage(image.Header());
    EXPECT_EQ(copy.dib, image.dib);
    EXPECT_THAT(RowsOf(copy), ElementsAre("#."));
}

TEST(DibConversion, TakesQtImagesOfEveryFormat)
{
    for (int format = QImage::Format_Mono; format < QImage::NImageFormats; ++format) {
        // With nine pixels a row of a one-bit format needs a second byte, and the black pixel at 8
        // lies in it.
        QImage picture(9, 2, QImage::Format_RGB32);
        picture.fill(Qt::white);
        picture.setPixelColor(1, 0, Qt::black);
        picture.setPixelColor(8, 1, Qt::black);
        picture.setDotsPerMeterX(11811);
        picture = picture.convertToFormat(QImage::Format(format));
        if (format == QImage::Format_Alpha8)
            continue; // has no colours
        ToolkitImage image = NewImageFromQImage(picture);
        ASSERT_FALSE(image.IsEmpty()) << format;
        EXPECT_EQ(image.Header().xPixelsPerMeter, 11811);
        ASSERT_EQ(ConvertToBilevel(image, 128), ImageOk);
        EXPECT_THAT(RowsOf(image), ElementsAre(".#.......", "........#")) << format;
    }
    EXPECT_TRUE(NewImageFromQImage({}).IsEmpty());
}

} // namespace vx
