#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace vx {

class CPart;
class CSlurChunkData;

/// Where a line ends under a slur, each half of this has a shape of its own. Remembers these ends before an edit, and
/// finds the slurs that need another shape because lines now end elsewhere. The part must be paginated both times.
class SlursOverLineEnds
{
public:
    explicit SlursOverLineEnds(const CPart& part);
    /// Those that lead to another staff are left out: their shape hangs on more than that.
    std::vector<CSlurChunkData*> FindChanged(const CPart& part) const;

private:
    using Bars = std::vector<int32_t>;  ///< the ids of those that begin a line under the slur
    std::map<int32_t, Bars> formerEnds; ///< by the ids of the slurs
};

} // namespace vx
