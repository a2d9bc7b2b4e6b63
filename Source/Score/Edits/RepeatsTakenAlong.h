#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CSystem;

// What bars take along of repeats, endings and jumps when they are copied or deleted.

/// Repeats, endings and jumps lead from one barline to another. A copy of bars keeps those that it holds as a whole:
/// half of one would change how often the music beside a paste is played.
void DropHalfRepeats(CEditTransaction& transaction, CPart& copy, bool hasStartOfPiece);

/// Before the bars are deleted, which are in their order: jumps don't stay for what is left when their music goes
/// altogether. Where that is only shortened they are handed on.
void DropJumpsOfDeletedMusic(CEditTransaction& transaction, const std::vector<CSystem*>& bars);

/// Before the bars are deleted, which are in their order: when the first endings of a repeated section go as a whole,
/// the others get the next numbers. Of a section with a single pass left, or without the music before its endings,
/// nothing is repeated any more.
void DropEndingsOfDeletedMusic(CEditTransaction& transaction, const std::vector<CSystem*>& bars);

/// Says of each bar whether it closes a repeat that begins in one of the others, without a sign. Where a sign opens the
/// repeat, both signs go with the bars by themselves.
std::vector<bool> FindEndsOfWholeRepeats(const std::vector<CSystem*>& bars);

} // namespace vx
