/*
 * Takes rests that are already in set.rests as patterns and finds more of the same print on the
 * page. One search fits them to the boxes that nothing has explained, the other to the
 * surroundings of unfilled heads, where a rest shares its ink with the head. Both first copy the
 * pixels of their models, then compare on shared threads while each task writes to its own slot,
 * and add what they found to set.rests afterwards in one thread. So they need the ordinary search
 * for rests to have run before, and a page with few rests gives them nothing to compare with.
 */
#include "Recognition/rests/RepeatedRests.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/rests/LocMgrRest.h"

#include <cmath>

namespace vx {

namespace {

constexpr size_t LeastOnPage = 3, MostModels = 8, MostWholeModels = 2; // of one kind
constexpr double LeastLikeness = 0.84;         // the ink that two rests share, of all that they have
constexpr double LeastLikenessOfOneSize = 0.7; // where the glyph is as large as the rest, and nothing else hangs on it
constexpr double LeastRoughLikeness = 0.4;     // near the best place
// Of a rest that is printed over a head, as shares of its ink
constexpr double MostMissing = 0.08, LeastSeen = 0.3;
constexpr double MostForeign = 0.25; // of other ink that nothing explains, by what is seen
// In spaces
constexpr double SmallestGlyph = 0.6, WidestGlyph = 1.8, HighestGlyph = 4;
constexpr int HighestRestOnHead = 4, FarthestShift = 8; // above and below the head, and the usual place
constexpr double LowestModel = 1.2; // Scraps of rests, and dots that were taken for one, fit any black spot.

/// A piece of the page, a byte for each pixel: rests are compared in many places.
struct Picture
{
    // The area is in page coordinates, and the bytes start as 0, which is paper.
    Picture(const CRunLengthImage& image, const CRect& area) : area(area), ink(area.Width() * area.Height())
    {
        for (int y = area.top; y < area.bottom; ++y)
            image.ForEachBlackRunOfRow(y, area.left, area.right, [&](const Run& run) {
                // Runs are cut to the area: one from 5 to 14 in an area from 10 to 20 fills the
                // columns 10 to 13. The end is taken as the last pixel plus one, since At of the
                // right edge in the last row would index past the vector.
                std::fill(At(std::max(run.start, area.left), y), At(std::min(run.end, area.right) - 1, y) + 1, 1);
            });
    }
    /// With a pixel more to the left and the right of all its ink, as print and scans begin anywhere within a pixel.
    Picture Thickened() const
    {
        // Reads from this picture and writes into the copy. Done in place, a pixel just set would
        // set its right neighbour too, and the ink would run along the row.
        Picture thick = *this;
        for (int y = area.top; y < area.bottom; ++y)
            for (int x = area.left; x < area.right; ++x)
                *thick.At(x, y) = *At(x, y) | (x > area.left && *At(x - 1, y)) | (x + 1 < area.right && *At(x + 1, y));
        return thick;
    }
    int CountInk() const { return int(std::count(ink.begin(), ink.end(), 1)); }
    // Takes page coordinates and checks no bounds, so callers must stay within the area.
    std::uint8_t* At(int x, int y) { return &ink[(y - area.top) * area.Width() + x - area.left]; }
    const std::uint8_t* At(int x, int y) const { return &ink[(y - area.top) * area.Width() + x - area.left]; }

    CRect area;
    std::vector<std::uint8_t> ink;
};

/// The rows of the staff lines at a place, which tell nothing about rests.
class LineRows
{
public:
    // Half of the average thickness and a pixel more: five lines with a sum of 20 are 4 thick
    // each, so half is 3 and each line takes 7 rows. The segment is kept by reference and must
    // outlive this object.
    LineRows(const StaveParams& staff, const StaffSegment& lines)
        : lines(lines), half(staff.LineSum() / std::max(staff.LineCount(), 1) / 2 + 1)
    {}

