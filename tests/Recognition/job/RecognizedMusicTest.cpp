// What only shows in the finished score of a page.

#include "Framework/GuiTest.h"
#include "ImageEditor/BitRow.h"
#include "ImageEditor/ImageFiles.h"
#include "Recognition/RecognizedScore.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/AnnouncedSignatures.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/ShortScore.h"
#include "WordListing.h"

#include <QTemporaryDir>

#include <map>
#include <set>

namespace vx {
namespace {

using testing::ElementsAre;
using RecognizedMusic = GuiTest;

/// The chords of a measure: their lengths and their MIDI keys, which for a guitar are those that are written.
std::vector<std::pair<int, std::set<int>>> ChordsOf(const CMeasure& measure, int octavesUp = 0)
{
    // An event without notes, such as a rest, gives no entry, so the size of the list is the
    // number of sounding chords. The keys of an event are merged into one set: they come out in
    // rising order, and a key that two voices share is there once.
    std::vector<std::pair<int, std::set<int>>> chords;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        std::set<int> keys;
        // The shift lets a staff whose clef sounds an octave lower be compared with a tablature:
        // one octave up makes 64 of 52.
        for (const CNoteBaseChunk* note : event->CollectNotes())
            keys.insert(note->GetMidiKey() + 12 * octavesUp);
        if (!keys.empty())
            chords.emplace_back(event->GetLength(true), keys);
    }
    return chords;
}

TEST_F(RecognizedMusic, FretsSoundAsTheNotesAboveThemAndTakeTheirRhythm)
{
    const RecognizedScore result({{{"", {TestPageFile("guitar")}}}});
    // Both are references into the score, so result must stay alive as long as they are used.
    const CStaff &notes = *result.Part().GetStaff(0), &frets = *result.Part().GetStaff(1);

    ASSERT_TRUE(frets.IsTablature());
    // Checked before the loop, which asks both staves for the bars 0 to 19.
    ASSERT_EQ(frets.GetMeasures().size(), 20u);
    std::vector<int> differing;
    // Collects the bars that differ instead of failing at each one, counted from 1 as a musician
    // would. Up to two of the twenty may differ.
    for (int bar = 0; bar < 20; ++bar)
        if (ChordsOf(*frets.GetMeasure(bar)) != ChordsOf(*notes.GetMeasure(bar)))
            differing.push_back(bar + 1);
    EXPECT_THAT(differing, testing::SizeIs(testing::Le(2))); // one has a note below the lowest string
}

TEST_F(RecognizedMusic, NamesBesideTheStavesAreThoseOfTheirPlayers)
{
    // Reads the page and gives "name = short name" for each staff from top to bottom, so that one
    // comparison covers the names and their order.
    const auto namesOn = [](const char* file) {
        const CRecogItem page{CString(std::string(TEST_DATA "/") + file)};
        const RecognizedScore result({{{"", {page}}}});
        std::vector<std::string> names;
        for (const auto& staff : result.Part().GetStaves())
            names.push_back(staff->GetName().ToStdString() + " = " + staff->GetShortName().ToStdString());
        return names;
    };
    // The piano has two staves, and both of them carry its name.
    EXPECT_THAT(namesOn("recognition/players.tif"),
                ElementsAre("Clarinet in Bb = Cl.", "Violins I = Vl. I", "Violins II = Vl. II", "Violoncello = Vc.",
                            "Klavier = Pno", "Klavier = Pno"));
    // Here "Vl. II" reads "V1. H" and "VI. U".
    EXPECT_THAT(namesOn("recognition/quartet-names.tif"),
                ElementsAre("Violin I = Vl. I", "Violin II = Vl. II", "Viola = Vla.", "Cello = Vc."));
    // A singer without a short name keeps the long one in its place, as "Marie = Marie" shows.
    EXPECT_THAT(namesOn("recognition/choir-names.tif"),
                ElementsAre("Soprano 1 = S. 1", "Soprano 2 = S. 2", "Flute 1 = Fl. 1", "Tuba = Tba.", "Marie = Marie"));
    // Here a single letter has to be matched to its full name in each staff.
    EXPECT_THAT(namesOn("pages/named-by-letters.tif"), ElementsAre("Canto = C.", "Quinto = Q.", "Alto = A."));
}

TEST_F(RecognizedMusic, AStaffThatThePictureCutsOffMakesNoTablatureOfTheOthers)
{
    const CRecogItem page{TEST_DATA "/recognition/cut-staff.tif"};
    // The score is a temporary that lives until the end of this statement, which is long enough
    // for the flag that is taken from it.
    EXPECT_FALSE(RecognizedScore({{{"", {page}}}}).Part().GetStaff(0)->IsTablature());
}

TEST_F(RecognizedMusic, ChordsOfLargeFretNumbersOnAllStringsAreNoBarlines)
{
    // The same music twice, the second time in a finer picture, where the strokes of the numbers
    // have other sizes in pixels.
    for (const char* page : {"frets", "frets.finest"}) {
        const RecognizedScore result({{{"", {TestPageFile(page)}}}});
        const CStaff &notes = *result.Part().GetStaff(0), &frets = *result.Part().GetStaff(1);
        ASSERT_TRUE(frets.IsTablature());
        // Exactly eight bars: a stack of numbers taken for a barline would add a ninth, and the
        // bars behind it would no longer match those of the notes.
        ASSERT_EQ(frets.GetMeasures().size(), 8u) << page;
        // Only the notes are moved up by an octave; the frets are compared as they are. Lengths
        // and keys must both agree.
        for (int bar = 0; bar < 8; ++bar)
            EXPECT_EQ(ChordsOf(*frets.GetMeasure(bar)), ChordsOf(*notes.GetMeasure(bar), 1)) // its clef has an 8 below
                << page << ", bar " << bar + 1;
    }
}

TEST_F(RecognizedMusic, AStringThatNumbersLeaveInPiecesBelongsToItsTablature)
{
    const RecognizedScore result({{{"", {TestPageFile("bass-frets")}}}});
    // Exactly two staves, so a string that is broken into pieces must neither be lost to the
    // tablature nor start a staff of its own.
    ASSERT_EQ(result.Part().GetStaffCount(), 2);
    const CStaff &notes = *result.Part().GetStaff(0), &frets = *result.Part().GetStaff(1);
    ASSERT_TRUE(frets.IsTablature());
    // Each bar is compared with the notes above it, again raised by an octave, since a string that
    // is missing or out of place would shift the keys of the numbers.
    for (int bar = 0; bar < 8; ++bar)
        EXPECT_EQ(ChordsOf(*frets.GetMeasure(bar)), ChordsOf(*notes.GetMeasure(bar), 1)) << bar + 1;
}

TEST_F(RecognizedMusic, TheStemsOfATablatureTellItsRhythm)
{
    const RecognizedScore result({{{"", {TestPageFile("frets-beamed")}}}});
    using Bar = std::vector<std::pair<int, int>>; // the lengths in eighths, and how many numbers each has
    // Only the lengths and how many numbers stand together are kept, so a number that is misread
    // does not fail this test about rhythm.
    std::vector<Bar> bars;
    for (const auto& measure : result.Part().GetStaff(0)->GetMeasures()) {
        bars.emplace_back();
        for (const auto& [length, keys] : ChordsOf(*measure))
            bars.back().emplace_back(2 * length / QuarterNote, int(keys.size()));
    }
    // Eight entries of one eighth with one number each. The round brackets matter: they choose the
    // constructor that takes a count and a value.
    const Bar eighths(8, {1, 1});
    // The lengths of each bar add up to 8 eighths, for instance 3 + 1 + 2 + 2, and the last bar is
    // one whole note with five numbers.
    EXPECT_THAT(bars, ElementsAre(eighths, eighths, eighths, Bar{{2, 1}, {2, 1}, {1, 1}, {1, 1}, {1, 1}, {1, 1}},
                                  Bar{{3, 1}, {1, 1}, {2, 1}, {2, 1}}, eighths, Bar{{8, 5}}));
}

TEST_F(RecognizedMusic, APercussionClefMakesNoTablatureOfFourLines)
{
    const RecognizedScore result({{{"", {TestPageFile("drums-on-four-lines")}}}});
    // The second staff of the page is the one with four lines, as many as the tablature of a bass
    // has. The clef has to decide.
    const CStaff& drums = *result.Part().GetStaff(1);
    EXPECT_TRUE(drums.IsPercussion());
    std::vector<int> lengths;
    for (const CMeasure* measure : drums.GetMeasures())
        for (const auto& chord : ChordsOf(*measure))
            lengths.push_back(WholeNote / chord.first);
    // Together two whole notes: 4 / 8 + 2 / 4 + 2 / 2.
    EXPECT_THAT(lengths, ElementsAre(8, 8, 8, 8, 4, 4, 2, 2));
}

TEST_F(RecognizedMusic, DrumsOnTwoLinesStandOnThem)
{
    const RecognizedScore result({{{"", {TestPageFile("drums-on-four-lines")}}}});
    // Counted in steps of the staff, of which two lead from one line to the next.
    std::vector<int> steps; // above the lower line
    for (const CMeasure* measure : result.Part().GetStaff(2)->GetMeasures()) {
        // A percussion staff could also be kept as five lines with some of them hidden. Then the
        // count would not be 2, and the steps below would be measured from another line.
        EXPECT_EQ(measure->GetLineCount(), 2) << "with none that is hidden between them";
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CNoteBaseChunk* note : event->CollectNotes())
                steps.push_back(StepOf(static_cast<const CNoteChunk*>(note)->GetPosition()) -
                                measure->GetBottomLinePosition());
    }
    // 0 is a note on the lower line, 2 one on the upper line, and 4 one that lies a whole line
    // spacing above both.
    EXPECT_THAT(steps, ElementsAre(2, 2, 0, 0, 2, 0, 0, 4));
}

TEST_F(RecognizedMusic, NotesWithStrokesBetweenThemAreTremolos)
{
    const RecognizedScore result({{{"", {TestPageFile("tremolos")}}}});
    std::vector<int> strokes;
    // The spanners of the staff are of several kinds, and the tag decides whether the cast below
    // it is right.
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners())
        if (spanner->tag == tags::Tremolo)
            strokes.push_back(static_cast<const CLongTremoloChunkData&>(*spanner).GetStrokes());
    // The order in which a staff keeps its spanners is not part of the promise, so only the
    // numbers are compared.
    EXPECT_THAT(strokes, testing::UnorderedElementsAre(2, 3, 2, 2, 2, 2, 3));
    // Both notes of such a tremolo are printed with the length of the pair. Counted at that
    // length, or with the strokes taken for beams, the bar would not add up and would be marked.
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        EXPECT_FALSE(measure->HasDurationError() || measure->IsDoubtful()) << measure->GetIndex();
}

