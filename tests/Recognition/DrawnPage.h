#pragma once

#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Pictures.h"
#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

#include <cmath>

namespace vx {

/// A white page of 300 dpi to draw on, as the recogniser takes it.
class DrawnPage
{
public:
    DrawnPage(int width, int height) : DrawnPage(NewBilevelImage(height, width)) {}
    explicit DrawnPage(const Rows& rows) : DrawnPage(BilevelPicture(rows)) {} ///< '#' is ink

    void Fill(const CRect& rect) { SetImageBits(bitmap, rect.left, rect.top, rect.Width(), rect.Height(), false); }
    void Erase(const CRect& rect) { SetImageBits(bitmap, rect.left, rect.top, rect.Width(), rect.Height(), true); }

    /// Draws a filled head, 26 by 19 pixels, which leans to the right.
    void Head(CPoint middle)
    {
        for (int row = -9; row <= 9; ++row) {
            const int half = int(13 * std::sqrt(1 - row * row / 90.)), x = middle.x - row / 3;
            Fill({x - half, middle.y + row, x + half, middle.y + row + 1});
        }
    }

    /// Draws lines two pixels thick, and returns the staff as it would be found.
    StaffRecord Staff(int left, int right, int top, int space = 20, int lineCount = 5)
    {
        StaffRecord staff;
        staff.xStart = left, staff.xEnd = right, staff.space = space, staff.lineSum = 2 * lineCount + 1;
        staff.segmentCount = 2;
        staff.segments[0] = {left, lineCount, {}, space};
        for (int i = 0; i < lineCount; ++i) {
            staff.segments[0].lineY[i] = top + i * space;
            Fill({left, top + i * space - 1, right, top + i * space + 1});
        }
        staff.segments[1] = staff.segments[0];
        staff.segments[1].x = right;
        return staff;
    }

    /// Encodes what has been drawn so far, always into the same object.
    const CRunLengthImage& Runs()
    {
        runs.Rebuild(PageBitmapInfo::OfDib(bitmap.Header()));
        return runs;
    }

    ToolkitImage bitmap;

private:
    explicit DrawnPage(ToolkitImage ink) : bitmap(std::move(ink))
    {
        InvertImage(bitmap);
        SetImageResolutionFromFile(bitmap, 300, 300);
    }

    CRunLengthImage runs;
};

/// One of the engraved pages under tests/data/pages.
inline ToolkitImage TestPage(const std::string& name)
{
    CGear gear;
    gear.LoadPage(PROJECT_ROOT "/tests/data/pages/" + name + ".tif", 1);
    return std::move(gear.GetPage());
}

} // namespace vx
