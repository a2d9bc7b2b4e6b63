/*
 * Builds bitmaps from raw one-bit and grey bytes, reads their pixels back through Qt and compares
 * them with values worked out by hand or by a slow reference loop. It also covers turning a bitmap
 * into an ink mask and back, copying it out as device-independent bits, and refusing sizes that do
 * not match the buffer. Much depends on the row layout: one-bit rows and the rows for scaling are
 * padded to four bytes and start with the lowest, while CreateFromGray8 takes rows without padding
 * from the top.
 */
#include "Framework/GDI/Bitmap.h"

#include "Framework/GuiTest.h"

#include <cstring>

namespace vx {

class BitmapTest : public GuiTest
{
protected:
    // The bitmap must hold a pixmap already. One common format lets opaque bitmaps and masks be
    // compared by the same kind of number.
    static QImage GetImage(const CBitmap& bitmap)
    {
        return bitmap.GetPixmap()->toImage().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    }
    static QRgb GetPixel(const CBitmap& bitmap, int x, int y) { return GetImage(bitmap).pixel(x, y); }
};

/// 9 pixels a row need two of the row's four bytes; the lowest row comes first.
TEST_F(BitmapTest, OneBitMakesOnePixel)
{
    // The upper row is the second group: its 0x80 in the second byte sets pixel 8. The 0x80 that
    // comes first sets pixel 0 of the lower row. The 0xFF bytes are padding and must not show.
    const uint8_t bits[] = {0x80, 0x00, 0xFF, 0xFF, 0x00, 0x80, 0xFF, 0xFF};
    struct Case
    {
        bool transparent;
        bool invert;
        QRgb set;
        QRgb clear;
    };
    for (const Case& test : {Case{false, false, 0xFF000000, 0xFFFFFFFF}, Case{false, true, 0xFFFFFFFF, 0xFF000000},
                             Case{true, false, 0xFF000000, 0}, Case{true, true, 0, 0xFF000000}}) {
        CBitmap bitmap;
        ASSERT_TRUE(bitmap.CreateFromBits1(9, 2, 9, 2, bits, sizeof bits, test.transparent, test.invert));
        EXPECT_EQ(bitmap.IsInkMask(), test.transparent);
        EXPECT_EQ(GetPixel(bitmap, 8, 0), test.set);
        EXPECT_EQ(GetPixel(bitmap, 0, 0), test.clear);
        EXPECT_EQ(GetPixel(bitmap, 0, 1), test.set);
    }
}

/// Against the plain way: every box counted pixel by pixel.
TEST_F(BitmapTest, ScalingAveragesTheBoxesAroundEachPixel)
{
    constexpr int Width = 70;
    constexpr int Height = 600; // more rows than a byte counts
    // 70 bits need 9 bytes, padded to 12. The grey rows below are padded from 70 to 72 bytes.
    constexpr int Stride = 12;
    std::vector<uint8_t> bits(Stride * Height);
    std::vector<uint8_t> gray(72 * Height);
    uint32_t random = 1;
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x) {
            // Wraps at 32 bits on purpose. The fixed start gives the same pattern in each run, and
            // the top bit is taken because the low bits of such a sequence repeat soon.
            random = random * 1664525 + 1013904223;
            const bool set = random >> 31 != 0;
            bits[(Height - 1 - y) * Stride + x / 8] |= set << (7 - x % 8);
            // A set bit is black, so both buffers hold the same picture and must scale to the same
            // greys.
            gray[(Height - 1 - y) * 72 + x] = set ? 0 : 255;
        }
    for (const QSize target : {QSize(35, 300), QSize(7, 2), QSize(100, 700), QSize(1, 1), QSize(70, 599)}) {
        SCOPED_TRACE(target.width());
        CBitmap fromBits;
        CBitmap mask;
        CBitmap fromGray;
        ASSERT_TRUE(fromBits.CreateFromBits1(target.width(), target.height(), Width, Height, bits.data(), bits.size(),
                                             false, false));
        ASSERT_TRUE(mask.CreateFromBits1(target.width(), target.height(), Width, Height, bits.data(), bits.size(), true,
                                         false));
        ASSERT_TRUE(fromGray.CreateFromGray8Scaled(target.width(), target.height(), Width, Height, gray.data(),
                                                   gray.size(), false));
        const QImage bitsImage = GetImage(fromBits);
        const QImage maskImage = GetImage(mask);
        const QImage grayImage = GetImage(fromGray);
        // The scale, rounded to the nearest whole number: 70 to 35 gives 2, and 70 to 100 gives 1.
        const int reachX = (Width + target.width() / 2) / target.width();
        const int reachY = (Height + target.height() / 2) / target.height();
        for (int y = 0; y < target.height(); ++y)
            for (int x = 0; x < target.width(); ++x) {
                // A box runs from left to left + reach inclusive. With reach 2, pixel 10 averages
                // columns 19 to 21, while pixel 0 would start at -1 and is cut to columns 0 and 1.
                // At least one source pixel remains, so the division by all holds.
                const int left = Width * x / target.width() - reachX / 2;
                const int top = Height * y / target.height() - reachY / 2;
                int set = 0;
                int all = 0;
                for (int row = std::max(top, 0); row <= std::min(top + reachY, Height - 1); ++row)
                    for (int column = std::max(left, 0); column <= std::min(left + reachX, Width - 1); ++column) {
                        set += bits[(Height - 1 - row) * Stride + column / 8] >> (7 - column % 8) & 1;
                        ++all;
                    }
                const int light = (all - set) * 255 / all;
                ASSERT_EQ(bitsImage.pixel(x, y), qRgb(light, light, light));
                ASSERT_EQ(grayImage.pixel(x, y), qRgb(light, light, light));
                // Cut off separately from light, so the two need not add up to 255: one set pixel
                // in nine gives light 226 and alpha 28.
                ASSERT_EQ(maskImage.pixel(x, y), qRgba(0, 0, 0, set * 255 / all));
            }
    }
}

