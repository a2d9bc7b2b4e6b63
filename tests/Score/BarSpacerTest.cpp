// A bar places its notes by their times.

#include "Score/Layout/BarSpacer.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/BreathChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/EventOutline.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/LayoutFixture.h"
#include "Score/SignsOverRests.h"
#include "Score/WithFonts.h"

namespace vx {
namespace {

// A part of two staves with one bar of 4/4, 20000 wide. Positions run from 0 to MeasureWidth
// however wide the bar is, so a distance on paper is position * width / MeasureWidth.
class BarSpacerTest : public LayoutFixture
{
protected:
    void SetUp() override
    {
        BuildPart(2, 1, 20000);
        Bar(0).SetTimeSignatureWithUndo(building, 4, 4);
    }

    /// Crowded together from this position on.
    void AddNotes(int staff, int32_t position, const std::vector<int32_t>& codes)
    {
        // The position is raised before it is used: three notes from 0 on stand at 100, 200 and
        // 300. To put more notes behind them, a second call has to start farther right.
        for (const int32_t code : codes)
            AddNote(Measure(staff, 0), position += 100, code);
    }

    std::vector<int32_t> Positions(int staff)
    {
        std::vector<int32_t> positions;
        for (const CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
            positions.push_back(event->GetPosition());
        return positions;
    }
};

TEST_F(BarSpacerTest, SharesTheFreeWidthByTimeAndLinesUpTheStaves)
{
    using namespace duration;
    AddNotes(0, 0, {Half, Quarter, Quarter});
    AddNotes(1, 30000, {Quarter, Quarter, Quarter, Quarter});
    CheckEach({{"respace", [&] { Bar(0).Respace(edit); },
                [&] {
                    // The half note lasts for two beats, so the upper staff has notes on the
                    // first, third and fourth beat of the lower one, although the lower notes
                    // began far to the right of them.
                    const std::vector<int32_t> lower = Positions(1);
                    EXPECT_EQ(Positions(0), (std::vector<int32_t>{lower[0], lower[2], lower[3]}));
                    // Two heads of room before the first note, one for each, and one more behind the last
                    const int32_t head = Measure(0, 0).GetNominalClearance();
                    // Seven heads are taken: two before, four notes, one behind. In a bar 16 heads
                    // wide the other 9 give 2.25 to each beat, so the notes are 3.25 heads apart,
                    // at 2, 5.25, 8.5 and 11.75.
                    const int32_t beat = head + (MeasureWidth - 7 * head) / 4;
                    for (int i = 0; i < 4; ++i)
                        EXPECT_NEAR(lower[i], 2 * head + i * beat, 3) << i;
                }}});
}

TEST_F(BarSpacerTest, ASignOverARestKeepsItsBeatWhenTheRestMoves)
{
    constexpr int32_t Quarter = DurationLength(duration::Quarter, 0);
    AddNotes(0, 0, {duration::Half, duration::Half});
    InsertRest(building, InsertVerticalEvent(building, Measure(1, 0), MeasureWidth / 3), 0, duration::Whole);
    std::vector<const CMeasureChunk*> names;
    // One chord name for each quarter of the whole rest, 0.49 of a quarter behind its beat. A
    // small slip to the right when the rest moves would bring it nearer to the next beat.
    for (const int quarters : {0, 1, 2, 3}) // It nearly counts from the next one.
        names.push_back(&CGuitarChordChunk::Insert(building, Measure(1, 0),
                                                   PositionOverRest(Measure(1, 0), (quarters + 0.49) * Quarter), {}));
    SpaceNaturally(building, Bar(0));
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(names[i]->GetTime(), i * Quarter);
}

/// The second one is wider, and has to move farther to keep off the barline.
TEST_F(BarSpacerTest, TheLastDynamicOfABarStaysTheLast)
{
    AddNotes(0, 0, std::vector<int32_t>(8, duration::Eighth));
    // Narrow for eight eighths, so there is little room behind the last note.
    Bar(0).ResizeWithUndo(building, 14 * StaffSpace);
    SpaceNaturally(building, Bar(0));
    const int32_t last = Positions(0).back(), head = Measure(0, 0).GetNominalClearance();
    // The two signs start a quarter of a head apart, one on each side of the last note.
    const auto& soft = InsertDynamic(building, Measure(0, 0), CDynaSymbolChunk::P, last - head / 8);
    const auto& loud = InsertDynamic(building, Measure(0, 0), CDynaSymbolChunk::Fff, last + head / 8);
    SpaceNaturally(building, Bar(0), true);
    EXPECT_LT(loud.GetPosition(), last) << "off the barline";
    // Compared by index and not by position, as the index also tells which comes first when both
    // stand at one place.
    EXPECT_LT(Measure(0, 0).GetIndexOf(soft), Measure(0, 0).GetIndexOf(loud));
}

/// As where an accent follows a mark that nobody sees. With smaller heads the first one comes to where the other one
/// stays.
TEST_F(BarSpacerTest, TwoDynamicsRightBeforeANoteStayInTheirOrder)
{
    AddNotes(0, 20000, {duration::Half});
    const int32_t note = Positions(0).back();
    // One step apart, so that scaling by a smaller head can bring them together.
    const auto& first = InsertDynamic(building, Measure(0, 0), CDynaSymbolChunk::Mf, note - 2);
    const auto& second = InsertDynamic(building, Measure(0, 0), CDynaSymbolChunk::Sf, note - 1);
    Paginate();
    // Made while the old layout still stands, as PutBack() below restores the signs beside their
    // notes after the heads have shrunk.
    SignsBesideNotes signs(Part());
    for (int staff = 0; staff < 2; ++staff)
        Measure(staff, 0).SetParam(CMeasure::LineSpacing, StaffSpace / 2);
    Paginate();
    signs.PutBack(building, Part());
    // With equal positions the index alone still tells which of them comes first.
    EXPECT_EQ(first.GetPosition(), second.GetPosition());
    EXPECT_LT(Measure(0, 0).GetIndexOf(first), Measure(0, 0).GetIndexOf(second));
}

/// However long it is, it doesn't go back over the note to keep off the barline.
TEST_F(BarSpacerTest, AMarkForTheNextBarStaysBehindTheLastNote)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter});
    SpaceNaturally(building, Bar(0));
    auto& loud = InsertDynamic(building, Measure(0, 0), CDynaSymbolChunk::F, MeasureWidth - 1000);
    loud.SetName("forte e marcato");
    // The test needs a mark that counts for no note of this bar; one that belonged to the last
    // note would be another case.
    ASSERT_EQ(Measure(0, 0).FindEventOfSign(loud.GetPosition()), nullptr);
    SpaceNaturally(building, Bar(0), true);
    EXPECT_GT(loud.GetPosition(), Positions(0).back());
}

