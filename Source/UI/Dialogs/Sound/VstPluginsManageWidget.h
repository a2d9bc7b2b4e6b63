#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/NativeSounds/VstPluginsModel.h"
#include "UI/Dialogs/Sound/PlaybackSetupWidget.h"

class QListView;
class QListWidget;

namespace vx {

/// The library of instrument plug-ins. Its current row is the one that will play.
class CVstPluginsManageWidget : public QWidget, public IPlaybackSetupWidget
{
public:
    CVstPluginsManageWidget();

    void Load() override;
    void Store() override;

private:
    void OnAdd();
    void OnReset();
    void SelectActivePlugin();

    CVstPluginsModel library{PluginLibraryProperty};
    CVstPluginsModel selected{SelectedPluginsProperty};
    QListView* view = nullptr;
};

/// Edits the list of selected plug-ins itself. The topmost one will play.
class CVstPlaybackSetupDialog : public CDialog
{
public:
    CVstPlaybackSetupDialog();

    void OnOK() override;

private:
    void ShowPlugins(const std::vector<VstPlugin>& plugins);
    void OnAdd();
    void OnChange();

    QListWidget* list = nullptr;
};

} // namespace vx
