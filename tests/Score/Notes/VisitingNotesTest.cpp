// Notes that stand on a neighbouring staff, when that one goes, others come, or both change places.

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ScoreFiles.h"
#include "Score/ShortScore.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

// Checks that notes which one hand writes on the neighbouring staff keep their pitch, place, beam,
// slur and arpeggio when staves are deleted, hidden, inserted, reordered, copied or reloaded.
// Staff 0 is the right hand and staff 1 the left; the setup fills bar 1, and the tests write what
// else they need into later bars. Many tests give CheckEach a list of name, change and check,
// where each entry counts from the state before the list, not from the entry above it. Staves,
// bars and events are looked up by index at the moment of use, because a change may shift them.
// Places within a bar are positions across it, a quarter usually taking four, while times follow
// from what sounds before. Steps count from the bottom line, so middle C is -2 under a treble clef
// and 10 under a bass clef.
class VisitingNotesTest : public ChordFixture
{
protected:
    /// The left hand plays C sharp on the staff of the right one, where a C of that one follows under the same sign.
    void SetUp() override
    {
        // The base class goes first, as everything below already writes into its score.
        ChordFixture::SetUp();
        // The visitor at step -2 of the upper staff is a C sharp, key 61; step 8 at home in the
        // bass clef is an A, key 57.
        Beamed({1, 1, 0}, 2, duration::Eighth, {{-2 + OnStaffAbove, CNoteChunk::Sharp}, {8}});
        // This C has no sign of its own and sounds as 61 through the visitor's sharp before it.
        // Without that sharp it would fall to 60.
        Chord({0, 1, 4}, duration::Quarter, {-2});
        // The right hand visits too, so both directions are covered at once: step 0 of the lower
        // staff is a G, key 43.
        Chord({0, 1, 8}, duration::Quarter, {0 + OnStaffBelow});
        const int32_t head = NotePositionAt(-2 + OnStaffAbove);
        // The range reaches one step to either side of the visiting head. It has to move with the
        // note: when the head comes home to step 10, the top must be at 11.
        InsertArpeggio(edit, Event({1, 1, 0}), CArpeggioChunk::Plain)->SetRange(head + 1, head - 1);
        Part().Relayout();
        // A fatal failure in SetUp makes googletest skip the test body, so no test runs on a wrong
        // bar. The extra parentheses keep the macro from splitting its arguments at the comma
        // within the braces.
        ASSERT_EQ(KeysOf(1), (std::vector{61, 57}));
        ASSERT_EQ(KeysOf(0), (std::vector{61, 43}));
    }

    // Lists notes under the hand that owns them, not under the staff where they are seen: the
    // visiting 61 belongs to staff 1.
    std::vector<int> KeysOf(int staff, int bar = 1)
    {
        std::vector<int> keys;
        for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes())
                keys.push_back(note->GetMidiKey());
        }
        return keys;
    }
    /// Of the first note of that hand.
    int32_t PositionIn(int staff)
    {
        // The event and its note must exist, as at() throws otherwise, and the note must really be
        // a CNoteChunk, since the cast does not check it.
        return static_cast<const CNoteChunk&>(*Measure(staff, 1).CollectVerticalEvents().at(0)->CollectNotes().at(0))
            .GetPosition();
    }
    // Looks the line up anew on each call. Cases about bar 2 use it as well, so bar 2 has to stand
    // in the same line as bar 1.
    SystemLine& Line() { return *Part().FindSystemLineOfBar(Bar(1)); }
};

