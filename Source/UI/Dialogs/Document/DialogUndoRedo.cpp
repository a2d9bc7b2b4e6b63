/*
 * Shows the steps of an undo or redo history in a popup and reports how many of them the user
 * picks. ChooseStepsBelow creates the form, places it and runs it modally; form is null until that
 * creation. The list drives the rest through two signals: Highlighted refreshes the caption,
 * Chosen stores the number and ends the dialog. The history is held by reference, so it must
 * outlive the dialog.
 */
#include "UI/Dialogs/Document/DialogUndoRedo.h"

#include "Framework/Core/StringTable.h"
#include "Score/Operations/UndoHistory.h"
#include "forms/ui_CDialogUndoRedo.h"

#include <QScreen>

#include <algorithm>

namespace vx {

namespace {

constexpr TextId UndoSeveral = 61600;
constexpr TextId RedoSeveral = 61601;
constexpr TextId UndoOne = 61602;
constexpr TextId RedoOne = 61603;

} // namespace

CDialogUndoRedo::CDialogUndoRedo(const CUndoHistory& history, bool ofRedo) : history(history), ofRedo(ofRedo)
{
    SetForm<Ui::CDialogUndoRedo>(*this, [this](Ui::CDialogUndoRedo& made) {
        form = &made;
        form->listWidget->window()->setWindowFlags(Qt::Popup);
        connect(form->listWidget, &CMenuListBox::Highlighted, this, &CDialogUndoRedo::ShowCount);
        connect(form->listWidget, &CMenuListBox::Chosen, this, [this](int steps) {
            chosenSteps = steps;
            EndWithResult(answer::Ok);
        });
    });
}

void CDialogUndoRedo::OnInitDialog()
{
    CDialog::OnInitDialog();
    for (const TextId name : history.GetNames(ofRedo))
        form->listWidget->addItem(StringTableText(name).ToQString());
    // Has to follow the filling, because Highlight limits its argument to the number of rows. Its
    // signal also writes the first caption.
    form->listWidget->Highlight(1);
    form->listWidget->setFocus();
}

int CDialogUndoRedo::ChooseStepsBelow(const QRect& button)
{
    if (!CreateForm())
        return 0;
    PlaceBelow(button);
    // Chosen can also deliver 0, when the button is released above the list, so even Ok may mean
    // no steps.
    return RunModal() == answer::Ok ? chosenSteps : 0;
}

void CDialogUndoRedo::PlaceBelow(const QRect& button)
{
    constexpr int LeastWidth = 200;
    constexpr int MostRows = 30;
    const CMenuListBox& list = *form->listWidget;
    const int rowHeight = list.sizeHintForRow(0);
    // Leaves one row height to spare: 50 steps give 31 row heights, 3 steps give 4.
    const int listHeight = rowHeight * (std::min(list.count(), MostRows) + 1);
    QWidget& window = *GetWidget();
    // The caption changes with the highlight, so the width is measured with the largest number it
    // can show.
    const int widestCaption = window.fontMetrics().horizontalAdvance(DescribeSteps(list.count()));
    window.resize(std::max(LeastWidth, std::max(list.sizeHintForColumn(0), widestCaption) + 2 * rowHeight),
                  listHeight + 2 * form->label->sizeHint().height());

    const QRect screen = window.screen()->availableGeometry();
    window.move(std::min(button.left(), screen.right() - window.width()),
                std::min(button.bottom() + 1, screen.bottom() - window.height()));
}

void CDialogUndoRedo::ShowCount(int steps) { form->label->setText(DescribeSteps(steps)); }

QString CDialogUndoRedo::DescribeSteps(int steps) const
{
    CString text;
    if (steps == 1)
        text = StringTableText(ofRedo ? RedoOne : UndoOne);
    else if (steps > 1)
        text.Format(StringTableText(ofRedo ? RedoSeveral : UndoSeveral), steps);
    return text.ToQString();
}

} // namespace vx
