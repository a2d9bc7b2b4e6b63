// How much a glyph looks like a C clef: a thick bar as high as a staff, and two curves above each other behind it.

#include "Recognition/page/FuzzyScore.h"
#include "Recognition/signatures/ClefScorers.h"

#include <optional>

namespace vx {

namespace {

constexpr double LeastHeight = 0.575;       // of the staff's
constexpr double BarlineSlenderness = 2.75; // height by width

class CClefScorer
{
public:
    CClefScorer(const CRunLengthImage& image, const Rect16& candidate)
        : image(image), candidate(candidate), w(candidate.Width()), h(candidate.Height()),
          rows(image, candidate, h / 3, (7 * w + 4) / 8 + 1), box(candidate)
    {}

    ClefScore Score()
    {
        box.top = rows.Edge(-1, 1, (h + 4) / 8 + 1);
        box.bottom = rows.Edge(+1, 1, (h + 4) / 8 + 1) + 1;
        const int height = box.Height();
        if (Ratio(height, h) < LeastHeight || (Ratio(height, w) >= BarlineSlenderness && w <= h / 2))
            return {};
        const Bar bar = ThickBar();
        const Curve upper = CurveIn(box.top, box.top + height / 2), lower = CurveIn(box.top + height / 2, box.bottom);
        const Rect16 middleThird(box.left + w / 3, box.top, box.right - w / 3, box.bottom);
        const double score = FuzzyScore({
            {1, -0.625, 0.625, -0.375, 0.375, Ratio(box.top - candidate.top, h)},
            {1, 0.6, 1.4, 0.75, 1.2, Ratio(height, h)},
            {1, 1, 2.5, 1.5, 2, Ratio(height, w)},
            {1.5, 0.8, 1, 0.93, 1, Ratio(bar.height, height)},
            {1.5, 0.2, 1, 0.4, 0.8, Ratio(bar.width, std::min(h, height) / 4)},
            {1.25, 0, 1, 0.2, 1, upper.inner},
            {1.25, 0, 1, 0.3, 1, upper.outer},
            {1.25, 0, 1, 0.2, 1, lower.inner},
            {1.25, 0, 1, 0.3, 1, lower.outer},
            {1, 0.25, 0.9, 0.45, 0.7, Ratio(image.Rows(middleThird).mean, middleThird.Width())},
        });
        return {score, box};
    }

private:
    struct Bar
    {
        int height = 0;
        int width = 0;
    };

    Bar ThickBar() const
    {
        const int leftPart = (w + 3) / 6;
        Bar bar;
        for (int i = 0, stretch = 0; i <= w / 3 + stretch && i < w; ++i) {
            const Run run = image.ColumnRunAt(box.left + i, (box.top + box.bottom + 1) / 2);
            const int length = run.black ? std::min(run.end, box.bottom) - std::max(run.start, box.top) : 0;
            if (i < leftPart)
                bar.height = std::max(bar.height, length);
            if (length <= (3 * box.Height() + 2) / 4)
                bar.width = std::max(bar.width, stretch - 1), stretch = 0;
            else if (stretch > 0 || i < leftPart)
                ++stretch;
            else
                break;
        }
        return bar;
    }

    /// How steadily both edges of a curve draw back to the left, away from where it bulges most.
    struct Curve
    {
        double inner = Unmeasured;
        double outer = Unmeasured;
    };

    std::optional<Run> CurveInRow(int y) const
    {
        const int leastWidth = (w + 8) / 16;
        Run run = image.BlackRunUpTo(box.right + 2, y);
        if (run.end > box.right + 2 && run.Length() < leastWidth)
            run = image.BlackRunUpTo(run.start - 1, y);
        const bool fits =
            run.start > (box.left + box.right + 1) / 2 && run.end < box.right + w / 4 && run.Length() >= leastWidth;
        return fits && !rows.IsLine(y) ? std::optional(run) : std::nullopt;
    }

    Curve CurveIn(int top, int bottom) const
    {
        const int middle = (top + bottom) / 2;
        for (int distance = 0; middle - distance >= top; ++distance)
            for (const int y : {middle - distance, middle + distance})
                if (const std::optional<Run> run = CurveInRow(y))
                    return TraceCurve(*run, y, top, bottom);
        return {};
    }

    Curve TraceCurve(const Run& start, int startY, int top, int bottom) const
    {
        const int leftmost = box.right - w / 3;
        const auto cut = [&](const Run& run) {
            return Run{std::max(run.start, leftmost), std::min(run.end, box.right + 2), true};
        };
        const auto leftward = [](int from, int to) { return (to < from) - (to > from); };
        int inner = 0, outer = 0, gaps = 0, penalties = 0, traced = 0;
        for (const int direction : {-1, +1}) {
            Run before = cut(start);
            for (int y = startY + direction; y >= top && y < bottom; y += direction, ++traced) {
                if (rows.IsLine(y))
                    continue;
                const Run run = image.BlackRunUpTo(before.Middle(), y);
                if (run.end <= before.Middle()) {
                    ++gaps, ++penalties;
                    if (run.start < leftmost)
                        break;
                }
                const Run hollow = image.RowRunAt(run.start - 1, y);
                penalties += hollow.Length() < (w + 4) / 8 ? image.RowRunAt(hollow.start - 1, y).Length() > 2
                                                           : hollow.start < box.left + w / 4;
                inner += leftward(before.start, cut(run).start);
                outer += leftward(before.end, cut(run).end);
                before = cut(run);
            }
        }
        const int bonus = inner > 0 && outer > 0 ? (traced + 3) / 6 : 0, half = box.Height() / 2;
        return {Ratio(inner + bonus - (penalties - 1), half), Ratio(outer + bonus - (gaps - 1), half)};
    }

    const CRunLengthImage& image;
    const Rect16 candidate;
    const int w, h;
    const GlyphRows rows;
    Rect16 box;
};

} // namespace

ClefScore ScoreCClef(const CRunLengthImage& image, const Rect16& candidate)
{
    const ClefScore score = CClefScorer(image, candidate).Score();
    if (!score.box.IsEmpty())
        return score;
    // A small soprano clef begins only below the middle of the staff.
    return CClefScorer(image, candidate.Moved({0, candidate.Height() / 4})).Score();
}

} // namespace vx