    bool Hold(int y) const
    {
        return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                           [&](int line) { return std::abs(y - line) <= half; });
    }

private:
    const StaffSegment& lines;
    const int half;
};

/// A found rest, with its place on the lines of its staff.
struct Model
{
    Picture picture;
    int kind;
    // In pixels, and negative when the rest begins above the top line. It carries the usual height
    // of the rest over to other staves.
    int fromTopLine;
};

class RestComparison
{
public:
    RestComparison(const CRunLengthImage& image, const StaveParams& staff, const StaffSegment& lines)
        : image(image), s(staff.Space()), lines(lines), lineRows(staff, lines)
    {}

    /// The likeness of the best fit with the glyph, and where the rest would then be.
    std::pair<double, CRect> Compare(const Model& model, const CRect& glyph) const
    {
        // At least 1, because it is also the step of the rough search, which would not advance by
        // 0.
        const int slack = std::max(s / 6, 1);
        const CSize size(model.picture.area.Width(), model.picture.area.Height());
        // Beside other voices, and in old print, rests stand some spaces higher or lower.
        const int top = lines.Top() + model.fromTopLine, space = (lines.Bottom() - lines.Top()) / 4;
        // The whole number of spaces that brings the model nearest to the glyph. With a space of
        // 20, the model's top at 110, a height of 60 and the glyph's centre at 182, 42 rows are
        // left, which are 2.1 spaces and become 2.
        const int spaces = int(std::lround((glyph.Center().y - top - size.cy / 2) / double(space)));
        const CPoint usual(glyph.Center().x - size.cx / 2, top + spaces * space);
        CRect around(usual, size);
        // The rough search moves by up to 2 slacks sideways and 1 up or down, and the fine one by
        // 1 more each way. This margin holds both, so that LikenessAt stays within the page
        // picture.
        around.Grow(3 * slack, 2 * slack);
        if (!image.IsOnPage(around))
            return {};
        const Picture page(image, around);
        std::pair<double, CRect> best;
        // The middle comes by value, so the fine search keeps its centre while it replaces the
        // best place.
        const auto tryFrom = [&](CPoint middle, int reachX, int reachY, int step) {
            for (int dy = -reachY; dy <= reachY; dy += step)
                for (int dx = -reachX; dx <= reachX; dx += step) {
                    const CRect place(CPoint(middle.x + dx, middle.y + dy), size);
                    if (const double likeness = LikenessAt(model.picture, page, place); likeness > best.first)
                        best = {likeness, place};
                }
        };
        // These are 15 places. With a slack of 3 the fine search adds 49, which is why it is left
        // out where the rough fit is poor. The likeness returned then is below what FindLikeModel
        // accepts.
        tryFrom(usual, 2 * slack, slack, slack);
        if (best.first >= LeastRoughLikeness)
            tryFrom(CPoint(best.second.left, best.second.top), slack, slack, 1);
        return best;
    }

private:
    double LikenessAt(const Picture& model, const Picture& page, const CRect& place) const
    {
        // Shared ink by the ink of either: 80 pixels in both out of 100 in any give 0.8. Extra ink
        // on the page thus lowers the likeness as much as missing ink does. The place must have
        // the size of the model.
        int both = 0, any = 0;
        for (int row = 0; row < place.Height(); ++row) {
            const int y = place.top + row;
            if (lineRows.Hold(y))
                continue;
            const std::uint8_t *a = model.At(model.area.left, model.area.top + row), *b = page.At(place.left, y);
            for (int column = 0; column < place.Width(); ++column)
                both += a[column] & b[column], any += a[column] | b[column];
        }
        // Nothing is left to compare when both are blank outside the rows of the lines.
        return any == 0 ? 0 : both / double(any);
    }

