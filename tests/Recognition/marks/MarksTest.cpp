/*
 * Checks how the marks around the notes, such as dynamics, trills, fingerings, tempos and
 * rehearsal letters, are found and put into the score. The Marks tests mostly run recognition on
 * stored pages and compare the raw symbols, through RunPage, or the finished score, through
 * RecognizedScore; some spoil the image first, and some give a CLocMgrSet its words through a
 * ReadingOcr. The DrawnMarks tests draw shapes near one staff and call a single finder. The
 * callback of RunPage can run for several passes, so what it gathers has to replace the result of
 * the pass before.
 */
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/PageNetworks.h"
#include "Recognition/ReadingOcr.h"
#include "Recognition/RecognizedScore.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Arpeggios.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/DynamicSpotter.h"
#include "Recognition/marks/Fingerings.h"
#include "Recognition/marks/LateFermatas.h"
#include "Recognition/marks/RehearsalMarks.h"
#include "Recognition/marks/TaperedMarks.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/page/RegionFill.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "WordListing.h"

#include <QScopeGuard>

#include <map>

namespace vx {
namespace {

// Cuts the name at its first dot, so that "dynamics.coarse" and "dynamics.fine" are both compared
// with the reading of "dynamics". A name without a dot is used whole, as find then gives npos.
PageReading ExpectedOn(const std::string& name)
{
    return PageReading::Expected(TEST_DATA "/pages/" + name.substr(0, name.find('.')));
}

// Runs the whole recognition and keeps the reading of the last pass. If the callback were not
// called, the reading would be empty.
PageReading FoundOn(const std::string& name)
{
    PageReading reading;
    RunPage(TestPage(name), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        reading = PageReading::Of(recognizer);
    });
    return reading;
}

TEST(Marks, EveryKindIsFoundOnItsPage)
{
    const PageReading expected = ExpectedOn("marks"), found = FoundOn("marks");
    // Two empty readings would agree with each other, so the expected one must have something in
    // it.
    ASSERT_FALSE(expected.symbols.empty());
    EXPECT_EQ(found.SymbolsText(), expected.SymbolsText());
    const PageScore score = PageScore::Of(expected, found);
    EXPECT_EQ(score.accidentals.Percent(), 100); // double ones too, and those of chords
    // One rest may be missed, while the symbols above have to agree in full.
    EXPECT_GE(score.rests.right, score.rests.expected - 1);
    EXPECT_EQ(score.marks.invented, 0); // the knob of a fingering is no staccato
}

TEST(Marks, ThoseOfOtherKindsAreNotReadAsNotes)
{
    const struct
    {
        const char* page;
        // This is a lower limit for the notes alone. Bars, signs and symbols have to match exactly
        // on each of these pages.
        double notes; ///< in per cent
    } cases[] = {{"arpeggios", 95},
                 {"strummed", 100},
                 {"directions", 100},
                 {"long-rests", 100},
                 {"ensemble", 100},
                 {"dynamics-crossed", 100},
                 {"dynamics-crossed.coarse", 100},
                 {"dynamics-touching", 100},
                 {"dynamics-at-barlines", 100},
                 {"trills", 100},
                 {"old-rests", 100},
                 {"strummed.fine", 100},
                 {"rehearsal", 100},
                 {"long-rests.turn-blur-specks", 100},
                 {"whole-chords", 100},
                 {"tempos", 100},
                 {"tempos.coarse", 100},
                 {"tempos-close", 100},
                 {"tempos-close.coarse", 100},
                 {"long-rests-wide", 100},
                 {"long-rests-thin.coarse", 100},
                 {"long-rests-named.coarse", 100},
                 {"arpeggios-close", 100},
                 {"arpeggios-tall", 100},
                 {"arpeggios-halves", 100},
                 {"arpeggios-beamed", 100},
                 {"half-chords", 100},
                 {"half-chords.coarse", 100},
                 {"named.coarse", 100},
                 {"named-framed.finest", 100},
                 {"long-rests-alto.coarse", 96},
                 {"arpeggios-close.coarse", 100},
                 {"arpeggios-close.fine", 100},
                 {"unisons-and-fingers", 100},
                 {"seconds", 100},
                 {"seconds.coarse", 99},
                 {"seconds.fine", 99}};
    for (const auto& [page, notes] : cases) {
        const PageReading expected = ExpectedOn(page), found = FoundOn(page);
        EXPECT_EQ(found.BarsText(), expected.BarsText()) << page;
        EXPECT_EQ(found.SignsText(), expected.SignsText()) << page;
        EXPECT_EQ(found.SymbolsText(), expected.SymbolsText()) << page;
        const PageScore score = PageScore::Of(expected, found);
        EXPECT_GE(score.notes.Percent(), notes) << page;
        // The sum is zero when nothing was made up in any of the four groups. It is needed beside
        // the percentage, which is checked for the notes only.
        EXPECT_EQ(score.notes.invented + score.accidentals.invented + score.marks.invented + score.rests.invented, 0)
            << page;
    }
}

TEST(Marks, TheRimOfAHollowHeadIsNoDownBow)
{
    EXPECT_THAT(FoundOn("notes-voices").SymbolsText(), testing::Not(testing::HasSubstr("downbow")));
}

TEST(Marks, TheClefOfATablatureIsNoArpeggio) { EXPECT_EQ(FoundOn("tablature").SymbolsText(), ""); }

TEST(Marks, ACornerOfAQuarterRestIsNoDot)
{
    EXPECT_EQ(PageScore::Of(ExpectedOn("piano"), FoundOn("piano")).dots.invented, 0);
}

TEST(Marks, OneBetweenTwoVoicesGoesToTheNearerOne)
{
    EXPECT_THAT(FoundOn("notes-voices").NotesText(), testing::HasSubstr(" -6/4^! 0/8 "));
}

TEST(Marks, AccentsOfBothHandsBetweenTheStavesEachGoToTheirNote)
{
    EXPECT_EQ(FoundOn("accents").NotesText(), ExpectedOn("accents").NotesText());
}

/// Between the staves, the flag of an accented chord reaches down to the accent of the lower hand.
TEST(Marks, AChordWithAnAccentLeavesTheOneBelowToTheOtherHand)
{
    // This item is given by its path, as the picture lies outside the folder of the test pages.
    const CRecogItem item{TEST_DATA "/recognition/accents-of-both-hands.tif"};
    const RecognizedScore page({{{"", {item}}}});
    for (const auto& staff : page.Part().GetStaves()) {
        int accents = 0;
        for (const CMeasure* measure : staff->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CDurationChunk* stem : event->CollectStems())
                    accents += static_cast<const CStemChunk*>(stem)->GetArticulations().accent != 0;
        // The count starts anew on each staff. An accent that went to the wrong hand would give
        // one staff more than four or leave the other with fewer, which a total over both would
        // hide.
        EXPECT_EQ(accents, 4);
    }
}

TEST(Marks, DynamicsAreFoundInThreeFontsAndSizesButNotInWords)
{
    for (const char* name : {"dynamics", "dynamics.coarse", "dynamics.fine", "dynamics-small", "dynamics-large"}) {
        PageReading found = FoundOn(name);
        // True for a symbol with a letter other than m, p and f: "tr" and "sf" are others, "mf"
        // and "pp" are not. The others are taken out before scoring, or they would count as
        // invented.
        const auto isOther = [](const std::string& symbol) { return symbol.find_first_not_of("mpf") != symbol.npos; };
        found.symbols.erase(std::remove_if(found.symbols.begin(), found.symbols.end(), isOther), found.symbols.end());
        const Tally dynamics = PageScore::Of(ExpectedOn(name), found).symbols;
        // Fixes the number on the page, so that the percentage below can't be met by a shortened
        // list of expected symbols.
        EXPECT_EQ(dynamics.expected, 42) << name;
        EXPECT_GE(dynamics.Percent(), 90) << name;
        EXPECT_EQ(dynamics.invented, 0) << name;
    }
    // The pattern has to match a whole symbol, so it forbids "p" or "mf" but allows a longer name
    // that merely contains such letters.
    for (const char* name : {"song", "key-changes.turn-blur"}) // the second has sharps before notes on ledger lines
        EXPECT_THAT(FoundOn(name).symbols, testing::Each(testing::Not(testing::MatchesRegex("[mpf]+")))) << name;
}

// Finds the p's of a page, rubs out their thin strokes and searches again. Half of them must still
// be found.
TEST(Marks, APIsReadWhoseBowlHasComeLoose)
{
    const auto findPianos = [](ToolkitImage page) {
        std::vector<CRect> found;
        RunPage(std::move(page), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
            const CLocMgr& marks = recognizer.Symbols().dynamics.p;
            found.clear();
            for (int i = 0; i < marks.GetCount(); ++i)
                found.push_back(marks.GetAt(i).rect);
        });
        return found;
    };
    // In pixels, measured down a column: a black run of 5 goes, one of 6 stays. So level hairlines
    // vanish, while stems and the thick sides of the bowls remain.
    constexpr int ThickestHairline = 5;
    const std::vector<CRect> whole = findPianos(TestPage("dynamics"));
    // With fewer marks the last check would say little: for three, 3 / 2 is 1, but for a single
    // one it would be 0 and hold for an empty page as well.
    ASSERT_GE(whole.size(), 3U);
    ToolkitImage worn = TestPage("dynamics");
    CRunLengthImage runs;
    // The runs are built before anything is erased and stay the guide for the erasing.
    runs.Rebuild(PageBitmapInfo::OfDib(worn.Header()));
    // Just the boxes of the found marks are worn, so the staves and the notes keep their thin
    // lines. The last argument of SetImageBits is true for white and false for ink.
    for (const CRect& mark : whole)
        for (int x = mark.left; x < mark.right; ++x)
            runs.ForEachBlackRunOfColumn(x, mark.top, mark.bottom, [&](const auto& run) {
                if (run.Length() <= ThickestHairline)
                    SetImageBits(worn, x, run.start, 1, run.Length(), true);
            });
    EXPECT_GE(findPianos(std::move(worn)).size(), whole.size() / 2); // the serifs have gone, too
}

