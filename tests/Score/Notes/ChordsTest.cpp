// Chords, notes and rests: where they stand in their event, what they sound, and their edits.

#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"

#include <string>
#include <utility>

using namespace vx;
using namespace vx::duration;

namespace {

// Short names for the tables below. An accidental is a number with flags in it, so a row may add
// one by a bitwise or, as in Sharp | InParentheses.
constexpr uint8_t Sharp = CNoteChunk::Sharp;
constexpr uint8_t Flat = CNoteChunk::Flat;
constexpr uint8_t Natural = CNoteChunk::Natural;

using ChordsTest = ChordFixture;

/// An L or an R for each head, from the lowest.
std::string SidesOf(const CStemChunk& stem)
{
    // There is one letter for each head, so a single comparison checks both the number of heads
    // and their sides.
    std::string sides;
    for (const auto& note : stem.GetNotes())
        sides += note->IsLeftOfStem() ? 'L' : 'R';
    return sides;
}

// The other members keep their defaults. The flags alone tell the chunk which part of it was hit:
// its accidental, its marks above or its marks below.
HitItem ItemWith(uint32_t flags)
{
    HitItem item;
    item.flags = flags;
    return item;
}

} // namespace

TEST_F(ChordsTest, TheNumberOfATupletStaysWhereItsStemsEnd)
{
    std::vector<CStemChunk*> stems;
    for (const int beat : {0, 1, 2})
        stems.push_back(&Chord({0, 0, beat}, Quarter, {1}));
    CMeasure& measure = *stems.front()->GetMeasure();
    // The range begins one unit before the first event and ends one unit after the last, so both
    // lie inside it.
    CTupletChunkData& tuplet = CreateTuplet(edit, {&measure, stems.front()->GetVerticalEvent()->GetPosition() - 1},
                                            {&measure, stems.back()->GetVerticalEvent()->GetPosition() + 1});
    // This is the only call that places the bracket. When the stems turn below, the tuplet has to
    // change sides without being placed again.
    tuplet.PlaceBracket(edit, false);
    // Step 7 is above the middle line, which is step 4, and step 1 below it. Going up and then
    // back checks that the tuplet follows in both directions.
    for (const int step : {7, 1}) {
        for (CStemChunk* stem : stems) {
            stem->GetNote(0)->SetPositionWithUndo(edit, NotePositionAt(step));
            // Moving the head and turning the stem are separate edits. The stem is turned last
            // because its usual side depends on where the head stands now.
            stem->TurnToUsualSide(edit);
        }
        EXPECT_EQ(stems.front()->IsStemDown(), step == 7);
        EXPECT_EQ(tuplet.IsBelow(), step == 7);
    }
}

// Places

TEST_F(ChordsTest, SecondsPushHeadsToTheOtherSide)
{
    // With the stem up the heads are placed from the lowest: 0 is left, then 1, 2 and 3 alternate,
    // and 6, which has no neighbour, returns to the left.
    EXPECT_EQ(SidesOf(Chord({0, 0, 0}, Quarter, {0, 1, 2, 3, 6})), "LRLRL");
    // With the stem down the count starts from the top: 6 is right, 3 is right as it is no second
    // from 6, then 2, 1 and 0 alternate.
    EXPECT_EQ(SidesOf(Chord({0, 0, 4}, Quarter, {0, 1, 2, 3, 6}, Down)), "LRLRR");
    CStemChunk& turned = Chord({0, 0, 8}, Quarter, {0, 1, 2});
    EXPECT_EQ(SidesOf(turned), "LRL");
    // The heads of a chord that already stands must be placed anew when its value changes. Steps
    // 0, 1, 2 were left, right, left with the stem up; as whole notes they are the reverse.
    turned.SetDurationCodeWithUndo(edit, Whole);
    EXPECT_EQ(SidesOf(turned), "RLR");
}

TEST_F(ChordsTest, TheStemOfASmallNoteGoesUpWhereverItStands)
{
    CStemChunk& stem = Chord({0, 0, 0}, Eighth, {9}, Down);
    stem.TurnToUsualSide(edit);
    EXPECT_TRUE(stem.IsStemDown());
    // The head stays at step 9, well above the middle line, so the small note is the only reason
    // for the stem to turn up this time.
    stem.GetVerticalEvent()->SetGraceWithUndo(edit, CVerticalEventChunk::Appoggiatura);
    stem.TurnToUsualSide(edit);
    EXPECT_FALSE(stem.IsStemDown());
}

TEST_F(ChordsTest, AFermataOfAnotherPlayerIsOverTheSameNoteWhateverSmallNoteDelaysHis)
{
    WriteShortScore(edit, Manager(), 0, "4:60 2:62 4:r");
    WriteShortScore(edit, Manager(), 1, "2:48 2:r");
    // Picks the first chunk of an event by its number from the left. It is asked again after the
    // edits, and at() throws if the event is not there.
    const auto chunk = [&](int staff, size_t event) -> CDurationChunk& {
        return *Measure(staff, 0).CollectVerticalEvents().at(event)->CollectVoices().front();
    };
    chunk(0, 0).GetVerticalEvent()->SetGraceWithUndo(edit, CVerticalEventChunk::Appoggiatura);
    // Turning the first note into a small one changes when the next note begins, so the times must
    // be worked out before they are compared.
    Manager().UpdateTiming();
    CDurationChunk& held = chunk(0, 1);
    held.SetFermataWithUndo(edit, 1);
    CDurationChunk &note = chunk(1, 0), &rest = chunk(1, 1);
    // The half note on the upper staff now begins later than the one below it. Without that delay,
    // the pairing would be a plain match of equal start times and prove nothing.
    ASSERT_GT(held.GetStartTime(), note.GetStartTime());
    // Both chunks of the lower staff are offered. The fermata has to go to the note that sounds
    // with the held one and not to the rest behind it.
    HoldWithOther(edit, {&note, &rest}, held);
    EXPECT_TRUE(note.GetFermata() != 0 && rest.GetFermata() == 0);
}

