#pragma once

#include <QProxyStyle>

class QStyleOptionTitleBar;

namespace vx {

/// Draws the frame and the title bar of a document window: flat, in colours that go with the theme.
class VXQtWindowStyle : public QProxyStyle
{
public:
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;

private:
    static void DrawTitleBarBackground(const QStyleOptionTitleBar& bar, QPainter& painter);
    void DrawTitleBarSubControl(SubControl part, const QStyleOptionTitleBar& bar, QPainter& painter,
                                const QWidget* widget) const;
};

} // namespace vx