/// Old print joins its letters, so that they look like an f and a p.
TEST(Marks, ATrillIsNoDynamicWhateverItsLettersLookLike)
{
    int trills = 0, dynamics = 0;
    RunPage(TestPage("trills"), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        StaffTable staves = recognizer.Staves();
        // A new set over the same image starts without the marks of the page, so any "fp" in it
        // must come from TakeDynamics. The staves are copied, as the set is given a table of its
        // own.
        CLocMgrSet set(recognizer.Image(), staves);
        set.SetUpStaffGeometry();
        set.engine = recognizer.Symbols().engine;
        std::vector<SpottedDynamic> misread;
        // Each trill is handed over as if its letters had been read as "fp", with its own box both
        // times.
        for (int i = 0; i < recognizer.Symbols().trills.GetCount(); ++i)
            misread.push_back(
                {recognizer.Symbols().trills.GetAt(i).rect, "fp", recognizer.Symbols().trills.GetAt(i).rect});
        TakeDynamics(set, misread);
        trills = int(misread.size());
        dynamics = set.dynamics.Find("fp")->GetCount();
    });
    // Shows that there were trills to reject. Without it, a page on which none was found would
    // pass.
    EXPECT_EQ(trills, 7);
    EXPECT_EQ(dynamics, 0);
}

/// A staccato beside it looks like the knob of the r.
TEST(Marks, WhereADigitWasReadForSureIsNoTrill)
{
    std::map<std::string, int> trills;
    RunPage(TestPage("trills"), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        const CLocMgrSet& page = recognizer.Symbols();
        trills.clear(); // by the pass before
        // There is one sign for each of the two characters of "5.": the exclamation mark makes the
        // digit sure and leaves the dot in doubt, two blanks leave both in doubt.
        for (const char* sure : {"! ", "  "})
            for (int i = 0; i < page.trills.GetCount(); ++i) {
                StaffTable staves = recognizer.Staves();
                // Each try gets a fresh set, so that a word or a trill of the last one can't
                // influence it. The text engine and the set live equally long, since the set just
                // holds a pointer.
                CLocMgrSet set(recognizer.Image(), staves);
                set.SetUpStaffGeometry();
                set.engine = page.engine;
                SymbolResult finger = Word(page.trills.GetAt(i).rect, "5.");
                finger.SureLetters = sure;
                ReadingOcr text({{finger}});
                set.textEngine = &text;
                // Adds 1 for a trill and 0 for none. The subscript also creates the entry when
                // nothing is found, which is why the expected map can list a 0.
                trills[sure] += !TrillTest(set).Run(RectToXYWH(finger.rect)).IsEmpty();
            }
    });
    EXPECT_EQ(trills, (std::map<std::string, int>{{"! ", 0}, {"  ", 7}}));
}

/// Its slur crosses a ledger line there, which looks like a t.
TEST(Marks, RightBelowASmallNoteIsNoTrill)
{
    std::map<bool, int> trills;
    RunPage(TestPage("trills"), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        const CLocMgrSet& page = recognizer.Symbols();
        trills.clear(); // by the pass before
        for (const bool hasNote : {false, true})
            for (int i = 0; i < page.trills.GetCount(); ++i) {
                StaffTable staves = recognizer.Staves();
                CLocMgrSet set(recognizer.Image(), staves);
                set.SetUpStaffGeometry();
                set.engine = page.engine;
                const CRect& trill = page.trills.GetAt(i).rect;
                // The small note is 15 pixels wide and 35 high, starts at the left edge of the
                // trill and ends 5 pixels above it. The try without it shows that the same trills
                // are otherwise accepted.
                if (hasNote)
                    set.graceNotes.AddGroup(0, {trill.left, trill.top - 40, trill.left + 15, trill.top - 5}, 140, true);
                trills[hasNote] += !TrillTest(set).Run(RectToXYWH(trill)).IsEmpty();
            }
    });
    EXPECT_EQ(trills, (std::map<bool, int>{{false, 7}, {true, 0}}));
}

// Gives the boxes of the trills from the last pass, in the order in which they are stored.
std::vector<CRect> TrillsOn(ToolkitImage page)
{
    std::vector<CRect> found;
    RunPage(std::move(page), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        const CLocMgr& trills = recognizer.Symbols().trills;
        found.clear(); // by the pass before
        for (int i = 0; i < trills.GetCount(); ++i)
            found.push_back(trills.GetAt(i).rect);
    });
    return found;
}

// The trills are located on the clean page first, so that ink can be put exactly on top of them.
TEST(Marks, TrillsAreFoundBelowFingersThatTouchThem)
{
    const std::vector<CRect> free = TrillsOn(TestPage("trills"));
    ToolkitImage fingered = TestPage("trills");
    for (const CRect& trill : free) {
        constexpr int Height = 26;
        // Blackens a block above the middle third of the trill whose lower edge meets the top of
        // its box. For a trill 30 pixels wide it covers columns 10 to 20.
        SetImageBits(fingered, trill.left + trill.Width() / 3, trill.top - Height, trill.Width() / 3, Height, false);
    }
    // Just the number is compared, as the boxes may change where the added ink touches them.
    EXPECT_EQ(TrillsOn(std::move(fingered)).size(), free.size());
}

// Holds what one run says about the fingerings: their values, to compare with another run, and
// places where ink would fill their shapes.
struct Fingers
{
    std::vector<int> values;
    std::vector<CRect> gaps; ///< in the rows of every third one, between its strokes
};

Fingers FingersOn(ToolkitImage page)
{
    Fingers found;
    RunPage(std::move(page), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        const CLocMgr& fingers = recognizer.Symbols().fingerings;
        found = {};
        for (int i = 0; i < fingers.GetCount(); ++i) {
            const CRect& digit = fingers.GetAt(i).rect;
            found.values.push_back(fingers.GetAt(i).value);
            // The test of i within the loop condition skips the rows of the digits between, so
            // fingers 0, 3, 6 and so on give gaps and the rest stay clean.
            for (int y = digit.top; i % 3 == 0 && y < digit.bottom; ++y) {
                // Starting at the right edge keeps the white before the first stroke from
                // counting. For a digit from 10 to 20 with runs 11 to 13 and 17 to 19, the first
                // run gives nothing and the second gives the gap 13 to 17.
                int end = digit.right;
                recognizer.Image().ForEachBlackRunOfRow(y, digit.left, digit.right, [&](const Run& run) {
                    if (run.start > end)
                        found.gaps.emplace_back(end, y, run.start, y + 1);
                    end = run.end;
                });
            }
        }
    });
    // The order of the fingerings may differ between a clean page and a worn one, so the values
    // are compared sorted. The gaps keep their order, since they are only drawn.
    std::sort(found.values.begin(), found.values.end());
    return found;
}

