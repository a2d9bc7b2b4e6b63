// Whole notes by the dark sides and the light middle of a window. Needs the erased page and the rests.

#include "Recognition/notes/WholeNoteDetector.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

constexpr int PartOfRestPerMille = 400; // of a candidate
// Per mille
constexpr int LeastSideInk = 700, MostMiddleInk = 499;
// Only TestWideRing uses these limits, and it includes both ends: with a space of 20, widths from
// 28 to 44 and heights from 17 to 36 pass.
constexpr double NarrowestRing = 1.4, WidestRing = 2.2, LowestRing = 0.85, HighestRing = 1.8; // in spaces
// A wide ring reaches the network without a test of its ink, so the answer needs this margin as
// well. In TestStep the code alone decides.
constexpr float SureMargin = 0.9f;

// Three quarters of a space, rounded to the nearest: 15 for a space of 20, 16 for one of 21.
int NarrowestPlace(int space) { return (3 * space + 2) / 4; }

/// A window of a head's size that may hold one.
struct Window
{
    XYWHRect box;
    // SidesDark and Rings reckon it on different scales, so it only compares windows from the same
    // call.
    int rank = 0; ///< the higher wins among neighbours
};

/// The ink of a box, column by column in each quarter of its height.
class QuarterProfiles
{
public:
    QuarterProfiles(const CRunLengthImage& image, const XYWHRect& box, int width) : box(box), width(width)
    {
        // The quarters adjoin without gap or overlap, whatever the height: 21 rows are cut at 5,
        // 10 and 15, and the last quarter gets 6 rows. Columns count from the left edge of the
        // box, not of the page.
        for (int k = 0; k < 4; ++k)
            quarters[k] =
                image.Columns({box.x, box.y + k * box.height / 4, box.Right(), box.y + (k + 1) * box.height / 4});
    }

    /// Those whose sides are dark, the ones with more ink ranking higher.
    std::vector<Window> SidesDark() const
    {
        std::vector<Window> windows;
        // A box exactly as wide as a window gives one place, and a narrower one gives none.
        // TestStep therefore widens its box first.
        for (int x = 0; x + width <= box.width; ++x)
            if (std::min(LeftSide(x), RightSide(x)) >= LeastSideInk)
                windows.push_back({WindowAt(x), Ink({x, x + width})});
        return windows;
    }

    /// Those that also have a light middle, the ones with darker sides ranking higher.
    std::vector<Window> Rings() const
    {
        std::vector<Window> windows;
        // The light strip is sought in the middle half of the window, for a width of 30 in columns
        // 8 to 22. In the rank, one per mille of side ink weighs as much as the whole area of the
        // window, so the ink of the middle third only decides between windows whose sides are
        // equally dark.
        for (int x = 0; x + width <= box.width; ++x)
            if (const int left = LeftSide(x), right = RightSide(x);
                std::min(left, right) >= LeastSideInk &&
                Extreme({x + (width + 2) / 4, x + (3 * width + 2) / 4}, -1) <= MostMiddleInk)
                windows.push_back({WindowAt(x), (left + right) / 2 * WindowAt(x).Area() - Ink(MiddleThird(x))});
        return windows;
    }

    // Rounded so that both sides stay equally wide: a width of 31 gives 10, 11 and 10 columns. The
    // length does not depend on x.
    Span MiddleThird(int x) const { return {x + (2 * width + 3) / 6, x + (4 * width + 3) / 6}; }

private:
    XYWHRect WindowAt(int x) const { return {box.x + x, box.y, width, box.height}; }
    int LeftSide(int x) const { return Extreme({x, MiddleThird(x).first}, +1); }
    int RightSide(int x) const { return Extreme({MiddleThird(x).end, x + width}, +1); }

    int Ink(Span columns) const
    {
        int sum = 0;
        for (const Profile& quarter : quarters)
            sum += quarter.Sum(columns);
        return sum;
    }

