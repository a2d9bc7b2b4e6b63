#pragma once

#include "Recognition/marks/Symbol.h"

#include <initializer_list>

namespace vx {

/// Finds out which dynamic or pedal mark a glyph between the staves is, and gives it to that mark's manager. One
/// analyser serves a page.
class SymbolAnalyser
{
public:
    explicit SymbolAnalyser(CLocMgrSet& set) : set(set) {}

    /// Whether a manager took the glyph; the candidate then becomes its box.
    bool Analyse(CRect& candidate, int staff);

private:
    struct Choice
    {
        void Ask(std::initializer_list<CSymbol*> marks, const MeasuredGlyph& glyph);

        CSymbol* mark = nullptr;
        int distance = 80; ///< only a nearer mark is taken
    };

    bool IsKnown(CRect box) const;
    bool FitGlyphBox(CRect& box, const StaveParams& staff) const;
    bool IsConfirmed(const CPedalSymbol& pedal, const CRect& box) const;

    CLocMgrSet& set;
    std::vector<CLocMgr::TLocMgrData> seen; ///< the boxes that have been analysed
};

} // namespace vx
