// When notes begin, which bars do not add up, and which voice a note belongs to.

#include "Score/Chunks/ChunkListManager.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ScoreFiles.h"

#include <string>
#include <vector>

namespace vx {

namespace {

using namespace duration;

// Tests on a score that is read from a listing instead of being built by edits. The numbers
// expected below follow from that listing, so a change to it shifts both the table and the index
// used after it.
class LoadedRhythms : public UndoFixture
{
protected:
    // UndoFixture::SetUp is not called here, so its parts and notes are not built. A listing that
    // does not load is a fatal failure, and the test body is then skipped.
    void SetUp() override { LoadListing("rhythms.txt"); }

    // Collects the chunks of the first staff in reading order, bar after bar. The pointers lead
    // into the score itself, so take a new list after an edit.
    std::vector<CDurationChunk*> ListChunks()
    {
        std::vector<CDurationChunk*> chunks;
        for (const CMeasure* measure : Staff(0).GetMeasures()) {
            // A null argument asks for the measure's first chunk and a null result ends the walk,
            // which also covers a measure without chunks.
            for (CDurationChunk* chunk = nullptr; (chunk = measure->GetNextReadingChunk(chunk)) != nullptr;)
                chunks.push_back(chunk);
        }
        return chunks;
    }
};

TEST_F(LoadedRhythms, GetTheTimesThatAreWritten)
{
    // The raw string below begins with a line break, so the table has to as well.
    std::string table = "\n";
    for (const CDurationChunk* chunk : ListChunks()) {
        // In bar 2, three chunks of 14336 make up one quarter. The chunk at 34407 starts 8601
        // units before the beat at 43008, within the time of the chunk before it, and so adds
        // nothing to the bar.
        table += QString::asprintf("%3d %6d %6d %5d %6d\n", chunk->GetMeasure()->GetIndex() + 1, chunk->GetStartTime(),
                                   chunk->GetLength(false), chunk->GetVoice(), chunk->GetDynamicsSource()->GetVolume())
                     .toStdString();
    }
    // A quarter note has 43008 units. The columns are bar, time, length, voice and the velocity in force.
    EXPECT_EQ(table, R"(
  1      0  64512     0     60
  1      0  43008     1     60
  1  43008  43008     1     60
  1  64512  21504     0     60
  2      0  21504     0     60
  2  21504  21504     0     60
  2  34407   8601     0     60
  2  43008  14336     0     90
  2  57344  14336     0     90
  2  71680  14336     0     90
  3      0   3584     0     90
  3   3584   3584     0     90
  3   7168  35840     0     90
  3  43008  43008     0     90
  3  43008  43008     1     90
)");
    // Both voices of bar 1 come to 86016 units, as 64512 + 21504 and as 43008 + 43008.
    for (const auto& bar : Manager().GetSystems())
        EXPECT_FALSE(bar->AnyDurationError());
    // Index 3 is the chunk at 64512, the last one of bar 1.
    EXPECT_EQ(ListChunks()[3]->GetBeam()->GetPieces().size(), 2U);
    EXPECT_EQ(Measure(0, 1).GetDurationDivisions() % 6, 0) << "for eighths and their triplets";
}

TEST_F(LoadedRhythms, FollowEditsOfEarlierElements)
{
    // Looks the chunk up at each call, since one edit deletes a whole bar and the checks run again
    // after the redo.
    const auto lastChunk = [this] { return ListChunks().back(); };
    CheckEach({
        {"delete the triplet's bracket", [&] { Measure(0, 1).FindPiece(tags::Tuplet)->DeleteWithUndo(edit); },
         [&] {
             // Without the bracket the three chunks grow from 14336 to 21504 units: 43008 + 3 *
             // 21504 = 107520, half a quarter more than the bar holds.
             EXPECT_EQ(Measure(0, 1).GetContentLength(), QuarterNote * 5 / 2);
             EXPECT_TRUE(Measure(0, 1).HasDurationError());
         }},
        {"delete the loud mark", [&] { lastChunk()->GetDynamicsSource()->DeleteWithUndo(edit); },
         [&] { EXPECT_EQ(lastChunk()->GetDynamicsSource()->GetVolume(), 60); }},
        {"delete the loud mark's bar, and the mark that the next one has instead",
         [&] {
             // Both deletions belong to one undo step. The second is needed because the last chunk
             // still has a mark to go by once the bar is gone.
             Bar(1).DeleteWithUndo(edit);
             lastChunk()->GetDynamicsSource()->DeleteWithUndo(edit);
         },
         [&] { EXPECT_EQ(lastChunk()->GetDynamicsSource()->GetVolume(), 60); }},
    });
    // CheckEach has undone its edits, so the triplet must fill its bar again and the loud mark
    // must be back in the second bar.
    EXPECT_FALSE(Measure(0, 1).HasDurationError());
    EXPECT_EQ(lastChunk()->GetDynamicsSource()->GetMeasure(), &Measure(0, 1));
}

class TimingTest : public ChordFixture
{
protected:
    enum Sound
    {
        Sung,
        Silent
    };
    // One note or rest for Write. The place counts sixteenths, so the second quarter of a bar
    // normally stands at 4, but it sets just the horizontal position: a whole rest at 7 still
    // fills its bar from the start.
    struct Written
    {
        int place;
        int32_t code;
        int voice = 0;
        Sound sound = Sung;
        int dots = 0;
    };

