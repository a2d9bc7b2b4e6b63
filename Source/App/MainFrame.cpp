#include "App/MainFrame.h"

#include "App/Vexmora4App.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Theme/Theme.h"

#include <QDropEvent>
#include <QMenuBar>
#include <QMimeData>
#include <QScreen>
#include <QStatusBar>

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr double FirstShareOfScreen = 0.8; // of its sides, when the user first leaves the maximised state

bool CopiesFiles(const QDropEvent& event)
{
    return event.proposedAction() == Qt::CopyAction && event.mimeData()->hasUrls();
}

} // namespace

CMainFrame::CMainFrame() : area(new VXQtMdiArea(this))
{
    setObjectName(QStringLiteral("CMainFrame"));
    setDockOptions(AnimatedDocks | AllowNestedDocks);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setAcceptDrops(true);
    setCentralWidget(area);
    statusBar()->setStyleSheet(GetCurrentTheme().MakeStatusBarStyleSheet());
    area->setActivationOrder(QMdiArea::StackingOrder);
    FollowArea(*area);
    AttachWidget(this);
    GetModuleState().mainWindow = this;

    Shell().SetMainMenuBar = [this](CWnd*, uint32_t id) { SetMenuBar(id); };
    Shell().InstallFrameStatusBar = [this](CWnd*, CStatusBarMac* bar) { SetStatusBarWidget(bar); };
    Shell().ShowCommandPrompt = [this](uint32_t command) { ShowCommandPrompt(command); };
    Shell().MakeToolButton = [](QSize size, uint32_t command, QWidget* bar) {
        return new CVXToolBtn(size, int(command), bar);
    };
    GetAcceleratorManager(); // its keys belong to this window
}

/// The area still tells of its windows while Qt deletes it.
CMainFrame::~CMainFrame() { area->disconnect(); }

void CMainFrame::RegisterCommands()
{
    RegisterCommandTable<CMainFrame>(CommandTarget::MainWindow, {{commands::TabbedView, &CMainFrame::OnTabbedView,
                                                                  [](CMainFrame* frame, CCmdUI* ui) {
                                                                      ui->SetChecked(frame->area->IsTabbedView());
                                                                  }}});
}

void CMainFrame::OnTabbedView()
{
    area->SetTabbedView(!area->IsTabbedView());
    area->ApplyStoredArrangement();
}

// Coming and going

int CMainFrame::OnCreate(CreateRecord& record)
{
    RouteQtEvents({QEvent::Close});
    area->SetTabbedView(TheApp().GetBool(app_setting::TabbedView));
    const int result = CMDIFrameWnd::OnCreate(record);
    UpdateTitle(false);
    return result;
}

void CMainFrame::ShowMainWindow()
{
    const std::vector<uint8_t> saved = TheApp().GetBinary(app_setting::MainWindowGeometry);
    if (RestoreGeometry(QByteArray(reinterpret_cast<const char*>(saved.data()), int(saved.size()))))
        return show();
    const QRect room = screen()->availableGeometry();
    QRect place(QPoint(), room.size() * FirstShareOfScreen);
    place.moveCenter(room.center());
    setGeometry(place);
    showMaximized();
}

void CMainFrame::OnClose()
{
    const QByteArray geometry = SaveGeometry();
    TheApp().SetBinary(app_setting::MainWindowGeometry, {geometry.begin(), geometry.end()});
    CMDIFrameWnd::OnClose();
}

// What follows the active document window

void CMainFrame::OnSubWindowActivated(QMdiSubWindow* subWindow)
{
    CMDIFrameWnd::OnSubWindowActivated(subWindow);
    if (subWindow == nullptr && area->subWindowList().isEmpty())
        SetMenuBar(resourceId);
}

const std::vector<QMenu*>& CMainFrame::GetMenuBarMenus(MenuBarId id)
{
    const auto [entry, isNew] = menuBars.try_emplace(id);
    if (isNew)
        for (const MenuItemDefinition& definition : LoadMenuBar(id)) {
            auto* menu = new CMenu(this);
            BuildMenuFromDefinition(*menu, definition);
            connect(menu, &QMenu::aboutToShow, this, [] { GetAcceleratorManager().UpdateCommandStates(); });
            connect(menu, &QMenu::aboutToHide, this, [this] { ShowCommandPrompt(0); });
            entry->second.push_back(menu);
        }
    return entry->second;
}

void CMainFrame::SetMenuBar(MenuBarId id)
{
    if (std::exchange(shownMenuBar, id) == id)
        return;
    menuBar()->clear();
    for (QMenu* menu : GetMenuBarMenus(id))
        menuBar()->addMenu(menu);
}

void CMainFrame::SetStatusBarWidget(CStatusBarMac* newStatusBar)
{
    if (shownStatusBar == newStatusBar)
        return;
    if (shownStatusBar) {
        newStatusBar->SetSearchText(shownStatusBar->GetSearchText());
        statusBar()->removeWidget(shownStatusBar);
    }
    shownStatusBar = newStatusBar;
    statusBar()->addWidget(newStatusBar, 1);
    newStatusBar->show();
}

void CMainFrame::ShowCommandPrompt(uint32_t command)
{
    const CString prompt = SplitCommandString(command).prompt;
    if (CStatusBarMac* bar = GetCurrentFrame()->FindStatusBar())
        bar->SetPaneText(0, prompt.IsEmpty() ? GetIdleText() : prompt);
}

// Questions at the start

void CMainFrame::ShowQuickKeysPrompt()
{
    CVexmora4App& app = TheApp();
    if (!app.GetBool(app_setting::OfferQuickKeysMap) || !app.HasQuickKeysMap())
        return;
    CCheckedMessageBox prompt(this);
    openPrompts.push_back(&prompt);
    const int pressed = prompt.ShowMessage(
        tr("Vexmora 64 Quick-keys Map"), tr("Do you want to open keyboard shortcuts for Vexmora 64 (Quick-keys Map)?"),
        QObject::tr("Don't show this window again"), box::YesNo | box::Question);
    openPrompts.erase(std::find(openPrompts.begin(), openPrompts.end(), &prompt));
    if (prompt.checked)
        app.SetBool(app_setting::OfferQuickKeysMap, false);
    if (pressed == answer::Yes)
        app.OnQuickKeysMap();
}

void CMainFrame::CloseOpenPrompts()
{
    for (CCheckedMessageBox* prompt : openPrompts)
        prompt->EndWithResult(answer::Cancel);
}

// Dropped files

void CMainFrame::dragEnterEvent(QDragEnterEvent* event)
{
    if (CopiesFiles(*event))
        event->acceptProposedAction();
}

void CMainFrame::dropEvent(QDropEvent* event)
{
    if (!CopiesFiles(*event))
        return;
    event->acceptProposedAction();
    // Later: the program that they come from waits until this returns.
    for (const QUrl& url : event->mimeData()->urls())
        PostTask([path = CString(url.toLocalFile())] { TheApp().OpenDocumentPath(path); });
}

} // namespace vx
