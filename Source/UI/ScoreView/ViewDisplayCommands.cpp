// The commands that say what a score window shows, and how.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "ImageEditor/Editor/ImageInfoDlg.h"
#include "MIDI/Midi.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/DiagramRoom.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

// Pages

ViewCommand PageCommand(CommandId command, int step)
{
    // GoToPage does not check the index, so these tests keep the step inside the score: on page
    // index 0 the step -1 is grey, and on the last page the step +1.
    return OptionCommand(
        command, [=](ScoreContext& editing) { editing.GetView().GoToPage(editing.GetPageIndex() + step); }, {},
        [=](ScoreContext& editing) { return step < 0 ? editing.GetPageIndex() > 0 : !editing.IsLastPage(); });
}

ViewCommand ViewModeCommand(CommandId command, CScore::ViewMode mode)
{
    const auto arrange = [=](ScoreContext& editing) {
        // Noted before anything moves, because scrolling can choose another current page. The
        // views are notified before GoToPage, which scrolls to where the page lies in the new
        // arrangement.
        const int page = editing.GetPageIndex();
        editing.GetScore().SetViewMode(mode);
        // A part in one long line no longer lines up with its scanned pages.
        mode == CScore::LongView ? editing.GetView().AutoShowScanView() : editing.GetView().HideAutoShownScanView();
        editing.NotifyViews();
        editing.GetView().GoToPage(page);
    };
    // The print preview sets an arrangement of its own, and one long line is not offered there.
    return OptionCommand(
        command, arrange, [=](ScoreContext& editing) { return editing.GetScore().GetViewMode() == mode; },
        [=](ScoreContext& editing) { return mode != CScore::LongView || !editing.IsPrintPreview(); });
}

// Settings of the program

ViewCommand ProgramSwitchCommand(CommandId command, uint32_t settingId)
{
    // Belongs to the program and not to one score, so flipping it updates all documents and marks
    // none as modified.
    const auto isOn = [=](ScoreContext&) { return TheApp().GetPageBool(settingId); };
    const auto flip = [=](ScoreContext& editing) {
        TheApp().SetPageBool(settingId, !isOn(editing));
        TheApp().UpdateAllDocuments();
    };
    return OptionCommand(command, flip, isOn);
}

// Settings of the document. They are kept in its file, so changing one modifies it.

CVexmora4Doc& DocumentOf(ScoreContext& editing) { return editing.GetView().GetScoreDocument(); }

// Called after the new value is set, since the score is shown from here.
void ShowChangedSetting(ScoreContext& editing)
{
    DocumentOf(editing).SetModified(true);
    editing.GetView().ShowEditedScore();
}

ViewCommand ChoiceCommand(CommandId command, uint32_t settingId, int32_t choice)
{
    // Serves as the tick and as the guard: choosing again what is already chosen must not mark the
    // document as modified.
    const auto isChosen = [=](ScoreContext& editing) { return DocumentOf(editing).GetPageInt(settingId) == choice; };
    const auto choose = [=](ScoreContext& editing) {
        if (isChosen(editing))
            return;
        DocumentOf(editing).SetPageInt(settingId, choice);
        ShowChangedSetting(editing);
    };
    return OptionCommand(command, choose, isChosen);
}

// Tests as many verses as the richest event of a measure has. Events with 1, 3 and 0 verses make
// it 3, so the indices 0, 1 and 2 are tried. A measure without words is never crowded.
bool HasCrowdedLyrics(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        size_t verses = 0;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            verses = std::max(verses, event->GetLyrics().size());
        // The prefix picks the function for one verse of one measure, not this one for a whole
        // bar.
        for (size_t verse = 0; verse < verses; ++verse)
            if (vx::HasCrowdedLyrics(*measure, static_cast<int>(verse)))
                return true;
        return false;
    });
}

// The bars still belong to their parts, so the pointers hold only as long as no bar is removed.
// Parts whose pages follow the scan are left out, and so are never spaced anew for their words.
std::vector<CSystem*> FindBarsWithCrowdedLyrics(const CScore& score)
{
    std::vector<CSystem*> crowded;
    for (const auto& part : score.GetParts())
        for (const auto& bar : part->GetSystemManager().GetSystems())
            if (!part->pageSetup.FollowsScan() && HasCrowdedLyrics(*bar))
                crowded.push_back(bar.get());
    return crowded;
}

ViewCommand ChordsCommand(CommandId command, int32_t choice)
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { ChooseChordAppearance(editing, choice); },
        [=](ScoreContext& editing) { return DocumentOf(editing).GetPageInt(setting::ChordAppearance) == choice; });
}

bool ShowsBarNumbers(ScoreContext& editing)
{
    return DocumentOf(editing).GetPageInt(setting::BarNumbers) != setting::NoBarNumbers;
}

