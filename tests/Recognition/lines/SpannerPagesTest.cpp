// Ties, slurs, hairpins, endings and tuplets from engraved pages to the finished score and its sound.

#include "Framework/GuiTest.h"
#include "MIDI/MidiListing.h"
#include "Recognition/RecognizedScore.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/PlayOrder.h"
#include "Score/ProgramSettings.h"
#include "Score/System.h"
#include "SpannerReading.h"

#include <QScopeGuard>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The suffix in how goes only into the name of the image. A degraded picture such as
// "solo.turn-blur.tif" is therefore measured against the same expected spanners as the plain
// "solo".
SpannerScore ScoreOfPage(const std::string& name, const std::string& how = {})
{
    const std::string path = TEST_DATA "/pages/spanners/" + name;
    return SpannerScore::Of(ExpectedSpanners(path), RecognizedSpanners(path + how + ".tif"));
}

CMidiPart& MidiOf(RecognizedScore& result)
{
    // The score has to be attached before the part is fetched, since play order and track events
    // are both read from that part.
    result.document.GetMidi().AttachScore(&result.score);
    return *result.document.GetMidi().GetPart(0);
}

/// From the start of each note to that of the next one, in twelfths of a quarter.
std::vector<int> RhythmOf(RecognizedScore& result)
{
    CMidiPart& part = MidiOf(result);
    const double quarter = part.GetMidi().GetDivision();
    std::vector<int> steps;
    // Stays empty until the first note has been met. The exchange then returns no earlier time, so
    // that note adds no step, and n notes give n - 1 steps. With 480 ticks to a quarter, a
    // distance of 160 gives 12 * 160 / 480 = 4, an eighth of a triplet.
    std::optional<int32_t> last;
    for (CMidiTrackEvent* event : part.GetTrack(1)->CollectEvents())
        if (const CMidiNote* note = AsNote(event); note != nullptr && !note->IsDependent())
            if (const auto before = std::exchange(last, note->GetAbsoluteTime()))
                steps.push_back(int(std::lround(12 * (*last - *before) / quarter)));
    return steps;
}

class SmallSpannerPage : public GuiTest, public testing::WithParamInterface<const char*>
{};

TEST_P(SmallSpannerPage, IsReadWithoutAMistake) { EXPECT_EQ(ScoreOfPage(GetParam()).mistakes, ""); }

INSTANTIATE_TEST_SUITE_P(Pages, SmallSpannerPage,
                         testing::Values("tie-over-line-end", "tied-chord", "ties-long", "ties-ledger",
                                         "endings-joined", "slur-over-beam", "slur-through-lines", "nested-slurs",
                                         "slur-under-tie", "fingerings", "shared-number", "portato", "letters",
                                         "spanners-over-line-end", "slur-ends", "slur-over-pedal", "natural-at-half",
                                         "arpeggiated-half", "rest-at-beam", "slurs-between-hands",
                                         "slurs-under-shared-beams", "hairpins-short", "triplet-nearer-other-hand",
                                         "triplets-side-by-side", "ties-of-voices", "runs", "ties-apart",
                                         "ties-over-other-hand"));

using RecognizedSpanner = GuiTest;

TEST_F(RecognizedSpanner, EndingsPlayInTheirOrder)
{
    // The numbers are indices of bars in the order they sound. In "repeat", bar 2 is the first
    // ending and bar 3 replaces it the second time; in "endings-open", bar 2 is played three times
    // before bar 3 follows.
    const std::pair<const char*, std::vector<int>> pages[] = {
        {"repeat", {0, 1, 2, 0, 1, 3, 4}}, {"endings-open", {0, 1, 2, 1, 2, 1, 2, 1, 3, 4, 5}}}; // "1.-3."
    for (const auto& [name, expected] : pages) {
        RecognizedScore result({{{"", {TestPageFile(std::string("spanners/") + name)}}}});
        const std::unique_ptr<PlayOrder> order = MidiOf(result).CreatePlayOrder(false);
        std::vector<int> bars;
        for (int i = 0; i < order->GetCount(); ++i)
            bars.push_back(order->MidiSystemAt(i)->GetIndex());
        EXPECT_EQ(bars, expected) << name;
        // The last bar played must lie outside the endings, so an ending that runs on to the end
        // of the piece fails here even if the play order is right.
        EXPECT_FALSE(result.Part().GetSystem(int(expected.back()))->IsUnderEnding()) << name;
    }
}

