#pragma once

#include "Framework/Windows/Wnd.h"

#include <QWidget>

#include <array>

class QLineEdit;
class QToolButton;

namespace vx {

/// The status bar of a document window: a search field for commands, text panes that views write into, buttons for the
/// view modes, and the zoom menu. The frame makes and owns it; the main window shows that of its active frame.
class CStatusBarMac : public QWidget, public CWnd
{
    Q_OBJECT
    VX_CLASS(CStatusBarMac, CWnd)

public:
    static constexpr int ControlId = 59393;

    CStatusBarMac(CFrameWnd& frame, QWidget* parentWidget);

    /// With atOnce the text is on the screen when this returns: for what is told before a long operation.
    void SetPaneText(int pane, const CString& text, bool atOnce = false);
    const QString& GetMessage() const { return message; } ///< of the first pane
    void SetPaneWidth(int pane, int width);               ///< 0 hides the pane

    CString GetSearchText() const;
    void SetSearchText(const CString& text);
    void FocusSearch();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void FitPanes();

    std::array<QToolButton*, 11> panes{};
    std::array<bool, 11> isUnused{}; ///< The document has nothing to show in that pane.
    QString message;                 ///< What the first pane says, as far as there is room.
    QLineEdit* search = nullptr;
};

} // namespace vx
