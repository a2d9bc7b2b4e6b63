/*
 * Measures how black each of the four spaces of a staff is, column by column, then walks those
 * measurements from left to right. Where all four spaces hold ink, the stretch is tested and read
 * at once as two numbers, one above the other. Possible backs of a C are only collected on the
 * way; after the walk, overlapping ones are reduced to one and read unless a signature already
 * found covers them. Tests on the ink come before each question to a network. The results share
 * one list, numbers first and semicircles after them, so it is not sorted by column.
 */
#include "Recognition/signatures/TimeSignatureSweep.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/signatures/TimeSignatureNumbers.h"

namespace vx {

namespace {

constexpr int Spaces = 4;
// A stop at x looks from x - 2 to x + 2, five positions, so stops three columns apart overlap and
// none is passed over. A step above 2 * Slack + 1 would leave gaps.
constexpr int SweepStep = 3, Slack = 2; // columns
constexpr int StaffEndMargin = 10;      // columns
constexpr int SemicircleInk = 500;      // per mille of a space

/// How black a space must be, in per mille, to hold more than its two lines: the heavier they are, the more of it they
/// black by themselves.
int InkThreshold(int lineWeight)
{
    // Each limit belongs to the heavier side: a weight of 109 gives 200, 110 gives 250, and 230 or
    // more gives 450.
    return lineWeight < 110 ? 200 : lineWeight < 140 ? 250 : lineWeight < 230 ? 350 : 450;
}

// Meant for a single Run, since the results gather in a member that is not emptied. It holds
// references to the set and the staff, which must outlive it.
class TimeSignatureSweep
{
public:
    TimeSignatureSweep(const CLocMgrSet& set, int staffIndex)
        : set(set), staff(set.StaffData(staffIndex).context), s(staff.Space()),
          left(staff.record->xStart + StaffEndMargin), right(staff.record->xEnd),
          threshold(InkThreshold(staff.LineWeight()))
    {
        for (int x = left; x < right; ++x) {
            const StaffSegment lines = FiveLinesAt(x);
            for (int space = 0; space < Spaces; ++space) {
                // The column includes both bounding lines, so even a blank space has some ink; the
                // threshold allows for that.
                const XYWHRect column{x, lines.lineY[space], 1, lines.lineY[space + 1] - lines.lineY[space] + 1};
                ink[space].counts.push_back(set.Image().BlackPerMille(column));
            }
        }
    }

    std::vector<FoundTimeSignature> Run()
    {
        std::vector<XYWHRect> semicircles;
        for (int x = left, digitsEnd = 0; x < right; x += SweepStep) {
            // The spaces need not be dark in the same column: each may pass its level anywhere
            // within the slack.
            const auto marked = [&](int space, int width, int level) {
                for (int column = x - Slack; column <= x + Slack; ++column)
                    if (Ink(space, column, width) > level)
                        return true;
                return false;
            };
            const auto isBack = [&](int space) { return marked(space, 3, SemicircleInk); };
            // The outer spaces must not pass the level at any of the five positions, or a stroke
            // down the whole staff would count as a back.
            if (isBack(1) && isBack(2) && !isBack(0) && !isBack(3)) {
                const XYWHRect candidate = SemicircleCandidate(x);
                // Neighbouring stops can see the same back. Of successive candidates with one
                // right edge, the first stays, which starts farthest left.
                if (!candidate.IsEmpty() && (semicircles.empty() || semicircles.back().Right() != candidate.Right()))
                    semicircles.push_back(candidate);
            }
            const auto isInked = [&](int space) { return marked(space, 2, threshold); };
            if (x >= digitsEnd && isInked(0) && isInked(1) && isInked(2) && isInked(3)) {
                const Span extent = DigitsExtent(x);
                ReadDigits(extent);
                // Skips the stops inside the stretch just read. The added slack keeps the next
                // window from reaching back into it.
                digitsEnd = extent.end + Slack;
            }
        }
        // Has to wait for the end of the sweep: only then does the list hold all the numbers that
        // a candidate might overlap.
        for (const XYWHRect& candidate : GroupCandidates(semicircles))
            ReadSemicircle(candidate);
        return found;
    }

private:
    /// On other staves a time signature is as large as on one of five lines.
    StaffSegment FiveLinesAt(int x) const
    {
        StaffSegment lines = staff.LinesAt(x);
        const int middle = (lines.Top() + lines.Bottom()) / 2;
        // Five lines are kept as they are. Otherwise they are laid around the middle: at 300 with
        // a spacing of 20, they become 260, 280, 300, 320 and 340.
        for (int i = 0; i <= Spaces && lines.lineCount != Spaces + 1; ++i)
            lines.lineY[i] = middle + (i - 2) * lines.spacing;
        lines.lineCount = Spaces + 1;
        return lines;
    }

