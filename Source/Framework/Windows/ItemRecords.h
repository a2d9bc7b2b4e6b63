#pragma once

#include "Framework/Core/Geometry.h"

#include <cstdint>

namespace vx {

class CDC;

enum class ItemControl : uint32_t
{
    Menu = 1,
    ListBox = 2,
    ComboBox = 3,
    Button = 4,
    Static = 5
};

/// One item of a control whose items the program paints itself.
struct DrawItemRecord
{
    static constexpr uint32_t DrawEntire = 1; ///< an action
    static constexpr uint32_t Selected = 1;   ///< bits of the state
    static constexpr uint32_t Focus = 0x10;

    ItemControl controlType = ItemControl::ListBox;
    uint32_t controlId = 0;
    uint32_t itemIndex = 0;
    uint32_t action = DrawEntire;
    uint32_t state = 0;
    CDC* context = nullptr;
    CRect itemRect;
    void* itemData = nullptr;
};

/// Asks for the size of such an item.
struct MeasureItemRecord
{
    ItemControl controlType = ItemControl::ListBox;
    uint32_t controlId = 0;
    uint32_t itemIndex = 0;
    uint32_t itemWidth = 0;
    uint32_t itemHeight = 0;
    void* itemData = nullptr;
};

struct DeleteItemRecord
{
    ItemControl controlType = ItemControl::ListBox;
    uint32_t controlId = 0;
    uint32_t itemIndex = 0;
    void* itemData = nullptr;
};

/// Two items to be put in order: the answer is -1, 0 or 1.
struct CompareItemRecord
{
    ItemControl controlType = ItemControl::ListBox;
    uint32_t controlId = 0;
    uint32_t firstIndex = 0;
    void* firstData = nullptr;
    uint32_t secondIndex = 0;
    void* secondData = nullptr;
};

} // namespace vx
