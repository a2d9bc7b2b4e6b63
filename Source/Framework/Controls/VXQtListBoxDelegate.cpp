/*
 * Hands the painting and measuring of list items to an IItemPainter. For each item MakeRecord
 * fills in what both requests share, then paint or sizeHint adds its own part and calls the
 * painter. Once the control is gone, both fall back to QItemDelegate and no longer touch the
 * painter.
 */
#include "Framework/Controls/VXQtListBoxDelegate.h"

#include "Framework/GDI/DC.h"
#include "Framework/Windows/Wnd.h"

#include <QPainter>

namespace vx {

VXQtListBoxDelegate::VXQtListBoxDelegate(CWnd& control, IItemPainter& painter, ItemControl controlType, QObject* parent)
    : QItemDelegate(parent), control(&control), itemPainter(painter), controlType(controlType)
{}

template <class Record>
Record VXQtListBoxDelegate::MakeRecord(const QModelIndex& index) const
{
    Record record;
    record.controlType = controlType;
    record.controlId = control->GetControlId();
    record.itemIndex = index.row();
    record.itemData = index.data(Qt::UserRole).value<void*>();
    return record;
}

void VXQtListBoxDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    if (!control)
        return QItemDelegate::paint(painter, option, index);
    auto record = MakeRecord<DrawItemRecord>(index);
    // Selection is the one state passed on.
    record.state = (option.state & QStyle::State_Selected) != 0 ? DrawItemRecord::Selected : 0;
    record.itemRect = CRect::FromQRect(option.rect);
    const QVariant checkState = index.data(Qt::CheckStateRole);
    // The painter gets only the room to the right of the check box.
    if (checkState.isValid())
        record.itemRect.left += DrawCheckBox(*painter, option, checkState);

    // The painter belongs to Qt and is used again below, so whatever DrawItem changes is undone.
    // The inner block ends the context before the restore.
    painter->save();
    {
        CDC context(control.Get(), *painter);
        context.SetTextColour(ColorRefFromQColor(painter->pen().color()));
        context.SetBackgroundColour(ColorRefFromQColor(painter->brush().color()));
        record.context = &context;
        itemPainter.DrawItem(record);
    }
    painter->restore();
    // Uses the whole item, check box included, not the narrowed rectangle.
    drawFocus(painter, option, option.rect);
}

/// Answers how much room it takes.
int VXQtListBoxDelegate::DrawCheckBox(QPainter& painter, const QStyleOptionViewItem& option,
                                      const QVariant& state) const
{
    // Laid out as the base class does it, which decides where a click counts
    QRect box = doCheck(option, option.rect, state);
    // Both stay empty: only the place of the check box is wanted from doLayout.
    QRect picture;
    QRect text;
    doLayout(option, &box, &picture, &text, false);
    drawCheck(&painter, option, box, static_cast<Qt::CheckState>(state.toInt()));
    const int margin = box.left() - option.rect.left();
    // The margin on the left is repeated on the right: a box 3 from the edge and 13 wide takes 3 +
    // 13 + 3 = 19.
    return margin + box.width() + margin;
}

QSize VXQtListBoxDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const QSize usual = QItemDelegate::sizeHint(option, index);
    // A size set on the item itself goes before the painter's.
    if (!control || index.data(Qt::SizeHintRole).isValid())
        return usual;
    auto record = MakeRecord<MeasureItemRecord>(index);
    itemPainter.MeasureItem(record);
    const auto width = static_cast<int>(record.itemWidth);
    const auto height = static_cast<int>(record.itemHeight);
    // A height of 0 discards the painter's answer altogether; a width of 0 only keeps the usual
    // width.
    return height > 0 ? QSize(width > 0 ? width : usual.width(), height) : usual;
}

} // namespace vx
