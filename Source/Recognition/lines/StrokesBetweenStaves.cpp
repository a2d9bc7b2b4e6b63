#include "Recognition/lines/StrokesBetweenStaves.h"

#include "Recognition/SignSizes.h"
#include "Recognition/lines/StaffGauge.h"

#include <cmath>

namespace vx {

namespace {

constexpr double ShortestPiece = 2;  // spaces
constexpr double WidestCover = 4;    // spaces, of the beams that hide a part
constexpr double LeastShared = 0.75; // of the columns of a part
constexpr double LeastHidden = 0.4;  // of the columns between two pieces

class StrokePair
{
public:
    StrokePair(const StaffGauge& staff, const ThinStroke& a, const ThinStroke& b) : staff(staff), a(a), b(b) {}

    /// The stroke of which both are pieces.
    std::optional<ThinStroke> Whole() const
    {
        if (!AreNear())
            return std::nullopt;
        const ThinStroke first = WithoutThickEnds(a), second = WithoutThickEnds(b);
        if (first.points.empty() || second.points.empty() || (IsStraight(first) && IsStraight(second)))
            return std::nullopt;
        if (Holds(a, b))
            return a;
        if (Holds(b, a))
            return b;
        return first.points.front().x < second.points.front().x ? Joined(first, second) : Joined(second, first);
    }

private:
    bool AreNear() const
    {
        const int widest = int(WidestCover * staff.space);
        return a.points.front().x - b.points.back().x <= widest && b.points.front().x - a.points.back().x <= widest;
    }

    /// As those of a hairpin are, which both staves need.
    bool IsStraight(const ThinStroke& stroke) const
    {
        return std::abs(stroke.Bulge()) < sizes::MostBulgeOfLine * staff.space;
    }

    bool IsFree(const ThinStroke::Point& point) const
    {
        return staff.image.ColumnRunAt(point.x, int(std::lround(point.y))).Length() < sizes::ThickestArc * staff.beam;
    }

    /// Whether the part runs along the other stroke, except where something thick has led it astray.
    bool Holds(const ThinStroke& whole, const ThinStroke& part) const
    {
        int free = 0, shared = 0;
        for (const ThinStroke::Point& point : part.points)
            if (IsFree(point))
                ++free, shared += whole.Passes({point.x, int(std::lround(point.y))}, staff.beam / 2);
        return shared > LeastShared * free;
    }

    /// Where it meets a beam it is followed along its edge.
    ThinStroke WithoutThickEnds(ThinStroke stroke) const
    {
        const auto isFree = [&](const ThinStroke::Point& point) { return IsFree(point); };
        std::vector<ThinStroke::Point>& points = stroke.points;
        points.erase(std::find_if(points.rbegin(), points.rend(), isFree).base(), points.end());
        points.erase(points.begin(), std::find_if(points.begin(), points.end(), isFree));
        return stroke;
    }

    /// Only together do the pieces of an arc bend evenly.
    std::optional<ThinStroke> Joined(const ThinStroke& left, const ThinStroke& right) const
    {
        const ThinStroke::Point from = left.points.back(), to = right.points.front();
        const double widest = WidestCover * staff.space;
        if (to.x <= from.x || to.x - from.x > widest || std::abs(to.y - from.y) > widest || IsWholeArc(left) ||
            IsWholeArc(right) || !IsHidden(from, to))
            return std::nullopt;
        ThinStroke whole = left;
        whole.points.insert(whole.points.end(), right.points.begin(), right.points.end());
        whole.covered += right.covered;
        const double bulge = std::abs(whole.Bulge());
        const bool bendsOn = bulge > std::max(std::abs(left.Bulge()), std::abs(right.Bulge()));
        return bendsOn && whole.Dent() <= 1 + sizes::DeepestDent * staff.space ? std::optional(whole) : std::nullopt;
    }

    /// It comes back to where it began. A piece of a slur between two staves only rises, or only falls.
    bool IsWholeArc(const ThinStroke& stroke) const
    {
        return 2 * std::abs(stroke.points.front().y - stroke.points.back().y) < staff.space;
    }

    bool IsHidden(const ThinStroke::Point& from, const ThinStroke::Point& to) const
    {
        int thick = 0;
        for (int x = from.x; x <= to.x; ++x) {
            const Run run = staff.image.ColumnRunAt(x, int(from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x)));
            thick += run.black && run.Length() >= sizes::ThickestArc * staff.beam;
        }
        return thick >= LeastHidden * (to.x - from.x);
    }

    const StaffGauge& staff;
    const ThinStroke& a;
    const ThinStroke& b;
};

} // namespace

void JoinStrokesBetweenStaves(const StaffGauge& upper, std::vector<ThinStroke>& ofUpper,
                              std::vector<ThinStroke>& ofLower)
{
    const auto isLong = [&](const ThinStroke& stroke) { return stroke.Width() >= ShortestPiece * upper.space; };
    for (size_t i = 0; i < ofUpper.size(); ++i)
        for (std::vector<ThinStroke>* others : {&ofUpper, &ofLower})
            for (size_t k = 0; k < others->size() && isLong(ofUpper[i]); ++k)
                if (isLong((*others)[k]) && (others != &ofUpper || i != k))
                    if (std::optional<ThinStroke> whole = StrokePair(upper, ofUpper[i], (*others)[k]).Whole()) {
                        ofUpper[i] = std::move(*whole);
                        others->erase(others->begin() + k);
                        i -= others == &ofUpper && k < i;
                        k = size_t(-1); // It may hold or meet others now.
                    }
}

} // namespace vx