// Fills the gaps of every third finger with ink and expects the same values as before. The two
// fingers between stay clean, so good examples of the type remain on the page.
TEST(Marks, FingersWhoseBowlsAreFullOfInkAreReadByTheOthers)
{
    const Fingers clean = FingersOn(TestPage("fingered-small"));
    ToolkitImage worn = TestPage("fingered-small");
    for (const CRect& gap : clean.gaps)
        SetImageBits(worn, gap.left, gap.top, gap.Width(), 1, false);
    EXPECT_EQ(FingersOn(std::move(worn)).values, clean.values);
}

TEST(Marks, DynamicsAndTrillsMayTouchTheLinesOfAStaff)
{
    EXPECT_EQ(FoundOn("dynamics-crowded").SymbolsText(), "2 f\n1 mf\n1 p\n2 tr\n");
}

// A mordent with an additional turn must still count as inverted, and the other kind must stay
// apart from it. Both are bits in the marks of a stem, so one stem could add to both counts.
TEST(Marks, InvertedMordentsMayHaveOneTurnMore)
{
    int inverted = 0, others = 0;
    RunPage(TestPage("mordents-long"), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        inverted = others = 0;
        // StaffData(0) is asked for only when there is a staff. A pass without one leaves both
        // counts at 0.
        if (recognizer.Symbols().StaffCount() == 0)
            return;
        for (const CLocStem& stem : recognizer.Symbols().StaffData(0).stems) {
            inverted += (stem.marks & NoteMark::InvertedMordentAbove) != 0;
            others += (stem.marks & NoteMark::MordentAbove) != 0;
        }
    });
    EXPECT_EQ(inverted, 5);
    EXPECT_EQ(others, 1);
}

/// The tools of the palette that would make the signs of a staff; a bar ends with 0.
std::vector<uint32_t> SignsOf(const CStaff& staff, RecordTag tag)
{
    std::vector<uint32_t> signs;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks())
            if (chunk->tag == tag)
                signs.push_back(chunk->GetCommandId());
        // An empty bar gives its 0 as well, so the place of a sign tells its bar: one sign in the
        // second of two bars gives 0, the sign, 0. Whoever counts signs has to leave the zeros
        // out.
        signs.push_back(0);
    }
    return signs;
}

TEST(Marks, DynamicsBetweenCloseStavesComeIntoTheUpperOneAndAnSfLeavesTheLoudness)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("dynamics-close")}}}});
    for (const int staff : {0, 1, 2}) {
        std::vector<int> kinds;
        std::vector<int32_t> volumes;
        for (const CMeasure* measure : page.Part().GetStaff(staff)->GetMeasures())
            for (const auto& chunk : measure->GetChunks())
                if (chunk->tag == tags::Dynamic) {
                    // The tag has been checked, so the static cast needs no further test.
                    const auto& mark = static_cast<const CDynaSymbolChunk&>(*chunk);
                    kinds.push_back(mark.GetKind());
                    volumes.push_back(mark.GetVolume());
                }
        using Mark = CDynaSymbolChunk;
        // This has to be an ASSERT, since the lines below use the volumes at 0, 2 and 4 and need
        // six of them.
        ASSERT_THAT(kinds, testing::ElementsAre(Mark::F, Mark::Sf, Mark::P, Mark::Sf, Mark::Ff, Mark::Sf)) << staff;
        EXPECT_GT(volumes[0], volumes[2]);
        // Each pair has one volume: an sf behind an f keeps that of the f, one behind a p that of
        // the p. The line above rules out that all volumes are simply equal.
        EXPECT_THAT(volumes,
                    testing::ElementsAre(volumes[0], volumes[0], volumes[2], volumes[2], volumes[4], volumes[4]));
    }
}

TEST(Marks, SuddenDynamicsKeepTheirLettersAndHairpinsBehindDynamicsMakeNoWords)
{
    for (const char* const name : {"dynamics-sudden", "dynamics-sudden.finest"}) {
        const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile(name)}}}}).score);
        // The number alone doesn't tell these marks apart: "fz" and "sffz" both have 12, so the
        // letters must come through as well.
        EXPECT_THAT(words.expressions,
                    testing::ElementsAre("1.1 dynamic 12 fz", "1.2 dynamic 10", "1.3 dynamic 15 sfp",
                                         "1.4 dynamic 12 sffz", "2.1 dynamic 10", "2.2 dynamic 12 fz", "2.3 dynamic 7",
                                         "2.3 dynamic 10", "2.4 dynamic 5"))
            << name;
        EXPECT_THAT(words.texts, testing::IsEmpty()) << name;
    }
}

TEST(Marks, DynamicsThatNearlyTouchAreNoTextsAndAPOverABarlineIsNoRehearsalLetter)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("dynamics-touching")}}}});
    const WordListing words = WordListing::Of(page.score);
    EXPECT_EQ(words.expressions.size(), 9U);
    EXPECT_THAT(words.texts, testing::IsEmpty());
    // Looks at each bar of the first staff, since a p over a barline could be given to the bar on
    // either side.
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        EXPECT_EQ(measure->FindChunkByTag(tags::Rehearsal), nullptr);
}

TEST(Marks, AnFBehindABarlineIsNoFlag)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("forte-behind-barline.coarse")}}}});
    // A superset is enough here: the two dynamics must be there, and other expressions are left
    // open.
    EXPECT_THAT(WordListing::Of(page.score).expressions, testing::IsSupersetOf({"1.2 dynamic 8", "1.3 dynamic 8"}));
}

TEST(Marks, AnRBeforeAnFIsNoOtherLetter)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("dynamics-reinforced")}}}}).score);
    // Bars 1 and 3 share the number 11, but just the first keeps the letters "rf". A wrongly read
    // letter would show there even if the number were right.
    EXPECT_THAT(words.expressions,
                testing::ElementsAre("1.1 dynamic 11 rf", "1.2 dynamic 12 rfz", "1.3 dynamic 11", "1.4 dynamic 7",
                                     "1.5 dynamic 8", "1.5 dynamic 11 rf", "1.6 dynamic 12", "1.6 dynamic 11 rf",
                                     "1.7 dynamic 9", "1.8 dynamic 12 rfz"));
}

TEST(Marks, TheSOfOldFontsIsReadBeforeAnF)
{
    for (const char* const name : {"dynamics-worn", "dynamics-worn.thin-coarse"}) {
        const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile(name)}}}}).score);
        // Bar 3 has the one mark with another number, so reading an s before each f would fail as
        // well. Bar 7 has two marks, which must not be merged.
        EXPECT_THAT(words.expressions,
                    testing::ElementsAre("1.1 dynamic 11", "1.2 dynamic 11", "1.3 dynamic 8", "1.4 dynamic 11",
                                         "1.5 dynamic 11", "1.6 dynamic 11", "1.7 dynamic 11", "1.7 dynamic 11",
                                         "1.8 dynamic 11", "1.9 dynamic 11", "1.10 dynamic 11", "1.11 dynamic 11"))
            << name;
    }
}

TEST(Marks, WhatStandsBelowAPlayersStaffIsHisAlsoCloseAboveTheNextOne)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("ensemble")}}}});
    std::vector<size_t> dynamics, hairpins;
    for (const auto& staff : page.Part().GetStaves()) {
        const std::vector<uint32_t> signs = SignsOf(*staff, tags::Dynamic);
        // SignsOf closes each bar with a 0, so the zeros are subtracted to get the number of
        // dynamics.
        dynamics.push_back(signs.size() - std::count(signs.begin(), signs.end(), 0));
        hairpins.push_back(std::count_if(staff->GetSpanners().begin(), staff->GetSpanners().end(),
                                         [](const auto& spanner) { return spanner->tag == tags::Hairpin; }));
    }
    // The staves in turn belong to the players' upper and lower lines. A mark given to the next
    // staff would show as a number above 0 in the second or fourth place and one too few before
    // it.
    EXPECT_THAT(dynamics, testing::ElementsAre(8, 0, 8, 0));
    EXPECT_THAT(hairpins, testing::ElementsAre(2, 0, 2, 0));
    EXPECT_THAT(WordListing::Of(page.score).texts, testing::IsEmpty()); // "ffl" is what the text engine makes of fff
}

