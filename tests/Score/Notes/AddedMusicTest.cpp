// What is added to a score, or taken out of it, leaves the notes around it as they were.

#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ScoreFiles.h"

namespace vx {
namespace {

using namespace duration;

// Checks that edits to staves, voices and barlines leave the surrounding notes with their pitches,
// ties and lengths. A test writes chords, notes what they sound like, and mostly hands CheckEach a
// list of cases, each with a name, a change and a check. The expected values of a case count from
// the music written before the list, not from the case above it. Pitches are compared as MIDI
// keys, because a note's place on the staff says nothing without clef, key and accidentals.
class AddedMusicTest : public ChordFixture
{
protected:
    static constexpr uint8_t Sharp = CNoteChunk::Sharp;

    std::vector<int> Keys(int staff, int bar)
    {
        std::vector<int> keys;
        for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
            for (const CNoteBaseChunk* note : event->CollectNotes())
                keys.push_back(note->GetMidiKey());
        return keys;
    }
    /// In quarter notes: each bar, and how long it plays.
    std::vector<int> Lengths()
    {
        std::vector<int> lengths;
        for (int bar = 0; bar < 3; ++bar) {
            // A bar that follows the metre counts with its full length even if its notes don't
            // fill it, others with what they contain. Multiplying before dividing matters for
            // whole numbers: half a whole note gives 2, where dividing first would give 0.
            const bool byMetre = Bar(bar).FollowsMetre();
            lengths.push_back((byMetre ? Measure(0, bar).GetMeasureLength() : Bar(bar).GetContentLength()) * 4 /
                              WholeNote);
        }
        return lengths;
    }
    // Place 7 lies between the quarters at 4 and 8, so a bar of four quarters is cut into two and
    // two. The split takes a horizontal coordinate, so the position is converted first.
    void CutInTheMiddle(int bar)
    {
        const int32_t x = Measure(0, bar).XOfPosition(PositionOf({0, bar, 7}));
        ASSERT_NE(Bar(bar).SplitWithUndo(edit, x), nullptr);
    }
    void JoinWithNext(int bar) { ASSERT_TRUE(Bar(bar).GetEndBarline()->RemoveAndMergeBars(edit, false)); }
};

TEST_F(AddedMusicTest, NotesAcrossStavesPassOverAnOssia)
{
    SetKey(1, 0, 1);
    // These notes belong to the upper staff but are read by the lower one. 54 comes from its key,
    // and 49 from the sharp written there at place 4, which still holds at place 8.
    Chord({0, 1, 0}, Quarter, {OnStaffBelow + 6}); // F sharp by the key of the lower staff
    Chord({1, 1, 4}, Quarter, {{3, Sharp}});       // C sharp
    Chord({0, 1, 8}, Quarter, {OnStaffBelow + 3}); // and again
    const std::vector<int> keys = Keys(0, 1);
    ASSERT_EQ(keys, (std::vector{54, 49}));
    const auto insert = [&](CStaff::Kind kind) {
        // The inner function runs after this one has returned, so it has to copy the kind. The
        // ossia goes in at index 1 either way, and only its model differs.
        return [=] { Part().InsertStaffWithUndo(edit, 1, kind, &Staff(kind == CStaff::OssiaBelow ? 0 : 1)); };
    };
    const auto check = [&] {
        ASSERT_TRUE(Staff(1).IsOssia());
        EXPECT_EQ(Keys(0, 1), keys);
        const CNoteChunk& note = Note({0, 1, 0});
        // The left hand has moved from index 1 to 2, and "the staff below" has to mean that one
        // and not the ossia between.
        EXPECT_EQ(note.GetVerticalEvent()->GetMeasureForStaff(note.GetPosition()), &Measure(2, 1));
    };
    CheckEach({
        {"an ossia below the right hand", insert(CStaff::OssiaBelow), check},
        {"an ossia above the left hand", insert(CStaff::OssiaAbove), check},
    });
}

TEST_F(AddedMusicTest, ANewStaffHasTheKeysOfItsModelAndAnOssiaAlsoItsClefs)
{
    SetKey(1, 0, 1);
    SetKey(1, 2, -3);
    CClefChunk::Insert(edit, Measure(1, 2), 0, CClefChunk::Treble);
    // Both bars lie one behind a key change, so the new staff must also have the key in force
    // there and not only the signs themselves.
    const auto checkKeys = [&] {
        EXPECT_EQ(Measure(2, 1).GetKeySignature()->GetKeyValue(), 1);
        EXPECT_EQ(Measure(2, 3).GetKeySignature()->GetKeyValue(), -3);
    };
    CheckEach({
        {"a staff", [&] { Part().InsertStaffWithUndo(edit, 2, CStaff::Normal, &Staff(1)); }, checkKeys},
        {"an ossia in the fourth bar",
         [&] {
             CStaff& ossia = *Part().InsertStaffWithUndo(edit, 2, CStaff::OssiaBelow, &Staff(1));
             // The ossia is limited to the fourth bar before it is cleaned up. Its clefs must
             // still be the model's on both sides of the change: bass in bar 1, treble in bar 3.
             CreateOssia(edit, {&Measure(2, 3), 0}, {&Measure(2, 3), COssiaChunkData::RightEdge});
             ossia.CleanUpOssia(edit);
         },
         [&] {
             checkKeys();
             EXPECT_EQ(Measure(2, 3).GetClefAt(0)->GetKind(), CClefChunk::Treble);
             EXPECT_EQ(Measure(2, 1).GetClefAt(0)->GetKind(), CClefChunk::Bass);
         }},
    });
}

TEST_F(AddedMusicTest, StavesThatChangePlacesInSomeBarsKeepTheirPitches)
{
    SetKey(1, 0, 1);
    for (const int bar : {0, 1, 2, 3}) {
        Chord({0, bar, 0}, Whole, {1, 4});
        Chord({1, bar, 0}, Whole, {3, 6});
    }
    const std::vector<int> upper = Keys(0, 0);
    const std::vector<int> lower = Keys(1, 0);
    // The order {1, 0} swaps the two staves. Their clefs and keys differ, so the notes keep their
    // pitches only if these are swapped for the same bars.
    const auto reorder = [&](std::vector<CSystem*> bars) { CSystem::ReorderStavesWithUndo(edit, bars, {1, 0}); };
    const auto check = [&](int first, int last) {
        return [=] {
            for (int bar = 0; bar < 4; ++bar) {
                const bool isMoved = bar >= first && bar <= last;
                EXPECT_EQ(Keys(0, bar), isMoved ? lower : upper) << bar;
                EXPECT_EQ(Keys(1, bar), isMoved ? upper : lower) << bar;
                // A clef is needed where the order changes and nowhere else: for bars 1 to 2 that
                // is at bars 0, 1 and 3. For bars 2 to 5 the closing seam lies behind the four
                // bars checked.
                const bool isSeam = bar == 0 || bar == first || bar == last + 1;
                EXPECT_EQ(Measure(0, bar).FindClefAtStart() != nullptr, isSeam) << bar;
            }
        };
    };
    CheckEach({
        {"a line in the middle",
         [&] {
             reorder({&Bar(1), &Bar(2)});
         },
         check(1, 2)},
        {"from there to the end",
         [&] {
             reorder({&Bar(2), &Bar(3), &Bar(4), &Bar(5)});
         },
         check(2, 5)},
    });
}

TEST_F(AddedMusicTest, TiesStayWhenTheirStaffBecomesATablatureAndBack)
{
    Chord({0, 0, 12}, Quarter, {2, 4});
    Chord({0, 1, 0}, Quarter, {2, 4});
    Note({0, 0, 12}).TieToNextWithUndo(edit, false);
    // Takes the score as an argument so that a stored and reloaded copy can be checked as well. It
    // looks at the last chord of the first bar and also follows each tie back, since both ends
    // have to agree.
    const auto tied = [&](CScore& where) {
        std::vector<int> keys;
        const CMeasure& measure = *where.GetParts().front()->GetSystemManager().GetSystem(0)->GetMeasure(0);
        for (const CNoteBaseChunk* note : measure.CollectVerticalEvents().back()->CollectNotes()) {
            if (const CNoteBaseChunk* next = note->GetNextTiedNote()) {
                EXPECT_EQ(next->GetPrevTiedNote(), note);
                keys.push_back(next->GetMidiKey());
            }
        }
        return keys;
    };
    // Only the lower note of the chord is tied, so a conversion that ties whole chords would add a
    // second key here.
    const std::vector<int> onlyG = {67};
    ASSERT_EQ(tied(score), onlyG);
    const auto toTablature = [&] { Staff(0).ConvertToTablatureWithUndo(edit, 6, {}, true); };
    CheckEach({
        {"a tablature", toTablature,
         [&] {
             EXPECT_EQ(tied(score), onlyG);
             EXPECT_EQ(tied(LoadScore(Store()).document->GetScore()), onlyG);
         }},
        {"a number that is changed is struck",
         [&] {
             toTablature();
             // The cast holds only because the staff has just become a tablature. A new number
             // changes the pitch of the second note, so the tie to it has to go.
             for (CNoteBaseChunk* note : Measure(0, 1).CollectVerticalEvents().front()->CollectNotes())
                 static_cast<CTabulatureNoteChunk*>(note)->TypeTabDigit(edit, 9);
         },
         [&] { EXPECT_EQ(tied(score), std::vector<int>()); }},
        {"and back", [&] { toTablature(), Staff(0).ConvertFromTablatureWithUndo(edit); },
         [&] { EXPECT_EQ(tied(score), onlyG); }},
    });
}

TEST_F(AddedMusicTest, ASplitChordStaysInItsTriplet)
{
    for (const int place : {0, 2, 4})
        Chord({0, 0, place}, Eighth, {0, 4});
    // The triplet is given to voice 0, while a split moves notes into voice 1, where they must
    // keep the triplet's length: 1/8 * 2/3 = 1/12 of a whole note.
    CreateTuplet(edit, Before({0, 0, 0}), After({0, 0, 4})).ChangeVoice(edit, 0);
    const int32_t length = Stem({0, 0, 2}).GetLength(true);
    ASSERT_EQ(length, WholeNote / 12);
    CheckEach({
        {"one chord",
         [&] {
             Stem({0, 0, 2}).SplitChord(edit);
         },
         [&] {
             EXPECT_EQ(Stem({0, 0, 2}, 1).GetLength(true), length);
         }},
        {"all chords",
         [&] {
             for (const int place : {0, 2, 4})
                 Stem({0, 0, place}).SplitChord(edit);
         },
         [&] {
             for (const int place : {0, 2, 4})
                 EXPECT_EQ(Stem({0, 0, place}, 1).GetLength(true), length) << place;
             // Three twelfths make a quarter. If the new voice counted as plain eighths, the bar
             // would grow to three eighths.
             EXPECT_EQ(Bar(0).GetContentLength(), WholeNote / 4);
         }},
    });
}

TEST_F(AddedMusicTest, TheLowerNotesOfSplitChordsReplaceTheHiddenRestsOfTheirVoice)
{
    for (const int place : {0, 4, 8})
        Chord({0, 0, place}, Quarter, {0, 4});
    Chord({0, 0, 12}, Quarter, {1});
    // The second voice starts only at the last quarter, so a hidden rest fills it from the start
    // of the bar. The split notes have to take that rest's place and not open a third voice.
    const int voice = MakeRoomFor(edit, Event({0, 0, 12}), {WholeNote / 4, NotePositionAt(6)});
    InsertNote(edit, *GetOrInsertStem(edit, Event({0, 0, 12}), voice, Quarter), NotePositionAt(6));
    ASSERT_EQ(Event({0, 0, 0}).CountVoices(), 2); // with a hidden rest
    CheckEach({{"split all",
                [&] {
                    for (const int place : {0, 4, 8})
                        Stem({0, 0, place}).SplitChord(edit);
                },
                [&] {
                    for (const int place : {0, 4, 8, 12}) {
                        EXPECT_EQ(Event({0, 0, place}).CountVoices(), 2) << place;
                        EXPECT_EQ(Stem({0, 0, place}, voice).GetNotes().size(), 1U) << place;
                    }
                    EXPECT_FALSE(Measure(0, 0).HasDurationError());
                }}});
}

TEST_F(AddedMusicTest, ATremoloStaysWithinItsBar)
{
    Chord({0, 0, 8}, Quarter, {1});
    Chord({0, 0, 12}, Quarter, {2});
    Chord({0, 1, 0}, Quarter, {3});
    EXPECT_EQ(Stem({0, 0, 8}).FindTremoloPartnerCandidate(), &Stem({0, 0, 12}));
    // The next chord is there, but behind the barline, so the last one of a bar has no partner.
    EXPECT_EQ(Stem({0, 0, 12}).FindTremoloPartnerCandidate(), nullptr);
}

TEST_F(AddedMusicTest, BarlinesChangeNeitherPitchNorTime)
{
    // The sharp also holds for the F at place 8, which has none of its own. A barline between the
    // two, or one taken away before the plain F's of the next bar, would change pitches unless
    // accidentals are adjusted.
    Chord({0, 0, 0}, Quarter, {{1, Sharp}});
    Chord({0, 0, 4}, Quarter, {2});
    Chord({0, 0, 8}, Quarter, {1}); // F sharp still
    Chord({0, 0, 12}, Quarter, {3});
    for (const int place : {0, 4, 8, 12})
        Chord({0, 1, place}, Quarter, {1}); // F
    Chord({0, 2, 0}, Quarter, {1});
    // The rest stands at the very place where the bar is cut, so both halves have to come out with
    // the right length.
    Rest({1, 0, 7}, Whole); // The left hand plays from the second bar on.
    Chord({1, 1, 0}, Whole, {1});
    const auto leftHandIsRight = [&](int bar) { return !Measure(1, bar).HasDurationError(); };
    CheckEach({
        {"put one into a full bar", [&] { CutInTheMiddle(0); },
         [&] {
             EXPECT_EQ(Keys(0, 1), (std::vector{66, 69}));
             EXPECT_EQ(Lengths(), (std::vector{2, 2, 4}));
             EXPECT_TRUE(leftHandIsRight(0) && leftHandIsRight(1));
         }},
        {"and take it out again", [&] { CutInTheMiddle(0), JoinWithNext(0); },
         [&] {
             EXPECT_EQ(Keys(0, 0), (std::vector{66, 67, 66, 69}));
             EXPECT_EQ(Lengths(), (std::vector{4, 4, 4}));
             EXPECT_TRUE(leftHandIsRight(0));
         }},
        {"take one out between full bars", [&] { JoinWithNext(0); },
         [&] {
             EXPECT_EQ(Keys(0, 0), (std::vector{66, 67, 66, 69, 65, 65, 65, 65}));
             EXPECT_EQ(Lengths(), (std::vector{8, 4, 4}));
             EXPECT_TRUE(leftHandIsRight(0));
         }},
        {"take one out behind half a bar", [&] { CutInTheMiddle(0), JoinWithNext(1); },
         [&] {
             EXPECT_EQ(Lengths(), (std::vector{2, 6, 4}));
             EXPECT_TRUE(leftHandIsRight(1));
         }},
        {"a bar that is not full goes by the metre", [&] { JoinWithNext(2), CutInTheMiddle(2); },
         [&] {
             EXPECT_EQ(Lengths(), (std::vector{4, 4, 4}));
         }},
    });
}

} // namespace
} // namespace vx
