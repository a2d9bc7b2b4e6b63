#pragma once

#include <cstddef>
#include <cstdint>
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

/// For an edit that has given all lines other distances: each page takes as many of them as fit, and the gaps that had
/// filled it get what is left. It paginates.
void ShareGapsOfPages(CEditTransaction& transaction, CPart& part);

} // namespace vx