    int Ink(int space, int x, int width) const { return ink[space].Mean({x - left, x - left + width}); }
    bool SpaceInked(int space, int x) const { return Ink(space, x, 2) > threshold; }
    bool ColumnInked(int x) const
    {
        return SpaceInked(0, x) || SpaceInked(1, x) || SpaceInked(2, x) || SpaceInked(3, x);
    }

    Span DigitsExtent(int x) const
    {
        Span extent{x, x + 1};
        while (extent.first > left && ColumnInked(extent.first - 1))
            --extent.first;
        while (extent.end < right && ColumnInked(extent.end))
            ++extent.end;
        // Ink at x averages x and x + 1. The first inked pair may owe its ink to its second
        // column, and the last pair covers extent.end itself, so both edges move on by one.
        return {extent.first + 1, extent.end + 1};
    }

    /// The upper number begins with a stroke all across; below it there may be the leg of a 7, or a narrower number,
    /// but in the middle.
    bool HasHole(Span extent) const
    {
        // With s = 20, a blank stretch of 16 columns is a hole: anywhere in the top space, but in
        // the others only if it takes in the centre.
        const int widest = (4 * s + 2) / 5, centre = (extent.first + extent.end) / 2;
        for (int space = 0; space < Spaces; ++space)
            for (int x = extent.first, start = x; x < extent.end; ++x) {
                if (SpaceInked(space, x))
                    start = x + 1;
                else if (x + 1 - start >= widest && (space < 1 || (start <= centre && centre <= x)))
                    return true;
            }
        return false;
    }

    /// The network does not know it: a thick upright stroke in the middle, with nothing beside its waist, where a 4 has
    /// its bar.
    bool IsDigitOne(const Rect16& number) const
    {
        const std::vector<Span> strokes = set.Image().Columns(number).StretchesAtLeast(number.Height() * 7 / 8);
        // The sum of the stroke's edges less the width is twice its distance from the middle. With
        // s = 20 the stroke is 6 to 15 columns wide and at most 7.5 off centre.
        if (strokes.size() != 1 || strokes[0].Length() < s / 3 || strokes[0].Length() > s * 3 / 4 ||
            std::abs(strokes[0].first + strokes[0].end - number.Width()) > s * 3 / 4)
            return false;
        const CRect waist(number.left, number.top + number.Height() * 5 / 8, number.right,
                          number.top + number.Height() * 13 / 16);
        return set.Image().Rows(waist).max <= strokes[0].Length() + s / 4;
    }

    void ReadDigits(Span extent)
    {
        // With s = 20, widths from 20 to 70 columns go on.
        if (extent.Length() < s || extent.Length() > 3 * s + s / 2 || HasHole(extent) || HasLedgerLines(staff, extent))
            return;
        const StaffSegment lines = FiveLinesAt((extent.first + extent.end) / 2);
        const XYWHRect box{extent.first, lines.Top(), extent.Length(), lines.Height() + 1};
        if (set.clefs.Overlaps(box))
            return;
        const auto numberBetween = [&](int upperLine, int lowerLine) {
            XYWHRect window{box.x, lines.lineY[upperLine], box.width,
                            lines.lineY[lowerLine] - lines.lineY[upperLine] + 1};
            // Tested before the window grows, as the shares of height and the centring refer to
            // the bare space between the lines.
            if (IsDigitOne(RectFromXYWH(window)))
                return 1;
            window.Inflate((s + 1) / 4, (s + 1) / 4);
            return trevakin::TimeSignNumberOfCode(set.engine->RecognizeTimeSignNumber(window).code);
        };
        // An unread numerator saves the second question to the network.
        const int numerator = numberBetween(0, 2), denominator = numerator > 0 ? numberBetween(2, 4) : 0;
        if (trevakin::CodeOfTimeSignature(numerator, denominator) != 0)
            found.push_back({box, numerator, denominator});
    }

