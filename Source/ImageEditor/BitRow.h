#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace vx {

// Rows of 1-bit pixels, the leftmost in the highest bit.

inline bool GetBit(const uint8_t* row, int x) { return (row[x / 8] & 0x80 >> x % 8) != 0; }

/// How many of the bits from first to end - 1 are set.
inline int CountBits(const uint8_t* row, int first, int end)
{
    if (first >= end)
        return 0;
    int byte = first / 8;
    const int lastByte = (end - 1) / 8;
    const int firstMask = 0xFF >> first % 8, lastMask = 0xFF00 >> ((end - 1) % 8 + 1);
    if (byte == lastByte)
        return __builtin_popcount(row[byte] & firstMask & lastMask);
    int count = __builtin_popcount(row[byte] & firstMask) + __builtin_popcount(row[lastByte] & lastMask);
    for (++byte; byte + 8 <= lastByte; byte += 8) {
        uint64_t eight;
        std::memcpy(&eight, row + byte, 8);
        count += __builtin_popcountll(eight);
    }
    for (; byte < lastByte; ++byte)
        count += __builtin_popcount(row[byte]);
    return count;
}

/// Copies count bits, the first of them bit number first of the source, to the start of a row. What is left of the last
/// byte becomes clear.
inline void CopyBits(uint8_t* destination, const uint8_t* source, int first, int count)
{
    source += first / 8;
    const int shift = first % 8, bytes = (count + 7) / 8, sourceBytes = (shift + count + 7) / 8;
    if (shift == 0) {
        std::memcpy(destination, source, bytes);
    }
    else {
        for (int i = 0; i < bytes; ++i)
            destination[i] = uint8_t(source[i] << shift | (i + 1 < sourceBytes ? source[i + 1] >> (8 - shift) : 0));
    }
    if (count % 8 != 0)
        destination[bytes - 1] &= uint8_t(0xFF00 >> count % 8);
}

/// Sets the bits of a row, from one on, whose counterparts in the source are set, or clear when it is read as a
/// negative.
inline void AddBits(uint8_t* row, int to, const uint8_t* source, int from, int count, bool negative)
{
    for (int taken = 0; count > 0; to += taken, from += taken, count -= taken) {
        taken = std::min(count, 8 - to % 8);
        const int shift = from % 8;
        const int two = source[from / 8] << 8 | (shift + taken > 8 ? source[from / 8 + 1] : 0);
        const int bits = (two >> (8 - shift) ^ (negative ? 0xFF : 0)) & 0xFF00 >> taken & 0xFF;
        row[to / 8] |= uint8_t(bits >> to % 8);
    }
}

} // namespace vx
