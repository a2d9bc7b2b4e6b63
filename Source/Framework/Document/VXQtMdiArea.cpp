/*
 * Sets document windows out as tabs, in equal shares, tiled, cascaded, or as a pair one above the
 * other. Every placing but the cascade notes the resulting geometries in sharedPlaces. On a
 * resize, and after a child of the viewport has been removed, the shown windows are compared with
 * these notes: only if all still stand there does PlaceAgain() repeat the placing, so windows that
 * the user has moved stay put. SetTabbedView() and Arrange() write to the settings; placing alone
 * does not.
 */
#include "Framework/Document/VXQtMdiArea.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Windows/WidgetHelpers.h"

#include <QKeySequence>
#include <QResizeEvent>
#include <QTabBar>

#include <algorithm>

namespace vx {

namespace {

constexpr uint32_t TabbedSetting = 8350;
constexpr uint32_t ArrangementSetting = 8376;

/// The place of one of several windows that share the area's width or height.
QRect ShareOf(QSize area, Qt::Orientation orientation, int index, int count)
{
    // Shares are whole pixels: three windows in a width of 1000 get 333 each, at 0, 333 and 666,
    // and one pixel stays free.
    if (orientation == Qt::Horizontal)
        return {area.width() / count * index, 0, area.width() / count, area.height()};
    return {0, area.height() / count * index, area.width(), area.height() / count};
}

} // namespace

VXQtMdiArea::VXQtMdiArea(QWidget* parent) : QMdiArea(parent)
{
    CreateShortcut(
        QKeySequence(QKeySequence::NextChild), this, [this] { activateNextSubWindow(); },
        Qt::WidgetWithChildrenShortcut);
    CreateShortcut(
        QKeySequence(Qt::CTRL | Qt::SHIFT | Qt::Key_Tab), this, [this] { activatePreviousSubWindow(); },
        Qt::WidgetWithChildrenShortcut);
    // When the window in front closes, Qt leaves the next one as small as it is without tabs.
    connect(this, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        if (window && IsTabbedView() && !window->isMaximized())
            window->showMaximized();
    });
}

/// The window comes to the front before it closes, since it may ask about its changes and stay. Within its close() Qt
/// would hide it instead.
void VXQtMdiArea::CloseTab(int index)
{
    // A QPointer, since this window could be deleted while close() runs. If the closing one
    // refuses, it stays in front; if it was in front already, Qt's choice of the next one stands.
    const QPointer<QMdiSubWindow> former = activeSubWindow();
    QMdiSubWindow* closing = subWindowList().at(index);
    setActiveSubWindow(closing);
    if (closing->close() && former && former != closing)
        setActiveSubWindow(former);
}

void VXQtMdiArea::SetTabbedView(bool tabbed)
{
    if (IPropertiesOwner* settings = GetModuleState().settings)
        settings->SetBool(TabbedSetting, tabbed);
    setViewMode(tabbed ? TabbedView : SubWindowView);
    setTabsClosable(tabbed);
    if (auto* tabs = tabbed ? findChild<QTabBar*>(QString(), Qt::FindDirectChildrenOnly) : nullptr) {
        // Cutting all links from this signal to the area removes Qt's own way of closing, and also
        // the link of an earlier call, so that one click does not run CloseTab() twice.
        disconnect(tabs, &QTabBar::tabCloseRequested, this, nullptr);
        connect(tabs, &QTabBar::tabCloseRequested, this, &VXQtMdiArea::CloseTab);
    }
    if (CFrameWnd* mainFrame = GetMainFrame())
        mainFrame->UpdateTitle(true);
}

Arrangement VXQtMdiArea::GetArrangement() const
{
    const IPropertiesOwner* settings = GetModuleState().settings;
    return settings ? static_cast<Arrangement>(settings->GetInt(ArrangementSetting)) : Arrangement::SideBySide;
}

void VXQtMdiArea::Arrange(Arrangement arrangement)
{
    if (IPropertiesOwner* settings = GetModuleState().settings)
        settings->SetInt(ArrangementSetting, static_cast<int32_t>(arrangement));
    SetTabbedView(false);
    PlaceWindows(arrangement);
}

void VXQtMdiArea::ApplyStoredArrangement()
{
    if (IsTabbedView())
        return;
    // Side by side, many windows would be too narrow to work in: then the newest lies in front of the others.
    constexpr int LeastWidth = 300;
    // Four windows need 1200 pixels: in 1000 they are cascaded, while the stored arrangement stays
    // side by side and applies again when there is room.
    const bool tooMany = viewport()->width() < LeastWidth * GetShownWindows().size();
    const Arrangement arrangement = GetArrangement();
    PlaceWindows(tooMany && arrangement == Arrangement::SideBySide ? Arrangement::Cascaded : arrangement);
}

