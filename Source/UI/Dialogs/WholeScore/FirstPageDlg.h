#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Score/Layout/ETextStyleMgr.h"

namespace vx {

/// Edits what stands above the music on the first page of a part.
class CFirstPageDlg : public CDialog
{
    VX_CLASS(CFirstPageDlg, CDialog)

public:
    struct Heading
    {
        CString text;
        bool isShown = false;
        tagETextStyle style;
        bool hasNewStyle = false; ///< The user has changed its font or its colour.
    };

    explicit CFirstPageDlg(CWnd* parentWindow = nullptr);

    Heading title;
    Heading composer;
    CString partName;
    bool beginsWithComposer = false; ///< His name is what is typed into first, not the title.

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
