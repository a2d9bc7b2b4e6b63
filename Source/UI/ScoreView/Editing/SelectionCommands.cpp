// The commands for all that is selected.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/WinApi/MessageBox.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

#include <algorithm>
#include <functional>
#include <list>
#include <map>
#include <vector>

namespace vx {

namespace {

// Turns commands on selected or marked music into undoable edits. RegisterSelectionCommands wraps
// ScorePass methods through small factories that differ in reach: the active part, the same with
// the notes of selected measures added, or the whole score. When such a command runs, the wrapper
// opens an EditLevel, records the beams, lets the pass edit, spaces the bars whose beams differ
// and then renews the layout. The nesting of the blocks fixes that order, because the spacing is
// done by a destructor.
constexpr TextId AlignSymbols = 41745;
constexpr TextId SelectMeasuresFirst = 44196;

/// The beams of each bar by their ids, with 0 for each stem that has none.
std::map<CSystem*, std::vector<int32_t>> ListBeams(const CScore& score)
{
    // Ids are appended in the order of the walk, so two lists of one bar can be compared directly.
    // Two stems under a beam with id 7 and then a single one give {7, 7, 0}. A bar without stems
    // gets no entry.
    std::map<CSystem*, std::vector<int32_t>> beams;
    for (const auto& part : score.GetParts()) {
        for (const auto& bar : part->GetSystemManager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                    for (const CStemChunk* stem : event->CollectStems())
                        beams[bar.get()].push_back(stem->HasBeam() ? stem->GetBeam()->GetId() : 0);
                }
            }
        }
    }
    return beams;
}

/// Notes under a beam stand closer than those with flags. While it lives, an edit may join them or take them apart. On
/// a scanned page all stay where they are printed.
class BeamSpacing
{
public:
    explicit BeamSpacing(ScoreContext& context) : context(context), before(ListBeams(context.GetScore())) {}
    BeamSpacing(const BeamSpacing&) = delete;
    BeamSpacing& operator=(const BeamSpacing&) = delete;
    // Must run while the transaction's edit step is still open, since AutoSpace writes to it. A
    // bar that the edit has added is missing from the old map, so operator[] yields an empty list
    // and the bar is spaced as soon as it has stems. Bars that are gone from the score are not in
    // the new list and are not touched.
    ~BeamSpacing()
    {
        for (const auto& [bar, beams] : ListBeams(context.GetScore())) {
            if (beams != before[bar] && !bar->GetPart().pageSetup.FollowsScan())
                AutoSpace(context.GetTransaction(), *bar);
        }
    }

private:
    ScoreContext& context;
    std::map<CSystem*, std::vector<int32_t>> before;
};

/// One step over the current part, after which nothing stays selected. Stems and beams may turn: the signs around them
/// follow.
template <class Pass>
void RunOnSelection(ScoreContext& context, TextId name, Pass pass)
{
    {
        // The step is declared first and so closes last, taking in both the spacing and the
        // renewal. The inner block ends before RunNearby, so the signs are fitted to notes that
        // already stand in their final places.
        const EditLevel step(context.GetTransaction(), name);
        LayoutRenewal renewal(context.GetActivePart());
        {
            const BeamSpacing spacing(context);
            ScorePass overPart(context.GetTransaction(), context.GetActivePart());
            std::invoke(pass, overPart);
        }
        renewal.RunNearby(context.GetTransaction());
    }
    context.ClearSelection(true);
    context.RefreshIfChanged();
}

/// Returns whether the pass has changed anything.
template <class Pass>
bool RunOnScore(ScoreContext& context, TextId name, Pass pass)
{
    bool changed = false;
    {
        const EditLevel step(context.GetTransaction(), name);
        // Declared after the step and therefore destroyed before it, which keeps the respacing in
        // the same undo step as the pass.
        const BeamSpacing spacing(context);
        ScorePass overScore(context.GetTransaction(), context.GetScore());
        changed = std::invoke(pass, overScore);
    }
    context.GetScore().RelayoutParts();
    return changed;
}

template <class Pass>
ViewCommand SelectionCommand(CommandId command, TextId name, Pass pass)
{
    return EditCommand(command, [=](ScoreContext& context) { RunOnSelection(context, name, pass); });
}

// The step opened here encloses the one in RunOnScore, so that the renewals of all parts belong to
// the same edit. They are created before the pass runs, and a list keeps each one at its address
// as it grows. The message waits until the step is closed; it appears when the pass reports no
// change.
ViewCommand MeasuresCommand(CommandId command, TextId name, bool (ScorePass::*pass)())
{
    return EditCommand(command, [=](ScoreContext& context) {
        bool changed = false;
        {
            const EditLevel step(context.GetTransaction(), name);
            std::list<LayoutRenewal> renewals;
            for (const auto& part : context.GetScore().GetParts())
                renewals.emplace_back(*part);
            changed = RunOnScore(context, name, pass);
            for (LayoutRenewal& renewal : renewals)
                renewal.RunNearby(context.GetTransaction());
        }
        if (!changed)
            MessageBoxText(CString(ResourceText(SelectMeasuresFirst)), box::Ok);
    });
}

bool TurnsNewStems(ScoreContext&) { return Palette().HasMode(editmode::StemsReversed); }

