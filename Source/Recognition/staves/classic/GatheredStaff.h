#pragma once

#include "Recognition/staves/StaffTable.h"
#include "Recognition/staves/classic/LineCandidates.h"

#include <deque>
#include <optional>

namespace vx {

/// A staff whose lines were found in the middle of the page, while they are followed out to its ends.
class GatheredStaff
{
public:
    /// Three lines or more, from the top down.
    GatheredStaff(const CRunLengthImage& image, const std::deque<LineCandidate>& found, int spacing);

    /// Makes five lines of them, and settles where they begin and end.
    void Refine();
    /// Nothing when it is no staff after all: too narrow, with lines that run together, or a black area.
    std::optional<StaffRecord> MakeRecord() const;

private:
    enum Side
    {
        Left = -1,
        Right = +1
    };

    struct Line
    {
        std::deque<CPoint> points;      ///< from left to right
        std::array<CPoint, 4> gathered; ///< its ends and those of its black span, as they were at first

        CPoint& End(Side side) { return side == Left ? points.front() : points.back(); }
        int RowAt(int x) const;
        void CutBack(Side side); ///< to the points that were gathered
        void MoveEnd(Side side, CPoint end, int spacing);
    };

    /// A column at which some of the lines end.
    struct End
    {
        int x = 0;
        int count = 0;
        int line = 0; ///< one of them
    };
    struct Ends
    {
        End main; ///< the outermost
        End second;

        int MostAgreed() const { return main.count > second.count ? main.x : second.x; }
    };

    /// A line in the rows of the window around an end.
    struct Sighting
    {
        int row = 0;
        int peak = 0; ///< the black pixels of its darkest row; 0 when it was not seen
    };

    enum class Reach
    {
        Moved, ///< The end was set or cut back, and may not be the true one yet.
        Final  ///< There is a gap behind it, or nothing to improve it by.
    };

    void EndStatistics(Side side);
    void TrimAndExtendLines(bool extend);
    int InkOf(const Line& line) const;
    Line Extrapolated(const Line& source, int shift) const;
    void TraceStaffLines(Side side);
    std::optional<CPoint> FindContinuation(const Line& line, Side side) const;
    void SettleEnd(Side side, Reach reached);
    Reach ReachStaveEnds(bool improve, Side side);
    Rect16 AroundEnd(Side side, int rim);
    std::optional<int> ImproveEnds(Rect16& window, Side side);
    std::vector<Sighting> FindLinesAtEnd(const Rect16& window, int mainLine, int mainRow) const;
    Sighting FindLineInProfile(const Profile& rows, int start) const;
    void CutBackLeftEnd();
    bool IsBlackArea(const StaffRecord& record) const;

    Ends& EndsOf(Side side) { return side == Left ? leftEnds : rightEnds; }
    int LineCount() const { return int(lines.size()); }

    const CRunLengthImage& image;
    const int dpi, unit, sixth;
    const int spacing;
    std::deque<Line> lines;
    Ends leftEnds, rightEnds;
};

} // namespace vx