TEST_F(BarSpacerTest, ANarrowBarTakesTheRoomForItsNotesFromThatBesideItsBarlines)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter});
    AddNotes(1, 0, {Whole});
    for (const int heads : {8, 9, 10, 12}) { // Scanned pages often have 9.
        // A head is 9/8 of a staff space wide, so the bar is `heads` heads wide and `head` below
        // is one of them as a position.
        Bar(0).ResizeWithUndo(building, heads * StaffSpace * 9 / 8);
        SpaceNaturally(building, Bar(0));
        const std::vector<int32_t> notes = Positions(0);
        const int32_t head = MeasureWidth / heads;
        EXPECT_GE(notes[0], head * 4 / 5 - 3) << heads;
        // With 8 heads the sharing of a wide bar, two heads before the notes and one behind, would
        // leave one head for four notes: steps of 1.25 heads beside 2 heads of empty room in
        // front. Here the step has to be more than half a head larger than the room before the
        // first note.
        EXPECT_GT(notes[1] - notes[0], notes[0] + head / 2) << heads;
        EXPECT_NEAR(notes[3] - notes[2], notes[1] - notes[0], 3) << heads;
        // Counted from the left edge of the last head, so half a head stays free between it and
        // the barline.
        EXPECT_GT(MeasureWidth - notes[3], head * 3 / 2 - 3) << heads;
    }
}

TEST_F(BarSpacerTest, QuickNotesOfANarrowBarStandAsFarApartAsInPrint)
{
    using namespace duration;
    constexpr int32_t Heads = 14;
    AddNotes(0, 0, std::vector<int32_t>(8, Sixteenth));
    Bar(0).SetTimeSignatureWithUndo(building, 2, 4);
    Bar(0).ResizeWithUndo(building, Heads * StaffSpace * 9 / 8);
    SpaceNaturally(building, Bar(0));
    const std::vector<int32_t> notes = Positions(0);
    // By the sharing of a wide bar the 14 heads would leave 14 - 2 - 8 - 1 = 3 for eight notes,
    // which makes steps of 1.375 heads. The test asks for more than 1.5.
    EXPECT_GT(notes[1] - notes[0], MeasureWidth / Heads * 3 / 2);
}

