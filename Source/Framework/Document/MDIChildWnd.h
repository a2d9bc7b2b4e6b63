#pragma once

#include "Framework/Document/FrameWnd.h"

namespace vx {

class CMDIFrameWnd;

/// A document window inside the main window: its widget is a sub-window of the main window's area.
class CMDIChildWnd : public CFrameWnd
{
    VX_CREATABLE_CLASS(CMDIChildWnd, CFrameWnd)

public:
    virtual bool CreateSubWindow(const char* title, uint32_t style, const CRect& rect, CMDIFrameWnd* mainWindow,
                                 CreateContext* context);
    virtual void CloseSubWindow();

    // Replaced operations

    bool CreateFromResource(uint32_t resourceId, uint32_t style, CWnd* parentWindow, CreateContext* context) override;
    int OnCreate(CreateRecord& record) override;
    bool DestroyWindow() override;
    void ShowAndActivate(int showCommand) override;
    void OnSize(uint32_t kind, int width, int height) override;
    int OnMouseActivate(CWnd* frame, int hitTest, uint32_t message) override;
    void OnMdiActivate(bool activate, CWnd* activated, CWnd* deactivated) override;
    CWnd* GetStatusBarWindow() override;
    void UpdateTitle(bool addDocument) override;
    const MessageMap& GetClassMessageMap() const override;

private:
    bool pseudoInactive = false; ///< hidden while it was the active one, and counted as deactivated
};

} // namespace vx
