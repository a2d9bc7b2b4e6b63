#pragma once

#include "Recognition/localisation/StaffLocData.h"

#include <optional>

namespace vx {

/// A solid patch beside the end of a stroke, which may be a filled head.
struct HeadPatch
{
    CRect rect;         ///< without the stroke
    double area = 0;    ///< in square spaces; as if it filled its space when lines of the staff were cut off it
    bool isCut = false; ///< that is so
};

/// The one left of the lower end, or right of the upper end.
std::optional<HeadPatch> FindHeadPatch(const CRect& stroke, CLocStem::End end, const StaveParams& staff);

/// Tells small heads from full ones, which are all of one size on a page.
class HeadSizes
{
public:
    explicit HeadSizes(const CLocMgrSet& page); ///< as its heads are known by now

    bool IsSmall(const HeadPatch& head) const;

private:
    double fullAreas[2]{}; // of whole and of cut patches
};

/// Whether both networks see a hollow head of full size. One of them takes many a small filled one for that.
bool IsPlainlyHollow(const CLocNote& head, const StaffLocData& staff);

/// How sure the networks are that it is a filled head, from -1 to 1. They know a small head when they see it as large
/// as others.
double CertaintyOfSmallHead(const HeadPatch& head, const StaffLocData& staff);

} // namespace vx
