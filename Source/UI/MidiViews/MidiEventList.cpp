/*
 * Shows the events of one track as an editable table in a form and keeps it in step with the
 * document. The view holds the track, the form and the commands, while the list holds the rows and
 * their editors. Hints from the document refill the rows, move the selection or scroll; selection
 * and scroll position go back to the other views the same way. Rows have to be dropped before the
 * track changes, and an open editor has to be settled before a command touches the events.
 */
#include "UI/MidiViews/MidiEventList.h"

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Dialogs/VXQtFormWidget.h"
#include "Framework/GDI/ColorRef.h"
#include "Framework/Platform/Clipboard.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/PlayHints.h"
#include "Score/ProgramSettings.h"
#include "UI/MidiViews/MidiViewCommands.h"
#include "forms/ui_CMidiEventList.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QScrollArea>

#include <algorithm>
#include <array>
#include <utility>

namespace vx {

namespace {

constexpr ColorRef EventListBackground = 0xF5EBFF; // only under dark texts

struct ColumnHeader
{
    param::Column column;
    QWidget* widget;
    int share = 0; ///< of the width; the frame has one for all values in it
};

// The widgets exist only after setupUi, so this must not be called earlier. The shares add up to
// 23, of which the frame for the values takes 9; the labels inside it have none of their own.
auto ListHeaders(const Ui::CMidiEventList& form)
{
    const std::array headers = {
        ColumnHeader{param::Status, form.labelType, 4}, ColumnHeader{param::Channel, form.labelChannel, 2},
        ColumnHeader{param::Time, form.labelTime, 3},   ColumnHeader{param::Duration, form.labelDuration, 3},
        ColumnHeader{param::Pitch, form.labelPitch, 2}, ColumnHeader{param::Data1, form.frameP, 9},
        ColumnHeader{param::Data2, form.labelP2},       ColumnHeader{param::Data3, form.labelP3},
        ColumnHeader{param::Data4, form.labelP4},       ColumnHeader{param::Data5, form.labelP5},
    };
    // This checks the number of entries, not their order; GetColumnHeader searches by column and
    // does not depend on it.
    static_assert(std::tuple_size_v<decltype(headers)> == param::Count, "each column has a header");
    return headers;
}

/// The keys press a button that the user has reached with them. A click leaves the focus where it is: an editor whose
/// text is no value would take it back from the button, and the space bar plays after a click.
void LetKeysPress(QAbstractButton& button)
{
    const auto isEnter = [](const QKeyEvent& key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; };
    button.setFocusPolicy(Qt::TabFocus);
    auto* keys = new LambdaEventFilter(&button);
    // Accepting this event keeps Qt from running a shortcut with the same key, so the key arrives
    // at the button as a normal press.
    keys->SetHandler(QEvent::ShortcutOverride, [=](QObject*, QEvent* event) {
        const auto& key = static_cast<QKeyEvent&>(*event);
        event->setAccepted(key.key() == Qt::Key_Space || isEnter(key));
        return event->isAccepted();
    });
    // Only the Enter keys need help here. The space bar is passed on, because a Qt button handles
    // it by itself.
    keys->SetHandler(QEvent::KeyPress, [=, &button](QObject*, QEvent* event) {
        const bool presses = isEnter(static_cast<QKeyEvent&>(*event));
        if (presses)
            button.click();
        return presses;
    });
    button.installEventFilter(keys);
}

} // namespace

CMidiEventList::CMidiEventList() : form(std::make_unique<Ui::CMidiEventList>()) {}
// Defined here, where the type of the form is complete, as the unique pointer needs it to delete
// the form.
CMidiEventList::~CMidiEventList() = default;

// The form

int CMidiEventList::OnCreate(CreateRecord& record)
{
    // The page has no parent yet; the scroll area takes ownership of it in setWidget, and the
    // canvas's layout takes the scroll area.
    auto* page = new QWidget;
    form->setupUi(page);
    for (const ColumnHeader& header : ListHeaders(*form))
        form->headerLayout->setStretchFactor(header.widget, header.share);
    AssignControlIds(*page);
    page->setBackgroundRole(QPalette::Window);
    QPalette colours = page->palette();
    // Text darker than its window means a light colour scheme. Under a dark scheme the pale tint
    // would lie beneath light text, so the palette stays as it is.
    if (colours.windowText().color().lightness() < colours.window().color().lightness()) {
        colours.setColor(QPalette::Window, QColorFromColorRef(EventListBackground));
        page->setPalette(colours);
    }

    // A window that is too narrow for the columns scrolls over them.
    auto* scroller = new QScrollArea;
    scroller->setFrameShape(QFrame::NoFrame);
    scroller->setFocusPolicy(Qt::NoFocus);
    // The page grows with the window, and scroll bars appear only when it would fall below its
    // least size.
    scroller->setWidgetResizable(true);
    scroller->setWidget(page);
    auto* layout = new QVBoxLayout(GetCanvas());
    layout->setContentsMargins({});
    layout->addWidget(scroller);

    list.AttachWidget(form->listWidget);
    list.InitAppearance();
    ConnectControls();
    return CMidiFormView::OnCreate(record);
}

void CMidiEventList::ConnectControls()
{
    const auto onClick = [](QAbstractButton* button, auto handler) {
        QObject::connect(button, &QAbstractButton::clicked, handler);
    };
    // The page buttons post the same commands that RegisterCommands binds, so both ways lead
    // through one handler.
    onClick(form->btnLeft, [] { GetAcceleratorManager().PostCommand(commands::PreviousPage); });
    onClick(form->btnRight, [] { GetAcceleratorManager().PostCommand(commands::NextPage); });
    onClick(form->btnNew, [this] { list.InsertEvent(); });
    onClick(form->btnDelete, [this] { OnErase(); });
    onClick(form->btnApply, [this] { list.OnApplyEdit(); });
    onClick(form->btnCancel, [this] { list.OnCancelEdit(); });
    // Covers all buttons that share a parent with the New button, including ones added to the form
    // later.
    for (QAbstractButton* button : form->btnNew->parentWidget()->findChildren<QAbstractButton*>())
        LetKeysPress(*button);

    const std::pair<QCheckBox*, uint16_t> filters[] = {
        {form->checkBoxNotesOn, kinds::NotesOn},      {form->checkBoxNotesOff, kinds::NotesOff},
        {form->checkBoxControl, kinds::Controls},     {form->checkBoxMeta, kinds::MetaEvents},
        {form->checkBoxSysEx, kinds::SystemMessages},
    };
    for (const auto& filter : filters) {
        // Setting the box from code does not emit clicked, so the list is not refilled here; only
        // a click of the user gets that far.
        filter.first->setChecked((list.kindFilter & filter.second) != 0);
        onClick(filter.first, [this, bits = filter.second](bool on) {
            // Each box changes only its own bits, and the other kinds keep their state.
            list.kindFilter = on ? list.kindFilter | bits : list.kindFilter & ~bits;
            list.Refill();
        });
    }
}

void CMidiEventList::OnDestroy()
{
    // The rows go first, while the track they were filled from is still known.
    list.DropRows();
    track = nullptr;
    CMidiFormView::OnDestroy();
}

const QWidget& CMidiEventList::GetColumnHeader(int column) const
{
    // The column must be one of those in ListHeaders, since the result of the search is used
    // without a test.
    const auto headers = ListHeaders(*form);
    return *std::find_if(headers.begin(), headers.end(), [=](const auto& one) { return one.column == column; })->widget;
}

bool CMidiEventList::IsCancelPressed() const { return form->btnCancel->isDown(); }

void CMidiEventList::OnViewActivation(bool activate, CView* activated, CView* deactivated)
{
    CMidiFormView::OnViewActivation(activate, activated, deactivated);
    // The keys move on to the list only if the view's own widget has them; an editor or a button
    // that has the focus keeps it.
    if (activate && widget && widget->hasFocus())
        form->listWidget->setFocus();
}

void CMidiEventList::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    form->listWidget->clearSelection();
    CMidiFormView::OnLeftButtonDown(flags, point);
}

