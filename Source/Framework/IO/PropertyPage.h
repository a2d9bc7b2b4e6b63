#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

class CPropertyItem;

/// One control of the settings dialog, as it was declared. What it looks like follows from its kind and from the type
/// of its setting.
struct PropertyControl
{
    enum class Kind
    {
        Static,
        Button,      ///< changes a font or a colour, or runs a command
        CheckBox,    ///< for a bool or an int
        RadioButton, ///< checked while an int has the control's value
        Edit,        ///< for a number, a text or the path of a file
        ComboBox,    ///< for the index or the text of one of its entries
        Slider,      ///< for an int
        ColorPatch,  ///< shows a colour
        Line         ///< as many pixels long as its value says
    };

    Kind kind;
    CPropertyItem* item;             ///< its setting; only statics and lines have none
    std::vector<CString> texts = {}; ///< the caption; the entries of a combo box; how a slider's value is written
    double minimum = 0;
    double maximum = 0;
    int32_t value = 0;
};

/// Controls in rows, with a frame around them.
struct PropertyGroup
{
    CString title; ///< empty: no frame
    std::vector<std::vector<PropertyControl>> rows;
};

/// One page of the settings dialog.
struct PropertyPage
{
    uint32_t titleId = 0;
    std::vector<PropertyGroup> groups;
};

} // namespace vx
