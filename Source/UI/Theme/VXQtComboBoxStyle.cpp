/*
 * Reduces a combo box to its text and an arrow picture and leaves all other controls to
 * QProxyStyle. drawComplexControl splits the work between DrawArrow and drawControl, and both ask
 * subControlRect where to draw. When the arrow is hidden, subControlRect gives the whole box to
 * the text and an empty rectangle to the arrow, so that one decision governs both layout and
 * painting.
 */
#include "UI/Theme/VXQtComboBoxStyle.h"

#include "Framework/Controls/VXQtStyledComboBox.h"
#include "UI/Theme/ImageIcons.h"
#include "UI/Theme/Theme.h"

#include <QPainter>
#include <QStyleOptionComboBox>

namespace vx {

namespace {

constexpr uint32_t ComboArrowImages = 647967;
constexpr QSize ComboArrowSize(8, 6);

// The order of the tests matters: a disabled arrow ignores the mouse, and a pressed one usually
// lies under the mouse too, so Sunken has to be asked before MouseOver.
VisualState StateOfArrow(QStyle::State state)
{
    if (!(state & QStyle::State_Enabled))
        return VisualState::Disabled;
    if (state & QStyle::State_Sunken)
        return VisualState::Pressed;
    return state & QStyle::State_MouseOver ? VisualState::Hover : VisualState::Normal;
}

} // namespace

void VXQtComboBoxStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                                    const QWidget* widget) const
{
    const auto* box = qstyleoption_cast<const QStyleOptionComboBox*>(option);
    // The text of an editable box is left to the base style, as are options of another type.
    if (element != CE_ComboBoxLabel || box == nullptr || box->editable)
        return QProxyStyle::drawControl(element, option, painter, widget);
    // Keeps one pixel free on each side: a field 80 wide leaves 78 for the centred text.
    const QRect field = subControlRect(CC_ComboBox, box, SC_ComboBoxEditField, widget).adjusted(1, 0, -1, 0);
    drawItemText(painter, field, Qt::AlignCenter, box->palette, box->state & State_Enabled, box->currentText,
                 QPalette::ButtonText);
}

void VXQtComboBoxStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                           const QWidget* widget) const
{
    if (control != CC_ComboBox)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (option->subControls & SC_ComboBoxArrow)
        DrawArrow(*option, *painter, widget);
    if (option->subControls & SC_ComboBoxEditField)
        drawControl(CE_ComboBoxLabel, option, painter, widget);
}

void VXQtComboBoxStyle::DrawArrow(const QStyleOptionComplex& option, QPainter& painter, const QWidget* widget) const
{
    const QRect room = subControlRect(CC_ComboBox, &option, SC_ComboBoxArrow, widget);
    // An empty rectangle is how subControlRect reports a hidden arrow.
    if (!room.isValid())
        return;
    // Half of the spare room goes before the arrow: in a room of 20 by 20, 12 by 14 are spare and
    // the arrow starts at (6, 7).
    const QSize spare = room.size() - ComboArrowSize;
    const QRect place(room.topLeft() + QPoint(spare.width() / 2, spare.height() / 2), ComboArrowSize);
    DrawImageStretched(painter, place, GetCurrentTheme().GetCommandImage(ComboArrowImages, StateOfArrow(option.state)));
}

QRect VXQtComboBoxStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                        const QWidget* widget) const
{
    const auto* box = qobject_cast<const VXQtStyledComboBox*>(widget);
    // Only a VXQtStyledComboBox can hide its arrow by itself. For any other widget, or none, the
    // option's subControls decide alone.
    const bool hasArrow = (option->subControls & SC_ComboBoxArrow) && (box == nullptr || box->IsArrowVisible());
    if (control == CC_ComboBox && !hasArrow) {
        if (part == SC_ComboBoxEditField || part == SC_ComboBoxListBoxPopup)
            return option->rect;
        if (part == SC_ComboBoxArrow)
            return {};
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

} // namespace vx
