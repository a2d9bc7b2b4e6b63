// From the end of a stem along its beam. Needs the staff's geometry; refines its estimate of the beam thickness.

#include "Recognition/beams/BeamLine.h"

#include <array>
#include <cmath>

namespace vx {

namespace {

constexpr int MostMergedLines = 4;
constexpr int LeastColumnsOfOneKind = 5; // that show the same number of lines
constexpr int FitLength = 5;             // columns of one local fit
constexpr int FitStart = 2;              // the columns before it belong to the stem
constexpr int MostMissesInARow = 2;
constexpr double SteepSlope = 0.5;

class BeamTracer
{
public:
    BeamTracer(CPoint start, int step, bool downward, const StaveParams& staff)
        : image(*staff.image), staff(staff), x0(start.x), step(step), downward(downward), leastRun(staff.MinBeamRun()),
          usualThickness(std::max(1, staff.beamThickness.Mean()))
    {
        line.x1 = start.x;
        line.y1 = start.y;
    }

    BeamLine Trace()
    {
        TraceBeamEdge();
        if (!IsLongEnough() || !CountBeamLines() || !IsLongEnough())
            return {};
        FitBeamTrace();
        if (!IsLongEnough() || IsSteepSlur())
            return {};
        const int last = Count() - 1;
        line.x2 = x0 + step * last;
        line.y2 = (edge[last] + LineYAt(line.x2, {x0, line.y1}, line.slope) + 1) / 2;
        line.valid = true;
        return line;
    }

private:
    int Count() const { return int(edge.size()); }
    bool IsLongEnough() const { return Count() >= std::max(2, staff.height / 3); }

    /// The outer edge of the first run that is thick enough, at or beyond a row; past one thin line at most.
    int EdgeAt(int x, int y) const
    {
        const auto beyond = [&](const Run& run) { return image.ColumnRunAt(x, downward ? run.end : run.start - 1); };
        Run run = image.ColumnRunAt(x, y);
        if (!run.black)
            run = beyond(run);
        if (run.black && run.Length() < leastRun)
            run = beyond(beyond(run));
        return !run.black ? -1 : downward ? run.start : run.end - 1;
    }

    void TraceBeamEdge()
    {
        const int lines = staff.LineCount();
        const int largestJump = lines < 4 ? (staff.Space() + 1) / 2 : (staff.height + lines - 1) / (2 * lines - 2);
        int y = line.y1;
        if (const Run run = image.ColumnRunAt(x0, y); !run.black)
            y = y - run.start < run.end - y ? run.start - 1 : run.end;
        edge.assign(1, y);
        for (int x = x0 + step;; x += step) {
            const int next = EdgeAt(x, edge.back());
            const int expected = Count() < 2 ? edge.back() : 2 * edge.back() - edge[Count() - 2];
            if (next < 0 || std::abs(next - edge.back()) > largestJump || std::abs(next - expected) > largestJump)
                return;
            edge.push_back(next);
        }
    }

    /// How many beam lines a run of this length is; 0 for none.
    int LinesIn(int length) const
    {
        if (length < leastRun)
            return 0;
        const int lines =
            (length + (length < usualThickness ? usualThickness / 3 + 1 : usualThickness / 2)) / usualThickness;
        return lines > 2 ? (4 * length + 3 * usualThickness) / (5 * usualThickness)
                         : lines; // with the gaps between them
    }

    bool CountBeamLines()
    {
        std::array<int, MostMergedLines + 1> tally{}, lengths{};
        int misses = 0;
        for (int i = 1, inARow = 0; i < Count(); ++i) {
            const int length = image.ColumnRunAt(x0 + i * step, edge[i]).Length(), lines = LinesIn(length);
            if (lines == 0 && ++inARow > MostMissesInARow) {
                misses -= MostMissesInARow;
                edge.resize(i + 1);
            }
            else if (lines == 0) {
                ++misses;
            }
            else if (lines <= MostMergedLines) {
                ++tally[lines], lengths[lines] += length, inARow = 0;
            }
        }
        const auto frequent =
            std::find_if(tally.begin(), tally.end(), [](int n) { return n >= LeastColumnsOfOneKind; });
        if (misses > Count() / 16 || frequent == tally.end())
            return false;
        line.lineCount = int(frequent - tally.begin());
        const int whole = RoundedMean(lengths[line.lineCount], *frequent);
        if (whole / line.lineCount * line.lineCount <= (staff.height + 2) / 4)
            line.lineCount = 1;
        line.thickness = whole / line.lineCount;
        return true;
    }

    /// The slope of the least-squares line through a few columns of the edge.
    double SlopeFrom(int first) const
    {
        const int* y = &edge[first];
        return step * (2 * (y[4] - y[0]) + y[3] - y[1]) / 10.0;
    }