TEST_F(ChordsTest, VoicesShiftOnlyWhereTheyCollide)
{
    // Each row puts two single notes at one moment. Upper and lower tell which way the stem
    // points, not the height: in the crossing rows the note with the upward stem stands lower than
    // the other.
    const struct
    {
        const char* name;
        int32_t upperCode;
        int upperStep;
        int32_t lowerCode;
        int lowerStep;
        int upperShift;
        int lowerShift;
    } cases[] = {
        {"a third apart", Quarter, 6, Quarter, 4, 0, 0},
        {"a second apart", Quarter, 5, Quarter, 4, 0, 5},
        {"one head for both", Quarter, 4, Eighth, 4, 0, 0},
        {"a black and a white head", Quarter, 4, Half, 4, 0, 5},
        {"whole notes", Whole, 4, Whole, 4, 0, 6},
        {"a unison of a white and a black head", Half, 4, Quarter, 4, 0, 5},
        {"crossing by a second", Quarter, 4, Quarter, 5, 4, 0},
        {"crossing, white over black", Half, 3, Quarter, 4, 4, 0},
        {"crossing by a fifth", Eighth, 2, Quarter, 6, 1, 0},
        {"crossing into a flag", Quarter, 2, Eighth, 4, 0, 5},
        {"whole notes a third apart", Whole, 6, Whole, 4, 0, 0},
        {"the lower one first", Whole, 4, Whole, 6, 0, 0},
        {"whole notes a second apart", Whole, 5, Whole, 4, 0, 6},
        {"the lower one first", Whole, 4, Whole, 5, 6, 0},
        {"a half note over a whole one", Half, 5, Whole, 4, 0, 5},
    };
    // Each row takes a place of its own in one bar. There are 15 rows for 16 places, so a longer
    // table needs a second bar.
    int place = 0;
    for (const auto& row : cases) {
        const At at = {0, 0, place++};
        const CStemChunk& upper = Chord(at, row.upperCode, {row.upperStep});
        const CStemChunk& lower = Chord(at, row.lowerCode, {row.lowerStep}, Down);
        // Shifts are read when both notes are there, since the second one can push the first: in
        // "crossing by a second" the note written first moves by 4.
        EXPECT_EQ(upper.GetShift(), row.upperShift) << row.name;
        EXPECT_EQ(lower.GetShift(), row.lowerShift) << row.name;
    }

    // The same pair as in "a second apart", written in the other order and so with its voices
    // exchanged. The result must again be 0 for the upward stem and 5 for the other.
    const CStemChunk& writtenFirst = Chord({0, 2, 0}, Quarter, {4}, Down);
    const CStemChunk& writtenAbove = Chord({0, 2, 0}, Quarter, {5});
    EXPECT_EQ(std::pair(writtenAbove.GetShift(), writtenFirst.GetShift()), std::pair(0, 5));
    CStemChunk& dotted = Chord({0, 2, 8}, Quarter, {4});
    const CStemChunk& plain = Chord({0, 2, 8}, Quarter, {4}, Down);
    // Undotted black heads on one step can share a place, as in "one head for both". The dot ends
    // that here: the dotted note goes 4 to the right and the plain one stays.
    dotted.ChangeDots(edit, 1, false);
    EXPECT_EQ(std::pair(dotted.GetShift(), plain.GetShift()), std::pair(4, 0)) << "The dot stands beside its head.";
    CStemChunk& held = Chord({0, 2, 12}, Eighth, {4});
    const CStemChunk& quick = Chord({0, 2, 12}, duration::Sixteenth, {4}, Down);
    // A dot does not always part the voices: a dotted eighth and a sixteenth on the same step
    // still share one head.
    held.ChangeDots(edit, 1, false);
    EXPECT_EQ(std::pair(held.GetShift(), quick.GetShift()), std::pair(0, 0))
        << "one head for a held note and a quick one";

    Chord({0, 1, 0}, Quarter, {4});
    // No height is given to this rest, so it has to give way sideways to the note of the first
    // voice.
    EXPECT_EQ(Rest({0, 1, 0}, Quarter).GetShift(), 5);
    CRestChunk& upperRest = Rest({0, 1, 8}, Half);
    CRestChunk& lowerRest = Rest({0, 1, 8}, Half);
    // Four steps between two half rests are enough for both to stay on the beat. At two steps, as
    // set further down, they collide and the lower one moves by 8.
    upperRest.SetPitch(NotePositionAt(6));
    lowerRest.SetPitch(NotePositionAt(2));
    EXPECT_EQ(std::pair(upperRest.GetShift(), lowerRest.GetShift()), std::pair(0, 0)) << "above each other";
    lowerRest.SetPitch(NotePositionAt(4));
    EXPECT_EQ(lowerRest.GetShift(), 8);
    // This comes last because it would change the results of shared heads above. With the setting
    // off, two quarters on one step stand apart by 5 like a second.
    document.SetPageBool(setting::OverlapNotes, false);
    Chord({0, 1, 4}, Quarter, {4});
    EXPECT_EQ(Chord({0, 1, 4}, Quarter, {4}, Down).GetShift(), 5);
}

TEST_F(ChordsTest, HeadsOfTwoVoicesInSecondsShareOnePlaceOrStandApart)
{
    int place = 0;
    // Five upper chords from steps 2 and 3 up to 6 and 7 pass over the fixed pair 3 and 4, once
    // with equal values and once with a white pair below: ten events in one bar.
    for (const int32_t lowerCode : {Quarter, Half}) {
        for (const int upperStep : {2, 3, 4, 5, 6}) {
            const At at = {0, 0, place++};
            const CStemChunk& upper = Chord(at, Quarter, {upperStep, upperStep + 1});
            const CStemChunk& lower = Chord(at, lowerCode, {3, 4}, Down);
            for (const auto& note : upper.GetNotes()) {
                for (const auto& other : lower.GetNotes()) {
                    const int32_t steps = std::abs(note->GetPosition() - other->GetPosition());
                    const int32_t distance = std::abs(note->GetColumn() - other->GetColumn());
                    // Two heads may be more than a step apart, or at least a head's width apart,
                    // or exactly on each other. For 4 and 5 against 3 and 4, the two heads on step
                    // 4 may coincide, but 5 and the other 4 must stand side by side.
                    EXPECT_TRUE(steps > 1 || distance >= HeadQuarters || (steps == 0 && distance == 0))
                        << "from step " << upperStep << ", " << steps << " and " << distance << " apart";
                }
            }
        }
    }
}

TEST_F(ChordsTest, VoicesWhoseStemsLeadTheSameWayShareOne)
{
    // Both chords have their stems up. Where they share a stem, their sides read together as those
    // of a single chord: 3 and 5 with 4 between them give left, right, left. A repeated step or a
    // flag among the heads keeps the stems apart.
    const struct
    {
        const char* name;
        std::vector<Head> notes;
        int32_t otherCode;
        std::vector<Head> otherNotes;
        bool share;
        const char* sides;
        const char* otherSides;
    } cases[] = {
        {"a second", {5}, Quarter, {4}, true, "R", "L"},
        {"a second of white and black", {5}, Half, {4}, true, "R", "L"},
        {"a unison", {4, 6}, Quarter, {4}, false, "LL", "L"},
        {"a note within a chord", {3, 5}, Quarter, {4}, true, "LL", "R"},
        {"a flag among the heads", {6}, Eighth, {4}, false, "L", "L"},
    };
    int place = 0;
    for (const auto& row : cases) {
        const At at = {0, 0, place++};
        const CStemChunk& stem = Chord(at, Quarter, row.notes);
        const CStemChunk& other = Chord(at, row.otherCode, row.otherNotes);
        // One x for both means one stem. The sides are checked as well, because the heads have to
        // make room for those of the other voice.
        EXPECT_EQ(stem.GetX() == other.GetX(), row.share) << row.name;
        EXPECT_EQ(SidesOf(stem), row.sides) << row.name;
        EXPECT_EQ(SidesOf(other), row.otherSides) << row.name;
    }
    const At at = {0, 1, 0};
    const CStemChunk& upper = Chord(at, Quarter, {5});
    // While both stems pointed up, the head on step 5 was pushed to the right by the one on step
    // 4. Turning the other stem must bring it back to the left, though its own chord is not
    // edited.
    Chord(at, Quarter, {4}).FlipStem(edit);
    EXPECT_EQ(SidesOf(upper), "L") << "The other stem has turned.";
}

TEST_F(ChordsTest, DotsOfALowerVoiceStandUnderTheLines)
{
    // The places are worked out when asked for, so the same chord can be asked again after another
    // voice has been added.
    const auto placesOf = [](const CStemChunk& stem) { return stem.FindDotPlaces(1).positions; };
    const auto dotted = [&](At at, std::vector<Head> notes, int direction) -> CStemChunk& {
        CStemChunk& stem = Chord(at, Half, notes, direction);
        stem.ChangeDots(edit, 1, false);
        return stem;
    };
    using Places = std::vector<int>;
    // Even steps inside the staff are lines, so a dot cannot stand at the height of its head.
    // Alone, the note on step 2 has its dot in the space above, at 3.
    const CStemChunk& lower = dotted({0, 0, 0}, {2}, Down);
    EXPECT_EQ(placesOf(lower), (Places{NotePositionAt(3)}));
    // Writing the upper voice changes the dot of the lower one: it goes from the space above, 3,
    // to the space below, 1. The upper note on step 6 keeps to the space above, 7.
    const CStemChunk& upper = dotted({0, 0, 0}, {6}, Up);
    EXPECT_EQ(placesOf(lower), (Places{NotePositionAt(1)}));
    EXPECT_EQ(placesOf(upper), (Places{NotePositionAt(7)}));
}

TEST_F(ChordsTest, ANoteInsideTheChordOfAnotherVoiceNeverPushesItFarFromItsBeat)
{
    // The inner note on step 7 lies between the heads on 3 and 10, so the stem of the outer chord
    // passes it. Each call uses an event of its own.
    const auto shifts = [&](At at, int32_t innerCode) {
        const CStemChunk& outer = Chord(at, Quarter, {3, 10});
        const CStemChunk& inner = Chord(at, innerCode, {7}, Down);
        return std::pair(outer.GetShift(), inner.GetShift());
    };
    // A shift of 1 is enough to bring the outer stem past a quarter head. With a flag on the inner
    // note, that note moves by 5 and the outer chord stays on its beat.
    EXPECT_EQ(shifts({0, 0, 0}, Quarter), std::pair(1, 0)) << "beside the other stem";
    EXPECT_EQ(shifts({0, 0, 4}, Eighth), std::pair(0, 5)) << "The flag would stand between.";
}

