/*
 * Searches the band above each staff for upright strokes, joins those at even distances into
 * grids, and has each grid read as a chord diagram. StringFinder turns the ink of the band into a
 * list of strokes from left to right; DominantSpacing and GridWalk then work along that list from
 * one starting stroke after another. The list is shared state: a walk empties the strokes it rules
 * out, even when it fails, and later starts pass over them. Only a diagram that ReadChordDiagram
 * accepts reaches the set, and the search goes on behind its last string.
 */
#include "Recognition/marks/ChordDiagramFinder.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/ChordDiagramReader.h"
#include "Recognition/staves/StaffZones.h"

#include <climits>

namespace vx {

namespace {

constexpr size_t MostStringCandidates = 249;
constexpr int GapsOfUsualGrid = 5; // between six strings

/// The upright strokes in the band above a staff. Those that are ruled out become empty, but keep their place.
using StringList = std::vector<XYWHRect>;

class StringFinder
{
public:
    StringFinder(const CRunLengthImage& image, const CRect& band, int space)
        : image(image), band(band), columns(image.Columns(band)), u(image.Scale().unit), space(space),
          steep(2 * space / 3)
    {}

    StringList Find(int lowestRow) const
    {
        StringList strings;
        // With a space of 20, a column needs 45 pixels of ink to belong to a string.
        for (const Span stretch : columns.StretchesAtLeast(2 * space + space / 4))
            for (const Span piece : SplitSegments(stretch))
                if (strings.size() < MostStringCandidates)
                    strings.push_back(MeasureString(Narrowed(piece), lowestRow));
        return strings;
    }

private:
    /// The pieces between a steep rise of the ink and a steep fall.
    std::vector<Span> SplitSegments(Span stretch) const
    {
        const auto step = [this](int x) { return columns[x + 1] - columns[x]; };
        std::vector<Span> pieces;
        int start = INT_MIN;
        // Starting two columns early shows the rise into the first column of the stretch. A piece
        // that has risen but meets no steep fall is dropped.
        for (int x = stretch.first - 2; x < stretch.end; ++x) {
            const int change = columns[x + 2] - columns[x];
            if (start == INT_MIN && change > steep) {
                // The rise is measured over two steps, and the piece begins behind the larger of
                // them.
                start = step(x) >= step(x + 1) ? x + 1 : x + 2;
            }
            else if (start != INT_MIN && -change > steep && x + 1 >= start) {
                int end = step(x) <= step(x + 1) ? x + 1 : x + 2;
                while (-step(end) > steep)
                    ++end;
                if (end > start)
                    pieces.push_back({start, end});
                start = INT_MIN;
                // The scan jumps past a long fall but does not go back, so the loop ends.
                x = std::max(x, end - 2);
            }
        }
        return pieces;
    }

    /// The dots on a string make it wider than it is.
    Span Narrowed(Span piece) const
    {
        if (piece.Length() <= std::max(u, steep / 2))
            return piece;
        // Dots add less ink to the columns beside a string than the string has itself, so only
        // columns close to the fullest one stay: with 80 pixels at the peak, drop is 10 and the
        // level 71.
        const int peak = columns.IndexOfMax(piece), drop = (columns[peak] + 4) / 8;
        Span core = columns.Widened({peak, peak + 1}, columns[peak] - std::max(drop - 1, 0));
        if (drop > 0)
            core = {core.first - 1, core.end + 1};
        // The right side moves on in each pass, so the loop ends even where the left side is held
        // at the start of the piece.
        while (core.Length() < std::max(2, (u + 1) / 2))
            core = {std::max(core.first - 1, piece.first), core.end + 1};
        return core;
    }

    // Traces the stroke for its top and bottom, then measures its width again in those rows alone,
    // because the first profile also counted ink elsewhere in the band.
    XYWHRect MeasureString(Span piece, int lowestRow) const
    {
        const int left = band.left + piece.first;
        const StrokeEnds ends = image.TraceVerticalStroke({left, band.top, left + piece.Length(), lowestRow}, u);
        const int top = ends.first.y, bottom = ends.last.y, reach = 4 * u;
        const Profile around =
            image.Columns({left - reach, top - u / 2, left + piece.Length() + reach, bottom + u / 2});
        const Span own{reach, reach + piece.Length()};
        // Neighbouring columns join when they have nearly the ink of the fullest one: with 80
        // pixels there, at least 76.
        const Span whole = around.Widened(own, around.Max(own) - (around.Max(own) + 8) / 16 + 1);
        return {left - reach + whole.first, top, whole.Length(), bottom - top};
    }