// The track

void CMidiEventList::OnFirstUpdate()
{
    CMidi& midi = *GetMidi();
    midi.SetSnap(midi.GetSnapCommand());
    // A track that was chosen before the first update stays. Otherwise the first music track of
    // part 0 is taken, and failing that the first track of any kind.
    if (track == nullptr)
        track = FindFirstMusicTrack(midi.GetPart(0));
    if (track == nullptr)
        track = midi.GetFirstTrack();
    CMidiFormView::OnFirstUpdate();
    // The window that opens around it still gives the keys to its first button.
    PostTask([this, alive = WndPointer(this)] {
        // The window may have been closed before the task runs, which the guarded pointer tells.
        if (alive)
            form->listWidget->setFocus();
    });
}

// Rows are dropped before the pointer changes, so none of them outlives the track it belongs to in
// this view.
void CMidiEventList::SetTrack(CMidiTrack* newTrack)
{
    list.DropRows();
    track = newTrack;
    Refresh();
}

void CMidiEventList::Refresh()
{
    // While the document is busy nothing is read from it, and a refill that is due stays marked as
    // due.
    if (GetMidiDocument() == nullptr || GetMidiDocument()->IsBusy())
        return;
    // Clearing the mark makes tasks that RefillLater has already posted do nothing.
    isRefillDue = false;
    SetChildFrameTitleSuffix(track != nullptr ? track->GetDisplayName(false) : CString());
    list.Refill();
}