TEST_F(ChordsTest, HeadsOfTwoVoicesASecondApartTouch)
{
    const At at = {0, 0, 0};
    const CStemChunk& upper = Chord(at, Quarter, {5});
    const CStemChunk& lower = Chord(at, Quarter, {4}, Down);
    const int32_t head = Measure(0, 0).GetLayoutClearance();
    // An upward stem stands at the right of its head and a downward one at the left. Taking a
    // head's width off the upper x makes both values left edges, so their difference is the
    // distance between the heads.
    const int32_t distance = lower.GetX() - (upper.GetX() - head);
    EXPECT_GE(distance, head);
    // Less than a head would overlap, and more than an eighth of a head extra would leave a
    // visible gap. The 1 allows for rounding.
    EXPECT_LE(distance, head + head / 8 + 1);
}

TEST_F(ChordsTest, AccidentalsTakeColumnsOfTheirOwnWhereTheyWouldTouch)
{
    const auto columns = [](const CStemChunk& stem) {
        std::vector<int> x;
        for (const auto& note : stem.GetNotes())
            x.push_back(note->GetAccidentalX());
        return x;
    };
    using Columns = std::vector<int>;
    // Seven steps apart, two sharps do not touch and share the column next to the heads.
    EXPECT_EQ(columns(Chord({0, 0, 0}, Quarter, {{0, Sharp}, {7, Sharp}})), (Columns{-1, -1}));
    // The highest accidental stands nearest and the others go outwards, past the ones already
    // placed: a sharp takes 4, so the flat stands at -1 - 4 = -5; a flat takes 3, so the lowest
    // sharp stands at -5 - 3 = -8.
    EXPECT_EQ(columns(Chord({0, 0, 4}, Quarter, {{0, Sharp}, {2, Flat}, {4, Sharp}})), (Columns{-8, -5, -1}));
    // The outermost sharp begins at -8 and is 4 wide, so the event needs 12 to the left.
    EXPECT_EQ(Event({0, 0, 4}).GetLeftExtra(), 12);
    // Heads on the staff above need columns as well. Two flats a third apart touch: the upper one
    // stands at -1 and the lower one, past its width of 3, at -4.
    EXPECT_EQ(columns(Chord({1, 1, 0}, Quarter, {{OnStaffAbove, Flat}, {OnStaffAbove + 2, Flat}})), (Columns{-4, -1}));
}

TEST_F(ChordsTest, AnEventKeepsClearOfItsNeighboursAndOfClefs)
{
    Chord({0, 0, 0}, Quarter, {2});
    Chord({0, 0, 12}, Quarter, {{2, Sharp}});
    const CVerticalEventChunk& event = *Chord({0, 0, 6}, Quarter, {2}).GetVerticalEvent();
    const int32_t head = Measure(0, 0).GetLayoutClearance();
    // Two events keep a head and a quarter between them. What hangs to the left of the right one
    // is added to that.
    const int32_t gap = head + head / 4;
    // CheckPosition only answers where the event could go. The event itself stays at place 6, so
    // each question starts from the same neighbours.
    EXPECT_EQ(event.CheckPosition(PositionOf({0, 0, 5})), PositionOf({0, 0, 5}));
    EXPECT_EQ(event.CheckPosition(0), PositionOf({0, 0, 0}) + gap);
    // The right neighbour carries a sharp, which starts at -1 and is 4 wide. These 5 quarters of a
    // head come on top of the usual gap.
    EXPECT_EQ(event.CheckPosition(MeasureWidth), PositionOf({0, 0, 12}) - gap - 5 * head / 4);
    CClefChunk::Insert(edit, Measure(0, 0), PositionOf({0, 0, 3}), CClefChunk::Bass);
    // A clef between two events becomes the nearer limit, so the event can no longer be moved up
    // to the first note.
    EXPECT_EQ(event.CheckPosition(0), PositionOf({0, 0, 3}) + gap);
    // The first event has nothing before it, and the lowest position left to it is 1, not 0.
    EXPECT_EQ(Event({0, 0, 0}).CheckPosition(0), 1);
}

TEST_F(ChordsTest, AClefNeverPassesANoteThatItIsTooCloseTo)
{
    const int32_t head = Measure(0, 0).GetLayoutClearance();
    // The rests are one head apart, so a clef put midway is too close to both and has no free spot
    // to either side.
    for (const int32_t position : {5000, 5000 + head})
        InsertRest(edit, InsertVerticalEvent(edit, Measure(0, 0), position), -1, duration::Eighth);
    const CClefChunk& clef = *CClefChunk::Insert(edit, Measure(0, 0), 5000 + head / 2, CClefChunk::Bass);
    // Far left, one unit left, one unit right and far right: whatever is wanted, the answer is the
    // place where the clef already stands.
    for (const int32_t wanted : {0, clef.GetPosition() - 1, clef.GetPosition() + 1, MeasureWidth})
        EXPECT_EQ(clef.CheckPosition(wanted), clef.GetPosition()) << wanted;
}

// Sound

TEST_F(ChordsTest, ATiedNoteSoundsLikeTheFirstOfItsChainWhileTheChainIsCutAndJoined)
{
    constexpr int Bars = 5;
    // Step 1 in the treble clef is F, key 65. Only the first bar has a sharp, so 66 in a later bar
    // can come from nothing but the ties.
    for (int bar = 0; bar < Bars; ++bar)
        Chord({0, bar, 0}, duration::Whole, {{1, bar == 0 ? CNoteChunk::Sharp : CNoteChunk::NoAccidental}});
    // ASSERT_NE returns from the lambda alone and needs it to return nothing. A failed tie is
    // reported, but the test goes on.
    const auto tie = [&](int bar) { ASSERT_NE(Note({0, bar, 0}).TieToNextWithUndo(edit, false), nullptr); };
    // The note is looked up at each call, because deleting a bar and undoing it can leave an
    // earlier reference pointing to a note that is no longer in the score.
    const auto lastKey = [&] { return Note({0, Bars - 1, 0}).GetMidiKey(); };
    constexpr int F = 65;

    // Bars 1 to 4 are chained first and the sharp is left out. The last link, from bar 0, must
    // then change the key at the far end of a chain that already exists.
    for (int bar = 1; bar < Bars - 1; ++bar)
        tie(bar);
    EXPECT_EQ(lastKey(), F);
    tie(0);
    EXPECT_EQ(lastKey(), F + 1);
    {
        // The level exists only within these braces, so it has ended before the keys are read and
        // before Undo takes the deletion back.
        const EditLevel step(edit, undo::Properties);
        Bar(1).DeleteWithUndo(edit);
    }
    // With bar 1 gone, the last note stands one bar earlier. The chain was cut behind the sharp,
    // so it is an F again.
    EXPECT_EQ(Note({0, Bars - 2, 0}).GetMidiKey(), F);
    history.Undo();
    EXPECT_EQ(lastKey(), F + 1);
    // This removes the first note of the chain together with its sharp. The notes behind it stay
    // tied to each other but have no sharp to take over.
    Note({0, 0, 0}).DeleteWithUndo(edit);
    EXPECT_EQ(lastKey(), F);
}

TEST_F(ChordsTest, ANoteIsTiedToWhereItIsHeldOnThoughItsVoicesHaveChangedPlaces)
{
    // Above a held note the melody still moves; behind the barline the held one comes first.
    const auto write = [this](At at, int voice, int32_t durationCode, int step) -> CNoteChunk& {
        // The voice is given here, while Chord takes the first free one. This test depends on
        // which voice each note is in.
        return InsertNote(edit, *GetOrInsertStem(edit, Event(at), voice, durationCode), NotePositionAt(step));
    };
    const CNoteChunk& held = write({0, 0, 0}, 0, duration::Whole, 0);
    write({0, 0, 0}, 1, duration::Half, 7);
    write({0, 0, 8}, 1, duration::Half, 6);
    write({0, 1, 0}, 0, duration::Half, 5);
    // The next bar has only step 5 so far, which is no continuation of step 0 even though it is in
    // the same voice.
    EXPECT_EQ(held.FindTieTarget(), nullptr);
    const CNoteChunk& heldOn = write({0, 1, 0}, 1, duration::Half, 0);
    // The same step at the start of the next bar is found although it is in the second voice.
    EXPECT_EQ(held.FindTieTarget(), &heldOn);
    EXPECT_TRUE(held.CanTie());

    // One that begins later is struck.
    write({0, 1, 8}, 0, duration::Quarter, 5);
    // heldOn lasts a half note, 8 of the 16 places, so it ends at place 8. This note on the same
    // step begins at 12, a quarter too late to be a continuation.
    write({0, 1, 12}, 0, duration::Quarter, 0);
    EXPECT_EQ(heldOn.FindTieTarget(), nullptr);
}

