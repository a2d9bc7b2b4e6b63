#include "Framework/Windows/VirtualKeys.h"

#include <Qt>
#include <QtGlobal>

namespace vx {

namespace {

/// Some keys lead only one way: the keypad's digits, for one, reach Qt as ordinary digits.
enum Way
{
    ToQt = 1,
    FromQt = 2,
    BothWays = ToQt | FromQt
};

/// A run of keys whose codes rise together.
struct KeyRow
{
    uint8_t virtualKey;
    int qtKey;
    int count = 1;
    Way way = BothWays;
};

constexpr KeyRow KeyRows[] = {
    {'0', Qt::Key_0, 10},
    {'A', Qt::Key_A, 26},
    {VirtualKeyBack, Qt::Key_Backspace},
    {VirtualKeyTab, Qt::Key_Tab},
    {VirtualKeyReturn, Qt::Key_Enter},
    {VirtualKeyReturn, Qt::Key_Return, 1, FromQt},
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
    {VirtualKeyNumpad0, Qt::Key_0, 10, ToQt},
    {VirtualKeyMultiply, Qt::Key_Asterisk, 1, FromQt},
    {VirtualKeyAdd, Qt::Key_Plus},
    {VirtualKeySubtract, Qt::Key_Minus},
    {VirtualKeyF1, Qt::Key_F1, 15},
    {VirtualKeyNumLock, Qt::Key_NumLock},
    {0x92, Qt::Key_Equal, 1, FromQt},
    {0xBA, Qt::Key_Semicolon},
    {0xBC, Qt::Key_Comma},
    {0xBE, Qt::Key_Period, 2}, // and the slash
    {0xDB, Qt::Key_BracketLeft, 1, ToQt},
    {0xDB, Qt::Key_BraceLeft, 1, FromQt},
    {0xDC, Qt::Key_Backslash},
    {0xDD, Qt::Key_BracketRight, 1, ToQt},
    {0xDD, Qt::Key_BraceRight, 1, FromQt},
    {0xDE, Qt::Key_QuoteLeft},
};

} // namespace

uint8_t QtKeyToVirtualKey(int qtKey)
{
    for (const KeyRow& row : KeyRows)
        if ((row.way & FromQt) != 0 && qtKey >= row.qtKey && qtKey < row.qtKey + row.count)
            return uint8_t(row.virtualKey + qtKey - row.qtKey);
    return 0;
}

int VirtualKeyToQtKey(uint8_t virtualKey)
{
    for (const KeyRow& row : KeyRows)
        if ((row.way & ToQt) != 0 && virtualKey >= row.virtualKey && virtualKey < row.virtualKey + row.count)
            return row.qtKey + virtualKey - row.virtualKey;
    return 0;
}

} // namespace vx
