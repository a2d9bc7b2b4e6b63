#pragma once

#include "Score/Drawing/ScoreDrawContext.h"

namespace vx {

class CChunk;

/// Whether an element has a height of its own on the page, as texts and dynamics do. All others belong to notes or to
/// the lines of their staff.
bool HasPrintedHeight(const CChunk& chunk);

/// The lines of a staff lie whole pixels apart, and so do its notes, which on the screen adds up to another place than
/// on paper. For as long as this lives, heights are those of an element: one that does not belong to notes stands where
/// it is printed.
class PrintedHeights
{
public:
    PrintedHeights(ScoreDrawContext& context, const CChunk& chunk) : PrintedHeights(context, HasPrintedHeight(chunk)) {}
    PrintedHeights(ScoreDrawContext& context, bool on) : context(context), before(context.UsePrintedHeights(on)) {}
    ~PrintedHeights() { context.UsePrintedHeights(before); }
    PrintedHeights(const PrintedHeights&) = delete;
    PrintedHeights& operator=(const PrintedHeights&) = delete;

private:
    ScoreDrawContext& context;
    const bool before;
};

} // namespace vx
