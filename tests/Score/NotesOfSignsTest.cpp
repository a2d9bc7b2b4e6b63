#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Layout/ElementMoves.h"
#include "Score/Notes/ChordFixture.h"

namespace vx {
namespace {

using NotesOfSignsTest = ChordFixture;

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
    }
}

} // namespace
} // namespace vx
