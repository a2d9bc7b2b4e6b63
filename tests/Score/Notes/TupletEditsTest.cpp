// Edits at tuplets leave the rhythm of all other notes as it was.

#include "Score/Chunks/Notes/NoteValueCodes.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/InvisibleTuplets.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/TupletVoices.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"

namespace vx {
namespace {

// Runs rows of music, change and expected result on the first bar. The helpers look up tuplets and
// chunks anew at each call, so changes can use them between edits that add or remove columns.
class TupletEditsTest : public ChordFixture
{
protected:
    // Music is written as value and key: "8t" is an eighth in a tuplet, "2." a dotted half, "r" a
    // rest, "+" joins the keys of a chord and "&" begins the next voice. In the results "!" stands
    // at the end where a voice does not last as long as the bar.
    struct Row
    {
        const char* music; ///< of the first bar
        std::function<void()> change;
        const char* result;
    };
    void CheckRows(const std::vector<Row>& rows)
    {
        std::vector<EditCase> cases;
        for (const Row& row : rows) {
            cases.push_back({row.music,
                             [&, row] {
                                 WriteShortScore(edit, Manager(), 0, row.music);
                                 row.change();
                             },
                             [&, row] {
                                 // The list holds the bars of the staff, and what follows the
                                 // first " |" is cut off. Without such a mark find gives npos, and
                                 // substr then returns the whole text.
                                 const std::string all = ListShortScore(Manager(), 0);
                                 EXPECT_EQ(all.substr(0, all.find(" |")), row.result);
                             }});
        }
        CheckEach(cases);
    }

