#pragma once

#include "Framework/Document/ScrollZoomView.h"
#include "UI/Palettes/RecentSymbolList.h"

namespace vx {

class CEditTransaction;
class ScoreContext;
class StaffLine;

/// The curves of velocity and tempo over the staves of one view: which of them show, and the strokes of the mouse that
/// redraw them. The view's ScoreContext owns it.
class ControllerCurves
{
public:
    enum class Kind
    {
        None,
        Velocity,
        Tempo
    };
    enum class Look
    {
        Invisible,
        Background,
        Filled,
        Lines
    };

    explicit ControllerCurves(ScoreContext& context) : context(context) {}

    Look GetLook() const { return look; }
    void SetLook(Look newLook) { Show(kind, newLook); }
    void Toggle(Kind which); ///< Shows it as lines, or puts those away.
    Kind GetShown() const { return look == Look::Invisible ? Kind::None : kind; }
    bool AreShown() const { return GetShown() != Kind::None; }

    // One step of the history is open from the press to the release. BeginStroke opens it, and whoever ends the drag
    // closes it. Both return false when there is nothing to draw on.
    bool BeginStroke(const ViewPosition& position);
    bool ContinueStroke(const ViewPosition& position);

private:
    void Show(Kind newKind, Look newLook);

    ScoreContext& context;
    Kind kind = Kind::None;
    Look look = Look::Invisible;
    PaletteSnapshot toolBefore; ///< While the curves are in front.
    ViewPosition strokeEnd;     ///< How far the stroke has come.
};

} // namespace vx
