// Slurs, trills, tuplets, articulations and lyrics: their values and their edits.

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Notes/ChordFixture.h"

#include <array>
#include <map>
#include <string>

using namespace vx;
using namespace vx::duration;

namespace {

class MarksTest : public ChordFixture
{
protected:
    // Needs at least one spanner on the upper staff. If the last one is of another type, the cast
    // to a reference throws std::bad_cast.
    template <class Spanner>
    Spanner& Last()
    {
        return dynamic_cast<Spanner&>(*Staff(0).GetSpanners().back());
    }

    /// Drags a handle of the last spanner as the view does: the line gets new items after each move of the mouse.
    void Drag(int32_t kind, const std::vector<CPoint>& way)
    {
        for (const CPoint point : way) {
            Part().Paginate(false);
            StaffLine& line = *Part().FindSystemLineOfBar(Bar(0))->FirstStaff();
            line.BuildHandles();
            PaintItem* handle = line.FindHandle({Last<CLongChunkData>().GetId(), PaintItem::Freely, kind});
            ASSERT_NE(handle, nullptr);
            // The x of a point is counted from where the handle now stands, but its y is a height
            // in itself. Over several moves the sideways ways add up, while only the last height
            // counts.
            handle->DragTo(line.GetRect().left + handle->x + point.x, point.y, edit);
        }
    }
};

} // namespace

TEST_F(MarksTest, ASlurBendsMoreAtTheEndThatLiesInside)
{
    // With the slur above, from step 9 to step 5, the lower second end lies inside and bends by
    // 768, the other by 375. Below the staff the bends are negative and the higher end lies
    // inside: from 3 to -1 it is the first. Ends one step apart both bend by 512.
    const struct
    {
        int firstStep;
        int lastStep;
        bool below;
        int32_t firstBend;
        int32_t secondBend;
    } cases[] = {
        {6, 7, false, 512, 512},  {9, 5, false, 375, 768},   {5, 9, false, 768, 375},
        {0, 1, true, -512, -512}, {3, -1, true, -768, -375}, {-1, 3, true, -375, -768},
    };
    int bar = 0;
    for (const auto& row : cases) {
        Chord({0, bar, 0}, Half, {row.firstStep}, row.below ? Up : Down);
        Chord({0, bar, 8}, Half, {row.lastStep}, row.below ? Up : Down);
        CSlurChunkData& slur = CreateSlur(edit, Before({0, bar, 0}), After({0, bar, 8}));
        slur.PlaceSlur(edit, row.below);
        // The slur starts two steps away from the head, on its own side: over step 6 at step 8,
        // under step 0 at step -2.
        EXPECT_EQ(slur.GetEndHeight(true), HeightAt(row.firstStep + (row.below ? -2 : 2))) << bar;
        EXPECT_EQ(slur.GetPoints()[1].y, row.firstBend) << bar;
        EXPECT_EQ(slur.GetPoints()[2].y, row.secondBend) << bar;
        ++bar;
    }
}

TEST_F(MarksTest, ASlurClearsTheMarksAndTheSlurUnderIt)
{
    for (int i = 0; i < 4; ++i)
        Chord({0, 0, 4 * i}, Quarter, {7}, Down);
    for (const auto kind : {ArticulationKind::Staccato, ArticulationKind::Accent, ArticulationKind::Turn})
        Stem({0, 0, 4}).ApplyArticulationCommand(edit, kind, true);
    const auto place = [&](At first, At last) -> const CSlurChunkData& {
        CSlurChunkData& slur = CreateSlur(edit, Before(first), After(last));
        slur.PlaceSlur(edit, false);
        return slur;
    };
    const auto heightAt = [](const CSlurChunkData& slur, double share) {
        return SlurHeightAt(slur.GetPoints(), slur.GetTotalLength(), slur.GetTotalLength() * share);
    };
    const CSlurChunkData& inner = place({0, 0, 4}, {0, 0, 8});
    EXPECT_GT(heightAt(inner, 0), ExtentOf(Stem({0, 0, 4})).top);
    // The outer slur is placed while the inner one is already there. Both have their middle at
    // place 6, halfway from 0 to 12 and from 4 to 8, so their heights can be compared there.
    EXPECT_GT(heightAt(place({0, 0, 0}, {0, 0, 12}), 0.5), heightAt(inner, 0.5));
}

