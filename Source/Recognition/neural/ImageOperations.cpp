/*
 * Cuts, fills, inverts and scales pictures of one byte per pixel, working directly on their rows.
 * FitToCanvas sends a grey picture through ScaleGreyImage, which averages boxes of pixels or, for
 * a greater width, interpolates with CImg, and then pastes the result onto white. No state is
 * shared, and only inverting, filling and pasting change an image they are given.
 */
#include "Recognition/neural/ImageOperations.h"

#include <algorithm>
#include <stdexcept>

// Both settings must stand before the include: the first builds CImg without a window system, the
// second keeps it from printing its errors.
#define cimg_display 0
#define cimg_verbosity 0
#include <CImg.h>

namespace vx::trevakin {

namespace {

/// The source pixels [start, end) that make up one target pixel.
struct Span
{
    int start;
    int end;
};

/// The last span ends one pixel early when it reaches the source's edge, unless it would then be empty.
std::vector<Span> AverageSpans(int sourceSize, int targetSize)
{
    std::vector<Span> spans(targetSize);
    const double step = double(sourceSize) / targetSize;
    double position = 0;
    for (Span& span : spans) {
        // Each start is the rounded end of the span before. Five pixels into two give a step of
        // 2.5 and the spans [0, 3) and [3, 4), so the fifth pixel is not read.
        span.start = int(position + 0.5);
        position += step;
        span.end = int(position + 0.5);
        if (span.start == sourceSize)
            --span.start;
        if (span.end == sourceSize)
            --span.end;
        if (span.end == span.start)
            ++span.end;
    }
    return spans;
}

/// The compiler is asked to add many at once, as most questions to the networks begin here.
[[gnu::optimize("O3")]] void AddRow(const std::uint8_t* row, std::uint32_t* sums, int width)
{
    for (int x = 0; x < width; ++x)
        sums[x] += row[x];
}

// Sums whole rows into columns first, then the columns of each span, so that each source row is
// read in one sweep. The mean is rounded down.
Image AverageBoxes(const Image& source, int width, int height)
{
    Image result = CreateImage(width, height, ImageType::Grey);
    const std::vector<Span> columns = AverageSpans(source.width, width);
    const std::vector<Span> rows = AverageSpans(source.height, height);
    std::vector<std::uint32_t> columnSums(source.width);
    for (int y = 0; y < height; ++y) {
        std::fill(columnSums.begin(), columnSums.end(), 0);
        for (int sourceY = rows[y].start; sourceY < rows[y].end; ++sourceY)
            AddRow(source.Row(sourceY), columnSums.data(), source.width);
        std::uint8_t* target = result.Row(y);
        for (int x = 0; x < width; ++x) {
            std::uint64_t sum = 0;
            for (int sourceX = columns[x].start; sourceX < columns[x].end; ++sourceX)
                sum += columnSums[sourceX];
            const std::int64_t count = std::int64_t(columns[x].end - columns[x].start) * (rows[y].end - rows[y].start);
            target[x] = std::uint8_t(sum / count);
        }
    }
    return result;
}

Image Interpolate(const Image& source, int width, int height)
{
    // The last argument makes CImg share the source's pixels instead of copying them, so the
    // source must outlive this view.
    const cimg_library::CImg<std::uint8_t> shared(source.pixels.data(), source.width, source.height, 1, 1, true);
    const int linear = 3;
    const cimg_library::CImg<std::uint8_t> scaled = shared.get_resize(width, height, 1, 1, linear);
    return {width, height, 1, {scaled.begin(), scaled.end()}};
}

// Nothing is clipped here: the source must fit into the target at this place.
void Paste(const Image& source, Image& target, int left, int top)
{
    for (int y = 0; y < source.height; ++y)
        std::copy_n(source.Row(y), source.width, target.Row(top + y) + left);
}

} // namespace

Image CreateImage(int width, int height, ImageType type)
{
    if (type == ImageType::Empty || width <= 0 || height <= 0)
        return {};
    Image image{width, height, type == ImageType::Colour ? 3 : 1, {}};
    image.pixels.resize(image.PlaneSize() * image.channels);
    return image;
}

Image CopyImage(const Image& source) { return source; }

XYWHRect ImageExtent(const Image& image) { return {0, 0, image.width, image.height}; }

bool IsPageMostlyDark(const Image& image)
{
    const std::size_t size = image.PlaneSize();
    // Only the first plane is counted. A tie, and so an empty image too, does not count as dark.
    const std::size_t light = std::count_if(image.pixels.begin(), image.pixels.begin() + size,
                                            [](std::uint8_t value) { return value >= 128; });
    return light < size - light;
}

void InvertGreyImage(Image& image)
{
    std::for_each_n(image.pixels.begin(), image.PlaneSize(), [](std::uint8_t& value) { value = 255 - value; });
}

void FillImageRect(Image& image, const XYWHRect& rect, std::uint32_t value)
{
    if (rect.IsEmpty() || (image.channels != 1 && image.channels != 3))
        return;
    const int left = std::max(rect.x, 0), top = std::max(rect.y, 0);
    // The sum is made in 64 bits, as a far edge could overflow an int.
    const int right = int(std::min<std::int64_t>(std::int64_t(rect.x) + rect.width, image.width));
    const int bottom = int(std::min<std::int64_t>(std::int64_t(rect.y) + rect.height, image.height));
    for (int channel = 0; channel < image.channels; ++channel) {
        // The first plane takes the highest byte: 0x102030 gives 0x10, 0x20 and 0x30. A grey image
        // takes the lowest byte.
        const std::uint8_t shade = std::uint8_t(value >> 8 * (image.channels - 1 - channel));
        for (int y = top; y < bottom && left < right; ++y)
            std::fill(image.Row(y, channel) + left, image.Row(y, channel) + right, shade);
    }
}

Image CropImage(const Image& source, const XYWHRect& rect)
{
    if (rect.IsEmpty())
        return {};
    Image result{rect.width, rect.height, source.channels, {}};
    result.pixels.resize(result.PlaneSize() * result.channels);
    // For x = -3 and a width of 10, columns 0 to 6 of the source land in columns 3 to 9 of the
    // result, and the first three keep their zeros.
    const std::int64_t left = std::max(rect.x, 0), top = std::max(rect.y, 0);
    const std::int64_t right = std::min<std::int64_t>(std::int64_t(rect.x) + rect.width, source.width);
    const std::int64_t bottom = std::min<std::int64_t>(std::int64_t(rect.y) + rect.height, source.height);
    for (int channel = 0; channel < source.channels; ++channel)
        for (std::int64_t y = top; y < bottom && left < right; ++y)
            std::copy(source.Row(int(y), channel) + left, source.Row(int(y), channel) + right,
                      result.Row(int(y - rect.y), channel) + (left - rect.x));
    return result;
}

Image ScaleGreyImage(const Image& source, int width, int height, bool keepAspect)
{
    if (source.channels != 1)
        throw std::runtime_error("only scaling grayscale images supported");
    if (source.pixels.empty())
        return {};
    if (keepAspect) {
        // A source narrower in proportion than the target keeps the full height, any other the
        // full width. The products are compared in 64 bits, free of rounding.
        if (std::int64_t(source.width) * height < std::int64_t(source.height) * width)
            width = int(float(source.width) * (float(height) / float(source.height)) + 0.5F);
        else
            height = int(float(source.height) * (float(width) / float(source.width)) + 0.5F);
    }
    // A line of 1 x 200 pixels scaled to a height of 29 would round to a width of 0.
    width = std::max(width, 1);
    height = std::max(height, 1);
    // The width alone decides, so an equal width is averaged even when the height grows.
    return width > source.width ? Interpolate(source, width, height) : AverageBoxes(source, width, height);
}

Image FitToCanvas(const Image& source, int width, int height)
{
    Image canvas = CreateImage(width, height, ImageType::Grey);
    std::fill(canvas.pixels.begin(), canvas.pixels.end(), 255);
    const Image scaled = ScaleGreyImage(source, width, height, true);
    // A picture of 10 x 58 becomes 5 x 29 on a canvas of 29 x 29 and starts at column 12. An empty
    // source leaves the canvas white.
    Paste(scaled, canvas, (width - scaled.width) / 2, (height - scaled.height) / 2);
    return canvas;
}

} // namespace vx::trevakin