// Several requests end in one refill: each posts a task, but the first to run clears the mark
// through Refresh and the rest find it cleared.
void CMidiEventList::RefillLater()
{
    isRefillDue = true;
    PostTask([this, alive = WndPointer(this)] {
        if (alive && isRefillDue)
            Refresh();
    });
}

// Runs while the removal is only being announced. The rows and the pointer are therefore given up
// at once, but reading the other track waits for a posted task. With no other track to show, the
// window closes.
void CMidiEventList::LeaveTrackFor(CMidiTrack* other)
{
    list.DropRows();
    track = other;
    if (other != nullptr)
        RefillLater();
    else
        CloseFrameLater();
}

void CMidiEventList::OnDocumentUpdate(CView*, int64_t hint, CObject* object)
{
    // Without a track there is no part to compare the hints with, so all of them are ignored.
    if (track == nullptr)
        return;
    CMidiPart& part = track->GetPart();
    switch (hint) {
    case MidiHint::ModelChanged:
        return Refresh();
    case MidiHint::SelectionChanged:
        // Skips the hint that OnListSelectionChanged has just sent out itself; taking it in would
        // set the rows again while the user is selecting them.
        if (!isTellingSelection)
            list.SelectRowsFromModel();
        return;
    case MidiHint::PlayTime:
        if (const auto* time = dynamic_cast<CPlayTimeHint*>(object); time && form->checkBoxScroll->isChecked())
            list.ScrollToTime(time->GetPartPosition(&part));
        return;
    // Times are compared within one part only, so views that show another part do not move this
    // list.
    case MidiHint::ViewScrolled:
        if (const auto* left = dynamic_cast<CSynchronizeHint*>(object); left && left->partIndex == part.GetIndex())
            list.ScrollToTime(left->time);
        return;
    // The removal of other tracks does not concern this view. Its own track is replaced by a
    // neighbour before it disappears.
    case MidiHint::TrackRemoving:
        if (const auto* going = dynamic_cast<CMidiTrackRemoveHint*>(object); going && going->track == track)
            LeaveTrackFor(FindNeighbour(*track));
        return;
    case MidiHint::PartRemoving:
        if (const auto* going = dynamic_cast<CMidiPartRemoveHint*>(object); going && going->part == &part)
            LeaveTrackFor(FindFirstMusicTrack(FindNeighbour(part)));
        return;
    }
}

