#pragma once

#include "Recognition/neural/NetworkImage.h"
#include "Recognition/page/RunLengthImage.h"

#include <cstdint>
#include <vector>

namespace vx {

struct StaffTable;

/// A copy of a page from which the located symbols are erased, so that later passes see only what is left. The page's
/// CLocMgrSet owns one. All rectangles are cut to the page.
class CPageEraser
{
public:
    void Attach(const CRunLengthImage& unerased); ///< not owned, and never changed
    void Detach() { *this = {}; }
    CPageEraser CopyWithoutRuns() const;

    // Erasing takes the staff lines along.
    void EraseRect(const CRect& rect) { Paint(rect, false); }
    /// The band between two columns, both included, with the rows that it covers at each.
    void EraseBand(int x0, Span rows0, int x1, Span rows1);
    void RestoreRect(const CRect& rect);
    void DrawStaffLines(const StaffTable& staves);

    trevakin::Image InkImage() const; ///< as it is now, with a byte for each pixel: 0 for ink, 255 for paper
    void RebuildRuns();
    const CRunLengthImage& Runs() const { return runs; } ///< as of the last RebuildRuns

private:
    void Paint(const CRect& rect, bool ink);

    const CRunLengthImage* page = nullptr;
    int stride = 0;
    std::vector<std::uint8_t> pixels; ///< as a PageBitmapInfo describes them
    CRunLengthImage runs;
};

} // namespace vx