/// Without selected stems it turns those of the notes that are put in from now on, in all windows.
void FlipStems(ScoreContext& context)
{
    bool flipped = false;
    context.SelectNotesOfMeasures();
    // RunOnSelection calls the pass before it returns, so the lambda may write to the local flag.
    // Only when no stem was flipped does the command go on to the mode for new notes, which
    // TurnsNewStems reads.
    RunOnSelection(context, undo::FlipSelectedStems, [&](ScorePass& pass) { flipped = pass.FlipSelectedStems(); });
    if (flipped)
        return;
    Palette().FlipModeBits(editmode::StemsReversed | editmode::StemDown);
    TheApp().GetFrame()->ShowCommandPrompt(0);
    context.GetView().ShowChosenTool();
}

/// Also works on the notes of selected measures.
template <class Pass>
ViewCommand NotesCommand(CommandId command, TextId name, Pass pass)
{
    return EditCommand(command, [=](ScoreContext& context) {
        context.SelectNotesOfMeasures();
        RunOnSelection(context, name, pass);
    });
}

// Does not go through RunOnSelection, so the selection is not cleared afterwards, and no bar is
// spaced, as beams are not compared.
void DeleteArticulations(ScoreContext& context)
{
    context.SelectNotesOfMeasures();
    {
        const EditLevel step(context.GetTransaction(), undo::DeleteSelectedArticulations);
        ScorePass(context.GetTransaction(), context.GetActivePart()).ClearSelectedArticulations();
    }
    context.RefreshIfChanged();
}

void AlignChordSymbols(ScoreContext& context)
{
    {
        const EditLevel step(context.GetTransaction(), AlignSymbols);
        for (const auto& part : context.GetScore().GetParts())
            part->GetSystemManager().AlignChunksToSelection(context.GetTransaction(), tags::GuitarChord);
    }
    context.GetScore().RelayoutParts();
}

/// In the whole score, values go a share of the way to the middle of their measure's range: with the four commands from
/// the first one on, a fifth further each.
template <class Pass>
void RegisterNormalizing(CommandId first, TextId name, Pass pass)
{
    // The command ids must be consecutive: the third one, first + 2, passes 3 / 5.0 = 0.6.
    // Dividing by 5 as an integer would give 0 for all four.
    for (CommandId fifths = 1; fifths <= 4; ++fifths) {
        const auto normalize = [=](ScorePass& overScore) { return std::invoke(pass, overScore, fifths / 5.0); };
        const auto action = [=](ScoreContext& context) { RunOnScore(context, name, normalize); };
        RegisterCommandTable<CVexmora4View>(CommandTarget::View, {EditCommand(first + fifths - 1, action)});
    }
}

} // namespace

// Returns false, before any step is opened, when the selection holds no chunk with a duration.
// True means only that the move was tried: if some notes could not change voice, the user gets a
// message and the result is still true.
bool MoveSelectionToVoice(ScoreContext& context, int voice)
{
    context.SelectNotesOfMeasures();
    const ScoreSelection selection = context.GetSelection();
    if (std::none_of(selection.chunks.begin(), selection.chunks.end(),
                     [](const CChunk* chunk) { return dynamic_cast<const CDurationChunk*>(chunk) != nullptr; }))
        return false;
    bool movesAll = true;
    RunOnSelection(context, undo::ChangeVoice, [&](ScorePass& pass) { movesAll = pass.MoveSelectedToVoice(voice); });
    if (!movesAll)
        context.GetView().ShowMessage(QObject::tr("That voice has notes of another length there"));
    return true;
}

void RegisterSelectionCommands()
{
    using Pass = ScorePass;
    // NotesCommand is for passes that should also reach the notes of selected measures;
    // SelectionCommand takes the selection as it is.
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            SelectionCommand(commands::BeamNotes, undo::BeamNotes, &Pass::Rebeam),
            EditCommand(commands::FlipStem, &FlipStems, {}, &TurnsNewStems),
            SelectionCommand(commands::ChangeHalfBeamDirection, undo::HalfBeamDirection,
                             &Pass::ToggleSelectedHalfBeams),
            NotesCommand(commands::SplitVoices, undo::SplitVoices, &Pass::SplitSelectedChords),
            SelectionCommand(commands::VerticalAlignment, undo::VerticalAlignment, &Pass::ApplyVoicePass),
            NotesCommand(commands::SwapStems, undo::SwapStems, &Pass::ExchangeSelectedVoices),
            NotesCommand(commands::RestoreDefaultVoices, undo::DefaultVoices, &Pass::ReleaseSelectedVoices),
            EditCommand(commands::DeleteArticulations, &DeleteArticulations),
            MeasuresCommand(commands::ApplyAutoBeaming, undo::ApplyAutoBeams, &Pass::RebeamMarked),
            MeasuresCommand(commands::ApplyAutoSpacing, undo::ApplyAutoSpace, &Pass::RespaceMarkedBars),
            EditCommand(commands::AlignChordSymbols, &AlignChordSymbols),
        });
    RegisterNormalizing(commands::NormalizeVelocity20, undo::ChangeVelocity, &Pass::SmoothVelocities);
    RegisterNormalizing(commands::NormalizeTempo20, undo::EditTempo, &Pass::SmoothTempoMarks);
}

} // namespace vx
