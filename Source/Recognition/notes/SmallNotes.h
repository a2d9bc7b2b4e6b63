#pragma once

#include "Recognition/notes/SmallHeads.h"

namespace vx {

/// A small filled head with its stem.
struct SmallNote
{
    CRect Box() const { return BoundsOf(stem, head); }

    CRect stem, head;
    double certainty = 0; ///< of the networks, as of CertaintyOfSmallHead
    bool pointsDown = false;
    double size = 0; ///< of its head, in spaces, if it is known from others
};

/// All of a staff whose stems point up, from left to right. Many have been taken for full notes.
std::vector<SmallNote> FindSmallNotes(const StaffLocData& staff, const HeadSizes& sizes);

void GiveCommonSize(std::vector<SmallNote>& notes, const StaveParams& staff);

/// The further heads of its chord, if its stem points up, with the same stem.
std::vector<SmallNote> FindUpperHeads(const SmallNote& lowest, const StaffLocData& staff, const HeadSizes& sizes);

/// Of its stem, from the highest head.
int FreeLength(const SmallNote& note, const StaffLocData& staff, const HeadSizes& sizes);

int PositionOf(const SmallNote& note, const StaveParams& staff);
/// How many lines of a beam join it to the next one.
int BeamLinesBetween(const SmallNote& left, const SmallNote& right, const StaveParams& staff);
int CountFlags(const SmallNote& note, const StaffLocData& staff);
bool HasSlash(const SmallNote& note, const StaveParams& staff); ///< if its stem points up

/// The foot of one looks like a small head.
bool IsQuarterRest(const CRect& box, const StaffLocData& staff);

struct SpottedAccidental;
/// Without a code when it has none.
SpottedAccidental FindSmallAccidental(const SmallNote& note, const StaffLocData& staff);

} // namespace vx
