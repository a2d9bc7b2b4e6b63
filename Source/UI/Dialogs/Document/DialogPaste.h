#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace Ui {
class CDialogPaste;
}

namespace vx {

class ScoreClipboard;

/// Asks how bars are to be pasted. It changes the clipboard's options with each click, so they outlast a Cancel.
class CDialogPaste : public CDialog
{
    VX_CLASS(CDialogPaste, CDialog)

public:
    explicit CDialogPaste(ScoreClipboard& clipboard, CWnd* parentWindow = nullptr);

private:
    void ShowOptions(Ui::CDialogPaste& form) const;
    void TakeOptions(Ui::CDialogPaste& form);

    ScoreClipboard& clipboard;
};

} // namespace vx
