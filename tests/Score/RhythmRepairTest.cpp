// Measures that were misread and do not add up.

#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/MeasureFinishing.h"
#include "Score/Finishing/RhythmSearch.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"

namespace vx {

namespace {

// Checks how misread measures are repaired, completed or marked as doubtful. A test usually writes
// correct music as a short score, spoils it the way a page reader might, runs the repair and
// compares the second bar's listing, its marks or its start times. Write and Print supply the
// positions and rectangles that a page would give, EventAt and ChunkAt reach into the second bar
// of the upper staff, and Repaired runs the whole repair. Many tests loop over cases on one score,
// so they empty the bars before the next case. The last tests check the merging of chords that
// stand close.
class MisreadMeasure : public ChordFixture
{
protected:
    /// As if the music had been read from a page, evenly spaced.
    void Write(int staff, const std::string& music)
    {
        // The whole text goes to the staff, but rectangles are given to the bar with index 1
        // alone. That is why most tests put the bar under test between two plain ones. Music of a
        // single bar gets no rectangles here.
        WriteShortScore(edit, Manager(), staff, music);
        for (CVerticalEventChunk* event : Measure(staff, 1).CollectVerticalEvents())
            Print(*event, event->GetPosition());
    }

    // Puts an event at a position and gives its chords and their notes one common rectangle there.
    // Positions are a hundred times finer than pixels and the division drops the rest: position
    // 2092 becomes pixel 20. The rectangle replaces any earlier one, so a test that wants special
    // heads must set them after Write.
    static void Print(CVerticalEventChunk& event, int32_t position)
    {
        event.SetPosition(position);
        for (CDurationChunk* chunk : event.CollectVoices()) {
            const CRect rect(CPoint(position / PositionsInPixel, 0), CSize(HeadWidth, HeadWidth));
            chunk->SetRecogRect({rect, 0});
            for (CNoteBaseChunk* note = chunk->GetFirstNote(); note != nullptr; note = chunk->GetNextNote(note))
                note->SetRecogRect({rect, 0});
        }
    }

    // The events are collected anew at each call, so an index counts what stands in the bar at
    // that moment. After the first event has been deleted, EventAt(0) is the former second one. An
    // index beyond the end throws.
    CVerticalEventChunk& EventAt(size_t index) { return *Measure(0, 1).CollectVerticalEvents().at(index); }
    // Gives the first of the voices at the event. Where two voices begin together, the other one
    // has to be fetched with GetVoiceChunk.
    CDurationChunk& ChunkAt(size_t index) { return *EventAt(index).CollectVoices().front(); }

    /// Puts chords of the second bar under one beam.
    void JoinBeam(std::initializer_list<size_t> indices)
    {
        // The beam is made on the upper staff and takes its stems in the order of the list. The
        // indices are those of ChunkAt, so beams must be joined before events are deleted or with
        // the shifted indices.
        CBeamChunkData& beam = CreateBeam(edit, *Manager().GetStaff(0));
        for (const size_t index : indices)
            beam.AddStem(ChunkAt(index));
    }

    // Brings the times up to date first, because the spoiling edits have changed lengths, and then
    // repairs with the numbers that the test has set. The listing separates bars by " | ", of
    // which the second part is returned: "1:72 | 4:72 2:74 4:71 | 1:72" gives "4:72 2:74 4:71". A
    // bar that still does not add up has a "!" at its end. Tests that look at the measure itself
    // ignore the result.
    std::string Repaired()
    {
        const EditLevel level(edit, undo::Properties);
        Manager().UpdateTiming();
        RepairRhythm(edit, Manager(), numbers);
        return QString::fromStdString(ListShortScore(Manager(), 0)).section(QLatin1String(" | "), 1, 1).toStdString();
    }

