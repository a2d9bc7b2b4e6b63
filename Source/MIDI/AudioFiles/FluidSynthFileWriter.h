#pragma once

#include "Framework/Core/String.h"
#include "MIDI/AudioFiles/AudioFileWriter.h"
#include "MIDI/MidiTypes.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"

namespace vx {

/// Renders a whole piece with the settings and the first soundfont of a soundfont player, as fast as it can and without
/// a sound card. The file has only samples, little-endian. It ends when the last sound has died away.
class CFluidSynthFileWriter : public CAudioFileWriter
{
public:
    CFluidSynthFileWriter(FluidSynthPropertyIds properties, const CString& outputPath);

    bool Start(CMidi& midi) override; ///< takes all that it needs of the model, which may change afterwards
    bool Run(CProgressInterface& progress) override;

private:
    bool Render(CProgressInterface& progress);

    const FluidSynthPropertyIds properties;
    const CString outputPath;
    std::vector<MidiBytes> ports; ///< a MIDI file for each sixteen channels
};

} // namespace vx
