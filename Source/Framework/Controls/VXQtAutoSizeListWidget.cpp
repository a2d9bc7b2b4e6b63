#include "Framework/Controls/VXQtAutoSizeListWidget.h"

#include <algorithm>

namespace vx {

QSize VXQtAutoSizeListWidget::sizeHint() const
{
    int height = 0;
    for (int row = 0; row < std::min(rowLimit, count()); ++row)
        height += std::max(0, sizeHintForRow(row));
    if (isWrapping())
        height += 2; // A row that ends at the very edge would begin a column.
    const int frame = 2 * frameWidth();
    return {GetWidthOfColumns() + frame, height > 0 ? height + frame : 0};
}

/// Where it wraps, each column is as wide as its own items.
int VXQtAutoSizeListWidget::GetWidthOfColumns() const
{
    if (!isWrapping())
        return sizeHintForColumn(0);
    int width = 0;
    for (int first = 0; first < count(); first += rowLimit) {
        int column = 0;
        for (int row = first; row < std::min(first + rowLimit, count()); ++row)
            column = std::max(column, sizeHintForIndex(model()->index(row, 0)).width());
        width += column;
    }
    return width;
}

QSize VXQtAutoSizeListWidget::minimumSizeHint() const { return {QListWidget::minimumSizeHint().width(), 0}; }

} // namespace vx