void CMidiEventList::OnListSelectionChanged()
{
    // The flag is put back when the method is left, by whatever way, so later hints from other
    // views are heeded again.
    const QScopedValueRollback<bool> telling(isTellingSelection, true);
    GetMidiDocument()->UpdateMidiViews({MidiHint::SelectionChanged});
    GetAcceleratorManager().ScheduleUpdate();
}

void CMidiEventList::SynchronizeViews(int32_t time)
{
    if (track == nullptr || !TheApp().GetBool(app_setting::SynchronizeMidiViews))
        return;
    // The hint lives on the stack and is handed to the other views by direct calls, so they may
    // use it only during the update.
    CSynchronizeHint hint;
    hint.time = time;
    hint.partIndex = track->GetPart().GetIndex();
    for (CView* other : GetDocument()->GetViews()) {
        if (auto* midiView = dynamic_cast<CMidiView*>(other); midiView != nullptr && other != this)
            midiView->Update(this, MidiHint::ViewScrolled, &hint);
    }
}

// Commands

void CMidiEventList::RegisterCommands()
{
    using Self = CMidiEventList;
    using namespace commands;
    const auto hasTrack = [](Self* view, CCmdUI* ui) { ui->SetEnabled(view->track != nullptr); };
    // Applies what is being typed before the track changes, since SetTrack drops the rows together
    // with their editors.
    const auto showTrackBeside = [](Self* view, int command) {
        view->EndDrag();
        view->SetTrack(view->FindTrackBeside(command));
    };
    // One function serves both directions: the id of the command whose state is asked for tells
    // which neighbour to look for.
    const auto hasTrackBeside = [](Self* view, CCmdUI* ui) {
        ui->SetEnabled(view->FindTrackBeside(ui->id) != nullptr);
    };
    // Uses the track without a test and relies on hasTrack, which enables the command only when
    // there is one.
    const auto editFileSettings = [](Self* view) {
        view->EndDrag();
        view->OnFileSettings(view->track->GetPart(), view->track);
    };
    const auto scale = [](Self* view) {
        view->list.PrepareForCommand();
        view->ScaleVelocityDuration();
    };
    RegisterMidiHistoryCommands<Self>();
    // Each entry names a command, its handler and, where it has one, the function that enables or
    // disables it. Select All has none.
    RegisterCommandTable<Self>(
        CommandTarget::View,
        {
            {Copy, &Self::OnCopy, [](Self* view, CCmdUI* ui) { ui->SetEnabled(view->list.HasSelectedRows()); }},
            {commands::Cut, &Self::OnCut, &Self::OnUpdateEdit},
            {Delete, &Self::OnErase, &Self::OnUpdateEdit},
            {commands::Paste, &Self::OnPaste, &Self::OnUpdatePaste},
            {commands::PasteSpecial, [](Self* view) { view->PasteSpecial(view->PrepareForPaste()); },
             &Self::OnUpdatePaste},
            {SelectAll, [](Self* view) { view->list.SelectAllRows(); }},
            {VelocityAndDuration, scale, &Self::OnUpdateEdit},
            {MidiFileSettings, editFileSettings, hasTrack},
            {PreviousPage, showTrackBeside, hasTrackBeside},
            {NextPage, showTrackBeside, hasTrackBeside},
            {DeleteTrack, &Self::OnDeleteTrack,
             [](Self* view, CCmdUI* ui) {
                 ui->SetEnabled(view->track != nullptr && view->track->GetPart().CanDeleteTrack(*view->track));
             }},
        });
}

// What counts as a drag in this view is an open editor, and ending it applies the text.
void CMidiEventList::EndDrag() { list.OnApplyEdit(); }

