/*
 * Turns the settings and soundfont lists of the soundfont players into single texts and back, and
 * supplies their defaults. Load and Save in the base class move the text between the program's
 * settings and a manager, while Parse and Serialize of the derived classes define its format.
 * Changes made to a manager stay in memory until Save. Soundfont names become real paths only when
 * GetPath is called, so the stored text does not depend on where the program is installed.
 */
#include "MIDI/NativeSounds/FluidSynthStores.h"

#include "Framework/Core/Paths.h"
#include "Framework/Core/SplitString.h"
#include "Framework/IO/Folders.h"
#include "Score/ProgramSettings.h"

#include <QFileInfo>

#include <algorithm>
#include <iterator>
#include <locale>
#include <sstream>

namespace vx {

namespace {

constexpr const char* BuiltInSoundfonts[] = {"FluidR3_GM.sf2", "SGM-v2.01-YamahaGrand-Guit-Bass-v2.7.sf2",
                                             "GeneralUser_GS_v1.442.sf2"};
constexpr char SystemSoundfontFolder[] = "/usr/share/sounds/sf2/";
constexpr char SystemSoundfont[] = "default-GM.sf2";

// Goes through the manager itself, so that the defaults have just the format that Parse reads. The
// manager needs no property id, as it is neither loaded nor saved.
std::string DefaultSettingsText()
{
    CFluidSynthSettingsManager settings;
    settings.SetInt("synth.chorus.active", 1);
    settings.SetFloat("synth.chorus.depth", 8);
    settings.SetFloat("synth.chorus.level", 2);
    settings.SetInt("synth.chorus.nr", 3);
    settings.SetFloat("synth.chorus.speed", 0.3f);
    settings.SetFloat("synth.gain", 0.3f); // A band then hardly ever needs the limiter, which would make it pump.
    settings.SetString("synth.midi-bank-select", "gs");
    return settings.Serialize();
}

// Reading stops at the first character that does not fit: "8.000000" gives 8 as an integer, and
// "0.3" gives 0.3 as a double. The classic locale keeps a decimal comma of the user's language out
// of it.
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

// The players' soundfonts are declared by their names, so that one that is installed later is found.
void DeclareFluidSynthSettings(IPropertiesOwner& program, bool areKept)
{
    for (size_t device = 0; device < std::size(FluidSynthProperties); ++device) {
        const FluidSynthPropertyIds& ids = FluidSynthProperties[device];
        // There are more players than built-in soundfonts, so the choice wraps around: player 3
        // gets 3 % 3 = 0, the same one as player 0.
        program.DeclareString(ids.soundfonts, areKept, BuiltInSoundfonts[device % std::size(BuiltInSoundfonts)]);
        program.DeclareString(ids.settings, areKept, DefaultSettingsText().c_str());
    }
    CFluidSynthSoundfontsManager library;
    library.ResetToDefaults();
    program.DeclareString(SoundfontLibraryProperty, areKept, library.Serialize().c_str());
}

void CPropertyStringManager::Load() { Parse(ProgramSettings().GetString(propertyId).ToStdString()); }

void CPropertyStringManager::Save() const { ProgramSettings().SetString(propertyId, Serialize().c_str()); }

// Settings

std::string CFluidSynthSettingsManager::GetValue(const std::string& key) const
{
    return Contains(key) ? values.at(key) : std::string();
}

int32_t CFluidSynthSettingsManager::GetInt(const std::string& key) const
{
    return LeadingNumber<int32_t>(GetValue(key));
}

double CFluidSynthSettingsManager::GetDouble(const std::string& key) const
{
    return LeadingNumber<double>(GetValue(key));
}

void CFluidSynthSettingsManager::SetFloat(const std::string& key, float value)
{
    // QString::number writes a point in every language, which LeadingNumber relies on. 0.3f
    // becomes "0.300000".
    values[key] = QString::number(double{value}, 'f', 6).toStdString();
}

// A value may hold colons itself, as the sound device "hw:1" does.
void CFluidSynthSettingsManager::Parse(const std::string& text)
{
    values.clear();
    for (const std::string& piece : SplitString(text, ';')) {
        // Only the first colon separates, so "audio.alsa.device:hw:1" gives the value "hw:1". A
        // piece without a colon or with nothing after it is dropped, and of two pieces with the
        // same key the later one counts.
        if (const size_t colon = piece.find(':'); colon != std::string::npos && colon + 1 < piece.size())
            values[piece.substr(0, colon)] = piece.substr(colon + 1);
    }
}

std::string CFluidSynthSettingsManager::Serialize() const
{
    std::vector<std::string> pieces;
    // The map is sorted by key, so equal settings give equal texts in whatever order they were
    // set.
    for (const auto& [key, value] : values)
        pieces.push_back(key + ":" + value);
    return JoinWithSeparator(pieces, ';');
}

// Soundfonts

std::string CFluidSynthSoundfontsManager::GetPath(size_t index) const
{
    if (index >= entries.size())
        return {};
    return IsBuiltIn(index) ? ResourceFilePath(entries[index]) : entries[index];
}

bool CFluidSynthSoundfontsManager::IsBuiltIn(size_t index) const
{
    return index < entries.size() && IsBuiltInSoundfontName(entries[index]);
}

void CFluidSynthSoundfontsManager::Add(const std::string& path)
{
    const std::string name = PathFileNamePart(path.c_str()).ToStdString();
    // A path that ends in the name of a built-in soundfont is reduced to that name, and GetPath
    // then searches for the file again.
    entries.push_back(IsBuiltInSoundfontName(name) ? name : path);
}

void CFluidSynthSoundfontsManager::ResetToDefaults()
{
    entries.assign(std::begin(BuiltInSoundfonts), std::end(BuiltInSoundfonts));
}

void CFluidSynthSoundfontsManager::Parse(const std::string& text) { entries = SplitString(text, ';'); }

std::string CFluidSynthSoundfontsManager::Serialize() const { return JoinWithSeparator(entries, ';'); }

bool IsBuiltInSoundfontName(const std::string& name)
{
    return std::find(std::begin(BuiltInSoundfonts), std::end(BuiltInSoundfonts), name) != std::end(BuiltInSoundfonts);
}

std::string ResourceFilePath(const std::string& name)
{
    const std::string own = ResourcesFolderPath().ToStdString() + "/" + name;
    // The order is that of preference: the program's own file, the same name in the system's
    // folder, then the system's default soundfont.
    for (const std::string& path :
         {own, SystemSoundfontFolder + name, SystemSoundfontFolder + std::string(SystemSoundfont)}) {
        if (QFileInfo::exists(QString::fromStdString(path)))
            return path;
    }
    // Nothing was found, but the caller still gets a path that it can name when loading fails.
    return own;
}

} // namespace vx
