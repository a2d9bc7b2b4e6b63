/*
 * Keeps the items of a QComboBox, the choice among them and one value per item, which is a pointer
 * or a number in the item's user data. Calls that change items or the choice check the index first
 * and then silence the box and its line edit. Data set for the index just behind the last item
 * waits in nextItemData until a text is inserted there.
 */
#include "Framework/Controls/ComboBox.h"

#include "Framework/Controls/VXQtListBoxDelegate.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>
#include <QStandardItemModel>

#include <algorithm>

namespace vx {

namespace {
constexpr int LineHeight = 20;
}

CComboBox::CComboBox() { typeTag = tag::ComboBox; }

bool CComboBox::CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    CRect line = rect;
    // A rectangle from 10 to 210 is cut to end at 30, while one from 10 to 25 stays as it is.
    line.bottom = std::min(line.bottom, line.top + LineHeight);
    return Create("", style, line, parentWindow, id);
}

bool CComboBox::CreateQtWidget(QWidget* parentWidget, CreateRecord&)
{
    if (parentWidget == nullptr)
        return false;
    controlWidget = new QComboBox(parentWidget);
    return true;
}

QComboBox* CComboBox::GetComboBox() const { return qobject_cast<QComboBox*>(widget); }

// Items

int CComboBox::ItemCount() const
{
    const QComboBox* box = GetComboBox();
    return box != nullptr ? box->count() : 0;
}

bool CComboBox::HasItem(int index) const { return index >= 0 && index < ItemCount(); }

int CComboBox::AppendItem(const char* text) { return InsertItem(ItemCount(), text); }
int CComboBox::AppendItem(VXQtComboBoxItem& item) { return InsertItem(ItemCount(), item); }

int CComboBox::InsertItem(int index, const char* text)
{
    QComboBox* box = GetComboBox();
    if (box == nullptr || index < 0 || index > box->count())
        return -1;
    // The line edit sends signals of its own. It is null unless the box is editable, so the
    // blocker is handed a null here for a plain box.
    const WidgetSignalBlocker silent{box, box->lineEdit()};
    // TakeDataFor compares the index with the count, so it must run before the item is in the box.
    box->insertItem(index, QString::fromUtf8(text), TakeDataFor(index));
    return index;
}

int CComboBox::InsertItem(int index, VXQtComboBoxItem& item)
{
    QComboBox* box = GetComboBox();
    if (box == nullptr || index < 0 || index > box->count())
        return -1;
    const WidgetSignalBlocker silent{box, box->lineEdit()};
    item.InsertInto(*box, index);
    // Only now does the index belong to an item; the pointer replaces any user data that
    // InsertInto stored there.
    SetItemPointer(index, &item);
    return index;
}

bool CComboBox::DeleteItem(int index)
{
    if (!HasItem(index))
        return false;
    QComboBox* box = GetComboBox();
    const WidgetSignalBlocker silent{box, box->lineEdit()};
    box->removeItem(index);
    return true;
}

void CComboBox::Clear()
{
    // Data still waiting for a next item is dropped as well, even when there is no widget.
    nextItemData = {};
    if (QComboBox* box = GetComboBox()) {
        const WidgetSignalBlocker silent{box, box->lineEdit()};
        box->clear();
    }
}

void CComboBox::EnableItem(int index, bool enable)
{
    const QComboBox* box = GetComboBox();
    // Single items can be switched off only through a QStandardItemModel, which is what a
    // QComboBox has by default. With another model, or an index without an item, nothing happens.
    const auto* model = box != nullptr ? qobject_cast<QStandardItemModel*>(box->model()) : nullptr;
    if (QStandardItem* item = model != nullptr ? model->item(index) : nullptr)
        item->setEnabled(enable);
}

// Texts

CString CComboBox::GetItemText(int index) const
{
    return HasItem(index) ? CString(GetComboBox()->itemText(index)) : CString();
}

