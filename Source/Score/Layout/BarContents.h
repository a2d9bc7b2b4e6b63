#pragma once

#include "Score/Files/RecordTags.h"
#include "Score/Layout/NoteExtents.h"

#include <functional>
#include <vector>

namespace vx {

/// Something that stands at a staff in one bar, from one position to another.
struct AtStaff
{
    RecordTag tag; ///< that of the vertical events for a chord or a rest
    int32_t from;
    int32_t to;
    Extent extent;
};

enum class SlursAtStaff
{
    Points, ///< many of each
    Wholes  ///< For a line that is being made: its slurs cannot be drawn yet.
};

/// Calls the function with all of these kinds that a staff shows in a bar, as they stand now: for whatever has to keep
/// clear of them. What belongs to another staff is left out.
void ForEachAtStaff(const CMeasure& measure, const std::vector<RecordTag>& kinds,
                    const std::function<void(const AtStaff&)>& function, SlursAtStaff slurs = SlursAtStaff::Points);

/// Returns the chords and slurs, and the kinds of signs that come before this one in SignTable.
std::vector<RecordTag> KindsInside(RecordTag kind);
std::vector<RecordTag> KindsOutside(RecordTag kind); ///< those that come after it

} // namespace vx
