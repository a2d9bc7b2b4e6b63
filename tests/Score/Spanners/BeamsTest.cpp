// Beams: their pieces, their edits, and what they do to their stems.

#include "Score/BeamGroups.h"
#include "Score/Chunks/Spanners/BeamChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ProgramSettings.h"

#include <cstdlib>
#include <map>
#include <string>
#include <vector>

namespace vx {

namespace {

using namespace duration;

// Builds on the chord fixture, where a place is given as staff, bar and place within the bar. The
// helpers turn a beam into short strings, so that a failed comparison shows the whole state at
// once.
class BeamsTest : public ChordFixture
{
protected:
    // Finds the beam through one of its stems at each call. The stem must have a beam, and after a
    // split or a deletion another stem may be needed to reach it.
    CBeamChunkData& Beam(At at) { return *Stem(at).GetBeam(); }

    /// Returns a letter for each stem of the beam.
    std::string ListDirections(At at)
    {
        std::string directions;
        for (const CDurationChunk* stem : Beam(at).GetStems())
            directions += stem->IsStemDown() ? 'd' : 'u';
        return directions;
    }

    /// Returns for each segment its number of beams, then '=' when it is a hook and '-' when it is longer.
    static std::string ListSegments(const CLongChunk& piece)
    {
        // A hook gets exactly this width, which is how it is told from a segment between two
        // stems.
        constexpr int32_t Hook = 100;
        std::string text;
        for (const auto& segment : static_cast<const CBeamChunk&>(piece).GetSegments(0, 19000, Hook))
            text += std::to_string(segment.levels) + (segment.to - segment.from == Hook ? '=' : '-');
        return text;
    }

