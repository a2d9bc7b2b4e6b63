/*
 * Checks that dynamics stay with their notes, and in their order, when a measure is scaled or
 * signs are moved. The first two tests take a NotesOfSigns before the scaling and call its Keep
 * afterwards, then look at what FindEventOfSign or the order of the chunks says. The last one
 * calls MoveInOrder directly, with signs that share a place or come to share one.
 */
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Layout/ElementMoves.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"

namespace vx {
namespace {

using NotesOfSignsTest = ChordFixture;

TEST_F(NotesOfSignsTest, StayTheSameWhenTheHeadsGetAnotherSize)
{
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 4:64 4:65");
    score.RelayoutParts();
    const auto note = [&](size_t index) { return Measure(0, 0).CollectVerticalEvents()[index]; };
    const int32_t head = Measure(0, 0).GetNominalClearance();
    // At 1.4 times the nominal clearance behind its note the P still belongs to it, while the F at
    // 1.7 belongs to none. Multiplying before dividing keeps the fraction in whole numbers.
    InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::P, note(0)->GetPosition() + head * 14 / 10);
    InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::F, note(1)->GetPosition() + head * 17 / 10);
    const auto playedWith = [&](CDynaSymbolChunk::Kind kind) {
        for (const auto& chunk : Measure(0, 0).GetChunks()) {
            if (chunk->tag == tags::Dynamic && static_cast<const CDynaSymbolChunk&>(*chunk).GetKind() == kind)
                return Measure(0, 0).FindEventOfSign(chunk->GetPosition());
        }
        // If the dynamic is gone, the last note is returned, which neither check accepts.
        return note(3);
    };
    const auto resize = [&](int percent) {
        return [&, percent] {
            const NotesOfSigns notes(score);
            Measure(0, 0).ScaleWithUndo(edit, percent);
            notes.Keep(edit, score);
        };
    };
    const auto check = [&] {
        EXPECT_EQ(playedWith(CDynaSymbolChunk::P), note(0));
        EXPECT_EQ(playedWith(CDynaSymbolChunk::F), nullptr) << "It stands between two notes.";
    };
    check();
    CheckEach({{"smaller", resize(60), check}, {"larger", resize(130), check}});
}

/// Smaller heads lose the second one first, which then comes nearer.
TEST_F(NotesOfSignsTest, OfTwoSignsAtOneNoteTheLastOneStaysTheLast)
{
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 4:64 4:65");
    score.RelayoutParts();
    CMeasure& measure = Measure(0, 0);
    const CVerticalEventChunk& note = *measure.CollectVerticalEvents()[1];
    int32_t last = note.GetPosition(); // at which a sign still is at the note
    while (measure.FindEventOfSign(last + 1) == &note)
        ++last;
    constexpr int32_t Apart = 30;
    // Both signs have to be at the note before the scaling, so the second one, 30 behind the
    // first, may reach the last such position but not pass it.
    for (int32_t distance = Apart; note.GetPosition() + distance + Apart <= last; distance += Apart) {
        const EditLevel step(edit, undo::Properties);
        const auto& first = InsertDynamic(edit, measure, CDynaSymbolChunk::F, note.GetPosition() + distance);
        const auto& second = InsertDynamic(edit, measure, CDynaSymbolChunk::P, note.GetPosition() + distance + Apart);
        const NotesOfSigns notes(score);
        measure.ScaleWithUndo(edit, 60);
        notes.Keep(edit, score);
        EXPECT_LT(measure.GetIndexOf(first), measure.GetIndexOf(second)) << distance;
        // Takes back both signs and the scaling, so each distance starts from the same measure.
        edit.CancelOperation();
    }
}

/// Of two dynamics at one note the last one tells how loud it is.
TEST_F(NotesOfSignsTest, ComeToTheSamePlaceInTheirOrder)
{
    CMeasure& measure = Measure(0, 0);
    for (const auto kind : {CDynaSymbolChunk::P, CDynaSymbolChunk::F})
        InsertDynamic(edit, measure, kind, 9000);
    for (const int32_t to : {12000, 3000}) {
        std::vector<ElementMove> moves;
        for (const auto& chunk : measure.GetChunks()) {
            if (chunk->tag == tags::Dynamic)
                moves.push_back({chunk.get(), chunk->GetPosition(), to});
        }
        ASSERT_EQ(moves.size(), 2u);
        MoveInOrder(edit, moves);
        EXPECT_LT(measure.GetIndexOf(*moves[0].chunk), measure.GetIndexOf(*moves[1].chunk)) << to;
        // Now the first sign is 5 before the goal and the second already on it. The first one must
        // come to the same place and still stay in front, so it may not simply be put behind what
        // stands there.
        moves[0].chunk->SetPosition(to - 5);
        MoveInOrder(edit, {{moves[0].chunk, to - 5, to}, {moves[1].chunk, to, to}});
        EXPECT_LT(measure.GetIndexOf(*moves[0].chunk), measure.GetIndexOf(*moves[1].chunk)) << "already there";
    }
}

} // namespace
} // namespace vx
