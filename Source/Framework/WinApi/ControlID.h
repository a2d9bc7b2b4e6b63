#pragma once

#include <QMetaType>

#include <cstdint>

namespace vx {

/// Four letters as one number, the first in the highest byte.
constexpr uint32_t FourLetters(const char (&text)[5])
{
    uint32_t value = 0;
    for (int i = 0; i < 4; ++i)
        value = value << 8 | static_cast<uint8_t>(text[i]);
    return value;
}

/// What kind of control a widget is: decides how its text is read and written, and which class wraps it.
namespace tag {

constexpr uint32_t Edit = FourLetters("Edit");
constexpr uint32_t Static = FourLetters("STTC");
constexpr uint32_t StaticColor = FourLetters("StCr");
constexpr uint32_t EditComboBox = FourLetters("ComE");
constexpr uint32_t ComboBox = FourLetters("Comb");
constexpr uint32_t CheckBox = FourLetters("CBox");
constexpr uint32_t PushButton = FourLetters("Bton");
constexpr uint32_t RadioButton = FourLetters("RBut");
constexpr uint32_t RadioButtonG = FourLetters("GBut");
constexpr uint32_t GroupBox = FourLetters("GBox");
constexpr uint32_t SpinBox = FourLetters("Spin");
constexpr uint32_t DoubleSpinBox = FourLetters("SpiD");
constexpr uint32_t ProgressBar = FourLetters("PrBr");
constexpr uint32_t TabWidget = FourLetters("Tabs");
constexpr uint32_t ListBox = FourLetters("LBox");
constexpr uint32_t TreeWidget = FourLetters("TCtr");
constexpr uint32_t TableWidget = FourLetters("LCtr");
constexpr uint32_t ScrollBar = FourLetters("Scrl");
constexpr uint32_t Slider = FourLetters("Slid");
constexpr uint32_t Widget = FourLetters("Wdgt");
constexpr uint32_t View = FourLetters("View"); ///< a view's scroll area, which counts as a window

} // namespace tag

/// Makes a widget a control; kept in its "WPID" property.
struct ControlID
{
    int32_t id = 0;
    uint32_t typeTag = 0;
};

constexpr bool operator==(ControlID a, ControlID b) { return a.id == b.id && a.typeTag == b.typeTag; }
constexpr bool operator!=(ControlID a, ControlID b) { return !(a == b); }

} // namespace vx

Q_DECLARE_METATYPE(vx::ControlID)
