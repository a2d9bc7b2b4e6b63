#include "MIDI/NativeSounds/FluidSynthDevice.h"

#include "Framework/Platform/Log.h"
#include "MIDI/MidiTypes.h"

#include <QFileInfo>

#include <fluidsynth.h>

#include <cstdlib>
#include <locale>
#include <sstream>

namespace vx {

namespace {

constexpr char DriverKey[] = "audio.driver";
constexpr const char* OtherDrivers[] = {"pulseaudio", "jack"};
constexpr uint32_t SystemReset = 0xFF;

template <class Object>
using Owned = std::unique_ptr<Object, void (*)(Object*)>;

/// The number that the text begins with, or 0. Its point is a point in every language.
template <class Number>
Number LeadingNumber(const std::string& text)
{
    std::istringstream stream(text);
    stream.imbue(std::locale::classic());
    Number number = 0;
    stream >> number;
    return number;
}

} // namespace

void CFluidSynthDevice::PrepareLibrary()
{
    const auto log = [](int, const char* message, void*) { VX_LOG(Warning) << "FluidSynth: " << message; };
    for (const int level : {FLUID_PANIC, FLUID_ERR, FLUID_WARN})
        fluid_set_log_function(level, log, nullptr);
    fluid_set_log_function(FLUID_INFO, nullptr, nullptr);
    setenv("JACK_NO_START_SERVER", "1", 0); // only a server that runs already is one that the user wants
}

// They go in the opposite order.
struct CFluidSynthDevice::Engine
{
    Owned<fluid_settings_t> settings = {nullptr, delete_fluid_settings};
    Owned<fluid_synth_t> synth = {nullptr, delete_fluid_synth};
    Owned<fluid_audio_driver_t> driver = {nullptr, delete_fluid_audio_driver};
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
        ApplySettings(stored);
        engine->synth.reset(new_fluid_synth(engine->settings.get()));
    }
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

void CFluidSynthDevice::ApplySettings(const CFluidSynthSettingsManager& stored)
{
    fluid_settings_t* settings = engine->settings.get();
    fluid_settings_setint(settings, "audio.jack.autoconnect", 1);
    for (const auto& [key, text] : stored.GetValues()) {
        switch (fluid_settings_get_type(settings, key.c_str())) {
        case FLUID_NUM_TYPE:
            fluid_settings_setnum(settings, key.c_str(), LeadingNumber<double>(text));
            break;
        case FLUID_INT_TYPE:
            fluid_settings_setint(settings, key.c_str(), LeadingNumber<int>(text));
            break;
        case FLUID_STR_TYPE:
            fluid_settings_setstr(settings, key.c_str(), text.c_str());
            break;
        }
    }
}

bool CFluidSynthDevice::StartDriver(bool driverIsChosen)
{
    fluid_settings_t* settings = engine->settings.get();
    const auto start = [&] {
        engine->driver.reset(new_fluid_audio_driver(settings, engine->synth.get()));
        return engine->driver != nullptr;
    };
    if (start())
        return true;
    for (const char* name : OtherDrivers) {
        if (!driverIsChosen && fluid_settings_setstr(settings, DriverKey, name) == FLUID_OK && start())
            return true;
    }
    return false;
}

// Players that name a file by the same path share its samples, so links are followed first.
void CFluidSynthDevice::LoadSoundfonts()
{
    CFluidSynthSoundfontsManager soundfonts(properties.soundfonts);
    soundfonts.Load();
    for (size_t index = 0; index < soundfonts.GetCount(); ++index) {
        const std::string path = soundfonts.GetPath(index);
        const QByteArray file = QFileInfo(QString::fromStdString(path)).canonicalFilePath().toUtf8();
        if (file.isEmpty() || fluid_synth_sfload(engine->synth.get(), file.constData(), 1) == FLUID_FAILED)
            VX_LOG(Warning) << "The soundfont " << path << " cannot be loaded";
    }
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
        return fluid_synth_pitch_bend(synth, channel, second * 128 + first) == FLUID_OK;
    default:
        return (message & 0xFF) == SystemReset && fluid_synth_system_reset(synth) == FLUID_OK;
    }
}

} // namespace vx
