/*
 * Converts an ordinary staff to tablature and back and checks that pitches, rhythm, voices and
 * beams survive, then edits frets as a user would. The fixture writes the same tune on two staves:
 * staff 1 is converted, staff 0 stays as the reference for the sound. Strings count from 0 for the
 * lowest, but the tunings passed to a conversion list the highest string first. Helpers that look
 * up tablature stems or notes work only while staff 1 is a tablature.
 */
#include "Score/Chunks/Notes/TabFretChooser.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Drawing/PageFixture.h"
#include "Score/ShortScore.h"
#include "StoredPicture.h"

#include <set>

using namespace vx;

namespace {

// MIDI keys from the highest string down, the reverse of string numbers: the last entry, 40, is
// string 0.
const std::vector<uint8_t> GuitarTuning = {64, 59, 55, 50, 45, 40};

/// A tune with chords, a beam and accidentals, on each of two ordinary staves.
class TablatureTest : public PageFixture
{
protected:
    void SetUp() override
    {
        PageFixture::SetUp();
        BuildPart(2, 3);
        for (const int staff : {0, 1}) {
            // One sharp makes 66 the plain F of this key and 65 one that needs an accidental.
            Measure(staff, 0).SetKeySignatureWithUndo(edit, 1, false);
            // Starts count in eighths: the half note fills 0 to 3, the two beamed eighths 4 and 5,
            // the quarter 6 and 7. This bar so has four events, the next has two and the last has
            // one.
            Write(Measure(staff, 0), 0, duration::Half, {52, 59, 64, 68, 71});
            Write(Measure(staff, 0), 4, duration::Eighth, {66}).JoinBeamNext(edit);
            Write(Measure(staff, 0), 5, duration::Eighth, {65}).JoinBeamPrevious(edit);
            Write(Measure(staff, 0), 6, duration::Quarter, {65});
            Write(Measure(staff, 1), 0, duration::Half, {69, 76}).ChangeDots(edit, 1, false);
            Write(Measure(staff, 1), 6, duration::Quarter, {81});
            Write(Measure(staff, 2), 0, duration::Whole, {55, 59, 62, 67});
        }
    }

    void MakeTablature() { Staff(1).ConvertToTablatureWithUndo(edit, 6, GuitarTuning, false); }

    // Lists the keys of each event in the order of the tune, so entries 0 to 3 belong to the first
    // bar, 4 and 5 to the second and 6 to the third. A multiset ignores the order of notes, which
    // a change of strings may alter, yet still notices a key that sounds twice.
    std::vector<std::multiset<int>> KeysOf(int staff)
    {
        std::vector<std::multiset<int>> chords;
        for (int bar = 0; bar < 3; ++bar) {
            for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents()) {
                std::multiset<int>& keys = chords.emplace_back();
                for (const CNoteBaseChunk* note : event->CollectNotes())
                    keys.insert(note->GetMidiKey());
            }
        }
        return chords;
    }

    // Looks the event up anew on each call, since conversions and edits may replace chunks; at()
    // throws for an index that is not there.
    CVerticalEventChunk& Event(int bar, size_t index) { return *Measure(1, bar).CollectVerticalEvents().at(index); }
    CTabulatureStemChunk& Stem(int bar, size_t index, int voice = 0)
    {
        // The cast to a reference throws on an ordinary staff, so a missing conversion ends the
        // test instead of reading a wrong type.
        return dynamic_cast<CTabulatureStemChunk&>(*Event(bar, index).GetVoiceChunk(voice));
    }
    // Notes of a chord count from the lowest: number 0 of the last bar is key 55 on string 2.
    CTabulatureNoteChunk& Note(int bar, size_t index, size_t number = 0)
    {
        return *Stem(bar, index).GetNotes().at(number);
    }

    /// From the lowest string up, as guitarists write it: "x02210".
    std::string Grip(int bar, size_t index)
    {
        std::string grip;
        for (int string = 0; string < 6; ++string) {
            // A string without a note gives null and is written as x. Frets from 10 on get
            // parentheses, so that the 12 in "x(12)5433" cannot be read as frets 1 and 2.
            const CTabulatureNoteChunk* note = Stem(bar, index).FindNoteOnString(string);
            grip += note == nullptr        ? "x"
                    : note->GetFret() < 10 ? std::to_string(note->GetFret())
                                           : "(" + std::to_string(note->GetFret()) + ")";
        }
        return grip;
    }
};

} // namespace

