#include "Score/Layout/ElementMoves.h"

#include "Score/Chunks/MeasureChunk.h"

#include <iterator>

namespace vx {

void MoveInOrder(CEditTransaction& transaction, const std::vector<ElementMove>& moves)
{
    // The last ones go right first. Each comes behind what stands at its new position.
    for (auto end = moves.end(); end != moves.begin();) {
        auto first = std::prev(end);
        while (first != moves.begin() && std::prev(first)->to == first->to)
            --first;
        for (auto move = first; move != end; ++move) {
            if (move->to > move->from)
                move->chunk->SetPositionWithUndo(transaction, move->to);
        }
        end = first;
    }
    for (const ElementMove& move : moves) {
        if (move.to < move.from)
            move.chunk->SetPositionWithUndo(transaction, move.to);
    }
}

} // namespace vx
