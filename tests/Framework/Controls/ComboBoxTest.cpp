/*
 * Drives combo boxes through CComboBox and checks choosing by index and text, the data kept with
 * each item, items that insert themselves, and the difference between editable and plain boxes.
 * The fixture wraps a QComboBox found by its dialog id and fills it with three texts, two of which
 * differ only in case.
 */
#include "Framework/Controls/ComboBox.h"

#include "Framework/Controls/VXQtEditComboBox.h"
#include "Framework/Form.h"

#include <QLineEdit>
#include <QTest>

namespace {

using namespace vx;

class ComboBox : public FormTest
{
protected:
    ComboBox()
    {
        for (const char* text : {"ABC", "abc", "def"})
            combo.AppendItem(text);
    }

    QComboBox& widget = Add<QComboBox>(1);
    CComboBox& combo = static_cast<CComboBox&>(*form.GetDialogItem(1));
};

TEST_F(ComboBox, ItemsAreChosenByIndexAndText)
{
    EXPECT_EQ(combo.SetCurrentIndex(2), 2);
    // A wrong index and the wish for no selection both return -1. Only the current index tells
    // them apart: 3 leaves it at 2, while -1 clears it.
    EXPECT_EQ(combo.SetCurrentIndex(3), -1);
    EXPECT_EQ(combo.GetCurrentIndex(), 2);
    EXPECT_EQ(combo.SetCurrentIndex(-1), -1);
    EXPECT_EQ(combo.GetCurrentIndex(), -1);

    // The search begins behind the given index, so -1 covers all items. From 1 it sees only "def"
    // and fails, whereas SelectItemText goes on with 0 and 1 and finds "abc" at 1.
    EXPECT_EQ(combo.FindExactText(-1, "abc"), 1);
    EXPECT_EQ(combo.FindExactText(1, "abc"), -1) << "searches on only to the end";
    EXPECT_EQ(combo.SelectItemText(1, "abc"), 1) << "goes on from the top";
    EXPECT_EQ(combo.GetCurrentIndex(), 1);
    // A start behind the last item finds nothing, even though the text exists, and the selection
    // stays as it was.
    EXPECT_EQ(combo.SelectItemText(3, "abc"), -1);
    EXPECT_EQ(combo.SelectItemText(-1, "nothing"), -1);
    EXPECT_EQ(combo.GetCurrentIndex(), 1);
}

TEST_F(ComboBox, DataGoesWithItsItem)
{
    int first = 0;
    ASSERT_TRUE(combo.SetItemPointer(1, &first));
    ASSERT_TRUE(combo.SetItemNumber(2, 260));
    // The items are now new, ABC, abc, def, so the pointer set at 1 is read at 2. Deleting the
    // first item twice leaves abc and def at 0 and 1.
    combo.InsertItem(0, "new");
    EXPECT_EQ(combo.GetItemPointer(2), &first);
    combo.DeleteItem(0);
    combo.DeleteItem(0);
    EXPECT_EQ(combo.GetItemPointer(0), &first);
    EXPECT_EQ(combo.GetItemNumber(1), 260);
    // An item that holds a pointer has no number and reads as -1, just like an index that does not
    // exist.
    EXPECT_EQ(combo.GetItemNumber(0), -1);
    EXPECT_EQ(combo.GetItemNumber(7), -1);
    EXPECT_EQ(combo.GetItemPointer(7), nullptr);

    // Two items are left. Index 2 equals the count and its pointer is kept for the next item
    // added; index 3 is refused.
    EXPECT_FALSE(combo.SetItemPointer(3, &first));
    EXPECT_TRUE(combo.SetItemPointer(2, &first)) << "for the item that comes next";
    combo.AppendItem("next");
    EXPECT_EQ(combo.GetItemPointer(2), &first);

    // With three items, 3 is the place to come. Clear must also drop the pointer kept for it, or
    // "fresh" would inherit it.
    combo.SetItemPointer(3, &first);
    combo.Clear();
    combo.AppendItem("fresh");
    EXPECT_EQ(combo.GetItemPointer(0), nullptr);
}

TEST_F(ComboBox, AnItemObjectPutsItselfIntoTheBox)
{
    struct Item : VXQtComboBoxItem
    {
        void InsertInto(QComboBox& box, int index) override { box.insertItem(index, QStringLiteral("red")); }
    } item;
    // The address of the object becomes the data of its item, so the object has to live as long as
    // the item is used.
    EXPECT_EQ(combo.InsertItem(1, item), 1);
    EXPECT_EQ(combo.GetItemText(1), "red");
    EXPECT_EQ(combo.GetItemPointer(1), &item);
    EXPECT_EQ(combo.InsertItem(9, item), -1);
}

TEST_F(FormTest, AnEditableComboBoxHasNoItemChosenWhenAnotherTextIsWritten)
{
    auto& widget = Add<VXQtEditComboBox>(1);
    auto& combo = static_cast<CComboBox&>(*form.GetDialogItem(1));
    combo.AppendItem("one");
    combo.AppendItem("two");
    EXPECT_EQ(combo.SetCurrentIndex(1), 1);
    EXPECT_EQ(combo.GetCurrentIndex(), 1);
    EXPECT_TRUE(combo.LimitText(4));
    // With everything selected, the typed letters replace "two". The limit of 4 cuts "three" to
    // "thre", which matches no item, so the index falls to -1.
    widget.lineEdit()->selectAll();
    QTest::keyClicks(widget.lineEdit(), QStringLiteral("three"));
    EXPECT_EQ(combo.GetText(), "thre");
    EXPECT_EQ(combo.GetCurrentIndex(), -1);
}

TEST_F(FormTest, AComboBoxMadeInCodeIsOneLineHigh)
{
    CComboBox tall;
    ASSERT_TRUE(tall.CreateControl(0, {10, 10, 110, 110}, &form, 1));
    // The height of the given rectangle is not taken over; the box stays one line high until
    // SetEditHeight changes it.
    EXPECT_EQ(tall.GetWidget()->height(), 20);
    tall.SetEditHeight(17);
    EXPECT_EQ(tall.GetWidget()->height(), 17);
    EXPECT_FALSE(tall.LimitText(4)) << "nothing can be written";
}

} // namespace
