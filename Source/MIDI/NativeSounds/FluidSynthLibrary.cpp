#include "MIDI/NativeSounds/FluidSynthLibrary.h"

#include "Framework/Platform/Log.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"

#include <QFileInfo>

#include <cstdlib>
#include <mutex>

namespace vx {

void PrepareFluidSynthLibrary()
{
    static std::once_flag once;
    std::call_once(once, [] {
        const auto log = [](int, const char* message, void*) { VX_LOG(Warning) << "FluidSynth: " << message; };
        for (const int level : {FLUID_PANIC, FLUID_ERR, FLUID_WARN})
            fluid_set_log_function(level, log, nullptr);
        fluid_set_log_function(FLUID_INFO, nullptr, nullptr);
        // A new variable moves the whole environment, under the hands of other threads that read it. So those that the
        // library sets while it opens a sound card are there before.
        setenv("PULSE_PROP_media.role", "music", 0);
        setenv("JACK_NO_START_SERVER", "1", 0); // only a server that runs already is one that the user wants
    });
}

void ApplyStoredSettings(fluid_settings_t& settings, const CFluidSynthSettingsManager& stored)
{
    for (const auto& [key, text] : stored.GetValues()) {
        switch (fluid_settings_get_type(&settings, key.c_str())) {
        case FLUID_NUM_TYPE:
            fluid_settings_setnum(&settings, key.c_str(), stored.GetDouble(key));
            break;
        case FLUID_INT_TYPE:
            fluid_settings_setint(&settings, key.c_str(), stored.GetInt(key));
            break;
        case FLUID_STR_TYPE:
            fluid_settings_setstr(&settings, key.c_str(), text.c_str());
            break;
        }
    }
}

// Players that name a file by the same path share its samples, so links are followed first.
bool LoadSoundfont(fluid_synth_t& synth, const std::string& path)
{
    const QByteArray file = QFileInfo(QString::fromStdString(path)).canonicalFilePath().toUtf8();
    if (!file.isEmpty() && fluid_synth_sfload(&synth, file.constData(), 1) != FLUID_FAILED)
        return true;
    VX_LOG(Warning) << "The soundfont " << path << " cannot be loaded";
    return false;
}

} // namespace vx
