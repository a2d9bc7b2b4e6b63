/*
 * Paints a score structure as columns of boxes and turns points back into cells. GetBoxRect and
 * HitTest share the same column width, row height and scroll offset, so a change to one has to be
 * made in the other. The layout is only referred to: its owner edits it and then asks for a
 * repaint.
 */
#include "UI/Dialogs/Structure/ScrStrucCtrl.h"

#include "Framework/GDI/DC.h"

#include <QPainter>

namespace vx {

namespace {

// The same in both themes, because the colours of voices are chosen for white paper.
constexpr QRgb BoxFill = 0xF0FFF0;
constexpr QRgb SelectedFill = 0xF0F0FF;
constexpr QRgb SelectedFrame = 0x0000FF;
constexpr int TextHeight = 12;

void DrawBox(QPainter& painter, const QRect& rect, const ScrStrucItem& box)
{
    // The frame is a filled rectangle one pixel larger on each side, over which the box is then
    // drawn.
    if (box.isSelected)
        painter.fillRect(rect.adjusted(-1, -1, 1, 1), QColor(SelectedFrame));
    painter.setPen(Qt::black);
    painter.setBrush(QColor(box.isSelected ? SelectedFill : BoxFill));
    painter.drawRect(rect.adjusted(0, 0, -1, -1));
    painter.setPen(QColorFromColorRef(box.colour));
    QRect line(rect.left() + 3, rect.top(), rect.width() - 6, CScrStrucCtrl::RowHeight - 2);
    for (const CString& name : box.names) {
        painter.drawText(line, Qt::AlignVCenter, name.ToQString());
        line.translate(0, CScrStrucCtrl::RowHeight);
    }
}

void DrawConnector(QPainter& painter, const QRect& parent, const QRect& child, bool isSelected)
{
    painter.setPen(isSelected ? QPen(QColor(SelectedFrame), 2) : QPen(Qt::black));
    painter.drawLine(child.left() - 1, child.center().y(), parent.right() + 1, parent.center().y());
}

} // namespace

QRect CScrStrucCtrl::GetBoxRect(int column, const ScrStrucItem& box) const
{
    // With a scroll offset of 10, a box at row 2 with two sources starts at 2 * 19 - 10 = 28 and
    // is 38 high. Taking one pixel off each side leaves 29 and 36.
    return QRect(column * GetColumnWidth(), box.row * RowHeight - scrollOffset, GetColumnWidth() - ColumnGap,
                 int(box.sources.size()) * RowHeight)
        .adjusted(1, 1, -1, -1);
}

std::optional<CScrStrucCtrl::Cell> CScrStrucCtrl::HitTest(CPoint point) const
{
    const int column = point.x / GetColumnWidth();
    // With columns 160 wide, those of the first end at 120, so x = 130 lies in the gap and hits
    // nothing. A small negative x also divides to column 0, hence the lower bound.
    const bool isInColumn = point.x > 0 && point.x < (column + 1) * GetColumnWidth() - ColumnGap;
    const int row = (scrollOffset + point.y) / RowHeight;
    if (!isInColumn || column >= layout.visibleColumns || row < 0)
        return std::nullopt;
    return Cell{column, row};
}

/// The current box may have gone or moved away.
std::optional<ScrStrucLayout::Location> CScrStrucCtrl::GetCurrentBox() const
{
    if (current.column < layout.visibleColumns)
        if (const auto box = layout.FindBoxAt(current.column, current.row))
            return box;
    // The first selected box stands in, or else the first document, so the keys have a place to
    // start from.
    std::vector<ScrStrucLayout::Location> others = layout.GetSelection();
    if (others.empty())
        others = layout.GetByRows(ScrStrucLayout::Documents);
    return others.empty() ? std::nullopt : std::optional(others.front());
}

void CScrStrucCtrl::OnDraw(CDC& context)
{
    QPainter& painter = *context.GetPainter();
    const QRect window = GetClientArea().ToQRect();
    painter.fillRect(window, Qt::white);
    QFont font = painter.font();
    font.setPixelSize(TextHeight);
    painter.setFont(font);
    for (int column = 0; column < layout.visibleColumns; ++column) {
        for (const ScrStrucItem& box : layout.GetBoxes(column)) {
            const QRect rect = GetBoxRect(column, box);
            if (rect.intersects(window))
                DrawBox(painter, rect, box);
            if (const ScrStrucItem* parent = layout.FindParent(column, box)) {
                // A line can cross the window while both its boxes lie outside, so the rectangle
                // around the two is tested.
                if (const QRect beside = GetBoxRect(column - 1, *parent); (beside | rect).intersects(window))
                    DrawConnector(painter, beside, rect, box.isSelected);
            }
        }
    }
    if (const auto box = GetWidget()->hasFocus() ? GetCurrentBox() : std::nullopt) {
        painter.setPen(QPen(Qt::black, 1, Qt::DotLine));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(GetBoxRect(box->column, layout.At(*box)).adjusted(2, 2, -3, -3));
    }
}

} // namespace vx
