/*
 * Steps a dialog through the lines, pages and parts of a score while the score window follows. A
 * derived dialog calls AddNavigation once its grid exists; a click then asks CanLeaveCurrent,
 * moves the shared context, invalidates the views, and calls OnCurrentChanged and
 * EnableNavigation, in this order. The derived class reports its edits in m_bChangesPending and
 * carries them out in ApplyChanges. After an edit of the score it calls ShowEditedLine, which
 * holds on to a bar rather than to a line.
 */
#include "UI/Dialogs/Layout/EMFPrevNextDialog.h"

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Resources/ResourceTables.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/System.h"
#include "UI/ScoreView/ScoreContext.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QPushButton>

#include <utility>

namespace vx {

CEMFPrevNextDialog::CEMFPrevNextDialog(ScoreContext& context) : context(context) { context.frameDialogOpen = true; }

CEMFPrevNextDialog::~CEMFPrevNextDialog()
{
    context.frameDialogOpen = false;
    context.InvalidateViews();
}

void CEMFPrevNextDialog::AddNavigation(QGridLayout& place)
{
    using Stride = ScoreContext::Stride;
    struct Step
    {
        const char* name;
        QString text;
        Stride stride;
        bool forward;
    };
    const Step steps[] = {
        {"btnPrevPart", tr("<< Prev Part"), Stride::Part, false},
        {"btnPrevPage", tr("<< Prev Page"), Stride::Page, false},
        {"btnPrevSystem", tr("<< Prev System"), Stride::Line, false},
        {"btnNextPart", tr("Next Part >>"), Stride::Part, true},
        {"btnNextPage", tr("Next Page >>"), Stride::Page, true},
        {"btnNextSystem", tr("Next System >>"), Stride::Line, true},
    };
    constexpr int ButtonsInRow = 3;
    enableButtons.clear();
    // The box of OK and Cancel was there before, but Tab comes to it last.
    QWidget* last = place.parentWidget()->window()->findChild<QDialogButtonBox*>();
    // Goes back from the button box to the nearest widget that Tab stops at. The new buttons are
    // chained behind it, which places them before OK and Cancel.
    while ((last->focusPolicy() & Qt::TabFocus) == 0)
        last = last->previousInFocusChain();
    for (const Step& step : steps) {
        auto* button = new QPushButton(step.text);
        button->setObjectName(QLatin1String(step.name));
        button->setAutoDefault(false);
        // The direction serves as the row, 0 or 1. The count before adding gives the column: the
        // fourth button finds three, and 3 % 3 starts again at 0. This needs a grid that was
        // empty.
        place.addWidget(button, step.forward, place.count() % ButtonsInRow);
        enableButtons.push_back([=] { button->setEnabled(context.CanGo(step.stride, step.forward)); });
        connect(button, &QPushButton::clicked, this, [this, step] {
            if (!CanLeaveCurrent())
                return;
            if (step.stride == Stride::Line)
                StepToLine(step.forward);
            else
                context.Go(step.stride, step.forward);
            context.InvalidateViews();
            OnCurrentChanged();
            EnableNavigation();
        });
        QWidget::setTabOrder(std::exchange(last, button), button);
    }
}

void CEMFPrevNextDialog::EnableNavigation()
{
    for (const auto& enable : enableButtons)
        enable();
}

void CEMFPrevNextDialog::StepToLine(bool forward) { context.Go(ScoreContext::Stride::Line, forward); }

bool CEMFPrevNextDialog::CanLeaveCurrent()
{
    enum Habit
    {
        Ask,
        Apply,
        Discard
    };
    constexpr TextId ChangesWereMade = 112, DoNotAskAgain = 30, ApplyText = 24634, DiscardText = 24650,
                     CancelText = 24603;
    if (!m_bChangesPending)
        return true;
    int32_t habit = ProgramSettings().GetPageInt(app_setting::ChangesOnPreviousOrNext);
    if (habit == Ask) {
        bool always = false;
        const int reply =
            CCheckedMessageBox::RunWithButtonIds(CCheckedMessageBox::ProductTitle, ChangesWereMade, DoNotAskAgain,
                                                 {ApplyText, DiscardText, CancelText}, box::Question, always);
        // Cancel returns before anything is stored, so a ticked box does not count then.
        if (reply == answer::Cancel)
            return false;
        habit = reply == answer::Yes ? Apply : Discard;
        if (always)
            ProgramSettings().SetPageInt(app_setting::ChangesOnPreviousOrNext, habit);
    }
    // Discarding leaves m_bChangesPending as it is; the OnCurrentChanged that follows a step has
    // to reset it.
    return habit != Apply || ApplyChanges();
}

void CEMFPrevNextDialog::ShowEditedLine(const CSystem& bar)
{
    // The layout is refreshed before the search, since the bar may have moved to another line.
    context.RefreshIfChanged();
    context.GoToLine(*bar.GetPart().FindSystemLineOfBar(bar));
    context.NotifyViews();
    OnCurrentChanged();
    EnableNavigation();
}

void CEMFPrevNextDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    context.InvalidateViews();
    OnCurrentChanged();
    EnableNavigation();
}

} // namespace vx
