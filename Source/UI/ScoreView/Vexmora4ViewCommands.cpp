// The commands of score windows that concern the document as a whole.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Resources/Commands.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/DiagramRoom.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Chords/GuchMainDlg.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

#include <algorithm>
#include <list>
#include <vector>

namespace vx {

namespace {

/// Their keys also bring up the page of the ribbon that has their buttons.
constexpr CommandId KeysOfNoteEditor[] = {commands::KeyNextBeam,
                                          commands::BeamNotes,
                                          commands::KeyInsertTool,
                                          commands::KeyDot,
                                          commands::ChangeHalfBeamDirection,
                                          commands::DeleteArticulations,
                                          commands::SplitVoices,
                                          commands::SwapStems,
                                          commands::SelectTool,
                                          commands::FlipStem,
                                          commands::UnifySignatures,
                                          commands::KeyMultipleTie,
                                          commands::KeyDeleteTool,
                                          commands::VerticalAlignment,
                                          commands::KeyCluster};

// Undo and redo

ViewCommand HistoryCommand(CommandId command)
{
    // One builder serves all four history commands: the id settles the direction and whether the
    // user is asked for a number of steps.
    const bool ofRedo = command == commands::Redo || command == commands::RedoList;
    const bool asks = command == commands::UndoList || command == commands::RedoList;
    const auto replay = [=](ScoreContext& editing) {
        CUndoHistory& history = editing.GetScore().GetDocument().GetHistory();
        const CommandId single = ofRedo ? commands::Redo : commands::Undo;
        // Plain Undo and Redo take one step. The list commands take as many as the frame returns,
        // and with 0 neither the loop nor the layout below runs.
        const int steps = asks ? TheApp().GetFrame()->ShowUndoRedoList(single, editing.GetScore().GetDocument()) : 1;
        for (int step = 0; step < steps; ++step) {
            ofRedo ? history.Redo() : history.Undo();
            // The context hears of every step that is undone, not once at the end. A redo does not
            // tell it.
            if (!ofRedo)
                editing.NoteWasTakenBack();
        }
        // The layout waits until the last step is replayed, so five steps from the list cost one
        // new layout and not five.
        if (steps > 0)
            editing.GetScore().RelayoutParts();
    };
    return EditCommand(command, replay, [=](ScoreContext& editing) {
        const CUndoHistory& history = editing.GetScore().GetDocument().GetHistory();
        // An open step belongs to an edit that is still under way. Neither direction is offered
        // until it is closed, whatever the history holds.
        return !editing.GetTransaction().IsStepOpen() && (ofRedo ? history.CanRedo() : history.CanUndo());
    });
}

void SelectAll(ScoreContext& editing)
{
    // While a text is being typed the command may belong to it. True means that the typing has
    // taken it, and the selection in the score stays as it is.
    if (editing.GetTyping().SelectAll())
        return;
    // Typing that did not take the command ends first, so that the selection is made in a score
    // that already has the text.
    editing.GetTyping().End();
    editing.SelectRange(-1, -1, -1);
    editing.SetSelectionBoundsToPage();
}

// Dialogs and menus

/// Larger names and diagrams would lie on each other, and on the words of the line above.
void ChangeChordSizes(ScoreContext& editing, const COpScoreChordSizes::Value& percents)
{
    CScore& score = editing.GetScore();
    // One larger value is enough to count as growth: from {100, 100} to {80, 120}, grow is true
    // because of the second number.
    const auto [scale, nameSize] = ScoreChordSizesSetting().Get(score);
    const bool grow = percents.first > scale || percents.second > nameSize;
    CEditTransaction& transaction = editing.GetTransaction();
    // This lives until the function returns, so the new sizes, the spacing and the room for
    // diagrams all fall within one level of the transaction.
    const EditLevel step(transaction, undo::ChangeSpacing);
    std::vector<FeetOfPages> feet;
    std::list<PageRefill> refills; // They look at the lines as they are.
    for (const auto& part : score.GetParts()) {
        // Taken for every part before the sizes change, because Keep needs the state from before
        // the new layout.
        feet.emplace_back(*part);
        if (grow)
            refills.emplace_back(transaction, *part);
    }
    transaction.Run<COpScoreChordSizes>(score, percents);
    // The refills were made before the operation and do their work after it, when the new sizes
    // are in force.
    for (PageRefill& refill : refills)
        refill.SpaceCrowdedChordSymbols();
    score.RelayoutParts();
    // This has to follow the new layout: what was noted of the pages at the start is now applied
    // to the lines as they have come to lie.
    for (const FeetOfPages& ofPart : feet)
        ofPart.Keep(transaction);
    // Room for diagrams comes last and in a loop of its own, so the lines are collected after the
    // feet of all parts have been dealt with.
    for (const auto& part : score.GetParts()) {
        if (grow)
            MakeRoomForDiagrams(transaction, part->CollectLines());
    }
}

void EditDocumentPreferences(ScoreContext& editing)
{
    CVexmora4Doc& document = editing.GetView().GetScoreDocument();
    CScore& score = editing.GetScore();
    // The three old values are read before the dialog, which writes its choices straight into the
    // settings. Without them the changes could not be told apart afterwards.
    const int32_t chords = document.GetPageInt(setting::ChordAppearance);
    const auto sizes = ScoreChordSizesSetting().Get(score);
    const int32_t lyrics = ScoreLyricsSetting().Get(score);
    if (!document.ShowPreferences())
        return;
    // What the dialog has written is kept here, since the next line overwrites it with the old
    // sizes.
    const auto chosenSizes = ScoreChordSizesSetting().Get(score);
    ScoreChordSizesSetting().Set(score, sizes); // An undo takes the new ones back with the room that they need.
    if (const int32_t chosen = document.GetPageInt(setting::ChordAppearance); chosen != chords) {
        // The old value goes back first, so that ChooseChordAppearance makes the change itself,
        // starting from the state before the dialog.
        document.SetPageInt(setting::ChordAppearance, chords);
        ChooseChordAppearance(editing, chosen);
    }
    // By now the score has its old sizes again, and ChangeChordSizes relies on that: going from
    // 100 to 120 it must still read 100, or it would see no growth and make no room.
    if (chosenSizes != sizes)
        ChangeChordSizes(editing, chosenSizes);
    // Only turning the lyrics on takes this way, with the old value put back so that ShowLyrics
    // does the switching. Any other choice stays as the dialog left it.
    if (lyrics != setting::ShowLyrics && ScoreLyricsSetting().Get(score) == setting::ShowLyrics) {
        ScoreLyricsSetting().Set(score, lyrics);
        ShowLyrics(editing);
    }
    // Done after every confirmed dialog, whichever setting was changed, and before the layout that
    // shows the numbers.
    for (const auto& part : score.GetParts())
        part->GetSystemManager().RenumberBars();
    score.RelayoutParts();
}

void ShowChordLibrary(ScoreContext& editing) { CGuchMainDlg(&editing.GetScore().GetDocument()).RunModal(); }

void ChangeTextStyles(ScoreContext& editing)
{
    // A negative result leaves the layout alone; 0 counts as a result like any higher number.
    if (EditTextStyles(editing.GetScore(), 0, false) >= 0)
        editing.GetScore().RelayoutParts();
}

void ShowMenuAtMouse(ScoreContext& editing)
{
    CVexmora4View& view = editing.GetView();
    // The command can come without a click, so the place is asked of the system and may lie
    // outside the window. It is then moved to the nearest edge: in a window 800 wide, 950 becomes
    // 799 and -40 becomes 0. With max outermost, an empty window gives 0 and not -1.
    const CPoint mouse = view.MapPointFromScreen(CPoint::FromQPoint(QCursor::pos()));
    const CRect window = view.GetClientArea();
    view.ShowScoreMenu(
        {std::max(std::min(mouse.x, window.right - 1), 0), std::max(std::min(mouse.y, window.bottom - 1), 0)});
}

} // namespace

void CVexmora4View::RegisterCommands()
{
    // Each group of commands has its own function for this; the table further down holds those
    // whose work is defined above.
    RegisterClipboardCommands();
    RegisterSelectionCommands();
    RegisterStructureCommands();
    RegisterStaffCommands();
    RegisterWholeScoreCommands();
    RegisterToolCommands();
    RegisterPaletteCommands();
    RegisterVoiceCommands();
    RegisterDisplayCommands();
    RegisterOutputCommands();
    RegisterScanViewCommands();
    RegisterCommandTable<CVexmora4View>(CommandTarget::View,
                                        {
                                            HistoryCommand(commands::Undo),
                                            HistoryCommand(commands::UndoList),
                                            HistoryCommand(commands::Redo),
                                            HistoryCommand(commands::RedoList),
                                            EditCommand(commands::SelectAll, &SelectAll),
                                            EditCommand(commands::DocumentPreferences, &EditDocumentPreferences),
                                            EditCommand(commands::TextStyles, &ChangeTextStyles),
                                            EditCommand(commands::ChordLibrary, &ShowChordLibrary),
                                            EditCommand(commands::ScoreProperties, &ShowMenuAtMouse),
                                            // In the table of commands, but without work: nothing leads to it.
                                            OptionCommand(commands::ScoreTestCommand, [](ScoreContext&) {}),
                                        });
    // The connection comes on top of the command's own work. A command without an action at this
    // moment is passed over, so the actions must exist before this runs.
    for (const CommandId command : KeysOfNoteEditor)
        if (const QAction* action = GetAcceleratorManager().FindAction(int(command)))
            QObject::connect(action, &QAction::triggered, &ShowNoteEditorTab);
}

} // namespace vx