TEST(Marks, WordsBelowAStaffBelongToItAndNotToTheNextSystem)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("directions")}}}}).score);
    // Only these four are asked for, so the page may hold further expressions.
    EXPECT_THAT(words.expressions,
                testing::IsSupersetOf({"1.2 accelerando 9", "1.4 jump 5", "1.6 tempo 9", "1.12 jump 3"}));
}

TEST(Marks, WordsBelowAPlayersStaffAreHisAlsoWhereTheOtherHasHighNotes)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("duo")}}}}).score);
    // The texts must come in this order and nothing else may be among them, so a direction that
    // was understood, such as a crescendo, must not turn up again as plain text.
    EXPECT_THAT(words.texts, testing::ElementsAre("1.1 sempre legato", "2.5 pizz.", "2.7 dolce"));
    EXPECT_THAT(words.expressions, testing::UnorderedElementsAre("1.2 accelerando 9", "1.3 crescendo 1 cresc. molto",
                                                                 "1.4 tempo 9", "1.6 accelerando 9 poco rall."));
}

TEST(Marks, AJumpUnderTheFirstNoteOfABarIsDoneAtItsEnd)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("accents")}}}}).score);
    EXPECT_THAT(words.expressions, testing::ElementsAre("1.4 jump 5", "1.8 jump 3"));
}

TEST(Marks, JumpsAreFoundThatAWordBehindABarlineOrAnAccidentalComesCloseTo)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("jumps-close")}}}}).score);
    // Both lists are complete: the jumps must be freed from the words near them, and these words
    // must still be there as texts of their own.
    EXPECT_THAT(words.expressions, testing::ElementsAre("1.2 jump 5", "1.4 jump 8", "1.6 jump 3"));
    EXPECT_THAT(words.texts, testing::ElementsAre("1.2 leggiero", "1.3 marcato", "1.4 leggiero"));
}

TEST(Marks, LettersAndNumbersInFramesAboveASystemAreRehearsalMarksOfTheirBars)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("rehearsal")}}}});
    std::vector<std::string> marks;
    for (const auto& staff : page.Part().GetStaves())
        for (const CMeasure* measure : staff->GetMeasures())
            for (const auto& chunk : measure->GetChunks())
                if (const auto* mark = dynamic_cast<const CRehearsalChunk*>(chunk.get())) {
                    // The text is in UTF-32 and is narrowed character by character, which is
                    // enough for the plain letters and digits expected here.
                    const std::u32string& text = mark->GetTextData().GetLine(0);
                    marks.push_back(std::to_string(measure->GetIndex() + 1) + " " +
                                    std::string(text.begin(), text.end()));
                    // A mark belongs to the start of its bar. The absolute value also admits one
                    // that stands slightly before the barline, as long as it is less than a fifth
                    // of a bar away.
                    EXPECT_LT(std::abs(mark->GetPosition()), MeasureWidth / 5);
                }
    EXPECT_THAT(marks, testing::ElementsAre("2 A", "4 12", "5 I", "6 B", "7 130", "8 C1", "9 D", "10 E", "11 X", "13 F",
                                            "15 P", "17 M"));
}

TEST(Marks, ARehearsalLetterMayTouchTheDynamicOfItsBar)
{
    const WordListing words = WordListing::Of(RecognizedScore({{{"", {TestPageFile("rehearsal-at-dynamics")}}}}).score);
    EXPECT_THAT(words.texts, testing::ElementsAre("1.2 A", "1.4 B", "1.5 C", "1.6 D"));
    EXPECT_EQ(words.expressions.size(), 6U);
}

// Feeds letters at given columns to FindRehearsalLetters and joins the marks it makes, so that one
// string shows which were taken and in which order.
TEST(Marks, LettersInTheirOrderOverBarlinesAreRehearsalMarksWithoutFrames)
{
    const auto marksAmong = [](std::vector<std::pair<int, const char*>> letters) {
        DrawnPage page(1000, 400);
        StaffTable table;
        table.staves = {page.Staff(50, 950, 200)};
        CLocMgrSet set(page.Runs(), table);
        set.SetUpStaffGeometry();
        set.clefs.Add(0, {60, 190, 110, 300}, ClefCode::Treble);
        // The lines at 50, 300 and 600 are what the letters are measured against; the clef covers
        // columns 60 to 110.
        const BarlineTable barlines{{{50, 200, 53, 280}, {300, 200, 303, 280}, {600, 200, 603, 280}}};
        LineResult line;
        // Each letter gets a box 30 pixels wide around its middle, 28 pixels above the staff,
        // which begins at 200.
        for (const auto& [middle, text] : letters)
            line.push_back(Word({middle - 15, 140, middle + 15, 172}, text));
        ReadingOcr reader({line});
        set.textEngine = &reader;
        FindRehearsalLetters(set, barlines);
        std::string marks;
        for (int i = 0; i < set.rehearsalMarks.GetCount(); ++i)
            marks += set.rehearsalMarks.MarkAt(i).text.ToStdString();
        return marks;
    };
    // The first letter stands just behind the clef and the others on the barlines at 300 and 600.
    // The step from H to J leaves a letter out and is accepted.
    EXPECT_EQ(marksAmong({{130, "H"}, {301, "J"}, {601, "K"}}), "HJK");
    // The small c counts and comes out as a capital. The D at 450 is 150 pixels from the barlines
    // on both sides.
    EXPECT_EQ(marksAmong({{130, "B"}, {301, "c"}, {450, "D"}}), "BC") << "the last one is a chord";
    // The letters are in order, but stand 50 pixels behind the clef and 45 behind the barlines, so
    // their places alone rule them out.
    EXPECT_EQ(marksAmong({{160, "A"}, {345, "B"}, {645, "C"}}), "") << "chords over the first notes of their bars";
    // Both stand on barlines, but C comes before G in the alphabet, and then neither of them is
    // taken.
    EXPECT_EQ(marksAmong({{301, "G"}, {601, "C"}}), "");
}

TEST(Marks, ALetterAloneInATitleIsNoFinger)
{
    for (const auto& [before, behind] : {std::pair("Waltz", "Minor"), std::pair("in", "Minuet")}) {
        SCOPED_TRACE(before);
        DrawnPage page(1000, 600);
        StaffTable table;
        table.staves = {page.Staff(50, 950, 400)};
        CLocMgrSet set(page.Runs(), table);
        set.SetUpStaffGeometry();
        PageNetworks engine(page);
        set.engine = &engine;
        ReadingOcr reader({{Word({300, 100, 420, 130}, before), Word({435, 100, 455, 130}, "A"),
                            Word({470, 100, 600, 130}, behind)}});
        set.textEngine = &reader;
        // The first digit lies inside the box of the "A" in the title, the second one 50 pixels
        // above the staff at 400. Both are known as digits before AddFingerings has to choose
        // between them.
        for (const XYWHRect& digit : {XYWHRect{436, 101, 18, 28}, XYWHRect{500, 350, 14, 24}})
            ASSERT_TRUE(set.singleDigits.TakeKnown(digit, 1, 0, RectFromXYWH(digit)));
        AddFingerings(set);
        ASSERT_EQ(set.fingerings.GetCount(), 1);
        // The count alone could be right with the wrong digit, so the row tells that the one near
        // the staff was kept.
        EXPECT_EQ(set.fingerings.GetAt(0).rect.top, 350);
    }
}