TEST_F(ChordsTest, KeysFollowFromClefKeyAccidentalsTiesAndOtherStaves)
{
    SetKey(0, 0, 1);
    // The rows stand in the order of time, and many depend on those before them: the natural at
    // place 2 makes the F at 4, the visitor's at 7 and the tied one in the next bar all 65. Step 1
    // is F, 65; the key makes it 66.
    const struct
    {
        const char* name;
        At at;
        Head head;
        // What must sound with everything counted in. The sharp in parentheses changes nothing, as
        // step 5 is C, 72, already; under the octave line G, 67, becomes 79.
        int key;
    } notes[] = {
        {"the key's F sharp", {0, 0, 0}, 1, 66},
        {"a natural", {0, 0, 2}, {1, Natural}, 65},
        {"it holds", {0, 0, 4}, 1, 65},
        {"but not an octave higher", {0, 0, 6}, 8, 78},
        {"and for a visitor", {1, 0, 7}, OnStaffAbove + 1, 65},
        {"the bass has no key", {1, 0, 8}, 6, 53},
        {"a visitor's flat", {1, 0, 9}, {OnStaffAbove + 4, Flat}, 70},
        {"holds on that staff", {0, 0, 10}, 4, 70},
        {"not on its own", {1, 0, 11}, 4, 50},
        {"a sharp in parentheses", {0, 0, 12}, {5, Sharp | CNoteChunk::InParentheses}, 72},
        {"before a tie", {0, 0, 14}, 1, 65},
        {"tied over the barline", {0, 1, 0}, 1, 65},
        {"the new bar has the key again", {0, 1, 4}, 1, 66},
        {"no staff above", {0, 1, 6}, OnStaffAbove + 2, 67},
        {"under an octave line", {0, 2, 0}, 2, 79},
    };
    // All notes are written before any key is asked for, so that the tie and the octave line,
    // which need their notes, can be added in between.
    for (const auto& note : notes)
        Chord(note.at, Sixteenth, {note.head});
    ASSERT_NE(Note({0, 0, 14}).TieToNextWithUndo(edit, false), nullptr);
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, 5, Before({0, 2, 0}), After({0, 2, 0}));
    for (const auto& note : notes)
        EXPECT_EQ(Note(note.at).GetMidiKey(), note.key) << note.name;
    // This F has no accidental and the key would raise it. The tie brings over the natural from
    // the bar before, so the alteration is 0.
    EXPECT_EQ(Note({0, 1, 0}).ComputeAlteration(), 0);
}

TEST_F(ChordsTest, EveryKeyIsSpelledSoThatItSoundsAndLeavesTheOthersAlone)
{
    // The loop changes the signature that is there, so one without sharps or flats has to exist
    // before it starts.
    SetKey(0, 0, 0);
    for (int sharps = -7; sharps <= 7; ++sharps) {
        Measure(0, 0).GetKeySignature()->ChangeWithUndo(
            edit, std::abs(sharps), sharps < 0 ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps, true);
        // Removes the notes of the round before, whose accidentals would count for the new ones.
        // The signature must outlast this, as the next round asks for it again.
        Measure(0, 0).ClearWithUndo(edit, false);
        CNoteChunk& changed = *Chord({0, 0, 0}, Quarter, {4}).GetNote(0);
        const CNoteChunk& later = *Chord({0, 0, 4}, Quarter, {5}).GetNote(0);
        // The later note is on step 5, next to the changed one, so the changed one can be spelled
        // on its line. An accidental left there would alter it, which is why its key is recorded
        // first.
        const int laterKey = later.GetMidiKey();
        // From a semitone below middle C to a semitone above the next one, which makes 15 keys in
        // each of the 15 signatures.
        for (int key = 59; key <= 73; ++key) {
            changed.SetMidiKeyWithUndo(edit, key);
            EXPECT_EQ(changed.GetMidiKey(), key) << sharps;
            EXPECT_EQ(later.GetMidiKey(), laterKey) << sharps << " " << key;
        }
    }
    const SpelledPitch bSharp = SpellPitch(60, 4);
    // B sharp belongs to the octave below the C that it sounds like. With octaves counted from key
    // 0 the numbers give 4 * 12 + 11 + 1 = 60, and step 6 is B when C is 0.
    EXPECT_EQ((std::vector{bSharp.octave, bSharp.step, bSharp.alteration}), (std::vector{4, 6, 1}));
}

TEST_F(ChordsTest, ChromaticNotesAreWrittenAsMusiciansDo)
{
    // The number counts sharps, or flats when it is negative. The names cover one octave upwards
    // from middle C.
    const std::pair<int, const char*> scales[] = {
        {0, "C C# D Eb E F F# G G# A Bb B "},    {-2, "C Db D Eb E F F# G Ab A Bb B "},
        {-6, "C Db D Eb Fb F Gb G Ab A Bb Cb "}, {2, "C C# D D# E F F# G G# A A# B "},
        {4, "B# C# D D# E E# F# G G# A A# B "},
    };
    for (const auto& [sharps, expected] : scales) {
        std::string written;
        for (int key = 60; key < 72; ++key) {
            const SpelledPitch pitch = SpellPitch(key, sharps);
            // The sign is repeated as often as the note is altered, so step 3 with 1 gives "F# "
            // and an unaltered note gets no sign. The space after each name is why the expected
            // texts end in one. Octaves are not compared.
            written +=
                "CDEFGAB"[pitch.step] + std::string(std::abs(pitch.alteration), pitch.alteration > 0 ? '#' : 'b') + " ";
        }
        EXPECT_EQ(written, expected) << sharps;
    }
}

TEST_F(ChordsTest, AVelocityIsHeardAsItWasDrawn)
{
    // The dynamic stands at the start of the bar, before the note at place 4, so it gives the note
    // its loudness as long as nothing is set on it.
    AddChunk<CDynaSymbolChunk>(Measure(0, 0), 0).SetVolume(60);
    CNoteChunk& note = *Chord({0, 0, 4}, Quarter, {4}).GetNote(0);
    EXPECT_EQ(note.GetVelocity(), 60);
    for (const int32_t played : {1, 47, 127}) {
        // The value passed is the velocity to be heard, though it is kept in relation to the
        // dynamic. It must come back exactly, at both ends of the range and at an odd number in
        // between.
        note.SetRelativeVelocityWithUndo(edit, played);
        EXPECT_EQ(note.GetVelocity(), played);
    }
}

// Edits

TEST_F(ChordsTest, AChordWithAllItsDetailsIsDeletedAndComesBack)
{
    const At at = {1, 0, 4};
    Chord({1, 0, 0}, Eighth, {2}).JoinBeamNext(edit);
    // The third head is on the staff above, at step -2, which is middle C. Its sharp therefore
    // counts for the notes of that staff too.
    CStemChunk& chord = Chord(at, Eighth, {{2, Flat}, {3, Sharp}, {OnStaffAbove - 2, Sharp}});
    chord.ChangeDots(edit, 2, false);
    chord.JoinBeamPrevious(edit);
    chord.ApplyArticulationCommand(edit, ArticulationKind::Accent, true);
    Chord({1, 0, 8}, Eighth, {2, 3}).JoinBeamPrevious(edit);
    // The chord at place 8 has steps 2 and 3 and can take up two of the three heads. Its incoming
    // tie later shows whether this chord is still there.
    chord.TieAllNotes(edit, false);
    Event(at).SetLyricTextWithUndo(edit, 1, "la", '-');
    // A plain middle C of the upper staff, behind the visitor. It sounds 61 as long as the
    // visitor's sharp is there and 60 without it.
    Chord({0, 0, 8}, Quarter, {-2});

    // The chord itself can no longer be asked once it is deleted, so its absence is read from what
    // it did to two other chords.
    const auto isGone = [&] {
        EXPECT_EQ(Note({0, 0, 8}).GetMidiKey(), 60); // the visitor's sharp went with it
        EXPECT_EQ(Note({1, 0, 8}).GetIncomingTie(), nullptr);
    };
    // Each row needs the whole chord to be back after the one before, for the second deletes a
    // stem that the first has already removed with its event.
    CheckEach({
        {"the event", [&] { Event(at).DeleteWithUndo(edit); }, isGone},
        {"the stem", [&] { Stem(at).DeleteWithUndo(edit); }, isGone},
        {"a tied note", [&] { Note(at).DeleteWithUndo(edit); }, [&] { EXPECT_EQ(Stem(at).GetNotes().size(), 2U); }},
        {"an accidental", [&] { Note(at, 2).DeleteItemWithUndo(edit, ItemWith(HitItem::AccidentalArea)); },
         [&] { EXPECT_EQ(Note(at, 2).GetMidiKey(), 60); }},
        {"the marks above", [&] { Stem(at).DeleteItemWithUndo(edit, ItemWith(HitItem::MarksAbove)); },
         [&] { EXPECT_FALSE(Stem(at).GetArticulations().HasMarkAbove()); }},
    });
    // When the last row has been undone, the visitor's sharp counts again.
    EXPECT_EQ(Note({0, 0, 8}).GetMidiKey(), 61);
}