void ToggleBarNumbers(ScoreContext& editing)
{
    CVexmora4Doc& document = DocumentOf(editing);
    if (ShowsBarNumbers(editing)) {
        // Has to come before the numbers are switched off, or the kind that was shown would be
        // lost.
        document.SetInt(setting::BarNumbersWhenShown, document.GetPageInt(setting::BarNumbers));
        document.SetPageInt(setting::BarNumbers, setting::NoBarNumbers);
    }
    else {
        // Numbers on every bar come back on every bar. Whatever else is remembered, also when
        // nothing useful was stored, leads to numbers on every line, so switching on always shows
        // some.
        const bool everyBar = document.GetInt(setting::BarNumbersWhenShown) == setting::NumberEveryBar;
        document.SetPageInt(setting::BarNumbers, everyBar ? setting::NumberEveryBar : setting::NumberEveryLine);
    }
    ShowChangedSetting(editing);
}

bool ShowsRhythmErrors(ScoreContext& editing) { return DocumentOf(editing).GetPageBool(setting::ShowRhythmErrors); }

void ToggleRhythmErrors(ScoreContext& editing)
{
    DocumentOf(editing).SetPageBool(setting::ShowRhythmErrors, !ShowsRhythmErrors(editing));
    ShowChangedSetting(editing);
}

bool PlaysAsWritten(ScoreContext& editing)
{
    return DocumentOf(editing).GetPageInt(setting::PlayMetre) == setting::PlayAsWritten;
}

void TogglePlayAsWritten(ScoreContext& editing)
{
    CVexmora4Doc& document = DocumentOf(editing);
    document.SetPageInt(setting::PlayMetre,
                        PlaysAsWritten(editing) ? setting::LockToTimeSignature : setting::PlayAsWritten);
    // The setting changes first, then the timing of all parts, and only then is the music rendered
    // anew, so that the sound is not made from the old timing.
    for (const auto& part : editing.GetScore().GetParts())
        part->GetSystemManager().UpdateTiming();
    document.GetMidi().RerenderAll();
    ShowChangedSetting(editing);
}

// The curves of velocity and tempo

ViewCommand CurvesLookCommand(CommandId command, ControllerCurves::Look look)
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { editing.GetCurves().SetLook(look); },
        [=](ScoreContext& editing) { return editing.GetCurves().GetLook() == look; });
}

ViewCommand CurvesCommand(CommandId command, ControllerCurves::Kind which)
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { editing.GetCurves().Toggle(which); },
        [=](ScoreContext& editing) { return editing.GetCurves().GetShown() == which; });
}

void ResetVelocities(ScoreContext& editing)
{
    // The step is open while this object lives. It needs a name, because a temporary would end
    // before the pass below had changed anything.
    const EditLevel step(editing.GetTransaction(), undo::ChangeVelocity);
    ScorePass(editing.GetTransaction(), editing.GetScore()).ResetVelocities();
}

void ResetTempo(ScoreContext& editing)
{
    // As with the velocities, one undo takes back the whole pass, however many rubatos it removed.
    const EditLevel step(editing.GetTransaction(), undo::EditTempo);
    ScorePass(editing.GetTransaction(), editing.GetScore()).RemoveRubatos();
}

void ShowPageImageInfo(ScoreContext& editing)
{
    // May be followed without a test, because the command is grey while the page has no image.
    // Another caller would have to check that first.
    const PageImage& image = *editing.GetPageImageInfo();
    ShowImageFileInfo(image.path, image.page);
}

} // namespace

void ChooseChordAppearance(ScoreContext& editing, int32_t choice)
{
    CScore& score = editing.GetScore();
    CUndoHistory& history = score.GetDocument().GetHistory();
    // A function and not a value, because the undo below can change the answer.
    const auto isChosen = [&] { return score.GetDocument().GetPageInt(setting::ChordAppearance) == choice; };
    if (isChosen())
        return;
    // Only the latest step is looked at, so an edit made in between keeps the earlier choice in
    // the history. Going from names to diagrams and back to names ends here: the undo already
    // restores the names, and no new step is made.
    if (history.CanUndo() && history.GetCurrent()->GetName() == undo::ChordSymbols)
        history.Undo();
    if (!isChosen()) {
        const EditLevel step(editing.GetTransaction(), undo::ChordSymbols);
        std::vector<FeetOfPages> feet;
        // Taken from the old layout, before the operation and the new layout change it. Keep then
        // works on the new one, inside the same step.
        for (const auto& part : score.GetParts())
            feet.emplace_back(*part);
        editing.GetTransaction().Run<COpScoreChordAppearance>(score, choice);
        score.RelayoutParts();
        for (const FeetOfPages& ofPart : feet)
            ofPart.Keep(editing.GetTransaction());
        for (const auto& part : score.GetParts()) {
            if (choice != setting::ChordNameAndFretboard)
                continue;
            // Asked before room is made, so that only a lone last line caused by the diagrams is
            // dealt with below. A part that already ended that way stays so, as does one that
            // follows its scan.
            const bool hadLoneLine = HasLoneLastLine(*part);
            MakeRoomForDiagrams(editing.GetTransaction(), part->CollectLines());
            part->Relayout();
            if (!hadLoneLine && HasLoneLastLine(*part) && !part->pageSetup.FollowsScan())
                KeepPageTexts(editing.GetTransaction(), *part, [&] { SaveLastPage(editing.GetTransaction(), *part); });
        }
    }
    // Also needed when the undo alone brought the wanted choice, since the score has changed then
    // too.
    editing.GetView().ShowEditedScore();
}

