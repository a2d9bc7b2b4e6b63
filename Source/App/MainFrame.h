#pragma once

#include "Framework/Document/MDIFrameWnd.h"
#include "Resources/ResourceTables.h"

#include <QMainWindow>

#include <map>
#include <vector>

namespace vx {

class CCheckedMessageBox;
class CStatusBarMac;

/// The main window: the document windows, with the menus and the status bar of the active one. The application owns it.
class CMainFrame : public QMainWindow, public CMDIFrameWnd
{
    Q_OBJECT
    VX_CLASS(CMainFrame, CMDIFrameWnd)

public:
    CMainFrame();
    ~CMainFrame() override;

    static void RegisterCommands();

    void ShowMainWindow(); ///< Where it was closed; the first time maximised.

    // What follows the active document window
    void SetMenuBar(MenuBarId id);
    const std::vector<QMenu*>& GetMenuBarMenus(MenuBarId id); ///< Built once; they belong to the window.
    void SetStatusBarWidget(CStatusBarMac* newStatusBar);
    void ShowCommandPrompt(uint32_t command);

    // Questions at the start. They must not hold up a file that is to be opened.
    void ShowQuickKeysPrompt();
    void CloseOpenPrompts();

    // Replaced operations
    VXQtMdiArea* GetMdiArea() override { return area; }
    int OnCreate(CreateRecord& record) override;
    void OnClose() override;
    void OnSubWindowActivated(QMdiSubWindow* subWindow) override;

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void OnTabbedView();

    VXQtMdiArea* area;
    std::map<MenuBarId, std::vector<QMenu*>> menuBars;
    MenuBarId shownMenuBar = 0;
    QPointer<CStatusBarMac> shownStatusBar;
    std::vector<CCheckedMessageBox*> openPrompts;
};

} // namespace vx