    // The pointers belong to the spanners of the staff. After a tuplet has been deleted the list
    // has to be fetched again.
    std::vector<CTupletChunkData*> Tuplets()
    {
        std::vector<CTupletChunkData*> tuplets;
        for (const auto& spanner : Staff(0).GetSpanners()) {
            if (spanner->tag == tags::Tuplet)
                tuplets.push_back(static_cast<CTupletChunkData*>(spanner.get()));
        }
        return tuplets;
    }
    // Counts columns from the left as they are now, so an index names another chunk once a column
    // before it has come or gone. The column must exist and hold a chunk in that voice, as neither
    // is tested.
    CDurationChunk& Chunk(size_t event, int voice = 0)
    {
        return *Measure(0, 0).CollectVerticalEvents()[event]->GetVoiceChunk(voice);
    }
};

TEST_F(TupletEditsTest, ATupletOverAllVoicesLeavesOtherRhythmsAlone)
{
    // Replaces the tuplets of the bar by a single one over the range of the first, and then lets
    // the voices that do not fit into it keep their rhythm. The result must read just like the
    // music before.
    const auto drawAnew = [&] {
        CMeasure& measure = Measure(0, 0);
        // Both places are read before the loop, because the markers go with their tuplet.
        const int32_t start = Tuplets().front()->GetStartMarker()->GetPosition();
        const int32_t end = Tuplets().front()->GetEndMarker()->GetPosition();
        while (!Tuplets().empty())
            Tuplets().front()->DeleteWithUndo(edit);
        LeaveOtherRhythmsAlone(edit, CreateTuplet(edit, {&measure, start}, {&measure, end}));
    };
    std::vector<Row> rows;
    // The rows differ in what stands beside the triplet. In the second one the dotted half begins
    // in the triplet's first column but sounds on far beyond it, so its length must not be scaled.
    for (const char* music : {
             "8t:72 8t:74 8t:76 2.:77 & 4:48 2.:50",
             "8t:72 8t:74 8t:76 2.:77 & 2.:48 4:50",
             "4:72 2.:74 & 8t:60 8t:62 8t:64 2.:48",
             "4t:72 8t:76 2.:77 & 4:48 2.:50",
             "8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:62 8t:64 2.:48",
             "8t:72 8t:74 8t:76 2.:77 & 4t:60 8t:64 2.:48",
             "8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:62 8t:64 2.:65 & 4:48 2.:50",
         })
        rows.push_back({music, drawAnew, music});
    CheckRows(rows);
}

TEST_F(TupletEditsTest, NotesBesideANewTripletStayAtTheirTimes)
{
    // Draws a triplet over the first three columns and puts the notes of the other voice back to
    // their times.
    const auto drawOverFirstThree = [&] {
        // A hidden rest waits for the note behind the group.
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
            if (CDurationChunk* rest = event->GetVoiceChunk(1); rest != nullptr && rest->tag == tags::Rest)
                rest->HideWithUndo(edit, true);
        }
        // The times have to be noted before the tuplet exists, since it shortens what stands under
        // it and moves what follows.
        TimesBesideTuplet others(Measure(0, 0));
        // One unit of room on either side puts the first and third chord inside the range.
        CTupletChunkData& tuplet = CreateTuplet(edit, {&Measure(0, 0), Chunk(0).GetPosition() - 1},
                                                {&Measure(0, 0), Chunk(2).GetPosition() + 1});
        LeaveOtherRhythmsAlone(edit, tuplet);
        others.Restore(edit);
        // In each row the second voice has quarters and a half, which must begin on a quarter once
        // the hidden rest has served its purpose.
        for (const TimedVoice& timed : TimeVoices(Measure(0, 0)))
            EXPECT_EQ(timed.chunk->GetVoice() == 1 ? timed.start % DurationLength(duration::Quarter, 0) : 0, 0);
    };
    // The first voice starts with 3/8 + 3/4, an eighth too much, and fills the bar exactly when
    // the triplet turns 3/8 into 1/4. In the first row the 50 stood at 3/8 behind a hidden eighth
    // rest; it comes to 1/4 and the rest is gone.
    CheckRows({
        {"8:72 8:74 8:76 4:77 4:79 4:79 & 4:48 8:r 4:50 2:52", drawOverFirstThree,
         "8t:72 8t:74 8t:76 4:77 4:79 4:79 & 4:48 4:50 2:52"},
        {"8:72 8:74 8:76 4:77 2:79 & 4:48 4:50 8:r 2:52", drawOverFirstThree,
         "8t:72 8t:74 8t:76 4:77 2:79 & 4:48 4:50 2:52"},
        {"8:72 8:74 8:76 4:77 2:79 & 4:48 4:50 2:52 8:r", drawOverFirstThree,
         "8t:72 8t:74 8t:76 4:77 2:79 & 4:48 4:50 2:52"},
        {"8:72 8:74 8:76 4:77 4:79 4:79 & 4:48 4:50 2:52", drawOverFirstThree,
         "8t:72 8t:74 8t:76 4:77 4:79 4:79 & 4:48 4:50 2:52"},
    });
}

TEST_F(TupletEditsTest, SimilarGroupsGetATupletWhereTheirBarHasRoomForNoMore)
{
    // The pattern is made from the first three chunks themselves, so it matches groups of three
    // eighths in these rows.
    const auto apply = [&] {
        CString threeEighths;
        for (size_t event = 0; event < 3; ++event)
            AppendNoteValueCode(threeEighths, Chunk(event));
        ScorePass(edit, score).ApplyTupletPattern(threeEighths, 3, 2, "3", ScorePass::BeamedAs::Anyhow);
    };
    // Three eighths and a dotted half make 9/8, and a triplet brings them down to 4/4. In the last
    // row four eighths and a half already fill the bar, so the same three eighths are left as they
    // are.
    CheckRows({
        {"8:72 8:74 8:76 2.:77", apply, "8t:72 8t:74 8t:76 2.:77"},
        {"8:72 8:74 8:76 2.:77 & 2.:48 4:50", apply, "8t:72 8t:74 8t:76 2.:77 & 2.:48 4:50"},
        {"8:72 8:74 8:76 8:77 2:79", apply, "8:72 8:74 8:76 8:77 2:79"},
    });
}

TEST_F(TupletEditsTest, ATupletKeepsItsRhythmInOtherVoices)
{
    // Chords are divided between two voices. A single note amid them, such as the 74 in "4:60+72
    // 4:74 2:64+76", appears in both, so neither voice has a gap.
    const auto split = [&] {
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
            event->GetVoiceChunk(0)->Select();
        ScorePass(edit, Part()).SplitSelectedChords();
    };
    const auto restoreDefaults = [&] {
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices())
                chunk->Select();
        }
        ScorePass(edit, Part()).ReleaseSelectedVoices();
    };
    // Makes one group of six out of two triplets: the first gets the ratio 6:4 and reaches behind
    // the sixth note, and the second is deleted. When the sixth note then changes its voice, the
    // quarter there covers three sixths, two rests follow and the note keeps its time.
    const auto moveLastOfSix = [&] {
        Tuplets().front()->SetTupletRatioWithText(edit, 6, 4);
        Tuplets().front()->GetEndMarker()->MoveToMeasure(edit, Measure(0, 0), Chunk(5).GetPosition() + 1);
        Tuplets().back()->DeleteWithUndo(edit);
        MoveToVoiceWithUndo(edit, Chunk(5), 1);
    };
    const auto splitAndRestore = [&] {
        split();
        restoreDefaults();
    };
    // The others stay where they were put, and need what leads up to them.
    const auto restoreFirstColumn = [&] {
        // Setting the voice a chunk already has makes it permanent, which pins the columns that
        // are not released below.
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices())
                chunk->ChangePermanentVoice(edit, chunk->GetVoice());
        }
        Chunk(0).Select();
        Chunk(0, 1).Select();
        ScorePass(edit, Part()).ReleaseSelectedVoices();
    };
    // Hidden notes that play an ornament do not take the voice of the melody.
    const auto hideAndRestore = [&] {
        // The columns begin at 0, 1/4, 3/8 and 1/2, and each has a chunk in the second voice. The
        // third has nothing but that one.
        for (const size_t event : {0, 1, 2, 3})
            Chunk(event, 1).HideWithUndo(edit, true);
        restoreDefaults();
    };
    const auto moveAndRestore = [&] {
        MoveToVoiceWithUndo(edit, Chunk(1), 1);
        // The row ends with the music it began with, so this shows that the move did make a second
        // voice before it was undone by the release.
        EXPECT_NE(ListShortScore(Manager(), 0).find('&'), std::string::npos);
        restoreDefaults();
    };
    // In the last row the low quarter 34 moves behind the voice with the longer line, from second
    // place to third, while both triplet rhythms stay whole.
    CheckRows({
        {"4:72 4:71 2:72 & 4:r 8:74 8:72 2:r", hideAndRestore, "4:72 4:71 2:72 & 4:r 8:74 8:72 2:r"},
        {"4:60 2.:62 & 2:72 2:74", restoreFirstColumn, "4:60 2.:62 & 2:72 2:74"},
        {"4:60 8:62 8:64 2:65", moveAndRestore, "4:60 8:62 8:64 2:65"},
        {"4:60+72 4:74 2:64+76", splitAndRestore, "4:72 4:74 2:76 & 4:60 4:74 2:64"},
        {"8t:60+72 8t:62+74 8t:64+76 2.:77", split, "8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:62 8t:64 2.:77"},
        {"8t:60+72 8t:74 8t:64+76 2.:65+77", split, "8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:74 8t:64 2.:65"},
        {"8t:72 8t:74 8t:76 8t:77 8t:76 8t:74 2:72 & 4:48", moveLastOfSix,
         "8t:72 8t:74 8t:76 8t:77 8t:76 8t:r 2:72 & 4:48 8t:r 8t:r 8t:74 2:r"},
        {"8t:r 8t:54 8t:56 8t:61 8t:58 8t:54 2:60 & 4:34 & 8t:r 4t:58 4t:61 8t:66 2:64", restoreDefaults,
         "8t:r 8t:54 8t:56 8t:61 8t:58 8t:54 2:60 & 8t:r 4t:58 4t:61 8t:66 2:64 & 4:34!"},
    });
}