TEST_F(ChordsTest, NotesKeepTheirSoundWhenTheAccidentalOrTieTheyReliedOnGoes)
{
    const At sharp = {0, 1, 0};
    const At tied = {0, 2, 0};
    Chord(sharp, Quarter, {{1, Sharp}});
    Chord({0, 1, 4}, Quarter, {1});
    Chord({0, 1, 12}, Quarter, {1});
    Chord(tied, Quarter, {1});
    Chord({0, 2, 4}, Quarter, {1});
    // Carries the sharp over the barline: the first F of bar 2 sounds 66, while the untied F at
    // place 4 is 65.
    Note({0, 1, 12}).TieToNextWithUndo(edit, false);
    // A visitor from the bass staff that reads the same sharp. An edit on one staff has to look
    // after it as well.
    Chord({1, 1, 8}, Quarter, {OnStaffAbove + 1});
    const auto expectKeys = [&](std::vector<At> notes, std::vector<int> keys) {
        for (size_t i = 0; i < notes.size(); ++i)
            EXPECT_EQ(Note(notes[i]).GetMidiKey(), keys[i]) << i;
    };
    // The notes that must not change, with their keys in the same order in the next line.
    const std::vector<At> others = {{0, 1, 4}, {1, 1, 8}, {0, 1, 12}, tied, {0, 2, 4}};
    const std::vector<int> keys = {66, 66, 66, 66, 65};
    expectKeys(others, keys);
    // With two bars to a line, bar 1 ends the first line and bar 2 begins the second. The tie then
    // leads from one line to the next, which the row about the cleared staff depends on.
    Part().SetBarsPerLine(edit, 0, 5, 2);

    const auto deleteSelection = [&] { Part().DeleteSelection(edit); };
    CheckEach({
        {"erase the note", [&] { Stem(sharp).DeleteItemWithUndo(edit, {}); },
         [&] {
             expectKeys(others, keys);
             EXPECT_EQ(Note({1, 1, 8}).GetAccidental(), CNoteChunk::NoAccidental); // one sharp is enough
         }},
        {"delete the selection", [&] { Stem(sharp).Select(), deleteSelection(); }, [&] { expectKeys(others, keys); }},
        {"delete the bar",
         [&] {
             // Both staves are selected, so the bar itself goes and not just the contents of one
             // measure.
             Measure(0, 1).SelectMeasure();
             Measure(1, 1).SelectMeasure();
             deleteSelection();
         },
         [&] {
             // The former bar 2 is now bar 1. Its first F has lost the tie but must still sound
             // 66, and the one at place 4 must not take over the sharp that this needs.
             expectKeys({{0, 1, 0}, {0, 1, 4}}, {66, 65});
         }},
        {"move the note",
         [&] {
             Stem(sharp).Select();
             ScorePass(edit, Part()).TransposeSelected(1, 0);
         },
         [&] {
             // The sharp moves away with its note to G, which sounds 68. The F's behind it relied
             // on that sharp and must now have one of their own.
             expectKeys(others, keys);
             expectKeys({sharp}, {68});
         }},
        {"delete the tie",
         [&] {
             // Without the tie, the first F of bar 2 needs a sharp of its own. The next F in that
             // bar still has to be 65, so the new sharp must not carry on to it.
             Stem({0, 1, 12}).DeleteTies(edit);
         },
         [&] { expectKeys(others, keys); }},
        {"the line before loses the staff",
         [&] {
             Event({1, 1, 8}).DeleteWithUndo(edit);
             // The line that holds bar 1 is looked up in the layout, so the layout has to be up to
             // date before the next call.
             Part().Relayout();
             Part().FindSystemLineOfBar(Bar(1))->ClearStaffWithUndo(edit, 0, false);
         },
         [&] {
             // The notes of bar 1 go with their staff. Only those on the next line are left to be
             // checked, and the first of them must keep the key that the tie gave it.
             expectKeys({tied, {0, 2, 4}}, {66, 65});
         }},
        {"the measure repeats the one before it", [&] { Measure(0, 1).MakeRepeatLastWithUndo(edit); },
         [&] {
             expectKeys({tied, {0, 2, 4}}, {66, 65});
         }},
    });
}

TEST_F(ChordsTest, AStemTurnsWhenADraggedHeadBringsMostOfItsChordAcrossTheMiddle)
{
    const At first = {0, 0, 0};
    const At next = {0, 0, 4};
    const At lower = {0, 1, 0};
    for (const At at : {first, next})
        Chord(at, Quarter, {-1, 7});
    Note(first).TieToNextWithUndo(edit, false);
    Chord(lower, Quarter, {1}, Down);
    Chord(lower, Quarter, {8});
    // The low head is 5 steps below the middle line and the high one 3 above it, so the lower head
    // decides and the stem points up.
    ASSERT_FALSE(Stem(first).IsStemDown());
    const auto drag = [&](At at, int step) {
        Part().Paginate(false);
        StaffLine& line = *Part().FindSystemLineOfBar(Bar(at.bar))->FirstStaff();
        // A head can be dragged only by its handle, and the handles of a line have to be built
        // before they can be searched for the one that belongs to the note.
        line.BuildHandles();
        for (PaintItem* handle : line.GetHandles()) {
            // Handles are matched by the address of their chunk. The x of the handle is kept, so
            // that the drag changes nothing but the height.
            if (&handle->GetChunk() == &Note(at))
                return handle->DragTo(handle->x, HeightAt(step), edit);
        }
    };
    // Dragging -1 to 2 leaves 2 steps below the middle against 3 above, so the stem turns and
    // takes the tied chord along. At 0 it is 4 against 3 and the stem stays. Where another voice
    // stands above, the lower stem must keep pointing down.
    CheckEach({{"both tied chords", [&] { drag(first, 2); },
                [&] { EXPECT_TRUE(Stem(first).IsStemDown() && Stem(next).IsStemDown()); }},
               {"most of it stays below", [&] { drag(first, 0); }, [&] { EXPECT_FALSE(Stem(first).IsStemDown()); }},
               {"beside another voice", [&] { drag(lower, 5); }, [&] { EXPECT_TRUE(Stem(lower).IsStemDown()); }}});
}

