/*
 * Turns mouse and key events into a number of rows counted from the top. Moves, presses and arrow
 * keys pass through Highlight, which limits the number, selects the rows and emits Highlighted; a
 * release or Enter then emits Chosen with the number reached.
 */
#include "UI/Dialogs/Document/MenuListBox.h"

#include <QMouseEvent>

#include <algorithm>

namespace vx {

CMenuListBox::CMenuListBox(QWidget* parent) : QListWidget(parent)
{
    setSelectionMode(MultiSelection);
    setUniformItemSizes(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setMouseTracking(true);
}

void CMenuListBox::Highlight(int rows)
{
    highlightedRows = std::clamp(rows, 0, count());
    // For 0 rows the second index is invalid, so the selection is empty and ClearAndSelect merely
    // clears.
    const QItemSelection selection(model()->index(0, 0), model()->index(highlightedRows - 1, 0));
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
    emit Highlighted(highlightedRows);
}

void CMenuListBox::mouseMoveEvent(QMouseEvent* event)
{
    // Probing at mid-width makes the pointer's horizontal position irrelevant. Below the last row
    // the index is invalid and all rows count.
    const QModelIndex row = indexAt({viewport()->width() / 2, event->y()});
    Highlight(event->y() < 0 ? 0 : row.isValid() ? row.row() + 1 : count());
}

void CMenuListBox::mouseReleaseEvent(QMouseEvent* event)
{
    mouseMoveEvent(event);
    emit Chosen(highlightedRows);
}

void CMenuListBox::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Down:
    case Qt::Key_Up:
        Highlight(highlightedRows + (event->key() == Qt::Key_Down ? 1 : -1));
        scrollTo(model()->index(highlightedRows - 1, 0));
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        emit Chosen(highlightedRows);
        break;
    default:
        event->ignore();
    }
}

} // namespace vx