TEST(TabFretChooserTest, KeepsTheHandLowAndClose)
{
    struct Case
    {
        std::vector<int> keys;
        int hand;
        std::vector<int> strings;
    };
    // Each case gives keys from low to high, the fret where the hand is and the expected strings.
    // In the third, 48 is fret 3 on string 1, 52 fret 2 on string 2, 60 fret 1 on string 4, and 55
    // and 64 are open strings.
    const Case cases[] = {
        {{55}, 0, {3}},
        {{55}, 5, {3}}, // an open string is worth the move
        {{48, 52, 55, 60, 64}, 0, {1, 2, 3, 4, 5}},
        {{47, 71}, 0, {0, 5}}, // fret 7 twice, not 2 and 7
    };
    for (const Case& each : cases)
        EXPECT_EQ(ChooseTabStrings(each.keys, {40, 45, 50, 55, 59, 64}, each.hand), each.strings) << each.keys.front();
}

TEST(TabFretChooserTest, KnowsThatTheFourthStringOfAUkuleleIsNotItsLowest)
{
    // Here string 0 is tuned to 67, above its neighbour at 60. The two equal keys 69 go to fret 5
    // of string 2 and fret 2 of string 0, so no string is used twice.
    EXPECT_EQ(ChooseTabStrings({64, 69, 69, 73}, {67, 60, 64, 69}, 0), (std::vector<int>{1, 2, 0, 3}));
}

TEST_F(TablatureTest, FourStringsAreThoseOfABassOrAUkulele)
{
    // Program numbers count from 0, as they are sent in MIDI.
    constexpr int NylonGuitar = 24, FingeredBass = 33;
    // An empty tuning asks for the usual one of that many strings, which for four strings is a
    // bass.
    Staff(1).ConvertToTablatureWithUndo(edit, 4, {}, true);
    EXPECT_EQ(Staff(1).GetVoiceProgram(0), FingeredBass);
    // The last string, 79, is higher than the one before it, 72, as on a ukulele. Converting the
    // tablature once more must also replace the bass sound.
    Staff(1).ConvertToTablatureWithUndo(edit, 4, {81, 76, 72, 79}, true);
    EXPECT_EQ(Staff(1).GetVoiceProgram(0), NylonGuitar);
}

TEST_F(TablatureTest, ChosenStringsStayWhileAnotherOneIsTunedAnew)
{
    constexpr uint8_t DroppedD = 38;
    MakeTablature();
    // Key and target are read before the move; the target is the next lower string, so that the
    // note is not where the automatic choice had put it.
    const int key = Note(0, 3).GetMidiKey(), chosen = Note(0, 3).GetString() - 1;
    ASSERT_TRUE(Note(0, 3).MoveToString(edit, chosen));
    // Only the lowest string changes, from 40 to 38, so the note moved by hand has no reason to
    // leave its string.
    Staff(1).ConvertToTablatureWithUndo(edit, 6, {64, 59, 55, 50, 45, DroppedD}, true);
    EXPECT_EQ(Measure(1, 0).GetTabStringPitch(0), DroppedD);
    EXPECT_EQ(std::pair(Note(0, 3).GetMidiKey(), Note(0, 3).GetString()), std::pair(key, chosen));
}

