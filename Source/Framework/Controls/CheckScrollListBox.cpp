/*
 * Gives each row of a scroll list box a check box, kept as the check state of its list item. The
 * setters silence the widget while they work, so that itemChanged, and with it checkBoxClicked, is
 * left to the user's clicks.
 */
#include "Framework/Controls/CheckScrollListBox.h"

#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QListWidget>

namespace vx {

void CCheckScrollListBox::OnWidgetAttached()
{
    CScrollListBox::OnWidgetAttached();
    // Qt emits itemChanged for a new text or new flags too, so code that alters an item must block
    // the widget's signals.
    if (const QListWidget* list = GetListWidget())
        connect(list, &QListWidget::itemChanged, this,
                [this, list](QListWidgetItem* item) { emit checkBoxClicked(list->row(item)); });
}

void CCheckScrollListBox::OnInsertString(int row)
{
    CScrollListBox::OnInsertString(row);
    // Qt draws a check box only for an item whose check state was set, even if to unchecked.
    SetItemChecked(row, false);
}

bool CCheckScrollListBox::IsItemChecked(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    return item != nullptr && item->checkState() == Qt::Checked;
}

int CCheckScrollListBox::CheckedCount() const
{
    int count = 0;
    for (int row = 0; row < ItemCount(); ++row)
        count += IsItemChecked(row);
    return count;
}

void CCheckScrollListBox::SetItemChecked(int row, bool checked)
{
    if (QListWidgetItem* item = GetItem(row)) {
        const WidgetSignalBlocker silent{widget};
        item->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
    }
}

void CCheckScrollListBox::SetItemCheckable(int row, bool on) { SetItemFlags(Qt::ItemIsUserCheckable, row, on); }

void CCheckScrollListBox::SetItemFlags(Qt::ItemFlags flags, int row, bool on)
{
    if (QListWidgetItem* item = GetItem(row)) {
        const WidgetSignalBlocker silent{widget};
        item->setFlags(on ? item->flags() | flags : item->flags() & ~flags);
    }
}

} // namespace vx
