#pragma once

#include <QComboBox>
#include <QGuiApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOptionGroupBox>
#include <QTabBar>

#include <map>
#include <utility>

namespace vx {

/// Draws widgets as the desktop does. Only the titles of group boxes and the entries of lists get all the room that
/// they need: Qt measures the ink of a text and cuts off what stands beside it, often half a letter. The tab in front
/// is marked, since a dark one looks like the others. And Qt's pictures would not match the program's own: OK, Cancel,
/// Yes and No go without, and message boxes get other signs.
class ProgramStyle : public QProxyStyle
{
public:
    /// Qt derives the outline of an empty box from the colour of the window. On a dark one it could not be seen.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        if (element == PE_IndicatorTabClose && IsDark(option->palette))
            return DrawCloseSignOfTab(*option, *painter, widget);
        const auto* box = qstyleoption_cast<const QStyleOptionButton*>(option);
        if (box == nullptr || (element != PE_IndicatorCheckBox && element != PE_IndicatorRadioButton))
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (!IsDark(box->palette))
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
        QStyleOptionButton outlined = *box;
        outlined.palette.setColor(QPalette::Window, box->palette.windowText().color());
        QProxyStyle::drawPrimitive(element, &outlined, painter, widget);
    }

    /// Qt does not show that a scroll bar has the keys.
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override
    {
        QProxyStyle::drawComplexControl(control, option, painter, widget);
        if (control != CC_ScrollBar || (option->state & State_HasFocus) == 0)
            return;
        painter->save();
        painter->setPen(option->palette.color(QPalette::Highlight));
        painter->setBrush(Qt::NoBrush);
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
        painter->restore();
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        QProxyStyle::drawControl(element, option, painter, widget);
        const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option);
        if (element == CE_TabBarTabShape && tab != nullptr && (tab->state & State_Selected))
            MarkTabInFront(*tab, *painter);
    }

    /// The picture of a selected row keeps its colours. Qt would tint it with those of the bar on which it lies.
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& picture, const QStyleOption* option) const override
    {
        return mode == QIcon::Selected ? picture : QProxyStyle::generatedIconPixmap(mode, picture, option);
    }

    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override
    {
        QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
        const auto* box = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
        if (part == SC_GroupBoxLabel && box != nullptr && control == CC_GroupBox)
            rect.setWidth(qMax(rect.width(), box->fontMetrics.horizontalAdvance(box->text) + 2));
        return rect;
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override
    {
        QSize needed = contents;
        const auto* list = type == CT_ComboBox ? qobject_cast<const QComboBox*>(widget) : nullptr;
        if (list != nullptr && FollowsItsEntries(*list))
            needed.setWidth(qMax(needed.width(), WidestEntry(*list)));
        return QProxyStyle::sizeFromContents(type, option, needed, widget);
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
        case SP_ToolBarHorizontalExtensionButton:
        case SP_ToolBarVerticalExtensionButton:
        case SP_TitleBarMinButton:
        case SP_TitleBarNormalButton:
        case SP_TitleBarCloseButton:
            return InTextColour(kind, option, widget);
        default:
            return QProxyStyle::standardIcon(kind, option, widget);
        }
    }

private:
    static bool IsDark(const QPalette& palette)
    {
        return palette.windowText().color().lightness() >= palette.window().color().lightness();
    }

    static bool FollowsItsEntries(const QComboBox& list)
    {
        return list.sizeAdjustPolicy() == QComboBox::AdjustToContents ||
               list.sizeAdjustPolicy() == QComboBox::AdjustToContentsOnFirstShow;
    }

    static int WidestEntry(const QComboBox& list)
    {
        int widest = 0;
        for (int i = 0; i < list.count(); ++i) {
            const int picture = list.itemIcon(i).isNull() ? 0 : list.iconSize().width() + 4;
            widest = qMax(widest, list.fontMetrics().horizontalAdvance(list.itemText(i)) + picture);
        }
        return widest;
    }

    /// Stronger under the mouse.
    void DrawCloseSignOfTab(const QStyleOption& option, QPainter& painter, const QWidget* widget) const
    {
        const qreal opacity = painter.opacity();
        if ((option.state & State_Raised) == 0)
            painter.setOpacity(opacity * 0.6);
        InTextColour(SP_TitleBarCloseButton, &option, widget).paint(&painter, option.rect);
        painter.setOpacity(opacity);
    }

    static void MarkTabInFront(const QStyleOptionTab& tab, QPainter& painter)
    {
        constexpr int Thickness = 3;
        QRect mark = tab.rect.adjusted(1, 1, -1, -1);
        if (tab.shape == QTabBar::RoundedNorth || tab.shape == QTabBar::TriangularNorth)
            mark.setHeight(Thickness);
        else if (tab.shape == QTabBar::RoundedSouth || tab.shape == QTabBar::TriangularSouth)
            mark.setTop(mark.bottom() - Thickness + 1);
        else
            return; // the program has none at the sides
        painter.fillRect(mark, tab.palette.highlight());
    }

    /// The arrows behind which a bar has more buttons, and those that the menu bar has for a document that fills the
    /// main window, are as dark in Qt's pictures as a dark bar.
    QIcon InTextColour(StandardPixmap kind, const QStyleOption* option, const QWidget* widget) const
    {
        const QColor colour = QGuiApplication::palette().color(QPalette::ButtonText);
        QIcon& icon = inTextColour[{kind, colour.rgb()}];
        if (icon.isNull()) {
            const QIcon original = QProxyStyle::standardIcon(kind, option, widget);
            QPixmap picture = original.pixmap(original.availableSizes().value(0, {16, 16}));
            QPainter painter(&picture);
            painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
            painter.fillRect(picture.rect(), colour);
            icon = picture;
        }
        return icon;
    }

    mutable std::map<std::pair<StandardPixmap, QRgb>, QIcon> inTextColour; // Every window would add its own.
};

} // namespace vx
