#include "Framework/Controls/ScrollInfo.h"

#include <iterator>

namespace vx::scroll {

uint32_t FromSliderAction(int action)
{
    // In the order of QAbstractSlider::SliderAction
    constexpr uint32_t codes[] = {End, LineDown, LineUp, PageDown, PageUp, Top, Bottom, ThumbTrack};
    return action >= 0 && action < int(std::size(codes)) ? codes[action] : End;
}

} // namespace vx::scroll
