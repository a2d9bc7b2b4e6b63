#pragma once

#include <cstdint>

/// The end of a line announces a clef, a key or a metre with which the next line begins.
namespace vx {

class CClefChunk;
class CKeySignatureChunk;
class CMeasure;
class CSystem;
class CTimeSignatureChunk;

// Each returns what the next bar has, when a line that ends with this one announces it, and else null.
CClefChunk* FindAnnouncedClef(const CMeasure& lastMeasure);
CKeySignatureChunk* FindAnnouncedKey(const CMeasure& lastMeasure);
CTimeSignatureChunk* FindAnnouncedMetre(const CSystem& lastBar);

/// Returns what the clef takes before the last barline, or 0 when there is none.
int32_t RoomOfAnnouncedClef(const CMeasure& lastMeasure, int32_t staffSpace);

/// Returns how far behind the last barline the key and the metre stand.
constexpr int32_t GapBeforeAnnouncement(int32_t staffSpace, bool hasKey)
{
    return hasKey ? staffSpace : staffSpace / 2;
}

} // namespace vx
