// Each function is one page, from top to bottom. A bare number is the id of a text; its words are in texts.tsv.

#include "UI/Dialogs/Program/SettingsPages.h"

#include "App/LanguageManager.h"
#include "Framework/Core/StringTable.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/ScoreColours.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Program/PageWriter.h"

#include <QCoreApplication>

namespace vx {

namespace {

// Gives tr the context "Preferences", under which the translations are looked up; with another
// name here they would not be found.
struct Preferences
{
    Q_DECLARE_TR_FUNCTIONS(Preferences)
};

constexpr TextId ProgramTitle = 54017;
constexpr int FontNameText = 54011, BoldText = 54012, ItalicText = 54013, UnderlineText = 54014, SizeText = 54015;
constexpr int SmallestFont = 10, LargestFont = 300; // percent

// The program's pages

void DescribeUserInterface(PageWriter& page)
{
    using namespace app_setting;
    page.Page(50002);
    page.Group(Preferences::tr("Language"));
    // The two languages are fixed here, while CLanguageSettingsDlg lists what
    // GetAvailableLanguages returns, so a new language has to be added here as well. ToQString is
    // needed because a Caption is made from an id or a QString.
    page.Choice(LanguageChoice, Preferences::tr("Language"),
                {GetLanguageDisplayName(UiLanguage::English).ToQString(),
                 GetLanguageDisplayName(UiLanguage::German).ToQString()});
    page.Group(53017);
    page.Check(KeepConsoleOpen, 64219);
    page.Check(NoFloatingMiniConsole, Preferences::tr("Do not open floating Mini Console after new file is created"));
    page.Group(52029);
    page.Choice(PageArrangement, Preferences::tr("Pages"),
                {Preferences::tr("Horizontal"), Preferences::tr("Vertical"), Preferences::tr("Facing"),
                 Preferences::tr("Long View")});
    page.Choice(
        PanesShown, Preferences::tr("Recognized scores"),
        {Preferences::tr("View TIFF and ENF"), Preferences::tr("View TIFF only"), Preferences::tr("View ENF only")});
    page.Check(ShowActiveStaff, 52030);
    page.Check(ShowMargins, 52032);
    page.Check(AlwaysUseOverlay, 22503);
    page.Check(NoAutomaticSymbolSelector, Preferences::tr("Suppress auto-open of Symbol Selector"));
    page.Group(52035);
    page.Check(ShowTaskWindow, 52036);
    page.Group(54050);
    page.Check(ShowRecognitionSummary, 54052);
    page.Check(SaveAfterRecognition, 54051);
    page.Check(UnifyAfterRecognition, 54067);
    page.Check(ChordNamesOnly, 54069);
}

void DescribePageType(PageWriter& page)
{
    page.Page(50028);
    page.Group(50029);
    // The entries appear in the order given, which is not that of their ids, so do not sort them.
    page.Choice(app_setting::DefaultPaper, 52040, {46008, 46007, 46009});
    page.Choice(app_setting::DefaultOrientation, 52041, {46005, 46006});
    page.Group(50066);
    page.Check(app_setting::CenterMusicOnPage, 50067);
}

void DescribeUnits(PageWriter& page)
{
    constexpr int LineToMeasure = 440; // pixels
    page.Page(50000);
    page.Group(51000);
    page.Choice(app_setting::PageUnits, 52002, {52000, 52001});
    page.Group(51001);
    // The user measures this line on the screen and types its length below, in the page units. The
    // line, the number and the unit text all go with the one setting ZoomCalibration.
    page.Row(app_setting::ZoomCalibration).AddLine(LineToMeasure);
    page.Headings({52003});
    // The range starts at 0.1 and so leaves out 0, which cannot be a divisor.
    page.Row(app_setting::ZoomCalibration).AddEdit(0.1, 100); // the zoom is divided by it
    page.Cell(app_setting::ZoomCalibration).AddStaticWithText(Preferences::tr("in the page units"));
}

void DescribeTablature(PageWriter& page)
{
    page.Page(52046);
    page.Group(52046);
    page.Check(app_setting::PrintTablatureNoteValues, 52047);
    page.Number(app_setting::FretTypingSeconds, 52048, 0, 60);
}

void DescribeColours(PageWriter& page)
{
    constexpr int Voices = 4;
    // Writes count rows whose settings and texts both go up by one. For FirstVoice with 4 voices
    // these are the texts 52007 to 52010 and four neighbouring entries of ScoreColourSettings.
    // That table must therefore follow the order of ScoreColour, and the voices must stay together
    // in it.
    const auto colour = [&](ScoreColour use, int text, int count = 1) {
        for (int next = 0; next < count; ++next)
            page.Colour(ScoreColourSettings[size_t(use) + next].id, text + next);
    };
    page.Page(50001);
    page.Group(51002);
    colour(ScoreColour::Default, 52005);
    colour(ScoreColour::Error, 52006);
    colour(ScoreColour::FirstVoice, 52007, Voices);
    colour(ScoreColour::Hidden, 52011);
    colour(ScoreColour::Margins, 52033);
    colour(ScoreColour::Slurs, 64224);
    colour(ScoreColour::FirstHiddenVoice, 52012, Voices);
    colour(ScoreColour::Selected, 52016);
    colour(ScoreColour::SelectedMeasure, 52031);
    colour(ScoreColour::Highlighted, 52017);
    colour(ScoreColour::HighlightedEvent, 52027);
    colour(ScoreColour::Paper, 52018);
    colour(ScoreColour::ImagePaper, 52028);
    page.Group(52042);
    page.Check(app_setting::PrintColours, 52043);
}

void DescribeMidi(PageWriter& page)
{
    constexpr int Channels = 16;
    constexpr TextId ChannelName = 51006;
    InstrumentTable instruments;
    instruments.InitBuiltIn();
    std::vector<CString> names;
    for (const InstrumentEntry& entry : instruments.entries)
        names.push_back(entry.name);

    page.Page(50005);
    // Text 12001 goes in for %1, so a translation can place it anywhere in the title.
    page.Group(Preferences::tr("%1 of scores that are read from pages").arg(ResourceText(12001)));
    page.Headings({12002, 12003, 12004, 12005, 12006});
    // Builds a triangle of boxes, one line for each number of staves with as many boxes as staves.
    // A line for three staves has the caption 12006 + 3 = 12009 and boxes for the staves 0, 1 and
    // 2. Headings opens the line without a setting, and the boxes join it through Cell.
    for (int staves = 1; staves <= app_setting::MostStavesWithDefaultInstruments; ++staves) {
        page.Headings({12006 + staves});
        for (int staff = 0; staff < staves; ++staff)
            page.Cell(app_setting::DefaultInstrument(staves, staff)).AddComboBoxWithTexts(names);
    }
    page.Group(51005);
    // Settings count the channels from 0 and names from 1: channel 0 is shown as 1 and channel 15
    // as 16. The 16 colour settings must have consecutive ids from FirstChannelColour on.
    for (int channel = 0; channel < Channels; ++channel) {
        CString name;
        name.FormatById(ChannelName, unsigned(channel + 1));
        page.Colour(app_setting::FirstChannelColour + channel, name.ToQString());
    }
}

void DescribeKaraoke(PageWriter& page)
{
    using namespace app_setting;
    page.Page(51007);
    page.Group(51008);
    // A row below has five controls: caption, patch, button, patch, button. The empty texts stand
    // over the caption and the first button, so that Light and Dark come to stand over the
    // patches.
    page.Headings({QString(), Preferences::tr("Light"), QString(), Preferences::tr("Dark")}); // the program's themes
    page.Colour(KaraokeBackground, 51009);
    // Must come straight after the Colour call it belongs to, because it goes on in the last row.
    page.AnotherColour(DarkKaraokeBackground);
    page.Colour(KaraokeCurrentLyric, 51010);
    page.AnotherColour(DarkKaraokeCurrentLyric);
    page.Colour(KaraokeLyric, 51011);
    page.AnotherColour(DarkKaraokeLyric);
    page.Group(51012);
    page.Check(KaraokeShowDashes, 51013);
    // Two buttons share one setting, and the last argument is the value each stands for. The upper
    // one means 0, although its text has the higher id.
    page.Row(KaraokeScrolling).AddRadioButton(51015, 0);
    page.Row(KaraokeScrolling).AddRadioButton(51014, 1);
    page.Choice(KaraokeBallBeat, 54064, {54056, 54057, 54058});
    page.Choice(KaraokeTextSize, 54065, {54059, 54060, 54061, 54062, 54063});
}

void DescribeAutosave(PageWriter& page)
{
    using namespace app_setting;
    // Writes one row from two settings: the button picks the rule, while the number beside it,
    // from 1 to 100, and its unit go with count. Text 50022 is the same in both rows.
    const auto every = [&](AutosaveRuleChoice rule, uint32_t count, TextId unit) {
        page.Row(AutosaveRule).AddRadioButton(50022, rule);
        page.Cell(count).AddEdit(1, 100);
        page.Cell(count).AddStatic(unit);
    };
    page.Page(50020);
    page.Group(50021);
    every(AutosaveByMinutes, AutosaveMinutes, 50023);
    every(AutosaveByActions, AutosaveActions, 50024);
    // These two rules have no number of their own, so a plain button is enough. All four buttons
    // belong to AutosaveRule, and only the value tells them apart.
    page.Row(AutosaveRule).AddRadioButton(50025, AutosaveByBoth);
    page.Row(AutosaveRule).AddRadioButton(50026, NeverAutosave);
}

void DescribeNotifications(PageWriter& page)
{
    using namespace app_setting;
    page.Page(50004);
    page.Group(51004);
    page.Choice(ChangesOnPreviousOrNext, 52023, {52020, 52021, 52022});
    page.Check(WarnOfDataLoss, 52024);
    page.Group(50003);
    page.Check(AskPasteOptions, 52025);
    page.Check(NotifyHiddenSymbols, 52026);
    page.Check(WarnOfStaffDataLoss, 50006);
    page.Group(50007);
    page.Choice(MidiArticulations, 50008, {50010, 50011});
    page.Check(AskMidiArticulations, 50009);
    page.Group(50027);
    page.Check(WarnOfVoiceMove, 52034);
}

void DescribeScanning(PageWriter& page)
{
    page.Page(50037);
    page.Group(50037);
    page.Button(app_setting::SelectScannerButton, 50068);
}

void DescribeMp3Export(PageWriter& page)
{
    page.Page(64778);
    page.Choice(app_setting::Mp3ChannelMode, Preferences::tr("Channels"),
                {Preferences::tr("Mono"), Preferences::tr("Stereo"), Preferences::tr("Joint Stereo")});
    page.Choice(app_setting::Mp3BitRate, Preferences::tr("Bit rate"),
                {Preferences::tr("192 kbit/s (Common, high quality)"), Preferences::tr("224 kbit/s (High quality)"),
                 Preferences::tr("256 kbit/s (Highest)")});
    page.Choice(app_setting::Mp3Quality, Preferences::tr("Encoder"),
                {Preferences::tr("OK quality, really fast"), Preferences::tr("Good quality, fast"),
                 Preferences::tr("Near-best quality, not too slow")});
    page.Number(app_setting::Mp3Scale, Preferences::tr("Gain"), 0, 10);
}

void DescribeDynamics(PageWriter& page)
{
    using namespace app_setting;
    constexpr int Softest = 10, Loudest = 200;
    // The index is the kind of dynamic and also the offset of its setting: mf has index 7 and uses
    // FirstDynamicVelocity + 7. The kinds 0 to 2 have no mark and get no row. The rows follow the
    // kinds, which is why pppp comes after sfz; sorting the marks by loudness would tie them to
    // the wrong settings.
    constexpr const char* Marks[DynamicKindCount] = {nullptr, nullptr, nullptr, "ppp", "pp",  "p",    "mp",   "mf",
                                                     "f",     "ff",    "fff",   "sf",  "sfz", "pppp", "ffff", "fp"};
    page.Page(54008);
    page.Group(Preferences::tr("Velocity"));
    for (int kind = 0; kind < DynamicKindCount; ++kind)
        if (Marks[kind] != nullptr)
            page.Number(FirstDynamicVelocity + kind, QString::fromLatin1(Marks[kind]), 0, Loudest);
    page.Group(Preferences::tr("Range in percent"));
    page.Number(CrescendoStart, Preferences::tr("Crescendo"), Softest, Loudest);
    page.Cell(CrescendoEnd).AddEdit(Softest, Loudest);
    page.Number(DecrescendoStart, Preferences::tr("Decrescendo"), Softest, Loudest);
    page.Cell(DecrescendoEnd).AddEdit(Softest, Loudest);
}

// The pages that documents have too

void DescribeSystems(PageWriter& page)
{
    using namespace setting;
    // DescribeProgramPages and DescribeDocumentPages both call this function and the next two,
    // with the same ids from setting. A row added to one of them therefore turns up in both
    // dialogs.
    page.Page(53002);
    page.Group(53003);
    page.Choice(PartNames, 53004, {53005, 53006, 53009, 53026, 53007, 53008});
    page.Group(53010);
    page.Check(NumberFirstBar, 53011);
    page.Number(FirstBarNumber, 53012, 0, 100);
    page.Choice(BarNumbers, 53016, {53013, 53014, 53015});
    page.Group(53022);
    page.Choice(ShowClefs, 53023, {53024, 53025});
    page.Group(54033);
    page.Choice(Lyrics, 54034, {54035, 54036});
    page.Group(54037);
    page.Choice(CrossStaffLine, 54038, {54039, 54049});
    page.Group(Preferences::tr("Auto-spacing"));
    page.Check(ConstrainBarWidths, Preferences::tr("Constrain measure widths"));
    page.Group(54053);
    page.Check(KeepLineBreaks, 54054);
    page.Check(ShowRhythmErrors, 54066);
    page.Check(SuggestTuplets, 54068);
}

void DescribeScoreSymbols(PageWriter& page)
{
    using namespace setting;
    page.Page(53001);
    page.Group(54001);
    page.Choice(TupletBracket, 55012, {55008, 55009, 55010, 55011});
    page.Check(TupletNumberInsideBracket, 55024);
    page.Group(54070);
    page.FontName(OctaveLineFace, FontNameText);
    page.Number(OctaveLineSize, SizeText, SmallestFont, LargestFont);
    page.Group(54003);
    page.Check(OverlapNotes, 54004);
}

void DescribePageNumbers(PageWriter& page)
{
    using namespace setting;
    page.Page(54019);
    page.Group(54019);
    page.Choice(PageNumbers, 54032, {54020, 54021, 54022});
    page.Choice(PageNumberSide, 54029, {54024, 54025, 54023, 54026, 54027});
    page.Choice(PageNumberEdge, 54028, {54030, 54031});
    page.Number(FirstPageNumber, 55025, 1, 10000);
}

// The pages of a document

void DescribeTextSymbols(PageWriter& page)
{
    using namespace setting;
    // Writes one font as a row of six: caption, face, bold, italic, underline and size. They match
    // the six headings below, the first of which is empty because it stands over the captions. The
    // check boxes have no text, as the headings name them. A new column needs a change in both
    // places.
    const auto font = [&](const SymbolFont& ids, int name) {
        page.FontName(ids.face, name);
        for (const uint32_t style : {ids.bold, ids.italic, ids.underline})
            page.Cell(style).AddCheckBoxWithText({});
        page.Cell(ids.size).AddEdit(SmallestFont, LargestFont);
    };
    page.Page(54005);
    page.Group(54005);
    page.Headings({QString(), FontNameText, BoldText, ItalicText, UnderlineText, SizeText});
    font(MultiRestFont, 54006);
    font(TupletFont, 54007);
    font(DynamicFont, 54008);
    font(JumpFont, 54009);
    font(TempoFont, 54010);
    font(ExpressionFont, 54018);
    font(BarNumberFont, 53010);
    page.Button(TextStyles, 46033);
}

void DescribeChordSymbols(PageWriter& page)
{
    using namespace setting;
    page.Page(53000);
    page.Group(53027);
    page.Choice(ChordAppearance, 55005, {55002, 55003, 55004, 63507});
    page.Check(LongChordNames, 55007);
    page.Number(ChordScale, 55006, 10, 500);
    page.Group(53028);
    page.FontName(ChordNameFace, FontNameText);
    page.Number(ChordNameSize, SizeText, SmallestFont, LargestFont);
    page.Colour(ChordNameColour, 55001);
    // Here the boxes carry their own captions, as there are no headings above them.
    page.Check(ChordNameBold, BoldText);
    page.Check(ChordNameItalic, ItalicText);
}

void DescribePlayback(PageWriter& page)
{
    using namespace setting;
    page.Page(53017);
    page.Group(61607);
    page.Choice(PlayMetre, 61604, {61605, 61606});
    page.Group(61610);
    page.Check(Swing, 61611);
    page.Group(61612);
    page.Check(Randomize, 61613);
    // The sliders start at 1, so 0 cannot be chosen with them; Randomize is a setting of its own.
    page.Percent(RandomStartTime, 61614, 1, 50);
    page.Percent(RandomVelocity, 61615, 1, 50);
    page.Group(54008);
    page.Check(SeparateDynamics, Preferences::tr("Each staff under a brace has its own dynamics"));
}

} // namespace

void DescribeProgramPages(IPropertiesOwner& program)
{
    program.SetDialogTitle(StringTableText(ProgramTitle));
    PageWriter writer(program);
    // The list sets the order of the pages, and a page function takes effect only if it is named
    // here. All of them need the same signature, or the type of the list cannot be deduced.
    for (const auto describe :
         {DescribeUserInterface, DescribePageType, DescribeUnits, DescribeTablature, DescribeColours, DescribeMidi,
          DescribeKaraoke, DescribeAutosave, DescribeNotifications, DescribeScanning, DescribeMp3Export,
          DescribeDynamics, DescribeSystems, DescribeScoreSymbols, DescribePageNumbers})
        describe(writer);
}

void DescribeDocumentPages(IPropertiesOwner& document)
{
    document.SetDialogTitle(Preferences::tr("Document Preferences"));
    // All pages share this writer, so the font families read for the first FontName call serve the
    // later ones too.
    PageWriter writer(document);
    for (const auto describe : {DescribeTextSymbols, DescribeSystems, DescribeScoreSymbols, DescribePageNumbers,
                                DescribeChordSymbols, DescribePlayback})
        describe(writer);
}

// The calibration is a length in the page units, so it must be converted when these change. From
// inches, 4 becomes 4 * 2.54 = 10.16; from the other unit, 10.16 becomes 4 again. Any unit but
// Inches counts as centimetres. Each call converts, so call it exactly once for each change of
// unit.
double ConvertCalibration(double calibration, int32_t oldUnit)
{
    constexpr double CentimetresInInch = 2.54;
    return oldUnit == app_setting::Inches ? calibration * CentimetresInInch : calibration / CentimetresInInch;
}

} // namespace vx
