#pragma once

#include "Framework/Controls/ItemPainter.h"
#include "Framework/Windows/Wnd.h"

#include <QVariant>

class QComboBox;

namespace vx {

/// An item of a combo box that is more than a text: puts itself into the box, with a picture for instance.
class VXQtComboBoxItem
{
public:
    virtual ~VXQtComboBoxItem() = default;
    virtual void InsertInto(QComboBox& box, int index) = 0;
};

/// A list that drops down, with one item chosen; in an editable one the user may also write. Items count from 0, and -1
/// stands for none. Changes made here are not reported.
class CComboBox : public CWnd, public IItemPainter
{
    VX_CREATABLE_CLASS(CComboBox, CWnd)

public:
    CComboBox();

    QComboBox* GetComboBox() const; ///< Qt's own, to connect to; null without a widget

    // Items. Inserting answers the new item's index, -1 when there is no such place.
    int ItemCount() const;
    int AppendItem(const char* text);
    int AppendItem(VXQtComboBoxItem& item); ///< stays the caller's, and is the new item's pointer
    int InsertItem(int index, const char* text);
    int InsertItem(int index, VXQtComboBoxItem& item);
    bool DeleteItem(int index);
    void Clear();
    void EnableItem(int index, bool enable);

    // Texts
    CString GetItemText(int index) const;
    int FindExactText(int after, const char* text) const; ///< the first item behind this one, -1: from the top
    int SelectItemText(int after, const char* text);      ///< goes on from the top, and selects what it finds
    bool LimitText(int characters);                       ///< how much may be written; false: nothing may

    // The chosen item
    int GetCurrentIndex() const;    ///< -1 too when the user wrote something that is no item
    int SetCurrentIndex(int index); ///< answers the index, or -1 and changes nothing when there is no such item
    bool IsDroppedDown() const;

    // What the program keeps with an item: a pointer or a number. It goes with its item. For the index behind the last
    // one it waits for the item that is inserted there next.
    void* GetItemPointer(int index) const; ///< null when there is none
    bool SetItemPointer(int index, void* pointer);
    int64_t GetItemNumber(int index) const; ///< -1 when there is none
    bool SetItemNumber(int index, int64_t number);

    void SetEditHeight(int height); ///< of the box itself, not of its list

    /// For a derived class that overrides DrawItem: from now on that paints the items of the list. Called once the
    /// combo box has its widget.
    void InstallItemDelegate();
    void DrawItem(DrawItemRecord&) override {}

    /// In code. It becomes as high as one line, however high the rectangle.
    bool CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id);
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;

private:
    bool HasItem(int index) const;
    bool SetItemData(int index, const QVariant& data);
    QVariant TakeDataFor(int newIndex);

    QVariant nextItemData;
};

} // namespace vx