/// Of a read page they stand closer than a head is wide.
TEST_F(BarSpacerTest, GraceNotesTakeTheirFingersAlong)
{
    const int32_t head = Measure(0, 0).GetNominalClearance();
    // The notes stand at 4, 4.8 and 5.6 heads, the first two of them as grace notes, and each
    // finger a sixth of a head to the right of its own.
    const int32_t first = 4 * head;
    std::vector<std::pair<const CTextChunk*, const CVerticalEventChunk*>> fingers;
    for (const int number : {0, 1, 2}) {
        const bool isMain = number == 2;
        CVerticalEventChunk& event =
            AddNote(Measure(0, 0), first + number * head * 4 / 5, isMain ? duration::Half : duration::Sixteenth);
        if (!isMain)
            event.SetGraceWithUndo(building, CVerticalEventChunk::Acciaccatura);
        auto& finger = AddChunk<CTextChunk>(Measure(0, 0), event.GetPosition() + head / 6);
        finger.SetTextData(TextData(std::to_string(number + 1), 0));
        finger.SetPitch(HeightAt(14));
        fingers.emplace_back(&finger, &event);
    }
    AddNote(Measure(0, 0), 12 * head, duration::Half);
    Paginate();
    // The fingers must belong to the right notes at first, or finding them there after the spacing
    // would prove nothing.
    for (const auto& [finger, event] : fingers)
        ASSERT_EQ(FindFingeredEvent(*finger), event);
    SpaceNaturally(building, Bar(0), true);
    for (const auto& [finger, event] : fingers)
        EXPECT_EQ(FindFingeredEvent(*finger), event) << finger->GetPosition() - event->GetPosition();
}

TEST_F(BarSpacerTest, EqualNotesStandNearlyAlikeOverQuickOnesAndWithoutThem)
{
    using namespace duration;
    AddNotes(0, 0, std::vector<int32_t>(8, Eighth));
    // Sixteenths fill the first half of the lower staff, eighths the second half.
    AddNotes(1, 0, std::vector<int32_t>(8, Sixteenth));
    AddNotes(1, 10000, std::vector<int32_t>(4, Eighth));
    SpaceNaturally(building, Bar(0));
    const std::vector<int32_t> notes = Positions(0);
    // Upper notes 1 and 2 stand over sixteenths, 5 and 6 over eighths. The first distance has to
    // be less than one and a half times the second: 29 beside 20 would pass, 30 would not.
    EXPECT_LT(2 * (notes[2] - notes[1]), 3 * (notes[6] - notes[5]));
}

TEST_F(BarSpacerTest, BeatsAmongQuickOnesOfTheOtherHandDoNotLimp)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter});
    // With the next line this gives four sixteenths on the first and third beat and a single
    // quarter on the second and fourth.
    AddNotes(1, 0, {Sixteenth, Sixteenth, Sixteenth, Sixteenth, Quarter});
    AddNotes(1, 10000, {Sixteenth, Sixteenth, Sixteenth, Sixteenth, Quarter});
    SpaceNaturally(building, Bar(0));
    const std::vector<int32_t> beats = Positions(0);
    // A beat without quick notes may be narrower than one with them, but has to keep more than
    // half of its width.
    EXPECT_GT(2 * (beats[2] - beats[1]), beats[1] - beats[0]);
    // Both beats have the same four sixteenths below them, so they have to be equally wide.
    EXPECT_NEAR(beats[3] - beats[2], beats[1] - beats[0], 3);
}

TEST_F(BarSpacerTest, EqualBeatsStayEvenBesideAQuickOneOfTheOtherHand)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter});
    AddNotes(1, 0, {Sixteenth, Sixteenth, Sixteenth, Sixteenth, Quarter, Quarter, Quarter});
    SpaceNaturally(building, Bar(0));
    const std::vector<int32_t> beats = Positions(0);
    // The sixteenths of the first beat may widen that beat alone; the second and third have plain
    // quarters in both staves.
    EXPECT_NEAR(beats[3] - beats[2], beats[2] - beats[1], 3);
}

TEST_F(BarSpacerTest, AClefThatEndsTheBarStandsBetweenItsLastNoteAndTheBarline)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter});
    // Put on the right edge of the bar, behind all notes. The spacer has to bring it in and leave
    // two heads up to the barline, but at least one behind the last note.
    const CClefChunk& clef = *CClefChunk::Insert(building, Measure(0, 0), MeasureWidth, CClefChunk::Bass);
    Bar(0).Respace(building);
    const int32_t head = Measure(0, 0).GetNominalClearance();
    EXPECT_LE(clef.GetPosition(), MeasureWidth - 2 * head);
    EXPECT_GE(clef.GetPosition(), Positions(0).back() + head);
}

TEST_F(BarSpacerTest, AClefUnderTheNotesOfTheOtherHandLeavesThemEven)
{
    using namespace duration;
    AddNotes(0, 0, std::vector<int32_t>(8, Eighth));
    AddNotes(1, 0, {Half, Half});
    // Between the two half notes at 100 and 200. There is nothing else around it on its own staff,
    // so the upper eighths must not spread to make room for it.
    CClefChunk::Insert(building, Measure(1, 0), 150, CClefChunk::Treble);
    Bar(0).Respace(building);
    const std::vector<int32_t> notes = Positions(0);
    for (size_t i = 2; i < notes.size(); ++i)
        EXPECT_NEAR(notes[i] - notes[i - 1], notes[1] - notes[0], 3) << i;
}

