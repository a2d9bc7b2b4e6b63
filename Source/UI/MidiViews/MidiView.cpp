/*
 * Carries what MIDI views share whatever window class they are built on: the way to the document
 * and its model, the commands for playback mode, snap grid, synchronizing and history, and the
 * choice of part and track. The mode and history commands end a running drag before they act and
 * send out the change afterwards. The free functions take the view or the model as an argument and
 * keep no state.
 */
#include "UI/MidiViews/MidiView.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Document/ChildFrame.h"
#include "Framework/Document/View.h"
#include "Framework/Threads/GuiTasks.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Resources/Commands.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/ProgramSettings.h"

#include <cstdlib>
#include <utility>

namespace vx {

namespace {

bool IsRedoCommand(uint32_t command) { return command == commands::Redo || command == commands::RedoList; }

} // namespace

// CMidiView is no CView itself, so this casts across to the other base of the complete object. It
// throws std::bad_cast if there is none, which includes calls from this class's own constructor or
// destructor.
CView& CMidiView::GetView() { return dynamic_cast<CView&>(*this); }

CVexmora4Doc* CMidiView::GetMidiDocument() const
{
    return DynamicDowncast<CVexmora4Doc>(dynamic_cast<const CView&>(*this).GetDocument());
}

CMidi* CMidiView::GetMidi() const
{
    CVexmora4Doc* document = GetMidiDocument();
    return document != nullptr ? &document->GetMidi() : nullptr;
}

void CMidiView::Update(CView* sender, int64_t hint, CObject* object)
{
    GetView().OnDocumentUpdate(sender, hint, object);
}

// The frame

void CMidiView::SetChildFrameTitleSuffix(const CString& text)
{
    auto* frame = DynamicDowncast<CChildFrame>(GetView().FindParentFrame());
    const CString suffix = text.IsEmpty() ? text : CString(" : ") + text;
    if (frame != nullptr && std::exchange(frame->titleSuffix, suffix) != suffix)
        frame->UpdateTitle(true);
}

// As the user would close it: the document's last window asks about unsaved changes.
void CMidiView::CloseFrameLater()
{
    // Requests that come before the task has run are dropped, so the frame is closed once.
    if (std::exchange(isClosing, true))
        return;
    PostTask([this, alive = WndPointer(&GetView())] {
        if (CFrameWnd* frame = alive ? alive->FindParentFrame() : nullptr)
            frame->OnClose();
        // OnClose may have destroyed the view. If it lives on, a later request must get through
        // again.
        if (alive)
            isClosing = false;
    });
}

// Commands

void CMidiView::OnShowActualPlayback()
{
    EndDrag();
    SetNotatedMode(!notated);
    Update(nullptr, MidiHint::ModelChanged, nullptr);
}

void CMidiView::OnUpdateShowActualPlayback(CCmdUI* ui)
{
    ui->SetEnabled(GetMidiDocument() != nullptr && GetMidiDocument()->IsScoreDocument());
    ui->SetChecked(!notated);
}

void CMidiView::OnSnap(int command)
{
    if (CMidi* midi = GetMidi())
        midi->SetSnap(command);
}

void CMidiView::OnUpdateSnap(CCmdUI* ui)
{
    ui->SetRadioState(ui->id == (GetMidi() != nullptr ? GetMidi()->GetSnapCommand() : uint32_t(commands::SnapEighth)));
}

void CMidiView::OnSynchronize()
{
    TheApp().SetBool(app_setting::SynchronizeMidiViews, !TheApp().GetBool(app_setting::SynchronizeMidiViews));
}

void CMidiView::OnUpdateSynchronize(CCmdUI* ui) { ui->SetChecked(TheApp().GetBool(app_setting::SynchronizeMidiViews)); }

void CMidiView::OnHistoryCommand(int command)
{
    // A drag may hold a step open, and the test below would then refuse the command.
    EndDrag();
    CVexmora4Doc* document = GetMidiDocument();
    if (document == nullptr || document->GetTransaction().IsStepOpen())
        return;
    const CommandId single = IsRedoCommand(command) ? commands::Redo : commands::Undo;
    // Undo and Redo go one step; for their lists, the number comes from what is chosen there.
    const int steps = command == int(single) ? 1 : TheApp().GetFrame()->ShowUndoRedoList(single, *document);
    for (int step = 0; step < steps; ++step)
        single == commands::Redo ? document->GetHistory().Redo() : document->GetHistory().Undo();
    ShowMidiEdit(document->GetMidi());
}

void CMidiView::OnUpdateHistoryCommand(CCmdUI* ui)
{
    CVexmora4Doc* document = GetMidiDocument();
    const bool isFree = document != nullptr && !document->IsBusy() && !document->GetTransaction().IsStepOpen();
    ui->SetEnabled(isFree &&
                   (IsRedoCommand(ui->id) ? document->GetHistory().CanRedo() : document->GetHistory().CanUndo()));
}

// Times and events

int32_t GetSnapSize(const CMidiView& view) { return view.GetMidi() != nullptr ? view.GetMidi()->GetSnapTicks() : 1; }

// With a grid of 120, 190 leaves a rest of 70, more than half, and goes up to 240, while 180 goes
// down to 120. For 250 the line is 240: a reference of 245 is nearer and wins, but one of 260 is
// equally far, and the line is kept.
int32_t SnapTime(const CMidiView& view, int32_t time, int32_t reference)
{
    const int32_t size = GetSnapSize(view);
    const int32_t rest = time % size;
    const int32_t line = time - rest + (rest > size / 2 ? size : 0);
    return std::abs(int64_t{time} - reference) < std::abs(time - line) ? reference : line;
}

bool IsEventShownInView(const CMidiView& view, const CMidiTrackEvent& event)
{
    return event.CanEdit(view.GetValueMode());
}

// Parts and tracks

void AssignMidiViewPartAndTrack(CMidiView& view, CMidiPart* part, CMidiTrack* track)
{
    // SetPart comes first because a view of one track then falls back to the part's first music
    // track, which SetTrack replaces. With neither part nor track given, the view must have a
    // document.
    if (auto* perPart = dynamic_cast<CMidiPerPartView*>(&view))
        perPart->SetPart(part != nullptr ? part : track != nullptr ? &track->GetPart() : view.GetMidi()->GetPart(0));
    if (auto* perTrack = dynamic_cast<CMidiPerTrackView*>(&view); perTrack != nullptr && track != nullptr)
        perTrack->SetTrack(track);
    view.Update(nullptr, MidiHint::ModelChanged, nullptr);
}

bool HasLeadingTracks(const CMidi& midi) { return midi.GetFileFormat() != 0; }

bool IsMusicTrack(const CMidiTrack& track)
{
    return !track.IsSpecial() || !HasLeadingTracks(track.GetMidi()) || track.GetNoteRange().lowest >= 0;
}

CMidiTrack* FindFirstMusicTrack(const CMidiPart* part)
{
    CMidiTrack* first = part != nullptr ? part->GetTrack(0) : nullptr;
    // If the first track is a leading one without notes, the second is taken without the same
    // test.
    return first == nullptr || IsMusicTrack(*first) ? first : part->GetTrack(1);
}

CMidiTrack* FindNeighbour(const CMidiTrack& track)
{
    CMidiTrack* next = track.GetMidi().GetNextTrack(&track);
    return next != nullptr ? next : track.GetMidi().GetPreviousTrack(&track);
}

// Null when there is no neighbour on either side; CMidiViewBase::LeavePart then closes the frame.
CMidiPart* FindNeighbour(const CMidiPart& part)
{
    CMidiPart* next = part.GetMidi().GetNextPart(&part);
    return next != nullptr ? next : part.GetMidi().GetPreviousPart(&part);
}

} // namespace vx
