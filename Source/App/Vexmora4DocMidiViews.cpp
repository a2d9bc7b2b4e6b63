// The MIDI views of a document: opening them, and telling them of changes.

#include "App/MainFrame.h"
#include "App/PlaybackWindows.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/MDIChildWnd.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Document/View.h"
#include "Framework/Threads/GuiTasks.h"
#include "MIDI/Midi.h"
#include "Resources/Commands.h"
#include "UI/Dialogs/Midi/MidiNewView.h"
#include "UI/MidiViews/MidiKaraokeView.h"
#include "UI/MidiViews/MidiView.h"

namespace vx {

namespace {

CDocTemplate* TemplateOfMidiView(MidiViewKind kind)
{
    using namespace window_kind;
    // The kind is used as an index, so the order here must match that of the values in
    // MidiViewKind: the kind with value 1 gets the second entry. A new kind needs its entry at the
    // same place.
    constexpr uint32_t Windows[] = {PianoRoll, EventList, MidiOverview, Karaoke};
    return TheApp().GetTemplateByMask(Windows[size_t(kind)]);
}

void ChooseMidiView(CVexmora4Doc& document, MidiViewKind proposal)
{
    // With a single part an overview leaves nothing to choose, so it opens without the dialog.
    if (proposal == MidiViewKind::Overview && document.GetMidi().GetPartCount() == 1) {
        TheApp().OpenMidiView(document, proposal);
        return;
    }
    CMidiNewView dialog(document.GetMidi());
    dialog.kind = proposal;
    if (dialog.RunModal() == answer::Ok)
        TheApp().OpenMidiView(document, dialog.kind, nullptr, dialog.track);
}

// Makes a table row out of a command and a view kind. Both functions hold the kind by value,
// because they are called long after this one has returned.
CommandDefinition<CVexmora4Doc> MidiViewCommand(CommandId command, MidiViewKind kind)
{
    return {int(command), [=](CVexmora4Doc* document) { ChooseMidiView(*document, kind); },
            [=](CVexmora4Doc* document, CCmdUI* ui) {
                // ChooseMidiView relies on this: it is not offered for a model without parts, nor
                // for a kind of window that has no template.
                ui->SetEnabled(!document->IsBusy() && document->GetMidi().GetPartCount() > 0 &&
                               TemplateOfMidiView(kind) != nullptr);
            }};
}

CMidiKaraokeView* FindKaraokeView(const CDocument& document)
{
    for (CView* view : document.GetViews())
        if (auto* karaoke = DynamicDowncast<CMidiKaraokeView>(view))
            return karaoke;
    return nullptr;
}

/// The lyrics take the upper third of the main window, and the window from which they were asked for the rest.
void ShowKaraoke(CVexmora4Doc* document)
{
    CMainFrame& main = *TheApp().GetFrame();
    // The active window must be noted before the lyrics are opened, since the new window may
    // become the active one.
    CFrameWnd* music = main.GetActiveChild();
    // A document keeps to one lyrics window here: if there is one, it is used again, and only
    // otherwise is one opened. If that fails, the windows stay as they are.
    if (FindKaraokeView(*document) == nullptr && TheApp().OpenMidiView(*document, MidiViewKind::Karaoke) == nullptr)
        return;
    CFrameWnd* lyrics = FindKaraokeView(*document)->FindParentFrame();
    auto* upper = qobject_cast<QMdiSubWindow*>(lyrics->GetWidget());
    auto* lower = music == nullptr ? nullptr : qobject_cast<QMdiSubWindow*>(music->GetWidget());
    // When the command is given from the lyrics window itself, both pointers are the same and
    // there is nothing to arrange. Without another window the lyrics are merely shown.
    if (upper != nullptr && lower != nullptr && upper != lower)
        main.GetMdiArea()->PlaceAbove(*upper, *lower);
    lyrics->ShowAndActivate(show::Show);
}

void UpdateKaraokeCommand(CVexmora4Doc* document, CCmdUI* ui)
{
    // The check mark tells that a lyrics window exists, not that it is the active one.
    ui->SetChecked(FindKaraokeView(*document) != nullptr);
    ui->SetEnabled(!document->IsBusy() && document->GetMidi().GetPartCount() > 0);
}

/// A long job changes the model on a thread of its own; that waits while the views are told.
template <class Call>
void ForEachMidiView(const CDocument& document, Call call)
{
    for (CView* view : document.GetViews())
        if (auto* midiView = dynamic_cast<CMidiView*>(view))
            RunOnGuiThreadSync([&] { call(*midiView); });
}

} // namespace

// Null means that no window could be made, or that the new window does not show a CMidiView; in
// the second case the window stays open all the same. Part and track may be null, as when
// ChooseMidiView opens an overview.
CMidiView* CVexmora4App::OpenMidiView(CVexmora4Doc& document, MidiViewKind kind, CMidiPart* part, CMidiTrack* track)
{
    CDocTemplate* docTemplate = TemplateOfMidiView(kind);
    CFrameWnd* window = docTemplate != nullptr ? docTemplate->CreateNewFrame(&document, nullptr) : nullptr;
    if (window == nullptr)
        return nullptr;
    // The window must be shown before its current view is asked for and given its part and track.
    docTemplate->ShowNewFrame(window, &document, true);
    auto* view = dynamic_cast<CMidiView*>(window->GetCurrentView());
    if (view != nullptr)
        AssignMidiViewPartAndTrack(*view, part, track);
    if (PlaybackWindows* windows = PlaybackWindows::Find())
        windows->FreeHeadOf(*window->GetWidget());
    return view;
}

void CVexmora4Doc::RegisterMidiViewCommands()
{
    // The general command for a new view and the one for the piano roll do the same: both propose
    // a piano roll, which the user can change in the dialog.
    RegisterCommandTable<CVexmora4Doc>(CommandTarget::Document,
                                       {
                                           MidiViewCommand(commands::NewMidiView, MidiViewKind::PianoRoll),
                                           MidiViewCommand(commands::PianoRollView, MidiViewKind::PianoRoll),
                                           MidiViewCommand(commands::EventListView, MidiViewKind::EventList),
                                           MidiViewCommand(commands::OverviewView, MidiViewKind::Overview),
                                           {commands::KaraokeView, &ShowKaraoke, &UpdateKaraokeCommand},
                                       });
}

// Highlighting and the playing time go to all views, those of the score included; other codes
// reach only the MIDI views. The playback windows are told last, with the code alone.
void CVexmora4Doc::UpdateMidiViews(const MidiHint& hint)
{
    // Both hints live only until this function returns, so a view must not keep a pointer to them.
    CMidiTrackRemoveHint trackHint;
    CMidiPartRemoveHint partHint;
    trackHint.track = hint.track;
    partHint.part = hint.part;
    CObject* object = hint.object;
    // Removals replace the caller's object by one that names what is removed. For TrackRemoving a
    // view receives trackHint with the track of the hint; for a moved cursor it receives
    // hint.object unchanged.
    if (hint.code == MidiHint::TrackRemoving || hint.code == MidiHint::TrackRemoved)
        object = &trackHint;
    else if (hint.code == MidiHint::PartRemoving || hint.code == MidiHint::PartRemoved)
        object = &partHint;

    // The view of a score gives the numbers of the other codes other meanings.
    if (hint.code == MidiHint::PlayHighlight || hint.code == MidiHint::PlayTime)
        NotifyAllViews(nullptr, hint.code, object);
    else
        ForEachMidiView(*this, [&](CMidiView& view) { view.Update(nullptr, hint.code, object); });
    if (PlaybackWindows* windows = PlaybackWindows::Find())
        windows->OnMidiUpdate(*this, hint.code);
}

void CVexmora4Doc::EditEnded()
{
    // The score's own side finishes the edit first, so the MIDI views and then the playback
    // windows hear of it afterwards.
    CScoreDocument::EditEnded();
    ForEachMidiView(*this, std::mem_fn(&CMidiView::OnEditEnded));
    if (PlaybackWindows* windows = PlaybackWindows::Find())
        windows->OnEditEnded(*this);
}

} // namespace vx
