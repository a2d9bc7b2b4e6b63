#include "Recognition/builder/RecogSummary.h"

namespace vx {

void RecogSummary::AddSystem(int staves) { Append({1, 0, {staves, 1, 1}, {staves, 1, 1}}); }

void RecogSummary::Append(const RecogSummary& following)
{
    const auto take = [&](Extreme& own, const Extreme& other, bool isBeyond) {
        if (isBeyond)
            own = {other.staves, other.systems, pages + other.firstPage};
        else if (other.staves == own.staves)
            own.systems += other.systems;
    };
    take(largest, following.largest, following.largest.staves > largest.staves);
    take(smallest, following.smallest, following.smallest.staves < smallest.staves);
    systems += following.systems;
    pages += following.pages;
}

} // namespace vx