// A digit inside a word that starts a line of lyrics must be refused, while the same digit left of
// that line is taken.
TEST(Marks, TheNumberOfAVerseIsNoFinger)
{
    DrawnPage page(1000, 600);
    StaffTable table;
    table.staves = {page.Staff(50, 950, 200)};
    CLocMgrSet set(page.Runs(), table);
    set.SetUpStaffGeometry();
    LineResult verse = {Word({300, 340, 330, 370}, "1.")};
    int left = 350;
    // Eight words in steps of 70 pixels run from 350 to 890, so the number stands at the head of a
    // long line of text.
    for (const char* word : {"Sah", "ein", "Knab'", "ein", "Rös", "-", "lein", "stehn"}) {
        verse.push_back(Word({left, 340, left + 50, 370}, word));
        left += 70;
    }
    ReadingOcr reader({verse});
    set.textEngine = &reader;
    // Column 302 lies within the box of "1.", which goes from 300 to 330, and 250 lies outside.
    // Both digits have the same size and row, so just the place can make the difference.
    for (const int x : {302, 250}) {
        const XYWHRect digit{x, 342, 14, 26};
        EXPECT_EQ(set.singleDigits.TakeKnown(digit, 1, 0, RectFromXYWH(digit)), x == 250);
    }
}

TEST(Marks, AHeavyLetterBeforeChordsOfTheSameTypeIsOneOfThem)
{
    for (const int stroke : {5, 8}) { // of the chords, in pixels
        DrawnPage page(1000, 400);
        StaffTable table;
        table.staves = {page.Staff(50, 950, 200)};
        ReadingOcr reader({{Word({115, 140, 145, 172}, "C"), Word({400, 140, 480, 172}, "Am7")}});
        // The C has a stroke 8 pixels thick. That of the chord is 5 or 8, which makes the C
        // heavier than the chord or equal to it.
        page.Fill({120, 140, 128, 172});
        page.Fill({420, 140, 420 + stroke, 172});
        CLocMgrSet set(page.Runs(), table);
        set.SetUpStaffGeometry();
        set.textEngine = &reader;
        set.clefs.Add(0, {60, 190, 110, 300}, ClefCode::Treble);
        FindRehearsalLetters(set, {{{50, 200, 53, 280}, {300, 200, 303, 280}}});
        // With equal strokes the C is taken for a chord and no mark is left; beside the thinner
        // chord it is a rehearsal mark.
        EXPECT_EQ(set.rehearsalMarks.GetCount(), stroke == 8 ? 0 : 1);
    }
}

TEST(Marks, ALetterWhereOtherLinesHaveTheirBarNumbersIsAMisreadOne)
{
    for (const char* const first : {"29", "x"}) {
        DrawnPage page(1000, 1000);
        StaffTable table;
        table.staves = {page.Staff(50, 950, 200), page.Staff(50, 950, 500), page.Staff(50, 950, 800)};
        CLocMgrSet set(page.Runs(), table);
        set.SetUpStaffGeometry();
        // The words start at column 40, at the left end of each staff and 60 pixels above it,
        // where a line may have the number of its first bar.
        const auto atStart = [](int top, const char* text) { return LineResult{Word({40, top, 70, top + 30}, text)}; };
        ReadingOcr reader({atStart(140, first), atStart(440, "B"), atStart(740, "C")});
        set.textEngine = &reader;
        FindRehearsalLetters(set, {{{50, 200, 53, 280}}, {{50, 500, 53, 580}}, {{50, 800, 53, 880}}});
        // With "29" over the first line, B and C stand where bar numbers belong, and both are
        // dropped. With "x" there is no number to suggest this, and both stay.
        EXPECT_EQ(set.rehearsalMarks.GetCount(), first[0] == 'x' ? 2 : 0);
    }
}

TEST(Marks, NotesWithANumberAreTheTempoFromTheirBarOn)
{
    const std::vector<std::string> free{"1: 4. 52", "2: 3. 42", "3: 4 126", "4: 4. 108", "5: 5. 66", "6: 3. 58"},
        besideLetters{"1: 4 48",  "2: 4 108", "3: 4 92",  "4: 4. 96", "5: 4 112",
                      "6: 4 168", "7: 5 144", "9: 3. 40", "11: 5 78", "12: 4. 89"};
    // The pairs hold references, so both lists must live as long as the cases.
    const std::pair<const char*, const std::vector<std::string>&> cases[] = {{"tempos", free},
                                                                             {"tempos.coarse", free},
                                                                             {"tempos-close", besideLetters},
                                                                             {"tempos-close.coarse", besideLetters}};
    for (const auto& [name, expected] : cases) {
        const RecognizedScore page(CRecogList{{{"", {TestPageFile(name)}}}});
        std::vector<std::string> marks;
        for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
            for (const auto& chunk : measure->GetChunks())
                if (const auto* mark = dynamic_cast<const CTempoMarkChunk*>(chunk.get())) {
                    // Builds the form of the lists above: "1: 4. 52" is bar 1, beat unit 4 with
                    // one dot, 52 beats per minute.
                    marks.push_back(std::to_string(measure->GetIndex() + 1) + ": " +
                                    std::to_string(mark->GetBeatUnit()) + std::string(mark->GetBeatDots(), '.') + " " +
                                    std::to_string(mark->GetBeatsPerMinute()));
                    EXPECT_EQ(mark->GetTime(), 0);
                }
        EXPECT_EQ(marks, expected) << name;
    }
}

TEST(Marks, TheBeatOfATempoIsAQuarterThoughItsStemLeansOverTheHead)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/leaning-tempo.tif"}}}}});
    std::vector<int> units;
    // FindChunkByTag gives a single chunk or null, so bars without a tempo add nothing to the
    // list.
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        if (const CMeasureChunk* mark = measure->FindChunkByTag(tags::TempoMark))
            units.push_back(static_cast<const CTempoMarkChunk*>(mark)->GetBeatUnit());
    // The half in the middle shows that a hollow head is still told from a filled one.
    EXPECT_THAT(units, testing::ElementsAre(duration::Quarter, duration::Half, duration::Quarter));
}

TEST(Marks, TheBeatOfATempoKeepsATinyDot)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/dotted-tempo.tif"}}}}});
    std::vector<int> dots;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        if (const CMeasureChunk* mark = measure->FindChunkByTag(tags::TempoMark))
            dots.push_back(static_cast<const CTempoMarkChunk*>(mark)->GetBeatDots());
    // There must be two tempos with one dot each. A lost dot would be a 0 here, a lost tempo a
    // shorter list.
    EXPECT_THAT(dots, testing::ElementsAre(1, 1));
}

TEST(Marks, TheDigitsOfATempoMayTouchEachOther)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/tempo-of-touching-digits.tif"}}}}});
    const CMeasure& first = *page.Part().GetStaff(0)->GetMeasures().front();
    const CMeasureChunk* const mark = first.FindChunkByTag(tags::TempoMark);
    // Stops before the pointer is used if the bar has no tempo at all.
    ASSERT_NE(mark, nullptr);
    EXPECT_EQ(static_cast<const CTempoMarkChunk*>(mark)->GetBeatsPerMinute(), 112);
}

/// On a page that has been turned straight, a stem of one pixel goes on in the next column.
TEST(Marks, TheBeatOfATempoMayHaveABrokenStem)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/tempo-with-broken-stem.tif"}}}}});
    const CMeasure& first = *page.Part().GetStaff(0)->GetMeasures().front();
    // Casting null gives null, so the check can wait until after the cast.
    const auto* const mark = static_cast<const CTempoMarkChunk*>(first.FindChunkByTag(tags::TempoMark));
    ASSERT_NE(mark, nullptr);
    EXPECT_EQ(mark->GetBeatUnit(), duration::Quarter);
    EXPECT_EQ(mark->GetBeatsPerMinute(), 76);
}

TEST(Marks, TheHooksOfEndingsMayLean)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/endings-with-leaning-hooks.tif"}}}}});
    std::vector<uint32_t> endings; // as bits, by the bars where they begin
    for (const auto& bar : page.Part().GetSystems())
        endings.push_back(bar->GetStartBarline()->GetStartingEndings());
    // The endings are bits: 1 stands for the first, beginning in the second bar, and 2 for the
    // second, beginning in the fourth. A 0 is a bar where none begins.
    EXPECT_THAT(endings, testing::ElementsAre(0, 1, 0, 2));
}

TEST(Marks, ACodaIsReadThoughTheNameOfAChordStandsAtItsCorner)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/coda-at-chord.tif"}}}}});
    std::vector<int> codas; // by the bars before them
    for (const auto& bar : page.Part().GetSystems())
        for (const auto& jump : bar->GetEndBarline()->GetJumps())
            if (jump->GetKind() == CJumpChunk::Coda)
                codas.push_back(bar->GetIndex() + 1);
    EXPECT_THAT(codas, testing::ElementsAre(4, 6));
}

