#pragma once

namespace vx {

/// The state in which something is drawn, as bits; it decides the colour (ScoreDrawContext::ColorForFlags). What is
/// neither selected, highlighted, active nor background is faded toward the paper.
enum DrawFlags : int
{
    DrawSelected = 0x01,
    DrawHighlighted = 0x02,
    DrawHighlightedEvent = 0x04,
    DrawActive = 0x08,
    DrawHidden = 0x10,
    DrawAsBackground = 0x20,
    DrawInOwnColour = 0x40, ///< in the colour that the caller passes
    DrawBlack = 0x80,       ///< whatever the other bits say
    DrawAsSlur = 0x100,

    // These say what else the view wants to see, and leave the colour alone.
    DrawWithHandles = 0x1000,
    DrawWithVoiceLines = 0x2000,
};

} // namespace vx
