#pragma once

#include <cstddef>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class StaffObstacles;
class SystemLine;

/// Brings the lines of a part nearer to each other where what is high in one does not meet what is low in the other, so
/// that more of them go on a page. They stay clearly farther apart than their staves. The one that will open a page
/// keeps its full height. Where the pages are to hold certain numbers of lines, as after an edit, these may come nearer
/// to each other than the program would choose.
void CloseUpLinesOfPages(const CPart& part, const std::vector<SystemLine*>& lines,
                         const std::vector<StaffObstacles>& obstacles, const std::vector<size_t>& wantedLineCounts);

/// For an edit that gives a part narrower spaces: moves its staves and its lines apart where one's notes and signs
/// would stand on those of the next. The part must be paginated, and is again.
void MoveApart(CEditTransaction& transaction, CPart& part);

} // namespace vx
