/*
 * Declares the settings that a document carries, with their defaults, from constant tables grouped
 * by subject. The shared table serves both documents and the program's own settings, and its
 * caller says whether values come from the profile. For a document the page map is created and
 * filled first, then the main map with its two settings. A new setting belongs in the table of its
 * group, or after the creation of the map that it lives in.
 */
#include "Score/DocumentSettings.h"

#include "Framework/IO/MacPreferences.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/IO/SettingTable.h"
#include "Resources/Commands.h"

namespace vx {

namespace {

constexpr const char* Serif = "Times New Roman";
constexpr const char* SansSerif = "Arial";
constexpr uint32_t Black = 0;

/// These begin as the program's settings have them, where the user decides how new documents look.
constexpr SettingDefault SharedSettings[] = {
    {setting::PartNames, setting::NoPartNames},
    {setting::NumberFirstBar, true},
    {setting::FirstBarNumber, 1},
    {setting::BarNumbers, setting::NumberEveryBar},
    {setting::ShowClefs, setting::ClefsInAllLines},
    {setting::Lyrics, setting::ShowLyrics},
    {setting::CrossStaffLine, setting::SolidLine},
    {setting::ConstrainBarWidths, true},
    {setting::KeepLineBreaks, true},
    {setting::ShowRhythmErrors, true},
    {setting::SuggestTuplets, true},

    {setting::TupletBracket, setting::FlatBracket},
    {setting::TupletNumberInsideBracket, false},
    {setting::OctaveLineFace, Serif},
    {setting::OctaveLineSize, 100},
    {setting::OverlapNotes, true},

    {setting::PageNumbers, setting::NoPageNumbers},
    {setting::PageNumberSide, setting::PageNumberMiddle},
    {setting::PageNumberEdge, setting::PageNumberBottom},
    {setting::FirstPageNumber, 1},
};

// Unlike the shared settings, these and the playback ones are declared without the profile, so a
// new document starts with exactly these values.
constexpr SettingDefault ChordSettings[] = {
    {setting::ChordAppearance, setting::ChordNameAndFretboard},
    {setting::LongChordNames, true},
    {setting::ChordScale, 100},
    {setting::ChordNameFace, Serif},
    {setting::ChordNameColour, Black},
    {setting::ChordNameBold, false},
    {setting::ChordNameItalic, false},
    {setting::ChordNameSize, 100},
};

// The two random amounts have values although Randomize starts off, so they are there once it is
// switched on.
constexpr SettingDefault PlaybackSettings[] = {
    {setting::PlayMetre, setting::LockToTimeSignature},
    {setting::Swing, false},
    {setting::Randomize, false},
    {setting::RandomStartTime, 5},
    {setting::RandomVelocity, 15},
    {setting::SeparateDynamics, false},
};

// Only what differs between the fonts. Underline and size start alike for all of them and are set
// in DeclareSymbolFonts.
struct DefaultFont
{
    setting::SymbolFont ids;
    const char* face;
    bool bold;
    bool italic;
};

// Each entry names one font, whose five ids follow from its face id: TupletFont has 8262 for the
// face and 8263 to 8266 for the rest. The ids of a new font must leave that whole run free.
constexpr DefaultFont DefaultFonts[] = {
    {setting::MultiRestFont, Serif, true, true},       {setting::TupletFont, Serif, true, true},
    {setting::DynamicFont, Serif, true, true},         {setting::JumpFont, Serif, true, true},
    {setting::TempoFont, Serif, true, true},           {setting::ExpressionFont, Serif, false, true},
    {setting::BarNumberFont, SansSerif, false, false},
};

void DeclareSymbolFonts(IPropertiesOwner& document)
{
    for (const DefaultFont& font : DefaultFonts) {
        document.DeclareString(font.ids.face, false, font.face);
        document.DeclareBool(font.ids.bold, false, font.bold);
        document.DeclareBool(font.ids.italic, false, font.italic);
        document.DeclareBool(font.ids.underline, false, false);
        document.DeclareInt(font.ids.size, false, 100);
    }
}

} // namespace

// A document passes true here, so that it begins with what the user has chosen for new documents.
void DeclareSharedScoreSettings(IPropertiesOwner& owner, bool fromProfile)
{
    DeclareSettings(owner, SharedSettings, fromProfile);
}

void DeclareDocumentSettings(IPropertiesOwner& document)
{
    // It needs a name: it then lives until the function returns and spans all the declarations,
    // where an unnamed temporary would end at once.
    const ProfileBatch batch;
    // Must come before the declarations below, which belong in the page map.
    document.CreatePageMap(false);
    DeclareSymbolFonts(document);
    document.DeclareCommand(setting::TextStyles, commands::TextStyles);
    DeclareSharedScoreSettings(document, true);
    DeclareSettings(document, ChordSettings, false);
    DeclareSettings(document, PlaybackSettings, false);

    // From here on the declarations are for the main map, so a page setting added below this line
    // would land in the wrong one.
    document.CreateMainMap(false);
    document.DeclareString(setting::SourceHeadings, false, {});
    // Starts with the same choice as BarNumbers itself, so switching the numbers off and on in a
    // new document has a choice to return to.
    document.DeclareInt(setting::BarNumbersWhenShown, false, setting::NumberEveryBar);
}

} // namespace vx
