#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks what is to become of the pages that were scanned.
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

/// Asks the user, since it takes long to scan them again.
bool MayDiscardScannedPages(size_t count);

} // namespace vx
