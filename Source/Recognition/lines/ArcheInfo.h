#pragma once

#include "Recognition/builder/RecogArc.h"

#include <vector>

namespace vx {

class CScoreBuilder;
struct StaffGauge;

/// A straight piece of a stroke.
struct ArcSegment
{
    int YAt(int x) const; ///< also beyond its ends
    double Length() const;

    CPoint from;
    CPoint to;
};

/// A slur, a tie or a hairpin that has been found on a page. The page's CLongSymbolRecognizer owns it. Both rectangles
/// of a hairpin are the one around it.
struct CArcheInfo : RecogArc
{
    /// Until the score builder has seen the notes at its ends, an arc is a tie or a slur only by its looks.
    enum Kind
    {
        Tie,
        Slur,
        Crescendo,
        Decrescendo
    };

    bool IsHairpin() const { return kind == Crescendo || kind == Decrescendo; }

    // Arcs. Their arms lead from the apex to the ends.
    int LeftArm() const { return apexRect.left - start.x; }
    int RightArm() const { return end.x - apexRect.right; }
    bool IsOneArmed() const;
    void UpdateInnerRect();                               ///< after a change of an end or of the apex
    int YAt(int x) const;                                 ///< of a column between its ends
    bool IsImplausibleArc(const StaffGauge& gauge) const; ///< for one outside the staff
    bool HasSolidArms(const StaffGauge& gauge) const;     ///< short ones, that are rather the sides of a blot
    /// True when this arc is not to be kept: it repeats the other one, or has become a part of it, or has replaced it.
    bool AbsorbInto(CArcheInfo& existing) const;

    // Hairpins
    /// A hairpin lies wholly between two staves. One that does gets the one whose lines or notes are nearer.
    bool IsBetweenStaffMisplaced(const StaffGauge& gauge);
    bool IsWedgeOpen(const StaffGauge& gauge) const; ///< there is paper between its lines, and they meet near its tip
    bool IsOpenAtTip() const;                        ///< its other half stands in another line

    /// The rivals are the other arcs that may end at the same chords.
    void HandOver(CScoreBuilder& builder, int cursor, bool allowSlur, const std::vector<const RecogArc*>& rivals);

    int staff = 0;
    Kind kind = Slur;
    ArcSegment upperLine; ///< of a hairpin
    ArcSegment lowerLine;
    bool handled = false;      ///< it is in the score
    bool followed = false;     ///< its stroke has been followed from one end to the other
    bool betweenNotes = false; ///< a tie that was looked for between two heads
    bool alongLine = false;    ///< one of those, which lies in a line of the staff: it can't be a slur
};

} // namespace vx
