#pragma once

#include "Framework/Controls/Static.h"
#include "Score/Structure/ScrStrucLayout.h"

namespace vx {

/// Draws the boxes of a score structure, and the lines to their parents. The mouse and the keys are left to its dialog.
class CScrStrucCtrl : public CStatic
{
    VX_CLASS(CScrStrucCtrl, CStatic)

public:
    static constexpr int RowHeight = 19;
    static constexpr int ColumnGap = 40; ///< The lines run through it.

    struct Cell
    {
        int column;
        int row;

        bool operator==(const Cell& other) const { return column == other.column && row == other.row; }
    };

    explicit CScrStrucCtrl(const ScrStrucLayout& layout) : layout(layout) {}

    int scrollOffset = 0;
    Cell current = {}; ///< Of the box that the user has come to last.

    QRect GetBoxRect(int column, const ScrStrucItem& box) const;
    std::optional<Cell> HitTest(CPoint point) const; ///< Also below the last box.

    std::optional<ScrStrucLayout::Location> GetCurrentBox() const; ///< The one that the keys act on.

    void OnDraw(CDC& context) override;

private:
    int GetColumnWidth() const { return (GetClientArea().Width() + ColumnGap) / ScrStrucLayout::ColumnCount; }

    const ScrStrucLayout& layout;
};

} // namespace vx
