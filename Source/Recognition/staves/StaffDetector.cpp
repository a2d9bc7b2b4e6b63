// The second half of the staff detector. Needs the lines of the page; leaves its staves in reading order.

#include "Recognition/staves/StaffDetector.h"

#include "Recognition/staves/StaffTracer.h"

#include <climits>
#include <tuple>

namespace vx {

namespace {

constexpr int UsualSpacing = 20;        // pixels, for a page that gives no other
constexpr int LongestWayToBeam = 2;     // spaces; a staff of one line stands farther from its neighbours
constexpr int LeastStaffUnderBeams = 3; // it is at least this part of the page's width
constexpr int ContentEdge = 5;          // pixels; a single line nearer to the edge is a frame or a shadow
constexpr int LeastStavesOfBookPage = 2;

// The tolerance itself still passes here, but not in Nearer: a difference of 5 satisfies Within(a,
// b, 5) and fails Nearer(a, b, 5).
bool Within(int a, int b, int tolerance) { return std::abs(a - b) <= tolerance; }
bool Nearer(int a, int b, int limit) { return std::abs(a - b) < limit; }

bool HaveSameEnds(const CRect& a, const CRect& b, int limit)
{
    return Nearer(a.left, b.left, limit) && Nearer(a.right, b.right, limit);
}

// A line that is alone in its staff still counts as free, because such a staff is provisional;
// TakeFreeLine dissolves it when the line goes elsewhere. Lines without segments were joined to
// another or clipped away, and must not be used again.
bool IsFree(const DetectedLine& line)
{
    return !line.segments.empty() && (!line.owner || line.owner->LineCount() == 1);
}

bool IsFull(const DetectedStaff& staff) { return staff.LineCount() >= FullStaffLines; }
// A single line is left out on purpose: it has no gap that could tell where its missing neighbours
// should be.
bool LacksLines(const DetectedStaff& staff) { return staff.LineCount() >= 2 && !IsFull(staff); }

bool AreOneStaff(const DetectedStaff& a, const DetectedStaff& b)
{
    const auto surrounds = [](const CRect& outer, const CRect& inner) {
        return outer.top < inner.top && outer.bottom > inner.bottom;
    };
    if (surrounds(a.bounds, b.bounds) || surrounds(b.bounds, a.bounds))
        return true;
    const int smallestGap = std::min(a.SmallestGap(), b.SmallestGap());
    // When one staff lies above the other, one difference is negative and the larger is the gap
    // between the facing lines. Lines at 100 and 120 against 155 and 175 give -75 and 35; 35 is
    // less than twice the gap of 20, so they are one staff. Two single lines have no gap to
    // compare with, and SmallestGap() then answers INT_MAX, which must not be doubled.
    const int distance =
        std::max(a.lines.front()->centre - b.lines.back()->centre, b.lines.front()->centre - a.lines.back()->centre);
    return smallestGap != INT_MAX && distance < 2 * smallestGap;
}

bool IsEven(const StaffSegment& lines)
{
    int least = INT_MAX, most = 0;
    for (int i = 1; i < lines.lineCount; ++i) {
        least = std::min(least, lines.lineY[i] - lines.lineY[i - 1]);
        most = std::max(most, lines.lineY[i] - lines.lineY[i - 1]);
    }
    // With a spacing of 20 the gaps may differ by 3 pixels, and never is less than 2 allowed.
    // Fewer than two lines leave most at 0 and least at INT_MAX, and so count as even.
    return most - least <= std::max(2, lines.spacing / 6);
}

/// Whether the lines turn there so sharply, as at the fold of a book, that a straight course would leave them.
bool IsBentAt(const StaffSegment& lines, const StaffSegment& before, const StaffSegment& after)
{
    // Sums over all lines twice the distance of the row from the mean of its two neighbours, which
    // presumes that the segment lies midway between them. Summing with the sign lets the jitter of
    // single lines cancel out.
    int away = 0;
    for (int i = 0; i < lines.lineCount; ++i)
        away += 2 * lines.lineY[i] - before.lineY[i] - after.lineY[i];
    // The lines must be off by a fourteenth of the spacing on average: five lines with a spacing
    // of 20 need a sum of 15, which is 1.5 pixels for each line.
    return 7 * std::abs(away) >= lines.lineCount * lines.spacing;
}

} // namespace

// Keeps the lines sorted from top to bottom, which front(), back() and the gaps rely on. The staff
// stores a pointer, so the line has to stay where it is in memory. A former owner is not told and
// still lists the line; the caller has to dissolve or erase it.
void DetectedStaff::AddLine(DetectedLine& line)
{
    line.owner = this;
    const auto isBelow = [&](const DetectedLine* other) { return other->centre > line.centre; };
    lines.insert(std::find_if(lines.begin(), lines.end(), isBelow), &line);
    bounds.UnionWith(line.bounds);
}

// Shortens the lines themselves, so what lies outside the rectangle is lost to later steps too. A
// line with nothing left inside drops out, which may leave the staff empty; bounds become the
// rectangle even where the lines are shorter.
void DetectedStaff::ClipTo(const CRect& rect)
{
    bounds = rect;
    for (DetectedLine* line : lines) {
        std::vector<CRect> kept;
        for (const CRect& segment : line->segments)
            if (CRect part; IntersectRect16(part, segment, rect))
                kept.push_back(part);
        line->segments = std::move(kept);
        line->UpdateBounds();
    }
    const auto isGone = [](const DetectedLine* line) { return line->segments.empty(); };
    lines.erase(std::remove_if(lines.begin(), lines.end(), isGone), lines.end());
}

// The rectangle of a slanting staff is higher than the staff is at any one column, so the point
// must also lie between the outer lines at x. The margin widens the rows but not the columns. The
// staff must have at least one line.
bool DetectedStaff::Covers(int x, int y, int margin) const
{
    return x >= bounds.left && x < bounds.right && y > bounds.top - margin && y < bounds.bottom + margin &&
           y > lines.front()->RowAt(x) - margin && y < lines.back()->RowAt(x) + margin;
}

int DetectedStaff::RowOfLine(int index, int x) const
{
    // How far past its ends a line is still believed: two gaps, or nothing for a single line.
    const int gap = LineCount() > 1 ? MeanGap() : 0;
    const auto reaches = [&](const DetectedLine& line) {
        return x >= line.bounds.left - 2 * gap && x <= line.bounds.right + 2 * gap;
    };
    for (int distance = 0; distance < LineCount(); ++distance)
        for (const int i : {index - distance, index + distance})
            if (i >= 0 && i < LineCount() && reaches(*lines[i]))
                return lines[i]->RowAt(x) + (index - i) * gap;
    return lines[index]->RowAt(x);
}

// Measured between the outer lines alone, so a missing inner line widens it: rows 100, 120, 160
// and 180 give 80 / 3 and not 20.
int DetectedStaff::MeanGap() const
{
    return RoundedMean(lines.back()->centre - lines.front()->centre, LineCount() - 1);
}

// Answers INT_MAX for fewer than two lines, so callers must test for that or count the lines
// before they calculate with it.
int DetectedStaff::SmallestGap() const
{
    int smallest = INT_MAX;
    for (int i = 0; i + 1 < LineCount(); ++i)
        smallest = std::min(smallest, Gap(i));
    return smallest;
}

// The index of the line over the widest gap, the uppermost if several are equally wide. It is 0
// for two lines or fewer.
int DetectedStaff::AboveLargestGap() const
{
    int largest = 0;
    for (int i = 1; i + 1 < LineCount(); ++i)
        if (Gap(i) > Gap(largest))
            largest = i;
    return largest;
}

// Lines with matching ends are first gathered into rough staves, which are then split, filtered,
// completed and merged, and at last checked against the image. Full staves are the measure for all
// others, so without one the middle steps are skipped and the filter waits until the repair may
// have traced some. A staff that fails a step is dissolved, which frees its lines for the next
// steps. The answer is false if there is no content or spacing, if no full staff turns up, or if
// no staff is left at the end.
bool CStaffDetector::Detect()
{
    content = FindContentRect();
    if (content.IsEmpty() || metrics.spacing == 0)
        return false;
    FindSegments();
    BuildLines();

    BuildStaves();
    SplitStaves();
    const bool hasFullStaves = FilterStaves();
    if (hasFullStaves) {
        // The first pass may have broken wide pairs into single lines after it compared the ends;
        // this one tests those too, and measures the reference spacing without the staves just
        // dropped.
        FilterStaves();
        CompleteStaves();
        MergeStaves();
    }
    RepairStaves();
    if (!hasFullStaves) // Only now can they tell that a long pedal line is no staff.
        FilterStaves();
    if (std::none_of(staves.begin(), staves.end(), IsFull))
        return false;
    GroupStaves();
    // Has to come before the single lines are judged, since their distance from other staves and
    // the ink above them are measured in pageSpacing.
    MeasurePageSpacing();
    DropSingleLineStaves();
    for (DetectedStaff& staff : staves)
        TrimEnds(staff);
    RemoveEmptyStaves();
    // Comes last because a staff dropped above may have been the first or last of its group.
    MarkEndsOfGroups();
    return !staves.empty();
}

// The list keeps its elements in place, so references and owner pointers survive this. A loop over
// the staves that is under way will reach the new staff as well.
DetectedStaff& CStaffDetector::NewStaff() { return staves.emplace_back(); }

// The staff stays in the list without lines until RemoveEmptyStaves, so this may be called inside
// a loop over the staves. Whoever calls it must see to that removal before code that expects lines
// in each staff.
void CStaffDetector::Dissolve(DetectedStaff& staff)
{
    // Lines that have already been added to another staff keep their new owner; SplitStaves and
    // FilterStaves move lines first and dissolve the old staff afterwards.
    for (DetectedLine* line : staff.lines)
        if (line->owner == &staff)
            line->owner = nullptr;
    staff.lines.clear();
}

void CStaffDetector::RemoveEmptyStaves()
{
    staves.remove_if([](const DetectedStaff& staff) { return staff.lines.empty(); });
}

// Expects a line that passes IsFree, so the staff it may dissolve holds no other line.
void CStaffDetector::TakeFreeLine(DetectedStaff& staff, DetectedLine& line)
{
    if (line.owner)
        Dissolve(*line.owner);
    staff.AddLine(line);
}

/// Puts together all lines that begin and end alike, however many staves they are.
void CStaffDetector::BuildStaves()
{
    for (DetectedLine& line : lines) {
        if (line.owner || line.segments.empty())
            continue;
        // The first staff that accepts the line ends the search, and OfferLine has already added
        // it by then. Which staff that is depends on the order of the staves.
        if (std::none_of(staves.begin(), staves.end(), [&](DetectedStaff& staff) { return OfferLine(line, staff); }))
            NewStaff().AddLine(line);
    }
}

/// A staff takes a line with both its ends, or one that has them together with another piece in the same rows.
bool CStaffDetector::OfferLine(DetectedLine& line, DetectedStaff& staff)
{
    const CRect own = line.bounds, &wanted = staff.bounds;
    if (std::min(std::abs(wanted.top - own.bottom), std::abs(wanted.bottom - own.top)) > 100 * own.Height())
        return false;
    // A twentieth of the shorter of the two, and at least 1: a line of 1000 pixels may miss an end
    // by 51.
    const int tolerance = std::min(own.Width(), wanted.Width()) / 20 + 1;
    const bool hasLeft = Within(own.left, wanted.left, tolerance),
               hasRight = Within(own.right, wanted.right, tolerance);
    if (hasLeft && hasRight)
        staff.AddLine(line);
    // Both ends fit and the line is in, or neither does and it is refused. With exactly one end
    // the search for the missing piece goes on.
    if (hasLeft == hasRight)
        return hasLeft;

    for (DetectedLine& other : lines) {
        const CRect& piece = other.bounds;
        // The piece must have just the end that the line lacks, and not the other one.
        const bool hasOtherEnd = Within(piece.left, wanted.left, tolerance) == hasRight &&
                                 Within(piece.right, wanted.right, tolerance) == hasLeft;
        // The rows may lie 2 pixels apart, but the columns have to meet or overlap.
        const bool touches = piece.top - 2 <= own.bottom && own.top - 2 <= piece.bottom && piece.left <= own.right &&
                             own.left <= piece.right;
        if (other.owner || other.segments.empty() || !hasOtherEnd || !touches)
            continue;
        // JoinLines keeps its first argument and empties the second, so the staff must get the
        // left piece, even when that is not the line offered.
        DetectedLine& left = hasLeft ? line : other;
        JoinLines(left, hasLeft ? other : line);
        staff.AddLine(left);
        return true;
    }
    return false;
}

/// The right line is gone afterwards.
void CStaffDetector::JoinLines(DetectedLine& left, DetectedLine& right)
{
    // Pieces of the right line that end before the left one does are skipped, so that an overlap
    // is not counted twice. If the left line ends at 500, a segment from 450 to 480 is dropped,
    // and the copy starts with one from 490 to 560. This needs the segments in order from left to
    // right.
    const auto reachesOn = [&](const CRect& segment) { return segment.right >= left.bounds.right; };
    left.segments.insert(left.segments.end(), std::find_if(right.segments.begin(), right.segments.end(), reachesOn),
                         right.segments.end());
    left.ChainSegments();
    // The owner has to go before the line is reset, or it would keep an empty line. The reset line
    // stays in its place, and the loops pass it over because it has no segments.
    if (right.owner)
        Dissolve(*right.owner);
    right = {};
}

void CStaffDetector::SplitStaves()
{
    for (DetectedStaff& staff : staves) {
        if (staff.LineCount() < 3)
            continue;
        // Gaps of 20 with one of 60 or more are cut there. The halves go to the end of the list,
        // where this loop meets them again, so a block of many staves is cut until each part is
        // even enough or has fewer than three lines.
        if (staff.LineCount() <= MostLinesOfOneStaff && staff.LargestGap() < 3 * staff.SmallestGap())
            continue;
        const int lastOfUpper = staff.AboveLargestGap();
        DetectedStaff &upper = NewStaff(), &lower = NewStaff();
        for (int i = 0; i < staff.LineCount(); ++i)
            (i <= lastOfUpper ? upper : lower).AddLine(*staff.lines[i]);
        Dissolve(staff);
    }
    RemoveEmptyStaves();
}

/// The letters before a staff of one line stand in its row, and seem to continue it.
static void CutOffName(DetectedStaff& staff, const CRect& fullStaves)
{
    constexpr int LongestName = 8; // a part of the width of the staves
    // If the full staves are 2000 pixels wide, a line may stick out by up to 249 on the left and
    // is cut back, provided that its right end is within 11 pixels of theirs.
    const int tolerance = fullStaves.Width() / 200 + 1, name = fullStaves.left - staff.bounds.left;
    if (staff.LineCount() == 1 && name > 0 && LongestName * name < fullStaves.Width() &&
        Within(staff.bounds.right, fullStaves.right, tolerance))
        staff.ClipTo({fullStaves.left, staff.bounds.top, staff.bounds.right, staff.bounds.bottom});
}

/// Drops what has fewer lines than a full staff and other ends than any, and what is far too wide-meshed.
bool CStaffDetector::FilterStaves()
{
    CRect allFull;
    for (const DetectedStaff& staff : staves)
        if (IsFull(staff))
            allFull.UnionWith(staff.bounds);
    // Nothing has been changed yet at this point, so Detect can safely put the filter off until
    // later.
    if (allFull.IsEmpty())
        return false;
    for (DetectedStaff& staff : staves) {
        CutOffName(staff, allFull);
        // A hairpin may be nearly as long as the staves around it, but begins and ends among their notes.
        const int limit =
            std::min(allFull.Width() / 20 + 1, staff.LineCount() <= 2 ? 2 * metrics.spacing : allFull.Width());
        // If the full staves span 2000 pixels the limit is 101, but for one or two lines with a
        // spacing of 20 it is 40. A full staff vouches for itself, so this loop never dissolves
        // one.
        const auto vouchesFor = [&](const DetectedStaff& full) {
            return IsFull(full) && HaveSameEnds(full.bounds, staff.bounds, limit);
        };
        if (!HaveSameEnds(staff.bounds, allFull, limit) && std::none_of(staves.begin(), staves.end(), vouchesFor))
            Dissolve(staff);
    }

    const int spacing = ReferenceSpacing();
    for (DetectedStaff& staff : staves) {
        if (staff.LineCount() < 2 || staff.MeanGap() <= 4 * spacing)
            continue;
        // Two lines so far apart may each be a staff of one line and get the chance to be one.
        // With more lines the staff is simply given up.
        if (staff.LineCount() == 2)
            for (DetectedLine* line : staff.lines)
                NewStaff().AddLine(*line);
        Dissolve(staff);
    }
    RemoveEmptyStaves();
    return true;
}

/// The smallest spacing that two staves share, or else the mean of all.
int CStaffDetector::ReferenceSpacing() const
{
    struct Cluster
    {
        int first, mean, count;
    };
    std::vector<Cluster> clusters;
    int sum = 0, count = 0;
    for (const DetectedStaff& staff : staves) {
        if (staff.LineCount() < 2)
            continue;
        const int gap = staff.MeanGap();
        sum += gap, ++count;
        // A gap joins a cluster if it is within a third of that cluster's first gap: 21 takes 14
        // to 28. Comparing with the first and not with the mean keeps a cluster from drifting.
        const auto alike = std::find_if(clusters.begin(), clusters.end(),
                                        [&](const Cluster& c) { return c.first >= 3 * std::abs(gap - c.first); });
        if (alike == clusters.end())
            clusters.push_back({gap, gap, 1});
        else
            *alike = {alike->first, (alike->mean * alike->count + gap) / (alike->count + 1), alike->count + 1};
    }
    int smallest = INT_MAX;
    for (const Cluster& cluster : clusters)
        if (cluster.count >= 2)
            smallest = std::min(smallest, cluster.mean);
    // No staff with two lines leaves sum and count at 0; the divisor of 1 makes the answer 0 then.
    return smallest != INT_MAX ? smallest : sum / std::max(count, 1);
}

void CStaffDetector::CompleteStaves()
{
    for (DetectedStaff& staff : staves) {
        // A staff that gets past this has at least two lines, so IsFree can never offer it one of
        // its own.
        if (!LacksLines(staff))
            continue;
        // Gaps of 20 and 40 are uneven, since 30 is less than 40. Inner gaps are filled first,
        // because a missing inner line would spoil the mean gap by which ExtendStaff looks
        // outwards.
        const auto isUneven = [&] { return staff.SmallestGap() + staff.SmallestGap() / 2 < staff.LargestGap(); };
        while (isUneven() && FillInnerGap(staff)) {
        }
        while (LacksLines(staff) && ExtendStaff(staff)) {
        }
    }
    RemoveEmptyStaves();
}

bool CStaffDetector::FillInnerGap(DetectedStaff& staff)
{
    const int above = staff.lines[staff.AboveLargestGap()]->centre, gap = staff.LargestGap();
    // Between lines at 100 and 140 it looks around row 120, less than 10 pixels away.
    DetectedLine* line = FindFreeLine(staff, above + gap / 2, gap / 4);
    if (!line)
        return false;
    // The trial works on copies, since AddLine changes the owner of the line it is given; the real
    // line and staff stay as they are if the gaps turn out too uneven.
    DetectedLine copy = *line;
    DetectedStaff trial = staff;
    trial.AddLine(copy);
    if (trial.LargestGap() >= 2 * trial.SmallestGap())
        return false;
    // The new line may be longer than the staff, and AddLine would widen the bounds with it.
    const CRect bounds = staff.bounds;
    TakeFreeLine(staff, *line);
    staff.ClipTo(bounds);
    // Clipping may have removed a line. Answering false then ends the loop in CompleteStaves,
    // which counts on each success adding one.
    return staff.LineCount() == trial.LineCount();
}

bool CStaffDetector::ExtendStaff(DetectedStaff& staff)
{
    const int gap = staff.MeanGap(), farthest = gap / 2 + 1;
    const int above = staff.lines.front()->centre - gap, below = staff.lines.back()->centre + gap;
    DetectedLine* found = nullptr;
    // Half the length of the staff is enough here, and neither end has to match. If several lines
    // fit, the last one is taken.
    for (DetectedLine& line : lines)
        if (IsFree(line) && line.bounds.Width() >= staff.bounds.Width() / 2 &&
            OverlapsHorizontally(line.bounds, staff.bounds) &&
            (Nearer(line.centre, above, farthest) || Nearer(line.centre, below, farthest)))
            found = &line;
    // Now lines with a matching end are tried, or two pieces that make one, first above the staff
    // and then below it.
    if (!found)
        found = FindFreeLine(staff, above, farthest);
    if (!found)
        found = FindFreeLine(staff, below, farthest);
    if (found)
        TakeFreeLine(staff, *found);
    return found;
}

/// The free line nearest to a row that is as long as the staff; or else two that are, joined into one.
DetectedLine* CStaffDetector::FindFreeLine(const DetectedStaff& staff, int row, int farthest)
{
    const CRect& wanted = staff.bounds;
    const int tolerance = wanted.Width() / 10;
    const auto hasLeft = [&](const DetectedLine* line) { return Nearer(line->bounds.left, wanted.left, tolerance); };
    const auto hasRight = [&](const DetectedLine* line) { return Nearer(line->bounds.right, wanted.right, tolerance); };
    std::vector<DetectedLine*> near;
    for (DetectedLine& line : lines)
        if (IsFree(line) && Nearer(line.centre, row, farthest))
            near.push_back(&line);

    DetectedLine *best = nullptr, *continuation = nullptr;
    for (DetectedLine* line : near) {
        const bool isLongEnough =
            Nearer(line->bounds.Width(), wanted.Width(), tolerance) || line->bounds.left < wanted.left;
        // farthest shrinks with each find, so the row must be tested again and the nearest line
        // wins.
        if ((hasLeft(line) || hasRight(line)) && isLongEnough && Nearer(line->centre, row, farthest))
            best = line, farthest = std::abs(line->centre - row);
    }
    if (best)
        return best;
    for (DetectedLine* left : near)
        for (DetectedLine* right : near) {
            // The pieces may be up to three tenths of the staff's width apart, and the mean of
            // their centres has to be near the row. For a staff of 1000 pixels the break must be
            // shorter than 300.
            const int gap = right->bounds.left - left->bounds.right, centre = (left->centre + right->centre) / 2;
            if (hasLeft(left) && hasRight(right) && gap > 0 && gap < 3 * tolerance && Nearer(centre, row, farthest))
                best = left, continuation = right, farthest = std::abs(centre - row);
        }
    // Joining waits until the loops are over, because it empties a line that near still points to.
    if (best)
        JoinLines(*best, *continuation);
    return best;
}

/// The lines of one staff come apart when some of them begin at a bracket or a name.
void CStaffDetector::MergeStaves()
{
    const int tolerance = content.Width() / 50 + 1;
    for (auto staff = staves.begin(); staff != staves.end(); ++staff) {
        // The left ends may differ, as they are what keeps such lines apart; the right ends have
        // to agree within a fiftieth of the content, and the rows must pass AreOneStaff.
        const auto rest = std::find_if(std::next(staff), staves.end(), [&](const DetectedStaff& other) {
            return !staff->lines.empty() && Within(staff->bounds.right, other.bounds.right, tolerance) &&
                   AreOneStaff(*staff, other);
        });
        if (rest == staves.end())
            continue;
        // The merged staff begins where the later of the two does, which cuts off the bracket or
        // name.
        const int left = std::max(staff->bounds.left, rest->bounds.left);
        for (DetectedLine* line : rest->lines)
            staff->AddLine(*line);
        staff->ClipTo({left, staff->bounds.top, staff->bounds.right, staff->bounds.bottom});
        staves.erase(rest);
    }
    RemoveEmptyStaves();
}

/// Staves that the page does not bear out are traced anew, and so are those that were lost with their broken lines.
void CStaffDetector::RepairStaves()
{
    // IsPartOfStaff looks at the lines of the page and not at who owns them, so the order in which
    // staves are dissolved here makes no difference.
    for (DetectedStaff& staff : staves)
        if (IsPartOfStaff(staff))
            Dissolve(staff);
    RemoveEmptyStaves();

    const StaffTracer tracer(image, metrics);
    for (DetectedStaff& staff : staves)
        if (!tracer.IsSound(staff))
            Dissolve(staff);
    RemoveEmptyStaves();

    // Goes before the seeds, so that seeds inside the staves found here are passed over.
    FindStavesUnderBeams(tracer);

    std::vector<const DetectedLine*> seeds;
    for (const DetectedLine& line : lines)
        if (!line.owner && !line.segments.empty())
            seeds.push_back(&line);
    // The longest first, and of those the straightest: the others follow a beam for a while.
    const auto worth = [](const DetectedLine* line) { return line->bounds.Width() - 20 * line->bounds.Height(); };
    std::stable_sort(seeds.begin(), seeds.end(), [&](auto a, auto b) { return worth(a) > worth(b); });
    const auto isTaken = [&](const DetectedLine& line) { return LiesInStaff(line); };
    for (const DetectedLine* seed : seeds) {
        // Asked for each seed in turn and not beforehand, because the staves added in this loop
        // cover many of the later seeds.
        if (isTaken(*seed))
            continue;
        std::vector<DetectedLine> traced = tracer.Trace(*seed);
        if (traced.empty() || std::any_of(traced.begin(), traced.end(), isTaken) || IsSmallExtraStaff(traced))
            continue;
        AddTracedStaff(std::move(traced));
    }
    // The traced staves have to pass this as well, not just those built from lines.
    for (DetectedStaff& staff : staves)
        if (!tracer.StandsOut(staff) || IsPartOfStaff(staff))
            Dissolve(staff);
    RemoveEmptyStaves();
}

bool CStaffDetector::LiesInStaff(const DetectedLine& line) const
{
    // The middle column stands for the whole line, and one spacing of margin is allowed above and
    // below the staff.
    const int x = line.bounds.Center().x;
    return std::any_of(staves.begin(), staves.end(), [&](const DetectedStaff& staff) {
        // A single line of 300 pixels does not keep a line of 700 from being a seed, as it may be
        // no staff at all.
        const bool isEdgeOfBeam = staff.LineCount() == 1 && 2 * staff.bounds.Width() < line.bounds.Width();
        return !isEdgeOfBeam && staff.Covers(x, line.RowAt(x), metrics.spacing);
    });
}

void CStaffDetector::AddTracedStaff(std::vector<DetectedLine> traced)
{
    DetectedStaff& staff = NewStaff();
    // The staves point into tracedLines, so that container must not move its elements as it grows.
    // These lines are not among lines, where free lines and neighbours are looked for.
    for (DetectedLine& line : traced)
        staff.AddLine(tracedLines.emplace_back(std::move(line)));
}

/// Where the beams of short notes lie in a staff from bar to bar, they are taken for its lines, or hide so many that
/// none is found.
void CStaffDetector::FindStavesUnderBeams(const StaffTracer& tracer)
{
    const std::vector<BareSpot> spots = tracer.FindBareSpots();
    // Wrong staves must go first, or they would cover the spots from which the right ones can be
    // traced.
    for (DetectedStaff& staff : staves)
        if (IsContradicted(staff, spots))
            Dissolve(staff);
    RemoveEmptyStaves();
    for (const BareSpot& spot : spots) {
        const auto isThere = [&](const DetectedStaff& staff) {
            return staff.Covers(spot.x, spot.rows[FullStaffLines / 2], 0);
        };
        if (std::any_of(staves.begin(), staves.end(), isThere))
            continue;
        std::vector<DetectedLine> traced = tracer.Trace(spot);
        const auto isTaken = [&](const DetectedLine& line) { return LiesInStaff(line); };
        if (!traced.empty() && LeastStaffUnderBeams * traced[0].bounds.Width() >= content.Width() &&
            std::none_of(traced.begin(), traced.end(), isTaken))
            AddTracedStaff(std::move(traced));
    }
}

/// Whether its lines are beams: where nothing but lines is printed, they lie elsewhere.
bool CStaffDetector::IsContradicted(const DetectedStaff& staff, const std::vector<BareSpot>& spots) const
{
    const int slack = metrics.spacing / 4;
    int right = 0, wrong = 0;
    for (const BareSpot& spot : spots) {
        const auto liesThere = [&](const DetectedLine* line) {
            const int row = line->RowAt(spot.x);
            return row >= spot.rows.front() - slack && row <= spot.rows.back() + slack;
        };
        // A spot has a say if it lies in the columns of the staff and at least one line of the
        // staff runs through its rows.
        if (spot.x < staff.bounds.left || spot.x >= staff.bounds.right ||
            std::none_of(staff.lines.begin(), staff.lines.end(), liesThere))
            continue;
        const auto isLineOfStaff = [&](int row) {
            return std::any_of(staff.lines.begin(), staff.lines.end(),
                               [&](const DetectedLine* line) { return std::abs(line->RowAt(spot.x) - row) <= slack; });
        };
        // One row of the spot without a line of the staff is enough to make the spot count as
        // wrong.
        ++(std::all_of(spot.rows.begin(), spot.rows.end(), isLineOfStaff) ? right : wrong);
    }
    // A tie, or no spot at all, leaves the staff alone.
    return wrong > right;
}

/// Some of the lines of a staff are no staff of their own. The thick bars of long rests may have kept them from the
/// others, or the name of an instrument, whose letters seem to continue them.
bool CStaffDetector::IsPartOfStaff(const DetectedStaff& staff) const
{
    const auto hasNeighbour = [&](const DetectedLine& line, int direction) {
        return std::any_of(lines.begin(), lines.end(), [&](const DetectedLine& other) {
            // Positive on the side asked for. With a spacing of 20 a neighbour is 11 to 29 pixels
            // away, which also rules out the line itself at distance 0.
            const int distance = direction * (other.centre - line.centre);
            return !other.segments.empty() && 2 * distance > metrics.spacing && 2 * distance < 3 * metrics.spacing &&
                   2 * other.bounds.Width() > line.bounds.Width() && OverlapsHorizontally(other.bounds, line.bounds);
        });
    };
    if (staff.lines.empty() || IsFull(staff))
        return false;
    const bool above = hasNeighbour(*staff.lines.front(), -1), below = hasNeighbour(*staff.lines.back(), +1);
    return staff.LineCount() == 1 ? above && below : above || below; // a single line may have a beam on one side
}

/// Such as an ossia or the notes of an ornament: it is no part of a system.
bool CStaffDetector::IsSmallExtraStaff(const std::vector<DetectedLine>& staff) const
{
    // Needs at least two lines, as it divides by their number less one.
    const int spacing = (staff.back().centre - staff.front().centre) / (int(staff.size()) - 1);
    // A narrow staff is dropped if it lacks lines or is printed smaller: with a page spacing of
    // 20, a spacing of 17 or less is small.
    return staff[0].bounds.Width() < content.Width() / 2 &&
           (int(staff.size()) < FullStaffLines || 8 * spacing < 7 * metrics.spacing);
}

/// Where an open book lies on the page, the column between its two pages: all staves end before it or begin behind it,
/// several on each side. 0 for any other page.
int CStaffDetector::FindSpine() const
{
    if (image.Width() <= image.Height())
        return 0;
    const int middle = image.Width() / 2;
    CRect left, right;
    int onLeft = 0, onRight = 0;
    for (const DetectedStaff& staff : staves) {
        const bool isLeft = staff.bounds.Center().x < middle;
        (isLeft ? left : right).UnionWith(staff.bounds);
        ++(isLeft ? onLeft : onRight);
    }
    // If the left staves reach to 1480 and the right ones begin at 1560, the spine is at 1520. A
    // staff that runs across the fold makes the two sides overlap and the answer 0.
    const bool areApart = left.right < right.left;
    return onLeft >= LeastStavesOfBookPage && onRight >= LeastStavesOfBookPage && areApart
               ? (left.right + right.left) / 2
               : 0;
}

/// Brings the staves into reading order, and marks those of systems that stand side by side.
void CStaffDetector::GroupStaves()
{
    const auto sortStaves = [&] {
        staves.sort([](const DetectedStaff& a, const DetectedStaff& b) {
            return std::tie(a.group, a.rank, a.bounds.left) < std::tie(b.group, b.rank, b.bounds.left);
        });
    };
    // The rank is the number of staves that end above this one begins. Two staves side by side
    // with tops at 500 and 505 get the same rank, and their left ends decide, where sorting by top
    // could put the right one first.
    for (DetectedStaff& staff : staves)
        for (const DetectedStaff& other : staves)
            staff.rank += other.bounds.bottom < staff.bounds.top;
    if (spine = FindSpine(); spine > 0) {
        for (DetectedStaff& staff : staves) {
            // The group comes first in the sort, so the whole left page is read before the right
            // one.
            staff.group = staff.bounds.left > spine;
            staff.flags = staff.group == 0 ? SideGroup::LeftPart : SideGroup::RightPart;
        }
        sortStaves();
        return;
    }
    // The loop below compares each staff with the latest groups, so it needs the staves in reading
    // order already.
    sortStaves();

    struct Group
    {
        CRect bounds;
        int flags = 0;
    };
    std::vector<Group> groups;
    const int limit = content.Width() / 10;
    const auto belongsTo = [&](const DetectedStaff& staff, const Group& group) {
        return HaveSameEnds(staff.bounds, group.bounds, limit) &&
               Nearer(staff.bounds.Width(), group.bounds.Width(), limit);
    };
    for (DetectedStaff& staff : staves) {
        const int current = int(groups.size()) - 1;
        // Systems side by side arrive as L1, R1, L2, R2. L1 opens group 0; R1 begins to the right
        // of it, opens group 1 and marks both; L2 does not fit group 1 and goes back to group 0;
        // R2 fits group 1.
        if (current >= 0 && belongsTo(staff, groups[current])) {
            staff.group = current;
        }
        else if (current >= 1 && groups[current].flags & SideGroup::RightPart &&
                 belongsTo(staff, groups[current - 1])) {
            staff.group = current - 1;
        }
        else {
            staff.group = current + 1;
            groups.emplace_back();
            if (current >= 0 && staff.bounds.left >= groups[current].bounds.right) {
                groups[current].flags |= SideGroup::LeftPart;
                groups.back().flags |= SideGroup::RightPart;
            }
        }
        groups[staff.group].bounds.UnionWith(staff.bounds);
    }
    // A group learns that it is a left part when the next one opens, so the flags are handed out
    // after all staves have their group.
    for (DetectedStaff& staff : staves)
        staff.flags = groups[staff.group].flags;
    // The groups have changed since the first sort: L1, R1, L2, R2 becomes L1, L2, R1, R2.
    sortStaves();
}

void CStaffDetector::MeasurePageSpacing()
{
    int sum = 0, gaps = 0;
    for (const DetectedStaff& staff : staves) {
        // Each staff weighs as much as it has gaps: five lines with a gap of 20 and two with one
        // of 30 give 110 / 5 = 22. Single lines add nothing.
        sum += (staff.LineCount() - 1) * staff.MeanGap();
        gaps += staff.LineCount() - 1;
    }
    pageSpacing = gaps > 0 ? std::max(1, RoundedMean(sum, gaps)) : UsualSpacing;
}

void CStaffDetector::DropSingleLineStaves()
{
    const auto isBeamOf = [&](const DetectedStaff& line, const DetectedStaff& staff) {
        CRect reach = staff.bounds;
        reach.Grow(0, LongestWayToBeam * pageSpacing);
        return staff.LineCount() > 1 && RectsOverlap(line.bounds, reach);
    };
    for (DetectedStaff& staff : staves) {
        const bool isAtEdge = Nearer(staff.bounds.top, content.top, ContentEdge) ||
                              Nearer(staff.bounds.bottom, content.bottom, ContentEdge);
        // The count is tested first because lines[0] must exist. Staves dissolved in this loop had
        // one line, and so never served isBeamOf as the larger staff.
        if (staff.LineCount() == 1 && (isAtEdge || !HasSymbolsAbove(*staff.lines[0]) ||
                                       std::any_of(staves.begin(), staves.end(),
                                                   [&](const DetectedStaff& other) { return isBeamOf(staff, other); })))
            Dissolve(staff);
    }
    RemoveEmptyStaves();
}

bool CStaffDetector::HasSymbolsAbove(const DetectedLine& line) const
{
    return std::any_of(line.segments.begin(), line.segments.end(), [&](const CRect& segment) {
        const CRect above(segment.left - pageSpacing, segment.top - pageSpacing, segment.right + pageSpacing,
                          segment.top);
        // In the strip of one spacing above the line some column must hold more than half a
        // spacing of ink, so more than 10 pixels for a spacing of 20. A bare rule on the page has
        // no such notes or stems.
        return image.ColumnProfile(Clamped(above)).max > pageSpacing / 2;
    });
}

void CStaffDetector::MarkEndsOfGroups()
{
    // Relies on the staves of a group standing next to each other, as GroupStaves sorted them. A
    // staff alone in its part is both first and last.
    for (auto staff = staves.begin(); staff != staves.end(); ++staff) {
        const bool isFirst = staff == staves.begin() || std::prev(staff)->group != staff->group;
        const bool isLast = std::next(staff) == staves.end() || std::next(staff)->group != staff->group;
        if (staff->flags & SideGroup::LeftPart)
            staff->flags |= (isFirst ? SideGroup::FirstOfLeftPart : 0) | (isLast ? SideGroup::LastOfLeftPart : 0);
        if (staff->flags & SideGroup::RightPart)
            staff->flags |= (isFirst ? SideGroup::FirstOfRightPart : 0) | (isLast ? SideGroup::LastOfRightPart : 0);
    }
}

/// Cuts off the columns at both ends through which not all lines pass: a brace, a name, a smudge.
void CStaffDetector::TrimEnds(DetectedStaff& staff)
{
    CRect bounds = staff.bounds;
    const Profile& ink = image.ColumnProfile(bounds, runColumns);
    if (const int last = ink.LastAtLeast(staff.LineCount() + 1); last > 0)
        bounds.right = bounds.left + last;
    const StaffTracer tracer(image, metrics);
    // Walks leftwards from at most one staff height inside the staff and cuts at the first column
    // where ink is found for fewer than half the lines, 2 pixels or less for five, and the tracer
    // does not see them go on. ink counts from the old left end, so bounds.left moves just once,
    // right before the loop ends.
    for (int x = std::min(bounds.Width() - 1, bounds.Height()); x > 0; --x)
        // The lines of a tablature also stop for a chord.
        if (2 * ink[x] < staff.LineCount() && !tracer.GoesOn(staff, bounds.left + x, -1)) {
            bounds.left += x;
            break;
        }
    staff.ClipTo(bounds);
}

void CStaffDetector::FillStaffTable(StaffTable& table) const
{
    table = {};
    table.spine = spine;
    // Staves beyond the capacity are left out from the end of the reading order, and this flag
    // tells the reader of the table.
    table.overflowed = int(staves.size()) > table.Capacity();
    for (const DetectedStaff& staff : staves)
        if (table.Count() < table.Capacity())
            table.staves.push_back(FillStaffRecord(staff));
}

StaffRecord CStaffDetector::FillStaffRecord(const DetectedStaff& staff) const
{
    StaffRecord record;
    record.xStart = staff.bounds.left;
    record.xEnd = staff.bounds.right;
    record.sideGroupFlags = staff.flags;

    int area = 0, length = 0;
    for (const DetectedLine* line : staff.lines)
        for (const CRect& segment : line->segments)
            area += segment.Height() * segment.Width(), length += segment.Width();
    // The mean thickness of the lines, weighted by length and rounded down: 900 columns of 3
    // pixels and 100 of 4 give 3100 / 1000 = 3.
    record.lineSum = area / std::max(length, 1);

    const int lineCount = std::min(staff.LineCount(), MostStaffLines);
    const StaffTracer tracer(image, metrics);
    const auto linesAt = [&](int x) {
        StaffSegment lines;
        lines.x = x;
        lines.lineCount = lineCount;
        lines.spacing = pageSpacing;
        for (int i = 0; i < lineCount; ++i)
            lines.lineY[i] = staff.RowOfLine(i, x);
        tracer.MakeExact(lines);
        return lines;
    };
    // Where paper curls up at an end, the last pieces of lines may have been missed, and a median of columns to one
    // side misleads.
    const auto endAt = [&](int x, const StaffSegment& inner) {
        // The end is read in two ways: from the lines at x, and by following them outwards from
        // the next segment, if that one is even. The second is taken when the staff climbs or
        // falls by more than half a spacing on the way, 11 pixels for a spacing of 20, or when the
        // first reading is uneven.
        const StaffSegment lines = linesAt(x);
        const std::optional<StaffSegment> followed = IsEven(inner) ? tracer.FollowTo(x, inner) : std::nullopt;
        const bool isSteep = followed && 2 * std::abs(followed->Top() - inner.Top()) > pageSpacing;
        return followed && (isSteep || !IsEven(lines)) ? *followed : lines;
    };
    std::array<StaffSegment, EvenStaffSegments> even;
    for (int k = 0; k < EvenStaffSegments; ++k)
        even[k] = linesAt(staff.bounds.left + k * staff.bounds.Width() / (EvenStaffSegments - 1));
    // The ends are read again once their inner neighbours are known, since endAt starts from
    // those.
    even.front() = endAt(even.front().x, even[1]);
    even.back() = endAt(even.back().x, even[EvenStaffSegments - 2]);
    int heights = 0;
    for (const StaffSegment& lines : even) {
        heights += lines.Height();
        if (record.segmentCount > 0) {
            // The last segment stored is the previous even one, because an extra segment goes in
            // before its right neighbour. So at most one is added between two, and record.segments
            // needs room for 2 * EvenStaffSegments - 1.
            const StaffSegment before = record.Last(), between = linesAt((before.x + lines.x) / 2);
            if (IsBentAt(between, before, lines))
                record.segments[record.segmentCount++] = between;
        }
        record.segments[record.segmentCount++] = lines;
    }
    // Counts the even segments alone, so that extra ones at a bend do not weigh in: five lines
    // with a height of 80 in each segment give a space of 20. A single line has no height and
    // takes the spacing of the page.
    record.space = lineCount > 1 ? std::max(1, heights / ((lineCount - 1) * EvenStaffSegments)) : pageSpacing;
    return record;
}

} // namespace vx
