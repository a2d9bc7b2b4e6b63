// The commands that change how a document is played: playing styles and drum patterns.

#include "App/Vexmora4Doc.h"

#include "App/Vexmora4App.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/View.h"
#include "MIDI/Drums/DrumNotes.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "Resources/Commands.h"
#include "Score/DocumentSettings.h"
#include "Score/Score.h"
#include "UI/Dialogs/Midi/DrumTrackCreateDialog.h"
#include "UI/Dialogs/Midi/SelectAutoDrumPtrn.h"

#include <QAbstractButton>

#include <algorithm>

namespace vx {

namespace {

/// "Cancel" over the score gives up the pattern, and the score with it. The user is asked about notes in it.
void OpenScoreForDrumPattern()
{
    const CDocument* document =
        TheApp().NewDocument(window_kind::Score, [](CVexmora4Doc& score) { return score.NewScore(true); });
    // The lookup below must reach the window of the score that was just made. If another
    // document's view is active, or none is, the function stops here and the button keeps its
    // usual reaction.
    const CView* view = TheApp().GetActiveView();
    if (document == nullptr || view == nullptr || view->GetDocument() != document)
        return;
    if (const auto* cancel = view->GetWidget()->findChild<QAbstractButton*>(QStringLiteral("btnCancel"))) {
        // Without a receiver or slot, this drops all reactions to the click, so the button's
        // former one cannot run beside the new one. Close is posted rather than run, because
        // running it at once could destroy the button while it is still sending its signal.
        QObject::disconnect(cancel, &QAbstractButton::clicked, nullptr, nullptr); // The buttons stay with a kept score.
        QObject::connect(cancel, &QAbstractButton::clicked,
                         [] { GetAcceleratorManager().PostCommand(commands::Close); });
    }
}

bool IsEditableScore(const CVexmora4Doc& document) { return document.IsScoreDocument() && !document.IsBusy(); }

CommandDefinition<CVexmora4Doc> StyleCommand(CommandId command, uint32_t setting)
{
    // Both lambdas copy the setting, since they are called long after this function has returned.
    // The flag is flipped before RerenderAll, so that the music is rendered with the new value.
    const auto toggle = [=](CVexmora4Doc* document) {
        document->SetPageBool(setting, !document->GetPageBool(setting));
        document->SetModified(true);
        document->GetMidi().RerenderAll();
        document->NotifyAllViews(nullptr);
    };
    const auto update = [=](CVexmora4Doc* document, CCmdUI* ui) {
        ui->SetEnabled(IsEditableScore(*document));
        ui->SetChecked(document->GetPageBool(setting));
    };
    return {int(command), toggle, update};
}

void UpdateCreateDrumTrack(CVexmora4Doc* document, CCmdUI* ui)
{
    // One drum instrument with notes is enough. An empty instrument list leaves the command grey.
    const auto& instruments = document->GetInstrumentList().GetInstruments();
    const auto drums = [](const auto& instrument) { return instrument->IsDrum() && instrument->GetNoteCount() > 0; };
    ui->SetEnabled(!document->IsBusy() && std::any_of(instruments.begin(), instruments.end(), drums));
}

} // namespace

void CVexmora4Doc::RegisterPerformanceCommands()
{
    RegisterCommandTable<CVexmora4Doc>(
        CommandTarget::Document,
        {
            StyleCommand(commands::Swing, setting::Swing),
            StyleCommand(commands::Randomizer, setting::Randomize),
            {commands::CreateDrumTrack, &CVexmora4Doc::OnCreateDrumTrack, &UpdateCreateDrumTrack},
            {commands::AutomaticDrumTrack, &CVexmora4Doc::EditDrumTrack,
             [](CVexmora4Doc* document, CCmdUI* ui) { ui->SetEnabled(IsEditableScore(*document)); }},
        });
}

void CVexmora4Doc::OnCreateDrumTrack()
{
    CDrumTrackCreateDialog dialog(GetMidi());
    // The dialog starts with the values of the document's present pattern. Name and style are
    // written back only after Ok, so Cancel leaves them as they were.
    dialog.name = drumPattern.name;
    dialog.style = drumPattern.style;
    dialog.length = drumPattern.barCount;
    if (dialog.RunModal() != answer::Ok)
        return;
    drumPattern.name = dialog.name;
    drumPattern.style = static_cast<uint8_t>(dialog.style);
}

void CVexmora4Doc::EditDrumTrack()
{
    CSelectAutoDrumPtrn dialog(GetScore());
    // The ModifyPattern case opens a MidiOverview document, so the dialog may offer it only where
    // the program has a template for one.
    dialog.canModify = TheApp().GetTemplateByMask(window_kind::MidiOverview) != nullptr;
    switch (dialog.RunModal()) {
    case answer::Ok:
        GetScore().SetDrumTrackWithUndo(GetTransaction(), dialog.plan, dialog.drumPart);
        NotifyAllViews(nullptr);
        break;
    case CSelectAutoDrumPtrn::NewPattern:
        OpenScoreForDrumPattern();
        break;
    case CSelectAutoDrumPtrn::ModifyPattern:
        TheApp().NewDocument(window_kind::MidiOverview, [&dialog](CVexmora4Doc& document) {
            return document.NewDrumPatternDocument(dialog.currentPattern);
        });
        break;
    }
}

bool CVexmora4Doc::NewDrumPatternDocument(const CDrumData& pattern)
{
    // The part and track used below are there only once NewMidiDocument has succeeded, so the
    // pattern comes after it. The member takes a copy, because the caller's pattern belongs to a
    // dialog that is gone when the command ends.
    if (!NewMidiDocument())
        return false;
    drumPattern = pattern;
    FillFromDrumPattern(*GetMidi().GetPart(0)->GetTrack(1), drumPattern);
    return true;
}

} // namespace vx
