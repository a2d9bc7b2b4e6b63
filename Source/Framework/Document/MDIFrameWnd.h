#pragma once

#include "Framework/Document/FrameWnd.h"

class QMdiSubWindow;

namespace vx {

class CMDIChildWnd;
class VXQtMdiArea;

/// The main window: holds the document windows and gives the active one the commands first. Unlike other frames it does
/// not delete itself: the application that made it deletes it after the event loop.
class CMDIFrameWnd : public CFrameWnd
{
    VX_CREATABLE_CLASS(CMDIFrameWnd, CFrameWnd)

public:
    virtual VXQtMdiArea* GetMdiArea() { return nullptr; } ///< the program's main window has one

    CMDIChildWnd* GetActiveChild();                                  ///< the active document window, or null
    static CFrameWnd* FindFrameOfWidget(const QWidget* frameWidget); ///< null when the widget is no frame's
    CRect GetMdiViewportRect();

    /// The main window calls this when it has made its area. From then on its frames learn which of them is active.
    void FollowArea(VXQtMdiArea& area);
    virtual void OnSubWindowActivated(QMdiSubWindow* subWindow); ///< null: none, or the program is in the background

    // Commands of the window menu

    static void RegisterCommands();
    virtual void UpdateArrangeCommand(CCmdUI* ui);
    virtual void ArrangeSubWindows(uint32_t command);
    virtual void OpenNewWindow(); ///< a second window on the active document

    // Replaced operations

    CFrameWnd* GetCurrentFrame() override;
    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;
    bool CreateFromResource(uint32_t id, uint32_t style, CWnd* parentWindow, CreateContext* context) override;
    bool CreateClientView(CreateContext*) override { return true; }
    void UpdateTitle(bool addDocument) override;
    void AfterDestroy() override {}
};

} // namespace vx
