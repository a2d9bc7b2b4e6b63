// What pedal lines and rubato marks do to playback. A quarter note lasts 120 ticks.

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/MidiFixture.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/StaffBracketing.h"

#include <functional>
#include <string>

namespace vx {

namespace {

class PedalLinesAndRubatoTest : public MidiFixture
{
protected:
    /// Returns the damper events of a track's first voice as "time:value".
    std::string ListDamper(int track)
    {
        std::string text;
        for (CMidiTrackEvent* event : Track(track).CollectEvents()) {
            // The kind is tested first, so that only damper events are cast and asked for their
            // instrument.
            if (event->Is(status::ControlChange, controller::Sustain) && event->GetInstrument()->GetVoice() == 0) {
                text += std::to_string(event->GetAbsoluteTime()) + ":" +
                        std::to_string(static_cast<CMidiControlEvent*>(event)->GetValue()) + " ";
            }
        }
        return text;
    }

    // Tracks 1 and 2 belong to the two staves of the piano, track 3 to the staff below it, which
    // must stay without pedal.
    void ExpectOnPiano(const std::string& events)
    {
        EXPECT_EQ(ListDamper(1), events);
        EXPECT_EQ(ListDamper(2), events);
        EXPECT_EQ(ListDamper(3), "");
    }

    void CheckEdit(const std::function<void()>& change)
    {
        CheckStep([&] {
            // The level ends with the lambda, so it is closed before CheckStep goes on.
            const EditLevel level(edit, undo::Properties);
            change();
        });
    }
};

TEST_F(PedalLinesAndRubatoTest, BothStavesOfAPianoFollowTheStepsOfALine)
{
    using bracketing::Brace;
    MakeScore(3, 4);
    // The first two staves share a brace, the third stands alone.
    Manager().GetStaff(0)->SetBracketingWithUndo(edit, Brace.member | Brace.starts);
    Manager().GetStaff(1)->SetBracketingWithUndo(edit, Brace.member | Brace.ends);
    for (int bar = 0; bar < 4; ++bar)
        Write(0, bar, duration::Half, {60, 62});
    const auto at = [&](int bar, int32_t beat) {
        return MeasurePosition{&Measure(0, bar), Measure(0, bar).TimeToPosition(beat * QuarterNote)};
    };
    // Looks the chunk up anew at each call, since an edit may have moved it. The start and the end
    // of the line are found by this tag like the step between them.
    const auto stepIn = [&](int bar) { return Measure(0, bar).FindChunkByTag(tags::PedalStep); };

    // The line runs from 0 to 3 * 480 + 240 = 1680, with a step at 480 + 240 = 720.
    CheckEdit([&] {
        CLongPedalChunkData::CreateWithUndo(edit, CLongPedalChunkData::Bracket, at(0, 0), at(3, 2))
            .InsertStepWithUndo(edit, at(1, 2));
    });
    // A press has a 0 just before it, and each stretch ends with a 0 of its own, so the step at
    // 720 has two zeros and then 127.
    ExpectOnPiano("0:0 0:127 720:0 720:0 720:127 1680:0 ");
    // The step goes to the middle of the third bar, 2 * 480 + 240 = 1200.
    CheckEdit([&] { stepIn(1)->MoveToTime(edit, Measure(0, 2), 2 * QuarterNote); });
    ExpectOnPiano("0:0 0:127 1200:0 1200:0 1200:127 1680:0 ");
    // Without its old end the line stops at the step that is now the last, at 1200.
    CheckEdit([&] { stepIn(3)->DeleteWithUndo(edit); });
    ExpectOnPiano("0:0 0:127 1200:0 ");
    // One step alone makes no line, so no damper event may be left.
    CheckEdit([&] { stepIn(0)->DeleteWithUndo(edit); });
    ExpectOnPiano("");
}

TEST_F(PedalLinesAndRubatoTest, APedalIsLiftedAtTheEndOfABarWithTooManyNotes)
{
    MakeScore(1, 2);
    // Four half notes take 960 ticks in a bar of 480, and the release at the right edge still has
    // to come at 480.
    Write(0, 0, duration::Half, {60, 62, 64, 65});
    for (const auto& [kind, position] :
         {std::pair(CPedalChunk::Press, 1), std::pair(CPedalChunk::Release, MeasureWidth)})
        CSimpleMeasureChunk::InsertWithUndo(edit, Measure(0, 0), tags::Pedal, kind, position);
    midi.FlushChanges();
    EXPECT_EQ(ListDamper(1), "0:0 0:127 480:0 ");
}

TEST_F(PedalLinesAndRubatoTest, ARubatoReadsAsItWasSet)
{
    MakeScore(1, 3);
    CTempoMarkChunk& mark = *CTempoMarkChunk::Insert(edit, Measure(0, 0), 0);
    // A half at 50 makes 100 quarters a minute. The last rubato raises that to 110, although the
    // one in the bar before is negative.
    mark.ChangeWithUndo(edit, duration::Half, 0, 50);
    CTempoRubatoChunk::Insert(edit, Measure(0, 1), 0, -100);
    CTempoRubatoChunk& rubato = *CTempoRubatoChunk::Insert(edit, Measure(0, 2), 5000, 95);
    EXPECT_EQ(rubato.GetTempo(), 110);

    // Setting the tempo that is already read must add no undo step and must keep the 95, even if
    // another rubato would also read as 110.
    const size_t steps = history.UndoCount();
    rubato.SetTempoWithUndo(edit, 110);
    EXPECT_EQ(history.UndoCount(), steps);
    EXPECT_EQ(rubato.GetRubato(), 95);

    // Each whole tempo within 9 of the base, such as 64 to 82 around 73, must survive the way into
    // a rubato and back.
    for (const int32_t base : {100, 73}) {
        mark.ChangeWithUndo(edit, duration::Quarter, 0, base);
        for (int32_t tempo = base - 9; tempo <= base + 9; ++tempo) {
            rubato.SetTempoWithUndo(edit, tempo);
            EXPECT_EQ(rubato.GetTempo(), tempo);
        }
    }

    rubato.SetRubatoWithUndo(edit, 20);
    // One eighth a minute is half a quarter, which the mark gives as 0.
    mark.ChangeWithUndo(edit, duration::Eighth, 0, 1);
    ASSERT_EQ(mark.GetTempo(), 0);
    rubato.SetTempoWithUndo(edit, 60);
    EXPECT_EQ(rubato.GetRubato(), 20) << "No rubato makes anything of a tempo of 0.";
}

} // namespace

} // namespace vx