    /// In per mille, of a strip of two columns that takes the darkest, or the lightest, place in each quarter.
    int Extreme(Span columns, int sign) const
    {
        // The sign lets one maximum serve both searches: with -1 the lightest place wins, and the
        // second multiplication restores its count. Each quarter chooses its own place, so the
        // strip may follow a slanting or curved side. The span must have at least two columns.
        int sum = 0;
        for (const Profile& quarter : quarters) {
            int best = sign * quarter.Sum({columns.first, columns.first + 2});
            for (int x = columns.first + 1; x + 1 < columns.end; ++x)
                best = std::max(best, sign * quarter.Sum({x, x + 2}));
            sum += sign * best;
        }
        // With 20 rows a quarter holds at most 10 black pixels in two columns, so counts of 10, 8,
        // 7 and 9 make 34 of 40, or 850.
        return PerMille(sum, 2 * box.height);
    }

    const XYWHRect box;
    const int width;
    std::array<Profile, 4> quarters;
};

/// The best windows that lie so many columns apart.
std::vector<Window> Thinned(std::vector<Window> windows, int distance)
{
    // Stable, so that among equal ranks the window farther left wins.
    std::stable_sort(windows.begin(), windows.end(), [](const Window& a, const Window& b) { return a.rank > b.rank; });
    std::vector<Window> kept;
    // Only kept windows push others out. With a distance of 10 and windows at 0, 6 and 12, the one
    // at 6 stays alone if it ranks highest, but if it ranks lowest the other two stay.
    for (const Window& window : windows)
        if (std::none_of(kept.begin(), kept.end(),
                         [&](const Window& other) { return std::abs(other.box.x - window.box.x) < distance; }))
            kept.push_back(window);
    return kept;
}

} // namespace

std::vector<WholeNoteHit> WholeNoteDetector::Detect(const std::vector<XYWHRect>& candidates,
                                                    const CRunLengthImage& withLedgerLines)
{
    const std::vector<XYWHRect> regions = MergeRegions(candidates);
    const int regionCount = int(regions.size());
    std::vector<WholeNoteHit> all;
    // Regions and staves form one list of jobs: with 5 regions, place 5 is staff 0. Each job fills
    // the hits of its own detector, so the jobs share no list that they write to.
    for (const std::vector<WholeNoteHit>& found : ShareResults(regionCount + set.StaffCount(), [&](int place) {
             WholeNoteDetector own(set);
             if (place < regionCount)
                 own.DetectInRegion(regions[place]);
             else
                 own.DetectOnLedgerLines(withLedgerLines, set.StaffData(place - regionCount));
             return own.hits;
         }))
        all.insert(all.end(), found.begin(), found.end());
    return all;
}

void WholeNoteDetector::DetectInRegion(const XYWHRect& region)
{
    for (int index = 0; index < set.StaffCount(); ++index) {
        const StaffLocData& staff = set.StaffData(index);
        const StaffRecord& record = *staff.context.record;
        const StaffSegment lines = staff.context.LinesAt(region.CentreX());
        // From one space above the top line, which is step 0, to one space below the bottom line.
        // These are just the rows that the windows of TestRegionForWholeNotes can cover. A region
        // that reaches into the bands of two staves is tested on both.
        const CRect band(record.xStart, StaffStepY(lines, -2), record.xEnd, StaffStepY(lines, 2 * lines.lineCount) + 1);
        if (CRect piece; piece.Intersect(RectFromXYWH(region), band))
            TestRegionForWholeNotes(RectToXYWH(piece), staff);
    }
}