    QImage Picture()
    {
        // The page lines are refreshed before printing, so that the picture shows what the last
        // edit left.
        score.RefreshPageLines();
        return PagePrinter(score, 100).Render(0);
    }
};

TEST(BeamGrid, LeavesNoSingleNoteAtTheEndOfABar)
{
    const struct
    {
        int32_t numerator;
        int32_t denominator;
        const char* groups;
    } cases[] = {{4, 4, "1111"}, {6, 8, "33"},    {5, 8, "32"},   {7, 8, "322"},
                 {8, 8, "2222"}, {10, 8, "3322"}, {7, 16, "223"}, {5, 16, "23"}};
    for (const auto& metre : cases) {
        const BeamGrid grid = GetBeamGrid(metre.numerator, metre.denominator);
        // The map sorts by group, so the digits follow the order in the bar. In 7/8, three beats
        // fall into the first group and two into each of the others, giving "322".
        std::map<int32_t, int> sizes;
        for (int32_t beat = 0; beat < metre.numerator; ++beat)
            ++sizes[grid.GroupAt(beat * (WholeNote / metre.denominator))];
        std::string groups;
        for (const auto& [group, size] : sizes)
            groups += std::to_string(size);
        EXPECT_EQ(groups, metre.groups) << metre.numerator << '/' << metre.denominator;
    }
}

TEST_F(BeamsTest, PaperShowsNoSelection)
{
    Chord({0, 0, 0}, duration::Quarter, {4});
    // Printing in colour gives a selection the chance to show; in plain black the comparison would
    // prove less.
    ProgramSettings().SetPageBool(app_setting::PrintColours, true);
    const QImage before = Picture();
    Measure(0, 0).SelectMeasure();
    Measure(0, 0).CollectVerticalEvents().front()->CollectStems().front()->Select();
    EXPECT_EQ(Picture(), before);
    // Settings belong to the program and outlast the test. The comparison above is an EXPECT, so
    // this line is reached even when it fails.
    ProgramSettings().SetPageBool(app_setting::PrintColours, false);
}

TEST_F(BeamsTest, FlippingTwiceGivesTheFirstPicture)
{
    for (const int direction : {Up, Down}) {
        // Each direction has a staff of its own, so the beam of the first round stays untouched in
        // the second. The picture to compare with is taken after both are written.
        const At first = {direction == Up ? 0 : 1, 0, 0};
        Beamed(first, 2, Eighth, {2, 6, 3, 5}, direction);
        const std::string directions = ListDirections(first);
        const QImage picture = Picture();
        for (const bool fitAnew : {false, true}) {
            SCOPED_TRACE(directions + (fitAnew ? ", fitted anew" : ""));
            for (const bool back : {false, true}) {
                Stem(first).FlipStem(edit);
                if (fitAnew)
                    Beam(first).FitToStems(edit);
                // A beam that began upwards points down after the first flip (back is false) and
                // up after the second; one that began downwards does the reverse.
                EXPECT_EQ(ListDirections(first), (direction == Up) == back ? "uuuu" : "dddd");
                // This asks for a difference after one flip as well as for equality after two, so
                // a flip that changed nothing would fail.
                EXPECT_EQ(Picture() == picture, back);
            }
        }
    }
}

TEST_F(BeamsTest, ABeamThatTurnsIsNoSteeperThanItsNotes)
{
    Beamed({0, 0, 0}, 2, Eighth, {0, 2, 4, 7});
    for (const char* directions : {"dddd", "uuuu"}) {
        Stem({0, 0, 0}).FlipStem(edit);
        EXPECT_EQ(ListDirections({0, 0, 0}), directions);
        const CBeamChunkData& beam = Beam({0, 0, 0});
        // The notes span seven steps, from 0 to 7, and the beam may rise or fall by no more than
        // that. Taking the absolute value covers both slopes.
        EXPECT_LE(std::abs(beam.GetEndPitch() - beam.GetStartPitch()), 7 * HeightOfStep);
    }
}

TEST_F(BeamsTest, ABeamFromAPageLeavesItsSlopeBehindWhenItTurns)
{
    // A rising beam over the first notes of a broken chord, as engravers set it: its first stem is the longest.
    Beamed({0, 0, 0}, 2, Sixteenth, {0, 2, 7}, Up);
    // Note plus stem gives the height of each end: 0 + 13, 2 + 12 and 7 + 8 are 13, 14 and 15, a
    // straight line that rises one step per note.
    for (const auto& [place, steps] : {std::pair(0, 13), {2, 12}, {4, 8}})
        Stem({0, 0, place}).ChangeStemHeight(edit, steps * HeightOfStep);
    CBeamChunkData& beam = Beam({0, 0, 0});
    // Fits the beam to the stems as set by hand, before the turn, so that there is a slope of its
    // own which could wrongly be carried to the other side.
    beam.FitToStems(edit);
    Stem({0, 0, 0}).FlipStem(edit);
    beam.FitToStems(edit);
    EXPECT_EQ(ListDirections({0, 0, 0}), "ddd");
    // The lowest note is at step 0, so the lower end of the beam may hang at most seven steps
    // beneath it.
    EXPECT_GE(std::min(beam.GetStartPitch(), beam.GetEndPitch()), HeightAt(-7));
}

TEST_F(BeamsTest, StemsEndOnTheLineBetweenItsHeights)
{
    Beamed({0, 0, 0}, 2, Eighth, {2, 0, 4});
    Beam({0, 0, 0}).SetStartPitchWithUndo(edit, HeightAt(10));
    Beam({0, 0, 0}).SetEndPitchWithUndo(edit, HeightAt(14));
    EXPECT_EQ(Stem({0, 0, 0}).GetTop(), HeightAt(10));
    // The middle stem stands halfway between the outer ones, so its top belongs halfway between 10
    // and 14. The tolerance is for rounding; the outer stems take the heights exactly.
    EXPECT_NEAR(Stem({0, 0, 2}).GetTop(), HeightAt(12), 2);
    EXPECT_EQ(Stem({0, 0, 4}).GetTop(), HeightAt(14));
}

TEST_F(BeamsTest, ShorterNotesGetMoreBeamsOrHooks)
{
    Beamed({0, 0, 10}, 1, Sixteenth, {2, 2, 2, 2});
    Chord({0, 1, 0}, Sixteenth, {2}).JoinBeamPrevious(edit);
    // Lengthening the second of the sixteenths breaks the second beam around it, which leaves the
    // first note with a hook.
    Stem({0, 0, 11}).SetDurationCodeWithUndo(edit, Eighth);
    const CBeamChunkData& beam = Beam({0, 0, 10});
    ASSERT_EQ(beam.GetPieces().size(), 2U);
    // Read by gaps: one beam from the first note to the second with a hook of level 2, one beam to
    // the third, two to the fourth, and two on to the barline, where the other piece takes over.
    EXPECT_EQ(ListSegments(*beam.GetFirstPiece()), "1-2=1-2-2-");
    EXPECT_EQ(ListSegments(*beam.GetLastPiece()), "2-");
}

TEST_F(BeamsTest, ABeamOutlivesItsHiddenFirstNote)
{
    Beamed({0, 0, 0}, 2, Eighth, {2, 2, 2});
    const CBeamChunkData& beam = Beam({0, 0, 0});
    Stem({0, 0, 0}).HideWithUndo(edit, true);
    // The beam is reached through a reference taken earlier, and it must stay visible while two of
    // its notes do. One segment is left, between the second and the third.
    EXPECT_FALSE(beam.IsHidden());
    EXPECT_EQ(ListSegments(*beam.GetFirstPiece()), "1-");
    Chord({0, 0, 0}, Quarter, {2}, Down);
    EXPECT_EQ(ListSegments(*beam.GetFirstPiece()), "1-1-") << "another voice shows its head";
}

TEST_F(BeamsTest, EditsOfBeamedNotesAreUndoneWithTheHeights)
{
    Beamed({0, 0, 8}, 2, Eighth, {2, 6, 3, 5});
    Beam({0, 0, 8}).SetEndPitchWithUndo(edit, HeightAt(15) + 17); // No fitting would give this height.
    // The returned check runs after this call has ended, so it copies the place and the count.
    const auto expectStems = [this](At at, size_t count) {
        return [this, at, count] { EXPECT_EQ(Beam(at).GetStems().size(), count); };
    };
    // The edits build on one another. The chord over the barline makes five stems; the head added
    // at place 10 is the one deleted later; and the chord moved from place 12 to 13 is looked for
    // at 13 from then on.
    const std::vector<EditCase> edits = {
        {"insert over the barline",
         [&] {
             Chord({0, 1, 0}, Eighth, {9}).JoinBeamPrevious(edit);
         },
         expectStems({0, 0, 8}, 5)},
        {"add a head",
         [&] {
             InsertNote(edit, Stem({0, 0, 10}), NotePositionAt(13));
         }},
        {"move sideways",
         [&] {
             Event({0, 0, 12}).SetPositionWithUndo(edit, PositionOf({0, 0, 13}));
         }},
        {"transpose",
         [&] {
             Stem({0, 0, 8}).TransposeWithUndo(edit, 9);
         }},
        {"flip",
         [&] {
             Stem({0, 0, 8}).FlipStem(edit);
         }},
        {"split",
         [&] {
             // Two stems stay in front, at places 8 and 10, and three go with the second beam,
             // which is therefore reached through the next bar.
             Beam({0, 0, 8}).SplitAfterWithUndo(edit, Stem({0, 0, 10}));
         },
         expectStems({0, 1, 0}, 3)},
        {"merge",
         [&] {
             Beam({0, 0, 8}).MergeWithUndo(edit, Beam({0, 1, 0}));
         },
         expectStems({0, 1, 0}, 5)},
        {"delete a head",
         [&] {
             Note({0, 0, 10}, 1).DeleteWithUndo(edit);
         }},
        {"delete the first",
         [&] {
             Event({0, 0, 8}).DeleteWithUndo(edit);
         },
         expectStems({0, 1, 0}, 4)},
        {"delete one within",
         [&] {
             Stem({0, 0, 13}).DeleteWithUndo(edit);
         },
         expectStems({0, 1, 0}, 3)},
        {"delete the next bar", [&] { Bar(1).DeleteWithUndo(edit); },
         [&] {
             // Place 8 was deleted above, so the beam is now found through place 10. With the next
             // bar gone it has a single piece.
             EXPECT_EQ(Beam({0, 0, 10}).GetPieces().size(), 1U);
         }},
        {"delete the rest", [&] { Measure(0, 0).DeleteChunksByTag(edit, tags::VerticalEvent); },
         [&] { EXPECT_TRUE(Staff(0).GetSpanners().empty()); }},
    };
    const QImage picture = Picture();
    CheckInTurn(edits);
    // After the chain all is undone, and the picture must be the first one again, including the
    // end height that no fitting would restore.
    EXPECT_TRUE(Picture() == picture);
}

} // namespace

} // namespace vx
