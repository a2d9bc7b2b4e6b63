#pragma once

#include <QScrollArea>

namespace vx {

/// A scroll area that scrolls in one direction only and wants to be as large as its contents. The wheel always turns
/// its own scroll bar.
class VXQtAutoSizeScrollArea : public QScrollArea
{
    Q_OBJECT

public:
    explicit VXQtAutoSizeScrollArea(QWidget* parent = nullptr, Qt::Orientation orientation = Qt::Vertical);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void wheelEvent(QWheelEvent* event) override;

private:
    const Qt::Orientation orientation;
};

} // namespace vx
