#include "Framework/FormCheck.h"

#include "Framework/GuiTest.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/Dialogs/Symbols/TextStylesLibDialog.h"
#include "UI/Dialogs/Symbols/TextStylesNewDlg.h"

namespace {

using namespace vx;

TEST_F(GuiTest, EveryFormIsWhole)
{
    const CETextStyleMgr styles;
    CheckForms("UI",
               {
                   {"CTextStylesDlg", [&] { return std::make_unique<CTextStylesDlg>(styles); }},
                   {"CTextStylesLibDialog", [&] { return std::make_unique<CTextStylesLibDialog>(styles.styles); }},
                   {"CTextStylesNewDlg", [] { return std::make_unique<CTextStylesNewDlg>(); }},
               });
}

} // namespace