TEST_F(TupletEditsTest, VoicesWithNotesOfOtherLengthsChangePlacesUntilBothHaveEnded)
{
    // Works between the first two voices, where 1 - voice is the other one. The inner lambda
    // copies its arguments because it runs later.
    const auto move = [&](int voice, bool moves = true) {
        return [=] { EXPECT_EQ(MoveToVoiceWithUndo(edit, Chunk(0, voice), 1 - voice), moves); };
    };
    // Notes are exchanged up to the first time at which both voices have a note ending. For 2 2
    // against 4 2 4 the ends are 1/2 and 1 against 1/4, 3/4 and 1, so the whole bar changes
    // places. A whole note against a lone quarter has no such time, and the move is refused.
    CheckRows({
        {"4:72 2.:74 & 8:60 8:62 2.:64", move(0), "8:60 8:62 2.:74 & 4:72 2.:64"},
        {"4:72 2.:74 & 8:60 8:62 2.:64", move(1), "8:60 8:62 2.:74 & 4:72 2.:64"},
        {"2:72 2:74 & 4:60 2:62 4:64", move(0), "4:60 2:62 4:64 & 2:72 2:74"},
        {"8t:60 8t:62 8t:64 2.:65 & 4:48 2.:50", move(0), "4:48 2.:65 & 8t:60 8t:62 8t:64 2.:50"},
        {"1:72 & 4:60", move(0, false), "1:72 & 4:60!"},
    });
}

/// They are moved one by one where the other voice has notes in their way. The first one leaves a voice that has
/// nothing but hidden rests, which go at once.
TEST_F(TupletEditsTest, RestsMayGoBeforeTheirTurnComesToChangeTheirVoice)
{
    // Hides the rests and shows the notes, then moves the second voice of both bars in a single
    // pass. The second bar is there for its notes in the first voice, which stand in the way.
    const auto moveSecondVoice = [&] {
        for (const int bar : {0, 1}) {
            for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents()) {
                for (CDurationChunk* chunk : event->CollectVoices())
                    chunk->HideWithUndo(edit, !chunk->HoldsNotes());
                if (event->GetVoiceChunk(1) != nullptr)
                    event->GetVoiceChunk(1)->Select();
            }
        }
        ScorePass(edit, Part()).MoveSelectedToVoice(0);
        Part().DeselectAll();
    };
    // Just the first bar is compared. Its hidden whole rest must have made way for the 60 and the
    // rest that follows it.
    CheckRows({{"1:r & 4:60 2.:r | 4:72 2.:74 & 2:62 2:64", moveSecondVoice, "4:60 2.:r"}});
}

