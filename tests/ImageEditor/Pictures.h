#pragma once

#include "ImageEditor/BitRow.h"
#include "ImageEditor/ToolkitImage.h"

#include <string>
#include <vector>

namespace vx {

using Rows = std::vector<std::string>;
using Levels = std::vector<std::vector<int>>;

/// A bilevel image from one text a row, in which '#' is a set bit.
inline ToolkitImage BilevelPicture(const Rows& rows)
{
    ToolkitImage image = NewBilevelImage(int(rows.size()), int(rows[0].size()));
    for (int y = 0; y < ImageHeight(image); ++y)
        for (int x = 0; x < ImageWidth(image); ++x)
            if (rows[y][x] == '#')
                SetImageBits(image, x, y, 1, 1, true);
    return image;
}

/// The other way round, to compare with.
inline Rows RowsOf(const ToolkitImage& image)
{
    Rows rows;
    for (int y = 0; y < ImageHeight(image); ++y) {
        rows.emplace_back();
        for (int x = 0; x < ImageWidth(image); ++x)
            rows.back() += GetBit(ImageRow(image, y), x) ? '#' : '.';
    }
    return rows;
}

/// An image of one byte a pixel from its values, and its values to compare with.
inline ToolkitImage GreyPicture(const Levels& levels)
{
    ToolkitImage image;
    CreateImage(image, int(levels.size()), int(levels[0].size()), PixelType::Grey);
    for (int y = 0; y < ImageHeight(image); ++y)
        std::copy(levels[y].begin(), levels[y].end(), ImageRow(image, y));
    return image;
}

inline Levels LevelsOf(const ToolkitImage& image)
{
    Levels levels;
    for (int y = 0; y < ImageHeight(image); ++y)
        levels.emplace_back(ImageRow(image, y), ImageRow(image, y) + ImageWidth(image));
    return levels;
}

} // namespace vx
