#pragma once

#include <cstdint>
#include <vector>

namespace vx {

/// A stretch of a staff line, in layout units from its left end; both ends belong to it.
struct XRange
{
    int from = 0;
    int to = 0;
};

/// What a staff line tells the draw context about itself. Lengths are layout units.
struct StaffLinePlacement
{
    int staffNumber = 0; ///< its staff's index in the part
    int xOffset = 0;     ///< from the page's left margin
    int spaceAbove = 0;
    int lineSpacing = 0;
    int spaceBelow = 0;
    int topPosition = 0x8008; ///< note positions of its outer lines
    int bottomPosition = 0x8000;

    int staffCount = 1;  ///< of its system line
    int ossiasAbove = 0; ///< between it and the next ordinary staff of the part, whether shown or not; 0 for an ossia
    int ossiasBelow = 0;
    bool isFirst = false;
    bool isLast = false;
    bool joinedAbove = false;  ///< barlines go on to the staff line above
    bool mayBeBridged = false; ///< where it is absent, barlines from below pass it

    bool partiallyVisible = false; ///< an ossia, which is there only in its ranges
    std::vector<XRange> visibleRanges;
};

/// A staff line on the canvas, ready for drawing.
struct StaffLineRecord
{
    int x = 0; ///< layout units

    // Device pixels
    int y = 0;           ///< of the top line
    int lineSpacing = 2; ///< whole pixels, so that all lines are sharp and equally far apart; at least 2
    double exactLineSpacing = 2;
    int spaceAbove = 0;
    int spaceBelow = 0;

    // As in StaffLinePlacement
    int staffNumber = 0;
    int topPosition = 0x8008;
    int bottomPosition = 0x8000;
    int staffCount = 1;
    int ossiasAbove = 0;
    int ossiasBelow = 0;
    bool isFirst = false;
    bool isLast = false;
    bool joinedAbove = false;
    bool mayBeBridged = false;
    bool partiallyVisible = false;
    std::vector<XRange> visibleRanges;

    int Height() const { return (topPosition - bottomPosition) / 2 * lineSpacing; }
    int BottomY() const { return y + Height(); }
    bool IsPresentAt(int offset) const; ///< layout units from x
};

/// What a page tells the draw context about itself, in layout units.
struct PagePlacement
{
    int width = 0;
    int height = 0;
    int leftMargin = 0;
    int topMargin = 0;
    int rightMargin = 0;
    int bottomMargin = 0;
    int headerHeight = 0; ///< of title and composer together
    bool endsRow = false; ///< where pages lie in pairs, the next one begins a new row
};

/// A page on the canvas, in layout units.
struct PageLayoutRecord
{
    std::vector<StaffLineRecord> staffLines; ///< from the top down
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    int leftMargin = 0;
    int topMargin = 0;
    int rightMargin = 0;
    int bottomMargin = 0;
};

/// How pages are laid on the canvas. The numbers are those of the view's setting.
enum class PageFlowMode : int32_t
{
    Row = 0,
    Column = 1,
    Pairs = 2,
    OtherColumn = 3, ///< lies like Column
    Stacked = 4      ///< every page at (0, 0), for printing
};

} // namespace vx
