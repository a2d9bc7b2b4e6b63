#pragma once

#include <QProxyStyle>

namespace vx {

/// Draws a combo box as its centred text and a small arrow, with neither frame nor background.
class VXQtComboBoxStyle : public QProxyStyle
{
public:
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;

private:
    void DrawArrow(const QStyleOptionComplex& option, QPainter& painter, const QWidget* widget) const;
};

} // namespace vx
