#include "Framework/Document/VXQtMdiArea.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Windows/WidgetHelpers.h"

#include <QKeySequence>
#include <QMdiSubWindow>

namespace vx {

namespace {

constexpr uint32_t TabbedSetting = 8350;
constexpr uint32_t ArrangementSetting = 8376;

/// Shares the area's width or height among the visible windows.
void ArrangeInLine(QMdiArea& area, Qt::Orientation orientation)
{
    QList<QMdiSubWindow*> windows = area.subWindowList();
    const auto hidden = std::remove_if(windows.begin(), windows.end(), [](QMdiSubWindow* w) { return w->isHidden(); });
    windows.erase(hidden, windows.end());
    if (windows.isEmpty())
        return;
    const QSize whole = area.viewport()->size();
    const bool columns = orientation == Qt::Horizontal;
    const QSize share(columns ? whole.width() / windows.size() : whole.width(),
                      columns ? whole.height() : whole.height() / windows.size());
    QPoint corner(0, 0);
    for (QMdiSubWindow* window : windows) {
        window->showNormal();
        window->setGeometry(QRect(corner, share));
        corner += columns ? QPoint(share.width(), 0) : QPoint(0, share.height());
    }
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
}

void VXQtMdiArea::SetTabbedView(bool tabbed)
{
    if (IPropertiesOwner* settings = GetModuleState().settings)
        settings->SetBool(TabbedSetting, tabbed);
    setViewMode(tabbed ? TabbedView : SubWindowView);
    setTabsClosable(tabbed);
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
    if (!IsTabbedView())
        PlaceWindows(GetArrangement());
}

void VXQtMdiArea::PlaceWindows(Arrangement arrangement)
{
    switch (arrangement) {
    case Arrangement::SideBySide:
        ArrangeInLine(*this, Qt::Horizontal);
        break;
    case Arrangement::Stacked:
        ArrangeInLine(*this, Qt::Vertical);
        break;
    case Arrangement::Tiled:
        tileSubWindows();
        break;
    case Arrangement::Cascaded:
        cascadeSubWindows();
        break;
    }
}

} // namespace vx