TEST_F(TablatureTest, AStaffKeepsItsSoundThereAndBack)
{
    const auto soundsAlike = [&] { EXPECT_EQ(KeysOf(1), KeysOf(0)); };
    // Events 1 and 2 of the first bar are the two eighths joined in SetUp.
    const auto isBeamed = [&] {
        return Event(0, 1).GetVoiceChunk(0)->HasBeam() && Event(0, 2).GetVoiceChunk(0)->HasBeam();
    };
    // These two are filled by the check of one step and read by that of a later one, so they have
    // to live outside the list.
    std::vector<std::multiset<int>> onFourStrings;
    int32_t staffSpace = 0;
    // The steps build on each other: every action starts from the staff that the one before has
    // left, so their order matters.
    CheckInTurn({
        {"to tablature", [&] { MakeTablature(); },
         [&] {
             soundsAlike();
             EXPECT_TRUE(isBeamed());
             // The chord 55, 59, 62, 67 on strings tuned to 50, 55, 59 and 64 gives frets 5, 4, 3
             // and 3.
             EXPECT_EQ(Grip(2, 0), "xx5433");
             EXPECT_EQ(Measure(1, 2).GetParam(CMeasure::LineSpacing), 487);
             EXPECT_EQ(Measure(1, 2).GetBottomLinePosition(), 32767);
             // A tablature shows no key signature, yet the conversion back must bring the one
             // sharp home again, as checked below.
             EXPECT_EQ(Measure(1, 2).GetKeySignature(), nullptr);
         }},
        {"another tuning",
         [&] {
             Staff(1).ConvertToTablatureWithUndo(edit, 6, {62, 57, 55, 50, 45, 38}, true);
         },
         soundsAlike},
        {"and back", [&] { Staff(1).ConvertFromTablatureWithUndo(edit); },
         [&] {
             soundsAlike();
             EXPECT_TRUE(isBeamed());
             EXPECT_FALSE(Event(0, 0).HasTablatureStem());
             EXPECT_EQ(Event(1, 0).GetVoiceChunk(0)->GetDots(), 1);
             ASSERT_NE(Measure(1, 2).GetKeySignature(), nullptr);
             EXPECT_EQ(Measure(1, 2).GetKeySignature()->GetKeyValue(), 1);
         }},
        {"four strings", [&] { Staff(1).ConvertToTablatureWithUndo(edit, 4, {}, false); },
         [&] {
             // Four strings hold four notes, so the highest of the five, 71, is dropped.
             EXPECT_EQ(KeysOf(1).front(), (std::multiset<int>{52, 59, 64, 68}));
             // Entry 5 is the second event of the second bar: 81 is out of reach and becomes 69,
             // 12 semitones lower.
             EXPECT_EQ(KeysOf(1).at(5), std::multiset<int>{69}) << "an octave lower";
             onFourStrings = KeysOf(1);
         }},
        {"percussion", [&] { Staff(1).ConvertToPercussionWithUndo(edit); },
         [&] {
             EXPECT_TRUE(Staff(1).IsPercussion());
             staffSpace = Measure(1, 2).GetParam(CMeasure::LineSpacing);
         }},
        {"on three lines", [&] { Staff(1).SetLineLayoutRange(edit, 0, 2, 3, ReferenceStep + 2, 0); }},
        {"a melody again", [&] { Staff(1).ConvertFromTablatureWithUndo(edit); },
         [&] {
             // The way through percussion and three lines must not change the keys, so they are
             // compared with those of the four strings and no longer with staff 0.
             EXPECT_EQ(KeysOf(1), onFourStrings);
             EXPECT_EQ(Measure(1, 2).GetParam(CMeasure::LineSpacing), staffSpace);
         }},
    });
}

TEST_F(TablatureTest, ATuningOfTwentyStringsHasThemAll)
{
    std::vector<uint8_t> tuning;
    // Gives 100 for the highest string and 100 - 3 * 19 = 43 for the lowest, which is string 0 in
    // the next check but one.
    for (uint8_t fromTop = 0; fromTop < 20; ++fromTop)
        tuning.push_back(100 - 3 * fromTop);
    Staff(1).ConvertToTablatureWithUndo(edit, 20, tuning, true);
    EXPECT_EQ(Measure(1, 0).GetLineCount(), 20);
    EXPECT_EQ(Measure(1, 0).GetTabStringPitch(0), tuning.back());
}

