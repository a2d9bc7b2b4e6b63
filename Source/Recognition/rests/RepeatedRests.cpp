#include "Recognition/rests/RepeatedRests.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/rests/LocMgrRest.h"

namespace vx {

namespace {

constexpr size_t LeastOnPage = 3, MostModels = 8; // of one kind
constexpr double LeastLikeness = 0.84;            // the ink that two rests share, of all that they have
// In spaces
constexpr double SmallestGlyph = 0.6, WidestGlyph = 1.8, HighestGlyph = 3.5;

/// A found rest, with its place on the lines of its staff.
struct Model
{
    CRect rect;
    int kind;
    int fromTopLine;
};

class RestComparison
{
public:
    RestComparison(const CRunLengthImage& image, const StaveParams& staff, const StaffSegment& lines)
        : image(image), s(staff.Space()), halfLine(staff.LineSum() / std::max(staff.LineCount(), 1) / 2 + 1),
          lines(lines)
    {}

    /// The likeness of the best fit with the glyph, and where the rest would then be.
    std::pair<double, CRect> Compare(const Model& model, const CRect& glyph) const
    {
        std::pair<double, CRect> best;
        const int slack = std::max(s / 6, 1), width = model.rect.Width();
        for (int dy = -slack; dy <= slack; ++dy)
            for (int dx = -2 * slack; dx <= 2 * slack; ++dx) {
                const CPoint corner(glyph.Center().x - width / 2 + dx, lines.Top() + model.fromTopLine + dy);
                const CRect place(corner, CSize(width, model.rect.Height()));
                if (const double likeness = LikenessAt(model.rect, place); likeness > best.first)
                    best = {likeness, place};
            }
        return best;
    }

private:
    double LikenessAt(const CRect& model, const CRect& place) const
    {
        if (!image.IsOnPage(place))
            return 0;
        int both = 0, any = 0;
        for (int row = 0; row < model.Height(); ++row) {
            const int y = place.top + row;
            if (std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                            [&](int line) { return std::abs(y - line) <= halfLine; }))
                continue;
            for (int column = 0; column < model.Width(); ++column) {
                const bool a = image.IsBlack(model.left + column, model.top + row),
                           b = image.IsBlack(place.left + column, y);
                both += a && b, any += a || b;
            }
        }
        return any == 0 ? 0 : both / double(any);
    }

    const CRunLengthImage& image;
    const int s, halfLine;
    const StaffSegment& lines;
};

std::vector<Model> ModelsOf(const CLocMgrSet& set)
{
    std::vector<Model> models;
    for (const int kind : {RestKind::Quarter, RestKind::Eighth, RestKind::Sixteenth}) {
        std::vector<Model> ofKind;
        for (int i = 0; i < set.rests.GetCount(); ++i)
            if (const CLocMgr::TLocMgrData& rest = set.rests.GetAt(i); rest.value == kind) {
                const StaffSegment lines = set.StaffData(rest.staff).context.LinesAt(rest.rect.Center().x);
                if (lines.lineCount == 5 && rest.rect.Center().y > lines.Top() && rest.rect.Center().y < lines.Bottom())
                    ofKind.push_back({rest.rect, kind, rest.rect.top - lines.Top()});
            }
        if (ofKind.size() >= LeastOnPage)
            for (size_t i = 0; i < std::min(ofKind.size(), MostModels); ++i)
                models.push_back(ofKind[i * ofKind.size() / std::min(ofKind.size(), MostModels)]);
    }
    return models;
}

bool TakeRepeatedRest(CLocMgrSet& set, const CRect& glyph, const std::vector<Model>& models)
{
    const StaffLocData* staff = set.NearestStaff(glyph);
    const int s = staff->context.Space(), y = glyph.Center().y;
    const StaffSegment lines = staff->context.LinesAt(glyph.Center().x);
    CRect besideClef = glyph;
    besideClef.Grow(s, 0);
    if (lines.lineCount != 5 || y < lines.Top() || y > lines.Bottom() ||
        std::max(glyph.Width(), glyph.Height()) < SmallestGlyph * s || glyph.Width() > WidestGlyph * s ||
        glyph.Height() > HighestGlyph * s || set.clefs.HasIntersecting(besideClef))
        return false;
    const RestComparison comparison(set.UnerasedImage(), staff->context, lines);
    std::pair<double, CRect> best(LeastLikeness, {});
    int kind = RestKind::None;
    for (const Model& model : models)
        if (const auto fit = comparison.Compare(model, glyph); fit.first > best.first)
            best = fit, kind = model.kind;
    if (kind != RestKind::None)
        set.rests.AddRest(staff->staffIndex, best.second, kind);
    return kind != RestKind::None;
}

} // namespace

void FindRepeatedRests(CLocMgrSet& set, std::vector<XYWHRect>& unexplained)
{
    const std::vector<Model> models = ModelsOf(set);
    const auto isRest = [&](const XYWHRect& box) {
        set.StopIfCancelled();
        return TakeRepeatedRest(set, RectFromXYWH(box), models);
    };
    if (!models.empty())
        unexplained.erase(std::remove_if(unexplained.begin(), unexplained.end(), isRest), unexplained.end());
}

} // namespace vx
