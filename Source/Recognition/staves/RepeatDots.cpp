// Needs the thin and thick lines of a staff; marks those that have repeat dots beside them.

#include "Recognition/staves/BarlineSearch.h"

namespace vx {

namespace {

enum Side
{
    Left = -1,
    Right = 1
};

class RepeatDotFinder
{
public:
    RepeatDotFinder(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& line, Side side)
        : image(image), staff(staff), side(side), u(image.Scale().unit),
          edge(side == Right ? line.x1 + std::max(1, u / 2) : line.x0 - std::max(1, u / 2)),
          lines(StaffLinesAt(staff, edge))
    {}

    bool FindRepeatDots() const
    {
        // The dots stand in the spaces above and below the middle, and the spaces beyond them are empty.
        const int count = lines.lineCount;
        const int above = (count - 1) / 2 - 1, below = count / 2;
        if (HasStemBeside() || !HoldsDot(above) || !HoldsDot(below))
            return false;
        return count < 5 || (IsEmpty(above - 1) && IsEmpty(below + 1) && !(IsCrossed(above) && IsCrossed(below + 1)));
    }

private:
    Rect16 Beside(int width, int top, int bottom) const
    {
        return image.Clipped(side == Right ? Rect16(edge, top, edge + width, bottom)
                                           : Rect16(edge - width, top, edge, bottom));
    }

    int LineY(int line) const
    {
        return lines.lineCount > 1 ? StaffLineY(lines, line) : lines.Top() + line * staff.space;
    }

    /// The inside of the space below a line, as far as dots reach.
    Rect16 Space(int line) const
    {
        const int top = LineY(line), bottom = LineY(line + 1);
        const int inset = std::min(u + u / 2, (bottom - top - u) / 2);
        return Beside(staff.space * 7 / 8, top + inset, bottom - inset + 1);
    }

    bool HasStemBeside() const
    {
        const Rect16 strip = Beside(staff.space / 2, lines.OuterTop(), lines.OuterBottom());
        return image.ColumnProfile(strip).max > strip.Height() - strip.Height() / 4;
    }

    int DotLevel() const { return std::max(u, std::min(staff.lineSum / 2, staff.space / 4)); }

    bool HoldsDot(int line) const
    {
        const ProfileStats rows = image.RowProfile(Space(line)), columns = image.ColumnProfile(Space(line));
        const auto standsOut = [&](const ProfileStats& ink) {
            return ink.max >= DotLevel() || (ink.max >= u && ink.min <= u / 2);
        };
        return standsOut(rows) || standsOut(columns);
    }

    bool IsEmpty(int line) const
    {
        return image.RowProfile(Space(line)).max < DotLevel() || image.ColumnProfile(Space(line)).max < DotLevel();
    }

    /// The bows of a small C clef pass through the lines that the dots keep clear of.
    bool IsCrossed(int line) const
    {
        const int y = LineY(line), least = staff.space / 4;
        const Rect16 columns = Beside(staff.space * 7 / 8, y, y + 1);
        for (int x = columns.left; x < columns.right; ++x)
            if (const Run run = image.ColumnRunAt(x, y); run.black && y - run.start >= least && run.end - y > least)
                return true;
        return false;
    }

    const CRunLengthImage& image;
    const StaffRecord& staff;
    const Side side;
    const int u;
    const int edge;
    const StaffSegment lines;
};

} // namespace

bool HasDotsBefore(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& line)
{
    return RepeatDotFinder(image, staff, line, Left).FindRepeatDots();
}

bool HasDotsBehind(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& line)
{
    return RepeatDotFinder(image, staff, line, Right).FindRepeatDots();
}

void FindRepeats(const CRunLengthImage& image, const StaffRecord& staff, BarlineRow& row)
{
    const auto search = [&](BarlineEntry& line, Side side) {
        if ((side == Left ? HasDotsBefore : HasDotsBehind)(image, staff, line))
            line.kind |= side == Left ? StrokeKind::DotsBefore : StrokeKind::DotsAfter;
    };
    for (size_t first = 0, last; first < row.size(); first = last + 1) {
        last = LastLineOfBarline(row, first, staff);
        BarlineEntry &left = row[first], &right = row[last];
        if (first == last && !left.Is(StrokeKind::Thick))
            continue;
        // Of a thin and a thick line, only the thin one can have dots.
        if (!left.Is(StrokeKind::Thick) || right.Is(StrokeKind::Thick))
            search(left, Left);
        if (!right.Is(StrokeKind::Thick) || left.Is(StrokeKind::Thick))
            search(right, Right);
    }
}

} // namespace vx
