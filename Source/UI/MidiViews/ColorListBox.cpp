/*
 * Adds rows with a colour icon sized to the font: at a line height of 16, a 14-pixel black square
 * with 12 by 12 pixels of colour inside.
 */
#include "UI/MidiViews/ColorListBox.h"

#include <QListWidget>
#include <QPainter>

namespace vx {

int CColorListBox::AddColor(ColorRef colour, const CString& name)
{
    const int side = GetListWidget()->fontMetrics().height() - 2;
    QPixmap patch(side, side);
    patch.fill(Qt::black);
    QPainter(&patch).fillRect(1, 1, side - 2, side - 2, QColorFromColorRef(colour));

    const int row = AddItem(static_cast<const char*>(name));
    GetItem(row)->setIcon(QIcon(patch));
    return row;
}

} // namespace vx
