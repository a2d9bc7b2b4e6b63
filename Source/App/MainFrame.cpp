/*
 * Builds the main window and keeps its shared parts in step with the active document. The
 * constructor hangs functions into Shell(), through which the framework changes the menu bar, the
 * status bar and the prompts without knowing this class; the destructor replaces those that could
 * still be called too late. Menus are built once for each menu bar and then reused, whereas status
 * bars belong to others and are only exchanged here. OnCreate makes the ribbon and the playback
 * windows, so it has to run before ShowMainWindow and OnClose use them. Dropped files are opened
 * by tasks after the drop has ended.
 */
#include "App/MainFrame.h"

#include "App/PlaybackWindows.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Document/View.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "ImageEditor/ZoomWnd.h"
#include "Score/ProgramSettings.h"
#include "UI/Controls/ToolSearchModel.h"
#include "UI/Controls/ToolSearchWidget.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Jukebox/JukeboxFloating.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Ribbon/BlueTabBar.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/Theme/Theme.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QMenuBar>
#include <QMimeData>
#include <QScreen>
#include <QStatusBar>
#include <QTimer>

#include <utility>

namespace vx {

namespace {

constexpr double FirstShareOfScreen = 0.8; // of its sides, when the user first leaves the maximised state

bool CopiesFiles(const QDropEvent& event)
{
    // Requires a copy, since the files are only opened: with a move, the source might delete them
    // afterwards.
    return event.proposedAction() == Qt::CopyAction && event.mimeData()->hasUrls();
}

} // namespace

CMainFrame::CMainFrame() : area(new VXQtMdiArea(this)), jukeboxWindow(std::make_unique<CJukeboxFloating>())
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
    // Only a score view can be taking letters. With any other view, or none, the answer is false.
    Shell().IsTyping = [] {
        auto* view = DynamicDowncast<CVexmora4View>(TheApp().GetActiveView());
        return view != nullptr && view->HoldsLetters();
    };
    ProvideStatusBarWidgets();
    GetAcceleratorManager(); // its keys belong to this window
    AddTransportKeys();
}

/// While Qt deletes them, the area still sends signals about its windows, and a tool button one about the mouse.
CMainFrame::~CMainFrame()
{
    // Qt deletes the child widgets after this body, when the members of this class are already
    // gone. Signals or prompts that arrive then must not reach them.
    area->disconnect();
    Shell().ShowCommandPrompt = [](uint32_t) {};
    Shell().IsTyping = [] { return false; };
}

// Coming and going

int CMainFrame::OnCreate(CreateRecord& record)
{
    RouteQtEvents({QEvent::Close});
    ddeServer.Enable();
    ribbon = new CBlueTabBar(this);
    addToolBar(Qt::TopToolBarArea, ribbon);
    // Takes the ribbon by reference, so the ribbon has to exist first.
    playbackWindows = std::make_unique<PlaybackWindows>(*ribbon);
    SetViewMode(ViewMode::NoDocument);
    area->SetTabbedView(TheApp().GetBool(app_setting::TabbedView));
    const int result = CMDIFrameWnd::OnCreate(record);
    UpdateTitle(false);
    return result;
}

void CMainFrame::ShowMainWindow()
{
    // A delay of 0 runs this from the event loop, after the main window has been shown below.
    if (TheApp().GetBool(app_setting::MiniConsoleVisible))
        QTimer::singleShot(0, this, [this] { playbackWindows->GetMiniConsole().SetVisible(true); });
    const std::vector<uint8_t> saved = TheApp().GetBinary(app_setting::MainWindowGeometry);
    // Fails when nothing usable is stored, as at the first start; the default place follows then.
    if (RestoreGeometry(QByteArray(reinterpret_cast<const char*>(saved.data()), int(saved.size()))))
        return show();
    const QRect room = screen()->availableGeometry();
    // On a free area of 1920 by 1080 this gives 1536 by 864, centred at (192, 108). It is set
    // before showMaximized, so that the window returns to it when it is restored.
    QRect place(QPoint(), room.size() * FirstShareOfScreen);
    place.moveCenter(room.center());
    setGeometry(place);
    showMaximized();
}