TEST_F(VisitingNotesTest, SoundAsBeforeWhateverBecomesOfTheStaff)
{
    // Home means the same sound at another step: -2 on the treble staff becomes 10 on the own bass
    // staff, with both keys unchanged.
    const auto leftIsAtHome = [&](int staff) {
        EXPECT_EQ(KeysOf(staff), (std::vector{61, 57}));
        EXPECT_EQ(PositionIn(staff), NotePositionAt(10)) << "in the bass clef";
        EXPECT_EQ(Measure(staff, 1).CollectVerticalEvents().at(0)->GetArpeggio()->GetTop(), NotePositionAt(11));
    };
    // The index of the left hand follows from the change: 0 once the upper staff is deleted, still
    // 1 when that is merely hidden, 2 when something is put in above it. An ossia takes an index
    // too, but it does not count as the neighbour, so the note goes on visiting across it.
    CheckEach({
        {"the upper staff is deleted", [&] { Staff(0).DeleteWithUndo(edit); }, [&] { leftIsAtHome(0); }},
        {"the lower staff is deleted, and takes its sharp along", [&] { Staff(1).DeleteWithUndo(edit); },
         [&] {
             // The C must still sound as 61 although the sharp that raised it is gone. Two keys
             // also mean that the left hand's notes were not added to this staff.
             EXPECT_EQ(KeysOf(0), (std::vector{61, 43}));
         }},
        {"the upper staff is hidden in its line", [&] { Line().ClearStaffWithUndo(edit, 0, false); },
         [&] { leftIsAtHome(1); }},
        {"the upper staff is hidden in all lines", [&] { Staff(0).ClearWithUndo(edit); }, [&] { leftIsAtHome(1); }},
        {"only the measure of the upper staff is deleted",
         [&] {
             Measure(0, 1).SelectMeasure();
             Part().DeleteSelection(edit);
         },
         [&] { leftIsAtHome(1); }},
        {"a staff comes between", [&] { Part().InsertStaffWithUndo(edit, 1, CStaff::Normal, &Staff(0)); },
         [&] {
             // The new staff is now the neighbour of both hands, so the left one comes home, and
             // the right one keeps its keys without its old neighbour.
             leftIsAtHome(2);
             EXPECT_EQ(KeysOf(0), (std::vector{61, 43}));
         }},
        {"a staff comes above both", [&] { Part().InsertStaffWithUndo(edit, 0, CStaff::Normal, &Staff(0)); },
         [&] { EXPECT_EQ(PositionIn(2), NotePositionAt(-2 + OnStaffAbove)); }},
        {"an ossia comes between", [&] { Staff(0).GetOrCreateOssia(edit, CStaff::OssiaBelow, 0, Staff(0)); },
         [&] { EXPECT_EQ(PositionIn(2), NotePositionAt(-2 + OnStaffAbove)); }},
        {"they change places",
         [&] {
             Line().ReorderStavesWithUndo(edit, {1, 0}, false);
         },
         [&] {
             EXPECT_EQ(KeysOf(0), (std::vector{61, 57}));
             EXPECT_EQ(KeysOf(1), (std::vector{61, 43}));
             // The step stays at -2 and just the direction turns round, as the staff it visits now
             // lies below.
             EXPECT_EQ(PositionIn(0), NotePositionAt(-2 + OnStaffBelow));
         }},
    });
}

TEST_F(VisitingNotesTest, AreLeftToAStaffThatHasNothingElseThere)
{
    Chord({1, 2, 0}, duration::Half, {{3 + OnStaffAbove, CNoteChunk::Sharp}}); // as at the end of a slur from there
    // The hidden rest holds the first half of the bar open, so the visitor can take its place
    // without a second voice.
    Rest({0, 2, 0}, duration::Half).HideWithUndo(edit, true);
    Chord({0, 2, 8}, duration::Half, {1});
    Part().Relayout();
    // Before the change the visitor is not yet part of the upper staff: 65 is its own F alone.
    ASSERT_EQ(KeysOf(0, 2), std::vector{65});
    const auto hasBoth = [&](int bar) {
        // The bar is captured by value, because the returned check runs after the call that made
        // it has ended.
        return [&, bar] {
            EXPECT_EQ(KeysOf(0, bar), (std::vector{70, 65}));
            EXPECT_EQ(Measure(0, bar).CountUsedVoices(), 1);
        };
    };
    CheckEach({
        {"the lower staff is deleted", [&] { Staff(1).DeleteWithUndo(edit); }, hasBoth(2)},
        {"the lower staff is hidden in its line", [&] { Line().ClearStaffWithUndo(edit, 1, false); }, hasBoth(2)},
        {"the lower staff is hidden in all lines", [&] { Staff(1).ClearWithUndo(edit); }, hasBoth(2)},
        {"the measure of the upper staff is copied",
         [&] {
             // Just the upper staff is copied, yet the visitor seen on it has to come along: bar 3
             // is expected to hold 70 and 65 as well.
             Measure(0, 2).SelectMeasure();
             ScoreClipboard clipboard;
             clipboard.SetShowPasteDialog(false);
             clipboard.CopySelection(Part(), true, true);
             clipboard.PasteMeasures(Measure(0, 3), edit, true);
         },
         hasBoth(3)},
    });
}