    /// Takes the mean of local slopes up to where the edge turns away, and cuts off what leaves that line.
    void FitBeamTrace()
    {
        if (Count() <= 3 * FitLength + 1) {
            line.slope = double(edge.back() - edge.front()) / (step * (Count() - 1));
            return;
        }
        int end = Count(), fits = 1, outliers = 0;
        double sum = SlopeFrom(FitStart), least = sum, most = sum;
        for (int first = FitStart + 2; first + 2 * FitLength <= Count(); first += 2) {
            const double slope = SlopeFrom(first);
            if (slope - least <= 1 && most - slope <= 1) {
                sum += slope, ++fits, outliers = 0;
                least = std::min(least, slope), most = std::max(most, slope);
            }
            else if (++outliers > MostMissesInARow) {
                end = first + FitLength + 3;
                break;
            }
        }
        line.slope = sum / fits;
        const CPoint anchor(x0 + step * FitStart, edge[FitStart]);
        for (int cut = 0; cut < FitLength; ++cut, --end)
            if (LineDistance({x0 + step * (end - 1), edge[end - 1]}, anchor, line.slope) <= (usualThickness + 1) / 2)
                break;
        edge.resize(end);
    }

    /// Its columns are nearly as long as those of a beam, but it is thinner across.
    bool IsSteepSlur() const
    {
        return std::abs(line.slope) > SteepSlope && line.lineCount == 1 &&
               3 * line.thickness < 2 * usualThickness * std::hypot(1, line.slope);
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const int x0, step;
    const bool downward; // the beam lies below its traced edge
    const int leastRun, usualThickness;
    BeamLine line;
    static inline thread_local std::vector<int> edge; // a row for each column; kept, so that no stem allocates
};

/// Whether a band that is black at the column goes on for a third of the way and then ends, or goes on all the way.
bool EndsCleanly(const Profile& band, bool fromLeft, int height)
{
    const int half = (height + 1) / 2;
    int exceptions = 0;
    bool lasts = true;
    for (int i = 0; i < band.Size(); ++i) {
        const int ink = band[fromLeft ? i : band.Size() - 1 - i];
        if (lasts && ink < half && ++exceptions == 2) {
            if (i <= (band.Size() + 2) / 3)
                return false;
            lasts = false, exceptions = 0;
        }
        else if (!lasts) {
            exceptions += ink > half;
        }
    }
    return exceptions <= (band.Size() + 4) / 8;
}

} // namespace

BeamLine TraceBeam(CPoint start, int towardX, int limitY, StaveParams& staff)
{
    const bool downward = start.y < limitY;
    BeamLine line = BeamTracer(start, start.x < towardX ? 1 : -1, downward, staff).Trace();
    const int twoSpaces = staff.LineCount() < 3 ? 2 * staff.Space() : staff.height / ((staff.LineCount() - 1) / 2);
    if (line.valid && line.Length() >= twoSpaces)
        staff.AddBeamThickness(line.thickness, line.lineCount);
    if (!downward)
        line.thickness = -line.thickness;
    return line;
}

const Profile& SlantedBandProfile(const CRunLengthImage& image, CPoint origin, CSize size, double slope,
                                  Profile& buffer)
{
    static_cast<ProfileStats&>(buffer) = {};
    buffer.counts.clear();
    for (int x = origin.x; size.cy > 0 && x < std::min(image.Width(), origin.x + size.cx); ++x) {
        const int top = LineYAt(x, origin, slope);
        const int ink = image.ColumnProfile(image.Clipped({x, top, x + 1, top + size.cy})).total;
        buffer.min = buffer.counts.empty() ? ink : std::min(buffer.min, ink);
        buffer.max = std::max(buffer.max, ink);
        buffer.total += ink;
        buffer.counts.push_back(ink);
    }
    buffer.mean = RoundedMean(buffer.total, buffer.Size());
    return buffer;
}

bool FindSlantedBand(const CRunLengthImage& image, BeamRows& rows, int fromX, int toX, double slope)
{
    constexpr int Slices = 21; // each a quarter of the line high, and an eighth further than the one before
    const int width = std::abs(toX - fromX), height = std::abs(rows.inner - rows.outer);
    if (height < 4 || width < 4)
        return false;
    thread_local Profile band;
    const int left = std::min(fromX, toX), toLeft = int(std::lround((left - fromX) * slope));
    const int step = (rows.outer < rows.inner ? height + 2 : -height - 2) / 4, thickness = std::abs(step);

    std::array<int, Slices> means{};
    int found = -1;
    for (int i = 0; i < Slices; ++i) {
        const int top = rows.outer + std::min(step, 0) + i / 2 * step + i % 2 * (step / 2);
        means[i] = SlantedBandProfile(image, {left, top + toLeft}, {width, thickness}, slope, band).mean;
        const bool isBlack = i >= 4 && means[i - 4] + means[i - 2] + means[i] >= (12 * thickness + 4) / 5;
        if (isBlack && found < 0)
            found = top - (step > 0 ? 2 : 3) * step;
        if (isBlack)
            rows.blackEnd = top + std::max(step, 0);
        else if (found >= 0)
            break;
    }
    if (found < 0)
        return false;
    rows.inner += found - rows.outer;
    rows.outer = found;

    const int farX = std::clamp(2 * toX - fromX, 0, image.Width() - 1), farLeft = std::min(fromX, farX);
    const CPoint origin(farLeft, LineYAt(farLeft, {fromX, std::min(rows.outer, rows.inner)}, slope));
    return EndsCleanly(SlantedBandProfile(image, origin, {std::abs(farX - fromX), height}, slope, band), fromX < farX,
                       height);
}

} // namespace vx
