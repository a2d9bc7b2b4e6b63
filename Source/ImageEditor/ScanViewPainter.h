#pragma once

namespace vx {

class CDC;

/// Decides what the scan view window shows: the score view that the user works in. It takes itself out of the window
/// before it goes.
class ScanViewPainter
{
public:
    /// Draws into the window's client area, with the window's page image, view point and zoom.
    virtual void DrawScanView(CDC& context) = 0;

protected:
    ~ScanViewPainter() = default;
};

} // namespace vx