/// An ending goes over the line's end, too.
TEST(Marks, JumpsAboveChordsAndEndingsBelongToTheSystemBelowThem)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/jumps-above-endings.tif"}}}}});
    EXPECT_THAT(WordListing::Of(page.score).expressions,
                testing::UnorderedElementsAre("1.3 jump 5", "1.3 jump 6", "1.5 jump 9", "1.12 jump 2", "1.12 jump 8"));
    std::vector<int> closed;
    // Asks the barline at the end of the bar, so the list names the last bar of each ending.
    for (const auto& bar : page.Part().GetSystems())
        if (bar->GetEndBarline()->ClosesEnding())
            closed.push_back(bar->GetIndex() + 1);
    EXPECT_THAT(closed, testing::ElementsAre(6, 8, 11, 12));
}

TEST(Marks, TheArchAndTheBarOfAnEAreNoEqualsSign)
{
    const CRecogItem page{TEST_DATA "/recognition/worn-tempo.tif"};
    EXPECT_THAT(WordListing::Of(RecognizedScore({{{"", {page}}}}).score).texts, testing::ElementsAre("1.2 Meno mosso"));
}

TEST(Marks, AWordThatTouchesTheNoteOfATempoStaysAndALetterInItsFrameIsNotCovered)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/tempo-at-word.tif"}}}}});
    EXPECT_THAT(WordListing::Of(page.score).texts, testing::UnorderedElementsAre("1.1 Medium swing", "1.1 A"));
    const CMeasure& bar = *page.Part().GetStaff(0)->GetMeasures().front();
    const auto* tempo = static_cast<const CTempoMarkChunk*>(bar.FindChunkByTag(tags::TempoMark));
    const auto* letter = static_cast<const CRehearsalChunk*>(bar.FindChunkByTag(tags::Rehearsal));
    // Both are needed below. The casts above did not touch what they point to, so null can still
    // be caught here.
    ASSERT_TRUE(tempo != nullptr && letter != nullptr);
    EXPECT_EQ(tempo->GetTime(), 0);
    // Both marks are in the first bar, so their heights must keep them apart: the tempo gets the
    // greater pitch.
    EXPECT_GT(tempo->GetPitch(), letter->GetPitch());
}

TEST(Marks, ATempoInBracketsBelongsToTheNoteOfTheWordBeforeIt)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/tempo-in-brackets.tif"}}}}});
    const CMeasureChunk* tempo = page.Part().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::TempoMark);
    ASSERT_NE(tempo, nullptr) << "it stands over the second bar";
    EXPECT_EQ(tempo->GetTime(), 0);
}

TEST(Marks, WedgesAreStaccatosAndNoFingersAndNeitherAreTheNumbersOfEndings)
{
    for (const char* file : {"/recognition/wedges-and-fingers.tif", "/recognition/leaning-wedges.tif"}) {
        const RecognizedScore page({{{"", {CRecogItem{CString(std::string(TEST_DATA) + file)}}}}});
        std::string staccatos;
        for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems()) {
                    // The sign tells the side of the note: a negative one is written as ^, a
                    // positive one as v and 0 as a dot for a stem without a staccato.
                    const int side = stem->GetArticulations().staccato;
                    staccatos += side < 0 ? '^' : side > 0 ? 'v' : '.';
                }
            staccatos += ' ';
        }
        // There is one character for a stem and a blank behind each bar. In the sixth bar two
        // stems have a mark and the third has none; the seventh has just three stems.
        EXPECT_EQ(staccatos, "v^^^ .... vvvv .... .... ^^. ... .... ") << file;
        // Wedges must not turn up among these digits, and neither may the numbers of the endings.
        EXPECT_THAT(WordListing::Of(page.score).texts,
                    testing::ElementsAre("1.2 1", "1.2 2", "1.2 3", "1.2 4", "1.4 1", "1.4 2", "1.4 1", "1.4 5",
                                         "1.5 3", "1.5 2", "1.5 1", "1.5 2", "1.8 3", "1.8 5", "1.8 1", "1.8 4"))
            << file;
    }
}

TEST(Marks, AWedgeHasItsWholeHeightAndADotHasNot)
{
    std::string shapes;
    RunPage(TestPage("../recognition/wedges-and-fingers"), [&](const char*, const CPageRecognizer& page, auto&) {
        shapes.clear();
        for (const auto& staff : page.Symbols().EachStaff())
            for (const CLocStem& stem : staff->stems)
                for (const std::uint32_t mark : {NoteMark::StaccatoAbove, NoteMark::StaccatoBelow})
                    if (stem.marks & mark)
                        shapes += IsWedge(stem.markRects[MarkIndex(mark)]) ? 'v' : '.';
    });
    EXPECT_EQ(shapes, ".v.vvvvv.v");
}

TEST(Marks, CommasAreBreathMarksAndNoDotsAndTurnsAreFoundAboveTheirNotes)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/breaths-and-turns.tif"}}}}});
    std::string found;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures()) {
        // A multimap keeps signs that share a position, and puts commas and stems in their order
        // across the bar although they are gathered in two loops.
        std::multimap<int, char> signs; // by their positions
        for (const auto& chunk : measure->GetChunks())
            if (chunk->tag == tags::Breath)
                signs.emplace(chunk->GetPosition(), ',');
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CStemChunk* stem : event->CollectStems())
                signs.emplace(event->GetPosition(), stem->GetArticulations().turn != 0 ? 't'
                                                    : stem->GetDots() != 0             ? 'd'
                                                                                       : '.');
        for (const auto& [position, sign] : signs)
            found += sign;
        found += ' ';
    }
    // The first bar reads as three plain notes, a comma and one more note. A t wins over a d, so a
    // dotted note with a turn shows just its turn.
    EXPECT_EQ(found, "...,. tt.t ...,., .... ...,. td.t. t. ..,.... ");
}

TEST(Marks, CommasAreKnownThoughTheyAreShortOrCrossALineThatLeans)
{
    for (const char* file : {"short-breaths", "breaths-on-turned-page"}) {
        const RecognizedScore page({{{"", {TestPageFile(std::string("../recognition/") + file)}}}});
        std::string counts;
        // Writes the number of breaths of each bar as one digit, so the third of the four bars has
        // two.
        for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
            counts += std::to_string(std::count_if(measure->GetChunks().begin(), measure->GetChunks().end(),
                                                   [](const auto& chunk) { return chunk->tag == tags::Breath; }));
        EXPECT_EQ(counts, "1121") << file;
    }
}

TEST(Marks, HyphensAndDotsOfSyllablesAreNoMarksAndThoseBetweenStavesBelongToOneNote)
{
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/marks-and-syllables.tif"}}}}});
    std::string marks[3]; // by the staves
    for (int staff = 0; staff < 3; ++staff)
        for (const CMeasure* measure : page.Part().GetStaff(staff)->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems()) {
                    const StemArticulations& found = stem->GetArticulations();
                    // A string built from a count and a character is empty for false and has one
                    // character for true. So a stem adds one sign for each mark it has, and
                    // nothing if it has none.
                    marks[staff] += std::string(found.tenuto != 0, '-') + std::string(found.staccato != 0, '.') +
                                    std::string(found.strongAccent != 0, '^');
                }
    // A mark between two staves that was given to both would lengthen one of these strings.
    EXPECT_THAT(marks, testing::ElementsAre("", "----.-...", "^^^"));
}

TEST(Marks, PedalMarksAndArpeggiosComeIntoTheScore)
{
    ProgramSettings().SetBool(app_setting::RecognizePedals, true);
    // The guard also runs when a failed ASSERT leaves the test early, so later tests find pedals
    // switched off.
    const auto restore = qScopeGuard([] { ProgramSettings().SetBool(app_setting::RecognizePedals, false); });
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("marks")}}}});
    std::vector<uint32_t> pedals;
    // Four bars have a pedal pressed and released, each closed by its 0. The resize then adds 13
    // zeros for bars without pedal marks, which makes 17 bars in 4 * 3 + 13 = 25 entries.
    for (int bar = 0; bar < 4; ++bar)
        pedals.insert(pedals.end(), {commands::PalettePedalDown, commands::PalettePedalUp, 0});
    pedals.resize(pedals.size() + 13);
    EXPECT_EQ(SignsOf(*page.Part().GetStaff(1), tags::Pedal), pedals);

    std::vector<int> arpeggioBars;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            if (event->GetArpeggio() != nullptr)
                arpeggioBars.push_back(measure->GetSystem().GetIndex());
    // Indices count from 0, so both arpeggios belong to the ninth bar.
    EXPECT_THAT(arpeggioBars, testing::ElementsAre(8, 8));
}

