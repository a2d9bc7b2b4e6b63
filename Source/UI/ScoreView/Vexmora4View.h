#pragma once

#include "Framework/Document/ScrollZoomView.h"
#include "ImageEditor/ScanViewPainter.h"
#include "UI/ScoreView/ScoreRuler.h"

#include <memory>

class QKeyEvent;

namespace vx {

class CEMFSplitter;
class CScore;
class CVexmora4Doc;
class ScoreContext;
struct PreviewRestoreState;
struct PrintedPages;

/// What a document tells its score views, as the hint of NotifyAllViews.
namespace score_hint {

constexpr int64_t Changed = 0;
constexpr int64_t PageImagesChanged = 3;

} // namespace score_hint

/// One pane of a score window. Each window has two: one shows the score, the other the scanned pages at the places of
/// the score's pages. They scroll and zoom together. What concerns the notation is left to the view's ScoreContext.
class CVexmora4View : public CScrollZoomView, private ScanViewPainter
{
    VX_CREATABLE_CLASS(CVexmora4View, CScrollZoomView)

public:
    static constexpr uint32_t DeskColour = 0xCCCCCC; ///< Around the pages.

    CVexmora4View();
    ~CVexmora4View() override;

    CVexmora4Doc& GetScoreDocument() const;
    CScore& GetScore() const;
    /// Null while the document is busy or has no pages. Otherwise it is in step with the layout.
    ScoreContext* GetContext();

    bool IsImagePane() const { return isImagePane; }
    void BecomeImagePane() { isImagePane = true; }
    CVexmora4View* GetPartnerPane() const; ///< Null while the panes are made or ended.
    CVexmora4View& GetScorePane();         ///< This one or its partner: commands work there.
    CEMFSplitter& GetSplitter() const;
    bool IsOverlay() const; ///< The scanned pages lie behind the score.

    // The canvas, on which all pages lie, begins behind the rulers.
    CPoint ToCanvas(CPoint windowPoint) { return windowPoint + GetDeviceScrollPosition() - reserved; }
    CPoint ToWindow(CPoint canvasPoint) { return canvasPoint - GetDeviceScrollPosition() + reserved; }
    CRect GetVisibleCanvas();
    CPoint GetLastPress() { return ToCanvas(lastPress); } ///< Where the commands of the context menu act.
    const ScoreRuler& GetRuler(bool vertical) const { return vertical ? verticalRuler : horizontalRuler; }

    // The document, painting, the status bar: Vexmora4View.cpp

    void NotifyAllViews();
    void ShowEditedScore(); ///< Lays all parts out anew, for all views of the document.
    void InvalidateView();  ///< Has the notation drawn anew. Invalidate only repaints what is over it.
    void InvalidateCanvas(const CRect& area); ///< Like Invalidate, for a part of the canvas.
    void ShowCurrentPlace();                  ///< The context has gone to another page, line or staff.
    void ShowCursorPosition(CPoint onPage);   ///< In layout units.
    void ShowMessage(const CString& text);    ///< In the status bar, until the next click or command.
    void ClearMessage();

    int OnCreate(CreateRecord& record) override;
    void OnDestroy() override;
    void OnFirstUpdate() override;
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnViewActivation(bool activate, CView* activated, CView* deactivated) override;
    void OnDraw(CDC& device) override;
    void OnSize(uint32_t kind, int width, int height) override;
    void OnTimer(uint32_t id) override;

    // Scrolling and zooming: Vexmora4ViewScrolling.cpp

    void GoToPage(int index); ///< Among the pages of all parts. Makes it the current one and scrolls to it.
    void ScrollKeepingPlace(CPoint position); ///< The current page stays, however little of it shows there.

    CSize GetLayoutSize() override;      ///< Of the current page.
    CPoint GetPageLayoutSize() override; ///< Its top left corner.
    void SetZoomFactor(double factor) override;
    bool ScrollByOffset(CSize offset, bool doScroll) override;
    void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar) override;

    // Mouse and keys: Vexmora4ViewInput.cpp

