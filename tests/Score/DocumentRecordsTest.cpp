// What a score's records hold besides the score: instruments, text styles, page formats, the drum track.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/Drums/DrumTrackPlan.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Instruments/ShortPairTable.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <gtest/gtest.h>

using namespace vx;

namespace {

/// A stream that says it has this version, then what was written.
CEnfInStream ReadAs(uint16_t version, const CEnfOutStream& written)
{
    CEnfOutStream whole;
    whole.Write<uint32_t>(CEnfOutStream::Magic);
    whole.Write<uint16_t>(version);
    whole.WriteRaw(written.GetBytes().data(), written.GetBytes().size());
    CEnfInStream stream(whole);
    stream.ReadHeader();
    return stream;
}

// Besides the failure flag this checks that no byte is left over, so a Read that takes less than
// Write put down fails here too.
InstrumentTable WriteAndRead(const InstrumentTable& table)
{
    CEnfOutStream written;
    table.Write(written);
    CEnfInStream stream(written);
    InstrumentTable read;
    read.Read(stream);
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    return read;
}

// Stored names hold at most 25 bytes and are cut between characters: 24 digits and a two-byte ö
// make 26 bytes, so the whole ö goes and 24 digits stay.
TEST(InstrumentTable, KeepsItsEntriesInFilesAndAsText)
{
    InstrumentTable table;
    table.InitBuiltIn();
    ASSERT_EQ(table.GetCount(), 69);
    table.entries[5].percussion = true;
    table.entries[6].name = "Flöte mit sehr langem Namen"; // the 25th byte is inside no character
    table.entries[7].name = "1234567890123456789012345";   // just fits
    table.entries[8].name = "123456789012345678901234ö";   // the last character would be cut in two

    const InstrumentTable stored = WriteAndRead(table);
    EXPECT_TRUE(stored.entries[5].percussion);
    EXPECT_EQ(stored.entries[5].number, 5);
    EXPECT_EQ(stored.entries[7], table.entries[7]);
    EXPECT_EQ(stored.entries[8].name, CString("123456789012345678901234"));
    EXPECT_EQ(stored.entries[16].transposition, -2);

    // Parse has to replace what the table held: 80 entries must shrink to 69, and the percussion
    // flag set at 3 must not pass to the instrument read there.
    InstrumentTable parsed;
    parsed.entries.resize(80);
    parsed.entries[3].percussion = true;
    ASSERT_TRUE(parsed.Parse(stored.ToText()));
    ASSERT_EQ(parsed.GetCount(), 69);
    EXPECT_FALSE(parsed.entries[3].percussion) << "it is another instrument now";
    for (int i = 0; i < stored.GetCount(); ++i) {
        EXPECT_EQ(parsed.entries[i].name, stored.entries[i].name);
        EXPECT_EQ(parsed.entries[i].abbreviation, stored.entries[i].abbreviation);
        EXPECT_EQ(parsed.entries[i].colour, stored.entries[i].colour);
    }
}

TEST(InstrumentTable, TakesADamagedTextUpToTheDamage)
{
    InstrumentTable horns;
    horns.entries.resize(2);
    horns.entries[0].name = "Horn";
    horns.entries[0].transposition = -7;
    horns.drumNameSet = 8;
    CString text = horns.ToText();
    // Gives the second row the number 5 in place of 1. The pattern relies on the column width of
    // ToText; if that changes, nothing is replaced and Parse no longer fails.
    text.ReplaceAll("\n          1,", "\r\n          5,");

    InstrumentTable table;
    EXPECT_FALSE(table.Parse("0, 0, 7,"));
    // A failed Parse still changes the table: the Horn row ahead of the damage is kept.
    // drumNameSet ends as 7, which the first text also contains, not as the 8 of horns.
    EXPECT_FALSE(table.Parse(text));
    ASSERT_EQ(table.GetCount(), 1);
    EXPECT_EQ(table.entries[0].name, CString("Horn"));
    EXPECT_EQ(table.entries[0].transposition, -7);
    EXPECT_EQ(table.drumNameSet, 7);
}

// Merge returns, for each entry of the other table, its index in this one. Entry 40 is found
// again; Kazoo is new and goes behind the 69 built-in entries, to index 69.
TEST(InstrumentTable, MergesUntilItIsFull)
{
    InstrumentTable table, other;
    table.InitBuiltIn();
    other.entries = {table.entries[40], {}};
    other.entries[1].name = "Kazoo";
    EXPECT_EQ(table.Merge(other), (std::vector<int>{40, 69}));
    // AddEntry returns a negative number once the table is full. Merge then still finds known
    // entries but answers -1 for a new one, so its results need a check before use as indices.
    while (table.AddEntry() >= 0) {
    }
    EXPECT_EQ(table.GetCount(), 256);
    other.entries[1].name = "Ocarina";
    EXPECT_EQ(table.Merge(other), (std::vector<int>{40, -1}));
}

// The same bytes are read under two versions. At 585 the two stored styles are filled up to six,
// and number 5 has a frame; at 586 they stay two, and GetStyle(5), beyond the list, returns a
// style without a frame.
TEST(TextStyles, OfEarlierFilesGetTheStyleOfRehearsalMarks)
{
    CETextStyleMgr styles;
    styles.styles.resize(2);
    styles.styles[1].name = "Größe";
    styles.styles[1].font.SetFaceName("Times New Roman");
    CEnfOutStream written;
    styles.WriteStyles(written);

    struct Case
    {
        uint16_t version;
        size_t count;
    };
    for (const Case& test : {Case{585, 6}, Case{586, 2}}) {
        CEnfInStream stream = ReadAs(test.version, written);
        CETextStyleMgr read;
        read.ReadStyles(stream);
        EXPECT_EQ(read.styles.size(), test.count);
        EXPECT_EQ(read.styles[1], styles.styles[1]);
        EXPECT_EQ(stream.GetBytesLeft(), 0u);
        EXPECT_EQ(read.GetStyle(5).frame, test.count > 2 ? 1u : 0u);
    }
}

// The manager starts with styles 0 to 5, so the first one added becomes 6. The second argument is
// part of the search: true does not find what was added with false.
TEST(TextStyles, RecognisedTextsGetStylesOfTheirOwn)
{
    CETextStyleMgr styles;
    EXPECT_EQ(styles.FindRecognitionStyle(16, false), -1); // the default style has that size
    EXPECT_EQ(styles.AddRecognitionStyle(16, false), 6);
    EXPECT_EQ(styles.FindRecognitionStyle(16, false), 6);
    EXPECT_EQ(styles.FindRecognitionStyle(16, true), -1);

    CETextStyleMgr other;
    other.styles[0].font.weight = 700; // not seen as another style
    EXPECT_EQ(styles.MergeStyles(other), (std::vector<int>{0, 1, 2, 3, 4, 5}));
    // This copy differs from style 6 in weight alone. Were weight ignored as it is for style 0,
    // the result would be 6, not 7.
    other.styles.push_back(styles.styles[6]);
    other.styles.back().font.weight = 700;
    EXPECT_EQ(styles.MergeStyles(other).back(), 7) << "Bold tempos of another score stay bold.";
}

TEST(PageFormat, KeepsWhatItsVersionHas)
{
    PageFormat format;
    // A millimetre has 360 units, as A4 with its 75600 x 106920 shows, so the margins of 13716 and
    // 6858 are 1.5 and 0.75 inches.
    format.SetPreset(PageFormat::GetPresetIndex(PageFormat::Legal, PageFormat::Portrait) + 2);
    EXPECT_EQ(format.leftMargin, 13716); // only on legal paper left pages have it there
    EXPECT_EQ(format.rightMargin, 6858);
    EXPECT_EQ(format.name, CString("Default Left"));
    EXPECT_EQ(format.Describe(), CString("Default Left (Legal, Portrait)"));
    EXPECT_EQ(format.DescribeSize(), CString("8.5 x 14.0 in. (Legal, Portrait)"));
    CEnfOutStream written;
    format.Write(written);
    CEnfInStream stream(written);
    PageFormat read;
    read.Read(stream, true);
    EXPECT_EQ(read, format);

    // The versions lie on both sides of two layout changes: at 518 margins grow from 16 to 32 bits
    // and two adjustments appear, at 578 two more. Adjustments that a version does not store must
    // read as 0.
    for (const uint16_t version : {517, 518, 577, 578}) {
        CEnfOutStream old;
        old.Write<int32_t>(75600);
        old.Write<int32_t>(106920);
        // 60000 fits into 16 bits only without a sign; read as signed it would become -5536.
        for (const int margin : {1, 2, 3, 60000})
            version < 518 ? old.Write<uint16_t>(static_cast<uint16_t>(margin)) : old.Write<int32_t>(margin);
        old.WriteRaw("\1\0\0\2A4\3", 7); // paper, orientation, a name without encoding, slot
        for (int adjustment = 1; adjustment <= (version < 518 ? 0 : version < 578 ? 2 : 4); ++adjustment)
            old.Write<int32_t>(adjustment);

        CEnfInStream oldStream = ReadAs(version, old);
        PageFormat oldFormat;
        oldFormat.Read(oldStream, true);
        EXPECT_EQ(oldFormat.rightMargin, 60000) << version;
        EXPECT_EQ(oldFormat.name, CString("A4")) << version;
        EXPECT_EQ(oldFormat.templateSlot, 3) << version;
        EXPECT_EQ(oldFormat.bottomAdjust, version >= 518 ? 2 : 0) << version;
        EXPECT_EQ(oldFormat.rightAdjust, version >= 578 ? 4 : 0) << version;
        EXPECT_EQ(oldStream.GetBytesLeft(), 0u) << version;
    }
}

TEST(DocumentPageSetup, GivesEachPageItsFormat)
{
    DocumentPageSetup setup;
    for (int slot = 0; slot < 4; ++slot)
        setup.SetTemplate(static_cast<DocumentPageSetup::Template>(slot), PageFormat());
    for (const int width : {1000, 2000, 3000}) {
        PageFormat scanned;
        scanned.width = width;
        setup.AddRecognizedPage(scanned);
    }
    EXPECT_EQ(setup.pages[2].name, CString("Recognized page 3"));

    // Leaves the mode set. Facing pages alternate between slots 2 and 3 from page 0 on; with a
    // header page, slot 1 takes page 0 and the alternation starts at page 1.
    const auto usedTemplates = [&](int mode) {
        setup.mode = mode;
        std::vector<int32_t> used;
        for (int page = 0; page < 4; ++page)
            used.push_back(setup.GetPageFormat(page).templateSlot);
        return used;
    };
    EXPECT_EQ(usedTemplates(DocumentPageSetup::LooseLeafWithHeaderPage), (std::vector<int32_t>{1, 0, 0, 0}));
    EXPECT_EQ(usedTemplates(DocumentPageSetup::Facing), (std::vector<int32_t>{2, 3, 2, 3}));
    EXPECT_EQ(usedTemplates(DocumentPageSetup::FacingWithHeaderPage), (std::vector<int32_t>{1, 2, 3, 2}));
    setup.mode = DocumentPageSetup::FromRecognition;
    // Index 7 is past the three recognized pages, so the last of them supplies the format.
    EXPECT_EQ(setup.GetPageFormat(7).width, 3000);
}

TEST(DocumentPageSetup, CentresWhatWasRecognisedOnOtherPaper)
{
    PageFormat scanned;
    scanned.topMargin = 1000;
    scanned.bottomMargin = 2000;
    scanned.leftMargin = 3000;
    scanned.rightMargin = 4000;
    DocumentPageSetup setup;
    setup.AddRecognizedPage(scanned);
    setup.mode = DocumentPageSetup::CenterOnPage;
    setup.centerPaper = PageFormat::A4;
    setup.centerOrientation = PageFormat::Portrait;
    // Only page 0 exists so far; adjusting page 3 extends the list to four pages.
    setup.AdjustMargin(3, &PageFormat::leftAdjust, 100);
    ASSERT_EQ(setup.pages.size(), 4u);

    // The area inside the margins is centred, not the sheet. The scanned page is 77724 wide, less
    // 7000 for margins is 70724, and (75600 - 70724) / 2 gives 2438 on each side. The adjustment
    // adds 100 on the left without taking it from the right.
    const PageFormat centred = setup.GetPageFormat(3);
    EXPECT_EQ(centred.width, 75600);
    EXPECT_EQ(centred.leftMargin, 2538);
    EXPECT_EQ(centred.rightMargin, 2438);
    EXPECT_EQ(centred.topMargin, 4668);
}

TEST(ShortPairTable, LeavesTheStreamBehindItsEntries)
{
    struct Case
    {
        std::vector<int16_t> stored;
        size_t count;
        size_t left; ///< bytes
    };
    // The first number counts the pairs; 0 and -1 both mean none. In the third case (7, 80) and
    // (3, -200) are read, and the 9 stays for whoever reads next.
    for (const Case& test : {Case{{0, 7}, 0, 2}, Case{{-1, 7}, 0, 2}, Case{{2, 7, 80, 3, -200, 9}, 2, 2}}) {
        CEnfOutStream written;
        for (const int16_t number : test.stored)
            written.Write<int16_t>(number);
        CEnfInStream stream(written);
        ShortPairTable table;
        LoadShortPairTable(table, stream);
        ASSERT_EQ(table.entries.size(), test.count);
        EXPECT_EQ(stream.GetBytesLeft(), test.left);
        if (test.count > 0) {
            EXPECT_EQ(table.entries[1].second, -200);
        }
    }
}

std::string Describe(const DrumTrackPlan& plan)
{
    std::string text;
    for (const CDrumData& entry : plan.GetEntries())
        text += (entry.IsSilence() ? "-" : entry.name.ToStdString()) + std::to_string(entry.firstMeasure) + " ";
    return text;
}

TEST(DrumTrackPlan, CoversAllMeasures)
{
    struct Step
    {
        const char* name;
        int32_t firstMeasure;
        const char* plan;
    };
    DrumTrackPlan plan;
    plan.Clear();
    // Each step builds on the one before. A at 8 replaces B8 and absorbs A10, since the same
    // pattern goes on; A at 6 replaces the silence and joins A4 before it with A8 behind it, which
    // leaves one entry.
    for (const Step& step : {
             Step{"A", 4, "-0 A4 "},
             Step{"B", 8, "-0 A4 B8 "},
             Step{"", 6, "-0 A4 -6 B8 "},
             Step{"A", 10, "-0 A4 -6 B8 A10 "},
             Step{"A", 8, "-0 A4 -6 A8 "},
             Step{"A", 6, "-0 A4 "},
         }) {
        plan.AddPattern(step.name, step.firstMeasure);
        EXPECT_EQ(Describe(plan), step.plan) << step.name << step.firstMeasure;
        EXPECT_EQ(plan.GetEntries().back().lastMeasure, CDrumData::ToTheEnd);
    }

    plan.AddPattern("B", 8);
    plan.AddPattern("", 6);
    CEnfOutStream written;
    plan.WriteToEnf(written);
    CEnfInStream stream(written);
    DrumTrackPlan read;
    read.ReadFromEnf(stream);
    EXPECT_EQ(Describe(read), "-0 A4 -6 B8 ");
}

} // namespace