int CComboBox::FindExactText(int after, const char* text) const
{
    if (after < -1 || text == nullptr)
        return -1;
    const QString wanted = QString::fromUtf8(text);
    for (int index = after + 1; index < ItemCount(); ++index)
        if (GetComboBox()->itemText(index) == wanted)
            return index;
    return -1;
}

// With the items A, B, A and after = 2, a search for B finds nothing behind index 2, starts again
// from the top and selects index 1. An empty box gives -1 at once for any after from 0 up.
int CComboBox::SelectItemText(int after, const char* text)
{
    if (after >= ItemCount())
        return -1;
    int found = FindExactText(after, text);
    // For after = -1 the first search has already covered the whole list.
    if (found == -1 && after >= 0)
        found = FindExactText(-1, text);
    return found == -1 ? -1 : SetCurrentIndex(found);
}

bool CComboBox::LimitText(int characters)
{
    const QComboBox* box = GetComboBox();
    QLineEdit* edit = box != nullptr ? box->lineEdit() : nullptr;
    if (edit != nullptr) {
        const WidgetSignalBlocker silent{edit};
        edit->setMaxLength(characters);
    }
    return edit != nullptr;
}

// The chosen item

int CComboBox::GetCurrentIndex() const
{
    const QComboBox* box = GetComboBox();
    if (box == nullptr)
        return -1;
    // In an editable box currentText is what stands in the line edit, which may differ from the
    // current item. Comparing with the current item first keeps the right index among equal texts:
    // with A, A and index 1 current the answer is 1, where a search would give 0.
    if (box->currentText() == box->itemText(box->currentIndex()))
        return box->currentIndex();
    return FindExactText(-1, CString(box->currentText()));
}

int CComboBox::SetCurrentIndex(int index)
{
    QComboBox* box = GetComboBox();
    // -1 is let through although it is no item, since it clears the choice.
    if (box == nullptr || (index != -1 && !HasItem(index)))
        return -1;
    const WidgetSignalBlocker silent{box, box->lineEdit()};
    box->setCurrentIndex(index);
    return index;
}

bool CComboBox::IsDroppedDown() const
{
    const QComboBox* box = GetComboBox();
    return box != nullptr && box->view()->isVisible();
}

// What the program keeps with an item

void* CComboBox::GetItemPointer(int index) const
{
    return HasItem(index) ? GetComboBox()->itemData(index).value<void*>() : nullptr;
}

bool CComboBox::SetItemPointer(int index, void* pointer) { return SetItemData(index, QVariant::fromValue(pointer)); }

int64_t CComboBox::GetItemNumber(int index) const
{
    bool isNumber = false;
    const int64_t number = HasItem(index) ? GetComboBox()->itemData(index).toLongLong(&isNumber) : -1;
    // Data that is no number gives -1 as well, so a stored -1 cannot be told from none.
    return isNumber ? number : -1;
}

bool CComboBox::SetItemNumber(int index, int64_t number)
{
    return SetItemData(index, QVariant::fromValue<qlonglong>(number));
}

bool CComboBox::SetItemData(int index, const QVariant& data)
{
    QComboBox* box = GetComboBox();
    if (box == nullptr || index < 0 || index > box->count())
        return false;
    // With three items, index 3 is the place of the next one, so its data is set aside; a second
    // call before the insertion replaces it.
    if (index == box->count()) {
        nextItemData = data;
        return true;
    }
    const WidgetSignalBlocker silent{box, box->lineEdit()};
    box->setItemData(index, data);
    return true;
}

QVariant CComboBox::TakeDataFor(int newIndex)
{
    // The exchange empties the store, so the data goes to one item only. An item inserted further
    // up gets none, and the waiting data stays for the end.
    return newIndex == ItemCount() ? std::exchange(nextItemData, QVariant()) : QVariant();
}

void CComboBox::SetEditHeight(int height)
{
    if (widget)
        widget->setFixedHeight(height);
}

void CComboBox::InstallItemDelegate()
{
    QComboBox* box = GetComboBox();
    if (box == nullptr)
        return;
    box->setItemDelegate(new VXQtListBoxDelegate(*this, *this, ItemControl::ComboBox, box));
}

} // namespace vx