    bool IsTyping();
    bool HoldsLetters();    ///< They are meant as text, or were so before a click has closed the editor.
    void EndTyping();       ///< What the user is typing goes into the score.
    void InterruptTyping(); ///< The same, but he may type on.
    void RefreshToolCursor();
    void ShowChosenTool(); ///< Call it after any change of the tool or the symbol.
    void ShowScoreMenu(CPoint windowPoint);

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override { OnLeftButtonDown(flags, point); }
    void OnRightButtonDown(uint32_t flags, CPoint point) override;
    void OnRightButtonUp(uint32_t flags, CPoint point) override;
    void OnRightButtonDoubleClick(uint32_t flags, CPoint point) override { OnRightButtonDown(flags, point); }
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnMouseLeave() override;
    bool OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint) override;
    bool OnCursorRequest(CWnd* window, int hitTest, uint32_t message) override;
    void OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags) override;
    void OnChar(uint32_t character, uint32_t repeats, uint32_t flags) override;
    void OnKeyUp(uint32_t virtualKey, uint32_t repeats, uint32_t flags) override;

    // The scan view window, in the score pane: Vexmora4ViewScanWindow.cpp

    void ShowScanView(bool show);
    void AutoShowScanView(); ///< In place of an open image pane, until HideAutoShownScanView.
    void HideAutoShownScanView();
    void SwitchScanViewMode(uint32_t mode); ///< To CZoomWnd::ShowImage or ShowScore.

    // Paper and sound files, in the score pane: Vexmora4ViewPrinting.cpp

    void SaveAsPdf();
    void OnSaveAsMp3();
    void PrintPreview() override; ///< In this window, until ClosePrintPreview or until the user turns to another.
    void ClosePrintPreview();
    void PageSetupCommand();

    bool PreparePrinting(PrintJobInfo& job) override;
    void BeginPrinting(CDC& device, PrintJobInfo& job) override;
    void OnPrintPage(CDC& device, PrintJobInfo& job) override;
    void EndPrinting(PrintJobInfo& job) override;

    static void RegisterCommands(); ///< See ViewCommands.h.

private:
    enum Timer
    {
        AutoScrollTimer = 2,
        BusyTimer = 6
    };

    void FollowPlayback(const CObject* news);
    void UpdateRulers(const ScoreContext& editing);
    void UpdateStatusBar(const ScoreContext& editing);
    void SetStatusText(int pane, const CString& text);

    void UpdateScrollExtents();
    void TakePartnerAlong();

    ScoreContext* GetContextForMouse(); ///< The image pane has it only for zooming and moving about.
    bool IsOnCanvas(CPoint windowPoint) const { return windowPoint.x >= reserved.cx && windowPoint.y >= reserved.cy; }
    ScoreRuler* FindDraggedRuler();
    void ScrollTowardMouse();
    void BeginNudging();
    void LeaveTypingFor(CView& next);
    bool TakesKeyFromShortcuts(const QKeyEvent& event);

    void AttachScanView();
    void DetachScanView();
    void FollowPrintedLayout();
    void FollowMouseInScanView(CPoint canvasPoint);
    void DrawScanView(CDC& device) override;

    std::unique_ptr<PreviewRestoreState> LeavePreviewMode();

    std::unique_ptr<ScoreContext> context;
    std::unique_ptr<PreviewRestoreState> previewState; ///< While it shows the print preview.
    std::unique_ptr<PrintedPages> printedPages;
    ScoreRuler horizontalRuler{false};
    ScoreRuler verticalRuler{true};
    bool isImagePane = false;
    bool followsPartner = false; ///< While the other pane makes this one do what it has done itself.
    bool keepsPlace = false;     ///< While it scrolls without choosing another current page.
    bool scrollsByItself = false;
    bool showsMessage = false;
    CPoint lastPress;      ///< In the window. It follows the hand tool.
    uint32_t heldKeys = 0; ///< With the buttons, at the last event of the mouse.

    WndPointer scanWindow; ///< Once this view has painted it. It may go first when the program ends.
    int scanViewPage = 0;  ///< The page of the score that is shown there in place of the scan.
    bool scanViewAutoShown = false;
    QList<int> panesBeforeScanView;  ///< Their sizes, when the image pane has made way for it.
    QList<int> panesOfPrintedLayout; ///< Their sizes, when the score has left that since.
    bool wasOverlay = false;         ///< The scan then lay behind the score.
    bool hadPrintedLayout = false;   ///< At the last update, the score was still laid out as it was recognised.
};

} // namespace vx