/// The knobs of rests below an upper voice, the steep ends of slurs, and a barline before a "pp".
TEST(Marks, PartsOfOtherSignsAreNoDotsAndNoLettersOfDynamics)
{
    const CRecogItem item{TEST_DATA "/recognition/signs-that-look-like-others.tif"};
    const RecognizedScore page({{{"", {item}}}});
    EXPECT_THAT(
        WordListing::Of(page.score).expressions,
        testing::ElementsAre("1.1 dynamic 5", "1.8 dynamic 8", "1.11 dynamic 5", "1.11 dynamic 4", "1.16 dynamic 4"));
    std::vector<int> barsWithDots;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CStemChunk* stem : event->CollectStems())
                if (stem->GetArticulations().staccato != 0)
                    barsWithDots.push_back(measure->GetIndex() + 1);
    // A bar is listed once for each stem with a staccato: one in bar 14 and six in bar 15. A knob
    // of a rest read as a dot would add an entry.
    EXPECT_THAT(barsWithDots, testing::ElementsAre(14, 15, 15, 15, 15, 15, 15));
}

TEST(Marks, ASlurWithItsHeadsIsNoWord)
{
    const CRecogItem item{TEST_DATA "/recognition/slur-like-letters.tif"};
    EXPECT_THAT(WordListing::Of(RecognizedScore({{{"", {item}}}}).score).texts, testing::IsEmpty());
}

TEST(Marks, RestsComeIntoTheScoreWithTheirDotsAndFermatas)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("marks")}}}});
    std::string rests;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            if (const auto* rest = dynamic_cast<const CRestChunk*>(event->CollectVoices().at(0)))
                rests += std::to_string(rest->GetDurationCode()) + std::string(rest->GetDots(), '.') +
                         (rest->GetFermata() < 0 ? "^ " : " ");
    // A rest is written as its duration code, its dots and a ^ for a fermata above. The dot of the
    // first 7 is optional, so the test passes with or without it.
    EXPECT_THAT(rests, testing::MatchesRegex("2 3 4 5 6 7\\.? 7 3\\. 5\\. 6 4\\.\\^ 5 "));
}

/// One staff whose lines lie at 100, 120 ... 180, and a note on the topmost one.
class DrawnMarks : public testing::Test
{
protected:
    DrawnMarks()
    {
        // The staff has to be in the table before SetUpStaffGeometry works out the lines from it.
        table.staves = {page.Staff(50, 950, 100)};
        set.SetUpStaffGeometry();
    }

    /// Bends over the columns around 500, with its top at a row.
    void Arch(int top, int rise = 25, int reach = 40)
    {
        // Draws a parabola column by column. Arch(40) has its top at row 40 in column 500 and
        // falls to 65 at columns 460 and 540, where it is 4 + 25 * 40 / 250 = 8 pixels thick
        // instead of 4.
        for (int x = -reach; x <= reach; ++x)
            page.Fill({CPoint(500 + x, top + rise * x * x / (reach * reach)), CSize(1, 4 + rise * std::abs(x) / 250)});
    }

    std::uint32_t Fermatas()
    {
        // Called for its effect and not for its result: the set was made while the page was blank,
        // and the runs it looks at must take in what has been drawn since.
        page.Runs();
        MarkRects rects;
        return FindFermatas(set.StaffData(0).context, {487, 91, 513, 110}, rects);
    }

    // The order of these members matters: the set is built from the page and the table, so both
    // must exist before it.
    DrawnPage page{1003, 400};
    StaffTable table;
    CLocMgrSet set{page.Runs(), table};
};

TEST_F(DrawnMarks, AFermataHasADotUnderItsArchAndAShortSlurHasAHead)
{
    Arch(40);
    page.Fill({496, 55, 505, 64});
    EXPECT_EQ(Fermatas(), NoteMark::FermataAbove);
    // The head covers the dot at rows 55 to 64, and the same arch is then a slur that ends nowhere
    // near a fermata.
    page.Head({500, 62});
    EXPECT_EQ(Fermatas(), 0U);
}

TEST_F(DrawnMarks, TheRimOfAHeadCloseOverAnArchIsNotTheDotOfItsFermata)
{
    // This arch is upside down: its lowest point is row 221 in the middle, and its ends rise to
    // 196, just below the head.
    for (int x = -30; x <= 30; ++x)
        page.Fill({CPoint(500 + x, 221 - 25 * x * x / 900), CSize(1, 4)});
    page.Fill({496, 202, 505, 211});
    page.Head({500, 183});
    page.Runs();
    MarkRects rects;
    // The head has its own box here, so the finder is called directly and not through Fermatas.
    EXPECT_EQ(FindFermatas(set.StaffData(0).context, {487, 173, 513, 190}, rects), NoteMark::FermataBelow);
}

TEST_F(DrawnMarks, AFingerBesideAHeadIsNoDot)
{
    for (const int x : {300, 500}) {
        CLocStem stem = CLocStem::At({x + 23, 90, x + 26, 150});
        CLocNote note = CLocNote::In({{x, 140, x + 26, 160}, false, 132}, true);
        // The dot is noted both in the note and in its stem, and its box starts 40 pixels right of
        // the head's left edge: at 340 for the first note and at 540 for the second.
        note.dots = stem.dots = 1, note.dotsRect = {x + 40, 145, x + 49, 154};
        stem.AddNote(note);
        set.StaffData(0).stems.push_back(stem);
    }
    // Covers the first dot, which reaches from 340 to 349 and from row 145 to 154, and is far from
    // the second. So just the first stem may lose its dot.
    set.fingerings.AddRect(0, {339, 143, 352, 166});
    DropDotsInFingerings(set);
    EXPECT_EQ(set.StaffData(0).stems[0].dots, 0);
    EXPECT_EQ(set.StaffData(0).stems[1].dots, 1);
}

TEST_F(DrawnMarks, AFingerIsNoRest)
{
    set.rests.AddRest(0, {300, 60, 316, 94}, RestKind::Eighth);
    set.rests.AddRest(0, {400, 60, 416, 94}, RestKind::Eighth);
    // Lies wholly inside the first rest but ends 11 rows above its foot, so an overlap of boxes
    // that aren't equal must be enough to drop the rest.
    set.fingerings.AddRect(0, {301, 61, 315, 83});
    DropRestsOnFingerings(set);
    ASSERT_EQ(set.rests.GetCount(), 1);
    EXPECT_EQ(set.rests.GetAt(0).rect.left, 400);
}

