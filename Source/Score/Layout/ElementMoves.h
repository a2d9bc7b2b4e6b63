#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasureChunk;

struct ElementMove
{
    CMeasureChunk* chunk;
    int32_t from;
    int32_t to;
};

/// The elements of one measure, listed as they stand there. None passes another on its way, and those that come to the
/// same position keep their order, too: of two dynamics at a note the last one tells how loud it is.
void MoveInOrder(CEditTransaction& transaction, const std::vector<ElementMove>& moves);

} // namespace vx