TEST_F(RecognizedSpanner, TupletsPlayWithTheirDurations)
{
    ProgramSettings().SetBool(app_setting::OnlyTriplets, false);
    // Puts the setting back to true however the test is left, so that tests run later in this
    // process do not read other tuplets than triplets by accident.
    const auto restore = qScopeGuard([] { ProgramSettings().SetBool(app_setting::OnlyTriplets, true); });
    RecognizedScore result({{{"", {TestPageFile("spanners/tuplets")}}}});

    EXPECT_EQ(
        SpannerScore::Of(ExpectedSpanners(TEST_DATA "/pages/spanners/tuplets"), SpannersOf(result.score)).mistakes, "");
    // Each row adds up to 48 twelfths, which is four quarters. The 12 in the last row is a step of
    // 8 lengthened by a rest of 4, because only the starts of notes are measured.
    EXPECT_THAT(RhythmOf(result), testing::ElementsAreArray({8, 8, 8,  4, 4, 4, 4, 4, 4,       // a bracket, two beams
                                                             8, 4, 2,  2, 2, 2, 2, 2, 8, 8, 8, // a sextuplet, a slur
                                                             8, 8, 12, 4, 4, 4, 4, 4}));       // a bare number, a rest
}

TEST_F(RecognizedSpanner, TupletsStandAtTheirNotes)
{
    const RecognizedScore result({{{"", {TestPageFile("spanners/tuplets")}}}});
    for (const auto& spanner : result.Part().GetStaff(0)->GetSpanners()) {
        if (spanner->tag != tags::Tuplet || spanner->IsHidden())
            continue;
        const auto& tuplet = static_cast<const CTupletChunkData&>(*spanner);
        // If a tuplet covers no chord this value stays, and the upper limit below fails instead of
        // passing unnoticed.
        int32_t distance = INT32_MAX;
        // Heights grow upwards here, so the difference is turned round for a tuplet below its
        // notes. The smallest one counts: it is positive only if the start of the tuplet clears
        // every chord it covers.
        for (const CDurationChunk* chord : tuplet.GetCovered())
            distance = std::min(distance, tuplet.IsBelow() ? chord->GetBottom() - tuplet.GetStartHeight()
                                                           : tuplet.GetStartHeight() - chord->GetTop());
        EXPECT_GT(distance, 0);
        EXPECT_LT(distance, 4 * HeightOfStep);
    }
    EXPECT_EQ(std::pair(result.summary.bracketedTuplets, result.summary.plainTuplets), std::pair(3, 5));
}

