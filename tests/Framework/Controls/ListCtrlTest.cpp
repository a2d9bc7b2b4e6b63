/*
 * Checks a CListCtrl on a table of two columns: which texts are stored as numbers, how rows are
 * found by the text of their cells, and how selected rows and item pointers are followed. The
 * wrapper does the changes, and the widget is asked directly only for the type of the stored
 * value.
 */
#include "Framework/Controls/ListCtrl.h"

#include "Framework/Form.h"

#include <QTableWidget>

namespace {

using namespace vx;

class ListCtrl : public FormTest
{
protected:
    ListCtrl()
    {
        widget.setColumnCount(2);
        table.AttachDialogItem(1, &form);
    }

    QTableWidget& widget = Add<QTableWidget>(1);
    CListCtrl table;
};

TEST_F(ListCtrl, OnlyPlainNumbersAreSortedAsNumbers)
{
    for (const char* text : {"10", "9", "007", "12a", "+5", "-3", "99999999999"}) {
        const int row = table.InsertItem(table.GetItemCount(), text);
        EXPECT_EQ(table.GetItemText(row, 0), text);
        const bool isNumber = widget.item(row, 0)->data(Qt::DisplayRole).type() == QVariant::Int;
        // A text counts as a number only if the number, written out again, gives the same text.
        // "10" and "-3" do; "007" would come back as "7" and "+5" as "5", so they stay texts.
        EXPECT_EQ(isNumber, std::to_string(std::atoi(text)) == text) << text;
    }
    EXPECT_EQ(table.InsertItem(99, "x"), -1);
    EXPECT_FALSE(table.SetItemText(0, 2, "x"));
    EXPECT_EQ(table.GetItemText(99, 0), "");
}

TEST_F(ListCtrl, RowsAreFoundByAnyCell)
{
    for (const char* text : {"Flute", "Oboe", "Horn"})
        table.InsertItem(table.GetItemCount(), text);
    table.SetItemText(0, 1, "Oboe");
    table.SetItemText(2, 1, "12");
    // The search begins behind the given row and looks at both columns. Row 0 matches by its
    // second cell, row 1 by its first, and behind row 1 there is no other.
    EXPECT_EQ(table.FindItem(-1, "Oboe"), 0);
    EXPECT_EQ(table.FindItem(0, "Oboe"), 1);
    EXPECT_EQ(table.FindItem(1, "Oboe"), -1);
    EXPECT_EQ(table.FindItem(-1, "12"), 2);
    EXPECT_EQ(table.FindItem(-1, "or"), -1);
    EXPECT_EQ(table.FindItem(-1, "or", true), 2);
}

TEST_F(ListCtrl, SelectedRowsAreVisitedInTheirOrder)
{
    for (const char* text : {"a", "b", "c"})
        table.InsertItem(table.GetItemCount(), text);
    // Selected from the bottom up, yet visited from the top down. Row 7 does not exist and is not
    // counted.
    table.SelectRow(2, true);
    table.SelectRow(0, true);
    table.SelectRow(7, true);
    EXPECT_EQ(table.SelectedCount(), 2);
    EXPECT_EQ(table.GetNextSelectedRow(-1), 0);
    EXPECT_EQ(table.GetNextSelectedRow(0), 2);
    EXPECT_EQ(table.GetNextSelectedRow(2), -1);

    int data = 0;
    EXPECT_TRUE(table.SetItemPointer(2, &data));
    // The row with the pointer moves from 2 to 1 and takes its pointer along.
    table.DeleteItem(0);
    EXPECT_EQ(table.GetItemPointer(1), &data);
    EXPECT_EQ(table.GetItemPointer(0), nullptr);
}

} // namespace
