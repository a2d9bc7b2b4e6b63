#pragma once

#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx {

class CLocMgrSet;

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
    void FindAtNotes();                   ///< those that are no glyphs of their own
    int Read(const XYWHRect& box) const;  ///< only asks the network, which knows 0 to 5; -1 for anything else
    static XYWHRect SquareAround(const XYWHRect& box); ///< what the network sees
    const std::vector<Digit>& Digits() const { return digits; }
    void Clear() { digits.clear(); }

private:
    bool CoveredByText(const XYWHRect& box) const;
    bool SharesColumnWithSignature(const XYWHRect& box, int staff) const;

    const CLocMgrSet& set;
    std::vector<Digit> digits;
};

} // namespace vx