TEST_F(MarksTest, EachHalfOfASlurOverTheEndOfALineStaysAtItsNotes)
{
    // The first line begins with a leap from step -6 to step 6, while the part in the next line
    // has only steps 5 and 4 under it. The leap must not lift that part away from its notes.
    Beamed({0, 2, 8}, 2, Eighth, {-6, 6, 5, 4});
    Chord({0, 3, 0}, Half, {5}, Down);
    Chord({0, 3, 8}, Half, {4}, Down);
    Part().Relayout();
    CSlurChunkData& slur = CreateSlur(edit, Before({0, 2, 8}), After({0, 3, 8}));
    slur.PlaceSlur(edit, false);
    constexpr double Length = 12000;
    // The false asks for the half at the slur's end. It has to stay under step 10, five steps
    // above the higher of its two notes, at its start, middle and end.
    const std::array<CPoint, 4> half = HalfOfSlur(slur.GetPoints(), false, Length);
    for (const double share : {0.0, 0.5, 1.0})
        EXPECT_LT(SlurHeightAt(half, Length, share * Length), HeightAt(5 + 5)) << share;
}

TEST_F(MarksTest, HalvesOfRecognisedSlursJoinThoseOnTheirSide)
{
    for (const int bar : {0, 1}) {
        Chord({0, bar, 0}, Half, {5}, Down);
        Chord({0, bar, 8}, Half, {6}, Down);
    }
    for (const bool below : {false, true}) {
        const MeasurePosition lineEnd = {&Measure(0, 0), broken_spanner::End};
        CreateSlur(edit, Before({0, 0, 0}), lineEnd).PlaceSlur(edit, below);
    }
    // The second halves are made in the opposite order to the first ones, so joining them by order
    // alone would cross the sides. The one below ends at the first chord of bar 1 and covers 2 + 1
    // = 3 chords, the one above reaches the second and covers 4.
    for (const bool below : {true, false}) {
        const MeasurePosition lineStart = {&Measure(0, 1), broken_spanner::Start};
        CreateSlur(edit, lineStart, After({0, 1, below ? 0 : 8})).PlaceSlur(edit, below);
    }
    JoinBrokenSpanners(edit, Staff(0));

    std::map<bool, int> chords; // by the side
    for (const auto& spanner : Staff(0).GetSpanners()) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        chords[slur.IsBelow()] = slur.CountCoveredChords();
    }
    EXPECT_EQ(Staff(0).GetSpanners().size(), 2U);
    EXPECT_EQ(chords, (std::map<bool, int>{{false, 4}, {true, 3}}));
}

/// Open where its line ends, it goes on in the one that begins with the next line. A crescendo shows itself that it
/// does.
TEST_F(MarksTest, ARecognisedDiminuendoGoesOnOverTheFirstChordOfTheNextLine)
{
    for (const int staff : {0, 1}) {
        for (const int bar : {0, 1})
            for (const int onset : {0, 8})
                Chord({staff, bar, onset}, Half, {5}, Down);
        const int32_t kind = staff == 0 ? CHairpinChunkData::Diminuendo : CHairpinChunkData::Crescendo;
        CLongChunkData::CreateWithUndo(edit, tags::Hairpin, kind, Before({staff, 0, 0}),
                                       {&Measure(staff, 0), broken_spanner::End});
        CLongChunkData::CreateWithUndo(edit, tags::Hairpin, kind, Before({staff, 1, 0}), After({staff, 1, 8}));
        JoinBrokenSpanners(edit, Staff(staff));
        EXPECT_EQ(Staff(staff).GetSpanners().size(), staff == 0 ? 1U : 2U);
        // The joined diminuendo on staff 0 ends in bar 1 - 0 = 1. On staff 1 the first crescendo
        // keeps its end in bar 1 - 1 = 0, and the second stays a spanner of its own.
        EXPECT_EQ(Staff(staff).GetSpanners().front()->GetEndMarker()->GetMeasure(), &Measure(staff, 1 - staff));
    }
}

/// The other half was too short to be read.
TEST_F(MarksTest, ARecognisedSlurOfWhichOneHalfIsKnownEndsAtTheNextNoteBeyondTheLine)
{
    for (const int staff : {0, 1}) {
        for (const int bar : {0, 1})
            for (const int onset : {0, 8})
                Chord({staff, bar, onset}, Half, {5 + bar}, Down);
        // Staff 0 has only the half before the line's end and staff 1 only the one after it. Each
        // half covers the two chords of its bar and gains the nearest one on the other side, which
        // makes 3.
        const bool isFirst = staff == 0;
        CreateSlur(edit, isFirst ? Before({staff, 0, 0}) : MeasurePosition{&Measure(staff, 1), broken_spanner::Start},
                   isFirst ? MeasurePosition{&Measure(staff, 0), broken_spanner::End} : After({staff, 1, 8}))
            .PlaceSlur(edit, false);
        JoinBrokenSpanners(edit, Staff(staff));
        ASSERT_EQ(Staff(staff).GetSpanners().size(), 1U);
        EXPECT_EQ(static_cast<const CSlurChunkData&>(*Staff(staff).GetSpanners().front()).CountCoveredChords(), 3);
    }
}

