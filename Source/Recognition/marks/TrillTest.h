#pragma once

#include "Recognition/page/RectGeometry.h"

namespace vx {

class CLocMgrSet;
struct StaveParams;

/// Tells whether a glyph above a staff is the letters tr. It looks at the page that the set shows.
class TrillTest
{
public:
    explicit TrillTest(const CLocMgrSet& set) : set(set) {}

    /// The box of both letters; empty for anything else.
    XYWHRect Run(const XYWHRect& candidate) const;
    /// With the wavy line that begins at the letters, if there is one.
    CRect WithWave(const XYWHRect& trill) const;
    /// The same for letters that were read as a word, to which a tie behind them may seem to belong.
    CRect WithoutNeighbours(const CRect& word, int space) const;

private:
    /// Where the letters touch other signs, they are looked for below a row and before a column.
    struct Borders
    {
        int top, right;
    };

    bool HangsOnSmallNote(const XYWHRect& candidate, int space) const;
    XYWHRect RunWithin(Borders borders, const XYWHRect& candidate, const StaveParams& staff) const;
    XYWHRect PartAboveStaff(XYWHRect candidate) const;
    int BottomOfFinger(const XYWHRect& candidate, int space) const;
    const StaveParams* StaffBelow(const XYWHRect& candidate) const;
    int StartOfWave(const XYWHRect& candidate, int space) const;
    XYWHRect LetterIn(XYWHRect probe, int largest, Borders borders) const;
    XYWHRect FindR(const XYWHRect& t, int space, Borders borders) const;
    bool StandsWithinWord(const XYWHRect& box) const;
    bool HasWeightOfTrill(const XYWHRect& box) const;

    const CLocMgrSet& set;
};

/// The wavy line of a trill may go on in the next line, without letters.
void FindTrillsThatGoOn(CLocMgrSet& set);

} // namespace vx
