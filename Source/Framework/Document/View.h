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

    virtual void OnFirstUpdate(); ///< once, before the frame is first shown
    /// The document has changed. What hint and object mean is the document's and its views' affair.
    virtual void OnDocumentUpdate(CView*, int64_t, CObject*) { Invalidate(); }

    // Becoming the one that takes keys and commands

    virtual void OnViewActivation(bool activate, CView* activated, CView* deactivated);
    virtual void OnFrameActivation(uint32_t, CFrameWnd*) {}

    // Scrolling

    /// Does, or only tries, what a scroll bar asks for: the horizontal scroll code is in the low byte, the vertical one
    /// in the next; 0xFF leaves a direction alone. True when the position changes.
    virtual bool OnScrollRequest(uint32_t /*codes*/, int /*position*/, bool /*doScroll*/) { return false; }
    virtual bool ScrollByOffset(CSize /*offset*/, bool /*doScroll*/) { return false; }

    // Drawing

    void OnDraw(CDC& context) override = 0;
    /// Moves the context's origin to where the contents begin: in the window, or with a job on paper. OnDraw gets the
    /// window's own origin and calls this when it wants the other.
    virtual void PrepareContext(CDC& context, PrintJobInfo* job);

    // Printing

    /// The print command. Calls the steps below in their order, and tells the user when the printer or file fails.
    virtual void PrintDocument();
    virtual void PrintPreview();

    virtual bool IsDirectFilePrint() const { return false; }     ///< into GetPrintFilePath, without the print dialog
    virtual CString GetPrintFilePath() { return {}; }            ///< may ask the user; empty: he gave up
    virtual bool PreparePrinting(PrintJobInfo&) { return true; } ///< false: don't print
    virtual void BeforePrintPage(PrintJobInfo&) {}               ///< also once before BeginPrinting
    virtual void BeginPrinting(CDC&, PrintJobInfo&) {}
    virtual void OnPrintPage(CDC& context, PrintJobInfo&) { OnDraw(context); }
    virtual void EndPrinting(PrintJobInfo&) {} ///< whenever BeginPrinting was called
    /// For PreparePrinting: lets the user choose the printer and the pages. False when he gave up.
    bool RunPrintDialog(PrintJobInfo& job);

    // Replaced operations of windows

    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;
    const MessageMap& GetClassMessageMap() const override;
    int OnCreate(CreateRecord& record) override;
    void OnDestroy() override;
    int OnMouseActivate(CWnd* frame, int hitTest, uint32_t message) override;
    void AfterDestroy() override;

protected:
    CView() = default;

private:
    friend class CDocument; // sets the document when it takes the view in and lets it go

    CDocument* document = nullptr;
};

} // namespace vx
