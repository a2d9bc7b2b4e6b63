// Staves with several voices: what the user puts into one, takes out of it or lengthens leaves all others in their
// times. A long random run: RANDOM_RUNS=20000 in the environment.

#include "Score/Edits/VoiceRoom.h"
#include "Score/Edits/CorrectedMeasure.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/StemsBesideVoices.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <map>
#include <random>
#include <string>

namespace vx {
namespace {

using namespace duration;

// Times are counted in sixteenths of a whole note: a quarter takes 4 places, a half note 8 and a
// bar of four quarters 16.
constexpr int32_t Place = WholeNote / 16;

// The helpers write voices into the first bar, edit them and turn what TimeVoices then reports
// into short texts to compare. Put, Delete and ChangeValue each end with UpdateVoices, and the
// expected texts describe the bar after that step; Write leaves it out, as it only sets up the
// notes. ListVoices keeps the voices apart, while ListTimes mixes them, for edits where only the
// times count.
class VoiceRoomTest : public ChordFixture
{
protected:
    /// One note after the other, from a place of the first bar on; a value of 0 leaves out a quarter.
    void Write(int voice, int place, const std::vector<int32_t>& codes, bool hiddenRests = false)
    {
        for (const int32_t code : codes) {
            const At at = {0, 0, place};
            if (hiddenRests)
                InsertRest(edit, Event(at), voice, code)->HideWithUndo(edit, true);
            else
                InsertNote(edit, *GetOrInsertStem(edit, Event(at), voice, code), NotePositionAt(voice == 0 ? 7 : 1));
            // The next place follows from the undotted length, so {Quarter, Half} from place 0
            // gives notes at 0 and 4. A dot that is added later does not count here, and a test
            // then has to begin another Write at the right place. A value shorter than a sixteenth
            // would divide to 0 and leave the next one at the same place.
            place += DurationLength(code, 0) / Place;
        }
    }

    /// As the insert tool does.
    void Put(CVerticalEventChunk& event, int32_t code)
    {
        // MakeRoomFor picks the voice by itself and has to run before the stem is made. When it
        // returns a negative number, nothing is inserted and the bar is left without an update.
        const int voice = MakeRoomFor(edit, event, {DurationLength(code, 0), NotePositionAt(0)});
        if (voice < 0)
            return;
        InsertNote(edit, *GetOrInsertStem(edit, event, voice, code), NotePositionAt(0));
        event.GetMeasure()->UpdateVoices(edit);
    }
    void Delete(CDurationChunk& chunk)
    {
        // The measure is fetched before the deletion, so that the update after it no longer needs
        // the chunk.
        CMeasure& measure = *chunk.GetMeasure();
        DeleteFromVoices(edit, measure, {&chunk});
        measure.UpdateVoices(edit);
    }
    void ChangeValue(CDurationChunk& chunk, int32_t code)
    {
        // The last 0 stands for no dots: a dotted eighth at place 2 that is changed to an eighth
        // ends at 4 and no longer at 5.
        ChangeValueWithUndo(edit, chunk, code, 0);
        chunk.GetMeasure()->UpdateVoices(edit);
    }

