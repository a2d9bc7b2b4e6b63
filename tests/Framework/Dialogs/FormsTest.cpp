/*
 * Hands CheckForms a name and a maker function for each of three framework dialogs, so that each
 * dialog is built only when its turn comes.
 */
#include "Framework/FormCheck.h"

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Dialogs/DialogPropertiesManager.h"
#include "Framework/Dialogs/ProgressDlg.h"
#include "Framework/GuiTest.h"
#include "Framework/IO/PropertyMap.h"

namespace {

using namespace vx;

TEST_F(GuiTest, EveryFormIsWhole)
{
    // Must outlive the check, because the second maker captures it by reference.
    PropertyMap settings(false);
    CheckForms(
        "Framework",
        {{"CCheckedMessageBox", [] { return std::make_unique<CCheckedMessageBox>(); }},
         {"CDialogPropertiesManager", [&] { return std::make_unique<CDialogPropertiesManager>(settings, false); }},
         {"CProgressDlg", [] { return std::make_unique<CProgressDlg>(std::make_shared<ProgressState>()); }}});
}

} // namespace
