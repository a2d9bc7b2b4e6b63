#pragma once

#include "Framework/Windows/Wnd.h"

namespace vx {

class CDocument;
struct PrintJobInfo;

/// A window that shows a document inside a frame. It belongs to its document's list of views from its creation to its
/// end, and deletes itself when its window has gone.
class CView : public CWnd
{
    VX_CLASS(CView, CWnd)

public:
    ~CView() override = 0;

    bool IsView() const override { return true; }
    CDocument* GetDocument() const { return document; } ///< null while it belongs to none

    // The document

    virtual void OnFirstUpdate() { OnDocumentUpdate(nullptr, 0, nullptr); } ///< once, before the frame is first shown
    /// The document has changed. What hint and object mean is the document's and its views' affair.
    virtual void OnDocumentUpdate(CView*, int64_t, CObject*) { Invalidate(); }

    // Becoming the one that takes keys and commands

    virtual void OnViewActivation(bool activate, CView* activated, CView* deactivated);
    virtual void OnFrameActivation(uint32_t, CFrameWnd*) {}

    // Scrolling

    /// The horizontal scroll code in the low byte, the vertical one in the next; 0xFF leaves a direction alone.
    virtual bool OnScrollRequest(uint32_t, uint32_t, bool) { return false; }
    virtual bool ScrollByOffset(CSize, bool) { return false; } ///< true: the position changes

    // Drawing, on the screen (without a job) and on paper

    void OnDraw(CDC& context) override = 0;
    virtual void PrepareContext(CDC& context, PrintJobInfo* job);

    // Printing

    virtual bool IsDirectFilePrint() const { return false; }
    virtual CString GetPrintFilePath() const { return {}; }
    virtual bool PreparePrinting(PrintJobInfo&) { return true; } ///< false: don't print
    virtual void BeforePrintPage(PrintJobInfo&) {}               ///< also once before printing starts
    virtual void BeginPrinting(CDC&, PrintJobInfo&) {}
    virtual void OnPrintPage(CDC& context, PrintJobInfo&) { OnDraw(context); }
    virtual void EndPrinting(PrintJobInfo&) {}

    // Commands

    virtual void OnUpdateSplitCommand(CCmdUI*) {}
    virtual bool OnSplitCommand(uint32_t) { return false; }
    virtual void OnUpdateNextPaneCommand(CCmdUI*) {}
    virtual bool OnNextPaneCommand(uint32_t) { return false; }

    // Replaced operations of windows

    /// Registers the view with its parent; OnCreate of the deriving class makes the widget.
    bool Create(const char* title, uint32_t style, const CRect& rect, CWnd* parent, int id,
                CreateContext* context = nullptr) override;
    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;
    const MessageMap& GetClassMessageMap() const override;
    int OnCreate(CreateRecord& record) override;
    void OnDestroy() override;
    void OnPaint() override;
    int OnMouseActivate(CWnd* frame, int hitTest, uint32_t message) override;
    void AfterDestroy() override;

protected:
    CView() = default;

private:
    friend class CDocument; // sets the document when it takes the view in and lets it go

    CDocument* document = nullptr;
};

} // namespace vx