TEST_F(BarSpacerTest, AClefStaysBeforeTheNotesThatTheOtherHandHasOnItsStaff)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter});
    const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
    // The third and fourth note of the upper staff move to the staff below, keeping their steps,
    // so these are what the clef has to stand before. Its own staff has no notes.
    for (const size_t visitor : {2, 3}) {
        CNoteChunk& note = *static_cast<CStemChunk&>(*events[visitor]->CollectVoices().front()).GetNotes().front();
        note.SetPositionWithUndo(building, PositionOnStaffBelow + StepOf(note.GetPosition()), true);
    }
    const CClefChunk& clef = *CClefChunk::Insert(building, Measure(1, 0), 250, CClefChunk::Treble);
    // A second spacing starts from the result of the first and must not carry the clef past a
    // note.
    for (int time = 0; time < 2; ++time) {
        Bar(0).Respace(building);
        EXPECT_LT(clef.GetPosition(), Positions(0)[2]);
        EXPECT_GT(clef.GetPosition(), Positions(0)[1]);
    }

    const int32_t place = clef.GetPosition();
    // Takes away the notes by which the clef found its place. With nothing left to go by it has to
    // stay where it is.
    Measure(0, 0).DeleteChunksByTag(building, tags::VerticalEvent);
    Bar(0).Respace(building);
    EXPECT_EQ(clef.GetPosition(), place) << "until there are notes again";
}

TEST_F(BarSpacerTest, FretsOfTwoDigitsStandApartOnTheirString)
{
    constexpr double WidthOfBoth = 1.33; // in widths of a head
    Staff(0).ConvertToTablatureWithUndo(building, 4, {}, true);
    // Writes one eighth in tablature. The note is first made for the pitch of an open string and
    // then put on the wanted string and fret.
    const auto write = [&](int32_t position, int string, int fret) -> CVerticalEventChunk& {
        CVerticalEventChunk& event = InsertVerticalEvent(building, Measure(0, 0), position);
        CTabulatureStemChunk& stem = *GetOrInsertTabStem(building, event, 0, duration::Eighth);
        InsertTabNoteForKey(building, stem, Measure(0, 0).GetTabStringPitch(0))->PlaceWithUndo(building, string, fret);
        return event;
    };
    const EventOutline twelve(write(1000, 1, 12));
    // Both are on string 1, so the numbers 12 and 10 would run into each other at a smaller
    // distance.
    EXPECT_GT(twelve.FindDistanceTo(EventOutline(write(2000, 1, 10))), WidthOfBoth);
    EXPECT_LE(twelve.FindDistanceTo(EventOutline(write(3000, 2, 10))), WidthOfBoth + 0.01) << "on another string";
}

TEST_F(BarSpacerTest, AnAccidentalTouchesNeitherTheNoteNorTheLedgerLinesBeforeIt)
{
    struct Case
    {
        uint8_t accidental;
        double reach; ///< how far its ink begins before the head, in widths of a head
    };
    // In widths of a head, like `reach`.
    constexpr double LedgerLinePastHead = 0.29, LeastGap = 0.05;
    for (const auto& [accidental, reach] :
         {Case{CNoteChunk::Flat, 1.21}, {CNoteChunk::Sharp, 1.27}, {CNoteChunk::Natural, 0.99}}) {
        // Steps -3 and 11 lie outside the staff and have ledger lines; step 2 lies within it and
        // has none.
        for (const int step : {-3, 2, 11}) {
            const EventOutline before(AddNote(Measure(0, 0), 1000, duration::Quarter, step), true);
            CVerticalEventChunk& event = AddNote(Measure(0, 0), 2000, duration::Quarter, step);
            static_cast<CStemChunk&>(*event.CollectVoices().front())
                .GetNotes()
                .front()
                ->SetAccidentalWithUndo(building, accidental);
            // The least distance adds up the head, the end of its ledger line, the reach of the
            // accidental and a gap. A sharp at step 11 needs 1 + 0.29 + 1.27 + 0.05 = 2.61 heads,
            // at step 2 only 2.32.
            EXPECT_GT(before.FindDistanceTo(EventOutline(event, true)),
                      1 + (step == 2 ? 0 : LedgerLinePastHead) + reach + LeastGap)
                << int(accidental) << " at " << step;
            // The next round puts its notes at 1000 and 2000 again and needs the bar empty.
            Measure(0, 0).DeleteChunksByTag(building, tags::VerticalEvent);
        }
    }
}

