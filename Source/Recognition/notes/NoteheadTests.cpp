// Whether a place beside a stem holds a head, by its shape.

#include "Recognition/notes/NoteheadTests.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/page/FuzzyScore.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

namespace {

constexpr double LeastFilledScore = 0.85;
constexpr double LeastOutlineScore = 0.75; // of a hollow head, before its inside is looked at
constexpr double LeastHollowScore = 0.9;
constexpr int MostWidthsOfNick = 4, LeastWidthsOfHalfHole = 5; // in that of a head
constexpr double PlainlySolid = 0.975;                         // of its box is black: no further test is needed

int Sign(int value) { return (value > 0) - (value < 0); }

// The profile of a slot counts its columns from the stem outwards.

int FilledWidthEstimate(const Profile& profile, int expected, int height)
{
    const int threshold = std::min((height + 1) / 2 + 1, profile.mean);
    int last = (height + 2) / 4;
    while (last < profile.Size() - 1 && profile[last] >= threshold)
        ++last;
    if (last + 1 < 4 * expected / 3)
        return last + 1;

    // The head runs into something else: it ends in a valley.
    for (int i = (3 * expected + 2) / 4; i < std::min(profile.Size() - 4, (5 * expected + 2) / 4); ++i) {
        int depth = 0;
        for (int other = i - 3; other <= i + 3; ++other)
            depth += Sign(profile[other] - profile[i]);
        if (depth > 3)
            return i + 1;
    }
    return last + 1;
}

int HollowWidthEstimate(const Profile& profile, int expected)
{
    const auto isDark = [&](int i) { return profile[i] >= profile.mean - 1; };
    int edge = 0, stop = 1;
    for (; stop < profile.Size() - 1; ++stop)
        if (isDark(stop - 1) && !isDark(stop)) {
            if (edge > 0 && stop >= (3 * expected + 3) / 5)
                break;
            edge = stop;
        }
    const int width = edge == 0 || std::abs(stop - expected) < std::abs(edge - expected) - 1 ? stop : edge;
    if (width < (3 * expected - 1) / 2)
        return width;
    int valley = (3 * expected + 2) / 4;
    while (valley < profile.Size() - 1 && profile[valley + 1] <= profile[valley])
        ++valley;
    return valley < profile.Size() - 1 ? valley : width;
}

/// The measurements of one box that may be a head.
///
/// A score weighs several criteria (FuzzyScore.h): each has its weight, the bounds beyond which no head lies, those
/// between which most heads do, and the value of this box. So a full head is 0.6 to 1.55 times as wide as the others of
/// its page, and mostly 0.75 to 1.3 times.
class HeadShape
{
public:
    HeadShape(const CLocNote& note, const Profile& fromStem, const StaveParams& staff)
        : image(*staff.image), staff(staff), profile(fromStem), box(note.headRect), w(box.Width()), h(box.Height()),
          leftOfStem(note.leftOfStem), onLine((note.position + staff.LineCount()) % 2 == 1)
    {}

    double FilledScore() const
    {
        const int usualWidth = staff.filledHeadWidth.Mean(), space = staff.height / 4;
        if (w <= 3 || h <= 1 || usualWidth <= 1)
            return 0;
        const int ink = Ink(1, w - 2);
        if (ink > PlainlySolid * (w - 3) * h)
            return 1;
        if (ink < (w - 3) * h / 2 || w < 3 * h / 4 || w < staff.height / 6)
            return 0;
        const CRect core(box.left + w / 4, box.top + h / 8 * 2, box.right - w / 4, box.bottom - h / 8 * 2 - 1);
        return FuzzyScore({
            {1.15, 0.6, 1.55, 0.75, 1.3, double(w) / (w < space ? space + usualWidth - w - 1 : usualWidth)},
            {1, -0.2, 1, -0.15, 1, ColumnRise() / double(w)},
            {1, -0.15, 2, 0, 2, RowShape() / double(h)},
            {0.5, 0.6, 1, 0.8, 1, Ink(w / 4, w - w / 4) / double((w - w / 4 * 2) * h)},
            {1.75, 0.91, 1, 0.96, 1, image.BlackPerMille(RectToXYWH(core)) / 1000.0},
            {1, 0, 1.5, 0, 2.5, double(Crossings())},
            {1.15, 0, 0.525, 0, 0.425, OpenEdge() / double(h)},
        });
    }

