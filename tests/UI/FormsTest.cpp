/*
 * Builds the program's dialogs from small documents made in memory, and checks what one of them
 * suggests for the music it is given. The first test prepares the objects that the constructors
 * need and hands CheckForms a table of names and functions, each of which makes one form. The
 * other two set transpositions or key signatures in a new score, then construct a CUnifyScoreDlg
 * and read its unifyKeys at once, so they test the choice the dialog starts with, before a user
 * touches it.
 */
#include "Framework/FormCheck.h"

#include "Framework/GuiTest.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Console/MidiConsole.h"
#include "UI/Console/MidiPlayRangeDialog.h"
#include "UI/Console/MiniConsole.h"
#include "UI/Dialogs/Chords/GuchMainDlg.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/Dialogs/Document/DialogPaste.h"
#include "UI/Dialogs/Document/DialogUndoRedo.h"
#include "UI/Dialogs/Document/ImageAssociateNotFoundDlg.h"
#include "UI/Dialogs/Document/NewEmfDlg.h"
#include "UI/Dialogs/Document/PageTemplateSettings.h"
#include "UI/Dialogs/Document/PartNameDlg.h"
#include "UI/Dialogs/Document/TempoDlg.h"
#include "UI/Dialogs/Document/UnifyScoreDlg.h"
#include "UI/Dialogs/Layout/EMFSystemDlg.h"
#include "UI/Dialogs/Layout/ENFSpacingDlg.h"
#include "UI/Dialogs/Layout/RelinkDlg.h"
#include "UI/Dialogs/Layout/TransposeDlg.h"
#include "UI/Dialogs/Midi/BarDialogs.h"
#include "UI/Dialogs/Midi/DrumTrackCreateDialog.h"
#include "UI/Dialogs/Midi/Midi2ScoreDialog.h"
#include "UI/Dialogs/Midi/MidiEventDialog.h"
#include "UI/Dialogs/Midi/MidiNewView.h"
#include "UI/Dialogs/Midi/MidiPasteDialog.h"
#include "UI/Dialogs/Midi/MidiSelectionDialog.h"
#include "UI/Dialogs/Midi/MidiTrackDialog.h"
#include "UI/Dialogs/Midi/MidiVelocityDurationDialog.h"
#include "UI/Dialogs/Midi/NewEventDialog.h"
#include "UI/Dialogs/Midi/SelectAutoDrumPtrn.h"
#include "UI/Dialogs/Program/AboutDlg.h"
#include "UI/Dialogs/Program/LanguageSettingsDlg.h"
#include "UI/Dialogs/Program/TaskDlg.h"
#include "UI/Dialogs/Recognition/RecognitionDlg.h"
#include "UI/Dialogs/Recognition/SummaryAfterRecogDlg.h"
#include "UI/Dialogs/Sound/FluidSynthPlaybackSetupWidget.h"
#include "UI/Dialogs/Sound/MidiDeviceDialog.h"
#include "UI/Dialogs/Sound/MidiMetronomeDialog.h"
#include "UI/Dialogs/Sound/VstPluginsManageWidget.h"
#include "UI/Dialogs/Staves/DrumSetDlg.h"
#include "UI/Dialogs/Staves/StaffPropDlg.h"
#include "UI/Dialogs/Staves/TemplateNameDialogs.h"
#include "UI/Dialogs/Structure/ScrStrucDlg.h"
#include "UI/Dialogs/Structure/ScrStrucInfoDlg.h"
#include "UI/Dialogs/Symbols/BarlineDialogs.h"
#include "UI/Dialogs/Symbols/DynaChunkPropDlg.h"
#include "UI/Dialogs/Symbols/ExpressionDlg.h"
#include "UI/Dialogs/Symbols/OrnamentDialogs.h"
#include "UI/Dialogs/Symbols/SignatureDialogs.h"
#include "UI/Dialogs/Symbols/StemPropDlg.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/Dialogs/Symbols/TextStylesLibDialog.h"
#include "UI/Dialogs/Symbols/TextStylesNewDlg.h"
#include "UI/Dialogs/Symbols/TupletPropertiesDlg.h"
#include "UI/Dialogs/WholeScore/AddEmptyPagesDlg.h"
#include "UI/Dialogs/WholeScore/AssociateDlg.h"
#include "UI/Dialogs/WholeScore/BracketDlg.h"
#include "UI/Dialogs/WholeScore/FirstPageDlg.h"
#include "UI/Dialogs/WholeScore/FormatScoreDlg.h"
#include "UI/Dialogs/WholeScore/GotoDlg.h"
#include "UI/Dialogs/WholeScore/InstrumentTemplatesDialog.h"
#include "UI/Jukebox/JukeboxDialog.h"
#include "UI/Jukebox/JukeboxFloating.h"
#include "UI/Palettes/CustomValueDialogs.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Palettes/PaletteSelectorDlg.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