    std::vector<TimedVoice> Notes()
    {
        // Rests, hidden ones too, are dropped here, so a gap in a voice shows only as a jump
        // between two notes. The order stays that of TimeVoices: by time, and the upper voice
        // first where two notes begin together.
        std::vector<TimedVoice> notes = TimeVoices(Measure(0, 0));
        notes.erase(std::remove_if(notes.begin(), notes.end(), [](auto& one) { return !one.chunk->HoldsNotes(); }),
                    notes.end());
        return notes;
    }
    /// All that the voices hold, hidden rests as "r".
    std::string ListVoices()
    {
        // Each entry brings its own leading blank, and a voice without entries adds nothing but
        // its separator. Two quarters in the first voice alone read " 0+4 4+4 & & &".
        std::array<std::string, CVerticalEventChunk::VoiceCount> voices;
        for (const TimedVoice& one : TimeVoices(Measure(0, 0)))
            voices[one.chunk->GetVoice()] += " " + std::to_string(one.start / Place) + "+" +
                                             std::to_string((one.end - one.start) / Place) +
                                             (one.chunk->HoldsNotes() ? "" : "r");
        return voices[0] + " &" + voices[1] + " &" + voices[2] + " &" + voices[3];
    }
    bool HasSeveralVoices()
    {
        // In a bar without notes the search has nothing to visit, so front() is not called on the
        // empty list and the answer is false.
        const std::vector<TimedVoice> notes = Notes();
        return std::any_of(notes.begin(), notes.end(), [&](const TimedVoice& note) {
            return note.chunk->GetVoice() != notes.front().chunk->GetVoice();
        });
    }
    /// The places at which notes begin, sorted, with their lengths: "0+4 4+8 12+4".
    std::string ListTimes()
    {
        std::vector<std::pair<int, int>> times;
        for (const TimedVoice& note : Notes())
            times.emplace_back(note.start / Place, (note.end - note.start) / Place);
        // Sorting by start and then by length makes the text independent of the voices: a quarter
        // and a half note that both begin at 0 are "0+4 0+8", whichever of them is the upper one.
        // The mark "!" at the end tells that the measure has a duration error.
        std::sort(times.begin(), times.end());
        std::string text;
        for (const auto& [start, length] : times)
            text += (text.empty() ? "" : " ") + std::to_string(start) + "+" + std::to_string(length);
        return text + (Measure(0, 0).HasDurationError() ? "!" : "");
    }
};

/// As on a page where three values were misread, one of them in the upper voice.
/// A page was read with a half note in place of a quarter. So what follows that stands in a voice of its own, or the
/// bar has become too long.
TEST_F(VoiceRoomTest, ACorrectedValueBringsAMisreadMeasureInOrder)
{
    // In the first row the half note 72 lasts until place 8, so 74 at place 4 needed a voice of
    // its own. As a quarter, 72 ends at 4, just where 74 begins, and all four notes fit into one
    // voice. The fourth row must keep its voices: the eighth 65 still leaves its voice at 14 of 16
    // places, so only the value of 72 changes.
    const struct
    {
        const char* name;
        const char* read; ///< Rests are hidden.
        int key;          ///< of the note that is to be a quarter
        const char* corrected;
    } cases[] = {
        {"one voice", "2:72 2:r & 4:r 4:74 4:76 4:77", 72, "4:72 4:74 4:76 4:77"},
        {"two voices", "4:60 4:62 4:64 4:65 & 2:72 4:76 4:77 & 4:r 4:74 2:r", 72,
         "4:72 4:74 4:76 4:77 & 4:60 4:62 4:64 4:65"},
        {"notes that have changed their voices", "2:72 4:60 4:77 & 4:62 4:74 4:76 4:64 & 4:r 4:65 2:r", 72,
         "4:72 4:74 4:76 4:77 & 4:62 4:65 4:60 4:64"},
        {"a note that is still wrong", "4:60 4:62 4:64 8:65 & 2:72 4:76 4:77 & 4:r 4:74 2:r", 72,
         "4:60 4:62 4:64 8:65 & 4:72 4:76 4:77 & 4:r 4:74 2:r!"},
        {"a bar that has become too long", "4:72 4:74 2:76 4:r & 2:60 2:62 4:64", 62,
         "4:72 4:74 2:76 & 2:60 4:62 4:64"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        // A new part for each row keeps the stems, voices and bar settings of the row before out
        // of the next one.
        score.RemovePartAt(0);
        AddPart({CClefChunk::Treble});
        CSystemManager& manager = Part().GetSystemManager();
        WriteShortScore(edit, manager, 0, row.read);
        CDurationChunk* wrong = nullptr;
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices()) {
                chunk->SetRecogRect({CRect(100, 100, 120, 120), 0});
                if (!chunk->HoldsNotes()) {
                    chunk->HideWithUndo(edit, true);
                    continue;
                }
                const int key = event->GetVoiceChunk(chunk->GetVoice())->GetFirstNote()->GetMidiKey();
                // The key has to occur exactly once among the notes of a row: the last match wins,
                // and the edit below uses the pointer without a test.
                wrong = key == row.key ? chunk : wrong;
                // Stems go down below key 70 and up from there on, whatever voice the note was
                // read into. In the third row this is what sets 60 apart from 72 and 77, though
                // all three stand in the first voice; each then goes to the voice of its stems and
                // keeps its time.
                if (chunk->IsStemDown() != (key < 70))
                    static_cast<CStemChunk*>(chunk)->FlipStem(edit);
            }
        }
        // Only the last row starts with this turned off: its voices are 20 places long. With 62 as
        // a quarter, the lower voice is 8 + 4 + 4 = 16 long and the hidden rest of the upper one
        // can go, after which the check expects the bar to follow the metre again.
        Bar(0).SetParam(CSystem::FollowMetre, Bar(0).GetContentLength() <= WholeNote);
        CheckEach({{row.name, [&] { ChangeValue(*wrong, Quarter); },
                    [&] {
                        const std::string now = ListShortScore(manager, 0);
                        EXPECT_EQ(now.substr(0, now.find(" |")), row.corrected);
                        EXPECT_TRUE(Bar(0).FollowsMetre());
                    }}});
    }
}

/// The last triplet of the upper voice was read as one of the lower voice, and that one's quarters as a triplet.
TEST_F(VoiceRoomTest, ATripletThatIsPutIntoItsVoiceBeginsWithWhatStandsThere)
{
    // The lower voice holds three quarters and a triplet of one quarter, which is 4 quarters in a
    // bar of 3. With the wrong triplet its first three quarters last only 2, so the other triplet
    // begins at the third quarter and the bar seems to be right. There it meets the end of 72 and
    // 74, to which it belongs.
    score.RemovePartAt(0);
    AddPart({CClefChunk::Treble});
    Bar(0).SetTimeSignatureWithUndo(edit, 3, 4);
    WriteShortScore(edit, Part().GetSystemManager(), 0, "4:72 4:74 & 4:60 4:62 4:64 8t:77 8t:79 8t:81");
    for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
        for (CDurationChunk* chunk : event->CollectVoices())
            chunk->SetRecogRect({CRect(100, 100, 120, 120), 0});
    }
    // The list is built anew at each call, because the edits change which notes the lower voice
    // has. It needs at least first + 3 notes in that voice: 0 gives the quarters, 3 the triplet,
    // as long as that has not moved up.
    const auto group = [&](size_t first) { // three of the lower voice's notes
        std::vector<CDurationChunk*> chunks;
        for (const TimedVoice& timed : TimeVoices(Measure(0, 0))) {
            if (timed.chunk->GetVoice() == 1)
                chunks.push_back(timed.chunk);
        }
        return std::vector<CDurationChunk*>(chunks.begin() + first, chunks.begin() + first + 3);
    };
    CTupletChunkData& wrong = CreateTuplet(edit, {&Measure(0, 0), group(0).front()->GetPosition() - 1},
                                           {&Measure(0, 0), group(3).front()->GetPosition() + 1});
    wrong.ChangeVoice(edit, 1);
    wrong.SetTupletRatioWithText(edit, 3, 2);
    // Both orders below erase this triplet, so each looks it up by its id at that moment and holds
    // no reference across the edits.
    const int32_t id = wrong.GetId();

