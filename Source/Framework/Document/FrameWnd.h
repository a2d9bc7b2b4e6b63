#pragma once

#include "Framework/Windows/Wnd.h"

#include <vector>

namespace vx {

class CDocument;
class CView;

/// A window around a view: creates the view, gives it the commands first, shows the document's title, and closes the
/// document with its last frame. Deletes itself when its window has gone.
class CFrameWnd : public CWnd
{
    VX_CREATABLE_CLASS(CFrameWnd, CWnd)

public:
    CFrameWnd();
    ~CFrameWnd() override;

    /// Every frame there is, in the order of their making.
    static const std::vector<CFrameWnd*>& GetFrames();

    // Creating

    /// Title and help come from the resource id, the view from the context. False when that failed.
    virtual bool CreateFromResource(uint32_t resourceId, uint32_t style, CWnd* parentWindow, CreateContext* context);
    /// For classes that have made their widget.
    virtual bool CreateWindow(const char* title, uint32_t style, const CRect& rect, CWnd* parentWindow,
                              CreateContext* context);
    virtual bool CreateClientView(CreateContext* context); ///< also true when the context names no view
    virtual void InitialUpdate(CDocument* document, bool makeVisible);
    virtual void ShowAndActivate(int showCommand);

    // The view that takes keys and commands, and its document

    CView* GetCurrentView() const { return currentView; }
    void SetCurrentView(CView* view, bool notify);
    virtual CDocument* GetActiveDocument();
    virtual CFrameWnd* GetCurrentFrame() { return this; } ///< the main window answers its active document window

    // Title, layout, status

    virtual void UpdateTitle(bool addDocument);
    void UpdateTitleText(const char* documentTitle); ///< null: only the frame's own title
    virtual void RecalcLayout(bool notify);
    virtual void OnIdleRefresh();
    virtual CWnd* GetStatusBarWindow();
    virtual uint32_t SetMessageText(uint32_t id, const char* text); ///< answers the id of the text before

    // Commands

    static void RegisterCommands();
    virtual void OnUpdateBarCommand(CCmdUI* ui);
    virtual bool OnBarCommand(uint32_t) { return false; } ///< there is no bar to show or hide
    virtual void OnUpdateKeyIndicator(CCmdUI* ui);
    virtual void ApplySystemCommand(uint32_t command);

    // Help

    virtual bool ShowHelp(uint32_t contextId);
    virtual uint32_t GetHelpContextId() const { return helpId == 0 ? 0 : helpId + 0x20000; }
    static bool HasOwnHelpId(uint32_t id) { return (id >= 1 && id <= 0xE000) || id > 0xE002; }

    // Replaced operations of windows

    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;
    int OnCreate(CreateRecord& record) override;
    void OnActivate(uint32_t state, CWnd* other, bool minimized) override;
    void OnClose() override;
    void OnSize(uint32_t kind, int width, int height) override;
    void OnSetFocus(CWnd* previous) override;
    bool OnEraseBackground(CDC* context) override;
    void OnHorizontalScroll(uint32_t, int, CWnd*) override {}
    void OnVerticalScroll(uint32_t, int, CWnd*) override {}
    bool IsFrameWindow() const override { return true; }
    void AfterDestroy() override { delete this; }

    static constexpr int NotNumbered = -1;
    int windowNumber = NotNumbered;      ///< among the frames of the document; 0 for the only one
    int showDelay = show::AsAppropriate; ///< a show command to carry out in the next idle time

protected:
    enum IdleWork : uint32_t
    {
        IdleMenu = 1,
        IdleTitle = 2,
        IdleNotify = 4,
        IdleLayout = 8
    };

    CView* clientView = nullptr; ///< fills the client area
    CView* currentView = nullptr;
    CString title;
    uint32_t helpId = 0; ///< the resource id it was created from
    uint32_t trackedMessageId = 0;
    uint32_t lastMessageId = 0;
    uint32_t idleWork = 0;
    bool inLayout = false;
};

} // namespace vx
