/*
 * Holds two constant tables that pair command ids with key texts, one for commands that stand in
 * menus and one for keys that need no menu. Each getter builds its vector on the first call and
 * hands out a reference to that same object from then on. QT_TRANSLATE_NOOP leaves the literals in
 * English and only marks them for Qt's lupdate under the context QObject, so the reader of a table
 * has to translate them. No key text occurs twice, within a table or across both, so check a new
 * key against both.
 */
#include "Resources/CommandKeys.h"

#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"

#include <QtGlobal>

namespace vx {

// The rows never change and live until the program destroys its statics, so pointers to them may
// be kept till then. The second key of a row can be null and has to be tested before use.
const std::vector<MenuKeys>& GetKeysOfMenus()
{
    // Built inside the function, not at namespace scope, so that the table is ready even for a
    // caller that runs while other globals are being set up. A row with one text leaves the second
    // array element null: Save gives {"Ctrl+S", null}, Undo gives {"Ctrl+Z", "Alt+Backspace"}.
    // Swapping Undo's two texts would change the key shown in the menu. A third text in a row
    // would not compile.
    static const std::vector<MenuKeys> keys = {
        {commands::Exit, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Q")}},
        {commands::Bracketing, {QT_TRANSLATE_NOOP("QObject", "Ctrl+B")}},
        {commands::SystemManager, {QT_TRANSLATE_NOOP("QObject", "Ctrl+M")}},
        {commands::PartLinking, {QT_TRANSLATE_NOOP("QObject", "Ctrl+L")}},
        {commands::GoTo, {QT_TRANSLATE_NOOP("QObject", "Ctrl+G")}},
        {commands::Instruments, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Shift+I")}},
        {commands::New, {QT_TRANSLATE_NOOP("QObject", "Ctrl+N")}},
        {commands::Open, {QT_TRANSLATE_NOOP("QObject", "Ctrl+O")}},
        {commands::Save, {QT_TRANSLATE_NOOP("QObject", "Ctrl+S")}},
        {commands::TaskWindow, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Shift+T")}},
        {commands::Print, {QT_TRANSLATE_NOOP("QObject", "Ctrl+P")}},
        {commands::SelectAll, {QT_TRANSLATE_NOOP("QObject", "Ctrl+A")}},
        {commands::Undo, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Z"), QT_TRANSLATE_NOOP("QObject", "Alt+Backspace")}},
        {commands::Cut, {QT_TRANSLATE_NOOP("QObject", "Ctrl+X"), QT_TRANSLATE_NOOP("QObject", "Shift+Del")}},
        {commands::Copy, {QT_TRANSLATE_NOOP("QObject", "Ctrl+C"), QT_TRANSLATE_NOOP("QObject", "Ctrl+Ins")}},
        {commands::Paste, {QT_TRANSLATE_NOOP("QObject", "Ctrl+V"), QT_TRANSLATE_NOOP("QObject", "Shift+Ins")}},
        {commands::Redo, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Y")}},
        {commands::PasteReplace, {QT_TRANSLATE_NOOP("QObject", "Ctrl+R")}},
        {commands::Delete, {QT_TRANSLATE_NOOP("QObject", "Del"), QT_TRANSLATE_NOOP("QObject", "Backspace")}},
        {commands::RestoreDefaultVoices, {QT_TRANSLATE_NOOP("QObject", "Ctrl+U")}},
        {commands::Transpose, {QT_TRANSLATE_NOOP("QObject", "Ctrl+T")}},
        {commands::ZoomTool, {QT_TRANSLATE_NOOP("QObject", "Shift+Z")}},
        {commands::NewMidiView, {QT_TRANSLATE_NOOP("QObject", "Ctrl+I")}},
        {commands::PlaybackConsole, {QT_TRANSLATE_NOOP("QObject", "Ctrl+9")}},
        {commands::ScoreStructure, {QT_TRANSLATE_NOOP("QObject", "Shift+S")}},
        {commands::ShowVelocityControllers, {QT_TRANSLATE_NOOP("QObject", "Shift+V")}},
        {commands::ShowTempoControllers, {QT_TRANSLATE_NOOP("QObject", "Shift+R")}},
        {commands::ImageTestTool, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Shift+F5")}},
    };
    // The texts go out untranslated: a call to tr inside the table would freeze the language of
    // the first call, as the initialization runs only once.
    return keys;
}

// Unlike a menu row, a row here has a single text, and it is set in every row, so it needs no null
// test.
const std::vector<ProgramKey>& GetProgramKeys()
{
    // Digits follow the note values: 1 is a whole note and each step up to 8 halves it, so 3 is a
    // quarter and 8 a 128th; 9 breaks the sequence with the breve. Shift with a digit gives the
    // rest of the same value, but only up to Shift+6, the 32nd. Modifiers keep equal letters
    // apart: S is FlipStem here, while Shift+S and Ctrl+S belong to the menu table.
    static const std::vector<ProgramKey> keys = {
        {commands::FocusToolSearch, QT_TRANSLATE_NOOP("QObject", "Ctrl+F")},
        {commands::PaletteNoteWhole, QT_TRANSLATE_NOOP("QObject", "1")},
        {commands::PaletteNoteHalf, QT_TRANSLATE_NOOP("QObject", "2")},
        {commands::PaletteNoteQuarter, QT_TRANSLATE_NOOP("QObject", "3")},
        {commands::PaletteNote8th, QT_TRANSLATE_NOOP("QObject", "4")},
        {commands::PaletteNote16th, QT_TRANSLATE_NOOP("QObject", "5")},
        {commands::PaletteNote32nd, QT_TRANSLATE_NOOP("QObject", "6")},
        {commands::PaletteNote64th, QT_TRANSLATE_NOOP("QObject", "7")},
        {commands::PaletteNote128th, QT_TRANSLATE_NOOP("QObject", "8")},
        {commands::PaletteNoteBreve, QT_TRANSLATE_NOOP("QObject", "9")},
        {commands::KeyNextBeam, QT_TRANSLATE_NOOP("QObject", "A")},
        {commands::BeamNotes, QT_TRANSLATE_NOOP("QObject", "B")},
        {commands::KeyInsertTool, QT_TRANSLATE_NOOP("QObject", "C")},
        {commands::KeyDot, QT_TRANSLATE_NOOP("QObject", "D")},
        {commands::ChangeHalfBeamDirection, QT_TRANSLATE_NOOP("QObject", "F")},
        {commands::DeleteArticulations, QT_TRANSLATE_NOOP("QObject", "G")},
        {commands::SplitVoices, QT_TRANSLATE_NOOP("QObject", "H")},
        {commands::PaletteBarline, QT_TRANSLATE_NOOP("QObject", "I")},
        {commands::SwapStems, QT_TRANSLATE_NOOP("QObject", "L")},
        {commands::SelectTool, QT_TRANSLATE_NOOP("QObject", "O")},
        {commands::PaletteDynamicP, QT_TRANSLATE_NOOP("QObject", "P")},
        {commands::FlipStem, QT_TRANSLATE_NOOP("QObject", "S")},
        {commands::PaletteTriplet, QT_TRANSLATE_NOOP("QObject", "T")},
        {commands::UnifySignatures, QT_TRANSLATE_NOOP("QObject", "U")},
        {commands::KeyMultipleTie, QT_TRANSLATE_NOOP("QObject", "V")},
        {commands::KeyDeleteTool, QT_TRANSLATE_NOOP("QObject", "X")},
        {commands::VerticalAlignment, QT_TRANSLATE_NOOP("QObject", "Y")},
        {commands::KeyCluster, QT_TRANSLATE_NOOP("QObject", "Z")},
        {commands::ApplyAutoSpacing, QT_TRANSLATE_NOOP("QObject", "Shift+A")},
        {commands::PaletteNatural, QT_TRANSLATE_NOOP("QObject", "Ctrl+1")},
        {commands::PaletteFlat, QT_TRANSLATE_NOOP("QObject", "Ctrl+2")},
        {commands::PaletteSharp, QT_TRANSLATE_NOOP("QObject", "Ctrl+3")},
        {commands::PaletteRestWhole, QT_TRANSLATE_NOOP("QObject", "Shift+1")},
        {commands::PaletteRestHalf, QT_TRANSLATE_NOOP("QObject", "Shift+2")},
        {commands::PaletteRestQuarter, QT_TRANSLATE_NOOP("QObject", "Shift+3")},
        {commands::PaletteRest8th, QT_TRANSLATE_NOOP("QObject", "Shift+4")},
        {commands::PaletteRest16th, QT_TRANSLATE_NOOP("QObject", "Shift+5")},
        {commands::PaletteRest32nd, QT_TRANSLATE_NOOP("QObject", "Shift+6")},
        {commands::PaletteCrescendoHairpin, QT_TRANSLATE_NOOP("QObject", "<")},
        {commands::PaletteDecrescendoHairpin, QT_TRANSLATE_NOOP("QObject", ">")},
        {commands::SymbolsNotes, QT_TRANSLATE_NOOP("QObject", "F1")},
        {commands::SymbolsAccidentals, QT_TRANSLATE_NOOP("QObject", "F2")},
        {commands::SymbolsRests, QT_TRANSLATE_NOOP("QObject", "F3")},
        {commands::SymbolsDynamics, QT_TRANSLATE_NOOP("QObject", "F4")},
        {commands::SymbolsArticulations, QT_TRANSLATE_NOOP("QObject", "F5")},
        {commands::SymbolsTempo, QT_TRANSLATE_NOOP("QObject", "F6")},
        {commands::SymbolsTuplets, QT_TRANSLATE_NOOP("QObject", "F7")},
        {commands::SymbolsText, QT_TRANSLATE_NOOP("QObject", "F8")},
        {commands::SymbolsKeySignatures, QT_TRANSLATE_NOOP("QObject", "F9")},
        {commands::SymbolsTimeSignatures, QT_TRANSLATE_NOOP("QObject", "F10")},
        {commands::SymbolsClefs, QT_TRANSLATE_NOOP("QObject", "F11")},
        {commands::SymbolsBarlines, QT_TRANSLATE_NOOP("QObject", "F12")},
        {commands::PaletteText, QT_TRANSLATE_NOOP("QObject", "Shift+T")},
        {commands::PaletteLyric, QT_TRANSLATE_NOOP("QObject", "Shift+L")},
        {commands::HandTool, QT_TRANSLATE_NOOP("QObject", "Shift+H")},
    };
    return keys;
}

} // namespace vx
