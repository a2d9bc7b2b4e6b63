#pragma once

#include "Framework/Windows/ItemRecords.h"

namespace vx {

/// A control with a list that paints its items itself, through a VXQtListBoxDelegate.
class IItemPainter
{
public:
    virtual void DrawItem(DrawItemRecord& record) = 0;
    virtual void MeasureItem(MeasureItemRecord&) {} ///< says how high an item is; 0: as high as its text

protected:
    ~IItemPainter() = default;
};

} // namespace vx
