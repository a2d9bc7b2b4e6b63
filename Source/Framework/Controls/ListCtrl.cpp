/*
 * Works directly on the QTableWidget behind the window, which GetTable looks up anew on each call.
 * Texts and pointers are read and written through GetCell, so a missing table or an empty place
 * ends in a plain failure value. InsertItem fills a new row with cells, on which the later calls
 * rely. What the program keeps with a row lies in its first cell and goes when the row is removed.
 */
#include "Framework/Controls/ListCtrl.h"

#include "Framework/WinApi/ControlID.h"

#include <QTableWidget>

namespace vx {

CListCtrl::CListCtrl() { typeTag = tag::TableWidget; }

QTableWidget* CListCtrl::GetTable() const { return qobject_cast<QTableWidget*>(widget); }

QTableWidgetItem* CListCtrl::GetCell(int row, int column) const
{
    const QTableWidget* table = GetTable();
    return table != nullptr ? table->item(row, column) : nullptr;
}

// Rows and their cells

int CListCtrl::GetItemCount() const
{
    const QTableWidget* table = GetTable();
    return table != nullptr ? table->rowCount() : 0;
}

int CListCtrl::InsertItem(int row, const char* text)
{
    QTableWidget* table = GetTable();
    // A row equal to the count appends: with 3 rows, 3 is accepted, while 4 and -1 are refused.
    if (table == nullptr || row < 0 || row > table->rowCount())
        return -1;
    table->insertRow(row);
    // A new row has no items, and GetCell answers null for such places. Without these, SetItemText
    // would refuse the row's texts.
    for (int column = 0; column < table->columnCount(); ++column)
        table->setItem(row, column, new QTableWidgetItem);
    SetItemText(row, 0, text);
    return row;
}

bool CListCtrl::DeleteItem(int row)
{
    // Without a table the count is 0, so this also ensures that GetTable is not null below.
    if (row < 0 || row >= GetItemCount())
        return false;
    GetTable()->removeRow(row);
    return true;
}

bool CListCtrl::SetItemText(int row, int column, const char* text)
{
    QTableWidgetItem* cell = GetCell(row, column);
    if (cell == nullptr)
        return false;
    const QString newText = QString::fromUtf8(text);
    // Only a text that comes back unchanged counts as a number: "12" is stored as 12, but "007"
    // would come back as "7" and stays a text. An empty or overflowing text gives 0 and stays a
    // text, too.
    const int number = newText.toInt();
    const bool isPlainNumber = QString::number(number) == newText;
    cell->setData(Qt::DisplayRole, isPlainNumber ? QVariant(number) : QVariant(newText));
    return true;
}

CString CListCtrl::GetItemText(int row, int column) const
{
    const QTableWidgetItem* cell = GetCell(row, column);
    return cell != nullptr ? CString(cell->text()) : CString();
}

int CListCtrl::FindItem(int after, const char* text, bool partial) const
{
    const QString wanted = QString::fromUtf8(text);
    // A partial search ignores case, a full one does not.
    const auto fits = [&](const QTableWidgetItem* cell) {
        return cell != nullptr &&
               (partial ? cell->text().contains(wanted, Qt::CaseInsensitive) : cell->text() == wanted);
    };
    for (int row = after + 1; row < GetItemCount(); ++row)
        for (int column = 0; column < GetTable()->columnCount(); ++column)
            if (fits(GetCell(row, column)))
                return row;
    return -1;
}

// What the program keeps with a row: stands in its first cell

void* CListCtrl::GetItemPointer(int row) const
{
    const QTableWidgetItem* cell = GetCell(row, 0);
    return cell != nullptr ? cell->data(Qt::UserRole).value<void*>() : nullptr;
}

bool CListCtrl::SetItemPointer(int row, void* pointer)
{
    QTableWidgetItem* cell = GetCell(row, 0);
    if (cell != nullptr)
        cell->setData(Qt::UserRole, QVariant::fromValue(pointer));
    return cell != nullptr;
}

// Selection

void CListCtrl::SelectRow(int row, bool select)
{
    if (row < 0 || row >= GetItemCount())
        return;
    // Adds to or takes from the selection; other rows keep their state, and the current cell does
    // not move.
    const QTableWidget* table = GetTable();
    table->selectionModel()->select(table->model()->index(row, 0),
                                    (select ? QItemSelectionModel::Select : QItemSelectionModel::Deselect) |
                                        QItemSelectionModel::Rows);
}

int CListCtrl::SelectedCount() const
{
    int count = 0;
    for (int row = GetNextSelectedRow(-1); row != -1; row = GetNextSelectedRow(row))
        ++count;
    return count;
}

int CListCtrl::GetNextSelectedRow(int after) const
{
    for (int row = after + 1; row < GetItemCount(); ++row)
        if (const QTableWidgetItem* cell = GetCell(row, 0); cell != nullptr && cell->isSelected())
            return row;
    return -1;
}

} // namespace vx
