// The editors over the selected row of the event list, and new events.

#include "Framework/Windows/LambdaEventFilter.h"
#include "MIDI/Events/MidiParamControls.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/SingleEventEdits.h"
#include "UI/Dialogs/Midi/NewEventDialog.h"
#include "UI/MidiViews/MidiEventList.h"
#include "UI/MidiViews/MidiEventListBox.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>

#include <utility>

namespace vx {

namespace {

constexpr int FirstCellEditorId = 20800;
constexpr int EditorOverhang = 2; // pixels, above and below its row

// Qt has separate codes for the main Enter key and the one on the keypad.
bool OpensEditors(const QKeyEvent& key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

/// A line edit claims the keys for undo and redo. Until the user types into it, they mean the document.
void LeaveHistoryKeys(QLineEdit& edit)
{
    auto* keys = new LambdaEventFilter(&edit);
    // Returning true withholds the event from the line edit, which would otherwise accept it and
    // so keep the shortcut from running. Once the text is modified, the line edit gets these keys
    // for its own history.
    keys->SetHandler(QEvent::ShortcutOverride, [&edit](QObject*, QEvent* event) {
        const auto& key = static_cast<QKeyEvent&>(*event);
        return !edit.isModified() && (key.matches(QKeySequence::Undo) || key.matches(QKeySequence::Redo));
    });
    edit.installEventFilter(keys);
}

} // namespace

const MessageMap& CMidiEventListBox::GetClassMessageMap() const
{
    static constexpr MessageMapEntry entries[] = {on::Message<MidiParamTaken, &CMidiEventListBox::OnParamEdited>};
    static const MessageMap map(CListBox::GetClassMessageMap(), entries);
    return map;
}

bool CMidiEventListBox::CanEdit() const
{
    // The track is checked for null before it is asked. Where this is false the rows are still
    // shown and can be selected, but BeginEdit opens nothing.
    return view.IsNotatedMode() && view.GetTrack() != nullptr && view.GetTrack()->IsEditable();
}

// Mouse and keys

void CMidiEventListBox::WatchUser()
{
    QListWidget& list = *GetListWidget();
    // Queued, so that the widget has finished with the mouse event before the handler applies
    // edits and replaces editors.
    QObject::connect(
        &list, &QListWidget::doubleClicked, &connections, [this] { OnRowDoubleClick(); }, Qt::QueuedConnection);

    // Keys that an editor has no use for come to the list as well.
    auto* keys = new LambdaEventFilter(&connections);
    keys->SetHandler(QEvent::KeyPress, [this](QObject*, QEvent* key) { return OnKey(*static_cast<QKeyEvent*>(key)); });
    keys->SetHandler(QEvent::ShortcutOverride, [this](QObject*, QEvent* event) {
        const auto& key = static_cast<QKeyEvent&>(*event);
        const bool isTyped = editors && editors->FindFocus() >= 0 && !key.text().isEmpty() &&
                             key.text().front().isPrint() &&
                             (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) == 0;
        // Accepting this event makes Qt deliver the key as a normal press instead of running a
        // shortcut. So a plain 5 typed into an editor is text, while Ctrl+5 can still be a
        // command. Esc is claimed only while editors are open.
        event->setAccepted(isTyped || OpensEditors(key) || (editors && key.key() == Qt::Key_Escape));
        return event->isAccepted();
    });
    list.installEventFilter(keys);

    auto* sizes = new LambdaEventFilter(&connections);
    sizes->SetHandler(QEvent::Resize, [this](QObject*, QEvent*) {
        PlaceEditors();
        return false;
    });
    // The press has opened the editors, so the mouse is now above the one that the user wants to type into. In a row
    // that was selected already they are opened here.
    sizes->SetHandler(QEvent::MouseButtonRelease, [this, &list](QObject*, QEvent* event) {
        const auto& mouse = static_cast<const QMouseEvent&>(*event);
        if (!editors && GetSelectedIndex() >= 0 && list.indexAt(mouse.pos()).row() == GetSelectedIndex())
            BeginEdit(GetEvent(GetSelectedIndex()));
        // With a modifier held, the click is about selecting, and the focus stays where it is.
        QWidget* editor =
            editors && mouse.modifiers() == Qt::NoModifier ? list.viewport()->childAt(mouse.pos()) : nullptr;
        // The hit may be an inner part of an editor, such as the line edit within a spin box. The
        // editor itself is the direct child of the viewport.
        while (editor != nullptr && editor->parentWidget() != list.viewport())
            editor = editor->parentWidget();
        if (editor != nullptr)
            editor->setFocus(Qt::TabFocusReason);
        return false;
    });
    // Qt sends the mouse events of an item view to its viewport, so the filter on the list
    // wouldn't see them.
    list.viewport()->installEventFilter(sizes);
}

/// Enter leads from the list into the editors, Esc closes them.
bool CMidiEventListBox::OnKey(const QKeyEvent& key)
{
    if (key.key() == Qt::Key_Escape && editors)
        OnCancelEdit();
    else if (!OpensEditors(key))
        return false;
    else if (!editors || editors->FindFocus() < 0)
        SelectAndEdit(GetCurrentEvent(), param::Channel);
    // Also reached by Enter while an editor has the focus: the key is used up and nothing else
    // happens.
    return true;
}

void CMidiEventListBox::OnRowDoubleClick()
{
    if (!CanEdit())
        return;
    OnApplyEdit();
    // Asked for only now, since applying can put another event in place of the edited one.
    if (CMidiTrackEvent* event = GetCurrentEvent())
        view.EditEvent(*event);
    if (IsItemSelected(GetCaretItem()))
        BeginEdit(GetCurrentEvent());
}

// The editors

/// The focus goes to the first editor from that column on; with -1 it stays where it is.
void CMidiEventListBox::BeginEdit(CMidiTrackEvent* event, int focusedColumn)
{
    // Comes before the checks, so a call with an event that can't be edited, or with null, still
    // closes the old editors.
    CloseEditors();
    if (!CanEdit() || FindEventRow(event) < 0)
        return;
    editors.emplace(*event, view.GetValueMode(), *this, FirstCellEditorId);
    QWidget* previous = GetListWidget();
    for (int column = 0; column < MidiEventEditors::Count; ++column) {
        QWidget* editor = editors->GetWidget(column);
        if (editor == nullptr)
            continue;
        editor->setParent(GetListWidget()->viewport());
        editor->setToolTip(editor->accessibleName());
        if (auto* edit = qobject_cast<QLineEdit*>(editor))
            LeaveHistoryKeys(*edit);
        // Needed even for a visible widget, because Qt hides a widget when its parent changes.
        editor->show();
        // Links each editor to the one before it. With editors in columns 1 and 3, Tab goes from
        // the list to 1 and then to 3.
        QWidget::setTabOrder(std::exchange(previous, editor), editor);
        if (focusedColumn >= 0 && column >= focusedColumn) {
            editor->setFocus(Qt::TabFocusReason);
            // Only the first match gets the focus: asking for column 2 with editors in 1, 3 and 4
            // focuses 3.
            focusedColumn = -1;
        }
    }
    PlaceEditors();
}

void CMidiEventListBox::SelectAndEdit(CMidiTrackEvent* event, int focusedColumn)
{
    const int row = FindEventRow(event);
    if (row < 0)
        return;
    // Precedes SelectPartnerRows, which lets the row at the caret decide for its pair.
    SetCaret(row);
    SelectRows({row});
    SelectPartnerRows();
    // The selection calls above keep OnSelectionChanged quiet, so the model is updated here and
    // the view is told at the end.
    SelectModelFromRows();
    EnsureVisible(row);
    BeginEdit(event, focusedColumn);
    view.OnListSelectionChanged();
}

void CMidiEventListBox::CloseEditors()
{
    // Must be asked before the reset, while the editors still exist.
    const bool hadFocus = editors && editors->FindFocus() >= 0;
    editors.reset();
    if (hadFocus)
        GetListWidget()->setFocus();
}

void CMidiEventListBox::PlaceEditors()
{
    // Without editors the event is null and the row -1, so this check also covers the use of
    // editors below.
    const int row = FindEventRow(GetEditedEvent());
    if (row < 0)
        return;
    const QListWidget& list = *GetListWidget();
    QRect rowRect = list.visualItemRect(GetItem(row));
    // With an overhang of 2, the bottom of a row out of sight goes to -4 and, after the next
    // adjustment, to -2, still above the viewport.
    if (!rowRect.intersects(list.viewport()->rect()))
        rowRect.moveBottom(-2 * EditorOverhang); // Hiding the editors would take the focus from them.
    rowRect.adjust(0, -EditorOverhang, 0, EditorOverhang);
    for (int column = 0; column < MidiEventEditors::Count; ++column) {
        if (QWidget* editor = editors->GetWidget(column))
            editor->setGeometry(GetCellRect(*GetEditedEvent(), column, rowRect));
    }
}

MidiEventEditors::Applied CMidiEventListBox::ApplyEditors()
{
    if (!editors)
        return {};
    // Read before applying, which can yield a different event. That one then takes over the
    // selection.
    const bool wasSelected = GetEditedEvent() != nullptr && GetEditedEvent()->IsSelected();
    const MidiEventEditors::Applied applied = editors->ApplyEventParams();
    if (!applied.changed)
        return applied;
    // Closed before ShowMidiEdit, so that no refill finds editors with old values. The event is
    // selected before it too, as a refill reads the selection from the model.
    CloseEditors();
    if (wasSelected && applied.event != nullptr)
        applied.event->Select();
    ShowMidiEdit(*view.GetMidi());
    return applied;
}

void CMidiEventListBox::OnApplyEdit()
{
    ApplyEditors();
    // Needed when nothing has changed, since ApplyEditors then leaves the editors open.
    CloseEditors();
}

// A press on Cancel takes the focus from an editor, which then reports its value like any other that is left.
intptr_t CMidiEventListBox::OnParamEdited(uintptr_t, intptr_t value)
{
    // The value is the address of the parameter that reports. One that isn't among the current
    // editors is ignored.
    if (!editors || !editors->Owns(reinterpret_cast<const CMidiParam*>(value)) || view.IsCancelPressed())
        return 0;
    // Kept before applying closes the editors, so that the new ones get the focus in the same
    // column.
    const int focusedColumn = editors->FindFocus();
    if (const MidiEventEditors::Applied applied = ApplyEditors(); applied.changed)
        SelectAndEdit(applied.event, focusedColumn);
    return 1;
}

// New events

void CMidiEventListBox::InsertEvent()
{
    if (!CanEdit())
        return;
    OnApplyEdit();
    CMidiTrack& track = *view.GetTrack();
    CMidi& midi = track.GetMidi();
    const bool isScore = midi.GetScore() != nullptr;
    CNewEventDialog dialog(&view);
    dialog.kind = status::NoteOn;
    // Only kinds that pass the filter are offered, because a new event of another kind would get
    // no row.
    dialog.offeredKinds = kindFilter;
    if (isScore)
        dialog.offeredKinds &= ~(kinds::NotesOff | kinds::SystemMessages);
    if (track.IsSpecial() && HasLeadingTracks(midi)) {
        dialog.offeredKinds &= kinds::MetaEvents;
        dialog.onlyTempoAndMetre = isScore;
    }
    if (dialog.RunModal() != answer::Ok || dialog.kind == 0)
        return;

    NewEvent wanted = {dialog.kind, dialog.subType};
    // The new event takes its time from the current one, and its instrument if that is a channel
    // event. Without a current event, the defaults of NewEvent stand.
    if (const CMidiTrackEvent* current = GetCurrentEvent()) {
        wanted.time = current->GetOriginalAbsoluteTime();
        wanted.instrument = current->IsChannelEvent() ? current->GetInstrument() : nullptr;
    }
    CMidiTrackEvent* inserted = InsertNewEventWithUndo(midi.GetEditTransaction(), track, wanted);
    midi.UpdateInstrumentAssignment();
    // Has to precede SelectAndEdit, which does nothing for an event that has no row yet.
    ShowMidiEdit(midi);
    GetListWidget()->setFocus();
    SelectAndEdit(inserted);
}

} // namespace vx
