#pragma once

#include "Recognition/localisation/StaveParams.h"

#include <array>
#include <cstdint>
#include <functional>

namespace vx {

/// The bits of CLocStem::marks.
namespace NoteMark {
enum : std::uint32_t
{
    UpBow = 0x1,
    DownBow = 0x2,
    FermataAbove = 0x4,
    FermataBelow = 0x8,
    AccentAbove = 0x10,
    AccentBelow = 0x20,
    StrongAccentAbove = 0x40,
    StrongAccentBelow = 0x80,
    TenutoAbove = 0x100,
    TenutoBelow = 0x200,
    StaccatoAbove = 0x400,
    StaccatoBelow = 0x800,
    InvertedMordentAbove = 0x1000,
    InvertedMordentBelow = 0x2000,
    MordentAbove = 0x4000,
    MordentBelow = 0x8000,
    Turn = 0x10000, ///< above

    AllBelow = FermataBelow | AccentBelow | StrongAccentBelow | TenutoBelow | StaccatoBelow | InvertedMordentBelow |
               MordentBelow
};
}

/// The rectangles of a note's marks, by the number of their bit.
using MarkRects = std::array<CRect, 17>;
/// The number of the bit of one mark.
constexpr int MarkIndex(std::uint32_t mark) { return mark > 1 ? 1 + MarkIndex(mark >> 1) : 0; }

// Each searches above and below a note, which is the box of its stem and heads. It returns the NoteMark bits of what it
// has found, and sets the rectangles of those.
std::uint32_t FindFermatas(const StaveParams& staff, const CRect& note, MarkRects& rects);
std::uint32_t FindBowingMarks(const StaveParams& staff, const CRect& note, MarkRects& rects);
std::uint32_t FindAccents(const StaveParams& staff, const CRect& note, MarkRects& rects);
std::uint32_t FindStrongAccents(const StaveParams& staff, const CRect& note, MarkRects& rects);
std::uint32_t FindTenutos(const StaveParams& staff, const CRect& note, MarkRects& rects);
using IsDynamicAt = std::function<bool(const CRect&)>; ///< whose letters have no dots, unlike those of a lyric
/// Not for a note with a fermata, whose dot it would take.
std::uint32_t FindStaccato(const StaveParams& staff, const CRect& note, const IsDynamicAt& isDynamicAt,
                           MarkRects& rects);
/// A tenuto with a dot between it and the note, which has these marks so far, but no staccato. It may stand farther
/// from the note than a tenuto alone.
std::uint32_t FindPortatos(const StaveParams& staff, const CRect& note, std::uint32_t marks, MarkRects& rects);

} // namespace vx
