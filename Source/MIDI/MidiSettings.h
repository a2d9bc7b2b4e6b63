#pragma once

#include "Score/Drawing/ScoreColours.h"
#include "Score/ProgramSettings.h"

namespace vx {

/// Whether the user wants times as plain ticks, not as bar:beat:tick.
inline bool ShowsTimesAsTicks() { return ProgramSettings().GetInt(app_setting::MidiTimeFormat) == 1; }

inline bool ShowsVelocitiesAsPercent() { return ProgramSettings().GetInt(app_setting::VelocityFormat) == 0; }

inline uint32_t GetChannelColour(int channel)
{
    return ProgramSettings().GetPageDword(app_setting::FirstChannelColour + channel);
}

inline uint32_t GetVoiceColour(int voice)
{
    return ProgramSettings().GetPageDword(ScoreColourSettings[static_cast<size_t>(ScoreColour::FirstVoice) + voice].id);
}

} // namespace vx