/// Such as one that goes on in a page that was not read.
TEST_F(MarksTest, ARecognisedArcFromTheLastNoteLeadsToTheLastBarline)
{
    const int bar = int(Staff(0).GetMeasures().size()) - 1;
    Chord({0, bar, 0}, Whole, {5}, Down);
    auto tie = std::make_unique<CTieChunkData>(edit.NextObjectId());
    // The staff takes over the tie and hands back a reference, through which the start note is
    // added. No end note is set, so the arc is open when the halves are joined.
    static_cast<CTieChunkData&>(Staff(0).AddLongChunkData(std::move(tie))).AddNote(*Stem({0, bar, 0}).GetNote(0));
    JoinBrokenSpanners(edit, Staff(0));
    Part().Relayout();
    // Last throws unless the open tie has been turned into a slur. One piece is enough for it, as
    // it does not leave the last bar.
    ASSERT_EQ(Last<CSlurChunkData>().GetPieces().size(), 1U);
    EXPECT_EQ(Last<CSlurChunkData>().GetFirstPiece()->GetExtent().endX, Measure(0, bar).GetSystemWidth());
}

/// On the page it looks like one, with its other end beyond the line.
TEST_F(MarksTest, TheHalfOfARecognisedSlurThatHasASingleNoteIsNoTie)
{
    // A flag that is set means that this half was read as a tie at a single note; otherwise it is
    // a slur open at the line's end. The slurs then cover 2 + 1, 1 + 2 and 1 + 1 chords. In the
    // last case both notes lie on step 6, so a tie is right and no slur is counted.
    struct Case
    {
        bool startsAtLastNote;
        bool endsAtFirstNote;
        int stepOfFirstNote; ///< in the next line
        int chords;          ///< under the slur
    };
    int number = 0;
    for (const Case& expected :
         {Case{false, true, 4, 3}, {true, false, 4, 3}, {true, true, 4, 2}, {true, true, 6, 0}}) {
        SCOPED_TRACE(number);
        const int staff = number % 2;
        // Two cases share a pair of bars, one on each staff: case 3 goes to staff 1 and bar 3 / 2
        // * 2 = 2, with its next line in bar 3.
        const int bar = number / 2 * 2;
        ++number;
        Chord({staff, bar, 0}, Half, {5}, Down);
        Chord({staff, bar, 8}, Half, {6}, Down);
        Chord({staff, bar + 1, 0}, Half, {expected.stepOfFirstNote}, Down);
        Chord({staff, bar + 1, 8}, Half, {5}, Down);
        // The pointer to a member chooses the end that is known: AddNote gives the tie its start,
        // SetEndNote its end. The other end is left open for JoinBrokenSpanners.
        const auto addTie = [&](At at, void (CTieChunkData::*addNote)(CNoteBaseChunk&)) {
            auto tie = std::make_unique<CTieChunkData>(edit.NextObjectId());
            tie->SetProperty(CTieChunkData::Below, 0);
            (static_cast<CTieChunkData&>(Staff(staff).AddLongChunkData(std::move(tie))).*addNote)(*Stem(at).GetNote(0));
        };
        if (expected.startsAtLastNote)
            addTie({staff, bar, 8}, &CTieChunkData::AddNote);
        else
            CreateSlur(edit, Before({staff, bar, 0}), {&Measure(staff, bar), broken_spanner::End})
                .PlaceSlur(edit, false);
        if (expected.endsAtFirstNote)
            addTie({staff, bar + 1, 0}, &CTieChunkData::SetEndNote);
        else
            CreateSlur(edit, {&Measure(staff, bar + 1), broken_spanner::Start}, After({staff, bar + 1, 8}))
                .PlaceSlur(edit, false);
        JoinBrokenSpanners(edit, Staff(staff));

        int chords = 0;
        // A joined slur covers the last note of the first line in each case that expects one, so
        // it is found from that stem. Without a slur the sum stays 0.
        for (const CLongChunkData* slur : Stem({staff, bar, 8}).GetSpanners(tags::Slur))
            chords += static_cast<const CSlurChunkData*>(slur)->CountCoveredChords();
        EXPECT_EQ(chords, expected.chords);
    }
}

