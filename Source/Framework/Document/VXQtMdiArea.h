#pragma once

#include <QMdiArea>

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
/// the windows were last arranged.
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

private:
    void PlaceWindows(Arrangement arrangement);
};

} // namespace vx
