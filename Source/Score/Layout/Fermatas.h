#pragma once

#include "Score/Drawing/NoteSymbols.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/NoteExtents.h"

/// A fermata has no height of its own. It stands over the marks of its chord or rest, and gives way to all signs that
/// come before it in SignTable, wherever these have been put.
namespace vx {

/// Returns where the first marks of a chord or a rest stand.
MarkEnds FindStartOfMarks(const CDurationChunk& chunk);

DrawnFermata FindFermata(const CDurationChunk& chunk);

/// For a chord or a rest that has one.
Extent ExtentOfFermata(const CDurationChunk& chunk, SlursAtStaff slurs = SlursAtStaff::Points);

} // namespace vx
