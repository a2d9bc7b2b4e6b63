/*
 * Paints a tool button in three layers: an optional fill, the picture of its state and a thin
 * border. LookOfButton turns the style flags into a state and theme colours, and the state's
 * number then picks one of the pictures given to the constructor. The theme is asked at each
 * painting, so the style keeps no colours itself.
 */
#include "UI/Theme/VXQtToolBtnStyle.h"

#include "UI/Theme/ImageIcons.h"
#include "UI/Theme/Theme.h"

#include <QPainter>
#include <QStyleOptionToolButton>

#include <optional>

namespace vx {

namespace {

struct ButtonLook
{
    VisualState state;
    // Empty means that nothing is filled and whatever lies behind the button shows through.
    std::optional<ThemeColorRole> fill;
    ThemeColorRole border;
};

// The first match wins. Disabled comes before all else, and a checked or pressed button keeps that
// look under the mouse.
ButtonLook LookOfButton(QStyle::State state)
{
    if (!(state & QStyle::State_Enabled))
        return {VisualState::Disabled, {}, ThemeColorRole::ButtonBorder};
    if (state & (QStyle::State_Sunken | QStyle::State_On))
        return {VisualState::Pressed, ThemeColorRole::ButtonCheckedBackground, ThemeColorRole::ButtonCheckedBorder};
    if (state & QStyle::State_MouseOver)
        return {VisualState::Hover, ThemeColorRole::ButtonHoverBackground, ThemeColorRole::ButtonHoverBorder};
    return {VisualState::Normal, {}, ThemeColorRole::ButtonBorder};
}

/// Of four strips: a line that is drawn with a pen would lose half its width at the edges of a screen at 200 %.
void DrawThinBorder(QPainter& painter, const QRect& rect, const QColor& color)
{
    painter.fillRect(rect.left(), rect.top(), rect.width(), 1, color);
    // QRect's bottom() and right() are the last pixels inside: a rectangle at 0 with height 24 has
    // its lower strip at 23, within the button.
    painter.fillRect(rect.left(), rect.bottom(), rect.width(), 1, color);
    painter.fillRect(rect.left(), rect.top(), 1, rect.height(), color);
    painter.fillRect(rect.right(), rect.top(), 1, rect.height(), color);
}

} // namespace

void VXQtToolBtnStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                          const QWidget* widget) const
{
    if (control != CC_ToolButton)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (qstyleoption_cast<const QStyleOptionToolButton*>(option) == nullptr)
        return;
    const CTheme& theme = GetCurrentTheme();
    const ButtonLook look = LookOfButton(option->state);
    if (look.fill)
        painter->fillRect(option->rect, theme.GetColor(*look.fill));
    // Painted after the fill, which would cover it, and before the border, which has to stay
    // visible at the edges. Hover is 1 and takes images[1].
    GetImageIcon(images[size_t(look.state)]).paint(painter, option->rect, Qt::AlignLeft);
    DrawThinBorder(*painter, option->rect, theme.GetColor(look.border));
}

} // namespace vx
