#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;

/// Full pages have no room to spare: what makes a single line a little higher would send the last one to the next page,
/// and all that follow. Where the gaps between the lines can take it they do, and each page keeps its lines:
///
///     const LinesOnPages lines(part);    // looks which lines each page has
///     ...                                // the edit, which keeps all bars in their lines
///     lines.Keep(transaction);
class LinesOnPages
{
public:
    explicit LinesOnPages(CPart& part); ///< The part must be paginated.

    void Keep(CEditTransaction& transaction) const; ///< It paginates.

private:
    bool KeepOnPage(CEditTransaction& transaction, size_t page, size_t firstLine) const;

    CPart& part;
    std::vector<size_t> lineCounts; ///< of the pages
};

/// A page break within a movement suits the bars before it. When so many of these go that less than half of their page
/// is left, the music goes on there instead, unless it was as empty before:
///
///     const BreaksBehindFullPages breaks(part);
///     ...                                         // the edit, which takes bars
///     breaks.DropBehindEmptyPages(transaction);
class BreaksBehindFullPages
{
public:
    explicit BreaksBehindFullPages(CPart& part); ///< The part must be paginated.

    void DropBehindEmptyPages(CEditTransaction& transaction) const; ///< It paginates.

private:
    CPart& part;
    std::set<int32_t> others; ///< the ids of bars on both sides of a break on the upper half of a page
};

/// For an edit that has given all lines other distances: each page takes as many of them as fit, and the gaps that had
/// filled it get what is left. It paginates.
void ShareGapsOfPages(CEditTransaction& transaction, CPart& part);

} // namespace vx
