#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

/// The bars in which all heads are small. Their notes are another player's: they count, unlike grace notes.
class CueBars
{
public:
    explicit CueBars(const CLocMgrSet& page); ///< as its heads are known by now

    double FullInk(const StaffLocData& staff) const; ///< in pixels, of a filled head that is not small
    /// Whether a column of a staff lies in such a bar, or in one without heads.
    bool HasOnlySmallHeads(const StaffLocData& staff, int x) const;
    /// Without a whole note: grace notes may be all that stands beside it.
    bool Hold(const StaffLocData& staff, int x) const;

private:
    struct Bar
    {
        int staff = 0;
        Span columns;
        bool holdsCues = false;
    };

    const Bar* BarAt(const StaffLocData& staff, int x) const; ///< null when it has full heads

    double fullInk = 0; // in square spaces
    std::vector<Bar> bars;
};

/// Finds the heads that are too small for the usual search, and the stems of some.
void FindCueHeads(CLocMgrSet& page);

/// Takes the small rests and whole notes out of what the erased page still holds.
void FindCueRests(CLocMgrSet& page, std::vector<XYWHRect>& unexplained);

} // namespace vx
