#pragma once

#include "Recognition/localisation/StaffLocData.h"

#include <optional>

namespace vx {

// The windows through which the networks look at the middle of a rectangle
XYWHRect SquareAround(const CRect& rect, int side);
inline XYWHRect NetSquare(const CRect& rect, int space) { return SquareAround(rect, 3 * space / 2 * 2); }

/// The head in a slot, if its shape is that of a filled or of a hollow one. A network has the last word, when it
/// is asked: by its shape alone, a piece of a beam is a filled head.
std::optional<CLocNote> FindNoteheadBesideStem(const NoteSlot& slot, const StaffLocData& staff, bool askNetwork);

/// Whether the white that the head encloses is no more than worn print has in filled ones. The hole of a hollow one
/// goes nearly through it.
bool HasOnlyNicks(const CRect& head, const CRunLengthImage& image);

/// Whether a line cuts the hole of a small hollow head in two, which then looks filled: it rises to the right.
bool HasHalvedHole(const CRect& head, const CRunLengthImage& image);

} // namespace vx