/// Behind the line's end, another voice's head stands in the way of its end.
TEST_F(MarksTest, TheHalfOfARecognisedTieThatLooksLikeASlurOverItsNoteIsNone)
{
    for (const int staff : {0, 1}) {
        Chord({staff, 0, 0}, Whole, {6}, Down);
        for (const int onset : {0, 8})
            Chord({staff, 1, onset}, Half, {6}, Down);
        auto tie = std::make_unique<CTieChunkData>(edit.NextObjectId());
        tie->SetProperty(CTieChunkData::Below, 1);
        static_cast<CTieChunkData&>(Staff(staff).AddLongChunkData(std::move(tie)))
            .AddNote(*Stem({staff, 0, 0}).GetNote(0));
        // All heads lie on step 6, so the pitch cannot decide. An arc that ends at the first note
        // of the next line completes the tie, while one that goes on to place 8 makes the whole a
        // slur. Either way a single spanner is left.
        const bool endsAtTiedNote = staff == 0;
        CreateSlur(edit, {&Measure(staff, 1), broken_spanner::Start}, After({staff, 1, endsAtTiedNote ? 0 : 8}))
            .PlaceSlur(edit, true);
        JoinBrokenSpanners(edit, Staff(staff));
        ASSERT_EQ(Staff(staff).GetSpanners().size(), 1U);
        EXPECT_EQ(Staff(staff).GetSpanners().front()->tag, endsAtTiedNote ? tags::Tie : tags::Slur);
    }
}

TEST_F(MarksTest, RecognisedWordsGetLettersThatFitUnderTheirNotes)
{
    constexpr int Distance = 3;
    for (const int number : {0, 1, 2, 3}) {
        Chord({0, 0, Distance * number}, Quarter, {5}, Down);
        Event({0, 0, Distance * number}).SetLyricTextWithUndo(edit, 0, "strength", ' ');
    }
    // The width is measured with the score's current text styles and the distance after a new
    // layout, so a later call shows what FitWordsToNotes has changed.
    const auto widthOfWord = [&] {
        const TextData text("strength", CETextStyleMgr::LyricStyle);
        return CTextDataDrawer(text, score.textStyles, 100).GetMaxLineWidth();
    };
    const auto distance = [&] {
        Part().Relayout();
        const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
        return events[1]->GetLinearX() - events[0]->GetLinearX();
    };
    // Without a word that is too wide beforehand, the check after the fitting would prove nothing.
    ASSERT_GT(widthOfWord(), distance());
    FitWordsToNotes(score);
    EXPECT_LT(widthOfWord(), distance());
}

TEST_F(MarksTest, DraggingAHandleOfASlurIsOneStep)
{
    for (const int bar : {0, 1, 2}) {
        Chord({0, bar, 0}, Half, {5}, Down);
        Chord({0, bar, 8}, Half, {6}, Down);
    }
    CreateSlur(edit, Before({0, 0, 0}), After({0, 0, 8})).PlaceSlur(edit, false);
    const auto slur = [&]() -> CSlurChunkData& { return Last<CSlurChunkData>(); };
    CheckEach({
        {"its end over two barlines",
         [&] {
             Drag(CSlurChunkData::End, {{12000, HeightAt(9)}, {12000, HeightAt(12)}, {12000, HeightAt(14)}});
         },
         [&] {
             EXPECT_EQ(slur().GetPieces().size(), 3U);
             // Covered are both chords of bar 0, both of bar 1 and the first of bar 2, and there
             // is one piece for each of these bars.
             EXPECT_EQ(slur().CountCoveredChords(), 5);
             EXPECT_EQ(slur().GetEndHeight(false), HeightAt(14));
         }},
        {"a control point",
         [&] {
             Drag(CSlurChunkData::FirstControl, {{500, HeightAt(12)}, {400, HeightAt(7) + 100}});
         },
         [&] { EXPECT_EQ(slur().GetPoints()[1], CPoint(1500, 256)); }},
        {"never beyond its end",
         [&] {
             // The x of this control point is counted from the slur's end, so a pull of 5000 to
             // the right stops at 0.
             Drag(CSlurChunkData::SecondControl, {{5000, HeightAt(8)}});
         },
         [&] { EXPECT_EQ(slur().GetPoints()[2], CPoint(0, -256)); }},
        {"switched off", [&] { slur().ChangeSlurProperties(edit, 5, false); },
         [&] { EXPECT_TRUE(slur().IsExtendOff() && slur().GetExtendDuration() == 5); }},
    });
}