    static constexpr int PositionsInPixel = 100, HeadWidth = 13;
    // Numbers found on the page, with the ids of the chords they stand at, which Repaired hands to
    // the repair. A new fixture starts with none, but within a test they stay from case to case
    // until they are set again.
    std::vector<DoubtfulNumber> numbers;
};

// Spoils a bar whose neighbour staff has four plain quarters and expects the original text back.
// In the first case the lost dot leaves 1 + 0.5 + 1 + 1 = 3.5 quarters, and the dot brings back
// the missing half. The last case cannot be repaired, as a whole note's worth of music is no
// longer there, so its bar must keep the mark.
TEST_F(MisreadMeasure, GetsTheRhythmThatItsMetreAndTheOtherStaffDemand)
{
    const struct
    {
        const char* name;
        std::string music;
        // Runs after the music of its case has been written, so ChunkAt and EventAt inside it find
        // the chords of that case and not those present when the table was built.
        std::function<void()> misread;
        // An empty text means that the repair must restore the music exactly. A case sets its own
        // text only where something is lost for good, such as a deleted note.
        std::string repaired = {}; ///< the music as it was, unless it says otherwise
    } cases[] = {
        {"a dot is missing", "4.:72 8:74 4:72 4:71", [&] { ChunkAt(0).ChangeDots(edit, 0, false); }},
        {"a speck was taken for a dot", "4:72 4:74 8:72 8:74 4:71", [&] { ChunkAt(1).ChangeDots(edit, 1, false); }},
        {"a flag is missing", "4:72 8:74 8:76 4:72 4:71",
         [&] { ChunkAt(2).SetDurationCodeWithUndo(edit, duration::Quarter); }},
        {"a line of a beam was invented", "8:72 8:74 8:76 8:77 8:76 8:74 8:72 8:71",
         [&] {
             // The beam is made while the notes are still eighths. As sixteenths the eight notes
             // fill two quarters in place of four, so the line must go from all of them together
             // and not from a few.
             AutoBeam(edit, Measure(0, 1));
             for (size_t i = 0; i < 8; ++i)
                 ChunkAt(i).SetDurationCodeWithUndo(edit, duration::Sixteenth);
         }},
        {"a second dot is missing", "2..:72 8:74", [&] { ChunkAt(0).ChangeDots(edit, 1, false); }},
        {"half a rest", "2:72 2:r", [&] { ChunkAt(1).SetDurationCodeWithUndo(edit, duration::Whole); }},
        {"a sixteenth rest was taken for a quarter", "4:72 16:r 16:74 16:76 16:77 2:72",
         [&] { ChunkAt(1).SetDurationCodeWithUndo(edit, duration::Quarter); }},
        {"two notes that stand close are taken for a chord of two voices", "4:72 4:74 4:72 4:71",
         [&] {
             // The reference is taken before the move, because afterwards the same chord is found
             // at the first event and index 1 means another one. Its voice is cleared so that it
             // does not keep the one it was written with, and the event it leaves is removed, or
             // an empty moment would stay between the notes.
             CDurationChunk& second = ChunkAt(1);
             second.ClearPermanentVoice(edit);
             second.MoveToVerticalEventWithUndo(edit, EventAt(0));
             Measure(0, 1).DeleteEmptyVerticalEvents(edit);
         }},
        {"the lower voice shares the triplet of the upper one", "8t:72 8t:74 8t:76 4:72 2:71 & 4t:60 8t:62 4:60 2:59",
         [&] { EventAt(0).GetVoiceChunk(1)->GetTuplet(0)->DeleteWithUndo(edit); }},
        {"a note is missing, so that the measure must stay marked", "4:72 4:74 4:72 4:71",
         [&] { EventAt(2).DeleteWithUndo(edit); }, "4:72 4:74 4:71!"},
    };
    // Written once for all cases, as the clean-up below empties the upper staff alone. Its
    // quarters show where the four beats lie.
    Write(1, "1:48 | 4:48 4:50 4:52 4:50 | 1:48");
    for (const auto& misreading : cases) {
        Write(0, "1:72 | " + misreading.music + " | 1:72");
        {
            // The edit level ends with this block, before Repaired opens its own.
            const EditLevel level(edit, undo::Properties);
            misreading.misread();
        }
        EXPECT_EQ(Repaired(), misreading.repaired.empty() ? misreading.music : misreading.repaired) << misreading.name;
        // Empties all three bars of the upper staff, the outer ones too, since the next Write
        // fills all of them again.
        const EditLevel level(edit, undo::Properties);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

// Three staves begin with an upbeat, of which one was read as a sixty-fourth and two as
// thirty-seconds. An upbeat has no full bar to add up to, so the length that two staves share must
// win over that of the third.
TEST_F(MisreadMeasure, OfAnUpbeatIsAsLongAsThoseOfTheOtherStaves)
{
    const auto clef = CClefChunk::Treble;
    // The staves belong to a part added for this test, so its own manager is used throughout and
    // not that of the fixture. Staff numbers count from the top of this part.
    CSystemManager& orchestra = AddPart({clef, clef, clef}).GetSystemManager();
    std::vector<CDurationChunk*> upbeats;
    for (const int staff : {0, 1, 2}) {
        WriteShortScore(edit, orchestra, staff, staff == 0 ? "64:72 | 1:72 | 1:72" : "32:72 | 1:72 | 1:72");
        CMeasure& measure = *orchestra.GetStaff(staff)->GetMeasure(0);
        // The pointers are kept across the repair, so the test also counts on the repair changing
        // the value of the chord in place and not putting a new chord there.
        upbeats.push_back(measure.CollectVerticalEvents().front()->CollectVoices().front());
        upbeats.back()->SetRecogRect({CRect(CPoint(0, 0), CSize(HeadWidth, HeadWidth)), 0});
    }
    const EditLevel level(edit, undo::Properties);
    orchestra.UpdateTiming();
    RepairRhythm(edit, orchestra);
    for (const CDurationChunk* upbeat : upbeats)
        EXPECT_EQ(upbeat->GetDurationCode(), duration::ThirtySecond);
}

// Gives the repair a number at some notes and checks which ratio they get. Five sixteenths and
// three quarters make 17 sixteenths, one too many, so 5 in the time of 4 is right. With the rest
// there are six, 18 in all, and 6:4 fits although the number says 5. Where a bar is full already,
// as with the 2 over two eighths, the number must have no effect.
TEST_F(MisreadMeasure, TakesTheNumberAtItsNotesForATupletOnlyWhereItNeedsOne)
{
    const struct
    {
        const char* name;
        std::string music;
        // How many notes the number stands at, which may differ from the number: a quarter and an
        // eighth make a triplet of two notes.
        int number, notes;
        CDurationChunk::TupletRatio ratio; ///< of the first note; 1:1 without a tuplet
    } cases[] = {
        {"a quintuplet", "16:72 16:74 16:76 16:77 16:79 4:72 4:74 4:76", 5, 5, {5, 4}},
        {"a sextuplet whose number was misread", "16:r 16:74 16:76 16:77 16:79 16:81 4:72 4:74 4:76", 5, 5, {6, 4}},
        {"a triplet of two notes", "4:72 8:74 4:72 4:74 4:76", 3, 2, {3, 2}},
        {"a finger", "8:72 8:74 4:72 4:74 4:76", 2, 2, {1, 1}},
        {"the number of another voice", "4.:72 4.:74 2:76", 3, 2, {1, 1}},
    };
    Write(1, "1:48 | 1:48 | 1:48");
    for (const auto& [name, music, number, notes, ratio] : cases) {
        Write(0, "1:72 | " + music + " | 1:72");
        const std::vector<CVerticalEventChunk*> events = Measure(0, 1).CollectVerticalEvents();
        // True counts as 1: a rest at the beginning is passed over, so that the number is given to
        // notes alone. In the sextuplet case it is given to events 1 to 5, and the ratio is read
        // from event 1.
        const size_t first = events.front()->CollectVoices().front()->tag == tags::Rest;
        numbers = {{number, 4, {}}};
        for (size_t i = first; i < first + notes; ++i)
            numbers[0].chunks.push_back(events[i]->CollectVoices().front()->GetId());
        Repaired();
        // No ratio counts as 1:1, so cases without a tuplet can be compared in the same way. The
        // number of another voice must end like that, too: two dotted quarters and a half are five
        // quarters, and the bar has to add up by other means.
        const auto found = events[first]->CollectVoices().front()->GetTupletRatio();
        EXPECT_EQ(found ? found->actual : 1, ratio.actual) << name;
        EXPECT_EQ(found ? found->normal : 1, ratio.normal) << name;
        EXPECT_FALSE(Measure(0, 1).HasDurationError()) << name;
        // The tuplet is deleted on its own before the chords, as long as it can still be reached
        // through one of them.
        const EditLevel level(edit, undo::Properties);
        if (CTupletChunkData* tuplet = events[first]->CollectVoices().front()->GetTuplet(0))
            tuplet->DeleteWithUndo(edit);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

// Deletes the rest before an entering voice and asks whether the bar is rightly taken as clear. In
// the third case the lower notes begin at beats 0, 1 and 2, so both upper notes, at 1 and 2, have
// one below them. In the fourth they begin at 0 and 2, which leaves the note at beat 1 without a
// witness.
TEST_F(MisreadMeasure, IsDoubtfulWhereAVoiceEntersWithoutRestUnlessOthersExplainIt)
{
    const struct
    {
        const char* name;
        std::string upper, lower;
        // The voice whose rest at the first event is taken away: 1 where a held note stands beside
        // the rest, 0 where the staff has a single voice.
        int voiceOfRest;
        bool isDoubtful;
    } cases[] = {
        {"a long note stands beside it", "1:72 & 2:r 4:60 4:62", "4:48 4:50 4:52 4:50", 1, false},
        {"the other voice ends before it", "2:72 & 2:r 4:60 4:62", "4:48 4:50 4:52 4:50", 1, true},
        {"the other staff tells when each note of the bar begins", "4:r 4:72 2:74", "4:48 4:50 2:52", 0, false},
        {"it tells of only one", "4:r 4:72 2:74", "2:48 2:50", 0, true},
        {"the held note is the first of a broken chord", "2:72 2:74 & 16:r 16:60 16:62 16:64 4:65 2:67", "1:48", 1,
         false},
        {"the held note is followed by a single one", "2:72 2:74 & 8:r 8:60 4:65 2:67", "1:48", 1, true},
    };
    for (const auto& [name, upper, lower, voiceOfRest, isDoubtful] : cases) {
        Write(1, "1:48 | " + lower + " | 1:48");
        Write(0, "1:72 | " + upper + " | 1:72");
        {
            const EditLevel level(edit, undo::Properties);
            // Beams are made while the rest is still there and the times are right. The sixteenths
            // of the broken chord are thus beamed as in print when the repair sees them.
            AutoBeam(edit, Measure(0, 1));
            EventAt(0).GetVoiceChunk(voiceOfRest)->DeleteWithUndo(edit);
            // In the cases with a single voice the first event held nothing but the rest and must
            // go with it. In the others it stays, as it still has the held note.
            Measure(0, 1).DeleteEmptyVerticalEvents(edit);
        }
        Repaired();
        // Either mark will do here: the test asks whether a reader is warned, not in which way.
        EXPECT_EQ(Measure(0, 1).IsDoubtful() || Measure(0, 1).HasDurationError(), isDoubtful) << name;
        const EditLevel level(edit, undo::Properties);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// Takes away the first note and lets the repair fill its place. Without the half note two of four
// quarters are silent, which must raise a doubt; without a quarter it is one of four, which must
// not.
TEST_F(MisreadMeasure, IsDoubtfulWhereHiddenRestsFillHalfOfIt)
{
    Write(1, "1:48 | 4:48 4:50 4:52 4:50 | 1:48");
    for (const auto& [upper, isDoubtful] : {std::pair("2:72 4:74 4:72", true), {"4:72 4:74 4:72 4:71", false}}) {
        Write(0, "1:72 | " + std::string(upper) + " | 1:72");
        {
            const EditLevel level(edit, undo::Properties);
            EventAt(0).DeleteWithUndo(edit);
        }
        Repaired();
        // A step of its own after the repair. It finds a bar that adds up, as the missing time has
        // been filled by then, so the sum alone would no longer show the loss.
        DoubtSilentMeasures(Manager());
        EXPECT_FALSE(Measure(0, 1).HasDurationError());
        EXPECT_EQ(Measure(0, 1).IsDoubtful(), isDoubtful) << upper;
        const EditLevel level(edit, undo::Properties);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

// A quarter before a whole note makes five quarters, and the repair turns the first one into a
// grace note. That is believable when its stem is short and its head narrow. A stem of 7 steps, or
// a head as wide as the 30 pixels of its neighbour, speaks against it, so the bar must be marked.
TEST_F(MisreadMeasure, IsDoubtfulWhereANoteWithAnOrdinaryStemOrHeadBecomesSmall)
{
    const struct
    {
        int steps, widthOfHead;
        bool isDoubtful;
    } cases[] = {{5, 20, false}, {7, 20, true}, {5, 30, true}};
    for (const auto& [steps, width, isDoubtful] : cases) {
        Write(1, "1:48 | 1:48 | 1:48");
        Write(0, "1:72 | 4:79 1:77 | 1:72");
        // The cast holds because the first chunk is a note with a stem. It would be wrong for a
        // rest.
        static_cast<CStemChunk&>(ChunkAt(0)).SetStemLength(steps * HeightOfStep);
        ChunkAt(0).GetFirstNote()->SetRecogRect({{0, 0, width, 20}, 0});
        ChunkAt(1).GetFirstNote()->SetRecogRect({{60, 0, 90, 20}, 0});
        // The whole notes of both staves stand at the same position and the small note two
        // clearances before them. This shows that the bar begins with the whole note and that the
        // quarter comes ahead of the beat.
        const int32_t beat = EventAt(1).GetPosition();
        EventAt(0).SetPosition(beat - 2 * Measure(0, 1).GetNominalClearance());
        Measure(1, 1).CollectVerticalEvents().front()->SetPosition(beat);
        Repaired();
        EXPECT_TRUE(EventAt(0).IsGrace()) << steps << ' ' << width;
        EXPECT_EQ(Measure(0, 1).IsDoubtful(), isDoubtful) << steps << ' ' << width;
        const EditLevel level(edit, undo::Properties);
        // The mark is set on the measure and not on its notes. The second case sets it and the
        // third expects it, so a mark left over would let the third pass without being tested.
        Measure(0, 1).SetDoubtfulWithUndo(edit, false);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// The third chord lost its flag, so the bar has four quarters and an eighth, 4.5 in all. Halving
// any of the quarters would make it add up. Lower notes at beats 0, 1, 2, 2.5 and 3 point to the
// third one; a whole note points to none. The bar must add up in both cases, but in the second
// with a doubt.
TEST_F(MisreadMeasure, IsDoubtfulWhenAnotherRepairIsAsLikely)
{
    const struct
    {
        const char* name;
        std::string lower;
        bool isDoubtful;
    } cases[] = {{"the other staff tells which quarter lacks its flag", "4:48 4:50 8:52 8:53 4:50", false},
                 {"nothing tells it", "1:48", true}};
    for (const auto& [name, lower, isDoubtful] : cases) {
        Write(1, "1:48 | " + lower + " | 1:48");
        Write(0, "1:72 | 4:72 4:74 8:76 8:77 4:76 | 1:72");
        {
            const EditLevel level(edit, undo::Properties);
            ChunkAt(2).SetDurationCodeWithUndo(edit, duration::Quarter);
        }
        Repaired();
        EXPECT_FALSE(Measure(0, 1).HasDurationError()) << name;
        EXPECT_EQ(Measure(0, 1).IsDoubtful(), isDoubtful) << name;
        const EditLevel level(edit, undo::Properties);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// Both bars lack half a quarter after the first note has lost its dot, and both must get the dot
// back. In the second one three beamed eighths follow, before which an eighth rest would fill the
// bar just as well, so the choice must be marked.
TEST_F(MisreadMeasure, IsDoubtfulWhereARestMayStandForAMissingDot)
{
    for (const bool isCompleted : {true, false}) {
        Write(1, "1:48 | 4:48 8:50 8:52 4:53 4:50 | 1:48");
        Write(0, std::string("1:72 | 4.:72 8:74 ") + (isCompleted ? "2:76" : "8:76 8:77 4:79") + " | 1:72");
        // Stays open for the whole turn, also around the level that Repaired opens inside it. The
        // table tests above close theirs first; levels may be nested.
        const EditLevel level(edit, undo::Properties);
        if (!isCompleted)
            JoinBeam({1, 2, 3});
        ChunkAt(0).ChangeDots(edit, 0, false);
        Repaired();
        EXPECT_EQ(ChunkAt(0).GetDots(), 1);
        EXPECT_EQ(Measure(0, 1).IsDoubtful(), !isCompleted);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

/// A dotted note gets more room than its neighbours.
TEST_F(MisreadMeasure, IsNotDoubtfulWithoutTheDotOfANoteThatStandsEvenlyInItsBeam)
{
    // The added dot makes the bar 4.25 quarters long, so it has to go in both turns. In the second
    // one the note behind the dotted one is moved a head to the right, 1300 positions. The dotted
    // note then has the room a real dot would get, and taking the dot away must leave a doubt.
    for (const bool isEven : {true, false}) {
        Write(1, "1:48 | 1:48 | 1:48");
        Write(0, std::string("1:72 | 8:72 8:74 8:76 8:77 ") + (isEven ? "2:79" : "2:81") + " | 1:72");
        const EditLevel level(edit, undo::Properties);
        JoinBeam({0, 1, 2, 3});
        ChunkAt(1).ChangeDots(edit, 1, false);
        if (!isEven)
            EventAt(2).SetPosition(EventAt(2).GetPosition() + HeadWidth * PositionsInPixel);
        Repaired();
        EXPECT_FALSE(Measure(0, 1).HasDurationError());
        EXPECT_EQ(Measure(0, 1).IsDoubtful(), !isEven);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// The lower staff has whole notes and tells nothing about the beats, so the beams must lead to the
// right value. A dotted eighth with a thirty-second, for example, makes 0.875 of a quarter. A
// second dot would fill the beat as well, but the expected repair is to take a line from the short
// note.
TEST_F(MisreadMeasure, IsReadByItsBeamsWhereNoOtherStaffHelps)
{
    const struct
    {
        const char* name;
        std::string music;
        // The chords that print joins under a beam, as indices for ChunkAt. In the sixth case the
        // beam leaves out index 2, whose stem does not touch it and which was therefore read as a
        // quarter.
        std::initializer_list<size_t> beam;
        std::function<void()> misread;
    } cases[] = {
        {"a dot is missing", "8.:72 16:74 4:72 2:71", {0, 1}, [&] { ChunkAt(0).ChangeDots(edit, 0, false); }},
        {"a pair of an eighth and a sixteenth lacks its dot, as no beat is so short",
         "4:72 8.:74 16:76 4:72 8:74 8:76",
         {1, 2},
         [&] { ChunkAt(1).ChangeDots(edit, 0, false); }},
        {"the last note of a dotted pair has a line too many, which a second dot would make up for",
         "4:72 8.:74 16:76 2:72",
         {1, 2},
         [&] { ChunkAt(2).SetDurationCodeWithUndo(edit, duration::ThirtySecond); }},
        {"a beam was not found to reach its first notes",
         "8:72 8:74 8:76 8:77 2:72",
         {2, 3},
         [&] {
             // Two of the four beamed eighths become quarters, which makes five quarters in the
             // bar. The beam still joins the last two alone.
             for (const size_t index : {0, 1})
                 ChunkAt(index).SetDurationCodeWithUndo(edit, duration::Quarter);
         }},
        {"a line too many",
         "16:72 16:74 16:76 16:77 16:76 16:74 16:72 16:71 2:72",
         {0, 1, 2, 3, 4, 5, 6, 7},
         [&] { ChunkAt(2).SetDurationCodeWithUndo(edit, duration::ThirtySecond); }},
        {"a stem does not touch its beam",
         "8:72 8:74 8:76 8:77 4:72 4:74",
         {0, 1, 3},
         [&] { ChunkAt(2).SetDurationCodeWithUndo(edit, duration::Quarter); }},
        {"triplets without a number of an eighth and a sixteenth, and of a rest behind two notes",
         "8t:72 16t:74 16t:76 16t:77 16t:r 2.:76",
         {0, 1},
         [&] {
             // The first five sounds fill three eighths as written and two as triplets, which
             // leaves the dotted half note its six. The second beam covers two notes, with the
             // rest outside it. Since the clean-up leaves the tuplets, this case has to be the
             // last.
             JoinBeam({2, 3});
             ChunkAt(0).GetTuplet(0)->DeleteWithUndo(edit);
         }}, // Its tuplets stay behind.
    };
    Write(1, "1:48 | 1:48 | 1:48");
    for (const auto& [name, music, beam, misread] : cases) {
        Write(0, "1:72 | " + music + " | 1:72");
        {
            const EditLevel level(edit, undo::Properties);
            // Beams come first, so that the misreading changes notes that are already joined, as a
            // reader would have found them.
            JoinBeam(beam);
            misread();
        }
        EXPECT_EQ(Repaired(), music) << name;
        const EditLevel level(edit, undo::Properties);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

// Read as a quarter, the rest makes the bar 5.25 quarters long: 1 for it, 1.25 for the five
// sixteenths and 3 for the others. As a sixteenth under a sextuplet it fills one beat with the
// beam. No number is given, so the result must come from the beam and the time that is left.
TEST_F(MisreadMeasure, HasASextupletThoughItsFirstRestWasTakenForAQuarter)
{
    Write(1, "1:48 | 1:48 | 1:48");
    Write(0, "1:72 | 4:r 16:74 16:76 16:77 16:79 16:81 4:72 2:71 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        JoinBeam({1, 2, 3, 4, 5});
    }
    EXPECT_EQ(Repaired(), "16t:r 16t:74 16t:76 16t:77 16t:79 16t:81 4:72 2:71");
}

// The last rest of the upper staff was read as an eighth, which leaves the bar half a quarter
// short. The lower staff has its last rest at beat 3, and a quarter rest in the upper one begins
// there too. With a dot on the note before, it would begin at 3.5.
TEST_F(MisreadMeasure, HasItsRestsWithThoseOfTheOtherStaff)
{
    Write(1, "1:48 | 8:48 8:r 8:48 8:r 4:48 4:r | 1:48");
    Write(0, "1:72 | 8:72 8:r 8:72 8:r 4:72 8:r | 1:72"); // A dot would fill the bar as well.
    EXPECT_EQ(Repaired(), "8:72 8:r 8:72 8:r 4:72 4:r");
}

/// In old print the distances tell little: here the second eighth has more room than the quarter behind it.
TEST(MisreadRhythm, HasNoQuarterNoteBetweenTwoEighths)
{
    // Builds a sound with one possible value for each number of dots given, in that order. The
    // fourth field grows with the dots, 0 without and 5 with one, so the plain value has the lower
    // figure.
    const auto may = [](std::initializer_list<int32_t> dots, int32_t code) {
        RhythmSound sound;
        for (const int32_t count : dots)
            sound.values.push_back({code, count, DurationLength(code, count), count * 5});
        return sound;
    };
    // Without dots the values make 3.75 quarters, so one of the eighths must have a dot. The
    // second has 5141 positions of room and the quarter behind it 3691, so spacing alone would
    // favour the wrong one. A dot there would push both quarters off the beat by a sixteenth.
    const std::pair<int32_t, RhythmSound> read[] = {
        {2092, may({0, 1}, duration::Eighth)},  {6268, may({0, 1}, duration::Eighth)},
        {11409, may({0}, duration::Quarter)},   {15100, may({0}, duration::Quarter)},
        {19680, may({0, 1}, duration::Eighth)}, {28354, may({0}, duration::Sixteenth)},
    };
    std::vector<RhythmMoment> moments;
    for (const auto& [position, sound] : read) {
        moments.emplace_back();
        moments.back().position = position;
        moments.back().sounds = {sound};
    }
    const std::optional<Rhythm> rhythm = FindRhythm(moments, {}, DurationLength(duration::Whole, 0));
    // Stops the test when no rhythm was found, as the next line would read an empty optional.
    ASSERT_TRUE(rhythm);
    // The fifth sound is the eighth right before the sixteenth, and 1 picks its dotted value. The
    // two then fill one beat: 0.75 + 0.25.
    EXPECT_EQ(rhythm->moments[4].values, std::vector{1});
}

// The bar is a half note long. One hand has a single quarter and the other two, of which the
// second stands far to the right. A rhythm must be found although the first hand ends halfway, and
// it must come back with the same number of moments as were put in, 1 and 2.
TEST(MisreadRhythm, OfBothHandsGoesOnWhereOneHasEnded)
{
    RhythmMoment moment;
    moment.sounds.emplace_back().values = {{duration::Quarter, 0, DurationLength(duration::Quarter, 0), 0}};
    HandsToRead hands = {{{{moment}, {}}, {{moment}, {}}}};
    // Both hands have already received the moment with its first position. This change concerns
    // the second note of the lower hand, which is added next.
    moment.position = 3 * MeasureWidth; // as in a bar so narrow that its heads are wider
    hands[1].moments.push_back(moment);
    const auto rhythms = FindRhythmOfHands(hands, DurationLength(duration::Half, 0), 4 * MeasureWidth);
    ASSERT_TRUE(rhythms);
    EXPECT_EQ((*rhythms)[0].moments.size(), 1U);
    EXPECT_EQ((*rhythms)[1].moments.size(), 2U);
}

/// The half note stands left of the quarter note that is tied to the bar before, and would take its voice.
TEST_F(MisreadMeasure, LeavesATiedNoteInItsVoice)
{
    Write(0, "1:72~ | 4:72 2:74 4:76 & 2:60 2:59 & 4:r 4:62 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        for (CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents())
            for (CDurationChunk* chunk : event->CollectVoices()) {
                // The voices given by the short score are cleared and the rests deleted, so that
                // nothing is left of the written order but positions, values and the tie. The
                // voices are then assigned anew from these.
                chunk->ClearPermanentVoice(edit);
                if (chunk->tag == tags::Rest)
                    chunk->DeleteWithUndo(edit);
            }
        EventAt(0).GetVoiceChunk(1)->SetRecogRect({CRect(CPoint(6, 0), CSize(HeadWidth, HeadWidth)), 0});
        Manager().UpdateTiming();
        Measure(0, 1).AssignVoicesAnew(edit);
    }
    Repaired();
    std::vector<int> quarters;
    // Whole quarters, rounded down. The upper voice begins its notes at 0, 1 and 3 and the second
    // at 0 and 2, so together they meet all four beats.
    for (const CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents())
        quarters.push_back(event->GetTime() / DurationLength(duration::Quarter, 0));
    EXPECT_EQ(quarters, (std::vector{0, 1, 2, 3}));
}

/// Three eighths are half of such a measure.
TEST_F(MisreadMeasure, HasNoUnmarkedTripletsInCompoundTime)
{
    // Both metres hold six eighths and the music has seven. A triplet over the first three would
    // make it six, and in 3/4 it is wanted. In 6/8 three beamed eighths are the normal group, so
    // the bar must stay too long and get no triplet.
    for (const auto& [numerator, denominator] : {std::pair(6, 8), std::pair(3, 4)}) {
        const EditLevel level(edit, undo::Properties);
        Manager().GetSystem(0)->SetTimeSignatureWithUndo(edit, numerator, denominator);
        Write(0, "2.:72 | 8:72 8:74 8:76 8:77 8:76 4:74 | 2.:72");
        JoinBeam({0, 1, 2});
        Manager().UpdateTiming();
        AddUnmarkedTriplets(edit, *Manager().GetStaff(0));
        EXPECT_EQ(ChunkAt(0).GetTuplet(0) == nullptr, denominator == 8);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

/// One 6 means six eighths in the time of nine, and other bars that go on like that have none.
TEST_F(MisreadMeasure, OfCompoundTimeMayGoInDupletsWithAllItsVoices)
{
    {
        const EditLevel level(edit, undo::Properties);
        Manager().GetSystem(0)->SetTimeSignatureWithUndo(edit, 9, 8);
    }
    // Goes through the same bar without and with a printed 6. The rhythm must be the same in both
    // turns; the number decides whether the tuplet is shown or hidden.
    for (const bool hasNumber : {false, true}) {
        Write(0, "2.:72 4.:72 | 8:72 8:74 8:76 8:77 8:76 8:74 & 4:60 2:62 | 2.:72 4.:72");
        numbers.clear();
        if (hasNumber)
            numbers = {{6, 4, {ChunkAt(3).GetId()}}};
        // The listing writes t for notes of any tuplet, not just for triplets. Here it stands for
        // six in the time of nine, and the lower voice must have it too.
        EXPECT_EQ(Repaired(), "8t:72 8t:74 8t:76 8t:77 8t:76 8t:74 & 4t:60 2t:62");
        // Nine eighths are 18 sixteenths, and six equal notes get 3 each: 0, 3, 6, 9, 12 and 15.
        // The second note of the lower voice, after a quarter that lasts twice as long, falls on 6
        // and adds no moment of its own.
        std::vector<int> sixteenths;
        for (const CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents())
            sixteenths.push_back(event->GetTime() / DurationLength(duration::Sixteenth, 0));
        EXPECT_EQ(sixteenths, (std::vector{0, 3, 6, 9, 12, 15}));
        EXPECT_EQ(ChunkAt(0).GetTuplet(0)->IsHidden(), !hasNumber);
        const EditLevel level(edit, undo::Properties);
        ChunkAt(0).GetTuplet(0)->DeleteWithUndo(edit);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

// Three sixty-fourths stand against a thirty-second in the two other staves. The test asks for
// nothing but that the first note gets no tuplet, and leaves open how the difference is settled.
TEST_F(MisreadMeasure, OfCompoundTimeHasNoDupletsInAShortUpbeat)
{
    const auto clef = CClefChunk::Treble;
    CSystemManager& trio = AddPart({clef, clef, clef}).GetSystemManager();
    const EditLevel level(edit, undo::Properties);
    trio.GetSystem(0)->SetTimeSignatureWithUndo(edit, 6, 8);
    for (const int staff : {0, 1, 2}) {
        WriteShortScore(edit, trio, staff, staff == 0 ? "64:72 64:74 64:76 | 2.:72 | 2.:72" : "32:72 | 2.:72 | 2.:72");
        for (CVerticalEventChunk* event : trio.GetStaff(staff)->GetMeasure(0)->CollectVerticalEvents())
            event->CollectVoices().front()->SetRecogRect({CRect(CPoint(0, 0), CSize(HeadWidth, HeadWidth)), 0});
    }
    trio.UpdateTiming();
    RepairRhythm(edit, trio);
    EXPECT_EQ(trio.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectVoices().front()->GetTuplet(0),
              nullptr);
}

// In 6/8 the bar has 12 sixteenths. The first music has 2 + 2 + 3 + 6 = 13, and the beam that goes
// from eighths into three sixteenths is enough to make these a triplet. In the second music the
// beam holds the three sixteenths alone, and a printed 3 is given to say so.
TEST_F(MisreadMeasure, OfCompoundTimeHasTripletsOfSixteenthsWhereABeamEndsInThemOrANumberSaysSo)
{
    {
        const EditLevel level(edit, undo::Properties);
        Manager().GetSystem(0)->SetTimeSignatureWithUndo(edit, 6, 8);
    }
    Write(0, "2.:72 | 8:72 8:74 16:76 16:77 16:76 4.:74 | 2.:72");
    JoinBeam({0, 1, 2, 3, 4});
    EXPECT_EQ(Repaired(), "8:72 8:74 16t:76 16t:77 16t:76 4.:74");
    {
        const EditLevel level(edit, undo::Properties);
        // The triplet is taken off by hand before the chords go, so that the second music starts
        // without it.
        ChunkAt(2).GetTuplet(0)->DeleteWithUndo(edit);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
    Write(0, "2.:72 | 16:72 16:74 16:76 4:77 4.:74 | 2.:72");
    JoinBeam({0, 1, 2});
    numbers = {{3, 2, {ChunkAt(0).GetId(), ChunkAt(1).GetId(), ChunkAt(2).GetId()}}};
    EXPECT_EQ(Repaired(), "16t:72 16t:74 16t:76 4:77 4.:74");
}

// The bar has 4.5 quarters, and a triplet over the three beamed eighths would make it four. When
// the quarter before them stands an eighth of the measure's width away, it looks like a fourth
// note of the group and no triplet may be made. At a quarter of the width it stands apart, and the
// triplet is right.
TEST_F(MisreadMeasure, HasNoTripletWhereAFourthNoteStandsAsCloseToItsBeam)
{
    const EditLevel level(edit, undo::Properties);
    for (const int distance : {4, 8}) {
        Write(0, "1:72 | 4:72 8:74 8:76 8:77 2:76 | 1:72");
        JoinBeam({1, 2, 3});
        EventAt(0).SetPosition(EventAt(1).GetPosition() - distance * MeasureWidth / 32);
        Manager().UpdateTiming();
        AddUnmarkedTriplets(edit, *Manager().GetStaff(0));
        EXPECT_EQ(ChunkAt(1).GetTuplet(0) != nullptr, distance == 8);
        for (const int bar : {0, 1, 2})
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

// A whole rest was read in the middle of the bar, in place of the rests of the lower voice. Since
// both voices have notes there, it cannot be the rest of either for the whole bar and must
// disappear.
TEST_F(MisreadMeasure, LosesAWholeRestBesideTwoVoices)
{
    Write(1, "1:48 | 1:48 | 1:48");
    Write(0, "1:72 | 2:r 4:72 8:74 8:76 & 2:r 4:r 4:65 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        for (const size_t event : {0, 1})
            EventAt(event).GetVoiceChunk(1)->DeleteWithUndo(edit);
        // The rest takes the rectangle of the quarter note at the same event, so it lies where a
        // reader would have found it.
        InsertRest(edit, EventAt(1), 1, duration::Whole)->SetRecogRect(ChunkAt(1).GetRecogRect());
    }
    EXPECT_EQ(Repaired(), "2:r 4:72 8:74 8:76 & 4:65");
}

// The counterpart to the test before: the sixteenths also belong to one voice of the bar, but
// their beam has its middle notes on the staff below. The whole rest then speaks for this staff's
// own voice and must stay, while the run gets a voice of its own behind three quarters of rest.
TEST_F(MisreadMeasure, KeepsTheWholeRestBesideABeamThatComesOverFromTheOtherHand)
{
    Write(1, "1:48 | 2:48 2:50 | 1:48");
    Write(0, "1:72 | 2:r 4:r 16:72 16:74 16:76 16:77 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        JoinBeam({2, 3, 4, 5});
        // The two inner notes are moved to the staff below by an offset in their position
        // parameter. They keep their step and are read in the other clef, so 74 and 76 are listed
        // as 53 and 55. This has to happen before the first event is deleted, because the indices
        // shift then.
        for (const size_t index : {3, 4}) {
            CNoteBaseChunk& note = *ChunkAt(index).GetFirstNote();
            note.SetParam(CNoteBaseChunk::PositionParam, note.GetParam(CNoteBaseChunk::PositionParam) + OnStaffBelow);
        }
        ChunkAt(1).SetDurationCodeWithUndo(edit, duration::Whole); // in the middle of the bar
        EventAt(0).DeleteWithUndo(edit);
    }
    EXPECT_EQ(Repaired(), "1:r & 2.:r 16:72 16:53 16:55 16:77");
    EXPECT_FALSE(Measure(0, 1).IsDoubtful());
}

// Read one after another, the notes fill 5.5 quarters. The half note and the beam have to begin
// together at beat 2. The three beamed eighths then need an eighth rest in front of them to fill
// the two quarters, and the half note stands where the first note of the beam would be.
TEST_F(MisreadMeasure, HasALongNoteInPlaceOfTheFirstOneOfABeam)
{
    Write(1, "1:48 | 1:48 | 1:48");
    Write(0, "1:72 | 4:72 4:74 2:77 8:60 8:62 8:64 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        JoinBeam({3, 4, 5});
    }
    EXPECT_EQ(Repaired(), "4:72 4:74 2:77 & 8:r 8:60 8:62 8:64");
}

/// Print may set the rest on the head of the other voice, which hides it.
TEST_F(MisreadMeasure, HasASecondVoiceBesideAWholeNoteThoughItsRestWasLost)
{
    Write(1, "1:48 | 1:48 | 1:48");
    // The four later notes make 3.5 quarters and the whole note fills the bar by itself. An eighth
    // rest at the start gives the second voice its four quarters.
    Write(0, "1:72 | 1:72 4:60 4:62 4:64 8:65 | 1:72");
    EXPECT_EQ(Repaired(), "1:72 & 8:r 4:60 4:62 4:64 8:65");
}

// Nine sixteenths and a half note are one sixteenth too long. The half note leaves two quarters,
// so the nine notes must go in the time of eight. As no number was read, the tuplet has to stay
// hidden.
TEST_F(MisreadMeasure, LeavesARunTheTimeBesideItsOtherNotes)
{
    Write(1, "1:48 | 1:48 | 1:48");
    Write(0, "1:72 | 16:72 16:74 16:76 16:77 16:79 16:77 16:76 16:74 16:73 2:72 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        JoinBeam({0, 1, 2, 3, 4, 5, 6, 7, 8});
    }
    Repaired();
    const auto ratio = ChunkAt(0).GetTupletRatio();
    ASSERT_TRUE(ratio);
    EXPECT_EQ(std::pair(ratio->actual, ratio->normal), std::pair(9, 8));
    EXPECT_TRUE(ChunkAt(0).GetTuplet(0)->IsHidden()) << "as on the page";
    EXPECT_FALSE(Measure(0, 1).HasDurationError());
}

// A bar of 6/4 has twelve eighths. The half and the quarter before the run take six of them, so a
// run of 7, 11 or 20 notes must fit into the other six, whatever its number. The second part has
// three triplets without numbers.
TEST_F(MisreadMeasure, OfSixQuartersHasItsNumberedRunsAndTripletsInTheTimeThatIsLeft)
{
    {
        const EditLevel level(edit, undo::Properties);
        Manager().GetSystem(0)->SetTimeSignatureWithUndo(edit, 6, 4);
    }
    // Lists the given number of eighths with pitches going round from 72 to 76. Each note has a
    // blank before it, so the text can be put right behind other music.
    const auto run = [](int count) {
        std::string notes;
        for (int i = 0; i < count; ++i)
            notes += " 8:" + std::to_string(72 + i % 5);
        return notes;
    };
    constexpr int Eighth = 2500; // as positions
    for (const int count : {7, 11, 20}) {
        // The short runs stand against twelve eighths in the lower hand, which mark the beats. The
        // run of 20 stands against one long note, so its place must be found without them.
        Write(1, "1.:48 |" + (count < 12 ? run(12) : " 1.:48") + " | 1.:48");
        Write(0, "1.:72 | 2:72 4:74" + run(count) + " | 1.:72");
        const EditLevel level(edit, undo::Properties);
        Manager().GetSystem(1)->SetWidth(70000);
        // All notes of one hand may stand a little more than a head behind those of the other.
        int32_t position = 500 + 8 * Measure(1, 1).GetNominalClearance() / 5;
        for (CVerticalEventChunk* event : Measure(1, 1).CollectVerticalEvents())
            Print(*event, position), position += Eighth;
        Print(EventAt(0), 500), Print(EventAt(1), 500 + 4 * Eighth);
        CBeamChunkData& beam = CreateBeam(edit, Staff(0));
        numbers = {{count, 8, {}}};
        for (int i = 0; i < count; ++i) {
            // Spreads the run evenly over the last six eighths, from 15500 on. Twenty notes stand
            // 750 positions apart, eleven about 1363. The rectangles follow, since Print sets
            // both.
            Print(EventAt(2 + i), 500 + 6 * Eighth + i * 6 * Eighth / count);
            beam.AddStem(ChunkAt(2 + i)), numbers[0].chunks.push_back(ChunkAt(2 + i).GetId());
        }
        Repaired();
        const auto ratio = ChunkAt(2).GetTupletRatio();
        ASSERT_TRUE(ratio) << count;
        EXPECT_EQ(std::pair(ratio->actual, ratio->normal), std::pair(count, 6));
        EXPECT_FALSE(Measure(0, 1).HasDurationError()) << count;
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                Measure(staff, bar).DeleteMusicWithUndo(edit);
    }
    // With the first group as a triplet and the others plain, the bar lasts seven quarters: 1 + 3
    // + 3. With all three groups as triplets it lasts 3 + 3, as the metre asks.
    Write(0, "1.:72 | 8t:72 8t:74 8t:76 8:77 8:76 8:74 8:72 8:71 8:69 2.:72 | 1.:72");
    JoinBeam({3, 4, 5}), JoinBeam({6, 7, 8});
    EXPECT_EQ(Repaired(), "8t:72 8t:74 8t:76 8t:77 8t:76 8t:74 8t:72 8t:71 8t:69 2.:72");
}

// Looks at a hidden triplet in three bars. In the first it brings the sum to four quarters and may
// stay hidden. In the second the bar adds up without it, 1.5 + 0.5 + 2, so it must go. In the
// third neither way gives four, so it stays and is shown, and the bar keeps its mark.
TEST_F(MisreadMeasure, HidesATripletOnlyWhereThatMakesItAddUp)
{
    const std::pair<const char*, const char*> cases[] = {
        {"8t:72 8t:74 8t:76 4:72 4:74 4:76", "8t:72 8t:74 8t:76 4:72 4:74 4:76, hidden"},
        {"8t:72 8t:74 8t:76 8:72 4:74 4:76", "8:72 8:74 8:76 8:72 4:74 4:76"},
        {"8t:72 8t:74 8t:76 4:72 4:74", "8t:72 8t:74 8t:76 4:72 4:74!, shown"},
    };
    // Looks for the spanner afresh at each call, as the review may have deleted it. A null result
    // means that the triplet is gone, and nothing is then added to the text.
    const auto findTriplet = [&]() -> CLongChunkData* {
        return Staff(0).GetSpanners().empty() ? nullptr : Staff(0).GetSpanners().front().get();
    };
    for (const auto& [music, result] : cases) {
        WriteShortScore(edit, Manager(), 0, music);
        const EditLevel level(edit, undo::Properties);
        findTriplet()->SetHidden(true);
        ReviewUnmarkedTriplets(edit, Manager(), {});
        std::string found = ListShortScore(Manager(), 0);
        found = found.substr(0, found.find(" |"));
        if (const CLongChunkData* triplet = findTriplet())
            found += triplet->IsHidden() ? ", hidden" : ", shown";
        EXPECT_EQ(found, result);
        Measure(0, 0).DeleteMusicWithUndo(edit);
    }
}

// Eleven sixteenths in the time of eight and two quarters fill the bar. Although this tuplet makes
// it add up, as in the first case of the test before, the review must show it: a reader would not
// guess an 11.
TEST_F(MisreadMeasure, ShowsTheNumberOfARun)
{
    Write(0, "16:72 16:74 16:76 16:77 16:79 16:81 16:79 16:77 16:76 16:74 16:72 4:72 4:74");
    const EditLevel level(edit, undo::Properties);
    std::vector<CDurationChunk*> run;
    for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
        if (CDurationChunk* chunk = event->CollectVoices().front(); chunk->GetDurationCode() == duration::Sixteenth)
            run.push_back(chunk);
    const CTupletChunkData& tuplet = AddUnmarkedTuplet(edit, run, 11, 8);
    EXPECT_TRUE(tuplet.IsHidden());
    ReviewUnmarkedTriplets(edit, Manager(), {});
    EXPECT_FALSE(tuplet.IsHidden());
    EXPECT_FALSE(Measure(0, 0).HasDurationError());
}

TEST_F(MisreadMeasure, IsDoubtfulWhereItHasTheOnlyTripletAndThatHasNoNumber)
{
    // The cases differ in how far away the next triplet is. In the same bar or two bars on it
    // explains the hidden one; three bars on it no longer does.
    const std::pair<const char*, bool> others[] = {
        // on the staff below; a doubt is never taken back
        {"4:72 4:72 4:72 8t:72 8t:74 8t:76", false},
        {"1:72 | 1:72 | 4:72 4:72 4:72 8t:72 8t:74 8t:76", false},
        {"1:72 | 1:72 | 1:72 | 4:72 4:72 4:72 8t:72 8t:74 8t:76", true},
    };
    for (const auto& [below, isDoubtful] : others) {
        WriteShortScore(edit, Manager(), 0, "8t:72 8t:74 8t:76 4:72 4:74 4:76");
        Staff(0).GetSpanners().front()->SetHidden(true);
        WriteShortScore(edit, Manager(), 1, below);
        const EditLevel level(edit, undo::Properties);
        ReviewUnmarkedTriplets(edit, Manager(), {});
        EXPECT_EQ(Measure(0, 0).IsDoubtful(), isDoubtful) << below;
        // The lower music has up to four bars, so all measures of both staves are emptied here.
        for (const int staff : {0, 1})
            for (CMeasure* measure : Staff(staff).GetMeasures())
                measure->DeleteMusicWithUndo(edit);
    }
}

// Both staves are spoiled, so neither can serve as a model for the other. What helps is that the
// last quarter of each stands above that of the other. The expected times, in eighths, are 2, 5
// and 6 above and 0 and 6 below, the same as before the damage.
TEST_F(MisreadMeasure, OfBothHandsOfAPianoIsRepairedByWhatStandsAboveOneAnother)
{
    Write(0, "1:72 | 4:72 4.:74 8:76 4:77 | 1:72");
    Write(1, "1:48 | 2.:48 4:50 & 4:60 | 1:48");
    {
        // The upper voice begins on the lower staff, and both have lost a dot.
        const EditLevel level(edit, undo::Properties);
        // The first event goes before the dot is removed. Index 0 then means the former second
        // chord, the dotted one. The loop below touches both lower voices, of which the quarter
        // has no dot to lose.
        EventAt(0).DeleteWithUndo(edit);
        ChunkAt(0).ChangeDots(edit, 0, false);
        for (CDurationChunk* chunk : Measure(1, 1).CollectVerticalEvents()[0]->CollectVoices())
            chunk->ChangeDots(edit, 0, false);
    }
    Repaired();
    const auto timesOf = [&](int staff) {
        std::vector<int> eighths;
        // Events that hold rests alone are left out, so it does not matter to the test how the
        // repair fills the beginning of the bar.
        for (const CVerticalEventChunk* event : Measure(staff, 1).CollectVerticalEvents())
            if (!event->CollectNotes().empty())
                eighths.push_back(event->GetTime() / DurationLength(duration::Eighth, 0));
        return eighths;
    };
    EXPECT_EQ(timesOf(0), (std::vector{2, 5, 6}));
    EXPECT_EQ(timesOf(1), (std::vector{0, 6}));
}

// Here the spoiled bars still have the right sum. Without triplet and dot the first has 1.5 + 1 +
// 1 + 0.5 = 4 quarters, so a check of the length would find nothing. The eighths of the lower hand
// show where the notes belong. The second bar is left as read, but since its notes do not stand
// where such values would put them, both staves must be marked.
TEST_F(MisreadMeasure, OfAPianoIsFoundWhereItAddsUpByChanceByWhatStandsAboveOneAnother)
{
    const struct
    {
        std::string music;
        std::function<void()> misread;
        std::string repaired;
        bool isDoubtful;
    } cases[] = {
        {"8t:72 8t:74 8t:76 8:72 8:74 4.:76 8:77",
         [&] {
             // The ids are noted for the printed 3 before the triplet is removed, so the number
             // stays known while the tuplet is lost.
             numbers = {{3, 2, {ChunkAt(0).GetId(), ChunkAt(1).GetId(), ChunkAt(2).GetId()}}};
             ChunkAt(0).GetTuplet(0)->DeleteWithUndo(edit);
             ChunkAt(5).ChangeDots(edit, 0, false);
         },
         "8t:72 8t:74 8t:76 8:72 8:74 4.:76 8:77", false},
        {"2..:72 16:74 16:76",
         [&] {
             ChunkAt(0).ChangeDots(edit, 0, false);
             for (const size_t index : {1, 2})
                 ChunkAt(index).SetDurationCodeWithUndo(edit, duration::Quarter);
         },
         "2:72 4:74 4:76", true},
    };
    for (const auto& [music, misread, repaired, isDoubtful] : cases) {
        Write(0, "1:72 | " + music + " | 1:72");
        Write(1, "1:48 | 8:48 8:50 8:52 8:53 8:55 8:53 8:52 8:50 | 1:48");
        {
            const EditLevel level(edit, undo::Properties);
            misread();
        }
        EXPECT_EQ(Repaired(), repaired);
        for (const int staff : {0, 1})
            EXPECT_EQ(Measure(staff, 1).IsDoubtful(), isDoubtful) << music;
        const EditLevel level(edit, undo::Properties);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                Measure(staff, bar).DeleteMusicWithUndo(edit);
    }
}

// Removes the same dots with and without a missing first note. The lengths can be restored in both
// turns. With the note gone the upper hand starts a quarter late, and the bar must be marked
// although it adds up.
TEST_F(MisreadMeasure, OfAPianoIsDoubtfulWhereItsRhythmLeavesAGap)
{
    for (const bool lacksNote : {false, true}) {
        Write(0, "1:72 | 4:72 4.:74 8:76 4:77 | 1:72");
        Write(1, "1:48 | 2.:48 4:50 & 4:60 | 1:48");
        const EditLevel level(edit, undo::Properties);
        // Unlike in the tests where a note is deleted first, the dot is removed while the first
        // event is still there, hence index 1.
        ChunkAt(1).ChangeDots(edit, 0, false);
        if (lacksNote)
            EventAt(0).DeleteWithUndo(edit);
        for (CDurationChunk* chunk : Measure(1, 1).CollectVerticalEvents()[0]->CollectVoices())
            chunk->ChangeDots(edit, 0, false);
        Repaired();
        EXPECT_FALSE(Measure(0, 1).HasDurationError());
        EXPECT_EQ(Measure(0, 1).IsDoubtful(), lacksNote);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// A half rest was read three pixels before the last note, after two notes were lost. It must not
// take part in the result: the last quarter comes at beat 3 behind a rest of three quarters. The
// bar keeps its "!", as the first voice ends after one quarter.
TEST_F(MisreadMeasure, OfAPianoLosesARestThatWasOnlyASpeckBehindAGap)
{
    Write(0, "1:72 | 4:72 4:74 4:76 4:77 | 1:72");
    Write(1, "1:48 | 4:48 4:50 4:52 4:53 | 1:48");
    {
        const EditLevel level(edit, undo::Properties);
        CDurationChunk& speck = *InsertRest(edit, EventAt(3), -1, duration::Half);
        const int32_t left = ChunkAt(3).GetRecogRect().rect.left - HeadWidth / 4;
        speck.SetRecogRect({{CPoint(left, 0), CSize(HeadWidth, HeadWidth)}, 0});
        // The later event goes first, so that the index of the earlier one still holds.
        for (const size_t gap : {2, 1})
            EventAt(gap).DeleteWithUndo(edit);
        Measure(1, 1).CollectVerticalEvents().back()->DeleteWithUndo(edit);
    }
    EXPECT_EQ(Repaired(), "4:72 & 2.:r 4:77!");
}

// The upper hand lacks its first quarter in both cases, and a quarter rest must be put there.
// Below, a voice with a single quarter fits exactly into the gap and looks like the beginning of
// the upper voice, so the rest is hidden. A lower voice that goes on for the whole bar explains
// nothing, so the rest is shown and the bar marked.
TEST_F(MisreadMeasure, OfAPianoGetsAHiddenRestOnlyWhereAVoiceHasGoneOver)
{
    const struct
    {
        const char* name;
        std::string lower;
        bool isHidden;
    } cases[] = {{"the lower staff has the first note of the upper voice", "1:48 & 4:60", true},
                 {"a rest was not read", "1:48 & 4:60 4:62 4:64 4:65", false}};
    for (const auto& [name, lower, isHidden] : cases) {
        Write(0, "4:72 4:74 4:76 4:77");
        Write(1, lower);
        const EditLevel level(edit, undo::Properties);
        Measure(0, 0).CollectVerticalEvents().front()->DeleteWithUndo(edit);
        Manager().UpdateTiming();
        FillGapsBetweenHands(edit, Manager());
        const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
        // Guards the access to the first event below. Four events mean that the gap was filled
        // with one rest and not with several.
        ASSERT_EQ(events.size(), 4u) << name;
        const CDurationChunk& rest = *events.front()->CollectVoices().front();
        EXPECT_TRUE(rest.tag == tags::Rest && rest.GetDurationCode() == duration::Quarter) << name;
        EXPECT_EQ(rest.IsHidden(), isHidden) << name;
        EXPECT_EQ(Measure(0, 0).IsDoubtful(), !isHidden) << name;
        for (const int staff : {0, 1})
            for (CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

/// A line of the page that was taken for tablature leaves them on staves for notes.
TEST_F(MisreadMeasure, KeepsItsFretsAsTheyAre)
{
    for (const int staff : {0, 1})
        Write(staff, "1:72 | 1:72 | 1:72");
    const EditLevel level(edit, undo::Properties);
    for (const int staff : {0, 1})
        Measure(staff, 0).CollectVerticalEvents().front()->DeleteWithUndo(edit);
    // Some frets stand closer than a head's width: 2000 and 2900 are 9 pixels apart, while a head
    // has 13. Others stand almost above one another in the two staves, like 4700 and 4800. Neither
    // may make the repair merge them or add events.
    const struct
    {
        int staff, position, string;
    } frets[] = {{0, 2000, 1}, {0, 2900, 2}, {0, 4700, 5}, {1, 2000, 2}, {1, 4800, 1}, {1, 5700, 3}};
    for (const auto& [staff, position, string] : frets) {
        // The rectangle and the note must be set before the stem is moved into its event, as the
        // pointer here is empty afterwards.
        auto stem = std::make_unique<CTabulatureStemChunk>(document.NextObjectId(), duration::HundredTwentyEighth, 0);
        stem->AddNote(std::make_unique<CTabulatureNoteChunk>(document.NextObjectId())).SetString(string);
        stem->SetRecogRect({{CPoint(position / PositionsInPixel, 0), CSize(HeadWidth, HeadWidth)}, 0});
        InsertVerticalEvent(edit, Measure(staff, 0), position).AttachDurationChunk(std::move(stem), 0);
    }
    Repaired();
    for (const int staff : {0, 1})
        EXPECT_EQ(Measure(staff, 0).CountVerticalEvents(), 3);
}

// The bars have two quarters each, apart from one with 1.5 that fits neither metre. If a single
// bar has four as written, the 4 must be kept; if none has, the numerator becomes 2. The case that
// keeps the 4 comes first, since nothing in the loop puts the metre back.
TEST_F(MisreadMeasure, ShowsThatADigitOfItsMetreWasMisread)
{
    const std::string half = "4:72 4:74 | ", whole = "4:72 4:74 4:76 4:77 | ";
    const struct
    {
        std::string music;
        int32_t numerator;
    } cases[] = {
        {half + whole + half + half + "4:72 8:74 | 4:72 4:71", 4}, // Some are as written.
        {half + half + half + half + "4:72 8:74 | 4:72 4:71", 2},
    };
    for (const auto& [music, numerator] : cases) {
        for (const int staff : {0, 1})
            Write(staff, music);
        Repaired();
        const auto metre = Manager().GetSystems().front()->GetTimeSignature()->GetSignature();
        EXPECT_EQ(metre.numerator, numerator) << music;
        EXPECT_EQ(metre.denominator, 4);
        const EditLevel level(edit, undo::Properties);
        // This music has six bars and not three, so the clean-up has to go further than elsewhere.
        for (const int staff : {0, 1})
            for (int bar = 0; bar < 6; ++bar)
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// Without its rest the upper bar has 3.5 quarters and nothing that shows where the rest was,
// except that the lower staff begins earlier. The rest must be found and put at the beginning, but
// with a doubt.
TEST_F(MisreadMeasure, BeginsLateWhereItsFirstRestWasLostAndTheOtherStaffHasBegunBefore)
{
    Write(1, "1:48 | 2:48 2:50 | 1:48");
    Write(0, "1:72 | 8:r 8:72 8:74 8:76 2:77 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        EventAt(0).DeleteWithUndo(edit);
    }
    EXPECT_EQ(Repaired(), "8:r 8:72 8:74 8:76 2:77");
    EXPECT_TRUE(Measure(0, 1).IsDoubtful());
}

/// Print leaves out the rests of a voice that has only the last note. Alone, that note would have its stem up.
TEST_F(MisreadMeasure, HasASecondVoiceWhereAStemPointsTheWrongWay)
{
    Write(1, "1:48 | 4:48 4:50 4:52 4:50 | 1:48");
    Write(0, "1:72 | 8:63 8:64 4:65 8:65 8:67 4:69 8:57 | 1:72");
    {
        const EditLevel level(edit, undo::Properties);
        // Gives the sixth chord its stem up and the last one its stem down, by flipping just those
        // that point the other way. A low note with its stem down is the sign of a second voice.
        for (const size_t note : {5, 6}) // The first one stands below the middle, too.
            if (ChunkAt(note).IsStemDown() != (note == 6))
                ChunkAt(note).FlipStem(edit, true);
    }
    // Compares the first 32 characters, which cover the six notes of the first voice and the sign
    // for a second one. They make four quarters by themselves. What the second voice contains is
    // left open.
    EXPECT_EQ(Repaired().substr(0, 32), "8:63 8:64 4:65 8:65 8:67 4:69 & ");
}

// Writes two notes on one step in each bar and lets the later one carry a double accidental. It is
// accepted after a flat or in a key with flats, or, for a double sharp, in a key with sharps. A
// double flat without such a reason becomes a single one, while the double sharp in a key with
// flats stays as it was read. Both of these bars are marked.
TEST_F(MisreadMeasure, HasADoubleAccidentalOnlyWhereTheKeyOrANoteBeforeHasASingleOne)
{
    const struct
    {
        const char* name;
        int sharps, step; // each has its own bar, and a name that no other one has
        uint8_t before, printed, read;
        bool isDoubtful;
    } cases[] = {
        {"a bracket before a flat", 0, 2, CNoteChunk::NoAccidental, CNoteChunk::DoubleFlat, CNoteChunk::Flat, true},
        {"a key with flats", -4, 4, CNoteChunk::NoAccidental, CNoteChunk::DoubleFlat, CNoteChunk::DoubleFlat, false},
        {"a flat before it", 0, 5, CNoteChunk::Flat, CNoteChunk::DoubleFlat, CNoteChunk::DoubleFlat, false},
        {"a speck", -4, 1, CNoteChunk::Flat, CNoteChunk::DoubleSharp, CNoteChunk::DoubleSharp, true},
        {"a leading note", 4, 6, CNoteChunk::NoAccidental, CNoteChunk::DoubleSharp, CNoteChunk::DoubleSharp, false},
    };
    const EditLevel level(edit, undo::Properties);
    int bar = 0;
    for (const auto& each : cases) {
        // Each case sets its own key, as the key of the bar before would otherwise leave the
        // result open.
        SetKey(0, bar, each.sharps);
        Chord({0, bar, 0}, duration::Half, {{each.step, each.before}});
        Chord({0, bar++, 8}, duration::Half, {{each.step, each.printed}});
    }
    DoubtDoubleAccidentals(edit, Manager());
    for (const auto& each : cases) {
        // The case's place in the table is also its bar. The subtraction works because the loop
        // goes by reference; a copy would not lie in the table.
        bar = int(&each - cases);
        EXPECT_EQ(Note({0, bar, 8}).GetAccidental(), each.read) << each.name;
        EXPECT_EQ(Measure(0, bar).IsDoubtful(), each.isDoubtful) << each.name;
    }
}

/// The last bar of a piece may be short. With a second, the upper chord begins a head's width before the lower one.
TEST_F(MisreadMeasure, IsNoneWhereTheHandsStrikeTogetherAndOneChordHasASecond)
{
    Write(0, "1:72 | 4:72 4:74+76 4:76");
    Write(1, "1:48 | 4:48 4:50 4:52");
    const EditLevel level(edit, undo::Properties);
    CRect wide = ChunkAt(1).GetRecogRect().rect;
    wide.left -= HeadWidth;
    ChunkAt(1).SetRecogRect({wide, 0});
    EventAt(1).SetPosition(EventAt(1).GetPosition() - HeadWidth * PositionsInPixel);
    // Makes sure that the moved chord is farther away than the usual clearance. If it were not,
    // the test would pass without showing anything about chords with a second.
    ASSERT_GT(HeadWidth * PositionsInPixel, Measure(0, 1).GetNominalClearance());
    Manager().UpdateTiming();
    FillGapsBetweenHands(edit, Manager());
    EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), 3);
    EXPECT_EQ(Measure(1, 1).CountVerticalEvents(), 3);
}

/// Print has no rests between the turns of a broken chord.
TEST_F(MisreadMeasure, IsNoneWhereTheHandsOfAPianoTakeTurns)
{
    // When the hands alternate without a break, one plays wherever the other is silent, and the
    // gaps must be filled with the rests of the original text. In the second turn the lower hand
    // lacks its second eighth. Nobody plays there, so the gaps are not explained and both bars
    // must stay as they were read, with their marks.
    for (const bool lacksNote : {false, true}) {
        const std::string upper = "4:r 8:67 8:72 4:r 8:72 8:67",
                          lower = lacksNote ? "8:48 4.:r 8:48 8:55 4:r" : "8:48 8:55 4:r 8:48 8:55 4:r";
        Write(0, upper);
        Write(1, lower);
        const EditLevel level(edit, undo::Properties);
        for (const int staff : {0, 1}) {
            for (CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
                if (event->CollectNotes().empty())
                    event->DeleteWithUndo(edit);
        }
        Manager().UpdateTiming();
        FillGapsBetweenHands(edit, Manager());
        // The times are needed again after rests may have been put in, so that the listing shows
        // the bars as they are now.
        Manager().UpdateTiming();
        const auto musicOf = [&](int staff) {
            return QString::fromStdString(ListShortScore(Manager(), staff)).section(QLatin1String(" | "), 0, 0);
        };
        EXPECT_EQ(musicOf(0).toStdString(), lacksNote ? "8:67 8:72 8:72 8:67!" : upper);
        EXPECT_EQ(musicOf(1).toStdString(), lacksNote ? "8:48 8:48 8:55!" : lower);
        for (const int staff : {0, 1})
            for (CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

/// Print has no 3 over most of the triplets in such a movement, either.
TEST_F(MisreadMeasure, HasTheTripletsThatFillTheBarWithThoseOfTheOtherHand)
{
    const struct
    {
        const char* name;
        std::string upper, lower;
        // Left empty where the triplets must be restored. In the last case both hands are silent
        // on the fourth beat, so the bar would not be filled, and all notes must stay plain
        // eighths.
        std::string upperAsRead = {}, lowerAsRead = {}; ///< the same, unless they say otherwise
    } cases[] = {
        {"they take turns", "4:r 8t:67 8t:72 8t:76 2:r", "8t:48 8t:52 8t:55 4:r 8t:50 8t:53 8t:57 8t:48 8t:52 8t:55"},
        {"the staff with most of them would also add up with two plain groups and one triplet",
         "4:r 8t:67 8t:72 8t:76 8t:72 8t:76 8t:79 8t:76 8t:79 8t:84", "8t:48 8t:52 8t:55 4:r 2:r & 1:36"},
        {"a melody goes on above them", "2:84 4.:83 8:81 & 8t:67 8t:72 8t:76 4:r 2:r",
         "4:r 8t:48 8t:52 8t:55 2:r & 1:36"},
        {"the bass has an eighth between two notes of a triplet", "2:r 8t:67 8t:72 8t:76 4:r",
         "8t:60 8t:57 8t:53 8t:52 8t:55 8t:60 4:r 8t:48 8t:52 8t:55 & 4.:36 8:38 2:36"},
        {"a note is missing", "4:r 8t:67 8t:72 8t:76 4:r 4:r", "8t:48 8t:52 8t:55 4:r 8t:50 8t:53 8t:57 4:r",
         "8:67 8:72 8:76!", "8:48 8:52 8:55 8:50 8:53 8:57!"},
    };
    // Takes away the tuplets and rests and lets both hands find them together. In the second case
    // the upper staff has three groups of eighths, 4.5 quarters. One triplet would give 1.5 + 1.5
    // + 1 = 4, but the lower hand shows that the bar begins with a rest, so all three must be
    // triplets.
    for (const auto& [name, upper, lower, upperAsRead, lowerAsRead] : cases) {
        Write(0, upper);
        Write(1, lower);
        const EditLevel level(edit, undo::Properties);
        for (const int staff : {0, 1}) {
            // Beams are made while the triplets still give the right times, so that each group
            // gets the beam that print would have.
            AutoBeam(edit, Measure(staff, 0));
            // Looks at the first spanner alone and stops at one that is no tuplet, so it relies on
            // the tuplets standing before the beams, which were made later.
            while (!Staff(staff).GetSpanners().empty() && Staff(staff).GetSpanners().front()->tag == tags::Tuplet)
                Staff(staff).GetSpanners().front()->DeleteWithUndo(edit);
            for (const CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
                for (CDurationChunk* chunk : event->CollectVoices())
                    if (!chunk->HoldsNotes())
                        chunk->DeleteWithUndo(edit);
            Measure(staff, 0).DeleteEmptyVerticalEvents(edit);
        }
        AddTripletsOfBothHands(edit, Manager());
        const auto musicOf = [&](int staff) {
            return QString::fromStdString(ListShortScore(Manager(), staff)).section(QLatin1String(" | "), 0, 0);
        };
        EXPECT_EQ(musicOf(0).toStdString(), upperAsRead.empty() ? upper : upperAsRead) << name;
        EXPECT_EQ(musicOf(1).toStdString(), lowerAsRead.empty() ? lower : lowerAsRead) << name;
        for (const int staff : {0, 1})
            Measure(staff, 0).DeleteMusicWithUndo(edit);
    }
}

// A last eighth read as a quarter makes 4.5 quarters, and a triplet over the three beamed notes
// hides the mistake. Below, eighths at beats 1 and 1.5 show where the upper ones belong, so the
// triplet must go. Two half notes below do not contradict it, and it stays.
TEST_F(MisreadMeasure, LosesATripletThatOnlyMadeItAddUpWhereTheOtherHandContradictsIt)
{
    for (const bool contradicts : {true, false}) {
        // Of four eighths the last one was taken for a quarter.
        Write(0, "8:72 8:74 8:76 8:77 2:72");
        Write(1, contradicts ? "4:48 8:50 8:52 2:48" : "2:48 2:50");
        const EditLevel level(edit, undo::Properties);
        std::vector<CDurationChunk*> chords;
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
            chords.push_back(event->CollectVoices().front());
        CBeamChunkData& beam = CreateBeam(edit, Staff(0));
        for (const size_t index : {0, 1, 2})
            beam.AddStem(*chords[index]);
        chords[3]->SetDurationCodeWithUndo(edit, duration::Quarter);
        AddUnmarkedTuplet(edit, {chords[0], chords[1], chords[2]}, 3, 2);
        AddTripletsOfBothHands(edit, Manager());
        EXPECT_EQ(chords[0]->GetTuplet(0) == nullptr, contradicts);
        for (const int staff : {0, 1})
            Measure(staff, 0).DeleteMusicWithUndo(edit);
    }
}

// A voice that stops early beside a full one gets hidden rests up to the end of the bar, split at
// the beats: after one quarter come a quarter and a half rest. If no voice fills the bar, as in
// the last two cases, something was probably missed, and the bar must stay as it is with its mark.
TEST_F(MisreadMeasure, IsNoneWhereAVoiceEndsBesideAnotherThatFillsTheBar)
{
    const std::pair<const char*, const char*> cases[] = {
        {"4:72 4:74 4:76 4:77 & 2:60", "4:72 4:74 4:76 4:77 & 2:60 2:r"},
        {"1:72 & 4:60", "1:72 & 4:60 4:r 2:r"},
        {"4:72 4:74 4:76 & 2:60", "4:72 4:74 4:76 & 2:60!"},
        {"4:72 4:74 4:76", "4:72 4:74 4:76!"},
    };
    for (const auto& [read, expected] : cases) {
        Write(0, std::string("1:60 | ") + read);
        Manager().UpdateTiming();
        const EditLevel level(edit, undo::Properties);
        FillEndsOfVoices(edit, Manager());
        const std::string bars = "1:60 | " + std::string(expected) + " | ";
        // Compares the beginning of the listing up to the end of the second bar, so that whatever
        // bars follow do not matter. The closing " | " makes sure that nothing stands behind the
        // expected music.
        EXPECT_EQ(ListShortScore(Manager(), 0).substr(0, bars.size()), bars);
        for (CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents()) {
            // Rests must be hidden and notes must not. All rests found here come from the call
            // under test, as the music read has none.
            for (const CDurationChunk* chunk : event->CollectVoices())
                EXPECT_EQ(chunk->IsHidden(), chunk->tag == tags::Rest) << read;
            event->DeleteWithUndo(edit);
        }
        Measure(0, 0).CollectVerticalEvents().front()->DeleteWithUndo(edit);
    }
}

// No voice of the upper hand fills its bar here, but another one may take over. In the first case
// one voice ends at beat 3 and the other goes from 2 to the end. In the third a lower voice enters
// at beat 2, just where the upper hand stops. A voice that was there all along, or no second voice
// at all, does not explain the end.
TEST_F(MisreadMeasure, IsNoneWhereItsVoicesOrTheOtherHandGoOn)
{
    const struct
    {
        const char* name;
        std::string upper, lower; ///< The page has none of their rests.
        bool isFull;
    } cases[] = {
        {"one voice follows the other", "4:72 4:74 4:76 & 2:r 4:60 4:62", "1:48", true},
        {"one of them stops between two eighths", "8:72 4:74 16:76 & 4.:r 8:60 2:62", "1:48", false},
        {"the lower hand takes the melody", "4:72 4:74", "4:48 4:50 4:52 4:53 & 2:r 4:60 4:62", true},
        {"the lower hand goes on as before", "4:72 4:74", "4:48 4:50 4:52 4:53 & 4:60 4:62 4:64 4:65", false},
        {"the lower hand has but one voice", "4:72 4:74", "4:48 4:50 4:52 4:53", false},
    };
    for (const auto& [name, upper, lower, isFull] : cases) {
        Write(0, "1:72 | " + upper);
        Write(1, "1:48 | " + lower);
        const EditLevel level(edit, undo::Properties);
        for (const int staff : {0, 1}) {
            for (CVerticalEventChunk* event : Measure(staff, 1).CollectVerticalEvents())
                for (CDurationChunk* chunk : event->CollectVoices())
                    if (chunk->tag == tags::Rest)
                        chunk->DeleteWithUndo(edit);
            Measure(staff, 1).DeleteEmptyVerticalEvents(edit);
        }
        Manager().UpdateTiming();
        // The bar must be incomplete before the call, or the expected result would say nothing
        // about it.
        ASSERT_TRUE(Measure(0, 1).HasDurationError()) << name;
        FillEndsOfVoices(edit, Manager());
        EXPECT_EQ(Measure(0, 1).HasDurationError(), !isFull) << name;
        for (const int staff : {0, 1})
            for (const int bar : {0, 1})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

TEST_F(MisreadMeasure, IsNoneWhereABeamGoesOverOrVoicesShareARest)
{
    const struct
    {
        const char* name;
        std::string upper, lower;
        // Both count events from 0, and -1 means that the case does not use the field.
        int sharedRest, above; ///< Which event lacks that of the upper voice, and which of the lower hand stands above.
        bool isFull;
    } cases[] = {
        {"two voices share the rest of the lower one", "4:72 4:r 2:74 & 4:60 4:r 2:62", "1:48", 1, -1, true},
        {"a beam comes up where the hand ends", "4:72 4:74", "4:48 4:50 4:52 4:53", -1, 2, true},
        {"it comes down there", "4:72 4:74", "4:48 4:50 4:52 4:53", -1, 1, true},
        {"it came up and went down before", "4:72 4:74", "4:48 4:50 4:52 4:53", -1, 0, false},
    };
    // In the cases with a beam the upper hand ends at beat 2. A lower note on the upper staff
    // explains this if it begins there, event 2, or ends there, event 1. The first event lies too
    // early, and the bar must keep its mark.
    for (const auto& [name, upper, lower, sharedRest, above, isFull] : cases) {
        Write(0, upper);
        Write(1, lower);
        const EditLevel level(edit, undo::Properties);
        if (sharedRest >= 0)
            Measure(0, 0).CollectVerticalEvents()[sharedRest]->GetVoiceChunk(0)->DeleteWithUndo(edit);
        if (above >= 0) {
            CNoteBaseChunk& note =
                *Measure(1, 0).CollectVerticalEvents()[above]->CollectVoices().front()->GetFirstNote();
            // Moves the note to the staff above by the offset in its position parameter. It still
            // belongs to the lower staff's event, which is how a beam that crosses over is kept.
            note.SetParam(CNoteBaseChunk::PositionParam, note.GetParam(CNoteBaseChunk::PositionParam) + OnStaffAbove);
        }
        Manager().UpdateTiming();
        ASSERT_TRUE(Measure(0, 0).HasDurationError()) << name;
        FillEndsOfVoices(edit, Manager());
        EXPECT_EQ(Measure(0, 0).HasDurationError(), !isFull) << name;
        for (const int staff : {0, 1})
            for (CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
                event->DeleteWithUndo(edit);
    }
}

/// The last chord of each staff is an eighth that lost its beam.
TEST_F(MisreadMeasure, KeepsItsLateChordInPlaceWhenItsLengthIsCorrected)
{
    Write(0, "1:72 | 8:72 8:79 8:72 8:79 2:81 | 1:72");
    Write(1, "1:48 | 2:r 4:60 | 1:48");
    const EditLevel level(edit, undo::Properties);
    Measure(1, 1).CollectVerticalEvents().front()->DeleteWithUndo(edit);
    CDurationChunk& late = *Measure(1, 1).CollectVerticalEvents().front()->CollectVoices().front();
    // Two notes of the upper hand visit the lower staff, which makes it plausible that the lower
    // hand is silent for the first half. The chord behind that gap then begins at beat 2 and must
    // stay there when it is shortened, which is checked before and after the change.
    for (const size_t index : {0, 2}) {
        CNoteBaseChunk& note = *ChunkAt(index).GetFirstNote();
        note.SetParam(CNoteBaseChunk::PositionParam, note.GetParam(CNoteBaseChunk::PositionParam) + OnStaffBelow);
    }
    Manager().UpdateTiming();
    FillEndsOfVoices(edit, Manager());
    ASSERT_EQ(late.GetStartTime(), DurationLength(duration::Half, 0));
    ChangeValueWithUndo(edit, late, duration::Eighth, 0);
    EXPECT_EQ(late.GetStartTime(), DurationLength(duration::Half, 0));
}

/// A beam may begin with notes of the upper hand on the lower staff.
TEST_F(MisreadMeasure, IsNotDoubtfulWhereTheOtherHandStandsInItsGap)
{
    // The lower hand enters at beat 2 without a rest. In the second turn the two upper quarters
    // stand on the lower staff, so its first half is not empty on the page and no doubt is needed.
    for (const bool visits : {false, true}) {
        Write(0, "1:72 | 4:72 4:74 2:76 | 1:72");
        Write(1, std::string("1:48 | 2:r 8:48 8:50 ") + (visits ? "4:52" : "4:53") + " | 1:48");
        const EditLevel level(edit, undo::Properties);
        Measure(1, 1).CollectVerticalEvents().front()->DeleteWithUndo(edit);
        if (visits)
            for (const size_t index : {0, 1}) {
                CNoteBaseChunk& note = *ChunkAt(index).GetFirstNote();
                note.SetParam(CNoteBaseChunk::PositionParam,
                              note.GetParam(CNoteBaseChunk::PositionParam) + OnStaffBelow);
            }
        Repaired();
        EXPECT_EQ(Measure(1, 1).IsDoubtful(), !visits);
        for (const int staff : {0, 1})
            for (const int bar : {0, 1, 2})
                for (CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }
}

// In the second bar the upper hand ends with a note on the lower staff, in the third with a hidden
// rest because the other hand goes on. Both bars depend on the lower one. The first has a shown
// rest and stands by itself.
TEST_F(MisreadMeasure, OfOneHandMakesTheOtherDoubtfulWhereTheyShareAVoice)
{
    Write(0, "4:72 4:74 2:r | 4:72 4:74 2:52 | 4:72 4:74 2:r");
    Write(1, "2:48 2:50 | 2:48 2:50 | 2:48 2:50");
    const EditLevel level(edit, undo::Properties);
    const auto lastOf = [&](int bar) {
        return Measure(0, bar).CollectVerticalEvents().back()->CollectVoices().front();
    };
    CNoteBaseChunk& low = *lastOf(1)->GetFirstNote();
    low.SetParam(CNoteBaseChunk::PositionParam, low.GetParam(CNoteBaseChunk::PositionParam) + OnStaffBelow);
    lastOf(2)->HideWithUndo(edit, true); // The other hand goes on.
    Manager().UpdateTiming();
    // Runs the step and writes one sign for each bar, "!" for a doubt. It is called twice: before
    // the lower bars are marked it must find nothing, afterwards the second and third bar.
    const auto listDoubts = [&] {
        DoubtHandsThatShareVoices(Manager());
        std::string doubts;
        for (const int bar : {0, 1, 2})
            doubts += Measure(0, bar).IsDoubtful() ? '!' : '.';
        return doubts;
    };
    EXPECT_EQ(listDoubts(), "...");
    for (const int bar : {0, 1, 2})
        Measure(1, bar).SetDoubtful();
    EXPECT_EQ(listDoubts(), ".!!");
}

/// Two chords as the page shows them, the stem of the first one up and that of the second down, unless it says so.
struct TwoChords
{
    struct Head
    {
        // The heads of a chord are listed from the lowest step to the highest, so that their
        // places can be matched with the chord's notes by index.
        int step, x; // in pixels; a head is 28 wide
    };
    const char* name;
    std::vector<Head> first, second;
    // 1 if the chords must be merged into one event, 2 if they must stay apart.
    size_t moments; // at which they begin
    bool lowerFirst = false;
};

// Heads of two voices that meet may be set side by side, so distance alone does not decide. A
// unison 34 pixels apart, 6 more than a head's width, is one moment. A single note at the same
// distance that lies well below the other is two, because it had room right under it.
TEST_F(MisreadMeasure, VoicesThatMeetBeginTogetherThoughTheirHeadsStandSideBySide)
{
    const TwoChords cases[] = {
        {"a unison", {{2, 0}}, {{2, 34}}, 1},
        {"a voice between the notes of the other", {{2, 0}, {9, 0}}, {{5, 34}}, 1},
        {"a melody", {{2, 0}}, {{3, 40}}, 2},
        {"a note that has room below the other", {{6, 0}}, {{1, 34}}, 2},
        {"a note below the upper head of a second", {{4, 0}, {8, 0}, {9, 28}}, {{1, 44}}, 2},
        {"chords whose outer heads touch", {{0, 0}, {1, 28}, {4, 0}}, {{3, 58}, {4, 86}, {8, 86}}, 2},
        {"voices back to back", {{8, 0}}, {{2, 33}, {9, 33}}, 1, true},
        {"a leap down", {{8, 0}}, {{2, 38}}, 2, true},
    };
    for (const TwoChords& each : cases) {
        const EditLevel level(edit, undo::Properties);
        for (const auto* heads : {&each.first, &each.second}) {
            std::vector<Head> steps;
            // Head without a prefix is the type that Chord takes, not TwoChords::Head. It gets the
            // step alone; the place on the page follows below.
            for (const TwoChords::Head& head : *heads)
                steps.emplace_back(head.step);
            // The second chord begins one unit after the first, so there are two events to merge
            // at the start. The first has its stem up and the second down, or the reverse with
            // lowerFirst.
            CStemChunk& stem = Chord({0, 0, heads == &each.second}, duration::Quarter, steps,
                                     (heads == &each.first) != each.lowerFirst ? Up : Down);
            for (size_t i = 0; i < heads->size(); ++i)
                stem.GetNote(i)->SetRecogRect({CRect(CPoint((*heads)[i].x, 0), CSize(28, 24)), 0});
        }
        MergeCloseEvents(edit, Measure(0, 0));
        EXPECT_EQ(Measure(0, 0).CountVerticalEvents(), each.moments) << each.name;
        for (CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
            event->DeleteWithUndo(edit);
    }
}

/// Otherwise the lower one would stand behind the flag of the upper one, on its own next note.
TEST_F(MisreadMeasure, VoicesShareTheirHeadAlsoWhenItWasReadAPixelApart)
{
    // Two eighths on the same step with stems up and down, read in exactly the same place or one
    // pixel to either side. They must become one event with two voices, and neither may be
    // shifted, since print shows a single head for both.
    for (const int distance : {0, 1, -1}) {
        const EditLevel level(edit, undo::Properties);
        for (const int direction : {Up, Down}) {
            CStemChunk& stem = Chord({0, 0, direction == Down}, duration::Eighth, {5}, direction);
            const RecogRect place = {CRect(CPoint(direction == Down ? 50 + distance : 50, 0), CSize(28, 24)), 0};
            stem.SetRecogRect(place);
            stem.GetNote(0)->SetRecogRect(place);
        }
        MergeCloseEvents(edit, Measure(0, 0));
        CVerticalEventChunk& event = *Measure(0, 0).CollectVerticalEvents().front();
        ASSERT_EQ(event.CountVoices(), 2);
        for (const CDurationChunk* chunk : event.CollectVoices())
            EXPECT_EQ(chunk->GetShift(), 0) << distance;
        event.DeleteWithUndo(edit);
    }
}

// The second and third note are 34 pixels apart and have opposite stems, which could pass for two
// voices that meet. But one ends its beam and the other begins the next, so they follow each other
// and all four events must remain.
TEST_F(MisreadMeasure, NotesOfTwoBeamsFollowEachOtherHoweverCloseTheyStand)
{
    const EditLevel level(edit, undo::Properties);
    const struct
    {
        int step, x;
    } heads[] = {{9, 0}, {8, 60}, {6, 94}, {5, 154}};
    for (int i = 0; i < 4; ++i)
        Chord({0, 0, i}, duration::Sixteenth, {heads[i].step}, i < 2 ? Down : Up)
            .GetNote(0)
            ->SetRecogRect({CRect(CPoint(heads[i].x, 0), CSize(28, 24)), 0});
    // Collected once before the beams are made, so that the same four events can be used for both
    // of them.
    const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
    for (const size_t first : {0, 2}) {
        CBeamChunkData& beam = CreateBeam(edit, *Manager().GetStaff(0));
        for (const size_t index : {first, first + 1})
            beam.AddStem(*events[index]->GetVoiceChunk(0));
    }
    MergeCloseEvents(edit, Measure(0, 0));
    EXPECT_EQ(Measure(0, 0).CountVerticalEvents(), 4);
}

} // namespace
} // namespace vx