TEST_F(RecognizedMusic, StrokesAcrossStemsAreTremolosInSmallPrintToo)
{
    const CRecogItem page{TEST_DATA "/recognition/stem-tremolos.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // All staves of the page carry the same strokes, so one list serves for each of them.
    for (const auto& staff : result.Part().GetStaves()) {
        std::vector<int> strokes;
        for (const CMeasure* measure : staff->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems())
                    strokes.push_back(stem->GetArticulations().tremoloStrokes);
        // One number for each of the 22 stems in order. The zeros are part of the check.
        EXPECT_THAT(strokes, ElementsAre(2, 1, 3, 2, 2, 1, 2, 3, 3, 1, 1, 1, 1, 0, 0, 2, 2, 3, 0, 0, 0, 0));
    }
}

TEST_F(RecognizedMusic, ThePagesOfAnOpenBookFollowEachOther)
{
    const CRecogItem page = TestPageFile("songbook");
    // Size in pixels of the piece that is copied. Only the upper 1100 rows of the page are used.
    const int width = 2480, height = 1100, lower = 90; // the right page lies a little lower
    ToolkitImage paper, book;
    ASSERT_EQ(OpenImageFilePage(page.path, 0, paper), 0);
    // CreateImage takes the height before the width. The book is two pages wide and has 90 rows
    // more, so that the lower right page still fits in.
    ASSERT_EQ(CreateImage(book, height + lower, 2 * width, PixelType::Bilevel), ImageOk);
    // A new picture knows nothing of the scan it is made from, so it gets its 300 dots per inch
    // here, before it is written.
    SetImageResolutionFromFile(book, 300, 300);
    for (int y = 0; y < height; ++y) {
        // The same row goes into the left half at its own height and into the right half 90 rows
        // lower, so both pages of the book show the same music.
        AddBits(ImageRow(book, y), 0, ImageRow(paper, y), 0, width, false);
        AddBits(ImageRow(book, y + lower), width, ImageRow(paper, y), 0, width, false);
    }
    const QTemporaryDir folder;
    const CRecogItem both{folder.filePath(QStringLiteral("book.tif"))};
    ASSERT_EQ(WriteTiffImage(both.path, book, TiffGroup4, false), ImageOk);

    // The book must read like the same page given twice as two files, which is the expected order:
    // all of the left page and then all of the right one.
    const RecognizedScore expected({{{"", {page, page}}}}), found({{{"", {both}}}});
    EXPECT_EQ(ListShortScore(found.Part(), 0), ListShortScore(expected.Part(), 0));
    // The notes alone would not show whether the words went with their page, so verses and chord
    // names are compared as well.
    EXPECT_EQ(WordListing::Of(found.score).verses, WordListing::Of(expected.score).verses);
    EXPECT_EQ(WordListing::Of(found.score).chords, WordListing::Of(expected.score).chords);
}

TEST_F(RecognizedMusic, AHairpinUnderWholeNotesIsNoRowOfLedgerLinesForTheOtherHand)
{
    // A hairpin has two thin strokes that can look like ledger lines between the staves. The lower
    // staff, number 1, is the one that would get wrong notes from them.
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/hairpin-under-whole-notes.tif"}}}}});
    // Eight eighths that rise step by step from 57 to 69, with nothing added.
    EXPECT_EQ(ListShortScore(page.Part(), 1), "8:57 8:59 8:60 8:62 8:64 8:65 8:67 8:69");
}

TEST_F(RecognizedMusic, SmallPagesAreReadNoteByNote)
{
    // A short score writes each chord as its note value, a colon and its MIDI keys: "4:64+67" is a
    // quarter with two heads and "2." a dotted half. A t behind the value marks a tuplet, r a rest
    // and ~ a tie to the next note. Bars are parted by | and the voices of a bar by &, with the
    // upper voice first.
    const struct
    {
        // Printed when the case fails. It says what the page must not be mistaken for, and some
        // rules go on from the one before them.
        const char* rule;
        // Name of the picture without folder and ending, which the loop adds.
        const char* page;
        const char* music;
    } cases[] = {
        {"A half note whose stem is full of strokes keeps its head", "half-notes-with-strokes",
         "2:67 2:65 | 2:64+67 2:62+65 | 4:60 4:64 2:65"},
        {"A line that crosses its opening makes no small note of it", "half-notes-on-lines",
         "2:67 4:69 4:65 | 2:67 4:65 4:62 | 2.:67 4:65 | 4:64 4:65 2:67 | 4:71 4:69 2:67"},
        {"Half notes of coarse pages have small holes, and slurs begin at their stems", "half-notes-in-coarse-print",
         "2:74 4.:79 8:78 | 2:76 4:74 4:72 | 4:86 4:84 2:83 | 2:81 4:81 4:81 | 2:79 2:83 | 2:62 4.:67 8:66 | 2:71 2:72 "
         "| "
         "2:74 2:76 | 2.:79 4:81 | 2.:83 4:81 | 2:79 2:74 | 1:71"},
        {"Flat ties are seen in the lines of the staff", "ties-along-lines",
         "1:65~ | 1:65 | 2:65 2:65 | 2:71 2:71~ | 2:71 2:71 | 1:72~ | 1:72 | "
         "1:72 | 4:69 4:69 4:69 4:69~ | 4:69 4:69 2:69"},
        {"Signs that touch each other and their notes make no new ones", "bracketed-signs",
         "16:55+65 16:74 16:74 16:74 2.:74 | 1:61"},
        {"A half note keeps its head where the stem of the other voice leads down to it", "voices-in-one-line",
         "4:83 4:77 4:79 & 4:64 2:62 | 4:81 4:77 4:79 & 4:64 2:62 | 4:83 4:77 4:79 & 4:62 2:64"},
        {"A slur that crosses ledger lines is no rest", "slurs-across-ledger-lines",
         "8:81 4.:91 8:90 8:87 8:86 | 8:81 4.:89 8:87 8:86 8:84 | 8:81 2.:91 | 8:91 2.:100"},
        {"What a ledger line leaves of a bracket is no rest", "accidentals-in-brackets",
         "4:83 4:60 | 4:79 4:60 | 4:60 4:61"},
        {"Notes that follow each other closely under short slurs have neither dots nor another voice",
         "slurs-in-tight-bars",
         "4:77 8:74 4:81 8:74 | 4:81 8:77 4:84 8:77 | 4:79 8:76 4:83 8:76 | 4:76 8:72 4:79 8:74"},
        {"A steep slur beside the end of a stem is no flag", "steep-slurs",
         "2:65 4:81 4:65 | 4:65 4:81 4:79 4:71 | 4:67 4:71 4:76 4:69 | 4:65 4:67 4:72 4:81 | 2:67 2:79 | "
         "4:79 4:64 4:79 4:69 | 2:79 4:64 4:76 | 2:71 4:69 4:65 | 2:81 2:69 | 4:69 4:77 2:77 | 2:76 2:60 | 2:76 2:69"},
        {"Nor is one that begins beside the stem and leads away from it", "slurs-beside-stems",
         "4:40 4:47 4:56 | 4:45 4:52 4:61 | 4:40 4:47 4:56 | 4:47 4:54 4:57 | 4:40 4:47 4:56 | 4:49 4:56 4:64 | "
         "4:47 4:54 4:57 | 4:40 4:47 4:56"},
        {"A line of the staff is no second beam, though heavy print makes it half as thick", "beams-in-heavy-print",
         "2:64 4:66 4:67 | 2.:69 4:r | 1:74~ | 4:74 8:73 8:71 4:73 4:74 | 2:76 4:74 4:71 | 4:69 4:67 4:66 4:64 | 1:66 "
         "| "
         "4:r 4:69 4:71 4:69 | 2:69 4:67 4:66 | 4:66 8:64 8:62 2:64 | 1:62"},
        {"Nor is one that has run together with two beams", "beams-run-together",
         "16:69 16:74 8:77~ 16:77 16:76 16:74 16:73 | 8.:76 16:74 4:69 | 16:70 16:74 8:79~ 16:79 16:77 16:76 16:74 | "
         "8.:77 16:76 4:69 | 8.:69+81 16:67+79 4:65+77"},
        {"Heads on the other side of a stem are no sharp", "chord-before-run",
         "8:58+62+67 8:58+62+67 8:58+62+67 8:60+65 8:60+65 8:60+65 | "
         "8:57+62+65 8:57+62+65 8:57+62+65 8:58+62+67 8:58+62+67 8:58+62+67 | "
         "16:58+60+64 16:67 16:72 16:67 16:64 16:60 4.:58+60+64"},
        {"The dots of a chord are no rest", "dots-of-chords",
         "16:65 16:69 16:72 16:77 16:81 16:77 16:72 16:69 16:65 16:60 16:57 16:53 | 4.:57+60+65+69 4.:58+60+67 | "
         "4.:57+60+65 4.:55+58+60+64 | 4.:53+57+60+65 4.:r | "
         "8:58+62+65 8:58+62+65 8:58+62+65 8:58+62+67 8:58+62+67 8:58+62+67"},
        {"A flat in a chord's name is no stem of the whole note below it", "whole-note-below-flat",
         "4.:74 8:77 4.:77 8:75 | 2:74 8:r 8:67 8:70 8:74 | 4:75 8:74 8:72 4:75 8:74 8:72 | "
         "4.:77 8:65 8:69 8:72 8:75 8:77 | 1:74"},
        {"The first note may touch the key before it", "note-close-to-key",
         "8:76 8:76 8:76 16:78 16:80 | 8:81 8:81 4:81 | 16:80 16:78 16:76 16:74 8:73 8:71 | 4.:73 8:71"},
        {"A dotted half note on a ledger line is no mf", "half-notes-on-ledger-lines",
         "2.:62 4:58 & 2.:53 4:50 | 2.:60 4:62 & 2.:56 4:55 | 2.:62 4:60 & 2.:58 4:56 | "
         "4:58 4:60 2:62 & 4:55 4:56 2:58 | 1:62 & 1:58"},
        {"Stems of two voices that touch each other have the notes and the flags of each", "touching-stems",
         "8:64 16:64 16:65 16:67 16:65 16:64 16:62 & 16:55+59+62 8.:59+62 8:55+59+62 8:59+62 | "
         "8:65 16:67 16:69 16:67 16:65 16:64 16:62 & 16:57+60+64 8.:60+64 8:55+59+62 8:59+62 | "
         "8:64 8:65 8:65 8:64 & 8:55+59+62 8:59+62 16:55+59+64 8.:59+62 | 2:60"},
        {"The number of a triplet is read though it stands close below a chord's name", "triplet-below-chord",
         "4.:70 8:69~ 4:69 4:67 | 2:69~ 8:69 8:67 8:65 8:64 | 4:68 8:67 8:65~ 2:65 | 4t:64 4t:65 4t:67 4.:73 8:71 | "
         "4:69 4:62 4.:71 8:69"},
        {"An arpeggio as high as the staff is no barline", "arpeggios-across-lines",
         "4:73+76+81 4:69+76+81 | 4:73+76+81 4:76+80+83 | 2:73+76+81"},
        {"A beam that a stem crosses is no rest of several bars", "beam-in-tenor-clef",
         "4.:57 8:60 4.:59 8:62 | 8:61 8:64 8:57 8:61 8:52 8:55 8:49 8:52 | 4:50 8.:62 16:60 4:59 4:r | "
         "8:62 8:64 8:66 8:67 4.:69 8:66 | 4.:67 8:64 2:62"},
        {"A dotted barline dots no note", "dotted-barlines",
         "4:72 4:74 4:76 4:77 4:79 | 2:79 2.:77 | 2.:76 4:74 4:72 | 4:69 4:65+69 2.:65+69"},
        {"Half notes stay in their chord between those of another voice", "half-notes-between-others",
         "4:73 4:75 4:77 4:75 & 2:67+70 2:67+70 | 4:62+71 4:64+72 8:62+71 8:r 4:64+72 & 2:65+69 2:65+69 | 4:62+72 "
         "4:62+72 4:62+72 4:62+72 & 2:64+67 2:65+69"},
        {"Whole notes behind a barline are no time signature", "whole-chords-at-barlines",
         "1:48+55+64 | 1:52+59+64 | 1:55+62+67 | 1:52+59+64 | 1:50+59+64 | 1:52+59+62 | 1:52+59+65 | 1:53+59+64 | "
         "1:52+60+64 | 1:52+59+64"},
        {"Nor are two above each other a C", "whole-notes-in-thirds",
         "4:64 4:62 4:60 4:62 | 1:60 | 4:62 4:64 4:65 4:62 | 1:60 | 4:64 2.:62 | 1:60"},
        {"Nor do they repeat the bar before", "whole-notes-in-thirds-of-two-voices",
         "2:72 2:72 & 2:67 2:67 | 1:72 & 1:69 | 2:72 2:74 & 2:69 2:71 | 1:72 & 1:69"},
        {"The note below a fermata is read", "whole-note-under-fermata",
         "8:71 4:67 8:64 2:62 | 8t:67 8t:67 8t:67 4:71 4.:69 8:67 | 1:67"},
        {"A ledger line ends where a tie begins beside it", "tied-whole-chord", "4:r 2:r | 1:59+64+67"},
        {"A speck on a staff line is no stroke through the whole note there", "whole-notes-on-ragged-lines",
         "2.:64+67+70+72 2.:65+69+72 | 1.:64+67+69+73 | 4:r 8:62+65+69 4:62+65+69 8:r 4:r!"},
        {"A tie may be hardly wider than a head, with a flag beside it", "short-ties-behind-flags",
         "4.:72 8:69~ 2:69 & 4.:65 8:65~ 2:65"},
        {"The strokes of a sharp between two heads are none", "sharps-between-heads",
         "8.:45+52 16:45+52 8:45+49+52 8:45+49 | 8:48+52 8:48+52 8:48+53 8:48+52 | 16:47+50 16:47+50 16:47+51 16:47+50 "
         "16:48+52 16:48+52 16:48+53 16:48"},
        {"Ledger lines and heads beside a flag don't hide it", "flags-beside-ledger-lines",
         "8:72+77+81+84+89 8:r 8:r 8:72+77+81+84+89 8:r 8:r 8:72+77+81+84+91 8:r 8:r & 8:69 8:69 8:69 | "
         "8:71+76+79+83+88 8:r 8:r 8:72+77+81+84+89 8:r 8:r 8:71+76+79+83+88 8:r 8:r & 8:67 8:69 8:67"},
        {"A dot may hang on the end of a flag", "dots-at-flags", "16:r 8.:52~ 4:52 16:r 8.:52~ 4:52 & 2:43 2:43"},
        {"A key that stands before a repeat holds from there", "key-before-repeat",
         "4:72 4:69 | 4:67 4:r | 4:69 4:65 | 4:71 4:70 | 4:67 4:72"},
        {"So does one behind which the other hand changes its clef", "key-before-repeat-and-clef",
         "4:76 4:74 4:72 4:76 | 4:69 4:70 4:72 4:69 | 4:70 4:67 4:64 4:65"},
        {"The line behind an 8 need not be dashed", "solid-octave-line",
         "4:72 4:74 4:76 4:77 | 4:93 4:95 4:96 4:93 | 4:79 4:77 4:76 4:74"},
        {"Its last dash may be as long as several", "octave-line-with-closed-gaps",
         "4:72 4:74 4:76 4:77 | 4:93 4:95 4:96 4:93 | 4:79 4:77 4:76 4:74"},
        {"It may begin right behind the clef", "heavy-octave-line-behind-clef", "4:76 4:79 4:81 4:84"},
        {"It may follow close behind the hook of another one", "octave-lines-in-a-row",
         "4:84 4:88 4:91 4:88 | 8:86 8:89 8:93 8:89 8:86 8:89 8:93 8:89"},
        {"Over a single note it has one dash and its hook", "octave-line-of-one-note",
         "4:45 4:40 | 2:21 | 4:48 4:31 | 2:48"},
        {"The hook of a line may reach down to the staff", "octave-line-near-staff",
         "4:65 4:69 4:72 | 2:77 4:76 | 4:89 4:88 4:86 | 4:84 4:81 4:77 | 2.:79 | 4:60 4:58 4:57 | 4:55 4:53 4:52 | "
         "2.:53 | 8:81 8:79 8:77 8:76 8:74 8:72 | 4:81 4:84 4:81 | 2.:53 | 4:60 4:64 4:67"},
        {"The hook of a pedal line is no piece of the stem above it", "pedals-under-beams",
         "8:45 8:52 8:60 8:57 8:47 8:53 8:62 8:55 | 8:47 8:53 8:62 8:55 8:45 8:52 8:60 8:57 | "
         "8:45 8:52 8:60 8:57 8:45 8:52 8:60 8:57"},
        {"The crossing strokes of a sharp are no small note", "sharps-at-whole-notes",
         "4:83 | 1:71+75+77 | 4.:76 8:74 8:79 8:71 4:72 8:71"},
        {"Nor do they take a small note for one of their own", "sharp-before-small-note",
         "4:69+72 | 8:67+71 4:67+71 8:67+71 | 16:75 8:76 8:76 8:79 8:76"},
        {"In heavy print, a sharp may touch the small note behind it", "small-notes-at-sharps",
         "4:72 16:77 16:80 4:72 4:76 4:77 | 4:72 16:76 16:78 4:72 4:76 4:76"},
        {"Another one touches only its box", "small-note-at-its-sharp",
         "16:74 16:77 8:74 8:71 8:67 8:77 8:74 8:71 | 16:76 16:78 8:76 8:72 8:69 8:78 8:76 8:72"},
        {"A flat in a wide double stop makes no treble clef of it", "double-stop-with-flat",
         "4:59 4:67 | 4:59 4:67 | 2:58+67 | 4:59 4:67 | 4:59 4:67 | 2:58+67 | 4:59 4:67 | 4:59 4:67"},
        {"A clef that hangs over a note holds behind it", "clef-over-note",
         "4:64 4:57 4:55 4:52 | 4:48 4:47 4:50 4:53 | 1:43"},
        {"But it holds for that note when it opens its bar", "clef-over-first-note",
         "8:48 8:55 8:52 8:55 8:60 8:55 | 8:64 8:67 8:65 8:69 8:67 8:71 | 8:43 8:50 8:47 8:50 8:53 8:50"},
        {"The arpeggio that touches the next clef takes nothing from it", "clef-before-arpeggio",
         "8:53+57+60 8:53+57+60 8:53+57+60 4:41+57 8:55 | 8:50+57+62 8:65+69 8:65+69 8:46+53+58+62 8:74+77 8:74+77 | "
         "8:46+53+58+62 8:74+77 8:74+77 8:48+55+64 8:67+70 8:67+70"},
        {"A second of one voice and the chord of the other one make no treble clef", "chord-like-clef",
         "2:52+55 2:52+55 & 4:48 4:49 8:50+52 4:49 8:47 | 2:53+57 2:52+57 & 4:50 4:47 8:50+52 4:49 8:47 | "
         "2:52+55 2:53+57 & 8:50+52 4:49 8:47 4:50 4:48"},
        {"An accidental far before a second is that of the head on its row", "sharps-apart-from-seconds",
         "4:65 4:67 4:60+64+66 | 4:69 4:67 4:62+65+68 | 4:74 4:72 4:65+69+71 | 4:67 4:65 4:64+68+69"},
        {"The bracket behind a natural is no flat before the head below", "naturals-in-brackets",
         "2:60+68 2:57+63+67+69 | 2:70 2:62+68+70+74 | 2:68 2:57+63+67+69 | 2:70+74 2:60+66+70+72"},
        {"A flat before the heads of two voices belongs to the one on its row", "flat-between-voices",
         "8.:75 16:75 4:79 & 8:66+73 8:70 4:75 | 4:77 4:75 & 4:68+76 4:66+73 | 4:74 4:78 & 4:71 4:77 | "
         "4:72 4:77 & 4:66+71 4:68+76"},
        {"So does a natural", "naturals-between-voices",
         "4.:47 4.:47 & 4:45 8:44 4:42 8:40 | 4.:51 4.:52 & 4:48 8:47 4:50 8:49 | 4.:47 4.:49 & 4:45 8:44 4:47 8:45 | "
         "4.:56 4.:47 & 4:54 8:52 4:45 8:44"},
        {"It may be too far away to be found at first", "naturals-far-from-lower-voice",
         "4.:47 4.:47 & 4:45 8:44 4:42 8:40 | 4.:51 4.:52 & 4:48 8:47 4:50 8:49 | 4.:47 4.:49 & 4:45 8:44 4:47 8:45 | "
         "4.:56 4.:47 & 4:54 8:52 4:45 8:44"},
        {"The lower voice may stand behind the dot of the upper one", "voice-behind-dots",
         "4.:67 4.:69 & 4:65 8:64 4:67 8:65 | 4.:71 4.:65 & 4:69 8:67 4:64 8:62 | 4.:72 4.:69 & 4:71 8:69 8:67 8:65 "
         "8:64 | "
         "4.:71 4.:67 & 4:71 8:69 4:67 8:65"},
        {"The edge of beams along a line of the staff is no staff", "edge-of-beams-in-staff",
         "16:69 16:69 16:69 16:69 2:71 & 4.:65 8:64 4:67 | 16:65 16:65 16:67 16:69 2:71 & 8:62 8:64 8:69 8:69 4:67 | "
         "2.:64 & 4.:59 8:60 4:57"},
        {"A pedal sign that lies on notes gives them no accidentals", "pedals-on-notes",
         "16:50 16:61 16:62 16:59 8:61 8:50 | 16:54 16:61 16:62 16:59 8:61 8:50 | "
         "16:54 16:57 16:62 16:59 8:57 8:50 | 16:54 16:57 16:62 16:59 8:57 8:50 | "
         "16:57 16:59 16:62 16:59 8:59 8:50 | 16:54 16:61 16:62 16:59 8:61 8:50 | "
         "16:57 16:54 16:62 16:59 8:54 8:50 | 16:50 16:59 16:62 16:59 8:59 8:50 | "
         "16:57 16:50 16:62 16:59 8:50 8:50 | 16:50 16:57 16:62 16:59 8:57 8:50 | "
         "16:50 16:54 16:62 16:59 8:54 8:50 | 16:57 16:54 16:62 16:59 8:54 8:50"},
        {"The stem of the upper voice may lead to a head that lies in the beam of the lower one", "head-in-beam",
         "4:64+76 4:59+71 4:57+69 & 8:74 8:73 8:64 8:66 8:62 8:61 | "
         "4:64+76 4:62+74 4:64+76 & 8:74 8:71 8:73 8:69 8:74 8:73 | "
         "4:66+78 4:64+76 4:62+74 & 8:76 8:74 8:74 8:71 8:73 8:71"},
        {"Before a second, two flats belong to two notes", "flats-of-seconds",
         "4:37+39 4:39+40 4:47+49 4:61+63 | 4:37+39 4:61+63 4:39+40 4:61+63 | 4:61+63 4:42+44 4:37+39 4:54+56"},
        {"Half notes may touch the full one of the upper voice", "half-notes-under-full-one",
         "4.:83 8:88 & 2:76+79 | 4.:81 8:86 & 2:74+77 | 4.:79 8:84 & 2:72+76 | 4.:76 8:81 & 2:69+72 | "
         "4.:72 8:77 & 2:65+69 | 4.:71 8:76 & 2:64+67"},
        {"A short upbeat at the end of a line is no time signature", "upbeat-at-line-end",
         "16:76 16:74 16:72 16:71 16:72 16:74 16:76 16:77 16:79 16:77 16:76 16:74 16:76 16:77 16:79 16:76 | "
         "16:76 16:74 16:72 16:71 16:72 16:74 16:76 16:77 16:79 16:77 16:76 16:74 16:77 16:76 16:74 | 16:74"},
        {"A slur behind the stem of a note is no flat of a new key", "slur-behind-stem",
         "4:66 4:69 4:74 4:73 | 8:71 8:69 8:67 8:66 4:64 4:62 | 4:45 4:43 4:42 4:40 | 2:38 2:r | 4:54 4:57 4:55 4:59 | "
         "4.:57 8:55 4:54 4:52"},
        {"Blurred strokes across stems are no heads", "blurred-tremolos",
         "2:43 2:48 | 4:43 4:52 4:48 4:59 | 4:40 4:36 4:64 4:60 | 2:43+48 2:48"},
        {"Where two voices meet in a second, each dot belongs to one of them", "dots-of-seconds",
         "4:64 8:62 4.:53 & 4.:53 4:52 8:50 | 4:53 8:55 4.:53 & 4.:52 4.:52 | 4.:53 4:57 8:55 & 4:52 8:50 4.:55"},
        {"A lower voice may begin right behind a whole note", "lower-voice-behind-whole-note",
         "1:77 & 2:65+71+76 2:65+69+72 | 1:76 & 4:74 4:72 4:71 4:69 | 1:72 & 2:65+71 2:64 | "
         "1:77 & 8:65+70+75 8:65+69+72 8:72 8:74 4:76 4:72 | 1:72 2:70 | 1:79 2:77"},
        {"A small note with its flag is no f", "small-notes-above-staff",
         "8:77 8:79 16:77 16:76 8:77 8:74 4:76 | 8:76 8:79 16:77 16:76 8:74 4.:72 | 8:81 8:81 8:79 8:77 8:83 4:81 8:79 "
         "| "
         "4:77 8:81 8:79 4.:77"},
        {"A tie next to the dots of a chord is no dot of a barline", "dotted-chords-with-ties",
         "4.:65+69~ 8:65+69 8:77 8:74 4.:67+70+74~ 4:67+69+73 8:r | 4.:64+67+70~ 8:64+68+70 8:67 8:64 4.:65+69+74~ "
         "4.:65+69+73"}};
    // Each case is a job of its own with a single page, so a page that fails has no effect on
    // those behind it.
    for (const auto& [rule, page, music] : cases) {
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        // Only the top staff is compared. The text must match as a whole, so a note too many fails
        // just like one that is missing.
        EXPECT_EQ(ListShortScore(result.Part(), 0), music) << rule;
    }
}

TEST_F(RecognizedMusic, WholeNotesBelongToTheVoicesOfTheirNeighboursAndKeepBothFermatas)
{
    const CRecogItem page{TEST_DATA "/recognition/whole-notes-of-two-voices.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // In the second and the last bar there are only whole notes, one for each voice. Their
    // neighbours have two voices, so the notes must not be joined into one chord such as
    // "1:65+69".
    EXPECT_EQ(ListShortScore(result.Part(), 0), "4:69 4:67 4:69 4:70 & 4:65 4:64 4:65 4:67 | 1:69 & 1:65 | "
                                                "4:72 4:70 2:69 & 4:65 4:67 2:65 | 1:65 & 1:60");
    // The only event of the fourth bar. Both whole notes begin together, so they are two voices of
    // the same event.
    const CVerticalEventChunk& last = *result.Part().GetSystem(3)->GetMeasure(0)->CollectVerticalEvents().at(0);
    // The sign tells on which side the fermata stands: below zero for that of the upper voice,
    // above zero for that of the lower one.
    EXPECT_LT(last.GetVoiceChunk(0)->GetFermata(), 0);
    EXPECT_GT(last.GetVoiceChunk(1)->GetFermata(), 0);
}

TEST_F(RecognizedMusic, AFermataMayStandAboveADynamicAndIsNoLetterOfAPedal)
{
    // The numbers are bars counted from 0, so {2} is the third bar. The second page has none,
    // though its pedal letters may look like one.
    const std::pair<const char*, std::vector<int>> pages[] = {{"fermata-above-dynamic", {2}},
                                                              {"pedals-below-staff", {}}};
    for (const auto& [name, bars] : pages) {
        const CRecogItem page{std::string(TEST_DATA "/recognition/") + name + ".tif"};
        const RecognizedScore result({{{"", {page}}}});
        std::vector<int> held;
        for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CDurationChunk* chunk : event->CollectVoices())
                    if (chunk->GetFermata() != 0)
                        held.push_back(measure->GetIndex());
        EXPECT_EQ(held, bars) << name;
    }
}

TEST_F(RecognizedMusic, AChordNameOverARestBeginsWithTheNoteOfAnotherSingerRightBelow)
{
    const CRecogItem page{TEST_DATA "/recognition/chords-over-resting-singer.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // One digit for each chord name, namely the quarter of the bar it stands on, counted from 0,
    // and a space behind each bar.
    std::string beats;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
        for (const auto& chunk : measure->GetChunks())
            if (chunk->tag == tags::GuitarChord)
                beats += std::to_string(chunk->GetTime() / DurationLength(duration::Quarter, 0));
        beats += ' ';
    }
    // In the second bar the names stand on the first, third and fourth quarter. The first quarter
    // of these bars is where the name would be lost to the singer below.
    EXPECT_EQ(beats, "0 023 012 0 023 02 0 ");
}

TEST_F(RecognizedMusic, AsManyNotesAreTiedAsInPrint)
{
    // How many ties each page has over all its staves. The page with a grace note has 0: its slur
    // runs between notes of the same height, but it is no tie.
    const std::pair<const char*, int> pages[] = {
        {"ties-into-sharps", 4},         {"ties-hidden-by-accidentals", 15},       {"ties-before-accidentals", 14},
        {"tie-into-displaced-voice", 3}, {"slur-of-grace-between-equal-notes", 0}, {"dots-under-ties", 4}};
    for (const auto& [name, count] : pages) {
        const CRecogItem page{std::string(TEST_DATA "/recognition/") + name + ".tif"};
        const RecognizedScore result({{{"", {page}}}});
        // Adds up over the staves, since a tie that is given to the wrong staff does not matter
        // here.
        int ties = 0;
        for (const auto& staff : result.Part().GetStaves())
            for (const auto& spanner : staff->GetSpanners())
                ties += spanner->tag == tags::Tie;
        EXPECT_EQ(ties, count) << name;
    }
}

TEST_F(RecognizedMusic, WholeNotesBetweenStrokesAreBreves)
{
    const CRecogItem page{TEST_DATA "/recognition/breves.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // One digit per event with the code of its length: 1 is a breve, 2 a whole note and 3 a half
    // note, as each step halves the length. A space ends the bar.
    std::string codes;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            codes += std::to_string(event->GetVoiceChunk(0)->GetDurationCode());
        codes += ' ';
    }
    // Each bar lasts two whole notes: 1 alone, 2 + 2, or 2 + 3 + 3.
    EXPECT_EQ(codes, "1 22 1 233 1 1 ") << "The second breve is a chord.";
}

TEST_F(RecognizedMusic, AChordThatTouchesTheStemBeforeItHasAllItsHeadsAtTheirHeights)
{
    const CRecogItem page{TEST_DATA "/recognition/chords-close-behind-beams.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // One set per bar with the keys of all its chords, so the order and repeated notes are left
    // aside and only the heights are compared.
    std::vector<std::set<int>> bars;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
        bars.emplace_back();
        for (const auto& chord : ChordsOf(*measure))
            bars.back().insert(chord.second.begin(), chord.second.end());
    }
    using Keys = std::set<int>;
    // A head that is read one step too high or too low would add a key to the set of its bar, or
    // take one away.
    EXPECT_THAT(bars, ElementsAre(Keys{57, 71, 72, 74, 77}, Keys{57, 71, 74, 77}, Keys{59, 69, 72, 76, 79}));
}

TEST_F(RecognizedMusic, TheLettersOfADynamicThatAStemNearsAreNoGraceNote)
{
    const CRecogItem page{TEST_DATA "/recognition/dynamic-below-stem.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The lower staff has two dotted quarters in each bar. A grace note made of the letters would
    // not belong to this list.
    EXPECT_EQ(ListShortScore(result.Part(), 1), "4.:40 4.:41 | 4.:45 4.:47");
}

TEST_F(RecognizedMusic, ASlurThatEndsAtTheLastNoteOfABarIsNoBassClef)
{
    const CRecogItem page{TEST_DATA "/recognition/slur-before-barline.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Only the bars on both sides of the barline are compared. A bass clef at the end of the first
    // one would move the notes of the second, so its 74 is the proof.
    EXPECT_THAT(ListShortScore(result.Part(), 0), testing::HasSubstr("| 8:75 8:74 8:72 8:74 8:75 8:72 | 4:74 4:r"));
}

TEST_F(RecognizedMusic, TheRimOfAHeadOnALineIsNoRest)
{
    const CRecogItem page{TEST_DATA "/recognition/rest-on-head.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Looks at the end of the text only, where the eight sixteenths must follow each other without
    // an r between them.
    EXPECT_THAT(ListShortScore(result.Part(), 0),
                testing::EndsWith("| 16:72 16:70 16:68 16:67 16:65 16:63 16:62 16:60"));
}

TEST_F(RecognizedMusic, TheStrokesOfATremoloNeedNotReachItsNotes)
{
    const CRecogItem page{TEST_DATA "/recognition/strokes-between-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Strokes that lie between two notes are spanners of the staff, and strokes through a single
    // stem are a number at that stem, so the two are gathered in different ways.
    std::vector<int> between, across;
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners()) {
        // Stops at any other kind of spanner. That makes the cast below right, and it also makes
        // sure that no strokes were read as a slur.
        ASSERT_EQ(spanner->tag, tags::Tremolo);
        between.push_back(static_cast<const CLongTremoloChunkData&>(*spanner).GetStrokes());
    }
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CStemChunk* stem : event->CollectStems())
                if (const int strokes = stem->GetArticulations().tremoloStrokes)
                    across.push_back(strokes);
    EXPECT_THAT(between, testing::UnorderedElementsAre(3, 3, 3, 2, 2, 2));
    EXPECT_THAT(across, ElementsAre(2, 2, 2, 1)); // that right behind a barline too
}

TEST_F(RecognizedMusic, ATieAlongALineOfTheStaffIsNoTremolo)
{
    const CRecogItem page{TEST_DATA "/recognition/tied-whole-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The first note is held over three bars and the second over two, so the last bar of each
    // group has no ~.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "1:72~ | 1:72~ | 1:72 | 1:69~ | 1:69");
    // The ties themselves are in this list as well, so it is not empty. Only the kind is checked.
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners())
        EXPECT_NE(spanner->tag, tags::Tremolo);
}

TEST_F(RecognizedMusic, EqualNotesWithTenutosUnderASlurAreStruckEach)
{
    const CRecogItem page{TEST_DATA "/recognition/tenuto-under-slurs.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // No ~ anywhere: equal notes under one curve would be tied if it were not for the tenutos,
    // which ask for each note to be struck.
    EXPECT_EQ(ListShortScore(result.Part(), 0),
              "4:69 4:69 4:69 4:69 | 4:65 4:65 4:65 4:65 | 4:72 4:72 4:72 4:72 | 4:67 4:67 4:67 4:67");
}

TEST_F(RecognizedMusic, AWholeNoteRightUnderHalfNotesIsNoneOfTheirChord)
{
    const CRecogItem page{TEST_DATA "/recognition/whole-notes-under-half-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // In each bar the whole note is a voice of its own behind the &. Joined to the first chord, it
    // would have to take the length of a half note.
    EXPECT_EQ(ListShortScore(result.Part(), 0),
              "2:67 2:69 & 1:64 | 2:71 2:72 & 1:67 | 2:69 2:67 & 1:65 | 2:72 2:71 & 1:69 | 2:65 2:67 & 1:62 | "
              "2:74 2:72 & 1:71");
    // The same with chords as the upper voice, where the whole note lies below a stack of two
    // heads.
    const CRecogItem chords{TEST_DATA "/recognition/whole-notes-under-half-chords.tif"};
    EXPECT_EQ(ListShortScore(RecognizedScore({{{"", {chords}}}}).Part(), 0),
              "2:58+61 2:60 & 1:53 | 2:58+61 2:58 & 1:53 | 2:53+56 2:55+58 & 1:50 | 2:45+48 2:43 & 1:41");
}

TEST_F(RecognizedMusic, WholeNotesAreReadInAllTheirChordsAndByOneHand)
{
    // Two staves with the same 22 bars of chords: first thirds, then triads and chords of four
    // notes, and some high ones at the end.
    const CRecogItem chords{TEST_DATA "/recognition/chords-of-whole-notes.tif"};
    const RecognizedScore page({{{"", {chords}}}});
    // Each bar is one chord. A head that is missed would shorten it, and one that is taken for
    // another voice would bring in an &.
    EXPECT_EQ(ListShortScore(page.Part(), 0),
              "1:72+76 | 1:71+74 | 1:69+72 | 1:67+71 | 1:65+69 | 1:64+67 | 1:62+65 | 1:60+64 | 1:59+62 | 1:57+60 | "
              "1:67+71+74 | 1:65+69+72+76 | 1:64+67+71 | 1:62+66+69 | 1:61+64+68 | 1:60+64+67+71 | 1:72+76+79 | "
              "1:76+79 | 1:77+81 | 1:79+83 | 1:81+84 | 1:59+83+86");
    // The lower hand is compared by itself, because a head that is read there must not be missing
    // above or be counted in both staves.
    EXPECT_EQ(ListShortScore(page.Part(), 1),
              "1:48+52 | 1:47+50 | 1:45+48 | 1:43+47 | 1:41+45 | 1:52+55 | 1:50+53 | 1:48+52 | 1:47+50 | 1:45+48 | "
              "1:55+59+62 | 1:53+57+60+64 | 1:52+55+59 | 1:50+54+57 | 1:49+52+56 | 1:48+52+55+59 | 1:60+64+67 | "
              "1:64+67 | 1:65+69 | 1:67+71 | 1:69+72 | 1:71+74");
    // The same chords in two sizes of print, so one text serves for both.
    for (const char* name : {"triads-of-whole-notes", "triads-of-small-whole-notes"}) {
        const CRecogItem triads{std::string(TEST_DATA "/recognition/") + name + ".tif"};
        EXPECT_EQ(
            ListShortScore(RecognizedScore({{{"", {triads}}}}).Part(), 0),
            "1:55+59+62 | 1:54+57+62 | 1:55+59+62 | 1:52+57+60+64 | 1:53+57+60 | 1:50+53+57 | 1:55+59+62+65 | 1:59+62")
            << name;
    }
    const CRecogItem ledgerLines{TEST_DATA "/recognition/whole-notes-near-other-hand.tif"};
    // Notes high above their staff can lie closer to another one. All three chords must still be
    // found in the first staff.
    EXPECT_EQ(ListShortScore(RecognizedScore({{{"", {ledgerLines}}}}).Part(), 0), "1:79+83 | 1:81+84 | 1:83+86");
}

TEST_F(RecognizedMusic, HeavyStrokesOfATremoloAreNoHeads)
{
    const CRecogItem page{TEST_DATA "/recognition/heavy-tremolos.tif"};
    const RecognizedScore result({{{"", {page}}}});
    std::vector<int> keys;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
        // A heavy stroke that is read as a head would give its bar too many notes, and the bar
        // would be marked as doubtful.
        EXPECT_FALSE(measure->IsDoubtful());
        for (const auto& chord : ChordsOf(*measure))
            keys.insert(keys.end(), chord.second.begin(), chord.second.end());
    }
    // Fourteen single notes, so heads made from strokes would show as additional keys.
    EXPECT_THAT(keys, ElementsAre(69, 67, 64, 65, 65, 68, 70, 72, 69, 67, 67, 65, 65, 64));
}

TEST_F(RecognizedMusic, ASignThatRepeatsABarIsReadWhereTheOtherHandHasItToo)
{
    const CRecogItem page{TEST_DATA "/recognition/repeated-bars.tif"};
    const RecognizedScore result({{{"", {page}}}});
    for (const auto& staff : result.Part().GetStaves()) {
        // One character per bar: % where the bar repeats the last one, and a point where it has
        // its own content.
        std::string bars;
        for (const CMeasure* measure : staff->GetMeasures())
            bars += measure->RepeatsLast() ? '%' : '.';
        // Both staves have to give the same picture: two bars of their own, seven repeats and a
        // last bar of its own.
        EXPECT_EQ(bars, "..%%%%%%%.");
    }
}

TEST_F(RecognizedMusic, AKeyThatANewSectionRepeatsMarksNoBar)
{
    // Two pages on which a key signature is printed again though it does not change.
    for (const char* file :
         {TEST_DATA "/recognition/repeated-key.tif", TEST_DATA "/recognition/repeated-key-alone.tif"}) {
        const RecognizedScore result({{{"", {CRecogItem{file}}}}});
        for (const auto& staff : result.Part().GetStaves())
            for (const CMeasure* measure : staff->GetMeasures()) {
                // The index counts from 0, and the message adds 1 to name the bar as in print.
                EXPECT_FALSE(measure->IsDoubtful()) << file << ", bar " << measure->GetIndex() + 1;
                // Only the first bar may begin a key. A key that is merely repeated must not count
                // as a new one in a later bar.
                EXPECT_EQ(measure->BeginsKeySignature(), measure->GetIndex() == 0);
            }
    }
}

TEST_F(RecognizedMusic, InkThatIsNoNoteMarksNoBar)
{
    // Slurs and remains of beams that come close to staff lines. Each of them could be taken for a
    // note or a rest, which would make the bar too long.
    for (const char* file :
         {TEST_DATA "/recognition/slurs-across-lines.tif", TEST_DATA "/recognition/slurs-along-lines.tif",
          TEST_DATA "/recognition/stubs-of-beams.tif"}) {
        const RecognizedScore result({{{"", {CRecogItem{file}}}}});
        for (const auto& staff : result.Part().GetStaves())
            for (const CMeasure* measure : staff->GetMeasures())
                EXPECT_FALSE(measure->IsDoubtful()) << file << ", bar " << measure->GetIndex() + 1;
    }
}

TEST_F(RecognizedMusic, AHalfNoteAloneAboveTheStaffIsNoDynamic)
{
    const CRecogItem page{TEST_DATA "/recognition/half-note-above-staff.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // All keys of the first bar in the second staff, whatever chord they are in, because the half
    // note may be read as a voice of its own.
    std::vector<int> keys;
    for (const auto& chord : ChordsOf(*result.Part().GetStaff(1)->GetMeasure(0)))
        keys.insert(keys.end(), chord.second.begin(), chord.second.end());
    // Four heads in all. Taken for a dynamic, the half note would leave only three.
    EXPECT_THAT(keys, testing::UnorderedElementsAre(62, 53, 58, 46));
}

TEST_F(RecognizedMusic, ATripletKeepsTheNumberThatASlurRunsThrough)
{
    const CRecogItem page{TEST_DATA "/recognition/slur-through-triplet.tif"};
    const RecognizedScore result({{{"", {page}}}});
    const CStaff& upper = *result.Part().GetStaff(0);
    // Counts only tuplets whose number is shown. A hidden one would mean that the triplet was
    // worked out from the lengths while its printed number was lost.
    EXPECT_EQ(std::count_if(upper.GetSpanners().begin(), upper.GetSpanners().end(),
                            [](const auto& spanner) { return spanner->tag == tags::Tuplet && !spanner->IsHidden(); }),
              1);
    for (const CMeasure* measure : upper.GetMeasures())
        EXPECT_FALSE(measure->IsDoubtful());
}

TEST_F(RecognizedMusic, GraceNotesAreReadInChordsAndInHeavyPrint)
{
    // Writes the keys without their lengths: a space before a usual note, ^ before a grace note, +
    // before each further head of the same stem, and | between bars. The second parameter picks
    // the staff and is the upper one unless given.
    const auto read = [](const char* file, int staff = 0) {
        const RecognizedScore result({{{"", {CRecogItem{file}}}}});
        std::string text;
        for (const CMeasure* measure : result.Part().GetStaff(staff)->GetMeasures()) {
            // The bar sign comes before each bar but the first. It relies on the text being empty
            // until a note has been written.
            text += text.empty() ? "" : " |";
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* chord : event->CollectStems())
                    for (const auto& note : chord->GetNotes())
                        text += (note.get() != chord->GetFirstNote() ? "+"
                                 : event->IsGrace()                  ? " ^"
                                                                     : " ") +
                                std::to_string(note->GetMidiKey());
        }
        return text;
    };
    // The first bar reads: 72, then the two-note grace chord 72+76 before 74, and so on. A ^ holds
    // for its whole chord.
    EXPECT_EQ(read(TEST_DATA "/recognition/grace-chords.tif"),
              " 72 ^72+76 74 72 ^67+71 69 | 65 74 ^72+76 ^74+77 76 72 | 64 ^60+64+67 72 ^69 ^71 72 67 | "
              "^67 ^65 ^64 62 65 69 72");
    // In heavy print the small heads are nearly as black as the large ones, so here the ^ is what
    // matters most.
    EXPECT_EQ(read(TEST_DATA "/recognition/graces-in-heavy-print.tif"),
              " ^72 ^74 76 72 67 69 | ^67 ^69 ^71 72 69 ^76 ^74 72 67 | 65 67 69 ^69 ^71 72 | ^69 67 69 ^72 71 67");
    EXPECT_EQ(read(TEST_DATA "/recognition/graces-at-their-notes.tif"), // where all heads touch
              " ^76 ^77 79 ^72 ^74 75 | ^69 ^70 72 ^77 ^79 80 | ^74 ^76 77 ^82 84 | ^78 79 ^84 86 | ^71 ^72 74 ^90 91");
    // A sign at a small note changes its key, as with the 66 before the third 64+67, and a slur
    // read as a flat would lower the chord by one.
    EXPECT_EQ(read(TEST_DATA "/recognition/small-notes-with-signs.tif"), // and slurs, which look like flats with them
              " ^66 64+67 ^73 71+74 ^68 65+69 ^75 72+76 | ^78 74+79 ^68 67+71 ^75 74+77 ^70 64+72 | "
              "^70 67+71 ^80 79+83 ^80 76+81 ^73 72+76");
    // An accidental and a note that run together could be lost as a letter. Then the key would be
    // missing here.
    EXPECT_EQ(read(TEST_DATA "/recognition/flats-of-small-notes.tif"), // with which they look like a p
              " ^82 79 ^80 77+81 74 ^85 82 | 74 ^78 76+79 ^73 70 72 | ^80 77 ^68 65+70 | 70 70");
    // One or two small notes stand before a full one in most places, and their stems and beams
    // form the grid that a sharp is known by.
    EXPECT_EQ(read(TEST_DATA "/recognition/small-notes-like-sharps.tif"), // with their stems and beams
              " ^67 ^76 81 ^86 ^90 91 | ^78 88 ^70 ^77 83 | ^73 84 ^76 ^77 79 | ^77 89 ^81 83 | ^75 ^84 88 ^76 ^80 86 "
              "| ^65 ^73 76 ^80 ^85 88 | ^77 ^79 88 ^79 84 | ^79 91 ^78 84");
    // Both pages hold the same two bars, in which one grace note stands before each of four equal
    // chords.
    for (const char* page : {TEST_DATA "/recognition/grace-slurs-to-chords.tif", // which bend towards them as flats do
                             TEST_DATA "/recognition/small-notes-before-chords-alone.tif"}) // with no other full heads
        EXPECT_EQ(read(page), " ^84 76+80+83 ^84 76+80+83 ^84 76+80+83 ^84 76+80+83 | "
                              "^86 76+81+85 ^86 76+81+85 ^86 76+81+85 ^86 76+81+85")
            << page;
    // Staff 1 is asked for, since the small notes belong to the lower hand although their stems
    // reach towards the upper one.
    EXPECT_EQ(
        read(TEST_DATA "/recognition/small-notes-between-hands.tif", 1), // whose stems are nearer to the other one
        " ^66 57+60 ^64 48+52 ^65 48 ^67 59+62 | ^64 ^65 55+59 ^67 ^66 52+55 ^62 55 | 48 48");
}

TEST_F(RecognizedMusic, GraceNotesOfSmallPrintKeepTheirValues)
{
    // Other than in the test above, the value is written too: ^16 is a small sixteenth, /8 a small
    // eighth with a stroke through it, and a space alone precedes a usual note.
    const char* const tiny = " ^4:69 2:67 | ^16:64 ^16:65 4:67 4:71 | 4:74 ^16:77 4:76 | /8:72 4:71 ^8:77 4:76 | "
                             "^32:69 ^32:71 ^32:72 2:74 | 4:74 ^8:71 ^8:72 4:69";
    // The first two pages share one text, because a slight turn of the picture must not change
    // what is read.
    const std::pair<const char*, const char*> cases[] = {
        {"tiny-graces", tiny},
        {"tiny-graces-turned", tiny},
        {"crossed-flag-in-small-print", " /8:81 4:91 8:90 8:87 8:86 | 4:84 4:87 4:81 | /8:82 4:89 8:87 8:86 8:84"}};
    for (const auto& [page, music] : cases) {
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        // The value comes from the code of the length, which is one higher for each halving. The
        // distance from a whole note is the power of two: 2 steps give 4, a quarter, and 4 steps
        // give 16.
        std::string text;
        for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
            text += text.empty() ? "" : " |";
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* chord : event->CollectStems())
                    text += (event->GetGraceKind() == CVerticalEventChunk::Acciaccatura ? " /"
                             : event->IsGrace()                                         ? " ^"
                                                                                        : " ") +
                            std::to_string(1 << (chord->GetDurationCode() - duration::Whole)) + ":" +
                            std::to_string(chord->GetFirstNote()->GetMidiKey());
        }
        EXPECT_EQ(text, music) << page;
    }
}

TEST_F(RecognizedMusic, ACadenzaMayHangOnOneBeam)
{
    const RecognizedScore result({{{"", {CRecogItem{TEST_DATA "/recognition/run-of-36-notes.tif"}}}}});
    // Both bars have such a run, and each must have all of its notes.
    for (const int bar : {0, 1}) {
        int thirtySeconds = 0;
        // Counts by the printed value of the first voice, not by the time the notes take. So 36 of
        // them may stand in a bar that is shorter than their sum.
        for (const CVerticalEventChunk* event : result.Part().GetStaff(0)->GetMeasure(bar)->CollectVerticalEvents())
            thirtySeconds += event->CollectVoices().front()->GetDurationCode() == duration::ThirtySecond;
        EXPECT_EQ(thirtySeconds, 36);
    }
}

TEST_F(RecognizedMusic, AWholeNoteRightBehindTheBeamOfItsGraceNotesIsRead)
{
    const CRecogItem page{TEST_DATA "/recognition/graces-before-whole-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Only whole notes are gathered. The grace notes have other values and drop out at the
    // comparison.
    std::vector<int> wholeNotes;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CDurationChunk* chord : event->CollectVoices())
                if (chord->GetDurationCode() == duration::Whole)
                    wholeNotes.push_back(chord->GetFirstNote()->GetMidiKey());
    // One key for each whole note. A note that is lost behind the beam would leave fewer than
    // three.
    EXPECT_THAT(wholeNotes, ElementsAre(81, 76, 81));
}

TEST_F(RecognizedMusic, TheNumbersOfSixteenthsAreNoBarlinesWhereNoneCrossesTheGap)
{
    // The same music, once in small print and once with its signs set tightly.
    for (const char* file :
         {TEST_DATA "/recognition/sixteenths-apart-small.tif", TEST_DATA "/recognition/sixteenths-apart-tight.tif"}) {
        const RecognizedScore result({{{"", {CRecogItem{file}}}}});
        // The bars last 6, 6, 3, 3, 9, 12 and 3 sixteenths. A number read as a barline would split
        // one of them.
        EXPECT_EQ(ListShortScore(result.Part(), 0), "16:72 16:74 16:76 16:77 16:76 16:74 | 4.:72 | 16:72 16:74 16:76 | "
                                                    "8:76 16:74 | 8.:72 8.:77 8.:76 | 4.:72 4.:72 | 8.:72")
            << file;
        // Whether each bar brings a new metre.
        std::vector<bool> begins;
        for (const auto& bar : result.Part().GetSystems())
            begins.push_back(bar->BeginsTimeSignature());
        // Follows from the lengths 6, 6, 3, 3, 9, 12, 3: a metre begins wherever the length
        // differs from that of the bar before, and in the first bar.
        EXPECT_THAT(begins, ElementsAre(true, false, true, false, true, true, true)) << file;
    }
}

TEST_F(RecognizedMusic, ACommonTimeRightBehindADoubleBarlineIsRead)
{
    const CRecogItem page{TEST_DATA "/recognition/common-time-at-barline.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // One flag per bar in the order of the piece, so a metre that is overlooked and one that is
    // made up both change the list.
    std::vector<bool> begins;
    for (const auto& bar : result.Part().GetSystems())
        begins.push_back(bar->BeginsTimeSignature());
    // Metres in nine bars, where the missing C would turn one of the flags to false.
    EXPECT_THAT(begins, ElementsAre(true, false, true, false, true, true, true, false, true));
}

TEST_F(RecognizedMusic, TheThinOneOfAFretIsReadToo)
{
    const CRecogItem page{TEST_DATA "/recognition/frets-at-barlines.tif"};
    const RecognizedScore result({{{"", {page}}}});
    const CStaff& tablature = *result.Part().GetStaff(1);
    // The highest key of the first chord in the bar. The set is sorted, so its last entry is the
    // highest one.
    const auto firstKey = [&](int bar) { return *ChordsOf(*tablature.GetMeasure(bar)).front().second.rbegin(); };
    // The key of the open string, to which each fret adds one.
    constexpr int HighestString = 76;
    // Fret 12 sounds an octave above the open string, 88. Without its thin 1 the number would be
    // fret 2 and the key 78.
    EXPECT_EQ(firstKey(2), HighestString + 12);
    EXPECT_EQ(firstKey(5), HighestString + 12);
}

TEST_F(RecognizedMusic, APieceOfTheStringPartsTwoFrets)
{
    const CRecogItem page{TEST_DATA "/recognition/close-frets.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // All keys of the first bar in the tablature, in the order of the music.
    std::vector<int> keys;
    for (const auto& [length, chord] : ChordsOf(*result.Part().GetStaff(1)->GetMeasure(0)))
        keys.insert(keys.end(), chord.begin(), chord.end());
    // Eight separate notes. Two neighbouring numbers that were read as a single one would leave
    // fewer keys, or one far higher than the rest.
    EXPECT_THAT(keys, ElementsAre(76, 77, 76, 74, 72, 71, 69, 67));
}

TEST_F(RecognizedMusic, AStaffOfOneLineEndsBeforeItsName)
{
    const CRecogItem page{TEST_DATA "/recognition/line-above-drums.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Needed before the next check, and a rule in itself: the single line must be found as a staff
    // beside the drums.
    ASSERT_EQ(result.Part().GetStaves().size(), 2U);
    // The visible lines are counted, as a staff may also have lines that are not shown.
    EXPECT_EQ(result.Part().GetStaff(0)->GetMeasure(0)->GetVisibleLineCount(), 1);
}

TEST_F(RecognizedMusic, TheArchOfAFingerOnALineIsNoWholeNote)
{
    const CRecogItem page{TEST_DATA "/recognition/arches-of-fingers.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The same eight eighths fill each bar, so the expected text is built from one copy.
    const std::string bar = "8:71 8:72 8:74 8:76 8:71 8:72 8:74 8:76";
    // An arch read as a whole note would bring a second voice or a longer note into one of the
    // bars.
    EXPECT_EQ(ListShortScore(result.Part(), 0), bar + " | " + bar + " | " + bar + " | " + bar);
}

TEST_F(RecognizedMusic, TheAccidentalsOfAChordInOneHandAreNoNewKey)
{
    const CRecogItem page{TEST_DATA "/recognition/chord-like-key.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The lower staff, where the chords have their signs. A key made from these would also hold
    // for the notes behind them, so the later bars are compared as well.
    EXPECT_EQ(ListShortScore(result.Part(), 1),
              "4:44 4:56 | 8:49+52+54+58 8:49+52+54+58 8:49+52+54+58 8:49+52+54+58 | 4:44 4:51 | "
              "8:52+56+58+61 8:52+56+58+61 4:52+56+58+61 | 2:44");
}

TEST_F(RecognizedMusic, AFlatThatStandsTooLowForItsNoteIsReadInAChordToo)
{
    const CRecogItem page{TEST_DATA "/recognition/displaced-flats.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The second chord of the third bar, both counted from 0 in the code. Its three keys are
    // compared as a set, as the flat may only change one of them.
    EXPECT_EQ(ChordsOf(*result.Part().GetStaff(0)->GetMeasure(2))[1].second, (std::set<int>{46, 49, 55}));
}

TEST_F(RecognizedMusic, ThinStemsOfSmallPrintMayHaveGaps)
{
    const CRecogItem page{TEST_DATA "/recognition/broken-thin-stems.tif"};
    const RecognizedScore result({{{"", {page}}}});
    std::vector<int> keys;
    // The three bars that are looked at, counted from 0. Their keys are joined into one list.
    for (const int bar : {0, 3, 5})
        for (const auto& [length, chord] : ChordsOf(*result.Part().GetStaff(0)->GetMeasure(bar)))
            keys.insert(keys.end(), chord.begin(), chord.end());
    // Ten notes in all. A head whose stem falls into pieces would be dropped or be given another
    // length, and here the dropped one would be missing.
    EXPECT_THAT(keys, ElementsAre(72, 67, 69, 65, 65, 64, 67, 69, 72, 67));
}

TEST_F(RecognizedMusic, WholeNotesHaveTremolosToo)
{
    const CRecogItem page{TEST_DATA "/recognition/whole-tremolos.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The strokes of a whole note are kept at a stem chunk like those of other notes, though print
    // shows no stem. So the usual way of gathering them also works here.
    const CStaff& staff = *result.Part().GetStaff(0);
    std::vector<int> strokes, between;
    for (const CMeasure* measure : staff.GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CStemChunk* stem : event->CollectStems())
                strokes.push_back(stem->GetArticulations().tremoloStrokes);
    // Tremolos between two whole notes are spanners and have to be gathered on their own.
    for (const auto& spanner : staff.GetSpanners())
        if (spanner->tag == tags::Tremolo)
            between.push_back(static_cast<const CLongTremoloChunkData&>(*spanner).GetStrokes());
    // Four notes have strokes of their own. The zeros belong to notes without any, among them
    // those whose strokes lie between two notes.
    EXPECT_THAT(strokes, ElementsAre(3, 2, 1, 3, 0, 0, 0, 0, 0));
    // Two pairs, one with a single stroke and one with two, in any order.
    EXPECT_THAT(between, testing::UnorderedElementsAre(1, 2));
}

TEST_F(RecognizedMusic, ASlurThatCrossesALineOfTheStaffIsWhole)
{
    const CRecogItem page{TEST_DATA "/recognition/slurs-over-lines.tif"};
    const RecognizedScore result({{{"", {page}}}});
    for (const auto& staff : result.Part().GetStaves()) {
        // Two entries for each slur, first its beginning and then its end.
        std::vector<int> times; // of their ends, in eighths
        for (const auto& spanner : staff->GetSpanners())
            if (spanner->tag == tags::Slur)
                for (const auto end : {CSlurChunkData::Start, CSlurChunkData::End}) {
                    const CDurationChunk& stem = static_cast<const CSlurChunkData&>(*spanner).GetStemAt(end);
                    // Twice the time over a quarter gives eighths: a note on the second quarter of
                    // its bar has the time 2.
                    times.push_back(2 * stem.GetVerticalEvent()->GetTime() / QuarterNote);
                }
        // One slur a staff, from the first quarter to the second. Cut in two at the staff line, it
        // would give four entries or end elsewhere.
        EXPECT_THAT(times, ElementsAre(0, 2)) << staff->GetIndex();
    }
}

TEST_F(RecognizedMusic, SlursCrossTheStemsOfFlatsAndFingersMayStandFarAboveLowNotes)
{
    const CRecogItem page{TEST_DATA "/recognition/slurs-over-flats.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Counted from 1, since the index has 1 added below.
    std::vector<int> bars; // of their first notes
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners())
        if (spanner->tag == tags::Slur)
            bars.push_back(static_cast<const CSlurChunkData&>(*spanner)
                               .GetStemAt(CSlurChunkData::Start)
                               .GetVerticalEvent()
                               ->GetMeasure()
                               ->GetIndex() +
                           1);
    // Two slurs begin in the fifth bar, which is why 5 is listed twice.
    EXPECT_THAT(bars, testing::UnorderedElementsAre(3, 4, 5, 5, 6));
    // The number behind the point is the bar and the rest is the text, so these are the fingers 2
    // and 4 in the first bar and 1 in the second.
    EXPECT_THAT(WordListing::Of(result.score).texts, testing::ElementsAre("1.1 2", "1.1 4", "1.2 1"));
}

/// All chords of a measure have one.
void ExpectStaccatos(const CMeasure& measure)
{
    // Looks at the first stem of each event. An event without a stem, such as a rest, makes at(0)
    // throw, so this is meant for bars that are filled with notes.
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
        EXPECT_NE(event->CollectStems().at(0)->GetArticulations().staccato, 0) << event->GetTime();
}

TEST_F(RecognizedMusic, AWornClefIsKnownByThoseOfTheOtherStavesInItsSystem)
{
    const CRecogItem page{TEST_DATA "/recognition/worn-soprano-clef.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Only the first note of the second staff is compared. Its height depends on the clef alone,
    // so another clef would already give another number there.
    EXPECT_EQ(ListShortScore(result.Part(), 1).substr(0, 4), "2:77");
}

TEST_F(RecognizedMusic, ASopranoClefWithinALineHangsBelowItsMiddle)
{
    const CRecogItem page{TEST_DATA "/recognition/soprano-change.tif"};
    const RecognizedScore result({{{"", {page}}}});
    std::vector<int> keys;
    // The second bar, behind the change of clef. One key is taken from each chord, the lowest one.
    for (const auto& chord : ChordsOf(*result.Part().GetStaff(0)->GetMeasure(1)))
        keys.push_back(*chord.second.begin());
    // With the clef placed on another line, all four keys would be shifted alike.
    EXPECT_THAT(keys, ElementsAre(72, 74, 76, 77));
}

TEST_F(RecognizedMusic, SmallQuartersThatTouchAHalfNoteAreGraceNotes)
{
    const CRecogItem page{TEST_DATA "/recognition/small-quarters-before-half-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        // Must hold before the three events are used by their index. It also rules out that a
        // small note and the half note it touches become one chord.
        ASSERT_EQ(events.size(), 3u) << measure->GetIndex();
        // The order within the bar is fixed: the small note comes first and two usual notes
        // follow.
        EXPECT_TRUE(events[0]->IsGrace()) << measure->GetIndex();
        EXPECT_FALSE(events[1]->IsGrace() || events[2]->IsGrace()) << measure->GetIndex();
    }
}

TEST_F(RecognizedMusic, ADotBesideTheBracketOfATempoIsThatOfItsNote)
{
    const CRecogItem page{TEST_DATA "/recognition/dot-beside-tempo.tif"};
    // The score is a temporary, but it lives until the call has returned, so the measure that is
    // handed over is still there.
    ExpectStaccatos(*RecognizedScore({{{"", {page}}}}).Part().GetStaff(0)->GetMeasure(0));
}

TEST_F(RecognizedMusic, SlursOfSmallGraceNotesAreReadAndADotThatADynamicNears)
{
    const CRecogItem page{TEST_DATA "/recognition/small-slurs-and-dots.tif"};
    const RecognizedScore result({{{"", {page}}}});
    const CStaff& staff = *result.Part().GetStaff(0);
    // Exactly two slurs, both of grace notes, though they are hardly larger than other small
    // marks.
    EXPECT_EQ(std::count_if(staff.GetSpanners().begin(), staff.GetSpanners().end(),
                            [](const auto& spanner) { return spanner->tag == tags::Slur; }),
              2);
    // The third bar, where a dynamic stands close to one of the dots.
    ExpectStaccatos(*staff.GetMeasure(2));
}

TEST_F(RecognizedMusic, TheDiamondsOfHarmonicsAreHeadsAloneAndAboveTheStoppedNote)
{
    const CRecogItem page{TEST_DATA "/recognition/harmonics.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // One set for each stem, so a diamond that is read as a chord of its own would show as two
    // sets.
    std::vector<std::set<int>> chords;
    // The kinds of all heads on the page in one list, as only their number is checked.
    std::vector<int> heads;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CStemChunk* stem : event->CollectStems()) {
                chords.emplace_back();
                for (const auto& note : stem->GetNotes()) {
                    chords.back().insert(note->GetMidiKey());
                    heads.push_back(note->GetHeadKind());
                }
            }
    using Keys = std::set<int>;
    // The first five chords are a stopped note with a diamond a fourth above it, which is five
    // keys higher: 64 and 69, 76 and 81. The last four are single diamonds.
    EXPECT_THAT(chords, ElementsAre(Keys{64, 69}, Keys{65, 70}, Keys{67, 72}, Keys{69, 74}, Keys{76, 81}, Keys{62},
                                    Keys{71}, Keys{67}, Keys{74}));
    // Kind 0 is the usual head. The page has 5 * 2 + 4 = 14 heads, so the other nine are diamonds.
    EXPECT_EQ(std::count(heads.begin(), heads.end(), 0), 5); // the stopped notes
}

TEST_F(RecognizedMusic, ALineAnnouncesTheNextKeyAndACrescendoReachesToTheEndOfItsDashes)
{
    const CRecogItem page{TEST_DATA "/recognition/announced-key.tif"};
    const RecognizedScore result({{{"", {page}}}});
    const CStaff& staff = *result.Part().GetStaff(0);
    // Checked first, because the bars are asked for by index below.
    ASSERT_EQ(staff.GetMeasures().size(), 8U);
    // The fourth bar ends the line, and print announces there the key that holds from the next
    // line on.
    const CKeySignatureChunk* const announced = FindAnnouncedKey(*staff.GetMeasure(3));
    ASSERT_NE(announced, nullptr);
    // Flats count below zero, so -1 is one flat.
    EXPECT_EQ(announced->GetKeyValue(), -1);
    // The crescendo is the only spanner. In pieces, its dashes would make several.
    ASSERT_EQ(staff.GetSpanners().size(), 1U);
    // The end must lie in the fourth bar, where the dashes stop, and not at the word they begin
    // with.
    EXPECT_EQ(staff.GetSpanners().front()->GetEndMarker()->GetMeasure()->GetIndex(), 3);
}

TEST_F(RecognizedMusic, AKeyBetweenTwoRepeatsLeavesTheUpbeatBehindItsRoom)
{
    const CRecogItem page{TEST_DATA "/recognition/key-between-repeats.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The repeats part the bar before from its upbeat, so the bar of two eighths after the 65 is
    // kept as one of its own.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "8:60 8:69 | 8:65 8:69 8:65 8:69 | 4:65 | "
                                                "8:65 8:67 | 8:69 8:67 8:65 8:67 | 4:65");
    ASSERT_FALSE(result.score.GetParts().front()->CollectLines().empty()); // lays them out
    const CStaff& staff = *result.Part().GetStaff(0);
    // The key has to be found in the upbeat between the two repeats, as the width that is measured
    // next depends on it.
    EXPECT_TRUE(staff.GetMeasure(3)->BeginsKeySignature());
    // The distance from the first note to the second. It has no meaning until the line has been
    // laid out, and it needs a bar of at least two events.
    const auto widthOfFirstNote = [&](int bar) {
        const CMeasure& measure = *staff.GetMeasure(bar);
        const auto notes = measure.CollectVerticalEvents();
        return measure.XOfPosition(notes[1]->GetPosition()) - measure.XOfPosition(notes[0]->GetPosition());
    };
    // The key may not eat into the space of the upbeat's notes: they keep at least 80 per cent of
    // what the same notes get in the full bar behind it.
    EXPECT_GT(widthOfFirstNote(3), 0.8 * widthOfFirstNote(4));
}

TEST_F(RecognizedMusic, TheDashesOfACrescendoGoOnAcrossBarlines)
{
    const CRecogItem page{TEST_DATA "/recognition/dashes-over-barlines.tif"};
    const RecognizedScore result({{{"", {page}}}});
    const CStaff& staff = *result.Part().GetStaff(0);
    // One spanner in all, so a barline must not end the crescendo and let another one begin.
    ASSERT_EQ(staff.GetSpanners().size(), 1U);
    // Bars count from 0, so the line has to reach the third one at least.
    EXPECT_GE(staff.GetSpanners().front()->GetEndMarker()->GetMeasure()->GetIndex(), 2);
}

TEST_F(RecognizedMusic, ChordsOfWholeNotesAsHighAsTheStaffAreNoBarlinesAndKeepTheirSigns)
{
    const RecognizedScore result({{{"", {TestPageFile("whole-stacks")}}}});
    // One chord a bar. A stack that is taken for a barline would lose its keys and part its bar,
    // and a sign that is lost would move a key by one.
    EXPECT_EQ(ListShortScore(result.Part(), 0),
              "1:72 | 1:65+69+72+76 | 1:66+70+73 | 1:73+76+80+84 | 1:59+63+66+70 | 1:63+67+70");
}

TEST_F(RecognizedMusic, TheRimsOfWholeNotesAboveEachOtherAreNoStem)
{
    const CRecogItem page{TEST_DATA "/recognition/stacked-whole-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    using Chords = std::vector<std::pair<int, std::set<int>>>;
    // The third bar must be exactly one entry that lasts a whole note. With a stem made from the
    // rims, the heads would have the length of half notes.
    EXPECT_EQ(ChordsOf(*result.Part().GetStaff(0)->GetMeasure(2)), (Chords{{WholeNote, {59, 63, 66, 70}}}));
}

TEST_F(RecognizedMusic, ALineOfTheStaffThatLiesOnABeamIsNoSecondBeam)
{
    const CRecogItem page{TEST_DATA "/recognition/beam-on-line.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // A set keeps each length once, so the test asks which lengths occur and not how often.
    std::set<int> lengths;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        for (const auto& chord : ChordsOf(*measure))
            lengths.insert(chord.first);
    // Eighths only. Where the staff line counts as a second beam, sixteenths would add QuarterNote
    // / 4.
    EXPECT_THAT(lengths, ElementsAre(QuarterNote / 2));
}

TEST_F(RecognizedMusic, AStemOfTheLowerHandThatEndsAtABeamOfTheUpperOneIsNotItsOwn)
{
    const CRecogItem page{TEST_DATA "/recognition/beam-between-hands.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The upper hand has two voices in its first bar. Each fills four quarters, for instance 8. +
    // 32 + 32 + 8. + 16 + 4 + 4, which a stem of the other hand would upset.
    EXPECT_EQ(ListShortScore(result.Part(), 0),
              "8.:71 32:69 32:71 8.:72 16:71 4:71 4:71 & 8:65 8:62 8:67 8:65 8:62 8:65 4:71 | 1:67");
    // The lower hand must still have the stem that ends at the beam above it, so both staves are
    // compared.
    EXPECT_EQ(ListShortScore(result.Part(), 1), "4.:58 8:57 4:58 4:r & 8:53 8:57 8:55 8:57 4:53 4:r | 1:48");
}

TEST_F(RecognizedMusic, ANoteBetweenTheHandsBelongsToTheStaffThatItsLedgerLinesBeginAt)
{
    const CRecogItem page{TEST_DATA "/recognition/ledger-lines-between-hands.tif"};
    const RecognizedScore result({{{"", {page}}}});
    const std::string upper = ListShortScore(result.Part(), 0);
    // Only the first bar is compared, cut off at the first bar sign. Nine triplet eighths fill
    // three quarters, and the low 50 and 60 among them are the notes that reach down between the
    // hands.
    EXPECT_EQ(upper.substr(0, upper.find(" | ")), "8t:50 8t:74 8t:77 8t:67 8t:79 8t:76 8t:60 8t:69 8t:65");
}

TEST_F(RecognizedMusic, ABarThatGoesOnInTheNextLineLeavesTheOneBeforeItsBarline)
{
    const CRecogItem page{TEST_DATA "/recognition/line-ends-within-bar.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // The number of chords in each bar. A page read correctly in its notes can still go wrong
    // here, where the question is to which bar they belong.
    std::vector<size_t> chords;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        chords.push_back(ChordsOf(*measure).size());
    // A barline that is put at the end of the line would split one bar into two, and the list
    // would be longer.
    EXPECT_THAT(chords, ElementsAre(4, 6, 4, 2, 1));
}

TEST_F(RecognizedMusic, ASmallFourOnAStringIsNoOne)
{
    using Keys = std::set<int>;
    // On strings tuned to 52, 57, 62, 67, 71 and 76, the first chord of the last bar is fret 4 on
    // each string and the second one fret 14. Read as a 1, the 4 on the lowest string would give
    // 53 instead of 56.
    const std::vector<std::vector<Keys>> bars = {{{56}, {61}, {66}, {71}},
                                                 {{75}, {80}, {66}, {71}},
                                                 {{76}, {81}, {85}, {90}},
                                                 {{56, 61, 66, 71, 75, 80}, {66, 71, 76, 81, 85, 90}}};
    // The same frets in two pictures, the second one thinner and coarser, where the small numbers
    // have the fewest pixels.
    for (const char* page : {"frets-small", "frets-small.thin-coarse"}) {
        const RecognizedScore result({{{"", {TestPageFile(page)}}}});
        std::vector<std::vector<Keys>> found;
        // The tablature is the second staff. Lengths are left out, since this is about the
        // numbers.
        for (const auto& measure : result.Part().GetStaff(1)->GetMeasures()) {
            found.emplace_back();
            for (const auto& chord : ChordsOf(*measure))
                found.back().push_back(chord.second);
        }
        // Bars, chords and keys are compared in one go, so a chord that falls apart is noticed
        // too.
        EXPECT_EQ(found, bars) << page;
    }
}

TEST_F(RecognizedMusic, FretsAreReadBetweenStemsThatCrossTheStrings)
{
    using Keys = std::set<int>;
    // On the strings 52, 57, 62, 67, 71 and 76, low is the frets 3, 2, 0, 0, 0, 3, and high is 10,
    // 12, 12, 11, 10, 10. So there are single digits and pairs of digits among the stems.
    const Keys high{62, 69, 74, 78, 81, 86}, low{55, 59, 62, 67, 71, 79};
    // Eight bars with one to four chords each. The last two repeat the chords of the first bar by
    // themselves.
    const std::vector<std::vector<Keys>> bars = {{high, low, {76}},
                                                 {{64}, {69}},
                                                 {{72}, {62}, {57, 64}},
                                                 {{79}, {69}, {71}, {65}},
                                                 {{69, 73}, {76, 81}},
                                                 {{74}, {83}, {57}, {72}},
                                                 {low},
                                                 {high}};
    // The second picture is turned and has fatter strokes, so the stems come closer to the
    // numbers.
    for (const char* page : {"frets-alone", "frets-alone.turn-fat"}) {
        const RecognizedScore result({{{"", {TestPageFile(page)}}}});
        std::vector<std::vector<Keys>> found;
        for (const auto& measure : result.Part().GetStaff(0)->GetMeasures()) {
            found.emplace_back();
            // Drops the length of each chord and keeps its keys.
            for (const auto& [length, keys] : ChordsOf(*measure))
                found.back().push_back(keys);
        }
        EXPECT_EQ(found, bars) << page;
    }
}

TEST_F(RecognizedMusic, FretsWithoutSuchNotesGetTheirRhythmFromTheirDistances)
{
    const RecognizedScore result({{{"", {TestPageFile("tablature")}}}});
    // The tablatures are the second and third staff. No staff shows the same notes, so there is no
    // rhythm to take over from above.
    const CStaff &guitar = *result.Part().GetStaff(1), &bass = *result.Part().GetStaff(2);

    // A bar with a single number lasts as a whole note, for there is nothing else in it.
    EXPECT_THAT(ChordsOf(*guitar.GetMeasure(0)), ElementsAre(std::pair(WholeNote, std::set{77})));
    const auto quarter = [](int key) { return std::pair(QuarterNote, std::set{key}); };
    // Four numbers at even distances share the bar as quarters.
    EXPECT_THAT(ChordsOf(*guitar.GetMeasure(1)), ElementsAre(quarter(77), quarter(71), quarter(65), quarter(86)));
    EXPECT_TRUE(bass.IsTablature());
    // Four strings, as on a bass, where the guitar above has six.
    EXPECT_EQ(bass.GetMeasure(0)->GetLineCount(), 4);
}

TEST_F(RecognizedMusic, ANoteIsRaisedTwiceWhereItLeadsToARaisedStep)
{
    const CRecogItem page{TEST_DATA "/recognition/double-sharps-of-leading-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // 75 is a D sharp here, and the 74 that leads to it a C raised twice. With a single sharp it
    // would be 73. In the same way 69 leads back to 70.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "8:75 8:74 8:75 8:76 8:78 8:76 8:75 8:74 | 2:75 4:70 4:69 | 1:70");
    // The bars must also be read without doubt, not just come out with the right keys.
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        EXPECT_FALSE(measure->IsDoubtful());
}

TEST_F(RecognizedMusic, NumbersOfFingersAreNoAccidentals)
{
    const CRecogItem page{TEST_DATA "/recognition/fingers-beside-heads.tif"};
    // A finger read as an accidental would change the key of the head beside it by one, so the
    // keys are the whole check.
    EXPECT_EQ(ListShortScore(RecognizedScore({{{"", {page}}}}).Part(), 0),
              "4:67 4:69 4:71 4:69 | 4:74 4:76 4:79 4:76 | 4:69 4:71 4:67 4:69 | "
              "4:78 4:79 4:80 4:81");
    // Two pages with the same notes but other fingers, so they share the expected text.
    for (const char* name : {"fingers-below-raised-steps", "fingers-like-flats"}) {
        const CRecogItem other{std::string(TEST_DATA "/recognition/") + name + ".tif"};
        EXPECT_EQ(ListShortScore(RecognizedScore({{{"", {other}}}}).Part(), 0),
                  "4:64 4:67 4:66 4:64 | 4:71 4:72 4:76 4:78 | 2:76 2:78")
            << name;
    }
}

TEST_F(RecognizedMusic, FingersAreReadThatAreWornThroughOrTouchASlur)
{
    const CRecogItem page{TEST_DATA "/recognition/worn-fingers.tif"};
    // The number behind the point is the bar. There are four fingers in each of five bars, and all
    // have to stay in order.
    EXPECT_THAT(WordListing::Of(RecognizedScore({{{"", {page}}}}).score).texts,
                ElementsAre("1.1 1", "1.1 2", "1.1 3", "1.1 4", "1.2 5", "1.2 4", "1.2 3", "1.2 2", "1.3 3", "1.3 4",
                            "1.3 5", "1.3 3", "1.4 2", "1.4 4", "1.4 3", "1.4 1", "1.5 2", "1.5 3", "1.5 4", "1.5 5"));
}

TEST_F(RecognizedMusic, NeitherTheNumberNorTheHooksOfASextupletAreFingers)
{
    const CRecogItem page{TEST_DATA "/recognition/fingers-and-sextuplets.tif"};
    std::string fingers;
    // Keeps the last character of each text, which is the finger, and leaves out the place that is
    // written before it.
    for (const std::string& text : WordListing::Of(RecognizedScore({{{"", {page}}}}).score).texts)
        fingers += text.back();
    // 24 fingers from 1 to 5. A 6 in this row would be the number of a sextuplet.
    EXPECT_EQ(fingers, "255235451514352245544222") << "those above the upper staff";
}

TEST_F(RecognizedMusic, TheFiguresOfAThoroughBassStayInTheirBars)
{
    const CRecogItem page{TEST_DATA "/recognition/thorough-bass.tif"};
    // Sorted by the number of the bar, so the figures can be compared bar by bar.
    std::map<int, std::string> figures;
    for (const std::string& text : WordListing::Of(RecognizedScore({{{"", {page}}}}).score).texts)
        figures[text[2] - '0'] += text.substr(4);
    // The figures of a bar are joined in the order of the listing, so a figure that slips over a
    // barline changes two entries at once.
    EXPECT_THAT(figures, ElementsAre(testing::Pair(1, "7643"), testing::Pair(2, "6776"), testing::Pair(3, "6667"),
                                     testing::Pair(4, "664"), testing::Pair(5, "4656"), testing::Pair(6, "5653")));
}

TEST_F(RecognizedMusic, HeadsThatTouchAreNoBeamAndFiveNotesTakeTheTimeOfAnEighth)
{
    const CRecogItem page{TEST_DATA "/recognition/quintuplet-of-touching-heads.tif"};
    const RecognizedScore result({{{"", {page}}}});
    std::vector<int> keys, lengths;
    // Lengths in tenths of a quarter. Adding half a quarter before the division rounds to the
    // nearest tenth instead of cutting off.
    for (const auto& [length, chord] : ChordsOf(*result.Part().GetStaff(0)->GetMeasure(0)))
        keys.push_back(*chord.begin()), lengths.push_back((length * 10 + QuarterNote / 2) / QuarterNote);
    EXPECT_THAT(keys, ElementsAre(67, 63, 65, 67, 68, 70, 72, 74, 75, 77, 74));
    // 15 is a dotted quarter, 5 an eighth, and the five notes of 1 share one eighth. In sum there
    // are 45 tenths, four and a half quarters.
    EXPECT_THAT(lengths, ElementsAre(15, 5, 5, 5, 1, 1, 1, 1, 1, 5, 5));
}

TEST_F(RecognizedMusic, LookAlikesAndUnmarkedTripletsAreReadAsAMusicianWould)
{
    // The second picture is turned and has thinner strokes. Both must give the same music.
    for (const char* page : {"tenor", "tenor.turn-thin"}) {
        const RecognizedScore result({{{"", {TestPageFile(page)}}}});
        // Drops the ties from the text, as they are not what is compared here.
        const auto withoutTies = [&](int staff) {
            std::string text = ListShortScore(result.Part(), staff);
            // The remove only moves the other characters to the front and returns their new end;
            // the erase then cuts off what is left.
            text.erase(std::remove(text.begin(), text.end(), '~'), text.end());
            return text;
        };
        // Triplets without a number are known by the sum of the bar: 6 triplet eighths take two
        // quarters, and with the half note behind them they fill the third of the bars that would
        // otherwise be too long.
        EXPECT_EQ(withoutTies(0),
                  "4:55 4:57 4:59 4:60 | 4:r 4:62 4:64 4:67 | 8t:67 8t:66 8t:64 8t:62 8t:60 8t:59 2:57 | "
                  "8t:r 8t:59 8t:60 4:62 2:64 | 16t:55 16t:57 16t:59 16t:60 16t:62 16t:64 4:62 4:60 4:59 | "
                  "4.:57 8:57 2:55 | 1:55 | 1:55")
            << page;
        // The lower staff belongs to the same bars, and its lengths have to add up to the same sum
        // as those above.
        EXPECT_EQ(withoutTies(1),
                  "8:71+74 8:72+76 8:71+74 8:72+76 2:71+74 | 4:r 4:69+72 2:67+71 | "
                  "16:72+76 16:71+74 16:72+76 16:71+74 4:72+76 2:r | 2:67 2:69 | 4.:67+71 8:67+71 2:r | "
                  "4:r 4:71 4:72 4:74 | 1:71 | 1:71")
            << page;
    }
}

TEST_F(RecognizedMusic, APieceNeitherTakesTheKeyOfTheOneBeforeNorIsAnnouncedThere)
{
    const RecognizedScore page({{{"", {TestPageFile("two-pieces")}}}});
    std::vector<int> flats;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        flats.push_back(measure->GetKeySignature() != nullptr ? measure->GetKeySignature()->GetCount() : 0);
    // The second piece begins at index 6. It has no signs, and the three flats of the first piece
    // must not go on into it.
    EXPECT_THAT(flats, testing::ElementsAre(3, 3, 3, 3, 3, 3, 0, 0, 0, 0, 0, 0));
    EXPECT_TRUE(page.Part().GetSystem(6)->BeginsTimeSignature());
    // Within one piece, a line may end with the metre of the next line. The last bar of the first
    // piece must not do so for the second.
    EXPECT_EQ(FindAnnouncedMetre(*page.Part().GetSystem(5)), nullptr);
}

TEST_F(RecognizedMusic, RehearsalLettersHaveTheFramesOfThePrintAndStandClearOfTheStaff)
{
    // Each page with the frame its letters have in print. 0 means none.
    const std::pair<const char*, uint32_t> pages[] = {
        {"plain-rehearsal-letters", 0}, {"framed-letters", tagETextStyle::Framed | tagETextStyle::Rectangle}};
    for (const auto& [page, frame] : pages) {
        SCOPED_TRACE(page);
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        // The frame belongs to the style that all letters of the score share, so one look at the
        // style covers them.
        const tagETextStyle& style = result.score.textStyles.GetStyle(CETextStyleMgr::RehearsalStyle);
        EXPECT_EQ(style.frame, frame);

        int letters = 0;
        for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
            const CMeasureChunk* letter = measure->FindChunkByTag(tags::Rehearsal);
            // Most bars need not have a letter. The count after the loop makes sure that enough of
            // them were seen.
            if (letter == nullptr)
                continue;
            ++letters;
            // The height of a line of text in steps, of which there are two for each line spacing:
            // a text three spacings high gives 6.
            const int steps = 2 * CTextDataDrawer::GetLinePitch(style, 100) / measure->GetParam(CMeasure::LineSpacing);
            // The top line lies 8 steps above the lowest one. The letter starts its own height
            // above that, with 6 steps at step 14, and so stays clear of the staff below it.
            EXPECT_GE(letter->GetPitch(), HeightAt(8 + steps)) << measure->GetIndex();
        }
        // Without this the loop would also pass on a page where no letter was found.
        EXPECT_GE(letters, 2);
    }
}

TEST_F(RecognizedMusic, TripletsKeepTheirNotesCloseToDottedOnesAndUnderWornOrHandwrittenBrackets)
{
    // Each page with the number of triplets it shows. The brackets are whole, worn or drawn by
    // hand.
    for (const auto& [page, triplets] :
         {std::pair("triplet-before-dotted-note", 5), std::pair("triplets-under-whole-brackets", 2),
          std::pair("worn-triplet-brackets", 5), std::pair("triplets-by-hand", 4)}) {
        SCOPED_TRACE(page);
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        int found = 0;
        for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners())
            if (spanner->tag == tags::Tuplet && !spanner->IsHidden())
                found += static_cast<const CTupletChunkData&>(*spanner).GetCovered().size() == 3;
        EXPECT_EQ(found, triplets);
        // A bracket is a line with hooks, as the line of a pedal is. None may be read as one.
        EXPECT_EQ(std::count_if(result.Part().GetStaff(0)->GetSpanners().begin(),
                                result.Part().GetStaff(0)->GetSpanners().end(),
                                [](const auto& spanner) { return spanner->tag == tags::PedalLine; }),
                  0);
        for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
            EXPECT_FALSE(measure->HasDurationError()) << measure->GetIndex();
    }
}

TEST_F(RecognizedMusic, ASmallEightAtAClefMovesItsNotesByAnOctave)
{
    // For each page the first key of every staff from top to bottom. A small 8 above or below the
    // clef moves a note by 12: 60 becomes 72 or 48.
    const std::pair<const char*, std::vector<int>> pages[] = {
        {"octave-clefs", {72, 36, 48, 60, 60, 48}}, {"clefs-under-bracket", {60, 57}}, {"speckled-clef", {60}}};
    for (const auto& [page, expected] : pages) {
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        std::vector<int> firstKeys;
        for (const auto& staff : result.Part().GetStaves())
            firstKeys.push_back(*ChordsOf(*staff->GetMeasure(0)).front().second.begin());
        EXPECT_EQ(firstKeys, expected) << page;
    }
}

TEST_F(RecognizedMusic, VoicesInUnisonKeepTheirTimes)
{
    // Notes that two voices share are easily counted once. Each voice must fill its bar by itself,
    // as in "4:58 4:60 2:55 & 4:53 4:51 2:51", where both have four quarters.
    const std::pair<const char*, const char*> pages[] = {
        {"voices-in-unison", "4:58 4:60 2:55 & 4:53 4:51 2:51 | 4:57 2:55 4:58 & 2:57 2:51 | "
                             "4:62 2:57 4:60 & 2:53 2:53 | 2:58 2:57 & 2:55 2:53"},
        {"voices-side-by-side",
         "4:67+69+74 4:66+67+71 4:69+71+76 4:72+74+78 | 16:67 16:71 16:74 16:71 16:67 16:71 16:74 16:71 "
         "8:69 8:72 8:71 8:74 & 4.:67 8:66 2:69 | 8:67 8:71 8:67 8:71 8:74 8:78 8:74 8:78 & 1:67"},
        {"naturals-at-whole-notes", "1:67+79 & 4:72 4:73 4:75 4:73 | 1:64+76 & 4:69 4:70 4:73 4:70"},
        {"whole-notes-beside-others",
         "4:72 4:76 4:79 4:76 & 1:72 | 8t:72 8t:76 8t:79 8t:76 8t:79 8t:84 2:79 & 1:72 | 2:69 2:72 & 1:69"}};
    for (const auto& [page, music] : pages) {
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        EXPECT_EQ(ListShortScore(result.Part(), 0), music);
    }
}

TEST_F(RecognizedMusic, AHalfNoteAndAQuarterMayShareAStem)
{
    const RecognizedScore result({{{"", {TestPageFile("stems-of-two-voices")}}}});
    // The half notes belong to the upper voice in the first bar and to the lower one in the
    // second, so neither side can be taken for granted.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "2:70 2:72 & 4:63 4:62 4:65 4:67 | 4:72 4:70 4:69 4:67 & 2:65 2:62");
}

TEST_F(RecognizedMusic, AHalfNoteMayShareItsHeadWithTheFirstNoteOfABeam)
{
    const CRecogItem page{TEST_DATA "/recognition/half-notes-in-beams.tif"};
    // The shared head is written in both voices: 74 once as a half note and once as the first
    // sixteenth. If it went to one voice only, the other one would start too late.
    EXPECT_EQ(ListShortScore(RecognizedScore({{{"", {page}}}}).Part(), 0),
              "2:74 & 16:74 16:65 16:69 16:65 16:69 16:65 16:69 16:65 | "
              "2:69 & 16:69 16:62 16:65 16:62 16:65 16:62 16:65 16:62 | 2:72 & 8:72 8:64 8:67 8:64");
}

TEST_F(RecognizedMusic, ANaturalBeforeAWholeNoteIsNoMetreAndADupletCompletesItsBar)
{
    const RecognizedScore result({{{"", {TestPageFile("naturals-whole")}}}});
    // In the last bar, t marks a duplet: its two notes take the time of three eighths, as much as
    // the dotted quarter behind them, and together they fill six eighths.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "4:72 4:74 4:76 4:78 | 1:72 | 1:74 | 8t:72 8t:74 4.:76");
}

TEST_F(RecognizedMusic, AMetreIsReadCloseBehindAFatDoubleBarAndBeforeEmptyBars)
{
    // The number is the upper figure of the metre; the lower one is a 4 on both pages.
    for (const auto& [page, beats] : {std::pair("fat-metre-behind-double-bar", 4), {"metre-before-empty-bars", 3}}) {
        const RecognizedScore result({{{"", {CRecogItem{std::string(TEST_DATA "/recognition/") + page + ".tif"}}}}});
        // Asks the last bar, so the metre must also hold to the end of the page and not just where
        // it is printed.
        const auto& metre = result.Part().GetSystems().back()->GetTimeSignature();
        // Stops here if there is none, since the next lines look into it.
        ASSERT_TRUE(metre) << page;
        EXPECT_EQ(metre->GetSignature().numerator, beats) << page;
        EXPECT_EQ(metre->GetSignature().denominator, 4) << page;
    }
}

TEST_F(RecognizedMusic, NumbersOfBarsDoNotCountAnUpbeat)
{
    // The sixth bar is asked on both pages. Behind an upbeat, which has no number, it is bar 5,
    // and without one it is bar 6.
    for (const auto& [name, number] : {std::pair("upbeat", 5), std::pair("small-notes", 6)}) {
        const RecognizedScore page(CRecogList{{{"", {TestPageFile(name)}}}});
        EXPECT_EQ(page.Part().GetSystem(5)->GetBarNumber(), number) << name;
    }
}

TEST_F(RecognizedMusic, OpenHeadsOnLedgerLinesAndLettersOfSungWordsAreNoHairpins)
{
    // One page with open heads on ledger lines and one with words, whose strokes may look like two
    // lines that open.
    for (const CRecogItem& page :
         {TestPageFile("frets-chords"), CRecogItem{TEST_DATA "/recognition/double-s-in-words.tif"}}) {
        const RecognizedScore result({{{"", {page}}}});
        for (const auto& staff : result.Part().GetStaves())
            for (const auto& line : staff->GetSpanners())
                EXPECT_NE(line->tag, tags::Hairpin);
    }
}

/// Fat print makes digits of "i", "a" and "e", and on a soft scan "ro" has the shape of a turn. A real one may stand as
/// high as the words.
TEST_F(RecognizedMusic, SyllablesAreNoFingeringsAndNoTurnsOfTheStaffBelow)
{
    // The number of turns that are printed. The first two pages have none, and on the third a real
    // one must not be dropped along with the false ones.
    for (const auto& [name, expectedTurns] : {std::pair("pages/sung-vowels.fat", 0),
                                              {"recognition/syllable-like-turn", 0},
                                              {"pages/turns-beside-verse", 1}}) {
        const CRecogItem page{CString(std::string(TEST_DATA "/") + name + ".tif")};
        const RecognizedScore result({{{"", {page}}}});
        // Counted over all staves, as a syllable may be taken for a mark of the staff below it.
        int notes = 0, texts = 0, turns = 0;
        for (const auto& staff : result.Part().GetStaves())
            for (const CMeasure* measure : staff->GetMeasures()) {
                for (const auto& chunk : measure->GetChunks())
                    texts += chunk->tag == tags::Text;
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    for (const CStemChunk* stem : event->CollectStems())
                        ++notes, turns += stem->GetArticulations().turn != 0;
            }
        // A page that is not read at all would also have no texts and no turns. This rules it out.
        EXPECT_GT(notes, 0) << name;
        // Fingerings come into the score as texts, so a vowel that is read as a digit would be
        // counted here.
        EXPECT_EQ(texts, 0) << name;
        EXPECT_EQ(turns, expectedTurns) << name;
    }
}

TEST_F(RecognizedMusic, ASoftScanMayHaveStaffLinesThatAreHardlyDarkerThanThePaper)
{
    const CRecogItem page{TEST_DATA "/recognition/pale-staff-lines.tif"};
    // Lines that are lost in the paper would cost the whole staff. The heights of the notes show
    // that all of them are at their places.
    EXPECT_EQ(ListShortScore(RecognizedScore({{{"", {page}}}}).Part(), 0),
              "4:72 4:74 4:76 4:77 | 2:79 2:76 | 4:77 4:76 4:74 4:72 | 1:74");
}

TEST_F(RecognizedMusic, OctaveLinesCoverTheirNotesOnTheirStaff)
{
    using Line = std::tuple<int, int, bool, size_t>; // staff, first bar, upwards, chords
    // Each line as a tuple, for example Line(0, 1, true, 6): on the first staff, from the first
    // bar, an octave up, over six chords.
    const std::pair<const char*, std::set<Line>> pages[] = {
        {"octaves",
         // That of bar 8 goes on in the next line.
         {Line(0, 1, true, 6), Line(0, 6, true, 6), Line(0, 8, true, 8), Line(1, 3, false, 6), Line(1, 10, true, 4)}},
        {"octaves-turned", {Line(0, 2, true, 5), Line(0, 6, true, 2), Line(1, 4, false, 3)}},
        {"octaves-behind-ties", {Line(0, 1, true, 3), Line(0, 2, true, 3)}},
    };
    for (const auto& [name, expected] : pages) {
        const RecognizedScore result({{{"", {TestPageFile(name)}}}});
        // A set, so the order in which the staves keep their lines does not matter.
        std::set<Line> lines;
        for (const auto& staff : result.Part().GetStaves())
            for (const auto& line : staff->GetSpanners())
                if (line->tag == tags::OctaveLine)
                    lines.emplace(staff->GetIndex(), line->GetStartMarker()->GetMeasure()->GetIndex() + 1,
                                  line->GetKind() == CAll8ChunkData::OctaveUp, line->GetCovered().size());
        // A line too many fails as well. One that goes on in the next line of the page is still a
        // single entry with all its chords.
        EXPECT_EQ(lines, expected) << name;
    }
}

/// In a soft scan the gaps of fine dashes are closed, up to the first dash of the hook.
TEST_F(RecognizedMusic, AnOctaveLineWhoseDashesHaveRunIntoEachOtherIsRead)
{
    const CRecogItem page{TEST_DATA "/recognition/octave-line-of-one-piece.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // One entry for each octave line, with the number of chords below it.
    std::vector<size_t> coveredChords;
    for (const auto& line : result.Part().GetStaff(0)->GetSpanners())
        if (line->tag == tags::OctaveLine)
            coveredChords.push_back(line->GetCovered().size());
    // One line over five chords. If it broke off at a closed gap, it would cover fewer, or there
    // would be two of them.
    EXPECT_THAT(coveredChords, testing::ElementsAre(5U));
}

/// An 8 on a tablature above a staff, the letters of "cresc." before their dashes, and a syllable before its hyphen
TEST_F(RecognizedMusic, WhatLooksLikeAnEightMovesNoOctave)
{
    // Each page has something that resembles an 8 with dashes behind it. A false octave line would
    // move the notes below it by 12 keys.
    for (const CRecogItem& page : {TestPageFile("frets-above"), CRecogItem{TEST_DATA "/recognition/dashed-words.tif"},
                                   CRecogItem{TEST_DATA "/recognition/hyphens-between-singers.tif"}}) {
        const RecognizedScore result({{{"", {page}}}});
        for (const auto& staff : result.Part().GetStaves())
            for (const auto& line : staff->GetSpanners())
                EXPECT_NE(line->tag, tags::OctaveLine);
    }
}

/// A line that is held may reach the next syllable, and "ra" looks like a down-bow over the next staff.
TEST_F(RecognizedMusic, SyllablesAreTheirLettersAndNothingElse)
{
    // The syllables in the order of their notes, each followed by a space. A held line appears as
    // an underscore of its own.
    for (const auto& [name, words] : {std::pair("held-syllables", "Care _ and swee ten _ Life "),
                                      {"syllable-like-bow", "mi se ra do ra ri se ra "}}) {
        const CRecogItem page{CString(std::string(TEST_DATA "/recognition/") + name + ".tif")};
        const RecognizedScore result({{{"", {page}}}});
        std::string verse;
        for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const LyricSyllable& syllable : event->GetLyrics())
                    verse += syllable.text.ToStdString() + ' ';
        // A line that runs into the next syllable would add characters to it, and a syllable read
        // as a bowing would be missing.
        EXPECT_EQ(verse, words);
    }
}

TEST_F(RecognizedMusic, ANaturalBeforeAWholeNoteMayBeThatOfTheChordBesideIt)
{
    const CRecogItem page{TEST_DATA "/recognition/natural-of-other-voice.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // Only this place of the text is compared: the whole notes 42 and 54 and the chord 43+47
    // beside them. A natural given to the wrong chord would change a key in both.
    EXPECT_THAT(ListShortScore(result.Part(), 0), testing::HasSubstr("1:42+54 4:43+47"));
}

/// Print sets the words that are held over two notes below the first one, with their left edges.
TEST_F(RecognizedMusic, WordsBeginWithTheirNotesAndGetRoomInTheirPrintedSize)
{
    const CRecogItem page{TEST_DATA "/recognition/syllables-at-first-notes.tif"};
    const RecognizedScore result({{{"", {page}}}});
    // A dash stands for an event without words, so the text shows on which note each word begins.
    std::string verse;
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            verse += event->GetLyrics().empty() ? "- " : event->GetLyric(0).text.ToStdString() + ' ';
        // Checks the layout and not the reading: the words are larger than the notes need, so the
        // bars have to be widened for them.
        EXPECT_FALSE(HasCrowdedLyrics(*measure, 0)) << measure->GetIndex();
    }
    // A word that is held has its dash behind it. Centred below both of its notes, it could have
    // gone to the second one, and the dash would come first.
    EXPECT_EQ(verse, "mir, - Und schliesse - - - du - ein Herz - so - hier - Im Haus - an - dir - so dies - Aug - "
                     "dir - Am Meer - an - ");
    constexpr int PrintedSize = 14;
    // The height is negative, as font heights are here for the size of the letters.
    EXPECT_EQ(result.score.textStyles.GetStyle(CETextStyleMgr::LyricStyle).font.height, -PrintedSize);
}

TEST_F(RecognizedMusic, PedalLinesWithOneChangeAreWhole)
{
    const RecognizedScore result({{{"", {TestPageFile("pedal-lines")}}}});
    std::vector<std::vector<int>> pedals; // the quarters at which each is pressed, changed and let go
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners())
        if (spanner->tag == tags::PedalLine) {
            pedals.emplace_back();
            // Counts quarters from the beginning of the piece, on the assumption that a bar has
            // four: bar 1, quarter 2 gives 4 * 1 + 2 = 6.
            for (const CLongChunkEnd* step : static_cast<const CLongPedalChunkData&>(*spanner).GetSteps())
                pedals.back().push_back(4 * step->GetMeasure()->GetIndex() + step->GetTime() / QuarterNote);
        }
    // The first pedal is pressed at 0, changed at 2 and let go at 6, in the second bar. A line
    // that was cut at its change would give two lists of two.
    EXPECT_THAT(pedals, testing::UnorderedElementsAre(ElementsAre(0, 2, 6), ElementsAre(8, 9, 14)));
}

TEST_F(RecognizedMusic, TrillsReachAsFarAsTheirWavyLines)
{
    const RecognizedScore result({{{"", {TestPageFile("trills-waved")}}}});
    std::vector<std::pair<size_t, bool>> trills; // how many chords, and whether the line leaves the first one
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners())
        if (spanner->tag == tags::Trill) {
            const CLongChunkEnd &start = *spanner->GetStartMarker(), &end = *spanner->GetEndMarker();
            // Serves as the measure for the width of a head.
            const int head = start.GetMeasure()->GetNominalClearance();
            // Positions are compared only within one bar. If the line ends in another bar, it has
            // left the first chord in any case, and the second condition is not needed.
            trills.emplace_back(spanner->GetCovered().size(), start.GetMeasure() != end.GetMeasure() ||
                                                                  end.GetPosition() - start.GetPosition() > 2 * head);
        }
    // One trill has no line that goes beyond its note, one has a line over a single chord, and two
    // reach over a second chord.
    EXPECT_THAT(trills, testing::UnorderedElementsAre(std::pair(1, true), std::pair(1, false), std::pair(2, true),
                                                      std::pair(2, true)));
}

TEST_F(RecognizedMusic, MarksAboveASingerAreHisAlsoCloseBelowAPiano)
{
    const RecognizedScore result({{{"", {TestPageFile("singer-above-piano")}}}});
    std::vector<std::pair<int, int>> marks; // the dynamics and hairpins of each staff
    for (const auto& staff : result.Part().GetStaves()) {
        int dynamics = 0, hairpins = 0;
        for (const CMeasure* measure : staff->GetMeasures())
            dynamics += measure->FindChunkByTag(tags::Dynamic) != nullptr;
        for (const auto& spanner : staff->GetSpanners())
            hairpins += spanner->tag == tags::Hairpin;
        marks.emplace_back(dynamics, hairpins);
    }
    // The singer is the first staff and has all the marks. The two staves of the piano must have
    // none, though the marks may be nearer to those of the line above.
    EXPECT_THAT(marks, ElementsAre(std::pair(4, 2), std::pair(0, 0), std::pair(0, 0)));
}

TEST_F(RecognizedMusic, WordsAboveTheDynamicOfASingerAreHisAndAPedalMayBeShort)
{
    const CRecogItem page{TEST_DATA "/recognition/words-above-dynamics.tif"};
    const RecognizedScore result({{{"", {page}}}});
    std::vector<size_t> texts; // of the singer
    for (const CMeasure* measure : result.Part().GetStaff(0)->GetMeasures())
        texts.push_back(measure->FindChunkByTag(tags::Text) != nullptr);
    // The words stand in the fourth bar of the singer and not in a staff next to it.
    EXPECT_THAT(texts, ElementsAre(0, 0, 0, 1, 0, 0));
    // Checked first, since front() needs an element. It also means that nothing else on this staff
    // became a spanner.
    ASSERT_EQ(result.Part().GetStaff(0)->GetSpanners().size(), 1U);
    EXPECT_EQ(result.Part().GetStaff(0)->GetSpanners().front()->GetName(), "rall.");
    // The third staff, the lower one of the piano, where the pedals are.
    const auto& spanners = result.Part().GetStaff(2)->GetSpanners();
    EXPECT_EQ(std::count_if(spanners.begin(), spanners.end(),
                            [](const auto& spanner) { return spanner->tag == tags::PedalLine; }),
              6);
}

TEST_F(RecognizedMusic, NotesInEquationsAndMetronomeMarksDoNotSound)
{
    const RecognizedScore result({{{"", {TestPageFile("equations")}}}});
    // Eight quarters and nothing else. A note from an equation or a metronome mark would be an
    // additional entry in one of the bars.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "4:72 4:74 4:76 4:72 | 4:72 4:74 4:76 4:72");
}

TEST_F(RecognizedMusic, ADottedThirdOfHalfNotesIsNoTrebleClef)
{
    const RecognizedScore result({{{"", {CRecogItem{TEST_DATA "/recognition/tied-third.tif"}}}}});
    // Two heads with their two dots are close to the shape of a clef. Taken for one, they would be
    // missing here, and the tied chord in the last bar would stand at another height.
    EXPECT_THAT(ListShortScore(result.Part(), 0), testing::EndsWith(" | 2.:69+73~ | 2:69+73 4:r"));
}

TEST_F(RecognizedMusic, PagesOfABookInATitleAreNoDynamics)
{
    // An empty matcher: no expression at all may be found. The letter p before a page number is
    // what looks like a dynamic.
    EXPECT_THAT(WordListing::Of(RecognizedScore({{{"", {TestPageFile("titles")}}}}).score).expressions, ElementsAre());
}

TEST_F(RecognizedMusic, NotesUnderASopranoClefSoundAsPrinted)
{
    const RecognizedScore result({{{"", {TestPageFile("soprano")}}}});
    // The clef decides the key of each head, so with the wrong one all numbers would be shifted.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "4:65 4:67 4:69 4:70 | 2:65+69 4:72 4:75 | 4:70 4:72 4:74 4:72 | 1:72");
}

TEST_F(RecognizedMusic, BaritoneClefsBecomeBassClefsWithTheSameNotesAndKey)
{
    const CRecogItem page{TEST_DATA "/recognition/baritone-clefs.tif"};
    const RecognizedScore result({{{"", {page}}}});
    ASSERT_EQ(result.Part().GetStaffCount(), 5); // with F and C clefs on several lines
    // All five staves have the same music under different clefs. The expected keys are therefore
    // the same, though the heads are printed at different heights.
    for (int staff = 0; staff < 5; ++staff) {
        EXPECT_EQ(ListShortScore(result.Part(), staff), "4:48 4:52 4:55 4:45 | 4:48 4:52 4:55 4:45") << staff;
        // Three flats, counted below zero. The signs stand on other lines than under a bass clef
        // and must still be known as the same key.
        EXPECT_EQ(result.Part().GetStaff(staff)->GetMeasure(0)->GetKeySignature()->GetKeyValue(), -3) << staff;
    }
    // Other printers set the signs of the key an octave lower.
    const RecognizedScore low({{{"", {CRecogItem{TEST_DATA "/recognition/baritone-keys-below.tif"}}}}});
    // The keys of the notes depend on the signs, so this also checks that the flats in the lower
    // octave were understood.
    EXPECT_EQ(ListShortScore(low.Part(), 0), "4:48 4:51 4:55 4:57");
    EXPECT_EQ(ListShortScore(low.Part(), 1), "4:47 4:49 4:51 4:52");
}

TEST_F(RecognizedMusic, SmallPartsKeepWhatStandsCloseTogether)
{
    const RecognizedScore result({{{"", {TestPageFile("players-small")}}}});
    const CStaff &upper = *result.Part().GetStaff(0), &lower = *result.Part().GetStaff(1);
    std::vector<size_t> slurs; // how many notes each covers
    for (const auto& spanner : upper.GetSpanners())
        if (spanner->tag == tags::Slur)
            slurs.push_back(spanner->GetCovered().size());
    // One slur that covers two notes. A second entry would be a mark that was wrongly taken for a
    // slur.
    EXPECT_THAT(slurs, ElementsAre(2));

    // The dots are looked for in the upper staff and the trills in the lower one, each where print
    // has them.
    int dots = 0, trills = 0;
    for (const CMeasure* measure : upper.GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CDurationChunk* stem : event->CollectStems())
                dots += static_cast<const CStemChunk*>(stem)->GetArticulations().staccato != 0;
    for (const auto& spanner : lower.GetSpanners())
        trills += spanner->tag == tags::Trill;
    EXPECT_EQ(dots, 3);
    // Trills are spanners, also those without a wavy line, so they are counted there and not at
    // the stems.
    EXPECT_EQ(trills, 8);
    // The word belongs to the second staff and stands in its first bar. It must be the only text
    // on the page.
    EXPECT_THAT(WordListing::Of(result.score).texts, ElementsAre("2.1 pizz."));
}

TEST_F(RecognizedMusic, WordsBelowRestsAreNotSung)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("words-at-rests")}}}}).score);
    // The words must not be lost: they have to turn up among the texts, and not as syllables of a
    // verse, which is what the next line checks.
    EXPECT_THAT(words.texts, testing::Contains(testing::HasSubstr("Change to the small flute")));
    EXPECT_THAT(words.verses, testing::IsEmpty());
}

TEST_F(RecognizedMusic, ASlurFromAFlatToANaturalIsNoTie)
{
    const RecognizedScore result({{{"", {TestPageFile("slur-to-natural")}}}});
    // The 75 has no ~ because the next note is 76, a different key at the same height of the
    // staff. The true tie from 79 to 79 on the same page must stay.
    EXPECT_EQ(ListShortScore(result.Part(), 0), "4:74 4:77 4:75 | 2.:75 | 2.:76 | 4:77 2:79~ | 2.:79");
}

TEST_F(RecognizedMusic, ASlurOverALineEndPassesOverItsNotes)
{
    const RecognizedScore result({{{"", {TestPageFile("spanners/spanners-over-line-end")}}}});
    // The drawing is made on demand. Without it there would be no items and no arcs to look for
    // below.
    for (const SystemLine* line : result.score.GetParts().front()->CollectLines())
        line->GetStaffLines().front()->EnsureDisplayItems();
    int passedOver = 0;
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners()) {
        // Keeps to slurs that are drawn in three pieces or more. The others say nothing about the
        // notes at the end of a line.
        if (spanner->tag != tags::Slur || spanner->GetPieces().size() < 3)
            continue;
        const std::vector<CDurationChunk*>& stems = spanner->GetCovered();
        // Leaves out the first and the last note, where the slur ends and does not have to pass
        // above.
        for (size_t i = 1; i + 1 < stems.size(); ++i, ++passedOver) {
            const CVerticalEventChunk& event = *stems[i]->GetVerticalEvent();
            const HitItem* item = event.FindHandleItem(nullptr);
            // Needed before the item is used, as an event may have none.
            ASSERT_NE(item, nullptr);
            // Of the arcs at the place of the note, at least one has to lie higher than the top of
            // the event.
            EXPECT_THAT(FindArcsAt(item->GetStaffLine(), item->anchor), testing::Contains(testing::Gt(event.GetTop())));
        }
    }
    // Guards against an empty loop: more than three notes must really have been checked.
    EXPECT_GT(passedOver, 3);
}

} // namespace
} // namespace vx
