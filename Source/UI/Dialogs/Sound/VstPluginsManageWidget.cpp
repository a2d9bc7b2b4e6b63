/*
 * Offers two ways to choose the instrument plug-in that plays. The page works on two models, the
 * library that it shows and the selected plug-ins. Load makes the first selected one the current
 * row, and Store puts the current row back among the selected. The dialog edits the selected list
 * directly, keeping each plug-in in a list row and rebuilding the list from the rows on OK. Both
 * add plug-ins through AskForPlugin, which probes the file first.
 */
#include "UI/Dialogs/Sound/VstPluginsManageWidget.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Score/ProgramSettings.h"
#include "forms/ui_CNativePluginsManagerWidget.h"
#include "forms/ui_CVstPlaybackSetupDialog.h"

namespace vx {

namespace {

/// Asks for a file, and offers it to the function if it is an instrument. The user is told of any refusal.
void AskForPlugin(const std::function<bool(const VstPlugin&)>& take)
{
    const CString path = AskOpenFileName(file_type::VstPlugin, file_type::VstPlugin);
    if (path.IsEmpty())
        return;
    // The lambda limits the busy state to the probing, so that it is over before any message is
    // shown.
    const auto probe = [&] {
        const BusyState busy;
        return ProbePluginFile(path.ToStdString());
    };
    // The function is called only with a plug-in that the probe recognised. A failed probe and a
    // refusal by the function lead to the same message.
    if (const std::optional<VstPlugin> plugin = probe(); !plugin || !take(*plugin))
        MessageBoxText(CString(QCoreApplication::translate(
            "CVstPluginsManageWidget",
            "Your selection wasn’t added. Only valid VST instrument plug-ins are accepted.")));
}

// The row is the only place where the dialog keeps a plug-in: the text is its name and the tooltip
// its path. OnOK reads both back, so neither may be altered for display.
void ShowPlugin(QListWidgetItem& item, const VstPlugin& plugin)
{
    item.setText(QString::fromStdString(plugin.name));
    item.setToolTip(QString::fromStdString(plugin.path));
}

} // namespace

CVstPluginsManageWidget::CVstPluginsManageWidget()
{
    Ui::CNativePluginsManagerWidget form;
    form.setupUi(this);
    // The form object ends with the constructor, but its widgets are children of this page and
    // live on. Only the view is needed later.
    view = form.listViewLibrary;
    view->setModel(&library);
    connect(form.btnAdd, &QPushButton::clicked, this, &CVstPluginsManageWidget::OnAdd);
    connect(form.btnRemove, &QPushButton::clicked, this, [this] { library.RemoveAt(view->currentIndex().row()); });
    connect(form.btnReset, &QPushButton::clicked, this, &CVstPluginsManageWidget::OnReset);
}

void CVstPluginsManageWidget::Load()
{
    library.Load();
    selected.Load();
    SelectActivePlugin();
}

void CVstPluginsManageWidget::Store()
{
    // Works on a copy, so the Active flag doesn't get into the library. An entry of the same name
    // is removed first, so that the flagged copy replaces it. Without a current row the selected
    // list is saved as it stands.
    if (const QModelIndex current = view->currentIndex(); current.isValid()) {
        VstPlugin plugin = library.GetPlugins()[current.row()];
        plugin.flags |= VstPlugin::Active;
        selected.RemoveAt(selected.IndexOfName(plugin.name));
        selected.AddPlugin(plugin);
    }
    library.Save();
    selected.Save();
}

void CVstPluginsManageWidget::OnAdd()
{
    // AddPlugin's answer is passed on, so a plug-in that the library refuses brings up the
    // message.
    AskForPlugin([this](const VstPlugin& plugin) { return library.AddPlugin(plugin); });
}

void CVstPluginsManageWidget::OnReset()
{
    library.ResetToDefaults();
    selected.ResetToDefaults();
    SelectActivePlugin();
}

// One that was chosen in the other dialog joins the library. Else the first row would take its place unasked.
void CVstPluginsManageWidget::SelectActivePlugin()
{
    if (selected.GetPlugins().empty())
        return;
    VstPlugin plugin = selected.GetPlugins().front();
    // Drops the Active flag, which belongs to the selected list.
    plugin.flags = VstPlugin::Instrument;
    library.AddPlugin(plugin);
    // The row is looked up by name, so it doesn't matter whether the plug-in was just added or was
    // there before.
    view->setCurrentIndex(library.index(library.IndexOfName(plugin.name)));
}

// The dialog

CVstPlaybackSetupDialog::CVstPlaybackSetupDialog()
{
    SetForm<Ui::CVstPlaybackSetupDialog>(*this, [this](Ui::CVstPlaybackSetupDialog& form) {
        list = form.listWidget;
        ShowPlugins(LoadPluginList(SelectedPluginsProperty));
        connect(form.btnAdd, &QPushButton::clicked, this, &CVstPlaybackSetupDialog::OnAdd);
        connect(form.btnChange, &QPushButton::clicked, this, &CVstPlaybackSetupDialog::OnChange);
        connect(form.btnMoveUp, &QPushButton::clicked, this, MakeMoveRowUpAction(list));
        connect(form.btnMoveDown, &QPushButton::clicked, this, MakeMoveRowDownAction(list));
        connect(form.btnRemove, &QPushButton::clicked, this, MakeDeleteRowAction(list));
        // Only refills the rows. The setting changes on OK, so Cancel keeps the earlier selection.
        connect(form.btnDefaultPlugins, &QPushButton::clicked, this,
                [this] { ShowPlugins(BuildDefaultVstPluginList(PluginLibraryProperty)); });
    });
}

void CVstPlaybackSetupDialog::ShowPlugins(const std::vector<VstPlugin>& plugins)
{
    list->clear();
    // An item made with the list as its parent is appended to it and owned by it.
    for (const VstPlugin& plugin : plugins)
        ShowPlugin(*new QListWidgetItem(list), plugin);
}

void CVstPlaybackSetupDialog::OnAdd()
{
    AskForPlugin([this](const VstPlugin& plugin) {
        ShowPlugin(*new QListWidgetItem(list), plugin);
        // The dialog accepts whatever the probe does, so the same plug-in may be listed twice.
        return true;
    });
}

void CVstPlaybackSetupDialog::OnChange()
{
    // Without a current row there is nothing to replace, and no file is asked for.
    if (QListWidgetItem* item = list->currentItem()) {
        AskForPlugin([item](const VstPlugin& plugin) {
            ShowPlugin(*item, plugin);
            return true;
        });
    }
}

void CVstPlaybackSetupDialog::OnOK()
{
    std::vector<VstPlugin> plugins;
    for (int row = 0; row < list->count(); ++row)
        plugins.push_back(
            {list->item(row)->text().toStdString(), list->item(row)->toolTip().toStdString(), VstPlugin::Instrument});
    // The order of the rows decides what plays: if B was moved above A, B gets Instrument and
    // Active, and A just Instrument. The check keeps front() from being called on an empty list.
    if (!plugins.empty())
        plugins.front().flags |= VstPlugin::Active;
    ProgramSettings().SetString(SelectedPluginsProperty, SerializePluginList(plugins).c_str());
    CDialog::OnOK();
}

} // namespace vx
