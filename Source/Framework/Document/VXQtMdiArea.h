#pragma once

#include <QHash>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPointer>

namespace vx {

/// How the document windows stand in the main window. The numbers are kept in the settings.
enum class Arrangement
{
    SideBySide,
    Stacked,
    Tiled,
    Cascaded
};

/// The main window's area for document windows. Remembers in the application's settings whether it shows tabs, and how
/// the windows were last arranged. Windows that share the area, as they were arranged, go on to do so when it is
/// resized and when one of them closes.
class VXQtMdiArea : public QMdiArea
{
    Q_OBJECT

public:
    explicit VXQtMdiArea(QWidget* parent = nullptr);

    bool IsTabbedView() const { return viewMode() == TabbedView; }
    void SetTabbedView(bool tabbed);

    Arrangement GetArrangement() const;
    void Arrange(Arrangement arrangement); ///< leaves the tabs, if need be
    void ApplyStoredArrangement();         ///< does nothing to tabs
    /// The first takes the upper third and the other one the rest, until one of them closes. Does nothing to tabs.
    void PlaceAbove(QMdiSubWindow& upper, QMdiSubWindow& lower);

protected:
    void resizeEvent(QResizeEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    void CloseTab(int index);
    QList<QMdiSubWindow*> GetShownWindows() const;
    void PlaceWindows(Arrangement arrangement);
    void PlaceInLine(Qt::Orientation orientation);
    void PlaceAgain();
    void RememberPlaces();
    bool StandAsPlaced() const; ///< False once the user has moved one of them.

    QHash<QMdiSubWindow*, QRect> sharedPlaces; ///< Empty when they overlap.
    Arrangement placedAs = Arrangement::SideBySide;
    QPointer<QMdiSubWindow> upper, lower; ///< Null unless they stand so.
};

} // namespace vx