TEST_F(BarSpacerTest, AWideClefEndsBeforeTheNoteBehindIt)
{
    constexpr double WidthOfAltoClef = 2.3;
    AddNotes(0, 0, {duration::Half, duration::Half});
    // At 150, between the notes at 100 and 200, so it is the second one that has to keep clear of
    // its full width.
    const CClefChunk& clef = *CClefChunk::Insert(building, Measure(0, 0), 150, CClefChunk::Alto);
    Bar(0).Respace(building);
    EXPECT_GT(Positions(0)[1] - clef.GetPosition(), WidthOfAltoClef * Measure(0, 0).GetNominalClearance());
}

/// As at the end of a trill.
TEST_F(BarSpacerTest, SmallNotesStandBeforeWhatTheyLeadTo)
{
    using namespace duration;
    // Once the sixteenths are grace notes, the two halves alone fill the bar. Three of the small
    // ones lead to the second half, two to the next bar.
    AddNotes(0, 0, {Half, Sixteenth, Sixteenth, Sixteenth, Half, Sixteenth, Sixteenth});
    const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
    for (const size_t small : {1, 2, 3, 5, 6})
        events[small]->SetGraceKind(CVerticalEventChunk::Acciaccatura);
    Bar(0).Respace(building);

    const std::vector<int32_t> notes = Positions(0);
    const int32_t head = Measure(0, 0).GetNominalClearance();
    // The small notes must gather before their goal and not follow the note behind which they were
    // written: more than three heads from the half before them, at most two to the one after.
    EXPECT_GT(notes[1], notes[0] + 3 * head);
    EXPECT_GE(notes[3], notes[4] - 2 * head);
    EXPECT_GT(notes[5], notes[4] + 3 * head);
    // The last two have no note to lead to in this bar, so the barline takes its place.
    EXPECT_GE(notes[6], MeasureWidth - 2 * head);

    // Where there is little room they still keep apart.
    Bar(0).SetWidth(20 * StaffSpace);
    Bar(0).Respace(building);
    const std::vector<int32_t> crowded = Positions(0);
    for (size_t i = 1; i < crowded.size(); ++i)
        EXPECT_GE(crowded[i] - crowded[i - 1], Measure(0, 0).GetNominalClearance()) << i;
}

TEST_F(BarSpacerTest, TheLastNoteOfASmallStaffLeavesTheDotsOfARepeatFree)
{
    // A space of 360 makes a head of 405, and nine heads a bar of 3645.
    constexpr int32_t SmallSpace = 360, Head = SmallSpace * 9 / 8, Heads = 9;
    AddNotes(0, 0, std::vector<int32_t>(4, duration::Quarter));
    for (int staff = 0; staff < 2; ++staff)
        Measure(staff, 0).SetParam(CMeasure::LineSpacing, SmallSpace);
    Bar(0).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    Bar(0).ResizeWithUndo(building, Heads * Head);
    SpaceNaturally(building, Bar(0));
    // Turns the position into a distance on paper and adds the head, which gives the right edge of
    // the last note. This has to lie before the barline with its dots, whose depth depends on the
    // size of the staff.
    EXPECT_LT(Positions(0).back() * Heads * Head / MeasureWidth + Head,
              Heads * Head - DepthOfLastBarline(CBarlineChunk::EndRepeat, SmallSpace));
}

TEST_F(BarSpacerTest, TheLastRestLeavesTheDotsOfARepeatFree)
{
    using namespace duration;
    AddNote(Measure(0, 0), 10000, Half);
    InsertRest(building, InsertVerticalEvent(building, Measure(0, 0), MeasureWidth - 2000), 0, Half);
    // The rest is near the right edge but the barline has no dots yet. When it becomes a repeat,
    // the same rest is in the way until the bar is spaced again.
    EXPECT_FALSE(CoversRepeatDots(Bar(0)));
    Bar(0).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    EXPECT_TRUE(CoversRepeatDots(Bar(0)));
    Bar(0).Respace(building);
    EXPECT_FALSE(CoversRepeatDots(Bar(0)));
}

