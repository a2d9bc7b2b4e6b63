/*
 * Declares the program's settings, with their ids and defaults, in an IPropertiesOwner and finds
 * the owner to ask for them. Constant tables hold the fixed defaults; those that depend on the
 * language or on folders are worked out in the two map functions. DeclareProgramSettings runs
 * both, the page map first, and passes areKept down, though some settings are never kept. Without
 * an application, ProgramSettings builds one owner at the defaults on first use and shares it from
 * then on.
 */
#include "Score/ProgramSettings.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/IO/Folders.h"
#include "Framework/IO/MacPreferences.h"
#include "Framework/IO/SettingTable.h"
#include "Framework/Threads/UiLanguage.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "MIDI/NativeSounds/VstPluginsModel.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/ScoreColours.h"
#include "Score/TempoWords.h"

namespace vx {

namespace {

using namespace app_setting;

constexpr TextId SampleFolderName = 63539;

// The type of a literal matters as well as its value: false, 1, 4.3 and 0xFFFFFFu are a bool, an
// int, a double and an unsigned number. Keep the kind of literal when a default changes.
constexpr SettingDefault PageSettings[] = {
    {KeepConsoleOpen, false},
    {NoFloatingMiniConsole, false},
    {NoAutomaticSymbolSelector, false},
    {PageArrangement, 1},
    {PanesShown, ImageAndScore},
    {ShowActiveStaff, false},
    {ShowMargins, false},
    {AlwaysUseOverlay, false},
    {ShowTaskWindow, true},
    {ShowRecognitionSummary, true},
    {SaveAfterRecognition, true},
    {UnifyAfterRecognition, true},
    {ChordNamesOnly, false},
    {DefaultPaper, 0},
    {DefaultOrientation, 0},
    {CenterMusicOnPage, true},
    {PrintColours, false},
    {PageUnits, Inches},
    {ZoomCalibration, 4.3},
    {PrintTablatureNoteValues, true},
    {FretTypingSeconds, 4},
    {MidiArticulations, WithArticulations},
    {AskMidiArticulations, true},
    {CrescendoStart, 100},
    {CrescendoEnd, 130},
    {DecrescendoStart, 100},
    {DecrescendoEnd, 70},
    {KaraokeBackground, 0xFFFFFFu},
    {KaraokeCurrentLyric, 0x8000FFu},
    {KaraokeLyric, 0x800040u},
    {DarkKaraokeBackground, 0x000000u},
    {DarkKaraokeCurrentLyric, 0x00FFFFu},
    {DarkKaraokeLyric, 0xFFFFFFu},
    {KaraokeShowDashes, false},
    {KaraokeScrolling, 0},
    {KaraokeBallBeat, 0},
    {KaraokeTextSize, 2},
    {AutosaveRule, AutosaveByMinutes},
    {AutosaveMinutes, 5},
    {AutosaveActions, 30},
    {ChangesOnPreviousOrNext, 0},
    {WarnOfDataLoss, true},
    {ExplainSuperSystem, true},
    {AskPasteOptions, true},
    {NotifyHiddenSymbols, true},
    {WarnOfStaffDataLoss, true},
    {WarnOfVoiceMove, true},
    {Mp3ChannelMode, 2},
    {Mp3BitRate, 1},
    {Mp3Quality, 1},
    {Mp3Scale, 0.4},
};

// TenutoPercent, AccentPercent, FermataPercent and StaccatoPercent begin at 30, 15, 50 and 50. All
// are below 0x80, so the bit that makes playback ignore them is clear.
constexpr SettingDefault MainSettings[] = {
    {StartCount, 0},
    {InstrumentNamesFile, ""},
    {OpenDialogFilter, 0},
    {LastScoreFile, ""},
    {PageSetupType, 0},
    {LastAutosaveNumber, 0},
    {OfferUserGuide, true},
    {OfferQuickKeysMap, true},
    {ExplainMidiToScore, true},
    {ExplainPianoDynamics, true},
    {ExplainLastUsedSymbols, true},
    {AskOverlayOrSplit, true},
    {CycleLastUsedSymbols, true},
    {BeamsAutomatically, false},
    {PreviewAssociatedImage, true},
    {VoiceColourMode, 1u},
    {TabbedView, false},
    {WindowArrangement, 0},
    {MiniConsoleVisible, false},
    {SynchronizeMidiViews, false},
    {ConsoleLeft, 100},
    {ConsoleTop, 100},
    {MidiTimeFormat, TimeInMeasures},
    {VelocityFormat, VelocityAsNumber},
    {NewScoreType, 0},
    {CustomStaves, 2},
    {CustomSystems, 3},
    {CustomBarsInSystem, 4},
    {CustomStaffSpacing, 317},
    {CustomSystemSpacing, 400},
    {CustomLineSpacing, 50},
    {SlurExtension, 25},
    {TrillRate, 8},
    {ArpeggioRate, 32},
    {TenutoPercent, 30},
    {AccentPercent, 15},
    {FermataPercent, 50},
    {StaccatoPercent, 50},
    {AccelerandoStart, 100},
    {AccelerandoEnd, 150},
    {DecelerandoStart, 100},
    {DecelerandoEnd, 35},
    {RitenutoStart, 100},
    {RitenutoEnd, 50},
    {ATempoBeats, 0},
    {VelocityAsModulation, false},
    {TransposeOptions, 6},
    {TransposeKind, 1},
    {TransposeMoveNotes, 2},
    {TransposeSemitones, 0},
    {TransposeStrategy, 0},
    {MidiEcho, true},
    {ExternalTimer, false},
    {MetronomeOn, true},
    {PrimaryBeatOn, true},
    {SecondaryBeatOn, true},
    {PrimaryBeatKey, 42},
    {SecondaryBeatKey, 42},
    {PrimaryBeatVelocity, 120},
    {SecondaryBeatVelocity, 90},
    {MetronomePort, 0},
    {MetronomeChannel, 9},
    {SynchroStart, false},
    {LeadInBars, 2},
    {EditConvertedPages, false},
    {AskEditConvertedPages, true},
};

// Apart from MainSettings because this table is declared with areKept false, whatever the caller
// asks for. A setting moved from here to there could outlast the session.
constexpr SettingDefault RecognitionSettings[] = {
    {RecognizeText, true},          {LyricsOutsideSystems, false},
    {SuppressChordSymbols, false},  {SuppressLyrics, false},
    {SuppressFingerings, false},    {TextEngine, 0},
    {RecognizeTuplets, true},       {OnlyTriplets, true},
    {RecognizePedals, false},       {RecognizeBowings, false},
    {HymnalFonts, false},           {RecognizeOssias, false},
    {RecognizeSpecialStaves, true}, {FourLinesArePercussion, false},
    {JoinOffsetVoices, 1},          {PartLinking, 0},
    {FretboardStrings, 6},
};

// Settings whose ids follow one another
constexpr uint32_t ChannelColours[] = {0x000000, 0x0000FF, 0x00FF00, 0xFF0000, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x0080FF,
                                       0x808080, 0x000080, 0x008000, 0x800000, 0x808000, 0x800080, 0x008080, 0xC0C0C0};
// A triangle laid flat: one value for a part of one staff, then two, three and four, which makes
// ten. DefaultInstrument(3, 0) is 1872 + 3 * 2 / 2 + 0 = 1875, three after the first id, so it
// gets the value at index 3, which is 24.
constexpr int32_t DefaultInstruments[] = {9, 0, 1, 24, 0, 1, 66, 67, 0, 1};
// Indexed by the kind of dynamic mark. It serves both as the defaults of the settings and as the
// answers of DynamicMarkVelocity, so a change here reaches both.
constexpr int32_t DynamicVelocities[DynamicKindCount] = {0,  0,   0,   40,  50,  60, 70,  80,
                                                         90, 100, 110, 110, 110, 30, 120, 75};

// The order of the array decides which id gets which default, so inserting a value in the middle
// shifts the meaning of the ids after it.
template <class Value, size_t Count>
void DeclareRun(IPropertiesOwner& program, uint32_t id, const Value (&defaults)[Count], bool areKept)
{
    // The first value gets the id that was passed in, as id++ yields the old one. The 16 channel
    // colours thus run from 1284 to 1299.
    for (const Value value : defaults)
        DeclareSetting(program, {id++, value}, areKept);
}

void DeclarePageMap(IPropertiesOwner& program, bool areKept)
{
    program.CreatePageMap(areKept);
    // Passes false even when the other settings are kept. The default follows the language that
    // the interface already has: 1 for German, 0 for any other.
    program.DeclareInt(LanguageChoice, false, GetUiLanguage() == UiLanguage::German ? 1 : 0);
    DeclareSettings(program, PageSettings, areKept);
    for (const ScoreColourSetting& colour : ScoreColourSettings)
        program.DeclareDword(colour.id, areKept, colour.defaultColour);
    DeclareRun(program, FirstChannelColour, ChannelColours, areKept);
    DeclareRun(program, DefaultInstrument(1, 0), DefaultInstruments, areKept);
    DeclareRun(program, FirstDynamicVelocity, DynamicVelocities, areKept);
    program.DeclareCommand(SelectScannerButton, commands::SelectScanner);
    DeclareSharedScoreSettings(program, areKept);
}

void DeclareMainMap(IPropertiesOwner& program, bool areKept)
{
    program.CreateMainMap(areKept);
    DeclareSettings(program, MainSettings, areKept);
    DeclareSettings(program, RecognitionSettings, false);
    // Stands outside the recognition table because its default depends on the language at run
    // time, which a constexpr table can't hold. Unlike that table, it follows areKept.
    program.DeclareInt(Dictionary, areKept, GetUiLanguage() == UiLanguage::German ? 1 : 0);
    DeclareFluidSynthSettings(program, areKept);
    for (const uint32_t id : {PluginLibraryProperty, SelectedPluginsProperty})
        program.DeclareString(id, areKept, {});
    DeclareRun(program, FirstTempoWord, TempoWordBeats, areKept);
    for (const uint32_t id : {MainWindowGeometry, MiniConsoleGeometry, SymbolSelectorState})
        program.DeclareBinary(id, areKept, {});
    // The folders are looked up when the settings are declared, so these defaults differ from one
    // user or machine to another.
    for (const uint32_t id : {ScoreFolder, MidiFolder})
        program.DeclareString(id, areKept, StandardFolderFilePath({}, StandardFolder::Documents));
    program.DeclareString(RecognitionFolder, areKept,
                          StandardFolderFilePath(StringTableText(SampleFolderName), StandardFolder::Documents));
}

// Stands in for the application's settings. With areKept false, its values begin at the defaults
// rather than at what the profile has, and changes are not stored there.
struct DefaultSettings : IPropertiesOwner
{
    DefaultSettings() { DeclareProgramSettings(*this, false); }
};

} // namespace

IPropertiesOwner& ProgramSettings()
{
    // Checked at each call, so the application's settings take over as soon as they are set. A
    // reference that was taken earlier still leads to the defaults.
    if (IPropertiesOwner* settings = GetModuleState().settings)
        return *settings;
    // Built at the first call that gets here. C++ lets one thread construct a local static while
    // others wait, which this function needs because any thread may call it.
    static DefaultSettings defaults;
    return defaults;
}

void DeclareProgramSettings(IPropertiesOwner& program, bool areKept)
{
    // Needs a name: an unnamed temporary would end with its own statement, while this one lasts
    // until both maps are declared.
    const ProfileBatch batch;
    DeclarePageMap(program, areKept);
    DeclareMainMap(program, areKept);
}

int DynamicMarkVelocity(int kind)
{
    constexpr int OfOtherKinds = 85;
    // Only the low byte counts: 0x103 becomes 3 and gives 40. The mask also makes negative kinds
    // positive, so -1 becomes 255, which is past the table and gives 85.
    const int index = kind & 0xFF;
    return index < DynamicKindCount ? DynamicVelocities[index] : OfOtherKinds;
}

} // namespace vx
