/*
 * Runs a dialog's life: its factory makes the form, the members' values go to the controls, the
 * window is sized, and a button ends it with a result. RunModal does all of this and destroys the
 * window afterwards; CreateForm stops once the window is ready. Handlers may delete the dialog at
 * several points, so both watch it with a WndPointer and touch no member once it is gone. The
 * form's own minimum size is kept apart, since the size policy overwrites the window's limits each
 * time.
 */
#include "Framework/Dialogs/Dialog.h"

#include "Framework/Controls/WheelOverFields.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/WinApi/NotImplemented.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/SystemCursors.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

#include <algorithm>
#include <optional>
#include <vector>

namespace vx {

namespace {

// ConnectStandardButtons gives these ids to the buttons of a button box, so that message maps can
// name them.
constexpr std::pair<QDialogButtonBox::StandardButton, int> StandardButtons[] = {
    {QDialogButtonBox::Ok, answer::Ok},         {QDialogButtonBox::Cancel, answer::Cancel},
    {QDialogButtonBox::Abort, answer::Abort},   {QDialogButtonBox::Retry, answer::Retry},
    {QDialogButtonBox::Ignore, answer::Ignore}, {QDialogButtonBox::Yes, answer::Yes},
    {QDialogButtonBox::No, answer::No},         {QDialogButtonBox::Close, answer::Close},
};

/// What a window can have for its contents, on the screen of the window below it.
QSize FindRoomOnScreen(const QWidget& dialog)
{
    // Taken off the available area for the window's frame and title bar: 1920 x 1040 leaves 1904 x
    // 992.
    constexpr QSize Frame(16, 48);
    const QWidget* below = dialog.parentWidget();
    const QScreen* screen = below != nullptr ? below->window()->screen() : nullptr;
    if (screen == nullptr)
        screen = QGuiApplication::primaryScreen();
    return screen->availableSize() - Frame;
}

/// Those that end the dialog.
std::vector<QWidget*> FindEndButtons(const QWidget& dialog)
{
    // A button box is moved as a whole, and laid flat because it goes into a row.
    if (auto* box = dialog.findChild<QDialogButtonBox*>()) {
        box->setOrientation(Qt::Horizontal);
        return {box};
    }
    std::vector<QWidget*> found;
    for (QPushButton* button : dialog.findChildren<QPushButton*>()) {
        const std::optional<ControlID> control = ReadControlId(button);
        const bool isAnswer = control && (control->id == answer::Ok || control->id == answer::Cancel);
        if (isAnswer || button->isDefault())
            found.push_back(button);
    }
    return found;
}

/// For a form that is larger than the screen: its buttons stay in sight, and the rest scrolls.
void ScrollAboveButtons(QWidget& dialog, QSize room)
{
    QLayout* form = dialog.layout();
    if (form == nullptr)
        return dialog.resize(dialog.size().boundedTo(room));
    // Read before the form is taken apart, as the final size is derived from it.
    const QSize whole = dialog.size();
    auto* buttons = new QHBoxLayout;
    buttons->setContentsMargins(form->contentsMargins());
    buttons->addStretch();

    auto* page = new QWidget(&dialog); // in the same window, so that Tab keeps its way
    // setLayout takes the layout and its widgets away from the dialog, which can then be given a
    // new one below.
    page->setLayout(form);
    // Adding a button to this row takes it out of the form's layout, so it no longer scrolls with
    // the page.
    for (QWidget* button : FindEndButtons(*page))
        buttons->addWidget(button);
    auto* scroller = new QScrollArea(&dialog);
    scroller->setFrameShape(QFrame::NoFrame);
    scroller->setFocusPolicy(Qt::NoFocus);
    scroller->setWidgetResizable(true);
    scroller->setWidget(page);
    LetWheelPassFields(*page);
    auto* layout = new QVBoxLayout(&dialog);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(scroller);
    layout->addLayout(buttons);
    const int scrollBar = scroller->verticalScrollBar()->sizeHint().width();
    // The old minimum could keep the window larger than the room. For a form of 600 x 900, a
    // scroll bar of 16 and a room of 1000 x 700, the result is 616 x 700.
    dialog.setMinimumSize(0, 0);
    dialog.resize((whole + QSize(scrollBar, scrollBar)).boundedTo(room));
}

/// Commands of the program, as against those of a dialog's own controls.
bool IsProgramCommand(uint32_t id) { return (id & 0x8000) != 0 && id < 0xF000; }

} // namespace

CDialog::CDialog(CWnd* parentWindow) { parent = parentWindow; }

CDialog::~CDialog()
{
    if (widget)
        widget->hide();
    DestroyWindow();
}

int CDialog::RunModal()
{
    if (!formFactory) {
        ShowNotImplementedWarning();
        return answer::Cancel;
    }
    ReleaseMouseCapture();
    // OnInitDialog or a handler that runs during exec may delete this object; the checks of alive
    // guard each use of a member after them.
    const WndPointer alive(this);
    result = answer::Cancel;
    ended = false;
    if (!widget && !CreateForm())
        return answer::Cancel;
    // OnInitDialog may have ended the dialog already; exec would then show it again.
    if (alive && widget && !ended)
        qobject_cast<QDialog*>(widget)->exec();
    if (!alive)
        return answer::Cancel;
    // Remembered before DestroyWindow lets go of it. The QPointer turns null if the widget is
    // deleted on the way, and deleting null does nothing.
    const QPointer<QWidget> form = ownsWidget ? widget : nullptr;
    DestroyWindow();
    delete form; // Its timers and delegates may know this dialog, which the caller is about to end.
    return result;
}

bool CDialog::CreateForm(CWnd* newParent)
{
    DestroyWindow();
    if (newParent != nullptr)
        parent = newParent;
    const WndPointer over = parent ? parent : WndPointer(GetMainWindow());
    std::unique_ptr<VXQtDialog> form = formFactory ? formFactory(over ? over->GetWidget() : nullptr) : nullptr;
    if (!form)
        return false;
    // The main window only stands in as the window below; parent stays what the caller gave, even
    // null.
    const WndPointer knownParent = parent;
    AttachWidget(form.release());
    ownsWidget = true;
    parent = knownParent;
    ended = false;
    // Read before ApplySizePolicy changes the minimum for the first time.
    formMinimum = widget->minimumSize();

    ApplyCursor(LoadCursorById(system_cursor::Arrow));
    RouteQtEvents({QEvent::Close, QEvent::Paint, QEvent::WindowActivate, QEvent::WindowDeactivate});
    ConnectStandardButtons();
    OnWidgetAttached();
    if (CWinApp* application = GetApplication())
        application->OnIdle(0);

    const WndPointer alive(this);
    OnInitDialog();
    // Sized last, when OnInitDialog has filled the controls and their size hints are known.
    if (alive)
        ApplySizePolicy();
    return alive && widget;
}

void CDialog::OnInitDialog() { ExchangeDialogData(false); }

void CDialog::ConnectStandardButtons()
{
    if (const auto* box = widget->findChild<QDialogButtonBox*>())
        for (const auto& [button, id] : StandardButtons)
            if (QPushButton* found = box->button(button))
                AssignControlId(found, id);

    const auto onClick = [this](int id, void (CDialog::*function)()) {
        // With a HandlerInfo this asks for a handler. The base class is named so that the question
        // stays with this dialog and does not go on to parent or application.
        if (HandlerInfo own; CWnd::RouteCommand(id, RunCommand, {}, &own))
            return; // the dialog's message map answers this button
        const QWidget* button = FindChildByControlId(widget, {id, tag::PushButton});
        if (const auto* push = qobject_cast<const QAbstractButton*>(button))
            connect(push, &QAbstractButton::clicked, this, function);
    };
    // The pointers are to virtual functions, so the overrides of a derived class are called.
    onClick(answer::Ok, &CDialog::OnOK);
    onClick(answer::Cancel, &CDialog::Cancel);
    onClick(answer::Close, &CDialog::OnClose);
}

// Ending it

void CDialog::OnOK()
{
    // A refused value makes this false, and the dialog stays open.
    if (ExchangeDialogData(true))
        EndWithResult(answer::Ok);
}

void CDialog::Cancel() { EndWithResult(answer::Cancel); }
void CDialog::OnClose() { Cancel(); }

void CDialog::EndWithResult(int newResult)
{
    // Stored before done(), since RunModal returns this member and not the value of exec().
    result = newResult;
    ended = true;
    auto* dialog = qobject_cast<QDialog*>(widget);
    if (dialog == nullptr)
        return;
    // A modeless form may be shown again, so its buttons keep their signals.
    if (dialog->isModal()) // The second click of a double click may be on its way.
        for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
            button->blockSignals(true);
    dialog->done(newResult);
}

// Its size

void CDialog::SetSizePolicy(Size width, Size height)
{
    widthPolicy = width;
    heightPolicy = height;
}

void CDialog::ApplySizePolicy()
{
    if (!widget)
        return;
    // Undoes the limits of an earlier call, which would otherwise hold adjustSize to the old size.
    widget->setMinimumSize(formMinimum);
    widget->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    widget->adjustSize();
    // On a small screen Qt makes it narrower than it asked for, but gives texts that wrap no more lines.
    widget->resize(widget->width(), std::max(widget->height(), widget->heightForWidth(widget->width())));

    const QSize room = FindRoomOnScreen(*widget);
    widget->resize(widget->size().boundedTo(room)); // no less than its contents need
    if (widget->width() > room.width() || widget->height() > room.height())
        return ScrollAboveButtons(*widget, room);

    const QSize size = widget->size();
    const auto least = [](Size policy, int extent) {
        return policy == Size::Fixed || policy == Size::AtLeast ? extent : 0;
    };
    const auto most = [](Size policy, int extent) {
        return policy == Size::Fixed || policy == Size::AtMost ? extent : QWIDGETSIZE_MAX;
    };
    // With a width of Fixed and a height of AtLeast, a window of 400 x 300 gets the minimum 400 x
    // 300 and a maximum width of 400, with no limit on height. No policy goes below the form's own
    // minimum.
    widget->setMinimumSize(
        QSize(least(widthPolicy, size.width()), least(heightPolicy, size.height())).expandedTo(formMinimum));
    widget->setMaximumSize(most(widthPolicy, size.width()), most(heightPolicy, size.height()));
}

bool CDialog::RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info)
{
    if (CWnd::RouteCommand(id, code, extra, info))
        return true;
    // Ids of the dialog's own controls stop here, or a parent using the same number would answer
    // them.
    if ((code != RunCommand && code != UpdateCommand) || !IsProgramCommand(id))
        return false;
    CWinApp* application = GetApplication();
    return (parent && parent->RouteCommand(id, code, extra, info)) ||
           (application != nullptr && application->RouteCommand(id, code, extra, info));
}

} // namespace vx
