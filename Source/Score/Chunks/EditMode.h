#pragma once

#include <cstdint>

namespace vx {

/// The bits of the palettes' edit-mode word that elements look at: which tool the user holds.
namespace editmode {

constexpr uint32_t Insert = 0x10;
constexpr uint32_t Delete = 0x40;
constexpr uint32_t Select = 0x100;
constexpr uint32_t ChangeVoice = 0x400;
constexpr uint32_t PasteInsert = 0x1000;
constexpr uint32_t PasteReplace = 0x2000;
constexpr uint32_t Shapes = 0x8000;  ///< handles are shown and can be dragged
constexpr uint32_t Hidden = 0x10000; ///< hidden elements are shown, and new ones are made hidden
constexpr uint32_t Properties = 0x100000;

} // namespace editmode

/// What the view asks an element before it lets a tool work on it.
struct ToolQuery
{
    uint32_t mode = 0;    ///< bits of editmode
    uint32_t command = 0; ///< the palette's command; 0 when none is chosen
    bool picks = false;   ///< the user picks the element's symbol up as the next tool
    int32_t dots = 0;     ///< those that are chosen with a note or a rest

    bool HasAny(uint32_t modeBits) const { return (mode & modeBits) != 0; }
    /// A click would hide the element, or show it again.
    bool TogglesHidden() const { return HasAny(editmode::Insert) && HasAny(editmode::Hidden) && command == 0; }
};

} // namespace vx