void VXQtMdiArea::PlaceWindows(Arrangement arrangement)
{
    switch (arrangement) {
    case Arrangement::SideBySide:
        PlaceInLine(Qt::Horizontal);
        break;
    case Arrangement::Stacked:
        PlaceInLine(Qt::Vertical);
        break;
    case Arrangement::Tiled:
        tileSubWindows();
        break;
    case Arrangement::Cascaded:
        cascadeSubWindows();
        break;
    }
    placedAs = arrangement;
    // Placing all windows ends the pair of PlaceAbove(). A cascade leaves sharedPlaces empty,
    // which makes StandAsPlaced() false, so a resize does not rearrange it.
    upper = lower = nullptr;
    sharedPlaces.clear();
    if (arrangement != Arrangement::Cascaded)
        RememberPlaces();
}

void VXQtMdiArea::PlaceAbove(QMdiSubWindow& upperWindow, QMdiSubWindow& lowerWindow)
{
    if (IsTabbedView())
        return;
    upper = &upperWindow;
    lower = &lowerWindow;
    const QRect room = viewport()->rect();
    // Of a height of 900 the upper window gets 300 and the lower one 600. placedAs is left as it
    // was, so that PlaceAgain() can return to that arrangement once one of the pair has closed.
    const int border = room.height() / 3;
    for (QMdiSubWindow* window : {&lowerWindow, &upperWindow}) {
        window->showNormal();
        window->setGeometry(window == upper ? QRect(0, 0, room.width(), border)
                                            : QRect(0, border, room.width(), room.height() - border));
        window->raise();
    }
    RememberPlaces();
}

void VXQtMdiArea::PlaceAgain()
{
    const QList<QMdiSubWindow*> windows = subWindowList(); // One that has closed may not be deleted yet.
    if (windows.contains(upper) && windows.contains(lower))
        PlaceAbove(*upper, *lower);
    else
        PlaceWindows(placedAs);
}

// The keys may outlive their windows, so they are only compared and never followed. An entry left
// over from a closed window is what shows viewportEvent() the gap.
void VXQtMdiArea::RememberPlaces()
{
    sharedPlaces.clear();
    for (QMdiSubWindow* window : GetShownWindows())
        sharedPlaces.insert(window, window->geometry());
}

QList<QMdiSubWindow*> VXQtMdiArea::GetShownWindows() const
{
    QList<QMdiSubWindow*> windows = subWindowList();
    windows.erase(std::remove_if(windows.begin(), windows.end(), [](QMdiSubWindow* w) { return w->isHidden(); }),
                  windows.end());
    return windows;
}

void VXQtMdiArea::PlaceInLine(Qt::Orientation orientation)
{
    const QList<QMdiSubWindow*> windows = GetShownWindows();
    for (int i = 0; i < windows.size(); ++i) {
        windows[i]->showNormal();
        windows[i]->setGeometry(ShareOf(viewport()->size(), orientation, i, windows.size()));
    }
}

bool VXQtMdiArea::StandAsPlaced() const
{
    const QList<QMdiSubWindow*> windows = GetShownWindows();
    // An empty area does not count as placed, though std::all_of alone would say so. A window that
    // came after the placing has no entry, and the empty rectangle returned for it does not match
    // its geometry.
    return !windows.isEmpty() && std::all_of(windows.begin(), windows.end(), [&](QMdiSubWindow* window) {
        return !window->isMaximized() && sharedPlaces.value(window) == window->geometry();
    });
}

void VXQtMdiArea::resizeEvent(QResizeEvent* event)
{
    // Asked before Qt handles the event, because QMdiArea may move windows itself, and they would
    // then no longer match the remembered places.
    const bool shared = StandAsPlaced();
    QMdiArea::resizeEvent(event);
    if (shared)
        PlaceAgain();
}

// The others take the room of a window that has closed. They wait for the next turn, in case all of them close.
bool VXQtMdiArea::viewportEvent(QEvent* event)
{
    const bool result = QMdiArea::viewportEvent(event);
    if (event->type() == QEvent::ChildRemoved) {
        const auto fillGap = [this] {
            // Three places and two shown windows mean a gap. PlaceAgain() makes the numbers equal
            // again, so further calls queued in the same turn do nothing.
            if (StandAsPlaced() && sharedPlaces.size() > GetShownWindows().size())
                PlaceAgain();
        };
        QMetaObject::invokeMethod(this, fillGap, Qt::QueuedConnection);
    }
    return result;
}

} // namespace vx