void CMainFrame::OnClose()
{
    // Read and stored before the base class handles the closing, while the windows still have
    // their places.
    const QByteArray geometry = SaveGeometry();
    TheApp().SetBinary(app_setting::MainWindowGeometry, {geometry.begin(), geometry.end()});
    playbackWindows->GetMiniConsole().StoreGeometry();
    CMDIFrameWnd::OnClose();
}

// What follows the active document window

void CMainFrame::OnSubWindowActivated(QMdiSubWindow* subWindow)
{
    CMDIFrameWnd::OnSubWindowActivated(subWindow);
    // Null alone does not mean that the last document has closed, because windows may remain
    // without one being active. In that case the menu bar stays, and OnViewActivated is not
    // called.
    const bool lastHasClosed = subWindow == nullptr && area->subWindowList().isEmpty();
    if (lastHasClosed)
        SetMenuBar(resourceId);
    if (lastHasClosed || subWindow != nullptr)
        OnViewActivated();
}

const std::vector<QMenu*>& CMainFrame::GetMenuBarMenus(MenuBarId id)
{
    // The first request for an id builds its menus, and later ones find the entry in the map.
    // Filters and signals are thus connected only once for each menu.
    const auto [entry, isNew] = menuBars.try_emplace(id);
    if (isNew) {
        auto* escape = new LambdaEventFilter(this);
        escape->SetHandler(QEvent::KeyPress, [this](QObject* menu, QEvent* event) {
            const bool leaves = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
            if (leaves)
                LeaveMenuBar(static_cast<QMenu&>(*menu));
            return leaves;
        });
        // The menus are children of this window and not of the menu bar, so they survive while
        // another bar is shown.
        for (const MenuItemDefinition& definition : LoadMenuBar(id)) {
            auto* menu = new CMenu(this);
            BuildMenuFromDefinition(*menu, definition);
            connect(menu, &QMenu::aboutToShow, this, [] { GetAcceleratorManager().UpdateCommandStates(); });
            connect(menu, &QMenu::aboutToHide, this, [this] { ShowCommandPrompt(0); });
            menu->installEventFilter(escape);
            entry->second.push_back(menu);
        }
    }
    return entry->second;
}

/// Gives the keyboard back to the document. Qt would leave it with the menu bar, where the next letters open menus and
/// choose from them.
void CMainFrame::LeaveMenuBar(QMenu& menu)
{
    menu.close();
    if (menuBar()->hasFocus()) {
        // QMenuBar ends its keyboard mode when it gets Escape, and returns the focus to the widget
        // that had it before. Closing the menu alone does not do that.
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QCoreApplication::sendEvent(menuBar(), &escape);
    }
}

void CMainFrame::SetMenuBar(MenuBarId id)
{
    // Stores the new id and compares the former one in a single step, so asking for the bar that
    // is already shown rebuilds nothing.
    if (std::exchange(shownMenuBar, id) == id)
        return;
    // Takes the menus off the bar without deleting them; GetMenuBarMenus hands out the same ones
    // the next time.
    menuBar()->clear();
    for (QMenu* menu : GetMenuBarMenus(id))
        menuBar()->addMenu(menu);
}

static CString DescribeReversedStems() { return QObject::tr("New notes get their stems the other way round (S)"); }

/// What changes all that is put in from now on must be seen.
static CString DescribeLastingMode()
{
    return Palette().HasMode(editmode::StemsReversed) ? DescribeReversedStems() : CFrameWnd::GetIdleText();
}