TEST_F(MarksTest, TupletsScaleWhatTheyCover)
{
    for (const int place : {0, 2, 4, 6, 8})
        Chord({0, 0, place}, place == 0 || place == 8 ? Quarter : Eighth, {2});
    const CTupletChunkData& inner = CreateTuplet(edit, Before({0, 0, 2}), After({0, 0, 6}));
    CreateTuplet(edit, Before({0, 0, 0}), After({0, 0, 8}));
    const auto outer = [&]() -> CTupletChunkData& { return Last<CTupletChunkData>(); };
    // The eighth lies in both tuplets and is shortened twice: 1/2 * 2/3 * 2/3 makes 2/9 of a
    // quarter.
    EXPECT_EQ(Stem({0, 0, 2}).GetLength(true), QuarterNote / 2 * 2 / 3 * 2 / 3);
    EXPECT_TRUE(inner.TupletElementValue(18) == (CTupletChunkData::WrittenValue{Eighth, 0}));
    EXPECT_TRUE(outer().TupletElementValue(18) == (CTupletChunkData::WrittenValue{Quarter, 0}));
    EXPECT_FALSE(outer().ChangeTupletData(edit, 0, 2, "0"));

    CheckEach({
        {"another ratio", [&] { outer().SetTupletRatioWithText(edit, 9, 8); },
         [&] {
             EXPECT_EQ(outer().GetText(), "9:8");
             // Only the first quarter comes before this event, and it lies in the outer tuplet
             // alone. Hence 8/9 of a quarter, whatever the inner ratio is.
             EXPECT_EQ(Event({0, 0, 2}).GetTime(), QuarterNote * 8 / 9);
         }},
        {"a level bracket moves as a whole",
         [&] {
             // Pulling the end 2000 to the left leaves the last chord outside, so that chord gets
             // its full length back. The start height follows because the bracket was level.
             Drag(CLongChunk::MovesEnd, {{-2000, HeightAt(-8)}});
         },
         [&] {
             EXPECT_EQ(outer().GetStartHeight(), HeightAt(-8));
             EXPECT_EQ(Stem({0, 0, 8}).GetLength(true), QuarterNote);
         }},
    });
}

TEST_F(MarksTest, RecognisedTupletsAndTrillsAreFittedToTheirNotes)
{
    // Three beams: five stems, two, and three.
    Beamed({0, 0, 0}, 1, Sixteenth, {1, 2, 3, 2, 1});
    Beamed({0, 0, 6}, 1, Sixteenth, {1, 2});
    Beamed({0, 0, 9}, 1, Sixteenth, {1, 2, 3});
    // The numbers are places. With the text 3, places 1 to 3 hold three stems and stay; with 5 the
    // tuplet grows to the five stems of its beam. From 4 to 6 it touches two beams and settles on
    // the second. With 2, from 6 to 9, it lets go of the stem at 9.
    const struct
    {
        const char* name;
        int first;
        int last;
        const char* text;
        int fittedFirst;
        int fittedLast;
    } cases[] = {
        {"a triplet stays", 1, 3, "3", 1, 3},
        {"another one takes its whole beam", 1, 3, "5", 0, 4},
        {"it takes a beam of two", 4, 6, "3", 6, 7},
        {"it lets go of a longer one", 6, 9, "2", 6, 7},
    };
    for (const auto& row : cases) {
        CTupletChunkData& tuplet = CreateTuplet(edit, Before({0, 0, row.first}), After({0, 0, row.last}));
        // The ratio is 3:2 in each row, so only the text and the reach tell the rows apart.
        tuplet.ChangeTupletData(edit, 3, 2, row.text);
        Staff(0).RefreshTrillsAndTuplets(edit);
        EXPECT_EQ(tuplet.GetCovered().front(), &Stem({0, 0, row.fittedFirst})) << row.name;
        EXPECT_EQ(tuplet.GetCovered().back(), &Stem({0, 0, row.fittedLast})) << row.name;
        tuplet.DeleteWithUndo(edit);
    }

    const auto trill = [&]() -> CTrillChunkData& { return Last<CTrillChunkData>(); };
    // This trill opens behind the stem at 6 and runs on to the one at 11, so it has several stems
    // under it and must not shrink to one.
    CLongChunkData::CreateWithUndo(edit, tags::Trill, 0, After({0, 0, 6}), After({0, 0, 11}));
    Staff(0).RefreshTrillsAndTuplets(edit);
    EXPECT_GT(trill().GetCovered().size(), 1U) << "a wavy line stays as long as it is";
    trill().DeleteWithUndo(edit);
    // Start and end are the same spot behind the stem at 6, so the trill has no length until the
    // refresh snaps it to that stem.
    CLongChunkData::CreateWithUndo(edit, tags::Trill, 0, After({0, 0, 6}), After({0, 0, 6}));
    // Of the speed 0x43 only the 3 in its low bits is read back.
    CheckEach({
        {"snap", [&] { Staff(0).RefreshTrillsAndTuplets(edit); },
         [&] {
             EXPECT_EQ(trill().GetCovered(), std::vector<CDurationChunk*>{&Stem({0, 0, 6})});
         }},
        {"speed", [&] { trill().ChangeTrillSpeed(edit, 0x43); }, [&] { EXPECT_EQ(trill().GetSpeed(), 3); }},
        {"accidental", [&] { trill().ChangeTrillAccidental(edit, CNoteChunk::Sharp); }},
    });
}