TEST_F(TupletEditsTest, ANoteThatChangesItsVoiceLeavesTheOthersUnderItsBeamAndFindsItAgain)
{
    // Puts a beam over the first chunks, takes one note out to the third voice and, if asked,
    // brings it back. The second voice stays empty, and the lists show the moved note behind a
    // single "&".
    const auto move = [&](size_t beamed, size_t moved, bool comesBack) {
        return [=] {
            CBeamChunkData& beam = CreateBeam(edit, Staff(0));
            for (size_t event = 0; event < beamed; ++event)
                beam.AssociateWithUndo(edit, Chunk(event));
            MoveToVoiceWithUndo(edit, static_cast<CNoteChunk&>(*Chunk(moved).GetFirstNote()), 2);
            // Of four stems three remain and keep their beam. Of two just one remains, which
            // cannot carry a beam alone.
            EXPECT_EQ(Chunk(0).HasBeam(), beamed > 2);
            if (!comesBack)
                return;
            MoveToVoiceWithUndo(edit, static_cast<CNoteChunk&>(*Chunk(moved, 2).GetFirstNote()), 0);
            ASSERT_TRUE(Chunk(moved).HasBeam());
            // The full number of stems must be back, also in the row with two, where the beam had
            // gone in the meantime.
            EXPECT_EQ(Chunk(moved).GetBeam()->GetStems().size(), beamed);
        };
    };
    CheckRows({
        {"8:60 8:62 8:64 8:65 2:67", move(4, 1, false), "8:60 8:r 8:64 8:65 2:67 & 8:r 8:62 8:r 8:r 2:r"},
        {"8:60 8:62 4:64 2:67", move(2, 1, false), "8:60 8:r 4:64 2:67 & 8:r 8:62 4:r 2:r"},
        {"8:60 8:62 8:64 8:65 2:67", move(4, 1, true), "8:60 8:62 8:64 8:65 2:67"},
        {"16:60 16:62 16:64 16:65 2.:67", move(4, 3, true), "16:60 16:62 16:64 16:65 2.:67"},
        {"8:60 8:62 4:64 2:67", move(2, 1, true), "8:60 8:62 4:64 2:67"},
    });
}

TEST_F(TupletEditsTest, ColumnsAreJoinedAndComeApartOnlyWhereTheBarHasRoom)
{
    // Selects whole columns, with the voices they hold, and applies the voice pass to them. With
    // wholeBar the measure itself is selected as well, which changes what the pass does with the
    // same notes.
    const auto align = [&](const std::vector<size_t>& events, bool wholeBar) {
        const std::vector<CVerticalEventChunk*> all = Measure(0, 0).CollectVerticalEvents();
        for (const size_t event : events) {
            for (CDurationChunk* chunk : all[event]->CollectVoices())
                chunk->Select();
        }
        if (wholeBar)
            Measure(0, 0).SelectMeasure();
        ScorePass(edit, Part()).ApplyVoicePass();
        // Some rows align twice, and what is still selected would be taken into the second pass.
        Part().DeselectAll();
    };
    // After the join both notes stand in the first column, with stems pointing away from each
    // other and equal shifts, so they line up as one chord would.
    const auto joinFirst = [&] {
        align({0, 1}, false);
        EXPECT_FALSE(static_cast<CStemChunk&>(Chunk(0, 0)).IsStemDown());
        EXPECT_TRUE(static_cast<CStemChunk&>(Chunk(0, 1)).IsStemDown());
        EXPECT_EQ(Chunk(0, 0).GetShift(), Chunk(0, 1).GetShift());
    };
    const auto joinFirstOfTwoVoices = [&] {
        MoveToVoiceWithUndo(edit, Chunk(1), 1);
        joinFirst();
    };
    const auto joinLast = [&] { align({2, 3}, false); };
    // The first pass puts the last two quarters into one column, and the second, applied to that
    // column alone, takes them apart. The stems then point as they do in a single voice again.
    const auto joinLastTwice = [&] {
        joinLast();
        align({2}, false);
        EXPECT_TRUE(static_cast<CStemChunk&>(Chunk(2)).IsStemDown());
        EXPECT_FALSE(static_cast<CStemChunk&>(Chunk(3)).IsStemDown());
    };
    // Selects single notes rather than columns, so a note can be joined to another while a third
    // voice sounds through. In the first row the 74 moves from 5/8 to 1/2; the second voice is
    // busy there, so it gets a third one, and a rest keeps the 76 at 3/4.
    const auto joinNotes = [&](const std::vector<std::pair<size_t, int>>& notes) {
        return [=] {
            for (const auto& [event, voice] : notes)
                Chunk(event, voice).Select();
            ScorePass(edit, Part()).ApplyVoicePass();
            Part().DeselectAll();
        };
    };
    // Five quarters are one too many, and joining two of them leaves four columns that fill the
    // bar. In "4:72 2.:72 & 4:64 2.:64" the bar is already full, so taking the first column apart
    // would need a beat that is not there.
    CheckRows({
        // The new voice is one that nothing sounds in, and what follows waits.
        {"2:72 8:r 8:74 4:76 & 4:60 2.:62", joinNotes({{2, 0}, {3, 0}}),
         "2:72 8:r 8:r 4:76 & 4:60 2.:62 & 2:r 8:74 8:r 4:r"},
        {"2:72 4:69 8:r 8:67 & 2:r 8:r 4.:67 & 2.:58 4:60", joinNotes({{3, 2}, {4, 0}}),
         "2:72 4:69 8:r 8:r & 2:r 8:r 4.:67 & 2.:58 4:60 & 2:r 4:r 8:67 8:r"},
        {"4:72 4:74 4:76 4:77 & 1:60", joinNotes({{1, 0}, {2, 0}}), "4:72 4:74 4:r 4:77 & 1:60 & 4:r 4:76 2:r"},
        {"4:72 4:64 4:72 4:64", joinLast, "4:72 4:64 4:72 & 4:64!"},
        {"4:72 4:64 4:72 4:64", joinLastTwice, "4:72 4:64 4:72 4:64"},
        {"4:72 4:64 4:72 4:64",
         [&] {
             // These four quarters fill the bar, and with the measure selected they stay one voice
             // instead of being joined.
             align({0, 1, 2, 3}, true);
         },
         "4:72 4:64 4:72 4:64"},
        {"4:72 2.:72 & 4:64 2.:64", [&] { align({0}, false); }, "4:72 2.:72 & 4:64 2.:64"},
        {"2:72 & 2:64", [&] { align({0}, false); }, "2:72 & 2:64!"},
        // In a bar with a beat too many, the voice that begins so waits for the others.
        {"4:72 4:64 4:71 4:71 4:71", joinFirst, "4:72 4:71 4:71 4:71 & 4:64 4:r 2:r"},
        {"4:72 4:64 4:71 4:71 4:71", joinFirstOfTwoVoices, "4:72 4:71 4:71 4:71 & 4:64 4:r 4:r 4:r"},
    });
}

