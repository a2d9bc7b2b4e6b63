#include "UI/ScoreView/Vexmora4View.h"

#include "App/Vexmora4Doc.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/GDI/DC.h"
#include "Resources/ResourceTables.h"
#include "Score/Layout/ScorePage.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/StatusPanes.h"

#include <QCoreApplication>
#include <QPaintEvent>
#include <QPainter>

#include <cmath>

namespace vx {

namespace {

constexpr TextId PleaseWait = 63056;
constexpr ColorRef DeskColour = 0xCCCCCC;
constexpr int BusyTimer = 6;
constexpr int BusyInterval = 500; // milliseconds between two looks at a busy document
constexpr double UnitsPerCentimetre = 3600;

struct StatusTexts
{
    Q_DECLARE_TR_FUNCTIONS(StatusTexts)
};

} // namespace

CVexmora4View::CVexmora4View() = default;
CVexmora4View::~CVexmora4View() = default;

CVexmora4Doc& CVexmora4View::GetScoreDocument() const { return *static_cast<CVexmora4Doc*>(GetDocument()); }

CScore& CVexmora4View::GetScore() const { return GetScoreDocument().GetScore(); }

ScoreContext* CVexmora4View::GetContext()
{
    if (GetDocument() == nullptr || GetScoreDocument().IsBusy() || !GetScoreDocument().IsScoreDocument())
        return nullptr;
    if (!context)
        context = std::make_unique<ScoreContext>(GetScore());
    context->SetZoom(GetZoomFactor());
    return context->KeepInStep() ? context.get() : nullptr;
}

CVexmora4View* CVexmora4View::GetPartnerPane() const
{
    const auto* splitter = DynamicDowncast<CEMFSplitter>(GetParentWnd());
    if (splitter == nullptr)
        return nullptr;
    return isImagePane ? splitter->GetScorePane() : splitter->GetImagePane();
}

// The document

void CVexmora4View::OnFirstUpdate()
{
    CScrollZoomView::SetZoomFactor(100 / GetZoomPercentScale());
    CScrollZoomView::OnFirstUpdate();
}

void CVexmora4View::OnDocumentUpdate(CView*, int64_t hint, CObject*)
{
    if (hint == score_hint::PageImagesChanged && context)
        context->ReleasePageImages();
    if (hint == score_hint::Changed) {
        UpdateScrollExtents();
        UpdateStatusBar();
    }
    Invalidate();
}

void CVexmora4View::OnSize(uint32_t kind, int width, int height)
{
    CScrollZoomView::OnSize(kind, width, height);
    UpdateScrollExtents();
    if (CVexmora4View* partner = GetPartnerPane(); partner && isImagePane)
        partner->TakePartnerAlong();
}

/// With room after the last page, so that its end can be brought away from the window's edge.
void CVexmora4View::UpdateScrollExtents()
{
    const ScoreContext* pages = GetContext();
    if (pages == nullptr || !widget)
        return;
    const int centimetre = int(GetZoomFactor() * UnitsPerCentimetre / 100);
    const CSize canvas = pages->GetLayoutExtent();
    SetScrollExtents({canvas.cx + widget->width() / 4, canvas.cy + widget->height() / 4}, {centimetre, centimetre});
}

// Painting

void CVexmora4View::OnDraw(CDC& device)
{
    const QPaintEvent* event = device.GetPaintEvent();
    const CRect area = event != nullptr ? CRect::FromQRect(event->rect()) : GetClientArea();
    device.GetPainter()->fillRect(area.ToQRect(), QColorFromColorRef(DeskColour));
    if (GetDocument() != nullptr && GetScoreDocument().IsBusy()) {
        device.GetPainter()->drawText(GetClientArea().ToQRect(), Qt::AlignCenter, ResourceText(PleaseWait));
        StartTimer(BusyTimer, BusyInterval);
        return;
    }
    ScoreContext* pages = GetContext();
    if (pages == nullptr)
        return;
    PrepareContext(device, nullptr);
    const CRect clip = area.Moved(CPoint() - device.GetOrigin());
    if (isImagePane)
        pages->DrawPageImages(device, clip);
    else
        pages->Draw(device, clip);
}

void CVexmora4View::OnTimer(uint32_t id)
{
    if (id != BusyTimer || GetScoreDocument().IsBusy())
        return;
    StopTimer(BusyTimer);
    OnDocumentUpdate(nullptr, score_hint::Changed, nullptr);
}

// The status bar

void CVexmora4View::SetStatusText(int pane, const CString& text)
{
    if (CFrameWnd* frame = FindParentFrame())
        frame->GetStatusBar()->SetPaneText(pane, text);
}

void CVexmora4View::UpdateStatusBar()
{
    const ScoreContext* pages = isImagePane ? nullptr : GetContext();
    if (pages == nullptr)
        return;
    const ScorePage& page = pages->GetCurrentPage();
    CString text;
    text.Format(CString(StatusTexts::tr(" Part %d / %d")), GetScore().IndexOfPart(page.GetPart()) + 1,
                int(GetScore().GetParts().size()));
    SetStatusText(status_pane::Part, text);
    text.Format(CString(StatusTexts::tr(" Page %d / %d")), page.GetIndex() + 1, pages->CountPagesOfCurrentPart());
    SetStatusText(status_pane::Page, text);
    SetStatusText(status_pane::PageName, " " + page.DescribeSize());
    text.Format("%3d%%", int(std::lround(GetZoomPercent())));
    SetStatusText(status_pane::Zoom, text);
}

void CVexmora4View::ShowCursorPosition(CPoint layoutPoint)
{
    const CSize onPage = layoutPoint - GetPageLayoutSize();
    const double x = std::abs(onPage.cx), y = std::abs(onPage.cy);
    CString text;
    if (ProgramSettings().GetPageInt(app_setting::PageUnits) == app_setting::Centimetres)
        text.Format(" %.1lf,%.1lf cm", x / UnitsPerCentimetre, y / UnitsPerCentimetre);
    else
        text.Format(CString(StatusTexts::tr(" %.2lf,%.2lf inches")), x / UnitsPerInch, y / UnitsPerInch);
    SetStatusText(status_pane::Position, text);
}

} // namespace vx
