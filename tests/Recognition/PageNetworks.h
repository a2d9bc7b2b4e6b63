#pragma once

#include "Recognition/DrawnPage.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

/// The networks, as they read a drawn page.
struct PageNetworks : trevakin::Trevakin
{
    explicit PageNetworks(DrawnPage& page)
    {
        SetPageImage(std::make_shared<trevakin::Image>(MakePageInkImage(page.Runs())));
        LoadNets();
    }
};

} // namespace vx
