#pragma once

#include "Framework/Windows/Wnd.h"

#include <QToolButton>

#include <memory>
#include <vector>

namespace vx {

class VXQtToolBtnStyle;

/// A button of the ribbon, the palettes and the consoles. It runs a command, follows that command's state and shows its
/// pictures. It is grey while no class answers the command. Belongs to its Qt parent.
class CVXToolBtn : public QToolButton, public CWnd
{
    Q_OBJECT
    VX_CLASS(CVXToolBtn, CWnd)

public:
    static constexpr int NoCommand = -1;
    static constexpr QSize StandardSize{30, 30}; ///< In the palettes. Such a button shows the square pictures.

    CVXToolBtn(QSize size, int command, QWidget* parentWidget, int imageVariant = 0, bool withToolTip = true);
    explicit CVXToolBtn(QWidget* parentWidget = nullptr); ///< For forms: call Setup afterwards.
    ~CVXToolBtn() override;

    void Setup(int command, QSize size, bool withToolTip = true);
    void BindCommand(int command, bool withToolTip = true);
    void SetCommand(int command);
    int GetCommand() const { return commandId; }

    /// Shows the pictures of another command, or of a set that belongs to none; it still runs its own.
    void SetStyleFromCommand(int command, bool isStandardSize = false);
    void SetImageVariant(int imageVariant) { variant = imageVariant; } ///< Counts from the next binding on.

    /// Offers these commands beside the button after a right click, or when it is held for a second. The one that is
    /// chosen runs, and becomes the button's own.
    void SetDropDownCommands(const std::vector<int>& commands);
    void ShowDropDown();

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnRightButtonUp(uint32_t flags, CPoint point) override;
    void OnTimer(uint32_t id) override;

protected:
    void actionEvent(QActionEvent* event) override;
    void enterEvent(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void TakeOffTexts();

    int commandId = NoCommand;
    int variant = 0;
    bool showsToolTip = true;
    std::unique_ptr<VXQtToolBtnStyle> stateStyle; ///< Null while it has no pictures; it is a plain button then.
    std::unique_ptr<QWidget> dropDown;
};

} // namespace vx
