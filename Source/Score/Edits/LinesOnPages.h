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

/// Moves staves and lines apart where what stands between them would meet, except on a scan. Each page keeps its lines
/// if it can. It paginates.
void KeepStavesApart(CEditTransaction& transaction, CPart& part);

/// A page break within a movement suits the bars before it. When so many of these go, or get no room on their page,
/// that the break ends one that is less than half full, the music goes on there instead, unless it was as empty before:
///
///     const BreaksBehindFullPages breaks(part);
///     ...                                         // the edit
///     breaks.DropBehindEmptyPages(transaction);
///
/// Other paper and other sizes leave it where the user has set it.
class BreaksBehindFullPages
{
public:
    explicit BreaksBehindFullPages(CPart& part); ///< The part must be paginated.

    void DropBehindEmptyPages(CEditTransaction& transaction) const; ///< It paginates.

private:
    CPart& part;
    std::set<int32_t> others; ///< the ids of bars on both sides of a break behind such a page
};

/// The page breaks of a file suit the pages that it had. Where one of these has run over to another page, and this is
/// less than half full, the music goes on there. It paginates.
void DropBreaksBehindOverflow(CEditTransaction& transaction, CPart& part);
/// Many files say so of each page that was full. The music breaks there by itself, and later edits take all other
/// breaks for those that the user wants. It paginates.
void DropBreaksBehindFullPages(CEditTransaction& transaction, CPart& part);

/// For an edit that has given all lines other distances: each page takes as many of them as fit, and the gaps that had
/// filled it get what is left. It paginates.
void ShareGapsOfPages(CEditTransaction& transaction, CPart& part);

/// A line keeps the gap that it had in the middle of a page. When an edit has brought it to the end of one, that may be
/// too much, and leave this page a third empty or more: then the gaps are shared anew. It paginates.
void FillEmptyPages(CEditTransaction& transaction, CPart& part);

} // namespace vx