TEST_F(VisitingNotesTest, KeepTheirBeamNearWhenTheyAreLeftToTheStaff)
{
    Beamed({1, 2, 0}, 2, duration::Eighth, {{1 + OnStaffAbove}, {3 + OnStaffAbove}});
    Rest({0, 2, 0}, duration::Whole).HideWithUndo(edit, true);
    Part().Relayout();
    CheckEach({{"the lower staff is deleted", [&] { Staff(1).DeleteWithUndo(edit); },
                [&] {
                    const CDurationChunk& first = *Measure(0, 2).CollectVerticalEvents().front()->GetVoiceChunk(0);
                    // This comes before the height, as a chord that has lost its beam could be
                    // short enough by itself and pass for the wrong reason.
                    ASSERT_TRUE(first.HasBeam());
                    // Heads at steps 1 and 3 need little more than a stem's length. A beam left at
                    // its former distance from the other staff would go beyond twelve steps.
                    EXPECT_LT(first.GetTop() - first.GetBottom(), 12 * HeightOfStep);
                }}});
}

TEST_F(VisitingNotesTest, BringTheirSlurAlongWhenTheyComeHomeInACopy)
{
    // The first two notes are on the own staff and the last two on the one below, so the slur ends
    // at a visitor.
    Beamed({0, 2, 0}, 2, duration::Eighth, {{5}, {3}, {1 + OnStaffBelow}, {3 + OnStaffBelow}});
    InsertRest(edit, Event({0, 2, 0}), 1, duration::Whole)->HideWithUndo(edit, true);
    auto& original = static_cast<CSlurChunkData&>(
        *CLongChunkData::CreateWithUndo(edit, tags::Slur, 0, Before({0, 2, 0}), After({0, 2, 6})));
    original.PlaceSlur(edit, true);
    Part().Relayout();
    // Makes sure that the slur really ends outside the heights of its own staff; otherwise the
    // check after pasting would prove nothing.
    ASSERT_FALSE(IsOwnHeight(original.GetPoints()[CSlurChunkData::End].y));
    Measure(0, 2).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.SetShowPasteDialog(false);
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(1, 3), edit, true); // It has no staff below it.
    // The original slur is on staff 0, so one found on staff 1 can only come from the copy.
    const auto& spanners = Staff(1).GetSpanners();
    const auto slur =
        std::find_if(spanners.begin(), spanners.end(), [](const auto& spanner) { return spanner->tag == tags::Slur; });
    // It has to be fatal, since the iterator is dereferenced next.
    ASSERT_NE(slur, spanners.end());
    const auto& points = static_cast<const CSlurChunkData&>(**slur).GetPoints();
    EXPECT_TRUE(IsOwnHeight(points[CSlurChunkData::End].y));
    // The control points must come along with the end; one left at the old height would pull the
    // curve far out of the staff.
    EXPECT_LT(std::abs(points[CSlurChunkData::FirstControl].y), 40 * HeightOfStep);
}

/// The rest of an empty bar stands in its middle, also when it is hidden.
TEST_F(VisitingNotesTest, KeepTheirPlacesWhenTheyAreLeftToAnEmptyBar)
{
    for (const int beat : {4, 8, 12})
        Chord({1, 2, beat}, duration::Quarter, {1 + OnStaffAbove});
    Rest({1, 2, 0}, duration::Quarter);
    Measure(0, 2).InsertWholeRest(edit);
    // The whole rest is the one event in this measure, so the front event is the rest itself.
    Measure(0, 2).CollectVerticalEvents().front()->GetVoiceChunk(0)->HideWithUndo(edit, true);
    Part().Relayout();
    // Collects where the events with notes stand across the bar, leaving out rests, whose places
    // may differ between the two staves.
    const auto listNotes = [&](int staff) {
        std::vector<int32_t> positions;
        for (const CVerticalEventChunk* event : Measure(staff, 2).CollectVerticalEvents()) {
            if (!event->CollectNotes().empty())
                positions.push_back(event->GetPosition());
        }
        return positions;
    };
    const std::vector<int32_t> before = listNotes(1);
    // Guards the comparison below, as two empty lists would be equal too.
    ASSERT_EQ(before.size(), 3U);
    CheckEach({{"the lower staff is hidden in its line", [&] { Line().ClearStaffWithUndo(edit, 1, false); },
                [&] { EXPECT_EQ(listNotes(0), before); }}});
}

