// A head overlaps two slots, and in old print the wrong one may have the better shape. What decides is where its ink
// lies between the lines of the staff, or how many ledger lines are printed before it.

#include "Recognition/notes/HeadPositions.h"

#include "Recognition/localisation/StaveParams.h"

#include <cmath>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double LowestHead = 0.5, HighestHead = 1.5;     // the ink of a single one in a column
constexpr double ClearlyOff = 0.3;                        // its middle from that of its position
constexpr double NearestLine = 0.85, FarthestLine = 1.75; // from one ledger line to the next
constexpr double OnLine = 0.2, LeastBeyondLine = 0.4;     // the middle of a head from the last ledger line before it
constexpr double LooseBeyondLine = 0.6, MostBeyondLine = 1.1;
constexpr double LeastBesideStaff = 0.3, MostBesideStaff = 0.85; // the same where there is no ledger line

class HeadGauge
{
public:
    HeadGauge(const CLocStem& stem, const CLocNote& note, const StaveParams& staff)
        : image(*staff.image), stem(stem.stemRect), note(note), head(note.headRect), space(staff.Space()),
          lines(staff.LinesAt(head.Center().x))
    {}

    /// The row around which the ink of a filled head lies; none where it touches another one.
    std::optional<int> MiddleOfInk() const
    {
        std::vector<int> middles;
        const int quarter = head.Width() / 4;
        for (int x = head.left + quarter; x < head.right - quarter; ++x)
            if (const Run run = image.ColumnRunAt(x, head.Center().y);
                run.black && run.Length() > LowestHead * space && run.Length() < HighestHead * space)
                middles.push_back(run.Middle());
        if (!note.filled || middles.empty() || 2 * int(middles.size()) < head.Width() - 2 * quarter)
            return std::nullopt;
        std::sort(middles.begin(), middles.end());
        return middles[middles.size() / 2];
    }

    int PositionAt(int middle) const
    {
        const int own = note.position;
        if (middle < lines.Top() || middle > lines.Bottom())
            return PositionByLedgerLines(middle).value_or(own);
        const int step = NearestStaffStep(lines, middle), position = PositionOfStep(step);
        const int fromOwn = std::abs(StaffStepY(lines, PositionOfStep(0) - own) - middle);
        return std::abs(position - own) == 1 && fromOwn > ClearlyOff * space ? position : own;
    }

private:
    /// Counts the lines that stick out beside the head. Without any it stands next to the staff or on its outer line.
    std::optional<int> PositionByLedgerLines(int middle) const
    {
        const bool above = middle < lines.Top();
        const int outwards = above ? -1 : 1;
        int count = 0, last = above ? lines.Top() : lines.Bottom();
        const auto spacesFromLast = [&](int y) { return (y - last) * outwards / double(space); };
        for (int y = last + outwards * space / 2; (y - middle) * outwards <= space / 5; y += outwards) {
            if (!SticksOut(y))
                continue;
            int end = y;
            while (SticksOut(end + outwards))
                end += outwards;
            const double gap = spacesFromLast((y + end) / 2);
            if (gap > FarthestLine || 2 * std::abs(end - y) >= space)
                return std::nullopt;
            if (gap >= NearestLine)
                ++count, last = (y + end) / 2;
            y = end;
        }
        const double beyond = spacesFromLast(middle);
        const bool isOnLine = std::abs(beyond) <= OnLine;
        const bool isBeyond = count == 0
                                  ? beyond >= LeastBesideStaff && beyond <= MostBesideStaff && !HasLineThrough(middle)
                                  : beyond >= LeastBeyondLine && beyond <= MostBeyondLine &&
                                        (beyond < LooseBeyondLine || !HasLineThrough(middle));
        if (!isOnLine && !isBeyond)
            return std::nullopt;
        const int steps = 4 + 2 * count + isBeyond;
        return MiddlePosition + (above ? steps : -steps);
    }

    bool SticksOut(int y) const
    {
        const int length = std::max(space / 4, 2);
        const auto isInk = [&](int left) {
            int columns = 0;
            for (int x = left; x < left + length; ++x)
                columns += image.BlackCount(CRect(x, y - 1, x + 1, y + 1)) > 0;
            return columns >= length - (length > 3);
        };
        return isInk(std::min(head.left, stem.left) - length - 1) || isInk(std::max(head.right, stem.right) + 1);
    }

    /// The ends of a line, however short they are, make a row wider than those above and below it.
    bool HasLineThrough(int middle) const
    {
        const int x = head.Center().x, fifth = std::max(space / 5, 2);
        const auto width = [&](int y) { return image.RowRunAt(x, y).Length(); };
        for (int y = middle - space / 4; y <= middle + space / 4; ++y)
            if (width(y) - std::max(width(y - fifth - 1), width(y + fifth + 1)) > fifth)
                return true;
        return false;
    }

    const CRunLengthImage& image;
    const CRect& stem;
    const CLocNote& note;
    const CRect& head;
    const int space;
    const StaffSegment lines;
};

} // namespace

void SettleHeadPositions(CLocStem& stem, const StaveParams& staff)
{
    if (staff.LineCount() != 5)
        return;
    for (CLocNote& note : stem.notes) {
        const HeadGauge gauge(stem, note, staff);
        const std::optional<int> ink = gauge.MiddleOfInk();
        const int middle = ink.value_or(note.headRect.Center().y);
        const int position = gauge.PositionAt(middle);
        if (position == note.position || stem.HasPosition(position))
            continue;
        note.position = position;
        note.headRect.Offset(0, middle - note.headRect.Center().y);
    }
}

} // namespace vx