    const CRunLengthImage& image;
    const int s;
    const StaffSegment& lines;
    const LineRows lineRows;
};

// Only rests centred within a staff of five lines become models. Their pixels come from the
// unerased image, the same one that Compare looks at.
std::vector<Model> ModelsOf(const CLocMgrSet& set)
{
    std::vector<Model> models;
    for (const int kind : {RestKind::Quarter, RestKind::Eighth, RestKind::Sixteenth}) {
        std::vector<Model> ofKind;
        for (int i = 0; i < set.rests.GetCount(); ++i)
            if (const CLocMgr::TLocMgrData& rest = set.rests.GetAt(i); rest.value == kind) {
                const StaveParams& staff = set.StaffData(rest.staff).context;
                const StaffSegment lines = staff.LinesAt(rest.rect.Center().x);
                if (lines.lineCount == 5 && rest.rect.Center().y > lines.Top() &&
                    rest.rect.Center().y < lines.Bottom() && rest.rect.Height() >= LowestModel * staff.Space())
                    ofKind.push_back({Picture(set.UnerasedImage(), set.UnerasedImage().Clipped(rest.rect)), kind,
                                      rest.rect.top - lines.Top()});
            }
        // Takes the models evenly from the whole list rather than its beginning: of 20 rests,
        // those at 0, 2, 5, 7, 10, 12, 15 and 17. The limit matters as each glyph is compared with
        // each model.
        if (ofKind.size() >= LeastOnPage)
            for (size_t i = 0; i < std::min(ofKind.size(), MostModels); ++i)
                models.push_back(ofKind[i * ofKind.size() / std::min(ofKind.size(), MostModels)]);
    }
    return models;
}

struct RepeatedRest
{
    int staff = 0;
    int kind = RestKind::None;
    CRect rect;
};

bool HaveOneSize(const CRect& rest, const CRect& glyph)
{
    // The tolerance is a quarter of the rest's own side: a rest 20 wide accepts glyphs from 15 to
    // 25.
    const auto isNear = [](int a, int b) { return 4 * std::abs(a - b) <= b; };
    return isNear(glyph.Width(), rest.Width()) && isNear(glyph.Height(), rest.Height());
}

// The kind stays None when no model fits. Otherwise the rectangle is the place of the fitted
// model, which may be larger or smaller than the glyph.
RepeatedRest FindLikeModel(const CLocMgrSet& set, const CRect& glyph, const std::vector<Model>& models)
{
    const StaffLocData* staff = set.NearestStaff(glyph);
    const int s = staff->context.Space(), y = glyph.Center().y;
    const StaffSegment lines = staff->context.LinesAt(glyph.Center().x);
    // These cheap tests come before any pixels are compared. With a space of 20, the longer side
    // must be at least 12, the width at most 36 and the height at most 80.
    if (lines.lineCount != 5 || y < lines.Top() || y > lines.Bottom() ||
        std::max(glyph.Width(), glyph.Height()) < SmallestGlyph * s || glyph.Width() > WidestGlyph * s ||
        glyph.Height() > HighestGlyph * s || set.clefs.Overlaps(RectToXYWH(glyph)))
        return {};
    CRect around = glyph;
    around.Grow(s, 0);
    const bool isBesideClef = set.clefs.HasIntersecting(around); // whose parts look like those of rests
    const RestComparison comparison(set.UnerasedImage(), staff->context, lines);
    RepeatedRest best{staff->staffIndex, RestKind::None, {}};
    double most = 0;
    for (const Model& model : models) {
        const auto [likeness, place] = comparison.Compare(model, glyph);
        const bool haveOneSize = HaveOneSize(place, glyph);
        // Size and surroundings decide: a glyph of the same size needs 0.7, or 0.84 beside a clef.
        // One of another size needs 0.84, and beside a clef it is refused however well it fits.
        const double least = haveOneSize && !isBesideClef ? LeastLikenessOfOneSize : LeastLikeness;
        if (likeness > most && likeness >= least && (haveOneSize || !isBesideClef))
            most = likeness, best.kind = model.kind, best.rect = place;
    }
    return best;
}

/// The tallest rests of each kind, with that of their ink which nothing else has.
std::vector<Model> WholeModelsOf(const CLocMgrSet& set)
{
    std::vector<Model> models;
    for (const int kind : {RestKind::Quarter, RestKind::Eighth, RestKind::Sixteenth}) {
        std::vector<const CLocMgr::TLocMgrData*> ofKind;
        for (int i = 0; i < set.rests.GetCount(); ++i)
            if (set.rests.GetAt(i).value == kind)
                ofKind.push_back(&set.rests.GetAt(i));
        // This also makes sure that the loop below finds its MostWholeModels entries.
        if (ofKind.size() < LeastOnPage)
            continue;
        // Stable, so that rests of equal height keep their order and the same page gives the same
        // models.
        std::stable_sort(ofKind.begin(), ofKind.end(),
                         [](const auto* a, const auto* b) { return a->rect.Height() > b->rect.Height(); });
        for (size_t i = 0; i < MostWholeModels; ++i) {
            const CRect& rect = ofKind[i]->rect;
            const StaffSegment lines = set.StaffData(ofKind[i]->staff).context.LinesAt(rect.Center().x);
            models.push_back(
                {Picture(set.eraser.Runs(), set.eraser.Runs().Clipped(rect)), kind, rect.top - lines.Top()});
        }
    }
    return models;
}

/// Looks for rests that share their ink with a head.
class RestsOnHeads
{
public:
    RestsOnHeads(const CLocMgrSet& set, const StaffLocData& staff, const std::vector<Model>& models)
        : set(set), staff(staff), models(models)
    {}

