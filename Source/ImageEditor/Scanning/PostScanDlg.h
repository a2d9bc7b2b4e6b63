#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks what is to become of the pages that were scanned. Cancel means that they are dropped.
class CPostScanDlg : public CDialog
{
    VX_CLASS(CPostScanDlg, CDialog)

public:
    // Its other answers
    static constexpr int SaveAndRecognise = answer::Ok;
    static constexpr int OpenInImageEditor = 1024;

    explicit CPostScanDlg(CWnd* parentWindow = nullptr);

private:
    void OnOpenPages() { EndWithResult(OpenInImageEditor); }
};

} // namespace vx
