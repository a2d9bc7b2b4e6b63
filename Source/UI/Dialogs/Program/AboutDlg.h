#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <memory>

class QSound;

namespace vx {

/// Shows the program's name, version and maker, with a short sound.
class CAboutDlg : public CDialog
{
    VX_CLASS(CAboutDlg, CDialog)

public:
    explicit CAboutDlg(bool closesByItself, CWnd* parentWindow = nullptr);
    ~CAboutDlg() override;

    void OnInitDialog() override;
    void OnTimer(uint32_t id) override;

private:
    const bool closesByItself;
    std::unique_ptr<QSound> sound;
};

} // namespace vx
