#pragma once

#include "Framework/Document/ScrollZoomView.h"

#include <memory>

namespace vx {

class CEMFSplitter;
class CScore;
class CVexmora4Doc;
class ScoreContext;

/// What a document tells its score views, as the hint of NotifyAllViews.
namespace score_hint {

constexpr int64_t Changed = 0;
constexpr int64_t PageImagesChanged = 3;

} // namespace score_hint

/// One pane of a score window. Each window has two: one shows the score, the other the scanned pages at the places of
/// the score's pages. They scroll and zoom together. What concerns the notation is left to the view's ScoreContext.
class CVexmora4View : public CScrollZoomView
{
    VX_CREATABLE_CLASS(CVexmora4View, CScrollZoomView)

public:
    CVexmora4View();
    ~CVexmora4View() override;

    CVexmora4Doc& GetScoreDocument() const;
    CScore& GetScore() const;
    /// Null while the document is busy or has no pages. Otherwise it is in step with the layout.
    ScoreContext* GetContext();

    bool IsImagePane() const { return isImagePane; }
    void BecomeImagePane() { isImagePane = true; }
    CVexmora4View* GetPartnerPane() const; ///< Null while the panes are made or ended.

    // The document, painting, the status bar: Vexmora4View.cpp

    void OnFirstUpdate() override;
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnDraw(CDC& device) override;
    void OnSize(uint32_t kind, int width, int height) override;
    void OnTimer(uint32_t id) override;

    // Scrolling, zooming, mouse and keys: Vexmora4ViewInput.cpp

    CSize GetLayoutSize() override;      ///< Of the current page.
    CPoint GetPageLayoutSize() override; ///< Its top left corner.
    void SetZoomFactor(double factor) override;
    bool ScrollByOffset(CSize offset, bool doScroll) override;
    void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;

    // Commands: Vexmora4ViewCommands.cpp

    static void RegisterCommands();
    void GoToPage(int index); ///< Among the pages of all parts. Makes it the current one and scrolls to it.
    void ShowEditedScore();   ///< Lays it out anew, for all views of the document.

private:
    void UpdateScrollExtents();
    void UpdateStatusBar();
    void ShowCursorPosition(CPoint layoutPoint);
    void SetStatusText(int pane, const CString& text);

    void TakePartnerAlong();
    void SetCurrentPage(int index);
    void MakeVisiblePageCurrent();

    void OnDocumentPreferences();
    void OnTextStyles();
    void OnPageSetup();
    void InsertPart(int offset); ///< 0 before the current part, 1 after it.

    std::unique_ptr<ScoreContext> context;
    bool isImagePane = false;
    bool followsPartner = false; ///< While the other pane makes this one do what it has done itself.
};

} // namespace vx
