#pragma once

#include "Framework/Core/Geometry.h"
#include "Recognition/page/Profile.h"

#include <optional>

namespace vx {

class CRunLengthImage;
class CScoreBuilder;
struct StaffGauge;

/// A number that has been read on the page.
struct LocatedNumber
{
    int value = 0;
    CRect rect;
};

// TupletNumbers.cpp
/// The number in a box, if it is one that a tuplet can have: 2 to 10.
std::optional<LocatedNumber> ReadTupletNumber(const StaffGauge& staff, const CRect& box);
/// What nobody can read between the halves of a bracket, when the notes there may be a triplet: a 3 by hand, as a rule.
std::optional<LocatedNumber> FindUnreadThree(const StaffGauge& staff, const CRect& gap, Span notes);
bool IsItalic(const CRunLengthImage& image, const CRect& glyph);
/// The numbers of tuplets are nearly always italic, and fingers hardly ever.
bool MayBeFinger(const CRunLengthImage& image, const LocatedNumber& number);

/// A tuplet that has been found on a page, or one half of its bracket. The page's CLongSymbolRecognizer owns it.
struct CTuplet
{
    /// What shows its notes, the surest first.
    enum Kind
    {
        Bracket,
        OverBeam,
        WithSlur,
        Bare,
        Unknown ///< no number has been read
    };

    void SetLeftPart(const CRect& rect);
    void SetRightPart(const CRect& rect);
    void SetNumber(const LocatedNumber& found, Kind newKind);

    bool HasBothParts() const { return !leftPart.IsEmpty() && !rightPart.IsEmpty(); }
    bool Intersects(const CRect& rect) const;   ///< touching counts
    bool ContainsNear(const CRect& rect) const; ///< it is whole, and the rectangle lies in it or nearly so
    bool NumberCovers(const CRect& rect) const;

    /// Where the number should be: between its halves, or so many columns beside its only one.
    CRect GapRect(int width) const;
    /// Takes in the other half of its bracket, if a number stands between the two.
    bool JoinHalves(const CTuplet& other, const StaffGauge& gauge);
    /// Looks along the rows of its only half for a number and the other half.
    void CompleteFromOneSide(const StaffGauge& gauge);

    /// A doubtful one stays in the score only if its measure needs it to add up.
    void Emit(CScoreBuilder& builder, int cursor, bool doubtful) const;

    int staff = 0;
    int side = -1; ///< above its notes; +1 below them
    CRect total;
    CRect leftPart; ///< of the bracket; empty when it has not been found
    CRect rightPart;
    int number = 3;
    CRect numberRect;
    Kind kind = Unknown;
};

} // namespace vx
