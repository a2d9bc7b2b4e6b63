#pragma once

#include "Framework/Document/ChildFrame.h"
#include "Framework/Windows/SplitterWnd.h"

namespace vx {

/// The window of a drawing. It can be split into two views, one above the other.
class CDrawingFrame : public CChildFrame
{
    VX_CREATABLE_CLASS(CDrawingFrame, CChildFrame)

public:
    static void RegisterCommands();

    bool CreateClientView(CreateContext* context) override;

private:
    void ToggleSplit();

    CSplitterWnd splitter;
};

} // namespace vx
