/*
 * Builds bars from notes, rests, beams and clefs and checks what the bar holds afterwards. Music
 * goes in through the edit functions, at a fraction of the bar or at a numbered column, and is
 * read back from the chunks. For beams the columns are turned into a short picture, one character
 * each, which is compared with the expected one. Where a beam has to survive an edit, its id is
 * taken first and compared afterwards, because the picture cannot tell a kept beam from a new one
 * with the same ends.
 */
#include "Score/Edits/MeasureBuilding.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"

#include <string>

namespace vx {
namespace {

// Note lengths count in 512ths of a whole note, so 128 is a quarter.
constexpr int32_t Quarter = 128;
constexpr int32_t Eighth = 64;
constexpr int32_t Sixteenth = 32;

class MeasureBuildingTest : public ChordFixture
{
protected:
    // Places each note at the sum of the lengths before it. That sum is kept in score time and
    // divided by the length of the measure, because InsertNoteAt takes a fraction of the bar; the
    // time signature must therefore be set before the call.
    void Fill(CMeasure& measure, const std::vector<int32_t>& lengths)
    {
        int32_t time = 0;
        for (const int32_t length : lengths) {
            InsertNoteAt(edit, measure, 67, double(time) / measure.GetMeasureLength(), length, 0);
            time += length * (WholeNote / 512);
        }
    }

