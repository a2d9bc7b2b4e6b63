#include "Framework/Controls/ScrollInfo.h"

#include <iterator>

namespace vx::scroll {

uint32_t FromSliderAction(int action)
{
    // In the order of QAbstractSlider::SliderAction
    constexpr uint32_t Codes[] = {End, LineDown, LineUp, PageDown, PageUp, Top, Bottom, ThumbTrack};
    return action >= 0 && action < int(std::size(Codes)) ? Codes[action] : End;
}

} // namespace vx::scroll
