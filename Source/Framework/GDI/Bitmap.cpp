/*
 * Turns 1-bit and 8-bit pixel rows into a QImage, keeps a QPixmap made from it for drawing, and
 * writes pictures back out as bottom-up rows. The creating methods check the number of bytes, fill
 * a 32-bit image and hand it to Accept, which drops the former picture. Pictures from resources
 * have a pixmap but no image, so MakeInkMask, MakeOpaque and CopyBits leave them alone. After a
 * change of the image the pixmap has to be made anew by UpdatePixmap.
 */
#include "Framework/GDI/Bitmap.h"

#include "Framework/Platform/Log.h"

#include <QPainter>

#include <algorithm>
#include <array>
#include <cstring>

namespace vx {

namespace {

constexpr uint32_t Opaque = 0xFF000000;
constexpr uint32_t Gray = 0x010101;
constexpr uint32_t Whitest = 255;

/// Rows of a device-independent bitmap, counted from the top of the picture. Byte is const for those only read.
template <class Byte>
struct DibRows
{
    Byte* bytes;
    int width;
    int height;
    size_t stride;

    // The stride rounds the bits of a row up to whole 32-bit words: 3 pixels of 24 bits are 72
    // bits, (72 + 31) / 32 gives 3 words, so 12 bytes. A negative width gives a senseless stride,
    // which is why FitInto tests the width as well.
    DibRows(Byte* bytes, int width, int height, int bitsPerPixel)
        : bytes(bytes), width(width), height(height), stride((size_t(width) * size_t(bitsPerPixel) + 31) / 32 * 4)
    {}
    bool FitInto(size_t size) const
    {
        // Dividing the size avoids a product of stride and height that could overflow; the height
        // must be tested first because of that division.
        return bytes != nullptr && width > 0 && height > 0 && stride <= size / size_t(height);
    }
    Byte* operator[](int row) const { return bytes + stride * size_t(height - 1 - row); }
};
using SourceRows = DibRows<const uint8_t>;

/// The source pixels that make one target pixel, along one side; both ends belong to it.
struct Span
{
    int first;
    int last;

