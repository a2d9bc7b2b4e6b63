/*
 * Fills the list that the tool search fields share, once, while the model is being built. The rows
 * come from two sources: first the table of phrases below, then the menus, walked recursively for
 * commands that have no row yet. Both paths end in AddRow, which joins the searchable words,
 * fetches the picture and ties the row to the action of its command, so that the row turns grey
 * and back with it. The order matters twice in ToolSearchWidget.cpp: of several matching rows with
 * the same command only the earliest is shown, and the row number settles ties in the ranking.
 */
#include "UI/Controls/ToolSearchModel.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/AllMenus.h"
#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"
#include "UI/Palettes/PaletteCommands.h"
#include "UI/Theme/Theme.h"

#include <QCoreApplication>
#include <QRegularExpression>

namespace vx {

namespace {

// One entry makes one row, and a command may have several. PaletteSharp stands here as "palette
// accidental sharp" and again as "palette note accidental sharp": as far as these words go, typing
// "note sharp" misses the first row and finds the second. When both match, FoundTools shows the
// earlier one, so moving entries can change which row the user sees.
struct SearchPhrase
{
    // This need not be a palette symbol: the end of the table has general commands too. Whatever
    // stands here gets no second row from the menus, since the constructor marks it as known.
    CommandId command;
    // English source text, which serves as the key for the translation at run time.
    // QT_TRANSLATE_NOOP only marks it for extraction, so its context must stay the one that the
    // constructor passes to translate(). Put the most telling word last, because the ranking
    // prefers it: "sharp" ends "palette accidental sharp" but stands in the middle of "palette
    // accidental sharp double", so typing it favours the plain sharp. Blanks separate the words,
    // which makes "1/8" a single one.
    const char* words;
};

// clang-format off
constexpr SearchPhrase SearchPhrases[] = {
    // Accidentals
    {commands::PaletteSharp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental sharp")},
    {commands::PaletteDoubleSharp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental sharp double")},
    {commands::PaletteFlat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental flat")},
    {commands::PaletteDoubleFlat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental flat double")},
    {commands::PaletteNatural, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental natural")},
    {commands::PaletteParenthesis, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental parenthesis modifier")},
    // Articulations and ornaments
    {commands::PaletteSlur, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation legato slur")},
    {commands::PaletteTurn, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex gruppetto")},
    {commands::PaletteFermata, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation fermata")},
    {commands::PaletteStaccato, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation staccato")},
    {commands::PaletteTenuto, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation portato")},
    {commands::PaletteAccent, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation accent")},
    {commands::PaletteStrongAccent, QT_TRANSLATE_NOOP("CToolSearchModel", "articulation accent invert")},
    {commands::PaletteTrill, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation trill")},
    {commands::PaletteMordent, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation mordent")},
    {commands::PaletteInvertedMordent, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation mordent invert")},
    {commands::PaletteTremolo1, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation tremolo1")},
    {commands::PaletteTremolo2, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation tremolo2")},
    {commands::PaletteTremolo3, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation tremolo3")},
    {commands::PaletteTremolo4, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation tremolo4")},
    {commands::PaletteTwoNoteTremolo1, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation alttremolo1")},
    {commands::PaletteTwoNoteTremolo2, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation alttremolo2")},
    {commands::PaletteTwoNoteTremolo3, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation alttremolo3")},
    {commands::PaletteTwoNoteTremolo4, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation alttremolo4")},
    {commands::PaletteArpeggio, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation arpeggio")},
    {commands::PaletteGlissando, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation glissando")},
    // Barlines, repeats and jumps
    {commands::PaletteBarline, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline simple")},
    {commands::PaletteDoubleBarline, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline double")},
    {commands::PaletteLeftRepeat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat left")},
    {commands::PaletteRightRepeat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat right")},
    {commands::PaletteDoubleRepeat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat double")},
    {commands::PaletteEndingBarline, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline ending")},
    {commands::PaletteEndingOpen, QT_TRANSLATE_NOOP("CToolSearchModel", "palette repeat ending open volta")},
    {commands::PaletteEndingClose, QT_TRANSLATE_NOOP("CToolSearchModel", "palette repeat ending close volta")},
    {commands::PaletteRepeatMeasure, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex rep measure")},
    {commands::PaletteDaCapoAlSegno, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat da capo al segno")},
    {commands::PaletteDaCapoAlFine, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat da capo al fine")},
    {commands::PaletteDalSegnoAlFine, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat ds al fine")},
    {commands::PaletteDaCapoAlCoda, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat da capo al coda")},
    {commands::PaletteDalSegnoAlCoda, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat dal segno al coda")},
    {commands::PaletteDaCapo, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat dc")},
    {commands::PaletteDalSegno, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat ds")},
    {commands::PaletteSegno, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat segno")},
    {commands::PaletteFine, QT_TRANSLATE_NOOP("CToolSearchModel", "palette barline repeat fine")},
    {commands::PaletteCoda, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex rep coda")},
    {commands::PaletteToCoda, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rep to coda")},
    // Clefs
    {commands::PaletteTrebleClef, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef treble")},
    {commands::PaletteTrebleClef8Above, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef treble ottava alta")},
    {commands::PaletteTrebleClef8Below, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef treble ottava bassa")},
    {commands::PaletteBassClef, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef bass")},
    {commands::PaletteBassClef8Above, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef bass ottava alta")},
    {commands::PaletteBassClef8Below, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef bass ottava bassa")},
    {commands::PaletteMezzosopranoClef, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef mezzosoprano")},
    {commands::PaletteAltoClef, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef alto")},
    {commands::PaletteTenorClef, QT_TRANSLATE_NOOP("CToolSearchModel", "palette clef tenor")},
    // Dynamics, hairpins and expression
    {commands::PaletteCrescendoHairpin, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic hairpin crescendo")},
    {commands::PaletteDecrescendoHairpin, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic hairpin decrescendo diminuendo")},
    {commands::PaletteCrescendoWord, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic cresc")},
    {commands::PaletteDecrescendoWord, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic decresc")},
    {commands::PaletteDynamicFfff, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic ffff")},
    {commands::PaletteDynamicFff, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic fff")},
    {commands::PaletteDynamicFf, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic ff")},
    {commands::PaletteDynamicF, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic f")},
    {commands::PaletteDynamicMf, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic mf")},
    {commands::PaletteDynamicFp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic fp")},
    {commands::PaletteDynamicMp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic mp")},
    {commands::PaletteDynamicP, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic p")},
    {commands::PaletteDynamicPp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic pp")},
    {commands::PaletteDynamicPpp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic ppp")},
    {commands::PaletteDynamicPppp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette dynamic pppp")},
    {commands::PaletteDynamicSf, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex dyn sfp")},
    {commands::PaletteDynamicSfz, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex dyn sfz")},
    {commands::PaletteExpression, QT_TRANSLATE_NOOP("CToolSearchModel", "palette articulation expression")},
    // Pedal marks and bowings
    {commands::PalettePedalLine, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex pedal multi v")},
    {commands::PalettePedalRamp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex pedal n")},
    {commands::PalettePedalDown, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex pedal ped")},
    {commands::PalettePedalUp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex pedal aster")},
    {commands::PaletteUpBow, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex bowing up")},
    {commands::PaletteDownBow, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex bowing down")},
    // Key signatures
    {commands::PaletteKeyNatural, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key")},
    {commands::PaletteKeySharp1, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 1")},
    {commands::PaletteKeySharp2, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 2")},
    {commands::PaletteKeySharp3, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 3")},
    {commands::PaletteKeySharp4, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 4")},
    {commands::PaletteKeySharp5, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 5")},
    {commands::PaletteKeySharp6, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 6")},
    {commands::PaletteKeySharp7, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key sharp 7")},
    {commands::PaletteKeyFlat1, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 1")},
    {commands::PaletteKeyFlat2, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 2")},
    {commands::PaletteKeyFlat3, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 3")},
    {commands::PaletteKeyFlat4, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 4")},
    {commands::PaletteKeyFlat5, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 5")},
    {commands::PaletteKeyFlat6, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 6")},
    {commands::PaletteKeyFlat7, QT_TRANSLATE_NOOP("CToolSearchModel", "palette signature key flat 7")},
    // Notes, clusters, ties, dots and grace notes
    {commands::PaletteNoteBreve, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 2/1 double-whole breve")},
    {commands::PaletteNoteWhole, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/1 whole semibreve")},
    {commands::PaletteNoteHalf, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/2 half minim")},
    {commands::PaletteNoteQuarter, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/4 quarter crotchet")},
    {commands::PaletteNote8th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/8 eighth 8th quaver")},
    {commands::PaletteNote16th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/16 sixteenth 16th semiquaver")},
    {commands::PaletteNote32nd, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/32 32nd demisemiquaver")},
    {commands::PaletteNote64th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/64 64th")},
    {commands::PaletteNote128th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note 1/128 128th")},
    {commands::PaletteCluster, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note cluster")},
    {commands::PaletteTie, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note tie")},
    {commands::PaletteMultipleTie, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note tie multi")},
    {commands::PaletteDot, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note dotted dot")},
    {commands::PaletteDoubleDot, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note dotted dot double")},
    {commands::PaletteAcciaccatura, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note grace acciaccatura")},
    {commands::PaletteAppoggiatura, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note grace appoggiatura")},
    // Note accidentals, beams and parenthesis
    {commands::PaletteSharp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note accidental sharp")},
    {commands::PaletteDoubleSharp, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental sharp double")},
    {commands::PaletteFlat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note accidental flat")},
    {commands::PaletteDoubleFlat, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental flat double")},
    {commands::PaletteNatural, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note accidental natural")},
    {commands::PaletteBeamRight, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note beam right")},
    {commands::PaletteBeamLeft, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note beam left")},
    {commands::PaletteBeamMiddle, QT_TRANSLATE_NOOP("CToolSearchModel", "palette note beam middle")},
    {commands::PaletteParenthesis, QT_TRANSLATE_NOOP("CToolSearchModel", "palette accidental parenthesis modifier")},
    // Octave lines
    {commands::PaletteOttavaAlta, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex ottava alto octave 8va")},
    {commands::PaletteOttavaBassa, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex ottava basso octave 8vb")},
    // Rests
    {commands::PaletteRestBreve, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 2/1 double-whole breve")},
    {commands::PaletteRestWhole, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/1 whole semibreve")},
    {commands::PaletteRestHalf, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/2 half minim")},
    {commands::PaletteRestQuarter, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/4 quarter crotchet")},
    {commands::PaletteRest8th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/8 eighth 8th quaver")},
    {commands::PaletteRest16th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/16 sixteenth 16th semiquaver")},
    {commands::PaletteRest32nd, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/32 32nd demisemiquaver")},
    {commands::PaletteRest64th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/64 64th")},
    {commands::PaletteRest128th, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest 1/128 128th")},
    {commands::PaletteMultiMeasureRest, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rest r/n")},
    // Tempo marks
    {commands::PaletteMetronomeMark, QT_TRANSLATE_NOOP("CToolSearchModel", "ex tempo mark")},
    {commands::PaletteLento, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo lento")},
    {commands::PaletteLargo, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo largo")},
    {commands::PaletteAdagio, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo adagio")},
    {commands::PaletteAndante, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo andante")},
    {commands::PaletteAllegro, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo allegro")},
    {commands::PaletteAllegretto, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo allegretto")},
    {commands::PalettePresto, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo presto")},
    {commands::PalettePrestissimo, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo prestissimo")},
    {commands::PaletteATempo, QT_TRANSLATE_NOOP("CToolSearchModel", "palette tempo atempo")},
    {commands::PaletteAccelerando, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex tempo accel")},
    {commands::PaletteDecelerando, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex tempo decel")},
    {commands::PaletteRitenuto, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex tempo rit")},
    // Texts, lyrics, guitar chords, rehearsal marks and breath marks
    {commands::PaletteText, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex text fingering finger")},
    {commands::PaletteLyric, QT_TRANSLATE_NOOP("CToolSearchModel", "palette text lyrics")},
    {commands::PaletteGuitarChord, QT_TRANSLATE_NOOP("CToolSearchModel", "guitar chord symbol")},
    {commands::PaletteRehearsalMark, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rehearsal text")},
    {commands::PaletteBreath, QT_TRANSLATE_NOOP("CToolSearchModel", "palette ex breath")},
    // Time signatures
    {commands::PaletteCommonTime, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature c")},
    {commands::PaletteCutTime, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature c/x")},
    {commands::PaletteTime22, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature 2/2")},
    {commands::PaletteTime24, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature 2/4")},
    {commands::PaletteTime34, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature 3/4")},
    {commands::PaletteTime44, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature 4/4")},
    {commands::PaletteTime38, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature 3/8")},
    {commands::PaletteTime68, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature 6/8")},
    {commands::PaletteCustomTime, QT_TRANSLATE_NOOP("CToolSearchModel", "palette time signature custom")},
    // Tuplets
    {commands::PaletteDuplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group tuplet duplet 2/3")},
    {commands::PaletteTriplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group tuplet triplet 3/2")},
    {commands::PaletteQuadruplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group quartuplet 4/3")},
    {commands::PaletteQuintuplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group quintuplet 5/4")},
    {commands::PaletteSextuplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group sextuplet 6/4")},
    {commands::PaletteSeptuplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group septuplet 7/4")},
    {commands::PaletteCustomTuplet, QT_TRANSLATE_NOOP("CToolSearchModel", "palette rhythmic group tuplet custom n/m")},
    // What is no symbol, but often looked for among them
    {commands::SplitVoices, QT_TRANSLATE_NOOP("CToolSearchModel", "two voices choir chord divide stems")},
    {commands::AutoBeaming, QT_TRANSLATE_NOOP("CToolSearchModel", "beams automatic")},
    {commands::InsertSystemBelow, QT_TRANSLATE_NOOP("CToolSearchModel", "add system line of measures")},
    {commands::AddEmptyPages, QT_TRANSLATE_NOOP("CToolSearchModel", "add systems pages measures")},
    {commands::Tablature, QT_TRANSLATE_NOOP("CToolSearchModel", "tablature guitar frets strings tuning")},
    {commands::Transpose, QT_TRANSLATE_NOOP("CToolSearchModel", "transpose key pitch")},
    {commands::PropertiesTool, QT_TRANSLATE_NOOP("CToolSearchModel", "page break line break at a barline")},
    // Buttons of the ribbon that stand in no menu
    {commands::VoiceColorTool, QT_TRANSLATE_NOOP("CToolSearchModel", "voice color")},
    {commands::VoiceVisibility, QT_TRANSLATE_NOOP("CToolSearchModel", "voice visibility hide show")},
    {commands::TogglePenColor, QT_TRANSLATE_NOOP("CToolSearchModel", "image pen color black white")},
};
// clang-format on

QIcon MakeSearchIcon(CommandId command)
{
    // Goes from command to file in two steps: the theme turns command and state into an image
    // number, and the image table turns that into a path. The theme is a parameter because the
    // picture for the marked row comes from another theme than the other two.
    const auto pathOf = [=](const CTheme& theme, VisualState state) {
        const ImageId square = theme.GetCommandImage(command, state, 1, true);
        return QString::fromUtf8(FindResourcePath(ResourcePathTable::Images, square));
    };
    // An empty path means that the command has no picture in the current theme. Only the normal
    // state decides this, and the other two are not asked for then.
    if (pathOf(GetCurrentTheme(), VisualState::Normal).isEmpty()) {
        // Built at the first call that needs it and then shared by all rows without a picture. It
        // has to be local to the function, since a QPixmap cannot be made before the application
        // object exists, as would happen with a global constant.
        static const QIcon blank = [] {
            // The same size as FoundToolSize in ToolSearchWidget.cpp, which the list uses for its
            // icons. Keep the two in step: QIcon does not enlarge a pixmap, so a smaller one would
            // take less room and the name beside it would move to the left.
            QPixmap pixels(40, 40);
            // A new QPixmap has undefined contents, so without this the row could show random
            // pixels.
            pixels.fill(Qt::transparent);
            return QIcon(pixels);
        }();
        return blank; // which keeps the names in line
    }
    // From here on the normal picture is known to have a path, but the other two may still lack
    // one. QIcon ignores an empty file name in addFile and falls back on the pictures it has, so a
    // missing state does no harm to the row.
    QIcon icon(pathOf(GetCurrentTheme(), VisualState::Normal));
    // The list paints a disabled row in this mode. AddRow disables rows along with their actions,
    // so this picture is what shows that a tool cannot be used at the moment.
    icon.addFile(pathOf(GetCurrentTheme(), VisualState::Disabled), {}, QIcon::Disabled);
    // The bar on the marked row has the colour of a pressed button of the light theme, in the dark one too.
    icon.addFile(pathOf(CLightTheme(), VisualState::Pressed), {}, QIcon::Selected);
    return icon;
}

/// These are grey until an eighth or a shorter note has been chosen, which nobody could guess.
bool NeedsShortNote(CommandId command) { return symbols::Graces.Contains(command) || symbols::Beams.Contains(command); }

/// Without what only a menu shows: the underlined letter, the key, and the dots before a dialog.
QString PlainMenuText(const QString& text)
{
    // Three alternatives, all matched against the unchanged text. The first takes an ampersand
    // that no other follows, so of a doubled one the first stays: "Cut && Paste" becomes "Cut &
    // Paste". The second takes the tab and the key behind it. The third takes three dots only at
    // the end or right before the tab, so dots within a text stay. "Save &As...\tF12" thus becomes
    // "Save As". The expression is static so that it is compiled once and not for each menu item.
    static const QRegularExpression marks(QStringLiteral("&(?!&)|\t.*$|\\.\\.\\.(?=\t|$)"));
    // remove() changes the string it is called on, hence the copy of the constant parameter.
    return QString(text).remove(marks);
}

} // namespace

// The phrases must come before the menus. Their rows have the better search words, and AddMenu
// leaves out the commands that they cover. Texts are translated here and kept, so the rows stay in
// the language that was active when the model was built.
CToolSearchModel::CToolSearchModel(QObject* parent) : QStandardItemModel(parent)
{
    // Every entry gets a row, even if its command has had one already. Weeding out double hits is
    // left to FoundTools, because only the typed words tell which of the rows match.
    for (const auto& [command, words] : SearchPhrases) {
        const CommandTexts texts = SplitCommandString(command);
        const QString prompt = texts.prompt.ToQString();
        // Takes what stands before the first blank with an opening parenthesis: "Sharp (S)" gives
        // "Sharp". A tip without one is taken whole, and an empty tip stays empty, which the next
        // line relies on.
        const QString tip = texts.tip.ToQString().section(QStringLiteral(" ("), 0, 0); // without its key
        // The tip is preferred as the visible name, and the prompt steps in when nothing is left
        // of the tip. The prompt is searched in either case, as it is among the words passed to
        // AddRow.
        const QString name = tip.isEmpty() ? prompt : tip;
        // The translated phrase comes after the prompt, so that its last word stands right before
        // the name that AddRow appends. Swapping the two would make the end of the prompt count as
        // the telling word. The tool tip gets the full tip, including the key that was cut from
        // the name.
        AddRow(command, name, {prompt, QCoreApplication::translate("CToolSearchModel", words)}, NeedsShortNote(command))
            .setToolTip(texts.tip.ToQString());
    }
    // These are the commands that AddMenu must pass over. RecentFile1 is in the set from the start
    // without having a row, which keeps it out of the search altogether.
    std::set<CommandId> known = {commands::RecentFile1};
    // All phrases have to be entered before the first menu is walked, or a command such as
    // Transpose could get a second row from a menu.
    for (const SearchPhrase& phrase : SearchPhrases)
        known.insert(phrase.command);
    // The list of titles starts with just that of the menu itself, so more than one title tells
    // AddMenu that it is inside a sub-menu. The set is shared by all menus: a command that stands
    // in two of them gets its row from the first.
    for (const MenuItemDefinition& menu : ListAllMenus())
        AddMenu(menu, {PlainMenuText(menu.text)}, known);
}

// Both sources of rows come through here, and each caller finishes the row by means of the
// returned reference: the constructor adds the tool tip, AddMenu the mark in MenuRole. `words`
// must not contain the shown name, which is appended here. `needsShortNote` only affects the text
// of a row that is disabled.
QStandardItem& CToolSearchModel::AddRow(CommandId command, const QString& name, const QStringList& words,
                                        bool needsShortNote)
{
    // Nothing owns the item until appendRow at the end hands it to the model, so a return added in
    // between would have to delete it.
    auto* row = new QStandardItem(MakeSearchIcon(command), name);
    // The shown name comes last: CToolSearchWidget looks before it for the word that tells the tool from its kind.
    row->setData(QStringList(words + QStringList(name)).join(u' '), PhraseRole);
    // The link from a row back to its command. FoundTools compares these values to recognise rows
    // of the same command, and CToolSearchWidget::RunTool reads the command to run from here.
    row->setData(command, CommandRole);
    // A command may have no action. Its row then has nothing to follow and keeps the defaults of a
    // new item: enabled, with the plain name. That can only happen to rows from the phrases, as
    // AddMenu looks for the action before it adds a row.
    if (const QAction* action = GetAcceleratorManager().FindAction(int(command))) {
        // Captures by value, because the lambda is called long after this method has returned. For
        // `name`, which is a reference here, that makes a copy of the string. The captured `row`
        // stays valid as long as the model keeps its rows, so code that removes some would have to
        // disconnect this first.
        const auto follow = [=] {
            const bool isEnabled = action->isEnabled();
            // Clears or sets Qt::ItemIsEnabled. FoundTools::lessThan looks at that flag before
            // anything else, so a tool that cannot be used now goes below all that can.
            row->setEnabled(isEnabled);
            // The hint appears only while the row is disabled and the tool depends on short notes:
            // "Beam left" then reads "Beam left (for eighth notes)". The text is built from the
            // stored name each time, so the hint does not pile up over several changes and goes
            // away once the action is enabled. Other disabled rows keep their plain name.
            row->setText(isEnabled || !needsShortNote ? name : tr("%1 (for eighth notes)").arg(name));
        };
        // The signal reports only later changes, so the present state has to be fetched once by
        // hand. The item is not in the model yet, and no view is told about this first setting.
        follow();
        // QAction::changed is sent for any property of the action, not just its enabled state,
        // hence the lambda reads what it needs anew. With the model as context the connection ends
        // when the model is destroyed, and the lambda cannot touch a deleted row afterwards.
        connect(action, &QAction::changed, this, follow);
    }
    // From here on the model owns the item. Appending keeps the rows in the order in which they
    // were made, which the ranking falls back on when two tools fit equally well.
    appendRow(row);
    return *row;
}

/// What stands in a sub-menu says little by itself, so the title of that comes first. `known` has the commands that
/// have a row already.
void CToolSearchModel::AddMenu(const MenuItemDefinition& menu, const QStringList& titles, std::set<CommandId>& known)
{
    // Works on a copy, since the menu is constant and FindMenuDefinition below is given the item
    // to work on.
    for (MenuItemDefinition item : menu.items) {
        // Taken before the shared menu is looked up, so the title is the one that the entry has in
        // this menu, whatever the lookup does to the item.
        const QString text = PlainMenuText(item.text);
        if (item.sharedMenu != 0)
            FindMenuDefinition(item, item.sharedMenu);
        // An entry with items of its own gets no row but passes its title down. Any other needs a
        // command, an action and a command that is new to `known`; the insertion is tested last,
        // so that only commands which really get a row are marked. With the titles "Edit" and
        // "Select", the entry "All" is shown as "Select: All" and searched as "Edit Select Select:
        // All". Directly in "File", the entry "Print" is just "Print". MenuRole makes such rows
        // rank below symbols unless the typed text is their exact name.
        if (!item.items.empty())
            AddMenu(item, titles + QStringList(text), known);
        else if (item.command != 0 && GetAcceleratorManager().FindAction(int(item.command)) != nullptr &&
                 known.insert(item.command).second)
            AddRow(item.command, titles.size() > 1 ? titles.last() + QStringLiteral(": ") + text : text, titles)
                .setData(true, MenuRole);
    }
}

} // namespace vx