TEST_F(TablatureTest, OctaveLinesTiesTripletsAndVoicesKeepTheirKeysThereAndBack)
{
    // Clears the tune from SetUp but keeps the measures, so that the short score below is all that
    // staff 1 holds.
    for (int bar = 0; bar < 3; ++bar)
        Measure(1, bar).DeleteChunksByTag(edit, tags::VerticalEvent);
    WriteShortScore(edit, Manager(), 1, "8t:65 8t:66 8t:65 4:r 2:68~ & 1:56 | 2:68 2:67 | 2:72 4:73 4:72");
    // The line covers the last bar and raises its sound by an octave: the written 72, 73 and 72
    // are listed as 84, 85 and 84.
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, CAll8ChunkData::OctaveUp, {&Measure(1, 2), 0},
                                   {&Measure(1, 2), MeasureWidth});
    // Fetched anew at each call, because a conversion may put other chunks in place of the old
    // ones.
    const auto lastChord = [&] { return Measure(1, 2).CollectVerticalEvents().back()->GetVoiceChunk(0); };
    lastChord()->HideWithUndo(edit, true);
    const auto soundsAsBefore = [&] {
        EXPECT_EQ(ListShortScore(Manager(), 1), "8t:65 8t:66 8t:65 4:r 2:68~ & 1:56 | 2:68 2:67 | 2:84 4:85 4:84");
        EXPECT_TRUE(lastChord()->IsHidden());
    };
    CheckInTurn({
        {"to tablature", [&] { Staff(1).ConvertToTablatureWithUndo(edit, 6, {}, true); }, soundsAsBefore},
        {"and back", [&] { Staff(1).ConvertFromTablatureWithUndo(edit); },
         [&] {
             soundsAsBefore();
             EXPECT_TRUE(lastChord()->IsStemDown()) << "it is high";
         }},
    });
}

TEST_F(TablatureTest, AThirdVoiceGoesToTheTwoOfATablatureAndNotesOfAnotherStaffGoHome)
{
    for (int bar = 0; bar < 3; ++bar)
        Measure(1, bar).DeleteChunksByTag(edit, tags::VerticalEvent);
    // The first bar has three voices with notes. In the second only the third voice has notes and
    // the first two rest.
    WriteShortScore(edit, Manager(), 1, "4:72 4:74 2:76 & 2:67 2:65 & 1:60 | 1:r & 1:r & 4:72 4:74 2:76");
    CStemChunk& visitor = *Measure(0, 0).CollectVerticalEvents().front()->CollectStems().front();
    // Keeps the note's distance from the reference position and only exchanges that of its own
    // staff for that of the staff below.
    const int32_t onStaffBelow = visitor.GetNote(0)->GetPosition() - PositionOnOwnStaff + PositionOnStaffBelow;
    visitor.GetNote(0)->SetPositionWithUndo(edit, onStaffBelow);
    // Read after the move, since this is the sound that has to survive when the note returns to
    // staff 0.
    const int key = visitor.GetNote(0)->GetMidiKey();
    CheckInTurn({{"to tablature", [&] { Staff(1).ConvertToTablatureWithUndo(edit, 6, {}, true); },
                  [&] {
                      // The whole note 60 joins the second voice as part of the first chord and
                      // takes its length, a half. In the second bar the third voice takes the
                      // place of a voice that only rests.
                      EXPECT_EQ(ListShortScore(Manager(), 1),
                                "4:72 4:74 2:76 & 2:60+67 2:65 | 4:72 4:74 2:76 & 1:r | ");
                      EXPECT_EQ(KeysOf(0).front().count(key), 1u);
                  }}});
}

