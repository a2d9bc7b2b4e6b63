#pragma once

#include "Framework/Document/ScrollView.h"

namespace vx {

/// A view made of controls. The deriving class builds its form on the canvas, at the latest in OnFirstUpdate, and binds
/// the controls to its members in ExchangeData.
class CFormView : public CScrollView
{
    VX_CLASS(CFormView, CScrollView)

public:
    void OnFirstUpdate() override;
    /// Leaves the focus alone when one of the controls has it.
    void OnViewActivation(bool activate, CView* activated, CView* deactivated) override;
};

} // namespace vx
