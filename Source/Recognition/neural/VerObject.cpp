/*
 * Takes the columns from the first and last run, which relies on their order; both ends count, so
 * columns 3 to 5 are 3 wide.
 */
#include "Recognition/neural/VerObject.h"

#include <algorithm>

namespace vx::trevakin {

XYWHRect VerObjectBounds(const VerObject& object)
{
    const int left = object.front().column, right = object.back().column;
    int top = object.front().start, bottom = object.front().end;
    for (const VerticalRun& run : object) {
        top = std::min(top, run.start);
        bottom = std::max(bottom, run.end);
    }
    return {left, top, right - left + 1, bottom - top + 1};
}

} // namespace vx::trevakin