    // Tries each model at every column of a window twice as wide as the head, at heights that are
    // whole spaces from its usual one. The place that shows the most ink of its own wins; the kind
    // stays None if InkSeenAt returns 0 everywhere.
    RepeatedRest FindAt(const CRect& head) const
    {
        const StaffSegment lines = staff.context.LinesAt(head.Center().x);
        const LineRows lineRows(staff.context, lines);
        CRect around = head;
        around.Grow(head.Width() / 2, HighestRestOnHead * staff.context.Space());
        if (lines.lineCount != 5 || !set.UnerasedImage().IsOnPage(around))
            return {};
        // Only the print is thickened, which forgives a model that lies a pixel to the side. The
        // remains stay as they are, since their pixels are counted as evidence.
        const Picture printed = Picture(set.UnerasedImage(), around).Thickened(), remains(set.eraser.Runs(), around);
        RepeatedRest best{staff.staffIndex, RestKind::None, {}};
        int most = 0;
        for (const Model& model : models) {
            const Picture thick = model.picture.Thickened();
            const CSize size(model.picture.area.Width(), model.picture.area.Height());
            for (int spaces = -FarthestShift; spaces <= FarthestShift; ++spaces) {
                // Multiplies before it divides, so that the rounding does not add up: with 82 rows
                // between the outer lines, 4 spaces are 82 rows and not 80.
                const int top = lines.Top() + model.fromTopLine + spaces * (lines.Bottom() - lines.Top()) / 4;
                // A rest that does not reach the rows of the head is not one printed over it.
                if (top + size.cy < head.top || top > head.bottom)
                    continue;
                for (int dy = -1; dy <= 1; ++dy)
                    for (int left = around.left; left + size.cx <= around.right; ++left) {
                        const CRect place(CPoint(left, top + dy), size);
                        if (place.top < around.top || place.bottom > around.bottom)
                            continue;
                        if (const int seen = InkSeenAt(model.picture, thick, printed, remains, place, lineRows);
                            seen > most)
                            most = seen, best.kind = model.kind, best.rect = place;
                    }
            }
        }
        return best;
    }

private:
    /// How much of the rest is its own ink; 0 where it can't be there.
    int InkSeenAt(const Picture& model, const Picture& thick, const Picture& printed, const Picture& remains,
                  const CRect& place, const LineRows& lineRows) const
    {
        int all = 0, missing = 0, seen = 0, foreign = 0;
        // A bound from the whole rectangle, which is no less than the one by ink at the end.
        // Leaving the loop early therefore refuses no place that the last test would accept. For
        // 20 by 50 pixels it is about 80.
        const int mostMissing = int(MostMissing * place.Width() * place.Height());
        for (int row = 0; row < place.Height(); ++row) {
            const int y = place.top + row;
            if (lineRows.Hold(y))
                continue;
            const std::uint8_t *own = model.At(model.area.left, model.area.top + row),
                               *wide = thick.At(model.area.left, model.area.top + row),
                               *ink = printed.At(place.left, y), *left = remains.At(place.left, y);
            for (int column = 0; column < place.Width(); ++column) {
                // Missing is ink of the model where the print has none, even after thickening.
                // Seen is ink of the model that nothing has claimed yet, and foreign is unclaimed
                // ink outside the thickened model. With 300 pixels of ink outside the lines, 24
                // may be missing; with 200 seen, 50 may be foreign.
                all += own[column], missing += own[column] & ~ink[column] & 1;
                seen += own[column] & left[column], foreign += ~wide[column] & left[column] & 1;
            }
            if (missing > mostMissing)
                return 0;
        }
        // Where heavy lines hide most of the rest, what is left of it fits the rim of any head.
        return missing <= MostMissing * all && foreign <= MostForeign * seen && seen >= LeastSeen * model.CountInk()
                   ? seen
                   : 0;
    }