/// The left hand begins a triplet on its own staff, ends it on that of the right one, and goes on alone.
TEST_F(VisitingNotesTest, LeaveTheirTripletAndRestsToAStaffThatHasWaitedForThem)
{
    Beamed({1, 2, 0}, 1, duration::Eighth, {{8}, {1 + OnStaffAbove}, {3 + OnStaffAbove}});
    // The triplet spans three neighbouring places, 0 to 2. At 3:2 its eighths fill one quarter, so
    // the next chord at place 4 follows without a gap.
    CreateTuplet(edit, Before({1, 2, 0}), After({1, 2, 2})).SetTupletRatioWithText(edit, 3, 2);
    Chord({1, 2, 4}, duration::Quarter, {8});
    Rest({1, 2, 8}, duration::Half);
    Rest({0, 2, 0}, duration::Half).HideWithUndo(edit, true);
    Chord({0, 2, 8}, duration::Half, {1});
    Chord({1, 3, 0}, duration::Whole, {8});
    Rest({0, 3, 0}, duration::Whole).HideWithUndo(edit, true);
    Part().Relayout();
    const auto hasAll = [&] {
        // What the left hand played on its own staff turns into rests of the same value: the first
        // triplet note, the quarter after it and the whole of bar 3. Just the visitors 65 and 69
        // stay as notes. One quarter of triplet, a quarter rest and the half note fill bar 2.
        EXPECT_THAT(ListShortScore(Manager(), 0), testing::HasSubstr("| 8t:r 8t:65 8t:69 4:r 2:65 | 1:r |"));
        // The upper staff's rests were hidden while the other hand filled the time. Now that it is
        // gone they have to be seen, or the bars would look incomplete.
        for (const int bar : {2, 3}) {
            for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                EXPECT_FALSE(event->GetVoiceChunk(0)->IsHidden()) << bar;
        }
    };
    CheckEach({{"the lower staff is deleted", [&] { Staff(1).DeleteWithUndo(edit); }, hasAll},
               {"the lower staff is hidden in its lines", [&] { Staff(1).ClearWithUndo(edit); }, hasAll},
               {"the upper staff is copied, and may come beside the same triplet again",
                [&] {
                    Measure(0, 2).SelectMeasure();
                    ScoreClipboard clipboard;
                    clipboard.SetShowPasteDialog(false);
                    clipboard.CopySelection(Part(), true, true);
                    // The copy holds the right hand's 65 alone. Unlike a visitor that stands by
                    // itself, a triplet begun on the other staff is not taken along.
                    clipboard.PasteMeasures(Measure(0, 4), edit, true);
                },
                [&] { EXPECT_EQ(KeysOf(0, 4), std::vector{65}); }}});
}

/// Its rest only says that the staff has nothing of its own there. Beside notes it means that these are not its melody.
TEST_F(VisitingNotesTest, AreLeftToAStaffThatRestsForTheWholeBar)
{
    // Both bars get the same visitors; the difference lies in what the upper staff has of its own.
    for (const int bar : {2, 3}) {
        Beamed({1, bar, 0}, 1, duration::Eighth, {{1 + OnStaffAbove}, {3 + OnStaffAbove}});
        Chord({1, bar, 4}, duration::Quarter, {8});
    }
    Rest({0, 2, 0}, duration::Whole);
    Rest({0, 3, 0}, duration::Half);
    Chord({0, 3, 8}, duration::Half, {1});
    Part().Relayout();
    const auto hasTune = [&] {
        // In bar 2 a whole rest gives way to the visitors, 65 and 69, followed by rests for the
        // remaining three quarters. In bar 3 the staff has its own F, so its half rest stays and
        // the visitors are dropped.
        EXPECT_THAT(ListShortScore(Manager(), 0), testing::HasSubstr("| 8:65 8:69 4:r 2:r | 2:r 2:65 |"));
        EXPECT_EQ(Measure(0, 2).CountUsedVoices(), 1);
    };
    CheckEach({{"the lower staff is deleted", [&] { Staff(1).DeleteWithUndo(edit); }, hasTune},
               {"the lower staff is hidden in its lines", [&] { Staff(1).ClearWithUndo(edit); }, hasTune}});
}