    const auto moveUp = [&] {
        for (CDurationChunk* chunk : group(3))
            chunk->Select();
        EXPECT_TRUE(ScorePass(edit, Part()).MoveSelectedToVoice(0));
    };
    const auto eraseWrong = [&] {
        Staff(0).FindLongChunkData(id)->DeleteWithUndo(edit);
        SettleCorrectedMeasure(edit, Measure(0, 0));
    };
    const auto check = [&] {
        const std::string now = ListShortScore(Part().GetSystemManager(), 0);
        EXPECT_EQ(now.substr(0, now.find(" |")), "4:72 4:74 8t:77 8t:79 8t:81 & 4:60 4:62 4:64");
    };
    // Both orders have to end alike, though they pass through different bars. When the wrong
    // triplet goes first, the lower voice is a quarter too long until its last three notes have
    // moved up.
    CheckEach({{"first the voice", [&] { moveUp(), eraseWrong(); }, check},
               {"first the triplet", [&] { eraseWrong(), moveUp(); }, check}});
}

TEST_F(VoiceRoomTest, AChordThatIsTiedToASmallNoteKeepsItsTimeInAnotherVoice)
{
    // Hidden rests fill the upper voice up to place 12, where its only note begins. The dotted
    // half note of the lower voice covers just these 12 places, so it can take the room of both
    // rests without pushing that note away.
    Write(0, 0, {Half, Quarter}, true);
    Write(0, 12, {Quarter});
    Write(1, 0, {Half});
    Stem({0, 0, 0}, 1).ChangeDots(edit, 1, false);
    CVerticalEventChunk& small = InsertVerticalEvent(edit, Measure(0, 0), PositionOf({0, 0, 0}) - 1500);
    small.SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
    // Position 1 is also the one that Write gives to the lower voice, so the small note has a note
    // of the same pitch after it to be tied to.
    CNoteChunk& note = InsertNote(edit, *GetOrInsertStem(edit, small, 1, Eighth), NotePositionAt(1));
    ASSERT_NE(note.TieToNextWithUndo(edit, false), nullptr);

    // The small note and the chord move together. The chord must keep its dot: without it, it
    // would end at 8 and leave 4 places open before the quarter at 12.
    MoveToVoiceWithUndo(edit, {note.GetStem(), &Stem({0, 0, 0}, 1)}, 0);
    EXPECT_FALSE(Measure(0, 0).HasDurationError());
    EXPECT_EQ(Stem({0, 0, 0}).GetDots(), 1);
    EXPECT_EQ(Event({0, 0, 12}).GetTime(), 12 * Place);
}

