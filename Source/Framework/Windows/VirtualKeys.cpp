/*
 * Translates Qt's key codes into virtual key codes by searching a table of runs from top to
 * bottom.
 */
#include "Framework/Windows/VirtualKeys.h"

#include <Qt>
#include <QtGlobal>

namespace vx {

namespace {

/// A run of keys whose codes rise together.
struct KeyRow
{
    uint8_t virtualKey;
    int qtKey;
    int count = 1;
};

// A run works only where both numberings have the same order. Home and End stand apart because Qt
// counts Home first, while here End comes first.
constexpr KeyRow KeyRows[] = {
    {'0', Qt::Key_0, 10},
    {'A', Qt::Key_A, 26},
    {VirtualKeyBack, Qt::Key_Backspace},
    {VirtualKeyTab, Qt::Key_Tab},
    {VirtualKeyReturn, Qt::Key_Enter},
    {VirtualKeyReturn, Qt::Key_Return},
    {VirtualKeyShift, Qt::Key_Shift},
    {VirtualKeyControl, Qt::Key_Control},
    {VirtualKeyCapsLock, Qt::Key_CapsLock},
    {VirtualKeyEscape, Qt::Key_Escape},
    {VirtualKeySpace, Qt::Key_Space},
    {VirtualKeyPageUp, Qt::Key_PageUp, 2},
    {VirtualKeyEnd, Qt::Key_End},
    {VirtualKeyHome, Qt::Key_Home},
    {VirtualKeyLeft, Qt::Key_Left, 4},
    {VirtualKeyInsert, Qt::Key_Insert, 2},
    {VirtualKeyMultiply, Qt::Key_Asterisk},
    {VirtualKeyAdd, Qt::Key_Plus},
    {VirtualKeySubtract, Qt::Key_Minus},
    {VirtualKeyF1, Qt::Key_F1, 15},
    {VirtualKeyNumLock, Qt::Key_NumLock},
    {0x92, Qt::Key_Equal},
    {0xBA, Qt::Key_Semicolon},
    {0xBC, Qt::Key_Comma},
    {0xBE, Qt::Key_Period, 2}, // and the slash
    {0xDB, Qt::Key_BraceLeft},
    {0xDC, Qt::Key_Backslash},
    {0xDD, Qt::Key_BraceRight},
    {0xDE, Qt::Key_QuoteLeft},
};

} // namespace

uint8_t QtKeyToVirtualKey(int qtKey)
{
    // The distance from the start of the run carries over: Qt::Key_C is 2 after Qt::Key_A, so the
    // result is 'A' + 2, which is 'C'.
    for (const KeyRow& row : KeyRows)
        if (qtKey >= row.qtKey && qtKey < row.qtKey + row.count)
            return uint8_t(row.virtualKey + qtKey - row.qtKey);
    return 0;
}

} // namespace vx
