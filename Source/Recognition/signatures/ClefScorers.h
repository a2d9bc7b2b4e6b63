#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// How much a glyph looks like a clef, from 0 to 1, and its box.
struct ClefScore
{
    double score = 0;
    Rect16 box;
};

/// A clef at the start of a staff is larger than one that changes it.
enum class ClefPlace
{
    Start,
    Change
};

// Each takes the columns of a glyph, with the outer lines of its staff as top and bottom. G and F clefs are measured
// where the treble and the bass clef stand: to look for one on another line, move the candidate by as much.
ClefScore ScoreFClef(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& candidate, ClefPlace place);
ClefScore ScoreGClef(const CRunLengthImage& image, const Rect16& candidate, ClefPlace place);
ClefScore ScoreCClef(const CRunLengthImage& image, const Rect16& candidate);

/// The rows of a glyph on a staff, which reach beyond the staff: which of them hold ink, and which are staff lines.
class GlyphRows
{
public:
    /// A row with so much ink is a line, and so is the row on each side of it.
    GlyphRows(const CRunLengthImage& image, const Rect16& candidate, int overhang, int lineInk);

    bool IsLine(int y) const { return y >= first && y - first < int(isLine.size()) && isLine[y - first]; }
    /// The last row with ink, from the middle of the staff in a direction, before so many empty rows or a line that
    /// lies outside the staff and far from the last ink.
    int Edge(int direction, int emptyRows, int farFromInk) const;

private:
    const Rect16 candidate;
    const int first;
    const Profile ink;
    std::vector<bool> isLine;
};

/// A feature that cannot be measured; it lies outside every range.
constexpr double Unmeasured = -100;
inline double Ratio(double part, double whole) { return whole > 0 ? part / whole : Unmeasured; }

} // namespace vx