    const CLocMgrSet& set;
    const StaffLocData& staff;
    const std::vector<Model>& models;
};

} // namespace

void FindRestsOnHeads(CLocMgrSet& set)
{
    const std::vector<Model> models = WholeModelsOf(set);
    if (models.empty())
        return;
    // Collected into a flat list first, so that the work can be shared out by index.
    std::vector<std::pair<const StaffLocData*, CRect>> heads;
    for (const auto& staff : set.EachStaff())
        for (const CLocStem& stem : staff->stems)
            for (const CLocNote& note : stem.notes)
                if (!note.filled)
                    heads.emplace_back(staff.get(), note.headRect);
    // Has its full size before the threads start, so no task moves the results of another.
    std::vector<RepeatedRest> found(heads.size());
    ShareWork(int(found.size()), [&](int i) {
        set.StopIfCancelled();
        found[i] = RestsOnHeads(set, *heads[i].first, models).FindAt(heads[i].second);
    });
    // Neighbouring heads may find the same rest. AddRestOnHead keeps one of those that overlap,
    // and lets a shorter value replace an eighth or anything shorter than that.
    for (const auto& [staff, kind, rect] : found)
        if (kind != RestKind::None)
            set.rests.AddRestOnHead(staff, rect, kind);
}

// On return, unexplained holds the boxes that resembled no model, in their old order. Without
// models it is left as it was.
void FindRepeatedRests(CLocMgrSet& set, std::vector<XYWHRect>& unexplained)
{
    const std::vector<Model> models = ModelsOf(set);
    if (models.empty())
        return;
    std::vector<RepeatedRest> found(unexplained.size());
    ShareWork(int(found.size()), [&](int i) {
        set.StopIfCancelled();
        found[i] = FindLikeModel(set, RectFromXYWH(unexplained[i]), models);
    });
    std::vector<XYWHRect> others;
    // A box that resembled a model leaves the list even if AddRest then turns the rest down, for
    // instance because it lies in a chord.
    for (size_t i = 0; i < found.size(); ++i)
        if (const auto& [staff, kind, rect] = found[i]; kind != RestKind::None)
            set.rests.AddRest(staff, rect, kind);
        else
            others.push_back(unexplained[i]);
    unexplained = std::move(others);
}

} // namespace vx
