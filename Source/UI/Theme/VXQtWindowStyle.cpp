/*
 * Paints and lays out the title bar of a sub-window, and paints its frame. IsShownInTitle decides
 * from the window's flags and state which parts exist, and ListShownButtons turns that into a row
 * from left to right. subControlRect derives every rectangle from this row, and the painting code
 * asks subControlRect in turn, so drawn buttons and reported positions agree. Colours come from
 * one of two fixed sets, chosen by whether the current theme is dark.
 */
#include "UI/Theme/VXQtWindowStyle.h"

#include "UI/Theme/ImageIcons.h"
#include "UI/Theme/Theme.h"

#include <QPainter>
#include <QStyleOptionTitleBar>

#include <algorithm>
#include <vector>

namespace vx {

namespace {

constexpr int TitleBarHeight = 28;
constexpr int WindowFrameWidth = 6;
constexpr int TitleIconIndent = 2;
constexpr int TitleIconMargin = 6;
constexpr int TitleTextMargin = 4;
// A float, so that the ratio is not cut to 1. A bar 30 high gives buttons int(32.14) = 32 wide.
constexpr float TitleButtonShape = 15.0f / 14; // width to height

struct WindowColors
{
    QRgb frame, outline, title, inactiveTitle;
};

constexpr WindowColors LightColors = {0xdddddd, 0xb3b3b3, 0x000000, 0x8f8f8f};
constexpr WindowColors DarkColors = {0x494949, 0x757575, 0xdddddd, 0xa8a8a8};

// Asked anew at each painting, so nothing here has to be refreshed when a theme is installed.
const WindowColors& GetWindowColors() { return GetCurrentTheme().IsDark() ? DarkColors : LightColors; }

struct TitleButton
{
    QStyle::SubControl part;
    // Buttons listed without pictures keep 0 for all three.
    ImageId normal = 0, hover = 0, pressed = 0;
};

/// From left to right.
constexpr TitleButton TitleButtons[] = {
    {QStyle::SC_TitleBarMinButton, 64733, 64736, 64734},
    {QStyle::SC_TitleBarNormalButton, 64745, 64748, 64746},
    {QStyle::SC_TitleBarMaxButton, 64737, 64740, 64738},
    {QStyle::SC_TitleBarCloseButton, 64741, 64744, 64742},
    {QStyle::SC_TitleBarContextHelpButton},
    {QStyle::SC_TitleBarShadeButton},
    {QStyle::SC_TitleBarUnshadeButton},
};

// Used for both layout and painting. A change here moves the other buttons and alters the width of
// the title as well.
bool IsShownInTitle(QStyle::SubControl part, const QStyleOptionTitleBar& bar)
{
    if (!(bar.subControls & part))
        return false;
    const bool minimizes = bar.titleBarFlags & Qt::WindowMinimizeButtonHint;
    const bool maximizes = bar.titleBarFlags & Qt::WindowMaximizeButtonHint;
    const bool isMinimized = bar.titleBarState & Qt::WindowMinimized;
    const bool isMaximized = bar.titleBarState & Qt::WindowMaximized;
    switch (part) {
    case QStyle::SC_TitleBarSysMenu:
    case QStyle::SC_TitleBarCloseButton:
        // The menu icon and the close button depend on the same flag and so come and go together.
        return bar.titleBarFlags & Qt::WindowSystemMenuHint;
    case QStyle::SC_TitleBarMinButton:
        return minimizes && !isMinimized;
    case QStyle::SC_TitleBarMaxButton:
        return maximizes && !isMaximized;
    case QStyle::SC_TitleBarNormalButton:
        // Takes the place of the button whose state is in force. A minimized window that has both
        // flags shows this one and Maximize, but not Minimize.
        return (minimizes && isMinimized) || (maximizes && isMaximized);
    case QStyle::SC_TitleBarShadeButton:
    case QStyle::SC_TitleBarUnshadeButton:
        return bar.titleBarFlags & Qt::WindowShadeButtonHint;
    case QStyle::SC_TitleBarContextHelpButton:
        return bar.titleBarFlags & Qt::WindowContextHelpButtonHint;
    default:
        // Reached by the title's label, which needs no window flag beyond its bit in subControls.
        return true;
    }
}

// Keeps the order of TitleButtons, from which subControlRect counts the places.
std::vector<QStyle::SubControl> ListShownButtons(const QStyleOptionTitleBar& bar)
{
    std::vector<QStyle::SubControl> shown;
    for (const TitleButton& button : TitleButtons)
        if (IsShownInTitle(button.part, bar))
            shown.push_back(button.part);
    return shown;
}

ImageId ImageOfTitleButton(const TitleButton& button, const QStyleOptionTitleBar& bar)
{
    // State_Sunken and State_MouseOver describe the bar as a whole. Without this test, all buttons
    // would light up when one is pointed at.
    if (!(bar.activeSubControls & button.part))
        return button.normal;
    if (bar.state & QStyle::State_Sunken)
        return button.pressed;
    return bar.state & QStyle::State_MouseOver ? button.hover : button.normal;
}

/// The signs on the buttons are dark. On a dark bar they take the colour of its title, until they get a face of their
/// own under the mouse.
void DrawTitleButton(QPainter& painter, const QRect& place, const TitleButton& button, ImageId image)
{
    // A copy of the icon's pixmap. Pixmaps are shared until written to, so the tint below does not
    // reach the icon itself.
    QPixmap picture = GetImageIcon(image).pixmap(place.size());
    if (image == button.normal && GetCurrentTheme().IsDark()) {
        // Lives in this block so that it has finished with the pixmap before the pixmap is drawn.
        QPainter tint(&picture);
        // SourceIn takes the colour from the fill and the opacity from the picture: transparent
        // pixels stay transparent, and the sign keeps its shape.
        tint.setCompositionMode(QPainter::CompositionMode_SourceIn);
        tint.fillRect(picture.rect(), QColor(DarkColors.title));
    }
    painter.drawPixmap(place, picture);
}

/// Left, right and below: the title bar stands above.
void FillWindowEdges(QPainter& painter, const QRect& window, int width, const QColor& color)
{
    painter.fillRect(window.left(), window.top(), width, window.height(), color);
    // right() is the last column inside, hence the + 1. In a window from 0 to 99 with an edge of
    // 6, the strip starts at 94 and ends at 99.
    painter.fillRect(window.right() - width + 1, window.top(), width, window.height(), color);
    painter.fillRect(window.left(), window.bottom() - width + 1, window.width(), width, color);
}

} // namespace

int VXQtWindowStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    if (metric == PM_TitleBarHeight)
        return TitleBarHeight;
    // drawPrimitive paints the frame with the same constant, so the reserved and the painted width
    // have to change together.
    return metric == PM_MdiSubWindowFrameWidth ? WindowFrameWidth : QProxyStyle::pixelMetric(metric, option, widget);
}

void VXQtWindowStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                    const QWidget* widget) const
{
    if (element != PE_FrameWindow)
        return QProxyStyle::drawPrimitive(element, option, painter, widget);
    if (!option->rect.isValid())
        return;
    FillWindowEdges(*painter, option->rect, WindowFrameWidth, GetWindowColors().frame);
    // Drawn second, over the outermost pixel of the frame. In the other order the frame would
    // cover it.
    FillWindowEdges(*painter, option->rect, 1, GetWindowColors().outline);
}

void VXQtWindowStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                         const QWidget* widget) const
{
    const auto* bar = qstyleoption_cast<const QStyleOptionTitleBar*>(option);
    if (control != CC_TitleBar || bar == nullptr)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    // Comes first because it fills the whole bar and would wipe out parts drawn before it.
    DrawTitleBarBackground(*bar, *painter);
    // These two are not in TitleButtons, so ListShownButtons does not return them and they are
    // tested here.
    for (const SubControl part : {SC_TitleBarSysMenu, SC_TitleBarLabel})
        if (IsShownInTitle(part, *bar))
            DrawTitleBarSubControl(part, *bar, *painter, widget);
    for (const SubControl part : ListShownButtons(*bar))
        DrawTitleBarSubControl(part, *bar, *painter, widget);
}