TEST_F(VoiceRoomTest, WrongValuesOfTwoVoicesAreCorrectedInAnyOrder)
{
    const auto correct = [&](std::array<int, 3> order) {
        return [=] {
            // The upper voice has 0+4 4+2 and, after a gap of 2, 8+8. In the lower one the dotted
            // eighth runs from 2 to 5, the sixteenth from 5 to 6, and 6+2 8+8 follow. Once both
            // values are right, the note at 5 begins at 4, while those at 6 and 8 stay where they
            // are.
            Write(0, 0, {Quarter, Eighth}), Write(0, 8, {Half});
            Write(1, 0, {Eighth, Eighth});
            Stem({0, 0, 2}, 1).ChangeDots(edit, 1, false);
            Write(1, 5, {Sixteenth, Eighth, Half});
            // All three stems are looked up before the first change, since the note at place 5 can
            // be at 4 by the time its own turn comes.
            const std::pair<CStemChunk*, int32_t> corrections[] = {
                {&Stem({0, 0, 2}, 1), Eighth}, {&Stem({0, 0, 5}, 1), Eighth}, {&Stem({0, 0, 4}), Quarter}};
            for (const int each : order)
                ChangeValue(*corrections[each].first, corrections[each].second);
        };
    };
    const auto check = [&] { EXPECT_EQ(ListVoices(), " 0+4 4+4 8+8 & 0+2 2+2 4+2 6+2 8+8 & &"); };
    CheckEach({{"from left to right", correct({0, 1, 2}), check},
               {"the upper voice first", correct({2, 0, 1}), check},
               {"from right to left", correct({1, 2, 0}), check}});
}

