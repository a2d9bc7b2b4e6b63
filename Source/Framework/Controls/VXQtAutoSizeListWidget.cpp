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
    return {sizeHintForColumn(0) + frame, height > 0 ? height + frame : 0};
}

QSize VXQtAutoSizeListWidget::minimumSizeHint() const { return {QListWidget::minimumSizeHint().width(), 0}; }

} // namespace vx