TEST_F(VisitingNotesTest, StayOnTheOtherStaffWhenOnlyTheirHandIsCopied)
{
    CLongChunkData::CreateWithUndo(edit, tags::Hairpin, 1, Before({1, 1, 2}), After({1, 1, 14}));
    Measure(1, 1).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.SetShowPasteDialog(false);
    clipboard.CopySelection(Part(), true, true);
    // With one staff in the clipboard the notes have no neighbour there, so pasting has to find
    // the staff above again by itself.
    ASSERT_EQ(clipboard.GetPart()->GetSystemManager().GetStaffCount(), 1);
    // From bar 2 on the upper staff reads in the bass clef. The C sharp copied from step -2 must
    // therefore land on step 10 there, which shows that the pitch is kept and not the step.
    CClefChunk::Insert(edit, Measure(0, 2), 0, CClefChunk::Bass);

    const auto pasteOnto = [&](int staff) {
        return [&, staff] { clipboard.PasteMeasures(Measure(staff, 3), edit, true); };
    };
    const auto expect = [&](int staff, int bar, int steps) {
        const std::vector<CNoteBaseChunk*> notes = Measure(staff, bar).CollectVerticalEvents().at(0)->CollectNotes();
        EXPECT_EQ(notes.at(0)->GetMidiKey(), 61);
        EXPECT_EQ(static_cast<CNoteChunk*>(notes.at(0))->GetPosition(), NotePositionAt(steps));
        // The end of the hairpin has to stand as far into the new bar as it did in the old one.
        EXPECT_EQ(Measure(staff, bar).FindChunkByTag(EndMarkerTag(tags::Hairpin))->GetPosition(),
                  After({1, 1, 14}).position);
    };
    CheckEach({{"into the same hand", pasteOnto(1), [&] { expect(1, 3, 10 + OnStaffAbove); }},
               {"into the other hand", pasteOnto(0), [&] { expect(0, 3, 10); }},
               {"into the lower of two players with one sound",
                [&] {
                    for (const char* name : {"Violin II", "Violin I"}) {
                        CStaff& player = *Part().InsertStaffWithUndo(edit, 2, CStaff::Normal, &Staff(1));
                        player.SetNamesWithUndo(edit, name, name);
                        player.SetBracketingWithUndo(edit, 0);
                    }
                    pasteOnto(3)();
                },
                [&] { expect(3, 3, 10); }},
               {"as a new bar",
                [&] {
                    // The option stays set on the clipboard that all these cases share; no case
                    // comes after this one.
                    clipboard.options.insertBars = true;
                    clipboard.PasteBars(Part(), 3, edit, false, [] { return true; });
                },
                [&] { expect(1, 3, 10 + OnStaffAbove); }}});
}

TEST_F(VisitingNotesTest, StandBesideTheHeadsThatWouldLieUnderThem)
{
    Chord({0, 2, 0}, duration::Quarter, {2}, Down);
    const CStemChunk& guest = Chord({1, 2, 0}, duration::Whole, {{1 + OnStaffAbove, CNoteChunk::Sharp}});
    // Steps 2 and 1 are a second apart, so the heads would overlap in one column and the guest
    // moves aside.
    EXPECT_EQ(guest.GetShift(), HeadQuarters);
    EXPECT_LT(guest.GetNote(0)->GetAccidentalX(), 0) << "left of both heads";

    const auto moveTo = [&](int step) {
        return [&, step] { Note({0, 2, 0}).SetPositionWithUndo(edit, NotePositionAt(step), true); };
    };
    // The stem is looked up when the check runs. A third leaves room for both heads, hence 0 for
    // step 3 against 1, while a black and a white head at the same step cannot share one.
    const auto expect = [&](int shift) { return [&, shift] { EXPECT_EQ(Stem({1, 2, 0}).GetShift(), shift); }; };
    CheckEach({{"a third above", moveTo(3), expect(0)},
               {"a black and a white head at one height", moveTo(1), expect(HeadQuarters)},
               {"a second voice of the same hand",
                [&] {
                    Chord({1, 2, 0}, duration::Half, {0 + OnStaffAbove}, Down);
                },
                [&] {
                    // The two voices stand at steps 1 and 0, again a second, so they must not get
                    // the same shift.
                    EXPECT_NE(Stem({1, 2, 0}, 1).GetShift(), Stem({1, 2, 0}).GetShift());
                }}});
    const CNoteChunk& sharp = Note({1, 2, 0});
    Note({0, 2, 0}).SetAccidentalWithUndo(edit, CNoteChunk::Sharp);
    // The guest's sharp must end, with its full width, no further right than where the other sharp
    // begins.
    EXPECT_LE(sharp.GetAccidentalX(), Note({0, 2, 0}).GetAccidentalX() - sharp.GetAccidentalExtents().width);
}