    const CRunLengthImage& image;
    const CRect band;
    const Profile columns;
    const int u, space;
    const int steep; ///< pixels of ink, from a column to the next but one
};

/// The most frequent distance between the strings from one on; 0 when there is none.
int DominantSpacing(const StringList& strings, size_t first, int limit, int u)
{
    DistanceClusters clusters((u + 1) / 2);
    const auto centre = [&](size_t i) { return strings[i].x + (strings[i].width + 1) / 2; };
    int skipping = 0;
    // The distance to the next string but one counts too if it is below one and a half limits,
    // since something may stand between two strings. Centres 0, 9, 20, 40, 60 with a limit of 20
    // and u of 3 give 9 and 11, merged to 10 with two members, and 20 with three, which wins.
    for (size_t i = first; i + 1 < strings.size() && centre(i + 1) - centre(i) <= 2 * limit; ++i) {
        clusters.Add(centre(i + 1) - centre(i));
        if (i > first && 2 * (centre(i + 1) - centre(i - 1)) < 3 * limit)
            clusters.Add(centre(i + 1) - centre(i - 1)), ++skipping;
    }
    if (clusters.all.empty())
        return 0;
    DistanceClusters::Cluster best = clusters.all.front();
    for (const DistanceClusters::Cluster& other : clusters.all)
        if ((other.members > best.members && other.value > 2 * u) ||
            (other.members == best.members && other.value > best.value && skipping < other.members) ||
            (other.members + 1 >= best.members && best.value < 2 * u && other.value > 2 * u))
            best = other;
    // One distance alone does not make a spacing; the caller then falls back on the staff space.
    return best.members >= 2 && best.value >= 2 * u ? best.value : 0;
}

/// Goes from a first string to the right for as long as the next ones stand at the same distance. It passes over stems
/// and doubled strings between them, and over a string that is missing.
class GridWalk
{
public:
    GridWalk(const CRunLengthImage& image, StringList& strings, size_t first, int spacing, int wantedGaps)
        : last(first), image(image), strings(strings), u(image.Scale().unit), s(spacing), wanted(wantedGaps),
          first(first), next(first + 1)
    {
        // The whole walk happens here, so last, gaps and the ruled-out strings are final once the
        // object exists.
        while (next < strings.size() && TakeNextString())
            last = next++;
    }

    // A negative wanted accepts a grid of whatever size. Otherwise a string too many also fails: a
    // seventh makes six gaps where five are wanted.
    bool IsComplete() const { return gaps == wanted || wanted < 0; }
    CRect Box() const
    {
        CRect box;
        for (size_t i = first; i <= last; ++i)
            box.UnionWith(RectFromXYWH(strings[i]));
        return box;
    }

    size_t last;

private:
    const XYWHRect& Last() const { return strings[last]; }
    const XYWHRect& Next() const { return strings[next]; }
    int Distance() const { return Next().x - Last().x; }
    int ErrorOf(size_t i) const { return std::abs(strings[i].x - s - Last().x); }
    bool HasFollower() const { return next + 1 < strings.size(); }
    // Each call is guarded by HasFollower, so that next stays a valid index.
    void RuleOutNext() { strings[next].width = strings[next].height = 0, ++next; }

    bool TakeNextString()
    {
        ScreenOutsiders();
        if (gaps >= 2 && HasFollower() && Next().Bottom() + u < Last().y)
            RuleOutNext();
        PreferFollower();
        // At about twice the spacing one string is missing. Its gap is counted here and that of
        // the next string below, so 3 gaps become 5 at most.
        if (gaps < GapsOfUsualGrid - 1 && std::abs(Distance() - 2 * s) < u)
            ++gaps;
        else if (IsBeyondGrid())
            return false;

        top = std::min(top, Last().y);
        bottom = std::max(bottom, Last().Bottom());
        if (gaps >= GapsOfUsualGrid && !IsJoinedByFrets())
            return false;
        ++gaps;
        return true;
    }

    /// Before the grid has begun, and after it should have ended.
    void ScreenOutsiders()
    {
        // A negative wanted is below gaps from the start, which makes this screening run at each
        // step.
        while ((gaps == 0 || gaps > wanted) && HasFollower() && !MayBeString()) {
            RuleOutNext();
            if (Distance() > 2 * s + 2 * u)
                break;
        }
    }

    bool MayBeString() const
    {
        const auto isWithinGrid = [&](const XYWHRect& string) {
            return string.y > top - u && string.Bottom() < bottom + u;
        };
        // With s of 20 and u of 3, a stroke nearer than 10 is out. Beyond that, one sign of
        // belonging is enough.
        return Distance() >= s - std::max(u, s / 2) &&
               (Distance() >= 2 * s || ErrorOf(next) < u || VerticalOverlap(Next(), Last()) > 0 ||
                (gaps >= 2 && isWithinGrid(Last()) && isWithinGrid(Next())));
    }

