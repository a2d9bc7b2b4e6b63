#pragma once

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "UI/MidiViews/MidiView.h"

namespace vx {

/// Registers the commands that all MIDI views answer, for a class that derives from CView and CMidiView.
template <class View>
void RegisterMidiViewCommands()
{
    RegisterCommandTable<View>(
        CommandTarget::View,
        {
            {commands::ShowActualPlayback, &View::OnShowActualPlayback, &View::OnUpdateShowActualPlayback},
            {{commands::SnapNothing, commands::Snap32ndTriplet}, &View::OnSnap, &View::OnUpdateSnap},
            {commands::SynchronizeViews, &View::OnSynchronize, &View::OnUpdateSynchronize},
            {commands::SelectRange, &View::OnSelect},
        });
}

/// The same for undo and redo, in the views that edit.
template <class View>
void RegisterMidiHistoryCommands()
{
    for (const CommandId command : {commands::Undo, commands::UndoList, commands::Redo, commands::RedoList})
        RegisterCommandTable<View>(CommandTarget::View,
                                   {{int(command), &View::OnHistoryCommand, &View::OnUpdateHistoryCommand}});
}

/// A command that is grey while the test fails, and ends a drag before it does its work. Both take the view.
template <class View, class Action, class Test>
CommandDefinition<View> MidiEditCommand(CommandId command, Action action, Test isEnabled)
{
    return {int(command),
            [=](View* view) {
                view->EndDrag();
                if (std::invoke(isEnabled, *view))
                    std::invoke(action, *view);
            },
            [=](View* view, CCmdUI* ui) { ui->SetEnabled(bool(std::invoke(isEnabled, *view))); }};
}

} // namespace vx