TEST(ArticulationsTest, OrnamentsReplaceEachOtherAndEachSideGoesAlone)
{
    StemArticulations marks = StemArticulations().With(ArticulationKind::Turn, true);
    marks.upperAccidental = CNoteChunk::Flat;
    // The mordent drives out the turn although one goes below and the other stood above, and the
    // turn's accidental goes with it.
    marks = marks.With(ArticulationKind::Mordent, false).With(ArticulationKind::Sforzando, false);
    marks = marks.With(ArticulationKind::DownBow, false).With(ArticulationKind::Tremolo3, false);
    EXPECT_TRUE(marks.turn == 0 && marks.upperAccidental == 0 && marks.tremoloStrokes == 3);
    // The mordent was put below, so it outlasts the removal of the upper side. WithoutSide returns
    // a copy, so the next check starts from the full set of marks again.
    EXPECT_TRUE(!marks.WithoutSide(true).HasMarkAbove() && marks.WithoutSide(true).mordent == 1);
    EXPECT_TRUE(!marks.WithoutSide(false).HasMarkBelow() && marks.WithoutSide(false).bowing == -1);
}

TEST_F(MarksTest, VersesComeAndGo)
{
    Chord({0, 0, 0}, Whole, {2});
    const auto event = [&]() -> CVerticalEventChunk& { return Event({0, 0, 0}); };
    Part().Paginate(false);
    const auto line = [&]() -> StaffLine& { return *Part().FindSystemLineOfBar(Bar(0))->FirstStaff(); };
    // Each verse is followed by a bar, so "||c|" stands for two empty verses and a third with c.
    // The text is captured by value, because the returned function outlives the parameter of this
    // call.
    const auto reads = [&](const char* wanted) {
        return [&, wanted] {
            QString verses;
            for (const LyricSyllable& syllable : event().GetLyrics())
                verses += syllable.text.ToQString() + QLatin1Char('|');
            EXPECT_EQ(verses.toStdString(), wanted);
        };
    };
    // The steps build on each other. Writing verse 2 first makes verses 0 and 1 as empty ones, and
    // inserting at 0 pushes the others down by one. Once c is deleted nothing is left, as empty
    // verses at the end are not kept.
    CheckInTurn({
        {"the third verse", [&] { event().SetLyricTextWithUndo(edit, 2, "c", ' '); }, reads("||c|")},
        {"the first", [&] { event().SetLyricTextWithUndo(edit, 0, "a", '-'); }, reads("a||c|")},
        {"insert one", [&] { line().InsertLyricLineWithUndo(edit, 0); }, reads("|a||c|")},
        {"delete one", [&] { line().DeleteLyricLineWithUndo(edit, 1); }, reads("||c|")},
        {"delete the last", [&] { event().DeleteLyricLine(edit, 2); }, reads("")},
    });
    EXPECT_FALSE(event().SetLyricTextWithUndo(edit, CVerticalEventChunk::MostVerses, "x", ' '));
    // The verses are numbered from 0 to MostVerses - 1. With the last one filled there is no room
    // to push the verses down, so the insertion that follows is refused; it relies on this line.
    EXPECT_TRUE(event().SetLyricTextWithUndo(edit, CVerticalEventChunk::MostVerses - 1, "x", ' '));
    EXPECT_FALSE(event().InsertLyricLine(edit, 0));
}
