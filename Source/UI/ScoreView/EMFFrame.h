/*
 * Declares a child frame that owns its splitter by value, so the splitter lives just as long as
 * the window, and hands out a reference to it.
 */
#pragma once

#include "Framework/Document/ChildFrame.h"
#include "UI/ScoreView/EMFSplitter.h"

namespace vx {

/// The window of a score document.
class CEMFFrame : public CChildFrame
{
    VX_CREATABLE_CLASS(CEMFFrame, CChildFrame)

public:
    static void RegisterCommands();

    CEMFSplitter& GetSplitter() { return splitter; }

    bool CreateClientView(CreateContext* context) override;
    void InitialUpdate(CDocument* document, bool makeVisible) override;

private:
    CEMFSplitter splitter;
};

} // namespace vx