TEST_F(BitmapTest, RefusesSizesThatTheBytesDoNotReachFor)
{
    const std::vector<uint8_t> bytes(64);
    CBitmap bitmap;
    struct Case
    {
        int targetWidth, targetHeight, width, height;
    };
    // The 64 bytes hold 16 rows of up to 32 pixels, so 17 rows, or 9 rows of 33 pixels at 8 bytes
    // each, are too many. Two negative sizes have a positive product, and the huge ones overflow
    // 32 bits when multiplied.
    for (const Case& test :
         {Case{0, 4, 8, 8}, Case{4, 0, 8, 8}, Case{4, 4, 0, 8}, Case{4, 4, 8, -8}, Case{4, 4, 8, 17}, Case{4, 4, 33, 9},
          Case{4, 4, 1 << 30, 1 << 30}, Case{-4, -4, 8, 8}, Case{1 << 30, 1 << 30, 8, 8}}) {
        SCOPED_TRACE(std::to_string(test.width) + " x " + std::to_string(test.height));
        // Starts from a valid picture, so that a refused call is seen to drop the old one.
        ASSERT_TRUE(bitmap.CreateFromGray8(8, 8, bytes.data(), 64));
        EXPECT_FALSE(bitmap.CreateFromBits1(test.targetWidth, test.targetHeight, test.width, test.height, bytes.data(),
                                            bytes.size(), false, false));
        EXPECT_FALSE(bitmap.HasPixmap());
        EXPECT_EQ(bitmap.GetHandle(), nullptr);
    }
    // Padding counts: 9 rows of 5 pixels take 72 bytes, not 45.
    EXPECT_FALSE(bitmap.CreateFromGray8Scaled(4, 4, 5, 9, bytes.data(), bytes.size(), false));
    EXPECT_FALSE(bitmap.CreateFromGray8(8, 9, bytes.data(), bytes.size()));
}

TEST_F(BitmapTest, PixelsComeOutAgain)
{
    CBitmap bitmap;
    const uint8_t gray[] = {0, 100, 200, 255, 127, 128}; // two rows of three
    ASSERT_TRUE(bitmap.CreateFromGray8(3, 2, gray, sizeof gray));
    bitmap.MakeInkMask();
    // Ink is the opposite of light: 255 - 100.
    EXPECT_EQ(GetPixel(bitmap, 1, 0), qRgba(0, 0, 0, 155));

    // An ink mask comes out as it looks on paper.
    DibHeader header;
    header.width = 3;
    header.height = 2;
    header.bitCount = 1;
    uint8_t rows[8];
    ASSERT_TRUE(bitmap.CopyBits(header, rows, sizeof rows));
    // The lower row 255, 127, 128 becomes 1, 0, 1, so white starts at 128. The upper row follows
    // at byte 4 as 0, 0, 1.
    EXPECT_EQ(rows[0], 0xA0);
    EXPECT_EQ(rows[4], 0x20);
    EXPECT_FALSE(bitmap.CopyBits(header, rows, 7));
    // The buffer would be long enough for three rows, but the bitmap has two.
    header.height = 3;
    uint8_t longer[12];
    EXPECT_FALSE(bitmap.CopyBits(header, longer, sizeof longer));

    bitmap.MakeOpaque();
    EXPECT_EQ(GetPixel(bitmap, 1, 0), qRgb(100, 100, 100));

    header.bitCount = 8;
    header.colorsUsed = 2;
    // 40 bytes of header and two colours of four bytes each.
    uint8_t head[48] = {};
    std::memcpy(head, &header, sizeof header);
    const std::vector<uint8_t> dib = bitmap.ToPackedDib(head, sizeof head);
    EXPECT_EQ(std::vector<uint8_t>(dib.begin() + 48, dib.end()),
              (std::vector<uint8_t>{255, 127, 128, 0, 0, 100, 200, 0}));
    std::memcpy(&header, dib.data(), sizeof header);
    // The header went in with a height of 3; the result carries the bitmap's own.
    EXPECT_EQ(header.height, 2);
    EXPECT_EQ(header.imageSize, 8u);
    EXPECT_TRUE(bitmap.ToPackedDib(head, 47).empty());
}

} // namespace vx
