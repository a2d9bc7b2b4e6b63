/*
 * Fills new documents, restores autosaved ones, copies existing ones, and judges whether a
 * document still holds unsaved work. When the framework makes a document, OnNewDocument takes the
 * filling function that was left with the application and runs it, or falls back on NewScore.
 * NewScore, InitAsCopy and the conversion from MIDI first complete the score and then call
 * BecomeScoreDocument, which ties the MIDI model to it; Retrieve gets there through LoadEnf.
 * Modification has two sources, the document's own flag and the undo history, and
 * SetModified(false) has to settle both.
 */
#include "App/Vexmora4Doc.h"

#include "App/AutosaveCounter.h"
#include "App/PlaybackWindows.h"
#include "App/Vexmora4App.h"
#include "Framework/Core/Paths.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiPart.h"
#include "Score/Files/FailedLoad.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"
#include "UI/Dialogs/Document/NewEmfDlg.h"
#include "UI/Dialogs/Midi/Midi2ScoreDialog.h"
#include "UI/Dialogs/Program/SettingsPages.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QFileInfo>
#include <QScopedValueRollback>

#include <algorithm>

namespace vx {

namespace {

// The resulting bytes serve in two ways: ShowPreferences compares two such streams to detect a
// change, and InitAsCopy reads one back into another document.
CEnfOutStream WriteSettings(const IPropertiesOwner& document)
{
    CEnfOutStream stream;
    document.WriteProperties(stream);
    return stream;
}

/// Whoever begins a score gets bars that space themselves. Whether notes beam themselves stays as he last chose it.
void ResetEditingOptions()
{
    Palette().SetModeBits(0, editmode::AutoSpacing);
    Palette().RestoreAutoBeaming();
}

void PutToolAway()
{
    Palette().SetTool(0);
    Palette().ClearSelection(true);
}

} // namespace

CVexmora4Doc::CVexmora4Doc() : autosave(std::make_unique<AutosaveCounter>(*this)) {}

// OnCloseDocument does the same for a document that is closed. This covers one that is destroyed
// without having been closed, so that no pointer to it stays behind.
CVexmora4Doc::~CVexmora4Doc()
{
    if (PlaybackWindows* windows = PlaybackWindows::Find())
        windows->Forget(*this);
}

// The count lets BusyScope objects nest: the document is free again only when the last has gone.
// Work that concerns the whole application makes every document busy.
bool CVexmora4Doc::IsBusy() const { return busyCount > 0 || TheApp().isBusy; }

void CVexmora4Doc::InterruptTyping()
{
    for (CView* view : GetViews())
        if (auto* scoreView = DynamicDowncast<CVexmora4View>(view))
            scoreView->InterruptTyping();
}

void CVexmora4Doc::InterruptTypingFor(std::function<void()> action)
{
    // Each typing view wraps the action that was built so far. With views A and B both typing, the
    // result is B's GoOnAfter around A's GoOnAfter around the action; with none typing, the action
    // runs as it came.
    for (CView* view : GetViews())
        if (auto* scoreView = DynamicDowncast<CVexmora4View>(view); scoreView && scoreView->IsTyping())
            action = [scoreView, inner = std::move(action)] { scoreView->GetContext()->GetTyping().GoOnAfter(inner); };
    action();
}

// IsModified knows only the flag and the finished steps of the history. A step that is still open,
// or text still being typed, is in neither, so both are asked for separately.
bool CVexmora4Doc::HasUnsavedWork() const
{
    const auto isTyping = [](CView* view) {
        auto* scoreView = DynamicDowncast<CVexmora4View>(view);
        return scoreView != nullptr && scoreView->IsTyping();
    };
    return IsModified() || GetTransaction().IsStepOpen() || std::any_of(GetViews().begin(), GetViews().end(), isTyping);
}

bool CVexmora4Doc::SaveIfModified()
{
    // Typing has to end before the base class looks, or the text would not yet count as a change.
    InterruptTyping();
    // The rollback resets the flag however the function is left, also by an exception.
    const QScopedValueRollback asking(asksAboutChanges, true);
    return CDocument::SaveIfModified();
}

void CVexmora4Doc::SetModified(bool on)
{
    CDocument::SetModified(on);
    // IsModified also asks the history, so clearing the flag alone would leave the document
    // modified. Setting the flag leaves the history as it is.
    if (!on)
        GetHistory().MarkSaved();
}

CVexmora4View* CVexmora4Doc::FindMainScoreView() const
{
    for (CView* view : GetViews())
        if (auto* scoreView = DynamicDowncast<CVexmora4View>(view); scoreView && !scoreView->IsImagePane())
            return scoreView;
    return nullptr;
}

bool CVexmora4Doc::ShowPreferences()
{
    // The pages are described once, when the dialog is first asked for, and kept for later calls.
    if (GetPageMap()->pages.empty())
        DescribeDocumentPages(*this);
    // Not by the dialog's answer: its button for the text styles takes the values over too.
    const CEnfOutStream before = WriteSettings(*this);
    ShowPropertiesDialog(true);
    if (WriteSettings(*this).GetBytes() == before.GetBytes())
        return false;
    SetModified(true);
    GetMidi().RerenderAll();
    return true;
}

void CVexmora4Doc::OnMidiToNotation()
{
    CMidi2ScoreDialog dialog(GetMidi());
    if (dialog.RunModal() != answer::Ok)
        return;
    GetMidi().StopPlayback();
    const MidiToScoreConverter converter(GetMidi(), dialog.options);
    // The function borrows the converter, which lives only until this command returns. When it
    // returns false, OnNewDocument fails too.
    TheApp().NewDocument(window_kind::Score, [&converter](CVexmora4Doc& document) {
        if (!converter.Run(document))
            return false;
        document.SetModified(true);
        document.BecomeScoreDocument();
        return true;
    });
}

void CVexmora4Doc::BecomeScoreDocument()
{
    isScore = true;
    GetMidi().AttachScore(&GetScore());
}

// New documents

bool CVexmora4Doc::OnNewDocument()
{
    const BusyScope busy(*this);
    if (!CDocument::OnNewDocument())
        return false;
    PlaybackWindows::Welcome(*this, true);
    const CVexmora4App::FillDocument fill = TheApp().TakeFill();
    // A document for which no filling function was left becomes an ordinary new score, for which
    // the user is asked.
    return fill ? fill(*this) : NewScore(false);
}

bool CVexmora4Doc::NewScoreFromPages()
{
    if (!RecognizeIntoDocument())
        return false;
    ResetEditingOptions();
    return true;
}

bool CVexmora4Doc::NewScore(bool isDrumPattern)
{
    CNewEmfDlg dialog;
    dialog.params.isDrumPattern = isDrumPattern;
    if (isDrumPattern)
        dialog.params.nSystemType = dialog.templates.Find("IDR_ST_SYSTEM_DRUM");
    else if (dialog.RunModal() != answer::Ok)
        return false;
    if (!GetScore().CreateFromTemplate(dialog.params, dialog.layout, dialog.pageSetup, dialog.templates))
        return false;
    // The template's file has brought settings and styles of its own; a new score begins with the user's.
    RestoreDefaults();
    ReloadFromProfile();
    GetScore().textStyles.SetDefaults();
    // Filling the score is not a change by the user, so a new score that is left untouched can be
    // closed without a question.
    SetModified(false);
    BecomeScoreDocument();
    PutToolAway();
    ResetEditingOptions();
    isForDrumPattern = isDrumPattern;
    // This must follow ResetEditingOptions, which has just restored the user's own choice for
    // beaming.
    if (isDrumPattern)
        Palette().SetModeBits(0, editmode::AutoBeaming);
    return true;
}

// BecomeScoreDocument is not called, so isScore stays false and the commands that need a score
// stay disabled.
bool CVexmora4Doc::NewMidiDocument()
{
    CMidiPart& part = GetMidi().CreatePart(0);
    part.AppendTrack();
    part.AppendSystem();
    return true;
}

ScoreLoadResult CVexmora4Doc::Retrieve(const CString& autosavePath)
{
    // Both members must be set before LoadEnf runs. It looks for the images beside the original
    // file, and does not remember an autosave file as the last score opened.
    isRetrieved = true;
    retrievedFrom = AutosaveOrigin::Read(autosavePath);
    PlaybackWindows::Welcome(*this, false);
    // This value stands when LoadEnf gives up before it reaches the load function.
    auto result = ScoreLoadResult::Cancelled;
    const auto load = [&](CEnfInStream& stream) {
        result = LoadBehindDialog(GetScore(), stream);
        return result == ScoreLoadResult::Loaded;
    };
    if (!LoadEnf(autosavePath, load))
        return result;
    playersTitle = retrievedFrom.playersTitle;
    const auto nameAsRetrieved = [](const CString& name) {
        return CString(QObject::tr("%1 (retrieved)").arg(name.ToQString()));
    };
    if (!retrievedFrom.title.IsEmpty())
        SetTitle(nameAsRetrieved(retrievedFrom.title));
    if (retrievedFrom.WasSavedAfter(autosavePath)) { // The newer work must not be replaced by this.
        const CString& original = retrievedFrom.path;
        // For an original "Songs/Waltz.enf" this gives "Songs/Waltz (retrieved).enf". The new path
        // is put together completely before it replaces the one that original refers to.
        retrievedFrom.path =
            PathDirectoryPart(original, true) + nameAsRetrieved(FileTitleOf(original)) + FileExtensionOf(original);
        retrievedFrom.isProposed = true;
    }
    SetModified(true);
    return result;
}

AutosaveOrigin CVexmora4Doc::GetOrigin() const
{
    // Once the retrieved document has been given a path of its own, that path counts and the old
    // origin no longer does.
    if (isRetrieved && path.IsEmpty())
        return retrievedFrom;
    return {path, title, saveAsPending && !QFileInfo::exists(path.ToQString()), playersTitle};
}

bool CVexmora4Doc::InitAsCopy(const CVexmora4Doc& source, const CPart* onlyPart)
{
    const BusyScope busy(*this);
    CEnfInStream settings(WriteSettings(source));
    ReadProperties(settings);
    std::unique_ptr<CScore> copy = CScore::CloneForDocument(source.GetScore(), *this, onlyPart);
    if (!copy)
        return false;
    SetScore(std::move(copy));
    BecomeScoreDocument();
    // The base class is named on purpose: this class's own OnNewDocument would take a filling
    // function or ask for a new score, and so replace the copy.
    if (!CDocument::OnNewDocument())
        return false;
    SetModified(true); // no file has it yet
    return true;
}

} // namespace vx
