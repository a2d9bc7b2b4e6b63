#pragma once

#include <cstdint>

namespace vx {

/// Keys as messages and handlers name them: letters and digits by their ASCII capital, others by these codes.
enum VirtualKey : uint8_t
{
    VirtualKeyBack = 0x08,
    VirtualKeyTab = 0x09,
    VirtualKeyReturn = 0x0D,
    VirtualKeyShift = 0x10,
    VirtualKeyControl = 0x11,
    VirtualKeyCapsLock = 0x14,
    VirtualKeyEscape = 0x1B,
    VirtualKeySpace = 0x20,
    VirtualKeyPageUp = 0x21,
    VirtualKeyPageDown = 0x22,
    VirtualKeyEnd = 0x23,
    VirtualKeyHome = 0x24,
    VirtualKeyLeft = 0x25,
    VirtualKeyUp = 0x26,
    VirtualKeyRight = 0x27,
    VirtualKeyDown = 0x28,
    VirtualKeyInsert = 0x2D,
    VirtualKeyDelete = 0x2E,
    VirtualKeyMultiply = 0x6A,
    VirtualKeyAdd = 0x6B,
    VirtualKeySubtract = 0x6D,
    VirtualKeyF1 = 0x70, ///< up to F15, 0x7E
    VirtualKeyNumLock = 0x90,
};

/// 0 when the key has no virtual key.
uint8_t QtKeyToVirtualKey(int qtKey);

} // namespace vx
