/*
 * Keeps a grid of panes as child windows inside a QSplitter. There is no list of panes: each place
 * is turned into a control id by PaneId and looked up among the children, so the ids and the two
 * counts must always agree. CreateStatic sets the counts and makes the widget, and must come
 * before CreatePaneView; Create does both for two stacked panes. Deleting renumbers the panes that
 * follow, and scrolling finds the bar's place and repeats the call along its row or column.
 */
#include "Framework/Windows/SplitterWnd.h"

#include "Framework/Controls/ScrollBar.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"
#include "Framework/Windows/Splitters.h"

#include <QLayout>
#include <QMdiSubWindow>
#include <QSplitter>

#include <algorithm>

namespace vx {

namespace {

void EndPane(const WndPointer& pane)
{
    // DestroyWindow may delete the pane, hence the second check. An empty place gives a null
    // pointer and is skipped.
    if (pane)
        pane->DestroyWindow();
    if (pane)
        pane->OnWindowGone(); // a view deletes itself
}

} // namespace

// Called here because in the base destructor the OnDestroy of this class could no longer be
// reached.
CSplitterWnd::~CSplitterWnd() { DestroyWindow(); }

QSplitter* CSplitterWnd::GetSplitter() const { return qobject_cast<QSplitter*>(widget); }

// Creating

bool CSplitterWnd::CreateQtWidget(QWidget* container, CreateRecord&)
{
    auto* splitter = new QSplitter(Qt::Vertical, container);
    outerWidget = splitter;
    // In an MDI child the splitter belongs in the layout of the inner widget, which must exist by
    // now.
    if (auto* subWindow = qobject_cast<QMdiSubWindow*>(container))
        subWindow->widget()->layout()->addWidget(splitter);
    return true;
}

bool CSplitterWnd::CreateStatic(CWnd* frame, int rows, int columns, uint32_t style, int id)
{
    rowCount = rows;
    columnCount = columns;
    return CWnd::Create("", style | style::Visible, CRect(), frame, id);
}

bool CSplitterWnd::Create(CWnd* frame, CSize minimum, CreateContext* context, uint32_t style, int id)
{
    // Must be set first, as CreatePaneView applies it to each pane.
    minimumPane = minimum;
    if (!CreateStatic(frame, 2, 1, style, id))
        return false;
    if (!CreatePaneView(0, 0, context) || !CreatePaneView(1, 0, context)) {
        // If only the second pane failed, this also ends the first one, through OnDestroy.
        DestroyWindow();
        return false;
    }
    CollapseFirstPane();
    return true;
}

bool CSplitterWnd::CreatePaneView(int row, int column, CreateContext* context)
{
    auto* pane = static_cast<CWnd*>(context->viewClass->Create());
    if (!pane)
        return false;
    // A failed Create may already have deleted the pane, so it is released only if it still
    // exists.
    const WndPointer alive(pane);
    if (!pane->Create("", style::Child | style::Visible, CRect(), this, PaneId(row, column), context)) {
        if (alive)
            pane->DestroyOrRelease();
        return false;
    }
    pane->GetWidget()->setMinimumSize(minimumPane.ToQSize());
    return true;
}

// The panes

CWnd* CSplitterWnd::GetPane(int row, int column) const { return FindChildById(PaneId(row, column)); }

void CSplitterWnd::DeleteView(int row, int column)
{
    const WndPointer pane = GetPane(row, column);
    CFrameWnd* frame = FindParentFrame();
    // The frame gets another current view before this one ends, so that it does not keep a deleted
    // one.
    if (pane && frame && frame->GetCurrentView() == pane.Get())
        frame->SetCurrentView(frame->FindOtherView(frame->GetCurrentView()), true);
    EndPane(pane);
}

void CSplitterWnd::DestroyAllPanes()
{
    for (int row = 0; row < rowCount; ++row)
        for (int column = 0; column < columnCount; ++column)
            EndPane(GetPane(row, column));
}

void CSplitterWnd::RenumberPane(int row, int column, int newRow, int newColumn)
{
    if (CWnd* pane = GetPane(row, column))
        pane->SetControlId(PaneId(newRow, newColumn));
}

// The row must exist. Its panes end first, then the later ones move into the freed ids in
// ascending order: with three rows, deleting row 0 turns 0xE910 into 0xE900, then 0xE920 into
// 0xE910. Another order would give two panes the same id. The count drops last because the loops
// need the old one.
void CSplitterWnd::DeleteRow(int row)
{
    for (int column = 0; column < columnCount; ++column) {
        DeleteView(row, column);
        for (int next = row + 1; next < rowCount; ++next)
            RenumberPane(next, column, next - 1, column);
    }
    --rowCount;
}

void CSplitterWnd::DeleteColumn(int column)
{
    for (int row = 0; row < rowCount; ++row) {
        DeleteView(row, column);
        for (int next = column + 1; next < columnCount; ++next)
            RenumberPane(row, next, row, next - 1);
    }
    --columnCount;
}

void CSplitterWnd::OnDestroy()
{
    // The panes must end while they can still be found as children of this window.
    DestroyAllPanes();
    CWnd::OnDestroy();
}

// Scrolling together

std::optional<CPoint> CSplitterWnd::FindPaneOfBar(int direction, const CWnd* scrollBar) const
{
    for (int row = 0; row < rowCount; ++row)
        for (int column = 0; column < columnCount; ++column)
            if (CWnd* pane = GetPane(row, column); pane && pane->GetScrollBarControl(direction) == scrollBar)
                return CPoint(column, row);
    return {};
}

void CSplitterWnd::OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    // The bar of pane (0, 1) scrolls column 1 in every row, its own pane included. A bar that
    // belongs to no pane is ignored.
    if (const auto place = FindPaneOfBar(0, scrollBar))
        for (int row = 0; row < rowCount; ++row)
            if (CWnd* pane = GetPane(row, place->x))
                pane->OnHorizontalScroll(code, position, scrollBar);
}

void CSplitterWnd::OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    if (const auto place = FindPaneOfBar(1, scrollBar))
        for (int column = 0; column < columnCount; ++column)
            if (CWnd* pane = GetPane(place->y, column))
                pane->OnVerticalScroll(code, position, scrollBar);
}

// The bar between the first two panes

int CSplitterWnd::GetFirstPaneHeight() const
{
    const QSplitter* splitter = GetSplitter();
    // Rounds down: a ratio of 0.5 in a height of 401 gives 200.
    return splitter ? int(GetClientArea().Height() * GetSplitterRatio(*splitter)) : 0;
}

void CSplitterWnd::SetSplitPosition(int y)
{
    constexpr float Most = 0.95F;
    const int height = GetClientArea().Height();
    // With a height of 400, y = 390 would be 0.975 and is cut to 0.95, or 380 pixels. Without a
    // height there is nothing to divide by, and the request is dropped.
    if (height > 0)
        SetSplitterRatio(*GetSplitter(), std::min(float(y) / float(height), Most));
}

// Needs no height, unlike SetSplitPosition, so Create can use it before the window has been laid
// out.
void CSplitterWnd::CollapseFirstPane() { SetSplitterRatio(*GetSplitter(), 0); }

} // namespace vx