TEST_F(BarSpacerTest, OtherElementsKeepTheirPlacesAmongTheNotes)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Quarter, Quarter}); // at 100, 200, 300 and 400
    const CBreathChunk& breath = AddChunk<CBreathChunk>(Measure(0, 0), 150);
    const CClefChunk& clef = *CClefChunk::Insert(building, Measure(0, 0), 250, CClefChunk::Bass);
    // From just before the third note at 300 to just after the last at 400, so the slur covers
    // these two and has to keep them.
    const CLongChunkData& slur =
        *CLongChunkData::CreateWithUndo(building, tags::Slur, 0, {&Measure(0, 0), 299}, {&Measure(0, 0), 401});
    InsertRest(building, InsertVerticalEvent(building, Measure(1, 0), 5), 0, Whole);

    Bar(0).Respace(building);

    const std::vector<int32_t> notes = Positions(0);
    const int32_t head = Measure(0, 0).GetNominalClearance();
    // The breath stood at 150, midway between notes at 100 and 200, and keeps that share of the
    // distance.
    EXPECT_NEAR(breath.GetPosition(), (notes[0] + notes[1]) / 2, 1);
    // A clef keeps a fixed distance to the note behind it instead of a share.
    EXPECT_NEAR(clef.GetPosition(), notes[2] - 2.25 * head, 1);
    // The third note has the clef before it, which makes that gap 2.5 heads wider than the next,
    // although both last a quarter.
    EXPECT_NEAR(notes[2] - notes[1], notes[3] - notes[2] + 2.5 * head, 2);
    ASSERT_EQ(slur.GetCovered().size(), 2U);
    EXPECT_EQ(slur.GetCovered().front()->GetPosition(), notes[2]);
    // A whole rest stands in the middle of the bar, not where its time begins.
    EXPECT_EQ(Positions(1), std::vector<int32_t>{MeasureWidth / 2});
}

TEST_F(BarSpacerTest, AMarkBetweenTwoNotesCountsFromTheSecondAlsoWhenMoreNotesStandInTheBar)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Half});
    Bar(0).ResizeWithUndo(building, 15 * StaffSpace * 9 / 8);
    Bar(0).Respace(building);
    const std::vector<int32_t> notes = Positions(0);
    const int32_t head = Measure(0, 0).GetNominalClearance();
    // One and a half heads behind the first note and 1 more, just too far to belong to it, as the
    // assertion makes sure.
    const CMeasureChunk& forte = *CSimpleMeasureChunk::InsertWithUndo(building, Measure(0, 0), tags::Dynamic,
                                                                      CDynaSymbolChunk::F, notes[0] + head * 3 / 2 + 1);
    ASSERT_EQ(Measure(0, 0).FindEventOfSign(forte.GetPosition()), nullptr);
    // The eighths in the second half need more width, which draws the first notes closer together.
    // A mark that only kept its share of the gap would come too near to the first note and count
    // for it.
    AddNotes(1, 0, {Quarter, Quarter, Eighth, Eighth, Eighth, Eighth});
    Bar(0).Respace(building);
    // Makes sure that the gap really shrank, or the next check would be no test.
    EXPECT_LT(Positions(0)[1], notes[1]);
    EXPECT_NE(Measure(0, 0).FindEventOfSign(forte.GetPosition()), Measure(0, 0).CollectVerticalEvents().front());
}

TEST_F(BarSpacerTest, NotesThatComeBeforeSomeOfTheOtherHandOnTheirStaffLeaveTheseTheirPitch)
{
    const auto addNote = [&](int staff, int32_t position) {
        return static_cast<CNoteChunk*>(AddNote(Measure(staff, 0), position, duration::Quarter).CollectNotes().front());
    };
    addNote(0, 4000);
    // Belongs to the second beat, but stands behind all notes of the left hand for now.
    CNoteChunk& right = *addNote(0, 30000); // for the second beat
    const std::vector<CNoteChunk*> left = {addNote(1, 4000), addNote(1, 12000), addNote(1, 20000), addNote(1, 28000)};
    // The left hand plays on the staff of the right one, with its steps unchanged, so an
    // accidental there can apply to its notes.
    for (CNoteChunk* note : left)
        note->SetPositionWithUndo(building, PositionOnStaffAbove + StepOf(note->GetPosition()));
    // So far no left note follows this sharp. Spacing brings it to the second beat, before left[2]
    // and left[3], which would then be raised by it. Their alteration has to stay 0 all the same.
    right.SetAccidentalWithUndo(building, CNoteChunk::Sharp);
    ASSERT_EQ(left[2]->ComputeAlteration(), 0);
    const auto check = [&] {
        EXPECT_LT(right.GetVerticalEvent()->GetPosition(), left[2]->GetVerticalEvent()->GetPosition());
        EXPECT_EQ(right.ComputeAlteration(), 1);
        for (const CNoteChunk* note : left)
            EXPECT_EQ(note->ComputeAlteration(), 0);
    };
    // Both ways to space a bar have to hold the pitches: directly after an edit, and through the
    // command for marked bars.
    CheckEach({{"an edited bar", [&] { SpaceEditedBar(edit, Bar(0)); }, check},
               {"Apply Auto-Spacing",
                [&] {
                    Measure(0, 0).SelectMeasure();
                    ScorePass(edit, Part()).RespaceMarkedBars();
                },
                check}});
}

