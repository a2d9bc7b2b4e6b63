#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <QRect>

namespace Ui {
class CDialogUndoRedo;
}

namespace vx {

class CUndoHistory;

/// The list that drops down from the undo and redo buttons. A click outside it chooses nothing.
class CDialogUndoRedo : public CDialog
{
    VX_CLASS(CDialogUndoRedo, CDialog)

public:
    CDialogUndoRedo(const CUndoHistory& history, bool ofRedo);

    /// Shows it below a rectangle of the screen. Returns how many steps the user has chosen, or 0.
    int ChooseStepsBelow(const QRect& button);

    void OnInitDialog() override;

private:
    void PlaceBelow(const QRect& button);
    void ShowCount(int steps);
    QString DescribeSteps(int steps) const;

    const CUndoHistory& history;
    const bool ofRedo;
    Ui::CDialogUndoRedo* form = nullptr;
    int chosenSteps = 0;
};

} // namespace vx
