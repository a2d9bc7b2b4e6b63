#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

/// The settings and soundfonts of the soundfont players, as they are kept in texts among the program's settings.
namespace vx {

class IPropertiesOwner;

/// The ids of one player's two settings.
struct FluidSynthPropertyIds
{
    uint32_t settings;
    uint32_t soundfonts;
};
constexpr FluidSynthPropertyIds FluidSynthProperties[] = {{8364, 8363}, {8380, 8379}, {8382, 8381}, {8384, 8383}};
constexpr uint32_t SoundfontLibraryProperty = 8392; ///< the soundfonts that the user can choose from

void DeclareFluidSynthSettings(IPropertiesOwner& program, bool areKept); ///< all of the above

/// A value that is kept in one text setting of the program.
class CPropertyStringManager
{
public:
    explicit CPropertyStringManager(uint32_t propertyId = 0) : propertyId(propertyId) {}
    virtual ~CPropertyStringManager() = default;

    void Load();
    void Save() const;
    virtual void Parse(const std::string& text) = 0;
    virtual std::string Serialize() const = 0;

private:
    uint32_t propertyId;
};

/// "key:value;key:value", with FluidSynth's own keys.
class CFluidSynthSettingsManager : public CPropertyStringManager
{
public:
    using CPropertyStringManager::CPropertyStringManager;

    const std::map<std::string, std::string>& GetValues() const { return values; }
    bool Contains(const std::string& key) const { return values.count(key) != 0; }
    std::string GetValue(const std::string& key) const; ///< empty when there is none
    // The number that the value begins with, or 0. Its point is a point in every language.
    int32_t GetInt(const std::string& key) const;
    double GetDouble(const std::string& key) const;
    void SetString(const std::string& key, const std::string& text) { values[key] = text; }
    void SetInt(const std::string& key, int32_t value) { values[key] = std::to_string(value); }
    void SetFloat(const std::string& key, float value);

    void Parse(const std::string& text) override;
    std::string Serialize() const override;

private:
    std::map<std::string, std::string> values;
};

/// "file;file". A soundfont that comes with the program is kept by its name alone.
class CFluidSynthSoundfontsManager : public CPropertyStringManager
{
public:
    using CPropertyStringManager::CPropertyStringManager;

    size_t GetCount() const { return entries.size(); }
    std::string GetPath(size_t index) const; ///< empty outside the list
    bool IsBuiltIn(size_t index) const;
    void Add(const std::string& path);
    void Clear() { entries.clear(); }
    void ResetToDefaults();

    void Parse(const std::string& text) override;
    std::string Serialize() const override;

private:
    std::vector<std::string> entries;
};

bool IsBuiltInSoundfontName(const std::string& name);
/// Where a soundfont lies: among the program's resources, or among the system's. When it is in neither, the system's
/// General MIDI soundfont takes its place.
std::string ResourceFilePath(const std::string& name);

} // namespace vx
