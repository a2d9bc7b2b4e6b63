#pragma once

#include "Framework/Controls/ComboBox.h"

namespace vx {

/// Chooses what the controllers view shows.
class CGrCtControllerCmb : public CComboBox
{
    VX_CLASS(CGrCtControllerCmb, CComboBox)

public:
    // Its items. Controller n, from 1 to 127, is item n + TempoLane.
    static constexpr int VelocityLane = 0;
    static constexpr int TempoLane = 1;

    bool CreateInView(CWnd& view);
    void PlaceAt(int right, int bottom); ///< In the corner of the view.
};

} // namespace vx
