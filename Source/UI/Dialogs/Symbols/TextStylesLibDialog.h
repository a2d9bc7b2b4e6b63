#pragma once

#include "Framework/Controls/ListBox.h"
#include "Framework/Dialogs/Dialog.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <vector>

namespace vx {

/// Shows a copy of the library's styles, to choose some of them and to remove others.
class CTextStylesLibDialog : public CDialog
{
    VX_CLASS(CTextStylesLibDialog, CDialog)

public:
    explicit CTextStylesLibDialog(const std::vector<tagETextStyle>& libraryStyles, CWnd* parentWindow = nullptr);

    std::vector<tagETextStyle> styles; ///< Without those that the user has removed.
    std::vector<tagETextStyle> chosen;

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnInitDialog() override;
    void OnOK() override;

private:
    void RemoveSelected();

    CListBox list;
};

} // namespace vx