/// Such as that of a held chord, while the rest of another voice stands there.
TEST_F(DrawnMarks, AFermataBetweenTwoNotesHoldsTheFirstOne)
{
    Arch(40);
    page.Fill({496, 55, 505, 64});
    page.Runs();
    // The arch spans columns 460 to 540. The heads beside it lie at 400 to 426 and 600 to 626, so
    // none is under it, and the earlier of the two has to take the fermata.
    for (const int x : {300, 400, 600}) {
        CLocStem stem = CLocStem::At({x + 23, 90, x + 26, 150});
        stem.AddNote(CLocNote::In({{x, 140, x + 26, 160}, false, 132}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).stems.push_back(stem);
    }
    FindLateFermatas(set);
    std::vector<int> held;
    for (const CLocStem& stem : set.StaffData(0).stems)
        if (stem.marks == NoteMark::FermataAbove)
            held.push_back(stem.notesRect.left);
    EXPECT_THAT(held, testing::ElementsAre(400));
}

TEST_F(DrawnMarks, ASmallArchIsACurlOfAnotherSign)
{
    // The arch is 35 columns wide, against 81 in the tests where a fermata is found, although it
    // has a dot below it too.
    Arch(45, 20, 17);
    page.Fill({497, 57, 503, 63});
    EXPECT_EQ(Fermatas(), 0U);
}

TEST_F(DrawnMarks, AFlatArchOverDotsIsTheSlurOfDetachedNotes)
{
    // The arch keeps the usual width but rises by 14 instead of 25, and has three dots under it
    // instead of one.
    Arch(50, 14);
    for (const int x : {465, 500, 535})
        page.Fill({x - 4, 74, x + 5, 83});
    EXPECT_EQ(Fermatas(), 0U);
}

TEST_F(DrawnMarks, AStemThatCrossesRaggedLinesIsNoArpeggio)
{
    const auto drawStroke = [&](int left, bool isWave) {
        for (int y = 60; y < 220; ++y) {
            // Runs from 0 halfway between two lines up to 10 on a line, over a period of 20 rows.
            // The wave sways sideways by this amount, while the straight stroke grows from 4 to 13
            // pixels within four rows of a line.
            const int phase = std::abs(y % 20 - 10); // 10 on the lines
            const int shift = isWave ? phase : 0, swelling = !isWave && phase > 5 ? 9 : 0;
            page.Fill({left + shift, y, left + shift + 4 + swelling, y + 1});
        }
    };
    drawStroke(300, true);
    drawStroke(600, false);
    page.Runs();
    FindArpeggios(set);
    ASSERT_EQ(set.arpeggios.Rects().size(), 1U);
    // Both strokes have the same height, so the one arpeggio must be the wave at 300 and not the
    // stem at 600.
    EXPECT_LT(set.arpeggios.Rects()[0].right, 400);
}

TEST_F(DrawnMarks, TheFlatPartOfASlurIsNoTenuto)
{
    const auto tenutos = [&] {
        page.Runs();
        MarkRects rects;
        return FindTenutos(set.StaffData(0).context, {487, 91, 513, 110}, rects);
    };
    // A level bar of 28 by 4 pixels above the head counts as a tenuto. The shapes below keep it
    // and add a bend at its right end.
    page.Fill({486, 74, 514, 78});
    EXPECT_EQ(tenutos(), NoteMark::TenutoAbove);
    // The first bend is short and steep, falling 49 / 6 = 8 rows over 8 columns; the second is
    // long and gentle, falling 42 rows over 66 columns.
    for (const auto& [end, bend] : {std::pair(522, 6), {580, 100}}) {
        // Clears the last bend but keeps the bar left of column 514 and the top line of the staff
        // at row 100.
        page.Erase({514, 60, 600, 99});
        for (int x = 514; x < end; ++x)
            page.Fill({CPoint(x, 74 + (x - 514) * (x - 514) / bend), CSize(1, 4)});
        EXPECT_EQ(tenutos(), 0U) << "up to column " << end;
    }
    page.Erase({480, 60, 600, 99});
    Arch(74, 6, 16); // a whole tie
    EXPECT_EQ(tenutos(), 0U);
}

TEST_F(DrawnMarks, ATrillThatWasReadAsAWordReachesToTheEndOfItsWaveButNotOfATie)
{
    // The letters fill columns 430 to 470, and the word box given to the test goes on to 550.
    constexpr int Space = 20, EndOfLetters = 470, EndOfWord = 550;
    const auto endOfTrill = [&] {
        page.Runs();
        return TrillTest(set).WithoutNeighbours({430, 50, EndOfWord, 80}, Space).right;
    };
    page.Fill({430, 50, EndOfLetters, 80});
    // A wave that sways by 10 rows, joined to the letters and reaching to the end of the box, so
    // nothing may be cut off.
    for (int x = EndOfLetters; x < EndOfWord; ++x)
        page.Fill({CPoint(x, 60 + std::abs(x % 20 - 10)), CSize(1, 4)});
    EXPECT_EQ(endOfTrill(), EndOfWord);
    page.Erase({EndOfLetters, 50, EndOfWord, 90});
    Arch(60, 10, 26);
    // The tie lies at columns 474 to 526. The trill must end before 550 - 40 = 510, so the box has
    // to be cut back and not merely trimmed to the end of the tie.
    EXPECT_LT(endOfTrill(), EndOfWord - 2 * Space);
}

TEST_F(DrawnMarks, TheRimOfAHeadBelowALedgerLineIsNoDotUnderATenuto)
{
    // The spot is 5 rows high. At 84 it ends two rows above the head, whose box begins at 91, and
    // is a dot; at 90 it runs into the head. Then the tenuto isn't reported either, as the two
    // marks are sought as a pair.
    for (const auto& [top, expected] :
         {std::pair(84, NoteMark::TenutoAbove | NoteMark::StaccatoAbove), {90, std::uint32_t(0)}}) {
        page.Erase({480, 60, 520, 99});
        page.Fill({486, 74, 514, 78});
        page.Fill({496, top, 504, top + 5});
        page.Runs();
        MarkRects rects;
        EXPECT_EQ(FindPortatos(set.StaffData(0).context, {487, 91, 513, 110}, 0, rects), expected);
    }
}

/// The strokes of a thin one meet only at a corner. In heavy print the lower one ends in the slur below it.
TEST_F(DrawnMarks, AccentsAreFoundThoughTheirStrokesPartAtTheTipOrTouchASlur)
{
    const auto accents = [&] {
        page.Runs();
        MarkRects rects;
        return FindAccents(set.StaffData(0).context, {487, 91, 513, 110}, rects);
    };
    const auto drawStrokes = [&](int thickness, int gap) {
        for (int x = 0; x < 32; ++x) {
            // The strokes part by one row each in every four columns: the rise is 0 at the tip in
            // column 516 and (31 + 3) / 4 = 8 at the open end in column 485.
            const int rise = (x + 3) / 4;
            page.Fill({CPoint(516 - x, 60 - rise - gap), CSize(1, thickness)});
            page.Fill({CPoint(516 - x, 60 + rise), CSize(1, thickness)});
        }
    };
    // At the tip the strokes take rows 59 to 60 and 60 to 61 and share one row. In the next column
    // they take 58 to 59 and 61 to 62, with a white row between them.
    drawStrokes(2, 1);
    EXPECT_EQ(accents(), NoteMark::AccentAbove);

    page.Erase({480, 40, 520, 80});
    drawStrokes(5, 0);
    // In column 485 the lower stroke covers rows 68 to 72 and the slur starts at row 72, so the
    // two are one piece of ink.
    for (int x = 440; x < 560; ++x)
        page.Fill({CPoint(x, 72 + (x - 480) * (x - 480) / 500), CSize(1, 5)});
    EXPECT_EQ(accents(), NoteMark::AccentAbove);
}

TEST_F(DrawnMarks, TheRaggedEdgeOfAStemIsNoLetterBehindAMark)
{
    const CRect mark(500, 220, 540, 260);
    const auto hasLetter = [&] {
        page.Runs();
        return HasLetterBehind(set.StaffData(0).context, mark);
    };
    // Stands 5 pixels behind the mark and within its rows, so it passes for a letter.
    page.Fill({545, 230, 549, 260});
    EXPECT_TRUE(hasLetter());
    // A longer stroke through the same place makes one piece from row 225 to 300. It goes 40 rows
    // below the mark, as a stem does, and the first stroke is now just a bulge on it.
    page.Fill({546, 225, 548, 300});
    EXPECT_FALSE(hasLetter());
}

TEST_F(DrawnMarks, TheHookOfAPedalLineIsNoDigit)
{
    trevakin::Trevakin engine;
    engine.LoadNets();
    set.engine = &engine;
    for (const int height : {20, 23, 26, 29})
        for (const int x : {500, 687}) {
            const CRect hook(x, 250, x + 3, 250 + height);
            page.Erase({400, 200, 800, 300});
            page.Fill(hook);
            page.Fill({500, hook.bottom - 3, 690, hook.bottom});
            // The engine has its own picture of the page, so it has to be made again after each
            // drawing, before the digit is tried.
            engine.SetPageImage(std::make_shared<trevakin::Image>(MakePageInkImage(page.Runs())));
            EXPECT_FALSE(set.singleDigits.TryAdd(RectToXYWH(hook), 0)) << height << " high at " << x;
        }
}

} // namespace
} // namespace vx
