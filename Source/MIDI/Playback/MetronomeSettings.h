#pragma once

#include "Score/ProgramSettings.h"

namespace vx {

/// How many bars the metronome counts before a recording. One that goes step by step, or that the first note starts,
/// has none. The metronome's other settings are read and written as they are: see app_setting::MetronomeOn.
inline int GetLeadInBars(bool stepByStep)
{
    const IPropertiesOwner& settings = ProgramSettings();
    return stepByStep || settings.GetBool(app_setting::SynchroStart) ? 0 : settings.GetInt(app_setting::LeadInBars);
}

} // namespace vx
