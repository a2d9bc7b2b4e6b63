#pragma once

#include <cstdint>

/// A more generous spacing than CSystem::Respace, for bars whose widths are still to be chosen: each note gets room by
/// its length, and so do syllables and chord symbols.
namespace vx {

class CEditTransaction;
class CMeasure;
class CSystem;

/// Returns the width that the notes of the bar ask for, without clefs and signatures at its start.
int32_t FindNaturalWidth(CEditTransaction& transaction, CSystem& bar);

/// Spaces the bar for the width that it has in its line. One that is much too narrow is spaced as tightly as can be.
void SpaceNaturally(CEditTransaction& transaction, CSystem& bar);

/// Returns whether syllables of the verse touch each other, or the barlines.
bool HasCrowdedLyrics(const CMeasure& measure, int verse);

} // namespace vx
