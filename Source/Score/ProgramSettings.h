#pragma once

#include "Framework/IO/PropertiesOwner.h"

#include <cstdint>

namespace vx {

/// The settings of the running program; any thread may read them. Tools and tests that have no application get settings
/// of their own, at the defaults.
///
///     if (ProgramSettings().GetPageBool(app_setting::ShowMargins)) ...
IPropertiesOwner& ProgramSettings();

/// Declares all of them. Those that are kept begin as the profile has them and store each change there.
void DeclareProgramSettings(IPropertiesOwner& program, bool areKept);

/// The MIDI velocity that a kind of dynamic mark has until the user chooses another.
int DynamicMarkVelocity(int kind);

/// The ids of the program's settings, and the values of those that are choices. ProgramSettings.cpp has their types.
namespace app_setting {

// ---- In the page map (`GetPageInt`, `GetPageBool`, ...): what the user edits in the preferences.

// User interface
constexpr uint32_t LanguageChoice = 8400; ///< 0 English, 1 German. Only for the dialog: the profile has it by name.
constexpr uint32_t KeepConsoleOpen = 83;
constexpr uint32_t NoFloatingMiniConsole = 8366;
constexpr uint32_t NoAutomaticSymbolSelector = 8377;
constexpr uint32_t PageArrangement = 8372; ///< Of new scores: 0 horizontal, 1 vertical, 2 facing, 3 one long line.
constexpr uint32_t PanesShown = 8373;
enum PanesShownChoice : int32_t
{
    ImageAndScore,
    ImageOnly,
    ScoreOnly
};
constexpr uint32_t ShowActiveStaff = 65;
constexpr uint32_t ShowMargins = 66;
constexpr uint32_t AlwaysUseOverlay = 73;
constexpr uint32_t ShowTaskWindow = 67;
constexpr uint32_t ShowRecognitionSummary = 8249;
constexpr uint32_t SaveAfterRecognition = 8250;
constexpr uint32_t UnifyAfterRecognition = 530;
constexpr uint32_t ChordNamesOnly = 532; ///< Recognised chords get no fretboard.

// Pages, units, tablature
constexpr uint32_t DefaultPaper = 50;       ///< 0 Letter, 1 A4, 2 Legal.
constexpr uint32_t DefaultOrientation = 51; ///< 0 portrait, 1 landscape.
constexpr uint32_t CenterMusicOnPage = 52;
constexpr uint32_t PrintColours = 1539;
constexpr uint32_t PageUnits = 48;
enum PageUnitsChoice : int32_t
{
    Inches,
    Centimetres
};
constexpr uint32_t ZoomCalibration = 49; ///< How long a certain line is on this screen, in page units.
constexpr uint32_t PrintTablatureNoteValues = 72;
constexpr uint32_t FretTypingSeconds = 70;

// MIDI. The colours of a score are in Drawing/ScoreColours.h.
constexpr uint32_t FirstChannelColour = 1284; ///< And the 15 after it.
/// The index in the built-in instruments that a staff begins with, in a part of 1 to 4 staves; 0 is the top staff.
constexpr uint32_t DefaultInstrument(int staffCount, int staff)
{
    return 1872 + staffCount * (staffCount - 1) / 2 + staff;
}
constexpr int MostStavesWithDefaultInstruments = 4;
constexpr uint32_t MidiArticulations = 1442;
enum MidiArticulationsChoice : int32_t
{
    WithoutArticulations,
    WithArticulations
};
constexpr uint32_t AskMidiArticulations = 1443;
constexpr uint32_t FirstDynamicVelocity = 1031; ///< Plus the kind of the dynamic mark.
constexpr int DynamicKindCount = 16;
constexpr uint32_t CrescendoStart = 1028;
constexpr uint32_t CrescendoEnd = 1029;
constexpr uint32_t DecrescendoStart = 1024;
constexpr uint32_t DecrescendoEnd = 1023;

// Karaoke
constexpr uint32_t KaraokeBackground = 1445;
constexpr uint32_t KaraokeCurrentLyric = 1446;
constexpr uint32_t KaraokeLyric = 1447;
constexpr uint32_t DarkKaraokeBackground = 8385;
constexpr uint32_t DarkKaraokeCurrentLyric = 8386;
constexpr uint32_t DarkKaraokeLyric = 8387;
constexpr uint32_t KaraokeShowDashes = 1448;
constexpr uint32_t KaraokeScrolling = 1449; ///< 0 the lyrics move, 1 the ball does.
constexpr uint32_t KaraokeBallBeat = 1451;  ///< 0 quarters, 1 eighths, 2 sixteenths.
constexpr uint32_t KaraokeTextSize = 1452;  ///< 0 smallest to 4 largest.

// Autosave
constexpr uint32_t AutosaveRule = 112;
enum AutosaveRuleChoice : int32_t
{
    AutosaveByMinutes,
    AutosaveByActions,
    AutosaveByBoth,
    NeverAutosave
};
constexpr uint32_t AutosaveMinutes = 116;
constexpr uint32_t AutosaveActions = 118;

// Notifications
constexpr uint32_t ChangesOnPreviousOrNext = 769; ///< 0 ask, 1 apply, 2 discard.
constexpr uint32_t WarnOfDataLoss = 770;
constexpr uint32_t ExplainSuperSystem = 539;
constexpr uint32_t AskPasteOptions = 80;
constexpr uint32_t NotifyHiddenSymbols = 1061;
constexpr uint32_t WarnOfStaffDataLoss = 1063;
constexpr uint32_t WarnOfVoiceMove = 81;

// MP3 export
constexpr uint32_t Mp3ChannelMode = 8368; ///< 0 mono, 1 stereo, 2 joint stereo.
constexpr uint32_t Mp3BitRate = 8369;     ///< 0, 1, 2: 192, 224, 256 kbit/s.
constexpr uint32_t Mp3Quality = 8370;     ///< 0 fastest to 2 best.
constexpr uint32_t Mp3Scale = 8371;
constexpr uint32_t SelectScannerButton = 217; ///< A command, not a value.

// ---- In the main map (`GetInt`, `GetBool`, ...): what the program remembers by itself.

// Files, folders, counters
constexpr uint32_t StartCount = 146;
constexpr uint32_t InstrumentNamesFile = 147;
constexpr uint32_t OpenDialogFilter = 177;
enum OpenDialogFilterChoice : int32_t
{
    OpenAnyFile,
    OpenScoreFile,
    OpenMidiFile,
    OpenImageFile
};
constexpr uint32_t LastScoreFile = 265;
constexpr uint32_t ScoreFolder = 266;
constexpr uint32_t MidiFolder = 267;
constexpr uint32_t RecognitionFolder = 269;
constexpr uint32_t PageSetupType = 1536;
constexpr uint32_t LastAutosaveNumber = 1537;

// Notices that the user can switch off
constexpr uint32_t OfferUserGuide = 82;
constexpr uint32_t OfferQuickKeysMap = 8367;
constexpr uint32_t ExplainMidiToScore = 8345;
constexpr uint32_t ExplainPianoDynamics = 8365;
constexpr uint32_t ExplainLastUsedSymbols = 8348;
constexpr uint32_t AskOverlayOrSplit = 1809;

// Windows and display
constexpr uint32_t CycleLastUsedSymbols = 8347;
constexpr uint32_t BeamsAutomatically = 8393; ///< The user's last choice.
constexpr uint32_t PreviewAssociatedImage = 96;
constexpr uint32_t VoiceColourMode = 160; ///< In the two low bits: 0 black, 1 by voice, 2 by part.
constexpr uint32_t MainWindowGeometry = 8346;
constexpr uint32_t TabbedView = 8350;
constexpr uint32_t WindowArrangement = 8376;
constexpr uint32_t MiniConsoleGeometry = 8361;
constexpr uint32_t MiniConsoleVisible = 8362;
constexpr uint32_t PaletteLayout = 8349; ///< The palettes declare it.
constexpr uint32_t SymbolSelectorState = 8378;
constexpr uint32_t SynchronizeMidiViews = 1444;
constexpr uint32_t ConsoleLeft = 1280;
constexpr uint32_t ConsoleTop = 1281;
constexpr uint32_t MidiTimeFormat = 1282;
enum MidiTimeFormatChoice : int32_t
{
    TimeInMeasures,
    TimeInTicks
};
constexpr uint32_t VelocityFormat = 1283;
enum VelocityFormatChoice : int32_t
{
    VelocityInPercent,
    VelocityAsNumber
};

// The dialog for new scores
constexpr uint32_t NewScoreType = 224;
constexpr uint32_t CustomStaves = 225;
constexpr uint32_t CustomSystems = 226;
constexpr uint32_t CustomBarsInSystem = 230;
constexpr uint32_t CustomStaffSpacing = 227;
constexpr uint32_t CustomSystemSpacing = 228;
constexpr uint32_t CustomLineSpacing = 229;

// What new symbols begin with. In percentages, bit 0x80 says that playback ignores them.
constexpr uint32_t SlurExtension = 1027;
constexpr uint32_t TrillRate = 1030;
constexpr uint32_t ArpeggioRate = 1062;
constexpr uint32_t TenutoPercent = 1064;
constexpr uint32_t AccentPercent = 1065;
constexpr uint32_t FermataPercent = 1066;
constexpr uint32_t StaccatoPercent = 1068;
constexpr uint32_t AccelerandoStart = 1047;
constexpr uint32_t AccelerandoEnd = 1048;
constexpr uint32_t DecelerandoStart = 1049;
constexpr uint32_t DecelerandoEnd = 1050;
constexpr uint32_t RitenutoStart = 1051;
constexpr uint32_t RitenutoEnd = 1052;
constexpr uint32_t FirstTempoWord = 1053; ///< Beats a minute of "Lento", and of the seven words after it.
constexpr uint32_t ATempoBeats = 1067;
constexpr uint32_t VelocityAsModulation = 1825; ///< Each chord also sends its velocity as controller 1.

// The dialog for transposing
constexpr uint32_t TransposeOptions = 784;
constexpr uint32_t TransposeKind = 785;
constexpr uint32_t TransposeMoveNotes = 786;
constexpr uint32_t TransposeSemitones = 787;
constexpr uint32_t TransposeStrategy = 789;

// Recording
constexpr uint32_t MidiEcho = 1429;
constexpr uint32_t ExternalTimer = 1430;
constexpr uint32_t MetronomeOn = 1431;
constexpr uint32_t PrimaryBeatOn = 1432;
constexpr uint32_t SecondaryBeatOn = 1433;
constexpr uint32_t PrimaryBeatKey = 1434;
constexpr uint32_t SecondaryBeatKey = 1435;
constexpr uint32_t PrimaryBeatVelocity = 1436;
constexpr uint32_t SecondaryBeatVelocity = 1437;
constexpr uint32_t MetronomePort = 1438;
constexpr uint32_t MetronomeChannel = 1439;
constexpr uint32_t SynchroStart = 1440; ///< Recording begins without a lead-in.
constexpr uint32_t LeadInBars = 1441;

// Pages from PDF files
constexpr uint32_t EditConvertedPages = 544;
constexpr uint32_t AskEditConvertedPages = 545;

// Recognition. These begin anew with every start of the program.
constexpr uint32_t RecognizeText = 515;
constexpr uint32_t LyricsOutsideSystems = 516;
constexpr uint32_t SuppressChordSymbols = 535;
constexpr uint32_t SuppressLyrics = 534;
constexpr uint32_t SuppressFingerings = 8391;
constexpr uint32_t Dictionary = 526;  ///< 0 English, 1 German, 2 none.
constexpr uint32_t TextEngine = 8359; ///< 0 our own, 1 and 2 tesseract, 3 none.
constexpr uint32_t RecognizeTuplets = 517;
constexpr uint32_t OnlyTriplets = 533;
constexpr uint32_t RecognizePedals = 522;
constexpr uint32_t RecognizeBowings = 523;
constexpr uint32_t HymnalFonts = 520;
constexpr uint32_t RecognizeOssias = 529;
constexpr uint32_t RecognizeSpecialStaves = 531; ///< Tablature, percussion and split systems.
constexpr uint32_t FourLinesArePercussion = 547;
constexpr uint32_t JoinOffsetVoices = 525; ///< 0 exactly aligned; 1 to 4: within 1/8, 1/4, 1/2, 3/4 of a note head.
constexpr uint32_t PartLinking = 524;      ///< New parts go to 0 the top, 1 the bottom.
constexpr uint32_t FretboardStrings = 513;

} // namespace app_setting

} // namespace vx
