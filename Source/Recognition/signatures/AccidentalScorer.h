#pragma once

#include "Recognition/page/RunLengthImage.h"

namespace vx {

// The first count that equals the target, unless a hump that comes within the tolerance of it ends before: then the top
// of that hump. -1 when there is neither.
int FindProfilePeak(const Profile& counts, int target, int tolerance);
int FindProfilePeakBackward(const Profile& counts, int target, int tolerance); ///< from the last count

/// Nothing stands out from the mean in either direction.
inline bool IsLevel(const ProfileStats& ink) { return ink.min >= ink.mean - 1 && ink.max <= ink.mean + 1; }
/// There are columns well above the mean, and others well below it.
inline bool IsJagged(const ProfileStats& ink, int by) { return ink.min < ink.mean - by && ink.max > ink.mean + by; }

/// Measures small boxes on a staff, and gives points for the features of flats, sharps and naturals in them. Key
/// signatures and the accidentals of notes are both read with it.
class AccidentalScorer
{
public:
    AccidentalScorer(const CRunLengthImage& image, int staffHeight);

    // A confidence in per mille, 0 for something else. Row y is the line or space of the accidental.
    int ScoreFlat(const Rect16& box, int y) const;    ///< the box reaches a space above and below y
    int ScoreSharp(const Rect16& box, int y) const;   ///< the box reaches SharpReach above and below y
    int ScoreNatural(const Rect16& box, int y) const; ///< the same

    int SharpReach() const { return 2 * h / 5; }
    /// The columns around a stroke of a sharp or natural that hold ink of the same sign, in the space of rows from the
    /// top one down. Empty when there is no stroke.
    Span ExtentInHalf(Span columns, int stroke, int top, bool isInSpace) const;

    // All measurements of a thread share one buffer: each result lasts only until the next.
    const Profile& Columns(const Rect16& box) const { return image.ColumnProfile(box, counts); }
    const Profile& Rows(const Rect16& box) const { return image.RowProfile(box, counts); }
    /// For each column the length of the black run through a row.
    const Profile& ColumnRunLengths(Span columns, int y) const { return ColumnRunLengthsWithGaps(columns, y, 0, 0); }
    /// A run that ends within reach of the row goes on beyond a gap.
    const Profile& ColumnRunLengthsWithGaps(Span columns, int y, int gap, int reach) const;

private:
    struct StrokePair;

    int FlatStemPoints(const Rect16& box) const;
    int FlatBowlPoints(const Rect16& box, int y) const;
    int FlatRunPoints(const Rect16& box, int y) const;
    bool HasStrokesAtBothEnds(const Rect16& box) const;
    int CrossBarPoints(const Rect16& box, int y, const StrokePair& upper, const StrokePair& lower) const;
    int SharpRunPoints(const Rect16& box, int y) const;

    const CRunLengthImage& image;
    const int h; ///< of the staff: four spaces
    Profile& counts;
};

} // namespace vx
