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
        bool isPassed = false; // by an earlier one that comes to where it has been all the time
        for (auto move = first; move != end; ++move) {
            if (move->to > move->from || (isPassed && move->to == move->from)) {
                move->chunk->SetPositionWithUndo(transaction, move->to);
                isPassed = true;
            }
        }
        end = first;
    }
    for (const ElementMove& move : moves) {
        if (move.to < move.from)
            move.chunk->SetPositionWithUndo(transaction, move.to);
    }
}

} // namespace vx