namespace {

using namespace vx;

// Each row pairs a name with a function that makes the form. The name need not be that of the
// class: three rows make a CMidiDeviceDialog, under CMidiDeviceDlg, CFluidSynthPlaybackSetupWidget
// and CNativePluginsManagerWidget. A new form gets a row of its own, and whatever its constructor
// needs is declared above the call, since the functions capture the locals by reference.
TEST_F(GuiTest, EveryFormIsWhole)
{
    const CETextStyleMgr styles;
    // The test puts nothing into this document, so the forms that take its score, MIDI or history
    // have to cope with a new one. It is const, which keeps the rows from handing out anything but
    // read access.
    const CScoreDocument document;
    // Not const, and one object serves the three custom palette dialogs.
    CustomValues values;
    // In contrast to the document above, this one gets a part, for the dialogs that want a staff,
    // a measure or a context.
    CScoreDocument filled;
    // The staff belongs to the filled document and is only referred to here, so that document has
    // to live as long as the rows that use it.
    const CStaff& staff =
        *filled.GetScore().InsertPartWithUndo(filled.GetTransaction(), 0)->GetSystemManager().GetStaff(0);
    CVexmora4View view;
    // Declared after the document and the view that it is given. Locals are destroyed in reverse
    // order, so the context goes before them.
    ScoreContext context(filled.GetScore(), filled.GetTransaction(), view);
    // An assertion rather than an expectation: if it fails, the test ends here, and the rows for
    // spacing, systems and relinking are not tried with a context that is out of step.
    ASSERT_TRUE(context.KeepInStep());
    // This rest stands in no score. CStemPropDlg gets it with a null second argument.
    const CRestChunk rest(1);
    // Find must have a result for this tag, as it is dereferenced at once. The symbol is copied
    // into a local that lasts through the call below.
    const PlayedSymbol crescendo = *PlayedSymbol::Find(tags::Crescendo, 1, 0);
    // Both template dialogs, for loading and for saving, get this list with its single name.
    const std::vector<CString> names = {"Rock Kit"};
    // Nothing is copied to the clipboard, so the paste dialog is built for an empty one.
    ScoreClipboard clipboard;
    CScoreDocument played;
    // The MIDI dialogs need real objects: a part for pasting and for the file dialog, its first
    // track, and an event. The order is fixed, since the bar is appended to the part and the metre
    // is set in the bar.
    CMidiPart& midiPart = played.GetMidi().CreatePart(0);
    // A bar of 3/4. The call gives back the event it made, and this is what CMidiEventDialog is
    // opened on.
    CMidiTrackEvent& metre = *midiPart.AppendSystem().SetMetreWithUndo(played.GetTransaction(), {3, 4});
    // Made from the part of the staff above, so the bracket dialog has a part with a staff to work
    // on.
    CStaffBracketing groups(staff.GetPart());
    // The rows hold functions, not forms, so no dialog exists until CheckForms asks for it.
    // Constructing them all in the table would have every form alive at once.
    CheckForms(
        "UI",
        {
            {"CDialogDocumentPageSetup", [] { return std::make_unique<CDialogDocumentPageSetup>(); }},
            {"CDialogPaste", [&] { return std::make_unique<CDialogPaste>(clipboard); }},
            {"CDialogUndoRedo", [&] { return std::make_unique<CDialogUndoRedo>(document.GetHistory(), false); }},
            {"CAboutDlg", [] { return std::make_unique<CAboutDlg>(false); }},
            {"CAddEmptyPagesDlg", [] { return std::make_unique<CAddEmptyPagesDlg>(); }},
            {"CAssociateDlg", [] { return std::make_unique<CAssociateDlg>(); }},
            {"CBracketDlg", [&] { return std::make_unique<CBracketDlg>(groups); }},
            {"CFirstPageDlg", [] { return std::make_unique<CFirstPageDlg>(); }},
            {"CFormatScoreDlg", [] { return std::make_unique<CFormatScoreDlg>(CFormatScoreDlg::Present()); }},
            {"CGotoDlg", [] { return std::make_unique<CGotoDlg>(); }},
            {"CInstrumentTemplatesDlg", [] { return std::make_unique<CInstrumentTemplatesDialog>(); }},
            {"CScrStrucDlg", [] { return std::make_unique<CScrStrucDlg>(ScrStrucLayout()); }},
            {"CScrStrucInfoDlg", [] { return std::make_unique<CScrStrucInfoDlg>(); }},
            {"CAltEndRepDlg", [] { return std::make_unique<CAltEndRepDlg>(); }},
            {"CArpeggioPropDlg", [] { return std::make_unique<CArpeggioPropDlg>(); }},
            {"CBarlinePropertiesDlg", [] { return std::make_unique<CBarlinePropertiesDlg>(); }},
            {"CCustTabDlg", [] { return std::make_unique<CCustTabDlg>(); }},
            {"CDrumSetDlg", [] { return std::make_unique<CDrumSetDlg>(); }},
            {"CDynaChunkPropDlg", [&] { return std::make_unique<CDynaChunkPropDlg>(crescendo); }},
            {"CExpressionDlg", [] { return std::make_unique<CExpressionDlg>(); }},
            {"CKeySignaturePropertiesDlg", [] { return std::make_unique<CKeySignaturePropertiesDlg>(); }},
            {"CLoadTemplateDlg", [&] { return std::make_unique<CLoadTemplateDlg>(names); }},
            {"CSaveTemplateDlg", [&] { return std::make_unique<CSaveTemplateDlg>(names); }},
            {"CStaffPropDlg", [&] { return std::make_unique<CStaffPropDlg>(staff, nullptr); }},
            {"CStemPropDlg", [&] { return std::make_unique<CStemPropDlg>(rest, nullptr); }},
            {"CTimeSignaturePropertiesDlg", [] { return std::make_unique<CTimeSignaturePropertiesDlg>(); }},
            {"CTrillPropDlg", [] { return std::make_unique<CTrillPropDlg>(); }},
            {"CTupletPropertiesDlg", [] { return std::make_unique<CTupletPropertiesDlg>(); }},
            {"CENFSpacingDlg", [&] { return std::make_unique<CENFSpacingDlg>(context); }},
            {"CTransposeDlg", [&] { return std::make_unique<CTransposeDlg>(*staff.GetMeasure(0), ScoreSelection()); }},
            {"CEMFSystemDlg", [&] { return std::make_unique<CEMFSystemDlg>(context, false); }},
            {"CRelinkDlg", [&] { return std::make_unique<CRelinkDlg>(context); }},
            {"CGuchMainDlg", [&] { return std::make_unique<CGuchMainDlg>(&document); }},
            {"CImageAssociateNotFoundDlg", [] { return std::make_unique<CImageAssociateNotFoundDlg>(); }},
            {"CMidi2ScoreDialog", [&] { return std::make_unique<CMidi2ScoreDialog>(document.GetMidi()); }},
            {"CMidiEventDialog", [&] { return std::make_unique<CMidiEventDialog>(metre); }},
            {"CMidiFileDialog", [&] { return std::make_unique<CMidiFileDialog>(midiPart, nullptr); }},
            {"CMidiPasteDialog", [&] { return std::make_unique<CMidiPasteDialog>(midiPart); }},
            {"CMidiSelectionDialog", [&] { return std::make_unique<CMidiSelectionDialog>(played.GetMidi()); }},
            {"CMidiSystemDialog", [&] { return std::make_unique<CMidiSystemDialog>(BarSettings()); }},
            {"CMidiTrackDialog", [&] { return std::make_unique<CMidiTrackDialog>(midiPart.GetFirstTrack()); }},
            {"CMidiVelocityDurationDialog", [&] { return std::make_unique<CMidiVelocityDurationDialog>(); }},
            {"CNewEventDialog", [&] { return std::make_unique<CNewEventDialog>(); }},
            {"CMidiConsole", [] { return std::make_unique<CMidiConsole>(); }},
            {"CFluidSynthSoundfontsLibraryDlg", [] { return std::make_unique<CFluidSynthSoundfontsLibraryDlg>(); }},
            {"CJukeboxDialog", [] { return std::make_unique<CJukeboxDialog>(); }},
            {"CJukeboxFloating", [] { return std::make_unique<CJukeboxFloating>(); }},
            {"CMidiMetronomeDialog", [] { return std::make_unique<CMidiMetronomeDialog>(); }},
            {"CVstPlaybackSetupDialog", [] { return std::make_unique<CVstPlaybackSetupDialog>(); }},
            {"CMidiDeviceDlg", [] { return std::make_unique<CMidiDeviceDialog>(); }},
            {"CFluidSynthPlaybackSetupWidget", [] { return std::make_unique<CMidiDeviceDialog>(); }},
            {"CNativePluginsManagerWidget", [] { return std::make_unique<CMidiDeviceDialog>(); }},
            {"CMidiPlayRangeDialog", [] { return std::make_unique<CMidiPlayRangeDialog>(); }},
            {"CVXMiniConsole", [] { return std::make_unique<CVXMiniConsole>(); }},
            {"CNewEmfDlg", [] { return std::make_unique<CNewEmfDlg>(); }},
            {"CPageTemplateSettings", [] { return std::make_unique<CPageTemplateSettings>(); }},
            {"CPalCustomRestDlg", [&] { return std::make_unique<CPalCustomRestDlg>(values); }},
            {"CPalCustomRhytmicGroupDlg", [&] { return std::make_unique<CPalCustomRhytmicGroupDlg>(values); }},
            {"CPalCustomTimeSignatureDlg", [&] { return std::make_unique<CPalCustomTimeSignatureDlg>(values); }},
            {"CPaletteSelectorDlg", [] { return std::make_unique<CPaletteSelectorDlg>(); }},
            {"CPartNameDlg", [] { return std::make_unique<CPartNameDlg>(); }},
            {"CRecognitionDlg", [] { return std::make_unique<CRecognitionDlg>(); }},
            {"CSummaryAfterRecogDlg", [] { return std::make_unique<CSummaryAfterRecogDlg>(RecogSummary()); }},
            {"CTempoDlg", [] { return std::make_unique<CTempoDlg>(); }},
            {"CUnifyScoreDlg", [&] { return std::make_unique<CUnifyScoreDlg>(document.GetScore()); }},
            {"CDrumTrackCreateDialog", [&] { return std::make_unique<CDrumTrackCreateDialog>(document.GetMidi()); }},
            {"CMidiNewView", [&] { return std::make_unique<CMidiNewView>(document.GetMidi()); }},
            {"CSelectAutoDrumPtrn", [&] { return std::make_unique<CSelectAutoDrumPtrn>(document.GetScore()); }},
            {"CLanguageSettingsDlg", [] { return std::make_unique<CLanguageSettingsDlg>(); }},
            {"CTaskDlg", [] { return std::make_unique<CTaskDlg>(); }},
            {"CTextStylesDlg", [&] { return std::make_unique<CTextStylesDlg>(styles); }},
            {"CTextStylesLibDialog", [&] { return std::make_unique<CTextStylesLibDialog>(styles.styles); }},
            {"CTextStylesNewDlg", [] { return std::make_unique<CTextStylesNewDlg>(); }},
        });
}

// Checks the suggestion for a single staff whose instrument sounds lower than written. The same
// score serves all rounds, because each round sets the transposition anew and constructs a new
// dialog.
TEST_F(GuiTest, KeysOfTransposingInstrumentsStayUnlessTheUserWantsThemUnified)
{
    CScoreDocument document;
    CScore& score = document.GetScore();
    CStaff& staff = *score.InsertPartWithUndo(document.GetTransaction(), 0)->GetSystemManager().GetStaff(0);
    // An octave, -12, leaves the name of the key as it is, so unifying is still suggested, as with
    // 0. At -2 the written key differs from the sounding one, and unifying it with other staves
    // would spoil it. Only the first entry names its type: the compiler takes the element type
    // from it, and the bare braces after it follow.
    for (const auto& [transposition, areUnified] : {std::pair(0, true), {-12, true}, {-2, false}}) {
        staff.GetVoiceInstrument(0).SetTranspose(transposition);
        // The dialog is a temporary made after SetTranspose, so unifyKeys reflects the
        // transposition of this round. A failure prints that number.
        EXPECT_EQ(CUnifyScoreDlg(score).unifyKeys, areUnified) << transposition;
    }
}

// Tells a misread key from a staff that is meant to have another key than its neighbour. Each case
// is a score of two staves and two lines with one bar each, and the dialog is asked what it
// suggests.
TEST_F(GuiTest, AKeyThatAStaffHasInEachLineIsItsOwn)
{
    struct Case
    {
        const char* name;
        // The index is the number of the bar, which is also that of the line, as each line has one
        // bar. Negative numbers are flats and positive ones sharps.
        std::array<int, 2> upper, lower; ///< the keys of two lines
        // The value that unifyKeys should have when the dialog opens.
        bool areUnified;
    };
    // What counts is the distance between the staves in each line. In "one misread" it is 0, then
    // 2, so the odd key is taken for an error and unifying is suggested. For the clarinet it is 2
    // in both lines: -1 against -3. In "which change" the keys move on, but -1 against -3 and 2
    // against 0 are both 2 apart, so the upper staff still has keys of its own.
    for (const auto& [name, upper, lower, areUnified] :
         {Case{"the same", {-3, -3}, {-3, -3}, true}, Case{"one misread", {-3, -3}, {-3, -1}, true},
          Case{"a clarinet above a piano", {-1, -1}, {-3, -3}, false}, Case{"which change", {-1, 2}, {-3, 0}, false}}) {
        SCOPED_TRACE(name);
        // A new document for each case, so that no staves, bars or keys are left from the one
        // before.
        CScoreDocument document;
        CEditTransaction& edit = document.GetTransaction();
        CSystemManager& manager = document.GetScore().InsertPartWithUndo(edit, 0)->GetSystemManager();
        // Loops up to the wanted count, so the test does not depend on how many staves a new part
        // begins with. The same goes for the bars below.
        while (manager.GetStaffCount() < 2)
            manager.InsertStaffWithUndo(edit, CStaff::Normal, 1);
        while (manager.GetSystemCount() < 2)
            manager.InsertSystemWithUndo(edit, 1, false);
        for (int bar = 0; bar < 2; ++bar) {
            // Makes the bar begin a line. Without it both keys of a staff could stand in one line,
            // and the case would no longer be about two lines.
            manager.GetSystem(bar)->SetPlaceInLine(true);
            manager.GetSystem(bar)->GetMeasure(0)->SetKeySignatureWithUndo(edit, upper[bar], true);
            manager.GetSystem(bar)->GetMeasure(1)->SetKeySignatureWithUndo(edit, lower[bar], true);
        }
        // Constructed only when both staves have their keys in both bars, since the suggestion is
        // read straight after construction.
        EXPECT_EQ(CUnifyScoreDlg(document.GetScore()).unifyKeys, areUnified);
    }
}

} // namespace
