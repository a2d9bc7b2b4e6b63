#pragma once

#include "Framework/Controls/ListBox.h"

#include <set>

namespace vx {

/// A list box whose rows are lines of a table. Tabs in a row's text divide it into fields, which stand at the column
/// stops. Rows and whole columns can be shown as disabled.
///
/// A dialog that keeps a scroll bar or editors of its own beside the list hears of what may move the rows: the list
/// posts it msg::VerticalScroll after each key, new selection and use of its own scroll bar, and msg::LeftButtonDown,
/// in the dialog's coordinates, after each press.
class CScrollListBox : public CListBox
{
    VX_CREATABLE_CLASS(CScrollListBox, CListBox)

public:
    // Bits of the list's style
    static constexpr uint32_t EitherEnables = 0x2;       ///< a field is grey only when both its row and its column are
    static constexpr uint32_t NoDisabledHighlight = 0x4; ///< a disabled row does not look selected
    static constexpr uint32_t KeepTextColor = 0x8;       ///< in selected rows
    static constexpr uint32_t Shorten = 0x10;            ///< a field that is too long for its column ends in "..."
    void SetListStyle(uint32_t style);
    void SetBackgroundColorIndex(int systemColor); ///< for what lies below the rows; see GetSystemColor
    int
    SetColumnGap(int pixels); ///< kept blank at the end of each column; returns the former gap, -1 for a negative one

    /// Painting leaves this part of the list alone: a dialog has put an editor over that cell. Empty: no such part.
    CRect excludedRect;

    bool SetItemText(int row, const char* text); ///< the row keeps its state, its data and its selection

    // A disabled row can still be selected
    bool SetItemEnabled(int row, bool enable);
    bool GetItemEnabled(int row) const;
    void SetColumnEnabled(int column, bool enable);

    void OnWidgetAttached() override;
    void DrawItem(DrawItemRecord& record) override;
    CScrollBar* GetScrollBarControl(int bar) override; ///< The dialog's vertical one, if it has it.
    void OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags) override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;

private:
    void TellParentOfScrolling(uint32_t code, int position = 0);
    QColor GetTextColor(int row, int column, bool isSelected) const;

    std::set<int> disabledColumns;
    uint32_t listStyle = 0;
    int columnGap = 0;
};

} // namespace vx