TEST_F(BarSpacerTest, ACrowdedBarGrowsOnlyWhenItMay)
{
    AddNotes(0, 0, std::vector<int32_t>(4, duration::Quarter));
    Bar(0).SetWidth(5000);
    const std::vector<int32_t> before = Positions(0);

    // While bar widths are held, a bar that is too narrow for its notes is left alone: neither the
    // notes nor the width change.
    Bar(0).Respace(building);
    EXPECT_EQ(Positions(0), before);
    EXPECT_EQ(Bar(0).GetNominalWidth(), 5000);

    document.SetPageBool(setting::ConstrainBarWidths, false);
    Bar(0).Respace(building);
    const std::vector<int32_t> after = Positions(0);
    // The distance on paper, taken with the new width, has to be at least one head.
    for (size_t i = 1; i < after.size(); ++i)
        EXPECT_GE(int64_t{after[i] - after[i - 1]} * Bar(0).GetNominalWidth() / MeasureWidth, StaffSpace * 9 / 8) << i;
    EXPECT_LT(after.back(), MeasureWidth);
}

TEST_F(BarSpacerTest, SyllablesGetRoomWhereTheBarHasSome)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Half});
    Part().pageSetup = LooseLeaves(24000, 90000);
    Bar(0).Respace(building);
    Paginate();
    for (const int note : {0, 1})
        Measure(0, 0).CollectVerticalEvents()[note]->SetLyricTextWithUndo(building, 0, "thoughtfully", ' ');
    // Makes sure that the long words do collide before the bar is spaced for them. The half note
    // at the end has room to give.
    EXPECT_TRUE(HasCrowdedLyrics(Measure(0, 0), 0));
    Bar(0).Respace(building);
    EXPECT_FALSE(HasCrowdedLyrics(Measure(0, 0), 0));
}

TEST_F(BarSpacerTest, HiddenSyllablesLeaveTheNotesWhereTheyStandWithoutWords)
{
    using namespace duration;
    AddNotes(0, 0, {Quarter, Quarter, Half});
    Part().pageSetup = LooseLeaves(24000, 90000);
    Paginate();
    Bar(0).Respace(building);
    const std::vector<int32_t> withoutWords = Positions(0);
    for (const int note : {0, 1})
        Measure(0, 0).CollectVerticalEvents()[note]->SetLyricTextWithUndo(building, 0, "thoughtfully", ' ');
    Bar(0).Respace(building);
    // Shows that visible words do move the notes; otherwise finding the old positions at the end
    // would prove nothing.
    EXPECT_NE(Positions(0), withoutWords);
    document.SetPageInt(setting::Lyrics, setting::HideLyrics);
    EXPECT_FALSE(HasCrowdedLyrics(Measure(0, 0), 0));
    Bar(0).Respace(building);
    EXPECT_EQ(Positions(0), withoutWords);
}

/// A player who rests sees another one's words in the ossia.
TEST_F(BarSpacerTest, TheWordsOfACueKeepApartOverANarrowBar)
{
    using namespace duration;
    AddNote(Measure(0, 0), 100, Whole);
    CMeasure& cue = *Staff(0).GetOrCreateOssia(building, CStaff::OssiaAbove, 0, Staff(0))->GetMeasure(0);
    // Shows the extra staff over the whole bar, from its start to the right edge.
    CreateOssia(building, {&cue, 0}, {&cue, COssiaChunkData::RightEdge});
    // The words are on the four quarters of the ossia, while the staff itself has one whole note
    // that would need hardly any width.
    for (int note = 0; note < 4; ++note)
        AddNote(cue, 100 * note + 100, Quarter).SetLyricTextWithUndo(building, 0, "thoughts", ' ');
    Part().pageSetup = LooseLeaves(60000, 90000);
    Bar(0).ResizeWithUndo(building, 10 * StaffSpace);
    Paginate();
    EXPECT_TRUE(HasCrowdedLyrics(cue, 0));
    Bar(0).Respace(building);
    EXPECT_FALSE(HasCrowdedLyrics(cue, 0));
}

// Words are measured against the barline here, which needs real fonts besides the score.
class SungBarTest : public WithFonts, public LayoutFixture
{};

