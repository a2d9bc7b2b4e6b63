/*
 * Draws a combo box through a style of its own, with an arrow that can be left out.
 */
#include "Framework/Controls/VXQtStyledComboBox.h"

#include "Framework/ShellServices.h"

#include <QLineEdit>
#include <QPainter>
#include <QStyle>
#include <QStyleOptionComboBox>

namespace vx {

VXQtStyledComboBox::VXQtStyledComboBox(QWidget* parent) : QComboBox(parent)
{
    // Without a style from the shell the usual one stays. setStyle() does not take ownership, so
    // the combo box becomes the parent that deletes it.
    if (QStyle* const ownStyle = Shell().MakeComboBoxStyle()) {
        ownStyle->setParent(this);
        setStyle(ownStyle);
    }
}

void VXQtStyledComboBox::SetArrowVisible(bool visible)
{
    arrowVisible = visible;
    update();
}

/// The style draws everything, the text too.
void VXQtStyledComboBox::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    if (!arrowVisible)
        option.subControls &= ~QStyle::SC_ComboBoxArrow;
    style()->drawComplexControl(QStyle::CC_ComboBox, &option, &painter, this);
}

void MakeComboTextTransparent(QComboBox& comboBox)
{
    // Only an editable combo box has a line edit, so this has no effect before setEditable(true).
    if (comboBox.lineEdit() != nullptr)
        comboBox.lineEdit()->setStyleSheet(QStringLiteral("QLineEdit { background: transparent; }"));
}

} // namespace vx
