#pragma once

#include "Framework/Controls/ItemPainter.h"
#include "Framework/Windows/Wnd.h"

#include <vector>

class QListWidget;
class QListWidgetItem;

namespace vx {

/// A list of rows, of which one or several are selected. Rows count from 0, and -1 stands for none. Changes made here
/// are not reported.
///
/// It always works on the list of a form: none can be made in code. A derived class may paint the rows itself: it
/// overrides DrawItem, and InstallItemDelegate is called once the list has its widget. Such rows often have no text,
/// only a pointer to what they show.
class CListBox : public CWnd, public IItemPainter
{
    VX_CREATABLE_CLASS(CListBox, CWnd)

public:
    CListBox();

    QListWidget* GetListWidget() const; ///< Qt's own, to connect to; null without a widget

    // Rows. Adding answers where the row went, -1 when there is no such place.
    static constexpr uint32_t Sorted = 2; ///< a style bit: AddItem keeps the texts in order, byte by byte
    int ItemCount() const;
    int AddItem(const char* text);
    int AddItem(void* pointer);
    int InsertItem(int row, const char* text); ///< -1: at the end
    int InsertItem(int row, void* pointer);
    bool DeleteItem(int row);
    void Clear();

    // Texts
    CString GetItemText(int row) const;
    int FindExactText(int start, const char* text) const; ///< from the start row on

    // Selection
    int GetSelectedIndex() const; ///< -1 unless exactly one row is selected
    void SetCurrentRow(int row);
    bool IsItemSelected(int row) const;
    int SelectedCount() const;
    std::vector<int> GetSelectedIndices() const; ///< ascending
    void SelectItems(int row, bool select);      ///< -1: all of them
    void SelectItemRange(bool select, int first, int last);
    int GetCaretItem() const; ///< the current row, unless SetCaretItem said another
    void SetCaretItem(int row) { caret = row; }

    // What the program keeps with a row: a pointer or a number. It goes with its row.
    void* GetItemPointer(int row) const; ///< null when there is none
    bool SetItemPointer(int row, void* pointer);
    int64_t GetItemNumber(int row) const; ///< -1 when there is none
    bool SetItemNumber(int row, int64_t number);

    // Places, in the list's own coordinates
    int GetTopRow() const;
    void EnsureVisible(int row);
    int ItemFromPoint(CPoint point) const;
    CRect GetItemRect(int row) const; ///< right and bottom are still inside
    int GetItemHeight(int row) const;
    void SetItemHeight(int row, int height);

    // Columns, for rows that are painted in columns
    void SetColumnStops(std::vector<int> stops);
    const std::vector<int>& GetColumnStops() const { return columnStops; }

    // Painting
    void InstallItemDelegate();
    void DrawItem(DrawItemRecord& record) override;       ///< the base class lets the window around the list do it
    void MeasureItem(MeasureItemRecord& record) override; ///< and this, too

protected:
    QListWidgetItem* GetItem(int row) const; ///< null when there is none

    // Called with each change, before rows go and after they came
    virtual void OnInsertString(int /*row*/) {}
    virtual void OnDeleteString(int /*row*/) {}
    virtual void OnResetContent() {}
    virtual void OnSetTabStops(const std::vector<int>&) {}

private:
    int InsertRow(int row, const QString& text, const QVariant& data);
    bool SetItemData(int row, const QVariant& data);
    int SortedPlace(const char* text) const;

    std::vector<int> columnStops;
    int caret = -1;
};

} // namespace vx