/// Erasing the lines may have cut a head in two.
std::vector<XYWHRect> WholeNoteDetector::MergeRegions(const std::vector<XYWHRect>& candidates) const
{
    std::vector<XYWHRect> regions;
    for (const XYWHRect& candidate : candidates) {
        const StaffLocData* staff = set.NearestStaff(RectFromXYWH(candidate));
        if (staff == nullptr || set.rests.IsCovered(candidate, PartOfRestPerMille))
            continue;
        // Only sideways, so two pieces must share rows to be joined. With a space of 20, a
        // candidate that begins at column 100 reaches a region that ends at 85.
        XYWHRect reach = candidate;
        reach.Inflate(staff->context.Space(), 0);
        CRect merged = RectFromXYWH(candidate);
        // The last term does the merging while it answers, so it must come after the two tests.
        // The regions that join are then erased, and the merged box takes their place.
        const auto joins = [&](const XYWHRect& region) {
            CRect both = RectFromXYWH(candidate);
            both.UnionWith(RectFromXYWH(region));
            return RectIntersectionArea(region, reach) > 0 && !BarlineBetween(both) && merged.UnionWith(both);
        };
        regions.erase(std::remove_if(regions.begin(), regions.end(), joins), regions.end());
        regions.push_back(RectToXYWH(merged));
    }
    return regions;
}

bool WholeNoteDetector::BarlineBetween(const CRect& both) const
{
    // A line parts the two only if it lies between the outer sides of their common box; one that
    // sticks out at the left or right does not count.
    const auto parts = [&](const CRect& line) {
        return line.left >= both.left && line.right <= both.right && RectsOverlap(line, both);
    };
    for (int i = 0; i < set.barlines.GetCount(); ++i)
        if (parts(set.barlines.GetAt(i).rect))
            return true;
    const auto& added = set.barlines.SystemBarlines();
    return std::any_of(added.begin(), added.end(), [&](const auto& line) { return parts(RectFromXYWH(line.bounds)); });
}

void WholeNoteDetector::TestRegionForWholeNotes(XYWHRect piece, const StaffLocData& staff)
{
    const int space = staff.context.Space();
    if (piece.width < NarrowestPlace(space))
        return;
    const size_t before = hits.size();
    // Kept as it was before the piece grows, because TestWideRing measures the glyph itself.
    const XYWHRect glyph = piece;
    // Gives the windows room to slide and lets in steps whose row lies just outside the ink: 5
    // columns and 3 rows on each side for a space of 20.
    piece.Inflate((space + 2) / 4, (space + 4) / 8);
    const StaffSegment lines = staff.context.LinesAt(piece.CentreX());
    // From the space above the top line to the one below the bottom line. Each window reaches from
    // the step before to the step after, and is thus one space high.
    for (int step = -1; step < 2 * lines.lineCount; ++step)
        if (const int y = StaffStepY(lines, step), top = StaffStepY(lines, step - 1);
            y >= piece.y && y < piece.Bottom())
            TestStep({piece.x, top, piece.width, StaffStepY(lines, step + 1) - top + 1}, staff, step);
    // Compared with the count from before, since the hits may already hold those of another staff.
    if (hits.size() == before)
        TestWideRing(glyph, staff);
}

/// Old engravers punched whole notes so wide that no window holds both sides. One that touches nothing is all of its
/// region.
void WholeNoteDetector::TestWideRing(const XYWHRect& glyph, const StaffLocData& staff)
{
    const double width = double(glyph.width) / staff.context.Space(),
                 height = double(glyph.height) / staff.context.Space();
    const XYWHRect square = NetSquare(RectFromXYWH(glyph), staff.context.Space());
    if (width < NarrowestRing || width > WidestRing || height < LowestRing || height > HighestRing ||
        !set.IsInsidePage(square))
        return;
    const trevakin::SymbolData answer = set.engine->RecognizeWholeNote(square);
    if (answer.code == trevakin::SymbolCode::WholeNote && answer.margin >= SureMargin)
        hits.push_back({glyph, StaffPositionOf(staff.context, RectFromXYWH(glyph)), staff.staffIndex});
}

void WholeNoteDetector::DetectOnLedgerLines(const CRunLengthImage& withLedgerLines, const StaffLocData& staff)
{
    const Span columns{staff.context.record->xStart, staff.context.record->xEnd};
    // The ledger lines are sought in the given image, but TestStep measures the ink in the image
    // of the set.
    for (const bool above : {true, false})
        for (const LedgerStack& stack : ScanLedgerLines(withLedgerLines, staff, columns, above))
            ForEachLedgerPlace(stack, staff.context,
                               [&](int step, const XYWHRect& place) { TestLedgerPlace(place, staff, step); });
}