TEST_F(RecognizedSpanner, TwoPagesAreFinishedWithTheirEndingsNamesAndFrets)
{
    // The same page is read twice as two pages of one piece, so the second half of each expected
    // list must repeat the first.
    const CRecogItem page = TestPageFile("spanners/guitar-repeat");
    const RecognizedScore result({{{"", {page, page}}}});
    const CStaff &notes = *result.Part().GetStaff(0), &frets = *result.Part().GetStaff(1);

    std::vector<uint32_t> endings;
    for (const auto& bar : result.Part().GetSystems())
        endings.push_back(bar->GetStartBarline()->GetStartingEndings());
    // Seven bars come from each page, with the endings in the fifth and sixth. One bar too many
    // anywhere would shift the numbers behind it.
    EXPECT_THAT(endings, ElementsAre(0, 0, 0, 0, 1, 2, 0, 0, 0, 0, 0, 1, 2, 0)) << "no bar holds only a clef";

    EXPECT_TRUE(frets.IsTablature());
    EXPECT_FALSE(notes.GetName().IsEmpty() || frets.GetName().IsEmpty());
    EXPECT_NE(notes.GetBracketing(), 0);
    // Collects the lengths of all events of a staff in the order of its bars. Comparing the two
    // lists finds a wrong length as well as an event that one staff has and the other lacks.
    const auto lengthsOf = [](const CStaff& staff) {
        std::vector<int> lengths;
        for (const CMeasure* measure : staff.GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                lengths.push_back(event->GetLength(true));
        return lengths;
    };
    EXPECT_EQ(lengthsOf(frets), lengthsOf(notes));
}

TEST_F(RecognizedSpanner, ASlurBelowALedgerLineLeavesNoAccidental)
{
    const RecognizedScore result({{{"", {TestPageFile("spanners/low-triplets")}}}});
    std::vector<int> lastKeys;
    // Takes the first note of the last event in each bar, so every bar must hold at least one
    // event with a note. Key 60 is middle C and 62 the D above it; a sharp wrongly read at the C
    // would give 61.
    for (const CMeasure* bar : result.Part().GetStaff(0)->GetMeasures())
        lastKeys.push_back(bar->CollectVerticalEvents().back()->CollectNotes().front()->GetMidiKey());
    EXPECT_THAT(lastKeys, ElementsAre(60, 62, 60, 60, 60, 62, 60, 62));
}

using SpannerPages = GuiTest;

// Nothing is expected on these pages, so whatever spanner is found there counts as a mistake.
TEST_F(SpannerPages, WordsNumbersAndChordDiagramsGiveNone)
{
    for (const std::string name :
         {"pages/words", "pages/diagrams", "recognition/marked-diagrams", "recognition/number-before-metronome-mark"})
        EXPECT_EQ(SpannerScore::Of({}, RecognizedSpanners(TEST_DATA "/" + name + ".tif")).mistakes, "") << name;
}

TEST_F(SpannerPages, SlursGoOnInTheNextLine) { EXPECT_EQ(ScoreOfPage("slurs-over-line-ends").mistakes, ""); }

TEST_F(SpannerPages, LedgerLinesOnBothSidesOfASharpAreNoSlur)
{
    EXPECT_EQ(ScoreOfPage("sharp-at-ledger-lines").mistakes, "");
}

// The percentages stand in the order of SpannerKinds. A kind added there without a figure here
// would get 0 from the initialiser and could never fail.
void ExpectFigures(const SpannerScore& score, const std::array<int, SpannerKinds.size()>& leastPercents)
{
    Tally all;
    for (size_t kind = 0; kind < SpannerKinds.size(); ++kind) {
        // Multiplying instead of dividing keeps this exact and lets a kind that is not expected at
        // all pass. At 95 percent, 200 expected spanners need 190 right ones.
        EXPECT_GE(100 * score.tallies[kind].right, leastPercents[kind] * score.tallies[kind].expected)
            << SpannerKinds[kind];
        all += score.tallies[kind];
    }
    // Without enough expected spanners the percentages would say little, and with none they would
    // all pass.
    EXPECT_GT(all.expected, 600);
    // Allows one invented spanner for every 50 expected, over all kinds together: 12 for 600.
    EXPECT_LE(50 * all.invented, all.expected) << score.mistakes;
}

TEST_F(SpannerPages, CleanOnesAreNearlyAllRead)
{
    SpannerScore score;
    for (const char* name : {"solo", "piano", "choir", "quartet"})
        score += ScoreOfPage(name);
    ExpectFigures(score, {95, 90, 92, 95, 90});
}

TEST_F(SpannerPages, DegradedOnesAreMostlyRead)
{
    // The limits apply to the sum of the four pages, so a weak page can be made up for by a better
    // one.
    SpannerScore score;
    for (const auto& [name, how] : {std::pair("solo", ".turn-blur-specks"), std::pair("piano", ".waves-fat"),
                                    std::pair("choir", ".turn-blur"), std::pair("quartet", ".turn-thin-specks")})
        score += ScoreOfPage(name, how);
    ExpectFigures(score, {88, 80, 85, 90, 80});
}

} // namespace
} // namespace vx