    int GetLength() const { return last - first + 1; }
    bool operator==(const Span& other) const { return first == other.first && last == other.last; }
};

// Gives each target pixel reach + 1 source pixels around its place, cut off at the edges; reach is
// the rounded ratio. From 4 pixels to 2, reach is 2 and the spans are 0 to 1 and 1 to 3, so
// neighbours overlap. Beyond twice the size reach is 0 and a span is one pixel. No span is empty,
// so the averages don't divide by 0.
std::vector<Span> MakeSpans(int target, int source)
{
    const int reach = int((int64_t(source) + target / 2) / target);
    std::vector<Span> spans(target);
    for (int index = 0; index < target; ++index) {
        const int start = int(int64_t(source) * index / target) - reach / 2;
        spans[index] = {std::max(start, 0), std::min(start + reach, source - 1)};
    }
    return spans;
}

void AddGrayRows(const SourceRows& rows, Span span, std::vector<uint32_t>& columns)
{
    for (int row = span.first; row <= span.last; ++row)
        for (int x = 0; x < rows.width; ++x)
            columns[x] += rows[row][x];
}

/// For each byte its eight bits as eight bytes, the leftmost pixel first in memory.
constexpr std::array<uint64_t, 256> MakeSpreadBits()
{
    std::array<uint64_t, 256> spread{};
    for (int byte = 0; byte < 256; ++byte)
        for (int x = 0; x < 8; ++x)
            spread[byte] |= uint64_t(byte >> (7 - x) & 1) << 8 * x;
    return spread;
}
constexpr std::array<uint64_t, 256> SpreadBits = MakeSpreadBits();

/// Counts the set bits of each column, eight columns with one addition.
void AddBitRows(const SourceRows& rows, Span span, std::vector<uint32_t>& columns)
{
    constexpr int MostRows = 255; // that a byte can count
    const size_t used = (size_t(rows.width) + 7) / 8;
    std::vector<uint64_t> counts(used);
    for (int row = span.first; row <= span.last;) {
        std::fill(counts.begin(), counts.end(), 0);
        // A batch ends after 255 rows, because one more could carry from one column's byte into
        // its neighbour's. The counts then go to the 32-bit columns and start again at 0.
        for (const int end = std::min(row + MostRows, span.last + 1); row < end; ++row) {
            const uint8_t* const bits = rows[row];
            for (size_t index = 0; index < used; ++index)
                counts[index] += SpreadBits[bits[index]];
        }
        const auto* const perColumn = reinterpret_cast<const uint8_t*>(counts.data());
        // Stops at the width, so the bits that fill up the last byte are counted but not added.
        for (int x = 0; x < rows.width; ++x)
            columns[x] += perColumn[x];
    }
}

/// Makes each target pixel of the sum over its box of source pixels: toPixel(sum, number of pixels).
template <class AddRows, class ToPixel>
void ScaleByBoxes(QImage& target, const SourceRows& source, AddRows addRows, ToPixel toPixel)
{
    const std::vector<Span> across = MakeSpans(target.width(), source.width);
    const std::vector<Span> down = MakeSpans(target.height(), source.height);
    std::vector<uint32_t> columns(source.width);
    // Has one entry more than there are columns: the sum over columns 2 to 4 is sumsBefore[5] -
    // sumsBefore[2], so a box costs one subtraction however wide it is.
    std::vector<int64_t> sumsBefore(source.width + 1); // of all columns to the left

    for (int y = 0; y < target.height(); ++y) {
        auto* const pixels = reinterpret_cast<uint32_t*>(target.scanLine(y));
        if (y > 0 && down[y] == down[y - 1]) {
            std::memcpy(pixels, target.constScanLine(y - 1), size_t(target.width()) * sizeof *pixels);
            continue;
        }
        std::fill(columns.begin(), columns.end(), 0);
        addRows(source, down[y], columns);
        for (int x = 0; x < source.width; ++x)
            sumsBefore[x + 1] = sumsBefore[x] + columns[x];
        for (int x = 0; x < target.width(); ++x) {
            const Span span = across[x];
            pixels[x] = toPixel(sumsBefore[span.last + 1] - sumsBefore[span.first],
                                int64_t(span.GetLength()) * down[y].GetLength());
        }
    }
}

QImage MakeImage(int width, int height, bool transparent)
{
    if (width <= 0 || height <= 0)
        return {};
    return QImage(width, height, transparent ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
}

template <class Change>
void ChangePixels(QImage& image, Change change)
{
    for (int y = 0; y < image.height(); ++y) {
        auto* const pixels = reinterpret_cast<uint32_t*>(image.scanLine(y));
        std::transform(pixels, pixels + image.width(), pixels, change);
    }
}

uint32_t ToLevel(int64_t sum, int64_t count) { return uint32_t(double(sum) / double(count)); }

/// The picture as it looks on white paper.
QImage ToOpaque(const QImage& image)
{
    if (image.format() == QImage::Format_RGB32)
        return image;
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, image);
    return paper;
}

/// Fills the rows with 1, 8 or 24 bits a pixel from the picture's left upper part.
void WriteRows(const QImage& image, int bitsPerPixel, const DibRows<uint8_t>& rows)
{
    for (int y = 0; y < rows.height; ++y) {
        const auto* const pixels = reinterpret_cast<const uint32_t*>(image.constScanLine(y));
        uint8_t* const row = rows[y];
        // Clears the filling bytes at the row's end too, and the 1-bit branch relies on it because
        // it only sets bits.
        std::fill(row, row + rows.stride, 0);
        for (int x = 0; x < rows.width; ++x) {
            const uint32_t pixel = pixels[x];
            if (bitsPerPixel == 24) {
                row[3 * x] = uint8_t(qBlue(pixel));
                row[3 * x + 1] = uint8_t(qGreen(pixel));
                row[3 * x + 2] = uint8_t(qRed(pixel));
                continue;
            }
            // With 1 bit, white starts at a mean of 128: red 255, green 128 and blue 0 give 383 /
            // 3 = 127, and the bit stays clear.
            const int level = (qRed(pixel) + qGreen(pixel) + qBlue(pixel)) / 3;
            if (bitsPerPixel == 8)
                row[x] = uint8_t(level);
            else if (level > 127)
                row[x / 8] |= 0x80 >> x % 8;
        }
    }
}

} // namespace

CBitmap::CBitmap(uint32_t resourceId, ResourcePathTable table) { LoadResource(resourceId, table); }

bool CBitmap::LoadResource(uint32_t resourceId, ResourcePathTable table)
{
    const char* const path = FindResourcePath(table, resourceId);
    if (path == nullptr) {
        VX_LOG(Warning) << "Bitmap resource " << resourceId << " doesn't exist";
        return false;
    }
    SetPixmap(QPixmap(QString::fromUtf8(path)));
    if (!HasPixmap()) {
        VX_LOG(Warning) << "Bitmap " << path << " was not loaded.";
        return false;
    }
    return MarkCreated();
}

bool CBitmap::CreateFromBits1(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight, const uint8_t* bits,
                              size_t size, bool transparent, bool invert)
{
    const SourceRows source(bits, sourceWidth, sourceHeight, 1);
    QImage image = MakeImage(targetWidth, targetHeight, transparent);
    if (!source.FitInto(size) || image.isNull())
        return Accept({}, transparent);

    // The more set bits, the darker the pixel; the lighter when inverted.
    const auto toPixel = [=](int64_t set, int64_t all) {
        // Counts the bits that add to the level: ink for alpha, paper for brightness. With 3 of 4
        // bits set and no inversion, the mask gets alpha 3 * 255 / 4 = 191, the opaque picture
        // grey 1 * 255 / 4 = 63, so 0xFF3F3F3F.
        const int64_t counted = transparent == invert ? all - set : set;
        const uint32_t level = ToLevel(counted * Whitest, all);
        return transparent ? level << 24 : level * Gray | Opaque;
    };
    // Equal sizes need a way of their own: MakeSpans would give a reach of 1 and so mix two
    // neighbouring pixels. Here each bit picks one of two ready-made colours.
    if (targetWidth == sourceWidth && targetHeight == sourceHeight) {
        const uint32_t pixelOfBit[] = {toPixel(0, 1), toPixel(1, 1)};
        for (int y = 0; y < targetHeight; ++y) {
            auto* const row = reinterpret_cast<uint32_t*>(image.scanLine(y));
            for (int x = 0; x < targetWidth; ++x)
                row[x] = pixelOfBit[source[y][x / 8] >> (7 - x % 8) & 1];
        }
    }
    else {
        ScaleByBoxes(image, source, AddBitRows, toPixel);
    }
    return Accept(std::move(image), transparent);
}

bool CBitmap::CreateFromGray8Scaled(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight,
                                    const uint8_t* grayRows, size_t size, bool transparent)
{
    const SourceRows source(grayRows, sourceWidth, sourceHeight, 8);
    QImage image = MakeImage(targetWidth, targetHeight, transparent);
    if (!source.FitInto(size) || image.isNull())
        return Accept({}, transparent);
    ScaleByBoxes(image, source, AddGrayRows, [=](int64_t sum, int64_t all) {
        const uint32_t level = ToLevel(sum, all);
        return transparent ? (Whitest - level) << 24 : level * Gray | Opaque;
    });
    return Accept(std::move(image), transparent);
}

bool CBitmap::CreateFromGray8(int width, int height, const uint8_t* grayRows, size_t size)
{
    QImage image = MakeImage(width, height, false);
    if (grayRows == nullptr || image.isNull() || size_t(width) > size / size_t(height))
        return Accept({}, false);
    for (int y = 0; y < height; ++y, grayRows += width)
        std::transform(grayRows, grayRows + width, reinterpret_cast<uint32_t*>(image.scanLine(y)),
                       [](uint8_t level) { return level * Gray | Opaque; });
    return Accept(std::move(image), false);
}

bool CBitmap::Accept(QImage&& image, bool isInkMask)
{
    // SetPixmap also empties pixels, so it must run before the new image is moved in, and
    // UpdatePixmap, not SetPixmap, makes the new pixmap. A null image therefore leaves the bitmap
    // without a picture.
    SetPixmap({});
    Release();
    if (image.isNull())
        return false;
    pixels = std::move(image);
    inkMask = isInkMask;
    UpdatePixmap();
    return MarkCreated();
}

void CBitmap::MakeInkMask()
{
    if (pixels.isNull() || inkMask)
        return;
    // Blue stands for all three channels, which are equal in grey levels: 0xFF404040 becomes
    // 0xBF000000. The format is then changed without touching the bits, as a conversion would
    // compute other values.
    ChangePixels(pixels, [](uint32_t pixel) { return uint32_t(Whitest - qBlue(pixel)) << 24; });
    pixels.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
    inkMask = true;
    UpdatePixmap();
}

void CBitmap::MakeOpaque()
{
    if (pixels.isNull() || !inkMask)
        return;
    // The way back from MakeInkMask: alpha 0xBF gives 255 - 191 = 64, so 0xFF404040 again.
    ChangePixels(pixels, [](uint32_t pixel) { return uint32_t(Whitest - qAlpha(pixel)) * Gray | Opaque; });
    pixels.reinterpretAsFormat(QImage::Format_RGB32);
    inkMask = false;
    UpdatePixmap();
}

void CBitmap::UpdatePixmap()
{
    // Replaces the pixmap object, so a pointer taken from GetPixmap earlier is no longer valid.
    // Without pixels of its own the bitmap keeps its loaded pixmap.
    if (!pixels.isNull())
        pixmap = std::make_unique<QPixmap>(QPixmap::fromImage(pixels, Qt::NoOpaqueDetection));
}

void CBitmap::SetPixmap(const QPixmap& newPixmap)
{
    pixmap = newPixmap.isNull() ? nullptr : std::make_unique<QPixmap>(newPixmap);
    pixels = QImage();
    inkMask = false;
}

CSize CBitmap::GetSize() const { return pixmap != nullptr ? CSize::FromQSize(pixmap->size()) : CSize(); }

bool CBitmap::GetInfo(BitmapInfo& info) const
{
    if (pixmap == nullptr)
        return false;
    info = {};
    info.width = pixmap->width();
    info.height = pixmap->height();
    info.bitsPerPixel = uint16_t(pixmap->depth());
    info.bytesPerLine = (info.width * info.bitsPerPixel + 31) / 32 * 4;
    return true;
}

bool CBitmap::CopyBits(const DibHeader& header, uint8_t* output, size_t size) const
{
    // FitInto also turns down a width or height not above 0, and the comparison with pixels turns
    // down a null image, whose sides are 0. A smaller header cuts out the left upper part.
    const DibRows<uint8_t> rows(output, header.width, header.height, header.bitCount);
    if ((header.bitCount != 1 && header.bitCount != 24) || !rows.FitInto(size) || header.width > pixels.width() ||
        header.height > pixels.height())
        return false;
    WriteRows(ToOpaque(pixels), header.bitCount, rows);
    return true;
}

std::vector<uint8_t> CBitmap::ToPackedDib(const uint8_t* headerAndColors, size_t size) const
{
    DibHeader header;
    if (pixmap == nullptr || size < sizeof header)
        return {};
    std::memcpy(&header, headerAndColors, sizeof header);
    if (header.bitCount != 1 && header.bitCount != 8)
        return {};
    // No stated number of colours means a full table: 2 for 1 bit, 256 for 8 bits. With a header
    // of 40 bytes the head then takes 48 or 1064 bytes.
    const uint64_t colors = header.colorsUsed != 0 ? header.colorsUsed : 1u << header.bitCount;
    const uint64_t headLength = header.headerSize + 4 * colors;
    if (header.headerSize < sizeof header || headLength > size)
        return {};

    const QImage image = ToOpaque(pixmap->toImage());
    const size_t stride = SourceRows(nullptr, image.width(), image.height(), header.bitCount).stride;
    const size_t imageSize = stride * size_t(image.height());
    std::vector<uint8_t> dib(headLength + imageSize);
    std::copy_n(headerAndColors, headLength, dib.begin());
    header.width = image.width();
    header.height = image.height();
    header.imageSize = uint32_t(imageSize);
    std::memcpy(dib.data(), &header, sizeof header);
    // Pixels of 8 bits are written as grey levels and not matched with the template's colours, so
    // the picture looks right only with a table that runs from black to white.
    WriteRows(image, header.bitCount, {dib.data() + headLength, image.width(), image.height(), header.bitCount});
    return dib;
}

} // namespace vx
