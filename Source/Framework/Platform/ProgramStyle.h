#pragma once

#include <QProxyStyle>
#include <QStyleOptionGroupBox>

namespace vx {

/// Draws widgets as the desktop does. Only the titles of group boxes get all the room that they need: Qt's own style
/// measures the ink of a text and cuts off what stands beside it, often half a letter. And Qt's pictures would not
/// match the program's own: OK, Cancel, Yes and No go without, and message boxes get other signs.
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

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* details) const override
    {
        return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, details);
    }

    QIcon standardIcon(StandardPixmap kind, const QStyleOption* option, const QWidget* widget) const override
    {
        switch (kind) {
        case SP_MessageBoxInformation:
            return QIcon(QStringLiteral(":/icons/messages/information.svg"));
        case SP_MessageBoxQuestion:
            return QIcon(QStringLiteral(":/icons/messages/question.svg"));
        case SP_MessageBoxWarning:
            return QIcon(QStringLiteral(":/icons/messages/warning.svg"));
        case SP_MessageBoxCritical:
            return QIcon(QStringLiteral(":/icons/messages/error.svg"));
        default:
            return QProxyStyle::standardIcon(kind, option, widget);
        }
    }
};

} // namespace vx