    /// One character for each chord: "[" and "]" are the ends of a beam, "=" lies between them, "." has none.
    static std::string Beams(const CMeasure& measure)
    {
        std::string text;
        // Each column needs a chunk in the first voice, since its stem is used without a test for
        // null.
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            const CDurationChunk* stem = event->GetVoiceChunk(0);
            text += !stem->HasBeam()                         ? '.'
                    : stem->IsBeamStart()                    ? '['
                    : stem->GetBeam()->GetLastStem() == stem ? ']'
                                                             : '=';
        }
        return text;
    }
};

TEST_F(MeasureBuildingTest, LengthsBecomeValuesAndDots)
{
    // 0x180 is 256 + 128, a half with one dot, and 0x1C0 adds 64 for the second. 0x140 is 256 +
    // 64, which lacks the 128 of a first dot, so the half stays plain. Length 3 still gives the
    // shortest value here, and 0 gives a quarter.
    const struct
    {
        int32_t length, code, dots;
    } cases[] = {{0x180, duration::Half, 1},
                 {0x1C0, duration::Half, 2},
                 {0x140, duration::Half, 0},
                 {1024, duration::Breve, 0},
                 {3, duration::HundredTwentyEighth, 0},
                 {0, duration::Quarter, 0}};
    int bar = 0;
    for (const auto& [length, code, dots] : cases) {
        const CRestChunk* rest = InsertRestAt(edit, Measure(0, bar++), 0, length, 0);
        EXPECT_EQ(std::pair(rest->GetDurationCode(), rest->GetDots()), std::pair(code, dots)) << length;
    }
}

TEST_F(MeasureBuildingTest, NotesJoinChordsAndEventsOfTheirTime)
{
    CMeasure& measure = Measure(0, 0);
    Fill(measure, {Quarter, Quarter, Quarter, Quarter});
    Bar(0).Respace(edit);
    const CNoteChunk* joined = InsertNoteAt(edit, measure, 61, 0.25, Quarter, 0);
    EXPECT_EQ(joined->GetMidiKey(), 61);
    EXPECT_EQ(joined->GetStem()->GetNotes().size(), 2u);
    EXPECT_EQ(joined->GetStem()->GetStartTime(), QuarterNote);
    // An eighth cannot join the quarters that stand at this time, and the first voice has no place
    // for a rest there. The second voice takes the rest in the same column, so the count stays at
    // 4.
    EXPECT_EQ(InsertNoteAt(edit, measure, 64, 0.25, Eighth, 0), nullptr);
    EXPECT_EQ(InsertRestAt(edit, measure, 0.25, Quarter, 0), nullptr);
    EXPECT_NE(InsertRestAt(edit, measure, 0.25, Quarter, 1), nullptr);
    EXPECT_EQ(measure.CountVerticalEvents(), 4);
}

TEST_F(MeasureBuildingTest, AKeyThatNoStringPlaysLeavesNothingBehind)
{
    Staff(0).ConvertToTablatureWithUndo(edit, 6, {}, true);
    EXPECT_EQ(InsertTabNoteAt(edit, Measure(0, 0), 20, 0, Quarter, 0), nullptr);
    EXPECT_EQ(Measure(0, 0).CountVerticalEvents(), 0);
    EXPECT_EQ(InsertTabNoteAt(edit, Measure(0, 0), 53, 0, Quarter, 0)->GetMidiKey(), 53);
}

TEST_F(MeasureBuildingTest, BeamsFollowTheMetre)
{
    // The inner lambdas copy the arguments, because they run after this call has returned.
    const auto row = [&](const char* beams, int numerator, int denominator, std::vector<int32_t> lengths) {
        return EditCase{beams,
                        [=] {
                            Bar(1).SetTimeSignatureWithUndo(edit, numerator, denominator);
                            Fill(Measure(0, 1), lengths);
                            AutoBeam(edit, Measure(0, 1));
                        },
                        [=] { EXPECT_EQ(Beams(Measure(0, 1)), beams); }};
    };
    // 5/8 is split as 3 + 2 eighths. In the 6/4 row the notes begin at 0, 64, 192 and 256, and the
    // last two share a beam although 256 is a new quarter.
    CheckEach({row("[][][][]", 4, 4, std::vector(8, Eighth)), row("[=][=]", 6, 8, std::vector(6, Eighth)),
               row("[=][]", 5, 8, std::vector(5, Eighth)), row("[==][==]", 2, 0, std::vector(8, Eighth)),
               row("..[]", 6, 4, {Eighth, Quarter, Eighth, Eighth})});
}

TEST_F(MeasureBuildingTest, ATripletOverTheEndOfABeatKeepsItsBeam)
{
    Bar(0).SetTimeSignatureWithUndo(edit, 7, 8);
    // Counted in eighths, the triplet lasts from 2 to 4 and so crosses the end of the first group
    // at 3. The beam is carried on to the triplet's end, which leaves the note at 4 alone and the
    // notes at 5 and 6 as a pair.
    WriteShortScore(edit, Manager(), 0, "8:72 8:72 8t:72 8t:74 8t:76 8:72 8:72 8:72");
    AutoBeam(edit, Measure(0, 0));
    EXPECT_EQ(Beams(Measure(0, 0)), "[===].[]");
    WriteShortScore(edit, Manager(), 1, "4:r 8t:72 8t:74 8t:76 8:72 8:72 8:72");
    AutoBeam(edit, Measure(1, 0));
    EXPECT_EQ(Beams(Measure(1, 0)), ".[=].[]");
}

TEST_F(MeasureBuildingTest, RebeamingReplacesOnlyTheBeamsThatAreWrong)
{
    Beamed({0, 0, 0}, 1, duration::Eighth, {2, 3});
    Beamed({0, 0, 2}, 1, duration::Sixteenth, {2, 3});
    Chord({0, 0, 4}, duration::Sixteenth, {4});
    Chord({0, 0, 5}, duration::Sixteenth, {4});
    const int32_t rightBeam = Stem({0, 0, 0}).GetBeam()->GetId();
    // Nothing is selected yet, so there is no bar to beam again.
    EXPECT_FALSE(ScorePass(edit, score).RebeamMarked());
    Measure(0, 0).SelectMeasure();
    EXPECT_TRUE(ScorePass(edit, score).RebeamMarked());
    EXPECT_EQ(Beams(Measure(0, 0)), "[][==]");
    EXPECT_EQ(Stem({0, 0, 0}).GetBeam()->GetId(), rightBeam);
}

TEST_F(MeasureBuildingTest, ABeamMayPassOverGraceNotes)
{
    // The beams join columns 0 and 2, and 4 and 6. The grace note goes into column 1, under the
    // first beam but without belonging to it.
    Beamed({0, 0, 0}, 2, duration::Eighth, {2, 3});
    Beamed({0, 0, 4}, 2, duration::Eighth, {2, 3});
    Chord({0, 0, 1}, duration::Eighth, {4})
        .GetVerticalEvent()
        ->SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
    ASSERT_EQ(Beams(Measure(0, 0)), "[.][]");
    const int32_t beam = Stem({0, 0, 0}).GetBeam()->GetId();
    Rebeam(edit, Measure(0, 0));
    EXPECT_EQ(Beams(Measure(0, 0)), "[.][]");
    EXPECT_EQ(Stem({0, 0, 0}).GetBeam()->GetId(), beam);
}

TEST_F(MeasureBuildingTest, TakesBeamsAndPositionsFromAnotherMeasure)
{
    Chord({0, 0, 9}, duration::Eighth, {2});
    Beamed({0, 0, 10}, 1, duration::Eighth, {2, 3, 4});
    Fill(Measure(1, 0), {Eighth, Sixteenth, Sixteenth, Eighth, Eighth});
    // The source has eighths at 0, 64, 128 and 192. The sixteenth at 96 has no partner there, yet
    // it comes under the beam that spans 64 to 192.
    CopyBeamingFrom(edit, Measure(1, 0), Measure(0, 0));
    AlignEventsTo(edit, Measure(1, 0), Measure(0, 0));
    EXPECT_EQ(Beams(Measure(1, 0)), ".[==]");
    EXPECT_EQ(Measure(1, 0).FindVerticalEventAtTime(QuarterNote, false)->GetPosition(), PositionOf({0, 0, 11}));
}

TEST_F(MeasureBuildingTest, AStartClefLeavesEarlierBarsAlone)
{
    // The second clef takes the place of the first, so one chunk remains. It holds for the bar
    // behind it too, while the bar before keeps its treble clef.
    Measure(0, 2).SetStartClefWithUndo(edit, CClefChunk::Alto);
    Measure(0, 2).SetStartClefWithUndo(edit, CClefChunk::Tenor);
    EXPECT_EQ(Measure(0, 1).GetStartClef()->GetKind(), CClefChunk::Treble);
    EXPECT_EQ(Measure(0, 3).GetStartClef()->GetKind(), CClefChunk::Tenor);
    EXPECT_EQ(Measure(0, 2).GetChunks().size(), 1u);
}

} // namespace
} // namespace vx
