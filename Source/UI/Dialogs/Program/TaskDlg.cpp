/*
 * Fills a frameless window with large buttons, ties each to a command through one table, and ends
 * the window once a command has been triggered. The dialog filters the events of the window and of
 * its buttons: hover and focus on a button change the information line, and a modal dialog that
 * blocks the window makes it hide. A pointer shared within these functions holds the window from
 * its initialisation on, so that CloseTaskWindow can end it for callers who have no access to it.
 */
#include "UI/Dialogs/Program/TaskDlg.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "UI/Theme/StyleSheets.h"
#include "UI/Theme/Theme.h"
#include "forms/ui_CTaskDlg.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>

namespace vx {

namespace {

constexpr int LargePictures = 2;
constexpr ImageId TaskCloseNormal = 64245;
constexpr ImageId TaskClosePressed = 64246;
constexpr ImageId TaskCloseHover = 64247;

struct TaskButton
{
    CVXToolBtn* Ui_CTaskDlg::*button;
    CommandId command;
    TextId description;
};

// PrepareForm takes everything that differs between the buttons from here, so another button needs
// only its row and its place in the form.
constexpr TaskButton TaskButtons[] = {
    {&Ui::CTaskDlg::btnOpenRecent, commands::OpenLastScore, 63534},
    {&Ui::CTaskDlg::btnScanMusic, commands::Scan, 63531},
    {&Ui::CTaskDlg::btnBrowseFiles, commands::BrowseForScore, 63535},
    {&Ui::CTaskDlg::btnRecognition, commands::Recognition, 63532},
    {&Ui::CTaskDlg::btnImageEditor, commands::OpenImage, 63533},
    {&Ui::CTaskDlg::btnNewScore, commands::New, 63536},
    {&Ui::CTaskDlg::btnViewMidi, commands::ImportMidiFile, 63538},
};

CTaskDlg* CurrentTaskWindow = nullptr;

QString MakeTaskInfoText()
{
    // Without such an action the sentence ends before the key.
    const QAction* action = GetAcceleratorManager().FindAction(commands::TaskWindow);
    return QCoreApplication::translate("CTaskDlg", "Open at any time with ") +
           (action != nullptr ? action->shortcut().toString(QKeySequence::NativeText) : QString());
}

/// The command that the user has chosen opens a dialog. It belongs over the main window, where it stands in the middle.
void MakeRoomForDialog(QWidget& taskWindow)
{
    taskWindow.hide();
    QWindow* dialog = QGuiApplication::modalWindow();
    // Only a dialog that hangs on the task window is given to the parent; one with another owner
    // keeps it. The task window must have a parent widget here.
    if (dialog != nullptr && dialog->transientParent() == taskWindow.windowHandle())
        dialog->setTransientParent(taskWindow.parentWidget()->windowHandle());
}

bool IsEnter(const QKeyEvent& key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

} // namespace

CTaskDlg::CTaskDlg()
{
    SetForm<Ui::CTaskDlg>(*this, [this](Ui::CTaskDlg& form) { PrepareForm(form); });
    SetSizePolicy(Size::Fixed, Size::Fixed);
}

CTaskDlg::~CTaskDlg()
{
    // Another window may have taken the pointer since, and that one must stay registered.
    if (CurrentTaskWindow == this)
        CurrentTaskWindow = nullptr;
}

void CTaskDlg::PrepareForm(Ui::CTaskDlg& form)
{
    const CTheme& theme = GetCurrentTheme();
    QWidget& window = *form.label->window();
    window.setWindowFlag(Qt::FramelessWindowHint);
    // The window is no CVXToolBtn, which is how eventFilter tells its events from those of the
    // buttons.
    window.installEventFilter(this);
    window.setStyleSheet(
        QStringLiteral("#CTaskDlg { border: 3px solid %1; } #line { color: %2; } #labelInfo { color: %3; }")
            .arg(theme.GetColor(ThemeColorRole::Base).name(), theme.GetColor(ThemeColorRole::ButtonBorder).name(),
                 theme.GetColor(ThemeColorRole::Text).name()));
    form.titleBarBackgroundWidget->load(QStringLiteral(":/icons/task_window/TaskWindowTitleBar.svg"));
    form.btnClose->setStyleSheet(
        MakeToolButtonImageStyleSheet(TaskCloseNormal, TaskClosePressed, TaskCloseHover, TaskCloseHover));
    connect(form.btnClose, &QToolButton::clicked, this, &CTaskDlg::Cancel);

    infoLine = form.labelInfo;
    infoText = MakeTaskInfoText();
    infoLine->setText(infoText);

    for (const TaskButton& task : TaskButtons) {
        CVXToolBtn& button = *(form.*task.button);
        button.SetImageVariant(LargePictures);
        button.SetCommand(int(task.command));
        button.setAccessibleDescription(ResourceText(task.description));
        button.installEventFilter(this);
        // By a click or by its key. The command has run by then.
        connect(&button, &QToolButton::triggered, this, [this] { EndWithResult(0); });
    }
    // The button for files opens scores only, and has another key than the one that everybody knows.
    if (QAction* open = GetAcceleratorManager().FindAction(commands::Open)) {
        // The shortcut of an action works in a window only when something in that window holds the
        // action.
        window.addAction(open);
        connect(open, &QAction::triggered, this, [this] { EndWithResult(0); });
    }
}

void CTaskDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    CurrentTaskWindow = this;
}

bool CTaskDlg::eventFilter(QObject* watched, QEvent* event)
{
    auto* button = qobject_cast<CVXToolBtn*>(watched);
    if (button == nullptr) {
        if (event->type() == QEvent::WindowBlocked)
            MakeRoomForDialog(*static_cast<QWidget*>(watched));
        return false;
    }
    if (event->type() == QEvent::HoverEnter || event->type() == QEvent::FocusIn)
        infoLine->setText(button->accessibleDescription());
    else if (event->type() == QEvent::HoverLeave || event->type() == QEvent::FocusOut)
        infoLine->setText(infoText);
    else if (event->type() == QEvent::KeyPress && IsEnter(static_cast<const QKeyEvent&>(*event)))
        button->click();
    else
        return false;
    // Enter is used up here, so the press does not go on to the dialog as well. Hover and focus
    // events still reach the button, which needs them for its own drawing.
    return event->type() == QEvent::KeyPress;
}

void CloseTaskWindow()
{
    // The pointer is emptied before Cancel runs, so a second call while the window is closing does
    // nothing.
    if (CTaskDlg* open = std::exchange(CurrentTaskWindow, nullptr))
        open->Cancel();
}

} // namespace vx
