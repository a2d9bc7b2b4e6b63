/*
 * Shows the current and next entries in a tool window, and turns its button, the space key and
 * mouse drags into actions. Play creates the form before it registers as the jukebox's listener,
 * because the notices write straight into the form's fields. Cancel unregisters before it destroys
 * the window, for the same reason, and then posts the Jukebox command.
 */
#include "UI/Jukebox/JukeboxFloating.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CJukeboxFloating.h"

#include <QKeyEvent>

namespace vx {

namespace {

constexpr TextId PauseJukebox = 24615;
constexpr TextId ResumeJukebox = 57355;

void ShowEntry(QLineEdit& field, size_t index)
{
    const CJukebox& jukebox = GetJukebox();
    // Dashes stand for no piece, be it the playlist's length from a stopped jukebox or SIZE_MAX
    // from OnInitDialog.
    field.setText(index < jukebox.playlist.size() ? jukebox.GetEntryName(index).ToQString() : QStringLiteral("----"));
    // Shows the start of a name that is longer than the field.
    field.setCursorPosition(0);
}

bool IsSpaceKey(const QEvent* event) { return static_cast<const QKeyEvent*>(event)->key() == Qt::Key_Space; }

} // namespace

CJukeboxFloating::CJukeboxFloating()
{
    SetSizePolicy(Size::AtLeast, Size::Fixed);
    SetForm<Ui::CJukeboxFloating>(*this, [this](Ui::CJukeboxFloating& made) {
        form = &made;
        form->pause->window()->setWindowFlag(Qt::Tool);
        connect(form->pause, &QPushButton::clicked, this, &CJukeboxFloating::OnPauseResume);
    });
}

void CJukeboxFloating::OnInitDialog()
{
    CDialog::OnInitDialog();
    RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseMove});
    TakeSpaceKey();
    for (QLineEdit* field : {form->current, form->next})
        ShowEntry(*field, SIZE_MAX);
}

void CJukeboxFloating::Play()
{
    if (!CreateForm())
        return;
    ShowWindow(show::Show);
    widget->activateWindow(); // a tool window does not get the keys by itself
    GetJukebox().AddListenerAndPlay(this);
}

void CJukeboxFloating::Cancel()
{
    GetJukebox().RemoveListenerAndStop();
    CDialog::Cancel();
    DestroyWindow();
    GetAcceleratorManager().PostCommand(commands::Jukebox);
}

// What the jukebox tells

void CJukeboxFloating::OnCurrentChanged()
{
    ShowEntry(*form->current, GetJukebox().GetCurrentIndex());
    ShowEntry(*form->next, GetJukebox().GetNextIndex());
}

void CJukeboxFloating::OnLoadStarted()
{
    form->loadingStatic->show();
    widget->repaint(); // no event is handled while a file is read
}

void CJukeboxFloating::OnLoadFinished() { form->loadingStatic->hide(); }

// What the user does

void CJukeboxFloating::OnPauseResume()
{
    // The text offers the opposite of the new state. Once the list is over, TogglePause returns
    // false and the button keeps its pause text.
    form->pause->setText(StringTableText(GetJukebox().TogglePause() ? ResumeJukebox : PauseJukebox).ToQString());
}

/// Wherever the focus is, the space bar presses no button and does not play the active document.
void CJukeboxFloating::TakeSpaceKey()
{
    auto* filter = new LambdaEventFilter(widget);
    // Accepting ShortcutOverride makes Qt deliver the space as an ordinary key press rather than
    // trigger a shortcut; the second handler then receives it.
    filter->SetHandler(QEvent::ShortcutOverride, [](QObject*, QEvent* event) {
        if (IsSpaceKey(event))
            event->accept();
        return IsSpaceKey(event);
    });
    filter->SetHandler(QEvent::KeyPress, [this](QObject*, QEvent* event) {
        // Repeats from a held key are swallowed too, but do not toggle, so holding the bar down
        // pauses once.
        if (IsSpaceKey(event) && !static_cast<QKeyEvent*>(event)->isAutoRepeat())
            OnPauseResume();
        return IsSpaceKey(event);
    });
    widget->installEventFilter(filter);
    // A filter sees the events of the object it is installed on, not those of its children, so
    // each child needs it as well.
    for (QWidget* child : widget->findChildren<QWidget*>())
        child->installEventFilter(filter);
}

void CJukeboxFloating::OnLeftButtonDown(uint32_t, CPoint point) { grip = point; }

void CJukeboxFloating::OnLeftButtonUp(uint32_t, CPoint) { grip.reset(); }

void CJukeboxFloating::OnMouseMove(uint32_t, CPoint point)
{
    // The point is relative to the window, so grip stays as it is: held at (10, 10) with the
    // pointer at (15, 12), the window moves by (5, 2) and the pointer is over (10, 10) again.
    if (grip)
        widget->move(widget->pos() + QPoint(point.x - grip->x, point.y - grip->y));
}

} // namespace vx