TEST_F(ChordsTest, EditsOfChordsAreUndone)
{
    const At first = {0, 0, 0};
    const At second = {0, 0, 4};
    const At third = {0, 0, 8};
    const At rest = {0, 0, 12};
    Chord(first, Eighth, {0, 2});
    Chord(second, Eighth, {2, 5});
    Chord(third, Eighth, {2});
    Rest(rest, Quarter);
    // The upper head of the first chord and the lower head of the second are both on step 2, which
    // makes them partners.
    Note(first, 1).TieToNextWithUndo(edit, false);
    CreateSlur(edit, Before(second), After(third)).PlaceSlur(edit, true);
    const auto step = [&](At at, size_t index = 0) { return Note(at, index).GetPosition() - NotePositionAt(0); };
    // The slur is fetched from its last chord each time, because an undone or repeated edit may
    // have replaced it.
    const auto slur = [&] { return static_cast<CSlurChunkData*>(Stem(third).GetSpanners(tags::Slur).at(0)); };
    const At tied = {0, 1, 0};
    const At next = {0, 1, 4};
    Chord(tied, Quarter, {2});
    Chord(next, Quarter, {2});
    Note(tied).TieToNextWithUndo(edit, false);

    CheckEach({
        {"a tied note takes its partner along", [&] { Note(second).SetPositionWithUndo(edit, NotePositionAt(7)); },
         [&] {
             // The head moved from 2 to 7 has passed the one on 5. Heads are counted from the
             // lowest, so it is now at index 1 of its chord.
             EXPECT_EQ((std::vector{step(first, 1), step(second, 1)}), (std::vector{7, 7}));
         }},
        {"across the middle line stem and slur turn", [&] { Stem(third).TransposeWithUndo(edit, 2); },
         [&] { EXPECT_TRUE(Stem(third).IsStemDown() && !slur()->IsBelow()); }},
        {"across it the stems of tied notes turn together", [&] { Stem(next).TransposeWithUndo(edit, 4); },
         [&] { EXPECT_TRUE(Stem(tied).IsStemDown() && Stem(next).IsStemDown()); }},
        {"down from the middle line, where the stem pointed up",
         [&] {
             // Moving to step 4 turns the stem down and FlipStem turns it up again. The move to
             // step 3 must leave it up, and not simply turn it because the middle line was
             // crossed.
             Stem(third).TransposeWithUndo(edit, 2);
             Stem(third).FlipStem(edit);
             Stem(third).TransposeWithUndo(edit, -1);
         },
         [&] { EXPECT_FALSE(Stem(third).IsStemDown()); }},
        {"to the staff below", [&] { Stem(third).TransposeWithUndo(edit, 0, 1); },
         [&] { EXPECT_TRUE(Stem(third).IsAllOnStaffBelow()); }},
        {"split a chord", [&] { Stem(second).SplitChord(edit); },
         [&] { EXPECT_TRUE(Stem(second, 1).IsStemDown() && Stem(second, 1).GetNote(0)->GetIncomingTie()); }},
        {"a chord replaces a rest",
         [&] { InsertNote(edit, *GetOrInsertStem(edit, Event(rest), 0, Half), NotePositionAt(1)); },
         [&] { EXPECT_EQ(step(rest), 1); }},
        {"move a rest", [&] { Event(rest).GetVoiceChunk(0)->TransposeWithUndo(edit, -3); }},
        {"the slur goes along with its last event",
         [&] {
             // The event goes from place 8 to 10, so its stem has to be looked up at the new
             // place. The slur must still cover two chords.
             Event(third).SetPositionWithUndo(edit, PositionOf({0, 0, 10}));
         },
         [&] {
             EXPECT_TRUE(Stem({0, 0, 10}).GetSpanners(tags::Slur).at(0)->GetCovered().size() == 2);
         }},
        {"a tie does not skip a new chord",
         [&] {
             // The new chord stands on step 2 between the two tied ones. Both chords are told to
             // link anew: the new one towards the second chord, the first one towards the new.
             Chord({0, 0, 2}, Eighth, {2}).RelinkTies(edit), Stem(first).RelinkTies(edit);
         },
         [&] {
             EXPECT_EQ(Note(first, 1).GetNextTiedNote(), &Note({0, 0, 2}));
         }},
        {"a glissando", [&] { Note(second).AddGlissando(edit); },
         [&] { EXPECT_NE(Note(third).GetIncomingGlissando(), nullptr); }},
        {"matching heads", [&] { Event(third).SetHeadKindOfMatching(edit, &Note(first, 1), 5); },
         [&] { EXPECT_EQ(Note(third).GetHeadKind(), 5); }},
        {"grace", [&] { Event(first).SetGraceWithUndo(edit, CVerticalEventChunk::Appoggiatura); }},
    });
    // Here each edit builds on the result of the one before: joining both needs the two beams
    // begun and ended above it, and the last edit divides the beam of three.
    CheckInTurn({
        {"begin a beam", [&] { Stem(first).JoinBeamNext(edit); }},
        {"end another one", [&] { Stem(third).JoinBeamPrevious(edit); }},
        {"join both", [&] { Stem(second).JoinBeamBoth(edit); },
         [&] { EXPECT_EQ(Stem(first).GetBeam()->GetStems().size(), 3U); }},
        {"its end follows its last note", [&] { Stem(third).TransposeWithUndo(edit, -2); },
         [&] { EXPECT_EQ(Stem(third).GetBeam()->GetEndPitch(), HeightAt(8)); }},
        {"begin anew in the middle", [&] { Stem(second).JoinBeamNext(edit); },
         [&] { EXPECT_TRUE(Stem(second).IsBeamStart() && Stem(first).GetBeam() != Stem(second).GetBeam()); }},
    });
}

TEST_F(ChordsTest, WhatComesBetweenTwoNotesPartsThem)
{
    const At first = {0, 0, 0}, between = {0, 0, 4}, last = {0, 1, 0};
    Chord(first, Half, {{3, CNoteChunk::Sharp}, 7});
    Chord(last, Half, {3, 7});
    Note(first).TieToNextWithUndo(edit, false);
    Note(first, 1).AddGlissando(edit);
    const auto tied = [&]() -> const CNoteChunk* { return Note(first).GetNextTiedNote(); };
    const auto slidTo = [&]() -> const CNoteChunk* {
        const CGlissChunkData* glissando = Note(first, 1).GetOutgoingGlissando();
        // An edit may remove the glissando altogether. That is reported as no end note, so the
        // rows can compare with nullptr.
        return glissando == nullptr ? nullptr : glissando->GetEndNote();
    };
    const auto expectApart = [&] {
        EXPECT_EQ(tied(), nullptr);
        // The last note has no accidental and stands in a new bar, so it was sharp only through
        // the tie. When the tie goes, the sharp has to be written.
        EXPECT_EQ(Note(last).ComputeAlteration(), 1) << "It sounds as before.";
    };
    // Both links must exist before the edits. Otherwise the rows that expect nullptr would hold
    // without anything having been parted.
    ASSERT_TRUE(tied() == &Note(last) && slidTo() == &Note(last, 1));
    CheckEach({
        {"a rest", [&] { Rest(between, Quarter); },
         [&] {
             // A rest ends both links, whereas another chord in the same place ends the tie but
             // only shortens the glissando to the new note.
             expectApart();
             EXPECT_EQ(slidTo(), nullptr);
         }},
        {"another note",
         [&] {
             Chord(between, Quarter, {2, 5});
         },
         [&] {
             // The tie needs its own step and finds none in 2 and 5. The glissando may end on a
             // different step, so it now leads to the upper new head.
             expectApart();
             EXPECT_EQ(slidTo(), &Note(between, 1));
         }},
        {"the same note", [&] { Chord(between, Quarter, {3}); }, [&] { EXPECT_EQ(tied(), &Note(between)); }},
        {"a natural on its line",
         [&] {
             Chord(between, Quarter, {{3, CNoteChunk::Natural}});
         },
         [&] {
             // A natural on the same step is a different sound and thus no partner for the sharp.
             // It must also keep its alteration of 0 rather than take over the sharp.
             expectApart();
             EXPECT_EQ(Note(between).ComputeAlteration(), 0);
         }},
        {"a bar", [&] { Manager().InsertSystemWithUndo(edit, 1, false); },
         [&] {
             EXPECT_EQ(tied(), nullptr);
             EXPECT_EQ(slidTo(), nullptr);
         }},
        {"a grace note",
         [&] {
             // A small note takes no part in the links: both still reach from the first chord to
             // the last.
             Chord(between, Eighth, {2}).GetVerticalEvent()->SetGraceWithUndo(edit, CVerticalEventChunk::Appoggiatura);
         },
         [&] { EXPECT_TRUE(tied() == &Note(last) && slidTo() == &Note(last, 1)); }},
        {"a note of another voice",
         [&] { InsertNote(edit, *GetOrInsertStem(edit, Event(between), 1, Quarter), NotePositionAt(0)); },
         [&] { EXPECT_TRUE(tied() == &Note(last) && slidTo() == &Note(last, 1)); }},
    });
}

