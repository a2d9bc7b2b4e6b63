// An arpeggio is an upright stroke whose two edges swing from side to side in step.

#include "Recognition/marks/Arpeggios.h"

#include <optional>

namespace vx {

namespace {

constexpr int Unknown = -1;
using Edge = std::vector<int>; // a column for each row

/// The run of the stroke in a row; none where a line crosses it, or where it is broken.
std::optional<Run> StrokeInRow(const CRunLengthImage& image, const CRect& box, int y)
{
    // The probe starts a quarter into the box, and a run that sticks out on either side is refused
    // as a crossing line.
    const Run run = image.BlackRunFrom(box.left + box.Width() / 4, y);
    return run.black && run.start >= std::max(box.left, 1) && run.end <= box.right ? std::optional(run) : std::nullopt;
}

Edge TraceEdge(const CRunLengthImage& image, const CRect& box, int Run::*side)
{
    Edge edge(box.Height());
    int known = Unknown;
    for (int i = 0; i < box.Height(); ++i)
        if (const std::optional<Run> run = StrokeInRow(image, box, box.top + i)) {
            edge[i] = (*run).*side;
            const int before = known == Unknown ? 0 : edge[known];
            // Rows without a run are filled in evenly between their neighbours: with column 20 in
            // row 4 and 28 in row 8, row 6 gets 24. Otherwise each gap would look like a turn.
            for (int gap = known + 1; gap < i; ++gap)
                edge[gap] = before + (edge[i] - before) * (gap - known) / (i - known);
            known = i;
        }
    return edge;
}

/// Without the tenth at each end.
int Amplitude(const Edge& edge)
{
    const auto [least, most] = std::minmax_element(edge.begin() + edge.size() / 10, edge.end() - edge.size() / 10);
    return *most - *least;
}

/// The rows at which an edge turns in one direction.
struct Turns
{
    void Add(int row) { (count++ == 0 ? first : last) = row; }
    // Turns at the rows 10, 30 and 50 give 40 / 2 = 20. A single turn has no distance and gives 0.
    int MeanDistance() const { return count > 1 ? (last - first) / (count - 1) : 0; }

    int count = 0, first = 0, last = 0;
};

struct Waves
{
    explicit Waves(const Edge& edge)
    {
        // An edge has to swing back by this much before a turn counts, so ragged pixels make none.
        // An amplitude of 12 asks for 3 columns.
        const int hysteresis = std::max(2, Amplitude(edge) / 4);
        int direction = +1, extreme = 0;
        // The extreme moves on while the edge keeps its direction or stands still, so a flat crest
        // counts at its last row. The final extreme is not recorded, as nothing swings back from
        // it.
        for (int i = 1; i < int(edge.size()); ++i)
            if (const int beyond = direction * (edge[i] - edge[extreme]); beyond >= 0)
                extreme = i;
            else if (beyond <= -hysteresis) {
                (direction > 0 ? peaks : valleys).Add(extreme);
                direction = -direction, extreme = i;
            }
    }

    Turns peaks, valleys;
};

// Up to twice as large is alike: 10 and 20 are, 10 and 21 are not.
bool AreAlike(int a, int b) { return a <= 2 * b && b <= 2 * a; }

} // namespace

bool DetectArpeggio(const CRunLengthImage& image, CRect& candidate, int waveLength)
{
    CRect box = candidate;
    if (box.IsEmpty() || box.Height() < 2 * box.Width() ||
        image.RowProfile({box.left, box.top + box.Width() / 2, box.right, box.bottom - box.Width() / 2}).min == 0)
        return false;

    const Profile columns = image.Columns(box);
    const int darkest = columns.IndexOfMax({0, columns.Size()});
    const Span core = columns.Widened({darkest, darkest + 1}, box.Height() / 3 + 1);
    // The right side is set first, because both are counted from the old left one. A core 10 wide
    // gets 5 more columns on each side for the swing.
    box.right = box.left + core.end + core.Length() / 2;
    box.left += core.first - core.Length() / 2;
    // Trimming makes the first and last rows ones in which the stroke is seen, so that TraceEdge
    // has real columns at both ends.
    if (box.Height() >= 3 * box.Width()) {
        while (box.top < box.bottom && !StrokeInRow(image, box, box.top))
            ++box.top;
        while (box.top < box.bottom && !StrokeInRow(image, box, box.bottom - 1))
            --box.bottom;
    }
    if (box.Height() < box.Width())
        return false;

    const Edge leftEdge = TraceEdge(image, box, &Run::start), rightEdge = TraceEdge(image, box, &Run::end);
    if (!AreAlike(Amplitude(leftEdge), Amplitude(rightEdge)) || std::min(Amplitude(leftEdge), Amplitude(rightEdge)) < 4)
        return false;
    const Waves left(leftEdge), right(rightEdge);
    // The turns must also fill the height: four that are 20 apart account for 5 * 20 = 100 rows,
    // enough for a box of up to 125.
    for (const Turns& turns : {left.peaks, left.valleys, right.peaks, right.valleys})
        if (turns.count < 3 || turns.MeanDistance() > 3 * waveLength / 2 ||
            (turns.count + 1) * turns.MeanDistance() < 4 * box.Height() / 5)
            return false;
    // The edges are compared crosswise, and by the spacing of their turns, not by the rows at
    // which these lie.
    if (!AreAlike(left.peaks.MeanDistance(), right.valleys.MeanDistance()) ||
        !AreAlike(left.valleys.MeanDistance(), right.peaks.MeanDistance()))
        return false;
    // The caller's box is replaced on success alone; after a refusal it is unchanged.
    candidate = box;
    return true;
}

} // namespace vx
