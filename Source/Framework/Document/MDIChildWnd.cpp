/*
 * Runs a document window as a QMdiSubWindow around a content widget with a layout, which the
 * view's widget joins. CreateFromResource looks up the title and passes it to CreateSubWindow,
 * which makes the Qt widgets before the general frame creation starts. Showing is a separate,
 * later step in ShowAndActivate. Closing goes from DestroyWindow through CloseSubWindow, during
 * which the frame object is deleted. Title changes go to the main window as well, since its title
 * can depend on the active document window.
 */
#include "Framework/Document/MDIChildWnd.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Document/VXQtMdiWidget.h"

#include <QHBoxLayout>
#include <QMdiSubWindow>

namespace vx {

bool CMDIChildWnd::CreateFromResource(uint32_t id, uint32_t style, CWnd* parentWindow, CreateContext* context)
{
    resourceId = id;
    CString ownTitle;
    // Only the part before the first line break is the title: of "Plan\nSheet" it takes "Plan".
    ExtractField(ownTitle, StringTableText(id), 0, '\n');
    return CreateSubWindow(ownTitle, style | style::Child, DefaultRect, parentWindow ? parentWindow : GetMainFrame(),
                           context);
}

bool CMDIChildWnd::CreateSubWindow(const char* newTitle, uint32_t style, const CRect& rect, CWnd* mainWindow,
                                   CreateContext* context)
{
    if (!mainWindow)
        return false;
    auto* content = new VXQtMdiWidget;
    auto* layout = new QHBoxLayout(content);
    layout->setContentsMargins(0, 0, 0, 0);
    auto* subWindow = new QMdiSubWindow;
    subWindow->setWidget(content);
    // A maximised one shows its title in that of the main window
    QObject::connect(subWindow, &QMdiSubWindow::windowStateChanged, subWindow, [] {
        if (CFrameWnd* mainFrame = GetMainFrame())
            mainFrame->UpdateTitle(true);
    });

    // CreateWindow expects the widget to exist, so both pointers and the back link are set before
    // it is called.
    widget = outerWidget = subWindow;
    ownsWidget = true;
    SetWidgetBackLink();
    // The sub-window starts hidden and at normal size whatever the style asks for; ShowAndActivate
    // decides on both later.
    return CreateWindow(newTitle, style & ~(style::Visible | style::Maximized), rect, mainWindow, context);
}

int CMDIChildWnd::OnCreate(CreateRecord& record)
{
    RouteQtEvents({QEvent::Close, QEvent::Resize, QEvent::FocusIn});
    return CFrameWnd::OnCreate(record);
}

bool CMDIChildWnd::DestroyWindow()
{
    // Without a widget there is nothing to close, and the caller learns that from the false.
    if (!widget)
        return false;
    // This deletes the frame, so from here on no member may be used; GetMainFrame is a free
    // function.
    CloseSubWindow();
    if (CFrameWnd* mainFrame = GetMainFrame())
        mainFrame->UpdateTitle(true);
    return true;
}

void CMDIChildWnd::CloseSubWindow()
{
    // Both are read now because the members are gone after the next call. The QPointer turns null
    // if the sub-window is deleted along the way.
    const QPointer<QMdiSubWindow> subWindow = qobject_cast<QMdiSubWindow*>(widget.data());
    const bool filledArea = subWindow && subWindow->isMaximized();
    CFrameWnd::DestroyWindow(); // this object is gone
    // At once, not when Qt deletes it later: another window must become the active one now.
    QMdiArea* area = subWindow ? subWindow->mdiArea() : nullptr;
    if (!area)
        return;
    area->removeSubWindow(subWindow);
    if (QMdiSubWindow* next = area->activeSubWindow(); next && filledArea)
        next->showMaximized(); // Qt would show all that are left side by side.
}

void CMDIChildWnd::ShowAndActivate(int showCommand)
{
    auto* subWindow = qobject_cast<QMdiSubWindow*>(widget.data());
    auto* mainFrame = DynamicDowncast<CMDIFrameWnd>(GetMainWindow());
    const CMDIChildWnd* active = mainFrame ? mainFrame->GetActiveChild() : nullptr;
    // A new window opens maximised beside a maximised active one, but an explicit show command is
    // kept.
    if (showCommand == show::AsAppropriate && active && active != this && active->IsMaximized())
        showCommand = show::Maximized;
    CFrameWnd::ShowAndActivate(showCommand);
    // Checked only after the base class has shown the window, because it joins the area when first
    // shown.
    if (subWindow->mdiArea() && subWindow->isVisible())
        subWindow->mdiArea()->setActiveSubWindow(subWindow);
}

void CMDIChildWnd::UpdateTitle(bool addDocument)
{
    if (CFrameWnd* mainFrame = GetMainFrame())
        mainFrame->UpdateTitle(addDocument);
    if (addDocument && widget)
        widget->setWindowTitle(GetWindowTitle().ToQString());
}

CString CMDIChildWnd::GetWindowTitle()
{
    CDocument* document = GetActiveDocument();
    CString text = document ? document->GetTitle() : title;
    // The second window on "Plan" is called "Plan:2" when its number is 2. Both 0, the only
    // window, and NotNumbered, which is -1, add nothing.
    if (windowNumber > 0)
        text += (":" + std::to_string(windowNumber)).c_str();
    return text;
}

} // namespace vx
