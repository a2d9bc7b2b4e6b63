#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <vector>

namespace Ui {
class CDialogPropertiesManager;
}

namespace vx {

class PropertyMap;
class PropertyPageWidget;

/// The dialog in which the user edits settings, page by page. It works on copies of them until OK.
class CDialogPropertiesManager : public CDialog
{
    VX_CLASS(CDialogPropertiesManager, CDialog)

public:
    /// See IPropertiesOwner::ShowPropertiesDialog. The settings must outlive the dialog.
    CDialogPropertiesManager(PropertyMap& settings, bool defaultsFromProfile, uint32_t firstPage = 0);

    void OnInitDialog() override;
    void OnOK() override;

private:
    void FillPages(Ui::CDialogPropertiesManager& form);
    void Apply();
    void RestoreDefaults();
    void RunCommand(uint32_t command);

    PropertyMap& settings;
    const bool defaultsFromProfile;
    const uint32_t firstPage;
    std::vector<PropertyPageWidget*> pages; ///< the window deletes them
};

} // namespace vx
