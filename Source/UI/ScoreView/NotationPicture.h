#pragma once

#include "Framework/Core/Geometry.h"

#include <QPixmap>

#include <functional>
#include <tuple>

namespace vx {

class CDC;
class StaffLine;
class SystemLine;

/// All that the view adds to the way in which the notation is drawn.
struct NotationLook
{
    const StaffLine* currentStaffLine = nullptr; ///< Null, like the line, unless it looks different from the others.
    const SystemLine* currentLine = nullptr;
    enum class Faded
    {
        Nothing,
        OtherStaves,
        OtherLines,
        All
    } faded = Faded::Nothing;
    bool handles = false;
    bool reachOfWords = false; ///< How far words such as "rit." hold.
    bool velocities = false;
    bool tempo = false;
    bool staffMarkers = false; ///< Beside the staves of the current line.
    bool scans = false;        ///< The scanned pages behind the notation.

    auto Values() const
    {
        return std::tie(currentStaffLine, currentLine, faded, handles, reachOfWords, velocities, tempo, staffMarkers,
                        scans);
    }
};

/// Keeps what a window shows of the notation, so that a move of the mouse does not draw it again, and scrolling draws
/// only what comes into view.
class NotationPicture
{
public:
    using Drawing = std::function<void(CDC& device, const CRect& clip)>;

    void Drop() { covered = {}; } ///< Call it whenever the score or its layout has changed.
    /// Puts this rectangle of the canvas onto the device, whose origin is that of the canvas.
    void Paint(CDC& device, const CRect& window, const NotationLook& look, const Drawing& draw);

private:
    void Redraw(const QRegion& missing, const Drawing& draw);

    QPixmap pixels;
    QRect covered; ///< Of the canvas.
    NotationLook drawnLook;
};

} // namespace vx
