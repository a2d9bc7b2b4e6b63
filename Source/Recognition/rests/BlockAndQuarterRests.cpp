// The shapes of whole, half and quarter rests.

#include "Recognition/rests/ShapeAnalyzer.h"

#include <cmath>

namespace vx {

namespace {

constexpr double LeastBendOfTie = 0.1; // spaces
constexpr double LeastBlockScore = 0.85;
constexpr double LeastQuarterScore = 0.835, HopelessQuarterScore = 0.7;
constexpr double LowestOutsideStaff = 2.3; // spaces
constexpr double MostEmptyRows = 0.05;     // of a quarter rest
constexpr double MostHoles = 0.6;          // of its rows
constexpr double LongestHookRun = 1.3;     // spaces; a longer one is a staff line

} // namespace

/// Cuts off the lines above and below a thick block that nearly fills the space where whole and half rests stand.
/// Returns that space, or nothing for any other block.
std::optional<Span> CShapeAnalyzer::TakeOffLines(CRect& box) const
{
    const int halfLine = lineThickness / 2;
    if (lines.lineCount != 5 || box.top > lines.lineY[1] + halfLine || box.bottom < lines.lineY[2] - halfLine ||
        box.Height() > s + 2 * lineThickness)
        return std::nullopt;
    const Span room{lines.lineY[1] + halfLine + 1, lines.lineY[2] - halfLine};
    box.top = room.first, box.bottom = room.end;
    const auto isPaper = [&](int y) {
        return 2 * image.BlackCount(CRect(box.left, y, box.right, y + 1)) < box.Width();
    };
    while (box.top < box.bottom && isPaper(box.top))
        ++box.top;
    while (box.top < box.bottom && isPaper(box.bottom - 1))
        --box.bottom;
    return room;
}

/// A tie that has joined a line of the staff looks like a block, but its free edge comes back to the line at both ends.
bool CShapeAnalyzer::BendsToLine(const CRect& box, bool hangs) const
{
    const auto depthAt = [&](int x) {
        const Run run = image.ColumnRunAt(x, box.Center().y);
        return !run.black ? 0 : hangs ? run.end - box.top : box.bottom - run.start;
    };
    const int inset = box.Width() / 10, x = box.Center().x, eighth = std::max(box.Width() / 8, 1);
    const int left = depthAt(box.left + inset), right = depthAt(box.right - 1 - inset);
    const int middle = std::min({depthAt(x - eighth), depthAt(x), depthAt(x + eighth)}); // A speck may hang on one.
    return std::max(left, right) < middle && 2 * middle - left - right >= 2 * LeastBendOfTie * s;
}

int CShapeAnalyzer::TestWholeHalfRest(CRect box) const
{
    const std::optional<Span> room = TakeOffLines(box);
    if (box.IsEmpty() || box.Height() > 5 * s)
        return RestKind::None;
    const int middle = box.Center().y, slack = (lineThickness + 2) / 4;
    const auto isWithinHalfSpace = [&](int rows) { return -slack < rows && rows < s / 2; };
    bool hangs = room ? box.top - room->first <= room->end - box.bottom
                      : lines.lineCount == 5 && isWithinHalfSpace(middle - lines.lineY[1]);
    bool sits = room ? !hangs : lines.lineCount == 5 && isWithinHalfSpace(lines.lineY[2] - middle);

    for (Run run; (run = image.ColumnRunAt(box.right, middle)).black && run.Length() > 0.85 * box.Height();)
        ++box.right;

    if (!hangs && !sits) { // away from its usual place, it has a line of its own
        const auto isLine = [&](int y) {
            const Run run = image.RowRunAt(box.left, y);
            return run.black && run.Length() > s * 0.5 + box.Width();
        };
        for (int i = Pixels(-0.2); i < s * 0.2; ++i)
            hangs = hangs || isLine(box.top - i), sits = sits || isLine(box.bottom + i);
        if (hangs == sits)
            return RestKind::None;
    }
    const double density = double(image.BlackCount(box)) / (box.Width() * box.Height());
    const double sum = SumOf({
        {Spaces(box.Height()), 0.44, 0.91, 0.65},
        {Spaces(box.Width()), 0.923, 1.96, 1.5},
        {density, 0.89, 1.01, 1},
    });
    if (sum / 3 <= LeastBlockScore || BendsToLine(box, hangs))
        return RestKind::None;
    return hangs ? RestKind::Whole : RestKind::Half;
}

/// The right or left half of several whole notes above each other is such a zigzag, but behind their holes follows the
/// other half.
bool CShapeAnalyzer::IsHalfOfWholeNotes(const CRect& box) const
{
    int holes = 0;
    for (int y = box.top; y < box.bottom; ++y) {
        const Run left = image.RowRunAt(box.left - 1, y), right = image.RowRunAt(box.right, y);
        holes += (!left.black && left.Length() < s) || (!right.black && right.Length() < s);
    }
    return holes > MostHoles * box.Height();
}

bool CShapeAnalyzer::TestQuarterRest(CRect& result) const
{
    CRect box = result;
    const auto isCrossed = [&](int y) {
        const Run run = image.RowRunAt(box.left, y);
        return run.black && run.end > box.right;
    };
    while (box.top < box.bottom && (isCrossed(box.top) || isCrossed(box.top + 1) || isCrossed(box.top + 2)))
        ++box.top;
    if (box.IsEmpty() || HasIrregularColumns(box))
        return false;

    if (const Profile rows = image.Rows(box); rows.min == 0) {
        if (rows.Size() - rows.CountAtLeast(1) > MostEmptyRows * rows.Size())
            return false;
        box.bottom = box.top + rows.LastBelow((box.Width() + 1) / 2) + 1;
    }

    // The zigzag may stick out of the box.
    Run before{box.left, box.right};
    for (int y = box.bottom - 1; y > box.top; --y) {
        const Run run = image.RowRunAt((std::max(before.start, box.left) + std::min(before.end, box.right)) / 2, y);
        if (run.black && run.Length() < 2 * s && before.Length() < 2 * s)
            box.UnionWith({run.start, y, run.end, y + 1});
        before = run;
    }

    double score = QuarterRestScore(box);
    if (score >= HopelessQuarterScore && score <= LeastQuarterScore)
        score = QuarterRestScore(box = result);
    if (score <= LeastQuarterScore || IsHalfOfWholeNotes(box))
        return false;

    // That of a second voice may stand half outside the staff, but then nothing hides a part of it.
    const bool sticksOut = box.bottom > lines.Bottom() + s / 2 || box.top < lines.Top() - s / 2;
    if (sticksOut && box.Height() < LowestOutsideStaff * s)
        return false;

    CRect inner = box;
    inner.Shrink(0, Pixels(0.1));
    if ((box.top >= lines.Bottom() || box.bottom <= lines.Top()) && image.RowProfile(inner).min == 0)
        return false;
    result = box;
    return true;
}

/// The widest rows of the lower and the upper part, and the narrowest between them. Places are in two spaces, widths in
/// one.
struct CShapeAnalyzer::Hooks
{
    double lowerDistance = 0, lowerWidth = 0;
    double neckPosition = 0, neckWidth = 0;
    double upperDistance = 0, upperWidth = 0;
};

double CShapeAnalyzer::QuarterRestScore(const CRect& box) const
{
    const double straight = MeasureStraightStretch(box);
    if (straight > 1)
        return 0;
    const Hooks hooks = MeasureHooks(box);
    const Profile columns = image.Columns(box);
    const double sum = SumOf({
        {HeightRatio(box, 3), 0.79, 1.432, 1.16},
        {WidthRatio(box), 0.526, 1.006, 0.91},
        {LineFreeFraction(box), 0.923, 1.01, 0.999},
        {ColumnFillFraction(box), 0.69, 1.01, 0.98},
        {Spaces(columns.LastAtLeast(columns.max)), 0.133, 0.843, 0.429},
        {Spaces(columns.max) / 2, 0.699, 1.725, 1.274},
        {hooks.lowerDistance, 0.022, 0.615, 0.374},
        {hooks.lowerWidth, 0.601, 1.288, 1.001},
        {hooks.neckPosition, -0.01, 0.43, 0.24},
        {hooks.neckWidth, -0.01, 0.724, 0.271},
        {hooks.upperDistance, 0.01, 0.524, 0.313},
        {hooks.upperWidth, 0.305, 1.14, 0.725},
    });
    return (sum + 1 - std::abs(straight - 0.2)) / 13;
}

/// In spaces: the longest thin, upright stroke that reaches into the lower half. A rest has none, a note has its stem.
double CShapeAnalyzer::MeasureStraightStretch(const CRect& box) const
{
    const int tolerance = std::max(1, Pixels(0.05));
    Run run = image.BlackRunFrom(box.left, box.top), reference = run;
    int best = 0, length = 0;
    for (int y = box.top + 1; y < box.bottom; ++y) {
        if (const Run next = image.RowRunAt(run.Middle(), y); next.start >= box.left && next.end <= box.right)
            run = next;
        if (std::abs(run.start - reference.start) > tolerance && std::abs(run.end - reference.end) > tolerance) {
            if (y >= box.Center().y)
                best = std::max(best, length);
            reference = run, length = 0;
        }
        else if (length > 0 || run.Length() <= s * 0.3)
            ++length;
    }
    return Spaces(std::max(best, length));
}

CShapeAnalyzer::Hooks CShapeAnalyzer::MeasureHooks(const CRect& box) const
{
    struct Row
    {
        int y, ink;
    };
    const auto widestRow = [&](int top, int bottom, auto runOfRow) {
        const Profile rows = image.Rows({box.left, top, box.right, bottom});
        Row widest{bottom, 0};
        for (int i = rows.Size() - 1; i >= 0; --i)
            if (rows[i] > widest.ink && runOfRow(top + i).Length() < LongestHookRun * s)
                widest = {top + i, rows[i]};
        return widest;
    };
    const int lowerTop = box.top + Pixels(1.5);
    if (lowerTop >= box.bottom)
        return {};
    const Row lower = widestRow(lowerTop, box.bottom, [&](int y) { return image.RowRunAt(box.Center().x, y); });
    const Profile neck = image.Rows({box.left, lower.y - s, box.right, lower.y});
    const int narrowest = int(std::min_element(neck.counts.begin(), neck.counts.end()) - neck.counts.begin());
    const Row upper =
        widestRow(box.top + Pixels(0.3), lower.y - s, [&](int y) { return image.BlackRunFrom(box.left, y); });
    return {Spaces(box.bottom - lower.y) / 2,  Spaces(lower.ink), Spaces(narrowest) / 2, Spaces(neck.min),
            Spaces(lower.y - s - upper.y) / 2, Spaces(upper.ink)};
}

} // namespace vx
