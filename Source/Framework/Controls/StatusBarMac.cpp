/*
 * Builds a document window's status bar and shares out its width. Panes 0 to 4 are texts, 5 to 9
 * view buttons and 10 the zoom menu. Texts and widths come in through SetPaneText and
 * SetPaneWidth, and both end in FitPanes, as does a resize. FitPanes decides from the stored
 * message and the unused flags which panes are visible and how much of the message is shown.
 */
#include "Framework/Controls/StatusBarMac.h"

#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/WinApi/ControlID.h"
#include "Resources/Commands.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolButton>

namespace vx {

namespace {

constexpr int FirstViewButton = 5;
constexpr int ZoomPane = 10;
constexpr MenuId ZoomMenu = 63577;
constexpr int MaximumSearchWidth = 250;
constexpr int LeastSearchWidth = 100;
constexpr int LeastMessageWidth = 120;
// In this order: the second pane goes only if leaving out the first did not make enough room.
constexpr int FirstToGiveWay[] = {4, 3}; // the kind of page, then the place of the mouse

constexpr uint32_t ViewButtons[] = {commands::AddEmptyPages, commands::ViewHorizontal, commands::ViewVertical,
                                    commands::ViewFacing, commands::ViewLong};

const char ZoomStyle[] = R"(
QToolButton { border: none; padding-right: 5px; }
QToolButton::menu-indicator { image: url(:icons/midiconsole/arrow_up.svg); width: 6px; height: 5px;
                              subcontrol-origin: padding; right: 1px; }
QToolButton::menu-indicator:hover { image: url(:icons/midiconsole/arrow_over.svg); }
QToolButton::menu-indicator:pressed, QToolButton::menu-indicator:open { image: url(:icons/midiconsole/arrow_down.svg); }
QToolButton::menu-indicator:disabled { image: url(:icons/midiconsole/arrow_grey.svg); })";

void Trigger(CommandId command)
{
    // A command without an action is passed over, so the click then does nothing.
    if (VXQtAction* action = GetAcceleratorManager().FindAction(command))
        action->trigger();
}

} // namespace

CStatusBarMac::CStatusBarMac(CFrameWnd& frame, QWidget* parentWidget) : QWidget(parentWidget)
{
    setObjectName(QStringLiteral("CStatusBarMac"));
    AttachWidget(this);
    AssignControlId(this, ControlId, tag::GroupBox);
    frame.AddChild(ControlId, this);

    for (int pane = 0; pane < FirstViewButton; ++pane) {
        panes[pane] = new QToolButton(this);
        panes[pane]->setStyleSheet(QStringLiteral("QToolButton { border: none; }"));
    }
    // These fill panes 5 to 9, just before ZoomPane. Another button would also move ZoomPane and
    // need a larger pane array.
    for (int button = 0; button < 5; ++button)
        panes[FirstViewButton + button] = Shell().MakeToolButton(QSize(30, 20), ViewButtons[button], this);
    panes[ZoomPane] = new QToolButton(this);
    panes[ZoomPane]->setStyleSheet(QLatin1String(ZoomStyle));
    panes[ZoomPane]->setPopupMode(QToolButton::InstantPopup);
    // The button gets the menu only if it could be loaded.
    if (auto* menu = new CMenu(this); LoadMenuById(*menu, ZoomMenu))
        panes[ZoomPane]->setMenu(menu);

    const auto [searchWidget, edit] = Shell().MakeToolSearchBox(this);
    search = edit;
    searchWidget->setMaximumWidth(MaximumSearchWidth);
    searchWidget->setMinimumWidth(LeastSearchWidth);

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(4, 0, 0, 0);
    layout->addWidget(searchWidget);
    layout->addWidget(panes[0]);
    // The stretch keeps the search field and message on the left and pushes all other panes to the
    // right.
    layout->addStretch();
    for (size_t pane = 1; pane < panes.size(); ++pane)
        layout->addWidget(panes[pane]);
    panes[0]->setMinimumWidth(50);

    // Panes 1 to 3 tell a place in the document: a click leads to the dialog, with the cursor in that place's field.
    for (int pane = 1; pane <= 3; ++pane)
        connect(panes[pane], &QToolButton::clicked, this, [pane] {
            // Set before the command is triggered, because directly connected slots run before
            // trigger() returns.
            GetApplication()->goToField = pane;
            Trigger(commands::GoTo);
        });
    connect(panes[4], &QToolButton::clicked, this, [] { Trigger(commands::PageSetup); });
}

void CStatusBarMac::SetPaneText(int pane, const CString& text, bool atOnce)
{
    if (pane < 0 || pane >= static_cast<int>(panes.size()))
        return;
    // The first pane's text is only stored here; FitPanes puts as much of it on the button as
    // there is room for.
    pane == 0 ? void(message = text.ToQString()) : panes[pane]->setText(text.ToQString());
    FitPanes();
    if (atOnce) {
        // The layout is brought up to date first, since repaint() draws at once, without waiting
        // for the event loop.
        layout()->activate();
        repaint();
    }
}

void CStatusBarMac::SetPaneWidth(int pane, int width)
{
    if (pane < 0 || pane >= static_cast<int>(panes.size()))
        return;
    panes[pane]->setMinimumWidth(std::max(width, 0));
    isUnused[pane] = width <= 0;
    panes[pane]->setHidden(isUnused[pane]);
    // Comes last, because the line above may have shown a pane of FirstToGiveWay for which there
    // is no room.
    FitPanes();
}

void CStatusBarMac::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    FitPanes();
}

/// In a narrow window some panes are left out, so that the others and a long message can be read.
void CStatusBarMac::FitPanes()
{
    const int roomAround = 4 * layout()->spacing();
    // Measured from the stored message, not from the button's text, which may already be
    // shortened. So the full text comes back when the window grows.
    const int wanted = std::max(panes[0]->fontMetrics().horizontalAdvance(message) + roomAround, LeastMessageWidth);
    // What is left for the message once the search field has its least width and each used pane
    // its own. Hidden panes of FirstToGiveWay are counted too, so the result does not depend on
    // what was visible before.
    int room = width() - LeastSearchWidth;
    for (size_t pane = 1; pane < panes.size(); ++pane)
        if (!isUnused[pane])
            room -= std::max(panes[pane]->sizeHint().width(), panes[pane]->minimumWidth()) + layout()->spacing();
    for (const int pane : FirstToGiveWay) {
        if (isUnused[pane])
            continue;
        // With room 80, wanted 150 and pane 4 taking 50, pane 4 goes and room is 130. That is
        // still too little, so pane 3 goes too.
        panes[pane]->setVisible(room >= wanted);
        if (room < wanted)
            room += std::max(panes[pane]->sizeHint().width(), panes[pane]->minimumWidth()) + layout()->spacing();
    }
    const QString shown = panes[0]->fontMetrics().elidedText(message, Qt::ElideRight, room - roomAround);
    panes[0]->setText(shown);
    // The tooltip holds the full message only while the pane shows a shortened one.
    panes[0]->setToolTip(shown == message ? QString() : message);
}

CString CStatusBarMac::GetSearchText() const { return search->text(); }
void CStatusBarMac::SetSearchText(const CString& text) { search->setText(text.ToQString()); }

void CStatusBarMac::FocusSearch()
{
    search->setFocus();
    search->selectAll();
}

} // namespace vx