TEST_F(VoiceRoomTest, EachEditLeavesTheOtherNotesAtTheirTimes)
{
    const auto expect = [&](const char* times) { return [=] { EXPECT_EQ(ListTimes(), times); }; };
    // Each row writes into a bar that it expects to be empty, and its text lists all notes of both
    // voices. A "!" belongs to the result where a voice is left incomplete: in the first row the
    // new half note ends at 8 and nothing follows it in its voice.
    CheckEach({
        {"a half note under the first of three",
         [&] {
             Write(0, 0, {Quarter, Half, Quarter}), Put(Event({0, 0, 0}), Half);
         },
         expect("0+4 0+8 4+8 12+4!")},
        {"a note where a hidden rest has begun earlier",
         [&] {
             Write(0, 0, {Quarter, Quarter, Half}), Write(1, 0, {Half}, true), Write(1, 8, {Half});
             // The hidden rest of the lower voice lasts from 0 to 8, so the quarter at 4 fits into
             // its second half and ends just where the next note of that voice begins.
             Put(Event({0, 0, 4}), Quarter);
         },
         expect("0+4 4+4 4+4 8+8 8+8")},
        {"a note that does not fit before the next one of the lower voice",
         [&] {
             Write(0, 0, {Quarter, Quarter, Half}), Write(1, 0, {Half}, true), Write(1, 8, {Half});
             // This one would last from 4 to 12. The upper voice has a note at 4 and the lower one
             // at 8, so it keeps its full length beside both and the bar is marked.
             Put(Event({0, 0, 4}), Half);
         },
         expect("0+4 4+4 4+8 8+8 8+8!")},
        {"shorten a note behind which its voice goes on in the next bar",
         [&] {
             Write(0, 0, {Half}), Write(1, 0, {Quarter, Quarter, Half});
             InsertNote(edit, *GetOrInsertStem(edit, Event({0, 1, 0}), 0, Half), NotePositionAt(7));
             // Only the quarter is left of the upper voice in this bar. The half note at the start
             // of the next bar must not be drawn in to fill the gap, nor change its value.
             ChangeValue(Stem({0, 0, 0}), Quarter);
             EXPECT_EQ(Stem({0, 1, 0}).GetDurationCode(), Half);
         },
         expect("0+4 0+4 4+4 8+8!")},
        {"take out one of the upper notes",
         [&] {
             Write(0, 0, {Quarter, Eighth, Eighth, Half}), Write(1, 0, {Half, Quarter, Quarter});
             // Only the upper eighth begins at place 4, as the lower half note has begun at 0.
             // When it goes, no note is left to sing the syllable, and the text has to go too.
             Event({0, 0, 4}).SetLyricTextWithUndo(edit, 0, "la", ' ');
             Delete(Stem({0, 0, 4}));
             EXPECT_TRUE(Event({0, 0, 4}).GetLyrics().empty());
         },
         expect("0+4 0+8 6+2 8+4 8+8 12+4")},
        {"take out one after which only its own voice goes on, to the end of the bar",
         [&] {
             Write(0, 0, {Half}), Write(1, 0, {Half, Quarter, Quarter});
             Delete(Stem({0, 0, 8}, 1));
         },
         expect("0+8 0+8 12+4!")},
        {"take out the lower voice",
         [&] {
             Write(0, 0, {Quarter, Quarter, Half}), Write(1, 0, {Half, Half});
             Delete(Stem({0, 0, 0}, 1)), Delete(Stem({0, 0, 8}, 1));
             EXPECT_FALSE(Measure(0, 0).HasVoice(1));
         },
         expect("0+4 4+4 8+8")},
        {"take out what is too much in a bar",
         [&] {
             Write(0, 0, {Quarter, Eighth, Eighth, Quarter, Half}), Write(1, 0, {Half}), Write(1, 12, {Half});
             // The bar is 20 places long, and from 8 to 12 only the deleted quarter sounds. Here
             // the later notes do move: both half notes come from 12 to 8, which makes the bar 16
             // long.
             Delete(Stem({0, 0, 8}));
         },
         expect("0+4 0+8 4+2 6+2 8+8 8+8")},
        {"lengthen a note before one that was taken out",
         [&] {
             Write(0, 0, {Quarter, Quarter, Half}), Write(1, 0, {Quarter, Quarter, Half});
             // The deletion leaves places 4 to 8 of the upper voice free, so the longer note fills
             // them and the half note at 8 stays.
             Delete(Stem({0, 0, 4})), ChangeValue(Stem({0, 0, 0}), Half);
         },
         expect("0+4 0+8 4+4 8+8 8+8")},
    });
}

