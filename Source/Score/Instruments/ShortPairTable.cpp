/*
 * Reads pairs of 16-bit numbers from a document. The table is emptied first and stays so if the
 * count is not positive or exceeds what the stream can hold.
 */
#include "Score/Instruments/ShortPairTable.h"

#include "Framework/IO/EnfInStream.h"

namespace vx {

void LoadShortPairTable(ShortPairTable& table, CEnfInStream& stream)
{
    table.entries.clear();
    const int16_t count = stream.Read<int16_t>();
    if (count <= 0 || !stream.CanHold(count, 2 * sizeof(int16_t)))
        return;
    table.entries.resize(count);
    for (ShortPairTable::Entry& entry : table.entries) {
        entry.first = stream.Read<int16_t>();
        entry.second = stream.Read<int16_t>();
    }
}

} // namespace vx
