#pragma once

#include <QListWidget>

namespace vx {

/// A list that wants to be as large as its items, but no higher than a number of them.
class VXQtAutoSizeListWidget : public QListWidget
{
    Q_OBJECT

public:
    using QListWidget::QListWidget;

    void SetRowLimit(int count) { rowLimit = count; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

private:
    int GetWidthOfColumns() const;

    int rowLimit = 8;
};

} // namespace vx
