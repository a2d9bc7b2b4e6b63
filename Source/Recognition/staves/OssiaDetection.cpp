/*
 * Deals with small extra staves that stand above the staves of a page, in two ways. Before the
 * systems are known, neighbouring staves of the table are compared, and a small one close above a
 * larger one is taken out, leaving only its place. Later the image is searched above each bar for
 * five even dark rows, from which a new staff record is built. That record enters the staff table
 * and both barline tables at the same index, which keeps them in step. It takes over its host's
 * link upwards, and the host is linked to it instead.
 */
#include "Recognition/staves/OssiaDetection.h"

#include "Recognition/staves/StaffZones.h"

namespace vx {

namespace {

constexpr int Lines = 5;
constexpr int ShortestOssia = 5;         // spaces of its staff
constexpr double LargestOssia = 0.9;     // of its staff, in height and in length
constexpr double LineShare = 0.7;        // of the area's width that a line covers
constexpr double LargestGapChange = 0.2; // from one gap between lines to the next

/// The middle rows of the first five lines, if they are evenly spaced.
std::vector<int> EvenLines(const Profile& rows, int leastInk, int top)
{
    std::vector<int> lines;
    for (const Span line : rows.StretchesAtLeast(leastInk))
        lines.push_back(top + (line.first + line.end - 1) / 2);
    if (lines.size() < Lines)
        return {};
    lines.resize(Lines);
    // Each gap is compared with the one before, not with the first: after a gap of 10 a gap of 12
    // passes and one of 13 does not.
    for (int k = 2; k < Lines; ++k)
        if (const int before = lines[k - 1] - lines[k - 2];
            std::abs(lines[k] - lines[k - 1] - before) > LargestGapChange * before)
            return {};
    return lines;
}

/// The barlines of its staff that it passes, between one at each of its ends.
BarlineRow BarlinesOfOssia(const StaffRecord& ossia, const BarlineRow& ofHost)
{
    const auto at = [&](int x0, int x1) {
        return BarlineEntry{x0, ossia.First().Top(), x1, ossia.First().Bottom(), StrokeKind::Thin};
    };
    // The entries at the ends have no width. Those between keep the columns of the host's
    // barlines, but all become thin, and one within a space of an end is left out because the end
    // already has its own.
    BarlineRow row{at(ossia.xStart, ossia.xStart)};
    for (const BarlineEntry& barline : ofHost)
        if (barline.x0 > ossia.xStart + ossia.space && barline.x1 < ossia.xEnd - ossia.space)
            row.push_back(at(barline.x0, barline.x1));
    row.push_back(at(ossia.xEnd, ossia.xEnd));
    return row;
}

} // namespace

std::vector<CRect> TakeOutOssias(StaffTable& staves)
{
    std::vector<CRect> places;
    // Goes upwards so that erasing a row leaves the rows still to come in place. A second small
    // staff above the first is then compared with the same host.
    for (int i = staves.Count() - 2; i >= 0; --i) {
        const StaffRecord &small = staves[i], &host = staves[i + 1];
        const StaffSegment lines = small.First(), below = StaffLinesAt(host, small.xStart);
        const bool isSmall = small.space < LargestOssia * host.space &&
                             small.xEnd - small.xStart < LargestOssia * (host.xEnd - host.xStart);
        if (isSmall && lines.Bottom() < below.Top() && below.Top() - lines.Bottom() < 2 * below.Height()) {
            places.emplace_back(small.xStart, lines.Top() - small.space, small.xEnd, lines.Bottom() + small.space);
            staves.staves.erase(staves.staves.begin() + i);
        }
    }
    return places;
}

std::optional<StaffRecord> DetectOssia(const CRunLengthImage& image, CRect area, const StaffRecord& host)
{
    area.Grow(0, host.space, 0, -host.space);
    const int leastInk = int(LineShare * area.Width());
    // With host spaces of 20 the area must be at least 143 columns wide, as 0.7 of that gives the
    // 100 columns of ink required.
    if (area.IsEmpty() || leastInk < ShortestOssia * host.space)
        return std::nullopt;
    const Profile rows = image.Rows(area);
    const std::vector<int> lines = EvenLines(rows, leastInk, area.top);
    if (lines.empty())
        return std::nullopt;
    // The box starts without width in the middle of the area; only its growth shows how long the
    // lines are.
    CRect box(area.Center().x, lines.front(), area.Center().x, lines.back());
    image.GrowBoxHorizontally(box);
    if (box.Width() < ShortestOssia * host.space)
        return std::nullopt;

    StaffRecord ossia;
    ossia.ossiaStaff = true;
    ossia.flags = StaffLink::Below | (host.flags & StaffLink::Above);
    ossia.sideGroupFlags = host.sideGroupFlags;
    ossia.space = RoundedMean(box.Height(), Lines - 1);
    // Counts the dark rows down to half a space below the fifth line, which gives the thickness of
    // the five lines together without any line further down.
    ossia.lineSum = rows.CountAtLeast(leastInk, {0, box.bottom - area.top + ossia.space / 2});
    ossia.segmentCount = 2;
    ossia.segments[0] = {0, Lines, {}, ossia.space};
    std::copy(lines.begin(), lines.end(), ossia.segments[0].lineY.begin());
    ossia.segments[1] = ossia.segments[0];
    ossia.SetStart(std::max(box.left, host.xStart));
    ossia.SetEnd(std::min(box.right, host.xEnd));
    return ossia;
}

std::vector<int> RecognizeOssias(const CRunLengthImage& image, StaffTable& staves, PageBarlines& barlines)
{
    std::vector<int> rows;
    for (int staff = 0; staff < staves.Count(); ++staff)
        for (int bar = 0, searchedTo = 0; staves.Count() < staves.Capacity(); ++bar) {
            const std::optional<SearchZones> zones =
                BarZones(image, staves, staff, barlines.onStaves[staff], bar, searchedTo);
            if (!zones)
                break;
            const std::optional<StaffRecord> ossia = DetectOssia(image, zones->above, staves[staff]);
            if (!ossia)
                continue;
            // The flag must be set before the insertion, which moves the host down by one row.
            staves[staff].flags |= StaffLink::Above;
            staves.staves.insert(staves.staves.begin() + staff, *ossia);
            barlines.onStaves.insert(barlines.onStaves.begin() + staff,
                                     BarlinesOfOssia(*ossia, barlines.onStaves[staff]));
            barlines.inGaps.emplace(barlines.inGaps.begin() + staff);
            // The index follows the host to its new row, so the loop goes on with its next bar.
            // Later ossias go in below the rows already noted, which therefore stay valid: one
            // ossia above each of two staves gives the rows 0 and 2.
            rows.push_back(staff++);
            searchedTo = ossia->xEnd;
        }
    return rows;
}

} // namespace vx
