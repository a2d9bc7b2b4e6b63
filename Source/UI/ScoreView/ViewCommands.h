#pragma once

#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "UI/ScoreView/Vexmora4View.h"

/// The commands of score windows, and what their tables are written with. Whichever pane is active, they work in the
/// one that shows the score, and they are grey while there is no score to show.
namespace vx {

class CStaff;

using ViewCommand = CommandDefinition<CVexmora4View>;
using ContextAction = std::function<void(ScoreContext& editing)>;
using ContextTest = std::function<bool(ScoreContext& editing)>;

/// Ends a drag, does the action, and has all views show the score anew. The action lays out what it has changed. The
/// command is grey in the print preview, and while the test fails. It is ticked while the other test holds.
ViewCommand EditCommand(CommandId command, ContextAction action, ContextTest isEnabled = {},
                        ContextTest isChecked = {});
/// Changes how things are shown or what the mouse does, and shows that. It is ticked while the test holds.
ViewCommand OptionCommand(CommandId command, ContextAction action, ContextTest isChecked = {},
                          ContextTest isEnabled = {});

void RegisterToolCommands();
void RegisterPaletteCommands();
void RegisterVoiceCommands();
void ChooseSymbol(ScoreContext& editing, CommandId symbol); ///< As its button on a palette does.

// Those that change the music: each group has its file in Editing/
void RegisterClipboardCommands();
void RegisterSelectionCommands();
void RegisterStructureCommands();
void RegisterStaffCommands();
void RegisterWholeScoreCommands();

// The dialogs of some of them open in other ways, too.
void ShowSystemManager(ScoreContext& editing, bool superSystem);
void EditStaffProperties(ScoreContext& editing, CStaff& staff, bool proposeTablature); ///< In the current line.
void EditHeading(ScoreContext& editing, bool composer); ///< Begins with the composer's name, or else with the title.
void EditPageSetup(ScoreContext& editing);
/// Diagrams need room that names do not, so a choice is an edit with its own step. A choice right after another one
/// takes that one back first, with the room that it made.
void ChooseChordAppearance(ScoreContext& editing, int32_t choice);
/// Where that takes other spaces between the notes, it is an edit with its own step.
void ShowLyrics(ScoreContext& editing);
/// Returns false when no notes and no rests are selected.
bool MoveSelectionToVoice(ScoreContext& editing, int voice);

void RegisterOutputCommands();
void RegisterScanViewCommands();
void RegisterDisplayCommands(); ///< What is shown, and how.

void UpdateVoiceIndicator(const ScoreContext& editing); ///< The ribbon shows the voice of this window.
void ShowNoteEditorTab();

} // namespace vx