TEST_F(ChordsTest, ATieTurnsOnlyWithItsNote)
{
    for (const int place : {0, 8})
        Chord({0, 0, place}, Half, {4}, Down);
    Chord({0, 1, 0}, Half, {2});
    Note({0, 0, 0}).TieToNextWithUndo(edit, false);
    Part().Relayout();
    const auto transpose = [&](At at) {
        // The closure runs after this lambda has returned, so it holds the moment by value. A
        // reference to the parameter would then lead nowhere.
        return [=] {
            // The renewal is set up before the note moves and run after it, so that it can deal
            // with what the edit has changed nearby.
            LayoutRenewal signs(Part());
            Note(at).SetPositionWithUndo(edit, Note(at).GetPosition() + 2);
            signs.RunNearby(edit);
        };
    };
    const auto liesBelow = [&](bool below) {
        return [=] { EXPECT_EQ(Note({0, 0, 0}).GetOutgoingTie()->IsBelow(), below); };
    };
    // In the first row a note of bar 1 goes from step 2 to 4, and the tie in bar 0 stays below. In
    // the second its own notes go from 4 to 6 and it turns above.
    CheckEach({{"the note of another bar", transpose({0, 1, 0}), liesBelow(true)},
               {"its own notes, from the middle line", transpose({0, 0, 0}), liesBelow(false)}});
}

TEST_F(ChordsTest, ATieBendsAwayFromTheOtherVoice)
{
    // With 0 both voices are below the middle line, with 8 both are above it. The height thus
    // favours the same side for both ties, and only the voice can tell them apart.
    for (const int height : {0, 8}) {
        for (const int bar : {0, 1}) {
            Chord({0, bar, 0}, Whole, {height + 2});
            InsertNote(edit, *GetOrInsertStem(edit, Event({0, bar, 0}), 1, Whole), NotePositionAt(height));
        }
        for (const int voice : {0, 1}) {
            // Note looks only into the first voice, so the head is fetched through its voice
            // chunk. The cast is sound because stems alone were written here.
            auto& note = static_cast<CNoteChunk&>(*Event({0, 0, 0}).GetVoiceChunk(voice)->GetFirstNote());
            EXPECT_EQ(note.TieToNextWithUndo(edit, false)->IsBelow(), voice == 1) << height;
        }
        // Empties both bars, so that the second height starts from free voices.
        for (const int bar : {0, 1})
            Event({0, bar, 0}).DeleteWithUndo(edit);
    }
}

TEST_F(ChordsTest, VoicesAreSplitMergedAndReordered)
{
    const At at = {0, 0, 8};
    Chord(at, Quarter, {2}, Down);
    Chord(at, Quarter, {3});
    // Some of the edits work on selected voices. They are selected within the edit, so each row
    // sets up its own selection.
    const auto select = [&] {
        for (CDurationChunk* chunk : Event(at).CollectVoices())
            chunk->Select();
    };
    const auto events = [&] { return Measure(0, 0).CollectVerticalEvents(); };
    // The first voice holds step 2 with its stem down, the second step 3. After new voices are
    // assigned, Note, which reads the first voice, must find step 3.
    CheckEach({
        {"the higher note gets the first voice", [&] { Event(at).AssignVoices(edit, VoiceChoice::Anew); },
         [&] { EXPECT_EQ(Note(at).GetPosition(), NotePositionAt(3)); }},
        {"change sides", [&] { select(), Event(at).SeparateVoices(edit); },
         [&] { EXPECT_TRUE(Stem(at, 0).GetShift() == 0 && Stem(at, 1).GetShift() > 0); }},
        {"delete all",
         [&] { select(), DeleteFromVoices(edit, Measure(at.staff, at.bar), Event(at).CollectSelectedVoices()); },
         [&] { EXPECT_TRUE(events().empty()); }},
    });
    // The merge works on events that the split has left behind, so the two run in turn. Afterwards
    // the second event holds both voices again.
    CheckInTurn({
        {"split", [&] { select(), Event(at).SplitVoices(edit); }, [&] { EXPECT_EQ(events().size(), 3U); }},
        {"merge", [&] { events()[0]->MergeVoicesInto(edit, *events()[1]); },
         [&] { EXPECT_EQ(events()[1]->CountVoices(), 2); }},
    });
}

// Tools

TEST_F(ChordsTest, ToolsWorkOnlyWhereTheyCan)
{
    using namespace commands;
    CStemChunk& stem = Chord({0, 0, 4}, Eighth, {{2, Sharp}, 4});
    // The tenuto and the fermata are there so that the delete mode has something to remove. A
    // staccato and a dot, which the chord lacks, serve as the opposite case.
    stem.ApplyArticulationCommand(edit, ArticulationKind::Tenuto, false);
    stem.SetFermataWithUndo(edit, -1);
    // The next chord has step 4 alone. The upper head finds its own step there and can be tied but
    // not slid; the lower head on 2 can be slid but not tied.
    Chord({0, 0, 8}, Quarter, {4});
    const CRestChunk& rest = Rest({0, 0, 12}, Quarter);
    CVerticalEventChunk& grace = Event({0, 0, 0});
    // The event has no notes yet. It accepts a small eighth, but neither a quarter nor a rest.
    grace.SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
    // Each row names one command that must be enabled and one that must not, for the same chunk in
    // the same mode. A check that always gives the same answer fails on one of them.
    const struct
    {
        const CChunk& chunk;
        uint32_t mode;
        uint32_t works;
        uint32_t doesNot;
    } cases[] = {
        {grace, editmode::Insert, PaletteNote8th, PaletteNoteQuarter},
        {grace, editmode::Insert, PaletteRitenuto, PaletteRest8th},
        {stem, editmode::Insert, PaletteMultipleTie, PaletteTwoNoteTremolo1},
        {stem, editmode::Delete, PaletteTenuto, PaletteStaccato},
        {stem, editmode::Delete, PaletteFermata, PaletteDot},
        {*stem.GetNote(0), editmode::Insert, PaletteGlissando, PaletteTie},
        {*stem.GetNote(1), editmode::Insert, PaletteTie, PaletteGlissando},
        {rest, editmode::Insert, PaletteRest8th, PaletteRestQuarter},
    };
    for (const auto& row : cases) {
        EXPECT_TRUE(row.chunk.IsCommandEnabled(HitItem(), {row.mode, row.works})) << row.works;
        EXPECT_FALSE(row.chunk.IsCommandEnabled(HitItem(), {row.mode, row.doesNot})) << row.doesNot;
    }
    // The part that was hit decides the command: marks above and below, the accidental, or, with
    // no flag set, the value of the note.
    EXPECT_EQ(stem.GetCommandIdAt(ItemWith(HitItem::MarksAbove)), PaletteFermata);
    EXPECT_EQ(stem.GetCommandIdAt(ItemWith(HitItem::MarksBelow)), PaletteTenuto);
    EXPECT_EQ(stem.GetNote(0)->GetCommandIdAt(ItemWith(HitItem::AccidentalArea)), PaletteSharp);
    EXPECT_EQ(stem.GetNote(0)->GetCommandIdAt(HitItem()), PaletteNote8th);
}

TEST_F(ChordsTest, ARecognisedArcFindsTheHeadOnItsSide)
{
    CStemChunk& stem = Chord({0, 0, 0}, Quarter, {0, 2});
    // y grows downwards, so the head on step 0 has the greater values: 120 to 140 against 100 to
    // 120 for step 2.
    stem.GetNote(0)->SetRecogRect({CRect(100, 120, 124, 140), 0});
    stem.GetNote(1)->SetRecogRect({CRect(100, 100, 124, 120), 0});
    // The point is 15 under the lower head. The last flag tells the side: with true the arc hangs
    // below the heads, with false it stands above them.
    EXPECT_EQ(stem.FindNoteNear({{130, 155}, true, true}).note, stem.GetNote(0));
    EXPECT_EQ(stem.FindNoteNear({{130, 85}, true, false}).note, stem.GetNote(1));
    // The same point as before, above the upper head, but asked for an arc below. The nearest head
    // is on the wrong side, so there is none.
    EXPECT_EQ(stem.FindNoteNear({{130, 85}, true, true}).note, nullptr);
    EXPECT_EQ(stem.FindNoteNear({{200, 110}, false, false}).note, nullptr);
}

