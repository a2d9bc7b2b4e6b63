#pragma once

#include <fluidsynth.h>

#include <memory>
#include <string>

/// What the soundfont players and the writer of sound files both do with the FluidSynth library.
namespace vx {

class CFluidSynthSettingsManager;

template <class Object>
using FluidOwner = std::unique_ptr<Object, void (*)(Object*)>;

void PrepareFluidSynthLibrary(); ///< before anything else, also before other threads begin; only the first call counts
/// Call it before the synthesiser is made, which reads most settings only once. Unknown keys are skipped.
void ApplyStoredSettings(fluid_settings_t& settings, const CFluidSynthSettingsManager& stored);
bool LoadSoundfont(fluid_synth_t& synth, const std::string& path); ///< a failure is logged

} // namespace vx
