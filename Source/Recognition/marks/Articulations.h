#pragma once

#include "Recognition/notes/LocStem.h"

#include <functional>

namespace vx {

constexpr int MarkReach = 6; // spaces from the staff, or from a note outside it

// Each searches above and below a note, which is the box of its stem and heads. It returns the NoteMark bits of what it
// has found, and sets the rectangles of those.
std::uint32_t FindFermatas(const StaveParams& staff, const CRect& note, MarkRects& rects, int reach = MarkReach);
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
