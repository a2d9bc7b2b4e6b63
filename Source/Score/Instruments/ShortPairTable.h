#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;

/// The sizes of staves in files before version 512. Their staves name one by its index.
struct ShortPairTable
{
    struct Entry
    {
        int16_t first;  ///< Nothing uses it.
        int16_t second; ///< Four times the distance of two lines, in dots of the page.
    };
    std::vector<Entry> entries;
};

void LoadShortPairTable(ShortPairTable& table, CEnfInStream& stream);

} // namespace vx