    double HollowScore()
    {
        const int usualWidth = staff.hollowHeadWidth.Mean();
        if (w <= 1 || h <= 1 || usualWidth <= 1)
            return 0;
        const int first = w / 8, end = w - w / 8, middle = w / 2;
        const int lineInk = onLine ? (staff.LineSum() + 3) / 10 * (end - first) : 0;
        const int left = RoundedMean(Ink(first, middle), middle - first),
                  right = RoundedMean(Ink(middle, end), end - middle);
        const FuzzyCriterion width{1, 0.66, 1.5, 0.75, 1.25, double(w) / usualWidth};
        const FuzzyCriterion fill{
            1, 0.2, 0.9, 0.25, 0.75, RoundedMean(std::max(0, Ink(first, end) - lineInk), end - first) / double(h)};
        const FuzzyCriterion balance{1, 0.44, 1, 0.66, 1, std::min(left, right) / double(std::max({left, right, 1}))};
        const FuzzyCriterion leaks{1, 0, 0.33, 0, 0.25, Leaks() / double(h)};
        if (FuzzyScore({width, fill, balance, leaks}) < LeastOutlineScore || !TraceInterior())
            return 0;
        return FuzzyScore({width,
                           fill,
                           balance,
                           leaks,
                           {1, 0.33, 1, 0.5, 0.95, Closure()},
                           {1, 0.1, 2, 0.25, 2, TopContour() / h},
                           {1, 0.1, 2, 0.25, 2, BottomContour() / h}});
    }

private:
    int Column(int fromLeft) const { return profile[leftOfStem ? w - 1 - fromLeft : fromLeft]; }
    int Ink(int first, int end) const { return profile.Sum(leftOfStem ? Span{w - end, w - first} : Span{first, end}); }

    // Filled heads

    /// A round head gets higher from both sides towards its middle.
    int ColumnRise() const
    {
        int rise = 0;
        for (int i = 1; i < w; ++i)
            rise += (i <= w / 2 ? 1 : -1) * Sign(Column(i) - Column(i - 1));
        return rise;
    }

    /// It gets wider down to a row near its middle, and narrower below that.
    int RowShape() const
    {
        const int margin = (h + 5) / 8;
        const Profile& rows = image.RowProfile({box.left, box.top + margin, box.right, box.bottom - margin}, scratch);
        const int count = rows.Size(), widest = leftOfStem ? count - 3 * count / 8 : 3 * count / 8;
        int agreements = 0, contradictions = 0;
        for (int i = 1; i < count; ++i) {
            const int trend = (i < widest ? 1 : -1) * Sign(rows[i] - rows[i - 1]);
            const bool isForgiven = i >= std::min(widest, count / 2) && i <= std::max(widest, count / 2);
            agreements += trend > 0;
            contradictions += trend < 0 && !isForgiven;
        }
        return agreements + std::max(0, 3 - contradictions) - 2 * contradictions;
    }

    /// Strokes that run through the box, and rows that fall into pieces.
    int Crossings() const
    {
        CRect wide = box;
        image.InflateAndClip(wide, w / 8, h / 2);
        const Profile& columns = image.ColumnProfile(wide, scratch);
        int count = 0;
        for (int i = (w + 2) / 4 + 1; i < columns.Size() - 1 - (w + 2) / 4; ++i) {
            const int jump = (columns[i] + columns[i + 1]) / 2 - (columns[i - 2] + columns[i - 1]) / 2;
            count += 8 * columns[i] >= 7 * wide.Height() && jump > h / 2 ? 2 : 0;
        }
        for (int y = box.top; y < box.bottom; ++y) {
            int gaps = 0;
            for (int x = box.left; x < box.right;) {
                const Run run = image.RowRunAt(x, y);
                gaps += !run.black;
                x = std::max(run.end, x + 1);
            }
            count += gaps > 2;
        }
        return count;
    }

    /// How much of the head's side does not reach the stem.
    int OpenEdge() const
    {
        int count = 0;
        for (int y = box.top; y < box.bottom; ++y) {
            const Run run = image.RowRunAt(leftOfStem ? box.right - w / 4 : box.left + w / 4, y);
            count += !run.black || (leftOfStem ? run.end < box.right - 1 : run.start > box.left + 2);
        }
        for (int i = 0; i <= w / 4; ++i) {
            const Run run = image.ColumnRunAt(leftOfStem ? box.right - 1 - i : box.left + i, box.Center().y);
            count += run.start > box.top + (h + 4) / 8 && run.end < box.bottom - (h + 4) / 8 ? 2 : 0;
        }
        return count;
    }

    // Hollow heads

    /// Rows in which the white inside is not closed in, or is cut by another stroke.
    int Leaks() const
    {
        const int inset = (w + 3) / 5, centreX = box.Center().x;
        int count = 0;
        for (int y = box.top; y < box.bottom; ++y) {
            const Run run = image.RowRunAt(leftOfStem ? box.right - inset : box.left + inset, y);
            const bool opensLeft = run.start<box.left - 2, opensRight = run.end> box.right + 2;
            if (run.black)
                count += !leftOfStem && y > box.Center().y && run.start > box.left + 2;
            else if (leftOfStem)
                count += opensLeft + (opensRight && run.start < centreX) +
                         (image.RowRunAt(run.start - 1, y).start > box.left + inset);
            else
                count += opensRight + (opensLeft && run.end > centreX) +
                         (image.RowRunAt(run.end, y).end < box.right - inset);
        }
        return count;
    }

