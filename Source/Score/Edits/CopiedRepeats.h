#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CSystem;

/// Repeats, endings and jumps lead from one barline to another. A copy of bars keeps those that it holds as a whole:
/// half of one would change how often the music beside a paste is played.
void DropHalfRepeats(CEditTransaction& transaction, CPart& copy, bool hasStartOfPiece);

/// Before the bars are deleted: signs whose music goes altogether don't stay for what is left. Those of a repeat, a
/// Fine or a Da Capo that is only shortened are handed on. The bars are in their order.
void DropSignsOfDeletedMusic(CEditTransaction& transaction, const std::vector<CSystem*>& bars);

} // namespace vx