TEST_F(ChordsTest, EachVoiceOfDividedChordsHasTheirBeams)
{
    const auto divide = [&](std::vector<int> places) {
        // The returned closure copies the list of places, since it is run when divide has long
        // returned.
        return [=] {
            for (const int place : {0, 2, 4, 6, 8, 10})
                Chord({0, 0, place}, Eighth, {1, 6});
            // The beams are made while the chords are still whole. Dividing them has to keep those
            // of the upper voice and make matching ones for the lower.
            AutoBeam(edit, Measure(0, 0));
            for (const int place : places)
                Stem({0, 0, place}).Select();
            ScorePass(edit, Part()).SplitSelectedChords();
        };
    };
    const auto expect = [&](std::vector<size_t> lowerBeams) {
        return [=] {
            std::vector<size_t> found;
            for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
                EXPECT_TRUE(event->GetVoiceChunk(0)->HasBeam());
                // A chord that was not divided has no second voice, so its event is passed over
                // here.
                const CDurationChunk* lower = event->GetVoiceChunk(1);
                // A beam is counted at its first stem, so each one appears once with its number of
                // stems.
                if (lower != nullptr && lower->IsBeamStart()) {
                    found.push_back(lower->GetBeam()->GetStems().size());
                    EXPECT_TRUE(lower->IsStemDown());
                }
            }
            EXPECT_EQ(found, lowerBeams);
        };
    };
    // The eighths are beamed in pairs: 0 with 2, 4 with 6, 8 with 10. If only 0, 2, 4 and 8 are
    // divided, the first pair alone is complete in the lower voice, so one beam of two remains.
    CheckEach({{"all of them", divide({0, 2, 4, 6, 8, 10}), expect({2, 2, 2})},
               {"only some", divide({0, 2, 4, 8}), expect({2})}});
}

TEST_F(ChordsTest, BothVoicesOfADividedChordAreMarkedAsItWas)
{
    CheckEach(
        {{"divided",
          [&] {
              CStemChunk& chord = Chord({0, 0, 0}, Half, {1, 6});
              // The three kinds behave differently when the chord is divided: the strokes go to
              // both stems, the accent goes to both but on opposite sides, and the turn stays with
              // the upper voice.
              for (const auto kind : {ArticulationKind::Tremolo3, ArticulationKind::Accent, ArticulationKind::Turn})
                  chord.ApplyArticulationCommand(edit, kind, false);
              chord.SplitChord(edit);
          },
          [&] {
              const StemArticulations& upper = Stem({0, 0, 0}, 0).GetArticulations();
              const StemArticulations& lower = Stem({0, 0, 0}, 1).GetArticulations();
              EXPECT_TRUE(upper.tremoloStrokes == 3 && lower.tremoloStrokes == 3);
              // The sign of the value gives the side: negative is above and positive below.
              EXPECT_TRUE(upper.accent < 0 && lower.accent > 0) << "each on its side";
              EXPECT_TRUE(upper.turn != 0 && lower.turn == 0);
          }}});
}

TEST_F(ChordsTest, BothVoicesOfDividedChordsSingTheSingleNotesAmongThem)
{
    // Both texts give the value before the colon and the keys behind it, joined by + in a chord. A
    // ~ ties to the next note, r is a rest, & separates the voices of a bar and | the bars.
    struct Row
    {
        const char* chords;
        const char* voices;
    };
    // A single note among divided chords is doubled, so both voices go on without a gap. Without a
    // chord nothing is divided, and where the second voice already has notes of its own, as in the
    // last row, the single ones are not doubled.
    for (const auto& [chords, voices] :
         {Row{"4:64+67 4:65 4:65 4:64+69 | 2:65 2:65",
              "4:67 4:65 4:65 4:69 & 4:64 4:65 4:65 4:64 | 2:65 2:65 & 2:65 2:65"},
          {"4:64+67 4:65~ 4:65 4:64+69", "4:67 4:65~ 4:65 4:69 & 4:64 4:65~ 4:65 4:64"},
          {"2:65~ 2:65+69", "2:65 2:69 & 2:65~ 2:65"},
          {"2:65 2:67", "2:65 2:67"},
          {"4:65~ 4:65 2:64+67 & 4:60 4:r", "4:65~ 4:65 2:67 & 4:60 4:r 2:64"}, // held, and not struck again
          {"4:64+67 4:64+67 4:65 4:65 & 2:r 2:60", "4:67 4:67 4:65 4:65 & 4:64 4:64 2:60"}}) {
        const std::string all = chords;
        // Bars are separated by |, so there is one more bar than there are signs.
        const auto bars = std::count(all.begin(), all.end(), '|') + 1;
        // The closures get copies under new names, because structured bindings such as chords and
        // voices cannot be captured by a lambda before C++20.
        CheckEach({{chords,
                    [&, music = chords] {
                        WriteShortScore(edit, Manager(), 0, music);
                        for (int bar = 0; bar < bars; ++bar) {
                            for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents()) {
                                // An event may belong to the second voice alone and then has
                                // nothing in the first to select.
                                if (event->GetVoiceChunk(0) != nullptr)
                                    event->GetVoiceChunk(0)->Select();
                            }
                        }
                        ScorePass(edit, Part()).SplitSelectedChords();
                    },
                    [&, wanted = std::string(voices)] {
                        // The list goes on with the empty bars of the part, so only its beginning
                        // is compared. The two further characters must be the next barline, which
                        // shows that no extra note follows.
                        EXPECT_EQ(ListShortScore(Manager(), 0).substr(0, wanted.size() + 2), wanted + " |");
                    }}});
    }

    WriteShortScore(edit, Manager(), 0, "4:64+67 4:65 2:64+69");
    // The single note between two chords, which will be doubled. The event stays where it is, so
    // the reference can be used again after the division.
    const CVerticalEventChunk& single = *Measure(0, 0).CollectVerticalEvents().at(1);
    single.CollectNotes().front()->SetVelocityWithUndo(edit, 100);
    for (CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
        event->GetVoiceChunk(0)->Select();
    ScorePass(edit, Part()).SplitSelectedChords();
    // The next line reads two notes, so the test must stop here if the single one was not doubled.
    ASSERT_EQ(single.CollectNotes().size(), 2u);
    // The copy has to be as loud as its original, which was given a velocity of its own.
    EXPECT_EQ(single.CollectNotes()[0]->GetStoredVelocity(), single.CollectNotes()[1]->GetStoredVelocity());
}

TEST_F(ChordsTest, EachVoiceOfDividedChordsHasTheirSlur)
{
    const auto divide = [&](std::vector<int> heads) {
        return [=] {
            // The heads given by the row are used in the first bar only. The two chords of the
            // second bar always have two heads, so with three in the first the selection is mixed.
            for (const int place : {0, 4, 8})
                Chord({0, 0, place}, Quarter, {heads.begin(), heads.end()}).Select();
            for (const int place : {0, 4})
                Chord({0, 1, place}, Quarter, {1, 6}).Select();
            // The range runs from just before the first chord to just after the last, five chords
            // over the barline.
            CSlurChunkData& slur = CreateSlur(edit, Before({0, 0, 0}), After({0, 1, 4}));
            slur.ChangeVoice(edit, 0);
            slur.PlaceSlur(edit, true);
            ScorePass(edit, Part()).SplitSelectedChords();
        };
    };
    // The slurs of the staff are put into one text, so their number and order are checked together
    // with their extent, voice and side.
    const auto expect = [&](std::string expected) {
        return [=] {
            std::string slurs;
            // The staff holds other spanners too, so the tag is checked before the cast to a slur.
            // Voices count from 0 and are written from 1.
            for (const auto& spanner : Staff(0).GetSpanners()) {
                if (spanner->tag == tags::Slur)
                    slurs += std::to_string(spanner->GetCovered().size()) + " chords of voice " +
                             std::to_string(spanner->GetVoice() + 1) +
                             (static_cast<CSlurChunkData&>(*spanner).IsBelow() ? " below; " : " above; ");
            }
            EXPECT_EQ(slurs, expected);
        };
    };
    // When every chord is divided, each voice gets a slur over all five on its outer side. When
    // some are not, the lower voice would have gaps, and a single slur is expected, which goes
    // below.
    CheckEach({{"all of them", divide({1, 6}), expect("5 chords of voice 1 above; 5 chords of voice 2 below; ")},
               {"only some", divide({1, 4, 6}), expect("5 chords of voice 1 below; ")}});
}