TEST_F(SungBarTest, TheLastWordEndsBeforeTheBarlineOfTheNarrowestBar)
{
    BuildPart(1, 1);
    for (const char* word : {"Strength,", "splendour,", "schlummern"})
        AddNote(Measure(0, 0), MeasureWidth - 1, duration::Quarter).SetLyricTextWithUndo(building, 0, word, ' ');
    constexpr double LeastPull = 0.5;
    Paginate();
    // What the line needs before the notes begin; the page has to be that much wider than the
    // notes alone.
    const int32_t signatures = Line(0).GetBarAreaWidth() - Measure(0, 0).GetContentWidth();
    // The page is just wide enough for the bar when its springs are pulled by 0.5, so the last
    // word gets no spare room from the line.
    Part().pageSetup =
        LooseLeaves(signatures + static_cast<int32_t>(FindNaturalSprings(Bar(0)).FindWidth(LeastPull)), 90000);
    Paginate();
    SpaceNaturally(building, Bar(0));
    // A head is 9/8 of a space wide, so 9/16 leads from its left edge to its middle. The word is
    // centred there, and half its width must end before the bar area does.
    const int32_t middle = Measure(0, 0).CollectVerticalEvents().back()->GetLinearX() + StaffSpace * 9 / 16;
    const TextData word("schlummern", CETextStyleMgr::LyricStyle);
    EXPECT_LT(middle + CTextDataDrawer(word, score.textStyles, 100).GetMaxLineWidth() / 2, Line(0).GetBarAreaWidth());
}

using BarBeingFilledTest = LayoutFixture;

TEST_F(BarBeingFilledTest, TakesRoomFromThoseBesideIt)
{
    BuildPart(1, 4, 14000);
    Bar(0).SetTimeSignatureWithUndo(building, 4, 4);
    Part().pageSetup = LooseLeaves(4 * 14000, 90000);
    // Paginate() tells how many bars each line has: "4" is one line of four, "1 1" two lines of
    // one.
    ASSERT_EQ(Paginate(), "4");
    CMeasure& measure = Measure(0, 1);
    const auto roomBetween = [&](int32_t from, int32_t to) {
        return int64_t{to - from} * measure.GetContentWidth() / MeasureWidth;
    };
    for (int count = 1; count <= 16; ++count) {
        SCOPED_TRACE(count);
        // Added at the very end of the bar, as when notes are entered one after another, on two
        // heights in turn.
        AddNote(measure, MeasureWidth - 1, duration::Sixteenth, 4 * (count % 2));
        RespaceForNewNotes(building, Bar(1));
        ASSERT_EQ(Paginate(), "4");
        // Starts at the barline, so the room before the first note is checked like that between
        // notes.
        int32_t before = 0;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            EXPECT_GE(roomBetween(before, event->GetPosition()), StaffSpace * 9 / 8);
            before = event->GetPosition();
        }
        // Sixteen sixteenths fill the bar. Up to the fifteenth there must be more than two spaces
        // behind the last note for another one.
        EXPECT_TRUE(count == 16 || roomBetween(before, MeasureWidth) > 2 * StaffSpace) << "none left for another note";
    }
    // The width has to come from the neighbours, as the page holds just four bars of 14000.
    EXPECT_LT(Bar(2).GetNominalWidth(), 14000);
}

/// It keeps its width only among bars that have nothing to spare.
TEST_F(BarBeingFilledTest, ACrowdedBarGetsRoomWhenItIsSpacedAgain)
{
    BuildPart(1, 4, 14000);
    Bar(0).SetTimeSignatureWithUndo(building, 4, 4);
    // Exactly the three wide bars and the one of 3000, so the line is full before the narrow bar
    // is spaced again.
    Part().pageSetup = LooseLeaves(3 * 14000 + 3000, 90000);
    Bar(1).SetWidth(3000);
    for (int note = 1; note <= 8; ++note)
        AddNote(Measure(0, 1), note * 1000, duration::Eighth);
    ASSERT_EQ(Paginate(), "4");
    Bar(1).Respace(building);
    ASSERT_EQ(Paginate(), "4");
    int32_t before = 0;
    for (const CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents()) {
        // Compares places along the line and not positions within the bar, so the width that the
        // bar has gained counts.
        EXPECT_GE(event->GetLinearX() - before, StaffSpace * 9 / 8);
        before = event->GetLinearX();
    }
}

TEST_F(BarBeingFilledTest, BreaksAFullLineOnlyForNotes)
{
    BuildPart(1, 2, 9000);
    Bar(0).SetTimeSignatureWithUndo(building, 4, 4);
    Part().pageSetup = LooseLeaves(2 * 9000, 90000);
    for (int note = 1; note <= 16; ++note)
        AddNote(Measure(0, 1), note * 1000, duration::Sixteenth);
    ASSERT_EQ(Paginate(), "2");
    // With false the bar has to make do with the line as it is, though sixteen notes are crowded
    // in it. The same call without it may move the bar to a line of its own.
    RespaceForNewNotes(building, Bar(1), false);
    EXPECT_EQ(Paginate(), "2");
    RespaceForNewNotes(building, Bar(1));
    EXPECT_EQ(Paginate(), "1 1");
}

} // namespace
} // namespace vx
