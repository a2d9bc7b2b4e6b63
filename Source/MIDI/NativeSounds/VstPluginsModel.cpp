/*
 * Finds plug-in files, keeps lists of them as text in the settings and offers one list to a view.
 * Loading parses the stored text or, when that is empty, probes the files in the usual folders.
 * Both ways end in Assign, which adds entry by entry through AddPlugin, the one place that keeps
 * names unique, the active plug-in first and the rest sorted. Changes reach the settings only
 * through Save.
 */
#include "MIDI/NativeSounds/VstPluginsModel.h"

#include "Framework/Core/Paths.h"
#include "Framework/Core/SplitString.h"
#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "MIDI/NativeSounds/Vst/VstHost.h"
#include "Score/ProgramSettings.h"

#include <QDir>
#include <QDirIterator>

#include <algorithm>
#include <map>

namespace vx {

namespace {

constexpr char EntrySeparator = ';';
constexpr char FieldSeparator = '|';

bool IsSeparator(char character) { return character == EntrySeparator || character == FieldSeparator; }

/// Those of the program come first, then those of the folders where plug-ins are usually installed.
QFileInfoList FindDefaultVstPlugins()
{
    const QStringList plugins = {QStringLiteral("*.so")};
    QFileInfoList files =
        QDir(AppFolderFilePath("instruments").ToQString()).entryInfoList(plugins, QDir::Files, QDir::Name);

    QStringList folders = {QDir::home().filePath(QStringLiteral(".vst")), QStringLiteral("/usr/lib/vst"),
                           QStringLiteral("/usr/local/lib/vst")};
    // The variable may name several folders, parted as in other search paths.
    folders += qEnvironmentVariable("VST_PATH").split(QDir::listSeparator(), Qt::SkipEmptyParts);
    std::map<QString, QFileInfo> installed; // by name; a folder may be named twice
    for (const QString& folder : folders) {
        for (QDirIterator file(folder, plugins, QDir::Files, QDirIterator::Subdirectories); file.hasNext();) {
            file.next();
            // The key sorts by file name across all folders, and the real path behind it tells
            // files of the same name apart. A file that is met twice under one name has the same
            // key, such as "a.so//usr/lib/vst/a.so", and goes in once.
            installed.emplace(file.fileName() + QLatin1Char('/') + file.fileInfo().canonicalFilePath(),
                              file.fileInfo());
        }
    }
    for (const auto& [name, file] : installed)
        files.push_back(file);
    return files;
}

} // namespace

std::vector<VstPlugin> ParsePluginList(const std::string& text)
{
    std::vector<VstPlugin> plugins;
    for (const std::string& entry : SplitString(text, EntrySeparator)) {
        const std::vector<std::string> fields = SplitString(entry, FieldSeparator);
        bool isWhole = false;
        // "A|/x/a.so|3" gives an active instrument, as 3 is 1 + 2. An entry with two fields, or
        // with "3x" for its flags, leaves isWhole false and is dropped.
        const int flags = fields.size() == 3 ? QString::fromStdString(fields[2]).toInt(&isWhole) : 0;
        if (isWhole)
            plugins.push_back({fields[0], fields[1], static_cast<uint8_t>(flags)});
    }
    return plugins;
}

std::string SerializePluginList(const std::vector<VstPlugin>& plugins)
{
    // Nothing is escaped here, so names and paths must come without separators, as ProbePluginFile
    // delivers them.
    std::vector<std::string> entries;
    for (const VstPlugin& plugin : plugins)
        entries.push_back(JoinWithSeparator({plugin.name, plugin.path, std::to_string(plugin.flags)}, FieldSeparator));
    return JoinWithSeparator(entries, EntrySeparator);
}

// A separator in the name or the path would make the list name another file than the one that was chosen.
std::optional<VstPlugin> ProbePluginFile(const std::string& path)
{
    // Goes at every return, and the effect before the library, because members are destroyed in
    // reverse order. The code that closes the plug-in is thus still loaded.
    CVstPluginImpl plugin;
    // The path is tested first, so a file that the list cannot hold is not even loaded.
    if (std::any_of(path.begin(), path.end(), IsSeparator) || !plugin.LoadLibrary(path) ||
        !plugin.Instantiate(VstProbeCallback))
        return std::nullopt;
    CVstEffect& effect = *plugin.GetEffect();
    effect.Open();
    if (effect.GetPlugCategory() != VxCategorySynthesiser) {
        VX_LOG(Warning) << "Only adding plugin of type Music Device is allowed";
        return std::nullopt;
    }
    std::string name =
        QString::fromStdString(effect.GetEffectName()).toStdString(); // whole characters, as it is stored
    // "Lead|Pad;2" becomes "Lead Pad 2", which the list can store.
    std::replace_if(name.begin(), name.end(), IsSeparator, ' ');
    return VstPlugin{name.empty() ? FileTitleOf(path.c_str()).ToStdString() : name, path, VstPlugin::Instrument};
}

std::vector<VstPlugin> BuildDefaultVstPluginList(uint32_t propertyId)
{
    std::vector<VstPlugin> plugins;
    // Each probe loads a library and runs its code. The selected list therefore ends at the first
    // instrument, while the other list goes through all files.
    for (const QFileInfo& file : FindDefaultVstPlugins()) {
        const std::optional<VstPlugin> plugin = ProbePluginFile(file.filePath().toStdString());
        if (!plugin)
            continue;
        plugins.push_back(*plugin);
        if (propertyId == SelectedPluginsProperty) { // the first one that can be played
            plugins.front().flags |= VstPlugin::Active;
            break;
        }
    }
    return plugins;
}

std::vector<VstPlugin> LoadPluginList(uint32_t propertyId)
{
    const std::string text = ProgramSettings().GetString(propertyId).ToStdString();
    // Only an empty text brings the defaults. One without a single whole entry gives an empty
    // list.
    return text.empty() ? BuildDefaultVstPluginList(propertyId) : ParsePluginList(text);
}

// The model

void CVstPluginsModel::Save() const { ProgramSettings().SetString(propertyId, SerializePluginList(plugins).c_str()); }

void CVstPluginsModel::Assign(const std::vector<VstPlugin>& newPlugins)
{
    // The reset covers only the emptying, since AddPlugin announces each new row itself. The new
    // list must not be the model's own, which is cleared before it is read.
    beginResetModel();
    plugins.clear();
    endResetModel();
    for (const VstPlugin& plugin : newPlugins)
        AddPlugin(plugin);
}

int CVstPluginsModel::IndexOfName(const std::string& name) const
{
    const auto found = std::find_if(plugins.begin(), plugins.end(), [&](const auto& own) { return own.name == name; });
    return found == plugins.end() ? -1 : static_cast<int>(found - plugins.begin());
}

bool CVstPluginsModel::AddPlugin(const VstPlugin& plugin)
{
    // Tested before anything is removed, so that a refused plug-in leaves the active one in its
    // place.
    if (IndexOfName(plugin.name) >= 0)
        return false;
    // Only the first row can be active, so no other needs a look. The old active plug-in leaves
    // the list altogether.
    if (plugin.IsActive() && !plugins.empty() && plugins.front().IsActive())
        RemoveAt(0);
    // An active plug-in goes to row 0. Another one goes before the first inactive name that is
    // greater: with M active, then A and C, B lands in row 2. Bytes are compared, so "a" comes
    // after "Z".
    const auto place = std::find_if(plugins.begin(), plugins.end(), [&](const VstPlugin& own) {
        return plugin.IsActive() || (!own.IsActive() && own.name > plugin.name);
    });
    const int row = static_cast<int>(place - plugins.begin());
    beginInsertRows({}, row, row);
    plugins.insert(place, plugin);
    endInsertRows();
    return true;
}

void CVstPluginsModel::RemoveAt(int row)
{
    if (row < 0 || row >= rowCount())
        return;
    beginRemoveRows({}, row, row);
    plugins.erase(plugins.begin() + row);
    endRemoveRows();
}

int CVstPluginsModel::rowCount(const QModelIndex& parent) const
{
    // The rows of a list have no children, so a valid parent has none.
    return parent.isValid() ? 0 : static_cast<int>(plugins.size());
}

QVariant CVstPluginsModel::data(const QModelIndex& index, int role) const
{
    if (index.row() < 0 || index.row() >= rowCount() || (role != Qt::DisplayRole && role != Qt::ToolTipRole))
        return {};
    const VstPlugin& plugin = plugins[index.row()];
    return QString::fromStdString(role == Qt::DisplayRole ? plugin.name : plugin.path);
}

} // namespace vx