TEST_F(TablatureTest, FretsAreTypedMovedAndDeleted)
{
    MakeTablature();
    const auto dragNote = [&](size_t number, int steps) {
        // Handles come from the layout, so the page is laid out again before each drag. The loop
        // ends with the drag, because that edits the score the handles were made from.
        const StaffLine& line = LayOut(0, 1);
        for (const PaintItem* handle : line.GetHandles()) {
            if (&handle->GetChunk() == &Note(2, 0, number))
                return Drag(*handle, 0, steps);
        }
    };
    const auto erase = [&](CChunk& chunk) {
        // Deleting goes through the handle of the chunk, which needs a current layout.
        LayOut(0, 1);
        chunk.DeleteItemWithUndo(edit, *chunk.GetFirstHandleItem());
    };
    // Unlike steps in turn, each entry starts from the tablature as first made: the fret 12 typed
    // in the first one is gone in the later grips. Dragging keeps the sound: key 55 moves from
    // fret 5 of string 2 to fret 10 of string 1, or onto open string 3, whose note 59 then goes to
    // fret 9 of string 2.
    CheckEach({
        {"type digits",
         [&] {
             // Step 1 stands for string 1, tuned to 45. Of the digits 3, 1 and 2 only the last two
             // remain, as fret 12 and key 57.
             CTabulatureNoteChunk& note = InsertTabNoteAt(edit, Stem(2, 0), NotePositionAt(1));
             for (const int digit : {3, 1, 2})
                 note.TypeTabDigit(edit, digit);
         },
         [&] {
             EXPECT_EQ(Grip(2, 0), "x(12)5433");
             EXPECT_EQ(Stem(2, 0).FindNoteOnString(1)->GetMidiKey(), 45 + 12);
         }},
        {"type anew",
         [&] {
             // Sets the note to expect a first digit, so the 4 replaces the old fret 17 instead of
             // extending it.
             Note(1, 1).SetTyping(CTabulatureNoteChunk::FirstDigit);
             Note(1, 1).TypeTabDigit(edit, 4);
         },
         [&] { EXPECT_EQ(Grip(1, 1), "xxxxx4"); }},
        {"erase a digit", [&] { Note(1, 1).EraseTabDigit(edit); }, [&] { EXPECT_EQ(Grip(1, 1), "xxxxx1"); }},
        {"drag to a free string", [&] { dragNote(0, -2); }, [&] { EXPECT_EQ(Grip(2, 0), "x(10)x433"); }},
        {"drag onto a note", [&] { dragNote(0, 5); }, [&] { EXPECT_EQ(Grip(2, 0), "xx9033"); }},
        {"set a key", [&] { Note(2, 0).SetMidiKeyWithUndo(edit, 43); }, [&] { EXPECT_EQ(Grip(2, 0), "3xx433"); }},
        {"two keys for one string",
         [&] {
             // Keys 40 and 41 both lie below string 1 at 45, so only the lowest string can reach
             // them. Neither may be lost over that.
             Note(2, 0, 0).SetMidiKeyWithUndo(edit, 40);
             Note(2, 0, 1).SetMidiKeyWithUndo(edit, 41);
         },
         [&] {
             EXPECT_EQ(KeysOf(1).back(), (std::multiset<int>{40, 41, 62, 67}));
         }},
        {"one note into the other voice", [&] { Note(1, 0).ChangeVoice(edit, 3); },
         [&] { EXPECT_EQ(Stem(1, 0, 1).GetLength(true), 3 * QuarterNote); }},
        {"merge voices",
         [&] {
             // Moves the second note to the other voice and merges that voice back, so the grip
             // must end as it began.
             Note(2, 0, 1).ChangeVoice(edit, 1);
             Stem(2, 0).MergeFrom(edit, Stem(2, 0, 1));
         },
         [&] { EXPECT_EQ(Grip(2, 0), "xx5433"); }},
        {"merge two events into one chord", [&] { Event(1, 1).MergeVoicesInto(edit, Event(2, 0)); },
         [&] { EXPECT_EQ(Event(2, 0).CountVoices(), 1); }},
        {"erase one of a chord", [&] { erase(Note(2, 0, 1)); }, [&] { EXPECT_EQ(Grip(2, 0), "xx5x33"); }},
        {"erase a beamed note", [&] { erase(Note(0, 1)); }, [&] { EXPECT_EQ(Measure(1, 0).CountVerticalEvents(), 3); }},
    });
}

TEST_F(TablatureTest, LooksAsStored)
{
    MakeTablature();
    Staff(1).SetMeasureSizes(edit, 3500, 3000, 800);
    // Puts the lower note of the dotted chord into the second voice, so that the picture shows
    // stems of both voices.
    Note(1, 0).ChangeVoice(edit, 1);
    EXPECT_TRUE(MatchesStoredPicture(Picture(), "tablature"));
}
