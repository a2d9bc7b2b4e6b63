#pragma once

#include "Recognition/notes/StemlessNoteCollector.h"

namespace vx {

/// Finds whole notes in a glyph of the erased page by their shape, and has the network confirm them. One finder serves
/// a page: it learns how wide they are.
class WholeNoteFinder
{
public:
    explicit WholeNoteFinder(const CLocMgrSet& set) : set(set) {}

    StemlessHeads FindInCandidate(CRect candidate, int staff);
    int HeadsLearned() const { return widthCount; } ///< it answers alike until it learns from another one

private:
    bool TestBox(CRect& box, const StaveParams& staff);
    void SearchStack(const CRect& head, const StaveParams& staff);
    void SearchNeighbours(const CRect& head, const StaveParams& staff);

    const CLocMgrSet& set;
    StemlessHeads heads;
    int widthSum = 0;
    int widthCount = 0;
};

} // namespace vx
