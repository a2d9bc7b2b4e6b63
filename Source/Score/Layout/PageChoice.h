#pragma once

#include "Score/Layout/LayoutDraft.h"

#include <cstddef>
#include <vector>

/// Decides how new music is spread over its pages: how large its staves are, which bars share a line, and where pages
/// end.
namespace vx {

/// Finds the size of the staves, the lines and the pages with which music looks best that is laid out as a whole. The
/// staves begin as that part of the wanted ones. linesOfFile has the bars that begin a line in the file, if it names
/// them.
void ChoosePages(CEditTransaction& transaction, CPart& part, const LayoutDraft::Terms& terms, WantedStaves wanted,
                 double staffFactor, const std::vector<size_t>& linesOfFile);

/// Where a last page holds a single line, in music whose signs have their heights, the others take its bars in or give
/// it some. Pages must not have been filled yet.
void GiveLastLinesCompany(CEditTransaction& transaction, CPart& part, const SymbolSides& sides,
                          const FormerPages& formerPages);

std::vector<size_t> CountLinesOfPages(const CPart& part);

} // namespace vx
