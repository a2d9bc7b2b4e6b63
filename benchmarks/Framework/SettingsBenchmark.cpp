#include "Framework/IO/MacPreferences.h"
#include "Framework/IO/PropertiesOwner.h"

#include <QSettings>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

constexpr int Count = 400; // about as many as the program has

class Settings : public IPropertiesOwner
{
public:
    Settings()
    {
        const ProfileBatch batch;
        CreateMainMap(true);
        for (uint32_t id = 1; id <= Count; ++id)
            DeclareInt(id, true, -1);
    }
    void Save() const { GetMainMap()->SaveAll(); }
};

/// The start and the end of a run: at most 100 ms each.
void LoadSettings(benchmark::State& state)
{
    const QTemporaryDir folder;
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, folder.path());
    Settings().Save();
    for (auto _ : state)
        Settings();
}
BENCHMARK(LoadSettings)->Unit(benchmark::kMillisecond);

void SaveSettings(benchmark::State& state)
{
    const QTemporaryDir folder;
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, folder.path());
    Settings settings;
    int32_t value = 0;
    for (auto _ : state) {
        settings.SetInt(1, ++value); // else there would be nothing to store
        settings.Save();
    }
}
BENCHMARK(SaveSettings)->Unit(benchmark::kMillisecond);

} // namespace
