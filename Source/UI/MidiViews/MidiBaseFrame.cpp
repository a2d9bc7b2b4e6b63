/*
 * Prepares the windows in which MIDI views open. The status bar is divided before the base class
 * creates the frame; after the first update, an opened MIDI document either has its conversion to
 * a score started by a posted command, or the user is told that such a command exists.
 */
#include "UI/MidiViews/MidiBaseFrame.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"

#include <QCoreApplication>

namespace vx {

namespace {

constexpr int MidiPaneWidths[] = {100, 100, 100, 100, 0, 0, 0, 0, 0, 30}; // from pane 1 on

void ExplainConversion()
{
    CCheckedMessageBox message;
    // The box starts ticked, so a user who merely closes the message stores false in the setting
    // and is not told again.
    message.checked = true;
    message.ShowMessage(
        QCoreApplication::translate("CCheckedMessageBox", "Convert MIDI to ENF information"),
        QCoreApplication::translate("CCheckedMessageBox",
                                    "Convert MIDI data to a Vexmora document.\nOr select EDIT > Convert MIDI to ENF"),
        QCoreApplication::translate("CCheckedMessageBox", "Got it! Never show this dialog again"), box::Information);
    TheApp().SetBool(app_setting::ExplainMidiToScore, !message.checked);
}

} // namespace

int CMidiBaseFrame::OnCreate(CreateRecord& record)
{
    int pane = 0;
    // The increment comes before the call, so pane 0 is left alone and the first width goes to
    // pane 1; TimePane, number 3, gets 100.
    for (const int width : MidiPaneWidths)
        GetStatusBar()->SetPaneWidth(++pane, width);
    return CChildFrame::OnCreate(record);
}

void CMidiBaseFrame::InitialUpdate(CDocument* document, bool makeVisible)
{
    CChildFrame::InitialUpdate(document, makeVisible);
    const auto* music = DynamicDowncast<CVexmora4Doc>(document);
    if (music == nullptr || music->IsScoreDocument() || (TheApp().modeFlags & mode::Silent) != 0)
        return;
    if (TheApp().TakeMode(mode::ConvertOpenedMidi))
        GetAcceleratorManager().PostCommand(commands::MidiToScore);
    else if (TheApp().GetBool(app_setting::ExplainMidiToScore))
        ExplainConversion();
}

bool CMidiKaraokeFrame::BeforeCreate(CreateRecord& record)
{
    const CRect room = TheApp().GetFrame()->GetMdiViewportRect();
    // Full width and a third of the height: a viewport of 1200 by 900 gives a band of 1200 by 300
    // at its top left corner.
    record.rect = {0, 0, room.Width(), room.Height() / 3};
    return CMidiBaseFrame::BeforeCreate(record);
}

} // namespace vx
