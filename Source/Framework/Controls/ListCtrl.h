#pragma once

#include "Framework/Windows/Wnd.h"

class QTableWidget;
class QTableWidgetItem;

namespace vx {

/// Wraps a QTableWidget that keeps a pointer with each row; a new table needs only the widget. Its form defines the
/// columns. Rows and columns count from 0, and -1 stands for none. Unlike other
/// controls it reports changes made here too.
class CListCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CListCtrl, CWnd)

public:
    CListCtrl();

    QTableWidget* GetTable() const; ///< Qt's own, to connect to; null without a widget

    // Rows and their cells
    int GetItemCount() const;
    int InsertItem(int row, const char* text); ///< the text of the first column; answers the row, or -1
    bool DeleteItem(int row);
    /// A text that is a plain whole number is sorted as a number.
    bool SetItemText(int row, int column, const char* text);
    CString GetItemText(int row, int column) const;
    int FindItem(int after, const char* text, bool partial = false) const; ///< in any column; -1: from the top

    // What the program keeps with a row
    void* GetItemPointer(int row) const;
    bool SetItemPointer(int row, void* pointer);

    // Selection
    void SelectRow(int row, bool select);
    int SelectedCount() const;
    int GetNextSelectedRow(int after) const; ///< -1: from the top

private:
    QTableWidgetItem* GetCell(int row, int column) const;
};

} // namespace vx
