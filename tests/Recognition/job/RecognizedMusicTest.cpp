// What only shows in the finished score of a page.

#include "Framework/GuiTest.h"
#include "Recognition/RecognizedScore.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"

#include <set>

namespace vx {
namespace {

using testing::ElementsAre;
using RecognizedMusic = GuiTest;

/// The chords of a measure: their lengths and their MIDI keys, which for a guitar are those that are written.
std::vector<std::pair<int, std::set<int>>> ChordsOf(const CMeasure& measure)
{
    std::vector<std::pair<int, std::set<int>>> chords;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        std::set<int> keys;
        for (const CNoteBaseChunk* note : event->CollectNotes())
            keys.insert(note->GetMidiKey());
        if (!keys.empty())
            chords.emplace_back(event->GetLength(true), keys);
    }
    return chords;
}

TEST_F(RecognizedMusic, FretsSoundAsTheNotesAboveThemAndTakeTheirRhythm)
{
    const RecognizedScore result({{{"", {TestPageFile("guitar")}}}});
    const CStaff &notes = *result.Part().GetStaff(0), &frets = *result.Part().GetStaff(1);

    ASSERT_TRUE(frets.IsTablature());
    ASSERT_EQ(frets.GetMeasures().size(), 20u);
    std::vector<int> differing;
    for (int bar = 0; bar < 20; ++bar)
        if (ChordsOf(*frets.GetMeasure(bar)) != ChordsOf(*notes.GetMeasure(bar)))
            differing.push_back(bar + 1);
    EXPECT_THAT(differing, testing::SizeIs(testing::Le(2))); // one has a note below the lowest string
}

TEST_F(RecognizedMusic, FretsWithoutSuchNotesGetTheirRhythmFromTheirDistances)
{
    const RecognizedScore result({{{"", {TestPageFile("tablature")}}}});
    const CStaff &guitar = *result.Part().GetStaff(1), &bass = *result.Part().GetStaff(2);

    EXPECT_THAT(ChordsOf(*guitar.GetMeasure(0)), ElementsAre(std::pair(WholeNote, std::set{77})));
    const auto quarter = [](int key) { return std::pair(QuarterNote, std::set{key}); };
    EXPECT_THAT(ChordsOf(*guitar.GetMeasure(1)), ElementsAre(quarter(77), quarter(71), quarter(65), quarter(86)));
    EXPECT_TRUE(bass.IsTablature());
    EXPECT_EQ(bass.GetMeasure(0)->GetLineCount(), 4);
}

TEST_F(RecognizedMusic, OctaveLinesCoverTheirNotesOnTheirStaff)
{
    const RecognizedScore result({{{"", {TestPageFile("octaves")}}}});

    std::set<std::tuple<int, int, bool, size_t>> lines; // staff, first bar, upwards, chords
    for (const auto& staff : result.Part().GetStaves())
        for (const auto& line : staff->GetSpanners())
            if (line->tag == tags::OctaveLine)
                lines.emplace(staff->GetIndex(), line->GetStartMarker()->GetMeasure()->GetIndex() + 1,
                              line->GetKind() == CAll8ChunkData::OctaveUp, line->GetCovered().size());
    using Line = decltype(lines)::value_type;
    EXPECT_THAT(lines, ElementsAre(Line(0, 1, true, 6), Line(0, 6, true, 6), Line(0, 8, true, 4), Line(0, 9, true, 4),
                                   Line(1, 3, false, 6), Line(1, 10, true, 4)));
}

} // namespace
} // namespace vx
