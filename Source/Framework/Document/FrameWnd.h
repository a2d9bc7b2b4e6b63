#pragma once

#include "Framework/Windows/Wnd.h"

#include <vector>

namespace vx {

class CDocument;
class CStatusBarMac;
class CView;

/// A window around a view: creates the view, gives it the commands first, shows the document's title, and closes the
/// document with its last frame.
///
/// Who deletes what: a frame deletes itself when its window has gone, and so does its view. Closing a frame that shows
/// the last view of a document ends the document too. A frame owns its status bar.
class CFrameWnd : public CWnd
{
    VX_CREATABLE_CLASS(CFrameWnd, CWnd)

public:
    CFrameWnd();
    ~CFrameWnd() override;

    /// Every frame there is, in the order of their making.
    static const std::vector<CFrameWnd*>& GetFrames();

    // Creating

    /// Title, menu bar and help come from the resource id, the view from the context. False when that failed: then the
    /// caller ends the frame with DestroyOrRelease.
    virtual bool CreateFromResource(uint32_t resourceId, uint32_t style, CWnd* parentWindow, CreateContext* context);
    /// For classes that have made their widget.
    virtual bool CreateWindow(const char* title, uint32_t style, const CRect& rect, CWnd* parentWindow,
                              CreateContext* context);
    virtual bool CreateClientView(CreateContext* context); ///< also true when the context names no view
    virtual void InitialUpdate(CDocument* document, bool makeVisible);
    virtual void ShowAndActivate(int showCommand); ///< of show::

    // The view that takes keys and commands, and its document

    CView* GetCurrentView() const { return currentView; }
    void SetCurrentView(CView* view, bool notify);
    CView* FindOtherView(const CView* except) const;      ///< any view in this frame but that one, or null
    virtual CDocument* GetActiveDocument();               ///< without a current view, that of any view in the frame
    virtual CFrameWnd* GetCurrentFrame() { return this; } ///< the main window answers its active document window

    // Title and layout

    virtual void UpdateTitle(bool addDocument);
    void UpdateTitleText(const char* documentTitle); ///< null: only the frame's own title
    virtual void RecalcLayout();

    // Status bar

    CStatusBarMac* GetStatusBar();        ///< made on first use
    static CString GetIdleText();         ///< what the status bar shows while there is nothing else to say
    CStatusBarMac* FindStatusBar() const; ///< null when it was never asked for

    // Replaced operations of windows

    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;
    bool DestroyWindow() override;
    bool BeforeCreate(CreateRecord& record) override;
    int OnCreate(CreateRecord& record) override;
    void OnActivate(uint32_t state, CWnd* other, bool minimized) override;
    void OnClose() override;
    void OnSize(uint32_t kind, int width, int height) override;
    void OnSetFocus(CWnd* previous) override;
    bool IsFrameWindow() const override { return true; }
    void AfterDestroy() override { delete this; }

    static constexpr int NotNumbered = -1;
    int windowNumber = NotNumbered;      ///< among the frames of the document; 0 for the only one
    int showDelay = show::AsAppropriate; ///< a show command to carry out in the next idle time

protected:
    static constexpr CRect DefaultRect{400, 400, 800, 800}; ///< where frames begin, on the screen or in their area

    bool IsMainWindow() const;

    CView* clientView = nullptr; ///< fills the client area
    CString title;
    uint32_t frameStyle = 0; ///< style::AddDocumentTitle and DocumentTitleFirst say what the title shows
    uint32_t resourceId = 0; ///< the one it was created from; also that of its menu bar

private:
    CView* currentView = nullptr;
    QPointer<CStatusBarMac> ownStatusBar; ///< owned; the main window's status bar may delete it first
    bool inLayout = false;
};

/// The program's main window; null before it is made and after its end.
CFrameWnd* GetMainFrame();

} // namespace vx