TEST_F(VoiceRoomTest, StemsTurnBackWhenOnlyTheirVoiceIsLeft)
{
    const auto remove = [&](size_t count) {
        return [=] {
            Write(0, 0, {Quarter, Quarter, Quarter, Quarter});
            Write(1, 0, {Half, Quarter});
            for (const TimedVoice& timed : Notes()) {
                if (timed.chunk->IsStemDown() != (timed.chunk->GetVoice() == 1))
                    static_cast<CStemChunk*>(timed.chunk)->FlipStem(edit);
            }
            for (const TimedVoice& timed : Notes()) {
                // The count is one of quarters from the start of the bar, not of notes. The lower
                // notes begin at quarters 0 and 2, so 1 selects the first of them and 3 selects
                // both.
                if (timed.chunk->GetVoice() == 1 && timed.start / QuarterNote < int(count))
                    timed.chunk->Select();
            }
            Part().DeleteSelection(edit);
        };
    };
    const auto expectDown = [&](std::vector<bool> expected) {
        return [=] {
            std::vector<bool> areDown;
            for (const TimedVoice& timed : Notes())
                areDown.push_back(timed.chunk->IsStemDown());
            EXPECT_EQ(areDown, expected);
        };
    };
    // With one lower note left, the list is 0, 4, 8 of the upper voice, then the lower note at 8
    // with its stem down, then 12. With none left, the four upper notes stand alone and turn their
    // stems down.
    CheckEach({
        {"one of two", remove(1), expectDown({false, false, false, true, false})},
        {"both", remove(3), expectDown({true, true, true, true})},
    });
}

TEST_F(VoiceRoomTest, ABarOfOneVoiceIsWrittenForTwoWhereASecondOneIsStillToCome)
{
    const std::string choir = "2:67 4:69 4:71 & 2:60 2:62 | ";
    const std::string piano = "8:67 8:69 8:71 8:69 8:67 8:69 8:71 8:69 & 1:48 | ";
    const std::string alone = "4:67 4:69 4:71 4:72 | ";
    const auto repeat = [](const std::string& bars, int count) {
        return QString::fromStdString(bars).repeated(count).toStdString();
    };
    const struct
    {
        // The bar in question always has one voice; what counts is its surroundings. Rests up to
        // the end leave the second voice still to come, whereas music after a pause shows that
        // this bar is finished. In finished music, eight bars for a choir still speak for two
        // singers, while eight bars of eighths over a long bass note do not.
        const char* name;
        std::string before; ///< the bar
        std::string after;
        bool isExpected;
    } cases[] = {
        {"bar by bar", choir, "1:r", true},
        {"the first voice has been written ahead", choir, alone + "1:r", true},
        {"music that goes on after a pause", choir, "1:r | " + alone + "1:r", false},
        {"finished music for a choir", repeat(choir, 8), alone + "1:67", true},
        {"an accompaniment without its bass", repeat(piano, 8), alone + "1:67", false},
    };
    // The longest row has 8 bars before, the bar itself and 2 after it, 11 in all.
    while (Manager().GetSystemCount() < 11)
        Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), false);
    std::vector<EditCase> rows;
    for (const auto& row : cases) {
        // Each bar before ends with one "|", so their number is also the index of the bar in
        // question.
        const int bar = static_cast<int>(std::count(row.before.begin(), row.before.end(), '|'));
        // The edits and checks run only after this loop has ended, so the row and the bar number
        // are captured as copies.
        rows.push_back({row.name, [&, row] { WriteShortScore(edit, Manager(), 0, row.before + alone + row.after); },
                        [&, row, bar] { EXPECT_EQ(IsWrittenForTwoSingers(Measure(0, bar)), row.isExpected); }});
    }
    CheckEach(rows);
}