QRect VXQtWindowStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                      const QWidget* widget) const
{
    const auto* bar = qstyleoption_cast<const QStyleOptionTitleBar*>(option);
    if (control != CC_TitleBar || bar == nullptr)
        return QProxyStyle::subControlRect(control, option, part, widget);

    const int height = bar->rect.height();
    const int buttonWidth = int(float(height) * TitleButtonShape);
    // A square as high as the bar. The picture inside is made smaller only when it is painted.
    const QRect icon(bar->rect.left() + TitleIconIndent, 0, height, height);
    const std::vector<SubControl> buttons = ListShownButtons(*bar);
    if (part == SC_TitleBarSysMenu)
        return icon;
    if (part == SC_TitleBarLabel) {
        const int indent = IsShownInTitle(SC_TitleBarSysMenu, *bar) ? icon.right() : 0;
        // Ends before the first button. With a bar 300 wide and 30 high, the icon and three
        // buttons 32 wide, the title runs from 31 + 4 = 35 to 299 - 96 - 4 = 199.
        return bar->rect.adjusted(indent + TitleTextMargin, 0, -int(buttons.size()) * buttonWidth - TitleTextMargin, 0);
    }
    // Counts the part itself and the buttons to its right. With Minimize, Maximize and Close
    // shown, Minimize gives 3 and Close 1. A button that is not shown is not found and gives 0,
    // hence an empty rectangle.
    const int placesFromRight = int(buttons.end() - std::find(buttons.begin(), buttons.end(), part));
    if (placesFromRight == 0)
        return {};
    // In a bar 300 wide with buttons 32 wide, Close starts at 299 - 32 = 267 and Minimize, third
    // from the right, at 299 - 96 = 203.
    return {bar->rect.right() - placesFromRight * buttonWidth, 0, buttonWidth, height};
}

void VXQtWindowStyle::DrawTitleBarBackground(const QStyleOptionTitleBar& bar, QPainter& painter)
{
    painter.fillRect(bar.rect, QColor(GetWindowColors().frame));
}

void VXQtWindowStyle::DrawTitleBarSubControl(SubControl part, const QStyleOptionTitleBar& bar, QPainter& painter,
                                             const QWidget* widget) const
{
    const QRect place = subControlRect(CC_TitleBar, &bar, part, widget);
    // Parts without a place, such as a title squeezed out by the buttons, are skipped.
    if (!place.isValid())
        return;
    if (part == SC_TitleBarSysMenu) {
        // Takes 6 from each side, so a place of 28 leaves 16. At 12 or less nothing would remain,
        // and the icon then fills the whole place.
        const QRect inner = place.marginsRemoved(QMargins() + TitleIconMargin);
        bar.icon.paint(&painter, inner.isValid() ? inner : place);
    }
    else if (part == SC_TitleBarLabel) {
        const WindowColors& colors = GetWindowColors();
        // titleBarState carries the window's state bits and State_Active side by side.
        painter.setPen(QColor(bar.titleBarState & State_Active ? colors.title : colors.inactiveTitle));
        painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter,
                         painter.fontMetrics().elidedText(bar.text, Qt::ElideRight, place.width()));
    }
    // The menu icon and the label match no row, so this loop draws nothing for them.
    for (const TitleButton& button : TitleButtons)
        if (button.part == part)
            DrawTitleButton(painter, place, button, ImageOfTitleButton(button, bar));
}

} // namespace vx