TEST_F(VisitingNotesTest, PointWhereTheyDidUnderTheBeamThatTheyLeave)
{
    Beamed({0, 2, 0}, 2, duration::Eighth, {{8}, {8}, {7 + OnStaffBelow}}, Down);
    const auto stem = [&](size_t index) {
        return static_cast<CStemChunk*>(Measure(0, 2).CollectVerticalEvents().at(index)->GetVoiceChunk(0));
    };
    // The value changes first and the beams are fitted afterwards, since a quarter can carry no
    // beam. When the middle note leaves, its neighbours have nobody left to share one with.
    const auto becomesQuarter = [&](size_t index) {
        return [=] {
            ChangeValueWithUndo(edit, *stem(index), duration::Quarter, 0);
            FitIntoBeams(edit, *stem(index));
        };
    };
    const auto pointsUp = [&] {
        // Step 7 lies above the middle line, where a single stem usually points down. Up therefore
        // shows that the direction from the beam was kept, while the first note goes on pointing
        // down.
        EXPECT_FALSE(stem(2)->HasBeam());
        EXPECT_FALSE(stem(2)->IsStemDown());
        EXPECT_TRUE(stem(0)->IsStemDown());
    };
    ASSERT_FALSE(stem(2)->IsStemDown());
    CheckEach({
        {"the one on the lower staff becomes a quarter", becomesQuarter(2), pointsUp},
        {"the one before it does, and leaves it alone", becomesQuarter(1), pointsUp},
    });
}

TEST_F(VisitingNotesTest, AreFollowedByWhatIsClickedBehindThemOnTheOtherStaff)
{
    Beamed({0, 2, 0}, 2, duration::Eighth, {{0 + OnStaffBelow}, {8}, {0 + OnStaffBelow}, {8}});
    Chord({0, 2, 8}, duration::Half, {8});
    const auto isClicked = [&](int bar, int place) {
        return [=] {
            CVerticalEventChunk& event = Event({1, bar, place});
            // Room is made before anything is inserted, because the voice for the new stem comes
            // out of this call.
            const int voice = MakeRoomFor(edit, event, {DurationLength(duration::Eighth, 0), NotePositionAt(0)});
            InsertNote(edit, *GetOrInsertStem(edit, event, voice, duration::Eighth), NotePositionAt(0));
        };
    };
    const auto isPlayedAt = [&](int bar, int32_t time) {
        // The left hand has nothing else in these bars, so its last event is the one just clicked.
        return [=] { EXPECT_EQ(Measure(1, bar).CollectVerticalEvents().back()->GetTime(), time); };
    };
    // The time comes from the other hand's notes, not from the place alone. Place 8 meets the half
    // note at WholeNote / 2; place 12 lies behind it and so begins where it ends, at WholeNote. In
    // the empty bar 3 the same place 8 gives 0.
    CheckEach({
        {"with the first of them", isClicked(2, 0), isPlayedAt(2, 0)},
        {"with the next chord of their hand", isClicked(2, 8), isPlayedAt(2, WholeNote / 2)},
        {"behind everything", isClicked(2, 12), isPlayedAt(2, WholeNote)},
        {"where nobody stands", isClicked(3, 8), isPlayedAt(3, 0)},
    });
}

TEST_F(VisitingNotesTest, AreTiedToTheSameNoteOnTheOwnStaff)
{
    constexpr int MiddleC = 10; // under a bass clef
    Chord({1, 2, 0}, duration::Half, {MiddleC});
    Chord({1, 2, 8}, duration::Half, {-2 + OnStaffAbove});
    Chord({1, 3, 0}, duration::Half, {MiddleC});
    Chord({1, 3, 8}, duration::Half, {MiddleC + OnStaffAbove});
    // A failing ASSERT leaves just this lambda, so the next pair is still tried. The source is
    // asked for before the tie is made, so it is found by pitch and order.
    const auto isHeldOver = [&](At from, At to) {
        ASSERT_TRUE(Note(from).CanTie());
        EXPECT_EQ(Note(to).FindTieSource(), &Note(from));
        Note(from).TieToNextWithUndo(edit, false);
        EXPECT_EQ(Note(from).GetNextTiedNote(), &Note(to));
    };
    isHeldOver({1, 2, 0}, {1, 2, 8});
    isHeldOver({1, 2, 8}, {1, 3, 0});
    // Step 10 is middle C in the bass clef, but the A two lines of ledger above the treble staff;
    // the pitch decides, not the step.
    EXPECT_FALSE(Note({1, 3, 0}).CanTie()) << "to a note that only looks the same";
}