    void PreferFollower()
    {
        const auto heightError = [&](size_t i) { return std::abs(strings[i].height - Last().height); };
        // The second test sees the string that is next after the first; where the follower's place
        // is at least as good, the height decides.
        if (HasFollower() && ErrorOf(next + 1) < std::min({ErrorOf(next), s / 2, 2 * u}))
            RuleOutNext();
        if (HasFollower() && ErrorOf(next) >= ErrorOf(next + 1) && heightError(next) > heightError(next + 1))
            RuleOutNext();
    }

    bool IsBeyondGrid() const
    {
        // With s of 20 and u of 3, the first string after the start may be 27 away, but not 28.
        // Inside a grid of known size wider distances pass.
        if ((gaps == 0 || IsComplete()) && Distance() - s > std::max((s + 1) / 3, u))
            return true;
        return gaps >= GapsOfUsualGrid && ErrorOf(next) > std::max((s + 2) / 4, u);
    }

    bool IsJoinedByFrets() const
    {
        if (Next().x - Last().Right() <= std::min(s - u, 2 * s / 3))
            return false;
        const Profile between = image.Columns(BoundsOf(RectFromXYWH(Last()), RectFromXYWH(Next())));
        const int inked = between.CountAtLeast(1), empty = between.Size() - inked;
        // Fret lines leave ink in the columns between strings. Empty columns, if under a third of
        // the width, pass only when the string stands almost exactly in its place.
        return 2 * empty < inked && (empty == 0 || ErrorOf(next) < (u + 1) / 4);
    }

    const CRunLengthImage& image;
    StringList& strings;
    const int u, s, wanted;
    const size_t first;
    size_t next;
    int gaps = 0;
    int top = LargestPageSide, bottom = 0; ///< of the strings that have been taken
};

CRect BandAbove(const CLocMgrSet& set, int index)
{
    const StaffRecord& staff = set.Staves()[index];
    // The staff may slant, so the tops at both its ends are averaged. The band is two staff
    // heights tall at least, unless the staff above or the edge of the image cuts it.
    const int bottom = (staff.First().Top() + staff.Last().Top()) / 2 - set.Image().Scale().unit;
    int top = std::min(StaffZones(set.Image(), set.Staves(), index).above.top, bottom - 2 * staff.First().Height());
    if (const StaffRecord* const upper = NeighbourStaff(set.Staves(), index, -1))
        top = std::max({top, upper->First().Bottom(), upper->Last().Bottom()});
    return set.Image().Clipped({staff.xStart, top, staff.xEnd + staff.space, bottom});
}

void GroupDiagramStrings(CLocMgrSet& set, int index, StringList& strings)
{
    const StaffRecord& staff = set.Staves()[index];
    const int u = set.Image().Scale().unit, space = staff.space, wanted = set.options.fretboardStrings;
    for (size_t first = 0; first < strings.size(); ++first) {
        if (strings[first].IsEmpty())
            continue;
        const int usual = DominantSpacing(strings, first, space, u);
        // With a space of 20, a spacing of 35 or more is not believed.
        const int spacing = usual > 0 && usual < space + space / 4 + space / 2 ? usual : space;
        const GridWalk walk(set.Image(), strings, first, spacing, wanted - 1);
        if (!walk.IsComplete())
            continue;
        CRect box = walk.Box();
        // Ends the box above the top staff line, which could otherwise be read as a fret.
        box.bottom = std::min(box.bottom, StaffLinesAt(staff, box.left).Top() - u - u / 2);
        const auto diagram = ReadChordDiagram(set.Image(), set.Staves(), index, box, spacing);
        if (diagram && (wanted < 1 || int(diagram->chord.GetStringCount()) == wanted)) {
            set.guitarChords.AddChord(index, diagram->box, diagram->chord);
            set.AddGuitarSymbol(index, BoundsOf(box, diagram->box));
            // The loop then steps past this string. After a refused grid it tries again from the
            // next string that is left.
            first = walk.last;
        }
    }
}

} // namespace

void FindChordDiagrams(CLocMgrSet& set)
{
    if (set.options.suppressChordSymbols)
        return;
    for (int index = 0; index < set.StaffCount(); ++index) {
        const StaffRecord& staff = set.Staves()[index];
        const CRect band = BandAbove(set, index);
        if (band.IsEmpty())
            continue;
        // On a slanting staff the band reaches below the higher end of the top line, so tracing
        // stops above the higher of the two ends.
        const int lowestRow = std::min(staff.First().Top(), staff.Last().Top()) - set.Image().Scale().unit;
        StringList strings = StringFinder(set.Image(), band, staff.space).Find(std::min(band.bottom, lowestRow));
        GroupDiagramStrings(set, index, strings);
    }
}

} // namespace vx
