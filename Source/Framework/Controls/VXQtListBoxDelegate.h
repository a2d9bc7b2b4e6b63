#pragma once

#include "Framework/Controls/ItemPainter.h"
#include "Framework/Windows/WndPointer.h"

#include <QItemDelegate>

namespace vx {

/// Lets a list box or combo box paint its items itself. Qt still draws their check boxes.
class VXQtListBoxDelegate : public QItemDelegate
{
public:
    /// The control is both, a window and a painter. When it goes before its widget, Qt paints the items.
    VXQtListBoxDelegate(CWnd& control, IItemPainter& painter, ItemControl controlType, QObject* parent);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    template <class Record>
    Record MakeRecord(const QModelIndex& index) const;
    int DrawCheckBox(QPainter& painter, const QStyleOptionViewItem& option, const QVariant& state) const;

    const WndPointer control;
    IItemPainter& itemPainter; ///< lives as long as the control
    const ItemControl controlType;
};

} // namespace vx