    /// Follows the white inside from a column towards the other side; it rises to the right. Calls visit with each
    /// column and its gap, and returns how often the row had to be corrected; -1 when the inside does not begin in the
    /// first half.
    template <class Visit>
    int FollowInterior(int x, int step, int y, Visit visit) const
    {
        const int centreY = box.Center().y;
        int corrections = 0;
        bool hasBegun = false;
        for (; x >= box.left && x < box.right; x += step) {
            Run gap = image.ColumnRunAt(x, y);
            if (gap.black && (y - centreY) * step > 2) {
                gap = image.ColumnRunAt(x, y - step);
                corrections += hasBegun && !gap.black;
            }
            if (gap.black) {
                if (hasBegun)
                    break;
                if ((x - box.Center().x) * step >= 0)
                    return -1;
                continue;
            }
            hasBegun = true;
            visit(x, gap);
            y = std::clamp(gap.Middle(), box.top, box.bottom - 1);
            corrections += y != gap.Middle();
        }
        return corrections;
    }

    /// A line cuts the inside in two: then the gaps take their tops from the upper half.
    bool TraceInterior()
    {
        const int centreY = box.Center().y;
        gaps.assign(w, {});
        lowerCorrections = FollowInterior(box.left + 3, +1, box.bottom - h / 4, [&](int x, Run gap) {
            gaps[x - box.left] = {onLine ? std::min(centreY, gap.end - 1) : gap.start, gap.end};
        });
        if (lowerCorrections < 0)
            return false;
        if (onLine)
            upperCorrections =
                std::max(0, FollowInterior(box.right - 4, -1, box.top + h / 4 - 1, [&](int x, Run gap) {
                             Span& known = gaps[x - box.left];
                             known = {gap.start, std::max(known.IsEmpty() ? gap.end : known.end, centreY)};
                         }));
        gaps.erase(std::remove_if(gaps.begin(), gaps.end(), [](Span gap) { return gap.IsEmpty(); }), gaps.end());
        return !gaps.empty();
    }

    double Closure() const
    {
        int closed = 0;
        for (const Span& gap : gaps)
            closed += (gap.first >= box.top - 2) + (gap.end <= box.bottom + 2);
        return onLine ? std::min(0.95, double((w + 4) / 8 + closed / 2) / w) : double(closed / 2) / w;
    }

    struct Contour
    {
        int agreements = 0;
        int disagreements = 0;
        int far = 0;

        double Value() const { return agreements - disagreements - 1.5 * far; }
    };

    /// An edge of the inside comes nearer to the middle row from its blunt end on. The function tells how far it lies
    /// beyond the box.
    template <class Iterator, class Beyond>
    Contour FollowContour(Iterator gap, Iterator end, int corrections, Beyond beyond) const
    {
        const int bluntSteps = std::clamp(w / 20, 1, 2), farAway = (3 * h + 4) / 8;
        Contour contour{(corrections + 1) / 2};
        std::optional<int> before;
        for (int steps = 0; gap != end; ++gap) {
            if (beyond(*gap) > farAway) {
                ++contour.far;
                continue;
            }
            if (before) {
                const int trend = (steps++ < bluntSteps ? -1 : 1) * Sign(*before - beyond(*gap));
                contour.agreements += trend > 0, contour.disagreements += trend < 0;
            }
            before = beyond(*gap);
        }
        return contour;
    }

    double TopContour() const
    {
        Contour top =
            FollowContour(gaps.rbegin(), gaps.rend(), upperCorrections, [&](Span gap) { return box.top - gap.first; });
        if (onLine && top.disagreements < 3)
            top.agreements = std::min(top.agreements - top.disagreements + 3, int(gaps.size()));
        return top.Value();
    }

