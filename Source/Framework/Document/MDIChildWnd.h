#pragma once

#include "Framework/Document/FrameWnd.h"

namespace vx {

/// A document window inside the main window. Its widget is a QMdiSubWindow, which the frame owns and takes out of the
/// area when it ends; Qt never closes it by itself.
class CMDIChildWnd : public CFrameWnd
{
    VX_CREATABLE_CLASS(CMDIChildWnd, CFrameWnd)

public:
    /// Makes the sub-window and in it the view. It joins the main window's area when it is first shown.
    virtual bool CreateSubWindow(const char* title, uint32_t style, const CRect& rect, CWnd* mainWindow,
                                 CreateContext* context);
    /// Ends the view and the frame. Frames with several views override this and end theirs first.
    virtual void CloseSubWindow();

    // Replaced operations

    bool CreateFromResource(uint32_t id, uint32_t style, CWnd* parentWindow, CreateContext* context) override;
    int OnCreate(CreateRecord& record) override;
    bool DestroyWindow() override;
    void ShowAndActivate(int showCommand) override;
    void UpdateTitle(bool addDocument) override;

protected:
    virtual CString
    GetWindowTitle(); ///< of the sub-window: the document's title, and its number when there are several
};

} // namespace vx
