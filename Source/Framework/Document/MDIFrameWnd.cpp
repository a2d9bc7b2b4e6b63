/*
 * Connects the main window with the document windows in its Qt area. Which one is active is not
 * stored here: GetActiveChild asks the area for its current sub-window and finds the frame with
 * that widget, and commands, titles and the window menu build on the answer. When the area reports
 * another sub-window, the former frame is deactivated, the new one activated and the title
 * refreshed. Without an area there is no active child, and the main window acts for itself.
 */
#include "Framework/Document/MDIFrameWnd.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIChildWnd.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/ShellServices.h"
#include "Resources/Commands.h"

#include <QMdiSubWindow>

#include <algorithm>
#include <optional>

namespace vx {

namespace {

constexpr TextId NotAvailable = 61705;

// Commands that arrange nothing, such as NewWindow, give an empty result, which the callers use to
// skip them.
std::optional<Arrangement> ArrangementOf(uint32_t command)
{
    switch (command) {
    case commands::WindowsSideBySide:
        return Arrangement::SideBySide;
    case commands::StackWindows:
        return Arrangement::Stacked;
    case commands::TileWindows:
        return Arrangement::Tiled;
    case commands::CascadeWindows:
        return Arrangement::Cascaded;
    default:
        return {};
    }
}

} // namespace

// The document windows

CFrameWnd* CMDIFrameWnd::FindFrameOfWidget(const QWidget* frameWidget)
{
    const auto& frames = GetFrames();
    const auto found = std::find_if(frames.begin(), frames.end(),
                                    [&](const CFrameWnd* frame) { return frame->GetWidget() == frameWidget; });
    // Null is ruled out separately, since a frame whose widget is gone would otherwise match it.
    return frameWidget && found != frames.end() ? *found : nullptr;
}

CMDIChildWnd* CMDIFrameWnd::GetActiveChild()
{
    // Still the current one while a floating window of the program is active.
    const VXQtMdiArea* area = GetMdiArea();
    return area ? DynamicDowncast<CMDIChildWnd>(FindFrameOfWidget(area->currentSubWindow())) : nullptr;
}

CRect CMDIFrameWnd::GetMdiViewportRect()
{
    const VXQtMdiArea* area = GetMdiArea();
    // An empty rectangle when there is no area.
    return area ? CRect(0, 0, area->viewport()->width(), area->viewport()->height()) : CRect();
}

CFrameWnd* CMDIFrameWnd::GetCurrentFrame()
{
    CMDIChildWnd* child = GetActiveChild();
    // The cast gives both branches a common type, as neither class derives from the other.
    return child ? child : static_cast<CFrameWnd*>(this);
}

void CMDIFrameWnd::FollowArea(VXQtMdiArea& area)
{
    // As it ends, the area still tells of windows when this object has gone
    QObject::connect(&area, &QMdiArea::subWindowActivated, [self = WndPointer(this)](QMdiSubWindow* subWindow) {
        if (self)
            static_cast<CMDIFrameWnd*>(self.Get())->OnSubWindowActivated(subWindow);
    });
}

void CMDIFrameWnd::OnSubWindowActivated(QMdiSubWindow* subWindow)
{
    // With no sub-window named, the frames get no activation change and the title stays as it is.
    if (!subWindow)
        return;
    const auto history = GetMdiArea()->subWindowList(QMdiArea::ActivationHistoryOrder);
    // The list ends with the window activated last, so the one before it is the former. After A, B
    // and C it is B. With a single window there is none.
    CFrameWnd* former = history.size() > 1 ? FindFrameOfWidget(history[history.size() - 2]) : nullptr;
    // The former frame is told first, so that two frames do not count as active at the same time.
    if (former)
        former->OnActivate(0, nullptr, false);
    if (CMDIChildWnd* child = GetActiveChild())
        child->OnActivate(1, former, false);
    UpdateTitle(true);
}

bool CMDIFrameWnd::RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info)
{
    CMDIChildWnd* child = GetActiveChild();
    // The main window gets the command only when there is no active child or the child did not
    // handle it.
    return (child && child->RouteCommand(id, code, extra, info)) || CFrameWnd::RouteCommand(id, code, extra, info);
}

// Creating, title

bool CMDIFrameWnd::CreateFromResource(uint32_t id, uint32_t style, CWnd* parentWindow, CreateContext* context)
{
    // The menu bar is set only once the frame exists; a failed creation leaves the menu alone.
    if (!CFrameWnd::CreateFromResource(id, style, parentWindow, context))
        return false;
    Shell().SetMainMenuBar(this, id);
    return true;
}

void CMDIFrameWnd::UpdateTitle(bool addDocument)
{
    // A maximised document window adds its title by itself, but not when it has a tab.
    CMDIChildWnd* child = addDocument ? GetActiveChild() : nullptr;
    // Adding the title here too would show it twice. So a maximised window without tabs leaves
    // only the frame's own title to UpdateTitleText, while a normal or tabbed one has its
    // document's title passed on.
    const bool addsTitle = child && child->IsMaximized() && !GetMdiArea()->IsTabbedView();
    CDocument* document = child && !addsTitle ? child->GetActiveDocument() : nullptr;
    UpdateTitleText(document ? static_cast<const char*>(document->GetTitle()) : nullptr);
}

// Commands of the window menu

void CMDIFrameWnd::RegisterCommands()
{
    // NewWindow shares its update method with the arranging commands because it needs an active
    // document window just as they do.
    RegisterCommandTable<CMDIFrameWnd>(
        CommandTarget::MainWindow,
        {
            {commands::NewWindow, &CMDIFrameWnd::OpenNewWindow, &CMDIFrameWnd::UpdateArrangeCommand},
            {{commands::TileWindows, commands::WindowsSideBySide},
             &CMDIFrameWnd::ArrangeSubWindows,
             &CMDIFrameWnd::UpdateArrangeCommand},
        });
}

void CMDIFrameWnd::UpdateArrangeCommand(CCmdUI* ui)
{
    ui->SetEnabled(GetActiveChild() != nullptr);
    // The check mark goes to the arrangement in use, and to none while the area shows tabs. For
    // NewWindow the mark is left untouched.
    if (const auto arrangement = ArrangementOf(ui->id); arrangement && GetMdiArea())
        ui->SetChecked(!GetMdiArea()->IsTabbedView() && GetMdiArea()->GetArrangement() == *arrangement);
}

void CMDIFrameWnd::ArrangeSubWindows(uint32_t command)
{
    if (const auto arrangement = ArrangementOf(command); arrangement && GetMdiArea())
        GetMdiArea()->Arrange(*arrangement);
}

void CMDIFrameWnd::OpenNewWindow()
{
    CMDIChildWnd* child = GetActiveChild();
    CDocument* document = child ? child->GetActiveDocument() : nullptr;
    // Each step of the chain may be null: no active window, a window without a document, or a
    // document without a template. All three end in the same message.
    CDocTemplate* docTemplate = document ? document->GetTemplate() : nullptr;
    if (!docTemplate) {
        MessageBoxById(NotAvailable);
        return;
    }
    // The document is not read again; the new frame gets another view of the one already open.
    if (CFrameWnd* frame = docTemplate->CreateNewFrame(document, child))
        docTemplate->ShowNewFrame(frame, document, true);
}

} // namespace vx
