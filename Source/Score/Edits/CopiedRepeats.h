#pragma once

namespace vx {

class CEditTransaction;
class CPart;

/// Repeats, endings and jumps lead from one barline to another. A copy of bars keeps those that it holds as a whole:
/// half of one would change how often the music beside a paste is played.
void DropHalfRepeats(CEditTransaction& transaction, CPart& copy, bool hasStartOfPiece);

} // namespace vx
