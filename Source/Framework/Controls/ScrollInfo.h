#pragma once

#include <cstdint>

namespace vx {

/// What a user did to a scroll bar or slider.
namespace scroll {

constexpr uint32_t LineUp = 0; ///< or left
constexpr uint32_t LineDown = 1;
constexpr uint32_t PageUp = 2;
constexpr uint32_t PageDown = 3;
constexpr uint32_t ThumbPosition = 4; ///< a drag has ended there
constexpr uint32_t ThumbTrack = 5;    ///< dragging; for views: go to this position
constexpr uint32_t Top = 6;
constexpr uint32_t Bottom = 7;
constexpr uint32_t End = 8;

uint32_t FromSliderAction(int action); ///< of QAbstractSlider::SliderAction

} // namespace scroll

/// The values of a scroll bar, of which the mask names those that count.
/// The maximum is the last line of the contents: a bar can move up to maximum less page.
struct ScrollInfo
{
    static constexpr uint32_t Range = 1;
    static constexpr uint32_t Page = 2;
    static constexpr uint32_t Position = 4;
    static constexpr uint32_t TrackPosition = 0x10;
    static constexpr uint32_t LineStep = 0x20;

    uint32_t mask = 0;
    int32_t minimum = 0;
    int32_t maximum = 0;
    int32_t page = 0;
    int32_t position = 0;
    int32_t trackPosition = 0;
    int32_t lineStep = 0;
};

} // namespace vx