TEST_F(VoiceRoomTest, ARandomUserMovesNoOtherNote)
{
    // The fixed seed makes each run repeat the same edits, so a reported run can be reached again.
    // A variable that is set but is no number gives 0 runs.
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    const auto chooseValue = [&] { return Half + below(3); };
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 100;
    for (int run = 0; run < runs && !HasFailure(); ++run) {
        const Bytes empty = Store();
        const size_t steps = history.UndoCount();
        {
            const EditLevel step(edit, undo::InsertNote);
            for (const int voice : {0, 1}) {
                for (int place = 0; place < 16;) {
                    const int32_t code = chooseValue();
                    const int length = DurationLength(code, 0) / Place;
                    // A value that would pass the end is drawn again, so the loop ends only when
                    // the voice fills exactly 16 places.
                    if (place + length <= 16)
                        Write(voice, place, {code}), place += length;
                }
            }
        }
        // With fewer than two voices the changes end early. This also keeps the list below from
        // being empty, for which below(0) would divide by zero.
        for (int change = 0; change < 12 && HasSeveralVoices(); ++change) {
            const std::vector<TimedVoice> notes = Notes();
            const TimedVoice chosen = notes[below(static_cast<int>(notes.size()))];
            const int32_t code = chooseValue();
            const int32_t end = chosen.start + DurationLength(code, 0);
            // Start times are kept by id, so they can be compared after the edit without touching
            // a chunk that it may have removed.
            std::map<int32_t, int32_t> times;
            for (const TimedVoice& note : notes)
                times[note.chunk->GetId()] = note.start;
            // A note can grow only up to the next note of its own voice. A quarter at 4 that is to
            // be a half note would end at 12, so a note of that voice at 8 rules it out; hidden
            // rests are not in the list and do not count.
            const bool hasRoom =
                end <= WholeNote && std::none_of(notes.begin(), notes.end(), [&](const TimedVoice& other) {
                    return other.chunk->GetVoice() == chosen.chunk->GetVoice() && other.start > chosen.start &&
                           other.start < end;
                });
            const std::string before = ListVoices();
            // Read before the edit, because the message below still needs the voice when the
            // chosen note has been deleted.
            const int voice = chosen.chunk->GetVoice();
            const char* what = "";
            {
                const EditLevel step(edit, undo::ChangeNote);
                switch (below(3)) {
                case 0:
                    if (end <= WholeNote)
                        what = "put one in", Put(*chosen.chunk->GetVerticalEvent(), code);
                    break;
                case 1:
                    what = "take one out", Delete(*chosen.chunk);
                    break;
                default:
                    if (hasRoom && end > chosen.end)
                        what = "lengthen one", ChangeValue(*chosen.chunk, code);
                }
            }
            for (const TimedVoice& note : Notes()) {
                const auto time = times.find(note.chunk->GetId());
                // A note that was just put in has no earlier time and is compared with itself.
                // Only starts are compared, since lengthening changes a length on purpose.
                EXPECT_EQ(note.start, time == times.end() ? note.start : time->second)
                    << "run " << run << ": " << before << ", " << what << " at " << chosen.start / Place << " of "
                    << code << " in voice " << voice << ": " << ListVoices();
            }
        }
        // All steps of this run are undone, the first writing included, and the score must then be
        // stored byte for byte as before. The loop also ends when Undo returns false, so it cannot
        // hang.
        while (history.UndoCount() > steps && history.Undo()) {
        }
        EXPECT_TRUE(IsStoredAs(empty));
    }
}

} // namespace
} // namespace vx
