#include "Recognition/staves/PageBend.h"

#include "ImageEditor/ImageRotation.h"
#include "Recognition/staves/StaffTracer.h"

#include <cmath>
#include <numeric>

namespace vx {

namespace {

constexpr int LeastStaff = 2; // a part of the page's width; shorter staves say little
constexpr int LeastBend = 2;  // a part of a space; pages that are bent less are read as well

double Median(std::vector<double> values)
{
    if (values.empty())
        return 0;
    const auto middle = values.begin() + values.size() / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

/// A staff that has been followed: its usual row, and how far it lies below that in each of the page's strips.
struct Course
{
    double level = 0;
    std::vector<double> drops; ///< NAN where the staff does not reach
};

Course CourseOf(const StaffTracer::Path& path, int strips, int stripWidth)
{
    Course course;
    std::vector<double> rows;
    for (int strip = 0; strip < strips; ++strip) {
        const int first = strip * stripWidth - path.left, end = first + stripWidth;
        if (first < 0 || end > int(path.rows.size())) {
            course.drops.push_back(NAN);
            continue;
        }
        rows.push_back(std::accumulate(path.rows.begin() + first, path.rows.begin() + end, 0.) / stripWidth);
        course.drops.push_back(rows.back());
    }
    course.level = Median(rows);
    for (double& drop : course.drops)
        drop -= course.level;
    return course;
}

std::vector<Course> FollowStaves(const CRunLengthImage& image, const StaffMetrics& metrics, int strips, int stripWidth)
{
    const StaffTracer tracer(image, metrics);
    std::vector<BareSpot> spots = tracer.FindBareSpots();
    const auto fromMiddle = [&](const BareSpot& spot) { return std::abs(2 * spot.x - image.Width()); };
    std::stable_sort(spots.begin(), spots.end(),
                     [&](const BareSpot& a, const BareSpot& b) { return fromMiddle(a) < fromMiddle(b); });
    std::vector<StaffTracer::Path> paths;
    std::vector<Course> courses;
    for (const BareSpot& spot : spots) {
        const auto leadsThere = [&](const StaffTracer::Path& path) {
            return spot.x >= path.left && spot.x < path.Right() &&
                   std::abs(path.rows[spot.x - path.left] - spot.rows[0]) < FullStaffLines * metrics.spacing;
        };
        if (std::any_of(paths.begin(), paths.end(), leadsThere))
            continue;
        paths.push_back(tracer.CourseOf(spot));
        if (LeastStaff * int(paths.back().rows.size()) >= image.Width())
            courses.push_back(CourseOf(paths.back(), strips, stripWidth));
    }
    return courses;
}

struct Line
{
    double start = 0, slope = 0;

    double At(double place) const { return start + slope * place; }
};

/// The line that most of the points follow, whatever has led the others astray.
Line FitLine(const std::vector<std::pair<double, double>>& points)
{
    std::vector<double> slopes, starts;
    for (const auto& [x, y] : points)
        for (const auto& [otherX, otherY] : points)
            if (otherX > x)
                slopes.push_back((otherY - y) / (otherX - x));
    const double slope = Median(slopes);
    for (const auto& [x, y] : points)
        starts.push_back(y - slope * x);
    return {Median(starts), slope};
}

/// How far the strips lie from the way that most of them take. A page that only lies a little askew stays as it is.
std::vector<double> BendOf(const std::vector<double>& drops)
{
    std::vector<std::pair<double, double>> points;
    for (size_t i = 0; i < drops.size(); ++i)
        points.emplace_back(i, drops[i]);
    const Line straight = FitLine(points);
    std::vector<double> bend;
    for (const auto& [strip, drop] : points)
        bend.push_back(drop - straight.At(strip));
    return bend;
}

/// For each column, straight from the middle of one strip to that of the next.
std::vector<double> ByColumns(const std::vector<double>& strips, int stripWidth, int width)
{
    std::vector<double> columns(width);
    for (int x = 0; x < width; ++x) {
        const double place = std::clamp((x + 0.5) / stripWidth - 0.5, 0., double(strips.size() - 1));
        const size_t before = size_t(place), after = std::min(before + 1, strips.size() - 1);
        columns[x] = strips[before] + (place - before) * (strips[after] - strips[before]);
    }
    return columns;
}

/// The strips that most staves reach. Beyond them, one that was followed too far would speak for all.
Span CommonStrips(const std::vector<Course>& courses, int strips)
{
    const auto isCommon = [&](int strip) {
        const auto reachesIt = [&](const Course& course) { return !std::isnan(course.drops[strip]); };
        return 2 * std::count_if(courses.begin(), courses.end(), reachesIt) > int(courses.size());
    };
    int first = 0, end = strips;
    while (first < end && !isCommon(first))
        ++first;
    while (first < end && !isCommon(end - 1))
        --end;
    return {first, end};
}

} // namespace

PageBend PageBend::Of(const CRunLengthImage& image, const StaffMetrics& metrics)
{
    const int stripWidth = 2 * metrics.spacing, strips = stripWidth > 0 ? image.Width() / stripWidth : 0;
    const std::vector<Course> courses = FollowStaves(image, metrics, strips, stripWidth);
    const Span common = CommonStrips(courses, strips);
    if (common.end - common.first < 2)
        return {};

    std::vector<double> top, bottom;
    for (int strip = common.first; strip < common.end; ++strip) {
        std::vector<std::pair<double, double>> drops;
        for (const Course& course : courses)
            if (!std::isnan(course.drops[strip]))
                drops.emplace_back(course.level, course.drops[strip]);
        const Line fit = FitLine(drops);
        top.push_back(fit.At(0)), bottom.push_back(fit.At(image.Height()));
    }
    top = BendOf(top), bottom = BendOf(bottom);

    double most = 0; // on any staff
    for (const Course& course : courses)
        for (size_t i = 0; i < top.size(); ++i)
            most = std::max(most, std::abs(top[i] + (bottom[i] - top[i]) * course.level / image.Height()));
    if (LeastBend * most < metrics.spacing)
        return {};
    for (std::vector<double>* bend : {&top, &bottom}) {
        // The staves end within the next strips.
        const double before = 2 * (*bend)[0] - (*bend)[1], after = 2 * bend->back() - bend->end()[-2];
        bend->insert(bend->begin(), common.first, before);
        bend->insert(bend->end(), strips - common.end, after);
    }
    return {ByColumns(top, stripWidth, image.Width()), ByColumns(bottom, stripWidth, image.Width())};
}

int Straighten(ToolkitImage& page, const PageBend& bend)
{
    if (bend.IsFlat())
        return ImageOk;
    const int height = ImageHeight(page);
    return MoveWithinColumns(page, [&](int y, std::vector<int>& drops) {
        for (size_t x = 0; x < drops.size(); ++x) {
            const double drop = bend.atTop[x] + (bend.atBottom[x] - bend.atTop[x]) * y / height;
            // Where the page is nearly straight, steps in thin lines would do more harm than good.
            drops[x] = int(std::lround(std::copysign(std::max(0., std::abs(drop) - 1), drop)));
        }
    });
}

} // namespace vx
