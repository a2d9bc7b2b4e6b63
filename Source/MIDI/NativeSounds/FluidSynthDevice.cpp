/*
 * Plays MIDI messages through a FluidSynth synthesiser, whose sound an audio driver fetches on its
 * own thread. Open builds an Engine in a fixed order: settings, synthesiser, driver, then the
 * soundfonts, each needing what came before. From then on SendEvent feeds the synthesiser, while
 * Render pulls samples from it and passes them through the limiter. A null engine means closed,
 * and any failure before the soundfonts leads back to that state.
 */
#include "MIDI/NativeSounds/FluidSynthDevice.h"

#include "MIDI/MidiTypes.h"
#include "MIDI/NativeSounds/FluidSynthLibrary.h"
#include "MIDI/NativeSounds/PeakLimiter.h"

namespace vx {

namespace {

constexpr char DriverKey[] = "audio.driver";
constexpr const char* OtherDrivers[] = {"pulseaudio", "jack"};
constexpr uint32_t SystemReset = 0xFF;

} // namespace

// They go in the opposite order.
struct CFluidSynthDevice::Engine
{
    // Since members are destroyed from the last to the first, the driver stops before the limiter
    // and the synthesiser that Render uses are gone. The settings go last, because the synthesiser
    // and the driver were made from them.
    FluidOwner<fluid_settings_t> settings = {nullptr, delete_fluid_settings};
    FluidOwner<fluid_synth_t> synth = {nullptr, delete_fluid_synth};
    PeakLimiter limiter;
    FluidOwner<fluid_audio_driver_t> driver = {nullptr, delete_fluid_audio_driver};

    /// The driver's thread asks for the next sounds.
    static int Render(void* data, int frames, int, float*[], int, float* out[])
    {
        auto& engine = *static_cast<Engine*>(data);
        // Left and right are separate buffers here, so each is written from offset 0 in steps of
        // 1.
        const int result = fluid_synth_write_float(engine.synth.get(), frames, out[0], 0, 1, out[1], 0, 1);
        engine.limiter.Process(out[0], out[1], frames);
        return result;
    }
};

CFluidSynthDevice::CFluidSynthDevice(int index, FluidSynthPropertyIds properties)
    : CNativeSoundsDevice(index), properties(properties)
{}

CFluidSynthDevice::~CFluidSynthDevice() = default;

// The driver comes before the soundfonts, so that a computer without sound does not load them in vain.
bool CFluidSynthDevice::Open()
{
    Close();
    CFluidSynthSettingsManager stored(properties.settings);
    stored.Load();

    engine = std::make_unique<Engine>();
    engine->settings.reset(new_fluid_settings());
    if (engine->settings != nullptr) {
        // Set before the stored settings are applied, so that a stored value for the same key
        // wins.
        fluid_settings_setint(engine->settings.get(), "audio.jack.autoconnect", 1);
        ApplyStoredSettings(*engine->settings, stored);
        engine->synth.reset(new_fluid_synth(engine->settings.get()));
    }
    // The synthesiser is also null when the settings could not be made.
    if (engine->synth == nullptr || !StartDriver(stored.Contains(DriverKey))) {
        Close();
        return false;
    }
    LoadSoundfonts();
    return true;
}

bool CFluidSynthDevice::Close()
{
    engine.reset();
    return true;
}

bool CFluidSynthDevice::StartDriver(bool driverIsChosen)
{
    fluid_settings_t* settings = engine->settings.get();
    const auto start = [&] {
        engine->driver.reset(new_fluid_audio_driver2(settings, Engine::Render, engine.get()));
        // With this second kind of driver the library renders by itself, so neither Render nor the
        // limiter takes part.
        if (engine->driver == nullptr) // one that writes files lets nobody come between
            engine->driver.reset(new_fluid_audio_driver(settings, engine->synth.get()));
        return engine->driver != nullptr;
    };
    if (start())
        return true;
    for (const char* name : OtherDrivers) {
        // A driver that the stored settings name is not replaced by another. Otherwise each name
        // is tried in turn, and one that the settings refuse is passed over.
        if (!driverIsChosen && fluid_settings_setstr(settings, DriverKey, name) == FLUID_OK && start())
            return true;
    }
    return false;
}

void CFluidSynthDevice::LoadSoundfonts()
{
    CFluidSynthSoundfontsManager soundfonts(properties.soundfonts);
    soundfonts.Load();
    for (size_t index = 0; index < soundfonts.GetCount(); ++index)
        LoadSoundfont(*engine->synth, soundfonts.GetPath(index));
}

bool CFluidSynthDevice::SendEvent(uint32_t message)
{
    if (engine == nullptr)
        return false;
    fluid_synth_t* synth = engine->synth.get();
    const int channel = MessageChannel(message);
    const int first = FirstData(message);
    const int second = SecondData(message);
    switch (MessageKind(message)) {
    case status::NoteOff:
        return fluid_synth_noteoff(synth, channel, first) == FLUID_OK;
    case status::NoteOn:
        return fluid_synth_noteon(synth, channel, first, second) == FLUID_OK;
    case status::KeyPressure:
        return fluid_synth_key_pressure(synth, channel, first, second) == FLUID_OK;
    case status::ControlChange:
        return fluid_synth_cc(synth, channel, first, second) == FLUID_OK;
    case status::ProgramChange:
        return fluid_synth_program_change(synth, channel, first) == FLUID_OK;
    case status::ChannelPressure:
        return fluid_synth_channel_pressure(synth, channel, first) == FLUID_OK;
    case status::PitchBend:
        // The bend has 14 bits with the low seven first: data bytes 0 and 64 give 64 * 128 + 0 =
        // 8192, the centre.
        return fluid_synth_pitch_bend(synth, channel, second * 128 + first) == FLUID_OK;
    default:
        // A reset has the kind 0xF0, like all system messages, so the whole status byte is
        // compared. The others are refused.
        return (message & 0xFF) == SystemReset && fluid_synth_system_reset(synth) == FLUID_OK;
    }
}

} // namespace vx
