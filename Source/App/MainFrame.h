#pragma once

#include "App/DdeServer.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Resources/ResourceTables.h"

#include <QMainWindow>

#include <map>
#include <memory>
#include <vector>

namespace vx {

class CBlueTabBar;
class CCheckedMessageBox;
class CJukeboxFloating;
class CScoreDocument;
class CStatusBarMac;
class CToolSearchModel;
class CZoomWnd;
class PlaybackWindows;

/// The main window: the document windows, with the ribbon, the menus and the status bar of the active one. The
/// application owns it.
class CMainFrame : public QMainWindow, public CMDIFrameWnd
{
    Q_OBJECT
    VX_CLASS(CMainFrame, CMDIFrameWnd)

public:
    CMainFrame();
    ~CMainFrame() override;

    static void RegisterCommands(); ///< MainFrameCommands.cpp

    void ShowMainWindow(); ///< Where it was closed; the first time maximised.

    // What follows the active document window
    void SetMenuBar(MenuBarId id);
    const std::vector<QMenu*>& GetMenuBarMenus(MenuBarId id); ///< Built once; they belong to the window.
    void LeaveMenuBar(QMenu& menu);
    void SetStatusBarWidget(CStatusBarMac* newStatusBar);
    void ShowCommandPrompt(uint32_t command); ///< 0 takes away what the last one said.

    CToolSearchModel& GetToolSearchModel();
    CZoomWnd& GetZoomWindow(); ///< The scan view window, hidden at first.

    // The ribbon: MainFrameRibbon.cpp. It follows the active window by itself.
    enum class ViewMode
    {
        NoDocument,
        Score,
        Midi,
        Image,
        PrintPreview
    };
    CBlueTabBar* GetBlueTabBar() const { return ribbon; }
    /// Enables the mode's tabs and shows its main one. Only with force does print preview give way to Score.
    void SetViewMode(ViewMode mode, bool force = false);
    void SetVoiceButtons(int voice, bool areVoicesShown); ///< A voice other than 1 to 4 keeps its picture.
    CRect GetVoiceColorButtonRect() const;                ///< On the screen; empty when the current page has none.
    /// Drops the list down from the button of commands::Undo or Redo. Returns how many steps the user has chosen.
    int ShowUndoRedoList(CommandId command, const CScoreDocument& document);

    // Questions at the start: MainFrameCommands.cpp. They must not hold up a file that is to be opened.
    void ShowStartPrompts(); ///< A manual, then the task window if no document is open.
    void CloseOpenPrompts(); ///< Ends the one that is open, and those that would follow it.

    // Replaced operations
    VXQtMdiArea* GetMdiArea() override { return area; }
    int OnCreate(CreateRecord& record) override;
    void OnClose() override;
    void OnSubWindowActivated(QMdiSubWindow* subWindow) override;

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void ProvideStatusBarWidgets();
    void AddTransportKeys();
    void OnViewActivated();

    // MainFrameSound.cpp
    static void RegisterSoundCommands();
    void OnPlaybackSetup();
    void OnJukebox();

    void OnTabbedView();
    void OnTaskWindow();
    void OnFocusToolSearch();
    void OfferUserGuide();
    void ShowQuickKeysPrompt();
    bool AskUnlessSwitchedOff(uint32_t settingId, const CString& caption, const CString& question);

    VXQtMdiArea* area;
    std::map<MenuBarId, std::vector<QMenu*>> menuBars;
    MenuBarId shownMenuBar = 0;
    QPointer<CStatusBarMac> shownStatusBar;
    CString shownPrompt; ///< of the command under the pointer
    CToolSearchModel* toolSearchModel = nullptr;
    CBlueTabBar* ribbon = nullptr;
    std::unique_ptr<PlaybackWindows> playbackWindows;
    std::unique_ptr<CJukeboxFloating> jukeboxWindow;
    std::unique_ptr<CZoomWnd> zoomWindow;
    ViewMode viewMode = ViewMode::NoDocument;
    WndPointer followedFrame; ///< The one that the ribbon was last set for.
    CCheckedMessageBox* openPrompt = nullptr;
    bool arePromptsWanted = false;
    DdeServer ddeServer;
};

} // namespace vx