    /// From the back of a C to where the ink in the second space falls off.
    XYWHRect SemicircleCandidate(int x) const
    {
        // A drop compares two columns with the next two, so the search stops short of the last
        // measured column.
        const int end = std::min(x + 2 * s + 1, right - 3), leastDrop = 200;
        const auto drop = [&](int column) { return Ink(1, column, 2) - Ink(1, column + 2, 2); };
        // The farther start is tried first, so that a wide C is not cut at an earlier fall; the
        // nearer one serves narrow signs. With s = 20 they lie 27 and 20 columns behind x.
        for (const int from : {x + (8 * s + 3) / 6, x + s}) {
            int best = from;
            for (int column = from; column + 2 < end; column += 2)
                if (drop(column) > drop(best))
                    best = column;
            // The two drops add up to the fall from best - 2 to best + 2, which catches an edge
            // that fades over several columns.
            if (best + 2 < end && std::max(drop(best), drop(best) + drop(best - 2)) >= leastDrop) {
                const StaffSegment lines = FiveLinesAt((x + best) / 2);
                return {x, lines.lineY[1], best + 2 - x, lines.lineY[3] - lines.lineY[1] + 1};
            }
        }
        return {};
    }

    /// Of each run of overlapping candidates, the one whose right edge most of the later ones share.
    static std::vector<XYWHRect> GroupCandidates(const std::vector<XYWHRect>& candidates)
    {
        std::vector<XYWHRect> chosen;
        for (auto first = candidates.begin(), end = first; first != candidates.end(); first = end) {
            for (int reach = first->Right(); end != candidates.end() && end->x < reach; ++end)
                reach = std::max(reach, end->Right());
            const auto votes = [&](auto candidate) {
                // Counts the candidate itself and those after it. Right edges 130, 141, 142, 141
                // get 1, 3, 2 and 1 votes, so the second wins; on a tie the earlier one stays.
                return std::count_if(candidate, end, [&](const XYWHRect& other) {
                    return std::abs(other.Right() - candidate->Right()) <= Slack;
                });
            };
            auto best = first;
            for (auto candidate = first; candidate != end; ++candidate)
                if (votes(candidate) > votes(best))
                    best = candidate;
            chosen.push_back(*best);
        }
        return chosen;
    }

    /// The second leg of a natural and the whole note behind it look like a C, but for the first leg.
    bool HasLegBefore(const XYWHRect& candidate) const
    {
        const int row = candidate.y + candidate.height / 2;
        // With s = 20, this looks for a black run of more than 35 rows through the middle row, in
        // the 12 columns before the candidate.
        for (int x = candidate.x - s * 3 / 5; x < candidate.x; ++x)
            if (const auto run = set.Image().ColumnRunAt(x, row); run.black && 4 * run.Length() > 7 * s)
                return true;
        return false;
    }

    void ReadSemicircle(const XYWHRect& candidate)
    {
        const auto isRead = [&](const FoundTimeSignature& other) {
            return HorizontalOverlap(other.box, candidate) > 0;
        };
        if (set.clefs.Overlaps(candidate) || std::any_of(found.begin(), found.end(), isRead) || HasLegBefore(candidate))
            return;
        const StaffSegment lines = FiveLinesAt(candidate.CentreX());
        // The network gets a square as high as the staff, while the result keeps the candidate's
        // box of the two middle spaces.
        XYWHRect square{candidate.CentreX() - lines.Height() / 2, lines.Top(), lines.Height(), lines.Height()};
        set.ClipToPage(square);
        const int code = set.engine->RecognizeSemicircleTimeSign(square).code;
        if (code == trevakin::SymbolCode::CommonTime || code == trevakin::SymbolCode::CutTime)
            found.push_back({candidate, 0, code == trevakin::SymbolCode::CommonTime ? 4 : 2});
    }

    const CLocMgrSet& set;
    // Must stay declared before the numbers below, which are initialised from it in the order of
    // declaration.
    const StaveParams& staff;
    const int s, left, right, threshold;
    Profile ink[Spaces]; // per mille, for each column from the left one on
    std::vector<FoundTimeSignature> found;
};

} // namespace

std::vector<FoundTimeSignature> FindTimeSignaturesOnStaff(const CLocMgrSet& set, int staff)
{
    return TimeSignatureSweep(set, staff).Run();
}

} // namespace vx
