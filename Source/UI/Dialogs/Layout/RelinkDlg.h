#pragma once

#include "UI/Dialogs/Layout/EMFPrevNextDialog.h"

namespace Ui {
class CRelinkDlg;
}

namespace vx {

/// Says which staves of the part the music of a line belongs to, where recognition has guessed wrong. It also merges
/// two lines that are one system on the page.
class CRelinkDlg : public CEMFPrevNextDialog
{
    VX_CLASS(CRelinkDlg, CEMFPrevNextDialog)

public:
    explicit CRelinkDlg(ScoreContext& context);

    void OnOK() override;

private:
    void OnCurrentChanged() override;
    void StepToLine(bool forward) override;
    bool ApplyChanges() override;

    Ui::CRelinkDlg* form = nullptr;
};

} // namespace vx
