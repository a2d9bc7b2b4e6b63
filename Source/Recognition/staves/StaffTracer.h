#pragma once

#include "Recognition/staves/StaffDetector.h"

#include <optional>

namespace vx {

/// Checks staves against the ink of the page, and follows all lines of a staff together. So it gets past beams and
/// holes that break a single line, and knows ledger lines and the feet of words from staff lines.
class StaffTracer
{
public:
    StaffTracer(const CRunLengthImage& image, const StaffMetrics& metrics) : image(image), metrics(metrics) {}

    /// Whether the lines are evenly spaced and printed, and no line goes on beside, above or below them.
    bool IsSound(const DetectedStaff& staff) const;

    /// Whether most of its lines run on for more than a space from a column to the left (-1) or the right (+1). There
    /// may be a hole first.
    bool GoesOn(const DetectedStaff& staff, int x, int direction) const;

    /// Whether its lines hold clearly more ink than its spaces. In noise, lines can be found anywhere.
    bool StandsOut(const DetectedStaff& staff) const;

    /// The lines of the staff that a piece of line belongs to, from the top down; none when there is no such staff.
    std::vector<DetectedLine> Trace(const DetectedLine& seed) const;

    std::vector<BareSpot> FindBareSpots() const;
    /// The lines that run on from there on both sides; none where they are faint.
    std::vector<DetectedLine> Trace(const BareSpot& spot) const;

    /// The course of one line: a row for each of its columns.
    struct Path
    {
        int left = 0;
        std::vector<int> rows;

        int Right() const { return left + int(rows.size()); }
    };

    /// How the top line runs on from there; an empty path where the lines are faint.
    Path CourseOf(const BareSpot& spot) const;

    /// Moves each line onto the bare ink near it. One that symbols cover there keeps its distance from the nearest
    /// other.
    void MakeExact(StaffSegment& lines) const;

    /// The lines at a column to which they run on from where they are known.
    std::optional<StaffSegment> FollowTo(int x, const StaffSegment& known) const;

private:
    std::vector<BareSpot> BareStavesAt(int x) const;
    static Path PathOf(const DetectedLine& line, int left, int right);
    std::optional<int> BareRow(int x, int guess) const;
    bool HasInk(int x, int y) const;
    int InkPercent(const Path& path, int offset) const;
    int InkPercentOfString(const Path& path) const; ///< one that stops for numbers has ink there too
    std::vector<int> ParallelLines(const Path& path) const;
    void DropFaintOuterLines(const Path& path, std::vector<int>& offsets) const;
    CPoint StartOn(const Path& path, const std::vector<int>& offsets) const;
    std::vector<int> Follow(CPoint start, int direction, const std::vector<int>& offsets) const;
    Path FollowBothWays(CPoint start, const std::vector<int>& offsets) const;
    std::vector<DetectedLine> LinesBeside(const Path& path, const std::vector<int>& offsets) const;

    const CRunLengthImage& image;
    const StaffMetrics metrics;
};

} // namespace vx
