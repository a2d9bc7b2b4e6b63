#pragma once

#include "Framework/Controls/ListBox.h"

#include <set>

namespace vx {

/// A list box whose rows are lines of a table. Tabs in a row's text divide it into fields, which stand at the column
/// stops; a field that is too long for its column ends in "...". Rows and whole columns can be shown as disabled.
class CScrollListBox : public CListBox
{
    VX_CREATABLE_CLASS(CScrollListBox, CListBox)

public:
    bool SetItemText(int row, const char* text); ///< the row keeps its state, its data and its selection

    // A disabled row can still be selected, but does not look like it
    bool SetItemEnabled(int row, bool enable);
    bool IsItemEnabled(int row) const;
    void SetColumnEnabled(int column, bool enable);

    void OnWidgetAttached() override;
    void DrawItem(DrawItemRecord& record) override;

private:
    std::set<int> disabledColumns;
};

} // namespace vx
