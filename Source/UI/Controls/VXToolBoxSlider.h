#pragma once

#include "Framework/Windows/Wnd.h"
#include "Resources/ResourceTables.h"

#include <QWidget>

#include <array>

class QAction;

namespace vx {

/// A horizontal slider made of the theme's pictures. Each change of its value runs its command. Belongs to its Qt
/// parent.
class CVXToolBoxSlider : public QWidget, public CWnd
{
    Q_OBJECT
    VX_CLASS(CVXToolBoxSlider, CWnd)

public:
    explicit CVXToolBoxSlider(QWidget* parentWidget = nullptr);

    void Setup(int command, QSize knob, QSize size); ///< The command is one of FaderImages.

    int GetValue() const { return value; }
    /// Keeps it within the range. A silent change emits nothing, but still runs the command.
    void SetValue(int newValue, bool silent = false);

    int minimum = 0; ///< Changing the range leaves the value as it is.
    int maximum = 100;

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnMouseLeave() override;
    bool OnCursorRequest(CWnd* window, int hitTest, uint32_t message) override;

signals:
    void ValueChanged(int oldValue, int newValue);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int GetTravel() const { return width() - knobSize.width(); }
    QRect GetKnobRect() const;
    void RunBoundCommand();

    int value = 50;
    QSize knobSize{29, 20};
    std::array<ImageId, 6> images{}; ///< In the order of FaderPart.
    QPointer<QAction> action;
    bool isPressed = false;
    bool isHovered = false;
    bool isChanging = false;
};

} // namespace vx