TEST_F(TupletEditsTest, AnInvisibleTupletGoesWhereTheBarAddsUpOnlyWithoutIt)
{
    // Leaves the first note of the triplet as a quarter and deletes the other two, with the tuplet
    // hidden or shown. Both pointers are fetched before the deletion, so the second index is still
    // right.
    const auto keepFirstAsQuarter = [&](bool isHidden) {
        return [=] {
            Tuplets().front()->HideWithUndo(edit, isHidden);
            DeleteFromVoices(edit, Measure(0, 0), {&Chunk(1), &Chunk(2)});
            ChangeValueWithUndo(edit, Chunk(0), duration::Quarter, 0);
        };
    };
    const auto shortenFirst = [&] {
        Tuplets().front()->HideWithUndo(edit, true);
        ChangeValueWithUndo(edit, Chunk(0), duration::Eighth, 0);
    };
    // A quarter and a dotted half fill the bar, so the hidden tuplet goes. A visible one stays and
    // makes the quarter last 1/6; with 3/4 that is 11/12, which is too short, or is filled by a
    // tuplet rest where a second voice needs the time. In the third row two plain eighths do the
    // same as the quarter.
    CheckRows({
        {"8t:72 8t:74 8t:76 2.:77", keepFirstAsQuarter(true), "4:72 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77", keepFirstAsQuarter(false), "4t:72 2.:77!"},
        {"4t:72 8t:74 2.:77", shortenFirst, "8:72 8:74 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", keepFirstAsQuarter(true), "4:72 2.:77 & 1:50"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", keepFirstAsQuarter(false), "4t:72 8t:r 2.:77 & 1:50"},
    });
}

TEST_F(TupletEditsTest, AnInvisibleTupletComesBackWithTheNoteThatNeedsIt)
{
    const auto hideAll = [&] {
        for (CTupletChunkData* tuplet : Tuplets())
            tuplet->HideWithUndo(edit, true);
    };
    // Deletes at the same index each time, because in a bar of one voice the next column moves up
    // into the gap.
    const auto remove = [&](size_t first, size_t count) {
        for (size_t i = 0; i < count; ++i)
            DeleteFromVoices(edit, Measure(0, 0), {&Chunk(first)});
    };
    // Divides the gap between two columns: 2 puts a new note in the middle and 8 close behind the
    // left one. The closures below reach it by reference, so a later change applies to rows that
    // have already been built.
    int nearness = 2; // A new note may stand before or behind where the tuplet began.
    // Inserts eighths one after another, the first in front of the column with the index behind.
    // An index equal to the number of columns appends to the bar, and index 0 starts from the left
    // edge.
    const auto write = [&](size_t behind, size_t count) {
        for (size_t i = 0; i < count; ++i, ++behind) {
            const int32_t from = behind == 0 ? 0 : Chunk(behind - 1).GetPosition();
            const bool isLast = behind == Measure(0, 0).CollectVerticalEvents().size();
            const int32_t to = isLast ? MeasureWidth : Chunk(behind).GetPosition();
            CVerticalEventChunk& event = InsertVerticalEvent(edit, Measure(0, 0), from + (to - from) / nearness);
            // The voice has to be found before the stem is made, and the tuplets are fitted last,
            // when the bar can be judged with the new note in it. Position 4 shows up as key 71 in
            // the results.
            const int voice = MakeRoomFor(edit, event, {DurationLength(duration::Eighth, 0), NotePositionAt(4)});
            CStemChunk& stem = *GetOrInsertStem(edit, event, voice, duration::Eighth);
            InsertNote(edit, stem, NotePositionAt(4));
            FitInvisibleTuplets(edit, stem);
        }
    };
    // Hides the tuplets, deletes some notes and writes new ones from the same index on. The two
    // counts may differ, and this is what decides whether the tuplet is still needed.
    const auto rewrite = [&](size_t first, size_t removed, size_t written) {
        return [=] {
            hideAll();
            remove(first, removed);
            write(first, written);
        };
    };
    // Deletes the second and third note and writes new ones at the given places. Another voice
    // keeps the columns here, so the indexes do not move up as they do in remove.
    const auto replace = [&](const std::vector<size_t>& written) {
        return [=] {
            hideAll();
            for (const size_t event : {1, 2})
                DeleteFromVoices(edit, Measure(0, 0), {&Chunk(event)});
            for (const size_t place : written) {
                // A written note may have cost the bar a column. For {1, 2} beside a whole note
                // the first eighth gives "8:72 8:71 2.:77"; place 2 is then the dotted half, so
                // the next eighth needs a new column before it and brings the triplet back.
                if (place == Measure(0, 0).CollectVerticalEvents().size() - 1) {
                    write(place, 1);
                    continue;
                }
                CVerticalEventChunk& event = *Measure(0, 0).CollectVerticalEvents()[place];
                const int voice = MakeRoomFor(edit, event, {DurationLength(duration::Eighth, 0), NotePositionAt(4)});
                CStemChunk& stem = *GetOrInsertStem(edit, event, voice, duration::Eighth);
                InsertNote(edit, stem, NotePositionAt(4));
                FitInvisibleTuplets(edit, stem);
            }
        };
    };
    // Replaces a single note inside a column that remains. Which voice the new note gets is left
    // to MakeRoomFor, guided by a high or a low position, and the result shows whether it is the
    // one that was emptied. Key 57 marks the new notes of the lower voice.
    const auto replaceOne = [&](size_t place, int voice) {
        return [=] {
            hideAll();
            DeleteFromVoices(edit, Measure(0, 0), {&Chunk(place, voice)});
            CVerticalEventChunk& event = *Measure(0, 0).CollectVerticalEvents()[place];
            const int32_t position = NotePositionAt(voice == 0 ? 4 : -4);
            const int found = MakeRoomFor(edit, event, {DurationLength(duration::Eighth, 0), position});
            CStemChunk& stem = *GetOrInsertStem(edit, event, found, duration::Eighth);
            InsertNote(edit, stem, position);
            FitInvisibleTuplets(edit, stem);
        };
    };
    // The dotted half is shortened and restored, so the bar is too short for a moment. Then two
    // sixteenths and an eighth make up the first quarter, and the bar adds up without the triplet.
    const auto rewriteAndShorten = [&] {
        rewrite(0, 2, 2)();
        ChangeValueWithUndo(edit, Chunk(3), duration::Half, 0);
        ChangeValueWithUndo(edit, Chunk(3), duration::Half, 1);
        ChangeValueWithUndo(edit, Chunk(0), duration::Sixteenth, 0);
        ChangeValueWithUndo(edit, Chunk(1), duration::Sixteenth, 0);
    };
    // Deletes from the back so that the lower indexes stay right. Nine of the twelve notes remain,
    // so index 9 is the end of the bar.
    const auto dropFirstTripletAndAppend = [&](size_t written) {
        return [=] {
            hideAll();
            for (const size_t event : {2, 1, 0})
                remove(event, 1);
            write(9, written);
        };
    };
    // Deletes from the back, where the remaining indexes hold, but writes from the front: each new
    // note restores the count that the next index relies on. The notes for 3 and 6 stand between
    // two tuplets and must join the one behind them.
    const auto rewriteEachFirst = [&] {
        hideAll();
        for (const size_t first : {6, 3, 0})
            remove(first, 1);
        for (const size_t first : {0, 3, 6})
            write(first, 1);
    };
    // The same order with the last note of each group, which must join the tuplet before it
    // although the next one begins right behind.
    const auto rewriteEachLast = [&] {
        hideAll();
        for (const size_t last : {8, 5, 2})
            remove(last, 1);
        for (const size_t last : {2, 5, 8})
            write(last, 1);
    };
    // Five eighths between two quarters make 9/8. The ratio 5:4 brings them to 4/8 and the bar to
    // 4/4, so the hidden tuplet is needed again for the notes that are rewritten.
    const auto rewriteFirstOfFive = [&](size_t count) {
        return [=] {
            CTupletChunkData& five = CreateTuplet(edit, {&Measure(0, 0), Chunk(1).GetPosition() - 1},
                                                  {&Measure(0, 0), Chunk(5).GetPosition() + 1});
            five.SetTupletRatioWithText(edit, 5, 4);
            rewrite(1, count, count)();
        };
    };
    const char* const fourTriplets = "8t:60 8t:62 8t:64 8t:65 8t:67 8t:69 8t:71 8t:72 8t:74 8t:76 8t:77 8t:79";
    // One eighth in place of two leaves 1/8 + 1/8 + 3/4, a full bar, and the triplet goes. Two
    // eighths in place of two would make 9/8, so the triplet stays. With nothing written the bar
    // is too short either way and the remaining notes keep their tuplet.
    const std::vector<Row> rows = {
        // A new note decides about no tuplet that it does not stand in or beside.
        {fourTriplets, dropFirstTripletAndAppend(1), "8t:65 8t:67 8t:69 8t:71 8t:72 8t:74 8t:76 8t:77 8t:79 8:71!"},
        {fourTriplets, dropFirstTripletAndAppend(2), "8t:65 8t:67 8t:69 8t:71 8t:72 8t:74 8t:76 8t:77 8t:79 8:71 8:71"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(2, 1, 0), "8t:72 8t:74 2.:77!"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(1, 2, 1), "8:72 8:71 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(1, 2, 2), "8t:72 8t:71 8t:71 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(0, 3, 2), "8:71 8:71 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(0, 3, 3), "8t:71 8t:71 8t:71 2.:77"},
        {"8t:72 8t:74 8t:76 8t:72 8t:74 8t:76 2:77", rewrite(3, 2, 2), "8t:72 8t:74 8t:76 8t:71 8t:71 8t:76 2:77"},
        {"8t:72 8t:74 8t:76 8t:72 8t:74 8t:76 2:77", rewrite(2, 2, 2), "8t:72 8t:74 8t:71 8t:71 8t:74 8t:76 2:77"},
        {"8t:72 8t:74 8t:76 2.:77", rewriteAndShorten, "16:71 16:71 8:76 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(0, 1, 1), "8t:71 8t:74 8t:76 2.:77"},
        {"8t:72 8t:74 8t:76 2.:77", rewrite(0, 2, 2), "8t:71 8t:71 8t:76 2.:77"},
        {"2.:77 8t:72 8t:74 8t:76", rewrite(1, 1, 1), "2.:77 8t:71 8t:74 8t:76"},
        {"2.:77 8t:72 8t:74 8t:76", rewrite(1, 2, 2), "2.:77 8t:71 8t:71 8t:76"},
        {"4:77 4t:72 8t:74 2:76", rewrite(1, 1, 1), "4:77 8:71 8:74 2:76"},
        {"8t:60 8t:62 8t:64 8t:65 8t:67 8t:69 8t:71 8t:72 8t:74 4:76", rewriteEachFirst,
         "8t:71 8t:62 8t:64 8t:71 8t:67 8t:69 8t:71 8t:72 8t:74 4:76"},
        {"8t:60 8t:62 8t:64 8t:65 8t:67 8t:69 8t:71 8t:72 8t:74 4:76", rewriteEachLast,
         "8t:60 8t:62 8t:71 8t:65 8t:67 8t:71 8t:71 8t:72 8t:71 4:76"},
        {"4:60 8:62 8:64 8:65 8:67 8:69 4:70", rewriteFirstOfFive(1), "4:60 8t:71 8t:64 8t:65 8t:67 8t:69 4:70"},
        {"4:60 8:62 8:64 8:65 8:67 8:69 4:70", rewriteFirstOfFive(2), "4:60 8t:71 8t:71 8t:65 8t:67 8t:69 4:70"},
        // Hidden rests keep the time of deleted notes beside another voice.
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", replace({}), "8t:72 8t:r 8t:r 2.:77 & 1:50"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", replace({1}), "8:72 8:71 2.:77 & 1:50"},
        {"8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:62 8t:64 2.:50", replace({1}),
         "8t:72 8t:71 8t:r 2.:77 & 8t:60 8t:62 8t:64 2.:50"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", replace({1, 2}), "8t:72 8t:71 8t:71 2.:77 & 1:50"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", replaceOne(0, 0), "8t:71 8t:74 8t:76 2.:77 & 1:50"},
        {"1:79 & 8t:60 8t:62 8t:64 2.:50", replaceOne(0, 1), "1:79 & 8t:57 8t:62 8t:64 2.:50"},
        {"4:77 8t:72 8t:74 8t:76 2:77 & 4:50 2.:52", replaceOne(1, 0), "4:77 8t:71 8t:74 8t:76 2:77 & 4:50 2.:52"},
        {"4:77 2.:79 & 4:50 8t:60 8t:62 8t:64 2:50", replaceOne(1, 1), "4:77 2.:79 & 4:50 8t:57 8t:62 8t:64 2:50"},
    };
    // The same results are expected whether a new note stands midway or close to its left
    // neighbour.
    for (const int distance : {2, 8}) {
        nearness = distance;
        CheckRows(rows);
    }
}

TEST_F(TupletEditsTest, HiddenRestsOfAnotherVoiceKeepNoTuplet)
{
    // Deletes the notes of the first voice over a triplet whose other voice has nothing but hidden
    // rests, which must not keep the tuplet alive.
    const auto deleteNotes = [&](bool forAllVoices) {
        return [=] {
            for (CTupletChunkData* tuplet : Tuplets())
                tuplet->HideWithUndo(edit, true);
            if (forAllVoices) {
                // Leaves a single tuplet that counts for both voices, in place of one for each.
                Tuplets().back()->DeleteWithUndo(edit);
                Tuplets().front()->ChangeVoice(edit, CLongChunkData::AllVoices);
            }
            for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
                CDurationChunk* second = event->GetVoiceChunk(1);
                if (second != nullptr && second->tag == tags::Rest)
                    second->HideWithUndo(edit, true);
            }
            for (size_t event = 0; event < 3; ++event)
                Chunk(event).Select();
            Part().DeleteSelection(edit);
            EXPECT_TRUE(Tuplets().empty());
        };
    };
    // Both kinds of tuplet must give the same lists. The three triplet rests become one quarter
    // rest of the same length, 3 × 1/12.
    for (const bool forAllVoices : {false, true}) {
        CheckRows({
            {"8t:72 8t:74 8t:76 2.:77 & 8t:r 8t:r 8t:r 2.:r", deleteNotes(forAllVoices), "2.:77 & 4:r 2.:r"},
            {"8t:72 8t:74 8t:76 2.:77 & 8t:r 8t:r 8t:r 2.:50", deleteNotes(forAllVoices), "4:r 2.:77 & 4:r 2.:50"},
        });
    }
}

TEST_F(TupletEditsTest, ATupletGoesWithTheLastOfItsNotes)
{
    // Deletes the first notes in one go. The tuplet must remain as long as one of its three notes
    // does.
    const auto deleteFirst = [&](size_t count) {
        return [=] {
            for (size_t event = 0; event < count; ++event)
                Chunk(event).Select();
            Part().DeleteSelection(edit);
            EXPECT_EQ(Tuplets().size(), count == 3 ? 0U : 1U);
        };
    };
    // The indexes hold from one deletion to the next because the row has a whole note in a second
    // voice, so rests keep the columns.
    const auto deleteOneByOne = [&] {
        for (size_t event = 0; event < 3; ++event)
            DeleteFromVoices(edit, Measure(0, 0), {&Chunk(event)});
        EXPECT_TRUE(Tuplets().empty());
    };
    // Alone in the bar, the dotted half is left without a rest before it. Beside a whole note a
    // quarter rest takes the place of the three notes, and with one note left the two rests stay
    // in the tuplet.
    CheckRows({
        {"8t:72 8t:74 8t:76 2.:77", deleteFirst(3), "2.:77!"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:48", deleteFirst(3), "4:r 2.:77 & 1:48"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:50", deleteOneByOne, "4:r 2.:77 & 1:50"},
        {"8t:72 8t:74 8t:76 2.:77 & 1:52", deleteFirst(2), "8t:r 8t:r 8t:76 2.:77 & 1:52"},
    });
}

TEST_F(TupletEditsTest, GraceNotesAreDeletedWithTheirInvisibleTuplet)
{
    // Turns the first notes into grace notes and deletes all three in one go, with their tuplet
    // hidden.
    const auto deleteAfter = [&](size_t graceNotes) {
        return [=] {
            Tuplets().front()->HideWithUndo(edit, true);
            for (size_t event = 0; event < 3; ++event) {
                if (event < graceNotes)
                    Chunk(event).GetVerticalEvent()->SetGraceWithUndo(edit, CVerticalEventChunk::Appoggiatura);
                Chunk(event).Select();
            }
            Part().DeleteSelection(edit);
            EXPECT_TRUE(Tuplets().empty());
        };
    };
    // The whole note fills the bar by itself, so no rest may be left where the three notes stood.
    // In the last row one is a grace note and two are not, and the tuplet must go all the same.
    CheckRows({
        {"8t:72 8t:74 8t:76 1:77", deleteAfter(3), "1:77"},
        {"8t:72 8t:74 8t:76 1:77 & 1:48", deleteAfter(3), "1:77 & 1:48"},
        {"8t:72 8t:74 8t:76 1:77", deleteAfter(1), "1:77"},
    });
}

} // namespace
} // namespace vx