/// Earlier versions filled the end of a hand's bar with hidden rests, not the time before its first chord.
TEST_F(VisitingNotesTest, AreWaitedForInStoredScores)
{
    const auto write = [&](int bar, int visitor) {
        Beamed({0, bar, 0}, 2, duration::Eighth, {{8}, {visitor}, {8}, {visitor}});
        Chord({0, bar, 8}, duration::Half, {8});
        // The left hand's chord and its two hidden rests add up to a whole note by themselves,
        // although the chord stands at place 8, under the right hand's half note.
        Chord({1, bar, 8}, duration::Quarter, {0});
        for (const int place : {10, 12})
            Rest({1, bar, place}, place == 10 ? duration::Quarter : duration::Half).HideWithUndo(edit, true);
        Measure(1, bar).SetDoubtful();
    };
    write(2, 0 + OnStaffBelow);
    write(3, 0); // Nobody stands there.
    // Kept in a variable, as the manager below is a reference into its document.
    const LoadedScore loaded = SaveAndLoad(document);
    const CSystemManager& manager = loaded.document->GetScore().GetParts().front()->GetSystemManager();
    const std::string bars = ListShortScore(manager, 1);
    // The search from index 3 passes the opening of the text and drops bar 1. In bar 2 a half rest
    // now comes before the 43 and the half at the end is gone; bar 3, without visitors, keeps its
    // order.
    EXPECT_EQ(bars.substr(bars.find(" | ", 3)), " | 2:r 4:43 4:r | 4:43 4:r 2:r |  | ");
    EXPECT_TRUE(manager.GetSystem(2)->GetMeasure(1)->IsDoubtful());
}

/// As where a page was read with both of them too long.
TEST_F(VisitingNotesTest, AChordBehindOneOfTheOtherHandFollowsItOnceItIsShorter)
{
    const auto write = [&](int bar, int place) {
        Chord({0, bar, 0}, duration::Half, {4});
        Chord({0, bar, place}, duration::Half, {4});
        Rest({1, bar, 0}, duration::Half).HideWithUndo(edit, true);
        Chord({1, bar, 8}, duration::Half, {4});
    };
    write(2, 12), write(3, 12), write(4, 8);
    // Searches from the end for an event with notes, so each bar asked for must contain one; the
    // result is dereferenced at once.
    const auto lastOf = [&](int hand, int bar) {
        const std::vector<CVerticalEventChunk*> events = Measure(hand, bar).CollectVerticalEvents();
        return *std::find_if(events.rbegin(), events.rend(),
                             [](const auto* event) { return event->GetNoteCount() > 0; });
    };
    const auto areShortened = [&](int bar, std::array<int, 2> hands) {
        return [=] {
            for (const int hand : hands)
                ChangeValueWithUndo(edit, *lastOf(hand, bar)->CollectVoices().front(), duration::Quarter, 0);
        };
    };
    // The right hand's last chord at place 12 lies behind the left one's at 8. Once both are
    // quarters, the left begins at 1/2 and the right at 3/4, and the bar is full, whichever is
    // shortened first. With both at place 8 they begin together, end at 3/4 and leave an error in
    // both hands.
    const auto begin = [&](int bar, int32_t right, bool isComplete) {
        return [=] {
            EXPECT_EQ(lastOf(0, bar)->GetTime(), right);
            EXPECT_EQ(lastOf(1, bar)->GetTime(), WholeNote / 2);
            for (const int hand : {0, 1})
                EXPECT_EQ(Measure(hand, bar).HasDurationError(), !isComplete);
        };
    };
    CheckEach({
        {"the right hand first", areShortened(2, {0, 1}), begin(2, 3 * WholeNote / 4, true)},
        {"the left hand first", areShortened(3, {1, 0}), begin(3, 3 * WholeNote / 4, true)},
        {"above each other", areShortened(4, {0, 1}), begin(4, WholeNote / 2, false)},
    });
}

} // namespace
} // namespace vx