/// Only beside the heads that are known.
void WholeNoteDetector::TestLedgerPlace(const XYWHRect& place, const StaffLocData& staff, int step)
{
    if (place.width < NarrowestPlace(staff.context.Space()))
        return;
    for (const CLocStem& stem : staff.stems)
        for (const CLocNote& note : stem.notes)
            if (const CRect& head = note.headRect; RectsOverlap(head, RectFromXYWH(place))) {
                // What remains on either side of the head is tested again against all heads, until
                // a part is free or too narrow. With a space of 20, a place from 100 to 160 and a
                // head from 115 to 140 leave parts of 15 and 20 columns, and both go on. A head
                // that covers an end leaves a width of zero or less, which the first test stops.
                TestLedgerPlace({place.x, place.y, head.left - place.x, 1}, staff, step);
                return TestLedgerPlace({head.right, place.y, place.Right() - head.right, 1}, staff, step);
            }
    const StaffSegment lines = staff.context.LinesAt(place.CentreX());
    const int height = StaffStepY(lines, 2) - StaffStepY(lines, 0) + 1;
    // The y of a place is its middle row, so a part may be a single row high.
    TestStep({place.x, place.y - height / 2, place.width, height}, staff, step);
}

void WholeNoteDetector::TestStep(XYWHRect box, const StaffLocData& staff, int step)
{
    // One and a half spaces, 30 for a space of 20. A narrower box is widened about its middle
    // until one window fits.
    const int space = staff.context.Space(), width = (3 * space + 1) / 2;
    if (box.width < width)
        box.x -= (width - box.width) / 2, box.width = width;
    // Below four rows a quarter would be empty.
    if (box.height < 4 || !set.IsInsidePage(box))
        return;
    const QuarterProfiles profiles(set.Image(), box, width);
    // The remainder of step -1 is -1, so comparing with 0 also puts the space above the staff
    // right. On a line dark sides are enough, and hits lie over half a window apart; in a space
    // the middle must be light too, and a third of a window is enough.
    const bool onLine = step % 2 == 0;
    for (const Window& window : onLine ? Thinned(profiles.SidesDark(), width / 2 + 1)
                                       : Thinned(profiles.Rings(), profiles.MiddleThird(0).Length())) {
        const XYWHRect square = NetSquare(RectFromXYWH(window.box), space);
        // The square can leave the page where the window did not. Steps count downwards and
        // positions upwards: on five lines, step 0 is four above the middle and step 4 is the
        // middle itself.
        if (set.IsInsidePage(square) &&
            (onLine ? set.engine->RecognizeWholeNoteOnLine(square) : set.engine->RecognizeWholeNoteInSpace(square))
                    .code == trevakin::SymbolCode::WholeNote)
            hits.push_back({window.box, MiddlePosition + staff.context.LineCount() - 1 - step, staff.staffIndex});
    }
}

void GroupWholeNotes(std::vector<WholeNoteHit> hits, StemlessNoteCollector& collector)
{
    while (!hits.empty()) {
        // A copy, because the partition moves the elements.
        const WholeNoteHit first = hits.front();
        // The first hit always falls into its own group, so every round shortens the list.
        // Distances are taken from that hit alone: if it is 30 wide and begins at 100, one at 130
        // joins and one at 131 waits for a later round.
        const auto group = std::stable_partition(hits.begin(), hits.end(), [&](const WholeNoteHit& hit) {
            return hit.staff != first.staff || std::abs(hit.box.x - first.box.x) > first.box.width;
        });
        StemlessHeads heads;
        for (auto hit = group; hit != hits.end(); ++hit)
            heads.Add({RectFromXYWH(hit->box), hit->position});
        collector.AddHeads(first.staff, heads);
        hits.erase(group, hits.end());
    }
}

} // namespace vx
