#pragma once

#include <cstdint>
#include <functional>
#include <utility>

namespace vx {

class CArpeggioChunk;
class CNoteChunk;

/// Which notes an arpeggio reaches, and how far beyond them, so that it can follow them when they move.
class ArpeggioEnds
{
public:
    explicit ArpeggioEnds(const CArpeggioChunk& arpeggio);

    /// Returns its new top and bottom. The function finds a note by the id that it had, and returns null for one that
    /// has gone, whose end stays.
    std::pair<int32_t, int32_t> FindRange(const std::function<const CNoteChunk*(int32_t id)>& findNote) const;
    std::pair<int32_t, int32_t> FindRange(const CArpeggioChunk& arpeggio) const; ///< among the notes that it has now

private:
    struct End
    {
        int32_t position;
        int32_t note; ///< the id of the outermost one that it covers, or 0
        int32_t distance;
    };
    End top;
    End bottom;
};

} // namespace vx