    double BottomContour() const
    {
        return FollowContour(gaps.begin(), gaps.end(), lowerCorrections, [&](Span gap) { return gap.end - box.bottom; })
            .Value();
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const Profile& profile;
    const CRect box;
    const int w, h;
    const bool leftOfStem, onLine;
    int lowerCorrections = 0, upperCorrections = 0;
    // Kept, so that no slot allocates
    static inline thread_local Profile scratch;
    static inline thread_local std::vector<Span> gaps; // the rows of the inside, from left to right
};

/// The smoothed columns of a slot and of three quarters as much beyond it, from the stem outwards.
const Profile& SlotProfile(const NoteSlot& slot, const CRunLengthImage& image)
{
    thread_local Profile profile;
    CRect box = slot.rect;
    const int beyond = 3 * box.Width() / 4;
    box.Grow(slot.rightOfStem ? 0 : beyond, 0, slot.rightOfStem ? beyond : 0, 0);
    image.ColumnProfile(image.Clipped(box), profile);
    for (int i = 1; i < profile.Size(); ++i)
        profile.counts[i] = (profile[i] + profile[i - 1]) / 2;
    if (!slot.rightOfStem)
        std::reverse(profile.counts.begin(), profile.counts.end());
    profile.mean = profile.Mean({0, profile.Size()});
    return profile;
}

std::optional<CLocNote> FindByShape(const NoteSlot& slot, const StaveParams& staff)
{
    const Profile& profile = SlotProfile(slot, *staff.image);
    const auto suitsSlot = [&](int width) {
        return width > slot.rect.Width() / 2 && width <= (3 * slot.rect.Width() - 1) / 2 + 1;
    };
    CLocNote note = CLocNote::In(slot, false);
    const auto isHead = [&](int width, bool filled) {
        note.headRect = slot.rect;
        (slot.rightOfStem ? note.headRect.right : note.headRect.left) =
            slot.rightOfStem ? slot.rect.left + width : slot.rect.right - width;
        note.filled = filled;
        HeadShape shape(note, profile, staff);
        note.score = filled ? shape.FilledScore() : shape.HollowScore();
        return note.score > (filled ? LeastFilledScore : LeastHollowScore);
    };

    const int hollowWidth = HollowWidthEstimate(profile, staff.hollowHeadWidth.Mean());
    int filledWidth = FilledWidthEstimate(profile, staff.filledHeadWidth.Mean(), slot.rect.Height());
    if (!suitsSlot(filledWidth))
        filledWidth = hollowWidth;
    if ((suitsSlot(hollowWidth) && isHead(hollowWidth, false)) ||
        (suitsSlot(filledWidth) && isHead(filledWidth, true)) ||
        (hollowWidth - filledWidth > slot.rect.Height() / 6 && isHead(filledWidth, false)))
        return note;
    return std::nullopt;
}

/// The pieces of paper that a head encloses, from the top down.
std::vector<CRect> HolesIn(const CRect& head, const CRunLengthImage& image)
{
    CRect around = head; // The box may miss a part of the head.
    around.Grow(head.Width() / 2, head.Height() / 2);
    std::vector<CRect> holes;
    if (!image.IsOnPage(around))
        return holes;
    trevakin::Image paper = MakeInkImage(image, around);
    for (std::uint8_t& pixel : paper.pixels)
        pixel = std::uint8_t(~pixel);
    for (const InkPiece& piece : FindInkPieces(paper)) {
        const CRect hole = piece.rect.Moved({around.left, around.top});
        if (piece.rect.left > 0 && piece.rect.top > 0 && hole.right < around.right && hole.bottom < around.bottom &&
            RectsOverlap(hole, head))
            holes.push_back(hole);
    }
    return holes;
}

} // namespace

XYWHRect SquareAround(const CRect& rect, int side)
{
    const XYWHRect box = RectToXYWH(rect);
    return {box.CentreX() - side / 2, box.CentreY() - side / 2, side, side};
}

std::optional<CLocNote> FindNoteheadBesideStem(const NoteSlot& slot, const StaffLocData& staff, bool askNetwork)
{
    std::optional<CLocNote> note = FindByShape(slot, staff.context);
    if (!note || !askNetwork)
        return note;
    const XYWHRect window = NetSquare(note->headRect, staff.context.Space());
    const trevakin::Trevakin& engine = *staff.owner.engine;
    const int code = (note->filled ? engine.RecognizeSolidNotehead(window) : engine.RecognizeNotehead(window)).code;
    note->filled = note->filled || code == trevakin::SymbolCode::FilledNotehead;
    return code == trevakin::SymbolCode::OtherSymbol ? std::nullopt : note;
}

bool HasOnlyNicks(const CRect& head, const CRunLengthImage& image)
{
    const std::vector<CRect> holes = HolesIn(head, image);
    CRect all;
    for (const CRect& hole : holes)
        all.UnionWith(hole);
    return !holes.empty() && MostWidthsOfNick * all.Width() <= head.Width();
}

bool HasHalvedHole(const CRect& head, const CRunLengthImage& image)
{
    const std::vector<CRect> holes = HolesIn(head, image);
    const auto isHalf = [&](const CRect& hole) { return LeastWidthsOfHalfHole * hole.Width() > head.Width(); };
    return holes.size() == 2 && std::all_of(holes.begin(), holes.end(), isHalf) && holes[0].bottom < holes[1].top &&
           holes[0].left >= holes[1].right;
}

} // namespace vx