/// Music that was spaced while its words were hidden has no room for them.
void ShowLyrics(ScoreContext& editing)
{
    CScore& score = editing.GetScore();
    const ScoreLyricsSetting words;
    const int32_t before = words.Get(score);
    if (before == setting::ShowLyrics)
        return;
    // A trial without a step: only a layout with the words in it can tell which bars are too
    // narrow.
    words.Set(score, setting::ShowLyrics);
    score.RelayoutParts();
    if (const std::vector<CSystem*> crowded = FindBarsWithCrowdedLyrics(score); !crowded.empty()) {
        // The operation has to start from the old value. Left at the trial's value, it would find
        // the words already shown and have nothing to take back.
        words.Set(score, before); // An undo takes the words back with the room that they need.
        const EditLevel step(editing.GetTransaction(), undo::SetLyric);
        editing.GetTransaction().Run<COpScoreLyrics>(score, setting::ShowLyrics);
        for (CSystem* bar : crowded)
            if (HasCrowdedLyrics(*bar)) // The room of another one may have been enough.
                SpaceEditedWords(editing.GetTransaction(), *bar);
    }
    // Both ways end here. When no bar was crowded the change is a mere setting without an undo
    // step, yet the document is still modified.
    ShowChangedSetting(editing);
}

void RegisterDisplayCommands()
{
    using Look = ControllerCurves::Look;
    using Curves = ControllerCurves::Kind;
    // The three entries made with EditCommand are grey in the print preview, though the image
    // information changes no music. The others stay usable there unless their own test forbids it.
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            PageCommand(commands::PreviousPage, -1),
            PageCommand(commands::NextPage, +1),
            EditCommand(commands::ImageInformation, &ShowPageImageInfo,
                        [](ScoreContext& editing) { return editing.GetPageImageInfo() != nullptr; }),
            ViewModeCommand(commands::ViewHorizontal, CScore::HorizontalView),
            ViewModeCommand(commands::ViewVertical, CScore::VerticalView),
            ViewModeCommand(commands::ViewFacing, CScore::FacingView),
            ViewModeCommand(commands::ViewLong, CScore::LongView),

            ProgramSwitchCommand(commands::ShowMargins, app_setting::ShowMargins),
            ProgramSwitchCommand(commands::ShowActiveStaff, app_setting::ShowActiveStaff),

            ChoiceCommand(commands::PartNamesAndAbbreviations, setting::PartNames, setting::NamesAndAbbreviations),
            ChoiceCommand(commands::PartNamesOnly, setting::PartNames, setting::NamesOnly),
            ChoiceCommand(commands::PartAbbreviationsOnly, setting::PartNames, setting::AbbreviationsOnly),
            ChoiceCommand(commands::PartAbbreviationsFirstSystem, setting::PartNames, setting::AbbreviateOnlyFirstLine),
            ChoiceCommand(commands::PartNumbers, setting::PartNames, setting::PartNumbers),
            ChoiceCommand(commands::NoPartNames, setting::PartNames, setting::NoPartNames),
            ChordsCommand(commands::ChordNameAndFrets, setting::ChordNameAndFretboard),
            ChordsCommand(commands::ChordNameOnly, setting::ChordNameOnly),
            ChordsCommand(commands::NoChordSymbols, setting::NoChordSymbols),
            OptionCommand(commands::ShowLyrics, &ShowLyrics,
                          [](ScoreContext& editing) {
                              // Showing the words is no ChoiceCommand, because it may have to
                              // space bars. It reads the same setting as HideLyrics below, so the
                              // two are never ticked together.
                              return DocumentOf(editing).GetPageInt(setting::Lyrics) == setting::ShowLyrics;
                          }),
            ChoiceCommand(commands::HideLyrics, setting::Lyrics, setting::HideLyrics),
            OptionCommand(commands::MeasureNumbers, &ToggleBarNumbers, &ShowsBarNumbers),
            OptionCommand(commands::ShowErrorMeasures, &ToggleRhythmErrors, &ShowsRhythmErrors),
            OptionCommand(commands::PlayAsWritten, &TogglePlayAsWritten, &PlaysAsWritten),

            CurvesLookCommand(commands::ControllersInvisible, Look::Invisible),
            CurvesLookCommand(commands::ControllersInBackground, Look::Background),
            CurvesLookCommand(commands::ControllersFilled, Look::Filled),
            CurvesLookCommand(commands::ControllersAsLines, Look::Lines),
            CurvesCommand(commands::ShowVelocityControllers, Curves::Velocity),
            CurvesCommand(commands::ShowTempoControllers, Curves::Tempo),
            EditCommand(commands::ResetVelocity, &ResetVelocities),
            EditCommand(commands::ResetTempo, &ResetTempo),
        });
}

} // namespace vx
