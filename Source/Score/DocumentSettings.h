#pragma once

#include <cstdint>

namespace vx {

class IPropertiesOwner;

/// The ids of the settings that every document carries in its file, and the values of those that are choices. They are
/// in the document's page map (`GetPageInt`, `GetPageBool`, ...), unless a comment says otherwise.
namespace setting {

// Lines of music

constexpr uint32_t PartNames = 8240;
enum PartNamesChoice : int32_t
{
    NamesAndAbbreviations,
    NamesOnly,
    AbbreviationsOnly,
    AbbreviateOnlyFirstLine,
    PartNumbers,
    NoPartNames
};

constexpr uint32_t NumberFirstBar = 8241;
constexpr uint32_t FirstBarNumber = 8242;
constexpr uint32_t BarNumbers = 8243;
/// In the main map: the choice that comes back when bar numbers are switched on again.
constexpr uint32_t BarNumbersWhenShown = 8299;
enum BarNumbersChoice : int32_t
{
    NoBarNumbers,
    NumberEveryLine,
    NumberEveryBar
};

constexpr uint32_t ShowClefs = 8254;
enum ShowClefsChoice : int32_t
{
    ClefsInAllLines,
    ClefsInFirstLineOnly
};

constexpr uint32_t Lyrics = 8247;
enum LyricsChoice : int32_t
{
    ShowLyrics,
    HideLyrics
};

constexpr uint32_t CrossStaffLine = 8248; ///< The line that follows a voice to another staff.
enum CrossStaffLineChoice : int32_t
{
    SolidLine,
    DottedLine
};

// Editing

constexpr uint32_t ConstrainBarWidths = 8352; ///< While it is off, spacing a bar may widen it.
constexpr uint32_t KeepLineBreaks = 8251;     ///< Bars stay on their lines when the layout changes.
constexpr uint32_t ShowRhythmErrors = 8252;
constexpr uint32_t SuggestTuplets = 8253;
constexpr uint32_t SeparateDynamics = 8388; ///< While it is off, staves under one brace share their dynamics.

// Score symbols

constexpr uint32_t TupletBracket = 8208;
enum TupletBracketChoice : int32_t
{
    FlatBracket,
    BeamedBracket,
    RoundBracket,
    NoBracket
};

constexpr uint32_t TupletNumberInsideBracket = 8209;
constexpr uint32_t OctaveLineFace = 8213;
constexpr uint32_t OctaveLineSize = 8214; ///< In percent.
constexpr uint32_t OverlapNotes = 8225;   ///< Two voices on the same step may share a note head.

// Page numbers

constexpr uint32_t PageNumbers = 8244;
enum PageNumbersChoice : int32_t
{
    NumberAllPages,
    NumberAllButFirstPage,
    NoPageNumbers
};

constexpr uint32_t PageNumberSide = 8245;
enum PageNumberSideChoice : int32_t
{
    PageNumberLeft,
    PageNumberRight,
    PageNumberMiddle,
    PageNumberInside,
    PageNumberOutside
};

constexpr uint32_t PageNumberEdge = 8246;
enum PageNumberEdgeChoice : int32_t
{
    PageNumberTop,
    PageNumberBottom
};

constexpr uint32_t FirstPageNumber = 8300;

// Chord symbols

constexpr uint32_t ChordAppearance = 8194;
enum ChordAppearanceChoice : int32_t
{
    ChordNameAndFretboard,
    FretboardOnly,
    ChordNameOnly,
    NoChordSymbols
};

constexpr uint32_t LongChordNames = 8196; ///< "maj" and "min" in place of "M" and "m".
constexpr uint32_t ChordScale = 8203;     ///< In percent.
constexpr uint32_t ChordNameFace = 8197;
constexpr uint32_t ChordNameColour = 8193;
constexpr uint32_t ChordNameBold = 8200;
constexpr uint32_t ChordNameItalic = 8198;
constexpr uint32_t ChordNameSize = 8201; ///< In percent.

// Playback

constexpr uint32_t PlayMetre = 8321;
enum PlayMetreChoice : int32_t
{
    LockToTimeSignature,
    PlayAsWritten ///< Each bar lasts as long as the notes in it.
};

constexpr uint32_t Swing = 8322;
constexpr uint32_t Randomize = 8323;
constexpr uint32_t RandomStartTime = 8324;
constexpr uint32_t RandomVelocity = 8326;

// Text symbols

/// The ids of the five settings that make the font of one kind of text symbol.
struct SymbolFont
{
    uint32_t face;
    uint32_t bold = face + 1;
    uint32_t italic = face + 2;
    uint32_t underline = face + 3;
    uint32_t size = face + 4; ///< In percent.
};
constexpr SymbolFont MultiRestFont = {8256};
constexpr SymbolFont TupletFont = {8262};
constexpr SymbolFont DynamicFont = {8268};
constexpr SymbolFont JumpFont = {8274};
constexpr SymbolFont TempoFont = {8280};
constexpr SymbolFont ExpressionFont = {8286};
constexpr SymbolFont BarNumberFont = {8293};

constexpr uint32_t SourceHeadings = 8298; ///< In the main map. SourceHeadings.h reads and writes it.

constexpr uint32_t TextStyles = 8292; ///< A command, not a value: it opens the dialog of the text styles.

} // namespace setting

/// Declares all these settings, with the defaults of a new document.
void DeclareDocumentSettings(IPropertiesOwner& document);

/// Declares those that the program has too, as what new documents begin with.
void DeclareSharedScoreSettings(IPropertiesOwner& owner, bool fromProfile);

} // namespace vx
