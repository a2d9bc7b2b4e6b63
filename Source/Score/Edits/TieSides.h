#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CStemChunk;

/// The ties of a chord bend away from its other notes. This remembers those that do, and turns them when notes have
/// come or gone. The user may have turned others, which stay.
class TieSides
{
public:
    explicit TieSides(CStemChunk& stem);

    void Renew(CEditTransaction& transaction) const;

private:
    CStemChunk& stem;
    std::vector<int32_t> usual; ///< The ids of the ties.
};

} // namespace vx
