/*
 * Runs a QListWidget by row number: rows with a text, a pointer or a number, their selection, and
 * their places on screen. Insertions all pass through InsertRow, and changes to the list are made
 * with its signals blocked. The hooks OnInsertString, OnDeleteString and OnResetContent tell
 * derived classes about rows, each at a moment when the row or rows concerned are still in the
 * list. Painting goes out through a delegate and comes back to DrawItem and MeasureItem, which
 * hand it to the parent window.
 */
#include "Framework/Controls/ListBox.h"

#include "Framework/Controls/VXQtListBoxDelegate.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QListWidget>

#include <algorithm>

namespace vx {

CListBox::CListBox() { typeTag = tag::ListBox; }

QListWidget* CListBox::GetListWidget() const { return qobject_cast<QListWidget*>(widget); }

QListWidgetItem* CListBox::GetItem(int row) const
{
    const QListWidget* list = GetListWidget();
    return list != nullptr ? list->item(row) : nullptr;
}

// Rows

int CListBox::ItemCount() const
{
    const QListWidget* list = GetListWidget();
    return list != nullptr ? list->count() : 0;
}

int CListBox::AddItem(const char* text)
{
    // Only this way of adding heeds the Sorted style; InsertItem and rows added by pointer go
    // where they are told, and SortedPlace relies on the rows being in order already.
    return InsertItem((GetStyle() & Sorted) != 0 ? SortedPlace(text) : ItemCount(), text);
}

int CListBox::AddItem(void* pointer) { return InsertItem(ItemCount(), pointer); }

int CListBox::InsertItem(int row, const char* text) { return InsertRow(row, QString::fromUtf8(text), {}); }
int CListBox::InsertItem(int row, void* pointer) { return InsertRow(row, {}, QVariant::fromValue(pointer)); }

int CListBox::InsertRow(int row, const QString& text, const QVariant& data)
{
    QListWidget* list = GetListWidget();
    // A row of -1 is allowed and means the end.
    if (list == nullptr || row < -1 || row > list->count())
        return -1;
    if (row == -1)
        row = list->count();
    {
        const WidgetSignalBlocker silent{list};
        // Made without a parent list, since the item would otherwise append itself; from
        // insertItem on the list owns it.
        auto* item = new QListWidgetItem(text);
        item->setData(Qt::UserRole, data);
        list->insertItem(row, item);
    }
    // Called when the row is complete and the blocker above is gone, so an override that changes
    // the item must silence the widget itself.
    OnInsertString(row);
    return row;
}

/// Behind all texts that are not greater: equal ones stay in the order in which they came.
int CListBox::SortedPlace(const char* text) const
{
    const CString added = text;
    int first = 0;
    int last = ItemCount();
    while (first < last) {
        // Adding c to the rows a, c, c, e looks at row 2 first, which is not greater, then at row
        // 3, which is, and answers 3, behind both equal texts.
        const int middle = first + (last - first) / 2;
        if (added < GetItemText(middle))
            last = middle;
        else
            first = middle + 1;
    }
    return first;
}

bool CListBox::DeleteItem(int row)
{
    if (GetItem(row) == nullptr)
        return false;
    // Comes before the removal, so that an override can still read the row and its data.
    OnDeleteString(row);
    const WidgetSignalBlocker silent{widget};
    // Deleting a QListWidgetItem also takes it out of its list. The item is looked up again
    // because the hook has run in between.
    delete GetItem(row);
    return true;
}

void CListBox::Clear()
{
    // Runs before the rows go, and even when there is no widget.
    OnResetContent();
    if (QListWidget* list = GetListWidget()) {
        const WidgetSignalBlocker silent{list};
        list->clear();
    }
}

// Texts

CString CListBox::GetItemText(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    return item != nullptr ? CString(item->text()) : CString();
}

int CListBox::FindExactText(int start, const char* text) const
{
    if (text == nullptr)
        return -1;
    const QString wanted = QString::fromUtf8(text);
    // The start row itself is searched too, and a negative start means the top.
    for (int row = std::max(start, 0); row < ItemCount(); ++row)
        if (GetItem(row)->text() == wanted)
            return row;
    return -1;
}

// Selection

int CListBox::GetSelectedIndex() const
{
    const std::vector<int> selected = GetSelectedIndices();
    // Several selected rows give -1, just as none does.
    return selected.size() == 1 ? selected.front() : -1;
}

void CListBox::SetCurrentRow(int row)
{
    if (QListWidget* list = GetListWidget()) {
        const WidgetSignalBlocker silent{list};
        list->setCurrentRow(row);
    }
}

bool CListBox::IsItemSelected(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    return item != nullptr && item->isSelected();
}

int CListBox::SelectedCount() const { return static_cast<int>(GetSelectedIndices().size()); }

std::vector<int> CListBox::GetSelectedIndices() const
{
    std::vector<int> rows;
    if (const QListWidget* list = GetListWidget())
        for (const QModelIndex& index : list->selectionModel()->selectedIndexes())
            rows.push_back(index.row());
    // Qt promises no order for the selected indexes, and callers get the rows from top to bottom.
    std::sort(rows.begin(), rows.end());
    return rows;
}

void CListBox::SelectItems(int row, bool select)
{
    // -1 stands for all rows; anything below it does nothing.
    if (row == -1)
        SelectItemRange(select, 0, ItemCount() - 1);
    else if (row >= 0)
        SelectItemRange(select, row, row);
}

void CListBox::SelectItemRange(bool select, int first, int last)
{
    const WidgetSignalBlocker silent{widget};
    // Both ends are cut to existing rows, since GetItem would give null for others: with five
    // rows, -2 to 9 becomes 0 to 4. In an empty list last becomes -1 and the loop does not run.
    last = std::min(last, ItemCount() - 1);
    for (int row = std::max(first, 0); row <= last; ++row)
        GetItem(row)->setSelected(select);
}

int CListBox::GetCaretItem() const
{
    const QListWidget* list = GetListWidget();
    // A caret other than -1 goes before Qt's current row.
    return caret != -1 || list == nullptr ? caret : list->currentRow();
}

// What the program keeps with a row

void* CListBox::GetItemPointer(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    return item != nullptr ? item->data(Qt::UserRole).value<void*>() : nullptr;
}

bool CListBox::SetItemPointer(int row, void* pointer) { return SetItemData(row, QVariant::fromValue(pointer)); }

int64_t CListBox::GetItemNumber(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    bool isNumber = false;
    const int64_t number = item != nullptr ? item->data(Qt::UserRole).toLongLong(&isNumber) : -1;
    return isNumber ? number : -1;
}

bool CListBox::SetItemNumber(int row, int64_t number)
{
    return SetItemData(row, QVariant::fromValue<qlonglong>(number));
}

// Pointer and number share this one slot, so setting either replaces the other. The row must exist
// already; no data waits for a later one.
bool CListBox::SetItemData(int row, const QVariant& data)
{
    QListWidgetItem* item = GetItem(row);
    if (item == nullptr)
        return false;
    const WidgetSignalBlocker silent{widget};
    item->setData(Qt::UserRole, data);
    return true;
}

// Places

int CListBox::GetTopRow() const { return ItemFromPoint({0, 0}); }

void CListBox::EnsureVisible(int row)
{
    QListWidget* list = GetListWidget();
    if (list == nullptr)
        return;
    const WidgetSignalBlocker silent{list};
    list->scrollToItem(list->item(row));
}

int CListBox::ItemFromPoint(CPoint point) const
{
    const QListWidget* list = GetListWidget();
    // Where no item lies under the point, Qt answers an invalid index, whose row is -1.
    return list != nullptr ? list->indexAt(point.ToQPoint()).row() : -1;
}

CRect CListBox::GetItemRect(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    if (item == nullptr)
        return {};
    const QRect rect = GetListWidget()->visualItemRect(item);
    return {rect.left(), rect.top(), rect.right(), rect.bottom()};
}

int CListBox::GetItemHeight(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    return item != nullptr ? GetListWidget()->visualItemRect(item).height() : 0;
}

void CListBox::SetItemHeight(int row, int height)
{
    if (QListWidgetItem* item = GetItem(row)) {
        const WidgetSignalBlocker silent{widget};
        item->setSizeHint({10, height});
    }
}

// Columns and painting

void CListBox::SetColumnStops(std::vector<int> stops)
{
    columnStops = std::move(stops);
    // The parameter has been moved from, so the hook is given the member.
    OnSetTabStops(columnStops);
}

void CListBox::InstallItemDelegate()
{
    // Does nothing before the widget is there, so it has to be called after that.
    if (QListWidget* list = GetListWidget())
        list->setItemDelegate(new VXQtListBoxDelegate(*this, *this, ItemControl::ListBox, list));
}

void CListBox::DrawItem(DrawItemRecord& record)
{
    // A derived class that paints its own rows overrides this; otherwise the parent window does
    // it, and without a parent nothing is drawn here.
    if (parent)
        parent->OnDrawItem(record.controlId, &record);
}

void CListBox::MeasureItem(MeasureItemRecord& record)
{
    if (parent)
        parent->OnMeasureItem(record.controlId, &record);
}

} // namespace vx
