#pragma once

#include <QAbstractListModel>

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace vx {

// The settings that hold the two lists. While one is empty, it stands for the plug-ins that come with the program.
constexpr uint32_t PluginLibraryProperty = 8374;   ///< all that the user has added
constexpr uint32_t SelectedPluginsProperty = 1824; ///< the first of these plays

struct VstPlugin
{
    static constexpr uint8_t Active = 1;
    static constexpr uint8_t Instrument = 2;

    std::string name;
    std::string path;
    uint8_t flags = 0;

    bool IsActive() const { return (flags & Active) != 0; }
};

// The text of a list is "name|path|flags;name|path|flags". Entries of another form are skipped.
std::vector<VstPlugin> ParsePluginList(const std::string& text);
std::string SerializePluginList(const std::vector<VstPlugin>& plugins);

/// Loads the file for a moment, to ask for its name. Nothing when it is no instrument.
std::optional<VstPlugin> ProbePluginFile(const std::string& path);
/// The list that one of the two settings stands for while it is empty: the instruments in the folder "instruments"
/// beside the program, or the first of them.
std::vector<VstPlugin> BuildDefaultVstPluginList(uint32_t propertyId);
std::vector<VstPlugin> LoadPluginList(uint32_t propertyId); ///< in the order in which it is stored

/// One of the two lists, for a view. The active plug-in comes first, the others follow by their names, which differ.
class CVstPluginsModel : public QAbstractListModel
{
public:
    explicit CVstPluginsModel(uint32_t propertyId) : propertyId(propertyId) {}

    void Load() { Assign(LoadPluginList(propertyId)); }
    void Save() const;
    void ResetToDefaults() { Assign(BuildDefaultVstPluginList(propertyId)); }

    const std::vector<VstPlugin>& GetPlugins() const { return plugins; }
    int IndexOfName(const std::string& name) const; ///< -1 when there is none

    bool AddPlugin(const VstPlugin& plugin); ///< false when its name is there; an active one replaces the active one
    void RemoveAt(int row);                  ///< does nothing outside the list

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;

private:
    void Assign(const std::vector<VstPlugin>& newPlugins);

    const uint32_t propertyId;
    std::vector<VstPlugin> plugins;
};

} // namespace vx