void CMainFrame::SetStatusBarWidget(CStatusBarMac* newStatusBar)
{
    if (shownStatusBar == newStatusBar)
        return;
    // The member changes before anything else happens, because removing the old bar can lead back
    // into this method. The QPointer turns null if the former bar has been deleted in the
    // meantime.
    const QPointer<CStatusBarMac> former = std::exchange(shownStatusBar, newStatusBar);
    if (former) {
        newStatusBar->SetSearchText(former->GetSearchText());
        // When the pointer leaves the button, that will only be said to the new one.
        if (!shownPrompt.IsEmpty() && former->GetMessage() == shownPrompt.ToQString())
            former->SetPaneText(0, DescribeLastingMode());
        // Hiding the old bar can move the focus and thereby activate another document. That nested
        // call has then put its own bar in place, and going on here would add a second one.
        statusBar()->removeWidget(former);
        if (shownStatusBar != newStatusBar)
            return; // With the focus, another document has become the active one.
    }
    // The mode may have changed since this one was shown. It keeps what it says about its own document.
    const QString& message = newStatusBar->GetMessage();
    // Only the two general texts are replaced. Any other message belongs to the bar's own document
    // and stays.
    if (message == DescribeReversedStems().ToQString() || message == CFrameWnd::GetIdleText().ToQString())
        newStatusBar->SetPaneText(0, DescribeLastingMode());
    statusBar()->addWidget(newStatusBar, 1);
    newStatusBar->show();
}

void CMainFrame::ShowCommandPrompt(uint32_t command)
{
    // Kept in a member so that SetStatusBarWidget can recognise the prompt on a bar that is being
    // taken away. An empty prompt, as when a menu closes, brings back the idle text or the note
    // about reversed stems.
    shownPrompt = SplitCommandString(command).prompt;
    if (CStatusBarMac* bar = GetCurrentFrame()->FindStatusBar())
        bar->SetPaneText(0, !shownPrompt.IsEmpty() ? shownPrompt : DescribeLastingMode());
}

void CMainFrame::ProvideStatusBarWidgets()
{
    // The framework's status bars get the program's own buttons and search field through these
    // functions.
    Shell().MakeToolButton = [](QSize size, uint32_t command, QWidget* bar) {
        return new CVXToolBtn(size, int(command), bar);
    };
    Shell().MakeToolSearchBox = [this](QWidget* bar) {
        auto* field = new CToolSearchWidget(GetToolSearchModel(), bar);
        // When the user leaves the field, the keyboard goes back to the active view, if there is
        // one.
        connect(field, &CToolSearchWidget::Left, this, [] {
            if (CView* view = TheApp().GetActiveView())
                view->TakeFocus();
        });
        return ShellServices::ToolSearchBox{field, field};
    };
}

CToolSearchModel& CMainFrame::GetToolSearchModel()
{
    // Made at the first request and then shared by all the search fields. As a child of this
    // window, it is deleted by Qt.
    if (toolSearchModel == nullptr)
        toolSearchModel = new CToolSearchModel(this);
    return *toolSearchModel;
}

CZoomWnd& CMainFrame::GetZoomWindow()
{
    // Created only when first asked for, and then kept for as long as the main window lives.
    if (!zoomWindow) {
        zoomWindow = std::make_unique<CZoomWnd>(this);
        zoomWindow->CreateForm();
    }
    return *zoomWindow;
}

// Dropped files

void CMainFrame::dragEnterEvent(QDragEnterEvent* event)
{
    // Unless the event is accepted here, Qt sends no drop to this window.
    if (CopiesFiles(*event))
        event->acceptProposedAction();
}

void CMainFrame::dropEvent(QDropEvent* event)
{
    if (!CopiesFiles(*event))
        return;
    // Each task takes its own copy of the path, as the event and its data are gone by the time it
    // runs.
    event->acceptProposedAction();
    // Later: the program that they come from waits until this returns.
    for (const QUrl& url : event->mimeData()->urls())
        PostTask([path = CString(url.toLocalFile())] { TheApp().OpenDocumentPath(path); });
}

} // namespace vx