// Returns null without a track; the callers that update the commands take null as a reason to
// disable them.
CMidiTrack* CMidiEventList::FindTrackBeside(int command) const
{
    if (track == nullptr)
        return nullptr;
    return command == commands::NextPage ? GetMidi()->GetNextTrack(track) : GetMidi()->GetPreviousTrack(track);
}

void CMidiEventList::OnUpdateEdit(CCmdUI* ui) { ui->SetEnabled(list.CanEdit() && list.HasSelectedRows()); }

void CMidiEventList::OnUpdatePaste(CCmdUI* ui)
{
    ui->SetEnabled(list.CanEdit() && !TheApp().GetMidiClipboard().IsEmpty());
}

/// While the user writes in an editor, the commands of the clipboard mean its text.
bool CMidiEventList::RunInEditor(int command)
{
    auto* editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    // Only an editor inside the list counts; a text field elsewhere in the program leaves the
    // command to the rows.
    if (editor == nullptr || !form->listWidget->isAncestorOf(editor))
        return false;
    // Whatever is neither Copy nor Cut pastes, so callers must pass one of these three commands.
    command == commands::Copy ? editor->copy() : command == commands::Cut ? editor->cut() : editor->paste();
    return true;
}

// Other programs get the rows as a table.
void CMidiEventList::OnCopy()
{
    if (RunInEditor(commands::Copy))
        return;
    list.PrepareForCommand();
    CopyTrack();
    QStringList lines;
    QStringList cells;
    // The headers before Data1 are labels, which the cast relies on. Data1 has a frame as its
    // header, so its first label is added separately and stands over all the values that follow.
    for (int column = 0; column < param::Data1; ++column)
        cells << static_cast<const QLabel&>(GetColumnHeader(column)).text();
    cells << form->labelP1->text();
    lines << cells.join(u'\t');
    for (const int row : list.GetSelectedIndices()) {
        cells.clear();
        // A selected row without an event adds no cells and becomes an empty line in the table.
        for (int column = 0; column < MidiEventEditors::Count && list.GetEvent(row) != nullptr; ++column)
            cells << DecodeMidiText(list.GetEvent(row)->FormatParamValue(column, ValueMode::Original));
        lines << cells.join(u'\t');
    }
    ClipboardPutText(lines.join(u'\n') + QChar(u'\n'));
}

void CMidiEventList::OnCut()
{
    if (RunInEditor(commands::Cut))
        return;
    list.PrepareForCommand();
    Cut();
}

int32_t CMidiEventList::PrepareForPaste()
{
    // The list is prepared before the current event is read. Without a current event the paste
    // goes to time 0.
    list.PrepareForCommand();
    return list.GetCurrentEvent() != nullptr ? list.GetCurrentEvent()->GetOriginalAbsoluteTime() : 0;
}

void CMidiEventList::OnPaste()
{
    if (!RunInEditor(commands::Paste))
        Paste(PrepareForPaste());
}

void CMidiEventList::OnErase()
{
    // The Delete button calls this directly and passes by the command table, so the conditions of
    // OnUpdateEdit are tested again here.
    if (!list.CanEdit() || !list.HasSelectedRows())
        return;
    list.PrepareForCommand();
    Erase();
}

void CMidiEventList::OnSnap(int command)
{
    // The base class handles the command in any case; the selected events are snapped only if
    // there are some and they can be edited.
    CMidiFormView::OnSnap(command);
    if (!list.CanEdit() || !list.HasSelectedRows())
        return;
    list.PrepareForCommand();
    SnapSelection();
}

// The document's last window stays, with the next track: closing it would close the document.
void CMidiEventList::OnDeleteTrack()
{
    // The text in an open editor is discarded, not applied, because its event goes with the track.
    list.OnCancelEdit();
    CMidi& midi = *GetMidi();
    track->DeleteWithUndo(midi.GetEditTransaction());
    ShowMidiEdit(midi);
    if (GetDocument()->GetViews().size() > 1)
        CloseFrameLater();
}

} // namespace vx
