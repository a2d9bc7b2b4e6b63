#pragma once

#include "Framework/Windows/Wnd.h"

#include <QAbstractScrollArea>

namespace vx {

/// The widget of a view that scrolls: its viewport shows what the view draws.
class VXQtScrollArea : public QAbstractScrollArea
{
    Q_OBJECT

public:
    VXQtScrollArea(QWidget* parent, CWnd& view);

    /// The viewport's size once the scroll bars are there that contents of this size need.
    QSize GetRoomFor(QSize contents) const;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    WndPointer view;
};

} // namespace vx
