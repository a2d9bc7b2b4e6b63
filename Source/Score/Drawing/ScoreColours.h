#pragma once

#include <array>
#include <cstdint>

namespace vx {

/// What the user can choose a colour for.
enum class ScoreColour
{
    FirstVoice, // and the three voices after it
    Hidden = 4,
    FirstHiddenVoice, // and the three after it
    Selected = 9,
    Highlighted,
    HighlightedEvent,
    Paper,
    ImagePaper,
    Error,
    SelectedMeasure,
    Margins,
    Slurs,
    Default,
    Count
};

struct ScoreColourSetting
{
    uint32_t id;            ///< of the application's setting
    uint32_t defaultColour; ///< 0x00BBGGRR
};

/// In the order of ScoreColour. Programs without settings draw in the defaults.
inline constexpr std::array<ScoreColourSetting, size_t(ScoreColour::Count)> ScoreColourSettings = {{
    {1554, 0x000000},                                                       // voices
    {1555, 0x0000CC}, {1556, 0x00CC00}, {1557, 0xCC0000}, {1558, 0x999999}, // hidden
    {1559, 0x999999},                                                       // hidden voices
    {1560, 0x9999FF}, {1562, 0x99FF99}, {1563, 0xFF9999}, {1564, 0x6DA4F4}, // selected
    {1565, 0x1FCD63},                                                       // highlighted
    {1567, 0xFF008E},                                                       // highlighted event
    {1566, 0xFFFFFF},                                                       // paper
    {1561, 0xC0FFFF},                                                       // paper of page images
    {1553, 0xCCFFFF},                                                       // error
    {1568, 0xF9EDD7},                                                       // selected measure
    {1569, 0x86C888},                                                       // margins
    {1570, 0xA44142},                                                       // slurs
    {1552, 0x000000},                                                       // default
}};

} // namespace vx
