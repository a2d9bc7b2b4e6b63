/*
 * Sets up the main window: its menus, the area for the drawings and one visible status bar. The
 * constructor hands the shell two callbacks, through which the framework has a frame's status bar
 * shown and the text for a command displayed. The place of the window is read from the settings
 * when it is created and written back when it closes.
 */
#include "Desktop/Drawings/DrawingMainFrame.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/MDIChildWnd.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/Commands.h"

#include <QMenuBar>
#include <QStatusBar>

namespace vx {

namespace {

// Section and key are used for both reading and writing, so a change here loses the stored place
// of the window.
constexpr char SettingsSection[] = "Drawings";
constexpr char GeometryKey[] = "MainWindow";

MenuItemDefinition Item(CommandId command, const char* text)
{
    MenuItemDefinition item;
    item.kind = MenuItemKind::Command;
    item.command = command;
    item.text = QString::fromUtf8(text);
    return item;
}

MenuItemDefinition Separator()
{
    MenuItemDefinition item;
    item.kind = MenuItemKind::Separator;
    return item;
}

MenuItemDefinition Menu(const char* title, std::vector<MenuItemDefinition> items)
{
    // The kind stays at its default, unlike in the two functions above; the entries are what makes
    // this a menu.
    MenuItemDefinition menu;
    menu.text = QString::fromUtf8(title);
    menu.items = std::move(items);
    return menu;
}

} // namespace

// The area is passed to Qt as a child of this window, so it needs no deleting here.
CDrawingMainFrame::CDrawingMainFrame() : area(new VXQtMdiArea(this))
{
    setCentralWidget(area);
    FollowArea(*area);
    AttachWidget(this);
    GetModuleState().mainWindow = this;

    // Both callbacks capture this window, so they must not be called once it is gone. The
    // application clears them in its destructor.
    Shell().InstallFrameStatusBar = [this](CWnd*, CStatusBarMac* statusBar) { ShowStatusBar(statusBar); };
    Shell().ShowCommandPrompt = [this](uint32_t command) {
        const CString prompt = SplitCommandString(command).prompt;
        // The current frame may have no status bar yet, and then the text is dropped. A command
        // without a prompt brings back the idle text.
        if (CStatusBarMac* statusBar = GetCurrentFrame()->FindStatusBar())
            statusBar->SetPaneText(0, prompt.IsEmpty() ? CFrameWnd::GetIdleText() : prompt);
    };
    BuildMenus();
}

void CDrawingMainFrame::RegisterCommands()
{
    RegisterCommandTable<CDrawingMainFrame>(
        CommandTarget::MainWindow,
        {{commands::TabbedView, &CDrawingMainFrame::ToggleTabs,
          [](CDrawingMainFrame* frame, CCmdUI* ui) { ui->SetChecked(frame->area->IsTabbedView()); }}});
}

void CDrawingMainFrame::BuildMenus()
{
    // An & marks the key of an entry and should occur only once per letter within a menu: Split
    // uses the l because Stacked and Side by Side take S and b. The single entry for recent files
    // stands where their list appears.
    const MenuItemDefinition menus[] = {
        Menu("&File", {Item(commands::New, "&New"), Item(commands::Open, "&Open..."), Item(commands::Close, "&Close"),
                       Separator(), Item(commands::Save, "&Save"), Item(commands::SaveAs, "Save &As..."), Separator(),
                       Item(commands::PrintSetup, "Print Set&up..."), Item(commands::Print, "&Print..."), Separator(),
                       Item(commands::RecentFile1, "Recent File"), Separator(), Item(commands::Exit, "E&xit")}),
        Menu("&Edit", {Item(commands::Delete, "&Delete Last Shape")}),
        Menu("&Zoom", {Item(commands::ZoomPageWidth, "Page &Width"), Item(commands::ZoomPageHeight, "Page &Height")}),
        Menu("&Window", {Item(commands::NewWindow, "&New Window"), Item(commands::SplitWindow, "S&plit"), Separator(),
                         Item(commands::TabbedView, "Tabbed &View"), Item(commands::WindowsSideBySide, "Side &by Side"),
                         Item(commands::StackWindows, "&Stacked"), Item(commands::TileWindows, "&Tiled"),
                         Item(commands::CascadeWindows, "&Cascaded")}),
    };
    for (const MenuItemDefinition& definition : menus) {
        auto* menu = new CMenu(this);
        BuildMenuFromDefinition(*menu, definition);
        // Without this, the prompt of the last entry touched would stay in the status bar after
        // the menu closes.
        connect(menu, &QMenu::aboutToHide, this, [] { Shell().ShowCommandPrompt(0); });
        menuBar()->addMenu(menu);
    }
}

int CDrawingMainFrame::OnCreate(CreateRecord& record)
{
    RouteQtEvents({QEvent::Close});
    std::vector<uint8_t> geometry;
    // The default place serves both for a first start, when nothing is stored, and for stored data
    // that cannot be restored. The order of the two conditions matters, since the second one uses
    // what the first has read.
    if (!GetApplication()->ReadProfileBinary(SettingsSection, GeometryKey, geometry) ||
        !RestoreGeometry(QByteArray(reinterpret_cast<const char*>(geometry.data()), int(geometry.size()))))
        SetGeometry(60, 40, 1100, 760);
    return CMDIFrameWnd::OnCreate(record);
}

void CDrawingMainFrame::OnClose()
{
    // Taken before the base class handles the closing, while the window still has its place. It is
    // therefore stored even if the window then stays open.
    const QByteArray geometry = SaveGeometry();
    GetApplication()->WriteProfileBinary(SettingsSection, GeometryKey, {geometry.begin(), geometry.end()});
    CMDIFrameWnd::OnClose();
}

void CDrawingMainFrame::ToggleTabs()
{
    area->SetTabbedView(!area->IsTabbedView());
    // Applied after the switch, so that it works on the new kind of view.
    area->ApplyStoredArrangement();
}

void CDrawingMainFrame::ShowStatusBar(CStatusBarMac* newStatusBar)
{
    // Without this check the bar already shown would be taken out and put in again.
    if (shownStatusBar == newStatusBar)
        return;
    // The pointer becomes null by itself when the bar is deleted along with its drawing, so there
    // is nothing to remove then.
    if (shownStatusBar) {
        // The search text moves along, so it seems to stay in place when another drawing becomes
        // active.
        newStatusBar->SetSearchText(shownStatusBar->GetSearchText());
        // Qt only hides the removed bar and does not delete it, so it can come back later. For the
        // same reason it needs the show() below.
        statusBar()->removeWidget(shownStatusBar);
    }
    shownStatusBar = newStatusBar;
    statusBar()->addWidget(newStatusBar, 1);
    newStatusBar->show();
}

} // namespace vx
