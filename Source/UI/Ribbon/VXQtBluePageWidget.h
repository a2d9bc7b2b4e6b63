#pragma once

#include <QWidget>

class QHBoxLayout;
class QScrollArea;
class QToolButton;

namespace vx {

/// A page of the ribbon: one row of buttons. While the row does not fit, two arrows at its right end scroll it.
class VXQtBluePageWidget : public QWidget
{
    Q_OBJECT

public:
    explicit VXQtBluePageWidget(QWidget* parent = nullptr);

    QHBoxLayout& GetRow() const { return *row; }

protected:
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QToolButton* AddArrow(const char* name, int images, int sliderAction);
    void ShowArrowsIfNeeded();

    QScrollArea* scrollArea;
    QHBoxLayout* row;
    QToolButton* leftButton;
    QToolButton* rightButton;
};

} // namespace vx
