// The commands that a document answers, whichever of its windows is active.

#include "App/MainFrame.h"
#include "App/PlaybackWindows.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"
#include "ImageEditor/ZoomWnd.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Resources/Commands.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Score.h"
#include "UI/Dialogs/Document/TempoDlg.h"
#include "UI/Dialogs/Sound/MidiMetronomeDialog.h"
#include "UI/Dialogs/WholeScore/InstrumentTemplatesDialog.h"
#include "UI/Jukebox/Jukebox.h"
#include "UI/MidiViews/MidiView.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Ribbon/BlueTabBar.h"
#include "UI/Ribbon/RibbonPages.h"
#include "UI/ScoreView/Vexmora4View.h"

namespace vx {

namespace {

using Doc = CVexmora4Doc;

// A MIDI document can be played as well as a score, so only a busy document or a playing jukebox
// disables these commands.
void OnUpdateNeedsMidi(Doc* document, CCmdUI* ui) { ui->SetEnabled(!document->IsBusy() && !IsJukeboxPlaying()); }

void OnUpdateNeedsScore(Doc* document, CCmdUI* ui)
{
    ui->SetEnabled(document->IsScoreDocument() && !document->IsBusy());
}

} // namespace

void CVexmora4Doc::RegisterCommands()
{
    // Each row names a command, what it runs and what decides whether it is enabled. MidiToScore
    // has the opposite condition to OnUpdateNeedsScore: it is there only for a document without a
    // score. The metronome settings have no condition.
    RegisterCommandTable<Doc>(
        CommandTarget::Document,
        {
            {commands::SaveAsMusicXml, &Doc::OnSaveAsMusicXml, &OnUpdateNeedsScore},
            {commands::DefaultTempo, &Doc::OnDefaultTempo, &OnUpdateNeedsScore},
            {commands::Instruments, &Doc::OnScoreVoices, &OnUpdateNeedsScore},
            {commands::MidiToScore, &Doc::OnMidiToNotation,
             [](Doc* document, CCmdUI* ui) { ui->SetEnabled(!document->IsScoreDocument() && !document->IsBusy()); }},
            {commands::PlayPause, &Doc::OnPlaybackPlayPause, &OnUpdateNeedsMidi},
            {commands::PlayPauseAgain, &Doc::OnPlaybackPlayPause, &OnUpdateNeedsMidi},
            {commands::Stop, &Doc::OnPlaybackStop, &OnUpdateNeedsMidi},
            {commands::Rewind, &Doc::OnPlaybackRewind, &OnUpdateNeedsMidi},
            {commands::ScoreView, &Doc::OnEnfView, &OnUpdateNeedsMidi},
            {commands::MetronomeSettings, [](Doc*) { CMidiMetronomeDialog().RunModal(); }},
        });
    PlaybackWindows::RegisterCommands();
}

// The score

void CVexmora4Doc::OnSaveAsMusicXml()
{
    // The test turns down the file that the document was imported from, so that the export does
    // not propose to write over its own source.
    const CString proposed = ProposeSavePath(DefaultSaveName(), ".xml",
                                             [this](const CString& file) { return !SameFile(file, importedFrom); });
    const CString target = AskSaveFileName(file_type::MusicXml, file_type::MusicXml, proposed);
    // An empty name means that the user chose no file. Otherwise typing is interrupted for the
    // export, so that what was typed gets into the file, and goes on afterwards.
    if (!target.IsEmpty())
        InterruptTypingFor([&] { SaveInFormat(target, SaveFormat::MusicXml); });
}

void CVexmora4Doc::OnDefaultTempo()
{
    const DefaultTempo& tempo = GetScore().GetDefaultTempo();
    CTempoDlg dialog;
    dialog.mark = {tempo.beatUnit, tempo.dots, tempo.beatsPerMinute};
    if (dialog.RunModal() != answer::Ok)
        return;
    // The change goes through the transaction and not straight into the score, like other edits.
    ChangeDefaultTempo(GetTransaction(), GetScore(), {dialog.mark.baseNote, dialog.mark.dots, dialog.mark.tempo});
    // There is a session only when something has been played; without one, nobody needs to be told
    // of the tempo.
    if (CMidiPlaybackSession* session = GetMidi().FindPlaybackSession())
        session->SendTempoAt(); // Who asks for it while the music plays wants to hear it.
}

void CVexmora4Doc::OnScoreVoices()
{
    InterruptTyping();
    // Only a real change of the instruments needs a new layout. The tab is shown and the views are
    // refreshed in either case.
    if (CInstrumentTemplatesDialog::EditInstrumentsOf(GetScore(), GetTransaction()))
        GetScore().RelayoutParts();
    TheApp().GetFrame()->GetBlueTabBar()->ShowTab(ribbon_page::Playback);
    NotifyAllViews(nullptr, 0, nullptr);
}

// A MIDI document has no score to show, so the command offers to make one. For a score document
// without a score pane nothing happens.
void CVexmora4Doc::OnEnfView()
{
    if (!IsScoreDocument())
        OnMidiToNotation();
    else if (const CVexmora4View* view = FindMainScoreView())
        view->FindParentFrame()->ShowAndActivate(show::AsAppropriate);
}

// Playing

void CVexmora4Doc::OnPlaybackPlayPause()
{
    CMidi& model = GetMidi();
    if (model.IsPlaying())
        return PausePlayback();
    const bool isInMidiView = dynamic_cast<CMidiView*>(TheApp().GetActiveView()) != nullptr;
    // All three conditions are needed before playing resumes from the cursor. Paused at 4000 with
    // the cursor moved to 9600 in an active MIDI view, it goes on from 9600. With the cursor at
    // -1, where rewinding puts it, or with another kind of view active, there is no seek and
    // playing goes on from where it was.
    if (isInMidiView && model.GetCursorTime() > 0 && !model.IsPlaybackIdle())
        model.GetPlaybackSession().Seek(model.GetCursorTime());
    StartPlayback();
}

void CVexmora4Doc::StartPlayback() { GetMidi().Play(); }
void CVexmora4Doc::PausePlayback() { GetMidi().StopPlayback(); }
void CVexmora4Doc::OnPlaybackStop() { GetMidi().ResetPlayback(); }
void CVexmora4Doc::OnPlaybackRewind()
{
    GetMidi().ResetPlayback();
    // The value lies before the beginning, so OnPlaybackPlayPause does not take it for a place to
    // seek to. The views learn of it only through the hint that follows.
    GetMidi().SetCursorTime(-1);
    UpdateMidiViews({MidiHint::CursorMoved});
}

void CVexmora4Doc::OnCloseDocument()
{
    // Rewinding tells the MIDI views and the playback windows, so it has to come before the
    // document is forgotten and its views go.
    if (GetMidi().FindPlaybackSession() != nullptr)
        OnPlaybackRewind();
    if (PlaybackWindows* windows = PlaybackWindows::Find())
        windows->Forget(*this);
    // NewScore switched automatic beaming on for the drum pattern, and the palette is shared by
    // all documents, so the user's own choice must come back.
    if (isForDrumPattern)
        Palette().RestoreAutoBeaming();
    isClosing = true;
    // The flag must be set before this call. After it no member may be touched; what follows uses
    // only the application.
    CDocument::OnCloseDocument(); // may delete this
    // The frame may be gone already while the program ends. The zoom window is hidden only when
    // the last score document has been closed.
    if (TheApp().GetFrame() != nullptr && TheApp().CountDocuments(window_kind::Score) == 0)
        TheApp().GetFrame()->GetZoomWindow().ShowWindow(show::Hide);
}

} // namespace vx
