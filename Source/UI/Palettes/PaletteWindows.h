#pragma once

#include "UI/Palettes/CustomValueDialogs.h"
#include "UI/Palettes/PaletteSelectorDlg.h"

#include <array>
#include <memory>

class QMainWindow;
class QToolBar;

namespace vx {

class CVXToolBtn;

/// What shows the PaletteManager to the user: the bars at the left of the main window, the Symbol Selection window, and
/// the windows for a symbol's numbers. Their buttons only run commands. It belongs to the main window, its Qt parent.
class PaletteWindows : public QObject
{
public:
    static PaletteWindows& Instance(); ///< While the main window is there.
    explicit PaletteWindows(QMainWindow& mainWindow);

    CPaletteSelectorDlg& GetSelector() { return selector; }
    /// Once, unless the user has switched that off: a window that he has closed stays closed.
    void AutoOpenSymbolSelector();

    void ShowCustomDialogs(); ///< That of the selected symbol, if it has one; no other.
    /// When the user chooses a symbol once more, the next ShowCustomDialogs opens its window and gives it the keys
    /// again.
    void ForgetCustomDialogOf(CommandId symbol);
    /// Puts the last symbols on their buttons. Without force, these stay as they are while the user has locked them.
    void RefreshRecentBar(bool force);

private:
    void CreateToolBars(QMainWindow& mainWindow);
    CVXToolBtn& AddButton(QToolBar& bar, int command);

    CPaletteSelectorDlg selector;
    std::array<std::unique_ptr<CPalCustomDlg>, 3> customDialogs;
    std::vector<CVXToolBtn*> recentButtons;
    CommandId shownSymbol{};
    bool hasOpenedSelector = false;
};

} // namespace vx
