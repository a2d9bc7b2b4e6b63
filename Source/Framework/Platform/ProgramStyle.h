#pragma once

#include <QProxyStyle>
#include <QStyleOptionGroupBox>

namespace vx {

/// Draws widgets as the desktop does. Only the titles of group boxes get all the room that they need: Qt's own style
/// measures the ink of a text and cuts off what stands beside it, often half a letter.
class ProgramStyle : public QProxyStyle
{
public:
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override
    {
        QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
        const auto* box = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
        if (part == SC_GroupBoxLabel && box != nullptr && control == CC_GroupBox)
            rect.setWidth(qMax(rect.width(), box->fontMetrics.horizontalAdvance(box->text) + 2));
        return rect;
    }
};

} // namespace vx
