// The commands for the colours of voices, and the tool that puts stems into another voice.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/Menu.h"
#include "Framework/GDI/ColorRef.h"
#include "Score/ProgramSettings.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

#include <QCursor>

namespace vx {

namespace {

constexpr MenuId VoiceMenu = 64754;
constexpr QSize SwatchSize(16, 16);

// The modes are 0, 1 and 2, so the mask gets 3, which is binary 11 and covers them. Another mode
// put before the mask would make it 4, and reading through it would fail.
enum VoiceColours : uint32_t
{
    BlackVoices,
    ColoursByVoice,
    ColoursByPart,
    VoiceColoursMask
};

// Other bits share this setting, so it can't be compared directly: a stored 0x12 gives 0x12 & 3 =
// 2, which is ColoursByPart.
uint32_t GetVoiceColours() { return TheApp().GetDword(app_setting::VoiceColourMode) & VoiceColoursMask; }

void SetVoiceColours(ScoreContext& editing, VoiceColours mode)
{
    // Keeps the bits that aren't part of the mode: 0x12 leaves 0x10, and with ColoursByVoice 0x11
    // is stored.
    const uint32_t others = TheApp().GetDword(app_setting::VoiceColourMode) & ~uint32_t(VoiceColoursMask);
    TheApp().SetDword(app_setting::VoiceColourMode, others | mode);
    TheApp().UpdateAllDocuments();
    // Must follow SetDword, because the indicator reads the mode back from the settings.
    UpdateVoiceIndicator(editing);
}

ViewCommand VoiceColourCommand(CommandId command, VoiceColours mode)
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { SetVoiceColours(editing, mode); },
        [=](ScoreContext&) { return GetVoiceColours() == mode; });
}

void ToggleVoiceColours(ScoreContext& editing)
{
    // Colours by part aren't remembered: from there the first press gives black, and the next
    // gives colours by voice.
    SetVoiceColours(editing, GetVoiceColours() == BlackVoices ? ColoursByVoice : BlackVoices);
}

/// What is selected goes to the voice at once. Otherwise that happens to what the user clicks from now on.
ViewCommand VoiceCommand(CommandId command)
{
    // Counted from 1, by the distance from Voice1, so the ids of the voices must be consecutive.
    const int voice = int(command - commands::Voice1) + 1;
    return EditCommand(command, [=](ScoreContext& editing) {
        // The current voice counts from 1, but MoveSelectionToVoice from 0: the command Voice3
        // stores 3 here and passes 2 below. It is stored in either case, whether or not a
        // selection moves.
        editing.currentVoice = voice;
        UpdateVoiceIndicator(editing);
        if (MoveSelectionToVoice(editing, voice - 1))
            return;
        Palette().SetTool(editmode::ChangeVoice);
        editing.GetView().ShowChosenTool();
    });
}

/// Below its button on the ribbon, or else at the mouse.
void ChooseVoice(ScoreContext&)
{
    // Set before the menu opens, so the tool stays chosen even when the menu is closed without
    // picking a voice.
    Palette().SetTool(editmode::ChangeVoice);
    CMenu menu;
    LoadMenuById(menu, VoiceMenu);
    // Entries and colours are matched by position alone. The menu must list the voices in the
    // order of ScoreColourSettings and have no more entries than that table.
    for (int voice = 0; voice < menu.actions().size(); ++voice) {
        QPixmap swatch(SwatchSize);
        swatch.fill(QColorFromColorRef(TheApp().GetPageDword(ScoreColourSettings[size_t(voice)].id)));
        menu.actions()[voice]->setIcon(swatch);
        menu.actions()[voice]->setIconVisibleInMenu(true);
    }
    GetAcceleratorManager().UpdateCommandStates();
    const CRect button = TheApp().GetFrame()->GetVoiceColorButtonRect();
    menu.TrackPopup(button.IsEmpty() ? CPoint::FromQPoint(QCursor::pos()) : CPoint(button.left, button.bottom));
}

} // namespace

void UpdateVoiceIndicator(const ScoreContext& editing)
{
    // Does nothing while there is no main frame. The flag tells coloured from black, so colours by
    // voice and by part look the same to the buttons.
    if (CMainFrame* frame = TheApp().GetFrame())
        frame->SetVoiceButtons(editing.currentVoice, GetVoiceColours() != BlackVoices);
}

// The tool for changing voices is enabled just for colours by voice; with black notes or colours
// by part its button is disabled, though the Voice commands can still set the tool.
void RegisterVoiceCommands()
{
    RegisterCommandTable<CVexmora4View>(CommandTarget::View,
                                        {
                                            VoiceColourCommand(commands::VoicesBlack, BlackVoices),
                                            VoiceColourCommand(commands::ColorByVoice, ColoursByVoice),
                                            VoiceColourCommand(commands::ColorByPart, ColoursByPart),
                                            OptionCommand(commands::VoiceVisibility, &ToggleVoiceColours),
                                            OptionCommand(
                                                commands::VoiceColorTool, &ChooseVoice,
                                                [](ScoreContext&) { return Palette().HasMode(editmode::ChangeVoice); },
                                                [](ScoreContext&) { return GetVoiceColours() == ColoursByVoice; }),
                                            VoiceCommand(commands::Voice1),
                                            VoiceCommand(commands::Voice2),
                                            VoiceCommand(commands::Voice3),
                                            VoiceCommand(commands::Voice4),
                                            // No menu has it, because a stem has only four.
                                            VoiceCommand(commands::Voice5),
                                        });
}

} // namespace vx