    // Covers the first two bars of the first staff, from left to right, as some tests have a beam
    // across the barline between them.
    void AssignVoices()
    {
        for (const int bar : {0, 1})
            Measure(0, bar).AssignVoicesAnew(edit);
    }
    void Write(int staff, int bar, const std::vector<Written>& music)
    {
        for (const Written& written : music) {
            // Entries with the same place share one event and are told apart by their voice.
            CVerticalEventChunk& event = Event({staff, bar, written.place});
            if (written.sound == Silent)
                InsertRest(edit, event, written.voice, written.code);
            else
                InsertNote(edit, *GetOrInsertStem(edit, event, written.voice, written.code), NotePositionAt(4));
            // The dots come last because they belong to the chunk that the lines above have just
            // put into this voice.
            event.GetVoiceChunk(written.voice)->ChangeDots(edit, written.dots, false);
        }
    }

    /// Returns one sign for each measure, staff after staff.
    std::string ListMarks()
    {
        // With six bars in each staff, a measure's sign is at staff * 6 + bar. Index 10 is
        // therefore the fifth bar of the second staff.
        std::string marks;
        for (int staff : {0, 1}) {
            for (const CMeasure* measure : Staff(staff).GetMeasures())
                marks += measure->HasDurationError() ? '!' : '.';
        }
        return marks;
    }
};

TEST_F(TimingTest, OnlyBarsThatDoNotAddUpAreMarked)
{
    // A whole rest alone in its voice fills a bar of three or five beats, but beside a quarter it
    // counts as four: 4 + 1 = 5. A voice may enter late, yet it may not pause or stop early unless
    // a rest of the first voice covers the gap. A half rest of the second voice does not do the
    // same for the first.
    const struct
    {
        const char* name;
        // Quarters in the bar, since the time signature is set with a lower number of 4.
        int beats;
        std::vector<Written> music;
        bool marked;
    } cases[] = {
        {"full", 4, {{0, Half, 0, Sung, 1}, {12, Quarter}}, false},
        {"too short", 4, {{0, Half}, {8, Quarter, 0, Sung, 1}}, true},
        {"too long", 3, {{0, Half}, {8, Half}}, true},
        {"whole rest in a shorter bar", 3, {{7, Whole, 0, Silent}}, false},
        {"whole rest in a longer bar", 5, {{7, Whole, 0, Silent}}, false},
        {"whole rest of one voice in a shorter bar", 3, {{0, Half, 0, Sung, 1}, {7, Whole, 1, Silent}}, false},
        {"whole note in a shorter bar", 3, {{0, Whole}}, true},
        {"whole rest and a note", 5, {{0, Whole, 0, Silent}, {12, Quarter}}, false},
        {"second voice ends early", 4, {{0, Whole}, {0, Half, 1}}, true},
        {"second voice enters late", 4, {{0, Half}, {8, Half}, {8, Half, 1}}, false},
        {"second voice has a gap",
         3,
         {{0, Quarter}, {0, Quarter, 1}, {4, Quarter}, {8, Quarter}, {8, Quarter, 1}},
         true},
        {"one rest for two voices",
         3,
         {{0, Quarter}, {0, Quarter, 1}, {4, Quarter, 0, Silent}, {8, Quarter}, {8, Quarter, 1}},
         false},
        {"one half rest for two voices", 3, {{0, Quarter}, {0, Quarter, 1}, {4, Half, 0, Silent}}, false},
        {"half rest beside a second voice",
         3,
         {{0, Quarter}, {0, Quarter, 1}, {4, Half, 0, Silent}, {5, Half, 1}},
         false},
        {"half rest of the second voice", 3, {{0, Quarter}, {0, Quarter, 1}, {4, Half, 1, Silent}}, true},
        {"half rest amid its time", 2, {{0, Quarter}, {2, Half, 1, Silent}, {4, Quarter}}, false},
    };
    for (const auto& row : cases) {
        {
            // Holds the time signature and all the notes together as one step, so that the single
            // undo below clears the bar for the next row.
            const EditLevel step(edit, undo::Properties);
            Bar(1).SetTimeSignatureWithUndo(edit, row.beats, 4);
            Write(0, 1, row.music);
        }
        // The whole string is compared, so a mark that spreads to another bar or to the second
        // staff fails too. "Too short" has 2 + 1.5 = 3.5 of its 4 beats.
        EXPECT_EQ(ListMarks(), row.marked ? ".!.........." : "............") << row.name;
        history.Undo();
        EXPECT_EQ(ListMarks(), "............") << row.name;
    }
}

TEST_F(TimingTest, AMeasureIsDoubtfulUntilItsMusicChanges)
{
    Write(0, 1, {{0, duration::Half}, {8, duration::Half}});
    // This takes no edit and so is no undo step. The flag is part of the state that the edits
    // below start from and that their undo must bring back.
    Measure(0, 1).SetDoubtful();
    const auto isDoubtful = [&] { return Measure(0, 1).IsDoubtful(); };
    // The order matters: the edits add up, so the two that must keep the flag come before the one
    // that clears it.
    CheckInTurn({
        {"turn a stem",
         [&] {
             Stem({0, 1, 0}).FlipStem(edit);
         },
         [&] { EXPECT_TRUE(isDoubtful()); }},
        {"hide a line", [&] { Measure(0, 1).SetParamWithUndo(edit, CMeasure::HiddenLines, 1); },
         [&] { EXPECT_TRUE(isDoubtful()); }},
        {"add a head",
         [&] {
             InsertNote(edit, Stem({0, 1, 0}), NotePositionAt(6));
         },
         [&] { EXPECT_FALSE(isDoubtful()); }},
    });
    Measure(0, 2).SetDoubtful(); // as where a long rest was not read
    CheckInTurn({{"write the long rest", [&] { Bar(2).SetMultiRestWithUndo(edit, 8); },
                  [&] { EXPECT_FALSE(Measure(0, 2).IsDoubtful()); }}});
    // Needs a call of its own, because the added head above has already cleared the flag in its
    // sequence. That sequence is undone by now, so the bar is doubtful again.
    CheckInTurn(
        {{"write an accidental",
          [&] {
              static_cast<CNoteChunk*>(Stem({0, 1, 0}).GetFirstNote())->SetAccidentalWithUndo(edit, CNoteChunk::Sharp);
          },
          [&] { EXPECT_FALSE(isDoubtful()); }}});
    EXPECT_TRUE(isDoubtful()) << "after the undo";
    const LoadedScore stored = SaveAndLoad(document);
    const CSystemManager& manager = stored.document->GetScore().GetParts().front()->GetSystemManager();
    // The flag is stored with the score and belongs to a single measure: the other staff's measure
    // in the same bar comes back without it.
    EXPECT_TRUE(manager.GetSystem(1)->GetMeasure(0)->IsDoubtful());
    EXPECT_FALSE(manager.GetSystem(1)->GetMeasure(1)->IsDoubtful());
}

TEST_F(TimingTest, TupletsThatDivideUnevenlyStillFillTheBar)
{
    // The notes stand a sixteenth apart but last a quarter each, so the bar holds five beats until
    // the tuplet is made.
    for (int place = 0; place < 5; ++place)
        Chord({0, 0, place}, Quarter, {4});
    EXPECT_TRUE(Measure(0, 0).HasDurationError());
    CreateTuplet(edit, Before({0, 0, 0}), After({0, 0, 4})).SetTupletRatioWithText(edit, 5, 4);
    // Each note now lasts 43008 * 4 / 5 = 34406.4 units. Five lengths cut to 34406 would give
    // 172030, two short of the bar's 172032, so the remainder must not get lost.
    EXPECT_EQ(Measure(0, 0).GetContentLength(), 4 * QuarterNote);
    EXPECT_FALSE(Measure(0, 0).HasDurationError());
}

TEST_F(TimingTest, AnotherMetreChecksAllItsBarsAnew)
{
    Write(0, 0, {{0, Whole}});
    // Three beats are too few in this bar at first and just right after the change, while the
    // whole note in the first bar goes the other way. One edit must thus set one mark and remove
    // another.
    Write(1, 4, {{0, Half, 0, Sung, 1}});
    EXPECT_EQ(ListMarks(), "..........!.");
    CheckEach({{"three beats", [&] { Bar(0).SetTimeSignatureWithUndo(edit, 3, 4); },
                [&] { EXPECT_EQ(ListMarks(), "!..........."); }}});
    EXPECT_EQ(ListMarks(), "..........!.");
}

TEST_F(TimingTest, WithoutAMetreTheStavesAreHeldAgainstEachOther)
{
    // With no time signature left, no length is prescribed, and a bar is judged by whether its
    // staves agree.
    Bar(0).GetTimeSignature()->DeleteWithUndo(edit);
    Write(0, 0, {{0, Whole}, {8, Quarter}});
    Write(1, 0, {{0, Whole}, {8, Quarter}});
    Write(0, 1, {{0, Half}});
    Write(1, 1, {{0, Quarter}});
    Write(0, 2, {{0, Quarter}});
    Write(1, 2, {{0, Half}});
    // Five beats in both staves pass. In the next two bars one staff has two beats and the other
    // one, and both are marked, whichever is the longer.
    EXPECT_EQ(ListMarks(), ".!!....!!...");
    EXPECT_EQ(Bar(0).GetContentLength(), 5 * QuarterNote);
}

TEST_F(TimingTest, TimesLieBetweenTheEventsAroundThem)
{
    // The first half note stands at place 2 but begins at time 0, so times and positions have
    // different starting points in this bar.
    Write(0, 1, {{2, Half}, {4, Half}});
    const CMeasure& measure = Measure(0, 1);
    const int32_t first = PositionOf({0, 1, 2});
    const int32_t second = PositionOf({0, 1, 4});
    for (const auto convert : {&CMeasure::TimeToPosition, &CMeasure::TimeToSymbolPosition}) {
        // One quarter is halfway through the first half note, so its position is halfway between
        // the two events. After the last event, the right edge of the measure takes the part of
        // the next one.
        EXPECT_EQ((measure.*convert)(QuarterNote), (first + second) / 2);
        EXPECT_EQ((measure.*convert)(2 * QuarterNote), second);
        EXPECT_EQ((measure.*convert)(3 * QuarterNote), (second + MeasureWidth) / 2);
    }
    // The two conversions differ at the start of the bar: one gives the first event, the other the
    // left edge of the measure.
    EXPECT_EQ(measure.TimeToPosition(0), first);
    EXPECT_EQ(measure.TimeToSymbolPosition(0), 0);
    // The opposite direction: a sign put at the second event's position gets that event's time.
    EXPECT_EQ(InsertDynamic(edit, Measure(0, 1), 5, second).GetTime(), 2 * QuarterNote);
}

TEST_F(TimingTest, VoicesGoOnWhereTheyEnded)
{
    // All three are written into the first free voice, and the lower one first.
    CStemChunk& low = Chord({0, 0, 0}, Half, {0}, Down);
    CStemChunk& high = Chord({0, 0, 0}, Whole, {8});
    CStemChunk& next = Chord({0, 0, 8}, Half, {1}, Down);
    CheckInTurn({{"assign voices", [&] { AssignVoices(); },
                  [&] {
                      EXPECT_EQ(high.GetVoice(), 0);
                      EXPECT_EQ(low.GetVoice(), 1);
                      // The whole note keeps the first voice busy for four beats. The lower half
                      // note ends after two, so the next one carries on its voice and both voices
                      // fill the bar.
                      EXPECT_EQ(next.GetVoice(), 1);
                      EXPECT_EQ(next.GetStartTime(), 2 * QuarterNote);
                      EXPECT_FALSE(Measure(0, 0).HasDurationError());
                  }}});
}

TEST_F(TimingTest, ThreeAndFourVoicesKeepTheirLines)
{
    // One note and the voice expected for it. A larger step is higher on the staff, and voice 0 is
    // the uppermost.
    struct Placed
    {
        int place;
        int32_t code;
        int step;
        int direction;
        int voice; ///< that it must get
    };
    // Each note is written into the first free voice, in the order of its row.
    const struct
    {
        const char* name;
        std::vector<Placed> music;
    } cases[] = {
        {"four voices written from below",
         {{0, Half, -2, Down, 3},
          {0, Half, 2, Down, 2},
          {0, Half, 6, Up, 1},
          {0, Half, 10, Up, 0},
          {8, Half, 3, Down, 2},
          {8, Half, 9, Up, 0},
          {8, Half, -1, Down, 3},
          {8, Half, 5, Up, 1}}},
        {"the middle voice moves between two held ones",
         {{0, Whole, 0, Down, 2}, {0, Half, 4, Up, 1}, {0, Whole, 8, Up, 0}, {8, Half, 8, Up, 1}}},
        {"the inner voices move between two held ones",
         {{0, Half, 2, Down, 2},
          {0, Whole, 10, Up, 0},
          {0, Whole, -2, Down, 3},
          {0, Half, 6, Up, 1},
          {8, Half, -1, Down, 2},
          {8, Half, 9, Up, 1}}},
        {"crossing voices are known by their stems",
         {{0, Whole, 12, Up, 0},
          {0, Half, 5, Up, 1},
          {0, Half, 3, Down, 2},
          {8, Half, 5, Down, 2},
          {8, Half, 3, Up, 1}}},
        {"a voice is taken up after another has moved alone",
         {{0, Whole, 8, Up, 0},
          {0, Quarter, 4, Up, 1},
          {0, Half, 0, Down, 2},
          {4, Quarter, 3, Up, 1},
          {8, Half, 1, Down, 2},
          {8, Half, 4, Up, 1}}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        std::vector<const CStemChunk*> stems;
        {
            // Makes the notes and the assignment a single step, which the one undo at the end of
            // the loop takes back.
            const EditLevel step(edit, undo::Properties);
            for (const Placed& note : row.music)
                stems.push_back(&Chord({0, 0, note.place}, note.code, {note.step}, note.direction));
            AssignVoices();
        }
        // The stems are in the order of the rows, so the index fits both lists. The pointers are
        // not used after the undo.
        for (size_t i = 0; i < stems.size(); ++i) {
            EXPECT_EQ(stems[i]->GetVoice(), row.music[i].voice) << "note " << i;
            // Here the places agree with the times: place 8 gives 8 * 43008 / 4 = 86016, the third
            // beat.
            EXPECT_EQ(stems[i]->GetStartTime(), row.music[i].place * QuarterNote / 4) << "note " << i;
        }
        EXPECT_FALSE(Measure(0, 0).HasDurationError());
        history.Undo();
    }
}

TEST_F(TimingTest, ABeamCarriesTheThirdVoiceOverTheBarline)
{
    CStemChunk& upbeat = Chord({0, 0, 14}, Eighth, {0}, Down);
    upbeat.JoinBeamNext(edit);
    CStemChunk& downbeat = Chord({0, 1, 0}, Eighth, {7}, Down);
    downbeat.JoinBeamPrevious(edit);
    // Without the beam nothing would tie the two bars together, and the voices below would prove
    // nothing.
    ASSERT_TRUE(downbeat.HasBeam());
    Chord({0, 0, 14}, Eighth, {4});
    Chord({0, 0, 14}, Eighth, {8});
    const CStemChunk& lower = Chord({0, 1, 0}, Eighth, {4});
    const CStemChunk& upper = Chord({0, 1, 0}, Eighth, {10});
    CheckInTurn({{"assign voices", [&] { AssignVoices(); },
                  [&] {
                      EXPECT_EQ(upbeat.GetVoice(), 2);
                      // By height this note is in the middle, at 7 between 10 and 4, and would be
                      // second. It keeps the third voice that its beam has in the bar before, and
                      // the lower note gets the second.
                      EXPECT_EQ(downbeat.GetVoice(), 2);
                      EXPECT_EQ(upper.GetVoice(), 0);
                      EXPECT_EQ(lower.GetVoice(), 1);
                  }}});
}

TEST_F(TimingTest, ABeamThatOpensABarAloneStaysUnderTheHeldNoteBeforeIt)
{
    Chord({0, 0, 0}, Whole, {8});
    // Two dots make the half note 2 + 1 + 1/2 = 3.5 beats long, so the upbeat follows it without a
    // gap.
    Chord({0, 0, 0}, Half, {0}, Down).ChangeDots(edit, 2, false);
    CStemChunk& upbeat = Chord({0, 0, 14}, Eighth, {0}, Down);
    upbeat.JoinBeamNext(edit);
    CStemChunk& downbeat = Chord({0, 1, 0}, Eighth, {1}, Down);
    downbeat.JoinBeamPrevious(edit);
    ASSERT_TRUE(downbeat.HasBeam());
    AssignVoices();
    EXPECT_EQ(upbeat.GetVoice(), 1);
    // Nothing else is written in this bar, yet the note does not move up to the first voice.
    EXPECT_EQ(downbeat.GetVoice(), 1);
    EXPECT_EQ(upbeat.GetStartTime(), QuarterNote * 7 / 2);
    EXPECT_FALSE(Measure(0, 0).HasDurationError());
}

TEST_F(TimingTest, OtherVoicesMakeRoomForAFixedOne)
{
    const std::vector stems = {&Chord({0, 0, 0}, Whole, {10}), &Chord({0, 0, 0}, Whole, {-2}),
                               &Chord({0, 0, 0}, Whole, {2}), &Chord({0, 0, 0}, Whole, {6})};
    CheckInTurn({{"the highest note in the fourth voice",
                  [&] {
                      stems[0]->ChangeVoice(edit, 3);
                      AssignVoices();
                  },
                  [&] {
                      // The heights are 10, -2, 2 and 6. With the first one fixed in voice 3, the
                      // others take 0 to 2 from the top: 6 gets 0, 2 gets 1 and -2 gets 2.
                      for (int index = 0; index < 4; ++index)
                          EXPECT_EQ(stems[index]->GetVoice(), 3 - index);
                  }}});
}

TEST_F(TimingTest, AFixedVoiceTakesItsBeamAlongAndStays)
{
    Chord({0, 0, 14}, Eighth, {2}).JoinBeamNext(edit);
    CStemChunk& downbeat = Chord({0, 1, 0}, Eighth, {3});
    downbeat.JoinBeamPrevious(edit);
    ASSERT_TRUE(downbeat.HasBeam());
    CheckInTurn({{"third voice",
                  [&] {
                      // The voice is set before the assignment, which must leave it alone and give
                      // it to the other note of the beam too.
                      Stem({0, 0, 14}).ChangeVoice(edit, 2);
                      AssignVoices();
                  },
                  [&] {
                      EXPECT_NE(Event({0, 0, 14}).GetVoiceChunk(2), nullptr);
                      EXPECT_EQ(downbeat.GetVoice(), 2);
                  }}});
}

TEST_F(TimingTest, ASelectionIsNarrowedAndSortedForACommand)
{
    CStemChunk& late = Chord({0, 1, 0}, Whole, {9});
    CStemChunk& elsewhere = Chord({1, 0, 0}, Whole, {20});
    CStemChunk& early = Chord({0, 0, 8}, Whole, {-2});
    CStemListManager stems;
    // The rest is left out because the list takes stems, which leaves three of the four chunks.
    EXPECT_EQ(stems.CollectChunks({&late, &Rest({0, 0, 0}, Half), &elsewhere, &early}), 3U);
    EXPECT_EQ(stems.KeepStaff(Staff(0)), 2U);
    stems.Sort();
    // The stems were collected with the later bar first, so this order comes from Sort.
    EXPECT_EQ(stems.GetChunks(), (std::vector{&early, &late}));
    EXPECT_EQ(stems.GetHighestTop(), late.GetTop());
    EXPECT_EQ(stems.GetLowestBottom(), early.GetBottom());
}

} // namespace

} // namespace vx
