#pragma once

#include "Framework/Core/Geometry.h"
#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx {

class CLocMgrSet;
class CRunLengthImage;

/// The upright end of a pedal line or of another bracket looks like a 1 or a 3. There, a long thin line leads away to
/// one side, as that of a tuplet also up or down; a staff line runs on, and a slur only passes.
bool IsHookOfBracket(const CRunLengthImage& image, const XYWHRect& box, int space);

/// The small digits that stand alone on a page: fingerings, or the numbers of tuplets. The page's CLocMgrSet owns it.
class SingleDigitList
{
public:
    struct Digit
    {
        XYWHRect box;
        int value = 0;
    };

    explicit SingleDigitList(const CLocMgrSet& set) : set(set) {}

    bool TryAdd(XYWHRect box, int staff); ///< when it has the size of one and the network reads it
    /// Those that are no glyphs of their own. What the network takes for scraps goes, unless it is among the sure ones.
    void FindAtNotes(const std::vector<XYWHRect>& sure = {});
    /// For one whose shape tells its value. It takes the place of what was read there. The row is that of all digits
    /// beside it.
    bool TakeKnown(const XYWHRect& box, int value, int staff, const CRect& row);
    void DropAt(const CRect& sign);      ///< of which they were parts
    void DropLowerThan(double height);   ///< scraps, where all others have one size
    int Read(const XYWHRect& box) const; ///< only asks the network, which knows 0 to 5; -1 for anything else
    static XYWHRect SquareAround(const XYWHRect& box); ///< what the network sees
    const std::vector<Digit>& Digits() const { return digits; }
    void Clear() { digits.clear(); }

private:
    bool MayStandAt(const XYWHRect& box, int staff) const;
    bool IsNumberOfVerse(const XYWHRect& box) const;
    bool LiesInKnownWord(const XYWHRect& box) const;
    bool CoveredByText(const XYWHRect& box) const;
    bool SharesColumnWithSignature(const XYWHRect& box, int staff) const;

    const CLocMgrSet& set;
    std::vector<Digit> digits;
};

} // namespace vx
