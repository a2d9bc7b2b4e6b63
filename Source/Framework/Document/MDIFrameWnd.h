#pragma once

#include "Framework/Document/FrameWnd.h"

class QMdiArea;

namespace vx {

class CMDIChildWnd;

/// The main window: holds the document windows and gives the active one the commands first.
class CMDIFrameWnd : public CFrameWnd
{
    VX_CREATABLE_CLASS(CMDIFrameWnd, CFrameWnd)

public:
    virtual QMdiArea* GetMdiArea() { return nullptr; } ///< the program's main window has one

    CMDIChildWnd* GetActiveChild(bool* maximized = nullptr);         ///< the active document window, or null
    static CFrameWnd* FindFrameOfWidget(const QWidget* frameWidget); ///< null when the widget is no frame's
    CRect GetMdiViewportRect();
    void MaximiseChild(CMDIChildWnd* child);
    void RestoreChild(CMDIChildWnd* child);

    // Commands of the window menu

    static void RegisterCommands();
    virtual void UpdateArrangeCommand(CCmdUI* ui);
    virtual bool ArrangeSubWindows(uint32_t command);
    virtual bool OpenNewWindow();

    // Replaced operations

    CFrameWnd* GetCurrentFrame() override;
    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;
    bool OnCommand(uintptr_t w, QObject* sender) override;
    bool CreateFromResource(uint32_t resourceId, uint32_t style, CWnd* parentWindow, CreateContext* context) override;
    bool CreateClientView(CreateContext*) override { return true; }
    void UpdateTitle(bool addDocument) override;
    void OnSize(uint32_t kind, int width, int height) override;
    bool ShowHelp(uint32_t contextId) override;
    bool PreTranslateEvent(const MessageRecord& message) override;
};

} // namespace vx
