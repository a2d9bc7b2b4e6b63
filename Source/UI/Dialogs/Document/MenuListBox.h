#pragma once

#include <QListWidget>

namespace vx {

/// A list of steps that works like a menu: all rows from the top down to the pointer are highlighted, and releasing the
/// button chooses them. Above the list none is.
class CMenuListBox : public QListWidget
{
    Q_OBJECT

public:
    explicit CMenuListBox(QWidget* parent = nullptr);

    void Highlight(int rows);

signals:
    void Highlighted(int rows);
    void Chosen(int rows);

protected:
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override { mouseMoveEvent(event); }
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    int highlightedRows = 0;
};

} // namespace vx
