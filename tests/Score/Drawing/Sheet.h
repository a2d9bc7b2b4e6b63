#pragma once

#include "Framework/GDI/DC.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/ScoreUnits.h"

#include <QImage>
#include <QPainter>

#include <array>

namespace vx {

constexpr int Space = 609; ///< Between two lines of a usual staff.

inline double ScaleOfZoom(double percent) { return percent * 96 / UnitsPerInch; }

/// Stands in for a page or a staff line: the draw context only remembers their addresses.
template <class Object>
const Object* Token(int number)
{
    static const std::array<int64_t, 32> tokens = {};
    return reinterpret_cast<const Object*>(&tokens.at(size_t(number)));
}

/// A white page with empty staff lines, to try symbols without a score. The first staff line is current.
struct Sheet
{
    static constexpr int Margin = 2 * Space;

    /// The width counts staff spaces. Each staff line has 6 of them above and below it.
    Sheet(double scale, int widthInSpaces, int staffCount = 1)
    {
        const int width = widthInSpaces * Space + 2 * Margin;
        const int height = staffCount * 16 * Space;
        context.SetScale(scale);
        context.ResetPageLayout(PageFlowMode::Stacked);
        context.AddPage(Token<ScorePage>(0), {width, height, Margin, 0, Margin, 0});
        for (int staff = 0; staff < staffCount; ++staff) {
            StaffLinePlacement placement;
            placement.staffNumber = staff;
            placement.spaceAbove = placement.spaceBelow = 6 * Space;
            placement.lineSpacing = Space;
            context.AddStaffLine(Token<StaffLine>(staff), placement);
        }
        context.ComputeTypicalLineSpacing();

        image = QImage(context.ToDevice(width), context.ToDevice(height), QImage::Format_RGB32);
        image.fill(Qt::white);
        dc.AttachPainter(std::make_unique<QPainter>(&image));
        context.Attach(&dc, false, true);
        UseStaff(0);
    }
    ~Sheet() { context.Detach(); }

    void UseStaff(int staff)
    {
        context.SetCurrentStaff(Token<StaffLine>(staff));
        context.UseStaffX();
    }

    CETextStyleMgr styles;
    ScoreDrawContext context{styles};
    QImage image;
    CDC dc;
};

/// From 0 for paper to 1 for full ink.
inline double InkAt(const QImage& image, int x, int y) { return 1 - qGray(image.pixel(x, y)) / 255.0; }

/// The rectangle around all that is at least so much ink.
inline QRect InkBox(const QImage& image, QRect within = {}, double leastInk = 0.5)
{
    within = within.isNull() ? image.rect() : within & image.rect();
    QRect box;
    for (int y = within.top(); y <= within.bottom(); ++y)
        for (int x = within.left(); x <= within.right(); ++x)
            if (InkAt(image, x, y) >= leastInk)
                box |= QRect(x, y, 1, 1);
    return box;
}

} // namespace vx
